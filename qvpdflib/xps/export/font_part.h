// A font of the package that is being written: one face, with the glyphs that were drawn in it. It
// has its name from the start, and its program at the end. The document's fonts stay as they are.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "core/packages/metro_part.h"
#include "platform/fonts/font_face.h"

namespace xps {

class FontPart : public opc::MetroPart {
 public:
  // The name of the part is that of a GUID when the program is to be obfuscated.
  FontPart(std::shared_ptr<const qvFontFace> face, opc::PartName name, bool obfuscated);

  struct Glyph {
    std::uint32_t number = 0;
    float width = 0;  // em
  };
  // A part has the face's own glyphs, under their numbers,
  Glyph Use(std::uint32_t glyph);
  // or the face's characters, each stretched to about the width (em) of what it stands for. Readers
  // go by that width when they select text and look for the ends of words.
  Glyph UseStretched(char32_t character, float width);
  // Beside the first kind: a glyph that is squeezed to a width. Nothing when it can't be had.
  std::optional<Glyph> UseNarrowed(std::uint32_t glyph, float width);
  // Nothing when the face has no empty glyph.
  std::optional<Glyph> UseBlank();

  // Whether the part's character map leads to the glyph; it does for the first who asks.
  bool Maps(char32_t character, std::uint32_t glyph);
  // All glyphs go into the part, whether drawn or not.
  void SetWhole() { is_whole_ = true; }
  // The program lacks the thickness of the face.
  bool NeedsBoldSimulation() const;

  bool Write(opc::ZipWriter& writer) override;

 private:
  struct Stretched {
    char32_t character;
    std::uint32_t glyph;
    int steps;  // of its width
    auto operator<=>(const Stretched&) const = default;
  };

  std::optional<Glyph> Stretch(char32_t character, std::uint32_t glyph, float width,
                               std::uint32_t first_number);
  // Null unless it can be the part as it is.
  qvFontFace::Data GetStoredProgram() const;
  std::vector<std::uint8_t> WriteProgram(bool redraw) const;

  std::shared_ptr<const qvFontFace> face_;
  std::unordered_map<std::uint32_t, float> widths_;
  std::map<Stretched, std::uint32_t> stretched_;  // with their numbers
  std::map<char32_t, std::uint32_t> characters_;
  std::optional<std::uint32_t> blank_;  // 0: there is none
  bool is_whole_ = false;
};

}  // namespace xps

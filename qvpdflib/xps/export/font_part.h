// A font of the package that is being written: one face, with the glyphs that were drawn in it. It
// has its name from the start, and its program at the end. The document's fonts stay as they are.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "core/metropart.h"
#include "platform/fontface.h"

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
  // Nothing when the face has no empty glyph.
  std::optional<Glyph> UseBlank();

  // Whether the part's character map leads to the glyph; it does for the first who asks.
  bool Maps(char32_t character, std::uint32_t glyph);
  // The program lacks the thickness of the face.
  bool NeedsBoldSimulation() const;

  bool Write(opc::ZipWriter& writer) override;

 private:
  std::vector<std::uint8_t> WriteProgram(bool redraw) const;

  std::shared_ptr<const qvFontFace> face_;
  std::unordered_map<std::uint32_t, float> widths_;
  std::map<std::pair<char32_t, int>, std::uint32_t> stretched_;  // by character and steps of width
  std::map<char32_t, std::uint32_t> characters_;
  std::optional<std::uint32_t> blank_;  // 0: there is none
};

}  // namespace xps

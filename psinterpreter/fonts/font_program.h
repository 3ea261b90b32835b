// The glyphs of one font that a job has shown. Copies of a font dictionary share it, whatever
// encoding, matrix or metrics they have, and it outlives them: drivers add glyphs between two
// shows, and a restore takes the font away after each page. So a client writes its font once, when
// the job has ended.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "fonts/writers/cff_writer.h"
#include "platform/fonts/font_face.h"
#include "psinterpreter/fonts/true_type.h"

// Never changes once its program has it. Lengths are in the units of that program.
struct psGlyph {
  std::string name = {};  // empty in a font that goes by CIDs
  std::uint32_t cid = 0;
  std::uint32_t number = 0;  // in a TrueType program or an installed face
  std::u16string text = {};  // empty when nothing tells
  qvPointF side_bearing = {};
  qvPointF width = {};
  Bytes char_string = {};  // as the job has it, to see when that changes
  qvPathRef outline = {};  // of the char string
  std::vector<qvCFFHints> hints = {};
  std::uint32_t part = 0;  // of a CID-keyed font
};

class psFontProgram {
 public:
  enum class Kind { Installed, NamedOutlines, CIDOutlines, TrueType };
  struct Description {
    Kind kind = Kind::Installed;
    std::string name = {};  // without the tag of a subset
    std::string family = {};
    int units_per_em = 1000;
    double italic_angle = 0;
    bool is_bold = false;
    bool is_fixed_pitch = false;
    std::shared_ptr<const qvFontFace> face = {};  // of an installed font
    bool is_replacement = false;  // that face is neither the font nor one with its metrics
    // What the job's own font says about itself.
    qvCFFValues info = {};
    std::vector<qvCFFValues> parts = {};  // one, or those of a CID-keyed font
  };

  explicit psFontProgram(Description description) : description_(std::move(description)) {}

  const Description& Describe() const { return description_; }

  // Null for one that wasn't shown yet.
  const psGlyph* Find(std::string_view name, std::uint32_t cid) const;
  const psGlyph& Add(psGlyph glyph);
  // In the units of the program; null for a blank.
  qvPathRef Outline(const psGlyph& glyph) const;

  // The glyphs of a TrueType program with their parts; empty until the first one is shown.
  std::optional<psTrueTypeBuilder> true_type;
  psTrueTypeBuilder& BeginTrueType(const psSfnts& source);

 private:
  Description description_;
  std::map<std::string, psGlyph, std::less<>> named_;
  std::unordered_map<std::uint32_t, psGlyph> numbered_;
  mutable std::unordered_map<std::uint32_t, qvPathRef> true_type_outlines_;
};

using psFontProgramRef = std::shared_ptr<psFontProgram>;

// What a glyph of that name says; the letters of a ligature, so that its word can be found.
std::u16string psTextOfGlyphName(std::string_view name);

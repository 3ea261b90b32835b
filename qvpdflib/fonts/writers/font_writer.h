// Writes font programs anew with the glyphs that a document uses. The glyphs keep their numbers,
// so that codes already placed stay good whatever the next version of the program holds.
//
// TrueType outlines are copied with their instructions. All other faces, and those whose style is
// imitated, are drawn anew as CFF.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "core/filters/coder.h"
#include "fonts/writers/cff_writer.h"
#include "platform/fonts/font_face.h"

// The outline as it would stand in a face with so many units to the em.
qvPathRef qvOutlineAtEm(const qvFontFace& face, std::uint32_t glyph, int units_per_em);

// That a font file can hold.
constexpr std::uint32_t qvMostGlyphs = 0xFFFF;

class qvFontWriter {
 public:
  // `redraw`: the face isn't what its program holds (thickened), or is to be slanted.
  explicit qvFontWriter(std::shared_ptr<const qvFontFace> face, bool redraw = false,
                        double slant = 0);

  void AddGlyph(std::uint32_t glyph) { glyphs_.insert(glyph); }
  // A glyph of another face under a number that this one doesn't have. The outlines are drawn anew
  // then.
  void AddOtherGlyph(std::uint32_t number, std::shared_ptr<const qvFontFace> face,
                     std::uint32_t glyph);
  // The same with a glyph of this face, stretched to a width (em).
  void AddStretchedGlyph(std::uint32_t number, std::uint32_t glyph, double width);
  // The same with the outline as it is, and another width (em) to the next glyph. Without a face, a
  // blank.
  void AddSpacedGlyph(std::uint32_t number, std::shared_ptr<const qvFontFace> face,
                      std::uint32_t glyph, double width);
  // For programs that other applications use by characters.
  void AddCharacter(char32_t character, std::uint32_t glyph);

  bool IsTrueType() const { return is_truetype_; }
  // For a PDF file: a TrueType program, or a CFF program whose CIDs are the glyph numbers.
  Bytes WriteForPDF(const std::string& name) const;
  // A complete OpenType font with names and a character map.
  Bytes WriteOpenType(const std::string& family, const std::string& style) const;

 private:
  // OpenType readers count the glyphs in the program: those between are blanks then.
  std::vector<qvCFFGlyph> DrawGlyphs(bool fill_gaps) const;
  Bytes WriteCFF(const std::string& name, const std::vector<qvCFFGlyph>& glyphs) const;

  std::shared_ptr<const qvFontFace> face_;
  bool is_truetype_;
  double slant_;
  std::set<std::uint32_t> glyphs_{0};
  struct Other {
    std::shared_ptr<const qvFontFace> face;
    std::uint32_t glyph;
    std::optional<double> width = {};
    bool is_stretched = false;
  };
  std::map<std::uint32_t, Other> others_;
  std::map<char32_t, std::uint32_t> characters_;
};

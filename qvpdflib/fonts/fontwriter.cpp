/*
 * Writes a font file with the glyphs that were collected, to be embedded in a PDF or to stand
 * alone as OpenType. A TrueType face that needs no new outlines keeps its own tables; otherwise
 * the glyphs are drawn anew as CFF. All glyphs have to be added before writing, since a single one
 * from another face switches the whole font to CFF.
 */
#include "fonts/fontwriter.h"

#include <cmath>

#include "fonts/cffwriter.h"
#include "fonts/sfnt.h"

// Copied tables would show the glyphs upright, so a slant rules out TrueType. The format is read
// from the member, as the parameter has been moved from by then; face_ must therefore be declared
// before is_truetype_.
qvFontWriter::qvFontWriter(std::shared_ptr<const qvFontFace> face, bool redraw, double slant)
    : face_(std::move(face)),
      is_truetype_(!redraw && slant == 0 && face_->GetFormat() == qvFontFace::Format::TrueType),
      slant_(slant) {}

qvPathRef qvOutlineAtEm(const qvFontFace& face, std::uint32_t glyph, int units_per_em) {
  const qvPathRef outline = face.Outline(glyph);
  // From a face of 2048 units to an em of 1000, the factor is 0.488.
  const double scale = double(units_per_em) / face.UnitsPerEm();
  return scale == 1 ? outline : outline->Transformed(qvMatrix::Scale(scale, scale));
}

void qvFontWriter::AddOtherGlyph(std::uint32_t number, std::shared_ptr<const qvFontFace> face,
                                 std::uint32_t glyph) {
  // TrueType tables are copied from face_ alone, so a glyph of another face can get in only as a
  // drawn outline.
  is_truetype_ = false;
  others_[number] = {std::move(face), glyph};
}

void qvFontWriter::AddCharacter(char32_t character, std::uint32_t glyph) {
  AddGlyph(glyph);
  // The first glyph given for a character stays; later ones are still added as glyphs.
  characters_.try_emplace(character, glyph);
}

Bytes qvFontWriter::DrawCFF(const std::string& name, bool fill_gaps) const {
  std::vector<qvCFFGlyph> glyphs;
  for (const std::uint32_t glyph : glyphs_) {
    // The set is sorted, so the size of the list is the next free number. With glyphs 0 and 3,
    // empty ones are made for 1 and 2, and the place of each glyph equals its number.
    while (fill_gaps && glyphs.size() < glyph) {
      glyphs.push_back({.cid = static_cast<std::uint32_t>(glyphs.size())});
    }
    glyphs.push_back(
        {.cid = glyph, .outline = face_->Outline(glyph), .width = face_->Advance(glyph)});
  }
  const int em = face_->UnitsPerEm();
  for (const auto& [number, other] : others_) {
    // Width and outline must be scaled alike: 1024 units of 2048 become 500 in an em of 1000.
    glyphs.push_back({.cid = number,
                      .outline = qvOutlineAtEm(*other.face, other.glyph, em),
                      .width = other.face->Advance(other.glyph) * em / other.face->UnitsPerEm()});
  }
  return qvWriteCFF({.name = name,
                     .units_per_em = face_->UnitsPerEm(),
                     .box = face_->BoundingBox(),
                     .slant = slant_},
                    glyphs);
}

Bytes qvFontWriter::WriteForPDF(const std::string& name) const {
  if (!is_truetype_) return DrawCFF(name, false);
  qvFontTables tables;
  if (!qvCopyTrueTypeTables(*face_, glyphs_, tables)) return {};
  return qvWriteFontFile(std::move(tables), true);
}

// Measures for all glyphs of a program that was drawn anew.
static void AddMeasures(const qvFontFace& face, const std::set<std::uint32_t>& glyphs,
                        qvFontTables& tables) {
  // The set must not be empty, as its greatest number gives the count. Numbers without a glyph get
  // zeros, which keeps the rows in step with the gaps that DrawCFF fills.
  const std::uint32_t count = *glyphs.rbegin() + 1;
  Bytes hmtx;
  std::int64_t widest = 0;
  for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
    const bool is_there = glyphs.contains(glyph);
    const std::int64_t width = is_there ? std::lround(face.Advance(glyph)) : 0;
    qvPut16(hmtx, width);
    qvPut16(hmtx, is_there ? std::lround(face.Outline(glyph)->Bounds().left) : 0);
    widest = std::max(widest, width);
  }
  const qvRect box = face.BoundingBox();
  Bytes hhea;
  qvPut32(hhea, 0x00010000);
  for (const std::int64_t value :
       {std::int64_t{face.Ascent()}, std::int64_t{face.Descent()}, std::int64_t{0}, widest,
        std::int64_t{box.left}, std::int64_t{0}, std::int64_t{box.right}, std::int64_t{1}}) {
    qvPut16(hhea, value);
  }
  // The fields between stay zero. The count that follows at offset 34 says that each glyph has a
  // width of its own in hmtx.
  hhea.resize(34);
  qvPut16(hhea, count);

  Bytes head;
  for (const std::int64_t value : {0x00010000, 0x00010000, 0, 0x5F0F3CF5})
    qvPut32(head, value);
  qvPut16(head, 3);
  qvPut16(head, face.UnitsPerEm());
  head.resize(head.size() + 16);  // dates: always the same bytes for the same font
  for (const int value : {box.left, box.top, box.right, box.bottom,
                          (face.IsBold() ? 1 : 0) | (face.IsItalic() ? 2 : 0), 8, 2, 0, 0}) {
    qvPut16(head, value);
  }
  Bytes maxp;
  qvPut32(maxp, 0x00005000);
  qvPut16(maxp, count);
  tables["hmtx"] = std::move(hmtx);
  tables["hhea"] = std::move(hhea);
  tables["head"] = std::move(head);
  tables["maxp"] = std::move(maxp);
}

Bytes qvFontWriter::WriteOpenType(const std::string& family, const std::string& style) const {
  qvFontTables tables;
  if (is_truetype_) {
    if (!qvCopyTrueTypeTables(*face_, glyphs_, tables)) return {};
  } else {
    tables["CFF "] = DrawCFF(family, true);
    AddMeasures(*face_, glyphs_, tables);
  }
  qvAddDescribingTables(*face_, {family, style}, characters_, tables);
  return qvWriteFontFile(std::move(tables), is_truetype_);
}

/*
 * Collects glyphs by number and writes them as one font program. While a TrueType face supplies
 * them unchanged, its tables are copied; a slant, a redraw or a single entry in others_ turns the
 * whole program into drawn CFF outlines. DrawGlyphs merges glyphs_ and others_ for both kinds of
 * output. It takes glyphs_ first, so the numbers in others_ must lie above those, or the CIDs
 * would not ascend.
 */
#include "fonts/writers/font_writer.h"

#include <cmath>

#include "fonts/writers/cff_writer.h"
#include "fonts/writers/sfnt.h"

// face_ is declared before is_truetype_, so it is already set when its format is asked for; the
// parameter has been moved from by then.
qvFontWriter::qvFontWriter(std::shared_ptr<const qvFontFace> face, bool redraw, double slant)
    : face_(std::move(face)),
      is_truetype_(!redraw && slant == 0 && face_->GetFormat() == qvFontFace::Format::TrueType),
      slant_(slant) {}

qvPathRef qvOutlineAtEm(const qvFontFace& face, std::uint32_t glyph, int units_per_em) {
  const qvPathRef outline = face.Outline(glyph);
  // From 2048 units to 1000 the scale is about 0.488, and a point at 1024 lands on 500.
  const double scale = double(units_per_em) / face.UnitsPerEm();
  return scale == 1 ? outline : outline->Transformed(qvMatrix::Scale(scale, scale));
}

void qvFontWriter::AddOtherGlyph(std::uint32_t number, std::shared_ptr<const qvFontFace> face,
                                 std::uint32_t glyph) {
  is_truetype_ = false;
  // Replaces an earlier entry whole, its width included. The two methods below therefore set their
  // fields after this call. Without a width, the glyph's own advance counts.
  others_[number] = {std::move(face), glyph};
}

void qvFontWriter::AddStretchedGlyph(std::uint32_t number, std::uint32_t glyph, double width) {
  AddOtherGlyph(number, face_, glyph);
  others_[number].width = width;
  others_[number].is_stretched = true;
}

void qvFontWriter::AddSpacedGlyph(std::uint32_t number, std::shared_ptr<const qvFontFace> face,
                                  std::uint32_t glyph, double width) {
  AddOtherGlyph(number, std::move(face), glyph);
  others_[number].width = width;
}

void qvFontWriter::AddCharacter(char32_t character, std::uint32_t glyph) {
  // A number in others_ must not enter glyphs_ too, or it would be drawn twice. So add such a
  // glyph before its character. The first glyph given for a character stays.
  if (!others_.contains(glyph)) AddGlyph(glyph);
  characters_.try_emplace(character, glyph);
}

std::vector<qvCFFGlyph> qvFontWriter::DrawGlyphs(bool fill_gaps) const {
  std::vector<qvCFFGlyph> glyphs;
  const auto add = [&](std::uint32_t number, qvPathRef outline, double width) {
    if (fill_gaps && number >= qvMostGlyphs) return;
    // Puts each glyph at the index that equals its number: after 0, glyph 3 first brings blanks
    // for 1 and 2.
    while (fill_gaps && glyphs.size() < number)
      glyphs.push_back({.cid = static_cast<std::uint32_t>(glyphs.size())});
    glyphs.push_back({.cid = number, .outline = std::move(outline), .width = width});
  };
  for (const std::uint32_t glyph : glyphs_)
    add(glyph, face_->Outline(glyph), face_->Advance(glyph));
  const int em = face_->UnitsPerEm();
  for (const auto& [number, other] : others_) {
    // A blank has no advance of its own to fall back on, so its width has to be set.
    if (!other.face) {
      add(number, nullptr, std::round(*other.width * em));
      continue;
    }
    qvPathRef outline = qvOutlineAtEm(*other.face, other.glyph, em);
    const double own = other.face->Advance(other.glyph) * em / other.face->UnitsPerEm();
    const double width = other.width ? std::round(*other.width * em) : own;
    // An advance of 500 and a width of 600 stretch the outline by 1.2. A spaced glyph keeps its
    // shape, and an advance of zero can't be divided by.
    if (other.is_stretched && width != own && own > 0)
      outline = outline->Transformed(qvMatrix::Scale(width / own, 1));
    add(number, std::move(outline), width);
  }
  return glyphs;
}

Bytes qvFontWriter::WriteCFF(const std::string& name, const std::vector<qvCFFGlyph>& glyphs) const {
  return qvWriteCFF({.name = name,
                     .units_per_em = face_->UnitsPerEm(),
                     .box = face_->BoundingBox(),
                     .slant = slant_},
                    glyphs);
}

Bytes qvFontWriter::WriteForPDF(const std::string& name) const {
  // Gaps may stay here, since the CIDs in the character set tell which glyph is which.
  if (!is_truetype_) return WriteCFF(name, DrawGlyphs(false));
  qvFontTables tables;
  if (!qvCopyTrueTypeTables(*face_, glyphs_, tables)) return {};
  return qvWriteFontFile(std::move(tables), true);
}

// Measures for all glyphs of a program that was drawn anew.
static void AddMeasures(const qvFontFace& face, const std::vector<qvCFFGlyph>& glyphs,
                        qvFontTables& tables) {
  const std::int64_t count = std::ssize(glyphs);
  Bytes hmtx;
  std::int64_t widest = 0;
  for (const qvCFFGlyph& glyph : glyphs) {
    const std::int64_t width = std::lround(glyph.width);
    qvPut16(hmtx, width);
    qvPut16(hmtx, glyph.outline ? std::lround(glyph.outline->Bounds().left) : 0);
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
  // The fields so far take 20 bytes; zeros lead up to the count of widths at 34.
  hhea.resize(34);
  qvPut16(hhea, count);

  Bytes head;
  // The third value is the sum of the file, which qvWriteFontFile fills in.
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
  // Version 0.5, which CFF fonts have: it holds the count of glyphs and nothing else.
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
    // Gaps are filled because "hmtx" goes by position and has one entry for each glyph drawn.
    const std::vector<qvCFFGlyph> glyphs = DrawGlyphs(true);
    tables["CFF "] = WriteCFF(family, glyphs);
    AddMeasures(*face_, glyphs, tables);
  }
  qvAddDescribingTables(*face_, {family, style}, characters_, tables);
  return qvWriteFontFile(std::move(tables), is_truetype_);
}

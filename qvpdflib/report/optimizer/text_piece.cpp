/*
 * Measures the texts of a page as pieces with a box, a baseline and an em, and compares such
 * pieces. Texts with glyphs are measured by their letters, others by laying them out, and both
 * ways end in MeasureFont, so that their figures can be compared. qvCutText can make several
 * pieces of one text, which qvSortPieces brings into reading order, keeping together what was
 * drawn together. The comparisons rely on pieces that were measured before; one that is turned or
 * mirrored keeps its default kind and the plain box of its text.
 */
#include "report/optimizer/text_piece.h"

#include <algorithm>
#include <tuple>

#include "core/text/text_scan.h"
#include "fonts/font_export.h"
#include "fonts/glyph_gaps.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/writing/glyph_cutting.h"
#include "report/optimizer/reading_order.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text_glyphs.h"

namespace {

using PieceKind = qvTextPiece::Kind;

// The em is that of the font, which for procedures may be anything.
void MeasureFont(qvTextPiece& piece, const qvPDFFont& font, float em, float scale, float baseline) {
  const qvLineHeights heights = qvGetLineHeights(font);
  const float apparent = font.GetApparentEm();
  piece.em = em * apparent * scale;
  piece.blank_width = qvGetBlankWidth(font) * em * scale;
  piece.line_height = (heights.ascent + heights.descent) * em;
  piece.baseline = qvRounded(baseline);
  // Fonts may claim far more height than their letters have, so the box keeps within usual bounds,
  // while the line height takes the claim as it is. With an em of 200, an apparent em of 1 and an
  // ascent of 1.2, the top is 190 above the baseline, not 240.
  piece.box.top = qvRounded(baseline - std::clamp(heights.ascent, 0.8f, 0.95f) * em * apparent);
  piece.box.bottom = qvRounded(baseline + std::clamp(heights.descent, 0.2f, 0.3f) * em * apparent);
}

// Only for such glyphs do the leftmost and rightmost letters and the baseline of the first one
// describe the whole.
bool IsUprightLine(const qvTextGlyphs& glyphs) {
  return glyphs.GetAngle() == 0 && glyphs.GetShape().d > 0 && !glyphs.GetFont()->IsUpright() &&
         glyphs.GetEm() > 0;
}

// Needs at least one letter, as the first gives the baseline. The range is stored before
// GetLetters is called, because that reads it.
void MeasureLetters(qvTextPiece& piece, std::size_t first, std::size_t count) {
  piece.kind = PieceKind::Glyphs;
  piece.first_glyph = first;
  piece.glyph_count = count;
  const qvContentText letters = piece.GetLetters();
  float left = letters.places[0].x, right = left;
  for (std::size_t i = 0; i < count; ++i) {
    const auto advance = static_cast<float>(letters.codes[i].advance * letters.em_to_page.a);
    // Letters need not advance from left to right, as an accent may be set back, so the edges are
    // sought among all of them.
    left = std::min(left, letters.places[i].x);
    right = std::max(right, letters.places[i].x + advance);
  }
  piece.box.left = qvRounded(left);
  piece.box.right = qvRounded(right);
  MeasureFont(piece, letters.font, piece.glyphs->GetEm(), piece.glyphs->GetHorizontalScale() / 100,
              letters.places[0].y);
}

// From the first letter of the first part to the last one of the last.
void MeasureParts(qvTextPiece& piece, const std::vector<qvContentText>& parts) {
  // The parts are views into the codes of the whole, so the distance between pointers is an index.
  // Parts with codes 2 to 5 and 9 to 12 give first 2 and count 11, with the gap included.
  const IqvLineFont::Code* const all = piece.glyphs->AsShown().codes.data();
  const IqvLineFont::Code* const first = parts.front().codes.data();
  const IqvLineFont::Code* const end = parts.back().codes.data() + parts.back().codes.size();
  MeasureLetters(piece, static_cast<std::size_t>(first - all),
                 static_cast<std::size_t>(end - first));
}

void MeasureLayout(qvTextPiece& piece) {
  const qvText& text = *piece.text;
  const qvTextLayout layout = text.GetTextLayout();
  const qvRef<qvPDFFont> font = text.GetFont();
  // Returning here leaves the piece as BeginPiece made it, with no kind set.
  if (!font || font->IsUpright() || text.GetTextStyle().angle % 3600 != 0 || layout.shape.d <= 0 ||
      layout.quarter_turns != 0 || layout.flip_horizontal || layout.flip_vertical) {
    return;
  }
  const qvFormatText laid_out = text.FormatText();
  const auto& lines = laid_out.GetLines();
  // A text with breaks in it counts as several lines even if no more than one was laid out, unless
  // its layout is for a single line.
  const bool has_breaks = text.GetText()->ToWide().find_first_of(u"\r\n") != std::u16string::npos;
  const bool is_line = layout.single_line || (lines.size() <= 1 && !has_breaks);
  piece.kind = is_line ? PieceKind::Line : PieceKind::Lines;
  // MeasureFont overwrites top and bottom, so the box is kept to be put back for several lines or
  // a host's font.
  const qvRect rect = piece.box;
  // The baseline is that of the first line; when there are no lines, the top of the layout box
  // stands in for its origin.
  MeasureFont(piece, *font, qvPointsToTwips(font->GetSize()), layout.horizontal_scale / 100,
              (lines.empty() ? layout.box.top : lines[0].origin.y) + laid_out.GetAscent());
  // The box of a host's text is what the host says.
  if (!is_line || !text.GetTextFont().own) piece.box = rect;
}

qvTextPiece BeginPiece(qvRef<qvText> text, std::size_t place) {
  qvTextPiece piece;
  piece.box = text->GetIntegerRect().Normalized();
  piece.baseline = piece.box.bottom;
  piece.glyphs = text->GetGlyphs();
  piece.place = place;
  // Both point at the same text until an edit, which is how Edit knows that it has to copy. The
  // move comes last, since the lines above still read the text.
  piece.original = text;
  piece.text = std::move(text);
  return piece;
}

bool IsSameMatrix(const qvMatrix& a, const qvMatrix& b) {
  constexpr double rounding = 0.02;  // twips: a thousandth of a point
  // The offsets are left out, so where the two stand on the page makes no difference.
  return std::max({std::fabs(a.a - b.a), std::fabs(a.b - b.b), std::fabs(a.c - b.c),
                   std::fabs(a.d - b.d)}) <= rounding;
}

bool AreAsLarge(const qvFontRecord& a, const qvFontRecord& b) {
  constexpr std::int64_t rounding = 10;
  // Widened to 64 bits, so that the difference of two extreme sizes cannot overflow.
  return std::abs(std::int64_t{a.size} - b.size) <= rounding && a.underline == b.underline &&
         a.strike_out == b.strike_out;
}

bool IsSameFontKey(const qvString& a, const qvString& b) {
  if (a.IsEqual(b)) return true;
  // Keys that differ may still mean one font, when the sizes are off by a rounding or two names
  // lead to the same installed font. If either key cannot be parsed, the fonts count as different.
  const auto first = qvParseFontKey(a.ToWide()), second = qvParseFontKey(b.ToWide());
  return first && second && AreAsLarge(*first, *second) && first->weight == second->weight &&
         first->italic == second->italic &&
         qvResolveInstalledFontName(first->face_name) ==
             qvResolveInstalledFontName(second->face_name);
}

// However near they lie.
bool HaveSameLines(const qvTextPiece& a, const qvTextPiece& b) {
  return (a.underline != 0) == (b.underline != 0) && (a.strike_out != 0) == (b.strike_out != 0);
}

// As makers of books do it to get even edges.
bool IsStretchedABit(double scale, double other) {
  // Scales of 100 and 109 pass, 100 and 112 do not; the order of the two does not matter.
  return std::max(scale, other) < 1.1 * std::min(scale, other);
}

bool AreShapedAlike(const qvTextLayout& a, const qvTextLayout& b) {
  return a.shape == b.shape && a.right_to_left == b.right_to_left;
}

}  // namespace

// The result is a view into the glyphs, which must be there and outlive it. Its end is the place
// of the letter that follows, or the end of the whole where none does.
qvContentText qvTextPiece::GetLetters() const {
  const qvContentText all = glyphs->AsShown();
  const std::size_t end = first_glyph + glyph_count;
  return {all.font, all.codes.subspan(first_glyph, glyph_count),
          all.places.subspan(first_glyph, glyph_count),
          end < all.places.size() ? all.places[end] : all.end, all.em_to_page};
}

COLORREF qvTextPiece::GetColor() const {
  if (!glyphs) return text->GetTextStyle().color;
  // Text that is only outlined shows the colour of its pen, not that of its fill.
  const bool is_outline = text->GetRenderingMode() == TextRenderMode::Stroke;
  return is_outline ? text->GetPen().GetColor() : text->GetFill().color;
}

qvText& qvTextPiece::Edit() {
  // The first edit copies, so the original stays as it was; later ones find the copy and change
  // that. Pieces that qvCutText split off have a text of their own already and need none.
  if (text == original) text = original->MakeCopy();
  text->SetModified(true);
  return *text;
}

qvTextPiece qvMeasureText(qvRef<qvText> text, std::size_t place) {
  qvTextPiece piece = BeginPiece(std::move(text), place);
  if (!piece.glyphs) {
    MeasureLayout(piece);
  } else if (IsUprightLine(*piece.glyphs)) {
    // Cut here only to find where the letters begin and end; the piece still spans all parts. If
    // there are no parts, the whole content is measured.
    const std::vector<qvContentText> parts = qvCutAtWideGaps(piece.glyphs->AsShown());
    MeasureParts(piece, parts.empty() ? std::vector{piece.glyphs->AsShown()} : parts);
  }
  return piece;
}

void qvCutText(qvRef<qvText> text, std::size_t place, qvTextPieces& pieces,
               std::span<const float> rules) {
  // Texts without glyphs have nothing to cut, and those with a box stay in one piece with it.
  if (!text->HasGlyphs() || text->HasBox()) return pieces.push_back(qvMeasureText(text, place));
  qvTextPiece whole = BeginPiece(text, place);
  const std::vector<qvContentText> parts = qvCutAtWideGaps(whole.glyphs->AsShown(), rules);
  const bool is_upright = IsUprightLine(*whole.glyphs);
  // A single part needs no new text, only the measures of that part. Several parts that are not
  // upright stay together too, unmeasured. With no parts at all, the loop below does not run and
  // no piece is added.
  if (parts.size() == 1 || (!parts.empty() && !is_upright)) {
    if (is_upright) MeasureParts(whole, parts);
    return pieces.push_back(std::move(whole));
  }
  const IqvLineFont::Code* const all = whole.glyphs->AsShown().codes.data();
  std::size_t end = 0;  // of the part before
  for (const qvContentText& part : parts) {
    const auto first = static_cast<std::size_t>(part.codes.data() - all);
    qvGlyphWords words = whole.glyphs->GetWords(first, part.codes.size());
    qvTextPiece& piece =
        pieces.emplace_back(BeginPiece(text->MakeWithGlyphs(part, std::move(words)), place));
    // The first part alone stands for the text that was cut, so that it is not accounted for
    // twice.
    piece.original = &part == &parts.front() ? text : nullptr;
    // A single skipped code is an ordinary blank. If the part before ended at 5, one that begins
    // at 6 has none of these, one at 7 does.
    piece.has_blanks_before = end > 0 && first > end + 1;
    end = first + part.codes.size();
    // Counted from 0 again, because the new text holds nothing but the glyphs of this part.
    MeasureLetters(piece, 0, part.codes.size());
  }
}

bool qvTouches(const qvTextPiece& before, const qvTextPiece& next) {
  // Negative where the two overlap. Its size alone is judged, so an overlap as large as a wide gap
  // parts them as well.
  const auto gap = static_cast<float>(next.box.left - before.box.right);
  return before.kind == PieceKind::Glyphs && next.kind == PieceKind::Glyphs &&
         next.box.top < before.box.bottom && before.box.top < next.box.bottom &&
         next.box.right > before.box.left && !qvIsWideGap(std::fabs(gap), before.em);
}

bool qvAreInOneCell(const qvTextPiece& before, const qvTextPiece& next) {
  // Letters may reach a little over a border. With an em of 200 and a piece that ends at 1000, a
  // border parts the two from 980 on. The cap keeps a huge em from overflowing the integer.
  const auto overlap = static_cast<std::int32_t>(std::min(before.em, 1e6f) / 10);
  return before.cell == next.cell && !next.begins_column &&
         next.left_border < before.box.right - overlap;
}

std::optional<qvTextPiece> qvFindBlankBetween(const qvTextPiece& before, const qvTextPiece& next) {
  if (!next.blank_before) return std::nullopt;
  qvTextPiece blank = qvMeasureText(next.blank_before);
  // The blank may turn out to lie elsewhere, so it counts only on the same baseline, give or take
  // 10 twips, and between the left edges of the two, with as much leeway at the next one.
  const bool is_between = std::abs(blank.baseline - next.baseline) <= 10 &&
                          blank.box.left > before.box.left && blank.box.left < next.box.left + 10;
  return is_between ? std::optional(std::move(blank)) : std::nullopt;
}

void qvSortPieces(qvTextPieces& pieces) {
  // Pieces are large, so they move only once.
  std::vector<qvTextPiece*> drawn;
  for (qvTextPiece& piece : pieces)
    drawn.push_back(&piece);
  // Back to the order of drawing, in which letters that touch follow each other. Parts cut from
  // one text share a place, and the stable sort leaves them in their order.
  std::ranges::stable_sort(drawn, {}, &qvTextPiece::place);
  struct Group {
    std::span<qvTextPiece*> pieces;
    qvRect box;  // as high as the largest of them
    float em;
  };
  std::vector<Group> groups;
  // Taken by reference, as a group begins at the address of this entry. The groups are spans of
  // this list, so it must not grow or be sorted again while they are in use.
  for (qvTextPiece*& piece : drawn) {
    if (groups.empty() || !qvTouches(*groups.back().pieces.back(), *piece))
      groups.push_back({{&piece, 0}, piece->box, piece->em});
    auto& [members, box, em] = groups.back();
    members = {members.data(), members.size() + 1};
    box.right = std::max(box.right, piece->box.right);
    // The largest piece gives the height by which rows are found. A raised sign of em 120 beside a
    // word of 200 thus cannot pull the group to another row.
    if (piece->em > em) box = {box.left, piece->box.top, box.right, piece->box.bottom};
    em = std::max(em, piece->em);
  }
  // Only the groups change places; within one, the order of drawing stays, even where a letter is
  // set back.
  qvSortInRows(groups.begin(), groups.end(), [](const Group& group) { return group.box; });
  qvTextPieces sorted;
  sorted.reserve(pieces.size());
  for (const Group& group : groups) {
    for (qvTextPiece* const piece : group.pieces)
      sorted.push_back(std::move(*piece));
  }
  // The pieces now lie in other storage, so pointers taken to them before the sort are no longer
  // valid.
  pieces = std::move(sorted);
}

bool qvHaveSameFont(const qvTextPiece& a, const qvTextPiece& b) {
  if (!HaveSameLines(a, b)) return false;
  if (a.glyphs && b.glyphs) {
    const qvContentText first = a.glyphs->AsShown(), second = b.glyphs->AsShown();
    // Fonts of glyphs are the same only if they share one root object; equal names are not enough.
    return &first.font.GetRoot() == &second.font.GetRoot() &&
           IsSameMatrix(first.em_to_page, second.em_to_page);
  }
  // Reached as well when only one of the two has glyphs; then the fonts of the texts decide.
  const qvTextFont first = a.text->GetTextFont(), second = b.text->GetTextFont();
  const qvTextLayout one = a.text->GetTextLayout(), other = b.text->GetTextLayout();
  return first.own == second.own && first.faces == second.faces && AreShapedAlike(one, other) &&
         one.horizontal_scale == other.horizontal_scale &&
         IsSameFontKey(first.GetKey(), second.GetKey());
}

bool qvHaveSameFace(const qvTextPiece& a, const qvTextPiece& b) {
  if (!a.glyphs || !b.glyphs) return qvHaveSameFont(a, b);
  const qvContentText first = a.glyphs->AsShown(), second = b.glyphs->AsShown();
  qvMatrix matrix = first.em_to_page;
  if (!IsStretchedABit(matrix.a, second.em_to_page.a)) return false;
  // Once the stretch is found to be slight, it is made equal, so that the comparison below judges
  // the rest of the matrix.
  matrix.a = second.em_to_page.a;
  return &first.font.GetRoot() == &second.font.GetRoot() &&
         IsSameMatrix(matrix, second.em_to_page) && HaveSameLines(a, b);
}

// The face may differ here. A font key that cannot be parsed makes the answer no.
bool qvAreAsLarge(const qvTextPiece& a, const qvTextPiece& b) {
  const auto first = qvParseFontKey(a.text->GetTextFont().GetKey().ToWide());
  const auto second = qvParseFontKey(b.text->GetTextFont().GetKey().ToWide());
  const qvTextLayout one = a.text->GetTextLayout(), other = b.text->GetTextLayout();
  return first && second && AreAsLarge(*first, *second) && AreShapedAlike(one, other) &&
         IsStretchedABit(one.horizontal_scale, other.horizontal_scale);
}

bool qvIsUnclipped(const qvTextPiece& piece) {
  const qvClip* clip = piece.text->GetClip().get();
  if (!clip) return true;
  // Cells of tables clip their lines closely, above and below.
  const std::u16string text = piece.text->GetText()->ToWide();
  const bool has_descenders = text.find_first_of(u"gjpqyQ") != text.npos;
  const auto baseline = static_cast<float>(piece.baseline);
  // A closer box than that of the piece. With a baseline at 1000 and an em of 200 it reaches from
  // 870 to 1000, or to 1030 if there are descenders, and is 10 twips narrower at each side.
  const qvRectF letters{static_cast<float>(piece.box.left) + 10, baseline - 0.65f * piece.em,
                        static_cast<float>(piece.box.right) - 10,
                        baseline + (has_descenders ? 0.15f * piece.em : 0)};
  // Clips are nested, so each one up to the outermost has to hold the letters; the walk stops at
  // the first that cuts them.
  while (clip && clip->Contains(letters))
    clip = clip->GetParent().get();
  return clip == nullptr;
}

qvPaintingRoom qvFindSharedRoom(std::span<const qvTextPiece* const> pieces) {
  qvPaintingRoom room;
  for (const qvTextPiece* const piece : pieces)
    room = room.Shared(piece->room);
  return room;
}

// The plain fill colour is not compared, so pieces that pass may still differ in it; GetColor
// tells.
bool qvHaveSamePaint(const qvTextPiece& a, const qvTextPiece& b) {
  const qvText &one = *a.text, &other = *b.text;
  const auto &first = one.GetTransparency(), &second = other.GetTransparency();
  return !one.HasBox() && !other.HasBox() && one.GetRenderingMode() == other.GetRenderingMode() &&
         (!qvStrokesText(one.GetRenderingMode()) || one.GetPen() == other.GetPen()) &&
         one.GetFill().brush == other.GetFill().brush &&
         (first && second ? *first == *second : first == second) &&
         one.GetOpacity() == other.GetOpacity() && one.GetHidden() == other.GetHidden() &&
         one.IsVisible() == other.IsVisible() && one.GetLayer().IsEqual(other.GetLayer()) &&
         one.GetHyperLink().IsEqual(other.GetHyperLink()) &&
         (one.GetClip() == other.GetClip() || (qvIsUnclipped(a) && qvIsUnclipped(b)));
}

bool qvIsListMarker(const qvTextPiece& piece) {
  const qvString& text = *piece.text->GetText();
  // "-", "1." and "a)" can be markers; "10." is too long.
  if (text.IsEmpty() || text.GetLength() > 2) return false;
  const char16_t first = text.GetAt(0), mark = text.GetAt(text.GetLength() - 1);
  if (text.GetLength() == 2 && !qvIsAsciiDigit(first) && !qvIsAsciiLetter(first)) return false;
  if (std::u16string_view(u".)-\u00AD*").find(mark) != std::u16string_view::npos) return true;
  // The bullet of that font has the code of the middle dot.
  if (std::u16string_view(u"\u00B7\u00B0\u2022").find(mark) == std::u16string_view::npos)
    return false;
  // These signs are bullets only in that font; in others they may be a degree sign or a dot
  // between words.
  const qvRef<qvPDFFont> font = piece.glyphs ? piece.glyphs->GetFont() : piece.text->GetFont();
  return font && font->MatchesName("Symbol");
}

FString qvGetTrimmedText(const qvTextPiece& piece) {
  const FString& text = *piece.text->GetFormattedText();
  // The end is behind the last character that stays. Text of nothing but blanks and tabs makes
  // both meet and gives an empty string.
  int first = 0, end = text.GetLength();
  const auto is_blank = [&](int at) {
    return qvIsBlankChar(text.GetAt(at)) || text.GetAt(at) == 9;
  };
  while (first < end && is_blank(first))
    ++first;
  while (first < end && is_blank(end - 1))
    --end;
  return text.Mid(first, end - first);
}

std::vector<std::vector<qvTextPiece*>> qvFindRowsOfGlyphs(qvTextPieces& pieces) {
  std::vector<qvTextPiece*> all;
  for (qvTextPiece& piece : pieces) {
    if (piece.kind == qvTextPiece::Kind::Glyphs) all.push_back(&piece);
  }
  // The left edge and the place settle ties, since this sort does not keep equal pieces in order.
  std::ranges::sort(all, {}, [](const qvTextPiece* piece) {
    return std::tuple(piece->baseline, piece->box.left, piece->place);
  });
  std::vector<std::vector<qvTextPiece*>> rows;
  for (qvTextPiece* const piece : all) {
    constexpr std::int32_t rounding = 2;
    // Measured from the first piece of the row, not the one before, so a row cannot drift:
    // baselines 100 and 102 share one, 103 begins the next.
    if (rows.empty() || piece->baseline - rows.back().front()->baseline > rounding)
      rows.emplace_back();
    rows.back().push_back(piece);
  }
  // Pieces within a row still follow their slightly different baselines, so they are put in order
  // from left to right.
  for (std::vector<qvTextPiece*>& row : rows)
    std::ranges::stable_sort(row, {}, [](const qvTextPiece* piece) { return piece->box.left; });
  return rows;
}

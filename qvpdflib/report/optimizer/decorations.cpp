/*
 * Turns level lines and thin frames that run along text into underlines and strike-outs of that
 * text, and marks pieces that have the bar of a fraction near them. qvTakeDecoration looks for
 * lines as wide as one piece, qvTakeSharedDecorations for one line along several. Both keep the
 * result in the piece and set the object's entry to null, so whatever walks the objects afterwards
 * must expect null. qvApplyDecorations then writes the kept values into the text; until it has
 * run, a taken line exists just as a number in its piece. Heights grow downwards.
 */
#include "report/optimizer/decorations.h"

#include <algorithm>
#include <span>

#include "core/values/layout_math.h"
#include "fonts/rich_text/rich_text.h"
#include "fonts/rich_text/text_rule.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/content/writing/glyph_cutting.h"
#include "report/text/layout/text_parts.h"
#include "report/text/object/text_glyphs.h"

namespace {

// Nothing for what is no horizontal line.
std::optional<qvRect> FindLevelLine(const qvPDFObject& object, std::int32_t height_of_text) {
  const bool is_frame = object.GetType() == qvObjectTypeFrame;
  if (!is_frame && object.GetType() != qvObjectTypeLine) return std::nullopt;
  const qvRect rect = object.GetIntegerRect().Normalized();
  const std::optional<qvRect> line = is_frame ? qvFrameToLine(rect, height_of_text) : rect;
  // A sloping line has a top that differs from its bottom and drops out here.
  return line && line->top == line->bottom ? line : std::nullopt;
}

// Two inks of a printer may be one colour up to rounding.
bool IsSameColor(COLORREF a, COLORREF b) {
  // Each of the four bytes is compared by itself: 0x80 and 0x83 count as the same, 0x80 and 0x84
  // don't.
  constexpr int rounding = 3;
  for (const int shift : {0, 8, 16, 24}) {
    if (std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) >
        rounding)
      return false;
  }
  return true;
}

// A plain line of the piece's colour.
bool IsPaintedAs(const qvPDFObject& line, const qvTextPiece& piece) {
  // A frame has its colour in the fill, a line in the pen. Layer and hidden state must agree too,
  // because the decoration will be shown and hidden with the text from then on.
  const bool is_frame = line.GetType() == qvObjectTypeFrame;
  const bool is_plain = is_frame ? !line.GetFill().brush : line.GetPen().GetStyle() == qvPen::Solid;
  const COLORREF color = is_frame ? line.GetFill().color : line.GetPen().GetColor();
  return is_plain && IsSameColor(color, piece.GetColor()) && !line.IsAnnotation() &&
         !line.HasValidText() && line.GetHidden() == piece.text->GetHidden() &&
         line.GetLayer().IsEqual(piece.text->GetLayer());
}

// The height at which the object is a line of the piece's colour and width.
std::optional<std::int32_t> FindLineAlong(const qvTextPiece& piece, const qvPDFObject& object) {
  const std::optional<qvRect> line = FindLevelLine(object, piece.box.Height());
  const auto ends_at = [&](std::int32_t end, std::int32_t edge) {
    constexpr std::int32_t unseen = 16;  // twips: a pixel of a screen
    // Short pieces get less tolerance: 11 twips for a width of 100, and the full 16 from a width
    // of 150 on.
    return std::abs(end - edge) <= std::min(unseen, piece.box.Width() / 10 + 1);
  };
  if (!line || line->top <= piece.box.top || line->top >= piece.box.bottom ||
      !ends_at(line->left, piece.box.left) || !ends_at(line->right, piece.box.right) ||
      !IsPaintedAs(object, piece)) {
    return std::nullopt;
  }
  return line->top;
}

// A line up to 20 twips above the baseline still counts as an underline. With the baseline at
// 1000, y 980 is one and y 979 is a strike-out.
bool IsUnderline(const qvTextPiece& piece, std::int32_t y) {
  return piece.baseline <= y + 20;
}

// Twips.
float GetThickness(const qvPDFObject& line) {
  // A pen or frame may have no thickness at all; the rule made from it still needs some.
  constexpr float thinnest = 1;
  return std::max(line.GetType() == qvObjectTypeFrame ? line.GetBoundRect().Normalized().Height()
                                                      : line.GetPen().GetWidth(),
                  thinnest);
}

// Zero if there is neither a glyph run nor a font, which makes Decorate leave the piece alone.
float GetFontSize(const qvTextPiece& piece) {
  if (piece.glyphs) return piece.glyphs->GetEm();
  const qvRef<qvPDFFont> font = piece.text->GetFont();
  return font ? qvPointsToTwips(font->GetSize()) : 0;
}

// Lines elsewhere are the bars of roots and fractions, or the grid of a chart.
bool IsWhereTextsHaveIt(const qvTextPiece& piece, const qvPDFObject& line, std::int32_t y) {
  constexpr float most_away = 0.13f;  // em
  constexpr float most_thicker = 10;  // twips
  const qvRef<qvPDFFont> font = piece.glyphs ? piece.glyphs->GetFont() : piece.text->GetFont();
  if (!font) return false;
  const float size = GetFontSize(piece);
  // Where the line is expected, measured from the baseline: two thirds of the descent below it, or
  // a third of the ascent above it. With a descent of 0.21 and a size of 200 that is 28 twips, and
  // with an em of 200 anything from 2 to 54 passes.
  const float own =
      IsUnderline(piece, y) ? font->GetDescent() * size * 2 / 3 : -font->GetAscent() * size / 3;
  return std::fabs(static_cast<float>(y - piece.baseline) - own) <= most_away * piece.em &&
         GetThickness(line) <= (font->IsBold() ? 20 : 10) + most_thicker;
}

// Position and thickness are kept as parts of the em, so they don't depend on the size. A line
// whose middle is 30 twips below the baseline, 10 thick, at an em of 200, gives 0.15 and 0.05. The
// first glyph's own y is used where there is one, as the piece's baseline is a whole number.
void Decorate(qvTextPiece& piece, const qvPDFObject& line, std::int32_t y) {
  const float em = GetFontSize(piece);
  if (em <= 0) return;
  const qvRectF box = line.GetBoundRect().Normalized();
  const float baseline =
      piece.glyphs ? piece.GetLetters().places[0].y : static_cast<float>(piece.baseline);
  const qvTextRule rule{((box.top + box.bottom) / 2 - baseline) / em, GetThickness(line) / em};
  (IsUnderline(piece, y) ? piece.underline : piece.strike_out) = rule.AsValue();
}

bool CanBeDecorated(const qvTextPiece& piece) {
  return piece.IsLine() && qvFillsText(piece.text->GetRenderingMode());
}

std::vector<qvRect> FindBars(const qvMembers& objects) {
  constexpr std::int32_t longest = 4000;  // twips
  std::vector<qvRect> bars;
  for (const qvRef<qvPDFObject>& object : objects) {
    const bool is_frame = object && object->GetType() == qvObjectTypeFrame;
    if (!is_frame && !(object && object->GetType() == qvObjectTypeLine)) continue;
    const qvRect rect = object->GetIntegerRect().Normalized();
    const std::optional<qvRect> line = is_frame ? qvFrameToLine(rect, 0) : rect;
    if (line && line->top == line->bottom && line->Width() < longest) bars.push_back(*line);
  }
  // qvMarkFractions searches by the top, which needs this order.
  std::ranges::sort(bars, {}, &qvRect::top);
  return bars;
}

// The border of a cell that its text happens to fill ends in the small square of a crossing.
bool EndsInCrossing(const qvMembers& objects, std::size_t place) {
  // A level line has no height, so without the two twips around it an intersection with the square
  // would be empty.
  const qvRect line = objects[place]->GetIntegerRect().Normalized().Inflated(2, 2);
  // For the first object, place - 1 wraps round to a huge number, which the check of the size
  // below skips.
  for (const std::size_t beside : {place - 1, place + 1}) {
    if (beside >= objects.size() || !objects[beside]) continue;
    const qvRect square = objects[beside]->GetIntegerRect().Normalized();
    if (std::max(square.Width(), square.Height()) <= 30 && !square.Intersected(line).IsEmpty())
      return true;
  }
  return false;
}

}  // namespace

// Gives the middle line of a frame that is thin in exactly one direction. One that is thin in both
// is a dot and one that is thin in neither is an area, so both give nothing. A flat frame from 0
// to 1000, with its top at 100 and its bottom at 120, becomes the line at y 110.
std::optional<qvRect> qvFrameToLine(const qvRect& frame, std::int32_t reference_size) {
  const auto is_thin = [&](std::int32_t extent) {
    return qvCompareWithTolerance(extent, 30, reference_size, 10) < 1;
  };
  const bool is_flat = is_thin(frame.Height());
  if (is_flat == is_thin(frame.Width())) return std::nullopt;
  const std::int32_t x = frame.left + frame.Width() / 2, y = frame.top + frame.Height() / 2;
  return is_flat ? qvRect{frame.left, y, frame.right, y} : qvRect{x, frame.top, x, frame.bottom};
}

void qvMarkFractions(qvTextPieces& pieces, const qvMembers& objects) {
  const std::vector<qvRect> bars = FindBars(objects);
  const auto has_bar = [&](const qvTextPiece& piece, float from, float to) {  // em below its line
    const std::int32_t first = piece.baseline + qvRounded(from * piece.em);
    const std::int32_t last = piece.baseline + qvRounded(to * piece.em);
    // Bars at the right height but beside the piece use up looks too, so a page crowded with them
    // can't make this slow; a bar after the twentieth isn't found.
    constexpr int most_looks = 20;
    auto bar = std::ranges::lower_bound(bars, first, {}, &qvRect::top);
    for (int looks = 0; bar != bars.end() && bar->top <= last && looks < most_looks; ++bar, ++looks)
      if (bar->left < piece.box.right && bar->right > piece.box.left) return true;
    return false;
  };
  for (qvTextPiece& piece : pieces) {
    // With the baseline at 1000 and an em of 200, a bar above lies between y 760 and 880, one
    // below between 1020 and 1120.
    piece.has_bar_above = has_bar(piece, -1.2f, -0.6f);
    piece.has_bar_below = has_bar(piece, 0.1f, 0.6f);
  }
}

void qvTakeDecoration(qvTextPiece& piece, qvMembers& objects) {
  if (!CanBeDecorated(piece)) return;
  constexpr std::size_t around = 50;
  // Just the objects near the piece in the list are tried, 50 before it and 49 behind. Taking the
  // smaller of the two numbers below keeps the unsigned subtraction from wrapping.
  const std::size_t end = std::min(piece.place + around, objects.size());
  for (std::size_t place = piece.place - std::min(piece.place, around); place < end; ++place) {
    const auto y = objects[place] ? FindLineAlong(piece, *objects[place]) : std::nullopt;
    if (!y || !IsWhereTextsHaveIt(piece, *objects[place], *y)) continue;
    if (EndsInCrossing(objects, place)) continue;
    // A piece whose glyphs can't be laid out again couldn't carry the decoration later, so the
    // line stays an object.
    if (piece.glyphs && !piece.CanLayOutAgain(qvLigatures::Count)) return;
    Decorate(piece, *objects[place], *y);
    // The entry is emptied and not erased, because the pieces refer to objects by their place. The
    // search goes on, as a piece may have both an underline and a strike-out.
    objects[place] = nullptr;
  }
}

void qvTakeSharedDecorations(qvTextPieces& pieces, qvMembers& objects) {
  for (std::size_t place = 0; place < objects.size(); ++place) {
    constexpr std::int32_t usual_height = 200;  // twips
    const auto line = objects[place] ? FindLevelLine(*objects[place], usual_height) : std::nullopt;
    if (!line) continue;
    const auto lies_along = [&](const qvTextPiece& piece) {
      // The limit on the em keeps the conversion to a whole number in range.
      const auto room = static_cast<std::int32_t>(std::min(piece.em, 1e6f) / 4);
      const std::int32_t middle = piece.box.left + piece.box.Width() / 2;
      return CanBeDecorated(piece) && middle > line->left && middle < line->right &&
             piece.box.left >= line->left - room && piece.box.right <= line->right + room &&
             line->top > piece.box.top && line->top < piece.box.bottom &&
             IsPaintedAs(*objects[place], piece) &&
             IsWhereTextsHaveIt(piece, *objects[place], line->top);
    };
    constexpr std::ptrdiff_t most = 500;
    // The pieces must be in order of their place for this search. From the line's own place the
    // run grows both ways and stops at the first piece that doesn't lie along it.
    const auto next = std::ranges::lower_bound(pieces, place, {}, &qvTextPiece::place);
    auto first = next, end = next;
    while (first != pieces.begin() && next - first < most && lies_along(*(first - 1)))
      --first;
    while (end != pieces.end() && end - next < most && lies_along(*end))
      ++end;
    const std::span<qvTextPiece> decorated(first, end);
    if (decorated.size() < 2 || EndsInCrossing(objects, place)) continue;
    qvRect all = decorated.front().box;
    for (const qvTextPiece& piece : decorated)
      all = all.United(piece.box);
    // The line may stick out by half an em at each end; one that goes further is more likely a
    // border or a rule of the page. At an em of 200 that is 100 twips, while a piece may stick out
    // of the line by 50.
    const float room = decorated.front().em / 2;
    if (static_cast<float>(all.left - line->left) > room ||
        static_cast<float>(line->right - all.right) > room ||
        !std::ranges::all_of(decorated, [](const qvTextPiece& piece) {
          return !piece.glyphs || piece.CanLayOutAgain(qvLigatures::Count);
        })) {
      // It is all or nothing: the line is one object, so if a single piece can't take its part,
      // none does and the line stays.
      continue;
    }
    for (qvTextPiece& piece : decorated)
      Decorate(piece, *objects[place], line->top);
    objects[place] = nullptr;
  }
}

void qvApplyDecorations(qvTextPiece& piece) {
  if (!piece.underline && !piece.strike_out) return;
  std::vector<float> places;
  if (piece.glyphs) {
    // The blanks at its ends had no line.
    piece.text = piece.text->MakeWithGlyphs(piece.GetLetters(), {});
    // Taken now, because the blanks have to keep these widths when the text is set again below.
    places = piece.text->GetGlyphs()->GetTextOffsets();
  }
  qvText& text = piece.Edit();
  FString rich = *text.GetFormattedText();
  qvFontRecord font = qvParseFontKey(text.GetTextFont().GetKey().ToWide()).value_or(qvFontRecord());
  // The exchange clears the value, so a second call finds nothing to do. The decoration goes into
  // both the font's key and the attributes of the characters; the attribute carries the position
  // and thickness, the key just that there is one.
  if (const std::int32_t value = std::exchange(piece.underline, 0)) {
    font.underline = 1;
    rich.SetAttribute(0, rich.GetLength() - 1, TextAttribute::Underline, value);
  }
  if (const std::int32_t value = std::exchange(piece.strike_out, 0)) {
    font.strike_out = 1;
    rich.SetAttribute(0, rich.GetLength() - 1, TextAttribute::StrikeOut, value);
  }
  qvTextStyle style = text.GetTextStyle();
  style.font = qvString::FromWide(qvMakeFontKey(font));
  text.SetTextStyle(style);
  // Blanks that the font lacks are as wide as its gaps, until a line runs through them.
  if (const qvTextFont fonts = text.GetTextFont(); fonts.own && !places.empty())
    text.SetStyledLine(rich, fonts, places);
  else
    text.SetRichText(rich);
  // From here on the text itself holds the content. The old glyphs know nothing of the decoration
  // and must not be used any more.
  piece.kind = qvTextPiece::Kind::Line;
  piece.glyphs = nullptr;
}

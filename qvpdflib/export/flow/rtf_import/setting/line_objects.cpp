/*
 * Turns lines that are already broken, aligned and placed into elements of the area's layout.
 * AppendLines first tries one text object for all of them: MakeWholeText lets it lay itself out
 * and keeps it only if its lines start at the same characters. Otherwise PieceMaker cuts each line
 * at its tabs and where the look changes too much, and puts each piece at the edges that were
 * measured. Shading and rules are appended before the text in both cases.
 */
#include "export/flow/rtf_import/setting/line_objects.h"

#include <algorithm>

#include "export/flow/rtf_import/setting/shape_objects.h"
#include "platform/rounding.h"
#include "report/objects/shapes/line.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace rtf_import {

namespace {

// Twips that a box has beyond its text, for what rounding adds.
constexpr float kSlack = 2;
constexpr float kSlackBelow = 0.25f;

// ---- As one text ----

// A text object has one box and one distance of lines, and an indent only at the left.
bool StandEvenly(std::span<const TextLine> lines, Alignment alignment) {
  // A first line at 720 over others at 0 is an indent of 720, which left-aligned text can have; a
  // hanging one would be negative and is refused. Word spacing in the last line means that the
  // paragraph is justified and goes on in another area, which is refused too.
  const TextLine &first = lines.front(), &last = lines.back();
  const std::int32_t indent = first.room.left - last.room.left;
  if (indent < 0 || (indent > 0 && alignment != Alignment::Left) || last.word_spacing != 0)
    return false;
  // This is the top that the next line must have. With a height of 280, lines at 1000, 1280 and
  // 1560 pass, while a gap or a taller line ends the check.
  std::int32_t top = first.top;
  return std::ranges::all_of(lines, [&](const TextLine& line) {
    return line.top == std::exchange(top, top + first.height) && line.height == first.height &&
           line.room.right == first.room.right &&
           (&line == &first || line.room.left == last.room.left);
  });
}

// Only a single line without room gets a box as narrow as its text. Otherwise the margins of the
// last line count, as the first may be indented, and the object has that indent itself. The top
// and the bottom are filled in later.
qvRectF GetBoxOfLines(std::span<const TextLine> lines, bool is_tight) {
  const TextLine& last = lines.back();
  if (is_tight) return {last.edges.front(), 0, last.edges.back() + kSlack, 0};
  return {static_cast<float>(last.room.left), 0, static_cast<float>(last.room.right), 0};
}

// Null when it wouldn't look the same.
qvRef<qvText> MakeWholeText(const MeasuredText& text, std::span<const TextLine> lines,
                            Alignment alignment, bool has_room) {
  // An empty line has no text object. MakeLine then gives it a layout without pieces, which still
  // has its top and height.
  const Range range{lines.front().range.start, lines.back().range.end};
  if (range.start == range.end || !text.IsUniform(range) || !StandEvenly(lines, alignment))
    return nullptr;
  qvTextStyle style = text.GetStyle(range);
  // A single line would be stretched.
  const bool is_single = lines.size() == 1;
  if (is_single && alignment == Alignment::Justify) alignment = Alignment::Left;
  style.horizontal_alignment = static_cast<std::int16_t>(alignment);
  const qvRef<qvText> object = text.MakeText(range, style);

  const auto distance = static_cast<float>(lines.front().height);
  const float em = static_cast<float>(text.GetSpans(range)[0].format.size) * 10;
  object->SetLineLayout({.indentation = lines.front().room.left - lines.back().room.left,
                         .leading = is_single && !has_room ? 0 : distance / em});
  // Who makes it longer finds it within its margins, and what follows below it.
  if (has_room) object->SetAttribute(u"AutoResize", AttributeValue(true));
  qvRectF box = GetBoxOfLines(lines, is_single && !has_room);
  qvTextLayout layout = object->GetTextLayout();
  layout.box = box;
  // The box has no height yet, so it must not limit this trial.
  layout.limited_to_box = false;
  const qvFormatText laid_out(*object->GetFormattedText(), object->GetTextFont(), layout);
  // The object counts from its own first character, the lines from that of the paragraph: in a
  // range from 40, its line at 25 has to match the one at 65. A different number of lines fails as
  // well.
  const auto starts_alike = [&range](const qvFormatText::Line& its, const TextLine& own) {
    return range.start + its.start == own.range.start;
  };
  if (!std::ranges::equal(laid_out.GetLines(), lines, starts_alike)) return nullptr;

  // Both baselines have to meet. With a top of 1000, an ascent of 220 and 200 in the object's own
  // layout, the box begins at 1020.
  box.top = static_cast<float>(lines.front().top) + lines.front().ascent - laid_out.GetAscent();
  // The last line counts with its tallest height instead of the line height, so that a tight
  // leading leaves room for its descenders: 840 - 280 + 300 makes 860, and the slack.
  box.bottom = box.top + kSlackBelow + laid_out.GetTextHeight() - laid_out.GetLineHeight() +
               laid_out.GetTallestHeight();
  object->SetBoundRect(box);
  return object;
}

// ---- Line by line ----

class PieceMaker {
 public:
  // The last piece can have the rest of the line as its room.
  PieceMaker(Setting& setting, const MeasuredText& text, const TextLine& line, bool has_room)
      : setting_(setting),
        text_(text),
        line_(line),
        characters_(text.GetText()),
        has_room_(has_room) {}

  std::unique_ptr<LineLayout> MakeLine() const {
    auto layout = std::make_unique<LineLayout>(line_.top, line_.height);
    for (std::size_t start = line_.range.start; start < line_.range.end;) {
      const Range piece{start, FindEnd(start)};
      // Text with right-to-left letters goes another way, since its pieces can't be cut before the
      // order in which they are seen is known.
      if (text_.HasRightToLeft())
        AppendInOrder(*layout, Trimmed(piece));
      else if (const qvRef<qvText> last = MakeLastPiece(piece))
        layout->AppendObject(last);
      else if (piece.start < piece.end)
        layout->AppendObject(
            MakePiece(piece, line_.GetEdge(piece.start), line_.GetEdge(piece.end)));
      // Stepping over the tab is what moves the loop on when a piece is empty, as between two
      // tabs.
      start = piece.end + (piece.end < line_.range.end && characters_[piece.end] == u'\t');
    }
    return layout;
  }

 private:
  // A piece ends at a tab, at a picture, or at a span that one text object couldn't show together
  // with the first. A mere change of size or colour doesn't end it. With right-to-left letters
  // only tabs count, and AppendInOrder parts the spans later.
  std::size_t FindEnd(std::size_t start) const {
    const std::span<const MeasuredText::Span> spans = text_.GetSpans({start, line_.range.end});
    std::size_t end = start;
    for (const MeasuredText::Span& span : spans) {
      if (&span != &spans[0] && !text_.HasRightToLeft() &&
          !MeasuredText::GoTogether(spans[0], span))
        break;
      for (; end < std::min(span.range.end, line_.range.end); ++end) {
        if (characters_[end] == u'\t') return end;
      }
    }
    return end;
  }

  // Null for all others, and where the line is as good as full.
  qvRef<qvText> MakeLastPiece(Range piece) const {
    constexpr float least_room = 720;
    const auto right = static_cast<float>(line_.room.right);
    // With the right margin at 9000, text that ends at 8400 leaves 600, which is too little, and
    // the piece stays as narrow as it is.
    if (!has_room_ || piece.end < line_.range.end || right - line_.edges.back() < least_room)
      return nullptr;
    const std::int32_t left = qvRounded(line_.GetEdge(piece.start));
    // The edges can stay empty because MakeWholeText reads them only for a line without room. The
    // word spacing is handed on so that a justified line is refused there and becomes a plain
    // piece.
    const TextLine rest{.range = piece,
                        .edges = {},
                        .word_spacing = line_.word_spacing,
                        .room = {left, line_.room.right},
                        .top = line_.top,
                        .height = line_.height,
                        .ascent = line_.ascent};
    return MakeWholeText(text_, {&rest, 1}, Alignment::Left, true);
  }

  // What was typed in one look can stand apart, so the words are ordered before they are parted.
  void AppendInOrder(LineLayout& layout, Range range) const {
    if (range.start == range.end) return;
    const bool is_from_right = text_.IsFromRight();
    // The edges run from the left in the order of typing, so in text from the right they are
    // mirrored within the line: if it goes from 1000 to 5000, a piece measured from 1000 to 2500
    // stands from 3500 to 5000.
    float left = is_from_right ? line_.edges.front() + line_.edges.back() - line_.GetEdge(range.end)
                               : line_.GetEdge(range.start);
    std::u16string words(characters_.substr(range.start, range.end - range.start));
    // In one look the words can stay in the order of typing, in one object that is marked as
    // running from the right.
    if (is_from_right && text_.GetSpans(range).size() == 1) {
      const float right = left + line_.GetEdge(range.end) - line_.GetEdge(range.start);
      const qvRef<qvPDFObject> typed = MakePiece(range, left, right, qvSpellArabic(words));
      typed->SetAttribute(u"RightToLeft", AttributeValue(true));
      return layout.AppendObject(typed);
    }
    // A line goes by its first letter, so a Latin one is lent to it.
    const std::size_t lent = is_from_right ? 0 : 1;
    words.insert(0, lent, u'A');
    const std::vector<std::size_t> order = qvFindVisualOrder(words, is_from_right);
    const std::u16string seen = qvInVisualOrder(words, is_from_right);
    // Leads from a place as seen back to the character in the text. The lent letter comes first in
    // the words, so it is taken off again: with a range from 10, an order of 5 means character 14.
    const auto typed_at = [&](std::size_t place) {
      const std::size_t at = range.start + order[place] - lent;
      return Range{at, at + 1};
    };
    // Neighbours as seen that belong to the same span make one piece. Their widths are summed
    // singly, as they needn't be neighbours in the text. The first of them is enough for MakePiece
    // to find the look, since the words are handed over.
    for (std::size_t first = lent, end = lent; first < order.size(); first = end) {
      const MeasuredText::Span* const look = &text_.GetSpans(typed_at(first))[0];
      float right = left;
      for (; end < order.size() && &text_.GetSpans(typed_at(end))[0] == look; ++end)
        right += line_.GetEdge(typed_at(end).end) - line_.GetEdge(typed_at(end).start);
      layout.AppendObject(MakePiece(typed_at(first), left, right, seen.substr(first, end - first)));
      left = right;
    }
  }

  qvRef<qvPDFObject> MakePiece(Range range, float left, float right,
                               const std::optional<std::u16string>& shown = {}) const {
    const MeasuredText::Span& first = text_.GetSpans(range)[0];
    const Heights heights = text_.GetHeights(range);
    const float baseline = static_cast<float>(line_.top) + line_.ascent;
    qvRectF box{left, baseline - heights.above, right, baseline + heights.below};
    if (first.picture) return MakePicture(setting_, *first.picture, box);

    qvTextStyle style = text_.GetStyle(range);
    // The style counts in tenths of a twip before the text is scaled: 12 twips become 120 at a
    // scale of 100, but 60 at 200, where the scale doubles them again. Blanks up to the last tab
    // weren't widened.
    if (line_.word_spacing != 0 && range.start >= GetBehindLastTab())
      style.word_spacing =
          qvRounded(line_.word_spacing * 1000 / static_cast<float>(first.format.scale));
    const qvRef<qvText> text = text_.MakeText(range, style, shown);
    text->SetLineLayout({.single_line = true});
    // Raised or lowered text takes its top from its own ascent: with a baseline at 1000, a rise of
    // 60 and an ascent of 130, that is 810.
    if (first.rise != 0) box.top = baseline - first.rise - first.heights.above;
    text->SetBoundRect(box);
    return text;
  }

  std::u16string_view GetLineText() const {
    return characters_.substr(line_.range.start, line_.range.end - line_.range.start);
  }
  std::size_t GetBehindLastTab() const {
    return line_.range.start + GetLineText().rfind(u'\t') + 1;
  }

  Range Trimmed(Range range) const {
    while (range.start < range.end && characters_[range.start] == u' ')
      ++range.start;
    while (range.start < range.end && characters_[range.end - 1] == u' ')
      --range.end;
    return range;
  }

  Setting& setting_;
  const MeasuredText& text_;
  const TextLine& line_;
  std::u16string_view characters_;
  bool has_room_;
};

}  // namespace

void AppendLines(Setting& setting, Area& area, const ParagraphFormat& format,
                 const MeasuredText& text, std::span<const TextLine> lines) {
  const TextLine &first = lines.front(), &last = lines.back();
  // An area that shrinks has no width to align to, so its text gets no room beyond its end, and
  // neither a shading object nor rules are added.
  const Alignment alignment = area.shrinks ? Alignment::Left : format.alignment;
  const bool is_shaded = format.background != qvNoColor;
  const qvRef<qvText> whole = MakeWholeText(text, lines, alignment, !area.shrinks);
  if (whole && is_shaded)
    whole->SetAttribute(u"BackColor", AttributeValue(static_cast<std::int32_t>(format.background)));

  Borders borders = format.borders;
  // A paragraph that is split between areas has its top rule only where it begins and its bottom
  // rule only where it ends. For 100 characters, the very last line has a next of 101; anything up
  // to 100 means that more follows.
  if (first.range.start > 0) borders.sides &= ~Borders::Top;
  if (last.next <= text.GetText().size()) borders.sides &= ~Borders::Bottom;
  if (!area.shrinks) {
    AppendDecoration(setting, area, format.background, borders,
                     {std::min(first.room.left, last.room.left), first.top, last.room.right,
                      last.top + last.height});
  }
  if (whole) return area.layout.AppendFlowElement(qvLayoutElement(whole));
  // What ends at a tab stop stays as narrow as it is.
  const bool begin_at_left = (alignment == Alignment::Left || alignment == Alignment::Justify) &&
                             std::ranges::all_of(format.tabs, [](const TabStop& tab) {
                               return tab.alignment == Alignment::Left;
                             });
  for (const TextLine& line : lines) {
    const PieceMaker maker(setting, text, line, begin_at_left && !area.shrinks);
    area.layout.AppendFlowElement(qvLayoutElement(maker.MakeLine()));
  }
}

void AppendDecoration(Setting& setting, Area& area, COLORREF background, const Borders& borders,
                      const qvRect& rect) {
  if (background != qvNoColor)
    area.layout.AppendFlowElement(qvLayoutElement(MakeShading(setting, background, rect)));
  // The rules keep a distance of 15 above and below, and of 60 at the sides if there is a left
  // one. The shading keeps to the rectangle itself.
  const qvRect around = rect.Inflated(borders.sides & Borders::Left ? 60 : 0, 15);
  const std::pair<Borders::Side, qvRect> rules[] = {
      {Borders::Left, {around.left, around.top, around.left, around.bottom}},
      {Borders::Right, {around.right, around.top, around.right, around.bottom}},
      {Borders::Top, {around.left, around.top, around.right, around.top}},
      {Borders::Bottom, {around.left, around.bottom, around.right, around.bottom}}};
  for (const auto& [side, ends] : rules) {
    if (!(borders.sides & side)) continue;
    setting.CountObject();
    const auto rule = qvMakeRef<qvLine>(&setting.document);
    rule->SetPen({static_cast<float>(borders.width), borders.color});
    rule->SetBoundRect(ends);
    area.layout.AppendFlowElement(qvLayoutElement(rule));
  }
}

}  // namespace rtf_import

// A layout on the page: drawn, and asked where its characters are.
#include <algorithm>
#include <cmath>

#include "dc/text/paragraph.h"
#include "dc/text/text_line.h"
#include "fonts/rich_text/rich_text_names.h"
#include "fonts/rich_text/text_rule.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/document/engine_state.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

// The outline is built in the layout's own space and then transformed, so the area turns with a
// turned box. Colours, pen and brush change between saving and restoring the state, so the text
// drawn next doesn't inherit them.
void qvFillArea(qvDC& dc, const qvRectF& area, const qvMatrix& to_page, COLORREF color,
                const qvDocumentColorRef& document_color) {
  qvPathBuilder outline;
  outline.AddRectangle(area);
  dc.SaveState();
  dc.SetColors(document_color, nullptr);
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(color));
  dc.DrawPath(outline.Finish()->Transformed(to_page), FillRule::Winding);
  dc.RestoreState();
}

// ---- Places ----

float qvFormatText::GetCaretX(const Line& line, std::size_t index) const {
  // The index counts places as shown, not as typed. From the right, the advance is taken off the
  // width up to visible_end: with the origin at 10, a width of 100 and an advance of 30, the caret
  // stands at 80. What lies behind visible_end then falls to the left of the origin.
  const float before = GetAdvance(line, line.start, index);
  if (!layout_.right_to_left) return line.origin.x + before;
  return line.origin.x + GetAdvance(line, line.start, line.visible_end) - before;
}

qvRectF qvFormatText::GetArea(const Line& line, std::size_t from, std::size_t to) const {
  // In a line from the right the caret of "from" is the right edge, so the rectangle has to be
  // normalized.
  return qvRectF{GetCaretX(line, from), line.origin.y, GetCaretX(line, to),
                 line.origin.y + line_height_}
      .Normalized();
}

std::vector<qvRectF> qvFormatText::GetAreas(const Range& range) const {
  std::vector<qvRectF> areas;
  // The search relies on the lines' ends ascending, and skips each line that ends before the
  // range.
  auto line = std::partition_point(lines_.begin(), lines_.end(),
                                   [&](const Line& one) { return one.end <= range.first; });
  for (; line != lines_.end() && line->start <= range.last; ++line) {
    const std::size_t first = std::max(range.first, line->start);
    const std::size_t end = range.last < line->end ? range.last + 1 : line->end;
    if (first < end) areas.push_back(GetArea(*line, first, end));
  }
  return areas;
}

std::vector<qvRectF> qvFormatText::GetTextRangeRects(const Range& range) const {
  std::vector<qvRectF> rects = GetAreas(range);
  // The areas are in the space of the box; on a turned page each becomes the upright rectangle
  // around it.
  for (qvRectF& rect : rects)
    rect = to_page_.BoundsOf(rect);
  return rects;
}

std::vector<qvPointF> qvFormatText::GetCharPositions() const {
  const float left = layout_.box.left + layout_.gap;
  // There is one place more than there are characters, for the caret behind the text. Without
  // lines all of them keep this corner.
  std::vector<qvPointF> positions(text_.size() + 1, {left, layout_.box.top + layout_.gap});
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    // The characters of the break stand at the end of the line.
    const std::size_t next = i + 1 < lines_.size() ? lines_[i + 1].start : positions.size();
    for (std::size_t at = line.start; at < next; ++at)
      positions[at] = {GetCaretX(line, std::min(at, line.end)), line.origin.y};
  }
  // After a break at the very end the caret stands on a line that isn't there yet.
  if (!lines_.empty() && IsBreak(text_.size() - 1)) {
    positions.back() = {left, lines_.back().origin.y + line_height_};
  }
  for (qvPointF& position : positions)
    position = to_page_.Apply(position);
  return positions;
}

// Words of the other side run against their line.
qvFormatText::Edges qvFormatText::GetEdgesAsRead(const Line& line, std::size_t index) const {
  // Needs shown_at_ to be filled, which both callers check. A neighbour in typing that is shown on
  // the opposite side gives the direction away: if three characters are shown at 7, 6 and 5, the
  // middle one begins at caret 7 and ends at 6. A character without such a neighbour counts as
  // running with its line.
  const std::size_t at = shown_at_[index];
  const bool runs_against = (index > line.start && shown_at_[index - 1] == at + 1) ||
                            (index + 1 < line.end && shown_at_[index + 1] + 1 == at);
  const float first = GetCaretX(line, at), second = GetCaretX(line, at + 1);
  return runs_against ? Edges{second, first} : Edges{first, second};
}

std::vector<qvPointF> qvFormatText::GetCaretPositions() const {
  std::vector<qvPointF> positions = GetCharPositions();
  if (shown_at_.empty()) return positions;
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    // The last line stops just behind its end, so the place that GetCharPositions found for the
    // caret after a final break stays.
    const std::size_t next = i + 1 < lines_.size() ? lines_[i + 1].start : line.end + 1;
    for (std::size_t at = line.start; at < next && line.start < line.end; ++at) {
      // A caret stands where the character typed before it ends; only the first of a line has none
      // before it there and takes the beginning of its own.
      const float x = at == line.start ? GetEdgesAsRead(line, at).begin
                                       : GetEdgesAsRead(line, std::min(at, line.end) - 1).end;
      positions[at] = to_page_.Apply({x, line.origin.y});
    }
  }
  return positions;
}

std::vector<qvFormatText::Caret> qvFormatText::GetCaretPlaces() const {
  // One position may be listed at several places: where the direction changes, the end of one
  // character and the beginning of the next lie apart.
  const std::vector<qvPointF> positions = GetCaretPositions();
  std::vector<Caret> places;
  if (!shown_at_.empty()) {
    for (const Line& line : lines_) {
      const auto add = [&](float x, std::size_t position) {
        places.push_back({to_page_.Apply({x, line.origin.y}), position});
      };
      // Its ends come first: beyond them, nobody means a letter.
      const bool goes_on = line.end < text_.size() && !EndsLine(text_[line.end]);
      if (line.start < line.end) add(GetCaretX(line, line.start), line.start);
      if (line.start < line.end && !goes_on) add(GetCaretX(line, line.end), line.end);
      for (std::size_t at = line.start; at < line.end; ++at) {
        const Edges edges = GetEdgesAsRead(line, at);
        add(edges.begin, at);
        if (at + 1 < line.end) add(edges.end, at + 1);
      }
    }
  }
  for (std::size_t at = 0; at < positions.size(); ++at)
    places.push_back({positions[at], at});
  return places;
}

std::optional<std::size_t> qvFormatText::FindCharAt(qvPointF point) const {
  // The point comes in page space, but lines are measured in that of the box. A matrix without an
  // inverse finds nothing.
  const std::optional<qvMatrix> to_box = to_page_.Inverse();
  if (!to_box) return std::nullopt;
  point = to_box->Apply(point);
  const auto line = std::partition_point(lines_.begin(), lines_.end(), [&](const Line& one) {
    return one.origin.y + line_height_ <= point.y;
  });
  if (line == lines_.end()) return std::nullopt;
  for (std::size_t at = line->start; at < line->end; ++at) {
    // The area is looked up by the shown place, but the typed index is returned. A point beside
    // the characters gets no nearest one.
    const std::size_t shown_at = shown_at_.empty() ? at : shown_at_[at];
    if (GetArea(*line, shown_at, shown_at + 1).Contains(point.x, point.y)) return at;
  }
  return std::nullopt;
}

std::vector<qvFormatText::Range> qvFormatText::FindRangesIn(const qvRectF& rect) const {
  std::vector<Range> ranges;
  const std::optional<qvMatrix> to_box = to_page_.Inverse();
  if (!to_box) return ranges;
  const qvRectF area = to_box->BoundsOf(rect.Normalized());
  const float row = (area.top + area.bottom) / 2;
  for (const Line& line : lines_) {
    const float middle = line.origin.y + line_height_ / 2;
    const bool lies_within = std::fabs(middle - row) <= line_height_ / 2;
    if (!lies_within && (middle < area.top || middle >= area.bottom)) continue;
    std::optional<Range> range;
    for (std::size_t at = line.start; at < line.end; ++at) {
      const float center = (GetCaretX(line, at) + GetCaretX(line, at + 1)) / 2;
      // A character belongs to the rectangle if its centre does. Each line gives at most one
      // range, from the first such character to the last.
      if (area.left <= center && center < area.right) range = {range ? range->first : at, at};
    }
    if (range) ranges.push_back(*range);
  }
  return ranges;
}

std::u16string qvFormatText::GetTextInRect(const qvRectF& rect) const {
  const std::optional<qvMatrix> to_box = to_page_.Inverse();
  if (!to_box) return {};
  const qvRectF area = to_box->BoundsOf(rect.Normalized());
  const qvRectF& box = layout_.box;
  // A rectangle around the whole box gets the text as it is, with all its breaks.
  if (!box.IsEmpty() && area.Intersected(box) == box) return text_;

  std::u16string found;
  bool has_paragraph_ended = false;
  for (const Line& line : lines_) {
    // This comes before lines are skipped, so a break beside the rectangle still parts what is
    // found on both sides. Wrapped lines are joined without a sign.
    has_paragraph_ended |= line.start > 0 && EndsLine(text_[line.start - 1]);
    // Where there is no neighbour to tell it from, a line need only be touched.
    const float reach = lines_.size() == 1 ? line_height_ / 2 : 0;
    const float middle = line.origin.y + line_height_ / 2;
    // A single line with its middle at 20 and a height of 10 is still found by a rectangle from 24
    // to 30; among several lines it would be left out.
    if (middle + reach < area.top || middle - reach >= area.bottom) continue;
    for (std::size_t at = line.start, next = at; at < line.end; at = next) {
      // Goes by whole characters, so a surrogate pair is measured and copied as one.
      NextCharacter(text_, next);
      const float center = (GetCaretX(line, at) + GetCaretX(line, next)) / 2;
      if (center < area.left || center >= area.right) continue;
      // The flag is cleared even when nothing has been found yet: the result never starts with a
      // break, and several in a row become one.
      if (std::exchange(has_paragraph_ended, false) && !found.empty()) found += u'\r';
      found.append(text_, at, next - at);
    }
  }
  return found;
}

// ---- Drawing ----

void qvFormatText::Draw(qvDC& dc, std::optional<Range> selection) const {
  dc.SetTextRenderMode(TextRenderMode::Fill);
  // The selection is translucent and has to come after the glyphs that it lies over.
  DrawInPresentMode(dc);
  if (selection) DrawSelection(dc, *selection);
}

void qvFormatText::DrawInPresentMode(qvDC& dc) const {
  if (text_.empty()) return;
  DrawBackgrounds(dc);
  dc.SelectFont(parts_[0].font.get());
  StartParagraph(dc);
  const bool has_links =
      std::ranges::any_of(parts_, [](const qvTextPart& part) { return part.link > 0; });
  // The direction is a setting of the device, not of this text, so the former value returns after
  // the last line.
  const bool was_reversed = std::exchange(dc.reverse_text, layout_.right_to_left);
  for (std::size_t i = 0; i < lines_.size(); ++i)
    DrawLine(dc, i, has_links);
  dc.reverse_text = was_reversed;
  if (has_links) dc.SetCurrentObject({});
  dc.EndParagraph();
}

void qvFormatText::StartParagraph(qvDC& dc) const {
  // The box is passed without to_page_; the angle of the glyphs goes along separately.
  const qvRectF& box = layout_.box;
  dc.StartParagraph({.font_key = font_key_,
                     .box = {qvRounded(box.left), qvRounded(box.top), qvRounded(box.right),
                             qvRounded(box.bottom)},
                     .width = box.Width() + 1,
                     .height = box.Height() + 1,
                     .text_length = rich_text_.GetLength(),
                     .line_height = line_height_,
                     .line_count = static_cast<std::int32_t>(lines_.size()),
                     .character_spacing = layout_.character_spacing,
                     .word_spacing = layout_.word_spacing,
                     .horizontal_alignment = static_cast<std::int32_t>(layout_.horizontal),
                     .vertical_alignment = static_cast<std::int32_t>(layout_.vertical),
                     .wraps = !layout_.single_line,
                     .horizontal_scale = layout_.horizontal_scale,
                     .angle = glyph_angle_});
}

// All of them first: none may cover what a neighbour's glyph reaches over.
void qvFormatText::DrawBackgrounds(qvDC& dc) const {
  for (const Line& line : lines_) {
    ForEachPart(line.start, line.end,
                [&](const qvTextPart& part, std::size_t from, std::size_t to) {
                  // The background of a part wins over that of the layout; where neither has a
                  // colour, nothing is filled.
                  const COLORREF color =
                      part.background != qvNoColor ? part.background : layout_.background;
                  if (color != qvNoColor) qvFillArea(dc, GetArea(line, from, to), to_page_, color);
                });
  }
}

void qvFormatText::DrawLine(qvDC& dc, std::size_t index, bool has_links) const {
  const Line& line = lines_[index];
  // An empty line at the end of the text lies behind the last part, so the index is limited to
  // that one.
  dc.SelectFont(PartOf(std::min(FindPart(line.start), part_ends_.size() - 1)).font.get());
  dc.StartLine(
      {rich_text_.Mid(static_cast<int>(line.start), static_cast<int>(line.end - line.start)),
       {qvRounded(line.origin.x), qvRounded(line.origin.y)}});
  if (layout_.right_to_left) TellOrder(dc, line);
  ForEachPart(line.start, line.end, [&](const qvTextPart& part, std::size_t from, std::size_t to) {
    if (has_links) dc.SetCurrentObject(WideToUTF8(qvGetRegisteredFontName(part.link)));
    const bool has_color = part.document_color && qvEngineState().keep_original_colors;
    if (has_color) {
      dc.SetColors(part.document_color, nullptr);
      dc.SelectBrush(qvFill::Solid(part.color));
    }
    // Joined lines end with a blank beneath which the page had no line.
    const bool has_lines = part.font && (part.font->IsUnderlined() || part.font->IsStruckOut());
    // If a part runs from 10 to 20 and visible_end is 19, only 10 to 19 get their lines. The clamp
    // also holds for parts that lie wholly before or behind that place.
    const std::size_t end =
        layout_.breaks_at_hyphens && has_lines ? std::clamp(line.visible_end, from, to) : to;
    if (part.has_codes)
      DrawWithWords(dc, line, part, from, end);
    else if (part.font && from < end)
      DrawPart(dc, line, part, from, end);
    if (end < to) DrawWithoutLines(dc, line, part, end, to);
    if (has_color) dc.SetColors(nullptr, nullptr);
  });
  // Characters between this end and the next start are those of a break; a wrapped line has none,
  // and the last line reports false.
  dc.EndLine(index + 1 < lines_.size() && lines_[index + 1].start > line.end);
}

// Where Latin words and numbers are mixed into a line from the right, what one sees doesn't tell in
// which order it was typed.
void qvFormatText::TellOrder(qvDC& dc, const Line& line) const {
  const std::size_t length = line.end - line.start;
  const std::u16string typed = text_.substr(line.start, length);
  std::u16string seen = shown_.substr(line.start, length);
  // Turned round and put in reading order, the shown line is what a reader could work out alone.
  // Only if this differs from what was typed is the typed text told, in a span that encloses no
  // glyphs.
  std::ranges::reverse(seen);
  if (std::ranges::none_of(typed, qvIsRightToLeft) ||
      qvSpellArabic(qvInReadingOrder(std::move(seen))) == typed)
    return;
  dc.BeginActualText(typed);
  dc.EndActualText();
}

// Codes may mean something else in their font than they do in this text.
void qvFormatText::DrawWithWords(qvDC& dc, const Line& line, const qvTextPart& part,
                                 std::size_t start, std::size_t end) const {
  for (std::size_t at = start, next = at; at < end; at = next) {
    // A group is one unit with codes and those behind it that its glyph shows as well, such as
    // both letters of a ligature.
    const std::u16string_view codes = GetCodesOf(part, next++);
    while (next < end && FString::IsShownByFormer(GetCodesOf(part, next)))
      ++next;
    if (codes.empty() || FString::IsShownByFormer(codes)) continue;
    const std::u16string_view words = std::u16string_view(text_).substr(at, next - at);
    if (part.font->DecodeStringW(qvString::FromWide(std::u16string(codes))) == words ||
        std::ranges::any_of(words, qvIsRightToLeft))
      continue;
    // Start is the first unit not yet drawn. If only the group 4 to 6 of 0 to 10 needs its words
    // told, 0 to 4 is drawn first, then the group, and 6 to 10 after the loop.
    if (start < at) DrawPart(dc, line, part, start, at);
    dc.BeginActualText(words);
    DrawPart(dc, line, part, at, next);
    dc.EndActualText();
    start = next;
  }
  if (start < end) DrawPart(dc, line, part, start, end);
}

void qvFormatText::DrawWithoutLines(qvDC& dc, const Line& line, const qvTextPart& part,
                                    std::size_t start, std::size_t end) const {
  const bool is_underlined = part.font->IsUnderlined(), is_struck_out = part.font->IsStruckOut();
  // Parts of one format share their font object, so its lines must be switched on again. While
  // they are off, DrawPart leaves out its own rules too.
  part.font->SetLines(false, false);
  DrawPart(dc, line, part, start, end);
  part.font->SetLines(is_underlined, is_struck_out);
}

// Parts of all sizes stand on one baseline; a device finds it from the top of the part's own font.
void qvFormatText::DrawPart(qvDC& dc, const Line& line, const qvTextPart& part, std::size_t start,
                            std::size_t end) const {
  const qvPDFFont& font = *part.font;
  const Piece piece = MakePiece(part, start, end, &line);
  const qvPointF base = to_page_.Apply(
      {GetCaretX(line, layout_.right_to_left ? end : start), line.origin.y + ascent_});
  qvTextRun run = MakeRun(part, piece);
  run.x = base.x;
  // The device adds this ascent again: with the baseline at 100 and an ascent of 12, the run
  // starts at 88.
  run.y = base.y - qvLineAscent(font);
  run.angle = glyph_angle_;
  // An upright font runs downwards by itself.
  run.shape = font.IsUpright() ? qvMatrix{0, -1, 1, 0, 0, 0}.Then(glyph_shape_) : glyph_shape_;
  dc.SelectFont(part.font.get());
  dc.SetTextColor(part.color);
  const TextFormat& format = rich_text_.GetFormatAt(static_cast<int>(start));
  const auto under = qvTextRule::FromValue(format.Get(TextAttribute::Underline));
  const auto through = qvTextRule::FromValue(format.Get(TextAttribute::StrikeOut));
  // Without a rule of its own in the format, or on an export device, the lines are left to the
  // font.
  if ((!under && !through) || dc.GetKind() == DCKind::Export) {
    dc.DrawText(run);
    return;
  }
  const bool is_underlined = font.IsUnderlined(), is_struck_out = font.IsStruckOut();
  // Only a line that has its own rule is switched off in the font; the other is still drawn with
  // the text.
  part.font->SetLines(is_underlined && !under, is_struck_out && !through);
  dc.DrawText(run);
  part.font->SetLines(is_underlined, is_struck_out);
  const auto draw_rule = [&](const qvTextRule& rule) {
    const float em = qvPointsToTwips(font.GetSize());
    // Rules are measured in em, downwards from the baseline: at 10 points, an em of 200 twips,
    // down 0.1 and thickness 0.05 fill from 15 to 25.
    const float middle = rule.down * em, half = rule.thickness * em / 2;
    const qvTextLine text(font, run);
    qvFillArea(dc, {0, middle - half, text.Width(), middle + half}, text.ToPage(), part.color,
               dc.State().fill_color);
  };
  if (under && is_underlined) draw_rule(*under);
  if (through && is_struck_out) draw_rule(*through);
}

void qvFormatText::DrawSelection(qvDC& dc, const Range& selection) const {
  if (!dc.HasPixels() || dc.purpose != DrawingPurpose::View) return;
  constexpr COLORREF translucent = 0x55000000;
  const auto mark = [&](const Range& range) {
    for (const qvRectF& area : GetAreas(range))
      qvFillArea(dc, area, to_page_, translucent | (qvEngineState().selection_color & 0xFFFFFF));
  };
  if (shown_at_.empty()) return mark(selection);
  std::vector<std::size_t> marked;
  // A stretch of typed text may be shown in several pieces, so its shown places are collected
  // first. The last index may lie beyond the text.
  for (std::size_t at = selection.first; at <= std::min(selection.last, text_.size() - 1); ++at)
    marked.push_back(shown_at_[at]);
  std::ranges::sort(marked);
  for (auto first = marked.begin(), next = first; first != marked.end(); first = next) {
    // In a sorted run without gaps, values grow as fast as places in the list: 3, 4, 5, 9, 10 are
    // marked as 3 to 5 and 9 to 10.
    while (next != marked.end() && *next - *first == static_cast<std::size_t>(next - first))
      ++next;
    mark({*first, next[-1]});
  }
}

/*
 * Keeps a link on its words when their text changes. Text takes the layout and a copy of the
 * characters once, and FindIn notes for each line the range under the link and its place from the
 * text's corner. Later FindAreas looks for that range in the present text through FindRange and
 * lays the link over where it stands now.
 */
#include "report/pages/linked_characters.h"

#include <algorithm>

#include "platform/text.h"
#include "report/text/object/kept_places.h"
#include "report/text/object/text.h"

namespace {

qvPointF CornerOf(const qvPDFObject& words) {
  const qvRectF box = words.GetCoveredRect();
  return {box.left, box.top};
}

std::ptrdiff_t CountLetters(std::u16string_view text) {
  return std::ranges::count_if(text, [](char16_t one) { return !IsSpace(one); });
}

}  // namespace

qvLinkedCharacters::Text::Text(const qvPDFObject& words)
    : words_(&words),
      corner_(CornerOf(words)),
      layout_(words.FormatText()),
      text_(std::make_shared<const std::u16string>(words.GetText()->ToWide())) {}

std::vector<qvLinkedCharacters::Text::Line> qvLinkedCharacters::Text::FindIn(
    const qvRectF& area) const {
  std::vector<Line> lines;
  const std::vector<qvFormatText::Range> ranges = layout_.FindRangesIn(area);
  for (const qvFormatText::Range& range : ranges) {
    const std::vector<qvRectF> rects = layout_.GetTextRangeRects(range);
    // Ranges that aren't a single rectangle, or that reach past the copied text, can't be noted as
    // one line.
    if (rects.size() != 1 || range.last >= text_->size()) continue;
    lines.push_back({std::make_shared<const qvLinkedCharacters>(
                         text_, range, rects[0].Offset(-corner_.x, -corner_.y)),
                     ranges.size() == 1 ? area : area.Intersected(rects[0])});
  }
  return lines;
}

// Spaces don't count, so a link that misses nothing but blanks still has the whole text.
bool qvLinkedCharacters::Text::IsMoreThan(const std::vector<Line>& lines) const {
  std::ptrdiff_t count = 0;
  for (const Line& line : lines) {
    const auto [first, last] = line.characters->range_;
    count += CountLetters(std::u16string_view(*text_).substr(first, last + 1 - first));
  }
  return count < CountLetters(*text_);
}

// More than half of the old stretch must be linked. For a range from 4 to 9, the stretch from 2 up
// to 8 shares 4 of 6 and passes; an empty stretch fails.
bool qvLinkedCharacters::HasMostOf(std::size_t start, std::size_t end) const {
  const std::size_t first = std::max(start, range_.first);
  const std::size_t behind = std::min(end, range_.last + 1);
  return first < behind && 2 * (behind - first) > end - start;
}

std::optional<qvFormatText::Range> qvLinkedCharacters::FindRange(const std::u16string& text) const {
  if (text == *text_) return range_;
  const qvTextOrigins origins = qvFindOrigins(*text_, text);
  std::optional<qvFormatText::Range> range;
  std::size_t behind_last = 0;  // of those that were there before
  for (std::size_t at = 0, next = 0; at < text.size(); at = next) {
    next = at + 1;
    bool is_linked = false;
    if (origins[at] == qvNewUnit) {
      // What is written in the place of linked words is linked, too.
      while (next < text.size() && origins[next] == qvNewUnit)
        ++next;
      // New characters are judged by the old stretch they replace. If 4 to 7 are linked and six
      // new ones take their place, the stretch is 4 up to 8, and the new range is 4 to 9.
      is_linked = HasMostOf(behind_last, next < text.size() ? origins[next] : text_->size());
    } else {
      is_linked = HasMostOf(origins[at], origins[at] + 1);
      behind_last = origins[at] + 1;
    }
    // The range runs from the first linked character to the last, so insertions between them are
    // included.
    if (is_linked) range = {range ? range->first : at, next - 1};
  }
  return range;
}

std::optional<std::vector<qvRectF>> qvLinkedCharacters::FindAreas(const qvPDFObject& words,
                                                                  const qvRectF& former) const {
  const auto* const text = dynamic_cast<const qvText*>(&words);
  if (text && text->HasGlyphs()) return std::nullopt;
  const auto range = FindRange(words.GetText()->ToWide());
  // An empty list means that the linked words are gone, while no value means that the link stays
  // where it is.
  if (!range) return std::vector<qvRectF>();
  std::vector<qvRectF> areas = words.FormatText().GetTextRangeRects(*range);
  const qvPointF corner = CornerOf(words);
  constexpr float point = 20;
  if (areas.size() == 1 && areas[0].Offset(-corner.x, -corner.y).DistanceOfEdges(place_) < point)
    return std::nullopt;
  for (qvRectF& area : areas) {
    // Each edge keeps its former distance from the words: if the link began 5 left of them, it
    // does so on every new line.
    area = {area.left + former.left - place_.left, area.top + former.top - place_.top,
            area.right + former.right - place_.right, area.bottom + former.bottom - place_.bottom};
  }
  return areas;
}

#include "report/pages/linked_characters.h"

#include "report/text/object/kept_places.h"
#include "report/text/object/text.h"

namespace {

qvPointF CornerOf(const qvPDFObject& words) {
  const qvRectF box = words.GetCoveredRect();
  return {box.left, box.top};
}

}  // namespace

qvLinkedCharacters::Text::Text(const qvPDFObject& words)
    : words_(&words),
      corner_(CornerOf(words)),
      layout_(words.FormatText()),
      positions_(layout_.GetCharPositions()),
      text_(std::make_shared<const std::u16string>(words.GetText()->ToWide())) {}

std::shared_ptr<const qvLinkedCharacters> qvLinkedCharacters::Text::FindIn(
    const qvRectF& area) const {
  const float row = (area.top + area.bottom) / 2;
  const auto is_on_it = [&](std::size_t at) {
    const qvPointF here = positions_[at], next = positions_[at + 1];
    const float middle = next.y == here.y ? (here.x + next.x) / 2 : here.x;
    return here.y <= row && row < here.y + layout_.GetLineHeight() && area.left <= middle &&
           middle < area.right;
  };
  const std::size_t end = std::min(text_->size(), positions_.size() - 1);
  std::size_t first = 0;
  while (first < end && !is_on_it(first))
    ++first;
  std::size_t last = first;
  while (last + 1 < end && is_on_it(last + 1))
    ++last;
  if (first == end) return nullptr;
  const std::vector<qvRectF> rects = layout_.GetTextRangeRects({first, last});
  if (rects.size() != 1) return nullptr;
  return std::make_shared<const qvLinkedCharacters>(text_, qvFormatText::Range{first, last},
                                                    rects[0].Offset(-corner_.x, -corner_.y));
}

std::optional<qvFormatText::Range> qvLinkedCharacters::FindRange(const std::u16string& text) const {
  if (text == *text_) return range_;
  const qvTextOrigins origins = qvFindOrigins(*text_, text);
  std::optional<qvFormatText::Range> range;
  for (std::size_t at = 0; at < origins.size(); ++at) {
    if (origins[at] < range_.first || origins[at] > range_.last) continue;
    range = {range ? range->first : at, at};
  }
  return range;
}

std::optional<std::vector<qvRectF>> qvLinkedCharacters::FindAreas(const qvPDFObject& words,
                                                                  const qvRectF& former) const {
  const auto* const text = dynamic_cast<const qvText*>(&words);
  if (text && text->HasGlyphs()) return std::nullopt;
  const auto range = FindRange(words.GetText()->ToWide());
  if (!range) return std::vector<qvRectF>();
  std::vector<qvRectF> areas = words.FormatText().GetTextRangeRects(*range);
  const qvPointF corner = CornerOf(words);
  constexpr float point = 20;
  if (areas.size() == 1 && areas[0].Offset(-corner.x, -corner.y).DistanceOfEdges(place_) < point)
    return std::nullopt;
  for (qvRectF& area : areas) {
    area = {area.left + former.left - place_.left, area.top + former.top - place_.top,
            area.right + former.right - place_.right, area.bottom + former.bottom - place_.bottom};
  }
  return areas;
}

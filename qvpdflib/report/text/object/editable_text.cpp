#include "report/text/object/editable_text.h"

#include <algorithm>

#include "report/text/layout/visual_order.h"

void qvEditableText::KeepPlaces(FString& changed, const qvTextOrigins* origins) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout, origins);
}

namespace {

template <class Turn>
std::u16string TurnLines(std::u16string_view text, Turn turn) {
  std::u16string turned;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
    turned += turn(std::u16string(text.substr(0, end)));
    const std::size_t next = std::min(end + 1, text.size());
    turned += text.substr(end, next - end);
    text.remove_prefix(next);
  }
  return turned;
}

}  // namespace

std::u16string qvEditableText::ToOwnOrder(std::u16string typed) const {
  if (!IsAsSeen()) return typed;
  const bool is_from_right = qvIsShownFromRight(text.GetPlainText().ToWide());
  if (!is_from_right && std::ranges::none_of(typed, qvIsRightToLeft)) return typed;
  return TurnLines(
      typed, [=](std::u16string line) { return qvInVisualOrder(std::move(line), is_from_right); });
}

std::u16string qvEditableText::ToReadingOrder(std::u16string own) const {
  const bool turns = IsAsSeen() && std::ranges::any_of(own, qvIsRightToLeft);
  return turns ? TurnLines(own, qvInReadingOrder) : own;
}

#include "report/document/editing/leaders.h"

#include <algorithm>
#include <cmath>

#include "fonts/rich_text/rich_text.h"
#include "report/text/layout/format_text.h"

namespace {

constexpr std::ptrdiff_t fewest_dots = 3;

// 0 when there is anything else.
std::ptrdiff_t CountDots(std::u16string_view text) {
  if (text.empty() || text.find_first_not_of(u" .\u00A0\u00B7\u2026_") != text.npos) return 0;
  return std::ranges::count(text, text[text.find_last_not_of(u" \u00A0") % text.size()]);
}

// Characters from the beginning to that dot.
int FindDot(std::u16string_view text, int dots) {
  const char16_t dot = text[text.find_last_not_of(u" \u00A0")];
  std::size_t at = text.find(dot);
  while (dots-- > 0 && at != text.npos)
    at = text.find(dot, at + 1);
  return static_cast<int>(std::min(at, text.size()));
}

}  // namespace

std::optional<qvLeaderChange> qvFindLeaderChange(qvPDFObject& object, float growth,
                                                 qvLeaderPart part) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->GetTurn().IsIdentity() || text->IsLocked()) return {};
  const std::ptrdiff_t count = CountDots(text->GetText()->ToWide());
  if (count < fewest_dots) return {};
  // No blank follows the last one.
  const float pitch =
      text->GetBoundRect().Normalized().Width() / (static_cast<float>(count) - 0.5f);
  if (!(pitch > 1)) return {};
  const float dots = growth / pitch;
  auto change = static_cast<int>(std::ceil(growth > 0 ? dots : dots + 0.01f));
  if (count - change < fewest_dots) {
    if (part == qvLeaderPart::Last) return {};
    change = static_cast<int>(count);
  }
  return qvLeaderChange{qvRef<qvText>(text), change};
}

void qvChangeLeader(const qvLeaderChange& change) {
  if (change.dots == 0) return;
  qvText& leader = *change.leader;
  qvRectF rect = leader.GetBoundRect().Normalized();
  const std::u16string words = leader.GetText()->ToWide();
  const auto width_of = [&](int length) {
    const qvFormatText laid_out = leader.FormatText();
    float sum = 0;
    for (std::size_t at = 0; at < static_cast<std::size_t>(length); ++at)
      sum += laid_out.GetCharWidth(at);
    return sum;
  };
  FString text = *leader.GetFormattedText();
  if (change.dots > 0) {
    const int length = FindDot(words, change.dots);
    rect.left += width_of(length);
    text.DeleteRange(0, length);
    if (text.IsEmpty()) text.InsertText(0, qvString::FromWide(u" "));
  } else {
    const int length = FindDot(words, 1);
    rect.left += width_of(length) * static_cast<float>(change.dots);
    const FString dot = text.Mid(0, length);
    for (int i = change.dots; i < 0; ++i)
      text.Insert(0, dot);
  }
  leader.SetRichText(text);
  leader.SetBoundRect(rect);
}

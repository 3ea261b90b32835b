/*
 * Shortens or lengthens a leader of dots at its left end when the entry before it changes its
 * width. qvFindLeaderChange only works out how many dots have to go or come, and qvChangeLeader
 * then alters text and box by that number, so the leader must not be edited in between.
 */
#include "report/document/editing/leaders.h"

#include <algorithm>
#include <cmath>

#include "fonts/rich_text/rich_text.h"
#include "report/text/layout/format_text.h"

namespace {

constexpr std::ptrdiff_t fewest_dots = 3;

// 0 when there is anything else.
std::ptrdiff_t CountDots(std::u16string_view text) {
  const std::size_t last = text.find_last_not_of(u" \u00A0");
  if (last == text.npos || text.find_first_not_of(u" .\u00A0\u00B7\u2026_") != text.npos) return 0;
  // Counts only the kind of the last visible character, so ". . . " gives 3.
  return std::ranges::count(text, text[last]);
}

// Characters from the beginning to that dot.
int FindDot(std::u16string_view text, int dots) {
  const char16_t dot = text[text.find_last_not_of(u" \u00A0")];
  std::size_t at = text.find(dot);
  while (dots-- > 0 && at != text.npos)
    at = text.find(dot, at + 1);
  return static_cast<int>(std::min(at, text.size()));
}

// Of so many characters at its beginning.
float WidthOf(const qvText& text, int length) {
  const qvFormatText laid_out = text.FormatText();
  float width = 0;
  for (std::size_t at = 0; at < static_cast<std::size_t>(length); ++at)
    width += laid_out.GetCharWidth(at);
  return width;
}

}  // namespace

std::optional<qvLeaderChange> qvFindLeaderChange(qvPDFObject& object, float growth,
                                                 qvLeaderPart part) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->GetTurn().IsIdentity() || text->IsLocked()) return {};
  const std::ptrdiff_t count = CountDots(text->GetText()->ToWide());
  if (count < fewest_dots) return {};
  // From the beginning to the second dot, so blanks between the dots are part of the pitch.
  const float pitch = WidthOf(*text, FindDot(text->GetText()->ToWide(), 1));
  if (!(pitch > 1)) return {};
  // With a pitch of 50, a growth of 95 takes 2 dots and one of -95 adds only 1, so the leader
  // never runs into the entry. The 0.01 keeps a growth of just one pitch from costing a second
  // dot.
  auto change = static_cast<int>(std::ceil(growth / pitch - 0.01f));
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
  FString text = *leader.GetFormattedText();
  if (change.dots > 0) {
    const int length = FindDot(words, change.dots);
    rect.left += WidthOf(leader, length);
    text.DeleteRange(0, length);
    // A leader that gave all its dots keeps a blank, so its text isn't empty.
    if (text.IsEmpty()) text.InsertText(0, qvString::FromWide(u" "));
  } else {
    const int length = FindDot(words, 1);
    // The number is negative here, so the left edge moves to the left by one pitch for each added
    // dot.
    rect.left += WidthOf(leader, length) * static_cast<float>(change.dots);
    const FString dot = text.Mid(0, length);
    for (int i = change.dots; i < 0; ++i)
      text.Insert(0, dot);
  }
  leader.SetRichText(text);
  leader.SetBoundRect(rect);
}

/*
 * Carries typed text into the order in which an existing text holds its characters, and back.
 * Texts that are not held as seen pass unchanged through both members. Those that are go line by
 * line through the functions of visual order, with brackets mirrored where the font names them as
 * typed.
 */
#include "report/text/object/editable_text.h"

#include <algorithm>

#include "report/text/layout/visual_order.h"

void qvEditableText::FollowLetters() {
  follows_letters = true;
  qvReadAsTyped(layout, text.GetPlainText());
}

void qvEditableText::KeepPlaces(FString& changed, const qvTextOrigins* origins) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout, origins);
}

namespace {

// Breaks stay where they are, and only what lies between them is turned. "\r\n" counts as two
// breaks, so `turn` has to bear the empty line between them.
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
  // The text that is already there gives the direction, not the typed piece: a few Latin words put
  // into a line from the right are still set as part of it.
  const bool is_from_right = qvIsShownFromRight(text.GetPlainText().ToWide());
  if (!is_from_right && std::ranges::none_of(typed, qvIsRightToLeft)) return typed;
  const bool mirrors = NamesBracketsAsTyped();
  return TurnLines(typed, [=](std::u16string line) {
    line = qvInVisualOrder(std::move(line), is_from_right);
    // The turn leaves brackets as they are seen, so mirroring back to what the font names comes
    // last.
    return mirrors ? qvWithMirroredBrackets(std::move(line)) : line;
  });
}

FString qvTurnWords(const FString& typed) {
  const std::u16string words = typed.GetPlainText().ToWide();
  if (std::ranges::none_of(words, qvIsRightToLeft)) return typed;
  FString turned;
  for (std::size_t start = 0, end = 0; start < words.size(); start = end) {
    end = std::min(words.find_first_of(u"\r\n", start), words.size());
    // A line goes by its first letter, so a Latin one is lent to it.
    const std::u16string line = u'A' + words.substr(start, end - start);
    const std::u16string seen = qvInVisualOrder(line);
    const std::vector<std::size_t> order = qvFindVisualOrder(line);
    for (std::size_t first = 1, next = first; first < order.size(); first = next) {
      // Neighbours that stay neighbours are copied as one part with their formats. With x and y
      // from the right, "ab xy" gives "ab ", "y" and "x". The 1 taken off below is the lent
      // letter.
      while (next < order.size() && order[next] == order[first] + next - first)
        ++next;
      FString part =
          typed.Mid(static_cast<int>(start + order[first] - 1), static_cast<int>(next - first));
      for (std::size_t at = first; at < next; ++at) {
        const int index = static_cast<int>(at - first);
        // The order only moves characters; a bracket that has to look the other way differs here
        // and is replaced within its format.
        if (part.GetAt(index) != seen[at]) part.SetCharAt(index, seen[at]);
      }
      turned.AppendText(part);
    }
    const std::size_t next_line = std::min(words.find_first_not_of(u"\r\n", end), words.size());
    turned.AppendText(typed.Mid(static_cast<int>(end), static_cast<int>(next_line - end)));
    end = next_line;
  }
  return turned;
}

std::u16string qvEditableText::ToReadingOrder(std::u16string own) const {
  const bool turns = IsAsSeen() && std::ranges::any_of(own, qvIsRightToLeft);
  if (!turns) return own;
  // Here the brackets are mirrored first, since the turn expects them as they are seen.
  return TurnLines(NamesBracketsAsTyped() ? qvWithMirroredBrackets(std::move(own)) : own,
                   qvInReadingOrder);
}

bool qvEditableText::NamesBracketsAsTyped() const {
  return IsAsSeen() && font.own && qvNamesBracketsAsTyped(*font.own);
}

#include "report/text/object/kept_formats.h"

#include <algorithm>

#include "fonts/appearance_fonts.h"

void qvKeepFormats(const FString& former, FString& changed, qvGivenFormats given) {
  const std::u16string before = former.GetPlainText().ToWide();
  const std::u16string now = changed.GetPlainText().ToWide();
  const auto head = std::ranges::mismatch(before, now).in1 - before.begin();
  const auto rest = std::min(std::ssize(before), std::ssize(now)) - head;
  const auto tail =
      std::mismatch(before.rbegin(), before.rbegin() + rest, now.rbegin()).first - before.rbegin();
  if (before.empty() || now.empty() || 2 * (head + tail) < std::ssize(before)) return;

  FString kept;
  const auto end = std::ssize(now);
  // What comes in looks like the character before it; a raised one that gives way to another stays
  // raised.
  const auto find_format_of_new = [&] {
    const auto first = static_cast<int>(head), gone = static_cast<int>(std::ssize(before) - tail);
    const bool is_in_raised = gone > first && former.GetFormatAt(first).IsRaised();
    return former.GetFormatForNew(first, is_in_raised ? gone - first : 0);
  };
  const TextFormat format_of_new = find_format_of_new();
  const auto find_format = [&](std::ptrdiff_t index) {
    const std::ptrdiff_t origin = index < head ? index : index + std::ssize(before) - end;
    const TextFormat& own = index >= head && index < end - tail
                                ? format_of_new
                                : former.GetFormatAt(static_cast<int>(origin));
    if (given == qvGivenFormats::None) return own;
    TextFormat format = changed.GetFormatAt(static_cast<int>(index));
    format.SetRise(own.GetRise());
    if (qvStyleOf(format.GetFont()) == qvStyleOf(own.GetFont())) format.SetFace(own.GetFace());
    return format;
  };
  for (std::ptrdiff_t first = 0, next = 0; first < end; first = next) {
    const TextFormat format = find_format(first);
    for (next = first + 1; next < end && find_format(next) == format;)
      ++next;
    const qvString words =
        changed.GetPlainText().Mid(static_cast<int>(first), static_cast<int>(next - first));
    kept.AppendText(FString(words, format));
  }
  changed = std::move(kept);
}

/*
 * Rebuilds a changed text so that its characters look like those of the former one. The two are
 * compared by their plain text, each unit gets a format by way of its origin, and runs of equal
 * format are joined to the text that replaces the changed one. FormatFinder remembers the format
 * of one run of new units at a time, so it has to be asked in ascending order.
 */
#include "report/text/object/kept_formats.h"

#include <algorithm>

#include "fonts/appearance_fonts.h"
#include "report/text/object/kept_places.h"

namespace {

// For each unit the format that its former one had. What comes in place of others looks like these
// where they look alike, and else like the character before it.
class FormatFinder {
 public:
  FormatFinder(const FString& former, const qvTextOrigins& origins)
      : former_(former), origins_(origins) {}

  TextFormat Find(std::size_t index) {
    if (origins_[index] != qvNewUnit) return former_.GetFormatAt(static_cast<int>(origins_[index]));
    if (index >= end_) FindNew(index);
    return format_of_new_;
  }

 private:
  void FindNew(std::size_t start) {
    const auto end =
        std::find_if(origins_.begin() + static_cast<std::ptrdiff_t>(start), origins_.end(),
                     [](std::size_t origin) { return origin != qvNewUnit; });
    end_ = static_cast<std::size_t>(end - origins_.begin());
    // The former units from first up to next gave way to this run. From "a bb c" to "a xyz c", the
    // run is 2 to 5, first is 2 and next is 4. Where something is only put in, both are equal, and
    // there is no replaced look to take over.
    const int first = start == 0 ? 0 : static_cast<int>(origins_[start - 1]) + 1;
    const int next = end == origins_.end() ? former_.GetLength() : static_cast<int>(*end);
    const auto looks_alike = [&] {
      for (int at = first + 1; at < next; ++at)
        if (!(former_.GetFormatAt(at) == former_.GetFormatAt(first))) return false;
      return true;
    };
    const bool keeps_look =
        next > first && (former_.GetFormatAt(first).IsRaised() || looks_alike());
    format_of_new_ = former_.GetFormatForNew(first, keeps_look ? next - first : 0);
  }

  const FString& former_;
  const qvTextOrigins& origins_;
  std::size_t end_ = 0;  // of the new ones that were looked at last
  TextFormat format_of_new_;
};

}  // namespace

void qvKeepFormats(const FString& former, FString& changed, qvGivenFormats given) {
  const std::u16string before = former.GetPlainText().ToWide();
  const std::u16string now = changed.GetPlainText().ToWide();
  const qvTextOrigins origins = qvFindOrigins(before, now);
  const std::size_t same = now.size() - std::ranges::count(origins, qvNewUnit);
  // Of 10 former units, 5 that stayed are enough, and 4 are not.
  if (before.empty() || now.empty() || 2 * same < before.size()) return;

  FString kept;
  FormatFinder formats(former, origins);
  const auto end = std::ssize(now);
  const auto find_format = [&](std::ptrdiff_t index) {
    const TextFormat own = formats.Find(static_cast<std::size_t>(index));
    if (given == qvGivenFormats::None) return own;
    TextFormat format = changed.GetFormatAt(static_cast<int>(index));
    format.SetRise(own.GetRise());
    // The former face is taken only where both fonts have the same style, so a tag that changes
    // the style wins.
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

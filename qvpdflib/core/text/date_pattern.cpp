/*
 * Turns a pattern into text from front to back, cutting off one run of equal characters, or a
 * backslash with its follower, per round. A run's letter picks the date field, its length the
 * form; no state passes between runs.
 */
#include "core/text/date_pattern.h"

#include <algorithm>

#include "platform/format.h"

namespace {

std::string_view WeekdayName(const qvDateTime& date) {
  constexpr std::string_view from_1970[] = {"Thursday", "Friday",  "Saturday", "Sunday",
                                            "Monday",   "Tuesday", "Wednesday"};
  // Day 0 was a Thursday. Days before it are negative and so is their remainder: -1 becomes 6,
  // Wednesday.
  return from_1970[(qvDaysFromDate(date.year, date.month, date.day) % 7 + 7) % 7];
}

std::string WriteDateNumber(int number, std::size_t letters) {
  return letters > 2 ? "" : FormatText(letters == 1 ? "%d" : "%02d", number);
}

std::string WriteNumberOrName(int number, std::string_view name, std::size_t letters) {
  if (letters == 3 || letters == 4) return std::string(letters == 3 ? name.substr(0, 3) : name);
  return WriteDateNumber(number, letters);
}

std::string WriteDateRun(char letter, std::size_t count, const qvDateTime& date) {
  switch (letter) {
    case 'y':
      if (count == 2) return WriteDateNumber(date.year % 100, count);
      return count == 4 ? FormatText("%04d", date.year) : "";
    case 'm':
      // The name is looked up even for a plain number, so the month must be 1 to 12.
      return WriteNumberOrName(date.month, qvMonthNames[date.month - 1], count);
    case 'd':
      return WriteNumberOrName(date.day, WeekdayName(date), count);
    case 'H':
      return WriteDateNumber(date.hour, count);
    case 'h':
      // Hours 0 and 12 both give 12; 13 gives 1.
      return WriteDateNumber((date.hour + 11) % 12 + 1, count);
    case 'M':
      return WriteDateNumber(date.minute, count);
    case 's':
      return WriteDateNumber(date.second, count);
    case 't':
      // Takes the first count characters: "p" or "pm".
      return std::string(date.hour < 12 ? "am" : "pm", count > 2 ? 0 : count);
    default:
      return std::string(count, letter);
  }
}

}  // namespace

std::string qvWriteDate(std::string_view pattern, const qvDateTime& date) {
  std::string text;
  while (!pattern.empty()) {
    const bool is_escaped = pattern[0] == '\\';
    const std::size_t count =
        std::min(is_escaped ? 2 : pattern.find_first_not_of(pattern[0]), pattern.size());
    is_escaped ? text += pattern.substr(1, 1) : text += WriteDateRun(pattern[0], count, date);
    pattern.remove_prefix(count);
  }
  return text;
}

/*
 * Reads dates and times that people have typed, guided by a format such as "mm/dd/yyyy", and
 * writes them anew in that format. ReadOrder reduces the format to one letter for each part.
 * ReadDate follows these letters while a DateReader consumes the value from the front, and
 * WriteForForm turns the result into text. A format without day, month or year is handled by
 * AFTimeReformat instead. What can't be read, or doesn't exist in the calendar, gives nothing.
 */
#include "javascript/bindings/form_functions/date_formats.h"

#include <algorithm>
#include <vector>

#include "core/text/date_pattern.h"
#include "platform/text.h"

namespace {

// One letter, as often as it stands there: "yyyy".
std::vector<std::string_view> ListRuns(std::string_view format) {
  // The runs are views into the format, which has to outlive them. Runs of other characters are
  // stepped over: "mm/dd/yyyy" gives "mm", "dd" and "yyyy".
  std::vector<std::string_view> runs;
  while (!format.empty()) {
    const std::size_t count = std::min(format.find_first_not_of(format[0]), format.size());
    if (qvIsAsciiLetter(format[0])) runs.push_back(format.substr(0, count));
    format.remove_prefix(count);
  }
  return runs;
}

// In which the parts of a value are read: month, day, year, weekday and time. Empty for a format
// with other letters.
std::string ReadOrder(std::string_view format) {
  std::string order;
  for (const std::string_view run : ListRuns(format)) {
    if (std::string_view("mdyHhMst").find(run[0]) == std::string_view::npos) return {};
    const bool is_date = std::string_view("mdy").find(run[0]) != std::string_view::npos;
    // Capital M is minutes and falls under time. "dddd, mmm d, yyyy h:MM tt" becomes "wmdyt": a
    // part that comes again is listed once, since the reader takes the whole time in one go.
    const char part = run.starts_with("ddd") ? 'w' : is_date ? run[0] : 't';
    if (order.find(part) == order.npos) order += part;
  }
  return order;
}

bool IsDateOrder(std::string_view order) {
  return order.find_first_of("mdy") != order.npos;
}

// The parts between the separators, up to so many.
std::vector<std::string_view> AFSplitText(std::string_view text, std::size_t most) {
  std::vector<std::string_view> parts;
  // Behind the last part, end is npos, so the next search finds nothing and the loop stops.
  // Several separators in a row make no empty part.
  for (std::size_t end = 0; parts.size() < most;) {
    const std::size_t begin = text.find_first_not_of(af_date_separators, end);
    if (begin == text.npos) break;
    end = text.find_first_of(af_date_separators, begin);
    parts.push_back(text.substr(begin, end - begin));
  }
  return parts;
}

// 0 when it names none.
int AFFindMonthName(std::string_view part) {
  for (int month = 0; month < 12; ++month) {
    const std::string_view name = qvMonthNames[month];
    // Three letters are compared with the start of the name, other lengths with the full name, so
    // "Sept" is none.
    if (IsEqualIgnoringCase(part, part.size() == 3 ? name.substr(0, 3) : name)) return month + 1;
  }
  return 0;
}

// Counts the days from the first of the month to the first of the next, which takes care of leap
// years. For month 12 the arithmetic gives January of the following year. The month must be 1 to
// 12.
int AFDaysInMonth(int year, int month) {
  const std::int64_t next = qvDaysFromDate(year + month / 12, month % 12 + 1, 1);
  return static_cast<int>(next - qvDaysFromDate(year, month, 1));
}

// Keeps a view of the value that shrinks as parts are read, so the calls have to come in the order
// of the parts, and the text must outlive the reader. OnFullClock, HasNumber and IsBeforeTime only
// look ahead.
class DateReader {
 public:
  explicit DateReader(std::string_view text) : rest_(text) {}

  std::optional<int> ReadNumber() {
    std::size_t used = 0;
    const int number = ReadInteger(rest_, &used);
    const std::string_view read = rest_.substr(0, used);
    // Counts digits alone, so nothing else that ReadInteger has used adds to the length that
    // ReadYear tests.
    last_length_ = std::ranges::count_if(read, [](char one) { return qvIsAsciiDigit(one); });
    rest_.remove_prefix(used);
    return used == 0 ? std::nullopt : std::optional(number);
  }

  // Two digits stand for 1950 to 2049.
  std::optional<int> ReadYear() {
    const std::optional<int> year = ReadNumber();
    // A missing year compares as less than 0 and is passed on untouched. "49" becomes 2049 and
    // "50" becomes 1950, while "0049" has four digits and stays 49.
    return year >= 0 && last_length_ == 2 ? *year + (*year < 50 ? 2000 : 1900) : year;
  }

  // Behind a colon.
  std::optional<int> ReadPartOfTime() {
    if (!rest_.starts_with(':')) return std::nullopt;
    SkipOne();
    return ReadNumber();
  }

  // By the AM or PM that follows, where one does.
  int OnFullClock(int hour) const {
    // Looks past the digits, blanks and colons still unread. A single letter or one followed by m,
    // a point or a blank can be a marker, so "p", "PM" and "p.m." count, but "apples" doesn't.
    const std::size_t at = rest_.find_first_not_of(" \t:0123456789");
    const std::string_view marker = rest_.substr(std::min(at, rest_.size()));
    const bool is_marker =
        marker.size() == 1 ||
        (marker.size() > 1 && std::string_view("mM. ").find(marker[1]) != marker.npos);
    if (!is_marker || hour < 1 || hour > 12) return hour;
    const char half = static_cast<char>(marker[0] | 0x20);
    // The remainder handles twelve: 12 PM stays 12, 12 AM becomes 0, and 2 PM becomes 14. Hours
    // outside 1 to 12 were returned before, so "14:30 PM" keeps its 14.
    return half == 'p' ? hour % 12 + 12 : half == 'a' ? hour % 12 : hour;
  }

  // With what stands between it and the next number.
  void SkipWeekday() {
    // A value that starts with a digit has left the weekday out, and nothing is skipped.
    if (!rest_.empty() && qvIsAsciiLetter(rest_[0]))
      rest_.remove_prefix(std::min(rest_.find_first_of("0123456789"), rest_.size()));
  }

  void SkipOne() { rest_.remove_prefix(rest_.empty() ? 0 : 1); }

  bool HasNumber() const { return rest_.find_first_of(digits) != rest_.npos; }

  // As "14:30", "14.30" or "2 pm", and not one more number of a date.
  bool IsBeforeTime() const {
    std::string_view time = rest_.substr(std::min(rest_.find_first_of(digits), rest_.size()));
    const std::size_t hour = std::min(time.find_first_not_of(digits), time.size());
    time.remove_prefix(hour);
    if (hour < 1 || hour > 2 || time.empty()) return false;
    // Behind a point, exactly two digits must end the text: "14.30" passes, "14.3" and "1.5.2020"
    // don't.
    if (time[0] == '.') return time.find_first_not_of(digits, 1) == time.npos && time.size() == 3;
    time.remove_prefix(std::min(time.find_first_not_of(' '), time.size()));
    return !time.empty() && std::string_view(":aApP").find(time[0]) != std::string_view::npos;
  }

 private:
  static constexpr std::string_view digits = "0123456789";

  std::string_view rest_;
  std::ptrdiff_t last_length_ = 0;  // digits of the last number
};

// Behind a date, the time may be missing.
bool ReadTimeOfDate(DateReader& reader, qvDateTime& date) {
  const std::optional<int> hour = reader.ReadNumber();
  if (!hour) return true;
  const int minute = reader.ReadPartOfTime().value_or(0);
  // Minutes and seconds out of range become 0, while a wrong hour makes the whole date fail: "2:75
  // PM" is read as 14:00, "25:00" is refused.
  date.minute = minute >= 0 && minute <= 59 ? minute : 0;
  const int second = reader.ReadPartOfTime().value_or(0);
  date.second = second >= 0 && second <= 59 ? second : 0;
  date.hour = reader.OnFullClock(*hour);
  return date.hour >= 0 && date.hour <= 23;
}

// Takes an English name of a month out of the first two parts, with the separator behind it: that
// is the month wherever it stands. 0 without one.
int TakeMonthName(std::string& text) {
  for (const std::string_view part : AFSplitText(text, 2)) {
    if (const int month = AFFindMonthName(part)) {
      // The part is a view into this very text, so its address gives the position. Erasing spoils
      // the remaining views, hence the return right after it. "5 January 2020" becomes "5 2020".
      text.erase(static_cast<std::size_t>(part.data() - text.data()), part.size() + 1);
      return month;
    }
  }
  return 0;
}

// "20200105" as "2020 01 05", where the format gives each part its places.
std::string SplitDigits(std::string_view text, std::string_view format) {
  std::size_t places = 0;
  for (const std::string_view run : ListRuns(format))
    places += run.size();
  // The format's own separators don't count as places, so "mm/dd/yyyy" also splits "01052020" into
  // "01 05 2020".
  const bool is_run = text.size() == places && std::ranges::all_of(text, qvIsAsciiDigit);
  if (!is_run || !AFHasFixedPlaces(format)) return std::string(text);
  std::string parts;
  for (const std::string_view run : ListRuns(format)) {
    parts.append(parts.empty() ? "" : " ").append(text.substr(0, run.size()));
    text.remove_prefix(run.size());
  }
  return parts;
}

std::optional<qvDateTime> ReadDate(std::string text, std::string_view order) {
  constexpr int leap_year = 2000;
  // Has to happen before the reader is made, since the reader holds a view of this text.
  const int named_month = TakeMonthName(text);
  DateReader reader(text);
  qvDateTime date;
  for (const char part : order) {
    if (part == 'w') reader.SkipWeekday();
    // Skips the SkipOne below: the separator went with the name of the month or the weekday
    // already, and another step would eat a digit of the next part.
    if (part == 'w' || (part == 'm' && named_month != 0)) continue;
    if (part == 't' && !ReadTimeOfDate(reader, date)) return std::nullopt;
    // A missing number becomes 0, which the check at the end refuses.
    if (part == 'm') date.month = reader.ReadNumber().value_or(0);
    if (part == 'd') date.day = reader.ReadNumber().value_or(0);
    if (part == 'y') date.year = reader.ReadYear().value_or(0);
    reader.SkipOne();
  }
  if (named_month != 0) date.month = named_month;
  // Who isn't shown a year needn't give one.
  if (order.find('y') == order.npos) {
    // A leap year lets "2/29" pass for "m/d". A number that follows and isn't a time is taken as
    // the year, so "2/29/2023" is refused.
    date.year = reader.IsBeforeTime() ? leap_year : reader.ReadYear().value_or(leap_year);
  }
  // "11/23/2031" names no month of 2023.
  const bool has_time = order.find('t') != order.npos;
  // A time left over is tolerated: "1/5/2020 14:30" is a good value for "m/d/yyyy".
  if (!has_time && reader.HasNumber() && !reader.IsBeforeTime()) return std::nullopt;
  // The month is checked before AFDaysInMonth is called, which needs a valid one. A part that the
  // format lacks keeps the value that qvDateTime starts with.
  const bool exists = date.year >= 1000 && date.year <= 9999 && date.month >= 1 &&
                      date.month <= 12 && date.day >= 1 &&
                      date.day <= AFDaysInMonth(date.year, date.month);
  return exists ? std::optional(date) : std::nullopt;
}

// "1/5/2020  2:30 PM": with capitals, and two blanks between date and time.
std::string WriteForForm(std::string_view format, const qvDateTime& date) {
  std::string pattern;
  for (std::size_t i = 0; i < format.size(); ++i) {
    const std::string_view rest = format.substr(i);
    const bool is_gap = rest.size() > 1 && rest[0] == ' ' && (rest[1] == 'h' || rest[1] == 'H');
    // The escaped character is copied along with its backslash, so that it isn't mistaken for a
    // "t" or a gap.
    if (rest[0] == '\\') {
      pattern += rest.substr(0, 2);
      ++i;
    } else if (rest[0] == 't') {
      const std::size_t count = std::min(rest.find_first_not_of('t'), rest.size());
      // Two characters of the pattern make one letter: "t" gives "\A", "tt" gives "\A\M", and
      // longer runs give nothing. The backslash keeps the M from being read as minutes.
      pattern.append(date.hour < 12 ? "\\A\\M" : "\\P\\M", count > 2 ? 0 : 2 * count);
      i += count - 1;
    } else {
      // What stands before the blank decides: it is doubled in "m/d/yyyy h:MM", but not in "tt
      // h:MM".
      pattern.append(is_gap && IsDateOrder(ReadOrder(format.substr(0, i))) ? 2 : 1, rest[0]);
    }
  }
  return qvWriteDate(pattern, date);
}

}  // namespace

bool AFKnowsDateFormat(std::string_view format) {
  return !ReadOrder(format).empty();
}

// Runs such as "m" or "mmm" can match values of differing length, so digits without separators
// couldn't be divided among them.
bool AFHasFixedPlaces(std::string_view format) {
  return std::ranges::all_of(ListRuns(format), [](std::string_view run) {
    return run == "mm" || run == "dd" || run == "yy" || run == "yyyy";
  });
}

std::optional<std::string> AFDateReformat(std::string_view value, std::string_view format) {
  const std::string order = ReadOrder(format);
  // An unknown format has an empty order and lands here too; AFTimeReformat then refuses it.
  if (!IsDateOrder(order)) return AFTimeReformat(value, format);
  const std::optional<qvDateTime> date = ReadDate(SplitDigits(value, format), order);
  return date ? std::optional(WriteForForm(format, *date)) : std::nullopt;
}

std::optional<std::string> AFTimeReformat(std::string_view value, std::string_view format) {
  if (ReadOrder(format) != "t") return std::nullopt;
  DateReader reader(value);
  qvDateTime time;
  // Here -1 stands for a missing part, and OnFullClock passes it through. Unlike behind a date,
  // the minutes are required, so "14" alone gives nothing; seconds are required once the format
  // shows "ss".
  time.hour = reader.ReadNumber().value_or(-1);
  time.minute = reader.ReadPartOfTime().value_or(-1);
  if (format.find("ss") != format.npos) time.second = reader.ReadPartOfTime().value_or(-1);
  time.hour = reader.OnFullClock(time.hour);
  if (std::min({time.hour, time.minute, time.second}) < 0) return std::nullopt;
  if (time.hour > 23 || time.minute > 59 || time.second > 59) return std::nullopt;
  return WriteForForm(format, time);
}

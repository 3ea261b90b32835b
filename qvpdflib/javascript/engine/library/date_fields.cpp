/*
 * Converts times, in milliseconds since 1970 in UTC, to local fields and text and back. Going to
 * local time adds an offset in seconds that is looked up by UTC, and coming back subtracts one
 * looked up by local time. NaN stands for an invalid time: the functions that build or read a time
 * return it, but JSLocalFields and JSLocalWeekday must not be given it, because they cast to
 * integers. JSDateToText writes the form that ReadWordForm reads, so the two have to change
 * together.
 */
#include "javascript/engine/library/date_fields.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "javascript/engine/values/numbers.h"
#include "platform/system/clock.h"
#include "platform/text.h"

namespace {
// 100 million days of 86400000 milliseconds, the limit that ECMAScript sets for times.
constexpr double last_time = 8.64e15;
constexpr double farthest = 9e18;  // what whole milliseconds can be counted to
// The mean Gregorian year of 365.2425 days, used only to refuse years that are too far away.
constexpr double milliseconds_per_year = 31556952000;
constexpr std::int64_t seconds_per_day = 86400;

constexpr std::string_view months[] = {"January",   "February", "March",    "April",
                                       "May",       "June",     "July",     "August",
                                       "September", "October",  "November", "December"};
constexpr std::string_view weekdays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};

// Rounds down where C++ rounds towards zero: -1 / 1000 is 0 with remainder -1, which gives -1. The
// divisor must be positive.
std::int64_t FloorDivide(std::int64_t number, std::int64_t divisor) {
  return number / divisor - (number % divisor < 0 ? 1 : 0);
}

// The time must not be NaN and must fit 64 bits. A millisecond before 1970 belongs to second -1,
// not 0.
std::int64_t WholeSeconds(double time) {
  return FloorDivide(static_cast<std::int64_t>(time), 1000);
}

// The smaller offset of winter and summer, whichever half of the earth the zone is on.
int StandardOffset(std::int64_t seconds) {
  const int year = qvDateFromSeconds(seconds).year;
  // January and July lie on either side of the change. Central Europe has 3600 and 7200, Sydney
  // 39600 and 36000, and the smaller one is standard time in both.
  return std::min(qvLocalOffset(qvSecondsFromDate({year, 1, 1})),
                  qvLocalOffset(qvSecondsFromDate({year, 7, 1})));
}

bool IsDaylightSavingDisabled() {
  // Read anew on each call, and only the exact text "YES" counts.
  const char* setting = std::getenv("DISABLE_DST");
  return setting != nullptr && std::string_view(setting) == "YES";
}

int Offset(std::int64_t utc_seconds) {
  return IsDaylightSavingDisabled() ? StandardOffset(utc_seconds) : qvLocalOffset(utc_seconds);
}

// The counterpart of Offset for seconds that are local already. StandardOffset takes no more than
// the year from them.
int OffsetOfLocal(std::int64_t local_seconds) {
  return IsDaylightSavingDisabled() ? StandardOffset(local_seconds)
                                    : qvLocalOffsetOfLocal(local_seconds);
}

int Weekday(std::int64_t local_seconds) {
  const std::int64_t days = FloorDivide(local_seconds, seconds_per_day);
  // The second remainder lifts negative results: day -5 gives -1, then 6, a Saturday. Day 0 gives
  // 4, which is "Thu" in the list.
  return static_cast<int>(((days + 4) % 7 + 7) % 7);  // 1970 began on a Thursday
}

// At least so many digits.
void AppendNumber(std::string& text, int number, int digits) {
  char buffer[16];
  const auto end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(number)).ptr;
  // The sign takes one of the places, so -5 in 4 digits is "-005".
  if (number < 0) {
    text += '-';
    --digits;
  }
  const auto length = static_cast<int>(end - buffer);
  text.append(std::max(digits - length, 0), '0');
  text.append(buffer, end);
}

// "+0100"
void AppendOffset(std::string& text, int seconds) {
  text += seconds < 0 ? '-' : '+';
  // The sign is written already, so hours and minutes come from the absolute value: -12600 seconds
  // give 210 minutes and "-0330".
  const int minutes = std::abs(seconds) / 60;
  AppendNumber(text, minutes / 60, 2);
  AppendNumber(text, minutes % 60, 2);
}

void AppendTimeOfDay(std::string& text, const qvDateTime& date) {
  AppendNumber(text, date.hour, 2);
  text += ':';
  AppendNumber(text, date.minute, 2);
  text += ':';
  AppendNumber(text, date.second, 2);
}

// "Thu Jan 01 1970 01:00:00", and whatever follows.
double ReadWordForm(std::string_view text) {
  // In the form, 'a' stands for a letter, '0' for a digit, and other characters for themselves.
  // Text after it is ignored, even an offset, so the time is always taken as local.
  constexpr std::string_view form = "aaa aaa 00 0000 00:00:00";
  if (text.size() < form.size()) return js_not_a_number;
  for (std::size_t i = 0; i < form.size(); ++i) {
    const bool fits = form[i] == 'a'   ? qvIsAsciiLetter(text[i])
                      : form[i] == '0' ? qvIsAsciiDigit(text[i])
                                       : text[i] == form[i];
    if (!fits) return js_not_a_number;
  }
  const auto number = [text](std::size_t position, std::size_t digits) {
    int value = 0;
    // Can't fail, because the loop above has found digits at these places.
    std::from_chars(text.data() + position, text.data() + position + digits, value);
    return static_cast<double>(value);
  };
  // Capitals matter: "Jan" is found, "JAN" isn't. The weekday only has to be three letters and
  // isn't compared with the date.
  const auto month = std::ranges::find_if(
      months, [text](std::string_view name) { return name.substr(0, 3) == text.substr(4, 3); });
  const double day = number(8, 2);
  if (month == std::end(months) || day < 1 || day > 31) return js_not_a_number;
  return JSTimeFromLocalFields({number(11, 4), static_cast<double>(month - months), day,
                                number(16, 2), number(19, 2), number(22, 2), 0});
}

// "12/31/1999", with hours and minutes, with seconds. A separator at the end opens a last field.
double ReadNumberForm(std::string_view text) {
  constexpr std::size_t most_fields = 6;
  // What may follow each field: a slash or hyphen after month and day, a space after the year,
  // then colons.
  constexpr std::string_view separators[] = {"/-", "/-", " ", ":", ":"};
  double fields[most_fields] = {};
  std::size_t count = 0;
  for (std::size_t position = 0;; ++position) {
    const std::size_t begin = position;
    double& field = fields[count++];
    while (position < text.size() && qvIsAsciiDigit(text[position])) {
      // Adding up in a double keeps a long row of digits from overflowing.
      field = field * 10 + (text[position++] - '0');
    }
    if (position == text.size()) break;
    // Refuses an empty field in the middle and anything after the sixth. This must precede the
    // lookup below, since there is no separator for a sixth field.
    if (position == begin || count == most_fields) return js_not_a_number;
    if (separators[count - 1].find(text[position]) == std::string_view::npos)
      return js_not_a_number;
  }
  // A date alone, or one with hours and minutes at least; hours by themselves aren't enough.
  if (count != 3 && count < 5) return js_not_a_number;
  const auto [month, day, year, hours, minutes, seconds] = fields;
  if (month < 1 || month > 12 || day < 1 || day > 31) return js_not_a_number;
  // Years up to 100 count from 1900, so 99 is 1999 and 100 is 2000. From 101 to 1899 they are
  // refused, and later ones stand as they are.
  if (year > 100 && year < 1900) return js_not_a_number;
  return JSTimeFromLocalFields(
      {year > 100 ? year : year + 1900, month - 1, day, hours, minutes, seconds, 0});
}
}  // namespace

double JSClipTime(double time) {
  constexpr auto first = static_cast<double>(std::numeric_limits<std::int64_t>::min());
  // Written as a negation so that NaN, which fails every comparison, is caught together with times
  // that are too late.
  if (!(time <= last_time)) return js_not_a_number;
  // Raising very early times to the lowest 64-bit number keeps the cast in WholeSeconds within
  // range.
  return std::trunc(std::max(time, first)) + 0.0;  // not -0
}

JSDateFields JSLocalFields(double time) {
  const std::int64_t seconds = WholeSeconds(time);
  const qvDateTime date = qvDateFromSeconds(seconds + Offset(seconds));
  return {static_cast<double>(date.year),
          static_cast<double>(date.month - 1),
          static_cast<double>(date.day),
          static_cast<double>(date.hour),
          static_cast<double>(date.minute),
          static_cast<double>(date.second),
          time - static_cast<double>(seconds) * 1000};
}

int JSLocalWeekday(double time) {
  const std::int64_t seconds = WholeSeconds(time);
  return Weekday(seconds + Offset(seconds));
}

double JSTimeFromLocalFields(const JSDateFields& fields) {
  JSDateFields whole;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    // One infinite or NaN field spoils the whole time, and none may reach the casts below.
    if (!std::isfinite(fields[i])) return js_not_a_number;
    whole[i] = std::trunc(fields[i]);
  }
  // Months beyond the year carry over in both directions: month 14 of 2000 is month 2 of 2001, and
  // month -1 is month 11 of the year before.
  const double year = whole[JSYear] + std::floor(whole[JSMonth] / 12);
  const double month = whole[JSMonth] - std::floor(whole[JSMonth] / 12) * 12;
  // Must come before the year is cast to int; the limit is about 285 million years.
  if (std::abs(year) > farthest / milliseconds_per_year) return js_not_a_number;
  const auto first_of_month =
      static_cast<double>(qvDaysFromDate(static_cast<int>(year), static_cast<int>(month) + 1, 1));
  // Only the first of the month comes from the calendar. The other fields are plain amounts added
  // to it, so day 0 is the last day of the month before, and hour 25 is 1 o'clock on the next day.
  const double local = (first_of_month + whole[JSDay] - 1) * 86400000 + whole[JSHours] * 3600000 +
                       whole[JSMinutes] * 60000 + whole[JSSeconds] * 1000 + whole[JSMilliseconds];
  if (std::abs(local) > farthest) return js_not_a_number;
  // With an offset of 3600, local midnight on January 1, 1970 becomes -3600000.
  return JSClipTime(local - 1000.0 * OffsetOfLocal(WholeSeconds(local)));
}

std::string JSDateToText(double time) {
  if (std::isnan(time)) return "Invalid Date";
  const std::int64_t seconds = WholeSeconds(time);
  const int offset = Offset(seconds);
  const qvDateTime date = qvDateFromSeconds(seconds + offset);
  std::string text;
  text.reserve(48);
  text += weekdays[Weekday(seconds + offset)];
  text += ' ';
  text += months[date.month - 1].substr(0, 3);
  text += ' ';
  AppendNumber(text, date.day, 2);
  text += ' ';
  AppendNumber(text, date.year, 4);
  text += ' ';
  AppendTimeOfDay(text, date);
  text += " GMT";
  AppendOffset(text, offset);
  text += " (";
  // In brackets stands the standard offset of the year 2000, whatever the date, so a summer date
  // in central Europe ends in "GMT+0200 (+0100)".
  AppendOffset(text, StandardOffset(qvSecondsFromDate({2000, 1, 1})));
  text += ')';
  return text;
}

double JSDateFromText(std::string_view text) {
  // The two forms can't be confused, as one begins with letters and the other with digits, and
  // text in neither form gives NaN.
  const double time = ReadWordForm(text);
  return std::isnan(time) ? ReadNumberForm(text) : time;
}

std::string JSFormatNow(std::string_view pattern) {
  const std::int64_t now = qvNow();
  const qvDateTime date = qvDateFromSeconds(now + qvLocalOffset(now));
  std::string text;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] != '%') {
      text += pattern[i];
      continue;
    }
    int digits = 2;
    // A letter must follow each percent sign, as the pattern isn't checked for its end here. A '#'
    // before the letter drops the leading zero, so May is "5" and not "05".
    if (pattern[++i] == '#') {
      digits = 1;
      ++i;
    }
    switch (pattern[i]) {
      case 'm':
        AppendNumber(text, date.month, digits);
        break;
      case 'd':
        AppendNumber(text, date.day, digits);
        break;
      case 'y':
        AppendNumber(text, date.year % 100, digits);
        break;
      case 'Y':
        AppendNumber(text, date.year, 1);
        break;
      case 'H':
        AppendNumber(text, date.hour, digits);
        break;
      case 'I':
        // Hours on a 12-hour clock: 0 gives 11 + 1 = 12, and 13 gives 0 + 1 = 1.
        AppendNumber(text, (date.hour + 11) % 12 + 1, digits);
        break;
      case 'M':
        AppendNumber(text, date.minute, digits);
        break;
      case 'p':
        text += date.hour < 12 ? "AM" : "PM";
        break;
      case 'b':
        text += months[date.month - 1].substr(0, 3);
        break;
      case 'B':
        text += months[date.month - 1];
        break;
      default:
        break;
    }
  }
  return text;
}

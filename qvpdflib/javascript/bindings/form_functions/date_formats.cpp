#include "javascript/bindings/form_functions/date_formats.h"

#include <algorithm>
#include <vector>

#include "core/text/date_pattern.h"
#include "platform/text.h"

namespace {

struct AFDateFormat {
  std::string_view name;
  std::string_view order;         // in which month, day, year and time are read
  std::string_view pattern = {};  // where it is written otherwise than it is called
};

constexpr AFDateFormat AFDateFormats[] = {
    {"m/d", "mdy"},
    {"m/d/yy", "mdy"},
    {"m/d/yyyy", "mdy"},
    {"mm/dd/yy", "mdy"},
    {"mm/dd/yyyy", "mdy"},
    {"mmm d, yyyy", "mdy"},
    {"mmmm d, yyyy", "mdy"},
    {"m/d/yy h:MM tt", "mdyt", "m/d/yy  h:MM tt"},
    {"m/d/yyyy h:MM tt", "mdyt", "m/d/yyyy  h:MM tt"},
    {"m/d/yy HH:MM", "mdyt", "m/d/yy  HH:MM"},
    {"m/d/yyyy HH:MM", "mdyt", "m/d/yyyy  HH:MM"},
    {"mm/yy", "my"},
    {"mm/yyyy", "my"},
    {"mmm-yy", "my"},
    {"mmm-yyyy", "my"},
    {"mmmm-yy", "my"},
    {"mmmm-yyyy", "my"},
    {"d-mmm", "dmy"},
    {"d-mmm-yy", "dmy"},
    {"d-mmm-yyyy", "dmy"},
    {"dd-mmm-yy", "dmy"},
    {"dd-mmm-yyyy", "dmy"},
    {"yy-mm-dd", "ymd"},
    {"yyyy-mmm-dd", "ymd"},
    {"yyyy mm dd", "ymd", "yyyymmdd"},
    {"yyyy-mm-dd", "ymd"},
};

bool HasSeparator(std::string_view text) {
  return text.find_first_of(af_date_separators) != text.npos;
}

// "yyyymmdd" becomes "yyyy mm dd".
std::string AFNormalizeFormat(std::string_view format) {
  if (HasSeparator(format)) return std::string(format);
  std::string spaced;
  for (const char letter : format) {
    if (!spaced.empty() && spaced.back() != letter) spaced += ' ';
    spaced += letter;
  }
  return spaced;
}

// The parts between the separators, up to so many.
std::vector<std::string_view> AFSplitText(std::string_view text, std::size_t most) {
  std::vector<std::string_view> parts;
  for (std::size_t end = 0; parts.size() < most;) {
    const std::size_t begin = text.find_first_not_of(af_date_separators, end);
    if (begin == text.npos) break;
    end = text.find_first_of(af_date_separators, begin);
    parts.push_back(text.substr(begin, end - begin));
  }
  return parts;
}

const AFDateFormat* FindDateFormat(std::string_view format) {
  const std::string name = AFNormalizeFormat(format);
  const auto* const found =
      std::ranges::find(AFDateFormats, std::string_view(name), &AFDateFormat::name);
  return found == std::end(AFDateFormats) ? nullptr : found;
}

// 0 when it names none.
int AFFindMonthName(std::string_view part) {
  for (int month = 0; month < 12; ++month) {
    const std::string_view name = qvMonthNames[month];
    if (IsEqualIgnoringCase(part, part.size() == 3 ? name.substr(0, 3) : name)) return month + 1;
  }
  return 0;
}

int AFDaysInMonth(int year, int month) {
  const std::int64_t next = qvDaysFromDate(year + month / 12, month % 12 + 1, 1);
  return static_cast<int>(next - qvDaysFromDate(year, month, 1));
}

class DateReader {
 public:
  explicit DateReader(std::string_view text) : rest_(text) {}

  std::optional<int> ReadNumber() {
    std::size_t used = 0;
    const int number = ReadInteger(rest_, &used);
    const std::string_view read = rest_.substr(0, used);
    digits_ = std::ranges::count_if(read, [](char one) { return qvIsAsciiDigit(one); });
    rest_.remove_prefix(used);
    return used == 0 ? std::nullopt : std::optional(number);
  }

  // Two digits stand for 1950 to 2049.
  std::optional<int> ReadYear() {
    const std::optional<int> year = ReadNumber();
    return year >= 0 && digits_ == 2 ? *year + (*year < 50 ? 2000 : 1900) : year;
  }

  // Behind a colon.
  std::optional<int> ReadPartOfTime() {
    if (!rest_.starts_with(':')) return std::nullopt;
    SkipOne();
    return ReadNumber();
  }

  // By the AM or PM that follows, where one does.
  int OnFullClock(int hour) const {
    const std::size_t at = rest_.find_first_not_of(" \t:0123456789");
    const std::string_view marker = rest_.substr(std::min(at, rest_.size()));
    const bool is_marker =
        marker.size() == 1 ||
        (marker.size() > 1 && std::string_view("mM. ").find(marker[1]) != marker.npos);
    if (!is_marker || hour < 1 || hour > 12) return hour;
    const char half = static_cast<char>(marker[0] | 0x20);
    return half == 'p' ? hour % 12 + 12 : half == 'a' ? hour % 12 : hour;
  }

  void SkipOne() { rest_.remove_prefix(rest_.empty() ? 0 : 1); }

 private:
  std::string_view rest_;
  std::ptrdiff_t digits_ = 0;  // of the last number
};

// Behind a date, the time may be missing.
bool ReadTimeOfDate(DateReader& reader, qvDateTime& date) {
  const std::optional<int> hour = reader.ReadNumber();
  if (!hour) return true;
  const int minute = reader.ReadPartOfTime().value_or(0);
  date.minute = minute >= 0 && minute <= 59 ? minute : 0;
  date.hour = reader.OnFullClock(*hour);
  return date.hour >= 0 && date.hour <= 23;
}

// Takes an English name of a month out of the first two parts, with the separator behind it: that
// is the month wherever it stands. 0 without one.
int TakeMonthName(std::string& text) {
  for (const std::string_view part : AFSplitText(text, 2)) {
    if (const int month = AFFindMonthName(part)) {
      text.erase(static_cast<std::size_t>(part.data() - text.data()), part.size() + 1);
      return month;
    }
  }
  return 0;
}

std::optional<qvDateTime> ReadDate(std::string text, const AFDateFormat& format) {
  constexpr int leap_year = 2000;
  const int named_month = TakeMonthName(text);
  DateReader reader(text);
  qvDateTime date;
  for (const char part : format.order) {
    if (part == 'm' && named_month != 0) {
      date.month = named_month;
      continue;
    }
    if (part == 't' && !ReadTimeOfDate(reader, date)) return std::nullopt;
    if (part == 'm') date.month = reader.ReadNumber().value_or(0);
    if (part == 'd') date.day = reader.ReadNumber().value_or(0);
    // Who isn't shown a year needn't give one.
    if (part == 'y')
      date.year = reader.ReadYear().value_or(format.name.find('y') == text.npos ? leap_year : 0);
    reader.SkipOne();
  }
  const bool exists = date.year >= 1900 && date.year <= 2100 && date.month >= 1 &&
                      date.month <= 12 && date.day >= 1 &&
                      date.day <= AFDaysInMonth(date.year, date.month);
  return exists ? std::optional(date) : std::nullopt;
}

// Forms write AM and PM in capitals.
std::string WriteInFormat(std::string_view pattern, const qvDateTime& date) {
  if (!pattern.ends_with("tt")) return qvWriteDate(pattern, date);
  return qvWriteDate(pattern.substr(0, pattern.size() - 2), date) + (date.hour < 12 ? "AM" : "PM");
}

}  // namespace

bool AFKnowsDateFormat(std::string_view format) {
  return FindDateFormat(format) != nullptr;
}

bool AFHasFixedPlaces(std::string_view format) {
  const std::string spaced = AFNormalizeFormat(format);
  return std::ranges::all_of(AFSplitText(spaced, spaced.size()), [](std::string_view part) {
    return part == "mm" || part == "dd" || part == "yy" || part == "yyyy";
  });
}

std::optional<std::string> AFDateReformat(std::string_view value, std::string_view format) {
  const AFDateFormat* const known = FindDateFormat(format);
  if (!known) return std::nullopt;
  std::string text(value);
  for (std::size_t i = 1; !HasSeparator(value) && i < std::min(known->name.size(), text.size());
       ++i) {
    if (known->name[i] == ' ') text.insert(i, 1, ' ');
  }
  const std::optional<qvDateTime> date = ReadDate(text, *known);
  if (!date) return std::nullopt;
  return WriteInFormat(known->pattern.empty() ? known->name : known->pattern, *date);
}

std::optional<std::string> AFTimeReformat(std::string_view value, std::string_view format) {
  if (std::ranges::count(AFTimeFormats, format) == 0) return std::nullopt;
  DateReader reader(value);
  qvDateTime time;
  time.hour = reader.ReadNumber().value_or(-1);
  time.minute = reader.ReadPartOfTime().value_or(-1);
  if (format.find("ss") != format.npos) time.second = reader.ReadPartOfTime().value_or(-1);
  time.hour = reader.OnFullClock(time.hour);
  if (std::min({time.hour, time.minute, time.second}) < 0) return std::nullopt;
  if (time.hour > 23 || time.minute > 59 || time.second > 59) return std::nullopt;
  return WriteInFormat(format, time);
}

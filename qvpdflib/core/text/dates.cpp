#include "core/text/dates.h"

#include <cstdlib>

#include "platform/format.h"
#include "platform/system/clock.h"
#include "platform/text.h"

namespace {

// Files are made as if at that moment, so that they are the same bytes each time. The number for it
// means no date, so it has that of the second after it.
constexpr std::int64_t start_of_1970 = 1;

// Takes a number of at most so many characters, a sign among them, from the front of the text.
bool TakeNumber(std::string_view& text, std::size_t most, int& value) {
  std::size_t used = 0;
  value = ReadInteger(text.substr(0, most), &used);
  text.remove_prefix(used);
  return used != 0;
}

}  // namespace

std::int64_t qvParsePDFDate(std::string_view text) {
  if (!text.starts_with("D:")) return 0;
  text.remove_prefix(2);
  qvDateTime date;
  if (!TakeNumber(text, 4, date.year) || !TakeNumber(text, 2, date.month) ||
      !TakeNumber(text, 2, date.day) || !TakeNumber(text, 2, date.hour) ||
      !TakeNumber(text, 2, date.minute) || !TakeNumber(text, 2, date.second)) {
    return 0;
  }
  int hours = 0;
  int minutes = 0;
  if (TakeNumber(text, 3, hours)) {
    if (text.starts_with('\'')) text.remove_prefix(1);
    TakeNumber(text, 2, minutes);
  }
  const int sign = hours < 0 ? -1 : hours > 0 ? 1 : 0;
  const std::int64_t moment = qvSecondsFromDate(date) - (hours * 60 + sign * minutes) * 60;
  return moment == 0 ? start_of_1970 : moment;
}

std::string qvFormatPDFDate(std::int64_t moment, DateStyle style) {
  if (moment == 0) return {};
  if (moment == start_of_1970) moment = 0;
  const int offset = qvLocalOffset(moment) / 60;
  const qvDateTime date = qvDateFromSeconds(moment + offset * 60);
  return FormatText(style == DateStyle::ISO ? "%d-%02d-%02dT%02d:%02d:%02d%c%02d:%02d"
                                            : "D:%d%02d%02d%02d%02d%02d%c%02d'%02d'",
                    date.year, date.month, date.day, date.hour, date.minute, date.second,
                    offset < 0 ? '-' : '+', std::abs(offset) / 60, std::abs(offset) % 60);
}

/*
 * Tells the time, converts between day counts and dates by whole-number arithmetic, asks the
 * system for local offsets, and keeps timers. The calendar functions start the year in March and
 * work in blocks of 400 years, so they need no tables. Timers wait in a map by number until their
 * owner calls Run; UntilNext says how long it may sleep before that.
 */
#include "platform/system/clock.h"

#include <algorithm>
#include <ctime>
#include <limits>
#include <vector>

std::int64_t qvNow() {
  return std::time(nullptr);
}

std::int64_t qvNowMilliseconds() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::int64_t qvTicks() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// The calendar repeats every 400 years; a year that begins in March has its leap day at the
// end, so that one formula serves all months.
std::int64_t qvDaysFromDate(int year, int month, int day) {
  const std::int64_t y = std::int64_t{year} - (month <= 2 ? 1 : 0);
  // Division drops the fraction towards zero, so years below 0 are moved down first: y = -1 gives
  // era -1 and year_of_era 399.
  const std::int64_t era = (y >= 0 ? y : y - 399) / 400;
  const std::int64_t year_of_era = y - era * 400;
  // Months count from March as 0, and (153 * m + 2) / 5 is the number of days before month m: 31
  // for April.
  const std::int64_t day_of_year = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
  const std::int64_t day_of_era =
      year_of_era * 365 + year_of_era / 4 - year_of_era / 100 + day_of_year;
  return era * 146097 + day_of_era - 719468;
}

qvDateTime qvDateFromSeconds(std::int64_t seconds) {
  std::int64_t days = seconds / 86400;
  std::int64_t rest = seconds % 86400;
  if (rest < 0) {
    rest += 86400;
    --days;
  }
  days += 719468;
  const std::int64_t era = (days >= 0 ? days : days - 146096) / 146097;
  const std::int64_t day_of_era = days - era * 146097;
  // Takes out the leap days before dividing by 365. The last day, 146096, leaves 145999 and so
  // year 399; without the last term it would be year 400.
  const std::int64_t year_of_era =
      (day_of_era - day_of_era / 1460 + day_of_era / 36524 - day_of_era / 146096) / 365;
  const std::int64_t day_of_year =
      day_of_era - (365 * year_of_era + year_of_era / 4 - year_of_era / 100);
  const std::int64_t shifted_month = (5 * day_of_year + 2) / 153;
  qvDateTime date;
  date.day = static_cast<int>(day_of_year - (153 * shifted_month + 2) / 5 + 1);
  date.month = static_cast<int>(shifted_month < 10 ? shifted_month + 3 : shifted_month - 9);
  date.year = static_cast<int>(year_of_era + era * 400 + (date.month <= 2 ? 1 : 0));
  date.hour = static_cast<int>(rest / 3600);
  date.minute = static_cast<int>(rest / 60 % 60);
  date.second = static_cast<int>(rest % 60);
  return date;
}

std::int64_t qvSecondsFromDate(const qvDateTime& date) {
  return qvDaysFromDate(date.year, date.month, date.day) * 86400 + date.hour * 3600 +
         date.minute * 60 + date.second;
}

int qvLocalOffset(std::int64_t utc_seconds) {
  const std::time_t moment = utc_seconds;
  std::tm local;
  if (!localtime_r(&moment, &local)) return 0;
  return static_cast<int>(local.tm_gmtoff);
}

int qvLocalOffsetOfLocal(std::int64_t local_seconds) {
  // Offsets a day before and after frame any change; whichever fits its own result is right.
  const int before = qvLocalOffset(local_seconds - 86400);
  const int after = qvLocalOffset(local_seconds + 86400);
  // When clocks go back both offsets may fit; the one before the change is larger and gives the
  // earlier moment.
  if (qvLocalOffset(local_seconds - before) == before) return before;
  if (qvLocalOffset(local_seconds - after) == after) return after;
  return before;  // a local time that the change to summer time skips
}

int qvTimers::Add(std::int64_t milliseconds, bool repeat, Handler handler) {
  const std::int64_t delay = std::max<std::int64_t>(milliseconds, 0);
  // Period 0 means once, so a repeating timer gets at least 1 ms.
  timers_[++last_] = {qvTicks() + delay, repeat ? std::max<std::int64_t>(delay, 1) : 0,
                      std::move(handler)};
  return last_;
}

void qvTimers::Remove(int timer) {
  timers_.erase(timer);
}

std::int64_t qvTimers::UntilNext() const {
  std::int64_t next = std::numeric_limits<std::int64_t>::max();
  for (const auto& [number, timer] : timers_)
    next = std::min(next, timer.due);
  return timers_.empty() ? -1 : std::max<std::int64_t>(next - qvTicks(), 0);
}

int qvTimers::Run() {
  const std::int64_t now = qvTicks();
  // Numbers are collected first, because handlers may add or remove timers and so upset a walk
  // over the map.
  std::vector<std::pair<std::int64_t, int>> due;
  for (const auto& [number, timer] : timers_) {
    if (timer.due <= now) due.emplace_back(timer.due, number);
  }
  std::sort(due.begin(), due.end());
  int count = 0;
  for (const auto& [moment, number] : due) {
    const auto found = timers_.find(number);  // an earlier handler may have removed it
    if (found == timers_.end()) continue;
    // A copy, since the original may be erased below, or by the handler itself while it runs.
    const Handler handler = found->second.handler;
    // Counted from now, so missed rounds aren't made up: due at 1000, period 100, run at 1350,
    // next at 1450.
    if (found->second.period)
      found->second.due = now + found->second.period;
    else
      timers_.erase(found);
    handler();
    ++count;
  }
  return count;
}

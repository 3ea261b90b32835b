// Time: the wall clock, local time of any date in the process's zone, and timers that only
// queue; their owner's thread runs what is due.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>

// A date and time of day as people write it. Months and days count from 1.
struct qvDateTime {
  int year = 1970;
  int month = 1;
  int day = 1;
  int hour = 0;
  int minute = 0;
  int second = 0;
};

// Seconds since the beginning of 1970, UTC.
std::int64_t qvNow();
std::int64_t qvNowMilliseconds();
// For intervals; never goes back.
std::int64_t qvTicks();  // milliseconds

// Days since 1970-01-01 in the calendar without end in either direction, and back.
std::int64_t qvDaysFromDate(int year, int month, int day);
qvDateTime qvDateFromSeconds(std::int64_t seconds);
std::int64_t qvSecondsFromDate(const qvDateTime& date);

// How many seconds local time is ahead of UTC at that moment, daylight saving included, in
// whatever year.
int qvLocalOffset(std::int64_t utc_seconds);
// The same for a moment given in local time (of two possible ones, the earlier).
int qvLocalOffsetOfLocal(std::int64_t local_seconds);

// Timers of one document or program. Nothing runs by itself: Run() calls what is due, on the
// thread that calls it.
class qvTimers {
 public:
  using Handler = std::function<void()>;

  // Runs once after the delay, or again and again; answers a number other than 0.
  int Add(std::int64_t milliseconds, bool repeat, Handler handler);
  void Remove(int timer);
  // Milliseconds until the next one is due (0 = now); -1 = there is none.
  std::int64_t UntilNext() const;
  // Calls every handler that is due, each at most once; answers how many.
  int Run();

 private:
  struct Timer {
    std::int64_t due;
    std::int64_t period;  // 0 = once
    Handler handler;
  };
  std::map<int, Timer> timers_;
  int last_ = 0;
};

#include "platform/system/clock.h"

#include <gtest/gtest.h>

#include "tests/support/zone.h"

TEST(Clock, CalendarGoesBothWays) {
  const struct {
    qvDateTime date;
    std::int64_t seconds;
  } cases[] = {
      {{1970, 1, 1, 0, 0, 0}, 0},
      {{1969, 12, 31, 23, 59, 59}, -1},
      {{2000, 2, 29, 12, 0, 0}, 951825600},
      {{1900, 3, 1, 0, 0, 0}, -2203891200},
      {{2400, 2, 29, 0, 0, 1}, 13574563201},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(qvSecondsFromDate(c.date), c.seconds);
    const qvDateTime back = qvDateFromSeconds(c.seconds);
    EXPECT_EQ(back.year, c.date.year);
    EXPECT_EQ(back.month, c.date.month);
    EXPECT_EQ(back.day, c.date.day);
    EXPECT_EQ(back.hour, c.date.hour);
    EXPECT_EQ(back.second, c.date.second);
  }
}

TEST(Clock, LocalOffsetIsThatOfTheDateItself) {
  ZoneScope zone("CET-1CEST,M3.5.0,M10.5.0/3");
  const std::int64_t winter = qvSecondsFromDate({2021, 1, 15, 12, 0, 0});
  const std::int64_t summer = qvSecondsFromDate({2021, 7, 15, 12, 0, 0});
  EXPECT_EQ(qvLocalOffset(winter), 3600);
  EXPECT_EQ(qvLocalOffset(summer), 7200);
  // One second before and after the clocks go forward at 02:00.
  const std::int64_t change = qvSecondsFromDate({2021, 3, 28, 2, 0, 0});
  EXPECT_EQ(qvLocalOffsetOfLocal(change - 1), 3600);
  EXPECT_EQ(qvLocalOffsetOfLocal(change + 3600), 7200);
}

TEST(Timers, RunOnlyWhenAskedAndStandBeingRemoved) {
  qvTimers timers;
  int runs = 0;
  int second = 0;
  timers.Add(0, false, [&] { timers.Remove(second); });
  second = timers.Add(0, false, [&] { runs += 100; });
  timers.Add(0, true, [&] { ++runs; });
  timers.Add(3'600'000, false, [&] { runs += 1000; });
  EXPECT_EQ(runs, 0);
  EXPECT_EQ(timers.Run(), 2);
  EXPECT_EQ(runs, 1);
  EXPECT_GE(timers.UntilNext(), 0);
}

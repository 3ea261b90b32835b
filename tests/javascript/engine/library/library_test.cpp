// What scripts can't set up for themselves: time zones, timers, texts that aren't UTF-8.
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "javascript/engine/library/date.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/regexp/regexp_program.h"
#include "tests/javascript/engine/script_host.h"
#include "tests/support/zone.h"

namespace {

TEST(Dates, FollowTheZoneInEveryYear) {
  // Prints hours since 1970 in UTC, then the local time read back. Midnight of January 1st 2021 is
  // hour 447072 in UTC; Berlin is one hour ahead and gives 447071, Kolkata 447066.5. In July
  // Berlin is two hours ahead: 451416 becomes 451414. The skipped 2:30 is taken with the offset of
  // winter, 449138.5 - 1 = 449137.5, and reads back as 3:30.
  constexpr std::string_view script =
      "function at(d) { return d.getTime() / 3600000 + ' ' + d.getHours() + ':' + d.getMinutes(); }"
      "println([at(new Date(2021, 0, 1)), at(new Date(2021, 6, 1)), at(new Date(1975, 6, 1)),"
      "         at(new Date(2021, 2, 28, 2, 30))].join(', '));"
      "println(new Date(2021, 6, 1));";
  const struct {
    const char* zone;
    std::string_view expected;
  } cases[] = {
      // Summer time began in 1980, and skips the half past two of March 28th.
      {"Europe/Berlin",
       "447071 0:0, 451414 0:0, 48167 0:0, 449137.5 3:30\n"
       "Thu Jul 01 2021 00:00:00 GMT+0200 (+0100)\n"},
      {"Asia/Kolkata",
       "447066.5 0:0, 451410.5 0:0, 48162.5 0:0, 449133 2:30\n"
       "Thu Jul 01 2021 00:00:00 GMT+0530 (+0530)\n"},
      {"Australia/Sydney",
       "447061 0:0, 451406 0:0, 48158 0:0, 449127.5 2:30\n"
       "Thu Jul 01 2021 00:00:00 GMT+1000 (+1000)\n"},
  };
  for (const auto& test : cases) {
    const ZoneScope zone(test.zone);
    EXPECT_EQ(ScriptHost().Run(script), test.expected) << test.zone;
  }
}

TEST(Dates, CanDoWithoutDaylightSaving) {
  const ZoneScope zone("America/New_York");
  constexpr std::string_view script = "println(new Date(2021, 6, 1).getTime() / 3600000);";
  // July midnight is four hours behind UTC with summer time, 451416 + 4, and five without it. The
  // variable counts only when it is exactly "YES", and it is looked at again for a new host in the
  // same process.
  EXPECT_EQ(ScriptHost().Run(script), "451420\n");
  setenv("DISABLE_DST", "YES", 1);
  EXPECT_EQ(ScriptHost().Run(script), "451421\n");
  setenv("DISABLE_DST", "yes", 1);
  EXPECT_EQ(ScriptHost().Run(script), "451420\n");
  // The environment belongs to the whole process, so the variable must not stay for later tests.
  unsetenv("DISABLE_DST");
}

TEST(Dates, AreMadeAndReadByHosts) {
  ScriptHost host;
  JSLocalRoots roots(host.Heap());
  // Months count from 0, so this is February 29th, a Saturday, which is weekday 6 when Sunday is
  // 0.
  const auto* date = roots.Make<JSDate>(2020, 1, 29, 13, 14, 15);
  EXPECT_EQ(date->GetYear(), 2020);
  EXPECT_EQ(date->GetMonth(), 1);
  EXPECT_EQ(date->GetDayOfMonth(), 29);
  EXPECT_EQ(date->GetWeekday(), 6);
  EXPECT_EQ(date->GetSeconds(), 15);
  // The quotient is NaN, and a date without a valid time answers -1 for its year.
  EXPECT_EQ(roots.Make<JSDate>(0.0 / 0.0)->GetYear(), -1);
}

// Runs timers until none is left.
void RunAllTimers(JSHeap& heap) {
  // JSRunTimers answers how many milliseconds to wait for the next timer, or a negative number
  // when none is left. An interval that is never cleared or collected would keep this loop
  // running.
  for (std::int64_t wait = JSRunTimers(heap); wait >= 0; wait = JSRunTimers(heap)) {
    std::this_thread::sleep_for(std::chrono::milliseconds(wait));
  }
}

TEST(Timers, RunOnTheThreadThatAsksForIt) {
  ScriptHost host;
  // Nothing runs during the sleep, although several timers are due by then, so log.length is still
  // 0. Clearing a timer twice does no harm.
  EXPECT_EQ(host.Run("var log = [], ticks = 0, self = this;"
                     "var late = setTimeout(function() { log.push('late', this === self); }, 20);"
                     "var text = setTimeout('log.push(typeof late); var made = 1;', 0);"
                     "var fails = setTimeout(function() { throw 1; }, 0);"
                     "var never = setTimeout('log.push(0)', 0);"
                     "clearTimeOut(never); clearTimeOut(never);"
                     "var interval = setInterval(function() {"
                     "  if (++ticks == 3) clearInterval(interval);"
                     "}, 1);"
                     "sleep('5'); println([log.length, setTimeout('1')]);"),
            "0,\n");
  RunAllTimers(host.Heap());
  // The timer that throws doesn't stop the others, and the one given as text declares its variable
  // globally. The interval clears itself on its third tick.
  EXPECT_EQ(host.Run("println([log, made, ticks]);"), "object,late,true,1,3\n");
}

TEST(Timers, EndWithTheirLastReference) {
  ScriptHost host;
  // Nobody keeps the interval, so the collection removes it before it runs once. The timeout is
  // held by a variable and runs.
  host.Run("var log = ''; setInterval('log += 1', 0); var kept = setTimeout('log += 2', 0);");
  host.Heap().Collect();
  RunAllTimers(host.Heap());
  EXPECT_EQ(host.Run("println(log);"), "2\n");
}

TEST(Timers, AreClearedByTheirOwnFunction) {
  constexpr std::string_view script =
      "function attempt(f, x) { try { f(x); } catch (e) { println(e.message); } }"
      "attempt(clearTimeOut, setInterval('', 9)); attempt(clearInterval, 5);";
  // Each function takes only its own kind of timer: an interval is refused by clearTimeOut just as
  // a plain number is by clearInterval.
  EXPECT_EQ(ScriptHost().Run(script),
            "clearTimeOut expects an TimeOut object as argument\n"
            "clearInterval expects an Interval object as argument\n");
}

TEST(Timers, CannotSleepBeyondTheTimeLimit) {
  // The last call alone asks for 10000 seconds, so the limit has to end the wait itself and not
  // only be checked afterwards.
  Limits limits({.time = std::chrono::milliseconds(50)});
  EXPECT_EQ(ScriptHost(&limits).Run("sleep(1 / 0); sleep(-1); sleep(10000000);"),
            "the script ran for too long");
}

TEST(RegularExpressions, DoNotReadBeyondBrokenText) {
  const auto any = JSRegExpProgram::Compile("^.$", false, false);
  const auto two = JSRegExpProgram::Compile("..", false, false);
  JSRegExpMatch match;
  // Each text ends before the bytes that its first byte announces: two of three, one of four,
  // three of six. A dot must not match such a rest, nor read on past the end.
  for (const std::string_view cut : {"\xE2\x82", "\xF0", "\xFD\x80\x80"}) {
    EXPECT_EQ(any->Search(cut, 0, match), JSRegExpProgram::Outcome::NotFound);
    EXPECT_EQ(two->Search("a" + std::string(cut), 0, match), JSRegExpProgram::Outcome::NotFound);
  }
  // The tables of the library end where Unicode does.
  const auto twice = JSRegExpProgram::Compile("(.)\\1", true, false);
  // These decode to 0x7FFFFFFF and 0x110000, the latter being the first value after the last
  // character of Unicode, U+10FFFF, which must still be found below.
  for (const std::string beyond : {"\xFD\xBF\xBF\xBF\xBF\xBF", "\xF4\x90\x80\x80"}) {
    EXPECT_EQ(twice->Search(beyond + beyond, 0, match), JSRegExpProgram::Outcome::NotFound);
  }
  EXPECT_EQ(twice->Search("\U0010FFFF\U0010FFFF", 0, match), JSRegExpProgram::Outcome::Found);
}

}  // namespace

#include "platform/page_work.h"

#include <gtest/gtest.h>

#include <chrono>
#include <ctime>
#include <thread>

#include "platform/other_page_work.h"
#include "platform/page_work_pause.h"
#include "platform/system/settings.h"

using namespace std::chrono_literals;
using std::chrono::steady_clock;

static bool WorkUntilOver() {
  const auto end = steady_clock::now() + 60s;
  while (!qvPageWork::IsOver() && steady_clock::now() < end) {
  }
  return qvPageWork::IsOver();
}

TEST(PageWork, IsOverForAllThatIsNestedInItAndExtendedOnce) {
  qvOverrideSetting("Limits", "TimeLimit", "1");
  EXPECT_FALSE(qvPageWork::IsOver());
  {
    const qvPageWork page;
    std::this_thread::sleep_for(1100ms);
    EXPECT_FALSE(qvPageWork::IsOver()) << "only what the processor does counts";
    {
      const qvPageWorkPause pause;
      const std::clock_t start = std::clock();
      while (std::clock() - start < 1.1 * CLOCKS_PER_SEC) {
      }
    }
    EXPECT_FALSE(qvPageWork::IsOver());
    qvPageWork::Extend();
    EXPECT_TRUE(WorkUntilOver());
    const qvPageWork nested;
    EXPECT_TRUE(qvPageWork::IsOver());
    qvPageWork::Extend();
    EXPECT_FALSE(qvPageWork::IsOver());
    EXPECT_TRUE(WorkUntilOver());
    qvPageWork::Extend();
    EXPECT_TRUE(qvPageWork::IsOver());
  }
  EXPECT_FALSE(qvPageWork::IsOver());
  qvOverrideSetting("Limits", "TimeLimit", "");
}

TEST(PageWork, AnotherPageInItsMidstHasItsOwnTime) {
  qvOverrideSetting("Limits", "TimeLimit", "1");
  const qvPageWork work;
  EXPECT_TRUE(WorkUntilOver());
  {
    const qvOtherPageWork other;
    EXPECT_FALSE(qvPageWork::IsOver());
  }
  EXPECT_TRUE(qvPageWork::IsOver());
  qvOverrideSetting("Limits", "TimeLimit", "");
}

TEST(PageWork, TellsOnceThatSomethingWasLeftOut) {
  for (int page = 0; page < 2; ++page) {
    const qvPageWork work;
    EXPECT_FALSE(qvPageWork::TakeLoss());
    qvPageWork::LeaveOut();
    EXPECT_TRUE(qvPageWork::TakeLoss());
    qvPageWork::LeaveOut();
    EXPECT_FALSE(qvPageWork::TakeLoss());
  }
}

TEST(PageWork, OfOneJobCountsForEachPageTogether) {
  qvOverrideSetting("Limits", "TimeLimit", "1");
  {
    const qvPageJob job;
    {
      const qvPageWork first_look(3);
      EXPECT_TRUE(WorkUntilOver());
    }
    {
      const qvPageWork other_page(4);
      EXPECT_FALSE(qvPageWork::IsOver());
    }
    const qvPageWork second_look(3);
    EXPECT_TRUE(qvPageWork::IsOver());
  }
  const qvPageWork of_another_job(3);
  EXPECT_FALSE(qvPageWork::IsOver());
  qvOverrideSetting("Limits", "TimeLimit", "");
}

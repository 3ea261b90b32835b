#include "report/text/layout/long_text.h"

#include <gtest/gtest.h>

#include "platform/page_work.h"
#include "platform/system/settings.h"

// A page with hundreds of long texts would go on for as long as each of them takes.
TEST(LongText, IsCutShortWhenTheTimeOfThePageIsOver) {
  qvOverrideSetting("Limits", "TimeLimit", "1");
  const std::u16string text(5'000, u'a');
  {
    const qvPageWork page;
    EXPECT_EQ(qvCutLongText(text), text);
    while (!qvPageWork::IsOver()) {
    }
    EXPECT_LE(qvCutLongText(text).size(), 1'000u);
    EXPECT_TRUE(qvPageWork::TakeLoss());
  }
  qvOverrideSetting("Limits", "TimeLimit", "");
}

#include "platform/fonts/installed_fonts.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdlib>
#include <vector>

// In a process of its own, which has asked for no font yet.
TEST(InstalledFontsDeathTest, AreFoundAfterAShortageOfDescriptors) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [] {
    const rlimit few{64, 64};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<int> descriptors;
    for (int one; (one = open("/dev/null", O_RDONLY)) >= 0;)
      descriptors.push_back(one);
    const bool is_found_without = qvFindFont({.family = "Arial"}).Face() != nullptr;
    for (const int one : descriptors)
      close(one);
    std::_Exit(!is_found_without && qvFindFont({.family = "Arial"}).Face() ? 0 : 1);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

#include "platform/fonts/installed_fonts.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <sstream>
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

// As a process finds them that has asked for none yet.
static std::string FindInNewProcess(bool reads_all_settings) {
  std::array<int, 2> ends{};
  if (pipe(ends.data()) != 0) return "no pipe";
  const pid_t process = fork();
  if (process == 0) {
    if (reads_all_settings) setenv("FONTCONFIG_FILE", "/etc/fonts/fonts.conf", 1);
    std::ostringstream found;
    for (const char* name : {"Helvetica", "Times-Roman", "Courier-Bold", "Courier,Italic", "Symbol",
                             "ZapfDingbats", "Arial-BoldMT", "Nobody Has This", "Serif"}) {
      for (const int weight : {400, 549, 550, 700}) {
        for (const bool italic : {false, true}) {
          const qvFontMatch match =
              qvFindFont({.family = name, .weight = weight, .italic = italic});
          found << name << ' ' << weight << italic << ": " << match.file << match.index
                << match.family << match.exact << match.embolden << match.slant << '\n';
        }
      }
    }
    const std::string text = found.str();
    std::_Exit(write(ends[1], text.data(), text.size()) == std::ssize(text) ? 0 : 1);
  }
  close(ends[1]);
  std::string text;
  std::array<char, 4096> buffer;
  for (ssize_t got; (got = read(ends[0], buffer.data(), buffer.size())) > 0;)
    text.append(buffer.data(), static_cast<std::size_t>(got));
  close(ends[0]);
  int status = 0;
  waitpid(process, &status, 0);
  return status == 0 ? text : "failed";
}

TEST(InstalledFonts, AreTheSameOnTheShortRoads) {
  const std::string found = FindInNewProcess(false);
  EXPECT_GT(found.size(), 1000u);
  EXPECT_EQ(found, FindInNewProcess(true));
}

// Runs each scripts/NAME.js and compares what it prints with scripts/NAME.txt.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "tests/javascript/engine/script_host.h"
#include "tests/support/files.h"

namespace {

std::vector<std::string> ScriptNames() {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator("tests/javascript/engine/scripts")) {
    if (file.path().extension() == ".js") names.push_back(file.path().stem());
  }
  // The order of a directory is unspecified; sorting keeps that of the tests stable.
  std::sort(names.begin(), names.end());
  return names;
}

std::string Text(const std::string& name) {
  const auto bytes = ReadFileBytes(TestFile("tests/javascript/engine/scripts/" + name));
  return {bytes.begin(), bytes.end()};
}

class Scripts : public testing::TestWithParam<std::string> {};

TEST_P(Scripts, PrintWhatIsExpected) {
  // Compares the whole output, so an error that ends the script is part of what the .txt file must
  // hold.
  EXPECT_EQ(ScriptHost().Run(Text(GetParam() + ".js")), Text(GetParam() + ".txt"));
}

// The file name becomes the name of the test, so it may hold only letters, digits and underscores.
// The path is relative, so the tests must be started from the root of the source tree.
INSTANTIATE_TEST_SUITE_P(All, Scripts, testing::ValuesIn(ScriptNames()),
                         [](const auto& test) { return test.param; });

}  // namespace

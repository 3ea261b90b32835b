/*
 * Starts the test program and gives its tests their files, temporary folders and shell commands.
 * Relative paths hang from the working directory, so the program has to be started in the right
 * one. RunCommand hands its text to a shell, so a path goes through ShellQuote first. The output
 * and the status come back together in one result.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "tests/support/files.h"

namespace fs = std::filesystem;

fs::path TestFile(std::string_view path) {
  return fs::current_path() / path;
}

// An empty path tells the caller that the corpus doesn't have the file.
fs::path CorpusFile(std::string_view path) {
  const fs::path file = fs::current_path() / "../shared/corpus" / path;
  return fs::exists(file) ? file : fs::path();
}

std::vector<std::uint8_t> ReadFileBytes(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  EXPECT_TRUE(file.good()) << path;
  return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

void WriteFileBytes(const fs::path& path, std::string_view bytes) {
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  EXPECT_TRUE(file.good()) << path;
}

TemporaryFolder::TemporaryFolder() {
  // mkdtemp writes the final name over the six X, so it needs a string of our own that it may
  // change.
  std::string name = (fs::temp_directory_path() / "folvane-test-XXXXXX").string();
  if (!mkdtemp(name.data())) std::abort();
  path_ = name;
}

TemporaryFolder::~TemporaryFolder() {
  // With an error code, remove_all reports trouble there instead of throwing out of the
  // destructor.
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

CommandResult RunCommand(const std::string& command) {
  CommandResult result;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  if (!pipe) return result;
  std::array<char, 4096> buffer;
  while (const std::size_t got = fread(buffer.data(), 1, buffer.size(), pipe)) {
    result.output.append(buffer.data(), got);
  }
  const int status = pclose(pipe);
  // A signal counts as in a shell: one killed by signal 9 gives 137.
  result.status = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  return result;
}

std::string ShellQuote(const fs::path& path) {
  std::string quoted = "'";
  for (const char c : path.string()) {
    // The quotes are closed, an escaped one is added, and they open again: it's becomes 'it'\''s'.
    if (c == '\'')
      quoted += "'\\''";
    else
      quoted += c;
  }
  return quoted + "'";
}

// The system's font library keeps a block for good when it reads its configuration.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig";
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  // For the programs that the tests start, which know nothing of that block.
  setenv("ASAN_OPTIONS", "detect_leaks=0", 0);
  return RUN_ALL_TESTS();
}

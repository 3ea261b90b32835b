// Where tests find documents and put files. They run in the project's root folder.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// A file of our own below tests/ or examples/: TestFile("tests/core/data/a.bin").
std::filesystem::path TestFile(std::string_view path);

// A document that others made. Skips are right where it is missing:
//   const auto file = CorpusFile("features/clip.pdf");
//   if (file.empty()) GTEST_SKIP() << "no corpus here";
std::filesystem::path CorpusFile(std::string_view path);

std::vector<std::uint8_t> ReadFileBytes(const std::filesystem::path& path);
inline std::string ReadFileText(const std::filesystem::path& path) {
  const std::vector<std::uint8_t> bytes = ReadFileBytes(path);
  return {bytes.begin(), bytes.end()};
}
void WriteFileBytes(const std::filesystem::path& path, std::string_view bytes);

// A folder of its own, deleted with all that is in it.
class TemporaryFolder {
 public:
  TemporaryFolder();
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  std::filesystem::path operator/(std::string_view name) const { return path_ / name; }
  const std::filesystem::path& Path() const { return path_; }

 private:
  std::filesystem::path path_;
};

// Runs a command of the shell (an independent reader, say) and gives what it printed,
// standard error included. Quote file names with ShellQuote.
struct CommandResult {
  int status = -1;
  std::string output;
};
CommandResult RunCommand(const std::string& command);
std::string ShellQuote(const std::filesystem::path& path);

#include "platform/system/kept_file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/system/files.h"
#include "tests/support/files.h"

namespace fs = std::filesystem;

namespace {

constexpr int length = 300'000;

std::string ReadAll(const qvKeptFile& file) {
  std::string bytes(static_cast<std::size_t>(file.Size()), ' ');
  const std::int64_t got = file.ReadAt(0, bytes.data(), bytes.size());
  bytes.resize(static_cast<std::size_t>(std::max<std::int64_t>(got, 0)));
  return bytes;
}

using Attack = void (*)(const fs::path& file);

const std::pair<const char*, Attack> attacks[] = {
    {"written anew", [](const fs::path& file) { WriteFileBytes(file, "other bytes"); }},
    {"written into",
     [](const fs::path& file) {
       qvFile open;
       open.Open(file, qvFile::Mode::ReadWrite);
       open.WriteAt(length / 2, "other bytes", 11);
     }},
    {"cut off", [](const fs::path& file) { fs::resize_file(file, 1); }},
    {"replaced",
     [](const fs::path& file) {
       fs::path other = file;
       other += ".other";
       WriteFileBytes(other, "other bytes");
       fs::rename(other, file);
     }},
    {"said to be new",
     [](const fs::path& file) { fs::last_write_time(file, fs::file_time_type::clock::now()); }},
    {"deleted", [](const fs::path& file) { fs::remove(file); }},
};

void TryAttacks(const fs::path& file, bool has_writer) {
  const std::string bytes(length, 'a');
  for (const auto& [name, attack] : attacks) {
    WriteFileBytes(file, bytes);
    // The system watches no file that somebody has open for writing.
    qvFile writer;
    if (has_writer) writer.Open(file, qvFile::Mode::ReadWrite);
    qvKeptFile kept, twice;
    EXPECT_EQ(kept.Open(file), 0);
    EXPECT_EQ(twice.Open(file), 0);
    attack(file);
    EXPECT_EQ(ReadAll(kept), bytes) << name;
    EXPECT_EQ(ReadAll(twice), bytes) << name;
    EXPECT_FALSE(kept.IsOverwritten()) << name;
  }
}

}  // namespace

TEST(KeptFile, HasItsBytesWhateverOthersDo) {
  const TemporaryFolder folder;
  TryAttacks(folder / "file", false);
  TryAttacks(folder / "file", true);
}

TEST(KeptFile, IsWatchedInAForkToo) {
  const TemporaryFolder folder;
  TryAttacks(folder / "file", false);
  const pid_t child = fork();
  if (child == 0) {
    constexpr int patience = 20;
    alarm(patience);
    TryAttacks(folder / "file", false);
    _exit(testing::Test::HasFailure() ? 1 : 0);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(KeptFile, EndsItsWatchThoughAForkGoesOn) {
  const TemporaryFolder folder;
  const std::string bytes(length, 'a');
  WriteFileBytes(folder / "file", bytes);
  auto kept = std::make_unique<qvKeptFile>();
  ASSERT_EQ(kept->Open(folder / "file"), 0);
  if (const pid_t child = fork(); child == 0) {
    kept.reset();
    _exit(0);
  } else {
    waitpid(child, nullptr, 0);
  }
  WriteFileBytes(folder / "file", "other bytes");
  EXPECT_EQ(ReadAll(*kept), bytes);

  ASSERT_EQ(kept->Open(folder / "file"), 0);
  const pid_t child = fork();
  if (child == 0) {
    pause();
    _exit(0);
  }
  kept.reset();
  // The system would let this one wait.
  const qvFile writer(open((folder / "file").c_str(), O_WRONLY | O_NONBLOCK));
  EXPECT_TRUE(writer.IsOpen());
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
}

TEST(KeptFile, TellsWhenItsBytesAreLost) {
  constexpr std::int64_t too_long_to_copy = 64 << 20;
  const TemporaryFolder folder;
  qvFile writer;
  ASSERT_EQ(writer.Open(folder / "file", qvFile::Mode::WriteNew), 0);
  ASSERT_TRUE(writer.Truncate(too_long_to_copy));
  qvKeptFile kept;
  ASSERT_EQ(kept.Open(folder / "file"), 0);
  char byte = 'x';
  EXPECT_EQ(kept.ReadAt(5, &byte, 1), 1);
  EXPECT_FALSE(kept.IsOverwritten());
  // (A write of the same length would be seen a few milliseconds later: files have a slow clock.)
  writer.Truncate(too_long_to_copy - 1);
  EXPECT_EQ(kept.ReadAt(5, &byte, 1), -1);
  EXPECT_TRUE(kept.IsOverwritten());
}

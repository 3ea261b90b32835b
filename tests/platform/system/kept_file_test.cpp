#include "platform/system/kept_file.h"

#include <gtest/gtest.h>

#include "tests/support/files.h"

namespace fs = std::filesystem;

namespace {

constexpr std::int64_t most_in_memory = 32 << 20;
constexpr std::string_view first = "first", last = "last";

void WriteAt(const fs::path& file, std::int64_t position, std::string_view text) {
  qvFile open;
  ASSERT_EQ(open.Open(file, qvFile::Mode::ReadWrite), 0);
  ASSERT_TRUE(open.WriteAt(position, text.data(), text.size()));
}

void MakeFile(const fs::path& file, std::int64_t length) {
  WriteFileBytes(file, first);
  WriteAt(file, length - std::ssize(last), last);
}

struct Change {
  const char* name;
  void (*make)(const fs::path& file);
  bool is_loss;
};

const Change changes[] = {
    {"said to be new", [](const fs::path&) {}, false},
    {"deleted", [](const fs::path& file) { fs::remove(file); }, false},
    {"replaced",
     [](const fs::path& file) {
       fs::path other = file;
       other += ".other";
       WriteFileBytes(other, "other bytes");
       fs::rename(other, file);
     },
     false},
    {"made longer",
     [](const fs::path& file) {
       WriteAt(file, static_cast<std::int64_t>(file_size(file)), "more");
     },
     false},
    {"written over", [](const fs::path& file) { WriteAt(file, 0, "other"); }, true},
    {"given another end",
     [](const fs::path& file) {
       WriteAt(file, static_cast<std::int64_t>(file_size(file)) - std::ssize(last), "other");
     },
     true},
    {"cut off", [](const fs::path& file) { resize_file(file, file_size(file) - 1); }, true},
};

// Two changes within a few milliseconds may have the same time.
void SetTime(const fs::path& file, int hours) {
  std::error_code is_deleted;
  fs::last_write_time(file, fs::file_time_type::clock::now() + std::chrono::hours(hours),
                      is_deleted);
}

}  // namespace

TEST(KeptFile, HasTheBytesThatItWasOpenedWithOrTellsTheirLoss) {
  const TemporaryFolder folder;
  for (const std::int64_t length : {most_in_memory, most_in_memory + 1}) {
    for (const Change& change : changes) {
      SCOPED_TRACE(std::to_string(length) + " bytes, " + change.name);
      const fs::path file = folder / "file";
      MakeFile(file, length);
      qvKeptFile kept;
      ASSERT_EQ(kept.Open(file), 0);
      change.make(file);
      SetTime(file, 1);

      const bool is_lost = change.is_loss && length > most_in_memory;
      std::string end(last.size() + 1, ' ');
      const std::int64_t got = kept.ReadAt(length - std::ssize(last), end.data(), end.size());
      ASSERT_EQ(got, is_lost ? -1 : std::ssize(last));
      EXPECT_TRUE(is_lost || end.starts_with(last));
      EXPECT_EQ(kept.IsOverwritten(), is_lost);
      EXPECT_EQ(kept.Size(), length);
    }
  }
}

// Between both ends, which stay as they are.
TEST(KeptFile, KnowsWhatItHasRead) {
  const TemporaryFolder folder;
  const fs::path file = folder / "file";
  constexpr std::int64_t read_place = 16 << 20, unread_place = 8 << 20;
  MakeFile(file, most_in_memory + 1);
  WriteAt(file, read_place, "first");
  qvKeptFile kept;
  ASSERT_EQ(kept.Open(file), 0);
  const auto read = [&](std::int64_t position) {
    std::string text(5, ' ');
    return kept.ReadAt(position, text.data(), text.size()) == 5 ? text : "lost";
  };
  EXPECT_EQ(read(read_place), "first");

  int hours = 0;
  const auto write = [&](std::int64_t position, std::string_view text) {
    WriteAt(file, position, text);
    SetTime(file, ++hours);
  };
  write(read_place, "first");
  EXPECT_FALSE(kept.IsOverwritten());
  write(read_place, "other");
  EXPECT_EQ(read(read_place), "lost");
  EXPECT_TRUE(kept.IsOverwritten());
  EXPECT_EQ(read(unread_place), "lost");
  write(read_place, "first");
  EXPECT_FALSE(kept.IsOverwritten());
  EXPECT_EQ(read(read_place), "first");

  // What is in use now is what was read.
  write(unread_place, "other");
  EXPECT_FALSE(kept.IsOverwritten());
  EXPECT_EQ(read(unread_place), "other");
  write(unread_place, "first");
  EXPECT_TRUE(kept.IsOverwritten());
}

#include "platform/system/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstring>
#include <fstream>
#include <thread>
#include <vector>

#include "tests/support/files.h"

namespace fs = std::filesystem;

namespace {
std::string Content(const fs::path& path) {
  const auto bytes = ReadFileBytes(path);
  return {bytes.begin(), bytes.end()};
}

std::ptrdiff_t CountFiles(const fs::path& folder) {
  return std::distance(fs::directory_iterator(folder), fs::directory_iterator());
}

bool KnowsUnnamedFiles(const fs::path& folder) {
  return qvFile(open(folder.c_str(), O_TMPFILE | O_RDWR, 0600)).IsOpen();
}
}  // namespace

TEST(ReplaceFile, KeepsTheOldFileUntilTheNewOneIsComplete) {
  TemporaryFolder folder;
  const fs::path target = folder / "file";
  WriteFileBytes(target, "old");
  ASSERT_EQ(chmod(target.c_str(), 0640), 0);
  {
    qvReplaceFile abandoned(target);
    ASSERT_EQ(abandoned.Error(), 0);
    EXPECT_TRUE(abandoned.File().WriteAt(0, "half", 4));
    if (KnowsUnnamedFiles(folder.Path())) {
      EXPECT_EQ(CountFiles(folder.Path()), 1);
    }
  }
  EXPECT_EQ(Content(target), "old");

  fs::create_symlink(target, folder / "link");
  qvReplaceFile replace(folder / "link");
  EXPECT_TRUE(replace.File().WriteAt(0, "new", 3));
  EXPECT_EQ(Content(target), "old");
  EXPECT_EQ(replace.Commit(), 0);
  EXPECT_EQ(Content(target), "new");
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
  EXPECT_EQ(fs::status(target).permissions(), fs::perms(0640));
  EXPECT_EQ(CountFiles(folder.Path()), 2);
}

TEST(ReplaceFile, LetsOthersDoWithNewFilesWhatTheProcessSays) {
  TemporaryFolder folder;
  const mode_t usual = umask(077);
  {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread) {
      threads.emplace_back([&, thread] {
        for (int i = 0; i < 50; ++i)
          qvReplaceFile(folder / (std::to_string(thread) + '-' + std::to_string(i))).Commit();
      });
    }
  }
  umask(usual);
  EXPECT_EQ(CountFiles(folder.Path()), 200);
  for (const fs::directory_entry& file : fs::directory_iterator(folder.Path()))
    EXPECT_EQ(file.status().permissions(), fs::perms(0600)) << file;
}

TEST(ReplaceFile, TakesTheLongestNames) {
  TemporaryFolder folder;
  const fs::path target = folder / std::string(255, 'n');
  for (const char* const content : {"new", "newer"}) {
    qvReplaceFile replace(target);
    replace.File().Append(content, std::strlen(content));
    EXPECT_EQ(replace.Commit(), 0);
    EXPECT_EQ(Content(target), content);
  }
  EXPECT_EQ(CountFiles(folder.Path()), 1);
}

TEST(ReplaceFile, WritesAPipeDirectlyAndNamesErrors) {
  TemporaryFolder folder;
  const fs::path pipe = folder / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  std::string received;
  std::thread reader([&] {
    std::ifstream stream(pipe);
    std::getline(stream, received);
  });
  qvReplaceFile replace(pipe);
  EXPECT_TRUE(replace.File().Append("through\n", 8));
  EXPECT_EQ(replace.Commit(), 0);
  reader.join();
  EXPECT_EQ(received, "through");

  EXPECT_EQ(qvReplaceFile(folder.Path()).Error(), 5);
  EXPECT_EQ(qvReplaceFile(folder / "none/file").Error(), 2);
  qvReplaceFile full("/dev/full");
  EXPECT_FALSE(full.File().Append("x", 1));
}

TEST(Files, TemporaryAndMappedFiles) {
  fs::path name;
  {
    qvTemporaryFile temporary;
    name = temporary.Path();
    EXPECT_TRUE(name.filename().string().starts_with("qvf"));
    WriteFileBytes(name, "mapped");
    qvMappedFile map(name);
    EXPECT_EQ(std::string(map.Bytes().begin(), map.Bytes().end()), "mapped");
  }
  EXPECT_FALSE(fs::exists(name));
  EXPECT_TRUE(qvMappedFile(name).Bytes().empty());
}

TEST(Files, TypesByExtension) {
  EXPECT_EQ(qvMimeType(".PDF"), "application/pdf");
  EXPECT_EQ(qvMimeType("nothing-like-it"), "");
}

#include "platform/formats/zip.h"

#include <gtest/gtest.h>

#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;
using Result = qvZipArchive::Result;

Bytes ToBytes(std::string_view text) {
  return {text.begin(), text.end()};
}

Bytes MakeArchive(const std::vector<std::pair<std::string, Bytes>>& entries) {
  Bytes archive;
  qvZipOutput output([&](std::span<const std::uint8_t> bytes) {
    archive.insert(archive.end(), bytes.begin(), bytes.end());
    return true;
  });
  for (const auto& [name, content] : entries)
    EXPECT_TRUE(output.Add(name, content));
  EXPECT_TRUE(output.Finish());
  return archive;
}

}  // namespace

TEST(Zip, WritesWhatOthersRead) {
  Bytes mixed(3'000'000);
  for (std::size_t i = 0; i < mixed.size(); ++i)
    mixed[i] = static_cast<std::uint8_t>(i * i >> 7);
  const Bytes archive = MakeArchive(
      {{"word/document.xml", mixed}, {"empty", {}}, {"gr\xC3\xBC\xC3\x9F.txt", ToBytes("hello")}});

  TemporaryFolder folder;
  WriteFileBytes(folder / "a.zip", {reinterpret_cast<const char*>(archive.data()), archive.size()});
  const CommandResult test = RunCommand("unzip -t " + ShellQuote(folder / "a.zip"));
  EXPECT_EQ(test.status, 0) << test.output;

  const qvZipArchive in_memory(archive);
  const qvZipArchive in_file(folder / "a.zip");
  for (const qvZipArchive* zip : {&in_memory, &in_file}) {
    ASSERT_TRUE(zip->IsOpen()) << zip->ErrorText();
    EXPECT_EQ(zip->Names(),
              (std::vector<std::string>{"word/document.xml", "empty", "gr\xC3\xBC\xC3\x9F.txt"}));
    Bytes content;
    EXPECT_EQ(zip->Read("word/document.xml", content, 3'000'000), Result::Done);
    EXPECT_TRUE(content == mixed);
    EXPECT_EQ(zip->Read("empty", content, 10), Result::Done);
    EXPECT_EQ(zip->Read("word/document.xml", content, 2'999'999), Result::TooLarge);
    EXPECT_EQ(zip->Read("Empty", content, 10), Result::Missing);
    EXPECT_EQ(content.size(), 3'000'000u);
  }
}

TEST(Zip, BelievesNoSizes) {
  // The size stands 22 bytes after the entry's own signature and 24 after its row's.
  const Bytes archive = MakeArchive({{"a", Bytes(100'000, 'a')}});
  const auto read = [](Bytes changed) {
    const qvZipArchive zip(std::move(changed));
    Bytes content;
    return zip.Read("a", content, std::uint64_t{1} << 40);
  };
  const std::size_t row = archive.size() - 22 - 47;
  ASSERT_EQ(archive[row + 2], 1);
  for (const auto& [size, expected] : {std::pair<std::uint32_t, Result>{100'000, Result::Done},
                                       {99'999, Result::Damaged},
                                       {60'000'000, Result::Damaged},
                                       {4'000'000'000, Result::TooLarge}}) {
    Bytes changed = archive;
    for (int i = 0; i < 4; ++i) {
      changed[22 + i] = changed[row + 24 + i] = static_cast<std::uint8_t>(size >> 8 * i);
    }
    EXPECT_EQ(read(changed), expected) << size;
  }
  Bytes changed = archive;
  changed[60] ^= 1;
  EXPECT_EQ(read(changed), Result::Damaged);

  EXPECT_FALSE(qvZipArchive(Bytes()).IsOpen());
  EXPECT_FALSE(qvZipArchive(std::filesystem::path("/dev/null")).IsOpen());
  const qvZipArchive missing("/no/such/file");
  EXPECT_FALSE(missing.IsOpen());
  EXPECT_EQ(missing.ErrorText(), "No such file");
}

TEST(Zip, KeepsAWriteError) {
  int calls = 0;
  qvZipOutput output([&](auto) { return ++calls != 2; });
  EXPECT_FALSE(output.Add("a", ToBytes("a")));
  EXPECT_FALSE(output.Add("b", ToBytes("b")));
  EXPECT_FALSE(output.Finish());
}

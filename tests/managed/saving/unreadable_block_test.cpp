// A disk that can't read one block of a document.
#include <dlfcn.h>
#include <unistd.h>

#include <cerrno>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {
// A file offset. -1 lies before every read, so with it nothing fails.
std::int64_t unreadable_place = -1;  // in every file
}  // namespace

// Stands between the engine and the system.
extern "C" [[gnu::visibility("default")]] ssize_t pread(int file, void* buffer, std::size_t count,
                                                        off_t position) {
  // The end is exclusive: 4096 bytes from 4096 on cover 4096 to 8191. A read that touches the
  // place fails as a whole, as it would on a disk.
  const off_t end = position + static_cast<off_t>(count);
  if (position <= unreadable_place && unreadable_place < end) {
    errno = EIO;
    return -1;
  }
  // RTLD_NEXT finds the definition that comes after this one, the system's. A plain call to pread
  // would come back here without end.
  static const auto system_pread = reinterpret_cast<decltype(&::pread)>(dlsym(RTLD_NEXT, "pread"));
  return system_pread(file, buffer, count, position);
}

namespace {

TEST(UnreadableBlock, LeavesWhatStandsAroundIt) {
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>",
                                   "<</Type/Pages/Kids[4 0 R 5 0 R 6 0 R]/Count 3>>",
                                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
  // Counts the content streams, objects 7 to 9; the pages that refer to them become objects 4 to
  // 6.
  for (int page = 7; page < 10; ++page) {
    objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents " +
                      MakeReference(page) + "/Resources<</Font<</F 3 0 R>>>>>>");
  }
  for (const char* word : {"one", "two", "three"}) {
    // The long PDF comment keeps the words far apart, so a place 4096 bytes after "two" lies in
    // the second stream and well away from the third.
    objects.push_back(MakeStream("BT /F 20 Tf 20 100 Td (" + std::string(word) + ") Tj ET\n%" +
                                 std::string(8192, '-')));
  }
  const std::string bytes = MakePDF(objects);
  unreadable_place = static_cast<std::int64_t>(bytes.find("two")) + 4096;
  // Without the cross-reference table, opening has to search the file for its objects.
  const std::string without_table = bytes.substr(0, bytes.rfind("xref\n0"));
  for (const std::string& text : {bytes, without_table}) {
    const TemporaryFolder folder;
    WriteFileBytes(folder / "open.pdf", text);
    IqvDocument document;
    EXPECT_TRUE(document.Open(folder / "open.pdf"));
    EXPECT_EQ(document.GetPageText(1) + document.GetPageText(2) + document.GetPageText(3),
              "one\nthree\n");
    const char* const reason = "the document's own file cannot be read any more";
    EXPECT_EQ(document.ReadErrorText(), reason);
    EXPECT_FALSE(document.Save(folder / "copy.pdf"));
    EXPECT_EQ(document.SaveErrorText(), reason);
  }

  // Who has searched for the objects without that block has missed one.
  const TemporaryFolder folder;
  WriteFileBytes(folder / "open.pdf", without_table);
  unreadable_place = static_cast<std::int64_t>(bytes.find("two"));
  IqvDocument document;
  EXPECT_TRUE(document.Open(folder / "open.pdf"));
  unreadable_place = -1;
  EXPECT_FALSE(document.Save(folder / "copy.pdf"));

  // Nor is it known what somebody has made of a page that lacked its words.
  WriteFileBytes(folder / "open.pdf", bytes);
  unreadable_place = static_cast<std::int64_t>(bytes.find("two"));
  EXPECT_TRUE(document.Open(folder / "open.pdf"));
  // Reading the text while the block fails is what leaves the page without its words; the save
  // must fail even though the block can be read again.
  EXPECT_EQ(document.GetPageText(2), "");
  unreadable_place = -1;
  EXPECT_FALSE(document.Save(folder / "copy.pdf"));
}

}  // namespace

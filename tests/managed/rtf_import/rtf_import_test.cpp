/*
 * Feeds RTF to documents, by opening it and by importing it in front of existing pages, and checks
 * the pages, words, colours and undo levels that come out. A short text of two pages serves
 * several tests, from a stream and from a file. The others bring RTF of their own, or export an
 * example and read it back.
 */
#include <sstream>
#include <thread>

#include "tests/managed/host.h"

namespace {

// Colour 1 is the red one, since the lone semicolon takes up entry 0. \clcbpat1 stands before
// \cellx2000 and so shades the left cell.
const std::string two_pages =
    R"({\rtf1{\colortbl;\red255\green0\blue0;}Gr\'fc\'dfe {\b from} here\par
\trowd\clcbpat1\cellx2000\cellx4000\intbl left\cell right\cell\row\pard\page second})";

TEST(RtfFiles, OpenAsPagesThatAreSaved) {
  std::istringstream stream(two_pages);
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  EXPECT_EQ(document.UndoLevels(), 0);
  const SavedFile saved(document);
  EXPECT_THAT(saved.Texts(), ElementsAre("Grüße from here left right", "second"));
  // The default left margin of RTF is 1800 twips, so the shaded cell spans 1800 to 3800 and holds
  // x 3500.
  EXPECT_EQ(saved.Show(Reader::Poppler).ColorAt(3500, 1860), IqvColor(255, 0, 0));

  const TemporaryFolder folder;
  WriteFileBytes(folder / "in.rtf", two_pages);
  EXPECT_THAT(Folvane("text " + ShellQuote(folder / "in.rtf")).output, HasSubstr("right"));
}

TEST(RtfFiles, SignsAtTheCodesOfLettersAreFound) {
  // 61491 is 0xF000 + 0x33, the private code for the "3" that the first font uses for the same
  // sign. The "?" is a fallback that has to be skipped.
  std::istringstream stream(R"({\rtf1{\fonttbl{\f1\fcharset2 Monotype Sorts;}{\f2 ZapfDingbats;})"
                            R"({\f3\fcharset2 Wingdings;}}\f1 3\f2\u61491 ?\f3\'fc})");
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("✓✓✓"));
}

// Hebrew among Latin words and numbers.
TEST(RtfFiles, LinesFromTheRightAreReadAndFoundAsTheyWereTyped) {
  std::istringstream stream(R"({\rtf1\pard\rtlpar\qr Price \u1488 ?\u1489 ? 45 EUR\par)"
                            R"(\u1488 ?\u1489 ?\u1490 ? {\b A} 7 \u1491 ? B\par})");
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  // The second round reads what the first one saved, so the typed order has to survive in the file
  // as well.
  for (int round = 0; round < 2; ++round) {
    for (const std::string line : {"Price אב 45 EUR", "אבג A 7 ד B"}) {
      EXPECT_THAT(document.GetPageText(1), HasSubstr(line));
      EXPECT_EQ(document.FindAll(line).size(), 1u) << line;
    }
    std::stringstream file;
    ASSERT_TRUE(document.Save(file));
    ASSERT_TRUE(document.Open(file));
  }
}

TEST(RtfFiles, AreImportedFromTheFirstPageOnByTwoThreadsAtOnce) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "in.rtf", two_pages);
  const auto import = [&folder] {
    IqvDocument document = MakePages(2);
    EXPECT_FALSE(document.ImportFromRtf(folder / "missing.rtf"));
    EXPECT_EQ(document.ExportErrorText(), "cannot be read");
    EXPECT_TRUE(document.ImportFromRtf(folder / "in.rtf"));
    EXPECT_EQ(document.UndoLevels(), 0);
    // 2 + 2 - 1: the first imported page is laid on page 1, the second goes in before the old page
    // 2, and the failed import added none.
    ASSERT_EQ(document.PageCount(), 3);
    EXPECT_THAT(document.GetPageText(1), testing::AllOf(HasSubstr("Page 1"), HasSubstr("Grüße")));
    EXPECT_THAT(document.GetPageText(2), HasSubstr("second"));
    EXPECT_THAT(document.GetPageText(3), HasSubstr("Page 2"));
  };
  // Declared after the folder, so that the thread is joined before the folder goes away.
  const std::jthread other(import);
  import();
}

TEST(RtfFiles, WhatWasDoneBeforeAnImportCanBeUndone) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "in.rtf", two_pages);
  IqvDocument document = MakePages(1);
  AddText(document.GetPage(1), "mistake", {100, 9000, 5000, 9400});
  const int levels = document.UndoLevels();
  ASSERT_TRUE(document.ImportFromRtf(folder / "in.rtf"));
  EXPECT_EQ(document.UndoLevels(), levels);
  // The import adds no step of its own, so undoing the earlier ones removes the mistake and leaves
  // the imported text.
  for (int left = levels; left > 0; --left)
    document.Undo();
  EXPECT_THAT(document.GetPageText(1),
              testing::AllOf(HasSubstr("Grüße"), testing::Not(HasSubstr("mistake"))));
}

TEST(RtfFiles, OurOwnComeBackWithTheirWords) {
  const TemporaryFolder folder;
  IqvDocument original = OpenExample("letter");
  for (const int option : {0, 1}) {
    ASSERT_TRUE(original.ExportToRTF(folder / "out.rtf", static_cast<IqvRtfExportOption>(option)));
    IqvDocument document;
    ASSERT_TRUE(document.Open(folder / "out.rtf"));
    EXPECT_EQ(document.PageCount(), original.PageCount());
    const std::string text = document.GetPageText(1);
    // Compared word by word, since spaces and line breaks may differ after the round trip.
    std::istringstream words(original.GetPageText(1));
    for (std::string word; words >> word;)
      EXPECT_THAT(text, HasSubstr(word)) << "option " << option;
  }
}

}  // namespace

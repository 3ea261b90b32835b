// Another program writes the file from which a document was opened.
#include <fstream>
#include <sstream>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {

// 33 MiB, or 34,603,008 bytes. A file with such a gap has its pages read from disk when they are
// needed, while the short file of the first test outlives being overwritten.
constexpr std::size_t too_much_for_memory = 33 << 20;

// Of pages with a word each, which are read when somebody asks for them. The gap lies before them.
std::string FileOfPages(const std::vector<std::string>& words, std::size_t gap = 0) {
  // Object numbers are positions in this list, from 1. The page tree, object 2, stays empty until
  // all pages are known. Each word adds its content and then its page, so the first word gets
  // objects 4 and 5 and the second 6 and 7, and the size right after each push is the number of
  // the object just added.
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "",
                                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
  // The gap is white space behind the font, object 3, which a PDF reader skips.
  objects.back().append(gap, '\n');
  std::string kids;
  for (const std::string& word : words) {
    objects.push_back(MakeStream("BT /F 20 Tf 20 100 Td (" + word + ") Tj ET"));
    const std::string content = MakeReference(objects.size());
    objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents " + content +
                      "/Resources<</Font<</F 3 0 R>>>>>>");
    kids += MakeReference(objects.size());
  }
  objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(words.size()) + ">>";
  return MakePDF(objects);
}

TEST(OverwrittenFile, StillHasItsPages) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "open.pdf";
  WriteFileBytes(file, FileOfPages({"one", "two", "three"}));
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  FindText(document.GetPage(1), "one").Attribute("Text").SetValue("first");
  // Only the file on disk counts here, not the unsaved edit.
  EXPECT_FALSE(document.HasFileChanged(file));
  WriteFileBytes(file, FileOfPages({"other"}));
  EXPECT_TRUE(document.HasFileChanged(file));
  // Saving over the other program's file makes the document's own bytes the known state, so the
  // next question is answered with no.
  ASSERT_TRUE(document.Save(file)) << document.SaveErrorText();
  EXPECT_FALSE(document.HasFileChanged(file));
  EXPECT_THAT(ReadPageTexts(file), ElementsAre("first", "two", "three"));

  document.Undo();
  EXPECT_TRUE(document.Save(folder / "copy.pdf"));
  ASSERT_TRUE(document.Save(file)) << document.SaveErrorText();
  EXPECT_THAT(ReadPageTexts(file), ElementsAre("one", "two", "three"));

  // A host that writes there itself empties the file first.
  std::ofstream stream(file, std::ios::binary);
  ASSERT_TRUE(document.Save(stream));
  // Closing brings the buffered bytes to disk before the file is read back.
  stream.close();
  EXPECT_THAT(ReadPageTexts(file), ElementsAre("one", "two", "three"));
}

TEST(OverwrittenFile, WhoseBytesAreLostIsNotSaved) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "open.pdf";
  WriteFileBytes(file, FileOfPages({"one", "two"}, too_much_for_memory));
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  // Programs that add to a file take nothing away.
  std::ofstream(file, std::ios::app) << "1 0 obj<</Type/Catalog>>endobj\n";
  // The appended bytes leave every earlier offset valid, so the change is noticed and yet saving
  // still works.
  EXPECT_TRUE(document.HasFileChanged(file));
  ASSERT_TRUE(document.Save(folder / "copy.pdf")) << document.SaveErrorText();
  EXPECT_THAT(ReadPageTexts(folder / "copy.pdf"), ElementsAre("one", "two"));
  {
    // Opened for reading and writing, the file is not emptied, so the pages are still there for
    // the steps below after the save is refused.
    std::fstream own(file, std::ios::binary | std::ios::in | std::ios::out);
    EXPECT_FALSE(document.Save(own));  // pages are read while it is written over
  }
  IqvDocument letter;
  // The mode is on only during opening, and the loss must be reported for a document opened that
  // way too.
  letter.SetTemplateMode(true);
  ASSERT_TRUE(letter.Open(file));
  letter.SetTemplateMode(false);
  const std::string other = FileOfPages({"other"});
  WriteFileBytes(file, other);

  const char* const reason = "something has written over the document's own file";
  EXPECT_FALSE(document.Save(file));
  EXPECT_EQ(document.SaveErrorText(), reason);
  EXPECT_EQ(document.ReadErrorText(), reason);
  EXPECT_EQ(letter.ReadErrorText(), reason);
  std::ostringstream picture;
  EXPECT_FALSE(document.DrawPage(1, picture));
  EXPECT_FALSE(document.ExportToDOCX(folder / "out.docx"));
  EXPECT_EQ(document.ExportErrorText(), reason);
  // The refused save must not have touched what the other program wrote.
  EXPECT_EQ(ReadFileText(file), other);
}

// As long as the first one, and with the same beginning and end: only its words differ.
TEST(OverwrittenFile, WithPagesOfAnotherDocumentIsNotSaved) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "open.pdf";
  constexpr std::size_t count = 200;
  // "Tide" and "Crew" both have four letters, so all lengths and offsets agree, and a look at the
  // size or at both ends of the file would not tell the two apart.
  const std::vector<std::string> words(count, "Tide");
  const std::string own = FileOfPages(words, too_much_for_memory);
  WriteFileBytes(file, own);
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  FindText(document.GetPage(1), "Tide").Attribute("Text").SetValue("Ebb");
  WriteFileBytes(file, FileOfPages(std::vector<std::string>(count, "Crew"), too_much_for_memory));
  EXPECT_FALSE(document.Save(folder / "copy.pdf"));
  EXPECT_EQ(document.SaveErrorText(), "something has written over the document's own file");

  // The refusal is not final: with the right bytes back, the same document saves, and its edit of
  // page 1 has survived the failed attempt.
  WriteFileBytes(file, own);
  ASSERT_TRUE(document.Save(folder / "copy.pdf")) << document.SaveErrorText();
  std::vector<std::string> saved = words;
  saved[0] = "Ebb";
  EXPECT_EQ(ReadPageTexts(folder / "copy.pdf"), saved);
}

// The first pages are shown when the file is written over, and the pipe has no room for all.
TEST(OverwrittenFile, EndsTheCommandThatShowsIt) {
  const TemporaryFolder folder;
  const std::string file = ShellQuote(folder / "open.pdf"), other = ShellQuote(folder / "other");
  // Put into the page's text, this closes the first string empty and opens another at size .1,
  // where 7000 letters i of Helvetica take about 155 points and fit on the page. Thirty pages give
  // 210,000 letters, more than the 64 KiB that a Linux pipe usually holds, so the program has to
  // wait with pages still unread.
  const std::string tiny_letters = ") Tj /F .1 Tf (" + std::string(7000, 'i');
  const std::vector<std::string> words(30, tiny_letters);
  WriteFileBytes(folder / "open.pdf", FileOfPages(words, too_much_for_memory));
  WriteFileBytes(folder / "other", FileOfPages({"other"}));
  // The single byte read by head shows that output has begun, and only then does cp write into the
  // same file. The last cat drains the pipe; without it the program would be ended by the closed
  // pipe and not by its own error. With pipefail the status is the program's and not that of the
  // braces.
  const std::string commands = "set -o pipefail; " + ShellQuote(FOLVANE_PROGRAM) + " text " + file +
                               " | { head -c 1; cp " + other + " " + file + "; cat >/dev/null; }";
  const CommandResult result = RunCommand("bash -c " + ShellQuote(commands));
  EXPECT_EQ(result.status, 1);
  EXPECT_THAT(result.output, HasSubstr("something has written over the document's own file"));
}

}  // namespace

// Another program writes the file from which a document was opened.
#include <fstream>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {

// Of pages with a word each, which are read when somebody asks for them. The gap lies before them.
std::string FileOfPages(const std::vector<std::string>& words, std::size_t gap = 0) {
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "",
                                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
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
  EXPECT_FALSE(document.HasFileChanged(file));
  WriteFileBytes(file, FileOfPages({"other"}));
  EXPECT_TRUE(document.HasFileChanged(file));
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
  stream.close();
  EXPECT_THAT(ReadPageTexts(file), ElementsAre("one", "two", "three"));
}

TEST(OverwrittenFile, WhoseBytesAreLostIsNotSaved) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "open.pdf";
  constexpr std::size_t too_much_for_memory = 33 << 20;
  WriteFileBytes(file, FileOfPages({"one", "two"}, too_much_for_memory));
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  // Programs that add to a file take nothing away.
  std::ofstream(file, std::ios::app) << "1 0 obj<</Type/Catalog>>endobj\n";
  EXPECT_TRUE(document.HasFileChanged(file));
  ASSERT_TRUE(document.Save(folder / "copy.pdf")) << document.SaveErrorText();
  EXPECT_THAT(ReadPageTexts(folder / "copy.pdf"), ElementsAre("one", "two"));
  {
    std::fstream own(file, std::ios::binary | std::ios::in | std::ios::out);
    EXPECT_FALSE(document.Save(own));  // pages are read while it is written over
  }
  const std::string other = FileOfPages({"other"});
  WriteFileBytes(file, other);

  const char* const reason = "another program has written over the document's own file";
  EXPECT_FALSE(document.Save(file));
  EXPECT_EQ(document.SaveErrorText(), reason);
  EXPECT_EQ(document.ReadErrorText(), reason);
  EXPECT_FALSE(document.ExportToDOCX(folder / "out.docx"));
  EXPECT_EQ(document.ExportErrorText(), reason);
  EXPECT_EQ(ReadFileText(file), other);
}

}  // namespace

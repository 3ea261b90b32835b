// A file that a host takes out of a document is in none of its files.
#include "tests/managed/sample_page.h"

namespace {

// The first one belongs to the page, too; the other one has two names.
IqvDocument OpenWithAttachments() {
  // Object 10 holds the bytes "secret" and object 11 the bytes "shared". Three names lead to these
  // two files, so an untouched document counts 3.
  return SamplePage{.content = "",
                    .page_keys = "/AF[10 0 R]",
                    .catalog_keys =
                        "/AF[10 0 R 11 0 R]/Names<</EmbeddedFiles<</Names"
                        "[(a.txt)10 0 R(b.txt)11 0 R(c.txt)11 0 R]>>>>",
                    .objects = {"<</Type/Filespec/F(a.txt)/EF<</F 12 0 R>>>>",
                                "<</Type/Filespec/F(b.txt)/EF<</F 13 0 R>>>>", MakeStream("secret"),
                                MakeStream("shared")}}
      .Open();
}

IqvValue::Objects ListAttachments(const IqvDocument& document) {
  return document.Attribute("Attachments").Value().ToObjects();
}

// How many there are, and whose bytes the file has.
std::string FilesIn(IqvDocument& document) {
  // qpdf unpacks the streams so that strings can see their bytes. Sorting puts the count, such as
  // "3 emb", before the words, and xargs joins the lines into one. Repeated words are kept, so two
  // files with the same bytes give "secret secret".
  return SavedFile(document).Ask(
      "f={}; (pdfdetach -list $f | grep -o '^[0-9]* emb'; qpdf --qdf --object-streams=disable $f - "
      "| strings | grep -o '^secret$\\|^shared$') | sort | xargs");
}

TEST(TakenOutAttachment, IsGoneUntilAnUndo) {
  IqvDocument document = OpenWithAttachments();
  // Fetched once and used to the end: the same objects have to follow the undo and the redo.
  const IqvValue::Objects all = ListAttachments(document);
  ASSERT_TRUE(all.at(0).Delete());
  EXPECT_FALSE(all[0].IsAlive());
  EXPECT_FALSE(all[0].Delete());
  EXPECT_EQ(FilesIn(document), "2 emb shared\n");
  ASSERT_TRUE(document.Undo());
  EXPECT_TRUE(all[0].IsAlive());
  EXPECT_EQ(FilesIn(document), "3 emb secret shared\n");
  ASSERT_TRUE(document.Redo());
  // b.txt and c.txt are two names of one file, so the count goes down to 1 while the bytes stay.
  ASSERT_TRUE(all.at(1).Delete(false));
  EXPECT_EQ(FilesIn(document), "1 emb shared\n");
}

TEST(JoinedAttachments, GoWithTheirPages) {
  IqvDocument document = OpenWithAttachments(), other = OpenWithAttachments();
  // Emptied first, so that the one file created below is all that the second document brings
  // along.
  for (const IqvObject& file : ListAttachments(other))
    ASSERT_TRUE(file.Delete(false));
  const TemporaryFolder folder;
  WriteFileBytes(folder / "own.txt", "secret");
  ASSERT_TRUE(other.CreateObjectEx(qvObjectTypeAttachment, "own", 0, 0)
                  .Attribute("ReadFromFile")
                  .SetValue((folder / "own.txt").string()));
  IqvMemoryStream stream;
  // The save leaves the stream at its end, so the position goes back to 0 before Append reads it.
  ASSERT_TRUE(other.Save(stream) && stream.SetPosition(0) && document.Append(stream));
  EXPECT_EQ(FilesIn(document), "4 emb secret secret shared\n");
  // The three names of the first document go with its only page, even those that belonged to the
  // document as a whole. The file that came with the joined page stays.
  ASSERT_TRUE(document.DeletePage(1));
  EXPECT_EQ(FilesIn(document), "1 emb secret\n");
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(FilesIn(document), "4 emb secret secret shared\n");
  // Leaving a page out of the sequence has to count like deleting it.
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{2});
  EXPECT_EQ(FilesIn(document), "1 emb secret\n");
  IqvMemoryStream archive;
  ASSERT_TRUE(document.Save(archive, IqvFileSaveOption::qvFileSavePDFA));
  // Page 2 still brings its file, but the archive, for which no level was set, must not contain
  // it.
  EXPECT_THAT(SavedFile(archive).Ask("qpdf --json {}"), Not(HasSubstr("/EmbeddedFile")));
}

TEST(JoinedAttachments, GoWithTheirPagesWhenTheListHoldsThem) {
  // Written straight into the list, so there is no object number by which a page could refer to
  // it.
  const std::string file = "<</Type/Filespec/F(a.txt)/EF<</F 10 0 R>>>>";
  IqvDocument document = SamplePage{
      .catalog_keys = "/Names<</EmbeddedFiles<</Names[(a.txt)" + file + "]>>>>",
      .objects = {MakeStream(
          "secret")}}.Open();
  IqvMemoryStream joined;
  ASSERT_TRUE(document.Append(SamplePage{}.Open()) && document.Save(joined));
  // The reopened document knows of the joining just what the saved file says, so the tie between
  // the attachment and page 1 has to be written there.
  IqvDocument again = OpenBytes({joined.Bytes().begin(), joined.Bytes().end()});
  EXPECT_EQ(FilesIn(again), "1 emb secret\n");
  again.Attribute("PageSequence").SetValue(IqvValue::Integers{2});
  EXPECT_EQ(FilesIn(again), "0 emb\n");
}

// The first page shows one file by an icon; the other file is the whole document's.
TEST(AttachmentsWithIcons, GoWithTheirPages) {
  // The second content, "n", draws nothing. It is there because a content that isn't empty adds
  // the second page.
  IqvDocument document =
      SamplePage{.page_keys = "/Annots[12 0 R]",
                 .catalog_keys = "/Names<</EmbeddedFiles<</Names[(a)10 0 R(b)11 0 R]>>>>",
                 .objects = {"<</Type/Filespec/F(a.txt)/EF<</F 13 0 R>>>>",
                             "<</Type/Filespec/F(b.txt)/EF<</F 14 0 R>>>>",
                             "<</Type/Annot/Subtype/FileAttachment/Rect[0 0 9 9]/FS 10 0 R>>",
                             MakeStream("secret"), MakeStream("shared")},
                 .second_content = "n"}
          .Open();
  ASSERT_TRUE(document.DeletePage(1));
  EXPECT_EQ(FilesIn(document), "1 emb shared\n");
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(FilesIn(document), HasSubstr("secret shared"));
  // The first file is reached by the list and by the icon, so deleting one entry leaves its bytes
  // to the other.
  ASSERT_TRUE(ListAttachments(document).at(0).Delete());
  EXPECT_EQ(FilesIn(document), "2 emb secret shared\n");
  ASSERT_TRUE(document.Undo());
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{2});
  EXPECT_EQ(FilesIn(document), "1 emb shared\n");
}

TEST(TakenOutAttachment, CanBeLeftOutOfTheList) {
  IqvDocument document = OpenWithAttachments(), other = OpenWithAttachments();
  const IqvAttribute list = document.Attribute("Attachments");
  // Objects of another document are refused, even though both documents were made alike.
  EXPECT_FALSE(list.SetValue(ListAttachments(other)));
  // Setting the list that is already there is accepted and doesn't count as a change.
  ASSERT_TRUE(list.SetValue(ListAttachments(document)));
  EXPECT_FALSE(document.Modified());
  // Both names of b.txt go, since its file is missing from the new list.
  ASSERT_TRUE(list.SetValue(IqvValue::Objects{ListAttachments(document).at(0)}));
  EXPECT_EQ(FilesIn(document), "1 emb secret\n");
  ASSERT_TRUE(list.SetValue(IqvValue::Objects{}));
  EXPECT_EQ(FilesIn(document), "0 emb\n");
  // These lists can't be set at all, not even to an empty one.
  for (const char* const fixed : {"Fonts", "Errors"})
    EXPECT_FALSE(document.Attribute(fixed).SetValue(IqvValue::Objects{})) << fixed;
}

}  // namespace

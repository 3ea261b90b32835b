/*
 * Saves PDF documents in many ways and judges the results from outside: qpdf checks the syntax,
 * ComparePDF compares the contents, and a second OpenedPDF reads the pages back. The inputs are
 * built by MakePages and MakeEntangled, whose objects refer to one another by fixed numbers, or
 * come from a corpus folder when there is one. Page list, cross-reference kind and linearization
 * are set on the document before Save is called. Tests of failures look at the error code and
 * often also at what became of the target. ReportPDF and Signature implement the hooks that
 * opening and saving call back.
 */
#include <gmock/gmock.h>

#include "pdf/document/catalog.h"
#include "pdf/document/metadata/doc_info.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/saving/signature.h"
#include "pdf/syntax/reading/source.h"
#include "platform/com.h"
#include "tests/pdf/document/load_all.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/files.h"
#include "tests/support/http_server.h"
#include "tests/support/make_pdf.h"

namespace fs = std::filesystem;
using testing::IsEmpty;

namespace {

// "" when an independent reader finds nothing wrong.
std::string Check(const fs::path& file) {
  // qpdf ends with a status other than 0 for warnings as well as for errors, so a file that it
  // merely repairs counts as faulty here too.
  const CommandResult check = RunCommand("qpdf --check " + ShellQuote(file));
  return check.status == 0 ? "" : check.output;
}

std::size_t CountOf(std::string_view word, const std::string& text) {
  std::size_t count = 0;
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    ++count;
  return count;
}

// Each page shows its number; the catalog leads to the pages as well.
std::string MakePages(int count) {
  // The first two places are held for the catalog (1 0 R) and the page tree (2 0 R), which can be
  // filled only after the loop has collected the kids.
  std::vector<std::string> objects{"", ""};
  std::string kids;
  for (int page = 1; page <= count; ++page) {
    // An object's number is its place counted from 1, so the page pushed next gets size() + 1 and
    // its content size() + 2: page 1 is object 3 with content 4, page 2 is object 5 with content
    // 6.
    const std::string number = std::to_string(objects.size() + 1);
    objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + std::to_string(objects.size() + 2) +
                      " 0 R>>");
    objects.push_back(MakeStream("% page " + std::to_string(page)));
    kids += number + " 0 R ";
  }
  // Here repeats the list of kids outside the page tree, so a test can see what becomes of
  // references to pages that are moved or left out.
  objects[0] = "<</Type/Catalog/Pages 2 0 R/Here[" + kids + "]>>";
  objects[1] = "<</Type/Pages/Count " + std::to_string(count) +
               "/MediaBox[0 0 200 100]/Resources<<>>/Kids[" + kids + "]>>";
  return MakePDF(objects);
}

// The numbers that the pages show, in their order.
std::string ReadNumbers(qvPDFDocument& document) {
  std::string numbers;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    const Bytes content = document.GetPagePtr(i)->GetContent();
    // Drops the 7 characters of "% page " that MakePages puts before the number. Content shorter
    // than that would make substr throw.
    numbers += std::string(content.begin(), content.end()).substr(7) + ' ';
  }
  return numbers;
}

TEST(Save, KeepsAllThatDocumentsHold) {
  const fs::path corpus = CorpusFile("");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  const auto copy = folder / "copy.pdf";
  int saved = 0;
  for (const auto& entry : fs::recursive_directory_iterator(corpus)) {
    // Files that qpdf already finds fault with are passed over, since a complaint about their copy
    // would say nothing about Save.
    if (entry.path().extension() != ".pdf" || !Check(entry.path()).empty()) continue;
    SCOPED_TRACE(entry.path());
    OpenedPDF document(entry.path());
    if (document.result != PDFOpenResult::Opened) continue;
    qvPDFSaveSettings& settings = document.GetSaveSettings();
    // The remainders by 3, 4 and 2 mix the settings from file to file: the first is linearized
    // with object streams and not loaded beforehand, the second is loaded and gets a plain table,
    // the fourth is loaded, linearized and gets a table.
    settings.linearized = saved % 3 == 0;
    if (saved % 4 != 0) LoadAll(document);
    // The counter moves on here, after the two lines above have used it, and just for files that
    // could be opened.
    settings.xref = saved++ % 2 ? XrefMode::Table : XrefMode::ObjectStreams;
    ASSERT_TRUE(document.Save(copy));
    EXPECT_EQ(Check(copy), "");
    EXPECT_THAT(ComparePDF({entry.path()}, {copy}), IsEmpty());
  }
  // Without this the test would also pass if nearly every file had been skipped.
  EXPECT_GT(saved, 40);
}

TEST(Save, NeverCostsTheOldFile) {
  const TemporaryFolder folder;
  const auto file = folder / "own.pdf";
  WriteFileBytes(file, MakePages(3));
  OpenedPDF document(file);

  // On Linux this device can be opened but refuses what is written to it for lack of space, so the
  // failure comes while writing and not on opening.
  const qvPDFSaveResult full = document.Save("/dev/full");
  EXPECT_EQ(full.error, PDFSaveError::CannotWrite);
  EXPECT_EQ(full.system_error, 112);
  EXPECT_EQ(document.Save(folder / "no folder/a.pdf").system_error, 2);

  // Onto the file that its pages are still read from, and once more.
  for (int i = 0; i < 2; ++i) {
    // The second round shows that the document can still read its pages after the first one
    // replaced the file under it.
    EXPECT_TRUE(document.Save(file));
    EXPECT_EQ(Check(file), "");
    // Opened anew, so that the numbers come from the written file and not from what the document
    // holds in memory.
    OpenedPDF saved(file);
    EXPECT_EQ(ReadNumbers(saved), "1 2 3 ");
  }
  // One entry means that neither the failed saves nor the good ones left a temporary file beside
  // own.pdf.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.Path()), {}), 1);
}

TEST(Save, FailsWhenThePagesCannotBeReadAnyMore) {
  const TemporaryFolder folder;
  const auto file = folder / "cut.pdf";
  const std::string picture(200'000, 'x');
  // The catalog refers to the big stream under Last, so Save has to copy it although no page uses
  // it.
  WriteFileBytes(file, MakePDF({"<</Type/Catalog/Pages 2 0 R/Last 4 0 R>>",
                                "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                "<</Type/Page/Parent 2 0 R>>", MakeStream(picture)}));
  const auto stream = std::make_shared<qvFileStream>();  // which keeps nothing for itself
  ASSERT_EQ(stream->OpenFile(file, StreamAccess::Read), 0);
  OpenedPDF document;
  ASSERT_EQ(document.Open(stream), PDFOpenResult::Opened);
  // The cut falls into the 200,000 bytes of the picture. The document was opened before, so the
  // loss shows up only when Save fetches the stream.
  fs::resize_file(file, 100'000);
  const auto copy = folder / "copy.pdf";
  WriteFileBytes(copy, "old");
  EXPECT_EQ(document.Save(copy).error, PDFSaveError::CannotRead);
  // The target has to keep its old content when reading the source fails halfway.
  EXPECT_EQ(ReadFileText(copy), "old");
}

TEST(Save, MakesASoundTreeOfPagesForACatalogThatNamesItself) {
  const TemporaryFolder folder;
  const auto file = folder / "copy.pdf";
  // Pages leads back to the catalog itself, so the page has to be found without it, and Save must
  // write a tree that qpdf accepts.
  OpenedPDF damaged(MakePDF({"<</Type/Catalog/Pages 1 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]>>"}));
  ASSERT_EQ(damaged.GetPageCount(), 1);
  EXPECT_EQ(damaged.Save(file).error, PDFSaveError::None);
  EXPECT_EQ(OpenedPDF(file).GetPageCount(), 1);
  EXPECT_EQ(Check(file), "");
}

TEST(Save, WritesTheChosenPagesInTheirNewOrder) {
  const TemporaryFolder folder;
  const auto copy = folder / "copy.pdf";
  OpenedPDF document(MakePages(4));
  // Loads the fourth page, which is not among the chosen ones, so that a page already in memory
  // has to be left out as well.
  document.GetPagePtr(3);
  // Pages count from 1 here. There is no page 9 among four, so it is passed over, while 3 may come
  // twice: the copy shows 3, 1, 3.
  document.GetSaveSettings().pages = {3, 1, 9, 3};
  ASSERT_TRUE(document.Save(copy));
  EXPECT_EQ(Check(copy), "");
  OpenedPDF saved(copy);
  EXPECT_EQ(ReadNumbers(saved), "3 1 3 ");
  // What led to the pages still does; of those that were left out, nothing stays.
  const qvVariant here = saved.GetSource()->Resolve(saved.GetCatalog().Get("Here"));
  std::vector<std::size_t> places;
  for (const qvVariant& page : *here.GetArray())
    places.push_back(saved.GetPageIndexByObjectNumber(*saved.GetSource(), page.GetNumber()));
  constexpr std::size_t none = qvPDFDocument::no_page;
  // Here lists the old pages 1 to 4. Page 1 is now at index 1 and page 3 at index 0, the first of
  // its two places; pages 2 and 4 are gone.
  EXPECT_THAT(places, testing::ElementsAre(1, none, 0, none));
  document.GetSaveSettings().xref = XrefMode::Table;
  ASSERT_TRUE(document.Save(copy));
  // Two and not three: both showings of page 3 share one content stream, and those of pages 2 and
  // 4 are not written.
  EXPECT_EQ(CountOf("% page", ReadFileText(copy)), 2u);
}

TEST(Save, WritesLongPageListsAsAChain) {
  const TemporaryFolder folder;
  const auto file = folder / "pages.pdf";
  const auto copy = folder / "copy.pdf";
  WriteFileBytes(file, MakePages(600));
  OpenedPDF document(file);
  // With a plain table the dictionaries stay readable in the file, which the searches below rely
  // on.
  document.GetSaveSettings().xref = XrefMode::Table;
  ASSERT_TRUE(document.Save(copy));
  const std::string text = ReadFileText(copy);
  // Each node takes 250 pages and hands the rest to the next one: 600, then 350, then 100. The
  // line end in the pattern keeps longer numbers from matching.
  for (const char* count : {"/Count 600\n", "/Count 350\n", "/Count 100\n"})
    EXPECT_EQ(CountOf(count, text), 1u) << count;
  EXPECT_EQ(CountOf("/Type /Pages", text), 3u);
  EXPECT_THAT(ComparePDF({file}, {copy}), IsEmpty());
}

// Pages share a font, two of them a picture; there are bookmarks, a form and other things that
// belong to no page.
std::string MakeEntangled(std::string_view page_mode) {
  // Leaves the resources open for each page to finish. The numbers below are places in the list:
  // pages 3 to 5, font 6, picture 7, shared content 8. Inserting an object means renumbering what
  // follows.
  const std::string page = "<</Type/Page/Parent 2 0 R/Resources";
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/Outlines 9 0 R/AcroForm 11 0 R/Names<</X 13 0 R>>/PageMode/" +
           std::string(page_mode) + ">>",
       "<</Type/Pages/Count 3/MediaBox[0 0 200 100]/Kids[3 0 R 4 0 R 5 0 R]>>",
       page + "<</Font<</F 6 0 R>>>>/Contents 8 0 R/Annots[12 0 R]>>",
       page + "<</Font<</F 6 0 R>>/XObject<</I 7 0 R>>>>/Contents 14 0 R>>",
       page + "<</XObject<</I 7 0 R>>>>/Contents[8 0 R 15 0 R]/Thumb 16 0 R>>",
       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
       MakeStream("xyz",
                  "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB"
                  "/BitsPerComponent 8"),
       MakeStream("% page 1"), "<</Type/Outlines/First 10 0 R/Last 10 0 R/Count 1>>",
       "<</Title(Go)/Parent 9 0 R/Dest[4 0 R/Fit]>>", "<</Fields[12 0 R]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]/P 3 0 R>>", "<</Y 7 0 R>>",
       MakeStream("/I Do"), MakeStream(std::string(70'000, ' ')), MakeStream("xyz")});
}

TEST(Save, LaysFilesOutForTheWeb) {
  const TemporaryFolder folder;
  const auto file = folder / "file.pdf";
  const auto copy = folder / "copy.pdf";
  // Where the bookmarks belong in a linearized file depends on whether they are shown on opening,
  // so both modes are tried.
  for (const char* page_mode : {"UseNone", "UseOutlines"}) {
    WriteFileBytes(file, MakeEntangled(page_mode));
    for (const XrefMode mode : {XrefMode::Table, XrefMode::Stream, XrefMode::ObjectStreams}) {
      SCOPED_TRACE(page_mode + std::to_string(int(mode)));
      OpenedPDF document(file);
      document.GetSaveSettings().xref = mode;
      document.GetSaveSettings().linearized = true;
      // One of the three rounds also encrypts, so that the layout is checked with encrypted
      // strings and streams too.
      if (mode == XrefMode::Stream) document.EncryptInit("owner", "", 0, 128);
      ASSERT_TRUE(document.Save(copy));
      // The output starts with the name of the file, hence the comparison of its end alone.
      EXPECT_THAT(RunCommand("qpdf --check-linearization " + ShellQuote(copy)).output,
                  testing::EndsWith(": no linearization errors\n"));
      EXPECT_EQ(Check(copy), "");
      EXPECT_THAT(ComparePDF({file}, {copy}), IsEmpty());
    }
  }
}

// A document with data of its own, as the report has it.
struct ReportPDF : OpenedPDF {
  bool WantsPrivateData() const override { return true; }
  // Called while a file is opened. It keeps a copy, which the test compares with what was saved.
  bool ReadPrivateData(const qvPDFPrivateData& read) override {
    data = read;
    return true;
  }
  std::optional<qvPDFPrivateData> MakePrivateData() override { return data; }
  qvPDFPrivateData data;
};

TEST(Save, KeepsTheDataOfTheReport) {
  const TemporaryFolder folder;
  const auto file = folder / "report.pdf";
  for (const int key_length : {0, 40, 128, 256}) {
    for (const bool linearized : {false, true}) {
      SCOPED_TRACE(key_length);
      ReportPDF document;
      document.SetPageCount(1);
      // The two bytes of the version differ, so reading them in the wrong order would give 0x0203
      // and be noticed.
      document.data = {.version = 0x0302, .data = Bytes(1000, 'x')};
      document.GetSaveSettings().linearized = linearized;
      if (key_length) document.EncryptInit("owner", "", 0, key_length);
      ASSERT_TRUE(document.Save(file));
      EXPECT_EQ(Check(file), "");
      // Has to be a ReportPDF again, since a document without these overrides would not hand over
      // the data.
      ReportPDF saved;
      ASSERT_EQ(saved.OpenFile(file), PDFOpenResult::Opened);
      EXPECT_EQ(saved.data.version, 0x0302);
      EXPECT_EQ(saved.data.data, document.data.data);
    }
  }
}

TEST(Save, WritesToStreamsOfTheHost) {
  const auto stream = qvRef<IStream>::Adopt(qvCreateMemoryStream());
  // Measuring leaves the position at the end, so rewind has to follow before the stream is written
  // or read again.
  const auto measure = [&] {
    std::uint64_t end = 0;
    stream->Seek(0, STREAM_SEEK_END, &end);
    return end;
  };
  const auto rewind = [&] { stream->Seek(0, STREAM_SEEK_SET, nullptr); };
  OpenedPDF document(MakePages(20));
  ASSERT_TRUE(document.SaveToIStream(*stream));
  const std::uint64_t longest = measure();
  // What is left of the longer file is wiped out, and doesn't keep anybody from reading.
  rewind();
  document.GetSaveSettings().pages = {7};
  ASSERT_TRUE(document.SaveToIStream(*stream));
  // The stream is not shortened: the one-page file is followed by filler up to the old length.
  EXPECT_EQ(measure(), longest);
  rewind();
  OpenedPDF saved;
  ASSERT_EQ(saved.Open(std::make_shared<qvIStreamEx>(stream.get())), PDFOpenResult::Opened);
  EXPECT_EQ(ReadNumbers(saved), "7 ");
  // A document that still reads its pages from there would lose them.
  EXPECT_EQ(saved.SaveToIStream(*stream).system_error, 32);
  EXPECT_EQ(ReadNumbers(saved), "7 ");
}

TEST(Save, PostsToAServer) {
  // The answers go out in this order: the first Post meets the 200, the second the 500, which
  // counts as not sent although the server received the file.
  TestServer server({MakeAnswer("200 OK", "", ""), MakeAnswer("500 No", "", "")});
  OpenedPDF document(MakePages(1));
  EXPECT_TRUE(document.Post(server.Url("/put")));
  EXPECT_EQ(document.Post(server.Url("/put")).error, PDFSaveError::NotSent);
  EXPECT_THAT(server.Stop()[0], testing::HasSubstr("%PDF-1.4"));
}

// Leaves room, and fills it with the length of the file.
class Signature : public qvPDFCoreObject, public IqvPDFSignature {
 public:
  bool WriteContent(StreamWrapper& stream) override {
    stream.WriteString("<</Type/Sig/Contents ");
    // Remembers where the opening bracket of the placeholder will stand, so this has to come
    // between the two writes.
    place_ = stream.GetTarget()->GetPos();
    // Six digits of room; the first bracket after them ends the string and the other two the
    // dictionary.
    stream.WriteString("<000000>>>");
    return true;
  }
  bool saveOnlyToMainStream() const override { return true; }
  bool Sign(qvIOBasic& file) override {
    file.SetPos(place_ + 1);
    // Adding 100,000 gives exactly six digits for files below 900,000 bytes, so the room is filled
    // and the length stays as it was: 2,345 bytes become 102345.
    file.Write(std::to_string(100'000 + file.GetLength()));
    return can_sign;
  }
  // Shifts the remembered place when the written content moves within the file before Sign is
  // called.
  void MovePlaces(std::int64_t by) override { place_ += by; }
  bool can_sign = true;

 private:
  std::int64_t place_ = 0;
};

TEST(Save, LetsSignaturesSeeTheWholeFile) {
  const TemporaryFolder folder;
  const auto file = folder / "signed.pdf";
  OpenedPDF document(MakePages(3));
  const auto signature = qvMakeRef<Signature>();
  // Both calls are needed: the catalog makes the signature part of the written file, and
  // AddSignature has it called once the file is complete.
  document.GetCatalog().Set("Signed", qvVariant::Object(signature));
  document.AddSignature(signature);
  ASSERT_TRUE(document.Save(file));
  EXPECT_EQ(Check(file), "");
  // The number matches the size on disk only if nothing is added to the file after Sign has seen
  // it.
  EXPECT_THAT(ReadFileText(file),
              testing::HasSubstr("<" + std::to_string(100'000 + fs::file_size(file)) + ">"));
  signature->can_sign = false;
  EXPECT_EQ(document.Save(file).error, PDFSaveError::NotSigned);
  EXPECT_EQ(Check(file), "");
}

TEST(Save, WritesNewDocuments) {
  const TemporaryFolder folder;
  const auto file = folder / "new.pdf";
  for (const XrefMode mode : {XrefMode::Table, XrefMode::Stream, XrefMode::ObjectStreams}) {
    OpenedPDF document;
    document.SetPageCount(2);
    document.GetPagePtr(1)->SetContent({'0', ' ', 'w'});
    // This key raises the version in the header to 1.7.
    document.GetPagePtr(1)->Set("VP", qvVariant::Array({}));
    document.GetSaveSettings().xref = mode;
    ASSERT_TRUE(document.Save(file));
    EXPECT_EQ(Check(file), "");
    // Viewports came with that version.
    EXPECT_TRUE(ReadFileText(file).starts_with("%PDF-1.7"));
    OpenedPDF saved(file);
    EXPECT_EQ(saved.GetPageCount(), 2u);
    EXPECT_EQ(saved.GetFileIdentifier(0), document.GetFileIdentifier(0));
  }
}

// Or the fonts of texts that are copied one after the other would be others each second.
TEST(Save, PutsNoDatesIntoNewFilesWithoutIdentifiers) {
  const TemporaryFolder folder;
  for (const bool has_identifier : {true, false}) {
    OpenedPDF document;
    document.SetPageCount(1);
    // Takes away both parts of the identifier that the new document would otherwise have.
    if (!has_identifier) document.SetFileIdentifier({}, {});
    ASSERT_TRUE(document.Save(folder / "new.pdf"));
    // Looks at the document that was saved, not at the file: Save sets the date there. The cast to
    // a reference throws if the information is of another class.
    EXPECT_EQ(dynamic_cast<qvPDFDocInfo&>(document.GetInfo()).ModDate != 0, has_identifier);
  }
}

}  // namespace

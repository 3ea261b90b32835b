// Opening, saving and joining, with what the attributes and the host have to say about them.
#include <functional>
#include <thread>

#include "core/streams/stream.h"
#include "pdf/document/warnings.h"
#include "report/document/engine_state.h"
#include "report/document/errors/report_error.h"
#include "report/document/saving/save_job.h"
#include "tests/report/document/editing.h"
#include "tests/support/http_server.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using enum Varkel::Folvane::IqvFileSaveOption;

// Stands in for the host that is asked about each page on loading and on saving. With no function
// set it answers 1, which takes the page; 0 leaves the page out, and -1 ends the run before it.
struct Choosing : Editing {
  std::function<int(int)> choose;
  int Fire_LoadPage(int page) override { return choose ? choose(page) : 1; }
  int Fire_SavePage(int page) override { return choose ? choose(page) : 1; }
};

std::string Ask(const std::string& command, const std::filesystem::path& file) {
  return RunCommand(command + " " + ShellQuote(file)).output;
}

// Gives a job a stream of its own to write to; a file that can't be opened fails the test but the
// stream is returned all the same.
std::shared_ptr<qvIOBasic> NewFile(const std::filesystem::path& path) {
  auto file = std::make_shared<qvFileStream>();
  EXPECT_EQ(file->OpenFile(path, StreamAccess::Write), 0);
  return file;
}

TEST(Files, TheHostChoosesWhichPagesAreLoadedAndSaved) {
  Choosing editing;
  // Page 2 is refused. Page 6 cancels the loading but is still accepted itself, so pages 1, 3, 4,
  // 5 and 6 arrive and 7 to 9 don't.
  editing.choose = [&](int page) {
    EXPECT_TRUE(editing->IsLoading());
    if (page == 6) editing->CancelLoading();
    return page != 2;
  };
  ASSERT_EQ(editing->Open(StreamOf(MakeNumberedPages(9))), PDFOpenResult::Opened);
  EXPECT_FALSE(editing->IsLoading());
  // Has to go before anything is saved, since saving asks the same function, which expects the
  // document to be loading.
  editing.choose = nullptr;
  EXPECT_EQ(editing.SavedPages(), "1 3 4 5 6");
  // Numbers now count the pages that are left, which read 1 3 4 5 6. The second, "3", is refused,
  // the third, "4", is taken, and -1 at the fourth ends the saving, so "1 4" remains.
  editing.choose = [](int page) { return page == 4 ? -1 : page != 2; };
  EXPECT_EQ(editing.SavedPages(), "1 4");
  // A host that refuses all the pages leaves nothing to write, which is reported as a cancelled
  // save.
  editing.choose = [](int) { return 0; };
  EXPECT_EQ(editing->SaveFile(editing.folder / "none.pdf").error, PDFSaveError::Cancelled);
}

TEST(Files, OpeningEndsAllThatWasThere) {
  Editing editing(2);
  const auto line = editing.Create(qvObjectTypeLine, {0, 0, 9, 9}, 1, "rule");
  line->SetSelected(true);
  const std::string id = editing->GetDocumentId();
  // Even an opening that fails clears the document first. One page is left, the line belongs to no
  // page, and the selection, the undo steps and the old id are gone.
  EXPECT_EQ(editing->OpenFile(editing.folder / "missing.pdf"), PDFOpenResult::CannotRead);
  EXPECT_EQ(editing->GetPageCount(), 1u);
  EXPECT_EQ(line->GetPage(), qvPDFObject::no_page);
  EXPECT_FALSE(editing->FindObject(Text("rule")));
  EXPECT_EQ(editing->GetSelectedObjectCount(), 0);
  EXPECT_FALSE(editing.undo.Undo());
  EXPECT_NE(editing->GetDocumentId(), id);

  std::string bytes = MakeNumberedPages(2);
  // The stream only lies over the bytes of this string. With KeepStream::No the document may not
  // go back to it later, which overwriting the string with spaces brings to light when the pages
  // are saved.
  editing->Open(qvBasicStream::Over({reinterpret_cast<std::uint8_t*>(bytes.data()), bytes.size()}),
                {}, qvReportDoc::KeepStream::No);
  std::ranges::fill(bytes, ' ');
  EXPECT_EQ(editing.SavedPages(), "1 2");
}

TEST(Files, AddressesCountOnlyWhenTheHostSaysSo) {
  // Two answers for two requests: the file to be opened and the reply to the upload. The first
  // attempt to open must not reach the server, and the list of requests at the end would show it
  // if it did.
  TestServer server({MakeAnswer("200 OK", "", MakeNumberedPages(3)), MakeAnswer("200 OK", "", "")});
  Editing editing;
  EXPECT_EQ(editing->OpenFile(server.Url("/in.pdf")), PDFOpenResult::CannotRead);
  editing->SetAttribute(u"UseHTTPForOpenOrSave", true);
  EXPECT_EQ(editing->OpenFile(server.Url("/in.pdf")), PDFOpenResult::Opened);
  EXPECT_EQ(editing->GetPageCount(), 3u);
  EXPECT_TRUE(editing->SaveFile(server.Url("/out")));
  EXPECT_THAT(server.Stop(), testing::ElementsAre(HasSubstr("GET /in.pdf"), HasSubstr("%PDF")));
}

TEST(Files, PagesArrivePieceByPiece) {
  Editing editing;
  // Passes on the bytes of a text as if they had just come in from the host.
  const auto send = [&](const std::string& text) {
    return editing->DataReceived({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  };
  // Without any data there is no page to complete.
  EXPECT_FALSE(editing->PageReceived());
  for (const std::string number : {"1", "2"}) {
    // The content comes before the page that refers to it, as object 10 for page 1 and 20 for page
    // 2. Its length of 29 is made of 17 characters up to the number, one digit, and 11 after it; a
    // number of two digits would need another length.
    EXPECT_TRUE(send(number + "0 0 obj <</Length 29>> stream\nBT /F 9 Tf (Page " + number +
                     ") Tj ET    \nendstream endobj"));
    EXPECT_TRUE(editing->IsLoading());
    EXPECT_TRUE(send(
        number + " 0 obj <</Type/Page/MediaBox[0 0 99 99]/Contents " + number +
        "0 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>> endobj"));
    EXPECT_TRUE(editing->PageReceived());
  }
  EXPECT_EQ(editing.SavedPages(), "1 2");
}

TEST(Files, AttributesActOnTheSavedFile) {
  // Each case sets one attribute and names a command that is run on the saved file, with a text
  // that its output has to contain.
  const struct {
    const char16_t* name;
    AttributeValue value;
    const char* command;
    const char* answer;
  } cases[] = {
      {u"PdfVersion", u"1.3", "pdfinfo", "1.3"},
      {u"PdfVersion", u"1.3", "grep -a -c ObjStm", "0"},
      {u"SaveCompressedPDF", 0, "grep -a -c ObjStm", "0"},
      {u"Linearized", true, "qpdf --check-linearization", "no linearization errors"},
      {u"PageLayout", 3, "qpdf --json", "/TwoColumnLeft"},
      {u"PageMode", 4, "qpdf --json", "/FullScreen"},
      {u"DocumentLanguage", u"de-AT", "qpdf --json", "de-AT"},
      {u"ViewerPreferences", u"/HideToolbar true\n", "qpdf --json", "\"/HideToolbar\": true"},
      {u"Metadata", 1, "pdfinfo -meta", "xmp:ModifyDate"},
      {u"MetadataStream", u"<own/>", "pdfinfo -meta", "<own/>"},
      {u"ExtraXMPMetadata", u"<more/>", "pdfinfo -meta", "<more/></rdf:RDF>"},
      {u"FileSaveOption", qvFileSavePDFA, "pdfinfo -meta", "pdfaid:part>1"},
      {u"FileSaveOption", qvFileSavePDFA, "pdffonts", "yes"},
      {u"FileSaveOption", qvFileSavePDFUA, "pdfinfo -meta", "pdfuaid"},
      {u"OwnerPassword", u"secret", "qpdf --show-encryption", "AESv2"},
      {u"PageSequenceStr", u"3,1-2,2", "pdfinfo", "Pages:           4"},
  };
  for (const auto& [name, value, command, answer] : cases) {
    SCOPED_TRACE(qvString::FromWide(name).ToUTF8());
    // A new document for each case keeps one attribute from acting on the next. Its three pages
    // also make the sequence "3,1-2,2" come out as 3, 1, 2, 2, which are the four pages that
    // pdfinfo counts.
    Editing editing(3);
    EXPECT_EQ(editing->SetAttribute(name, value), S_OK);
    EXPECT_EQ(Get(*editing.document, name), value);
    EXPECT_THAT(Ask(command, editing.Save()), HasSubstr(answer));
  }
  Editing editing(1);
  // This text is neither a version, nor a list of preferences, nor a sequence of pages, and each
  // of the three attributes has to refuse it when it is set, not when the file is saved.
  for (const char16_t* const name : {u"PdfVersion", u"ViewerPreferences", u"PageSequenceStr"})
    EXPECT_EQ(editing->SetAttribute(name, u"1-(x"), E_INVALIDARG);
}

TEST(Files, OnlyTheOwnerChangesTheEncryption) {
  Editing editing(1);
  // As 32 bits, -60 is 0xFFFFFFC4. Of the bits in 0x3C only 4 is set, which is what the reader of
  // the file finds in Permissions below.
  ASSERT_TRUE(editing->Encrypt("owner", "", static_cast<std::uint32_t>(-60), 256));
  Editing user;
  // The user password is empty, so the file opens without one, but with the rights of a user only.
  ASSERT_EQ(user->OpenFile(editing.Save()), PDFOpenResult::Opened);
  EXPECT_EQ(Get(*user.document, u"Security"), 256);
  EXPECT_EQ(Get(*user.document, u"Permissions").ToInteger() & 0x3C, 4);
  EXPECT_EQ(user->SetAttribute(u"OwnerPassword", u""), E_ACCESSDENIED);
  // A user's save keeps the encryption it found: the owner's password, which was never given here,
  // still opens the new file as the owner.
  EXPECT_THAT(Ask("qpdf --show-encryption --password=owner", user.Save()),
              HasSubstr("owner password"));
  // PDF/A allows no encryption, and taking it away is up to the owner. The save therefore fails,
  // and the log names the password that is needed.
  user->SetAttribute(u"FileSaveOption", qvFileSavePDFA);
  EXPECT_EQ(user->SaveFile(user.folder / "archive.pdf").error, PDFSaveError::NotConverted);
  EXPECT_THAT(Get(*user.document, u"Log").ToString().ToUTF8(), HasSubstr("owner password"));
}

// What the file opens with: "u" the user's rights, "o" the owner's, "-" nothing.
std::string WhoOpens(Editing& editing) {
  const std::filesystem::path path = editing.folder / "locked.pdf";
  EXPECT_TRUE(editing->SaveFile(path));
  std::string all;
  // The order fixes the places in the answer. "--ou" says that neither the empty password nor
  // "user" opens the file, that "owner" opens it as the owner and "new" as the user.
  for (const char* const password : {"", "user", "owner", "new"}) {
    const std::string said =
        RunCommand("qpdf --show-encryption --password=" + ShellQuote(password) + " " +
                   ShellQuote(path))
            .output;
    const auto says = [&](const char* text) { return said.find(text) != said.npos; };
    // The owner is looked for first, so a password that qpdf reports as both would count as the
    // owner's.
    all += says("Supplied password is owner") ? 'o' : says("Supplied password is user") ? 'u' : '-';
  }
  return all;
}

TEST(Files, APasswordStaysUntilItIsSetItself) {
  // A file is encrypted with the user's password and "owner", opened with one of them, and then
  // given a new value for one of the two. The result and the passwords that work afterwards are
  // compared.
  struct Case {
    const char *user, *opened_with;
    const char16_t* name;
    const char* given;
    HRESULT result;
    const char* who;  // as WhoOpens says it
  };
  // In the first case the owner replaces "user" by "new": "user" stops working, "new" opens as the
  // user, and "owner" stays as it was. In the last two the file was opened with the user's
  // password, so the change is refused and the answers are those of the file before.
  const Case cases[] = {
      {"user", "owner", u"UserPassword", "new", S_OK, "--ou"},
      {"user", "owner", u"OwnerPassword", "new", S_OK, "-u-o"},
      {"user", "owner", u"UserPassword", "", S_OK, "u-o-"},
      {"", "owner", u"OwnerPassword", "new", S_OK, "u--o"},
      {"user", "user", u"OwnerPassword", "new", E_ACCESSDENIED, "-uo-"},
      {"", "", u"UserPassword", "new", E_ACCESSDENIED, "u-o-"},
  };
  for (const int key_length : {40, 128, 256}) {
    for (const Case& one : cases) {
      SCOPED_TRACE(std::to_string(key_length) + " " + one.user + " " + one.opened_with + " " +
                   qvString::FromWide(one.name).ToUTF8() + one.given);
      Editing editing(1);
      ASSERT_TRUE(editing->Encrypt("owner", one.user, static_cast<std::uint32_t>(-60), key_length));
      Editing opened;
      ASSERT_TRUE(editing->SaveFile(editing.folder / "before.pdf"));
      ASSERT_EQ(opened->OpenFile(editing.folder / "before.pdf", one.opened_with),
                PDFOpenResult::Opened);
      // Writing back what was just read must neither fail nor mark the document as modified, for a
      // host may well store all attributes unchanged. If it counted as a change, the passwords
      // would be replaced by whatever the getter shows.
      for (const char16_t* const name : {u"OwnerPassword", u"UserPassword"})
        EXPECT_EQ(opened->SetAttribute(name, Get(*opened.document, name)), S_OK);
      EXPECT_FALSE(opened->IsModified());
      EXPECT_EQ(opened->SetAttribute(one.name, qvString::FromUTF8(one.given)), one.result);
      EXPECT_EQ(WhoOpens(opened), one.who);
    }
  }
  // Nobody here knows the user's password, which would have to do for both.
  Editing editing(1);
  ASSERT_TRUE(editing->Encrypt("owner", "user", static_cast<std::uint32_t>(-60), 256));
  Editing opened;
  ASSERT_TRUE(editing->SaveFile(editing.folder / "before.pdf"));
  ASSERT_EQ(opened->OpenFile(editing.folder / "before.pdf", "owner"), PDFOpenResult::Opened);
  // The refusal must leave both old passwords in force, as the saved file then proves.
  EXPECT_EQ(opened->SetAttribute(u"OwnerPassword", u""), E_ACCESSDENIED);
  EXPECT_EQ(WhoOpens(opened), "-uo-");
}

TEST(Files, JobsSavePagesAsTheyAreAtThatMoment) {
  Editing editing(2);
  // Two jobs run on one document at the same time, each with a file of its own, and neither may
  // see the pages of the other.
  auto letters = editing->StartSave(NewFile(editing.folder / "letters.pdf"));
  auto second = editing->StartSave(NewFile(editing.folder / "second.pdf"));
  const auto name = editing.Create(qvObjectTypeText, {200, 200, 3000, 600});
  for (const char16_t* const whom : {u"Ada", u"Bob"}) {
    // The same page is saved twice with another name on it. What was written for Ada must not
    // change when the text becomes Bob.
    name->SetAttribute(u"Text", whom);
    EXPECT_TRUE(letters->SavePage(1));
  }
  EXPECT_TRUE(second->SavePage(2));
  // The document has only two pages; a wrong number fails without spoiling the job, which can
  // still be ended.
  EXPECT_FALSE(second->SavePage(3));
  // Pages that are already in a job no longer depend on the document, so both files have to be
  // complete although page 1 is deleted before they end.
  editing->DeletePage(1, qvReportDoc::Undoable::No);
  EXPECT_TRUE(letters->EndSave());
  EXPECT_TRUE(second->EndSave());
  // A job ends once; after that there is nothing more to finish.
  EXPECT_FALSE(second->EndSave());
  EXPECT_EQ(PagesOf(editing.folder / "second.pdf"), "2");
  EXPECT_THAT(Ask("qpdf --check", editing.folder / "letters.pdf"), HasSubstr("No syntax"));
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(editing.folder / "letters.pdf") + " -").output,
              testing::MatchesRegex("Ada[^B]*Bob[^A]*"));
}

TEST(Files, ErrorsAreListedOnceAndNotWithoutEnd) {
  std::string bytes = MakeNumberedPages(2);
  // Both texts are 16 characters long, so every offset in the file stays right. Only the content
  // of the second page now points to a wrong object.
  bytes.replace(bytes.find("/Contents 10 0 R"), 16, "/Contents  4 0 R");
  Editing editing;
  editing->Open(StreamOf(bytes));
  // Opening doesn't look into the contents. The error comes up when the page is read, and reading
  // it twice, for its text and for its objects, must list it once.
  EXPECT_TRUE(editing->GetErrors().empty());
  editing->GetPageText(1);
  editing->GetPage(1)->GetObjects();
  const auto errors = Get(*editing.document, u"Errors").Take<AttributeValue::Objects>();
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(Get(*errors[0], u"PageNumber"), 2);
  EXPECT_EQ(Get(*errors[0], u"AttributeName"), u"Contents");
  EXPECT_EQ(errors[0]->SetAttribute(u"ErrorCode", 0), E_ACCESSDENIED);
  EXPECT_EQ(editing->Pdf().GetWarningLevel(), 0x80000800u);
  // Each code is a new error, so nothing is dropped as a repetition and only the limit can stop
  // the list from growing.
  for (int i = 0; i < 2000; ++i)
    editing->AddError(i, {}, {}, 1, {}, 0);
  EXPECT_EQ(editing->GetErrors().size(), qvReportError::most_in_a_document);
}

TEST(Files, DocumentsOnSeveralThreadsShareTheSettingsOfTheProcess) {
  // Both threads write and read one setting of the process through documents of their own. Which
  // of them wrote last is open, so only the length is checked, which is 3 for "eng" and for "deu".
  const auto work = [] {
    Editing editing;
    for (int i = 0; i < 2000; ++i) {
      editing->SetAttribute(u"OCRLanguage", i % 2 ? u"eng" : u"deu");
      EXPECT_EQ(Get(*editing.document, u"OCRLanguage").ToString().GetLength(), 3);
    }
  };
  std::thread other(work);
  work();
  other.join();
  // The language would otherwise stay set for the tests that follow in this process.
  qvEngineState() = {};
}

// ---- The design ----

struct Designed : Editing {
  // The second page gets one object of each kind that is hard to bring back: a frame with a text
  // and an attribute of its own, a hidden line, an arrow drawn from right to left, and an ellipse
  // that becomes an annotation.
  Designed() : Editing(2) {
    const auto frame = Create(qvObjectTypeFrame, {200, 200, 1600, 700}, 2, "box");
    frame->SetAttribute(u"Text", u"Framed");
    frame->SetAttribute(frame->AddAttribute(u"Price", AttributeType::Int32), 7);
    Create(qvObjectTypeLine, {0, 0, 900, 900}, 2, "unseen")->SetHidden(-1);
    Create(qvObjectTypeArrow, {2000, 1200, 3800, 800}, 2, "pointer");
    Create(qvObjectTypeEllipse, {2400, 1400, 3000, 1700}, 2, "ring")
        ->SetAttribute(u"Annotation", true);
    qvObject& ring = *document->FindObject(Text("ring"));
    ring.SetAttribute(ring.AddAttribute(u"Size", AttributeType::Int32), 9);
    // Names an object that came with the page, besides those created here. Pages in such paths
    // count from 1, while GetPage counts from 0.
    document->FindObject(Text("Pages[2].Objects[2]"))->SetName(Text("title"));
    document->SetAttribute(u"DataSource", u"orders");
  }
  ~Designed() override { qvEngineState() = {}; }
};

// One entry for each object, of its type number and its name. Sorting makes two pages comparable
// whatever order their objects have, and an object that came twice would still show up twice.
std::vector<std::string> Describe(qvReportPage& page) {
  std::vector<std::string> all;
  for (const qvRef<qvPDFObject>& object : page.GetObjects())
    all.push_back(std::to_string(int(object->GetType())) + object->GetName().ToUTF8());
  std::ranges::sort(all);
  return all;
}

TEST(Design, ComesBackWhenItIsAskedForAndDoublesNothing) {
  Designed first;
  first->SetAttribute(u"FileSaveOption", qvFileSaveAll);
  first->SetPageNumbering(Varkel::Folvane::IqvPageNumbersPosition(1), {}, 0, 0, 0, 1,
                          Text("No. %d"));
  Editing second;
  // The design is in the file but isn't asked for yet, so the box is only part of the page's
  // content and can't be found as an object.
  second->OpenFile(first.Save());
  EXPECT_FALSE(second->FindObject(Text("box")));

  // Kept until the end of the test, so that the openings below bring the objects back.
  const DesignIsRead design_is_read;
  second->SetAttribute(u"FileSaveOption", qvFileSaveAll);
  second->OpenFile(first.Save());
  // The first round looks at the file of the other document, the second at one that this document
  // saved after reading it. Objects that were restored and also left in the content would be
  // doubled in the list, the text or the picture.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(Describe(*second->GetPage(1)), Describe(*first->GetPage(1)));
    EXPECT_EQ(second->GetPageText(1), first->GetPageText(1));
    EXPECT_LT(Difference(Draw(*second.document, 1), Draw(*first.document, 1)), 0.001);
    EXPECT_EQ(Get(*second.document, u"DataSource"), u"orders");
    ASSERT_TRUE(second->FindObject(Text("box")));
    EXPECT_EQ(Get(*second->FindObject(Text("box")), u"Price"), 7);
    EXPECT_EQ(Get(*second->FindObject(Text("ring")), u"Size"), 9);
    EXPECT_FALSE(second->IsModified());
    second->OpenFile(second.Save());
  }
  // All of its operators leave the content with it.
  second->DeleteObject(static_cast<qvPDFObject&>(*second->FindObject(Text("box"))));
  EXPECT_LT(second.DifferenceWhenSaved(1), 0.004);
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(second.Save()) + " -").output,
              Not(HasSubstr("Framed")));
}

TEST(Joining, AppendedPagesBringTheirObjectsAndTheOtherDocumentStays) {
  Designed other;
  other->SetPageNumbering(Varkel::Folvane::IqvPageNumbersPosition(1), {}, 0, 0, 0, 1, Text("No."));
  Editing editing(1);
  // Takes the name that the frame in the other document has, so appending has to settle which of
  // them keeps it.
  const auto own = editing.Create(qvObjectTypeLine, {0, 0, 900, 900}, 1, "box");
  ASSERT_TRUE(editing->Append(*other.document));
  // Appending a document to itself must take the pages it had at the start: three become six, not
  // an endless row.
  ASSERT_TRUE(editing->Append(*editing.document));
  EXPECT_FALSE(editing->Append(StreamOf("no document")));
  EXPECT_EQ(editing.SavedPages(), "1 1 2 1 1 2");
  EXPECT_EQ(other.SavedPages(), "1 2");
  // The object that was there first keeps its name, and the frame that came in becomes "box1". It
  // was on page 2 of the other document and is on page 3 here, after the one page of our own.
  EXPECT_EQ(editing->FindObject(Text("box")), own.get());
  ASSERT_TRUE(editing->FindObject(Text("Pages[3].box1")));
  EXPECT_EQ(Get(*editing->FindObject(Text("box1")), u"Price"), 7);
  // Index 5 is the sixth page, a copy of a copy, and still looks like the second page of the
  // document it came from.
  EXPECT_LT(Difference(Draw(*editing.document, 5), Draw(*other.document, 1)), 0.001);
}

TEST(Joining, FieldsOfBothDocumentsCanBeFilled) {
  Editing editing(1);
  const auto name = editing.Create(qvObjectTypeField, {200, 200, 3000, 600}, 1, "name");
  name->SetAttribute(u"Value", u"Ada");
  ASSERT_TRUE(editing->Append(*editing.document));
  // Only the first field changes. The appended page has a field of its own, which keeps "Ada", so
  // the text of the file shows Bob and then Ada.
  name->SetAttribute(u"Value", u"Bob");
  EXPECT_EQ(Get(*editing.document, u"FormFields").Take<AttributeValue::Objects>().size(), 2u);
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(editing.Save()) + " -").output,
              testing::MatchesRegex("[^A]*Bob[^B]*Ada[^B]*"));
  editing->SetAttribute(u"FileSaveOption", qvFileSavePDFA);
  editing.Save();
}

TEST(Joining, MergedPagesShowWhatBothHad) {
  Editing letter;
  letter->InitBlank();
  letter->SetPageWidth(4000);
  letter->SetPageLength(2000);
  letter.Create(qvObjectTypeText, {200, 200, 3000, 600})->SetAttribute(u"Text", u"Dear");
  ASSERT_TRUE(letter->Merge(StreamOf(MakeNumberedPages(2)), 1));
  // Pages count from 0 here, so this is the second page, which has to show the letter's text
  // together with that of the merged page.
  EXPECT_THAT(letter->GetPageText(1), testing::AllOf(HasSubstr("Dear"), HasSubstr("Page 2")));
  EXPECT_LT(letter.DifferenceWhenSaved(1), 0.002);
}

}  // namespace

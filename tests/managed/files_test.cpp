// Opening, joining and saving: files, streams, passwords, and what goes wrong.
#include <fstream>
#include <sstream>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {

// The level expected of files that the library wrote itself: the usual form of saving puts objects
// into object streams, and opening such a file raises this warning. Tests compare the whole level
// with it, so any further warning makes them fail.
constexpr std::uint32_t has_compressed_table = qvWarningCompressedTable;

// Takes the document by value, so that a caller can pass a temporary or move its own in. A failed
// save is reported to the test, but the function still returns whatever reached the stream.
std::vector<std::uint8_t> BytesOf(IqvDocument document) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream));
  return {stream.Bytes().begin(), stream.Bytes().end()};
}

// Counts what is read, and throws when it is told to.
class WatchedStream : public IqvMemoryStream {
 public:
  using IqvMemoryStream::IqvMemoryStream;
  std::optional<std::size_t> Read(std::span<std::uint8_t> buffer) override {
    // Throws before anything is counted, so a broken read leaves the total as it was.
    if (is_broken) throw std::runtime_error("line is dead");
    const auto count = IqvMemoryStream::Read(buffer);
    // Adds what the base class reports as delivered, not the size of the buffer, which may be
    // larger at the end of the data.
    read += *count;
    return count;
  }
  bool Write(std::span<const std::uint8_t> bytes) override {
    if (is_broken) throw std::runtime_error("line is dead");
    // A full stream refuses by returning false, a broken one by throwing. Callers have to cope
    // with both, and in neither case do bytes reach the memory below.
    return !is_full && IqvMemoryStream::Write(bytes);
  }

  // Runs on over the whole life of the stream, so it includes what opening the document has read.
  std::size_t read = 0;
  bool is_broken = false;
  bool is_full = false;
};

// A file without a table of objects, with one page for each content.
std::string FileOf(const std::vector<std::string>& contents) {
  std::string kids, objects;
  for (std::size_t i = 0; i < contents.size(); ++i) {
    // Objects 1 to 3 are the catalog, the page tree and the font, so pages start at 10 and take
    // two numbers each: the second page is object 12 and its content object 13.
    const std::string page = std::to_string(10 + 2 * i), content = std::to_string(11 + 2 * i);
    kids += page + " 0 R ";
    // The length counts the content alone. The line break before endstream isn't part of it, and a
    // wrong number here would make the file faulty in a way the tests don't intend.
    objects += page + " 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents " + content +
               " 0 R/Resources<</Font<</F 3 0 R>>>>>> endobj\n" + content + " 0 obj <</Length " +
               std::to_string(contents[i].size()) + ">> stream\n" + contents[i] +
               "\nendstream endobj\n";
  }
  // There is no startxref, so a reader has to search the text for the objects. For two contents
  // the list of kids is "10 0 R 12 0 R ", and the count must agree with it.
  return "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Count " +
         std::to_string(contents.size()) + "/Kids[" + kids +
         "]>> endobj\n3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj\n" + objects +
         "trailer <</Root 1 0 R>>\n%%EOF\n";
}

// The same as a sound file.
std::vector<std::uint8_t> SoundFileOf(const std::vector<std::string>& contents) {
  // The stream has to live until BytesOf returns, because a document goes on reading from its
  // stream after it has been opened. Saving then writes the table that the source lacks.
  std::istringstream file(FileOf(contents));
  IqvDocument document;
  EXPECT_TRUE(document.Open(file));
  return BytesOf(std::move(document));
}

TEST(Opening, SaysWhyItFails) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "text", "Dear reader");
  // Starts with a page that has a text, so that the checks below can tell whether a failed opening
  // leaves the old content in place.
  IqvDocument document = MakePages(1);
  EXPECT_FALSE(document.Open(folder / "missing"));
  EXPECT_EQ(document.OpenErrorText(), "no such file");
  // "Page 1" is gone after the failure: what remains is one page without text, which can still be
  // saved.
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre(""));
  EXPECT_FALSE(document.Open(folder / "text"));
  EXPECT_EQ(document.OpenError(), IqvOpenError::NotPDF);
  // On Linux a directory can be opened like a file, but reading from it fails. The stream
  // therefore looks sound at first, and the error appears at the first read.
  std::ifstream directory(folder.Path());
  EXPECT_FALSE(document.Open(directory));
  EXPECT_EQ(document.OpenError(), IqvOpenError::CannotRead);

  // A stream that is unusable from the start is a mistake of the caller and is thrown, while a
  // file that turns out to be bad is answered with false and an error code.
  const auto unreadable = Throws<ArgumentException>("IqvDocument::Open: stream cannot be read.");
  std::ifstream missing(folder / "missing");
  EXPECT_THAT([&] { document.Open(missing); }, unreadable);
  EXPECT_THAT([&] { document.OpenEx(nullptr); }, unreadable);
}

TEST(Opening, ADocumentBeginsWhereItsStreamStands) {
  IqvMemoryStream written(std::vector<std::uint8_t>(5000, '#'));
  // Puts the position behind the filler, so that saving adds the document there instead of writing
  // over the filler.
  written.SetPosition(5000);
  ASSERT_TRUE(MakePages(2).Save(written));
  const std::string bytes(written.Bytes().begin(), written.Bytes().end());
  std::istringstream standard(bytes);
  const std::shared_ptr<IqvStream> streams[] = {std::make_shared<IqvSpanStream>(written.Bytes()),
                                                std::make_shared<IqvStandardStream>(standard)};
  for (const auto& stream : streams) {
    IqvDocument document;
    // The offsets inside the file count from its own first byte, so the document must remember
    // 5000 as its base and add it to each of them.
    stream->SetPosition(5000);
    ASSERT_TRUE(document.OpenEx(stream));
    // Moves the position away behind the document's back. Page 2 hasn't been asked for yet, so its
    // text comes out right only if the document seeks for itself before it reads.
    stream->SetPosition(17);
    EXPECT_EQ(document.GetPageText(2), "Page 2\n");
    EXPECT_EQ(document.WarningLevel(), has_compressed_table);
  }
}

TEST(Opening, PlainTextGoesByItsNameAndContent) {
  const TemporaryFolder folder;
  const struct {
    const char* name;
    // The second and fourth cases give their length explicitly, because they contain zero bytes at
    // which a plain literal would end. The second is "hi" in UTF-16 with a byte order mark: two
    // bytes for the mark and two for each letter.
    std::string bytes;
    std::string text;  // empty: it isn't opened
  } cases[] = {{"notes.txt", "Buy milk\n\tand \xC3\xA4pples\n", "Buy milk\nand äpples\n"},
               {"WIDE.TXT", std::string("\xFF\xFEh\0i\0", 6), "hi\n"},
               {"notes.html", "Buy milk\n", ""},
               {"noise.txt", std::string("a\0\1b", 4), ""}};
  // The same kind of text is opened as .txt and refused as .html, so the name counts. The last
  // case has the right name but control bytes inside, so the content counts too.
  for (const auto& [name, bytes, text] : cases) {
    SCOPED_TRACE(name);
    WriteFileBytes(folder / name, bytes);
    IqvDocument document;
    EXPECT_EQ(document.Open(folder / name), !text.empty());
    if (!text.empty()) {
      EXPECT_EQ(document.GetPageText(1), text);
    }
  }
}

TEST(Opening, TheFirstPageNeedsLittleOfALongFile) {
  // In a PDF content stream everything from the percent sign to the end of the line is a comment.
  // The 4000 letters make each page long without drawing anything.
  const std::string content = "BT /F 12 Tf 10 10 Td (Hello) Tj ET %" + std::string(4000, 'x');
  const auto stream = std::make_shared<WatchedStream>(SoundFileOf({1000, content}));
  IqvDocument document;
  std::ostringstream png;
  ASSERT_TRUE(document.OpenEx(stream) && document.DrawPage(1, png));
  EXPECT_EQ(document.PageCount(), 1000);
  // The page count was asked for just before, so it too must be known without going through the
  // pages. Less than a tenth of the file may have been read by now.
  EXPECT_LT(stream->read, stream->Bytes().size() / 10);

  // The document still needs this stream for pages it hasn't read. Writing into it would destroy
  // them, so the save is refused.
  EXPECT_FALSE(document.Save(*stream));
  EXPECT_EQ(document.SaveErrorText(), "the file is in use");
  stream->is_broken = true;
  // Page 500 hasn't been touched so far, so its text has to come from the stream. The exception
  // thrown there reaches the host as the library's own type, with its text unchanged.
  EXPECT_THAT([&] { document.GetPageText(500); }, Throws<IqvException>("line is dead"));
}

TEST(Opening, WhatCanBeDrawnIsDrawnAndTheRestReported) {
  // The second page closes two states that were never opened, draws something its resources don't
  // have, and leaves two states open. The text after all this must still appear.
  const auto bytes = SoundFileOf(
      {"BT /F 12 Tf (sound) Tj ET", "Q Q /Missing Do q q BT /F 12 Tf 10 10 Td (still here) Tj ET"});
  IqvSpanStream stream(bytes);
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  EXPECT_EQ(document.GetPageText(1), "sound\n");
  // Asking here also clears the level, so what is found after the next page comes from that page
  // alone.
  EXPECT_EQ(document.GetWarningLevel(), has_compressed_table);
  EXPECT_EQ(document.GetPageText(2), "still here\n");
  EXPECT_NE(document.GetWarningLevel(), 0u);
  // The call before has returned the level and reset it, so nothing is left to see.
  EXPECT_EQ(document.WarningLevel(), 0u);
  std::vector<std::string> errors;
  for (const IqvObject& error : document.Attribute("Errors").Value().ToObjects()) {
    errors.push_back(error.Attribute("PageNumber").Value().ToString() + " " +
                     error.Attribute("AttributeName").Value().ToString());
  }
  // Page number and missing name, joined by a space as in the loop above. Other entries are
  // allowed, since the page has more than one fault.
  EXPECT_THAT(errors, testing::Contains("2 Missing"));
}

TEST(Opening, PagesArriveOneByOne) {
  IqvDocument document;
  const auto receive = [&](std::string_view text) {
    return document.DataReceived({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  };
  // An empty piece is no data and is refused, before loading has begun.
  EXPECT_FALSE(receive(""));
  // A bare page object is enough: it has no header, catalog, parent or trailer around it.
  EXPECT_TRUE(receive("5 0 obj <</Type/Page/MediaBox[0 0 30 40]>> endobj"));
  EXPECT_EQ(document.ReportState(), IqvReportState::qvReportStateLoading);
  EXPECT_TRUE(document.PageReceived());
  // The box runs from 0 to 40 upwards, which gives the height.
  EXPECT_EQ(document.GetPageSize(1).height, 40);
}

TEST(Saving, AStreamThatFailsIsNoSuccess) {
  IqvDocument document = MakePages(1);
  document.AddPage(1);
  WatchedStream full, broken;
  // One stream answers false and the other throws. Save passes the first on as false and the
  // second as an exception, so a host can tell them apart.
  full.is_full = broken.is_broken = true;
  EXPECT_FALSE(document.Save(full));
  EXPECT_THAT([&] { document.Save(broken); }, Throws<IqvException>("line is dead"));
  EXPECT_THAT([&] { IqvDocument().Open(broken); }, Throws<IqvException>("line is dead"));
  // A stream that can't be written to by its nature is an error of the argument, unlike one that
  // fails on the way.
  IqvSpanStream read_only({});
  EXPECT_THAT([&] { document.Save(read_only); },
              Throws<ArgumentException>("IqvDocument::Save: cannot write to stream."));
  // On Linux this device opens normally and fails each write for lack of space. A small file may
  // wait in the stream's buffer, so Save can notice the failure only if it flushes before it
  // answers.
  std::ofstream device("/dev/full");
  EXPECT_FALSE(document.Save(device));
  // The page added at the start is still unsaved. If a failed save cleared this mark, a host could
  // close the document and lose the change.
  EXPECT_TRUE(document.Modified());
}

TEST(Saving, AFormHoldsForOneSave) {
  IqvDocument document = OpenExample("letter");
  std::ostringstream classic, usual, linearized;
  // The form is given to the first call only. The second must fall back to the usual one with its
  // object streams, although it saves the same document.
  ASSERT_TRUE(document.Save(classic, IqvSaveForm::Classic) && document.Save(usual));
  // Unlike the form, this is a setting of the document that later saves follow. It concerns the
  // file and not the content, so it doesn't count as a change.
  document.SetLinearized(true);
  EXPECT_FALSE(document.Modified());
  ASSERT_TRUE(document.Save(linearized));
  EXPECT_THAT(classic.str(), Not(HasSubstr("/ObjStm")));
  EXPECT_THAT(usual.str(), AllOf(HasSubstr("/ObjStm"), Not(HasSubstr("/Linearized"))));
  EXPECT_THAT(linearized.str(), HasSubstr("/Linearized"));
}

// Readers look for the table of objects at the end.
TEST(Saving, NothingOfALongerFileStaysInTheStream) {
  IqvDocument longer = MakePages(40), document = MakePages(2);
  // The empty user password lets the file be read back without asking for one.
  document.Encrypt256("owner", "");
  for (const bool is_linearized : {false, true}) {
    document.SetLinearized(is_linearized);
    IqvMemoryStream own;
    std::stringstream standard;  // can't be cut
    ASSERT_TRUE(longer.Save(own) && longer.Save(standard));
    // Of each by itself: dates and identifiers make two saves differ by a few bytes.
    const std::size_t length = own.Bytes().size(), standard_length = standard.str().size();
    // Both streams go back to their start, so the two pages are written over the forty.
    own.SetPosition(0);
    standard.seekp(0);
    ASSERT_TRUE(document.Save(own) && document.Save(standard));
    EXPECT_LT(own.Bytes().size(), length);
    const std::string bytes = standard.str();
    // The length stays the same, so the new file has to reach to the old end with its own trailer
    // last. Otherwise a reader starting from the end would find the trailer of the longer file.
    EXPECT_EQ(bytes.size(), standard_length);
    EXPECT_THAT(SavedFile(own).Texts(), ElementsAre("Page 1", "Page 2"));
    EXPECT_THAT(SavedFile(IqvMemoryStream({bytes.begin(), bytes.end()})).Texts(),
                ElementsAre("Page 1", "Page 2"));
    // Exports have to cut the stream as well: a leftover end mark would show that part of the PDF
    // is still behind the RTF.
    own.SetPosition(0);
    ASSERT_TRUE(MakePages(1).ExportToRTF(own));
    EXPECT_THAT(std::string(own.Bytes().begin(), own.Bytes().end()), Not(HasSubstr("%%EOF")));
  }
}

// Those of packages look no further than 64 KB from there.
TEST(Saving, APackageEndsWhereALongerFileDid) {
  // Far longer than the 64 KB that are searched, so a package that simply ended early, with the
  // old bytes behind it, would not be found.
  std::stringstream stream(std::string(200'000, 'x'));  // can't be cut
  IqvStandardStream target(stream);
  ASSERT_TRUE(MakePages(1).ExportToDOCX(target));
  EXPECT_EQ(stream.str().size(), 200'000u);
  const TemporaryFolder folder;
  WriteFileBytes(folder / "a.docx", stream.str());
  EXPECT_THAT(RunCommand("unzip -p " + ShellQuote(folder / "a.docx") + " word/document.xml").output,
              HasSubstr("Page 1"));
  // A second reader, as programs differ in what they forgive. testzip reads each member, checks
  // its sum and returns the first bad name, or None if there is none.
  const char* const reader = "import sys, zipfile; print(zipfile.ZipFile(sys.argv[1]).testzip())";
  EXPECT_EQ(RunCommand("python3 -c '" + std::string(reader) + "' " + ShellQuote(folder / "a.docx"))
                .output,
            "None\n");
}

TEST(Saving, KeepsWhatTheTrailerItselfSaysOfTheDocument) {
  // The dictionary stands in the trailer itself and not in an object that the trailer refers to.
  // Own is a key outside the standard ones and must survive too.
  const std::string info = "/Info<</Title(Annual report)/Author(Ada)/Own(kept)>>";
  IqvDocument document =
      OpenBytes(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"},
                        info));
  // Changes one entry only, so the save has to merge the new author with a title and an own key
  // that were not touched.
  document.Attribute("Author").SetValue("Bob");
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo -custom {}; pdfinfo {}"),
              testing::AllOf(HasSubstr("Annual report"), HasSubstr("Bob"), HasSubstr("kept")));
}

TEST(Saving, PageByPageIntoSeveralFiles) {
  IqvDocument document = MakePages(3);
  const auto single = std::make_shared<IqvMemoryStream>(),
             odd = std::make_shared<IqvMemoryStream>(), even = std::make_shared<IqvMemoryStream>();
  // Pages land in the file in the order in which they are saved, so page 3 comes before page 1.
  ASSERT_TRUE(document.StartSave(single) && document.SavePage(document.GetPage(3)));
  // While the simple form of saving is under way, no numbered file can be started, and 0 stands
  // for failure.
  EXPECT_EQ(document.StartSaveEx(odd), 0);
  ASSERT_TRUE(document.SavePageNumber(1) && document.EndSave());
  EXPECT_FALSE(document.EndSave());
  EXPECT_THAT(SavedFile(*single).Texts(), ElementsAre("Page 3", "Page 1"));

  EXPECT_EQ(document.StartSaveEx(odd), 1);
  EXPECT_EQ(document.StartSaveEx(even), 2);
  // Odd pages go to file 1 and even ones to file 2: 2 - 1 % 2 is 1, 2 - 2 % 2 is 2, and 2 - 3 % 2
  // is 1 again.
  for (int page = 1; page <= 3; ++page)
    EXPECT_TRUE(document.SavePageNumberEx(2 - page % 2, page));
  // Both must fail: no file 3 was started, and the second page belongs to another document.
  EXPECT_FALSE(document.SavePageNumberEx(3, 1) || document.SavePageEx(1, MakePages(1).GetPage(1)));
  // The files are ended in the opposite order to their start, so neither may depend on the other.
  ASSERT_TRUE(document.EndSaveEx(2) && document.EndSaveEx(1));
  EXPECT_THAT(SavedFile(*odd).Texts(), ElementsAre("Page 1", "Page 3"));
  EXPECT_THAT(SavedFile(*even).Texts(), ElementsAre("Page 2"));
}

TEST(Joining, TheOtherDocumentStaysAsItIs) {
  IqvDocument document = MakePages(1);
  IqvDocument other = MakePages(2);
  ASSERT_TRUE(document.Append(other));
  const auto bytes = BytesOf(OpenExample("form"));
  IqvSpanStream form(bytes);
  ASSERT_TRUE(document.Append(form));
  EXPECT_EQ(other.GetPageText(2), "Page 2\n");
  // The field has come along with its page and can be found by its name in the joined document.
  EXPECT_EQ(document.ObjectByName("name").Attribute("Value").Value(), "Ada Example");

  IqvDocument stamp;
  stamp.InitBlank();
  AddText(stamp.GetPage(1), "DRAFT", {1440, 5000, 5000, 6000});
  // The document given as argument must have no unsaved changes. In the merge below the stamp is
  // the receiver instead, and there its changes do no harm.
  EXPECT_THAT([&] { document.Merge(stamp); }, testing::ThrowsMessage<ArgumentException>(
                                                  HasSubstr("being merged has been modified")));
  // The stamp has one page and the other document two. The cyclic option uses the stamp's page
  // again, so both pages carry the word.
  ASSERT_TRUE(stamp.Merge(other, qvMergeCyclic | qvMergeOver));
  // Drops the source before anything is saved, so both results must hold what they took from it by
  // themselves.
  other = IqvDocument();
  EXPECT_THAT(SavedFile(stamp).Texts(), ElementsAre("Page 1 DRAFT", "Page 2 DRAFT"));
  EXPECT_THAT(SavedFile(document).Texts(),
              ElementsAre("Page 1", "Page 1", "Page 2", HasSubstr("Order form")));
}

TEST(Passwords, PermissionsHoldForTheUserOnly) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(1);
  ASSERT_TRUE(document.Encrypt128("owner", "user", IqvPermissions::qvEditAnnotationsAndFeilds));
  ASSERT_TRUE(document.Save(folder / "locked.pdf"));
  EXPECT_FALSE(document.Open(folder / "locked.pdf"));
  EXPECT_EQ(document.OpenError(), IqvOpenError::WrongPassword);

  ASSERT_TRUE(document.Open(folder / "locked.pdf", "user"));
  EXPECT_TRUE(document.Protected());
  // Neither may succeed: the permission covers annotations and fields, and a line is page content.
  EXPECT_FALSE(document.CanModify() || document.GetPage(1).CreateObject(qvObjectTypeLine));
  EXPECT_THAT([&] { document.SetReportState(IqvReportState::qvReportStateDesign); },
              Throws<IqvException>("Access denied"));
  EXPECT_TRUE(document.SetReportState(IqvReportState::qvReportStateAnnotate));

  // The same file with the other password: the owner isn't bound by the permissions, so what was
  // refused above now works.
  ASSERT_TRUE(document.Open(folder / "locked.pdf", "owner"));
  EXPECT_TRUE(document.CanModify() && document.GetPage(1).CreateObject(qvObjectTypeLine));
  EXPECT_TRUE(document.SetReportState(IqvReportState::qvReportStateDesign));
}

TEST(Passwords, AHostIsRefusedWhatThePermissionsForbid) {
  // These are the permission bits of the PDF standard. Each is a single bit, so several can be
  // joined in one number.
  constexpr int modify = 8, copy = 16, annotate = 32, fill = 256, assemble = 1024;
  using Work = bool (*)(IqvDocument&);
  // Each entry has a name for the failure message, the rights of which any single one is enough,
  // and the work, which returns whether it was allowed. -1 marks work that needs no right.
  const std::tuple<const char*, int, Work> works[] = {
      {"text", modify,
       [](IqvDocument& d) {
         return FindText(d.GetPage(1), "Order").Attribute("Text").SetValue("x");
       }},
      {"move", modify,
       [](IqvDocument& d) {
         return FindText(d.GetPage(1), "Order").SetCoordinates({0, 0, 9, 9});
       }},
      {"delete", modify, [](IqvDocument& d) { return FindText(d.GetPage(1), "Order").Delete(); }},
      {"layer", modify, [](IqvDocument& d) { return !d.AddLayer("L").empty(); }},
      {"title", modify, [](IqvDocument& d) { return d.Attribute("Title").SetValue("x"); }},
      {"page", modify | assemble, [](IqvDocument& d) { return d.AddPage(1); }},
      {"turn", modify | assemble,
       [](IqvDocument& d) { return d.GetPage(1).Rotate(IqvRotatePageOption::qvRotatePageLeft); }},
      {"append", modify | assemble, [](IqvDocument& d) { return d.Append(MakePages(1)); }},
      {"note", modify | annotate,
       [](IqvDocument& d) { return bool(d.GetPage(1).CreateObject(qvObjectTypeStickyNote)); }},
      {"fill", modify | annotate | fill,
       [](IqvDocument& d) { return d.ObjectByName("name").Attribute("Value").SetValue("Ada"); }},
      {"take", copy, [](IqvDocument& d) { return MakePages(1).Append(d); }},
      {"read", -1, [](IqvDocument& d) { return !d.GetPageText(1).empty(); }}};
  IqvDocument source = OpenExample("form");
  for (const int right : {0, modify, copy, annotate, fill, assemble}) {
    IqvMemoryStream stream;
    ASSERT_TRUE(source.Encrypt256("owner", "user", static_cast<IqvPermissions>(right)));
    ASSERT_TRUE(source.Save(stream));
    for (const auto& [name, needed, work] : works) {
      // A document begins where its stream stands, so the stream must be rewound for each work.
      // Opening afresh keeps one work from seeing the changes of another.
      stream.SetPosition(0);
      IqvDocument document;
      ASSERT_TRUE(document.Open(stream, "user"));
      // With fill, 256, the work "fill" needs 8 + 32 + 256 = 296, and 296 & 256 isn't 0, so it is
      // allowed. "note" needs 40, and 40 & 256 is 0, so it is refused. The test for a negative
      // number is needed for the right 0, with which no bit can match.
      EXPECT_EQ(work(document), needed < 0 || (needed & right) != 0) << name << " with " << right;
    }
  }
}

TEST(Encrypting, HasTheKeyLengthThatItsNameSays) {
  IqvDocument document = MakePages(1);
  // Saves anew at each call, so it shows the encryption that was set last.
  const auto revision = [&] { return SavedFile(document).Ask("qpdf --show-encryption {}"); };
  ASSERT_TRUE(document.Encrypt("owner", ""));
  EXPECT_THAT(revision(), HasSubstr("R = 2"));
  ASSERT_TRUE(document.Encrypt256("owner", ""));
  EXPECT_THAT(revision(), testing::AllOf(HasSubstr("R = 6"), HasSubstr("AESv3")));
  // The revision alone isn't enough: the catalog must also announce the extension that it belongs
  // to.
  EXPECT_THAT(SavedFile(document).Ask("mutool show -g {} trailer/Root/Extensions"),
              HasSubstr("/ExtensionLevel 8"));
}

}  // namespace

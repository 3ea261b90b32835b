// Signing, verifying, and what a save does to signatures.
#include <sstream>

#include "tests/managed/reopen.h"
#include "tests/managed/scripts/scripted_form.h"
#include "tests/support/http_server.h"

namespace {

// A store with Grace (RSA), Edda (elliptic, in a locked bag) and a time-stamp server.
class Signing : public testing::Test {
 protected:
  // Lays out the store as plain files below the temporary folder and points the library at it
  // through two settings. server_ is a member, so it already has its address when the body asks
  // for it. The base for a test is thus two signers and a clock whose certificate stays outside
  // the store.
  Signing() {
    std::filesystem::create_directories(folder_ / "HKCU/MY");
    // The key goes into the same PEM file as the certificate, unlocked. The mail address gives the
    // tests a second way to name this signer, next to the common name.
    Run("openssl req -x509 -newkey rsa:2048 -nodes -subj '/CN=Grace Example' -keyout grace.key "
        "-out grace.crt"
        " -addext subjectAltName=email:grace@example.org && cat grace.crt grace.key "
        ">HKCU/MY/grace.pem");
    // Shared start of the two commands that make elliptic keys. The key files come out unlocked;
    // Edda's is locked only by the pkcs12 export that follows.
    const std::string elliptic =
        "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes ";
    // Without -utf8, openssl would not read the ö and ß of the name as UTF-8, and looking for
    // "Größe" would find nobody. The pass phrase has to match FOLVANE_KEY_PASSPHRASE below.
    Run(elliptic +
        "-utf8 -subj '/CN=Edda Größe' -keyout edda.key -out edda.crt && "
        "openssl pkcs12 -export -in edda.crt -inkey edda.key -passout pass:secret -out "
        "HKCU/MY/edda.p12");
    // openssl refuses to stamp with a certificate that lacks this extended key usage, or that does
    // not mark it as critical.
    Run(elliptic +
        "-subj /CN=Clock -keyout clock.key -out clock.crt -addext "
        "extendedKeyUsage=critical,timeStamping");
    // The file names in here are relative, which works because Run changes to the folder first.
    // Only SHA-256 is listed under digests, so a query with another hash would be turned down.
    WriteFileBytes(
        folder_ / "clock.cnf",
        "[tsa]\ndefault_tsa=t\n[t]\nserial=serial\nsigner_cert=clock.crt\nsigner_key=clock.key\n"
        "signer_digest=sha256\ndefault_policy=1.2.3\ndigests=sha256\n");
    // The environment belongs to the whole process. Setting it for each test also takes back the
    // wrong phrase that FailuresSayWhyAndChangeNothing leaves behind.
    setenv("FOLVANE_KEY_PASSPHRASE", "secret", 1);
    qvFolvaneLib::OverrideSetting("Signatures", "StoreFolder", folder_.Path().string());
    qvFolvaneLib::OverrideSetting("Signatures", "TimeStampServerUrl", server_.Url("/"));
  }

  // The parentheses keep a command with several parts together, so that none of it runs if the
  // change of folder fails. The exit status is dropped: a caller has to judge by the output or by
  // the files made.
  std::string Run(const std::string& command) const {
    return RunCommand("cd " + ShellQuote(folder_.Path()) + " && (" + command + ")").output;
  }
  // Answers one request to the time-stamp server. The body starts after the blank line of the HTTP
  // header, hence the 4 for its two line ends. The query and reply files stay in the folder until
  // the next request, and a test can verify them afterwards.
  std::string Stamp(const std::string& request) const {
    WriteFileBytes(folder_ / "query", request.substr(request.find("\r\n\r\n") + 4));
    // Swaps the query for one about clock.cnf. The reply is then a genuine stamp from the right
    // clock, but for data that nobody asked about.
    if (stamps_other_data_) Run("openssl ts -query -data clock.cnf -sha256 -cert -out query");
    Run("openssl ts -reply -config clock.cnf -queryfile query -out reply");
    return MakeAnswer("200 OK", "", ReadFileText(folder_ / "reply"));
  }
  // Signs with an empty rectangle, so nothing is drawn, and writes the file. The document returned
  // is the one that was saved, which lets a test go on with it as a host would after signing.
  IqvDocument SignLetter(const std::string& name) {
    IqvDocument document = OpenExample("letter");
    EXPECT_TRUE(document.DigitalSignature("grace", "", "", "", 0, 0, 0, 0, 0));
    EXPECT_TRUE(document.Save(folder_ / name));
    return document;
  }
  // Relies on "Signature" being the name that the signing calls give to their object. In these
  // tests 1 stands for an untouched letter and 4 for one that changed after signing.
  static int ResultOf(const IqvDocument& document) {
    return document.ObjectByName("Signature").Attribute("SignatureResult").Value().ToInt();
  }
  // A file that does not open gives -1, which is none of the results expected here, so it cannot
  // pass for a verdict on a signature.
  int ResultOf(const std::string& name) const {
    IqvDocument document;
    return document.Open(folder_ / name) ? ResultOf(document) : -1;
  }

  TemporaryFolder folder_;
  // Read at each request, so a test can switch it between two signatures.
  bool stamps_other_data_ = false;
  // Declared last on purpose: the handler uses folder_ and stamps_other_data_, which therefore
  // exist before the server starts and outlive it when the fixture is taken down.
  TestServer server_{1000, [this](const std::string& request) { return Stamp(request); }};
};

// The second phrase matters as much as the first: a signature can be valid for its own bytes while
// more has been appended after them.
auto IsWhollyValid() {
  return AllOf(HasSubstr("Signature is Valid"), HasSubstr("Total document signed"));
}

// Asks other programs for their opinion, because a mistake made alike in signing and verifying
// would go unseen by the library's own check.
TEST_F(Signing, OthersAcceptEachModeWithEachKey) {
  // One signer is found by mail address, the other by a part of the common name that is not ASCII.
  for (const char* const signer : {"grace@example.org", "Größe"}) {
    for (const int mode : {0, 1, 2}) {
      SCOPED_TRACE(signer + std::to_string(mode));
      IqvDocument document = OpenExample("form");
      // One mode is tried on an encrypted file too. The readers below are given no password, so
      // the file has to open without one.
      if (mode == 1) document.Encrypt256("owner", "");
      // The mode sits above the low eight bits of the flags: mode 1 gives 0x1FF and mode 2 gives
      // 0x2FF.
      ASSERT_TRUE(document.DigitalSignature(signer, "", "", "", -1, 0, 0, 0, 0, 255 | mode << 8))
          << document.Attribute("Log").Value().ToString();
      ASSERT_TRUE(document.Save(folder_ / "a.pdf"));
      EXPECT_THAT(Run("pdfsig -nocert a.pdf"), IsWhollyValid());
      EXPECT_THAT(Run("qpdf --check a.pdf"), HasSubstr("No syntax"));
      EXPECT_EQ(ResultOf("a.pdf"), mode == 0 ? 1 : 2);
      // What follows needs a time stamp and the CAdES attributes, which are expected of modes 1
      // and 2 only.
      if (mode == 0) continue;

      const std::string file = ReadFileText(folder_ / "a.pdf");
      // "/Contents<" has ten characters, so adding 9 lands on the bracket itself. Both brackets
      // and the hex digits between them are left out, as the byte ranges of a signature leave them
      // out; one bracket too many and the digest would differ.
      const std::size_t start = file.find("/Contents<") + 9;
      WriteFileBytes(folder_ / "signed",
                     file.substr(0, start) + file.substr(file.find('>', start) + 1));
      // pdfsig -dump writes the signature to a.pdf.sig0. Both certificates are self-signed, so
      // each has to be listed as trusted itself.
      Run("pdfsig -dump a.pdf; cat grace.crt edda.crt >trusted");
      // -binary keeps openssl from converting line ends in the content, which would change the
      // digest. -cades also checks the attribute that ties the signature to the signer's
      // certificate.
      EXPECT_THAT(Run("openssl cms -verify -cades -binary -inform DER -in a.pdf.sig0 -content "
                      "signed -CAfile trusted -purpose any -out /dev/null"),
                  HasSubstr("successful"));
      // Uses the files that Stamp left from the last request, so this has to run before anything
      // else is signed with a stamp.
      EXPECT_THAT(Run("openssl ts -verify -queryfile query -in reply -CAfile clock.crt"),
                  HasSubstr("Verification: OK"));
      // Counts the object lines from the unsigned attributes to the end of the dump: one in mode
      // 1, six in mode 2.
      EXPECT_EQ(Run("openssl cms -cmsout -print -inform DER -in a.pdf.sig0 | sed -n "
                    "'/unsignedAttrs/,$p' | grep -c ' object: '"),
                mode == 1 ? "1\n" : "6\n");
    }
  }
}

// Archive files are written along two paths, at once and page by page, and a signature has to
// cover the finished file on both. The metadata is checked as well, so that signing does not cost
// the file its level.
TEST_F(Signing, HoldsInAnArchive) {
  for (const bool is_by_pages : {false, true}) {
    IqvDocument document = OpenExample("form");
    document.Attribute("PDFALevel").SetValue(3);
    ASSERT_TRUE(document.DigitalSignature("grace", "", "", "", -1, 0, 0, 0, 0));
    // Saving page by page takes the shared pointer, since the stream is needed across several
    // calls; the save in one go takes a plain reference.
    const auto stream = std::make_shared<IqvMemoryStream>();
    if (is_by_pages) {
      ASSERT_TRUE(document.StartSave(stream, IqvFileSaveOption::qvFileSavePDFA) &&
                  document.SavePageNumber(1) && document.EndSave());
    } else {
      ASSERT_TRUE(document.Save(*stream, IqvFileSaveOption::qvFileSavePDFA));
    }
    const SavedFile saved(*stream);
    EXPECT_THAT(saved.Ask("pdfsig -nocert {}"), IsWhollyValid());
    EXPECT_THAT(saved.Ask("pdfinfo -meta {}"), HasSubstr("pdfaid:part>3"));
  }
}

TEST_F(Signing, AVisibleOneSaysWhoWhyAndWhere) {
  IqvDocument document = OpenExample("letter");
  // Lies partly below the place of the signature, to show later whether its ground covers the
  // page.
  AddBox(document.GetPage(2), {6000, 6900, 8000, 7400}, IqvColor(0, 255, 0));
  // With the last two numbers of the place as width and height, it reaches from 1440 to 7200
  // across and from 5760 to 7200 down. The point (7000, 7100) is then inside both the signature
  // and the green box.
  ASSERT_TRUE(document.DigitalSignatureEx("Grace", "I agree", "tests/imaging/data/quad.png", "Oslo",
                                          2, 1440, 5760, 5760, 1440, 255, "HKCU\\\\MY", "in %Y"));
  // Between the signing call and the save, the field can still be changed. The text on the page
  // must show Bergen, not the Oslo given at first.
  document.ObjectByName("Signature").Attribute("Location").SetValue("Bergen");
  const SavedFile saved(document);
  // The pages count from 0 here, so this is page 2. "in 20" is the start of what "in %Y" gives in
  // any year of this century.
  EXPECT_THAT(
      saved.Texts()[1],
      HasSubstr("Digitally signed by Grace Example Reason: I agree Location: Bergen Date: in 20"));
  const Picture shown = saved.Show(Reader::Poppler, 2);
  EXPECT_EQ(shown.ColorAt(1700, 6200), 0x0000FF);
  EXPECT_EQ(shown.ColorAt(7000, 7100), 0x00FF00);  // the page shows through
  EXPECT_THAT(saved.Ask("pdfsig -nocert {}"), IsWhollyValid());
  // Once saved, the reason is part of what was signed, so a new one is refused.
  EXPECT_FALSE(document.ObjectByName("Signature").Attribute("Reason").SetValue("I don't"));
}

// No signing call is made: a signer's name on a field is enough for the save to sign it. The name
// matches nobody in the store and yet Edda signs, so the supplied key counts and not the name.
TEST_F(Signing, AFieldWithASignerIsSignedPageByPageWithASuppliedKey) {
  IqvDocument document = MakePages(2);
  document.Attribute("CertificationContext")
      .SetValue(
          qvFolvaneLib::MakeCertificationContext(ReadFileBytes(folder_ / "HKCU/MY/edda.p12")));
  document.GetPage(1)
      .CreateObject(qvObjectTypeSignature)
      .Attribute("SignerName")
      .SetValue("anybody");
  const auto stream = std::make_shared<IqvMemoryStream>();
  // The page with the field is saved last, out of order, so the signature cannot depend on pages
  // coming in their own sequence.
  ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(2) &&
              document.SavePageNumber(1) && document.EndSave());
  EXPECT_THAT(SavedFile(*stream).Ask("pdfsig -nocert {}"),
              AllOf(IsWhollyValid(), HasSubstr("Edda")));
  document.Attribute("CertificationContext").SetValue(IqvValue::Bytes());
}

// Reason and flags describe the field and come back from the file. The name of the store does not:
// it reads as empty after reopening.
TEST_F(Signing, FilesKeepWhatAFieldIsPreparedWithButNotTheSigner) {
  IqvDocument document = MakePages(1);
  const IqvObject field = document.GetPage(1).CreateObject(qvObjectTypeSignature, "sig");
  field.Attribute("Reason").SetValue("I agree");
  field.Attribute("Flags").SetValue(0);
  field.Attribute("StoreName").SetValue("HKCU\\MY");
  const IqvDocument reopened = ReopenWithDesign(document);
  const auto value = [&](const char* name) {
    return reopened.ObjectByName("sig").Attribute(name).Value().ToString();
  };
  EXPECT_EQ(value("Reason"), "I agree");
  EXPECT_EQ(value("Flags"), "0");
  EXPECT_EQ(value("StoreName"), "");
}

TEST_F(Signing, NoTamperedFileIsValid) {
  EXPECT_EQ(ResultOf(SignLetter("a.pdf")), 1);
  const std::string file = ReadFileText(folder_ / "a.pdf");
  // Overwrites a copy in place without changing its length, so that other offsets in the file
  // still hold and only the intended damage is tested.
  const auto changed = [&](std::size_t place, const std::string& text) {
    return std::string(file).replace(place, text.size(), text);
  };
  // "/ByteRange [ " has 13 characters, so ranges points at the first number. value_end is the
  // bracket that closes the hex value of the signature, just before the ranges.
  const std::size_t ranges = file.find("/ByteRange [ ") + 13,
                    value_end = file.find("> \n/ByteRange");
  // Index 7 is the last digit of "%PDF-1.x", a signed byte; the appended comment lies behind the
  // ranges; both give 4. Hex digits within the value are outside the ranges, so there it is the
  // signature itself that suffers. The ranges then get a negative length and an end, 4294967296 +
  // 9223372036854775807, that overflows 64 bits, and after that three numbers instead of four. The
  // last case changes the handler's name, also a signed byte, but 8 is expected before any talk of
  // changed content.
  const std::pair<std::string, int> cases[] = {
      {changed(7, "3"), 4},
      {file + "% more\n", 4},
      {changed(value_end - 100, "00FF00FF"), 2},
      {changed(ranges, "0 -1 4294967296 9223372036854775807]"), 2},
      {changed(ranges, "0 10 20                         ]"), 2},
      {changed(file.find("PPKMS"), "Other"), 8},
  };
  for (const auto& [bytes, result] : cases) {
    WriteFileBytes(folder_ / "b.pdf", bytes);
    EXPECT_EQ(ResultOf("b.pdf"), result) << &bytes - &cases[0].first;
  }
}

TEST_F(Signing, ASaveKeepsSignaturesOrSaysThatItDidNot) {
  // The same has to hold for the document that signed and for one that only opened the file, since
  // they come to the signed bytes in different ways.
  IqvDocument just_signed = SignLetter("a.pdf"), opened;
  ASSERT_TRUE(opened.Open(folder_ / "a.pdf"));
  for (IqvDocument* const document : {&just_signed, &opened}) {
    // Reading objects and drawing a page prepare much inside the document, none of which may count
    // as an edit.
    document->GetPage(1).Objects();
    document->GetCurrentPageAsImage(20);
    // A second signature is refused, and the attempt must leave no trace in the saves below.
    EXPECT_FALSE(document->DigitalSignature("Edda", "", "", "", 0, 0, 0, 0, 0));
    // Writing a value back unchanged is no edit either.
    for (const char* const name : {"PdfVersion", "Metadata"})
      document->Attribute(name).SetValue(document->Attribute(name).Value());
    // Saved twice, because the first save must not itself turn the document into a changed one.
    // The bytes are compared inside EXPECT_TRUE, so a failure does not print two whole files.
    for (int i = 0; i < 2; ++i) {
      std::ostringstream copy;
      ASSERT_TRUE(document->Save(copy));
      EXPECT_TRUE(copy.str() == ReadFileText(folder_ / "a.pdf"));
    }
    EXPECT_TRUE(document->Attribute("Errors").Value().ToObjects().empty());

    AddText(document->GetPage(1), "Added", {100, 100, 2000, 500});
    // The second save replaces the file of the first, and has to keep the edit and report the
    // signature just as well.
    ASSERT_TRUE(document->Save(folder_ / "b.pdf") && document->Save(folder_ / "b.pdf"));
    EXPECT_THAT(Run("pdftotext b.pdf -"), HasSubstr("Added"));
    EXPECT_EQ(ResultOf("b.pdf"), 4);
    // The first entry names the object concerned, so a host can tell its user which signature no
    // longer holds.
    EXPECT_EQ(document->Attribute("Errors")
                  .Value()
                  .ToObjects()
                  .at(0)
                  .Attribute("ObjectName")
                  .Value()
                  .ToString(),
              "Signature");
  }
  const std::string files = ShellQuote(folder_ / "a.pdf") + " " + ShellQuote(folder_ / "c.pdf");
  // Asking for another form means that the file is written anew, and the signed bytes cannot stay
  // as they were. The program has to say so.
  EXPECT_THAT(Folvane("save --form classic " + files).output,
              HasSubstr("Signature: the signature is not valid"));
  // Overwrites the c.pdf of the call before with one that keeps the signature. The info below
  // reads this second file, so the order of the two saves matters.
  EXPECT_EQ(Folvane("save " + files).output, "");
  EXPECT_THAT(
      Folvane("info " + ShellQuote(folder_ / "c.pdf")).output,
      HasSubstr(
          R"("signatures": [{"field": "Signature", "signer": "Grace Example", "result": 1,)"));
}

// The visible signature prints its signer's name on the page, so looking for "Grace" reaches the
// signature as well. Whoever redacts is told, and the field is gone from the file.
TEST_F(Signing, WhoRedactsHearsThatASignatureWentToo) {
  IqvDocument document = OpenExample("letter");
  ASSERT_TRUE(document.DigitalSignatureEx("Grace", "", "", "", 1, 1440, 5760, 5760, 1440, 255,
                                          "HKCU\\\\MY", ""));
  ASSERT_TRUE(document.Save(folder_ / "a.pdf"));
  EXPECT_THAT(Folvane("redact " + ShellQuote(folder_ / "a.pdf") + " " +
                      ShellQuote(folder_ / "b.pdf") + " Grace")
                  .output,
              HasSubstr("Signature: the signature went"));
  EXPECT_THAT(Run("pdfsig b.pdf"), HasSubstr("does not contain any signatures"));
}

TEST_F(Signing, AnInvisibleSignatureStaysInTheCornerThatIsRedacted) {
  SignLetter("a.pdf");
  IqvDocument document;
  // The area starts in the corner where the empty rectangle of the signature lies. Having no size,
  // the field shows nothing to remove, so it stays; only its presence is checked, not that it is
  // valid.
  ASSERT_TRUE(document.Open(folder_ / "a.pdf") && document.Redact(0, 0, 20000, 20000) &&
              document.Save(folder_ / "b.pdf"));
  EXPECT_THAT(Run("pdfsig b.pdf"), HasSubstr("Signature #1"));
}

TEST_F(Signing, ACopyOfACutOffFileOpensElsewhere) {
  SignLetter("a.pdf");
  const std::string file = ReadFileText(folder_ / "a.pdf");
  // Without its last "startxref" the file no longer says where its table of objects is, and
  // opening has to find them by other means. A plain copy of these bytes would pass the damage on,
  // so the save writes the file anew and the signature reads as changed.
  WriteFileBytes(folder_ / "b.pdf", file.substr(0, file.rfind("startxref")));
  IqvDocument document;
  ASSERT_TRUE(document.Open(folder_ / "b.pdf") && document.Save(folder_ / "c.pdf"));
  EXPECT_THAT(Run("pdftotext c.pdf -"), HasSubstr("Price"));
  EXPECT_EQ(ResultOf("c.pdf"), 4);
}

// A save may hand out the signed bytes only if nothing was edited. Too eager, and an edit is lost
// without a word; too careful, and a signature breaks for nothing. Each case below expects 4 for a
// real edit and 1 for none.
TEST_F(Signing, NoEditIsLostToTheSignedBytes) {
  IqvDocument document = OpenExample("form");
  WriteFileBytes(folder_ / "invoice.xml", "<sum/>");
  const IqvObject made = document.CreateObjectEx(qvObjectTypeAttachment, "invoice", 0, 0);
  ASSERT_TRUE(made.Attribute("ReadFromFile").SetValue((folder_ / "invoice.xml").string()));
  ASSERT_TRUE(document.DigitalSignature("grace", "", "", "", 0, 0, 0, 0, 0));
  ASSERT_TRUE(document.Save(folder_ / "a.pdf"));

  // Opens the signed file afresh before the work, so no edit or undo step carries over from the
  // case before.
  const auto result_after = [&](const std::function<void()>& work) {
    EXPECT_TRUE(document.Open(folder_ / "a.pdf"));
    work();
    EXPECT_TRUE(document.Save(folder_ / "b.pdf"));
    return ResultOf("b.pdf");
  };
  // The second title is read from the document while the list is built, so it equals the one in
  // the file. "no date" cannot be taken as a date, and PrintAsImage is expected to leave the file
  // as it is.
  const std::tuple<const char*, IqvValue, int> settings[] = {
      {"Title", "Other", 4}, {"Title", document.Title(), 1}, {"DocumentLanguage", "nb", 4},
      {"PageMode", 4, 4},    {"CreationDate", "no date", 1}, {"PrintAsImage", true, 1}};
  for (const auto& [name, value, result] : settings)
    EXPECT_EQ(result_after([&] { document.Attribute(name).SetValue(value); }), result) << name;
  EXPECT_EQ(result_after([&] { document.LockAllObjects(true); }), 4);
  // Hosts fill a form from a table, whatever it has.
  const auto write_back = [&] {
    for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects())
      EXPECT_TRUE(field.Attribute("Value").SetValue(field.Attribute("Value").Value()));
  };
  EXPECT_EQ(result_after(write_back), 1);
  // What an undo has taken back is no edit, but what has no undo stays one.
  const auto change_and_undo = [&](const char* title) {
    const IqvObject pieces = document.ObjectByName("pieces");
    pieces.Attribute("Value").SetValue("9");
    if (title) document.Attribute("Title").SetValue(title);
    pieces.Delete();
    EXPECT_TRUE(document.Undo() && document.Undo());
  };
  EXPECT_EQ(result_after([&] { change_and_undo(nullptr); }), 1);
  EXPECT_EQ(result_after([&] { change_and_undo("Other"); }), 4);
  // The same question for work on whole pages. Duplicating first makes sure that there is a second
  // page to move to.
  const auto undo_all = [&](const char* title) {
    const IqvObject text = AddText(document.GetPage(1), "new", {1000, 1000, 3000, 2000});
    EXPECT_TRUE(document.DuplicatePage(1) && document.MovePages(1, 1, 2) &&
                document.RotatePage(1, IqvRotatePageOption::qvRotatePageLeft) &&
                document.ScalePageContents(1, 70, IqvScalePageOption::qvScalePageCenter) &&
                document.DeletePage(1) && document.AddPage(0));
    if (title) document.Attribute("Title").SetValue(title);
    while (document.UndoLevels() > 0)
      EXPECT_TRUE(document.Undo());
  };
  EXPECT_EQ(result_after([&] { undo_all(nullptr); }), 1);
  EXPECT_EQ(result_after([&] { undo_all("Other"); }), 4);
  // Kinds of edits that come in by different routes: a field's value, page numbers put on by the
  // document, a cell reached through its table, and a turned page.
  const std::function<void()> edits[] = {
      [&] { document.ObjectByName("pieces").Attribute("Value").SetValue("8"); },
      [&] {
        document.SetPageNumbering(IqvPageNumbersPosition::qvPageNumbersPositionTopLeft,
                                  "Helvetica,9", 500, 500, 0, 1, "#page");
      },
      [&] {
        document.GetPage(1).CreateObject(qvObjectTypeTable, "table");
        document.ObjectByName("table.Cells[1,1]").Attribute("Text").SetValue("new");
      },
      // Another state is no edit.
      [&] {
        // The switch to design and back must neither hide the turn from the save nor drop its undo
        // step.
        document.RotatePage(1, IqvRotatePageOption::qvRotatePageLeft);
        document.SetReportState(IqvReportState::qvReportStateDesign);
        document.SetReportState(IqvReportState::qvReportStateRun);
      }};
  // Every edit runs twice from the signed file: left standing it gives 4, fully undone it gives 1.
  for (const std::function<void()>& edit : edits) {
    const auto edit_and_undo = [&] {
      edit();
      // Without this check, an edit that recorded no undo would skip the loop below unnoticed.
      EXPECT_GT(document.UndoLevels(), 0);
      while (document.UndoLevels() > 0)
        EXPECT_TRUE(document.Undo());
    };
    EXPECT_EQ(result_after(edit), 4) << &edit - edits;
    EXPECT_EQ(result_after(edit_and_undo), 1) << &edit - edits;
  }
  // One redo brings back the value "9", the step that was undone last, so the document differs
  // from the signed file again.
  const auto redo = [&] {
    change_and_undo(nullptr);
    EXPECT_TRUE(document.Redo());
  };
  EXPECT_EQ(result_after(redo), 4);
  // Setting this attribute writes the attachment to the folder at once. It reads from the document
  // and changes nothing in it. The file is named after the object, "invoice", and not after
  // invoice.xml.
  const auto take_invoice = [&] {
    const IqvObject invoice = document.Attribute("Attachments").Value().ToObjects().at(0);
    invoice.Attribute("SaveToFolder").SetValue(folder_.Path().string());
  };
  EXPECT_EQ(result_after(take_invoice), 1);
  EXPECT_EQ(ReadFileText(folder_ / "invoice"), "<sum/>");
}

TEST_F(Signing, WhatADocumentDoesToItselfIsNoChange) {
  const std::string writes = ScriptAction("getField('a').value += 'x'");
  // The form writes to its own field when it opens, when page 2 is shown, before and after saving
  // (WS, DS) and before printing (WP). None of it comes from the user.
  ScriptedForm form(
      {.fields = {{"a"}},
       .script = "getField('a').value += 'o'",
       .pages = {"", "/AA << /O " + writes + " >>"},
       .catalog_keys = "/AA << /WS " + writes + " /DS " + writes + " /WP " + writes + " >>"});
  ASSERT_TRUE(form.document.DigitalSignature("grace", "", "", "", 0, 0, 0, 0, 0));
  ASSERT_TRUE(form.document.Save(folder_ / "a.pdf"));
  IqvDocument document;
  ASSERT_TRUE(document.Open(folder_ / "a.pdf"));
  // Fires the action of page 2; printing and saving below fire those of the catalog.
  document.SetCurrentPageNumber(2);
  document.SetPrintFileName(folder_ / "printed.pdf");
  ASSERT_TRUE(document.Print() && document.Save(folder_ / "b.pdf"));
  EXPECT_EQ(ResultOf("b.pdf"), 1);

  // A value set from outside is an edit, even in a field that scripts have been writing to. Only a
  // part of the text is matched, as the script that runs before a save may add its "x".
  document.ObjectByName("a").Attribute("Value").SetValue("mine");
  document.SetCurrentPageNumber(1);
  ASSERT_TRUE(document.Save(folder_ / "b.pdf"));
  EXPECT_THAT(Run("pdftotext b.pdf -"), HasSubstr("mine"));
}

TEST_F(Signing, FailuresSayWhyAndChangeNothing) {
  // Puts the clock's certificate into the store without its key, for the case that asks for a
  // private key.
  Run("cp clock.crt HKCU/MY/clock.pem");
  setenv("FOLVANE_KEY_PASSPHRASE", "wrong", 1);
  stamps_other_data_ = true;
  const struct {
    const char *signer, *store;
    int flags;
    const char* reason;
  } cases[] = {{"", "", 0, "No signer"},
               {"Edda", "", 0, "pass phrase"},
               {"Clock", "", 0, "no private key"},
               {"Grace", "../HKCU/MY", 0, "no name of a store"},
               {"Grace", "", 0x100, "stamped other data"}};
  // The log has to give the reason without repeating the pass phrase, which is "wrong" here.
  // Afterwards the document counts as unmodified and has no field left over from the attempt.
  for (const auto& [signer, store, flags, reason] : cases) {
    IqvDocument document = OpenExample("letter");
    EXPECT_FALSE(document.DigitalSignatureEx(signer, "", "", "", 0, 0, 0, 0, 0, flags, store, ""));
    EXPECT_THAT(document.Attribute("Log").Value().ToString(),
                AllOf(HasSubstr(reason), Not(HasSubstr("wrong"))));
    EXPECT_FALSE(document.Modified() || document.ObjectByName("Signature"));
  }

  stamps_other_data_ = false;
  IqvDocument document = OpenExample("letter");
  // Signing succeeds while the server still runs. The stamp for the file itself is fetched when
  // saving, so a server that stops in between makes the save fail, and no half-made file may
  // remain.
  ASSERT_TRUE(document.DigitalSignature("Grace", "", "", "", 0, 0, 0, 0, 0, 0x100));
  server_.Stop();
  EXPECT_FALSE(document.Save(folder_ / "a.pdf"));
  EXPECT_THAT(document.Attribute("Log").Value().ToString(), HasSubstr("time-stamp server failed"));
  EXPECT_FALSE(std::filesystem::exists(folder_ / "a.pdf"));
}

TEST_F(Signing, TheProgramSignsAndKeepsTheDescriptionOfAForm) {
  // The path is empty where the corpus is not at hand; the example form then stands in, and the
  // last check expects no XFA entry.
  const auto with_xfa = CorpusFile("forms/irs-1040.pdf");
  std::filesystem::rename(folder_ / "HKCU", folder_ / "moved");
  // The program runs with a configuration of its own. It does not see the settings overridden in
  // this process, so the store moves to where it looks below XDG_CONFIG_HOME, and the server's
  // address goes on the command line.
  Run("mkdir -p folvane/certificates && mv moved folvane/certificates/HKCU");
  setenv("XDG_CONFIG_HOME", folder_.Path().c_str(), 1);
  const std::string files = ShellQuote(with_xfa.empty() ? "examples/form.pdf" : with_xfa) + " " +
                            ShellQuote(folder_ / "a.pdf");
  EXPECT_THAT(Folvane("sign --certificate Nobody " + files).output,
              HasSubstr("no such certificate"));
  // The blank inside Url("/ ") separates the address from the file names.
  EXPECT_EQ(Folvane("sign --certificate Grace --mode 1 --set TimeStampServerUrl=" +
                    server_.Url("/ ") + files)
                .status,
            0);
  EXPECT_THAT(Run("pdfsig -nocert a.pdf"), IsWhollyValid());
  // --qdf unpacks the file so that grep can see the key, and -a makes grep treat the result as
  // text.
  EXPECT_EQ(Run("qpdf --qdf a.pdf - | grep -ac /XFA"), with_xfa.empty() ? "0\n" : "1\n");
}

// Needs no store or server, hence no fixture. The numbers are compared as they appear in the
// program's JSON output.
TEST(Signatures, OfOtherProgramsAreVerified) {
  if (CorpusFile("signed").empty()) GTEST_SKIP() << "no corpus here";
  for (const auto& [name, result] : {std::pair("intact", "1"),
                                     {"byte-changed", "4"},
                                     {"value-damaged", "2"},
                                     {"wider-gap", "2"}}) {
    EXPECT_THAT(
        Folvane("info " + ShellQuote(CorpusFile("signed/sha1-" + std::string(name) + ".pdf")))
            .output,
        HasSubstr("\"result\": " + std::string(result)))
        << name;
  }
}

}  // namespace

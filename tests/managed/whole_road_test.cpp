// One document goes the whole way: what each step leaves is what the next one must cope with.
#include "tests/managed/host.h"

namespace {

// The entry and the total that a script made of it are there, the redacted word is not.
auto IsTheFinishedOrder() {
  // The name is typed in and 139.93 is the total once 7 pieces are entered, so both show that the
  // form was filled and its script has run. "Order" shows that the redaction took no more than its
  // word.
  return AllOf(HasSubstr("Grace"), HasSubstr("139.93"), HasSubstr("Order"),
               Not(HasSubstr("Colour")));
}

class WholeRoad : public testing::Test {
 protected:
  std::string Run(const std::string& command) const {
    // The brackets keep a command with several parts behind the "&&", so no part of it runs
    // outside the folder. Only the output comes back, so a command that fails shows up as missing
    // text.
    return RunCommand("cd " + ShellQuote(folder_.Path()) + " && (" + command + ")").output;
  }
  std::string TextAsWeOpenIt(const std::string& name) const {
    IqvDocument document;
    EXPECT_TRUE(document.Open(folder_ / name)) << document.OpenErrorText();
    return document.GetPageText(1);
  }

  TemporaryFolder folder_;
};

TEST_F(WholeRoad, AFormIsFilledRedactedExportedSignedAndPrinted) {
  IqvDocument document = OpenExample("form");
  ASSERT_TRUE(document.ObjectByName("name").Attribute("EnteredValue").SetValue("Grace Example"));
  // The field refuses what is not a number. The valid entry after it must still be accepted.
  EXPECT_FALSE(document.ObjectByName("pieces").Attribute("EnteredValue").SetValue("many"));
  ASSERT_TRUE(document.ObjectByName("pieces").Attribute("EnteredValue").SetValue("7"));
  // The search also sets LastMatch, which the redaction takes its rectangles from, so it has to
  // come first and succeed.
  ASSERT_NE(document.ReachText(IqvReachTextOption::qvReachTextOptionStart, "Colour"), "");
  ASSERT_TRUE(document.Redact(document.LastMatch().rectangles));

  // All exports are made from the filled and redacted document, so a word that was merely covered
  // would turn up again in one of them.
  EXPECT_TRUE(document.ExportToDOCX(folder_ / "a.docx"));
  EXPECT_TRUE(document.ExportToXPS(folder_ / "a.xps"));
  EXPECT_TRUE(document.ExportToRTF(folder_ / "a.rtf"));
  EXPECT_TRUE(document.ExportToRTF(folder_ / "a.txt", IqvRtfExportOption::qvRtfExportOptionText));
  EXPECT_TRUE(document.ExportToHTML(folder_ / "classic.html",
                                    IqvHtmlExportOption::qvHtmlExportOptionSinglePage));
  EXPECT_TRUE(document.ExportToHTML5(folder_ / "a.html"));
  EXPECT_TRUE(document.ExportToExcel(folder_ / "a.xls"));
  EXPECT_TRUE(document.ExportToTiff(folder_ / "a.tif", 150, 0));
  EXPECT_TRUE(document.ExportToJPeg(folder_ / "a.jpg", 150, 9));
  // Other programs read the exports, so a mistake that our own writing and reading share can't
  // hide. Each command prints plain text, and one matcher serves them all.
  for (const char* const reader :
       {"unzip -p a.docx word/document.xml | sed 's/<[^>]*>//g'", "mutool draw -q -F txt a.xps",
        "cat a.txt", "iconv -f UTF-16 -t UTF-8 classic.html", "cat a.html",
        "/usr/bin/python3 -c \"import xlrd; "
        "print(xlrd.open_workbook('a.xls').sheet_by_index(0)._cell_values)\""}) {
    EXPECT_THAT(Run(reader), IsTheFinishedOrder()) << reader;
  }
  // Pictures have no text to search, so they are put on a blank page of the same size and read by
  // OCR. Only the large claim is checked: "Order" is legible and the redacted word is not.
  for (const char* const name : {"a.tif", "a.jpg"}) {
    IqvDocument scan;
    scan.InitBlank();
    const IqvObject picture = scan.GetPage(1).CreateObject(qvObjectTypePicture);
    ASSERT_TRUE(picture.Attribute("FileName").SetValue((folder_ / name).string()));
    picture.SetCoordinates({0, 0, document.PageWidth(), document.PageLength()});
    ASSERT_TRUE(scan.OCRPageRange(1, 1));
    EXPECT_THAT(scan.GetPageText(1), AllOf(HasSubstr("Order"), Not(HasSubstr("Colour")))) << name;
  }
  EXPECT_THAT(TextAsWeOpenIt("a.xps"), IsTheFinishedOrder());
  EXPECT_THAT(TextAsWeOpenIt("a.rtf"), IsTheFinishedOrder());

  // Makes a key without a password and a certificate signed by itself, and joins both into the one
  // file that the signing context is made from.
  Run("openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=Grace -keyout key -out crt; cat crt key "
      ">pem");
  ASSERT_TRUE(
      document.Attribute("CertificationContext")
          .SetValue(qvFolvaneLib::MakeCertificationContext(ReadFileBytes(folder_ / "pem"))));
  ASSERT_TRUE(document.DigitalSignature("Grace", "Ordered", "", "", 0, 0, 0, 0, 0));
  ASSERT_TRUE(document.Save(folder_ / "signed.pdf"));
  // The context is needed until the file is saved, and is taken away after that.
  document.Attribute("CertificationContext").SetValue(IqvValue::Bytes());
  // The certificate is not checked, as nobody vouches for it. The second phrase means that the
  // signature covers the whole file, so nothing was written behind it.
  EXPECT_THAT(Run("pdfsig -nocert signed.pdf"),
              AllOf(HasSubstr("Signature is Valid"), HasSubstr("Total document signed")));

  IqvDocument received;
  ASSERT_TRUE(received.Open(folder_ / "signed.pdf"));
  // Printing goes into a file, so that the sheets can be read like the exports.
  received.SetPrintFileName(folder_ / "sheets.pdf");
  ASSERT_TRUE(received.Print()) << received.PrintErrorText();
  EXPECT_THAT(Run("pdftotext sheets.pdf -"), IsTheFinishedOrder());
}

TEST_F(WholeRoad, EveryFormatThatOpensCanBeAppended) {
  ASSERT_TRUE(MakePages(1).ExportToXPS(folder_ / "a.xps"));
  WriteFileBytes(folder_ / "a.ps",
                 "%!\n/Helvetica 12 selectfont 72 700 moveto (A job) show showpage");
  WriteFileBytes(folder_ / "a.rtf", "{\\rtf1 A letter\\par}");
  IqvDocument document = MakePages(1);
  for (const char* const name : {"a.xps", "a.ps", "a.rtf"}) {
    // A stream has no file name, so the format has to be recognised from the bytes alone.
    IqvMemoryStream stream(ReadFileBytes(folder_ / name));
    EXPECT_TRUE(document.Append(stream)) << name;
    IqvDocument other;
    // The same file again, this time opened as a document first. It is appended only if it could
    // be opened.
    EXPECT_TRUE(other.Open(folder_ / name) && document.Append(other)) << name;
  }
  // The document's own page comes first, then two pages for each format, in the order of the loop:
  // 1 + 3 * 2 = 7.
  EXPECT_THAT(SavedFile(document).Texts(),
              ElementsAre("Page 1", "Page 1", "Page 1", "A job", "A job", "A letter", "A letter"));
}

}  // namespace

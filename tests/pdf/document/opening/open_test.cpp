/*
 * Checks what opening makes of PDF files that are sound, damaged, updated or no PDF at all. Many
 * of the files are built as text from the two pages of TwoPages, then changed by Replace or
 * extended by Update and Row, which work out the byte positions. OpenedPDF holds the result of
 * opening, and Describe turns the pages into one line that can be compared with that of the sound
 * file. Further tests compare page sizes with pdfinfo, limit the time spent on a chain of tables,
 * and hand over a document object by object.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <ctime>
#include <functional>

#include "core/filters/filters.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/warnings.h"
#include "platform/system/settings.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

namespace fs = std::filesystem;

namespace {

// Size and content of each page: "100x50 one; 50x100 two; "
std::string Describe(qvPDFDocument& document) {
  // Sizes are rounded to whole points, and a page without content still leaves its mark, as in
  // "9x9 ; ".
  std::string text;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    qvPDFPage& page = *document.GetPagePtr(i);
    const qvPDFPage::Size size = page.GetShownSize();
    const Bytes content = page.GetContent();
    text += std::to_string(std::lround(size.width)) + 'x' +
            std::to_string(std::lround(size.height)) + ' ' +
            std::string(content.begin(), content.end()) + "; ";
  }
  return text;
}

// The last occurrence is changed, so /Length 3 means the second of the two streams. If the part is
// missing, ASSERT_NE leaves just this function and the test goes on with the text unchanged.
void Replace(std::string& text, std::string_view old_part, std::string_view new_part) {
  const std::size_t place = text.rfind(old_part);
  ASSERT_NE(place, text.npos) << old_part;
  text.replace(place, old_part.size(), new_part);
}

// ---- Sound files -----------------------------------------------------------------------

TEST(Open, SeesTheSamePagesAsAnotherReader) {
  const fs::path corpus = CorpusFile("");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  int opened = 0;
  for (const auto& entry : fs::recursive_directory_iterator(corpus)) {
    if (entry.path().extension() != ".pdf") continue;
    SCOPED_TRACE(entry.path());
    OpenedPDF pdf(entry.path());
    if (pdf.result == PDFOpenResult::UnsupportedEncryption ||
        pdf.result == PDFOpenResult::WrongPassword)
      continue;
    ASSERT_EQ(pdf.result, PDFOpenResult::Opened);
    ++opened;
    const std::string info =
        RunCommand("pdfinfo -f 1 -l 9999 " + ShellQuote(entry.path()) + " 2>/dev/null").output;
    if (info.find(" size:  0 x 0") != info.npos) continue;  // it gave up, we didn't
    std::size_t pages = 0;
    std::size_t place = 0;
    while ((place = info.find(" size: ", place)) != info.npos) {
      double width = 0;
      double height = 0;
      int rotation = 0;
      // exchange hands back the place just found and moves place past the seven characters of the
      // pattern, so that the next search goes on behind it.
      const char* const text = info.c_str() + std::exchange(place, place + 7);
      if (std::sscanf(text, " size: %lf x %lf", &width, &height) != 2) continue;  // of the file
      // The first rot behind a size belongs to the same page. pdfinfo gives the size before
      // turning and GetShownSize the one after, so 90 and 270 degrees swap the sides.
      ASSERT_EQ(std::sscanf(std::strstr(text, " rot: "), " rot: %d", &rotation), 1);
      if (rotation % 180) std::swap(width, height);
      ASSERT_LT(pages, pdf.GetPageCount());
      const qvPDFPage::Size size = pdf.GetPagePtr(pages++)->GetShownSize();
      EXPECT_NEAR(size.width, width, 0.01);
      EXPECT_NEAR(size.height, height, 0.01);
    }
    EXPECT_EQ(pages, pdf.GetPageCount());
  }
  EXPECT_GT(opened, 40);
}

// ---- Damaged files ---------------------------------------------------------------------

const std::vector<std::string>& TwoPages() {
  // The place in the list gives the object number, beginning with 1, so the streams are 5 and 6,
  // and the table has seven rows with number 0. Both pages take 100x50 from their parent, but
  // Rotate 90 makes the second 50x100.
  static const std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R>>",
      "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 100 50]>>",
      "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
      "<</Type/Page/Parent 2 0 R/Contents[6 0 R]/Rotate 90>>",
      MakeStream("one"),
      MakeStream("two"),
  };
  return objects;
}
constexpr const char* two_pages = "100x50 one; 50x100 two; ";

struct Damage {
  const char* name;
  std::function<void(std::string&)> make;
  // The exact warnings expected, apart from NoResources; 0 means that the damage is passed over in
  // silence.
  std::uint32_t warnings;
};

TEST(Open, GetsOverDamage) {
  const std::uint32_t repaired = PDFWarning::SomethingRepaired;
  const Damage damages[] = {
      {"none", [](std::string&) {}, 0},
      {"bytes before the header", [](std::string& pdf) { pdf.insert(0, 200, 'x'); },
       PDFDocumentWarning::HeaderNotAtStart},
      {"no header", [](std::string& pdf) { pdf[1] = 'x'; }, PDFDocumentWarning::HeaderNotAtStart},
      {"a header far behind the start", [](std::string& pdf) { pdf.insert(0, 2000, ' '); },
       PDFDocumentWarning::HeaderNotAtStart | repaired},
      {"bytes behind the end", [](std::string& pdf) { pdf.append(20, 'x'); },
       PDFDocumentWarning::BytesBehindEnd},
      {"zeros behind the end", [](std::string& pdf) { pdf.append(5000, '\0'); }, 0},
      {"startxref leads into an object",
       [](std::string& pdf) { Replace(pdf, "startxref\n", "startxref\n3"); }, repaired},
      {"cut off in the table", [](std::string& pdf) { pdf.resize(pdf.rfind("xref\n0") + 30); },
       repaired},
      {"all positions wrong",
       [](std::string& pdf) { pdf.insert(pdf.find("1 0 obj"), "% a line more\n"); }, repaired},
      {"one position wrong",
       [](std::string& pdf) { Replace(pdf, "5 0 obj", "% a comment more\n5 0 obj"); }, repaired},
      {"a table that begins with 1",
       [](std::string& pdf) { Replace(pdf, "xref\n0 7", "xref\n1 7"); }, 0},
      {"more rows than announced", [](std::string& pdf) { Replace(pdf, "xref\n0 7", "xref\n0 4"); },
       0},
      {"fewer rows than announced",
       [](std::string& pdf) { Replace(pdf, "xref\n0 7", "xref\n0 9"); }, 0},
      {"a section before the first",
       [](std::string& pdf) { Replace(pdf, "/Root", "/Prev 0/Root"); }, 0},
      {"a section before itself",
       [](std::string& pdf) {
         // The trailer stands behind the table, so the added key doesn't move the position it
         // names. The 0 in the pattern keeps the search from matching the end of startxref.
         Replace(pdf, "/Root", "/Prev " + std::to_string(pdf.rfind("xref\n0")) + "/Root");
       },
       0},
      {"no table, and words run together",
       [](std::string& pdf) {
         pdf.resize(pdf.rfind("xref\n0"));
         Replace(pdf, "endobj\n4 0 obj", "endobj4 0 obj");
       },
       repaired},
      {"no table, and a string without an end",
       [](std::string& pdf) {
         pdf.resize(pdf.rfind("xref\n0"));
         // Nothing closes the string, so a reader that takes it at its word would swallow objects
         // 5 and 6 and show two pages without content.
         Replace(pdf, "5 0 obj", "7 0 obj\n(" + std::string(5000, 'x') + "\nendobj\n5 0 obj");
       },
       repaired},
      {"a wrong length", [](std::string& pdf) { Replace(pdf, "/Length 3", "/Length 9"); },
       repaired},
  };
  for (const Damage& damage : damages) {
    SCOPED_TRACE(damage.name);
    std::string text = MakePDF(TwoPages());
    damage.make(text);
    OpenedPDF pdf(text);
    EXPECT_EQ(pdf.result, PDFOpenResult::Opened);
    EXPECT_EQ(Describe(pdf), two_pages);
    // NoResources is masked out because the pages of TwoPages have no Resources.
    EXPECT_EQ(pdf.GetWarningLevel() & ~PDFDocumentWarning::NoResources, damage.warnings);
  }
}

TEST(Open, RepairsFilesWithObjectStreams) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "plain.pdf", MakePDF(TwoPages()));
  ASSERT_EQ(RunCommand("qpdf --object-streams=generate " + ShellQuote(folder / "plain.pdf") + " " +
                       ShellQuote(folder / "packed.pdf"))
                .status,
            0);
  std::string text = ReadFileText(folder / "packed.pdf");
  // Describe wants an lvalue, which a temporary isn't; the dereferenced pointer is one, and the
  // document lives until the statement ends. The sound file goes first, so that a failure below
  // points to the damage.
  EXPECT_EQ(Describe(*std::make_unique<OpenedPDF>(text)), two_pages);
  Replace(text, "startxref\n", "startxref\n9");
  EXPECT_EQ(Describe(*std::make_unique<OpenedPDF>(text)), two_pages);
}

// The objects of a PDF file inside this one must not take the place of its own.
TEST(Open, RepairPassesOverEmbeddedFiles) {
  std::vector<std::string> objects = TwoPages();
  // The inner file uses the numbers 1 and 2 again and stands behind the outer objects, where a
  // repair that takes the latest object of a number would prefer it.
  objects.push_back(MakeStream(MakePDF({"<</Type/Catalog/Pages 9 0 R>>", "<</Kids[]>>"})));
  std::string text = MakePDF(objects);
  text.resize(text.rfind("xref\n0"));
  OpenedPDF pdf(text);
  EXPECT_EQ(Describe(pdf), two_pages);
}

// ---- Files that were changed -----------------------------------------------------------

// Adds a section to a file, with objects behind its old end.
std::string Update(std::string text, const std::string& objects, const std::string& rows,
                   const std::string& keys = "") {
  // What follows the ten characters of startxref and its newline is taken up to the end of the
  // text. An %%EOF line that comes along is a comment to the parser and does no harm in the
  // trailer.
  const std::string prev = text.substr(text.rfind("startxref\n") + 10);
  text += objects;
  // The new table begins behind the new objects, while these begin at the old end of the text;
  // callers therefore give Row the size before the update.
  const std::string position = std::to_string(text.size());
  return text + "xref\n" + rows + "trailer\n<</Size 9/Root 1 0 R/Prev " + prev + keys +
         ">>\nstartxref\n" + position + "\n";
}

// A row has 20 bytes: 45 becomes 0000000045, ten digits, and end adds the other ten. An offset of
// more than ten digits would make the subtraction wrap around.
std::string Row(std::size_t offset, const char* end = " 00000 n \n") {
  const std::string digits = std::to_string(offset);
  return std::string(10 - digits.size(), '0') + digits + end;
}

TEST(Open, TakesTheNewestObjects) {
  const std::string text = MakePDF(TwoPages());
  OpenedPDF changed(Update(text, "5 0 obj\n" + MakeStream("new") + "\nendobj\n",
                           "5 2\n" + Row(text.size()) + Row(0, " 00001 f \n")));
  EXPECT_EQ(Describe(changed), "100x50 new; 50x100 ; ");  // number 6 was deleted
  // An update that was cut off, and begins in the last line of the file.
  OpenedPDF cut_off(text.substr(0, text.rfind("%%EOF") + 5) + "5 0 obj\n" + MakeStream("new") +
                    "\nendobj\n7 0 obj\n" + std::string(9000, '0'));
  EXPECT_EQ(Describe(cut_off), "100x50 new; 50x100 two; ");
}

// A table that calls an object free, for readers that don't know the stream beside it.
TEST(Open, ReadsHybridFiles) {
  const std::string text = MakePDF(TwoPages());
  const std::string object = "5 0 obj\n" + MakeStream("new") + "\nendobj\n";
  const std::size_t stream = text.size() + object.size();
  // W[1 2 0] asks for one byte of type and two of position, the high one first: 700 is written as
  // 2 and 188. This holds while the text is shorter than 65536 bytes.
  const std::string offset{static_cast<char>(text.size() >> 8), static_cast<char>(text.size())};
  const std::string key = "/XRefStm " + std::to_string(stream);
  std::string hybrid =
      Update(text,
             object + "8 0 obj\n" +
                 MakeStream("\1" + offset, "/Type/XRef/Size 9/W[1 2 0]/Index[5 1]") + "\nendobj\n",
             "5 1\n" + Row(0, " 65535 f \n"), key);
  OpenedPDF pdf(hybrid);
  EXPECT_EQ(Describe(pdf), "100x50 new; 50x100 two; ");
  EXPECT_EQ(pdf.GetWarningLevel() & PDFDocumentWarning::IsHybrid, PDFDocumentWarning::IsHybrid);

  // Who updates the file copies the key, and the stream still tells of the old object.
  for (const char* const content : {"newer", "newest"}) {
    const std::size_t offset_of_update = hybrid.size();
    hybrid = Update(hybrid, "5 0 obj\n" + MakeStream(content) + "\nendobj\n",
                    "5 1\n" + Row(offset_of_update), key);
  }
  // This section says nothing of number 5 but brings the stream along, so the row from the section
  // before has to win over the stream's older position.
  hybrid = Update(hybrid, "", "0 1\n" + Row(0, " 65535 f \n"), key);
  EXPECT_EQ(Describe(*std::make_unique<OpenedPDF>(hybrid)), "100x50 newest; 50x100 two; ");
}

// ---- Files that are none ---------------------------------------------------------------

TEST(Open, TellsWhatIsWrong) {
  // The types are spelled out because a bare literal would fit both constructors, the one for a
  // text and the one for a file.
  EXPECT_EQ(OpenedPDF(fs::path("no such file")).result, PDFOpenResult::CannotRead);
  EXPECT_EQ(OpenedPDF(std::string()).result, PDFOpenResult::NotPDF);
  EXPECT_EQ(OpenedPDF(std::string("%!PS-Adobe-3.0\nshowpage\n%%EOF\n")).result,
            PDFOpenResult::NotPDF);
  EXPECT_EQ(OpenedPDF(std::string("%PDF-1.4\nnothing else")).result, PDFOpenResult::Damaged);
  OpenedPDF wrong_root(MakePDF({"<</Type/Pages/Kids[]/Count 0>>"}));
  EXPECT_EQ(wrong_root.result, PDFOpenResult::Damaged);
  EXPECT_EQ(wrong_root.GetPageCount(), 1u);  // hosts always find one
}

// Each section of the chain is small, packed twice, and holds a million rows.
TEST(Open, EndsAChainOfHugeTables) {
  // 8 MiB of zeros, at the 8 bytes a row of W[1 4 3], make 1048576 rows, the announced Size. Their
  // type 0 marks free objects, so the tables lead to no page. Unpacking the whole chain would mean
  // 300 times 8 MiB.
  const Bytes rows = qvFlateEncodeBuffer(qvFlateEncodeBuffer(Bytes(8 << 20)));
  const std::string data(rows.begin(), rows.end());
  std::string text =
      "%PDF-1.5\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
      "2 0 obj\n<</Type/Pages/Count 1/Kids[3 0 R]>>\nendobj\n"
      "3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>\nendobj\n";
  std::string prev, place;
  for (int i = 0; i < 300; ++i) {
    place = std::to_string(text.size());
    text += std::to_string(i + 4) + " 0 obj\n" +
            MakeStream(data, "/Type/XRef/W[1 4 3]/Size 1048576/Root 1 0 R/Filter[/Fl/Fl]" + prev) +
            "\nendobj\n";
    prev = "/Prev " + place;
  }
  qvOverrideSetting("Limits", "TimeLimit", "1");
  const std::clock_t begin = std::clock();
  OpenedPDF document(text + "startxref\n" + place + "\n%%EOF\n");
  EXPECT_LT(std::clock() - begin, 10 * CLOCKS_PER_SEC);
  qvOverrideSetting("Limits", "TimeLimit", "");
  EXPECT_EQ(Describe(document), "9x9 ; ") << "found without the table";
}

TEST(Open, GivesTheReportDocumentItsOwnData) {
  struct Report : OpenedPDF {
    bool WantsPrivateData() const override { return true; }
    bool ReadPrivateData(const qvPDFPrivateData& read) override {
      data = read;
      // The version is two bytes with the low one first: 2 + 3 * 256 = 770.
      return data.version == 770;
    }
    qvPDFPrivateData data;
  } report;
  const Bytes text = {'d', 'a', 't', 'a'};
  const Bytes packed = qvFlateEncodeBuffer(text);
  const auto open = [&](const std::string& version) {
    std::vector<std::string> objects = TwoPages();
    objects.push_back(MakeStream(version + std::string(packed.begin(), packed.end())));
    const std::string file = MakePDF(objects, "/Folvanex 7 0 R");
    EXPECT_EQ(report.Open(qvBasicStream::Owning({file.begin(), file.end()})),
              PDFOpenResult::Opened);
    return report.GetWarningLevel() & PDFDocumentWarning::PrivateDataDamaged;
  };
  EXPECT_EQ(open("\2\3"), 0u);
  EXPECT_EQ(report.data.data, text);
  // With one version byte missing, the first byte of the packed data falls into the version and
  // the rest begins one byte late.
  EXPECT_EQ(open("\2"), PDFDocumentWarning::PrivateDataDamaged);
}

TEST(Open, TakesDocumentsPieceByPiece) {
  OpenedPDF pdf;
  const auto receive = [&](const std::string& text) {
    return pdf.AddObjectData({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  };
  // The number of pages is told first; then the objects come one per call, without a table or
  // trailer, so GetInfo has to find the title although nothing names object 1 as the info.
  pdf.SetPageCount(1);
  EXPECT_TRUE(receive("1 0 obj<</Title(A title)>>endobj"));
  EXPECT_TRUE(receive("5 0 obj" + MakeStream("one") + "endobj"));
  EXPECT_TRUE(receive("3 0 obj<</Type/Page/MediaBox[0 0 9 9]/Contents 5 0 R>>endobj"));
  EXPECT_FALSE(receive("no object"));
  EXPECT_TRUE(pdf.LoadPendingPage());
  EXPECT_FALSE(pdf.LoadPendingPage());
  EXPECT_EQ(Describe(pdf), "9x9 one; ");
  qvString title;
  EXPECT_TRUE(pdf.GetInfo().GetTextValue("Title", title));
  EXPECT_EQ(title.ToUTF8(), "A title");
}

TEST(Open, ReadsFormData) {
  OpenedPDF pdf(
      std::string("%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(name)/V(value)>>]>>>>\n"
                  "endobj\ntrailer\n<</Root 1 0 R>>\n%%EOF\n"));
  EXPECT_EQ(pdf.result, PDFOpenResult::Opened);
  // There is no table here either, but unlike in the damaged PDF files above that counts as no
  // repair.
  EXPECT_EQ(pdf.GetWarningLevel(), 0u);
}

}  // namespace

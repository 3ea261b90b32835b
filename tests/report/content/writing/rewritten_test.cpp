// Pages of other programs that went through the PDF device look as before.
#include <gmock/gmock.h>

#include <cmath>

#include "dc/pdf/pdf_dc.h"
#include "imaging/files/png.h"
#include "pdf/syntax/stream_wrapper.h"
#include "report/content/reading/page_content.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"

namespace {

PngImage Draw(const std::filesystem::path& file, const std::filesystem::path& picture) {
  RunCommand("mutool draw -q -r 72 -c rgb -o " + ShellQuote(picture) + " " + ShellQuote(file) +
             " 1");
  PngImage image;
  EXPECT_EQ(img_png_decode(ReadFileBytes(picture), image, Limits()), IMG_OK) << file;
  return image;
}

TEST(PageContent, StaysTheSameAsPdfContent) {
  const auto corpus = CorpusFile("features");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  for (const char* const name :
       {"clip", "complex", "pattern-type1-rot", "rotate-fonts", "shade-radial", "text", "type1"}) {
    const auto file = corpus / (std::string(name) + ".pdf");
    qvPDFDocument document(PageClasses());
    ASSERT_EQ(document.OpenFile(file), PDFOpenResult::Opened) << name;
    const qvPDFPage::Size size = document.GetPagePtr(0)->GetShownSize();

    qvPDFDocument copy(PageClasses());
    copy.SetPageCount(1);
    qvPDFPage& page = *copy.GetPagePtr(0);
    page.GetPageFormat().Width = static_cast<int>(std::lround(size.width * 20));
    page.GetPageFormat().Length = static_cast<int>(std::lround(size.height * 20));
    StreamWrapper stream;
    {
      qvPdfDC dc(stream, page.GetPageFormat().Length, copy);
      qvDrawContent(*document.GetPagePtr(0), dc);
    }
    stream.Rewind(StreamAccess::Read);
    page.SetContent(stream.GetStream().ReadAll(1 << 30));
    ASSERT_TRUE(copy.Save(folder / "copy.pdf")) << name;

    const PngImage before = Draw(file, folder / "before.png");
    const PngImage after = Draw(folder / "copy.pdf", folder / "after.png");
    ASSERT_EQ(before.samples.size(), after.samples.size()) << name;
    double sum = 0;
    for (std::size_t i = 0; i < before.samples.size(); ++i) {
      const double off = before.samples[i] - after.samples[i];
      sum += off * off;
    }
    EXPECT_LT(std::sqrt(sum / static_cast<double>(before.samples.size())), 13) << name;
  }
}

// How many pixels differ by more than so much, outside of a box (twips).
int CountChanged(const PngImage& before, const PngImage& after, int tolerance,
                 const qvRectF& box = {}) {
  int count = 0;
  for (std::size_t i = 0; i < before.samples.size(); i += 3) {
    const auto x = static_cast<float>(i / 3 % before.width),
               y = static_cast<float>(i / 3 / before.width);
    const auto off = [&](std::size_t at) {
      return std::abs(before.samples[at] - after.samples.at(at));
    };
    count +=
        std::max({off(i), off(i + 1), off(i + 2)}) > tolerance && !box.Contains(x * 20, y * 20);
  }
  return count;
}

TEST(PageWriter, ChangesForOtherReadersWhatWasChangedAndNothingElse) {
  if (CorpusFile("features").empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  for (const char* const name :
       {"features/paths.pdf", "features/shade-radial.pdf", "003-pdflatex-image/pdflatex-image.pdf",
        "026-latex-multicolumn/multicolumn.pdf"}) {
    const auto document = qvMakeRef<qvReportDoc>(PageClasses());
    ASSERT_EQ(document->OpenFile(CorpusFile(name)), PDFOpenResult::Opened) << name;
    const PngImage before = Draw(CorpusFile(name), folder / "before.png");
    const auto draw_saved = [&] {
      EXPECT_TRUE(document->SaveFile(folder / "saved.pdf"));
      return Draw(folder / "saved.pdf", folder / "after.png");
    };
    const qvReportPage::Objects objects = document->GetPage(0)->GetObjects();
    qvPDFObject& moved = *objects[objects.size() / 2];
    const qvRectF box = moved.GetCoveredRect();
    moved.Move(100, 60);
    const PngImage after = draw_saved();
    EXPECT_GT(CountChanged(before, after, 48), 0) << name;
    EXPECT_EQ(CountChanged(before, after, 0, box.Inflated(500, 500)), 0) << name;

    moved.Move(-100, -60);
    for (const qvRef<qvPDFObject>& object : objects)
      object->SetModified(true);
    // Some glyphs come to lie a quarter of a pixel further.
    EXPECT_LT(CountChanged(before, draw_saved(), 48), 300) << name;
  }
}

}  // namespace

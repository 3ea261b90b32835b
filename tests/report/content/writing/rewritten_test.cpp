// Pages of other programs that went through the PDF device look as before.
#include <gmock/gmock.h>

#include <cmath>

#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "report/content/reading/page_content.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

namespace {

TEST(PageContent, StaysTheSameAsPdfContent) {
  const auto corpus = CorpusFile("features");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  for (const char* const name :
       {"clip", "complex", "pattern-type1-rot", "rotate-fonts", "shade-radial", "text", "type1"}) {
    const auto file = corpus / (std::string(name) + ".pdf");
    qvPDFDocument document(PageClasses());
    ASSERT_EQ(document.OpenFile(file), PDFOpenResult::Opened) << name;
    // In points, while the page format below counts in twips, 20 to a point. Rounding matters for
    // sizes such as 595.28, which gives 11906 and would be cut to 11905.
    const qvPDFPage::Size size = document.GetPagePtr(0)->GetShownSize();

    qvPDFDocument copy(PageClasses());
    copy.SetPageCount(1);
    qvPDFPage& page = *copy.GetPagePtr(0);
    page.GetPageFormat().Width = static_cast<int>(std::lround(size.width * 20));
    page.GetPageFormat().Length = static_cast<int>(std::lround(size.height * 20));
    StreamWrapper stream;
    {
      // The inner block ends the device before the stream is read, so that whatever it writes on
      // closing is part of the content.
      qvPdfDC dc(stream, page.GetPageFormat().Length, copy);
      qvDrawContent(*document.GetPagePtr(0), dc);
    }
    // Writing left the stream at its end; without this, nothing would be read back.
    stream.Rewind(StreamAccess::Read);
    // The number is only an upper limit of 1 GiB; ReadAll stops at the end of the stream.
    page.SetContent(stream.GetStream().ReadAll(1 << 30));
    ASSERT_TRUE(copy.Save(folder / "copy.pdf")) << name;

    const PagePicture before = DrawWith(Reader::Mu, file);
    const PagePicture after = DrawWith(Reader::Mu, folder / "copy.pdf");
    EXPECT_LT(MeanDifference(before, after), 13) << name;
  }
}

// How many pixels differ by more than so much, outside of a box (twips).
int CountChanged(const PagePicture& before, const PagePicture& after, int tolerance,
                 const qvRectF& box = {}) {
  int count = 0;
  for (int y = 0; y < before.height; ++y) {
    for (int x = 0; x < before.width; ++x) {
      // The comparison yields 0 or 1, which is added. A pixel counts as one point, so pixel (30,
      // 40) is tested against the box at (600, 800) twips. The loops follow the size of `before`,
      // so `after` must not be smaller.
      count += ColorDistance(before.At(x, y), after.At(x, y)) > tolerance &&
               !box.Contains(static_cast<float>(x * 20), static_cast<float>(y * 20));
    }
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
    const PagePicture before = DrawWith(Reader::Mu, CorpusFile(name));
    // Each call saves the document as it is by then, over the file of the call before.
    const auto draw_saved = [&] {
      EXPECT_TRUE(document->SaveFile(folder / "saved.pdf"));
      return DrawWith(Reader::Mu, folder / "saved.pdf");
    };
    const qvReportPage::Objects objects = document->GetPage(0)->GetObjects();
    qvPDFObject& moved = *objects[objects.size() / 2];
    // Taken before the move. Inflated by 500 it also covers the new place, which is 100 and 60
    // away, so outside of it not a single pixel may differ even slightly.
    const qvRectF box = moved.GetCoveredRect();
    moved.Move(100, 60);
    const PagePicture after = draw_saved();
    EXPECT_GT(CountChanged(before, after, 48), 0) << name;
    EXPECT_EQ(CountChanged(before, after, 0, box.Inflated(500, 500)), 0) << name;

    // Back at its old place, the page should look as at first, but now every object is marked as
    // changed and has to be written anew.
    moved.Move(-100, -60);
    for (const qvRef<qvPDFObject>& object : objects)
      object->SetModified(true);
    // Some glyphs come to lie a quarter of a pixel further.
    EXPECT_LT(CountChanged(before, draw_saved(), 48), 300) << name;
  }
}

}  // namespace

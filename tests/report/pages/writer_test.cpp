// What happens to the objects of a page goes into its content, and nothing else does.
#include <gmock/gmock.h>

#include "core/stream.h"
#include "dc/windowsdc.h"
#include "report/objects/frame.h"
#include "report/pages/reportpage.h"
#include "tests/report/pages/testpage.h"
#include "tests/support/files.h"

namespace {

using testing::HasSubstr;
using testing::Not;

constexpr COLORREF orange = qvRGB(255, 128, 0);

qvRef<qvReportDoc> SaveAndOpen(qvReportDoc& document) {
  // The folder goes when the function returns. The file was read into memory by then, and the
  // stream owns those bytes.
  const TemporaryFolder folder;
  EXPECT_TRUE(document.Pdf().Save(folder / "saved.pdf"));
  auto saved = qvMakeRef<qvReportDoc>(PageClasses());
  saved->Pdf().Open(qvBasicStream::Owning(ReadFileBytes(folder / "saved.pdf")));
  return saved;
}

std::string SavedContent(qvReportDoc& document) {
  // The opened copy lasts only until the end of this statement, so the content is kept by value.
  const Bytes content = SaveAndOpen(document)->Pdf().GetPagePtr(0)->GetContent();
  return {content.begin(), content.end()};
}

// How many pixels of the saved page clearly differ from what the objects show.
int CountDifferences(qvReportDoc& document) {
  qvCanvas shown(100, 100, 0xFFFFFFFF), saved(100, 100, 0xFFFFFFFF);
  // The page is 2000 twips wide, which makes 100 pixels at 0.05 each.
  shown.SetMatrix(qvMatrix::Scale(0.05, 0.05));
  qvGdiplusDC dc(shown);
  document.DrawPageObjects(dc, 0);
  DrawOnto(saved, *SaveAndOpen(document)->Pdf().GetPagePtr(0));
  int count = 0;
  for (int y = 0; y < 100; ++y) {
    for (int x = 0; x < 100; ++x) {
      const auto off = [&](int shift) {
        return std::abs(int(shown.Row(y)[x] >> shift & 255) -
                        int(saved.Row(y)[x] >> shift & 255));
      };
      // A pixel counts once, by the colour channel that is furthest off. Up to 12 of 255 passes as
      // rounding.
      count += std::max({off(0), off(8), off(16)}) > 12;
    }
  }
  return count;
}

qvRef<qvPDFObject> MakeSquare(qvReportDoc& document) {
  auto frame = qvMakeRef<qvFrame>(&document, qvFrame::Shape::Rectangle);
  frame->SetBoundRect(qvRect{200, 200, 1400, 1400});
  frame->SetFill(qvFill::Solid(orange));
  return frame;
}

TEST(PageWriter, AppendsWithoutMakingObjectsOfTheContent) {
  // Each content leaves something behind that would spoil what is appended: a changed matrix,
  // states that were saved but not restored, a clip, one Q too many, an open string or marked
  // content, or an unfinished path.
  for (const char* const content :
       {"", "2 0 0 2 0 0 cm 1 0 0 rg 0 0 20 20 re f", "0.5 0 0 0.5 0 0 cm q q 0 0 9 9 re W n",
        "1 0 0 rg Q Q 0 0 50 50 re f", "/OC /Off BDC BT /Text 9 Tf (open",
        "/Half gs 0 0 m 9 9 l"}) {
    TestPage page(content);
    page.document->AddObject(MakeSquare(*page.document), 0);
    const std::string first = SavedContent(*page.document);
    // The orange of the square: 128 / 255 is 0.502.
    EXPECT_THAT(first, HasSubstr("1 0.502 0 rg"));
    // Saving again gives the same bytes, so what was appended the first time isn't appended twice.
    EXPECT_EQ(SavedContent(*page.document), first);
    EXPECT_FALSE(page.document->GetPage(0)->IsInterpreted());
    EXPECT_EQ(CountDifferences(*page.document), 0) << content;
  }
}

}  // namespace

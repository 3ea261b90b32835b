// What other readers make of the shapes that we write.
#include <gmock/gmock.h>

#include "pdf/document/annotations/annot.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/polygon.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

namespace {

// On turned pages too: the frame is red on its left half and blue on the right one.
TEST(Shapes, AreShownByOtherReadersAsHere) {
  const TemporaryFolder folder;
  for (const int rotation : {0, 90}) {
    const auto document = qvMakeRef<qvReportDoc>(PageClasses());
    document->Pdf().SetPageCount(1);
    qvPDFPage& page = *document->Pdf().GetPagePtr(0);
    // Shown turned by 90, the page is 100 wide and 200 high. The shapes and the points looked at
    // stay within 100 x 100, so the same numbers serve both rotations.
    page.GetPageFormat().SetMediaBox(0, 0, 200, 100);
    page.GetPageFormat().Rotation = rotation;

    const auto frame = qvMakeRef<qvFrame>(document.get(), qvFrame::Shape::Rectangle);
    frame->SetPage(0);
    frame->SetBoundRect(qvRect{200, 200, 1000, 600});
    frame->SetPen(qvPen(40, qvRGB(0, 128, 0)));
    const auto brush = qvMakeRef<qvGradientBrush>(document.get());
    qvGradient gradient;
    gradient.start = {200, 0};
    gradient.end = {1000, 0};
    // Two stops at 0.5 make a sharp edge instead of a blend. It lies at 600 units, 30 points,
    // between the samples at 20 and 40.
    gradient.stops = {{0, qvRGB(255, 0, 0)},
                      {0.5f, qvRGB(255, 0, 0)},
                      {0.5f, qvRGB(0, 0, 255)},
                      {1, qvRGB(0, 0, 255)}};
    brush->SetGradient(gradient);
    frame->SetFill(qvFill::Brush(brush.get()));
    page.AddAnnot(frame->WriteToPDFAnnotation());

    const auto star = qvMakeRef<qvPolygon>(document.get());
    star->SetPage(0);
    star->SetBoundRect(qvRect{1200, 200, 1800, 800});
    // Three points make a triangle in the box from 60 to 90 across and 10 to 40 down.
    star->SetAttribute(u"Points", 3);
    star->SetAttribute(u"BackColor", 0x00FF00);
    star->SetAttribute(u"FillStyle", 1);
    page.AddAnnot(star->WriteToPDFAnnotation());
    ASSERT_TRUE(document->Pdf().Save(folder / "shapes.pdf"));

    const PagePicture shown = DrawWith(Reader::Mu, folder / "shapes.pdf");
    EXPECT_EQ(shown.At(20, 20), 0xFF0000u) << rotation;
    EXPECT_EQ(shown.At(40, 20), 0x0000FFu) << rotation;
    // The top line is 2 points wide around y = 10, so this pixel lies on it.
    EXPECT_EQ(shown.At(30, 10), 0x008000u) << rotation;
    EXPECT_EQ(shown.At(75, 25), 0x00FF00u) << rotation;
    // Inside the triangle's box but beside its tip, where the page must stay white.
    EXPECT_EQ(shown.At(62, 15), 0xFFFFFFu) << rotation;
  }
}

}  // namespace

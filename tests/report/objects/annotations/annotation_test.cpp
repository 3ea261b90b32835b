/*
 * Checks one stamp with two appearance states from reading to writing back. The stamp is drawn
 * into a device that only collects the bounds of the paths, so the expected numbers are exact.
 * They also show the units: twenty to a point, measured from the top of the page.
 */
#include "report/objects/annotations/annotation.h"

#include <gmock/gmock.h>

#include "pdf/document/annotations/annot_ex.h"
#include "tests/report/pages/test_page.h"

namespace {

struct Boxes : qvDC {
  void DrawPath(const qvPathRef& path, FillRule) override { boxes.push_back(path->Bounds()); }
  std::vector<qvRectF> boxes;
};

std::vector<qvRectF> Draw(qvPDFObject& object) {
  Boxes dc;
  object.Draw(dc);
  return dc.boxes;
}

TEST(Annotation, ShowsThePictureOfItsStateWhereverItIs) {
  const TestPage page("");
  const auto source = qvMakeRef<qvPDFAnnotEx>("Stamp");
  for (const float edge : {10, 70, 30, 90})
    source->Rect.AddFloat(edge);
  const auto add = [&](std::string_view state, std::string_view content) {
    source->SetAppearanceStream(PageClasses(), PDFAppearance::Normal, state,
                                Bytes(content.begin(), content.end()), {});
  };
  add("On", "0 0 20 20 re f");
  add("Off", "0 0 10 20 re f");
  source->AS = "Off";
  source->comment.Edit().Subj = qvString::FromWide(u"kept");

  const auto stamp = qvMakeRef<qvAnnotation>(page.document.get());
  stamp->SetPage(0);
  ASSERT_EQ(stamp->ReadFromPDFAnnotation(*source), S_OK);
  // State Off is 10 by 20 points at x 10 and 10 below the top of a 100 point page: 200, 200, 400,
  // 600.
  EXPECT_THAT(Draw(*stamp), testing::ElementsAre(qvRectF{200, 200, 400, 600}));
  EXPECT_EQ(stamp->WriteToPDFAnnotation().get(), source.get());
  EXPECT_EQ(source->F, 0);

  // The state is found whatever its case; the file gets its own spelling, "On".
  stamp->SetAttributeText(u"State", u"on");
  stamp->Move(qvRectF{1000, 200, 1800, 600});
  // The rectangle is now 40 points wide, and the 20 point picture stretches to fill it.
  EXPECT_THAT(Draw(*stamp), testing::ElementsAre(qvRectF{1000, 200, 1800, 600}));
  ASSERT_EQ(stamp->WriteToPDFAnnotation().get(), source.get());
  EXPECT_TRUE(source->AS == "On");
  EXPECT_EQ(source->GetRect(), (qvRectF{50, 70, 90, 90}));
  EXPECT_EQ(source->GetAppearances(PDFAppearance::Normal).size(), 2u);
  EXPECT_EQ(source->comment->Subj.ToUTF8(), "kept");

  // A state without a picture draws nothing rather than falling back to another.
  stamp->SetAttributeText(u"State", u"neither");
  EXPECT_TRUE(Draw(*stamp).empty());
}

}  // namespace

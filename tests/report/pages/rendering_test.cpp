/*
 * Renders small pages to images and reads single pixels, to see what is drawn, in which order and
 * with how much transparency. The page content, an object added by the test and the stamp in the
 * lower right corner have different colours, so one pixel tells which of them is on top.
 */
#include "report/document/rendering.h"

#include <gtest/gtest.h>

#include "report/document/enginestate.h"
#include "report/pages/reportpage.h"
#include "tests/report/pages/testpage.h"

namespace {

// Pixels have alpha in their top byte and blue in their lowest. The COLORREF that MakeSquare takes
// has red in its lowest byte.
constexpr std::uint32_t white = 0xFFFFFFFF, red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;

qvRef<qvPDFObject> MakeSquare(const qvRectF& place, COLORREF color) {
  auto square = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  qvPathBuilder path;
  path.AddRectangle(place);
  square->SetPath(path.Finish(), FillRule::Winding);
  square->SetFill(qvFill::Solid(color));
  square->SetPen(qvPen::None());
  return square;
}

TEST(Rendering, LaysAddedObjectsBetweenContentAndAnnotationsWithoutMakingObjects) {
  TestPage page("0 1 0 rg 0 0 100 100 re f");
  // 1000 to 2000 twips are pixels 50 to 100 here, so the square covers the content at 60 and lies
  // under the stamp at 96.
  page.document->AddObject(MakeSquare({1000, 1000, 2000, 2000}, qvRGB(0, 0, 255)), 0);
  const auto canvas = page.document->RenderPageToImage(0, {});
  ASSERT_TRUE(canvas);
  EXPECT_EQ(canvas->Row(10)[10], green);
  EXPECT_EQ(canvas->Row(60)[60], blue);
  EXPECT_EQ(canvas->Row(96)[96], red);
  EXPECT_FALSE(page.document->GetPage(0)->IsInterpreted());

  EXPECT_EQ(page.document->RenderPageToImage(0, {.annotations = false})->Row(96)[96], blue);
  // 1 and 255 hide the stamp, so that the square shows; 2 leaves it.
  for (const auto& [hidden, color] : {std::pair{1, blue}, {2, red}, {255, blue}}) {
    page.document->SetAttribute(u"HideAnnotations", std::int32_t{hidden});
    EXPECT_EQ(page.document->RenderPageToImage(0, {})->Row(96)[96], color) << hidden;
  }
  EXPECT_FALSE(page.document->RenderPageToImage(1, {}));
  EXPECT_FALSE(page.document->RenderPageToImage(0, {.dots_per_inch = 1e6}));
}

TEST(Rendering, ShowsAnAreaAtAZoom) {
  TestPage page("0 1 0 rg 0 0 50 50 re f");
  page.document->GetPage(0)->GetObjects();
  // 40 to 60 points on each axis, which is 40 pixels at 200 percent. The green square ends at 50
  // points from the left and begins 50 from the top, so its corner is at column 19, row 20.
  const qvRectF area{800, 800, 1200, 1200};
  const auto canvas = page.document->RenderAreaToBitmap(area, qvPDFObject::no_page, nullptr, 200);
  ASSERT_EQ(canvas->Width(), 40);
  EXPECT_EQ(canvas->Row(20)[19], green);
  EXPECT_EQ(canvas->Row(19)[19], white);
  EXPECT_EQ(canvas->Row(20)[20], white);

  const auto square = MakeSquare({1000, 1000, 2000, 2000}, qvRGB(0, 0, 255));
  // Given an object, only that is drawn, and the rest of the image stays transparent instead of
  // white.
  const auto alone = page.document->RenderAreaToBitmap(area, 0, square.get(), 200);
  EXPECT_EQ(alone->Row(20)[19], 0u);
  EXPECT_EQ(alone->Row(20)[20], blue);

  qvCanvas surface(40, 40, white);
  page.document->SetAttribute(u"ZoomFactor", std::int32_t{100});
  // Scale 2 at a zoom of 100 equals the 200 percent above, and 80 pixels are the 40 points at
  // which the area began.
  EXPECT_EQ(page.document->DrawCurrentPageRT(surface, 2, {80, 80}), S_OK);
  for (int y = 0; y < 40; ++y)
    EXPECT_TRUE(std::ranges::equal(surface.Row(y), canvas->Row(y))) << y;
}

TEST(Rendering, ShowsAsMuchTransparencyAsTheDocumentAsksFor) {
  struct Case {
    const char16_t* attribute;
    std::int32_t value;
    std::uint32_t masked;
    bool is_pale;
  };
  // Row 10, column 90 is in the half that the mask hides: white if the mask is obeyed, red if not.
  // Row 90, column 10 is in the half transparent square.
  const Case cases[] = {{u"PageBackDropLevel", 3, white, true},
                        {u"PageBackDropLevel", 2, red, true},
                        {u"IgnoreTransparencies", 1, red, false}};
  for (const Case& c : cases) {
    TestPage page("1 0 0 rg q /Masked gs 0 50 100 50 re f Q /Half gs 0 0 50 50 re f");
    page.document->SetAttribute(c.attribute, c.value);
    const auto canvas = page.document->RenderPageToImage(0, {});
    EXPECT_EQ(canvas->Row(10)[90], c.masked) << c.value;
    EXPECT_EQ(canvas->Row(90)[10] != red, c.is_pale) << c.value;
    // The state isn't part of the page, so it is reset before the next case.
    qvEngineState() = {};
  }
}

}  // namespace

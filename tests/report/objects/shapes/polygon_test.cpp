/*
 * Tests polygons made in three ways: regular from a number of points, drawn with mouse events, and
 * read from annotations. The points follow the bounding rectangle when it changes. Mouse work
 * depends on order: OnMouseEvent builds the figure step by step, and HitTestHandle decides what
 * the next Move will shift.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "report/objects/shapes/polygon.h"
#include "tests/report/test_document.h"

namespace {

using Mouse = qvPolygon::MouseEvent;

// Rounds to whole units, as computed corners may miss them by a fraction and are compared exactly.
std::vector<qvPointF> GetPoints(const qvPolygon& polygon) {
  std::vector<qvPointF> points;
  for (std::size_t i = 0; i < polygon.GetPointCount(); ++i) {
    const qvPointF point = polygon.GetPoint(i);
    points.push_back({std::round(point.x), std::round(point.y)});
  }
  return points;
}

std::int32_t GetNumber(qvObject& object, const char16_t* name) {
  AttributeValue value;
  EXPECT_EQ(object.GetAttribute(name, value), S_OK);
  return value.ToInteger();
}

TEST(Polygons, AreRegularWithSoManyPoints) {
  const auto polygon = qvMakeRef<qvPolygon>();
  polygon->SetBoundRect(qvRect{0, 0, 2000, 1000});
  // Pairs of what is asked and what comes of it: the number is held between 3 and 10,000. The list
  // of points is one longer, because the first is repeated at the end to close the figure.
  for (const auto& [asked, made] : {std::pair{4, 4}, {1, 3}, {-5, 3}, {2'000'000, 10'000}}) {
    polygon->SetAttribute(u"Points", asked);
    EXPECT_EQ(GetNumber(*polygon, u"Points"), made);
    EXPECT_EQ(polygon->GetPointCount(), static_cast<std::size_t>(made) + 1);
  }
  polygon->SetAttribute(u"Points", 4);
  // From the top middle by way of the left, anticlockwise on the screen, and stretched to the
  // rectangle of 2000 x 1000.
  EXPECT_THAT(GetPoints(*polygon),
              testing::ElementsAre(qvPointF{1000, 0}, qvPointF{0, 500}, qvPointF{1000, 1000},
                                   qvPointF{2000, 500}, qvPointF{1000, 0}));
  // Turned, the right corner comes to the top; the figure itself stays what it is.
  polygon->SetAttribute(u"Rotation", 900);
  // Rotation counts tenths of a degree, so 900 is a quarter turn. The figure is fitted to the
  // rectangle after turning: the corner lands on its top edge, where a turn of the finished figure
  // would put it at y = -500.
  EXPECT_EQ(GetPoints(*polygon)[3], (qvPointF{1000, 0}));
  EXPECT_EQ(polygon->GetPointCount(), 5u);

  const auto freehand = qvMakeRef<qvPolygon>(nullptr, qvPolygon::Kind::Freehand);
  freehand->SetAttribute(u"Points", 5);
  // A freehand line has only the points drawn, so asking for five adds none.
  EXPECT_EQ(freehand->GetPointCount(), 0u);
}

TEST(Polygons, AreDrawnWithTheMouse) {
  const auto polygon = qvMakeRef<qvPolygon>();
  // The answer is true while the drawing goes on; the double click below answers false and ends
  // it.
  const auto click = [&](qvPointF point) {
    EXPECT_TRUE(polygon->OnMouseEvent(Mouse::Move, point));
    EXPECT_TRUE(polygon->OnMouseEvent(Mouse::Down, point));
    EXPECT_TRUE(polygon->OnMouseEvent(Mouse::Up, point));
  };
  click({1000, 1000});
  click({3000, 1000});
  polygon->OnMouseEvent(Mouse::Move, {3000, 5000});
  EXPECT_FALSE(polygon->OnMouseEvent(Mouse::DoubleClick, {3000, 5000}));
  EXPECT_EQ(polygon->GetIntegerRect(), (qvRect{1000, 1000, 3000, 5000}));
  EXPECT_THAT(GetPoints(*polygon), testing::ElementsAre(qvPointF{1000, 1000}, qvPointF{3000, 1000},
                                                        qvPointF{3000, 5000}));
  // It grows with its rectangle.
  polygon->SetBoundRect(qvRect{0, 0, 4000, 4000});
  // The second point was the top right corner of the old rectangle and must be that of the new
  // one.
  EXPECT_EQ(GetPoints(*polygon)[1], (qvPointF{4000, 0}));

  const auto line = qvMakeRef<qvPolygon>(nullptr, qvPolygon::Kind::Freehand);
  line->OnMouseEvent(Mouse::Down, {100, 100});
  line->OnMouseEvent(Mouse::Move, {200, 300});
  line->OnMouseEvent(Mouse::Move, {300, 100});
  // A freehand line ends when the button is let go, without a double click.
  EXPECT_FALSE(line->OnMouseEvent(Mouse::Up, {300, 100}));
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{100, 100, 300, 300}));
}

TEST(Polygons, GiveTheMouseTheirPoints) {
  const auto document = MakeTestDocument();
  const auto polygon = qvMakeRef<qvPolygon>(document.get());
  polygon->SetBoundRect(qvRect{0, 0, 4000, 4000});
  polygon->SetAttribute(u"Points", 4);
  EXPECT_EQ(polygon->HitTestHandle({2000, 2000}), qvPDFObject::Nowhere);  // the document runs
  document->SetReportState(qvReportDoc::ReportState::qvReportStateDesign);
  EXPECT_EQ(polygon->HitTestHandle({2000, 2000}), qvPDFObject::Inside);
  polygon->SetSelected(true);
  EXPECT_EQ(polygon->HitTestHandle({0, 0}), qvPDFObject::TopLeft);
  // Close to the right corner at (4000, 2000). The answer is Inside, yet this call also takes hold
  // of that corner, so the next Move shifts it alone, to (6000, 2100), and the rectangle stays.
  EXPECT_EQ(polygon->HitTestHandle({3950, 2050}), qvPDFObject::Inside);
  static_cast<qvPDFObject&>(*polygon).Move(2000, 100);
  EXPECT_EQ(GetPoints(*polygon)[3], (qvPointF{6000, 2100}));
  EXPECT_EQ(polygon->GetIntegerRect(), (qvRect{0, 0, 4000, 4000}));
  // Hit away from the corners, the polygon is held as a whole again; without this call the next
  // Move would not shift the rectangle.
  EXPECT_EQ(polygon->HitTestHandle({2000, 2000}), qvPDFObject::Inside);
  static_cast<qvPDFObject&>(*polygon).Move(100, 0);
  EXPECT_EQ(polygon->GetIntegerRect(), (qvRect{100, 0, 4100, 4000}));
}

TEST(Polygons, AreAnnotationsOfOtherPrograms) {
  const auto document = MakeTestDocument();
  for (const std::string subtype : {"Polygon", "PolyLine"}) {
    const auto annotation = qvMakeRef<qvPDFAnnot>(subtype);
    ASSERT_TRUE(annotation->ReadText("<< /Subtype /" + subtype +
                                     " /Rect [99 99 201 201] /C [1 0 0] /Border [0 0 2]"
                                     " /Vertices [100 100 200 100 200 200] >>"));
    const auto polygon = qvMakeRef<qvPolygon>(document.get());
    polygon->SetPage(0);
    ASSERT_EQ(polygon->ReadFromPDFAnnotation(*annotation), S_OK);
    const bool is_closed = subtype == "Polygon";
    // Three vertices are given; the closed figure counts its repeated first point as a fourth.
    EXPECT_EQ(GetNumber(*polygon, u"Points"), is_closed ? 4 : 3);
    // 200 points across are 4000 units; 100 up on a page 500 high are 400 down, 8000 units.
    EXPECT_EQ(GetPoints(*polygon)[1], (qvPointF{4000, 8000}));
    EXPECT_FALSE(polygon->GetFill().IsVisible());

    // A change after reading, so that writing has to make an appearance.
    polygon->SetAttribute(u"StrokeColor", 0);
    ASSERT_EQ(polygon->WriteToPDFAnnotation().get(), annotation.get());
    EXPECT_EQ(annotation->Subtype, subtype);
    // Three pairs: the closing point is not written. Number 4 is the x of the third vertex.
    ASSERT_EQ(annotation->figure->Vertices.GetCount(), 6u);
    EXPECT_NEAR(annotation->figure->Vertices.GetFloat(4), 200, 0.01);
    EXPECT_GE(annotation->GetRect().right, 201);
    EXPECT_TRUE(annotation->FindAppearanceByState());
  }
}

}  // namespace

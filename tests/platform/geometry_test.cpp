#include "platform/geometry.h"

#include <gtest/gtest.h>

#include "platform/page_work.h"

namespace {
qvPathRef Ring() {
  qvPathBuilder builder;
  builder.AddEllipse({0, 0, 100, 100});
  builder.AddEllipse({25, 25, 75, 75});
  return builder.Finish();
}
}  // namespace

TEST(Matrix, AppliesInOrderAndInverts) {
  const qvMatrix m =
      qvMatrix::Scale(2, 3).Then(qvMatrix::Rotation(90)).Then(qvMatrix::Translation(10, 20));
  EXPECT_EQ(m.Apply(qvPointF{1, 1}), (qvPointF{7, 22}));
  EXPECT_TRUE(m.KeepsRectangles());
  EXPECT_EQ(m.Inverse()->Apply(qvPointF{7, 22}), (qvPointF{1, 1}));
  EXPECT_FALSE((qvMatrix{1, 2, 2, 4, 0, 0}).Inverse());
  EXPECT_FALSE((qvMatrix{NAN, 0, 0, 1, 0, 0}).Inverse());
  EXPECT_TRUE((qvMatrix{1e-9, 0, 0, 1e-9, 0, 0}).Inverse());
}

TEST(Path, FillRulesTellARingFromADisc) {
  const qvPathRef ring = Ring();
  const struct {
    qvPointF point;
    bool even_odd, winding;
  } cases[] = {{{10, 50}, true, true}, {{50, 50}, false, true}, {{3, 3}, false, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(ring->Contains(c.point, FillRule::EvenOdd), c.even_odd) << c.point.x;
    EXPECT_EQ(ring->Contains(c.point, FillRule::Winding), c.winding) << c.point.x;
  }
}

TEST(Path, ArcsStayOnTheirEllipse) {
  for (const auto& polygon : Ring()->Flattened(0.01)) {
    const double radius = polygon.points.size() ? std::hypot(polygon.points[0].x - 50, 0) : 0;
    for (const qvPointF& p : polygon.points) {
      EXPECT_NEAR(std::hypot(p.x - 50, p.y - 50), radius, 0.03);
    }
    EXPECT_TRUE(polygon.closed);
  }
  // Half a circle by its end points, over the top.
  qvPathBuilder builder;
  builder.MoveTo({0, 0});
  builder.ArcTo(50, 50, 0, false, true, {100, 0});
  const qvPathRef arc = builder.Finish();
  EXPECT_EQ(arc->Points().back(), (qvPointF{100, 0}));
  EXPECT_TRUE(arc->StrokeContains({50, -50}, 1));
  EXPECT_FALSE(arc->StrokeContains({50, 0}, 1));
}

TEST(Path, KnowsARectangleAlsoWhenTurned) {
  qvPathBuilder builder;
  builder.AddRectangle({10, 20, 30, 60});
  const qvPathRef path = builder.Finish();
  EXPECT_EQ(path->AsRectangle(), (qvRectF{10, 20, 30, 60}));
  EXPECT_EQ(path->Transformed(qvMatrix::Rotation(90))->AsRectangle(), (qvRectF{-60, 10, -20, 30}));
  EXPECT_FALSE(path->Transformed(qvMatrix::Rotation(30))->AsRectangle());
  EXPECT_FALSE(Ring()->AsRectangle());
}

TEST(Path, DrawingAfterACloseBeginsAtItsStart) {
  qvPathBuilder builder;
  builder.MoveTo({1, 1});
  builder.MoveTo({5, 5});
  builder.LineTo({9, 5});
  builder.Close();
  builder.LineTo({5, 9});
  const auto polygons = builder.Finish()->Flattened(1);
  ASSERT_EQ(polygons.size(), 2u);
  EXPECT_EQ(polygons[1].points.front(), (qvPointF{5, 5}));
}

TEST(Path, LeavesOutWhatNobodyCouldPaint) {
  qvPathBuilder builder;
  for (int i = 0; i < 1 << 20; ++i)
    builder.MoveTo({1, 1}), builder.LineTo({5, 5});
  const qvPathRef part = builder.Finish();
  const qvPageWork page;
  qvPathBuilder whole;
  for (int i = 0; i < 10; ++i)
    whole.Append(*part);
  EXPECT_TRUE(qvPageWork::TakeLoss());
  EXPECT_EQ(whole.Finish()->Points().size(), std::size_t{1} << 23);
}

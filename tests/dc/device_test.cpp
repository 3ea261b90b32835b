/*
 * Checks the part of drawing that needs no real output. A device that implements nothing but paths
 * records what reaches it, which shows how rectangles, lines, round corners and arcs are turned
 * into paths. The other tests look at the saved states and at what pens, clips, glyph outlines and
 * connectors work out by themselves. Lengths are mostly twips, 20 to a point, with y growing
 * downwards.
 */
#include "dc/device.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dc/drawing/connector.h"
#include "dc/text/glyph_outlines.h"

namespace {

// A device that supports paths and nothing else.
class PathsOnly : public qvDC {
 public:
  void DrawPath(const qvPathRef& path, FillRule) override {
    last = path;
    // This has to be read during the call: a line is drawn with its fill switched off, and the
    // state shows the fill again as soon as the line is done.
    filled = State().fill.IsVisible();
  }
  qvPathRef last;
  bool filled = false;
};

std::vector<float> Dashes(int style, std::vector<float> entries, float width, float scale,
                          bool in_points) {
  qvPen pen(width, 0, style);
  pen.SetDashArray(entries);
  pen.SetDashScale(scale);
  pen.SetPatternFlag(in_points);
  return pen.GetStroke().dashes;
}

}  // namespace

TEST(DC, ShapesReachDrawPath) {
  PathsOnly dc;
  dc.DrawRectangle({0, 0, 200, 100});
  EXPECT_EQ(dc.last->AsRectangle(), (qvRectF{0, 0, 200, 100}));
  EXPECT_TRUE(dc.filled);

  dc.DrawLine(1, 2, 3, 4);
  EXPECT_EQ(dc.last->Points().size(), 2u);
  EXPECT_FALSE(dc.filled);
  EXPECT_TRUE(dc.State().fill.IsVisible());

  // Corners are a tenth of the width wide and a tenth of the height high.
  dc.DrawRoundRect({0, 0, 1000, 100}, 10);
  EXPECT_TRUE(dc.last->Contains({100, 1}, FillRule::Winding));
  // At x = 20 the corner's edge lies at 10 - 10 * sqrt(1 - 0.8 * 0.8) = 4, so y = 1 is outside. At
  // x = 100 the corner has ended and the edge is at 0.
  EXPECT_FALSE(dc.last->Contains({20, 1}, FillRule::Winding));

  // From the right over the top to the left: the upper half, closed by its chord.
  dc.DrawArc({0, 0, 100, 100}, {100, 50}, {0, 50});
  EXPECT_TRUE(dc.last->Contains({50, 10}, FillRule::Winding));
  EXPECT_FALSE(dc.last->Contains({50, 90}, FillRule::Winding));
}

TEST(DC, SavedStatesComeBackInReverseOrder) {
  qvDC dc;
  for (int i = 0; i < 100'000; ++i) {
    dc.SelectPen(qvPen(static_cast<float>(i), 0));
    // Each clip has the one before as its parent, which makes a chain of 100,000. Freeing it with
    // one nested call per link could use up the stack.
    dc.SetClipPath(qvClip::Rectangle(dc.State().clip, {0, 0, 10, 10}));
    dc.SaveState();
  }
  for (int i = 99'999; i >= 0; --i) {
    ASSERT_TRUE(dc.RestoreState());
    // A float holds whole numbers of this size exactly, so the widths can be compared for
    // equality.
    ASSERT_EQ(dc.State().pen.GetWidth(), static_cast<float>(i));
  }
  EXPECT_FALSE(dc.RestoreState());
}

TEST(DC, TransparencyCountsFourDecimals) {
  qvDC dc;
  qvTransparency t;
  t.fill_alpha = 0.99999f;
  EXPECT_TRUE(t.IsOpaque());
  // 0.99999 rounds to 1.0000, which is what the device already has, so nothing changes and the
  // call gives false.
  EXPECT_FALSE(dc.SetTransparency(t));
  t.fill_alpha = 0.9998f;
  EXPECT_TRUE(dc.SetTransparency(t));
  EXPECT_FALSE(dc.State().transparency.IsOpaque());
}

TEST(Pen, DashesInTwips) {
  using Lengths = std::vector<float>;
  // Three points are 3 * 20 = 60 twips, and the scale of 2 makes them 120. The negative style
  // matches the number of entries.
  EXPECT_EQ(Dashes(-3, {3, 1, 2}, 20, 2, true), (Lengths{120, 40, 80}));
  EXPECT_EQ(Dashes(-2, {4, 2}, 40, 1, true), (Lengths{80, 40}));
  EXPECT_EQ(Dashes(-2, {4, 2}, 40, 1, false), (Lengths{160, 80}));  // times the width
  // Dashes without any length would never get along the line, so the result is a solid one.
  EXPECT_EQ(Dashes(-2, {0, 0}, 20, 1, true), Lengths());
  // Without entries the style's own pattern counts, 3 on and 1 off: 3 * 20 * 2 = 120.
  EXPECT_EQ(Dashes(qvPen::Dashed, {}, 20, 2, true), (Lengths{120, 40}));
  EXPECT_EQ(Dashes(qvPen::Solid, {}, 20, 1, true), Lengths());
  EXPECT_EQ(qvPen().GetStroke().miter_limit, 10);
  EXPECT_FALSE(qvPen::None().IsVisible());
}

TEST(Clip, PartsAreSharedAndJoined) {
  const qvClipRef page = qvClip::Rectangle(nullptr, {0, 0, 100, 100});
  const qvClipRef hole = qvClip::Hole(page, {10, 10, 20, 20});
  EXPECT_EQ(hole->GetParent(), page);
  qvPathBuilder square;
  square.AddRectangle({5, 5, 50, 50});
  // The parts of the second clip are put on top of the first, which is used as it is and not
  // copied. A path that is just a rectangle ends up as the simpler kind.
  const qvClipRef both = qvClip::Joined(hole, qvClip::Path(nullptr, square.Finish(), {}));
  EXPECT_EQ(both->GetParent(), hole);
  EXPECT_EQ(both->GetKind(), qvClip::Kind::Rectangle);
}

TEST(GlyphOutlines, StandWhereTheGlyphsStand) {
  const auto face =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf");
  ASSERT_TRUE(face);
  const std::uint32_t h = face->GlyphOfCharacter(U'H');
  const qvPlacedGlyph glyphs[] = {{h, 1000, 500}, {h, 2000, 500}};
  qvGlyphOutlines outlines;
  // The matrix makes the glyphs 200 high per em and turns them over, since font outlines have y
  // growing upwards. An H thus reaches up from its baseline at 500.
  outlines.DrawGlyphs(face, {200, 0, 0, -200, 0, 0}, glyphs);
  const qvRectF box = outlines.TakePath()->Bounds();
  EXPECT_NEAR(box.left, 1000, 20);
  EXPECT_NEAR(box.right, 2140, 20);
  EXPECT_NEAR(box.bottom, 500, 0.01);
  EXPECT_NEAR(box.top, 500 - 0.69 * 200, 2);
}

TEST(Connector, JoinsBordersInThreeStyles) {
  const qvRectF a{0, 0, 200, 100}, b{600, 300, 800, 400};
  using Points = std::vector<qvPointF>;
  const auto points = [&](ConnectorStyle style, ElbowOrder order) {
    const qvPathRef path = qvConnectorPath(a, b, style, order);
    return Points(path->Points().begin(), path->Points().end());
  };
  using enum ConnectorStyle;
  // The straight line joins the two nearest corners.
  EXPECT_EQ(points(Straight, {}), (Points{{200, 100}, {600, 300}}));
  // From the middle of the lower side it goes down and then across to the middle of the left side;
  // the other order leaves from the right side and arrives at the top.
  EXPECT_EQ(points(Elbow, ElbowOrder::Automatic), (Points{{100, 100}, {100, 350}, {600, 350}}));
  EXPECT_EQ(points(Elbow, ElbowOrder::AcrossFirst), (Points{{200, 50}, {700, 50}, {700, 300}}));
  // The centres of the boxes, (100, 50) and (700, 350), are two corners of that triangle. The
  // third is their midpoint (400, 200) plus (-300, 600) * sqrt(3) / 2, and the radius is the
  // distance between the centres.
  const Points arc = points(Arc, {});
  // All on the circle around the third corner of an equilateral triangle.
  const qvPointF middle{400 - 150 * std::sqrt(3.0f), 200 + 300 * std::sqrt(3.0f)};
  for (const qvPointF& p : arc) {
    EXPECT_NEAR(std::hypot(p.x - middle.x, p.y - middle.y), std::hypot(600, 300), 0.1);
  }
  EXPECT_TRUE(qvConnectorPath(a, a, Straight)->IsEmpty());
}

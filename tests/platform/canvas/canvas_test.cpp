/*
 * Draws shapes, rules, letters, pictures, groups and masks on small canvases and checks the ink
 * that results. The expected values are areas worked out by hand, samples, a second drawing of the
 * same thing, or single pixels. Painted adds up opacity, so it measures area only where the canvas
 * began empty and the ink is opaque. Tests about cost look at the work a canvas has left, and the
 * last test feeds in numbers, pictures and nesting that no sound page has and then checks that
 * drawing still works.
 */
#include "platform/canvas/canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <utility>

#include "platform/base.h"
#include "platform/canvas/coverage.h"
#include "tests/support/picture_rows.h"
#include "tests/support/spent_page.h"

namespace {

constexpr std::uint32_t white = 0xFFFFFFFF;
constexpr std::uint32_t red = 0xFFFF0000;
constexpr std::uint32_t blue = 0xFF0000FF;

qvPathRef Rectangle(float left, float top, float right, float bottom) {
  qvPathBuilder path;
  path.AddRectangle({left, top, right, bottom});
  return path.Finish();
}

qvPathRef Polygon(std::initializer_list<qvPointF> points) {
  qvPathBuilder path;
  for (const qvPointF& p : points) {
    path.IsEmpty() ? path.MoveTo(p) : path.LineTo(p);
  }
  path.Close();
  return path.Finish();
}

qvPathRef Line(qvPointF from, qvPointF to) {
  qvPathBuilder path;
  path.MoveTo(from);
  path.LineTo(to);
  return path.Finish();
}

// How much ink a canvas that began empty holds, in pixels.
double Painted(const qvCanvas& canvas) {
  double sum = 0;
  for (int y = 0; y < canvas.Height(); ++y) {
    for (const std::uint32_t pixel : canvas.Row(y)) {
      sum += pixel >> 24;
    }
  }
  return sum / 255;
}

// The largest difference in any one of the four bytes, opacity included. The casts to int come
// before the subtraction, which would wrap round in unsigned numbers.
int Near(std::uint32_t a, std::uint32_t b) {
  int most = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
  }
  return most;
}

// Allows each byte to be off by 1 for rounding. The canvas and the place are written out a second
// time for the message, so they shouldn't have side effects.
#define EXPECT_PIXEL(canvas, x, y, expected) \
  EXPECT_LE(Near((canvas).Row(y)[x], expected), 1) << std::hex << (canvas).Row(y)[x]

}  // namespace

// ---- Shapes --------------------------------------------------------------------

TEST(Canvas, CoverageIsTheAreaWithinEachPixel) {
  // A slanted quadrilateral that reaches out of the surface on all sides.
  const qvPointF p[] = {{-7.3f, 4.1f}, {11.2f, -6.6f}, {30.9f, 13.3f}, {9.7f, 27.4f}};
  qvCanvas canvas(24, 20);
  canvas.FillPath(*Polygon({p[0], p[1], p[2], p[3]}), FillRule::EvenOdd, {});
  // The corners run clockwise with y pointing down, so a point within has a cross product of 0 or
  // more with all four edges.
  const auto inside = [&](double x, double y) {
    for (int i = 0; i < 4; ++i) {
      const qvPointF a = p[i], b = p[(i + 1) % 4];
      if ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x) < 0) return false;
    }
    return true;
  };
  constexpr int samples = 32;
  for (int y = 0; y < 20; ++y) {
    for (int x = 0; x < 24; ++x) {
      int hits = 0;
      for (int i = 0; i < samples * samples; ++i) {
        // Tests the centres of a 32 by 32 grid in each pixel. These 1024 samples only come near
        // the true area, hence the tolerance of 3 below.
        hits += inside(x + (i % samples + 0.5) / samples, y + (i / samples + 0.5) / samples);
      }
      ASSERT_NEAR(canvas.Row(y)[x] >> 24, hits * 255.0 / (samples * samples), 3) << x << ' ' << y;
    }
  }
}

TEST(Canvas, FillRulesAndWideShapes) {
  for (const FillRule rule : {FillRule::EvenOdd, FillRule::Winding}) {
    qvCanvas canvas(300, 300);
    qvPathBuilder rings;
    rings.AddEllipse({10, 10, 290, 290});
    rings.AddEllipse({80, 80, 220, 220});
    canvas.FillPath(*rings.Finish(), rule, {});
    // The radii are 140 and 70. Both rings run the same way round, so the winding rule fills the
    // inner one and only the even-odd rule leaves it open.
    const double hole = rule == FillRule::EvenOdd ? 70 * 70 : 0;
    EXPECT_NEAR(Painted(canvas), (140 * 140 - hole) * std::numbers::pi, 40);
  }
}

TEST(Canvas, RulesDrawnAsAreasStay) {
  qvCanvas canvas(20, 20);
  canvas.FillPath(*Rectangle(2, 5.4f, 12, 5.5f), FillRule::Winding, {});
  // The area itself is 10 * 0.1 = 1 pixel of ink. A height that thin is raised to the full row 5,
  // which gives 10.
  EXPECT_EQ(Painted(canvas), 10);
  EXPECT_EQ(canvas.Row(5)[2], 0xFF000000);
}

// Rules are a pixel wide at least, but the outline of a letter would be a blot then.
TEST(Canvas, ThinOutlinesOfLettersStayThin) {
  qvCanvas canvas(20, 20);
  canvas.StrokePath(*Polygon({{4, 4}, {10, 4}, {10, 5}, {5, 5}, {5, 12}, {4, 12}}),
                    {.width = 0.25f}, {});
  // The sides are 6 + 1 + 5 + 7 + 1 + 8 = 28 long, so a quarter of a pixel of width makes 7 pixels
  // of ink.
  EXPECT_NEAR(Painted(canvas), 28 * 0.25, 1);
}

TEST(Canvas, StrokesCoverWhatThePenDoes) {
  struct Case {
    const char* name;
    qvPathRef path;
    qvStroke stroke;
    double area;
  };
  // 60 long. With a pen of 10 that is 600; square caps add 5 at either end, 100 in all, and round
  // ones two half circles of radius 5, which is 25 * pi.
  const qvPathRef line = Line({20, 50}, {80, 50});
  const qvPathRef slanted = Line({20, 20}, {80, 65});  // 75 long
  // With a pen of 10 the ring is 70 * 70 - 50 * 50 = 2400. A bevel cuts a triangle of 5 * 5 / 2 =
  // 12.5 off each corner; a round join puts a quarter circle in place of each 5 by 5 corner, so
  // 2400 - 100 + 25 * pi.
  const qvPathRef corner = Polygon({{20, 20}, {80, 20}, {80, 80}, {20, 80}});
  qvPathBuilder circle;
  circle.AddEllipse({20, 20, 80, 80});
  constexpr double pi = std::numbers::pi;
  // A phase of -6 starts within a gap: 6 off, 20 on, 20 off, 14 on, so 34 * 10 = 340. A single
  // length serves for dash and gap alike. Dashes of length 0 still get their round caps, at 0, 20,
  // 40 and 60. A line that is one point has no direction to lay a square cap along, so it leaves
  // nothing, while a round cap leaves its circle.
  const Case cases[] = {
      {"butt", line, {.width = 10}, 600},
      {"square", line, {.width = 10, .cap = LineCap::Square}, 700},
      {"round", line, {.width = 10, .cap = LineCap::Round}, 600 + 25 * pi},
      {"slanted", slanted, {.width = 4}, 300},
      {"thinnest", slanted, {.width = 0}, 75},
      {"miter", corner, {.width = 10}, 2400},
      {"bevel", corner, {.width = 10, .join = LineJoin::Bevel}, 2400 - 4 * 12.5},
      {"round join", corner, {.width = 10, .join = LineJoin::Round}, 2300 + 25 * pi},
      {"curve", circle.Finish(), {.width = 6}, 60 * pi * 6},
      {"dashes", line, {.width = 10, .dashes = {6, 4}}, 360},
      {"dash phase", line, {.width = 10, .dash_phase = -6, .dashes = {20, 20}}, 340},
      {"odd dashes", line, {.width = 10, .dashes = {10}}, 300},
      {"dots", line, {.width = 6, .cap = LineCap::Round, .dashes = {0, 20}}, 4 * 9 * pi},
      {"point", Line({50, 50}, {50, 50}), {.width = 10, .cap = LineCap::Round}, 25 * pi},
      {"no direction", Line({50, 50}, {50, 50}), {.width = 10, .cap = LineCap::Square}, 0},
  };
  for (const Case& c : cases) {
    qvCanvas canvas(100, 100);
    canvas.StrokePath(*c.path, c.stroke, {});
    // The fixed half pixel gives the small areas, and the one of 0, some room that a share of the
    // area wouldn't.
    EXPECT_NEAR(Painted(canvas), c.area, c.area * 0.015 + 0.5) << c.name;
  }
}

TEST(Canvas, SidesOfARoundedRectangleAreAsThinAsLines) {
  qvCanvas canvas(100, 100);
  qvPathBuilder path;
  path.AddRoundRectangle({10, 10, 90, 90}, 8, 8);
  canvas.StrokePath(*path.Finish(), {.width = 1}, {.smooth = false});
  // Row 50 is clear of the rounded corners and crosses just the two upright sides. Each may touch
  // one pixel, even though nothing is smoothed.
  EXPECT_EQ(std::ranges::count_if(canvas.Row(50), [](auto pixel) { return pixel != 0; }), 2);
}

TEST(Canvas, ALineThatGoesBackOverItselfKeepsItsSoftEdges) {
  // Goes there and back the given number of times. If each pass added its partial coverage to the
  // last, the soft pixels along the edge would turn solid and 50 passes would hold more ink than
  // one.
  const auto painted = [](int times) {
    qvPathBuilder path;
    path.MoveTo({10, 10});
    for (int i = 0; i < times; ++i) {
      path.LineTo({40, 90});
      path.LineTo({10, 10});
    }
    qvCanvas canvas(100, 100);
    canvas.StrokePath(*path.Finish(), {.width = 3}, {});
    return Painted(canvas);
  };
  EXPECT_NEAR(painted(50), painted(1), 1);
}

TEST(Canvas, TheCapsOfManyWideDashesCountAsWork) {
  for (const float width : {150.f, 1e5f}) {
    qvCanvas canvas(100, 100);
    canvas.SetWorkLeft(5'000'000);
    // The line is about 1280 long and a dash with its gap 0.7, so a stroke has some 1800 dashes,
    // each with caps wider than the canvas. Ten such strokes must use up the work allowed, also at
    // 1e5, where the caps reach far beyond the surface.
    const qvStroke dotted{.width = width, .cap = LineCap::Round, .dashes = {0.3f, 0.4f}};
    for (int stroke = 0; stroke < 10; ++stroke)
      canvas.StrokePath(*Line({-500, -400}, {500, 400}), dotted, {});
    EXPECT_LE(canvas.GetWorkLeft(), 0) << width;
  }
}

TEST(Canvas, AShapeOfMoreEdgesThanCanBeKeptEndsThePage) {
  qvPathBuilder path;
  path.MoveTo({0, 0});
  for (int i = 0; i < 100'000; ++i) {
    // Each pair of curves swings across the whole surface and ends where it began, so the path can
    // go on growing. Once its edges are too many, the shape is dropped whole: the work left is
    // gone and no part of it is painted.
    path.CurveTo({3000, 0}, {0, 3500}, {3000, 3500});
    path.CurveTo({0, 3500}, {3000, 0}, {0, 0});
  }
  const qvPathRef curves = path.Finish();
  for (const bool is_line : {false, true}) {
    qvCanvas canvas(3000, 3500);
    if (is_line) {
      canvas.StrokePath(*curves, {.width = 50}, {});
    } else {
      canvas.FillPath(*curves, FillRule::EvenOdd, {});
    }
    EXPECT_LE(canvas.GetWorkLeft(), 0) << is_line;
    EXPECT_EQ(Painted(canvas), 0) << is_line;
  }
}

TEST(Coverage, AShapeIsLeftOutWhenTimeEndsWhileItsEdgesAreSummedUp) {
  struct Sink : qvCoverageSink {
    void Partly(int, int, std::span<const std::uint8_t>) override { ++runs; }
    void Wholly(int, int, int) override { ++runs; }
    int runs = 0;
  } sink;
  qvCoverage coverage;
  const auto fill_square = [&](int times) {
    coverage.Begin({0, 0, 9, 9});
    for (int i = 0; i < times; ++i) {
      // Two upright edges in opposite directions enclose a square from 2 to 4. It covers two rows,
      // so a finished fill sends two runs.
      coverage.AddLine(2, 2, 2, 4);
      coverage.AddLine(4, 4, 4, 2);
    }
    coverage.Finish(FillRule::Winding, true, sink);
    return std::exchange(sink.runs, 0);
  };
  const SpentPage page;
  // With the page's time spent, 5'000 pairs of edges are enough for the fill to notice and give up
  // before it sends a run. A single pair is still finished, on the same object.
  EXPECT_EQ(fill_square(5'000), 0);
  EXPECT_EQ(fill_square(1), 2) << "nothing of the other may be left";
}

TEST(Canvas, ThePenIsStretchedWithThePath) {
  qvCanvas canvas(300, 60);
  canvas.SetMatrix(qvMatrix::Scale(10, 0.1));
  canvas.StrokePath(*Line({5, 100}, {5, 500}), {.width = 2}, {});    // upright: 20 wide, 40 high
  canvas.StrokePath(*Line({10, 300}, {20, 300}), {.width = 2}, {});  // level: 100 wide, 0.2 high
  // The level line brings 100 * 0.2 = 20. It isn't widened to a full pixel here, which would make
  // 100 of it.
  EXPECT_NEAR(Painted(canvas), 800 + 20, 2);
}

TEST(Canvas, ThinRulesAreCrisp) {
  qvCanvas canvas(40, 40);
  canvas.StrokePath(*Line({5, 10.5f}, {35, 10.5f}), {.width = 0.5f}, {});
  canvas.StrokePath(*Rectangle(8.3f, 15.7f, 30.2f, 30.9f), {.width = 1}, {});
  for (int y = 0; y < 40; ++y) {
    for (const std::uint32_t pixel : canvas.Row(y)) {
      // Places such as 8.3 and 15.7 fall between pixels. The rules have to move onto whole ones,
      // since a share of a pixel would show as grey.
      EXPECT_TRUE(pixel == 0 || pixel == 0xFF000000) << y;
    }
  }
}

TEST(Canvas, ARuleOnTheFirstEdgesIsSeen) {
  for (const float place : {0.0f, -6e-5f}) {
    for (const float width : {0.0f, 0.5f}) {
      qvCanvas canvas(40, 40);
      canvas.StrokePath(*Line({place, 0}, {place, 40}), {.width = width}, {});
      canvas.StrokePath(*Line({0, place}, {40, place}), {.width = width}, {});
      // The two rules share the pixel where they cross, hence 39 for the second. A place of -6e-5
      // is just off the surface; rounded down it would put the rule in column or row -1, where
      // nothing is seen.
      EXPECT_EQ(Painted(canvas), 40 + 39) << place << ' ' << width;
    }
  }
}

TEST(Canvas, ALineOfAlmostNoWidthLooksLikeOneOfNone) {
  const auto paint = [](float width) {
    qvCanvas canvas(40, 40);
    canvas.StrokePath(*Line({5, 5}, {35, 25}), {.width = width}, {});
    return Painted(canvas);
  };
  // The line is about 36 long, so more than 20 of ink means it is plainly there. A width of 1e-4
  // must be raised to the same least width and not fade to nothing.
  EXPECT_GT(paint(0), 20);
  EXPECT_EQ(paint(1e-4f), paint(0));
}

TEST(Canvas, APointThatStandsTwiceMakesNoCornerInARule) {
  qvPathBuilder line;
  line.MoveTo({20.3f, 10});
  line.LineTo({20.3f, 10});
  line.LineTo({20.3f, 14});
  qvCanvas canvas(40, 40);
  canvas.StrokePath(*line.Finish(), {.width = 20}, {});
  // The repeated start makes a piece with no length and no direction. It must add neither a join
  // nor a cap, so only the upright piece, 4 long and 20 wide, is left.
  EXPECT_NEAR(Painted(canvas), 4 * 20, 1);
}

// ---- Clips ---------------------------------------------------------------------

TEST(Canvas, ClipsNarrowEachOther) {
  qvCanvas canvas(100, 100);
  qvPathBuilder circle;
  circle.AddEllipse({0, 0, 100, 100});
  canvas.ClipToPath(*circle.Finish(), FillRule::Winding);
  const qvCanvasClip round = canvas.GetClip();
  // The right half without its upper part leaves the lower right quarter of the circle, 2500 * pi
  // / 4 = 625 * pi.
  canvas.ClipToRectangle({50, 0, 100, 100});
  canvas.ClipOutRectangle({50, 0, 100, 50});
  canvas.FillPath(*Rectangle(0, 0, 100, 100), FillRule::Winding, {});
  EXPECT_NEAR(Painted(canvas), 625 * std::numbers::pi, 5);
  // The clip taken earlier isn't touched by the narrowing since, so the whole circle can be
  // painted again. The quarter already there is opaque and adds next to nothing.
  canvas.SetClip(round);
  canvas.FillPath(*Rectangle(0, 0, 100, 100), FillRule::Winding, {});
  EXPECT_NEAR(Painted(canvas), 2500 * std::numbers::pi, 20);
  // A rectangle of no width leaves nothing to paint on. If it were taken for no clip at all, red
  // would show.
  canvas.ClipToRectangle({7, 7, 7, 20});
  canvas.FillPath(*Rectangle(0, 0, 100, 100), FillRule::Winding, {.color = red});
  EXPECT_EQ(canvas.Row(15)[50], 0xFF000000);
}

// ---- Glyphs --------------------------------------------------------------------

TEST(Canvas, GlyphsStandOnTheirGridAndAsPaths) {
  // The test needs this font installed in this place and fails at the next line without it.
  const auto face =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf");
  ASSERT_TRUE(face);
  const std::uint32_t glyph = face->GlyphOfCharacter(U'g');
  // Where a glyph comes to stand that is a quarter of a pixel to the right, and below.
  const std::pair<double, qvPointF> cases[] = {{14, {0.25, 0}}, {60, {0, 0}}, {250, {0.25, 0.25}}};
  // At 14 the quarter across is kept and the one downwards dropped, at 60 both are dropped, and at
  // 250 the glyph stands exactly where it was put. The second canvas gets the outline at that
  // place by its matrix.
  for (const auto& [size, shift] : cases) {
    qvCanvas text(200, 300), path(200, 300);
    const qvPlacedGlyph placed[] = {{glyph, 20.25f, 200.25f}};
    // The height is negative because outlines have y pointing up and the canvas has it pointing
    // down.
    text.DrawGlyphs(face, qvMatrix::Scale(size, -size), placed, {});
    const double unit = size / face->UnitsPerEm();
    path.SetMatrix({unit, 0, 0, -unit, 20 + shift.x, 200 + shift.y});
    path.FillPath(*face->Outline(glyph), FillRule::Winding, {});
    int off = 0;
    for (int y = 0; y < 300; ++y) {
      for (int x = 0; x < 200; ++x) {
        off = std::max(off, Near(text.Row(y)[x], path.Row(y)[x]));
      }
    }
    EXPECT_LE(off, 2) << size;
    // Two blank canvases would agree as well, so some ink is asked for: at 14, more than 19.6
    // pixels.
    EXPECT_GT(Painted(text), size * size / 10);
  }
}

// ---- Pictures ------------------------------------------------------------------

TEST(Canvas, PicturesAreAveragedDown) {
  struct Case {
    qvPictureRows::Format format;
    int width, height;
    std::uint32_t expected;
  };
  using enum qvPictureRows::Format;
  // A chequered board becomes its mean, whatever the ratio.
  const Case cases[] = {{Bits, 800, 800, 0xFF808080},
                        {Bits, 150, 150, 0xFF808080},
                        {Gray, 333, 777, 0xFF808080},
                        {BGRA, 640, 480, 0xFF800080}};
  // From 800 to 100, each pixel averages 8 by 8, with 32 of each colour. From 150 it is only 1.5
  // by 1.5, where one colour can outweigh the other, so more deviation is allowed there.
  for (const Case& c : cases) {
    TestRows rows(c.format, c.width, c.height, [&](int x, int y) -> std::uint32_t {
      const bool odd = (x + y) % 2;
      return c.format == BGRA ? odd ? red : blue : odd ? 255 : 0;
    });
    qvCanvas canvas(100, 100);
    ASSERT_TRUE(canvas.DrawPicture({.rows = &rows, .placement = qvMatrix::Scale(100, 100)}, {}));
    for (int y = 2; y < 98; ++y) {
      for (int x = 2; x < 98; ++x) {
        // Boxes of few pixels can't hold equally many of both.
        ASSERT_LE(Near(canvas.Row(y)[x], c.expected), c.width < 200 ? 30 : 16) << x << ' ' << y;
      }
    }
  }
}

TEST(Canvas, PicturesStandWhereThePlacementSays) {
  // Four colours, so that every turn and mirror shows.
  constexpr std::uint32_t colors[] = {0xFF110000, 0xFF002200, 0xFF000033, 0xFF444444};
  TestRows rows(qvPictureRows::Format::BGRA, 2, 2, [&](int x, int y) { return colors[y * 2 + x]; });
  struct Case {
    qvMatrix placement;
    int order[4];  // top left, top right, bottom left, bottom right
  };
  // A placement carries the unit square onto the canvas. In the quarter turn x = 20 - 20v and y =
  // 20u, so the picture's top left lands at the top right. The last case is off a true turn by
  // 0.0001 and has to look the same.
  const Case cases[] = {
      {{20, 0, 0, 20, 0, 0}, {0, 1, 2, 3}},
      {{20, 0, 0, -20, 0, 20}, {2, 3, 0, 1}},
      {{0, 20, -20, 0, 20, 0}, {2, 0, 3, 1}},  // a quarter turn
      {{0.0001, 20, -20, 0, 20, 0}, {2, 0, 3, 1}},
  };
  for (const Case& c : cases) {
    qvCanvas canvas(20, 20);
    using enum qvCanvas::Picture::Enlarge;
    // Squares keeps each of the four pixels a flat block of 10 by 10, so that the places tried
    // below show pure colours.
    canvas.DrawPicture({.rows = &rows, .placement = c.placement, .enlarge = Squares}, {});
    const int places[4][2] = {{3, 3}, {16, 3}, {3, 16}, {16, 16}};
    for (int i = 0; i < 4; ++i) {
      EXPECT_PIXEL(canvas, places[i][0], places[i][1], colors[c.order[i]]);
    }
  }
  // Pieces side by side leave no seam.
  qvCanvas canvas(100, 10);
  TestRows black(qvPictureRows::Format::Gray, 1, 1, [](int, int) { return 0; });
  // The joints at 3.33, 6.66 and so on lie within pixels, where two soft edges would add up to
  // less than full ink. The pieces end at 99.9, and the last column has to be solid too, for 100 *
  // 10 = 1000.
  for (int i = 0; i < 30; ++i) {
    canvas.DrawPicture({.rows = &black, .placement = {3.33, 0, 0, 10, i * 3.33, 0}}, {});
  }
  EXPECT_EQ(Painted(canvas), 1000);
}

TEST(Canvas, MasksStencilsAndMatte) {
  const auto place = qvMatrix::Scale(8, 8);
  TestRows gray(qvPictureRows::Format::Gray, 8, 8, [](int, int) { return 200; });
  // The mask has 2 by 2 pixels and the picture 8 by 8; each is stretched over the placement by
  // itself.
  TestRows half(qvPictureRows::Format::Gray, 2, 2, [](int x, int) { return x ? 128 : 0; });
  qvCanvas canvas(8, 8, white);
  canvas.DrawPicture({.rows = &gray,
                      .mask = &half,
                      .placement = place,
                      .enlarge = qvCanvas::Picture::Enlarge::Squares},
                     {});
  EXPECT_PIXEL(canvas, 1, 1, white);
  EXPECT_PIXEL(canvas, 6, 1, 0xFFE3E3E3);  // half way from white to 200

  // 0 is painted with the ink, 1 is left.
  TestRows stencil(qvPictureRows::Format::Bits, 8, 8, [](int x, int) { return x < 4; });
  qvCanvas stamped(8, 8, white);
  stamped.DrawPicture({.rows = &stencil, .placement = place, .stencil = true}, {.color = red});
  EXPECT_PIXEL(stamped, 1, 1, white);
  EXPECT_PIXEL(stamped, 6, 1, red);

  // Colour 200 mixed into black by half is stored as 100, and must come out as 200.
  TestRows mixed(qvPictureRows::Format::Gray, 8, 8, [](int, int) { return 100; });
  TestRows all_half(qvPictureRows::Format::Gray, 8, 8, [](int, int) { return 128; });
  qvCanvas unmixed(8, 8);
  // The canvas holds colour times opacity, so 200 at an opacity of 128 reads as 100, or 0x64.
  // Without taking the matte out it would be 50.
  unmixed.DrawPicture({.rows = &mixed, .mask = &all_half, .placement = place, .matte = 0}, {});
  EXPECT_PIXEL(unmixed, 4, 4, 0x80646464);
}

// ---- Groups --------------------------------------------------------------------

TEST(Canvas, GroupsMeetThePageAsOnePicture) {
  const qvPathRef left = Rectangle(0, 0, 20, 30), right = Rectangle(10, 0, 30, 30);
  struct Case {
    const char* name;
    bool isolated, knockout;
    BlendMode inner;
    // Read at x = 15, where the blue lies over the red, and at x = 25, where it has only the page
    // below it.
    std::uint32_t both, right_only;
  };
  // Blue at half opacity over opaque red, on a yellow page, the group as a whole opaque.
  const Case cases[] = {
      {"isolated", true, false, BlendMode::Normal, 0xFF7F0080, 0xFF7F7F80},
      {"knockout", true, true, BlendMode::Normal, 0xFF7F7F80, 0xFF7F7F80},
      // Multiplied with the red below: black. With the page: blue times yellow, black as well.
      {"mixes with the page", false, false, BlendMode::Multiply, 0xFF7F0000, 0xFF7F7F00},
      {"doesn't", true, false, BlendMode::Multiply, 0xFF7F0000, 0xFF7F7F80},
      {"knocks out and mixes", false, true, BlendMode::Multiply, 0xFF7F7F00, 0xFF7F7F00},
  };
  for (const Case& c : cases) {
    qvCanvas canvas(30, 30, 0xFFFFFF00);
    // In an isolated group the first shape finds nothing below it, so multiplied blue stays blue
    // at 25; otherwise it meets the yellow and turns black. Knockout sets each shape against what
    // lay there when the group began, so no red is left at 15.
    canvas.BeginGroup({{0, 0, 30, 30}, c.isolated, c.knockout});
    canvas.FillPath(*left, FillRule::Winding, {.color = red});
    canvas.FillPath(*right, FillRule::Winding, {.color = blue, .opacity = 0.5f, .blend = c.inner});
    canvas.EndGroup({});
    SCOPED_TRACE(c.name);
    EXPECT_PIXEL(canvas, 5, 5, red);
    EXPECT_PIXEL(canvas, 15, 5, c.both);
    EXPECT_PIXEL(canvas, 25, 5, c.right_only);
  }
}

TEST(Canvas, AGroupInAKnockoutGroupReplacesOnlyWhatItTouches) {
  qvCanvas canvas(30, 10, white);
  canvas.BeginGroup({{0, 0, 30, 10}, true, true});
  canvas.FillPath(*Rectangle(0, 0, 30, 10), FillRule::Winding, {.color = red});
  canvas.BeginGroup({{0, 0, 30, 10}, true, false});
  canvas.FillPath(*Rectangle(10, 0, 20, 10), FillRule::Winding, {.color = blue, .opacity = 0.5f});
  canvas.EndGroup({});
  // Ink of opacity 0 still counts as touching: it takes the red away from 20 to 25, and the white
  // page shows there.
  canvas.FillPath(*Rectangle(20, 0, 25, 10), FillRule::Winding, {.opacity = 0});
  canvas.EndGroup({});
  EXPECT_PIXEL(canvas, 5, 5, red);
  // Half blue on white, with no red in it. The inner group's box spans all 30 columns, yet only
  // where something was painted in it does it replace the red, which therefore stays at 5.
  EXPECT_PIXEL(canvas, 15, 5, 0xFF7F7FFF);
  EXPECT_PIXEL(canvas, 22, 5, white);
}

TEST(Canvas, SoftMasksByLuminosityAndOpacity) {
  std::vector<std::uint8_t> inverted(256);
  // Filled from the back: entry 255 gets 0 and entry 0 gets 255.
  std::iota(inverted.rbegin(), inverted.rend(), 0);
  struct Case {
    qvCanvas::MaskRule rule;
    // Worked through: over black the mask is 0.6 * 0.5 = 0.3, which leaves 0.7 * 255, or 0xB2.
    // Over white it is 0.3 + 0.5 = 0.8 and leaves 0x33. Inverted, 0.3 becomes 0.7 and leaves 0x4D.
    // By opacity alone it is 0.5 and leaves 0x7F.
    std::uint32_t inside, outside;  // what is left of black ink on white
  };
  // The mask: a rectangle in 60 % grey at half opacity.
  const Case cases[] = {
      {{.luminosity = true}, 0xFFB2B2B2, 0xFFFFFFFF},
      {{.luminosity = true, .backdrop = 0xFFFFFF}, 0xFF333333, 0xFF000000},
      {{.luminosity = true, .transfer = inverted}, 0xFF4D4D4D, 0xFF000000},
      {{.luminosity = false}, 0xFF7F7F7F, 0xFFFFFFFF},
  };
  for (const Case& c : cases) {
    qvCanvas canvas(30, 10, white);
    canvas.BeginGroup({.box = {5, 0, 20, 10}});
    canvas.FillPath(*Rectangle(10, 0, 20, 10), FillRule::Winding,
                    {.color = 0xFF999999, .opacity = 0.5f});
    const qvMaskRef mask = canvas.EndMask(c.rule);
    // Ending a mask must not paint the group on the page.
    EXPECT_PIXEL(canvas, 15, 5, white);
    canvas.FillPath(*Rectangle(0, 0, 30, 10), FillRule::Winding, {.mask = mask});
    EXPECT_PIXEL(canvas, 15, 5, c.inside);
    // Column 7 is within the group's box but outside the rectangle, and 25 is outside the box.
    // Both must give the same, so backdrop and transfer hold beyond the box as well.
    EXPECT_PIXEL(canvas, 7, 5, c.outside);
    EXPECT_PIXEL(canvas, 25, 5, c.outside);
  }
}

// ---- Hostile input -------------------------------------------------------------

TEST(Canvas, SurvivesWhatNoPageShouldHold) {
  qvCanvas canvas(50, 50);
  const float huge = 1e30f, none = NAN;
  const qvPathRef wild[] = {
      Polygon({{-huge, -huge}, {huge, -huge}, {huge, huge}, {-huge, huge}, {0, 0}}),
      Polygon({{none, 0}, {10, none}, {20, 20}}),
      Line({-huge, 10}, {huge, 10}),
      Line({INFINITY, 10}, {5, 10}),
  };
  for (const qvPathRef& path : wild) {
    // Besides the plain matrix: one that overflows, one that flattens the plane to a line (1 * 4 -
    // 2 * 2 = 0), one with NAN and one that maps everything to a single point.
    for (const qvMatrix& m :
         {qvMatrix(), qvMatrix{1e30, 0, 0, 1e30, 0, 0}, qvMatrix{1, 2, 2, 4, 0, 0},
          qvMatrix{none, 0, 0, 1, 0, 0}, qvMatrix{0, 0, 0, 0, 0, 0}}) {
      canvas.SetMatrix(m);
      canvas.FillPath(*path, FillRule::Winding, {});
      canvas.StrokePath(*path, {.width = 0}, {});
      canvas.StrokePath(*path, {.width = huge, .dashes = {1, 1e-9f}}, {});
      canvas.StrokePath(*path, {.width = 1, .dash_phase = huge, .dashes = {2, 2}}, {});
      canvas.ClipToPath(*path, FillRule::EvenOdd);
      TestRows pixel(qvPictureRows::Format::Gray, 1, 1, [](int, int) { return 0; });
      canvas.DrawPicture({.rows = &pixel}, {});
      canvas.BeginGroup({.box = {-huge, -huge, huge, huge}});
      canvas.EndGroup({});
      // Without this, the clip to a wild path would carry over and leave the following rounds
      // little or nothing to draw on.
      canvas.ResetClip();
    }
  }
  // The rest of the page is drawn.
  canvas.SetMatrix({});
  canvas.FillPath(*Rectangle(10, 10, 20, 20), FillRule::Winding, {.color = red});
  EXPECT_EQ(canvas.Row(15)[15], red);

  // Pictures that announce more than they hold.
  class Liar : public qvPictureRows {
   public:
    // At four bytes a pixel this announces 16 GiB, and the number of pixels no longer fits in 32
    // bits. Yet the first row already fails, so the red drawn before has to stay.
    int Width() const override { return 65536; }
    int Height() const override { return 65536; }
    Format GetFormat() const override { return Format::BGRA; }
    bool Rewind() override { return true; }
    bool ReadRow(std::span<std::uint8_t>) override { return false; }
  } liar;
  canvas.DrawPicture({.rows = &liar, .placement = qvMatrix::Scale(1e6, 1e6)}, {});
  EXPECT_EQ(canvas.Row(15)[15], red);
  EXPECT_THROW(qvCanvas(1 << 30, 1 << 30), qvResultException);

  // Layers that no memory would hold are drawn as they come.
  for (int i = 0; i < 20'000; ++i) {
    canvas.BeginGroup({{0, 0, 50, 50}, false, false});
  }
  canvas.FillPath(*Rectangle(10, 10, 20, 20), FillRule::Winding, {.color = blue});
  // Each BeginGroup needs its EndGroup, also where the nesting is so deep that a group gets no
  // layer of its own.
  for (int i = 0; i < 20'000; ++i) {
    canvas.EndGroup({});
  }
  EXPECT_EQ(canvas.Row(15)[15], blue);
}

// The screen devices on a canvas.
#include <gtest/gtest.h>

#include <cmath>

#include "dc/screen/canvas_png.h"
#include "dc/screen/windows_dc.h"
#include "imaging/files/png.h"
#include "tests/dc/test_page.h"

namespace {

constexpr std::uint32_t white = 0xFFFFFFFF;

// A canvas with a device on it, a pixel for each 20 twips unless said otherwise.
struct Screen {
  qvCanvas canvas;
  // Declared after the canvas it draws on, so it is destroyed first, while the canvas still
  // exists.
  std::unique_ptr<qvGdiplusDC> dc;
  Screen(int width, int height, const qvMatrix& matrix = qvMatrix::Scale(0.05, 0.05))
      : canvas(width, height, white) {
    canvas.SetMatrix(matrix);
    dc = std::make_unique<qvGdiplusDC>(canvas);
    dc->SelectPen(qvPen::None());
  }
  std::uint32_t At(int x, int y) const { return canvas.Row(y)[x]; }
};

}  // namespace

// Windows repaint small parts of a page. Nothing may depend on what else is seen.
TEST(ScreenDC, APartLooksLikeTheSamePartOfThePage) {
  constexpr double scale = 0.07;
  constexpr int width = static_cast<int>(test_page.right * scale);
  constexpr int height = static_cast<int>(test_page.bottom * scale);
  Screen whole(width, height, qvMatrix::Scale(scale, scale));
  DrawTestPage(*whole.dc);
  constexpr int part = 120;
  for (const qvPoint corner : {qvPoint{40, 10}, {200, 130}, {440, 260}, {300, 430}}) {
    // Scaled as the whole page and then moved, so pixel (0, 0) here is the corner pixel there.
    // Each corner plus 120 stays within the 588 by 833 pixels of the page, so At never reads
    // outside.
    Screen screen(part, part,
                  qvMatrix::Scale(scale, scale).Then(qvMatrix::Translation(-corner.x, -corner.y)));
    DrawTestPage(*screen.dc);
    int different = 0;
    for (int y = 0; y < part; ++y) {
      for (int x = 0; x < part; ++x) {
        const std::uint32_t a = screen.At(x, y), b = whole.At(corner.x + x, corner.y + y);
        for (int shift = 0; shift < 24; shift += 8) {
          // Blue, green and red are compared one by one and may differ by 3; the alpha byte on top
          // is left out.
          different += std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > 3;
        }
      }
    }
    EXPECT_EQ(different, 0) << corner.x << ' ' << corner.y;
  }
}

TEST(ScreenDC, LeavesTheCanvasAsItWas) {
  qvCanvas canvas(50, 50, white);
  canvas.SetMatrix(qvMatrix::Scale(0.1, 0.1));
  canvas.ClipToRectangle({100, 100, 300, 300});
  {
    qvGdiplusDC dc(canvas);
    dc.SetViewportOrigin({200, 0});
    dc.SetClipPath(qvClip::Rectangle(nullptr, {0, 0, 1, 1}));
    // The group is still open and the origin and clip still changed when the device goes, so its
    // destructor has to undo them all.
    dc.BeginGroup({.box = {0, 0, 500, 500}, .isolated = true});
    dc.ResetClip();  // as far as the group's box within the canvas's clip
    dc.DrawRectangle({0, 0, 5000, 5000});
  }
  EXPECT_EQ(canvas.GetMatrix(), qvMatrix::Scale(0.1, 0.1));
  EXPECT_EQ(canvas.GetClip().box, (qvRect{10, 10, 30, 30}));
  // The clip covers rows 10 to 29, so row 9 is just above it and must be untouched by the large
  // rectangle.
  EXPECT_EQ(canvas.Row(9)[15], white);
}

TEST(ScreenDC, ClipsComeBackWithTheState) {
  Screen screen(100, 100);
  qvDC& dc = *screen.dc;
  dc.SelectBrush(qvFill::Solid(0));
  // So many that no clip can be worked out anew for each.
  for (int i = 0; i < 20'000; ++i) {
    dc.SaveState();
    // Each clip is built on the one before and is a little narrower; the last ends at 2000 - 19999
    // / 20 = 1000.05 twips, pixel 50. That is why column 48 gets ink and column 52 doesn't.
    dc.SetClipPath(qvClip::Rectangle(dc.State().clip, {0, 0, 2000 - i / 20.0f, 2000}));
  }
  dc.DrawRectangle({0, 0, 2000, 1000});
  while (dc.RestoreState()) {
  }
  dc.DrawRectangle({0, 1000, 2000, 2000});
  EXPECT_EQ(screen.At(48, 10), 0xFF000000);
  EXPECT_EQ(screen.At(52, 10), white);
  EXPECT_EQ(screen.At(99, 60), 0xFF000000);
}

TEST(ScreenDC, TwoTextsMakeOneClip) {
  const auto face =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationSans-Bold.ttf");
  ASSERT_TRUE(face);
  Screen screen(100, 50);
  qvDC& dc = *screen.dc;
  dc.SetTextRenderMode(TextRenderMode::Clip);
  const std::uint32_t bar = face->GlyphOfCharacter(U'l');
  // The bars start near pixels 10 and 60. If the second text narrowed the clip of the first
  // instead of adding to it, nothing would be left to paint.
  for (const float x : {200.0f, 1200.0f}) {
    const qvPlacedGlyph glyph[] = {{bar, x, 800}};
    dc.DrawGlyphs(face, qvMatrix::Scale(800, -800), glyph);
  }
  dc.ApplyTextClip();
  dc.SelectBrush(qvFill::Solid(0));
  dc.DrawRectangle({0, 0, 2000, 1000});
  EXPECT_EQ(screen.At(15, 25), 0xFF000000);
  EXPECT_EQ(screen.At(65, 25), 0xFF000000);
  EXPECT_EQ(screen.At(40, 25), white);
}

TEST(ScreenDC, ObjectsWithASoftMaskAreMasked) {
  int drawn = 0;
  const auto left_half = [&](qvDC& mask) {
    ++drawn;
    mask.SelectPen(qvPen::None());
    mask.SelectBrush(qvFill::Solid(qvRGB(255, 255, 255)));
    mask.DrawRectangle({0, 0, 1000, 2000});
  };
  Screen screen(100, 100);
  qvDC& dc = *screen.dc;
  qvTransparency masked;
  // White in a luminosity mask lets everything through, and where the mask paints nothing the
  // object is hidden: only pixels left of 50 show.
  masked.soft_mask = qvRef<IqvSoftMask>::Adopt(new TestMask({0, 0, 2000, 2000}, true, left_half));
  dc.SetTransparency(masked);
  dc.SelectBrush(qvFill::Solid(qvRGB(255, 0, 0)));
  // The first object is small, outlined and clipped; the mask must serve the second one too.
  dc.SetClipPath(qvClip::Rectangle(nullptr, {0, 0, 2000, 1000}));
  dc.SelectPen(qvPen(20, qvRGB(255, 0, 0)));
  dc.DrawRectangle({400, 400, 600, 600});
  dc.SelectPen(qvPen::None());
  dc.ResetClip();
  dc.DrawRectangle({0, 1000, 2000, 2000});
  EXPECT_EQ(screen.At(25, 25), 0xFFFF0000);
  EXPECT_EQ(screen.At(25, 75), 0xFFFF0000);
  EXPECT_EQ(screen.At(75, 75), white);
  EXPECT_EQ(drawn, 1);
}

TEST(ScreenDC, PatternsThatHoldThemselvesEnd) {
  Screen screen(100, 100);
  TestTiles* pattern = nullptr;
  int cells = 0;
  // The function takes pattern by reference because the pointer is set only when the constructor
  // has returned. The cell fills its lower right quarter with the pattern itself.
  pattern = new TestTiles({{0, 0, 1000, 1000}, {1000, 1000}, {}}, [&](qvDC& dc) {
    ++cells;
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(qvFill::Solid(0));
    dc.DrawRectangle({0, 0, 500, 500});
    dc.SelectBrush(qvFill::Brush(pattern));
    dc.DrawRectangle({500, 500, 1000, 1000});
  });
  const auto owner = qvRef<IqvFill>::Adopt(pattern);
  screen.dc->SelectBrush(qvFill::Brush(pattern));
  screen.dc->DrawRectangle({0, 0, 2000, 2000});
  EXPECT_EQ(screen.At(10, 10), 0xFF000000);
  EXPECT_EQ(screen.At(60, 10), 0xFF000000);
  // Unchecked, each cell would ask for further cells without end; the bound leaves a device free
  // to choose how deep it goes.
  EXPECT_LT(cells, 200);
}

TEST(ScreenDC, TilesRepeatWithoutDrift) {
  // 7.3 pixels a step: far from whole ones.
  Screen screen(1000, 40);
  const auto bar = [](qvDC& dc) {
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(qvFill::Solid(0));
    dc.DrawRectangle({0, 0, 73, 400});
  };
  screen.dc->SelectBrush(qvFill::Brush(
      qvRef<IqvFill>::Adopt(new TestTiles({{0, 0, 146, 400}, {146, 400}, {}}, bar)).get()));
  screen.dc->DrawRectangle({0, 0, 20000, 800});
  for (int i = 0; i < 130; ++i) {
    const double left = i * 7.3;
    // The bar covers 73 / 20 = 3.65 of the 7.3 pixels, so 1.8 is inside it and 5.5 in the gap.
    // With the step rounded to 7 pixels, tile 20 would already be 6 pixels off.
    EXPECT_EQ(screen.At(static_cast<int>(left + 1.8), 10), 0xFF000000) << i;
    EXPECT_EQ(screen.At(static_cast<int>(left + 5.5), 10), white) << i;
  }
}

TEST(ScreenDC, CanvasesBecomePngPictures) {
  struct Case {
    std::uint32_t background;
    COLORREF ink;
    // Its length is also the number of samples a pixel must have in the file: one for gray, three
    // for colour, four with alpha.
    std::vector<std::uint8_t> pixel;  // of the ink
  };
  const Case cases[] = {{white, qvRGB(90, 90, 90), {90}},
                        {white, qvRGB(10, 20, 30), {10, 20, 30}},
                        {0, qvRGB(10, 20, 30) | 0x80000000, {10, 20, 30, 128}}};
  for (const Case& c : cases) {
    qvCanvas canvas(5, 3, c.background);
    {
      qvGdiplusDC dc(canvas);
      dc.SelectPen(qvPen::None());
      dc.SelectBrush(qvFill::Solid(c.ink));
      // Just the last pixel, number 2 * 5 + 4 = 14, where the samples are read below.
      dc.DrawRectangle({4, 2, 5, 3});
    }
    std::vector<std::uint8_t> file;
    ASSERT_TRUE(qvWritePng(canvas, [&](std::span<const std::uint8_t> bytes) {
      file.insert(file.end(), bytes.begin(), bytes.end());
      return true;
    }));
    PngImage image;
    ASSERT_EQ(img_png_decode(file, image, Limits()), IMG_OK);
    ASSERT_EQ(image.samples.size(), 15 * c.pixel.size());
    for (std::size_t i = 0; i < c.pixel.size(); ++i) {
      EXPECT_NEAR(image.samples[14 * c.pixel.size() + i], c.pixel[i], 1);
    }
  }
}

/*
 * Draws the comparison page as bands from top to bottom: lines, fills, blending, pictures, text
 * and clips, each by its own function that gets the band's upper edge in twips. The functions
 * share one device and its state, so they select the pens and brushes they depend on and clear the
 * clips and transparency that would change the bands after them. Tiles and masks carry functions
 * that draw when the device asks for them. The checkered shading computes its pixels from page
 * coordinates, so its squares stay in place whichever part of the page is drawn.
 */
#include "tests/dc/test_page.h"

#include <cmath>
#include <string_view>

#include "tests/support/picture_rows.h"

namespace {

constexpr COLORREF red = qvRGB(204, 51, 51);
constexpr COLORREF green = qvRGB(40, 160, 70);
constexpr COLORREF blue = qvRGB(50, 80, 200);

template <class T>
qvFill FillOf(T* brush) {
  // The local reference lets go on return, so the brush lives on only through the reference that
  // the qvFill holds.
  const auto owner = qvRef<IqvFill>::Adopt(brush);
  return qvFill::Brush(owner.get());
}

qvPathRef Star(float x, float y, float radius) {
  qvPathBuilder path;
  for (int i = 0; i < 5; ++i) {
    // Steps of 144 degrees join every second corner, beginning at the top (-90). The lines cross,
    // so the middle is wound twice: open with EvenOdd, filled with Winding.
    const double angle = (i * 144 - 90) * 3.14159265 / 180;
    const qvPointF p{x + radius * static_cast<float>(std::cos(angle)),
                     y + radius * static_cast<float>(std::sin(angle))};
    i == 0 ? path.MoveTo(p) : path.LineTo(p);
  }
  path.Close();
  return path.Finish();
}

qvPathRef Ellipse(const qvRectF& box) {
  qvPathBuilder path;
  path.AddEllipse(box);
  return path.Finish();
}

void DrawLines(qvDC& dc, float top) {
  dc.SelectBrush(qvFill::None());
  for (int i = 0; i < 3; ++i) {
    qvPen pen(140, blue);
    pen.SetLineCap(static_cast<LineCap>(i));
    pen.SetLineJoin(static_cast<LineJoin>(i));
    dc.SelectPen(pen);
    const float x = 500 + static_cast<float>(i) * 900;
    qvPathBuilder zigzag;
    zigzag.MoveTo({x, top + 100});
    zigzag.LineTo({x + 500, top + 100});
    zigzag.LineTo({x, top + 700});
    zigzag.LineTo({x + 500, top + 700});
    dc.DrawPath(zigzag.Finish(), FillRule::EvenOdd);
  }
  for (int i = 0; i < 8; ++i) {
    qvPen pen(static_cast<float>(i) * 10, 0);  // the first is a hairline
    // Dashes begin with the fifth line, and one of them grows with i: {6, 3, 2, 3} for i = 4 up to
    // {6, 3, 3.5, 3} for i = 7.
    if (i >= 4) pen.SetDashArray(std::vector<float>{6, 3, 0.5f * static_cast<float>(i), 3});
    dc.SelectPen(pen);
    const float y = top + 50 + static_cast<float>(i) * 100;
    dc.DrawLine(3200, y, 5000, y + 30);
  }
  qvPen dots(60, red);
  // Dashes without length are visible only by their round caps, as dots as wide as the pen.
  dots.SetDashArray(std::vector<float>{0, 6});
  dots.SetLineCap(LineCap::Round);
  dc.SelectPen(dots);
  dc.DrawPath(Ellipse({5300, top, 6300, top + 800}), FillRule::EvenOdd);
  dc.SelectPen(qvPen(20, 0));
  dc.DrawRoundRect({6600, top, 7900, top + 350}, 5);
  // Both points lie at half height of the box, so the arc is half an ellipse whichever way round
  // it is drawn.
  dc.DrawArc({6600, top + 450, 7900, top + 1150}, {7900, top + 800}, {6600, top + 800});
}

void DrawFills(qvDC& dc, float top) {
  dc.SelectPen(qvPen(20, 0));
  dc.SelectBrush(qvFill::Solid(red));
  dc.DrawPath(Star(900, top + 500, 500), FillRule::EvenOdd);
  dc.DrawPath(Star(2000, top + 500, 500), FillRule::Winding);
  for (int i = 1; i <= 6; ++i) {
    // The loop counts styles from 1, hence i - 1 for the place: style 5 stands in the second
    // column of the second row, at x = 3300 and y = top + 520.
    dc.SelectBrush(qvFill::Hatched(static_cast<HatchStyle>(i), green));
    const float x = 2700 + static_cast<float>((i - 1) % 3) * 600;
    const float y = top + static_cast<float>((i - 1) / 3) * 520;
    dc.DrawRectangle({x, y, x + 500, y + 430});
  }

  qvGradient gradient;
  gradient.start = {4600, top};
  gradient.end = {5500, top + 400};
  gradient.stops = {{0, red}, {0.5f, qvRGB(255, 240, 120)}, {1, blue}};
  dc.SelectBrush(FillOf(new TestGradient(gradient)));
  dc.DrawRectangle({4600, top, 5500, top + 950});
  gradient.kind = qvGradient::Kind::Radial;
  gradient.start = {5900, top + 300};
  gradient.end = {6100, top + 450};
  // TestGradient calls itself radial by this radius, not by kind. The start is 250 from the end
  // centre (200 across, 150 down), so it lies inside the circle of 450 but off its middle.
  gradient.end_radius = 450;
  dc.SelectBrush(FillOf(new TestGradient(gradient)));
  dc.DrawPath(Ellipse({5650, top, 6550, top + 900}), FillRule::Winding);

  const auto cell = [](qvDC& tile) {
    tile.SelectPen(qvPen(15, blue));
    tile.SelectBrush(qvFill::Solid(qvRGB(255, 220, 100)));
    tile.DrawEllipse({10, 10, 130, 90});
  };
  const qvTiling straight{{0, 0, 150, 100}, {150, 100}, {}};
  dc.SelectBrush(FillOf(new TestTiles(straight, cell)));
  dc.DrawRectangle({6700, top, 7900, top + 450});
  // Cells of 150 by 100 at steps of 170 by 120 leave gaps of 20, where the straight tiling has
  // none.
  const qvTiling askew{{0, 0, 150, 100}, {170, 120}, qvMatrix::Rotation(30)};
  dc.SelectBrush(FillOf(new TestTiles(askew, cell)));
  dc.DrawPath(Ellipse({6700, top + 500, 7300, top + 950}), FillRule::Winding);
  dc.SelectBrush(FillOf(new TestShading));
  dc.DrawPath(Ellipse({7350, top + 500, 7900, top + 950}), FillRule::Winding);
}

void DrawTransparency(qvDC& dc, float top) {
  dc.SelectPen(qvPen::None());
  for (int mode = 0; mode < 16; ++mode) {
    const float x = 450 + static_cast<float>(mode % 8) * 470;
    const float y = top + static_cast<float>(mode / 8) * 620;
    // Without this the stripes would be blended with the mode of the round before.
    dc.SetTransparency({});
    const COLORREF stripes[] = {red, green, blue, qvRGB(128, 128, 128)};
    for (int i = 0; i < 4; ++i) {
      dc.SelectBrush(qvFill::Solid(stripes[i]));
      const float stripe = y + static_cast<float>(i) * 130;
      dc.DrawRectangle({x, stripe, x + 420, stripe + 130});
    }
    qvTransparency blending;
    blending.blend_mode = static_cast<BlendMode>(mode);
    dc.SetTransparency(blending);
    dc.SelectBrush(qvFill::Solid(qvRGB(225, 165, 70)));
    dc.DrawEllipse({x + 60, y + 30, x + 360, y + 560});
  }

  // Filled and outlined at half opacity: the fill doesn't show through the line.
  qvTransparency half;
  half.fill_alpha = half.stroke_alpha = 0.5f;
  dc.SetTransparency(half);
  dc.SelectBrush(qvFill::Solid(green));
  dc.SelectPen(qvPen(120, blue));
  dc.DrawRectangle({4450, top + 80, 5150, top + 700});

  // A group that fades by a soft mask.
  dc.SetTransparency({});
  const qvRectF box{5400, top, 7900, top + 1200};
  const auto fade = [box](qvDC& mask) {
    qvGradient gradient;
    gradient.start = {box.left, 0};
    gradient.end = {box.right, 0};
    // White shows the group fully and black hides it, so it fades from left to right.
    gradient.stops = {{0, qvRGB(255, 255, 255)}, {1, 0}};
    mask.SelectPen(qvPen::None());
    mask.SelectBrush(FillOf(new TestGradient(gradient)));
    mask.DrawRectangle(box);
  };
  qvDC::Group group;
  group.box = box;
  group.isolated = true;
  group.transparency.soft_mask = qvRef<IqvSoftMask>::Adopt(new TestMask(box, true, fade));
  dc.BeginGroup(group);
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(red));
  dc.DrawRectangle({5400, top + 100, 7900, top + 600});
  dc.SelectBrush(qvFill::Solid(blue));
  dc.DrawEllipse({5600, top + 300, 7700, top + 1100});
  dc.EndGroup();
}

void DrawPictures(qvDC& dc, float top) {
  using enum qvPictureRows::Format;
  const auto place = [&](float column, float turn) {
    // The unit square is sized first, then turned about its origin corner, then moved; in another
    // order the turn would skew the picture or swing it across the page.
    return qvMatrix::Scale(900, 700)
        .Then(qvMatrix::Rotation(turn))
        .Then(qvMatrix::Translation(500 + column * 1100, top));
  };
  const auto draw = [&](float column, TestRows* rows, TestRows* mask = nullptr,
                        bool stencil = false, float turn = 0) {
    qvDrawnImage image;
    image.placement = place(column, turn);
    // The image takes over both raw pointers, so each call needs new objects.
    image.rows.reset(rows);
    image.mask.reset(mask);
    image.stencil = stencil;
    dc.DrawImage(image);
  };
  const auto rings = [](int x, int y) {
    return std::uint32_t(std::hypot(x - 200, y - 150) / 12) % 2;
  };
  const auto photo = [](int x, int y) {
    return 0xFF000000u | std::uint32_t(x * 255 / 400) << 16 | std::uint32_t(y * 255 / 300) << 8 |
           ((x / 20 + y / 20) % 2 ? 200u : 60u);
  };
  const auto squares = [](int x, int y) { return (x + y) % 2 ? 0xFFEEAA33u : 0xFF3366AAu; };
  dc.SelectBrush(qvFill::Solid(red));
  draw(0, new TestRows(Bits, 400, 300, rings));
  draw(1,
       new TestRows(Gray, 400, 300, [](int x, int y) { return std::uint32_t(x + y) * 255 / 700; }));
  draw(2, new TestRows(BGRA, 400, 300, photo));
  draw(3, new TestRows(BGRA, 4, 3, squares));
  draw(4, new TestRows(Bits, 400, 300, rings), nullptr, true);
  draw(5, new TestRows(BGRA, 400, 300, photo),
       new TestRows(Gray, 40, 30, [](int x, int) { return std::uint32_t(x) * 255 / 39; }));
  draw(6.15f, new TestRows(BGRA, 400, 300, photo), nullptr, false, 20);
}

void DrawText(qvDC& dc, float top) {
  const auto face =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationSerif-Regular.ttf");
  if (!face) return;
  const auto line = [&](std::string_view text, float x, float y, float size, double turn = 0) {
    std::vector<qvPlacedGlyph> glyphs;
    const qvMatrix along = qvMatrix::Rotation(turn);
    float way = 0;
    for (const char character : text) {
      const std::uint32_t glyph = face->GlyphOfCharacter(static_cast<unsigned char>(character));
      // way is measured along the line in page units and turned into a step on the page, so a
      // turned text climbs or falls as its glyphs do.
      const qvPointF at = along.Apply({way, 0});
      glyphs.push_back({glyph, x + at.x, y + at.y});
      way += static_cast<float>(face->Advance(glyph) / face->UnitsPerEm()) * size;
    }
    // Fonts count upwards and the page downwards, hence the negative height.
    dc.DrawGlyphs(face, qvMatrix::Scale(size, -size).Then(along), glyphs);
  };
  dc.SetTextColor(0);
  float y = top;
  for (const float size : {100.0f, 140.0f, 180.0f, 240.0f, 360.0f}) {
    // y is a baseline, so it moves down before the line is drawn: the first is at top + 120, the
    // last at top + 1224.
    y += size * 1.2f;
    line("Hamburgefonstiv, the quick brown fox", 500, y, size);
  }
  line("turned", 6900, top + 900, 300, -30);
  y += 700;
  dc.SelectPen(qvPen(10, blue));
  dc.SetTextColor(qvRGB(240, 190, 60));
  for (int mode = 0; mode < 3; ++mode) {
    dc.SetTextRenderMode(static_cast<TextRenderMode>(mode));
    line("Ag", 500 + static_cast<float>(mode) * 900, y, 700);
  }
  // Two pieces of text make one clip.
  dc.SaveState();
  dc.SetTextRenderMode(TextRenderMode::Clip);
  line("Clip", 3400, y, 900);
  line("ped", 5200, y, 900);
  dc.ApplyTextClip();
  dc.SelectPen(qvPen::None());
  for (int i = 0; i < 12; ++i) {
    dc.SelectBrush(qvFill::Solid(i % 2 ? red : blue));
    const float stripe = y - 700 + static_cast<float>(i) * 80;
    dc.DrawRectangle({3300, stripe, 7900, stripe + 80});
  }
  dc.RestoreState();
  // The loop above left its last mode in the saved state, so going back to that state isn't
  // enough.
  dc.SetTextRenderMode(TextRenderMode::Fill);
}

void DrawClips(qvDC& dc, float top) {
  dc.SelectPen(qvPen::None());
  const qvClipRef circle =
      qvClip::Path(nullptr, Ellipse({500, top, 1900, top + 1000}), FillRule::Winding);
  // Star and hole are each built on the circle, so both are cut off at its edge, but the hole has
  // no effect on the star.
  const qvClipRef star = qvClip::Path(circle, Star(1200, top + 500, 700), FillRule::EvenOdd);
  const qvClipRef hole = qvClip::Hole(circle, {900, top + 300, 1500, top + 700});
  dc.SetClipPath(hole);
  dc.SelectBrush(qvFill::Solid(qvRGB(200, 215, 255)));
  dc.DrawRectangle({0, top, 3000, top + 1000});
  dc.SetClipPath(star);
  dc.SelectBrush(qvFill::Solid(blue));
  dc.DrawRectangle({0, top, 3000, top + 1000});
  dc.ResetClip();
}

}  // namespace

void DrawTestPage(qvDC& dc) {
  DrawLines(dc, 400);
  DrawFills(dc, 1800);
  DrawTransparency(dc, 3000);
  DrawPictures(dc, 4500);
  DrawText(dc, 5600);
  DrawClips(dc, 9700);
}

bool TestShading::PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                              std::span<std::uint32_t> pixels) const {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The corner of the pixel decides its colour: page point (130, 70) gives 2 + 1 = 3, odd and
      // painted. Even squares get 0, fully clear, and let the page show through.
      const qvPointF p = pixel_to_page.Apply({static_cast<float>(x), static_cast<float>(y)});
      const bool odd = (static_cast<int>(p.x / 60) + static_cast<int>(p.y / 60)) % 2;
      pixels[static_cast<std::size_t>(y) * width + x] = odd ? 0xFFAA3377 : 0;
    }
  }
  return true;
}

// How the screen devices fill: colours, gradients, shadings, and cells that are repeated.
#include <algorithm>
#include <cmath>

#include "dc/drawing_owner.h"
#include "dc/screen/windows_dc.h"
#include "platform/canvas/paint.h"

namespace {

// A hatch is a pattern of squares, a point wide; its cells begin at the page's bottom.
constexpr float hatch_square = 20;
qvTiling HatchTiling(int page_height) {
  constexpr float cell = 8 * hatch_square;
  return {{0, -cell, cell, 0}, {cell, cell}, qvMatrix::Translation(0, page_height)};
}

// The cells that show in a part of a surface, by their numbers.
struct Cells {
  int left = 0, top = 0;      // the first ones
  int right = 0, bottom = 0;  // the last ones

  Cells(const qvTiling& tiling, const qvMatrix& cell_to_surface, const qvRectF& box) {
    const auto inverse = cell_to_surface.Inverse();
    if (!inverse) return;
    const qvRectF seen = inverse->BoundsOf(box);
    const auto find = [](double from, double to, double low, double high, double step, int& first,
                         int& last) {
      if (step == 0) return;
      constexpr double most = 1e6;
      // What only touches the part doesn't show in it. Cells may be tiny beside their distance.
      const double rounding = 1e-4 * std::min(1.0, (high - low) / step);
      first = static_cast<int>(std::clamp(std::ceil((from - high) / step + rounding), -most, most));
      last = static_cast<int>(std::clamp(std::floor((to - low) / step - rounding), -most, most));
    };
    const qvRectF& cell = tiling.cell;
    find(seen.left, seen.right, cell.left, cell.right, std::fabs(tiling.step.x), left, right);
    find(seen.top, seen.bottom, cell.top, cell.bottom, std::fabs(tiling.step.y), top, bottom);
  }
  double Count() const {
    return std::max(right - left + 1.0, 0.0) * std::max(bottom - top + 1.0, 0.0);
  }
};

// All squares as one path, so that no seam shows between them.
void DrawHatch(qvCanvas& canvas, const qvFill& fill, const Cells& cells) {
  const auto rows = qvHatchRows(fill.hatch);
  qvPathBuilder squares;
  for (int y = cells.top * 8 - 8; y < cells.bottom * 8; ++y) {
    for (int x = cells.left * 8; x < cells.right * 8 + 8; ++x) {
      if (rows[y & 7] << (x & 7) & 0x80) continue;
      const float left = static_cast<float>(x) * hatch_square;
      const float top = static_cast<float>(y) * hatch_square;
      squares.AddRectangle({left, top, left + hatch_square, top + hatch_square});
    }
  }
  canvas.FillPath(*squares.Finish(), FillRule::Winding, {.color = qvToARGB(fill.color)});
}

// One pixel for each block of so many.
std::vector<std::uint32_t> AverageOf(const qvCanvas& canvas, int across, int down) {
  std::vector<std::uint32_t> pixels;
  const int count = across * down;
  for (int top = 0; top < canvas.Height(); top += down) {
    for (int left = 0; left < canvas.Width(); left += across) {
      std::uint32_t sums[4] = {};
      for (int i = 0; i < count; ++i) {
        const auto x = static_cast<std::size_t>(left + i % across);
        const std::uint32_t pixel = canvas.Row(top + i / across)[x];
        for (int channel = 0; channel < 4; ++channel)
          sums[channel] += pixel >> (8 * channel) & 255;
      }
      std::uint32_t mean = 0;
      for (int channel = 0; channel < 4; ++channel)
        mean |= sums[channel] / static_cast<std::uint32_t>(count) << (8 * channel);
      pixels.push_back(mean);
    }
  }
  return pixels;
}

// How many steps make a tile of nearly whole pixels, and how many pixels that is.
struct Period {
  int steps = 1;
  int pixels = 1;

  explicit Period(double step) {
    constexpr int longest = 256;
    double best = 1;
    for (int count = 1; count <= 8 && (count == 1 || count * step <= longest); ++count) {
      const double whole = std::max(std::round(count * step), 1.0);
      const double off = std::fabs(count * step - whole) / count;
      if (count > 1 && off > best * 0.7) continue;
      best = off;
      steps = count;
      pixels = static_cast<int>(whole);
    }
  }
};

}  // namespace

void qvWindowsDC::Fill(const qvPath& path, FillRule rule) {
  const qvFill& fill = State().fill;
  qvInk ink = Ink(fill.color, State().transparency.fill_alpha);
  if (fill.style == FillStyle::Solid) return canvas_.FillPath(path, rule, ink);
  if (fill.style == FillStyle::Hatch) {
    const int page_height = GetOwner() ? GetOwner()->GetPageHeight() : 0;
    return FillWithTiles(path, rule, HatchTiling(page_height), ink);
  }
  if (!fill.brush) return;
  ink.opacity *= fill.brush->GetOpacity();
  if (const qvGradient* gradient = fill.brush->GetGradient()) {
    FillWithGradient(path, rule, *gradient, ink);
  } else if (const qvTiling* tiling = fill.brush->GetTiling()) {
    FillWithTiles(path, rule, *tiling, ink);
  } else {
    FillWithPixels(path, rule, ink);
  }
}

void qvWindowsDC::FillWithGradient(const qvPath& path, FillRule rule, const qvGradient& gradient,
                                   qvInk ink) {
  if (gradient.stops.size() < 2) return;
  std::vector<qvGradientSource::Stop> stops;
  for (const qvGradient::Stop& stop : gradient.stops) {
    stops.push_back({stop.offset, qvToARGB(stop.color)});
  }
  qvGradientSource source(
      {gradient.start, gradient.end, gradient.start_radius, gradient.end_radius},
      gradient.matrix.Then(canvas_.GetMatrix()), stops,
      static_cast<qvGradientSource::Spread>(gradient.spread), gradient.linear_light);
  ink.source = &source;
  canvas_.FillPath(path, rule, ink);
}

void qvWindowsDC::FillWithPixels(const qvPath& path, FillRule rule, qvInk ink) {
  const qvRect box = canvas_.PixelsOf(path.Bounds());
  const auto to_page = canvas_.GetMatrix().Inverse();
  if (box.IsEmpty() || !to_page) return;
  constexpr std::int64_t work_of_a_shaded_pixel = 32;
  canvas_.Spend(work_of_a_shaded_pixel * box.Width() * box.Height());
  qvPixelsSource source(box);
  if (!State().fill.brush->PaintPixels(qvMatrix::Translation(box.left, box.top).Then(*to_page),
                                       box.Width(), box.Height(), source.Pixels())) {
    return;
  }
  ink.source = &source;
  canvas_.FillPath(path, rule, ink);
}

// ---- Cells ---------------------------------------------------------------------

void qvWindowsDC::DrawCells(qvCanvas& canvas, const qvTiling& tiling,
                            const qvMatrix& cell_to_surface, const qvRectF& box) const {
  const Cells cells(tiling, cell_to_surface, box);
  // Cells that are much larger than their distance would cover each other without end.
  constexpr double most = 4096;
  if (cells.Count() > most) return;
  const qvFill fill = State().fill;
  if (!fill.brush) {
    canvas.SetMatrix(cell_to_surface);
    return DrawHatch(canvas, fill, cells);
  }
  const qvCanvasClip clip = canvas.GetClip();
  // Where cells overlap, the upper ones cover the lower ones, as elsewhere.
  for (int y = cells.bottom; y >= cells.top; --y) {
    for (int x = cells.left; x <= cells.right; ++x) {
      canvas.SetMatrix(
          qvMatrix::Translation(x * std::fabs(tiling.step.x), y * std::fabs(tiling.step.y))
              .Then(cell_to_surface));
      canvas.ClipToRectangle(tiling.cell);
      DrawNested(canvas, [&](qvDC& dc) { fill.brush->DrawCell(dc); });
      canvas.SetClip(clip);
    }
  }
}

void qvWindowsDC::FillWithTiles(const qvPath& path, FillRule rule, const qvTiling& tiling,
                                qvInk ink) {
  const qvMatrix to_surface = tiling.matrix.Then(canvas_.GetMatrix());
  const qvRect box = canvas_.PixelsOf(path.Bounds());
  if (box.IsEmpty() || tiling.cell.IsEmpty() || !to_surface.Inverse()) return;
  const qvRectF seen{static_cast<float>(box.left), static_cast<float>(box.top),
                     static_cast<float>(box.right), static_cast<float>(box.bottom)};

  // A few cells are drawn where they stand.
  constexpr double few = 4;
  if (Cells(tiling, to_surface, seen).Count() <= few) {
    const qvCanvasClip clip = canvas_.GetClip();
    canvas_.ClipToPath(path, rule);
    canvas_.BeginGroup({.box = path.Bounds()});
    DrawCells(canvas_, tiling, to_surface, seen);
    canvas_.EndGroup(ink);
    canvas_.SetClip(clip);
    return;
  }
  if (!known_tiles_.source || !(known_tiles_.fill == State().fill) ||
      !(known_tiles_.matrix == to_surface)) {
    known_tiles_ = {State().fill, to_surface, MakeTiles(tiling, to_surface)};
  }
  ink.source = known_tiles_.source.get();
  canvas_.FillPath(path, rule, ink);
}

// Draws one period of the pattern at the resolution of the surface.
std::unique_ptr<qvTileSource> qvWindowsDC::MakeTiles(const qvTiling& tiling,
                                                     const qvMatrix& to_surface) const {
  const qvPointF step{std::fabs(tiling.step.x), std::fabs(tiling.step.y)};
  const qvMatrix& m = to_surface;
  const bool upright = m.KeepsRectangles();
  int width, height;
  qvMatrix from_tile;  // from its pixels to the surface
  if (upright) {
    // Pixel by pixel as it will lie on the surface. Several steps together may come out as whole
    // pixels where one doesn't.
    const bool turned = m.a == 0 && m.d == 0;
    const double across = std::fabs(turned ? m.c * step.y : m.a * step.x);
    const double down = std::fabs(turned ? m.b * step.x : m.d * step.y);
    const Period x(across), y(down);
    width = x.pixels;
    height = y.pixels;
    from_tile = qvMatrix::Scale(x.steps * across / width, y.steps * down / height)
                    .Then(qvMatrix::Translation(std::floor(m.e), std::floor(m.f)));
  } else {
    constexpr double longest = 2048;
    const auto pixels = [=](double length) {
      return static_cast<int>(std::clamp(std::ceil(length), 1.0, longest));
    };
    width = pixels(std::hypot(m.a, m.b) * step.x);
    height = pixels(std::hypot(m.c, m.d) * step.y);
    from_tile = qvMatrix::Scale(step.x / width, step.y / height).Then(m);
  }
  // Level lines would be moved to whole pixels and made as wide as one, and vanish where that leads
  // them out of their cell. Drawn finer, and not equally so, they stay as thin as they are.
  constexpr std::int64_t most_pixels = 1 << 16;
  const bool is_fine = std::int64_t{width} * height <= most_pixels;
  const int across = is_fine ? 4 : 1;
  const int down = is_fine ? 5 : 1;
  qvCanvas tile(width * across, height * down);
  DrawCells(tile, tiling,
            m.Then(from_tile.Inverse().value_or(qvMatrix())).Then(qvMatrix::Scale(across, down)),
            {0, 0, static_cast<float>(tile.Width()), static_cast<float>(tile.Height())});
  return std::make_unique<qvTileSource>(width, height, AverageOf(tile, across, down), from_tile,
                                        !upright);
}

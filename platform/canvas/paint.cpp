/*
 * Fills rows of pixels with colours from gradients, repeated tiles or a picture in a box. The
 * sources take surface coordinates; gradients and tiles lead the pixel centres back through the
 * inverse of their matrix. A gradient works out a table of colours once, in its constructor, so
 * that a pixel later takes just a place from PlaceAt and a lookup in ColorAt.
 */
#include "platform/canvas/paint.h"

#include <algorithm>
#include <cmath>

namespace {

double ToLight(double code) {
  return code <= 0.04045 ? code / 12.92 : std::pow((code + 0.055) / 1.055, 2.4);
}

double ToCode(double light) {
  return light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}

std::uint32_t MixColors(std::uint32_t a, std::uint32_t b, double share, bool linear_light) {
  std::uint32_t result = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    double from = (a >> shift & 255) / 255.0;
    double to = (b >> shift & 255) / 255.0;
    double mixed;
    // The top byte holds the opacity, which is no light, so it is mixed as it is.
    if (linear_light && shift < 24) {
      mixed = ToCode(ToLight(from) + (ToLight(to) - ToLight(from)) * share);
    } else {
      mixed = from + (to - from) * share;
    }
    result |= static_cast<std::uint32_t>(mixed * 255 + 0.5) << shift;
  }
  return result;
}

}  // namespace

// ---- Gradients -----------------------------------------------------------------

qvGradientSource::qvGradientSource(const Geometry& geometry, const qvMatrix& to_surface,
                                   std::span<const Stop> stops, Spread spread, bool linear_light)
    : geometry_(geometry),
      to_gradient_(to_surface.Inverse().value_or(qvMatrix())),
      spread_(spread),
      radial_(geometry.start_radius != 0 || geometry.end_radius != 0) {
  std::size_t next = 0;
  for (int i = 0; i <= steps; ++i) {
    const float place = static_cast<float>(i) / steps;
    // next only moves forward, so the stops must come in rising order of offset. Of several at one
    // offset the last counts from there on. Before the first stop and after the last one, both
    // neighbours are the same stop and way is 0.
    while (next < stops.size() && stops[next].offset <= place) {
      ++next;
    }
    std::uint32_t color = 0;
    if (!stops.empty()) {
      const Stop& after = stops[std::min(next, stops.size() - 1)];
      const Stop& before = stops[next == 0 ? 0 : next - 1];
      const float way = after.offset - before.offset;
      color = way > 0 ? MixColors(before.color, after.color, (place - before.offset) / way,
                                  linear_light)
                      : before.color;
    }
    colors_[i] = qvPremultiplied(color);
  }
}

std::uint32_t qvGradientSource::ColorAt(double place) const {
  // PlaceAt answers NAN where nothing is painted, and a gradient whose start and end coincide
  // divides by zero there.
  if (!std::isfinite(place)) return 0;
  switch (spread_) {
    case Spread::None:
      if (place < 0 || place > 1) return 0;
      break;
    case Spread::Pad:
      break;
    case Spread::Repeat:
      place -= std::floor(place);
      break;
    case Spread::Reflect:
      // 1.25 becomes |1.25 - 2| = 0.75, and -0.25 becomes 0.25.
      place = std::fabs(place - 2 * std::floor(place / 2 + 0.5));
      break;
  }
  return colors_[static_cast<std::size_t>(std::clamp(place, 0.0, 1.0) * steps + 0.5)];
}

double qvGradientSource::PlaceAt(double x, double y) const {
  const double cx = geometry_.end.x - geometry_.start.x;
  const double cy = geometry_.end.y - geometry_.start.y;
  const double px = x - geometry_.start.x;
  const double py = y - geometry_.start.y;
  if (!radial_) return (px * cx + py * cy) / (cx * cx + cy * cy);

  // The circles between the two grow with the place s: |p - s c| = r0 + s dr. Of two that go
  // through the point the later one covers the other.
  const double r0 = geometry_.start_radius;
  const double dr = geometry_.end_radius - r0;
  // Squared, the equation above turns into a s^2 - 2 b s + c = 0.
  const double a = cx * cx + cy * cy - dr * dr;
  const double b = px * cx + py * cy + r0 * dr;
  const double c = px * px + py * py - r0 * r0;
  const auto painted = [&](double s) {
    return r0 + s * dr >= 0 && (spread_ != Spread::None || (s >= 0 && s <= 1));
  };
  // When the centres are as far apart as the radii differ, a vanishes and what remains is linear:
  // c = 2 b s.
  if (std::fabs(a) < 1e-9 * (cx * cx + cy * cy + dr * dr)) {
    const double s = c / (2 * b);
    return painted(s) ? s : NAN;
  }
  const double root = std::sqrt(b * b - a * c);  // NAN: no circle goes there
  // The sign of a decides which root is greater. For circles around one centre with radii 0 and 10
  // and a point 5 away from it, a = -100, b = 0 and c = 25: first is -0.5, second is 0.5, and 0.5
  // is taken.
  const double first = (b + root) / a;
  const double second = (b - root) / a;
  if (painted(std::max(first, second))) return std::max(first, second);
  return painted(std::min(first, second)) ? std::min(first, second) : NAN;
}

void qvGradientSource::ReadPixels(int x, int y, std::span<std::uint32_t> pixels) {
  const qvMatrix& m = to_gradient_;
  const double u = m.a * (x + 0.5) + m.c * (y + 0.5) + m.e;
  const double v = m.b * (x + 0.5) + m.d * (y + 0.5) + m.f;
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const double way = static_cast<double>(i);
    pixels[i] = ColorAt(PlaceAt(u + m.a * way, v + m.b * way));
  }
}

// ---- Tiles ---------------------------------------------------------------------

qvTileSource::qvTileSource(int width, int height, std::vector<std::uint32_t> pixels,
                           const qvMatrix& to_surface, bool smooth)
    : width_(width),
      height_(height),
      pixels_(std::move(pixels)),
      to_tile_(to_surface.Inverse().value_or(qvMatrix())),
      smooth_(smooth) {}

void qvTileSource::ReadPixels(int x, int y, std::span<std::uint32_t> pixels) {
  const qvMatrix& m = to_tile_;
  // Blending goes from pixel centre to pixel centre, so half a pixel is taken off: the middle of
  // tile pixel 3, at 3.5, becomes 3.0 and takes that pixel alone.
  const double shift = smooth_ ? 0.5 : 0;
  const double u = m.a * (x + 0.5) + m.c * (y + 0.5) + m.e - shift;
  const double v = m.b * (x + 0.5) + m.d * (y + 0.5) + m.f - shift;
  const auto wrapped = [](double place, int size) {
    // With size 8, -1 becomes 7. A tiny negative place can round up to 8 itself, which would index
    // past the end, so it turns to 0.
    const double within = place - std::floor(place / size) * size;
    return within < size ? within : 0;  // and what is no number
  };
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const double tu = wrapped(u + m.a * static_cast<double>(i), width_);
    const double tv = wrapped(v + m.b * static_cast<double>(i), height_);
    const int left = static_cast<int>(tu);
    const int top = static_cast<int>(tv);
    const std::uint32_t* row = &pixels_[static_cast<std::size_t>(top) * width_];
    if (!smooth_) {
      pixels[i] = row[left];
      continue;
    }
    // Neighbours beyond the last column or row come from the first, so that the seams between
    // tiles blend as well.
    const int right = left + 1 < width_ ? left + 1 : 0;
    const std::uint32_t* next =
        &pixels_[static_cast<std::size_t>(top + 1 < height_ ? top + 1 : 0) * width_];
    const auto across = static_cast<std::uint32_t>((tu - left) * 256);
    const auto down = static_cast<std::uint32_t>((tv - top) * 256);
    pixels[i] = qvMixPixels(qvMixPixels(row[left], row[right], across),
                            qvMixPixels(next[left], next[right], across), down);
  }
}

void qvPixelsSource::ReadPixels(int x, int y, std::span<std::uint32_t> pixels) {
  const int end = x + static_cast<int>(pixels.size());
  const int from = std::max(x, box_.left);
  const int to = std::min(end, box_.right);
  // The span is cleared only if part of it lies outside the box. With box_.left at 10, reading 5
  // pixels from x = 8 clears all 5 and then copies 3 to position 2.
  if (from != x || to != end || y < box_.top || y >= box_.bottom) std::ranges::fill(pixels, 0);
  if (y < box_.top || y >= box_.bottom || from >= to) return;
  const std::size_t row = static_cast<std::size_t>(y - box_.top) * box_.Width();
  std::copy_n(pixels_.begin() + row + (from - box_.left), to - from, pixels.begin() + (from - x));
}

// Colours that differ from place to place: gradients, and pixels that are repeated.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/canvas/canvas.h"

// Along a line, or from one circle to another.
class qvGradientSource : public qvPixelSource {
 public:
  enum class Spread : std::uint8_t { None, Pad, Reflect, Repeat };  // None: nothing outside
  struct Stop {
    float offset = 0;         // 0 to 1, ascending
    std::uint32_t color = 0;  // 0xAARRGGBB, not multiplied
  };
  struct Geometry {
    qvPointF start;
    qvPointF end;
    float start_radius = 0;  // both 0: along the line
    float end_radius = 0;
  };

  // In linear light colours are mixed as light, not as their codes.
  qvGradientSource(const Geometry& geometry, const qvMatrix& to_surface,
                   std::span<const Stop> stops, Spread spread, bool linear_light = false);
  void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) override;

 private:
  static constexpr int steps = 1024;
  std::uint32_t ColorAt(double place) const;
  double PlaceAt(double x, double y) const;  // NAN where nothing is painted

  Geometry geometry_;
  qvMatrix to_gradient_;
  Spread spread_;
  bool radial_;
  std::array<std::uint32_t, steps + 1> colors_;
};

// One period of a pattern, repeated without end.
class qvTileSource : public qvPixelSource {
 public:
  // The matrix leads from the tile's pixels to the surface. Smooth ones mix neighbours, for
  // tiles that lie askew.
  qvTileSource(int width, int height, std::vector<std::uint32_t> pixels, const qvMatrix& to_surface,
               bool smooth);
  void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) override;

 private:
  int width_;
  int height_;
  std::vector<std::uint32_t> pixels_;
  qvMatrix to_tile_;
  bool smooth_;
};

// Pixels for a part of the surface; nothing outside of it.
class qvPixelsSource : public qvPixelSource {
 public:
  explicit qvPixelsSource(const qvRect& box)
      : qvPixelsSource(box, std::vector<std::uint32_t>(static_cast<std::size_t>(box.Width()) *
                                                       static_cast<std::size_t>(box.Height()))) {}
  qvPixelsSource(const qvRect& box, std::vector<std::uint32_t> pixels)
      : box_(box), pixels_(std::move(pixels)) {}
  std::span<std::uint32_t> Pixels() { return pixels_; }
  void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) override;

 private:
  qvRect box_;
  std::vector<std::uint32_t> pixels_;
};

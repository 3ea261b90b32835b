// What the devices share that turn pages into picture files. A page is drawn in bands, on a screen
// device of its own each time, and its rows go into the file from the top down; so memory holds one
// band, however large the page is. All of them throw qvExportError.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "dc/device.h"
#include "imaging/jpeg/jpeg.h"

class qvIOBasic;

class qvRasterDC : public qvDC {
 public:
  static constexpr std::uint32_t usual_resolution = 200;

  void StartPage(int width, int height) final;
  // Calls `draw` once for each band of the page. The corner of the picture is that point of the
  // drawing, and a unit of the drawing is so many twips on paper.
  void DrawBands(qvPointF corner, double unit, const std::function<void(qvDC&)>& draw);

  COLORREF background = qvRGB(255, 255, 255);

 protected:
  using Pixels = std::span<const std::uint32_t>;  // 0x..RRGGBB
  explicit qvRasterDC(std::uint32_t resolution) : resolution_(resolution) {}

  // The size is known.
  virtual void StartPicture() = 0;
  virtual void WriteRow(Pixels row) = 0;

  // Three bytes for each pixel, good until the next call.
  std::span<const std::uint8_t> ToRGB(Pixels row);
  // Levels go from 1 to 10.
  std::unique_ptr<JpegEncoder> StartJpeg(qvIOBasic& stream, std::uint32_t level) const;
  static JpegEncoder::Sink SinkInto(qvIOBasic& stream);

  const std::uint32_t resolution_;  // dots per inch
  int width_ = 0;                   // pixels
  int height_ = 0;

 private:
  std::vector<std::uint8_t> rgb_;
};

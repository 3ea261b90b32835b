/*
 * Fixes the pixel size of a page, then draws it band by band on a temporary canvas and hands every
 * finished row to the derived device's WriteRow. StartPage has to come before DrawBands, which
 * relies on the size. The helpers at the end convert rows and connect the JPEG encoder to a
 * stream.
 */
#include "dc/raster/raster_dc.h"

#include <algorithm>

#include "dc/export/export_file.h"
#include "dc/screen/windows_dc.h"

void qvRasterDC::StartPage(int width, int height) {
  const auto pixels = [&](int twips) {
    constexpr std::int64_t longest_side = 65'500;  // of JPEG data, and of what readers of TIFF take
    // At 200 dots per inch, 12240 twips give 1700 pixels. The limit is tested before the value is
    // narrowed to int, and a tiny page still gets one pixel.
    const std::int64_t count = std::int64_t{twips} * resolution_ / 1440;
    if (count > longest_side) throw qvExportError("the picture would be too large");
    return std::max(static_cast<int>(count), 1);
  };
  width_ = pixels(width);
  height_ = pixels(height);
  StartPicture();
}

void qvRasterDC::DrawBands(qvPointF corner, double unit, const std::function<void(qvDC&)>& draw) {
  // Each band reads the page and decodes its pictures anew, so bands are as high as they may be.
  constexpr int most_band_pixels = 32 << 20;
  // The side limit in StartPage keeps this at 512 rows or more; a width of 1700 gives 19737. A
  // width of zero, before StartPage, would divide by zero.
  const int band_height = most_band_pixels / width_;
  const double scale = resolution_ * unit / 1440;
  const qvMatrix to_pixels =
      qvMatrix::Translation(-corner.x, -corner.y).Then(qvMatrix::Scale(scale, scale));
  const auto twips = [&](int pixels) { return static_cast<float>(pixels / scale); };

  for (int top = 0; top < height_; top += band_height) {
    qvCanvas band(width_, std::min(band_height, height_ - top), qvToARGB(background));
    // The shift by top comes after the scaling because it is counted in pixels.
    band.SetMatrix(to_pixels.Then(qvMatrix::Translation(0, -top)));
    {
      // The inner block ends the device before the rows of its canvas are read.
      qvGdiplusDC dc(band);
      dc.purpose = DrawingPurpose::ViewExport;
      // The band's area goes back into units of the drawing, since that is what draw works in.
      dc.visible = {corner.x, corner.y + twips(top), corner.x + twips(width_),
                    corner.y + twips(top + band.Height())};
      draw(dc);
    }
    for (int y = 0; y < band.Height(); ++y)
      WriteRow(band.Row(y));
  }
}

std::span<const std::uint8_t> qvRasterDC::ToRGB(Pixels row) {
  rgb_.resize(row.size() * 3);
  std::uint8_t* to = rgb_.data();
  for (const std::uint32_t pixel : row) {
    *to++ = static_cast<std::uint8_t>(pixel >> 16);
    *to++ = static_cast<std::uint8_t>(pixel >> 8);
    *to++ = static_cast<std::uint8_t>(pixel);
  }
  return rgb_;
}

JpegEncoder::Sink qvRasterDC::SinkInto(qvIOBasic& stream) {
  // The stream is captured by reference and must outlive the encoder that holds this sink. False
  // tells the encoder that writing failed.
  return [&stream](std::span<const std::uint8_t> bytes) {
    stream.Write(bytes.data(), bytes.size());
    return !stream.Failed();
  };
}

std::unique_ptr<JpegEncoder> qvRasterDC::StartJpeg(qvIOBasic& stream, std::uint32_t level) const {
  const int density = static_cast<int>(resolution_);
  const JpegEncoder::Options options{.width = width_,
                                     .height = height_,
                                     .quality = static_cast<int>(level) * 10,
                                     .x_density = density,
                                     .y_density = density};
  return std::make_unique<JpegEncoder>(options, SinkInto(stream));
}

// A picture's pixels in the form in which hosts and records know them: rows from the bottom up,
// each padded to four bytes, of palette indices or of blue, green and red; or encoded data in
// their place. All members come one by one from outside, so nothing may count on their fitting
// together: HasRows says whether they do.
//
// Copies are cheap, because rows, data and masks are shared and never changed.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "colorspace/images/image.h"
#include "dc/drawing/pen.h"
#include "imaging/image.h"

class qvCanvas;

// The palette from black to white for indices of 1 to 8 bits.
std::vector<std::int32_t> qvGrayRamp(int bits);

struct qvPictureBitmap {
  // What the samples were. Numbers as records and hosts know them.
  enum class Model : std::int32_t {
    Indexed = -1,
    None = 0,
    RGB = 1,
    Gray = 2,
    Lab = 17,
    CalGray = 18,
    CalRGB = 19,
    Separation = 20,
    CMYK = 21,
    ICCBased = 22,
    DeviceN = 23,
    Pixels32 = 24,
  };
  static constexpr std::int32_t no_mask = -1;
  static constexpr std::int32_t has_soft_mask = -5;

  std::int32_t width = 0;
  std::int32_t height = 0;
  Model model = Model::None;
  std::int32_t bits_per_component = 0;  // of the samples
  std::int32_t bits_per_color = 0;      // of all samples of a pixel
  std::int32_t color_depth = 24;        // of a pixel in the rows
  std::vector<std::int32_t> palette;    // 0x00RRGGBB; none = from black to white
  std::shared_ptr<const Bytes> rows;
  bool interpolate = false;  // smooth when it is enlarged

  // A JPEG file, or Flate data with rows from the top down, of indices or of red, green and blue.
  // Where there is any, the rows are only what it decodes to.
  std::shared_ptr<const Bytes> encoded;
  std::int32_t predictor = 0;
  std::int32_t predictor_bits = 0;
  std::int32_t predictor_columns = 0;
  std::int32_t predictor_colors = 0;

  // Of these three, the first that is there counts.
  qvRef<qvPDFImage> image_mask;  // a stencil
  qvRef<qvPDFImage> soft_mask;   // gray
  std::int32_t mask = no_mask;   // the index, or without a palette the COLORREF, that isn't drawn

  std::size_t Stride() const;
  // Size and depth make sense.
  bool HasSoundFormat() const;
  // And the block holds all rows of them.
  bool HasRows() const;
  bool HasColorRows() const { return HasRows() && !HasIndices(); }
  bool HasIndices() const { return color_depth <= 8; }
  bool HasGrayRamp() const;
  bool HasJpeg() const;
  ByteView GetRow(int from_top) const;

  // With 1, 8 or 24 bits a pixel.
  static qvPictureBitmap FromCanvas(const qvCanvas& canvas, int depth);
  // Depth and model for pixels of that many bits; false for others than 1, 2, 4, 8, 24 and 32.
  bool SetPixelFormat(int bits);
  // From model and bits of a component, which is all that old records say.
  void DeriveDepths();
  // The palette, or the gray ramp that stands for a missing one.
  std::vector<std::int32_t> GetColors() const;

  // ---- Conversions: for bitmaps without encoded data. False, and nothing changed, without rows
  // of the kind that they need ----
  bool ConvertToGrayScale();
  // Each index becomes its colour, or its shade where the palette has nothing else.
  bool ConvertToShades();
  // Each pixel of 24 bits becomes two by two black or white ones.
  bool ConvertToBlackAndWhite();
  // False as well when there are more than 256 colours.
  bool ConvertToPalette();
  bool SwapRedAndBlue();
  // The rows of a picture of the same width and kind; neither may have a mask of its own size.
  bool AppendBelow(const qvPictureBitmap& lower);

  // ---- The colour that isn't drawn ----
  COLORREF GetMaskColor() const;  // qvNoColor without one
  // Of a picture of two colours of which one isn't drawn: the other. Else qvNoColor.
  COLORREF GetInk() const;
  // With a palette, the nearest colour in it.
  void SetMaskColor(COLORREF color);
  // Pixels whose index has the same colour as the one that isn't drawn get that index.
  void MergeTransparentIndices();
};

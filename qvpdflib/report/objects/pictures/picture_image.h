// Between the two forms of a picture's pixels: the PDF image, which is what gets drawn and
// written, and the bitmap, which is what hosts and records see and what conversions work on.
// Colours are converted by the image (colorspace/images/image.h) and nowhere here.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "colorspace/images/image.h"
#include "report/objects/pictures/picture_bitmap.h"

// Rows of any format as 0x00RRGGBB.
class qvPixelReader {
 public:
  explicit qvPixelReader(qvPictureRows& rows)
      : rows_(rows), row_(rows.RowBytes()), pixels_(static_cast<std::size_t>(rows.Width())) {}
  // The next row; empty at the end, and where the data is damaged.
  std::span<const std::int32_t> Read();

 private:
  qvPictureRows& rows_;
  Bytes row_;
  std::vector<std::int32_t> pixels_;
};

// ---- New images ----
// Still without data.
qvRef<qvPDFImage> qvMakeImage(int width, int height, int bits, qvVariant color_space);
// For indices of that many bits into colours 0x..RRGGBB: DeviceGray when they are just that.
qvVariant qvPaletteSpace(std::span<const std::int32_t> colors, int bits);
// Flate data whose rows begin with the predictors of PNG.
void qvSetPredictedData(qvPDFImage& image, Bytes data, int components);
// The brightness of the rows as a soft mask, or what is dark in them as a stencil. Null when they
// can't be read.
qvRef<qvPDFImage> qvMakeSoftMask(qvPictureRows& rows);
qvRef<qvPDFImage> qvMakeStencil(qvPictureRows& rows);

// ---- From images ----
// All but the rows, unless only decoding tells what they are like. A stencil becomes a picture in
// the colour of the ink on a ground that isn't drawn.
qvPictureBitmap qvDescribeImage(const qvPDFImage& image, const qvResourceMap& resources,
                                COLORREF ink);
// Gives the rows to the image's description; false when they can't be decoded.
bool qvDecodeImage(const qvPDFImage& image, const qvResourceMap& resources,
                   qvPictureBitmap& bitmap);

// ---- From bitmaps: null when their members don't fit together ----
// One that has an ink becomes a stencil, to be painted with that.
// With the encoded data as it is, or else with the rows.
qvRef<qvPDFImage> qvComposeImage(const qvPictureBitmap& bitmap);
// The rows in the encoding, or in the nearest one that suits them.
qvRef<qvPDFImage> qvEncodeImage(qvPictureBitmap bitmap, const qvPDFImage::Encoding& encoding);
// For changes after which the colour that isn't drawn could not be told from the others.
void qvTurnKeyIntoSoftMask(qvPictureBitmap& bitmap);

// Picture files as PDF images, and back. JPEG files and the rows of plain PNG files stay encoded
// as they are; opacity becomes a mask.
#pragma once

#include <optional>

#include "colorspace/images/image.h"
#include "imaging/files/picture_file.h"

struct qvPictureFromFile {
  qvRef<qvPDFImage> image;
  bool is_encoded = false;  // the image holds the file's own data
  PictureCoding coding = PictureCoding::None;
  int x_density = 0;  // dots per inch; 0 = not said
  int y_density = 0;
  std::size_t size = 0;  // bytes that the image holds
  bool more_frames = false;
};

// Nothing for what is no picture file, a damaged one, or one beyond the limits.
std::optional<qvPictureFromFile> qvReadPictureFile(ByteView file, int frame, const Limits& limits);
// The same for a BMP file without its file header.
std::optional<qvPictureFromFile> qvReadPackedBitmap(ByteView bitmap, const Limits& limits);

// A PNG file of the rows, with the opacity where that has their size. Nothing when they can't be
// read.
std::optional<Bytes> qvWritePngFile(qvPictureRows& rows, qvPictureRows* opacity);

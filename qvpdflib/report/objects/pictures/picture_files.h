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
  PictureTurn turn;  // the camera's, for whoever places the image
  // As it is seen then.
  int width = 0;
  int height = 0;
  int x_density = 0;  // dots per inch; 0 = not said
  int y_density = 0;
  std::size_t size = 0;  // bytes that the image holds
  bool more_frames = false;
  bool is_damaged = false;  // some of it is missing

  // In twips. Pixels need not be squares: a fax has twice as many across as down.
  qvPointF GetNaturalSize(int usual_density = 96) const;
};

// Nothing for what is no picture file, a damaged one, or one beyond the limits; the status says
// which.
std::optional<qvPictureFromFile> qvReadPictureFile(ByteView file, int frame, const Limits& limits,
                                                   img_status* status = nullptr);
// Of a page that counts in stored pixels, whatever the camera noted.
std::optional<qvPictureFromFile> qvReadStoredPicture(ByteView file, const Limits& limits);
// The same for a BMP file without its file header.
std::optional<qvPictureFromFile> qvReadPackedBitmap(ByteView bitmap, const Limits& limits);

// From the unit square of an image as it is stored to that of the picture as it is seen.
qvMatrix qvMatrixOf(const PictureTurn& turn);
// The rows of an image as it is seen; the same ones when there is nothing to turn. Null when they
// can't be read.
std::shared_ptr<qvPictureRows> qvTurnedRows(std::shared_ptr<qvPictureRows> rows,
                                            const PictureTurn& turn);

// A PNG file of the rows, with the opacity where that has their size. Nothing when they can't be
// read.
std::optional<Bytes> qvWritePngFile(qvPictureRows& rows, qvPictureRows* opacity);

// Cameras and scanners store the rows as their sensor gave them, and note how the picture is to be
// held. Here that note is read, and pixels are turned by it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// From what is stored to what is seen: first the sides change places, then each may be mirrored.
struct PictureTurn {
  bool swaps_sides = false;
  bool mirrors_x = false;
  bool mirrors_y = false;

  bool IsNone() const { return !swaps_sides && !mirrors_x && !mirrors_y; }
  bool operator==(const PictureTurn&) const = default;

  // The numbers of TIFF and Exif, from 1 to 8; others say nothing.
  static PictureTurn FromNote(std::uint32_t orientation);
};

// Exif data, which is a TIFF file without a picture. Where its orientation stands, for who wants to
// change it; no bytes where it has none.
struct ExifOrientation {
  std::size_t position = 0;
  std::size_t size = 0;
  PictureTurn turn;
};
ExifOrientation img_exif_orientation(std::span<const std::uint8_t> exif);

// Rows in whole bytes, of pixels of 1, 2, 4 bits or of whole bytes. Width and height are those
// before the turn.
std::vector<std::uint8_t> img_turn_rows(std::span<const std::uint8_t> rows, int width, int height,
                                        int bits_of_pixel, const PictureTurn& turn);

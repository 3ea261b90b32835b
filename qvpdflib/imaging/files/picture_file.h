// Picture files as plain pixels: BMP, GIF, TIFF, PNG and JPEG. A document's picture takes its
// format, palette and rows from here; PostScript is not a picture file.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/files/picture_turn.h"
#include "imaging/image.h"

enum class PictureColours {
  Indexed,  // into the palette; gray of fewer than 8 bits too
  Gray,     // 8 bits
  RGB,
  RGBX,  // the fourth byte says nothing
  RGBA,
  CMYK,
};

// How a file packed its pixels, for whoever stores the picture again in the same manner.
enum class PictureCoding { None, Fax, Lzw, Flate, Jpeg };

struct PictureFile {
  int width = 0;
  int height = 0;
  PictureColours colours = PictureColours::RGB;
  int bits = 8;                        // of an index: 1, 4 or 8; all other samples have 8
  std::vector<std::uint32_t> palette;  // 0xAARRGGBB
  int transparent = -1;                // the index that is not drawn
  int x_density = 0;                   // dots per inch; 0 = not said
  int y_density = 0;
  bool more_frames = false;  // the file has another picture behind this one
  bool inverted = false;     // CMYK whose 255 means no ink
  PictureCoding coding = PictureCoding::None;
  std::vector<std::uint8_t> samples;  // rows top-down, each in whole bytes
  // In place of the samples, where the caller wants to keep packed data as it is: a JPEG file,
  // or the rows of a PNG file as Flate data with PNG predictors.
  std::vector<std::uint8_t> encoded;
  bool is_damaged = false;  // some of the picture is missing
  // How such a JPEG file is still to be turned. Samples are upright, whatever the file notes.
  PictureTurn turn;

  int Components() const;
  std::size_t Stride() const {
    return (static_cast<std::size_t>(width) * static_cast<std::size_t>(Components() * bits) + 7) /
           8;
  }
};

// From black to white, or the other way round, for indices of 1 to 8 bits.
std::vector<std::uint32_t> img_gray_palette(int bits, bool reversed = false);

struct PictureFileOptions {
  int frame = 0;              // of a TIFF file
  bool keep_encoded = false;  // JPEG and PNG files that a PDF can hold are not decoded
  bool as_stored = false;     // how the camera was held doesn't count
};

// By its first ten bytes.
bool img_is_picture(std::span<const std::uint8_t> file);

// Chooses the reader by the first two bytes. IMG_UNSUPPORTED when none knows them, or for a
// variant that the reader doesn't know.
img_status img_read_picture(std::span<const std::uint8_t> file, PictureFile& picture,
                            const Limits& limits, const PictureFileOptions& options = {});

// `packed`: the file header is missing, as on clipboards.
img_status img_read_bmp(std::span<const std::uint8_t> file, bool packed, PictureFile& picture,
                        const Limits& limits);
img_status img_read_gif(std::span<const std::uint8_t> file, PictureFile& picture,
                        const Limits& limits);
img_status img_read_tiff(std::span<const std::uint8_t> file, int frame, PictureFile& picture,
                         const Limits& limits);

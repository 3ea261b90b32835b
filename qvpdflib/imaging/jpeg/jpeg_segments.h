// What stands in a JPEG file before its pixels, for who wants to know more of that than the decoder
// tells, or to leave some of it out.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "imaging/files/picture_turn.h"

struct JpegSegment {
  enum Marker : std::uint8_t { Jfif = 0xE0, Exif = 0xE1, Resources = 0xED, Adobe = 0xEE };

  std::span<const std::uint8_t> bytes;  // with marker and length

  std::uint8_t GetMarker() const { return bytes[1]; }
  std::span<const std::uint8_t> GetContent() const { return bytes.subspan(4); }
};

// They follow each other from the third byte on, up to the first scan or to what is damaged.
std::vector<JpegSegment> img_jpeg_segments(std::span<const std::uint8_t> file);

// Of a file that was cut off, the mark at its end is missing.
bool img_jpeg_has_end(std::span<const std::uint8_t> file);

struct JpegDensity {
  int x = 0;  // dots per inch
  int y = 0;
};
// What a camera (Exif) or else a picture editor has noted, whatever the JFIF segment says.
std::optional<JpegDensity> img_jpeg_noted_density(std::span<const std::uint8_t> file);

// How the camera was held.
PictureTurn img_jpeg_noted_turn(std::span<const std::uint8_t> file);
// For a copy whose pixels are seen as they are stored.
void img_jpeg_forget_turn(std::span<std::uint8_t> file);

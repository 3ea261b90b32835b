// The frame of a little-endian TIFF file with a picture for each page. A directory stands before
// its strips; where they lie, and where the next directory does, is filled in when it is known.
#pragma once

#include <cstdint>
#include <string>

class qvIOBasic;

class qvTiffWriter {
 public:
  enum class Coding { RGB, Palette, PaletteWithDifferences, Jpeg, Fax };
  struct Picture {
    Coding coding;
    std::uint32_t width;
    std::uint32_t height;
    std::uint32_t rows_per_strip;
    std::uint32_t resolution;
  };
  static constexpr std::uint32_t palette_size = 256;

  // The stream must be able to go back. All members throw qvExportError beyond 4 GB.
  qvTiffWriter(qvIOBasic& stream, std::string software);

  // The colour map of a picture with a palette is what is written next.
  void WriteDirectory(const Picture& picture);
  // Around the bytes of each strip.
  void BeginStrip();
  void EndStrip();

 private:
  std::uint32_t Position() const;
  void Patch(std::uint32_t place, std::uint32_t value);

  qvIOBasic& stream_;
  std::string software_;
  // Places in the file that wait for their values.
  std::uint32_t link_ = 4;
  std::uint32_t strip_offset_ = 0;
  std::uint32_t strip_size_ = 0;
  std::uint32_t strip_start_ = 0;
};

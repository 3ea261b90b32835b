/*
 * Moves whole pictures between streams and memory. Reading takes all bytes of the stream, lets a
 * decoder make a PictureFile of them, and turns its samples into pixels one by one; the formats
 * differ in the decoder that ReadImage gets. Writing builds the whole file in memory first and
 * opens the stream last, so a picture that can't be encoded leaves the stream untouched.
 */
#include "imaging/raster/image_files.h"

#include <algorithm>

#include "imaging/bitmap.h"
#include "imaging/coding/little_endian.h"
#include "imaging/color/channels.h"
#include "imaging/color/cmyk.h"
#include "imaging/color/palette.h"
#include "imaging/files/picture_file.h"
#include "imaging/image_edit.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jpeg/jpeg.h"
#include "imaging/jpeg2000/jpeg2000.h"

namespace {

using FileBytes = std::vector<std::uint8_t>;
constexpr std::uint32_t bmp_file_header_size = 14, bmp_info_header_size = 40;

// Behind what the bytes hold already.
img_status ReadWhole(vgl_stream& stream, FileBytes& bytes) {
  if (const img_status status = stream.Open(false)) return status;
  // This status stays when the stream is larger than the limits allow; the stream is closed all
  // the same.
  img_status status = IMG_OUT_OF_MEMORY;
  if (Limits().Allows(stream.Size())) {
    const std::size_t start = bytes.size();
    std::size_t count = 0;
    bytes.resize(start + stream.Size());
    status = stream.Read(std::span(bytes).subspan(start), count);
    // Cuts off the zeros that resize put in, where fewer bytes came than the size promised.
    bytes.resize(start + count);
  }
  stream.Close();
  return status;
}

img_status WriteWhole(vgl_stream& stream, const FileBytes& bytes) {
  if (const img_status status = stream.Open(true)) return status;
  const img_status written = stream.Write(bytes);
  // The stream is closed even after a failed write, and the failure of the write is the one that
  // is told.
  const img_status closed = stream.Close();
  return written ? written : closed;
}

// Gives one pixel as red, green and blue, whatever the samples are. Gray and coloured samples take
// one byte for each component here; only palette indices are unpacked from bits.
std::uint32_t PixelOfFile(const PictureFile& picture, const std::uint8_t* row, std::size_t x) {
  if (picture.colours == PictureColours::Indexed) {
    const std::size_t bit = x * std::size_t(picture.bits);
    // The first pixel stands in the highest bits. With 4 bits, x = 2 begins at bit 8 and is the
    // upper half of byte 1; x = 3 begins at bit 12, is shifted by 0 and is the lower half.
    const std::size_t index =
        row[bit / 8] >> (8 - picture.bits - int(bit % 8)) & ((1 << picture.bits) - 1);
    // An index behind the end of the palette gives black. The mask drops the opacity of the
    // palette's colours.
    return index < picture.palette.size() ? picture.palette[index] & 0xFFFFFF : 0;
  }
  const std::uint8_t* const sample = row + x * std::size_t(picture.Components());
  if (picture.colours == PictureColours::Gray) return qvPixelOf(sample[0], sample[0], sample[0]);
  if (picture.colours != PictureColours::CMYK) return qvPixelOf(sample[0], sample[1], sample[2]);
  // Inverted files store 255 for no ink.
  const auto ink = [&](int i) {
    return std::uint8_t(picture.inverted ? 255 - sample[i] : sample[i]);
  };
  // A COLORREF has red in its lowest byte, where pixels here have blue, so the two change places
  // below.
  const std::uint32_t swapped = qvCMYKToCOLORREF(ink(0), ink(1), ink(2), ink(3));
  return qvPixelOf(qvBlueOf(swapped), qvGreenOf(swapped), qvRedOf(swapped));
}

// `decode` turns the bytes of the stream, behind those that are given, into a picture.
template <class Decode>
img_status ReadImage(vgl_stream& stream, vgl_image& image, Decode decode, FileBytes bytes = {}) {
  // Tested before the stream is opened. The pixels are allocated only after decoding, so a failure
  // up to there leaves the picture empty.
  if (image.HasPixels()) return IMG_INVALID_IMAGE;
  PictureFile picture;
  if (const img_status status = ReadWhole(stream, bytes)) return status;
  if (const img_status status = decode(bytes, picture)) return status;
  if (const img_status status = img_alloc(image, picture.height, picture.width)) return status;
  for (int y = 0; y < image.height; ++y) {
    // Rows of samples may end with unused bits or bytes, so each one is found by the stride and
    // not by the width.
    const std::uint8_t* const row = &picture.samples[std::size_t(y) * picture.Stride()];
    for (int x = 0; x < image.width; ++x)
      image.Row(y)[x] = PixelOfFile(picture, row, std::size_t(x));
  }
  return IMG_OK;
}

// The general decoder would take other formats too; the test of the first byte holds each caller
// to its own. An empty stream fails here as well, before its first byte is looked at.
img_status ReadImageThatBeginsWith(std::uint8_t first, vgl_stream& stream, vgl_image& image) {
  return ReadImage(stream, image, [first](const FileBytes& bytes, PictureFile& picture) {
    if (bytes.empty() || bytes[0] != first) return IMG_END_OF_FILE;
    return img_read_picture(bytes, picture, Limits());
  });
}

// Makes the file header, the info header and the palette. For 3 by 2 pixels of 24 bits with rows
// of 12 bytes, the pixels begin at 54 and the file has 78 bytes. The height may be negative, so
// the size takes it without its sign.
FileBytes MakeBmpHeaders(int width, int height, int bits, std::size_t row_bytes,
                         std::span<const std::uint32_t> palette) {
  const std::int64_t offset = bmp_file_header_size + bmp_info_header_size + 4 * std::ssize(palette);
  const std::int64_t size = offset + std::int64_t(row_bytes) * std::abs(height);
  // In a BMP, 0 stands for a full palette: 256 colours at 8 bits are written as 0, 200 as 200.
  const std::int64_t colors =
      std::ssize(palette) == std::int64_t{1} << bits ? 0 : std::ssize(palette);
  // After the two letters, 13 fields of four bytes make up the 54 bytes. Planes and bits are two
  // fields of two bytes, joined into one number. A negative height keeps its meaning when it is
  // cut to four bytes.
  const std::int64_t fields[] = {
      size, 0, offset, bmp_info_header_size, width, height, 1 | bits << 16, 0, 0, 1, 1, colors, 0};
  FileBytes bytes = {'B', 'M'};
  for (const std::int64_t field : fields)
    qvAppendLittleEndian(bytes, static_cast<std::uint64_t>(field), 4);
  for (const std::uint32_t color : palette)
    qvAppendLittleEndian(bytes, color, 4);
  return bytes;
}

img_status WriteJpegFile(const vgl_image& image, vgl_stream& stream, int components) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  FileBytes file, row;
  JpegEncoder encoder({image.width, image.height, components},
                      [&](std::span<const std::uint8_t> bytes) {
                        file.insert(file.end(), bytes.begin(), bytes.end());
                        return true;
                      });
  for (int y = 0; y < image.height; ++y) {
    row.clear();
    for (const std::uint32_t pixel : std::span(image.Row(y), std::size_t(image.width))) {
      // From the highest channel down: three components give red, green and blue, a single one
      // gives the lowest byte.
      for (int channel = components - 1; channel >= 0; --channel)
        row.push_back(static_cast<std::uint8_t>(pixel >> 8 * channel));
    }
    encoder.AddRow(row);
  }
  return encoder.Finish() ? WriteWhole(stream, file) : IMG_END_OF_FILE;
}

}  // namespace

// ---- Reading ----

img_status img_bmp_read(vgl_stream& stream, vgl_image& image) {
  return ReadImage(stream, image, [](const FileBytes& bytes, PictureFile& picture) {
    // Too short for a file header is told apart from a wrong signature: the first is
    // IMG_END_OF_STREAM, the second IMG_END_OF_FILE.
    if (bytes.size() < bmp_file_header_size) return IMG_END_OF_STREAM;
    if (bytes[0] != 'B' || bytes[1] != 'M') return IMG_END_OF_FILE;
    return img_read_bmp(bytes, false, picture, Limits());
  });
}

img_status img_bmp_read_pixels(vgl_stream& stream, std::span<const std::uint8_t> header,
                               vgl_image& image, std::span<const std::uint32_t> palette) {
  // Puts together a bitmap without a file header: a size of 40, bytes 4 to 31 of the given header,
  // the number of colours, and the palette. ReadWhole then adds the rows of the stream behind
  // them.
  if (header.size() < bmp_info_header_size) return IMG_INVALID_ARGUMENT;
  FileBytes packed;
  qvAppendLittleEndian(packed, bmp_info_header_size, 4);
  constexpr std::size_t place_of_color_count = 32;
  packed.insert(packed.end(), &header[4], &header[place_of_color_count]);
  // Eight bytes fill two fields at once, the number of colours and that of the important ones,
  // which becomes 0. That completes the 40 bytes.
  qvAppendLittleEndian(packed, palette.size(), 8);
  for (const std::uint32_t color : palette)
    qvAppendLittleEndian(packed, color, 4);
  const auto decode = [](const FileBytes& bytes, PictureFile& picture) {
    return img_read_bmp(bytes, true, picture, Limits());
  };
  return ReadImage(stream, image, decode, std::move(packed));
}

img_status img_jpeg_read(vgl_stream& stream, vgl_image& image) {
  return ReadImageThatBeginsWith(0xFF, stream, image);
}

img_status img_png_read(vgl_stream& stream, vgl_image& image) {
  return ReadImageThatBeginsWith(0x89, stream, image);
}

img_status img_jp2_read(vgl_stream& stream, vgl_image& image) {
  return ReadImage(stream, image, [](const FileBytes& bytes, PictureFile& picture) {
    Jp2Image decoded;
    // The status is returned only after the fields are filled; when it tells of a failure,
    // ReadImage drops them together with the picture.
    const img_status status = img_jp2_decode(bytes, decoded, Limits(), Jp2Part::ShownColours);
    picture.width = decoded.width;
    picture.height = decoded.height;
    picture.colours = decoded.colours == Jp2Colours::Gray  ? PictureColours::Gray
                      : decoded.colours == Jp2Colours::RGB ? PictureColours::RGB
                                                           : PictureColours::CMYK;
    picture.samples = std::move(decoded.samples);
    return status;
  });
}

img_status img_any_read(vgl_stream& stream, vgl_image& image) {
  return ReadImage(stream, image, [](const FileBytes& bytes, PictureFile& picture) {
    return img_read_picture(bytes, picture, Limits());
  });
}

img_status img_jbig2_read_pages(vgl_stream& stream, std::vector<vgl_image>& pages) {
  // On failure the caller is left with no pages, not with old ones or some of the new ones.
  pages.clear();
  FileBytes bytes;
  if (const img_status status = ReadWhole(stream, bytes)) return status;
  vgl_jbig2_decoder decoder;
  if (!decoder.img_jbig2_dec_feed(bytes)) return IMG_END_OF_FILE;
  // One object for all pages, so that their sizes are taken from the same limits. A page of 1000
  // by 1000 pixels takes 4000000 bytes.
  Limits limits;
  std::vector<vgl_image> read;
  for (int left = decoder.img_jbig2_dec_page_count(); left > 0; --left) {
    // Asks for page 0 each time, which relies on a page leaving the decoder when it is handed out.
    const vgl_bitmap page = decoder.img_jbig2_dec_get_page(0);
    if (!limits.Take(std::uint64_t(page.width) * std::uint64_t(page.height) * 4))
      return IMG_OUT_OF_MEMORY;
    read.push_back(bmp_to_image(page));
  }
  pages = std::move(read);
  return IMG_OK;
}

// ---- Writing ----

img_status img_bmp_write_truecolor(const vgl_image& image, vgl_stream& stream, int bits,
                                   const img_bmp_layout& layout) {
  if (bits != 24 && bits != 32) return IMG_INVALID_ARGUMENT;
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  const auto pixel_bytes = static_cast<std::size_t>(bits / 8);
  const std::size_t used = std::size_t(image.width) * pixel_bytes;
  // Three pixels of 24 bits use 9 bytes and get 3 more; a row of 8 bytes gets none because of the
  // outer remainder.
  const std::size_t padding = layout.is_padded ? (4 - used % 4) % 4 : 0;
  FileBytes file;
  if (layout.has_header) {
    // In a BMP header a negative height says that the top row comes first. It must agree with the
    // order of rows in the loop below.
    const int height = layout.is_top_down ? -image.height : image.height;
    file = MakeBmpHeaders(image.width, height, bits, used + padding, {});
  }
  file.reserve(file.size() + (used + padding) * std::size_t(image.height));
  for (int y = 0; y < image.height; ++y) {
    const std::uint32_t* const row = image.Row(layout.is_top_down ? y : image.height - 1 - y);
    // The lowest byte goes first, so a pixel is written as blue, green and red; with 24 bits the
    // highest byte is left out.
    for (int x = 0; x < image.width; ++x)
      qvAppendLittleEndian(file, row[x], pixel_bytes);
    qvAppendLittleEndian(file, 0, padding);
  }
  return WriteWhole(stream, file);
}

img_status img_bmp_write_indexed(const vgl_image& image, vgl_stream& stream, int bits, bool coarse,
                                 bool keep_colors) {
  img_indexed_image indexed;
  if (const img_status status = img_make_indexed(image, indexed, bits, coarse, keep_colors))
    return status;
  // Readers take two colours for one bit, whatever the header says.
  if (bits == 1) indexed.palette.resize(2);
  const std::size_t padding = (4 - indexed.RowBytes() % 4) % 4;
  // The palette must have its final length by now, as the place of the pixels and the number of
  // colours are worked out from it.
  FileBytes file = MakeBmpHeaders(image.width, image.height, bits, indexed.RowBytes() + padding,
                                  indexed.palette);
  for (int y = 0; y < image.height; ++y) {
    std::ranges::copy(indexed.Row(y), std::back_inserter(file));
    qvAppendLittleEndian(file, 0, padding);
  }
  return WriteWhole(stream, file);
}

img_status img_jpeg_write_rgb(const vgl_image& image, vgl_stream& stream) {
  return WriteJpegFile(image, stream, 3);
}

img_status img_jpeg_write_gray(const vgl_image& image, vgl_stream& stream) {
  return WriteJpegFile(image, stream, 1);
}

img_status img_jp2_write(const vgl_image& image, vgl_stream& stream, int rate_level, bool gray) {
  FileBytes file;
  if (const img_status status = img_jp2_encode_image(image, file, rate_level, gray)) return status;
  return WriteWhole(stream, file);
}

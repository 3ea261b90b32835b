// Picture files to and from whole pictures of 32 bits a pixel. Each function opens the stream and
// closes it. Readers want a picture without pixels, and leave it so when they fail; they drop
// opacity.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/coding/stream.h"
#include "imaging/image.h"

img_status img_bmp_read(vgl_stream& stream, vgl_image& image);
// Only the rows stand in the stream; the header is one of 40 bytes.
img_status img_bmp_read_pixels(vgl_stream& stream, std::span<const std::uint8_t> header,
                               vgl_image& image, std::span<const std::uint32_t> palette);
img_status img_jpeg_read(vgl_stream& stream, vgl_image& image);
img_status img_png_read(vgl_stream& stream, vgl_image& image);
// Gray, colours, or inks.
img_status img_jp2_read(vgl_stream& stream, vgl_image& image);
// BMP, GIF, JPEG, PNG or TIFF, by its first bytes.
img_status img_any_read(vgl_stream& stream, vgl_image& image);
img_status img_jbig2_read_pages(vgl_stream& stream, std::vector<vgl_image>& pages);

struct img_bmp_layout {
  bool has_header = true;
  bool is_padded = true;  // rows, to four bytes
  bool is_top_down = false;
};
// With 24 or 32 bits.
img_status img_bmp_write_truecolor(const vgl_image& image, vgl_stream& stream, int bits,
                                   const img_bmp_layout& layout = {});
// As img_make_indexed says.
img_status img_bmp_write_indexed(const vgl_image& image, vgl_stream& stream, int bits, bool coarse,
                                 bool keep_colors);
img_status img_jpeg_write_rgb(const vgl_image& image, vgl_stream& stream);
// Of the blue channel.
img_status img_jpeg_write_gray(const vgl_image& image, vgl_stream& stream);
// As img_jp2_encode_image says.
img_status img_jp2_write(const vgl_image& image, vgl_stream& stream, int rate_level, bool gray);

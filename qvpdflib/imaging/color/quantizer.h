// Reduces a picture to a few colours with an octree, plainly or with dithering. The library exports
// these three functions under their C names, for other programs.
#pragma once

#include <cstdint>

extern "C" {

struct image_colormap {
  std::uint8_t* colors;  // red, green, blue, alpha
  std::int32_t count;
};

struct image_s {
  std::uint32_t width;
  std::uint32_t height;
  std::uint32_t depth;  // bits of a pixel
  image_colormap* colormap;
  // Rows from the top, in whole words; the first pixel, and red, stand in the highest bits.
  const std::uint32_t* pixels;
};

struct quant_result {
  std::uint8_t* indices;  // rows are padded to four bytes
  std::uint32_t width;
  std::uint32_t height;
  std::uint32_t* palette;  // 0xAARRGGBB, in the order of their first pixels
  std::int32_t count;
};

enum { RGB_QUANTIZATION = 3, CMYK_QUANTIZATION = 4 };

// At most K colours, 2 to 255. Direction -1 turns the rows upside down. Dither: 1 to 6 spread the
// error, 7 to 10 are ordered, all else is none. Answers 0, or -1 to -3 for a wrong K, direction or
// mode, and -4 for a picture that can't be taken.
[[gnu::visibility("default")]] std::int32_t Color_Quantization(const image_s* image, std::int32_t K,
                                                               std::int32_t direction,
                                                               std::int32_t mode,
                                                               std::uint32_t dither,
                                                               quant_result* result);
// Frees what the result points to.
[[gnu::visibility("default")]] void destroy_color_quantization(quant_result* result);
// Frees a record made by malloc, with its colour map but without its pixels.
[[gnu::visibility("default")]] void destroy_image_s(image_s** image);
}

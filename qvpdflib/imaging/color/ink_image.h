// Pictures as plain inks from 0 to 1, by subtraction and without a profile. Black takes the place
// of what the three others have in common, up to a limit: 0 uses none, 1 as much as there can be.
#pragma once

#include <cstdint>
#include <vector>

#include "imaging/image.h"

struct img_inks {
  float cyan = 0, magenta = 0, yellow = 0, black = 0;
};
img_inks img_rgb_to_cmyk_pixel(std::uint32_t pixel, float black_limit);
std::uint32_t img_cmyk_to_rgb_pixel(const img_inks& inks);

struct img_cmyk_image {
  int width = 0;
  int height = 0;
  float black_limit = 0;
  std::vector<img_inks> values;  // in the order of the pixels
};
// Both want a source with pixels, and a target without.
img_status img_rgb_to_cmyk_image(const vgl_image& image, img_cmyk_image& inks, float black_limit);
img_status img_cmyk_image_to_rgb(const img_cmyk_image& inks, vgl_image& image);
// A channel may come back lower by one.
img_status img_cmyk_round_trip(vgl_image& image, float black_limit);

/*
 * Splits red, green and blue into four inks and mixes them back, one pixel at a time. The
 * functions for whole pictures and the round trip only walk the pixels and leave the arithmetic to
 * the same two pixel functions. No state is kept between calls.
 */
#include "imaging/color/ink_image.h"

#include <algorithm>

#include "imaging/color/channels.h"

img_inks img_rgb_to_cmyk_pixel(std::uint32_t pixel, float black_limit) {
  const float cyan = 1 - qvRedOf(pixel) / 255.0f, magenta = 1 - qvGreenOf(pixel) / 255.0f,
              yellow = 1 - qvBlueOf(pixel) / 255.0f;
  // Black is the smallest ink, unless the limit is lower. For 0x804020 and a limit of 1, the inks
  // 0.50, 0.75 and 0.87 give black 0.50, and the rest become 0, 0.50 and 0.75.
  const float black = std::min({cyan, magenta, yellow, black_limit});
  // Full black leaves nothing to share out, and the test keeps the division from being by 0.
  const auto rest = [black](float ink) { return black < 1 ? (ink - black) / (1 - black) : 0; };
  return {rest(cyan), rest(magenta), rest(yellow), black};
}

std::uint32_t img_cmyk_to_rgb_pixel(const img_inks& inks) {
  const auto light = [&](float ink) {
    return static_cast<int>((1 - ((1 - inks.black) * ink + inks.black)) * 255);
  };
  return qvPixelOf(light(inks.cyan), light(inks.magenta), light(inks.yellow));
}

img_status img_rgb_to_cmyk_image(const vgl_image& image, img_cmyk_image& inks, float black_limit) {
  if (!image.HasPixels() || !inks.values.empty()) return IMG_INVALID_IMAGE;
  inks = {image.width, image.height, black_limit, {}};
  inks.values.reserve(image.pixels.size());
  for (const std::uint32_t pixel : image.pixels)
    inks.values.push_back(img_rgb_to_cmyk_pixel(pixel, black_limit));
  return IMG_OK;
}

img_status img_cmyk_image_to_rgb(const img_cmyk_image& inks, vgl_image& image) {
  if (inks.values.empty() || image.HasPixels()) return IMG_INVALID_IMAGE;
  image = {inks.width, inks.height, std::vector<std::uint32_t>(inks.values.size())};
  std::ranges::transform(inks.values, image.pixels.begin(), img_cmyk_to_rgb_pixel);
  return IMG_OK;
}

img_status img_cmyk_round_trip(vgl_image& image, float black_limit) {
  for (std::uint32_t& pixel : image.pixels)
    pixel = img_cmyk_to_rgb_pixel(img_rgb_to_cmyk_pixel(pixel, black_limit));
  return image.HasPixels() ? IMG_OK : IMG_INVALID_IMAGE;
}

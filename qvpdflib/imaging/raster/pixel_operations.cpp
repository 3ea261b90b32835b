/*
 * Changes pictures pixel by pixel, joins two of them, or weighs each pixel with its neighbours.
 * ChangePixels and JoinPixels do the walking and checking, and the operations give them a rule for
 * one pixel or one channel. Removing the background is built from the other operations, done for
 * each channel in turn.
 */
#include "imaging/raster/pixel_operations.h"

#include <algorithm>
#include <cstdlib>

#include "imaging/color/channels.h"

namespace {

template <class Change>
img_status ChangePixels(vgl_image& image, Change change) {
  // An empty picture has nothing to walk over, so the check can come after.
  std::ranges::transform(image.pixels, image.pixels.begin(), change);
  return image.HasPixels() ? IMG_OK : IMG_INVALID_IMAGE;
}

template <class Join>
img_status JoinPixels(const vgl_image& a, const vgl_image& b, vgl_image& result, Join join) {
  if (!a.HasPixels() || !b.HasPixels()) return IMG_INVALID_IMAGE;
  if (a.width != b.width || a.height != b.height) return IMG_INVALID_ARGUMENT;
  std::vector<std::uint32_t> pixels(a.pixels.size());
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    pixels[i] = qvPixelByChannels(
        [&](auto channel) { return join(channel(a.pixels[i]), channel(b.pixels[i])); });
  }
  // The pixels are collected apart first, so the result may be one of the two pictures;
  // img_remove_background needs that.
  result = {a.width, a.height, std::move(pixels)};
  return IMG_OK;
}

}  // namespace

img_status img_to_gray(vgl_image& image) {
  return ChangePixels(image, [](std::uint32_t pixel) {
    // The weights add up to 1000, so white stays 255; pure red becomes 76.
    const int gray = (299 * qvRedOf(pixel) + 587 * qvGreenOf(pixel) + 114 * qvBlueOf(pixel)) / 1000;
    return qvPixelOf(gray, gray, gray);
  });
}

img_status img_max_gray(vgl_image& image) {
  return ChangePixels(image, [](std::uint32_t pixel) {
    const int gray = std::max({qvRedOf(pixel), qvGreenOf(pixel), qvBlueOf(pixel)});
    return qvPixelOf(gray, gray, gray);
  });
}

img_status img_subtract_color(vgl_image& image, std::uint32_t color) {
  return ChangePixels(image, [color](std::uint32_t pixel) {
    return qvPixelByChannels(
        [=](auto channel) { return std::max(channel(pixel) - channel(color), 0); });
  });
}

img_status img_whiten_above(vgl_image& image, int threshold) {
  return ChangePixels(image, [threshold](std::uint32_t pixel) {
    return qvRedOf(pixel) > threshold ? 0xFFFFFF : pixel;
  });
}

img_status img_abs_diff(const vgl_image& a, const vgl_image& b, vgl_image& result) {
  return JoinPixels(a, b, result, [](int one, int other) { return std::abs(one - other); });
}

img_status img_min(const vgl_image& a, const vgl_image& b, vgl_image& result) {
  return JoinPixels(a, b, result, [](int one, int other) { return std::min(one, other); });
}

void img_convolve_accumulate(const vgl_image& image, int x, int y, const img_kernel& kernel,
                             img_sums& sums) {
  for (int i = 0; i < 9; ++i) {
    // The first three weights belong to the row below y and the last three to the one above. So x
    // and y must be at least 1 and have a neighbour on the other side.
    const std::uint32_t pixel = image.Row(image.height - y - i / 3)[x - 1 + i % 3];
    const int weight = kernel[std::size_t(i)];
    sums = {sums.red + weight * qvRedOf(pixel), sums.green + weight * qvGreenOf(pixel),
            sums.blue + weight * qvBlueOf(pixel), sums.weight + weight};
  }
}

void img_convolve_pixel(const vgl_image& source, vgl_image& target, int x, int y) {
  img_sums sums;
  // The weights add up to 0, so even areas become black. A pixel of 100 among neighbours of 110
  // gives 880 - 800 = 80; one lighter than its neighbours falls below 0 and is raised to 0.
  img_convolve_accumulate(source, x, y, {1, 1, 1, 1, -8, 1, 1, 1, 1}, sums);
  const auto byte = [](int sum) { return std::clamp(sum, 0, 255); };
  target.Row(target.height - 1 - y)[x] =
      qvPixelOf(byte(sums.red), byte(sums.green), byte(sums.blue));
}

img_status img_laplacian(vgl_image& image) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  // Neighbours must be read as they were, so the sums come from a copy.
  const vgl_image source = image;
  std::ranges::fill(image.pixels, 0);
  for (int y = 1; y < image.height - 1; ++y) {
    for (int x = 1; x < image.width - 1; ++x)
      img_convolve_pixel(source, image, x, y);
  }
  return IMG_OK;
}

img_status img_whiten_background(vgl_image& image, int* threshold) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  std::array<std::size_t, 16> shades = {};
  for (const std::uint32_t pixel : image.pixels)
    ++shades[std::size_t(qvRedOf(pixel) / 16)];
  // The darkest shade, 0 to 15, is left out, so that much black ink is not taken for paper.
  const auto paper = std::max_element(shades.begin() + 1, shades.end());
  // The middle of the shade: for 240 to 255 it is 248. It is told even where nothing is made
  // white.
  const int middle = int(paper - shades.begin()) * 16 + 8;
  if (threshold) *threshold = middle;
  // More than one pixel in twenty must have the shade.
  const bool stands_out = *paper * 20 > image.pixels.size();
  return stands_out ? img_whiten_above(image, middle - 1) : IMG_OK;
}

img_status img_remove_background(vgl_image& image, int threshold) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  vgl_image darkest;
  for (const std::uint32_t other_channels : {0x00FFFFu, 0xFF00FFu, 0xFFFF00u}) {
    vgl_image channel = image;
    // Taking away the other two channels in full leaves one, which img_max_gray then spreads over
    // all three.
    img_subtract_color(channel, other_channels);
    img_max_gray(channel);
    img_whiten_background(channel);
    // In the first round there is nothing to compare with yet, so the channel is joined with
    // itself.
    img_min(channel, darkest.HasPixels() ? darkest : channel, darkest);
  }
  image = std::move(darkest);
  // With a threshold of 144, everything lighter than 111 becomes white.
  return img_whiten_above(image, 255 - threshold);
}

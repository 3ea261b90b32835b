// What is done to each pixel of a picture, alone or with its neighbours. A picture without pixels
// is IMG_INVALID_IMAGE, two of different sizes are IMG_INVALID_ARGUMENT.
#pragma once

#include <array>
#include <cstdint>

#include "imaging/image.h"

img_status img_to_gray(vgl_image& image);
// The gray of each pixel's largest channel.
img_status img_max_gray(vgl_image& image);
// In each channel, down to 0.
img_status img_subtract_color(vgl_image& image, std::uint32_t color);
// Pixels with more red than that become white.
img_status img_whiten_above(vgl_image& image, int threshold);
img_status img_abs_diff(const vgl_image& a, const vgl_image& b, vgl_image& result);
img_status img_min(const vgl_image& a, const vgl_image& b, vgl_image& result);

// ---- Three by three pixels; rows count from the bottom, and the middle is not at the edge ----
using img_kernel = std::array<int, 9>;
struct img_sums {
  int red = 0, green = 0, blue = 0, weight = 0;
};
void img_convolve_accumulate(const vgl_image& image, int x, int y, const img_kernel& kernel,
                             img_sums& sums);
// How much darker than its neighbours each pixel is; the edge becomes black.
img_status img_laplacian(vgl_image& image);
// The same for one pixel.
void img_convolve_pixel(const vgl_image& source, vgl_image& target, int x, int y);

// ---- Paper ----
// Of a gray picture, the most frequent shade and all lighter ones become white, where it stands
// out. Tells from which value on.
img_status img_whiten_background(vgl_image& image, int* threshold = nullptr);
// Gray, as dark as the darkest channel, with the paper of each channel made white, and with all
// that is less dark than the threshold.
img_status img_remove_background(vgl_image& image, int threshold);

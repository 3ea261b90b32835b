/*
 * Takes a picture from a C caller, reduces its colours and hands back indices and a palette.
 * Color_Quantization checks the arguments, makes a working copy with the channels in the order
 * used here, lets quant_octree replace each pixel, and then has FillResult number the colours that
 * are really in use. The source's pixels are not written to. The two arrays of the result belong
 * to the caller, who releases them with destroy_color_quantization.
 */
#include "imaging/color/quantizer.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <limits>
#include <unordered_map>

#include "imaging/color/color_tree.h"
#include "imaging/leptonica_library.h"
#include "platform/base.h"

namespace {

using Channels = std::array<int, 4>;

// One part of a pixel's error and where it goes. The tables end in zero weights, which add
// nothing. No share goes further than two rows down or two columns sideways, which is all that
// SpreadErrors has room for.
struct ErrorShare {
  int weight, down, right;
};
// clang-format off
constexpr ErrorShare error_kernels[6][12] = {
    {{7, 0, 1}, {3, 1, -1}, {5, 1, 0}, {1, 1, 1}},
    {{8, 0, 1}, {4, 0, 2}, {2, 1, 0}, {4, 1, -2}, {8, 1, -1}, {4, 1, 0}, {2, 1, 1}},
    {{1, 0, 1}, {1, 0, 2}, {1, 1, -1}, {1, 1, 0}, {1, 1, 1}, {1, 2, 0}},
    {{5, 0, 1}, {3, 0, 2}, {2, 1, -2}, {4, 1, -1}, {5, 1, 0}, {4, 1, 1}, {2, 1, 2},
     {2, 2, -1}, {3, 2, 0}, {2, 2, 1}},
    {{2, 0, 1}, {1, 1, -1}, {1, 1, 0}},
    {{7, 0, 1}, {5, 0, 2}, {3, 1, -2}, {5, 1, -1}, {7, 1, 0}, {5, 1, 1}, {3, 1, 2},
     {1, 2, -2}, {3, 2, -1}, {5, 2, 0}, {3, 2, 1}, {1, 2, 2}},
};

struct DitherMatrix {
  std::size_t size;
  std::uint8_t thresholds[64];
};
constexpr DitherMatrix dither_matrices[4] = {
    {4, {13, 5, 12, 16,  6, 0, 4, 11,  7, 2, 3, 10,  14, 8, 9, 15}},
    {4, {1, 9, 3, 11,  13, 5, 15, 7,  4, 12, 2, 10,  16, 8, 14, 6}},
    {8, { 1, 49, 13, 61,  4, 52, 16, 64,  33, 17, 45, 29, 36, 20, 48, 32,
          9, 57,  5, 53, 12, 60,  8, 56,  41, 25, 37, 21, 44, 28, 40, 24,
          3, 51, 15, 63,  2, 50, 14, 62,  35, 19, 47, 31, 34, 18, 46, 30,
         11, 59,  7, 55, 10, 58,  6, 54,  43, 27, 39, 23, 42, 26, 38, 22}},
    {8, {25,  9, 23, 31, 35, 45, 43, 33,  11,  1,  7, 21, 47, 59, 57, 41,
         13,  3,  5, 19, 49, 61, 63, 55,  27, 15, 17, 29, 37, 51, 53, 39,
         36, 46, 44, 34, 26, 10, 24, 32,  48, 60, 58, 42, 12,  2,  8, 22,
         50, 62, 64, 56, 14,  4,  6, 20,  38, 52, 54, 40, 28, 16, 18, 30}},
};
// clang-format on

// Blue, green, red and alpha are the channels 0 to 3.
struct quant_image {
  std::size_t width;
  std::vector<std::uint32_t> pixels;
};

// Compares all four channels, so the distance is at most 4 * 255 * 255 = 260100. Of equally near
// colours the first in the palette wins.
std::uint32_t NearestColor(std::span<const std::uint32_t> palette, const Channels& wanted) {
  std::uint32_t nearest = 0;
  int least = std::numeric_limits<int>::max();
  for (const std::uint32_t color : palette) {
    int distance = 0;
    for (std::size_t channel = 0; channel < 4; ++channel) {
      const int difference = wanted[channel] - qvChannelOf(color, channel);
      distance += difference * difference;
    }
    if (distance < least) nearest = color;
    least = std::min(least, distance);
  }
  return nearest;
}

// Errors stay multiplied by the kernel's sum and are divided only when used, so the shares
// themselves aren't rounded. The first kernel has the sum 16: an error of 10 adds 70 to the right
// neighbour, and if that is 100, it wants (1600 + 70) / 16 = 104.
void SpreadErrors(quant_image& image, std::span<const std::uint32_t> palette,
                  std::span<const ErrorShare> kernel) {
  int sum = 0;
  for (const ErrorShare& share : kernel)
    sum += share.weight;
  // Errors for this row and the next two, with room for those that fall off the sides.
  constexpr std::size_t margin = 2;
  std::array<std::vector<Channels>, 3> errors;
  errors.fill(std::vector<Channels>(image.width + 2 * margin));
  for (std::size_t start = 0; start < image.pixels.size(); start += image.width) {
    for (std::size_t x = 0; x < image.width; ++x) {
      std::uint32_t& pixel = image.pixels[start + x];
      Channels wanted;
      for (std::size_t c = 0; c < 4; ++c)
        wanted[c] =
            std::clamp((qvChannelOf(pixel, c) * sum + errors[0][x + margin][c]) / sum, 0, 255);
      pixel = NearestColor(palette, wanted);
      // The pixel already holds the chosen colour, so the difference is what that choice missed.
      // The column index runs from 0 to width + 3, just the length of a row with its margins.
      for (const auto [weight, down, right] : kernel) {
        for (std::size_t c = 0; c < 4; ++c)
          errors[down][x + margin + right][c] += weight * (wanted[c] - qvChannelOf(pixel, c));
      }
    }
    // The finished row is cleared before it moves to the end, where it collects errors for the row
    // two further down.
    std::ranges::fill(errors[0], Channels());
    std::ranges::rotate(errors, errors.begin() + 1);
  }
}

void DitherInOrder(quant_image& image, std::span<const std::uint32_t> palette,
                   const DitherMatrix& matrix) {
  for (std::size_t i = 0; i < image.pixels.size(); ++i) {
    const std::size_t place = i / image.width * matrix.size + i % image.width;
    const int threshold = matrix.thresholds[place % (matrix.size * matrix.size)];
    Channels wanted;
    for (std::size_t c = 0; c < 4; ++c)
      wanted[c] = std::min(qvChannelOf(image.pixels[i], c) + threshold, 255);
    image.pixels[i] = NearestColor(palette, wanted);
  }
}

void quant_octree(quant_image& image, int mode, std::size_t colors, std::uint32_t dither) {
  // The tree must see the picture before its pixels change. Dithering searches the palette instead
  // of asking ColorFor, because the colours it wants needn't occur in the picture.
  const qvColorTree tree(image.pixels, mode == CMYK_QUANTIZATION, colors);
  if (dither >= 1 && dither <= 6)
    return SpreadErrors(image, tree.GetPalette(), error_kernels[dither - 1]);
  if (dither >= 7 && dither <= 10)
    return DitherInOrder(image, tree.GetPalette(), dither_matrices[dither - 7]);
  for (std::uint32_t& pixel : image.pixels)
    pixel = tree.ColorFor(pixel);
}

bool quant_image_from_image_s(const image_s& source, int mode, quant_image& image) {
  const std::uint64_t count = std::uint64_t{source.width} * source.height;
  // The product is formed in 64 bits, so it can't wrap. Pictures of 2^32 pixels or more are
  // refused, and the limit is asked about four bytes a pixel.
  if (count == 0 || count >> 32 || !source.pixels || !Limits().Allows(count * 4)) return false;
  image = {source.width, std::vector<std::uint32_t>(count)};
  if (source.depth == 32) {
    std::copy_n(source.pixels, count, image.pixels.begin());
  } else if (!qvConvertTo32(source, image.pixels.data())) {
    return false;
  }
  // 0x11223344 becomes 0x00112233 for RGB, which drops the lowest byte, and 0x44112233 for CMYK,
  // which keeps it as channel 3.
  for (std::uint32_t& pixel : image.pixels)
    pixel = mode == CMYK_QUANTIZATION ? std::rotr(pixel, 8) : pixel >> 8;
  return true;
}

bool FillResult(const quant_image& image, std::size_t colors, bool bottom_up,
                quant_result& result) {
  const std::size_t height = image.pixels.size() / image.width, stride = (image.width + 3) / 4 * 4;
  // The zeroed memory also fills the padding; a width of 5 gives a stride of 8. If one allocation
  // fails, the other stays in the result for the caller to free.
  result = {static_cast<std::uint8_t*>(std::calloc(height, stride)), std::uint32_t(image.width),
            std::uint32_t(height), static_cast<std::uint32_t*>(std::calloc(colors, 4)), 0};
  if (!result.indices || !result.palette) return false;
  std::unordered_map<std::uint32_t, std::uint8_t> index_of;
  for (std::size_t y = 0; y < height; ++y) {
    std::uint8_t* const row = result.indices + (bottom_up ? height - 1 - y : y) * stride;
    for (std::size_t x = 0; x < image.width; ++x) {
      // A new colour gets the count before it is raised, so the numbers run from 0 without gaps.
      // The palette has room only if the pixels hold no more than `colors` different values.
      const auto [entry, is_new] =
          index_of.try_emplace(image.pixels[y * image.width + x], std::uint8_t(result.count));
      if (is_new) result.palette[result.count++] = entry->first;
      row[x] = entry->second;
    }
  }
  return true;
}

std::int32_t RefuseQuantization(std::int32_t status, const std::string& message) {
  qvDebugText("Color_Quantization: " + message + "\n");
  return status;
}

}  // namespace

// Refused arguments leave the result untouched. Later it is emptied without being freed, so a
// filled one must be released before it is passed again.
std::int32_t Color_Quantization(const image_s* image, std::int32_t K, std::int32_t direction,
                                std::int32_t mode, std::uint32_t dither, quant_result* result) try {
  if (!image || !result) return RefuseQuantization(-4, "the image can not be null");
  if (K < 2 || K > 255) return RefuseQuantization(-1, "K must be between 2 and 255");
  if (direction != 1 && direction != -1)
    return RefuseQuantization(-2, "accepts only the values 1 and -1");
  if (mode != RGB_QUANTIZATION && mode != CMYK_QUANTIZATION)
    return RefuseQuantization(-3,
                              "accepts only the values RGB_QUANTIZATION=3 and CMYK_QUANTIZATION=4");
  *result = {};
  quant_image working;
  if (!quant_image_from_image_s(*image, mode, working)) return -4;
  quant_octree(working, mode, std::size_t(K), dither);
  if (FillResult(working, std::size_t(K), direction == -1, *result)) return 0;
  destroy_color_quantization(result);
  return -4;
} catch (const std::bad_alloc&) {  // the caller may be written in C
  return -4;
}

// A half-filled result is fine too, as free ignores null. Emptying it makes a second call
// harmless.
void destroy_color_quantization(quant_result* result) {
  if (!result) return;
  std::free(result->indices);
  std::free(result->palette);
  *result = {};
}

// Works from the inside out, since the colours are reached through the map and the map through the
// record. The caller's pointer becomes null, so a second call returns at once.
void destroy_image_s(image_s** image) {
  if (!image || !*image) return;
  if ((*image)->colormap) std::free((*image)->colormap->colors);
  std::free((*image)->colormap);
  std::free(*image);
  *image = nullptr;
}

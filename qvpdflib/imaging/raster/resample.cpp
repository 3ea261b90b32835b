/*
 * Makes pictures larger or smaller by working out, for each new row and column, which old ones it
 * is mixed of and with what weights. The functions for whole pictures first check and fit the
 * size, then fill a separate result and move it into the caller's picture at the end, so a failure
 * leaves the old pixels in place. The spline mixes four neighbours along each axis, the bilinear
 * ways two. Shrinking does not average everything in between: old pixels away from the chosen
 * places have no say. img_downsample_rows works on bare bytes, in fixed point and without checks.
 */
#include "imaging/raster/resample.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "imaging/color/channels.h"
#include "imaging/image_edit.h"

namespace {

// Lowers height or width in place, whichever the shape of the picture leaves room in. For 400 x
// 200 pixels in a 100 x 100 space, across is 4 and down is 2, so the height becomes 200 / 4 = 50
// and the width stays.
img_status FitSize(const vgl_image& image, int& height, int& width, bool keep_aspect) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  if (width < 1 || height < 1) return IMG_INVALID_ARGUMENT;
  if (!keep_aspect) return IMG_OK;
  const float across = float(image.width) / float(width),
              down = float(image.height) / float(height);
  const auto fitted = [](int size, float ratio, int most) {
    // At least 1, so that a very thin picture keeps a row or column; at most what was asked for,
    // whatever the rounding does.
    return static_cast<int>(std::clamp<double>(float(size) / ratio, 1, most));
  };
  if (across > down)
    height = fitted(image.height, across, height);
  else
    width = fitted(image.width, down, width);
  return IMG_OK;
}

// The weight of a source pixel at distance t: 4/6 at 0, 1/6 at 1 or -1, and 0 from 2 on. At a
// whole place the three nearest pixels thus sum to 1, and the pixel itself gets only two thirds,
// which is why the result is soft.
float SplineWeight(float t) {
  const auto cube = [](float x) { return x > 0 ? x * x * x : 0; };
  return (cube(t + 2) - 4 * cube(t + 1) + 6 * cube(t) - 4 * cube(t - 1)) / 6;
}

// The four source pixels, along one axis, of which a new one is mixed.
struct SplineTaps {
  std::array<std::size_t, 4> places = {};
  std::array<float, 4> weights = {};
};

// From 100 pixels to 50, the new pixel 10 lies at place 20 and takes the pixels 19 to 22 with 1/6,
// 4/6, 1/6 and 0.
std::vector<SplineTaps> FindSplineTaps(int from, int to) {
  std::vector<SplineTaps> all(static_cast<std::size_t>(to));
  for (std::size_t i = 0; i < all.size(); ++i) {
    const float place = float(i) * (float(from) / float(to));
    // Rounding in float may push the last place up to the end.
    const int whole = std::min(static_cast<int>(place), from - 1);
    float sum = 0;
    for (std::size_t tap = 0; tap < 4; ++tap) {
      const int source = whole + int(tap) - 1;
      // A tap outside keeps place 0 and weight 0, so reading it does no harm. At place 0 the
      // weights 4/6 and 1/6 remain, which the division by their sum turns into 0.8 and 0.2. The
      // tap at `whole` is inside, so the sum is above zero.
      if (source < 0 || source >= from) continue;
      all[i].places[tap] = std::size_t(source);
      sum += all[i].weights[tap] = SplineWeight(float(source) - place);
    }
    // Or edges would be dark.
    for (float& weight : all[i].weights)
      weight /= sum;
  }
  return all;
}

// Two neighbours along one axis, and how much of the second one counts.
template <class Share>
struct Between {
  std::size_t first, second;
  Share share;
};

// Place 2.25 gives the pixels 2 and 3 with a share of 0.25. At the last pixel the second equals
// the first, so nothing is read beyond the edge.
Between<float> PlaceBetween(float place, int size) {
  place = std::clamp(place, 0.0f, float(size - 1));
  const int first = std::min(static_cast<int>(place), size - 1);
  return {std::size_t(first), std::size_t(std::min(first + 1, size - 1)), place - float(first)};
}

constexpr int fraction_bits = 15;

// The step is rounded down and index is below to, so the place stays short of the last pixel. From
// 4 to 2 the step is 3 * 32768 / 2 = 49152: index 1 gives pixel 1 and the share 16384, one half.
// The 64 bits keep the shift from overflowing for large sizes.
Between<int> FixedPlaceBetween(int index, int from, int to) {
  const std::int64_t place = index * ((std::int64_t{from - 1} << fraction_bits) / to);
  const auto first = static_cast<std::size_t>(place >> fraction_bits);
  return {first, std::min(first + 1, std::size_t(from - 1)),
          int(place & ((1 << fraction_bits) - 1))};
}

}  // namespace

img_status img_resample_bicubic(vgl_image& image, int height, int width, bool keep_aspect) {
  vgl_image result;
  if (const img_status status = FitSize(image, height, width, keep_aspect)) return status;
  if (const img_status status = img_alloc(result, height, width)) return status;
  // The columns are the same for each row, so they are worked out once.
  const std::vector<SplineTaps> columns = FindSplineTaps(image.width, width);
  std::uint32_t* to = result.pixels.data();
  for (const SplineTaps& row : FindSplineTaps(image.height, height)) {
    for (const SplineTaps& column : columns) {
      *to++ = qvPixelByChannels([&](auto channel) {
        float sum = 0.001f;  // so that an even area keeps its value
        for (std::size_t y = 0; y < 4; ++y) {
          const std::uint32_t* const from = &image.pixels[row.places[y] * std::size_t(image.width)];
          for (std::size_t x = 0; x < 4; ++x)
            sum += row.weights[y] * column.weights[x] * float(channel(from[column.places[x]]));
        }
        return std::clamp(static_cast<int>(sum), 0, 255);
      });
    }
  }
  image = std::move(result);
  return IMG_OK;
}

img_status img_resample_bilinear(vgl_image& image, int height, int width, bool keep_aspect,
                                 bool pad) {
  const int asked_height = height, asked_width = width;
  if (const img_status status = FitSize(image, height, width, keep_aspect)) return status;
  // Compares the size asked for, not the fitted one, since padding may be needed even where the
  // picture itself keeps its size.
  if (asked_width == image.width && asked_height == image.height) return IMG_OK;
  vgl_image result;
  if (const img_status status =
          img_alloc(result, pad ? asked_height : height, pad ? asked_width : width))
    return status;
  // Shows only with `pad`; otherwise the loops cover each pixel.
  img_fill(result, 0xFFFFFFFF);
  const float across = float(image.width) / float(width),
              down = float(image.height) / float(height);
  for (int y = 0; y < height; ++y) {
    // Stored rows run from the bottom up while y runs down. From 4 rows to 2, y = 0 takes the
    // stored row 3 and y = 1 the stored row 1.
    const auto rows = PlaceBetween(float(image.height - 1) - float(y) * down, image.height);
    for (int x = 0; x < width; ++x) {
      const auto columns = PlaceBetween(float(x) * across, image.width);
      result.Row(y)[x] = qvPixelByChannels([&](auto channel) {
        const auto along = [&](std::size_t row) {
          const std::uint32_t* const from = &image.pixels[row * std::size_t(image.width)];
          const int left = channel(from[columns.first]);
          return float(left) + float(channel(from[columns.second]) - left) * columns.share;
        };
        const float lower = along(rows.first);
        return static_cast<int>(lower + (along(rows.second) - lower) * rows.share);
      });
    }
  }
  image = std::move(result);
  return IMG_OK;
}

img_status img_zoom(vgl_image& image, int factor) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  // Dividing avoids the overflow that the products below would run into: for a factor of 3 the
  // longer side may be at most 715827882.
  if (factor < 1 || std::max(image.width, image.height) > std::numeric_limits<int>::max() / factor)
    return IMG_INVALID_ARGUMENT;
  vgl_image result;
  if (const img_status status = img_alloc(result, image.height * factor, image.width * factor))
    return status;
  for (int y = 0; y < result.height; ++y) {
    for (int x = 0; x < result.width; ++x)
      result.Row(y)[x] = image.Row(y / factor)[x / factor];
  }
  image = std::move(result);
  return IMG_OK;
}

// `rows` must hold from.height full strides, and neither size may be 0 in `from`. The padding of
// the result stays 0.
std::vector<std::uint8_t> img_downsample_rows(std::span<const std::uint8_t> rows,
                                              const img_row_format& from, int width, int height) {
  const img_row_format to{width, height, from.bytes_per_pixel};
  std::vector<std::uint8_t> result(to.Stride() * std::size_t(height));
  const auto size = static_cast<std::size_t>(from.bytes_per_pixel);
  const auto row_from_top = [&](std::size_t y) {
    return &rows[(std::size_t(from.height) - 1 - y) * from.Stride()];
  };
  for (int y = 0; y < height; ++y) {
    const Between<int> down = FixedPlaceBetween(y, from.height, height);
    const std::uint8_t* const upper = row_from_top(down.first);
    const std::uint8_t* const lower = row_from_top(down.second);
    std::uint8_t* byte = &result[std::size_t(height - 1 - y) * to.Stride()];
    // The four weights sum to exactly 32768, as each left one is what the right one leaves over.
    // An even area therefore keeps its value, and no sum passes 255. With both shares at one half,
    // each weight is 8192. The products below stay under 2^30, so int is enough.
    const int upper_share = (1 << fraction_bits) - down.share;
    for (int x = 0; x < width; ++x) {
      const Between<int> across = FixedPlaceBetween(x, from.width, width);
      const int upper_right = across.share * upper_share >> fraction_bits;
      const int lower_right = across.share * down.share >> fraction_bits;
      for (std::size_t i = 0; i < size; ++i) {
        const std::size_t left = across.first * size + i, right = across.second * size + i;
        *byte++ = static_cast<std::uint8_t>(
            ((upper_share - upper_right) * upper[left] + upper_right * upper[right] +
             (down.share - lower_right) * lower[left] + lower_right * lower[right]) >>
            fraction_bits);
      }
    }
  }
  return result;
}

/*
 * Creates, cuts, pastes, joins, fills and compares vgl_image pictures. Cutting and pasting, and
 * joining side by side, go through Copy, which clips to both pictures, so rectangles and positions
 * may reach outside. Joining below and growing work directly on the pixel array and depend on rows
 * being stored bottom-up. Corners of an img_box belong to the box. Functions that return a status
 * check before they change anything, so a failure leaves the pictures as they were.
 */
#include "imaging/image_edit.h"

#include <algorithm>

namespace {

// The largest int. Sizes are worked out in 64 bits and compared with it before they are narrowed.
constexpr std::int64_t furthest = 0x7FFFFFFF;

// Copies a rectangle of the source to (x, y), as far as both pictures reach.
void Copy(const vgl_image& source, const img_box& from, vgl_image& destination, std::int64_t x,
          std::int64_t y, std::optional<std::uint32_t> transparent = {}) {
  const std::int64_t right = x - from.x0;  // how far a pixel moves
  const std::int64_t down = y - from.y0;
  // The first column lies in the box, in the source and, once moved, in the destination. A source
  // 10 wide pasted at x = -3 into a picture 5 wide has right = -3: x0 is 3, x1 is min(10, 10, 5 +
  // 3) = 8, and columns 3 to 7 land on 0 to 4.
  const std::int64_t x0 = std::max({std::int64_t{from.x0}, std::int64_t{0}, -right});
  const std::int64_t y0 = std::max({std::int64_t{from.y0}, std::int64_t{0}, -down});
  // One past the last column, while from.x1 is the last itself. The 1 is added in 64 bits, as x1
  // may be the largest int.
  const std::int64_t x1 =
      std::min({std::int64_t{from.x1} + 1, std::int64_t{source.width}, destination.width - right});
  const std::int64_t y1 =
      std::min({std::int64_t{from.y1} + 1, std::int64_t{source.height}, destination.height - down});
  // An empty width would turn into a negative length below; an empty height just skips the loop.
  if (x0 >= x1) return;
  for (std::int64_t row = y0; row < y1; ++row) {
    const std::uint32_t* begin = source.Row(static_cast<int>(row)) + x0;
    const std::uint32_t* end = begin + (x1 - x0);
    std::uint32_t* to = destination.Row(static_cast<int>(row + down)) + x0 + right;
    if (!transparent) {
      std::copy(begin, end, to);
      continue;
    }
    for (; begin != end; ++begin, ++to) {
      if (*begin != *transparent) *to = *begin;
    }
  }
}

}  // namespace

// The height comes before the width here. New pixels are 0, which is black.
img_status img_alloc(vgl_image& image, int height, int width, const Limits& limits) {
  // Only an empty record is filled, so a picture can't be lost by accident.
  if (image.HasPixels()) return IMG_INVALID_IMAGE;
  if (width <= 0 || height <= 0) return IMG_INVALID_ARGUMENT;
  const std::uint64_t count = std::uint64_t(width) * std::uint64_t(height);
  if (!limits.Allows(count * sizeof(std::uint32_t))) return IMG_OUT_OF_MEMORY;
  image.pixels.resize(count);
  image.width = width;
  image.height = height;
  return IMG_OK;
}

void img_free(vgl_image& image) {
  image = vgl_image();
}

img_status img_crop(const vgl_image& source, vgl_image& destination, const img_box& rectangle) {
  if (!source.HasPixels() || destination.HasPixels()) return IMG_INVALID_IMAGE;
  // Both corners count: columns 2 to 5 make a width of 4. Parts of the rectangle outside the
  // source stay 0 in the result.
  const std::int64_t width = std::int64_t{rectangle.x1} - rectangle.x0 + 1;
  const std::int64_t height = std::int64_t{rectangle.y1} - rectangle.y0 + 1;
  if (width > furthest || height > furthest || width <= 0 || height <= 0) {
    return IMG_INVALID_ARGUMENT;
  }
  const img_status status =
      img_alloc(destination, static_cast<int>(height), static_cast<int>(width));
  return status == IMG_OK ? img_crop_into(source, destination, rectangle) : status;
}

img_status img_crop_into(const vgl_image& source, vgl_image& destination,
                         const img_box& rectangle) {
  // The destination keeps its size. The rectangle's top left corner goes to (0, 0), and pixels
  // that nothing covers stay as they are.
  if (!source.HasPixels() || !destination.HasPixels()) return IMG_INVALID_IMAGE;
  Copy(source, rectangle, destination, 0, 0);
  return IMG_OK;
}

img_status img_paste(vgl_image& destination, const vgl_image& source, const img_box& rectangle,
                     std::optional<std::uint32_t> transparent) {
  if (!source.HasPixels() || !destination.HasPixels()) return IMG_INVALID_IMAGE;
  // The rectangle lies in the destination and bounds how much of the source, from its top left, is
  // used; nothing is stretched. Columns 10 to 14 give a distance of 4, thus five columns. A
  // reversed rectangle gives -1, for which Copy does nothing.
  const auto distance = [](int first, int last) {
    return static_cast<int>(std::clamp(std::int64_t{last} - first, std::int64_t{-1}, furthest));
  };
  const img_box part = {0, 0, distance(rectangle.x0, rectangle.x1),
                        distance(rectangle.y0, rectangle.y1)};
  Copy(source, part, destination, rectangle.x0, rectangle.y0, transparent);
  return IMG_OK;
}

img_status img_paste_at(vgl_image& destination, const vgl_image& source, int x, int y,
                        std::optional<std::uint32_t> transparent) {
  if (!source.HasPixels() || !destination.HasPixels()) return IMG_INVALID_IMAGE;
  Copy(source, {0, 0, source.width - 1, source.height - 1}, destination, x, y, transparent);
  return IMG_OK;
}

img_status img_append_right(vgl_image& image, const vgl_image& other) {
  if (!image.HasPixels() || !other.HasPixels()) return IMG_INVALID_IMAGE;
  if (image.height != other.height) return IMG_INVALID_ARGUMENT;
  // Rows follow each other without gaps, so a wider picture needs a new array with each row in a
  // new place.
  vgl_image joined;
  const img_status status = img_alloc(joined, image.height, image.width + other.width);
  if (status != IMG_OK) return status;
  img_paste_at(joined, image, 0, 0);
  img_paste_at(joined, other, image.width, 0);
  image = std::move(joined);
  return IMG_OK;
}

img_status img_append_below(vgl_image& image, const vgl_image& other) {
  if (!image.HasPixels() || !other.HasPixels()) return IMG_INVALID_IMAGE;
  if (image.width != other.width) return IMG_INVALID_ARGUMENT;
  // No row changes its length, so the arrays can be strung together: with 2 rows below 3, the
  // first 2 * width pixels are those of other.
  std::vector<std::uint32_t> joined = other.pixels;  // the lowest rows come first
  joined.insert(joined.end(), image.pixels.begin(), image.pixels.end());
  image.height += other.height;
  image.pixels = std::move(joined);
  return IMG_OK;
}

img_status img_grow_height(vgl_image& image, int height) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  if (height < image.height) return IMG_INVALID_ARGUMENT;
  // What is added at the end of the array is the top of the picture: the old rows stay at the
  // bottom, with black ones above.
  image.pixels.resize(static_cast<std::size_t>(image.width) * static_cast<std::size_t>(height));
  image.height = height;
  return IMG_OK;
}

img_status img_fill(vgl_image& image, std::uint32_t value) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  std::ranges::fill(image.pixels, value);
  return IMG_OK;
}

std::uint64_t img_count_diff(const vgl_image& image, const vgl_image* other, int x, int y) {
  // Without a second picture this is the number of black pixels.
  if (!other) return static_cast<std::uint64_t>(std::ranges::count(image.pixels, 0u));
  std::uint64_t different = 0;
  for (int row = 0; row < image.height; ++row) {
    // (x, y) is where the top left corner of other lies on image: with x = 2, column 5 is compared
    // with column 3.
    const std::int64_t other_row = std::int64_t{row} - y;
    const bool beside = other_row < 0 || other_row >= other->height;
    for (int column = 0; column < image.width; ++column) {
      const std::uint32_t pixel = image.Row(row)[column];
      const std::int64_t other_column = std::int64_t{column} - x;
      const bool outside = beside || other_column < 0 || other_column >= other->width;
      // Around other everything counts as white, so only black pixels differ there. Pixels of
      // other that lie beyond image are not counted. The test for outside comes first and keeps
      // the index within other.
      different +=
          outside ? pixel == 0 : pixel != other->Row(static_cast<int>(other_row))[other_column];
    }
  }
  return different;
}

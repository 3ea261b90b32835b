/*
 * Works on one-bit pictures a byte at a time, the leftmost pixel in the highest bit. img_compose
 * chooses the operator, Compose clips the source to the target, and ComposeRow shifts the source
 * rows into step with the target's bytes; bmp_crop and img_count_diff are built on this path. The
 * spare bits in a row's last byte must stay 0, because bmp_count_black counts whole bytes.
 */
#include "imaging/bitmap.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// The bits of a row's last byte that are pixels.
std::uint8_t LastMask(int width) {
  // A width of 11 shifts by 3 to 0x1FE0 and keeps 0xE0, the upper three bits. Multiples of 8 need
  // their own case, as the low byte of 0xFF00 is 0.
  return width % 8 == 0 ? 0xFF : static_cast<std::uint8_t>(0xFF00 >> (width % 8));
}

// One row of the target whose pixels [left, right) are combined with the source row that begins
// at pixel x.
template <class Combine>
void ComposeRow(std::uint8_t* target, int left, int right, const std::uint8_t* source,
                std::ptrdiff_t source_size, std::int64_t x, Combine combine) {
  const std::ptrdiff_t first = left >> 3;
  const std::ptrdiff_t last = (right - 1) >> 3;
  // With x = 3 and left = 3, start is -3: the shift becomes 5 and the source pointer moves back
  // one byte, so the target's byte 0 takes its last five pixels from the source's first byte.
  const std::int64_t start = first * 8 - x;  // the source pixel under the first byte's first
  const int shift = static_cast<int>(start & 7);
  source += start >> 3;
  const std::ptrdiff_t begin = -(start >> 3);  // where the source row's own bytes lie now
  const std::ptrdiff_t end = begin + source_size;
  // At the ends of a row the pair may reach a byte before or behind the source row. It counts as
  // 0, and the mask drops those bits, since they lie outside [left, right).
  const auto guarded = [&](std::ptrdiff_t i) {
    return i >= begin && i < end ? source[i] : std::uint8_t{0};
  };
  const auto masked = [&](std::ptrdiff_t i, std::uint8_t mask) {
    const int pair = guarded(i) << 8 | guarded(i + 1);
    std::uint8_t& byte = target[first + i];
    const auto value = static_cast<std::uint8_t>(pair >> (8 - shift));
    byte = static_cast<std::uint8_t>((byte & ~mask) | (combine(byte, value) & mask));
  };

  const auto left_mask = static_cast<std::uint8_t>(0xFF >> (left & 7));
  const std::uint8_t right_mask = LastMask(right);
  const std::ptrdiff_t count = last - first;
  // Both ends lie in one byte: pixels 2 to 4 give 0x3F & 0xF8 = 0x38. Two separate calls would
  // change pixels outside the range.
  if (count == 0) {
    masked(0, left_mask & right_mask);
    return;
  }
  masked(0, left_mask);
  std::uint8_t* const bytes = target + first;
  if (shift == 0) {
    for (std::ptrdiff_t i = 1; i < count; ++i)
      bytes[i] = combine(bytes[i], source[i]);
  } else {
    for (std::ptrdiff_t i = 1; i < count; ++i) {
      const auto value =
          static_cast<std::uint8_t>(source[i] << shift | source[i + 1] >> (8 - shift));
      bytes[i] = combine(bytes[i], value);
    }
  }
  masked(count, right_mask);
}

template <class Combine>
void Compose(vgl_bitmap& target, const vgl_bitmap& source, std::int64_t x, std::int64_t y,
             Combine combine) {
  const std::int64_t left = std::max<std::int64_t>(x, 0);
  const std::int64_t right = std::min<std::int64_t>(x + source.width, target.width);
  const std::int64_t top = std::max<std::int64_t>(y, 0);
  const std::int64_t bottom = std::min<std::int64_t>(y + source.height, target.height);
  if (left >= right) return;
  const auto source_size = static_cast<std::ptrdiff_t>(source.Stride());
  for (std::int64_t row = top; row < bottom; ++row) {
    ComposeRow(target.Row(static_cast<int>(row)), static_cast<int>(left), static_cast<int>(right),
               source.Row(static_cast<int>(row - y)), source_size, x, combine);
  }
}

}  // namespace

vgl_bitmap bmp_alloc(int width, int height) {
  vgl_bitmap bitmap;
  bitmap.width = width;
  bitmap.height = height;
  bitmap.bits.resize(bitmap.Stride() * std::size_t(height));
  return bitmap;
}

// Black sets whole bytes, spare bits included, so the last byte of each row is masked afterwards.
void bmp_fill(vgl_bitmap& bitmap, int first_row, bool black) {
  if (first_row >= bitmap.height || bitmap.width == 0) return;
  const std::size_t stride = bitmap.Stride();
  std::fill(bitmap.bits.begin() + std::ptrdiff_t(stride) * first_row, bitmap.bits.end(),
            std::uint8_t(black ? 0xFF : 0));
  if (!black || bitmap.width % 8 == 0) return;
  const std::uint8_t mask = LastMask(bitmap.width);
  for (int y = first_row; y < bitmap.height; ++y)
    bitmap.Row(y)[stride - 1] = mask;
}

// The width stays, so old rows keep their place, and the added bytes are 0, which is white
// already. When the picture shrinks, bmp_fill returns at once because old_height is not below the
// new height.
void bmp_set_height(vgl_bitmap& bitmap, int height, bool black) {
  const int old_height = bitmap.height;
  bitmap.height = std::max(height, 0);
  bitmap.bits.resize(bitmap.Stride() * std::size_t(bitmap.height));
  if (black) bmp_fill(bitmap, old_height, true);
}

// Rows are not moved, so the new width must need the same number of bytes: 16 may become 11, but
// not 8. The cut pixels are cleared, as they are spare bits from now on.
void bmp_trim(vgl_bitmap& bitmap, int width, int height) {
  bmp_set_height(bitmap, height, false);
  if (width == bitmap.width) return;
  bitmap.width = width;
  const std::uint8_t mask = LastMask(width);
  for (int y = 0; y < height; ++y)
    bitmap.Row(y)[bitmap.Stride() - 1] &= mask;
}

// Only pixels that the source covers change: AND does not clear the target around it.
void img_compose(vgl_bitmap& target, const vgl_bitmap& source, std::int64_t x, std::int64_t y,
                 img_operator combine) {
  using Byte = std::uint8_t;
  switch (combine) {
    case img_operator::OR:
      return Compose(target, source, x, y, [](Byte a, Byte b) { return Byte(a | b); });
    case img_operator::AND:
      return Compose(target, source, x, y, [](Byte a, Byte b) { return Byte(a & b); });
    case img_operator::XOR:
      return Compose(target, source, x, y, [](Byte a, Byte b) { return Byte(a ^ b); });
    case img_operator::XNOR:
      return Compose(target, source, x, y, [](Byte a, Byte b) { return Byte(~(a ^ b)); });
    case img_operator::REPLACE:
      return Compose(target, source, x, y, [](Byte, Byte b) { return b; });
  }
}

vgl_bitmap bmp_crop(const vgl_bitmap& source, std::int64_t x, std::int64_t y, int width,
                    int height) {
  vgl_bitmap result = bmp_alloc(width, height);
  // Negative offsets bring the source's pixel (x, y) to (0, 0). With x = -5 the first five columns
  // stay white from bmp_alloc.
  img_compose(result, source, -x, -y, img_operator::REPLACE);
  return result;
}

std::uint64_t bmp_count_black(const vgl_bitmap& bitmap) {
  std::uint64_t count = 0;
  std::size_t i = 0;
  for (; i + 8 <= bitmap.bits.size(); i += 8) {
    std::uint64_t word;
    std::memcpy(&word, &bitmap.bits[i], 8);
    count += std::popcount(word);
  }
  for (; i < bitmap.bits.size(); ++i)
    count += std::popcount(bitmap.bits[i]);
  return count;
}

std::uint64_t img_count_diff(const vgl_bitmap& bitmap, const vgl_bitmap& other, int x, int y) {
  // XOR leaves 1 where the two differ. Black pixels of the copy around the other picture remain
  // and count too; what sticks out of `bitmap` does not.
  vgl_bitmap difference = bitmap;
  img_compose(difference, other, x, y, img_operator::XOR);
  return bmp_count_black(difference);
}

vgl_bitmap bmp_from_image(const vgl_image& image, int threshold) {
  vgl_bitmap bitmap = bmp_alloc(image.width, image.height);
  for (int y = 0; y < image.height; ++y) {
    const std::uint32_t* pixels = image.Row(y);
    std::uint8_t* row = bitmap.Row(y);
    for (int x = 0; x < image.width; ++x) {
      const std::uint32_t pixel = pixels[x];
      // The darkest channel decides, so pure red turns black. At a threshold of 144 a grey of 143
      // is black and one of 144 white.
      const int darkest =
          std::min({int(pixel & 0xFF), int(pixel >> 8 & 0xFF), int(pixel >> 16 & 0xFF)});
      if (darkest < threshold) row[x >> 3] |= std::uint8_t(0x80 >> (x & 7));
    }
  }
  return bitmap;
}

vgl_image bmp_to_image(const vgl_bitmap& bitmap) {
  vgl_image image;
  image.width = bitmap.width;
  image.height = bitmap.height;
  image.pixels.resize(std::size_t(bitmap.width) * std::size_t(bitmap.height), 0x00FFFFFF);
  for (int y = 0; y < bitmap.height; ++y) {
    const std::uint8_t* row = bitmap.Row(y);
    std::uint32_t* pixels = image.Row(y);
    for (int x = 0; x < bitmap.width; ++x) {
      if (row[x >> 3] >> (7 - (x & 7)) & 1) pixels[x] = 0;
    }
  }
  return image;
}

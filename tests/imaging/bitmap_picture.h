// Small bi-level pictures for tests.
#pragma once

#include <initializer_list>
#include <random>
#include <string_view>

#include "imaging/bitmap.h"

// One line a row; '#' is black.
inline vgl_bitmap Picture(std::initializer_list<std::string_view> rows) {
  // The first row sets the width, so there must be at least one row and no later one may be
  // longer.
  vgl_bitmap bitmap = bmp_alloc(int(rows.begin()->size()), int(rows.size()));
  int y = 0;
  for (const std::string_view row : rows) {
    for (std::size_t x = 0; x < row.size(); ++x) {
      if (row[x] == '#') bitmap.Row(y)[x / 8] |= std::uint8_t(0x80 >> x % 8);
    }
    ++y;
  }
  return bitmap;
}

inline vgl_bitmap RandomBitmap(int width, int height, unsigned seed) {
  std::minstd_rand random(seed);
  vgl_bitmap bitmap = bmp_alloc(width, height);
  for (std::uint8_t& byte : bitmap.bits)
    byte = std::uint8_t(random() >> 8);
  // The random bytes also fill the bits beyond the width. Composing them onto a fresh bitmap
  // leaves those bits clear, which matters because operator== compares whole bytes.
  vgl_bitmap clean = bmp_alloc(width, height);
  img_compose(clean, bitmap, 0, 0, img_operator::REPLACE);
  return clean;
}

// Blobs and white space, like print; some rows repeat the one above.
inline vgl_bitmap PrintedBitmap(int width, int height, unsigned seed) {
  std::minstd_rand random(seed);
  vgl_bitmap bitmap = bmp_alloc(width, height);
  const int count = 1 + width * height / 400;
  for (int i = 0; i < count; ++i) {
    vgl_bitmap blob = bmp_alloc(2 + int(random() % 12), 2 + int(random() % 9));
    bmp_fill(blob, 0, true);
    // A blob may stick out at the right or bottom and is clipped there. Where two overlap, XOR
    // turns the common part white again, which makes the shapes less regular than rectangles.
    img_compose(bitmap, blob, int(random() % unsigned(width)), int(random() % unsigned(height)),
                img_operator::XOR);
  }
  return bitmap;
}

inline bool operator==(const vgl_bitmap& a, const vgl_bitmap& b) {
  return a.width == b.width && a.height == b.height && a.bits == b.bits;
}

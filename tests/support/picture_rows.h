// Pictures that come out of a function of x and y.
#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <span>

#include "platform/canvas/canvas.h"

// Calls the function for each pixel when its row is read and stores no picture, so reading again
// after Rewind calls it anew. Rows come from the top, and ReadRow gives false after the last one.
class TestRows : public qvPictureRows {
 public:
  using Value = std::function<std::uint32_t(int, int)>;
  TestRows(Format format, int width, int height, Value value)
      : format_(format), width_(width), height_(height), value_(std::move(value)) {}
  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return format_; }
  bool Rewind() override {
    y_ = 0;
    return true;
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (y_ == height_) return false;
    // Set bits are only added below, so the old ones have to go first.
    std::ranges::fill(row, 0);
    for (int x = 0; x < width_; ++x) {
      const std::uint32_t value = value_(x, y_);
      if (format_ == Format::BGRA) {
        std::memcpy(&row[x * 4], &value, 4);
      } else if (format_ == Format::Gray) {
        row[x] = static_cast<std::uint8_t>(value);
      } else if (value) {
        // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1.
        row[x / 8] |= 0x80 >> (x % 8);
      }
    }
    ++y_;
    return true;
  }

 private:
  Format format_;
  int width_;
  int height_;
  Value value_;
  int y_ = 0;
};

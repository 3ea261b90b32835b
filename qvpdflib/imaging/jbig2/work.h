// What one JBIG2 decoding may still spend. Sizes and counts stand in the data as plain 32-bit
// numbers, so a few bytes can demand terabytes of pixels or hours of work: every bitmap is
// allocated here, and every loop that follows such a number pays here.
#pragma once

#include <cstdint>
#include <limits>

#include "imaging/bitmap.h"
#include "platform/page_work.h"

class Jbig2Work {
 public:
  explicit Jbig2Work(const Limits& limits) : limits_(limits) {}

  // More data allows more work.
  void AddInput(std::size_t bytes) { left_ += std::uint64_t{bytes} * kPixelsPerByte; }

  // Pays for that many coded pixels, or something that takes as long. False when too much was
  // asked for.
  bool Spend(std::uint64_t pixels) {
    if (pixels > left_) return false;
    left_ -= pixels;
    unchecked_ += pixels;
    if (unchecked_ < kPixelsPerLook) return true;
    unchecked_ = 0;
    if (limits_.TimeIsOver() || qvPageWork::IsOver()) left_ = 0;
    return left_ > 0;
  }
  // Nothing more can be done, whatever follows.
  bool IsOver() const { return left_ == 0; }

  // A white bitmap; false, and nothing done, beyond the limits.
  bool Allocate(vgl_bitmap& bitmap, std::uint64_t width, std::uint64_t height) {
    if (width > kWidest || height > std::numeric_limits<int>::max()) return false;
    const std::uint64_t bytes = (width + 7) / 8 * height;
    if (!Take(bytes)) return false;
    bitmap = bmp_alloc(static_cast<int>(width), static_cast<int>(height));
    return true;
  }

  // The memory of anything else whose size the data decides.
  bool Take(std::uint64_t bytes) {
    if (!Spend(kPixelsPerBlock + bytes / kBytesPerPixel) || !limits_.Take(bytes)) return false;
    held_ += bytes;
    return true;
  }
  const Limits& GetLimits() const { return limits_; }
  void GiveBack(const vgl_bitmap& bitmap) { KeepOnly(held_ - bitmap.bits.size()); }
  // Everything else that was taken so far is free again.
  void KeepOnly(std::uint64_t bytes) {
    if (bytes >= held_) return;
    limits_.GiveBack(held_ - bytes);
    held_ = bytes;
  }

 private:
  static constexpr std::uint64_t kWidest = 1 << 25;  // rows are paid for when they are done
  static constexpr std::uint64_t kPixelsAtFirst = std::uint64_t{1} << 29;
  static constexpr std::uint64_t kPixelsPerByte = 10'000;
  static constexpr std::uint64_t kPixelsPerLook = 1 << 20;  // between two looks at the clock
  static constexpr std::uint64_t kPixelsPerBlock = 100;     // what any allocation costs
  static constexpr std::uint64_t kBytesPerPixel = 16;  // cleared and copied while one is decoded

  Limits limits_;
  std::uint64_t held_ = 0;
  std::uint64_t left_ = kPixelsAtFirst;
  std::uint64_t unchecked_ = 0;
};

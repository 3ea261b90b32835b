// The pixels of an opaque canvas as a picture. The canvas must outlive it.
#pragma once

#include <cstring>

#include "platform/canvas/canvas.h"

class qvOpaqueCanvasRows : public qvPictureRows {
 public:
  explicit qvOpaqueCanvasRows(const qvCanvas& canvas) : canvas_(canvas) {}
  int Width() const override { return canvas_.Width(); }
  int Height() const override { return canvas_.Height(); }
  Format GetFormat() const override { return Format::BGRA; }
  bool Rewind() override {
    next_ = 0;
    return true;
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (next_ == Height()) return false;
    std::memcpy(row.data(), canvas_.Row(next_++).data(), RowBytes());
    return true;
  }

 private:
  const qvCanvas& canvas_;
  int next_ = 0;
};

/*
 * Tells masks whose pixels either show or don't from really soft ones, and turns a mask into a
 * stencil of one bit per pixel. qvFindMaskKind reads rows until an opacity in between settles the
 * matter. qvMakeHardMask opens the mask anew and pulls its rows through ClearPixels, where a set
 * bit means left out. It doesn't ask for the kind itself: an opacity of 128 would simply show.
 */
#include "pdf/document/conformance/hard_mask.h"

#include <algorithm>

namespace {

// Nobody sees what lies between these and the ends, and packed pictures are never exact.
constexpr std::uint8_t almost_clear = 2;
constexpr std::uint8_t almost_opaque = 253;

// Of a mask in shades: which pixels are left out.
class ClearPixels : public qvPictureRows {
 public:
  explicit ClearPixels(qvPictureRows& mask) : mask_(mask), row_(mask.RowBytes()) {}

  int Width() const override { return mask_.Width(); }
  int Height() const override { return mask_.Height(); }
  Format GetFormat() const override { return Format::Bits; }
  bool Rewind() override { return mask_.Rewind(); }
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (!mask_.ReadRow(row_)) return false;
    if (mask_.GetFormat() == Format::Bits) {
      // A mask in bits marks what shows, the stencil what doesn't, so each bit flips.
      std::ranges::transform(row_, row.begin(), [](std::uint8_t bits) { return ~bits; });
      return true;
    }
    std::ranges::fill(row, std::uint8_t{0});
    for (std::size_t x = 0; x < row_.size(); ++x) {
      // The leftmost pixel is the highest bit: x = 10 sets 0x80 >> 2 = 0x20 in byte 1.
      if (row_[x] <= almost_clear) row[x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
    }
    return true;
  }

 private:
  qvPictureRows& mask_;
  Bytes row_;
};

}  // namespace

qvMaskKind qvFindMaskKind(const qvPDFImage& picture) {
  using Format = qvPictureRows::Format;
  const std::shared_ptr<qvPictureRows> rows = picture.OpenMask();
  if (!rows || rows->GetFormat() == Format::BGRA) return qvMaskKind::Soft;
  // Bits can't be soft, so no row is read, and such a mask never counts as Opaque.
  if (rows->GetFormat() == Format::Bits) return qvMaskKind::Hard;
  Bytes row(rows->RowBytes());
  bool is_opaque = true;
  for (int y = 0; y < rows->Height(); ++y) {
    if (!rows->ReadRow(row)) return qvMaskKind::Soft;
    for (const std::uint8_t opacity : row) {
      if (opacity > almost_clear && opacity < almost_opaque) return qvMaskKind::Soft;
      // One clear pixel is enough to make it Hard in the end.
      is_opaque &= opacity >= almost_opaque;
    }
  }
  return is_opaque ? qvMaskKind::Opaque : qvMaskKind::Hard;
}

qvRef<qvPDFImage> qvMakeHardMask(const qvPDFImage& picture) {
  const std::shared_ptr<qvPictureRows> rows = picture.OpenMask();
  if (!rows) return {};
  ClearPixels clear(*rows);
  return qvPDFImage::MakeFromRows(clear, {.stencil = true});
}

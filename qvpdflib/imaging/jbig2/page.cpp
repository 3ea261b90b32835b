/*
 * Builds up one page from regions, putting off the allocation of its pixels until something needs
 * them. Until then only the size and the background colour are kept, so a height that is still
 * unknown can grow at no cost. A first region that covers the page is moved in as its bitmap;
 * otherwise the pixels are made, filled with the background and composed with the region. Memory
 * is charged to the caller's work budget, and going beyond it is reported as a failure.
 */
#include "imaging/jbig2/page.h"

Jbig2Page::Jbig2Page(Jbig2Bits& bits) {
  constexpr std::uint32_t kUnknown = 0xFFFFFFFF;
  width_ = bits.Read(32);
  height_ = bits.Read(32);
  bits.Read(32);  // resolutions
  bits.Read(32);
  const int flags = bits.ReadByte();
  bits.Read(16);  // the highest stripe
  black_ = flags >> 2 & 1;
  height_is_unknown_ = height_ == kUnknown;
  // An unknown height starts at zero and grows with the regions and the stripes.
  if (height_is_unknown_) height_ = 0;
}

img_status Jbig2Page::EndStripe(std::uint32_t last_row, Jbig2Work& work) {
  // Rows count from 0, so last row 99 means a height of 100. The sum is made in 64 bits so that
  // the highest row number can't wrap to 0.
  if (!height_is_unknown_ || SetHeight(std::uint64_t{last_row} + 1, work)) return IMG_OK;
  return IMG_OUT_OF_MEMORY;
}

bool Jbig2Page::MakePixels(Jbig2Work& work) {
  // Safe to repeat: later calls find the pixels made and leave the drawing alone.
  if (has_pixels_) return true;
  if (!work.Allocate(bitmap_, width_, height_)) return false;
  has_pixels_ = true;
  if (black_) bmp_fill(bitmap_, 0, true);
  return true;
}

bool Jbig2Page::SetHeight(std::uint64_t height, Jbig2Work& work) {
  // Without pixels only the number changes. With them, the added rows are paid for before the
  // bitmap grows, and they get the background colour.
  if (has_pixels_ && height != height_) {
    if (height > std::numeric_limits<int>::max()) return false;
    const std::uint64_t added = height > height_ ? height - height_ : 0;
    if (!work.Take(added * bitmap_.Stride())) return false;
    bmp_set_height(bitmap_, static_cast<int>(height), black_);
  }
  height_ = height;
  return true;
}

// True when drawing the region would replace every pixel of a page that has none yet.
bool Jbig2Page::CanBecome(const Jbig2RegionInformation& information) const {
  // On white, OR and XOR both leave the region as it is; on black, only REPLACE does.
  const bool takes_over = information.combine == img_operator::REPLACE ||
                          (!black_ && (information.combine == img_operator::OR ||
                                       information.combine == img_operator::XOR));
  // The region may be a little wider than the page if its rows take as many bytes: 1003 pixels can
  // stand in for 1001, both 126 bytes, but 1010 need 127.
  return !has_pixels_ && takes_over && information.x == 0 && information.y == 0 &&
         information.height >= height_ && information.width >= width_ &&
         (std::uint64_t{information.width} + 7) / 8 == (std::uint64_t{width_} + 7) / 8;
}

img_status Jbig2Page::Draw(const Jbig2RegionInformation& information, vgl_bitmap region,
                           Jbig2Work& work) {
  const std::uint64_t bottom = std::uint64_t{information.y} + information.height;
  // This must come before CanBecome, which compares the region with the page's height as grown
  // here.
  if (height_is_unknown_ && bottom > height_ && !SetHeight(bottom, work)) {
    return IMG_OUT_OF_MEMORY;
  }
  if (CanBecome(information)) {
    bitmap_ = std::move(region);
    bmp_trim(bitmap_, static_cast<int>(width_), static_cast<int>(height_));
    has_pixels_ = true;
    return IMG_OK;
  }
  if (!MakePixels(work)) return IMG_OUT_OF_MEMORY;
  img_compose(bitmap_, region, information.x, information.y, information.combine);
  return IMG_OK;
}

const vgl_bitmap* Jbig2Page::Bitmap(Jbig2Work& work) {
  return MakePixels(work) ? &bitmap_ : nullptr;
}

vgl_bitmap Jbig2Page::Take(Jbig2Work& work) {
  // An empty bitmap means failure. After a success the page must not be used again: has_pixels_
  // stays set although the pixels are gone.
  if (!MakePixels(work)) return {};
  return std::move(bitmap_);
}

// A page that JBIG2 regions are drawn on. Its pixels are made when they are first needed: the
// usual page is a single region, which then becomes the page without a copy.
#pragma once

#include "imaging/jbig2/segment.h"
#include "imaging/jbig2/work.h"

class Jbig2Page {
 public:
  // From the data of a page information segment.
  explicit Jbig2Page(Jbig2Bits& bits);

  img_status Draw(const Jbig2RegionInformation& information, vgl_bitmap region, Jbig2Work& work);
  // A page that doesn't say its height ends with its last stripe.
  img_status EndStripe(std::uint32_t last_row, Jbig2Work& work);

  // All that has been drawn so far; null beyond the limits.
  const vgl_bitmap* Bitmap(Jbig2Work& work);
  // Hands the bitmap over and ends the page.
  vgl_bitmap Take(Jbig2Work& work);
  std::uint64_t HeldBytes() const { return bitmap_.bits.size(); }

 private:
  bool SetHeight(std::uint64_t height, Jbig2Work& work);
  bool MakePixels(Jbig2Work& work);
  bool CanBecome(const Jbig2RegionInformation& information) const;

  std::uint32_t width_;
  std::uint64_t height_;  // of a page that doesn't say its height: as far as it has grown
  bool height_is_unknown_;
  bool black_;  // the pixels that nothing was drawn on
  bool has_pixels_ = false;
  vgl_bitmap bitmap_;
};

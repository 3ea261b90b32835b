// The drawings of a page as pixels, one to a point: on the paper below everything, or on a clear
// sheet for those that have to lie over a picture.
#pragma once

#include <memory>
#include <optional>

#include "dc/screen/windows_dc.h"
#include "report/export/picture_files.h"

namespace html {

class Backdrop {
 public:
  // The paper is in twips; the colour 0xAARRGGBB. Pixels are made with the first drawing.
  Backdrop(const qvRectF& paper, double unit, std::uint32_t color);

  // The device for a drawing that stays within the area (twips on paper), set up like the other.
  qvDC& Prepare(const qvDC& like, const qvRectF& area);
  // All that was drawn on since the last cut, in whole pixels; empty when nothing was.
  qvRectF GetUsedArea() const;
  // Ends the drawing. The picture of the page before is kept, for many pages have the same behind
  // their text, and packing the pixels takes longer than all else.
  struct Written {
    std::unique_ptr<const qvCanvas> canvas;
    qvImageFile file;
  };
  void WriteAll(Written& last);
  // The used area, which is clear afterwards.
  qvImageFile CutOutUsedArea();

 private:
  qvRectF paper_;
  double unit_;
  std::uint32_t color_;
  std::unique_ptr<qvCanvas> canvas_;
  std::optional<qvGdiplusDC> dc_;
  qvMatrix to_pixels_;  // from twips on paper
  qvRect used_;         // pixels
};

}  // namespace html

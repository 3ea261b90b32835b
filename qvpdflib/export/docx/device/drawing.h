// One call that drew a path or a picture, kept with the state that it was drawn in, so that it can
// be drawn again: to see whether it shows, or into a picture. All that is long is shared.
#pragma once

#include <memory>

#include "dc/qvdc.h"

// What holds for anything that is drawn, with the groups around it worked in.
struct zwDocxSurroundings {
  qvClipRef clip;
  qvTransparency transparency;
  qvPoint origin;  // of the viewport

  void ApplyTo(qvDC& dc) const;
  qvRectF ToPage(const qvRectF& box) const {
    return box.Offset(static_cast<float>(-origin.x), static_cast<float>(-origin.y));
  }
};

struct zwDocxDrawing : zwDocxSurroundings {
  qvPen pen = qvPen::None();
  qvFill fill = qvFill::None();
  qvPathRef path;  // null for a picture
  FillRule rule = FillRule::Winding;
  std::shared_ptr<const qvDrawnImage> image;

  // On the page, without the pen and the clip.
  qvRectF Box() const;
  // All that it can paint there.
  qvRectF Reach() const;
  // A picture of so many pixels that it is read as seldom as can be.
  bool IsLargePicture() const;
  // Filled with a shading or a pattern of a PDF.
  bool IsPatterned() const { return path && fill.brush && !fill.brush->GetGradient(); }
  void Replay(qvDC& dc) const;
};

// A place or a length from a page as a whole number, small enough to be summed and multiplied.
int zwDocxToTwips(float value);
qvRect zwDocxToTwips(const qvRectF& box);

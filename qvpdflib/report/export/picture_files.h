// Pictures, and drawings that a format has no words for, as the files that exports refer to.
// Readers take a picture's size from its pixels and its resolution, and look for that in different
// places: these files state none, so a pixel is a 96th of an inch.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "core/filters/coder.h"
#include "dc/drawing/image.h"
#include "dc/drawing/pen.h"
#include "dc/export/export_services.h"

class qvDC;

struct qvImageFile {
  // Fitting: full colour as JPEG, all else as PNG. What isn't opaque is always PNG.
  enum class Type { Png, Jpeg, Fitting };
  Type type = Type::Png;
  Bytes bytes;
};

// With at least as many as its mask has. Readers blur what they enlarge, so pixels that are seen as
// squares become several.
qvDrawnImage qvWithEnoughPixels(qvDrawnImage image, const qvMatrix& to_units);
// In the colours that transfer functions make of its own. Not for stencils.
qvDrawnImage qvWithCurves(qvDrawnImage image, const qvColorCurves& curves);
COLORREF qvWithCurves(COLORREF color, const qvColorCurves& curves);
// Stencils are painted in the ink. Nothing when the rows can't be read.
std::optional<qvImageFile> qvMakeImageFile(qvDrawnImage image, COLORREF ink,
                                           qvImageFile::Type type = qvImageFile::Type::Fitting);

// Pages show the same pictures again and again, and some formats need each of them in full. Keeps
// the last files that it made, as far as they are not too large.
class qvRecentImageFiles {
 public:
  // Null when the rows can't be read.
  std::shared_ptr<const qvImageFile> Make(const qvDrawnImage& image, COLORREF ink,
                                          qvImageFile::Type type);

 private:
  qvMadeOfPictures<std::shared_ptr<const qvImageFile>> files_;
  std::size_t size_ = 0;
};

// As the device would want it drawn.
void qvDrawOnCanvas(const qvDC& device, qvCanvas& canvas, const std::function<void(qvDC&)>& draw);
// The area (twips) of such a drawing, on a clear canvas of that size.
std::unique_ptr<qvCanvas> qvDrawArea(const qvDC& device, const qvRectF& area, qvPoint pixels,
                                     const std::function<void(qvDC&)>& draw);
qvImageFile qvMakeImageFile(const qvCanvas& canvas);

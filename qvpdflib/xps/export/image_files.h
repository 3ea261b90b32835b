// Pictures as the files of a package. Readers take a picture's size from its pixels and its
// resolution, and look for that in different places: these files state none, so a pixel is a unit.
#pragma once

#include <optional>

#include "core/coder.h"
#include "core/contenttypes.h"
#include "dc/image.h"
#include "dc/pen.h"

namespace xps {

struct ImageFile {
  opc::ContentType type = opc::ContentType::Png;
  Bytes bytes;
};

// With at least as many as its mask has. Readers blur what they enlarge, so pixels that are seen as
// squares become several.
qvDrawnImage WithEnoughPixels(qvDrawnImage image, const qvMatrix& to_units);
// In the colours that transfer functions make of its own. Not for stencils.
qvDrawnImage WithCurves(qvDrawnImage image, const qvColorCurves& curves);
// Full colour as JPEG, all else as PNG; stencils in the ink. Nothing when the rows can't be read.
std::optional<ImageFile> MakeImageFile(qvDrawnImage image, COLORREF ink);

}  // namespace xps

// Fonts that nothing on this machine can draw: they have no program, and none is installed. How
// wide their letters are is then unknown too, unless the document says it.
#pragma once

#include "fonts/font.h"

inline bool qvLacksFace(const qvPDFFont& font) {
  return !font.GetFace() && font.GetKind() != FontKind::Type3;
}

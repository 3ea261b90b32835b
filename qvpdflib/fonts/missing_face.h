// Fonts whose text nobody on this machine can show or read: they have no program and none is
// installed, or the character map that they name is missing. How wide their letters are may then be
// unknown, too.
#pragma once

#include "fonts/font.h"

inline bool qvLacksFace(const qvPDFFont& font) {
  return (!font.GetFace() && font.GetKind() != FontKind::Type3) || font.LacksMap();
}

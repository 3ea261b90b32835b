// Some makers' maps to Unicode lead to numbers of glyphs (CIDs) in place of texts. They mean
// characters by them.
#pragma once

#include "fonts/codes/cmap.h"

// The map itself when it has texts; null for null.
qvCMap::Ref qvAsToUnicode(const qvCMap::Ref& map);

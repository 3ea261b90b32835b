// Some makers' maps to Unicode lead to numbers of glyphs (CIDs) in place of texts, and mean
// characters by them; others' encodings lead to texts, and mean such numbers.
#pragma once

#include "fonts/codes/cmap.h"

// The map itself when it has texts; null for null.
qvCMap::Ref qvAsToUnicode(const qvCMap::Ref& map);
// The same for one that has CIDs.
qvCMap::Ref qvAsEncoding(const qvCMap::Ref& map);

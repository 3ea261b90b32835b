// A run of shown glyphs.
#pragma once

#include "psinterpreter/output/paints.h"

struct psGlyphRecord {
  psColorRef color;
  psClipRef clip;
};

// Chinese and Japanese columns may be set sign by sign, each as if it stood in a row. Read like
// that, a page says the first signs of all its columns, then the second ones.
#pragma once

#include <span>

#include "report/content/targets/reading_order.h"

// Gives the signs that hang below each other the line and the room that those of an upright font
// have. The glyphs come in the order of the drawing.
void qvStandColumnsUpright(std::span<qvDrawnGlyph> glyphs);

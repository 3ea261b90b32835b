// Fonts that a job sends in pieces: `composefont` comes again under the same name, with fonts that
// have other glyphs. Text that was meant for the first piece is shown with the last one, too.
#pragma once

#include <span>

#include "psinterpreter/execution/interpreter.h"

// Adds the glyphs of the fonts to those of a composite font. False, and nothing is changed, when
// they aren't pieces of the same fonts: another CMap, other tables, or another glyph in a place.
bool psJoinFonts(psInterpreter& ps, const psDict& composite, const psDict& cmap,
                 std::span<const psObject> fonts);

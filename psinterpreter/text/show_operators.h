// The operators that show and measure text, and those by which the procedure of a glyph says how
// wide it is.
#pragma once

#include <span>

#include "psinterpreter/objects/object.h"

std::span<const psOperatorEntry> psShowOperators();

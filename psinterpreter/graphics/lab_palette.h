// Some programs write the palette of a Lab picture as one of a CIE-based space whose components run
// from 0 to 1, and leave the rest to its procedures, which no PDF has.
#pragma once

#include "psinterpreter/output/paints.h"

// Runs the colours of such an Indexed space through the procedures, which `keys` holds, and puts a
// plain Lab space below them. Other spaces stay as they are.
void psResolveLabPalette(psInterpreter& ps, const psDict& keys, psColorSpace& indexed);

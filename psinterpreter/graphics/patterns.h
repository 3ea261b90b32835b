// Patterns. `makepattern` fixes where one lies; its cell is painted when it is first set, for
// many prologs make patterns that their job never uses.
#pragma once

#include "psinterpreter/output/paints.h"

// A read-only copy of the dictionary, with an entry "Implementation".
psDict& psMakePattern(psInterpreter& ps, const psDict& prototype, const qvMatrix& matrix);
// Whether its cell takes the colour that comes with it.
bool psIsUncoloredPattern(const psDict& pattern);
// Of what psMakePattern has made, for the records that are being made now.
psPatternRef psRealizePattern(psInterpreter& ps, const psObject& pattern);

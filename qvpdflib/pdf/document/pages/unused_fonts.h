// Each text that is written anew brings a subset of its font along, so those before it have to go.
#pragma once

#include "core/filters/coder.h"

class qvResourceMap;

// Of a list that nobody else calls than these contents.
void qvRemoveUnusedFonts(ByteView contents, qvResourceMap& resources);

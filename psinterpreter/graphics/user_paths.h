// Paths that are objects: a procedure of path operators, or their numbers and codes in two strings.
#pragma once

#include "platform/geometry.h"
#include "psinterpreter/objects/object.h"

// Adds the path to the current one.
void psAppendUserPath(psInterpreter& ps, const psObject& path);
// The matrix that may stand above the path of a stroke: it changes the pen, not the path.
qvMatrix psPopPenMatrix(psInterpreter& ps);

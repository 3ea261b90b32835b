// Paths that are objects: a procedure of path operators, or their numbers and codes in two strings.
#pragma once

#include "psinterpreter/objects/object.h"

// Adds the path to the current one.
void psAppendUserPath(psInterpreter& ps, const psObject& path);

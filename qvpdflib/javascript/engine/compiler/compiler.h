// Turns the syntax tree of a script into code for the interpreter.
#pragma once

#include "javascript/engine/machine/code.h"
#include "javascript/engine/parser/chunk.h"

// Null, with an error, for a script that the grammar accepts but that has a break, continue or
// return out of place. Throws a RangeError for one that is too big or too deeply nested.
JSCode* JSCompile(JSCodeChunk& chunk, JSCodeUse use, JSLocalRoots& roots, JSSyntaxError& error);

// Which characters beyond ASCII may stand in the names of a script's variables.
#pragma once

#include <cstdint>

bool JSIsIdentifierLetter(std::uint32_t code);
// Letters, and the marks, digits and connectors that may follow one.
bool JSIsIdentifierPart(std::uint32_t code);

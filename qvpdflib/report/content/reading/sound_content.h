// Finding the way back into content that is damaged: a wrong bit garbles a word or a few, and what
// was decoded behind them may be right again, or noise that would paint anything.
#pragma once

#include <cstddef>

#include "core/filters/coder.h"

// From there on, operators have the operands that they need; the end of the content when nothing
// behind the position does.
std::size_t qvFindSoundOperators(ByteView content, std::size_t position);

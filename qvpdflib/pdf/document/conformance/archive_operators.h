// Archives have no words in their contents that are no operators, and save no more than 28 states
// within each other.
#pragma once

#include <optional>

#include "core/filters/coder.h"

// The content that shows the same without them; nothing when it can stay as it is.
std::optional<Bytes> qvCleanOperators(ByteView content);

// Archives have no words in their contents that are no operators, numbers as the standard knows
// them, and no more than 28 states that are saved within each other.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "core/filters/coder.h"

// The content that shows the same in this way; nothing when it can stay as it is. What it goes
// without is named for the log.
std::optional<Bytes> qvCleanOperators(ByteView content, std::set<std::string>& left_out);

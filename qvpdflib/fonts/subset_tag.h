// The six letters and the plus sign before the name of a font that a file has only in part. Whoever
// joins or prints files takes fonts of one name for the same, so each subset has its own.
#pragma once

#include <string>
#include <string_view>

// The same for the same bytes, which tell what is in the subset.
std::string qvMakeSubsetTag(std::string_view bytes);

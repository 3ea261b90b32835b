// How much of a text is laid out that a document gives to one of its boxes.
#pragma once

#include <string>

// Without what no box has room for: to lay that out could take minutes, and memory by the gigabyte.
// The page then tells that something is missing.
std::u16string qvCutLongText(std::u16string text);

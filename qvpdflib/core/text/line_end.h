// What a line of text ends with, when it is to go on in the next one.
#pragma once

#include <string_view>

// A hyphen that only parts a word between two lines.
bool qvEndsInSoftHyphen(std::u16string_view text);

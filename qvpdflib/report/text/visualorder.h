// Hebrew and Arabic as a page has to set them, for texts that nobody edits afterwards. Pages know
// only glyphs from the left to the right; these two steps are what plain texts need of the rules
// of Unicode, without embeddings.
#pragma once

#include <string>
#include <string_view>

// Letters of Hebrew, Arabic and their neighbours; not their digits, commas and vowel signs.
bool qvIsRightToLeft(char16_t character);

// Each Arabic letter in the form that joins its neighbours. Before lines are broken.
std::u16string qvJoinArabic(std::u16string_view text);
// The characters of one line from the left. Its first letter says where it is read from.
std::u16string qvInVisualOrder(std::u16string line);

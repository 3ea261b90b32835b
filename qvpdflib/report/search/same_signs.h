// Signs that look the same, or can't be seen at all. Programs choose one or another for a text, so
// a search knows them as one.
#pragma once

#include <string>

// What a search writes for that character, in the order of typing: letters for a ligature, nothing
// for a sign that only says how its neighbours are set.
std::u16string qvSpellSameSign(char16_t unit);

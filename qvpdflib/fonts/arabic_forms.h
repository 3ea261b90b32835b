// Arabic letters join their neighbours, and fonts have each in up to four forms. Texts have
// letters, glyphs are chosen by the characters of their forms.
#pragma once

#include <string>
#include <string_view>

// Of Hebrew and Arabic: signs that stand over or under a letter.
bool qvIsVowelSign(char16_t character);
// Each Arabic letter in the form that joins its neighbours. Before lines are broken.
// With a filler, that takes the place of a letter which went into a ligature.
std::u16string qvJoinArabic(std::u16string_view text, char16_t filler = 0);
// The same for a line as glyphs show it from the left.
std::u16string qvJoinSeenArabic(std::u16string_view line, char16_t filler);
// Whether the text has letters that were not joined yet.
bool qvHasLettersToJoin(std::u16string_view text);
// The other way: letters as they are typed.
std::u16string qvSpellArabic(std::u16string_view joined);

// What the characters of a run say about its place in a text.
#pragma once

#include <string_view>

bool zwDocxIsUpper(char16_t character);
bool zwDocxIsLower(char16_t character);
// An accent or vowel sign that stands on the character before it.
bool zwDocxIsMark(char16_t character);
bool zwDocxIsDashChar(char16_t character);
// One dash again and again, perhaps with blanks.
bool zwDocxIsDashLine(std::u16string_view text);
bool zwDocxEndsSentence(std::u16string_view text);
// Also within a sentence.
bool zwDocxEndsInPause(std::u16string_view text);
// Digits, then roman letters, up to a blank or the end.
bool zwDocxIsNumberLabel(std::u16string_view text);
bool zwDocxHasDescender(char16_t character);
bool zwDocxLooksLikeCode(std::u16string_view text);
// The text occurs, or one of its longer words; letter case doesn't count.
bool zwDocxContainsAnyWord(std::u16string_view text, std::u16string_view words);

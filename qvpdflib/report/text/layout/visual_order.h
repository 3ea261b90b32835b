// Hebrew and Arabic as a page has to set them, for texts that nobody edits afterwards. Pages know
// only glyphs from the left to the right; this order and the forms that join letters are what plain
// texts need of the rules of Unicode, without embeddings.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "fonts/arabic_forms.h"

// Letters of Hebrew, Arabic and their neighbours; not their digits, commas and vowel signs.
bool qvIsRightToLeft(char16_t character);
// Numbers are read from the left among those letters too.
constexpr bool qvIsLatinOrArabicDigit(char16_t c) {
  return (c >= u'0' && c <= u'9') || (c >= 0x0660 && c <= 0x0669) || (c >= 0x06F0 && c <= 0x06F9);
}

// What a single glyph says is in the order of typing. Here its letters stand from the left, like
// those of the line around it.
std::u16string qvTurnLettersOfGlyph(std::u16string_view glyph);
// The characters of one line from the left. Unless the caller knows that it is read from the right,
// its first letter says so.
std::u16string qvInVisualOrder(std::u16string line, bool is_from_right = false);
// Which character of the line stands at each of those places.
std::vector<std::size_t> qvFindVisualOrder(std::u16string_view line, bool is_from_right = false);
// The other way: a line as glyphs show it from the left, as it is read. It can end with a word of
// the other direction, so most of its letters say where it begins.
std::u16string qvInReadingOrder(std::u16string line);
std::vector<std::size_t> qvFindReadingOrder(std::u16string_view line);
// Some files name the brackets that were typed, others those that are seen. In lines that are read
// from the right these differ, and the right ones make pairs; a bracket without a partner goes with
// the lines before, which the count keeps. Here all are those that are seen.
std::u16string qvWithSeenBrackets(std::u16string line, int& typed_pairs);
// Each one the other way round.
std::u16string qvWithMirroredBrackets(std::u16string line);
// Whether most of its letters are read from the right.
bool qvIsReadFromRight(std::u16string_view text);
// The same for a line as glyphs show it from the left. There a sign behind a word tells it, too,
// where an address follows a label.
bool qvIsShownFromRight(std::u16string_view line);
// Whether a line that says how it was typed is this one, whichever forms and order its letters
// have.
bool qvHaveSameLetters(std::u16string_view shown, std::u16string_view typed);

// One way to write what reads the same, for both a page's text and what is looked for in it.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Ligatures become their letters, a letter and its accent one character where there is one, any
// white space one blank, and signs that look the same one of them (same_signs.h). Hebrew and Arabic
// come in the order in which a page sets them.
void qvAppendSearchText(std::u16string& search_text, std::u16string_view text);
// The same, but for the order.
void qvAppendTypedText(std::u16string& search_text, std::u16string_view text);

// What a blank of the text of a page may be besides: a word can go on behind the end of a line, and
// doesn't in another column.
enum class qvSearchBreak : char16_t { Line = u'\n', Column = u'\t' };
void qvAppendSearchBreak(std::u16string& search_text, qvSearchBreak kind);
// Also one that only shows where a word is cut.
bool qvIsHyphen(char16_t unit);

// Where a reader sees the text, the places that have just that first. In others the end of a line
// parts a word ("confi- dential", "exam ple.com"), a soft hyphen may, or its letters stand as
// far apart as words do ("S e c r e t"). The first unit of each place, and the one behind it.
std::vector<std::pair<std::size_t, std::size_t>> qvFindInSearchText(std::u16string_view search_text,
                                                                    std::u16string_view wanted,
                                                                    bool case_sensitive);
// Where Chinese or Japanese signs say it across blanks that may part words. For a last look.
std::vector<std::pair<std::size_t, std::size_t>> qvFindAcrossBlanks(std::u16string_view search_text,
                                                                    std::u16string_view wanted);
// What stands there, with some words around it, and with the breaks of their lines.
std::u16string qvQuoteSearchText(std::u16string_view search_text, std::size_t first,
                                 std::size_t end);

// Numbers of pages and sections as documents print them. A roman page number counts as its value
// less 1000, so that those pages come before all others; 0 is no number.
#pragma once

#include <string_view>

class zwDocxPageLayout;

// At most four digits or roman numerals.
bool zwDocxIsPageNumberToken(std::u16string_view text);
// The same, or "- 3 -", "Page 3", "Page 3 of 7".
bool zwDocxIsPageLabel(std::u16string_view text);
// "Anna Example, page"
bool zwDocxEndsInPageWord(std::u16string_view text);
// "2.3", "IV", "1-2"
bool zwDocxIsSectionNumberToken(std::u16string_view text);
// Of a word that has only digits, or only roman numerals.
int zwDocxPageNumberValue(std::u16string_view word);
// What the first or last paragraphs of the page say; of two, the one nearer to the number before.
int zwDocxReadPrintedPageNumber(const zwDocxPageLayout& page, int number_before);

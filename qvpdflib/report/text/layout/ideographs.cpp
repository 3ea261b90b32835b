/*
 * Counts ideographs, and the words of prose, where ideographs are weighed in groups.
 */
#include "report/text/layout/ideographs.h"

#include <algorithm>

#include "core/text/text_scan.h"

int qvCountIdeographs(const qvString& text) {
  return text.IsUnicode() ? static_cast<int>(std::ranges::count_if(text.ToWide(), qvIsIdeograph))
                          : 0;
}

int qvCountWordsOfProse(const qvString& text) {
  constexpr int signs_of_word = 4;
  // Whole division: 7 ideographs add one word, 3 add none.
  return qvCountWords(text, false) + qvCountIdeographs(text) / signs_of_word;
}

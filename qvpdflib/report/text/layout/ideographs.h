// Chinese and Japanese have no blanks between their words: a line may end behind any sign, but not
// before what closes a sentence or a bracket, nor behind what opens one.
#pragma once

#include <string_view>

#include "report/text/layout/format_text.h"

constexpr bool qvStayOnOneLine(char16_t before, char16_t next) {
  constexpr std::u16string_view never_first = u" 、。，．：；！？）」』】〉》〕］｝ー",
                                never_last = u"（「『【〈《〔［｛";
  return never_first.find(next) != never_first.npos || never_last.find(before) != never_last.npos;
}

constexpr bool qvMayBreakBetweenIdeographs(char16_t before, char16_t next) {
  return (qvIsIdeograph(before) || qvIsIdeograph(next)) && before != u' ' &&
         !qvStayOnOneLine(before, next);
}

int qvCountIdeographs(const qvString& text);
// Of running text in any language: numbers don't count, and some ideographs do as a word.
int qvCountWordsOfProse(const qvString& text);

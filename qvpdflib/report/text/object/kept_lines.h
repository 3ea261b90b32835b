// A paragraph that was joined from lines has each word where its file had it. When its text changes
// a little, the words stay on their lines: where one gets a letter too long, its blanks give way.
#pragma once

#include "report/text/layout/format_text.h"

// Gives the changed text its advances; those of the characters that it shares with the former one
// are in it already.
void qvKeepLines(const FString& former, FString& changed, const qvTextFont& font,
                 const qvTextLayout& layout);

// Takes so much off the blanks of a line, and off its letters, which may give so many em each.
// Changes nothing where that isn't enough.
bool qvTightenLine(FString& text, std::size_t start, std::size_t end, float excess,
                   const qvTextFont& font, const qvTextLayout& layout, float off_letters = 0);

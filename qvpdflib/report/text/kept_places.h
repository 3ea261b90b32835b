// A line from a page's content has its characters where that content put them: kerned, justified,
// or in the columns of a table. When its text changes, what stays of it shall not move more than it
// has to.
#pragma once

#include <vector>

#include "report/text/formattext.h"

// Gives the changed text its advances. Characters that it shares with the former one keep their
// spacing, and what follows a wide gap keeps its place as long as there is room for a blank before
// it. Both texts are laid out in one line with that font.
void qvKeepPlaces(const FString& former, FString& changed, const qvTextFont& font,
                  const qvTextLayout& layout);

// For each unit of a text: is it a blank of a wide gap (fonts/glyph_gaps.h)? The places are those
// at which the units begin and the last one ends, in the unit of the em and the blank's width.
std::vector<bool> qvFindWideGaps(std::u16string_view text, std::span<const float> places, float em,
                                 float blank_width);

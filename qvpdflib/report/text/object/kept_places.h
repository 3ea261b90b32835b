// A line from a page's content has its characters where that content put them: kerned, justified,
// or in the columns of a table. When its text changes, what stays of it shall not move more than it
// has to.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "report/text/layout/format_text.h"

// For each unit of a changed text its index in the former one.
using qvTextOrigins = std::vector<std::size_t>;
constexpr std::size_t qvNewUnit = static_cast<std::size_t>(-1);
// Finds out by comparing them.
qvTextOrigins qvFindOrigins(std::u16string_view former, std::u16string_view changed);

// Gives the changed text its advances. Characters that it shares with the former one keep their
// spacing, and what follows a wide gap keeps its place as long as there is room for a blank before
// it. Both texts are laid out in one line with that font. Without origins, the texts are compared.
void qvKeepPlaces(const FString& former, FString& changed, const qvTextFont& font,
                  const qvTextLayout& layout, const qvTextOrigins* origins = nullptr);

// Where the units of a line begin and the last one ends, in twips from its start, and which of them
// are blanks of a wide gap.
struct qvLineColumns {
  std::vector<float> places;
  std::vector<bool> is_wide;

  bool HasAny() const { return std::ranges::find(is_wide, true) != is_wide.end(); }
};
qvLineColumns qvFindColumns(const FString& line, const qvTextFont& font,
                            const qvTextLayout& layout);
// For a line that says what it said, but in another look: its columns are as they were before.
void qvKeepColumns(const qvLineColumns& former, FString& line, const qvTextFont& font,
                   const qvTextLayout& layout);

// Some files show a word twice in one text, so that it looks bold. It doesn't come apart in another
// font, which has no advances yet.
void qvKeepStepsBack(std::span<const float> former_places, FString& line, const qvTextFont& font,
                     const qvTextLayout& layout);

// The same as qvKeepPlaces for a text of several lines, whose places follow from its width: only
// the spacing stays.
void qvKeepSpacing(const FString& former, FString& changed);

// For each unit of a text: is it a blank of a wide gap (fonts/glyph_gaps.h)? The places are those
// at which the units begin and the last one ends, in the unit of the em and the blank's width.
std::vector<bool> qvFindWideGaps(std::u16string_view text, std::span<const float> places, float em,
                                 float blank_width);

// One operator of a content may show a whole row of a table. Whoever wants the cells of that row,
// to join lines, to find columns or to export them, cuts it here at its wide gaps
// (fonts/glyph_gaps.h), be they made by numbers, by spacing or by blanks.
#pragma once

#include <vector>

#include "dc/text/text_run.h"

// In the order of the glyphs, each without the blanks at its ends; none when all are blanks. They
// point into the glyphs that are given. A line from left to right may be crossed by rules, at these
// x in ascending order: there the gap of a blank is enough.
std::vector<qvContentText> qvCutAtWideGaps(const qvContentText& text,
                                           std::span<const float> rules = {});

// In em; a quarter for a font that has no blank.
float qvGetBlankWidth(const qvPDFFont& font);

// Does the code put anything on the page? Some fonts call all that they can't name a blank.
bool qvIsSeen(const qvPDFFont& font, std::uint32_t code);

// Does the font show the character as that code does? Encodings may have one sign under two codes.
bool qvShowsAgain(const qvPDFFont& font, char32_t character, std::uint32_t code);

// Would a layout of their characters show these glyphs again? It doesn't for joined letters, for
// the parts of formulas, and where nobody knows the characters. Ligatures come back as letters.
enum class qvLigatures { Count, MayDissolve };
bool qvCanLayOutAgain(const qvContentText& text, qvLigatures ligatures);

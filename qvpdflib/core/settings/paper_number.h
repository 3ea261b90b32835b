// Papers by the numbers that printers and qvPageFormat have for them.
#pragma once

// Twips by which a size may be off its paper: 595 × 842 points are A4.
inline constexpr double qvPaperTolerance = 1440 / 25.4;

// Of the first paper with that size in twips, either way round; 0 when there is none.
int qvFindPaperNumber(double width, double length);

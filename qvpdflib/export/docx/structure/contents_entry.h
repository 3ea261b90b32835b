// Reads a paragraph as an entry of a table of contents: a title, perhaps with the number of its
// section, then a leader or a wide gap, and a page number near the right margin.
#pragma once

class zwDocxParagraph;

bool zwDocxLooksLikeEntry(const zwDocxParagraph& paragraph);
// Cuts the runs of such a paragraph where its parts meet, and tells each what it is.
// Dots or dashes that lead to the number, not just white.
bool zwDocxHasLeader(const zwDocxParagraph& paragraph);
void zwDocxSplitEntry(zwDocxParagraph& paragraph);

// A line whose letters get larger reaches into the lines above and below it. How much more than
// before, so that these can part.
#pragma once

#include "report/text/object/text.h"

class qvSurroundings;

// Of the largest letters of a text, twips.
float qvGetLargestEm(const FString& text, const qvTextFont& font);

struct qvCovered {
  float above = 0;  // twips
  float below = 0;  // of a single line; several have a box that tells
  float rule = 0;   // the lowest one above, which stays there
};
// The text stands on the baseline that it had, and had letters of that size.
qvCovered qvFindCovered(const qvText& text, float former_em, const qvSurroundings& around);

// What is drawn, in the whole twips of the layout.
#pragma once

#include "report/export/kept_drawing.h"

// A place or a length from a page as a whole number, small enough to be summed and multiplied.
int zwDocxToTwips(float value);
qvRect zwDocxToTwips(const qvRectF& box);

// A maker may draw all rules of a table, or all of its cells, as one path. What reads tables off
// the shapes of a page wants them one by one.
#pragma once

#include <vector>

#include "report/export/kept_drawing.h"

// The lines and boxes of such a path, each as one of its own; none for any other drawing.
std::vector<qvPathRef> zwDocxPartRuledPath(const qvKeptDrawing& drawing);

// Gradients as the shading patterns of a document.
#pragma once

#include "colorspace/shadings/pattern.h"
#include "dc/drawing/fill.h"

// The pattern's matrix leads to the content's points. Null for gradients that repeat, that have
// opacities, and that have no two colours.
qvRef<qvPDFPattern> qvMakeGradientPattern(const qvGradient& gradient, const qvMatrix& page_matrix);

// A repeating gradient written out as far as an area of the page reaches.
qvGradient qvRepeatGradient(const qvGradient& gradient, const qvRectF& area);

bool qvHasOpacities(const qvGradient& gradient);

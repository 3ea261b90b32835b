// Patterns, shadings and soft masks of a content stream in the form in which devices take them.
// They read their own contents when they are drawn.
#pragma once

#include <functional>

#include "colorspace/ext_gstate.h"
#include "colorspace/shadings/pattern.h"
#include "dc/drawing/fill.h"
#include "dc/drawing/soft_mask.h"
#include "report/content/reading/content_context.h"

// The matrix is that of the content's beginning, from user space to the page; the colour is for
// patterns without colours of their own.
qvFill qvMakePatternFill(const qvContentContextRef& context, qvPDFPattern& pattern,
                         const qvMatrix& base, COLORREF color);
// Without its background.
qvFill qvMakeShadingFill(qvPDFShading& shading, const qvMatrix& to_page);
// The matrix is that in force where the mask was set.
qvRef<IqvSoftMask> qvMakeSoftMask(const qvContentContextRef& context, qvPDFMask& mask,
                                  const qvMatrix& ctm);

// Lets a fill show only where something else would be painted: stencils with a pattern.
// The drawing gets a device and paints there in any opaque colour; the matrix says where the
// shape has been moved since.
using qvShapeDrawing = std::function<void(qvDC&, const qvMatrix&)>;
qvRef<IqvSoftMask> qvMakeShapeMask(const qvRectF& box, qvShapeDrawing draw);

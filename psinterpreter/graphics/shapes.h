// The geometry behind the path operators: arcs, flattening, the outline of a stroke, and the
// clip as a path.
#pragma once

#include <array>

#include "psinterpreter/graphics/graphics_state.h"

// Around the centre in user space, from an angle over a sweep (degrees, counterclockwise when
// positive). Joined by a line to what the path holds.
void psAppendArc(psPath& path, const qvMatrix& ctm, psPoint centre, double radius, double start,
                 double sweep);
// Rounds the corner between two lines of user space; answers where the arc touches them.
std::array<psPoint, 2> psAppendTangentArc(psPath& path, const qvMatrix& ctm, psPoint from,
                                          psPoint corner, psPoint to, double radius);

psPath psFlattenPath(psMemory& memory, const psPath& path, double flatness);

// The area that the pen would cover, by the winding rule.
psPath psStrokeOutline(psInterpreter& ps, const psGState& state);

// Whether the two have more in common than an edge.
bool psAreasOverlap(const qvPath& one, FillRule rule, const qvPath& other);

// The clip within the page. Exact for rectangles and convex paths around one path of any shape;
// of several that aren't convex, the innermost stands for all.
psPath psClipAsPath(psInterpreter& ps, const psClipRef& clip, const qvRectF& page);

// How an annotation looks that brings no picture, or whose picture is out of date: drawn from its
// keys alone, as readers commonly do.
#pragma once

#include <string_view>

#include "platform/canvas/blend.h"
#include "report/objects/annotations/annotation_keys.h"

class qvDC;
class qvReportDoc;

bool qvHasStandardAppearance(std::string_view subtype);
// What no key says.
struct qvStandardLook {
  qvPen corners;                             // how lines end and meet
  BlendMode blend_mode = BlendMode::Normal;  // in place of the usual one of its kind
};
// The matrix leads from the annotation's user space to the page.
void qvDrawStandardAppearance(qvDC& dc, qvReportDoc& document, const qvAnnotationKeys& keys,
                              const qvMatrix& to_page, const qvStandardLook& look);
// How far its lines reach beyond their points, with ends, leaders and corners; in points.
float qvStandardReach(const qvAnnotationKeys& keys, const qvStandardLook& look);

// The icon of a note: a sheet with a folded corner, and one of five signs on it.
void qvDrawNoteIcon(qvDC& dc, const qvRectF& place, int sign, COLORREF paper, COLORREF ink);
// Where the icon of a note without a picture stands on the page: it has one size in every place.
qvRectF qvStandardNoteIcon(const qvRectF& place);

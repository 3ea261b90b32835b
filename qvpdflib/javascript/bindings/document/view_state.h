// Where the user is in the document, for scripts. Without a view, the mouse and the scroll position
// are 0.
#pragma once

#include "javascript/engine/values/object.h"
#include "platform/geometry.h"

class qvReportDoc;

// The values of "ScaleToWindow".
enum class JSFitting { None, Width, Height, Page };
// That is no change of the document.
void JSSetFitting(qvReportDoc& document, JSFitting fitting);

// In points from the lower left corner of the current page.
qvPoint JSMousePosition(qvReportDoc& document);

JSValue JSGetViewState(qvReportDoc& document, JSLocalRoots& roots);
void JSPutViewState(qvReportDoc& document, JSValue value, JSLocalRoots& roots);

// A page of a file as a whole: where its content comes to lie, and that content drawn straight
// onto a device.
#pragma once

#include <optional>

#include "dc/device.h"
#include "platform/geometry.h"

class qvPDFPage;
class qvResourceMap;

// From the page's user space to twips below the top left corner of what is shown of it.
qvMatrix qvPageToTwips(const qvPDFPage& page);
// In those twips: what is shown of the page, and all of it with what is cropped away.
qvRectF qvShownAreaOf(const qvPDFPage& page);
qvRectF qvPaperAreaOf(const qvPDFPage& page);

// Whether colours that are mixed so look different on white paper and on nothing.
bool qvBlendsWithPaper(BlendMode mode);
// The same of what a content may call.
bool qvBlendsWithPaper(const qvResourceMap& resources);
// The page as the group that it is, where that looks different from drawing on the paper itself:
// by its own content, or by the objects that are drawn with it.
std::optional<qvDC::Group> qvFindPageGroup(qvPDFPage& page, bool objects_blend = false);
// Without the annotations, and without making objects.
void qvDrawContent(qvPDFPage& page, qvDC& dc);

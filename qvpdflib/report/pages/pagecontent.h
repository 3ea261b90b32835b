// Pages as readers see them: content with the annotations on top of it, drawn onto a device or as
// plain text.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "dc/qvdc.h"
#include "platform/base.h"
#include "platform/geometry.h"

class qvReportDoc;
class qvPDFObject;
class qvPDFPage;

// From the page's user space to twips below the top left corner of what is shown of it.
qvMatrix qvPageToTwips(const qvPDFPage& page);
// In those twips: what is shown of the page, and all of it with what is cropped away.
qvRectF qvShownAreaOf(const qvPDFPage& page);
qvRectF qvPaperAreaOf(const qvPDFPage& page);

void qvDrawPage(qvPDFPage& page, qvDC& dc);
// The page as the group that it is, where that looks different from drawing on the paper itself.
std::optional<qvDC::Group> qvFindPageGroup(qvPDFPage& page);
// Without the annotations, and without making objects.
void qvDrawContent(qvPDFPage& page, qvDC& dc);
// UTF-8, in the order in which it is drawn.
std::string qvReadPageText(qvPDFPage& page);

// A page of a file as a whole: where its content comes to lie, and that content drawn straight
// onto a device.
#pragma once

#include <optional>

#include "dc/device.h"
#include "platform/geometry.h"

class qvPDFPage;

// From the page's user space to twips below the top left corner of what is shown of it.
qvMatrix qvPageToTwips(const qvPDFPage& page);
// How many times larger the page is on paper than its points and twips say.
double qvUserUnitOf(const qvPDFPage& page);
// In those twips: what is shown of the page, and all of it with what is cropped away.
qvRectF qvShownAreaOf(const qvPDFPage& page);
qvRectF qvPaperAreaOf(const qvPDFPage& page);

// The page as the group that it is, where that looks different from drawing on the paper itself.
std::optional<qvDC::Group> qvFindPageGroup(qvPDFPage& page);
// Without the annotations, and without making objects.
void qvDrawContent(qvPDFPage& page, qvDC& dc);

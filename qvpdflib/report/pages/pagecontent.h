// Pages as readers see them: content with the annotations on top of it, drawn onto a device or as
// plain text.
#pragma once

#include <string>

#include "platform/geometry.h"

class qvDC;
class qvPDFPage;

// From the page's user space to twips below the top left corner of what is shown of it.
qvMatrix qvPageToTwips(const qvPDFPage& page);

void qvDrawPage(qvPDFPage& page, qvDC& dc);
// UTF-8, in the order in which it is drawn.
std::string qvReadPageText(qvPDFPage& page);

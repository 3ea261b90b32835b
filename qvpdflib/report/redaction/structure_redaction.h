// The structure of a tagged document repeats in words what pages show, and refers to their forms,
// pictures and annotations.
#pragma once

#include "report/redaction/redaction_losses.h"

class qvPDFPage;
class qvPDFStructTreeRoot;

// Elements that have lost something, and all above them, lose their texts. References go to what
// the page shows now, or go.
void qvRedactStructure(qvPDFStructTreeRoot& root, const qvPDFPage& page,
                       const qvRedactionLosses& losses);

// Annotations and fields go whole or not at all.
#pragma once

#include "report/redaction/redaction_area.h"
#include "report/redaction/redaction_losses.h"

class qvReportPage;

// Removes those of the page that lie in the area or show text or a picture there, with their
// values, windows and replies; a field with all its widgets. They join the losses.
void qvRedactAnnotations(qvReportPage& page, const qvRedactionArea& area,
                         qvRedactionLosses& losses);

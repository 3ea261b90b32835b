// Copies of annotations for another page of their document. Those of widgets belong to the fields
// of their originals.
#pragma once

#include "report/pages/report_page.h"

// In the same order, null for one that can't be copied. They know their page, but don't lie on it
// yet.
qvReportPage::Objects qvCopyAnnotations(const qvReportPage::Objects& originals,
                                        const qvReportPage& page);

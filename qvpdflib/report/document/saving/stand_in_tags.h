// The structure of a document names its annotations, and would bring those into a file that no page
// has there any more.
#pragma once

#include <unordered_set>

#include "report/document/navigation/hyperlinks.h"

// Until the save has ended, the structure names the stand-ins of annotations that the file hasn't
// got, or nothing in their place. `written` are those that it has; null: all that the pages have.
void qvTagStandIns(qvReportDoc& document, const qvLinkStandIns& stand_ins,
                   const std::unordered_set<const qvPDFAnnot*>* written);

// Several objects get another value of an attribute, in one step of undo.
#pragma once

#include <functional>

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

// Each of them is changed as if it were alone, so that what stands around it gives way: nothing
// else may pause the undo. Answers the last failure.
HRESULT qvChangeTogether(qvReportDoc& document, const qvReportPage::Objects& objects,
                         qvReportDoc::Undoable undoable,
                         const std::function<HRESULT(qvPDFObject&)>& change);

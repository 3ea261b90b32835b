// Several objects get another value of an attribute, in one step of undo.
#pragma once

#include <functional>

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

using qvObjectChange = std::function<HRESULT(qvPDFObject&)>;

// Each of them is changed as if it were alone, so that what stands around it gives way. Answers the
// last failure.
HRESULT qvChangeTogether(qvReportDoc& document, const qvReportPage::Objects& objects,
                         qvReportDoc::Undoable undoable, const qvObjectChange& change);

// The same for another font. Files make words bold, or give them a shadow, by showing them twice:
// the copies go with the texts that are given.
HRESULT qvChangeFonts(qvReportDoc& document, const qvReportPage::Objects& objects,
                      qvReportDoc::Undoable undoable, const qvObjectChange& change);

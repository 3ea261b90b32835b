// The order in which the Tab key goes through what can be filled on the pages, or while somebody
// edits them, through what can be selected.
#pragma once

class qvPDFObject;
class qvReportDoc;

// The widget after the active object gets the focus; null when none can have it.
qvPDFObject* qvNextTabObject(qvReportDoc& document, bool backwards);

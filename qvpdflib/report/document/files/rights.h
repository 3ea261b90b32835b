// What a user may do with a document: as far as its encryption permits, and unless it is
// "ReadOnly".
#pragma once

class qvPDFObject;
class qvReportDoc;

bool qvMayModify(qvReportDoc& document);
bool qvMayAnnotate(qvReportDoc& document);
bool qvMayFillForms(qvReportDoc& document);
bool qvMayCopy(qvReportDoc& document);
// For an annotation, the right to annotate is enough.
bool qvMayChange(qvReportDoc& document, const qvPDFObject& object);

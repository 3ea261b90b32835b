// The scripts that belong to a document as a whole: named ones, which define the functions that its
// fields call, and those that run when it is saved, printed or closed.
#pragma once

#include <string>

class qvPDFCatalog;
class qvPDFDocument;

// Adds those of the other document behind the own ones. What stands in both word for word stays
// once. A function that they define in different ways gets a new name in the other document, also
// where its scripts call it; the log has a line for each, and for calls that can't be told for
// sure.
void qvJoinNamedScripts(qvPDFCatalog& own, qvPDFDocument& other, std::string& log);
void qvJoinDocumentActions(qvPDFCatalog& own, qvPDFCatalog& other);

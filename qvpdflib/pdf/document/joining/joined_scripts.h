// The scripts that belong to a document as a whole: named ones, which define the functions that its
// fields call, and those that run when it is saved, printed or closed.
#pragma once

#include <string>

class qvPDFCatalog;

// Adds those of the other document behind the own ones. What stands in both word for word stays
// once; a function that they define in different ways gets a line in the log.
void qvJoinNamedScripts(qvPDFCatalog& own, qvPDFCatalog& other, std::string& log);
void qvJoinDocumentActions(qvPDFCatalog& own, qvPDFCatalog& other);

// Attachments belong to a document, but for those that pages name as theirs or show by an icon.
// Where documents are joined, the pages of each of them name its other attachments, so that a part
// that is saved later takes along what came with it.
#pragma once

#include <vector>

#include "pdf/document/tree.h"

class qvPDFDocument;
class qvPDFFileSpecification;

// One that stands in the list itself becomes an object of its own, or other places that name it
// would have it once more, as another file.
qvRef<qvPDFCoreObject> qvLoadAttachment(qvPDFTree& attachments, const qvPDFTree::Key& key);
// Before the document gets others' pages, or gives its own away.
void qvGiveFilesToPages(qvPDFDocument& document);
// Does an icon on a page still open that file? It is an attachment of its own then.
bool qvHasIconOnPage(qvPDFDocument& document, const qvPDFFileSpecification& file);
// Before the page leaves the document.
void qvNoteFilesOfLostPage(qvPDFDocument& document, std::size_t index);
// Attachments that only pages name which the next file lacks leave it, until the alternates of the
// save are gone. The list says of each page whether it is written.
void qvLeaveOutFilesOfPages(qvPDFDocument& document, const std::vector<bool>& is_written);

/*
 * Moves what pages show and carries along the list of places on them, which the document's file
 * keeps with a change count. The constructor reads the list anew when there is none or the count
 * has moved on, Move keeps it in step, and the destructor renews the count, so later moves can use
 * it again.
 */
#include "report/document/navigation/content_move.h"

#include "pdf/document/navigation/places_on_pages.h"
#include "report/content/reading/page_content.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

qvContentMove::qvContentMove(qvReportDoc& document) : document_(document) {
  qvDocumentFile& file = document.File();
  if (!file.places || file.changes_at_places != document.GetChangeCount())
    file.places = std::make_shared<const qvPDFPlacesOnPages>(document.Pdf());
}

// No place has come or gone.
qvContentMove::~qvContentMove() {
  document_.File().changes_at_places = document_.GetChangeCount();
}

void qvContentMove::Move(qvReportPage& page, const qvMatrix& matrix) {
  const qvMatrix in_file = qvInFile(*page.Pdf(), matrix);
  page.TransformContents(matrix);
  document_.File().places->Follow(*page.Pdf(), in_file);
}

qvMatrix qvInFile(const qvPDFPage& page, const qvMatrix& matrix) {
  const qvMatrix to_page = qvPageToTwips(page);
  // From points to twips, through the move, and back to points; without an inverse the last step
  // changes nothing.
  return to_page.Then(matrix).Then(to_page.Inverse().value_or(qvMatrix()));
}

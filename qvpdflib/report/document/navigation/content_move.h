// Moves all that a page shows; bookmarks, links and names go on leading to the same words. Finding
// them reads every page, so it is done once for pages that are moved one after the other: whatever
// else changes by the move has to change while this lives.
#pragma once

#include "platform/geometry.h"

class qvPDFPage;
class qvReportDoc;
class qvReportPage;

class qvContentMove {
 public:
  explicit qvContentMove(qvReportDoc& document);
  ~qvContentMove();
  qvContentMove(const qvContentMove&) = delete;
  qvContentMove& operator=(const qvContentMove&) = delete;

  void Move(qvReportPage& page, const qvMatrix& matrix);

 private:
  qvReportDoc& document_;
};

// In points of the file, as the page has them before the move.
qvMatrix qvInFile(const qvPDFPage& page, const qvMatrix& matrix);

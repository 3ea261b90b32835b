// The bare steps that changes of pages and objects are made of. They check nothing, ask no host and
// record nothing for undo: the document's operations do that around them, and undo replays them.
// It has no state, and is made where it is needed.
#pragma once

#include <cstddef>
#include <vector>

#include "report/document/report_doc.h"

class qvEditSteps {
 public:
  explicit qvEditSteps(qvReportDoc& document) : document_(document) {}

  // With both, the current page stays the same one where it can.
  void InsertPage(std::size_t index, qvReportPage& page);
  void RemovePage(std::size_t index);
  // Those from that index on stand elsewhere now. They hear of it when somebody asks where.
  void NumberPages(std::size_t first);
  void NumberPagesNow();
  // Tells view and host, once the list of pages stands.
  void PagesChanged(qvReportDoc::Reason reason);
  // What lies on the page stays on its spot of the paper.
  void ChangePageFormat(qvReportPage& page, const qvPageFormat& format);
  // The objects that a package has for a page which still waits for them, from the lowest on. They
  // are for one use, as by an export: the page goes on waiting, and holds none of them.
  std::vector<qvRef<qvPDFObject>> ConvertOnce(qvReportPage& page);

  // `above` is the object that is to lie above it; null for the top of the page.
  void PlaceObject(qvRef<qvPDFObject> object, qvReportPage& page, const qvPDFObject* above);
  // One that was there before. Annotations may share their name with others of their file.
  void PutBackObject(qvRef<qvPDFObject> object, qvReportPage& page, const qvPDFObject* above);
  void SetOrder(qvReportPage& page, std::vector<qvRef<qvPDFObject>> objects);

 private:
  qvReportDoc& document_;
};

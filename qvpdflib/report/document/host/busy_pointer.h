// While this lives, the user sees that the document is at work and doesn't answer.
#pragma once

#include "report/document/report_doc.h"

class qvBusyPointer {
 public:
  explicit qvBusyPointer(qvReportDoc& document) : document_(document) {
    document_.topDocument().GetContainer()->SetBusy(true);
  }
  ~qvBusyPointer() { document_.topDocument().GetContainer()->SetBusy(false); }
  qvBusyPointer(const qvBusyPointer&) = delete;
  qvBusyPointer& operator=(const qvBusyPointer&) = delete;

 private:
  qvReportDoc& document_;
};

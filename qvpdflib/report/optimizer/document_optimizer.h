// How a document has its pages optimised, and what it remembers of that. The document makes it on
// first use.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "report/objects/pdf_object.h"

class qvDocumentOptimizer {
 public:
  explicit qvDocumentOptimizer(qvReportDoc& document) : document_(document) {}

  // As qvReportDoc::OptimizeDocument says.
  HRESULT Optimize(int level, std::int32_t page, const qvRect* area);
  // Lines made of copies of the texts. They live until the next call.
  std::vector<qvPDFObject*> OptimizeCopies(std::span<qvPDFObject* const> objects,
                                           const qvRect& area);
  // For another content.
  void Forget();

 private:
  qvReportDoc& document_;  // owns this
  int flags_ = 0;          // all levels that were ever asked for
  std::vector<qvRef<qvPDFObject>> copies_;
};

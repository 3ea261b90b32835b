// How a document has its pages optimised, and what it remembers of that. The document makes it on
// first use.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "report/objects/pdf_object.h"

class qvReportPage;

class qvDocumentOptimizer {
 public:
  explicit qvDocumentOptimizer(qvReportDoc& document) : document_(document) {}

  // As qvReportDoc::OptimizeDocument says.
  HRESULT Optimize(int level, std::int32_t page, const qvRect* area);
  // Lines made of copies of the texts. They live until the next call.
  std::vector<qvPDFObject*> OptimizeCopies(std::span<qvPDFObject* const> objects,
                                           const qvRect& area);
  // Up to which level the texts of a page were joined with all the others; 0 once it has one that
  // wasn't.
  int GetLevel(const qvReportPage& page) const;
  void SetLevel(qvReportPage& page, int level);
  // Which all pages have reached.
  int GetLevel() const;
  // For another content.
  void Forget();

 private:
  qvReportDoc& document_;  // owns this
  int flags_ = 0;          // all levels that were ever asked for
  std::unordered_map<const qvReportPage*, std::pair<qvWeak<const qvReportPage>, int>> levels_;
  std::vector<qvRef<qvPDFObject>> copies_;
};

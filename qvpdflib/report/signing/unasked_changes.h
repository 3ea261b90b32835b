// What a document does to itself while it is only looked at, printed or saved, it does again the
// next time. That is worth neither a signature nor a question whether to save: while this lives,
// changes leave no mark on the document, nor on the one around it.
#pragma once

#include <optional>

#include "report/document/report_doc.h"

class qvUnaskedChanges {
 public:
  explicit qvUnaskedChanges(qvReportDoc& document)
      : document_(&document), top_(&document.topDocument()), own_(document.AsItsFileSays()) {
    if (top_ != document_) of_top_.emplace(top_->AsItsFileSays());
  }
  qvUnaskedChanges(const qvUnaskedChanges&) = delete;
  qvUnaskedChanges& operator=(const qvUnaskedChanges&) = delete;

 private:
  qvRef<qvReportDoc> document_;
  qvRef<qvReportDoc> top_;
  qvAsItsFileSays::Unasked own_;
  std::optional<qvAsItsFileSays::Unasked> of_top_;
};

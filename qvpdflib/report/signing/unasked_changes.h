// What a document does to itself while it is only looked at, printed or saved, it does again the
// next time. That is not worth a signature: while this lives, changes leave no mark.
#pragma once

#include "report/document/report_doc.h"

class qvUnaskedChanges {
 public:
  explicit qvUnaskedChanges(qvReportDoc& document)
      : document_(&document), had_changes_(document.HasChanges()) {}
  ~qvUnaskedChanges() { document_->SetHasChanges(had_changes_); }
  qvUnaskedChanges(const qvUnaskedChanges&) = delete;
  qvUnaskedChanges& operator=(const qvUnaskedChanges&) = delete;

 private:
  qvRef<qvReportDoc> document_;
  bool had_changes_;
};

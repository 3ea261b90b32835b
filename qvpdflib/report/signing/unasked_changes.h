// What a document does to itself while it is only looked at, printed or saved, it does again the
// next time. That is worth neither a signature nor a question whether to save it: while this lives,
// changes leave no mark on the document.
#pragma once

#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"

class qvUnaskedChanges {
 public:
  explicit qvUnaskedChanges(qvReportDoc& document)
      : document_(&document),
        had_changes_(document.HasChanges()),
        was_modified_(document.IsModified()),
        for_undo_(document.GetUndoManager()) {
    for_undo_.LeaveFile();
  }
  ~qvUnaskedChanges() {
    document_->qvPDFObject::SetModified(was_modified_);
    document_->SetHasChanges(had_changes_);
  }
  qvUnaskedChanges(const qvUnaskedChanges&) = delete;
  qvUnaskedChanges& operator=(const qvUnaskedChanges&) = delete;

 private:
  qvRef<qvReportDoc> document_;
  bool had_changes_;
  bool was_modified_;
  qvUndoManager::RecordedChange for_undo_;
};

// What a user is typing goes into the document, and stays open for him: as long as one of these
// lives, nothing is active and nothing edited. Afterwards the same object is, with its caret and
// its selection, unless scripts have led the user elsewhere.
#pragma once

#include "report/document/editing/text_editor.h"
#include "report/document/report_doc.h"

class qvPausedEdit {
 public:
  explicit qvPausedEdit(qvReportDoc& document);  // the top one
  ~qvPausedEdit();
  qvPausedEdit(const qvPausedEdit&) = delete;
  qvPausedEdit& operator=(const qvPausedEdit&) = delete;

  bool IsTaken() const { return is_taken_; }  // what was typed, as the editor's EndEdit answers

 private:
  IqvTextEditor* FindEditor() const;
  void GoOn() const;

  qvRef<qvReportDoc> document_;
  qvWeak<qvPDFObject> active_;  // a field without text, say, or the table around an edited cell
  qvWeak<qvPDFObject> edited_;
  IqvTextEditor::Place place_;
  bool is_taken_ = true;
};

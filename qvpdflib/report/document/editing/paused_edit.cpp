/*
 * Ends the editing and deactivates all objects, then on destruction activates the remembered ones
 * that are still in the document and gives the editor its place back. Weak references let them
 * disappear meanwhile.
 */
#include "report/document/editing/paused_edit.h"

#include "report/document/showing/report_view.h"

qvPausedEdit::qvPausedEdit(qvReportDoc& document)
    : document_(&document), active_(document.GetActiveObject()) {
  if (IqvTextEditor* const editor = FindEditor(); editor && editor->GetEditedObject()) {
    edited_ = qvWeak<qvPDFObject>(editor->GetEditedObject());
    // Asked before EndEdit, as the place belongs to the open editor.
    place_ = editor->GetPlace();
    is_taken_ = editor->EndEdit();
  }
  document_->DisactivateAllObjects();
}

qvPausedEdit::~qvPausedEdit() {
  try {
    GoOn();
  } catch (const std::exception&) {  // the editor stays closed
  }
}

IqvTextEditor* qvPausedEdit::FindEditor() const {
  qvReportView* const view = document_->ResolveView();
  return view ? view->GetTextEditor() : nullptr;
}

void qvPausedEdit::GoOn() const {
  if (!FindEditor() || document_->GetActiveObject()) return;
  const qvRef<qvPDFObject> active(active_.get()), edited(edited_.get());
  if (active && active != edited && active->IsInDocument()) active->SetActive(true);
  if (!edited || !edited->IsInDocument() || edited->Activate(true) != S_OK) return;
  // Looked up again, since Activate may have changed what the view has.
  IqvTextEditor* const editor = FindEditor();
  if (editor && editor->GetEditedObject() == edited.get()) editor->ReturnTo(place_);
}

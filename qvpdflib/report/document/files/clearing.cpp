// How a document lets go of its content, and of all that its strands have made of it.
#include "report/document/actions/document_actions.h"
#include "report/document/editing/text_editor.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/optimizer/document_optimizer.h"
#include "report/pages/report_page.h"
#include "report/search/text_search.h"

namespace {

// Attributes that say something about one file, and don't hold for the next.
constexpr qvSettingKey attributes_of_file[] = {u"OwnerPassword", u"UserPassword", u"PdfVersion",
                                               u"Metadata",      u"Log",          u"PageSequence",
                                               u"XAML"};

}  // namespace

// What the strands made of the catalog; they read it anew when they are asked next.
void qvReportDoc::ForgetStrands() {
  if (form_) form_->ReadAgain();
  if (actions_) actions_->ReadAgain();
  if (search_) search_->ClearLastMatch();
  ++changes_;
}

// All but the PDF part.
void qvReportDoc::ForgetContent() {
  if (IqvTextEditor* const editor = view_ ? view_->GetTextEditor() : nullptr)
    editor->ClearDocument();
  if (qvUndoManager* const undo = GetUndoManager()) undo->Clear();
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    page->ForgetObjects();
    page->SetNumber(no_page);
  }
  layers_.reset();
  form_.reset();
  page_numbers_ = nullptr;
  ForgetStrands();
  names_.Forget();
  if (optimizer_) optimizer_->Forget();
  shared_objects_.RemoveAll();
  for (const qvSettingKey& attribute : attributes_of_file)
    settings_.erase(attribute.id);
  file_.reset();
  errors_.Exchange({});
  OnContentForgotten();
}

void qvReportDoc::ClearContent() {
  if (GetPageCount() > 0) FireDocumentEvent(qvDocumentEvent::WillClose);
  ForgetContent();
  if (pdf_) pdf_->ClearContent();
  SetModified(false);
}

void qvReportDoc::ClearAllButErrors() {
  AttributeValue::Objects errors = GetErrors();
  ClearContent();
  errors_.Exchange(std::move(errors));
  Pdf().SetPageCount(1);
}

/*
 * Runs the work of the host API on one document as counted, nestable calls. The outermost call
 * opens an undo step, and when it ends it frees dropped windows, delivers the container's news and
 * then throws what failed. The other methods build on such calls: they reset state for new
 * content, store settings, and route commands between panel and engine.
 */
#include "managed/inside/session.h"

#include "managed/inside/classes.h"
#include "managed/inside/panel_core.h"
#include "managed/inside/services.h"
#include "managed/library.h"
#include "pdf/document/encryption/encryption.h"
#include "report/document/engine_state.h"
#include "report/document/hand_over.h"
#include "report/document/saving/save_job.h"
#include "report/document/showing/report_view.h"

namespace Varkel::Folvane::Inside {

Session::Session()
    : container_(*this),
      undo_(container_),
      document_(qvMakeRef<jsAwareReportDoc>(qvEngineClasses())) {
  qvFolvaneLib::Initialize();
  document_->GetContainer().Set(&container_);
  StoreSetting(u"ZoomFactor", int{qvEngineState().default_zoom});
  document_->SetServices(EngineServices());
}

// What holds objects of the document goes before the document does.
Session::~Session() {
  document_->GetContainer().Set(nullptr);
  document_->SetView(nullptr);
  windows_.clear();
  dropped_windows_.clear();
  // These three are declared before document_, so without clearing them here they would be
  // destroyed after it.
  save_jobs.clear();
  undo_.Clear();
  kept_objects.clear();
}

void Session::SetOwner(IqvDocument* owner) {
  owner_ = owner;
  container_.SetSender(owner);
}

void Session::RunPlain(const std::function<void()>& work) {
  const std::shared_ptr<Session> alive = shared_from_this();
  const Call call;
  ++calls_;
  try {
    calls_ == 1 ? RunOutermost(work) : work();
  } catch (...) {
    Call::FailWithCaught();
  }
  // The count is 0 before the news goes out, so a handler that calls back in starts an outermost
  // call of its own. A nested call, going from 2 to 1, leaves both tasks to the outer one. The
  // failure is thrown last, so that it can't skip them.
  if (--calls_ == 0) {
    dropped_windows_.clear();
    container_.DeliverNews();
  }
  call.ThrowFailure();
}

// What scripts make of one call is taken back with it.
void Session::RunOutermost(const std::function<void()>& work) {
  document_->BeginHostCall();
  const qvHostCall lost_parts(*document_);
  qvUndoManager::Step step(&undo_);
  work();
  if (!document_->HaveScriptsRun()) step.KeepLevelsApart();
}

void Session::NeedRest() const {
  if (container_.IsAsking())
    throw IqvException("Not possible while the engine waits for a handler");
}

void Session::BeginAnew() {
  save_jobs.clear();
  known_files.clear();
  // With a template, its pages may still be read from these streams.
  if (!document_->GetTemplateDocument()) kept_streams.clear();
  // The list nodes stay and just their references are emptied, so a pointer to a node remains
  // valid and finds null.
  for (qvRef<qvObject>& object : kept_objects)
    object.reset();
}

void Session::RefreshParent(qvRefreshEventReasons reason) {
  document_->RefreshContainerEx(reason);
}

void Session::StoreSetting(const qvSettingKey& key, AttributeValue value) {
  // The result isn't tested: key must name an attribute that the document has.
  const ::Attribute& row = *document_->FindAttribute(key);
  row.Access.set(*document_, row, std::move(value));
}

bool Session::SetZoomFactor(int percent) {
  // An existing view applies the zoom itself; otherwise the number is checked here and stored.
  if (qvReportView* const shown = document_->ResolveView())
    return SUCCEEDED(shown->SetZoomFactor(percent));
  if (percent < qvReportView::least_zoom || percent > qvReportView::most_zoom) return false;
  StoreSetting(u"ZoomFactor", percent);
  return true;
}

void Session::CheckState(IqvReportState state) const {
  const qvPDFDocument& pdf = document_->Pdf();
  if ((state == IqvReportState::qvReportStateDesign && !pdf.Permits(PDFPermission::Modify)) ||
      (state == IqvReportState::qvReportStateAnnotate && !pdf.Permits(PDFPermission::Annotate))) {
    throw IqvException(IqvException::AccessDenied);
  }
}

bool Session::ActivateObject(qvPDFObject& object) {
  if (!document_->ResolveView()) return false;
  document_->DisactivateAllObjects();
  object.EnsureVisible();
  const bool is_open = SUCCEEDED(object.Activate(true));
  // Needed even if activation failed, because the other objects have been deactivated by then.
  RefreshParent();
  return is_open;
}

bool Session::DoCommandTool(IqvCommandTool command) {
  // The panel gets the command first. If its handler calls DoCommandTool again, command_result_ is
  // set, so that inner call goes straight to the engine and notes its result. The outer call then
  // returns this result instead of carrying out the command twice. A failed handler also keeps the
  // engine from acting.
  if (panel && !command_result_) {
    std::optional<bool> result;
    command_result_ = &result;
    const bool is_taken = panel->OfferCommand(command);
    command_result_ = nullptr;
    if (result || is_taken || Call::HasFailed()) return result.value_or(is_taken);
  }
  const bool is_done = SUCCEEDED(document_->DoCommandTool(command));
  if (command_result_) *command_result_ = is_done;
  return is_done;
}

void Session::DropWindow(qvWindow& window) {
  // The window must be one of windows_, as the result of the search isn't tested. Ownership moves
  // to dropped_windows_, which keeps the reference valid for DestroyWindow and until the outermost
  // call ends.
  const auto kept =
      std::ranges::find_if(windows_, [&](const auto& one) { return one.get() == &window; });
  dropped_windows_.push_back(std::move(*kept));
  windows_.erase(kept);
  window.DestroyWindow();
}

}  // namespace Varkel::Folvane::Inside

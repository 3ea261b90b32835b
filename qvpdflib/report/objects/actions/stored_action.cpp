/*
 * Keeps one action of a page's or document's dictionary as a shared reference: Read fills it from
 * the file on the first call, and Write hands back only a different action.
 */
#include "report/objects/actions/stored_action.h"

#include "report/model/factory.h"
#include "report/objects/actions/action.h"

qvSharedReference& qvStoredAction::Read(qvReportDoc* document,
                                        const std::function<qvRef<qvPDFAction>()>& read) {
  if (std::exchange(is_read_, true)) return reference_;
  in_file_ = qvAction::CreateFromPDFAction(read().get(), document);
  if (in_file_) reference_ = {in_file_, in_file_->GetSharedName()};
  return reference_;
}

void qvStoredAction::Write(qvObject& user, const std::function<void(qvRef<qvPDFAction>)>& write) {
  qvAction* const action = qvFindAction(user, reference_);
  const bool is_unknown = !action && !reference_.name.empty();
  // A name that finds no action leaves the file's own in place. Without an earlier Read both sides
  // are null, so nothing is written.
  if (is_unknown || in_file_ == action) return;
  in_file_ = qvRef<qvObject>(action);
  write(action ? action->CreatePDFAction() : nullptr);
}

qvAction* qvFindAction(qvObject& user, qvSharedReference& reference) {
  qvResolve(user, reference);
  return dynamic_cast<qvAction*>(reference.object.get());
}

// What an object does when something happens to it: an action of the file, with all that follow
// it, kept as it is. The document carries it out.
#pragma once

#include "core/vocabulary.h"
#include "pdf/document/actions.h"
#include "report/model/object.h"

class qvAction : public qvObject {
 public:
  using Categories = Varkel::Folvane::IqvActionCategoriesConstants;

  qvAction(qvReportDoc* document, qvRef<qvPDFAction> action);

  const qvRef<qvPDFAction>& GetPDFAction() const { return action_; }
  bool IsJavaScript() const { return action_->S == "JavaScript"; }
  // Not while the document is designed, and only what the document allows.
  bool CanRun(qvPDFAction& action) const;
  // For an object and an event, whose names scripts get. False when anything in the chain was
  // refused or failed.
  bool Run(qvObject* target, const char* event);

  std::string_view GetTypeName() const override { return "action"; }

 private:
  qvRef<qvPDFAction> action_;
  int running_ = 0;
};

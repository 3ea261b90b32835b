#include "report/objects/action.h"

#include "report/document/enginestate.h"
#include "report/document/reportdoc.h"

namespace {

using enum Varkel::Folvane::IqvActionCategoriesConstants;

// An action may change a value whose own action runs this one again.
constexpr int most_nested_runs = 10;

struct Kind {
  std::string_view name;
  ObjectTypeConstants type;
  qvAction::Categories category;
};
constexpr Kind kinds[] = {
    {"GoTo", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"GoToR", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"GoToE", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"Launch", qvObjectTypeActionLaunch, qvActionCategoryLaunch},
    {"Thread", qvObjectTypeActionThread, qvActionCategoryThread},
    {"URI", qvObjectTypeActionURI, qvActionCategoryURI},
    {"Hide", qvObjectTypeActionHide, qvActionCategoryShowHide},
    {"SetOCGState", qvObjectTypeActionOCGState, qvActionCategoryOCGState},
    {"JavaScript", qvObjectTypeActionJavaScript, qvActionCategoryJavaScript},
    {"SubmitForm", qvObjectTypeActionForm, qvActionCategoryForm},
    {"ResetForm", qvObjectTypeActionForm, qvActionCategoryForm},
    {"ImportData", qvObjectTypeActionForm, qvActionCategoryForm},
};
constexpr Kind other_kind{{}, qvObjectTypeUnknown, qvActionCategoryNone};

const Kind& KindOf(const qvPDFAction& action) {
  for (const Kind& kind : kinds) {
    if (action.S == kind.name) return kind;
  }
  return other_kind;
}

}  // namespace

qvAction::qvAction(qvReportDoc* document, qvRef<qvPDFAction> action)
    : qvObject(KindOf(*action).type, document), action_(std::move(action)) {}

bool qvAction::CanRun(qvPDFAction& action) const {
  const qvReportDoc* const document = GetDocument();
  if (!document || document->GetReportState() == qvReportDoc::ReportState::qvReportStateDesign) {
    return false;
  }
  const Categories category = KindOf(action).category;
  if (category == qvActionCategoryJavaScript && !qvEngineState().allow_javascript) return false;
  return Has(document->GetAllowedActions(), category);
}

bool qvAction::Run(qvObject* target, const char* event) {
  if (running_ >= most_nested_runs) return false;
  const qvRef<qvAction> alive(this);
  ++running_;
  bool done = true;
  for (qvPDFAction* const action : action_->GetChain()) {
    qvReportDoc* const document = GetDocument();
    if (!document || !CanRun(*action)) {
      done = false;
      break;
    }
    const qvRef<qvPDFAction> held(action);
    const auto* const script = dynamic_cast<qvPDFActionJavascript*>(action);
    done &= script ? document->topDocument().ExecuteScript(script->GetScript(), target, event)
                   : document->topDocument().PerformAction(*action, target);
  }
  --running_;
  return done;
}

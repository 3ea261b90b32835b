#include "javascript/bindings/js_aware_report_doc.h"

#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/script_context.h"
#include "javascript/bindings/script_events.h"
#include "report/document/engine_state.h"
#include "report/fields/field.h"

namespace {

// By which the console knows whose script it was.
std::string GetScriptName(qvObject* target, const char* event) {
  const bool has_name = target && !target->GetName().IsEmpty();
  return has_name ? target->GetName().ToUTF8() + ", " + event : event;
}

bool AllowsScripts(const qvReportDoc& document) {
  constexpr auto scripts = qvReportDoc::ActionCategories::qvActionCategoryJavaScript;
  return qvEngineState().allow_javascript &&
         (static_cast<int>(document.GetAllowedActions()) & static_cast<int>(scripts)) != 0 &&
         document.GetReportState() != qvReportDoc::ReportState::qvReportStateDesign;
}

}  // namespace

jsAwareReportDoc::~jsAwareReportDoc() = default;

std::shared_ptr<JSScriptContext> jsAwareReportDoc::EnsureScriptEnvironment() {
  if (!scripts_) scripts_ = std::make_shared<JSScriptContext>(*this);
  return scripts_;
}

void jsAwareReportDoc::OnContentForgotten() {
  if (const auto former = std::exchange(scripts_, nullptr)) former->Close();
}

void jsAwareReportDoc::OnFormObjectDestroyed(qvPDFObject& object) {
  if (scripts_) scripts_->GetScriptObject().ForgetObject(&object);
}

bool jsAwareReportDoc::ExecuteScript(const qvString& source, qvObject* target, const char* event) {
  const qvRef<qvReportDoc> alive(this);
  return EnsureScriptEnvironment()->Run(
      {.source = source.ToUTF8(),
       .event_name = event,
       .owner = [&] { return GetScriptName(target, event); },
       .make_event =
           [&](JSLocalRoots& roots) { return JSCreateObjectEvent(target, event, roots); }});
}

bool jsAwareReportDoc::ExecuteFieldScript(const qvString& source, qvFieldEvent& event) {
  const qvRef<qvReportDoc> alive(this);
  return EnsureScriptEnvironment()->Run(
      {.source = source.ToUTF8(),
       .event_name = event.GetName(),
       .owner = [&] { return GetScriptName(event.target, event.GetName()); },
       .make_event = [&](JSLocalRoots& roots) { return JSCreateFieldEvent(event, roots); },
       .read_event = [&](JSObject& shown,
                         JSLocalRoots& roots) { JSReadFieldEvent(shown, event, roots); }});
}

std::int64_t jsAwareReportDoc::RunTimers() {
  if (!scripts_ || !AllowsScripts(*this)) return -1;
  const qvRef<qvReportDoc> alive(this);
  return std::shared_ptr(scripts_)->RunTimers();
}

// ---- Limits ----

void jsAwareReportDoc::BeginHostCall() {
  if (scripts_) scripts_->GetAllowance().Renew();
}

bool jsAwareReportDoc::HaveScriptsRun() const {
  return scripts_ && scripts_->GetAllowance().IsBegun();
}

bool jsAwareReportDoc::HasRunOutOfTime() const {
  return scripts_ && scripts_->HasRunOutOfTime();
}

jsAwareReportDoc::HostTurn::HostTurn(jsAwareReportDoc& document) : lock_(document) {
  if (!document.scripts_ || !document.scripts_->GetAllowance().IsClockRunning()) return;
  waiting_ = document.scripts_;
  waiting_->GetAllowance().StopClock();
}

jsAwareReportDoc::HostTurn::~HostTurn() {
  if (waiting_) waiting_->GetAllowance().StartClock();
}

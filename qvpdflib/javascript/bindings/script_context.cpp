#include "javascript/bindings/script_context.h"

#include <algorithm>

#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/library/library_state.h"
#include "platform/text.h"
#include "report/document/report_doc.h"

namespace {

constexpr int deepest_script = 64;
constexpr int deepest_page_turn = 8;

// One more level for as long as it lives.
class CountedLevel {
 public:
  explicit CountedLevel(int& count) : count_(++count) {}
  ~CountedLevel() { --count_; }
  CountedLevel(const CountedLevel&) = delete;
  CountedLevel& operator=(const CountedLevel&) = delete;

 private:
  int& count_;
};

}  // namespace

// While it lives, script code runs and the clock with it.
class JSScriptContext::Running {
 public:
  explicit Running(JSScriptContext& context)
      : context_(context),
        level_(context.depth_),
        starts_clock_(!context.allowance_.IsClockRunning()) {
    context_.allowance_.Begin(*context_.document_);
    if (starts_clock_) context_.allowance_.StartClock();
  }
  ~Running() {
    if (starts_clock_) context_.allowance_.StopClock();
    context_.has_run_out_of_time_ |= context_.allowance_.IsTimeOver();
  }

 private:
  JSScriptContext& context_;
  CountedLevel level_;
  bool starts_clock_;
};

JSScriptContext::JSScriptContext(qvReportDoc& document)
    : document_(&document), allowance_(document), heap_(nullptr, &allowance_.GetLimits()) {
  JSLocalRoots roots(heap_);
  script_object_ = roots.Make<JSPdfDocument>(*this);
  heap_.SetGlobalScopeObject(script_object_);
}

JSScriptContext& JSScriptContext::Of(JSLocalRoots& roots) {
  return static_cast<JSPdfDocument*>(roots.Heap().GetGlobalScopeObject())->GetContext();
}

void JSScriptContext::Close() {
  if (refresh_of_host_) document_->GetContainer()->SetAutoRefresh(*refresh_of_host_);
  document_ = nullptr;
}

// ---- Running ----

bool JSScriptContext::Run(Script script) {
  // The console has heard of it from the script that was running.
  if (allowance_.IsBegun() && allowance_.IsTimeOver()) return false;
  const Running running(*this);
  const std::optional<JSScriptFailure> failure =
      depth_ > deepest_script ? JSScriptFailure{"too much recursion", {}} : RunWithEvent(script);
  if (failure) Report(script.owner(), *failure);
  if (depth_ == 1) heap_.CollectInTime();
  return !failure;
}

std::optional<JSScriptFailure> JSScriptContext::RunWithEvent(Script& script) {
  std::optional<JSScriptFailure> failure;
  const std::optional<JSScriptFailure> around = JSRunGuarded(heap_, [&](JSLocalRoots& roots) {
    const JSName name = heap_.Name("event");
    roots.Protect(name.String());
    const JSValue outer = script_object_->Get(name, roots);
    JSObject* const event = script.make_event(roots);
    script_object_->Put(name, event, roots);
    failure = JSRunScript(heap_, std::move(script.source), script.event_name);
    script_object_->Put(name, outer, roots);
    if (outer.IsUndefined()) script_object_->Delete(name);
    if (!failure && script.read_event) script.read_event(*event, roots);
  });
  return failure ? failure : around;
}

std::int64_t JSScriptContext::RunTimers() {
  constexpr std::int64_t try_again = 100;
  const std::int64_t wait = JSLibrary(heap_)->timers.UntilNext();
  if (wait != 0) return wait;
  // A handler that shows a dialog may ask, in the middle of the engine's work.
  if (depth_ > 0 || document_->ArePagesLocked()) return try_again;
  const Running running(*this);
  const std::int64_t next =
      JSRunTimers(heap_, [this](const JSScriptFailure& failure) { Report("Timer", failure); });
  return document_ ? next : -1;
}

// ---- For natives ----

void JSScriptContext::Report(const std::string& owner, const JSScriptFailure& failure) {
  PrintLine(WideToUTF8(UTF8ToWide(owner + ": " + failure.Describe())));
}

// The host hears of them when the call ends, so they add up until then.
void JSScriptContext::PrintLine(const std::string& text) {
  constexpr std::size_t cost_of_line = 1024;
  if (document_ && allowance_.TakeMemory(cost_of_line + text.size()))
    document_->GetContainer()->Fire_JSConsolePrintLn(text);
}

void JSScriptContext::GoToPage(std::size_t index, JSLocalRoots& roots) {
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  const CountedLevel level(page_turns_);
  if (page_turns_ > deepest_page_turn)
    JSThrowError(JSErrorKind::RangeError, "too much recursion", roots);
  document->SetCurrentPage(index);
}

void JSScriptContext::SetDelay(bool delay) {
  if (!refresh_of_host_) refresh_of_host_ = document_->GetContainer()->GetAutoRefresh();
  document_->GetContainer()->SetAutoRefresh(!delay);
  if (!delay) document_->RefreshContainerEx(qvReportDoc::Reason::qvRefreshReasonUnknown);
}

qvRef<qvReportDoc> JSNeedDocument(JSLocalRoots& roots) {
  JSScriptContext& context = JSScriptContext::Of(roots);
  if (context.GetAllowance().IsTimeOver()) throw JSInterrupted();
  if (!context.GetDocument()) JSThrowPdfError(JSPdfErrorKind::DeadObject, roots);
  return qvRef<qvReportDoc>(context.GetDocument());
}

qvRef<qvReportDoc> JSNeedDocumentToAsk(JSLocalRoots& roots) {
  JSScriptContext::Of(roots).GetAllowance().CountQuestion();
  return JSNeedDocument(roots);
}

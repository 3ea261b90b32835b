#include "managed/inside/container.h"
#include "managed/inside/panel_core.h"
#include "report/document/showing/report_view.h"

#include <algorithm>

#include "managed/inside/link.h"
#include "managed/inside/session.h"

namespace Varkel::Folvane::Inside {

namespace {

IqvEventArgs AboutPage(int number) {
  IqvEventArgs arguments;
  arguments.value = number;
  return arguments;
}

IqvKeyboardEventArgs AboutKey(int key, std::int64_t details) {
  return {{}, key, static_cast<int>(details)};
}

}  // namespace

// ---- Raising ---------------------------------------------------------------------------

template <class Handler, class Arguments>
int qvControlContainerManaged::Raise(const IqvEvent<Handler>& event, Arguments& arguments,
                                     int preset) {
  int answer = preset;
  // Handlers may add and remove handlers, themselves too.
  for (const auto& [id, handler] : decltype(event.handlers_)(event.handlers_)) {
    if (!sender_ || !event.handlers_.contains(id)) continue;
    try {
      if constexpr (std::is_void_v<typename Handler::result_type>) {
        (*handler)(sender_, arguments);
      } else if (const int given = (*handler)(sender_, arguments);
                 answer == preset && given != IqvNoAnswer) {
        answer = given;
      }
    } catch (...) {
      Call::Fail(std::current_exception());
      return 0;
    }
  }
  return answer;
}

template <class Handler, class Arguments>
int qvControlContainerManaged::Ask(const IqvEvent<Handler>& event, Arguments&& arguments,
                                   int preset) {
  if (Call::HasFailed()) return 0;
  const jsAwareReportDoc::HostTurn turn(session_.Document());
  const qvUndoManager::HostTurn own_changes(session_.UndoManager());
  ++questions_;
  const int answer = Raise(event, arguments, preset);
  --questions_;
  return answer;
}

template <class Handler, class Arguments>
void qvControlContainerManaged::Tell(const IqvEvent<Handler>& event, Arguments arguments) {
  if (event.handlers_.empty()) return;
  const void* const plain = std::is_same_v<Arguments, EventArgs> ? &event : nullptr;
  if (plain && std::ranges::find(news_, plain, &News::plain_event) != news_.end()) return;
  Queue({plain, [this, &event, arguments]() mutable { Raise(event, arguments, 1); }});
}

void qvControlContainerManaged::Queue(News news) {
  news_.push_back(std::move(news));
  if (!session_.IsAtWork()) DeliverNews();
}

void qvControlContainerManaged::TellLater(std::function<void()> handler) {
  Queue({nullptr, [this, handler = std::move(handler)] {
           if (sender_) CallHost(handler);
         }});
}

void qvControlContainerManaged::DeliverNews() {
  while (!news_.empty()) {
    const News next = std::move(news_.front());
    news_.pop_front();
    next.raise();
  }
}

template <class Arguments>
Arguments qvControlContainerManaged::About(qvObject* object, int x, int y) {
  Arguments arguments;
  arguments.qvObject = Link::Handle(session_, object);
  arguments.x = x;
  arguments.y = y;
  return arguments;
}

// ---- The document and its window -------------------------------------------------------

IqvWindowHooks* qvControlContainerManaged::GetWindowHooks() {
  if (session_.panel) return &session_.panel->Top().GetHooks();
  const auto* const window = dynamic_cast<qvWindow*>(session_.Document().ResolveView());
  return window ? &window->GetHooks() : nullptr;
}

void qvControlContainerManaged::SetBusy(bool busy) {
  const auto* const window = dynamic_cast<qvWindow*>(session_.Document().ResolveView());
  qvTopWindow* const top = session_.panel ? &session_.panel->Top()
                           : window       ? window->GetTop()
                                          : nullptr;
  if (top) top->ShowBusy(busy);
}

qvUndoManager* qvControlContainerManaged::GetUndoManager() {
  return &session_.UndoManager();
}

qvReportDoc* qvControlContainerManaged::GetReportDoc() {
  return &session_.Document();
}

qvReportView* qvControlContainerManaged::GetReportView() {
  return session_.Document().ResolveView();
}

int qvControlContainerManaged::ScrollWindow(int x, int y) {
  return Ask(events_.ScrollWindow, About(nullptr, x, y), 0);
}

void qvControlContainerManaged::SetZoomFactor(int percent) {
  session_.SetZoomFactor(percent);
}

void qvControlContainerManaged::SetRefreshEventReason(Reason reason, bool add) {
  session_.Document().SetRefreshEventReason(reason, add);
}

void qvControlContainerManaged::RefreshLowerRulers() {
  Tell(events_.RefreshLowerRulers, EventArgs());
}

void qvControlContainerManaged::Refresh() {
  if (events_.Refresh.handlers_.empty()) return;
  // The engine forgets the reason as soon as it has told it.
  const bool is_waiting = refresh_reason_.has_value();
  refresh_reason_ =
      refresh_reason_.value_or(Reason()) | session_.Document().GetRefreshEventReason();
  if (is_waiting) return;
  Queue({nullptr, [this] {
           SetRefreshEventReason(*std::exchange(refresh_reason_, {}), true);
           EventArgs nothing;
           Raise(events_.Refresh, nothing, 1);
           SetRefreshEventReason(Reason(), false);
         }});
}

void qvControlContainerManaged::AdjustScrollBars() {
  Ask(events_.AdjustScrollBars, EventArgs());
}

void qvControlContainerManaged::Fire_SelectedObjectChange() {
  Tell(events_.SelectedObjectChange, EventArgs());
}

// ---- Pages and objects -----------------------------------------------------------------

int qvControlContainerManaged::Fire_LoadPage(int page) {
  return Ask(events_.LoadPage, AboutPage(page));
}

int qvControlContainerManaged::Fire_SavePage(int page) {
  return Ask(events_.SavePage, AboutPage(page));
}

int qvControlContainerManaged::Fire_PrintPage(int page) {
  return Ask(events_.PrintPage, AboutPage(page));
}

bool qvControlContainerManaged::Fire_BeforeDelete() {
  return Ask(events_.BeforeDelete, EventArgs()) != 0;
}

bool qvControlContainerManaged::Fire_ActivateObject(qvPDFObject* object) {
  return !object || Ask(events_.ActivateObject, About(object)) == 1;
}

int qvControlContainerManaged::Fire_NewObject(qvPDFObject* object) {
  return object ? Ask(events_.NewObject, About(object)) : 1;
}

void qvControlContainerManaged::Fire_ObjectTextChange(qvPDFObject* object) {
  if (object) Tell(events_.ObjectTextChange, About(object));
}

void qvControlContainerManaged::Fire_ObjectAttributeChanged(qvObject* object,
                                                            const ::Attribute& attribute) {
  const IqvObject handle = Link::Handle(session_, object);
  Tell(events_.ObjectAttributeChanged,
       IqvObjectAttributeChangedEventArgs{{}, handle, Link::AttributeHandle(handle, &attribute)});
}

bool qvControlContainerManaged::Fire_EvaluateExpression(qvPDFObject* object,
                                                        std::string& expression) {
  if (!object) return true;
  auto arguments = About<IqvEventArgsEvaluateExpression>(object);
  arguments.expression = arguments.result = expression;
  if (Ask(events_.EvaluateExpression, arguments) != 0) return true;
  expression = arguments.result;
  return false;
}

bool qvControlContainerManaged::Fire_ProcessingProgress(qvPDFObject* object, std::int64_t steps,
                                                        std::int64_t done) {
  // Long work asks between its steps, and here it learns that a handler has thrown.
  if (!object) return !Call::HasFailed();
  auto arguments = About<IqvEventArgsProcessingProgress>(object);
  arguments.TotalSteps = steps;
  arguments.CurrentStep = done;
  return Ask(events_.ProcessingProgress, arguments) > 0;
}

bool qvControlContainerManaged::Fire_PDFAction(int kind, qvObject* object) {
  auto arguments = About<IqvEventArgsPDFAction>(object);
  arguments.actionType = kind;
  return Ask(events_.PDFAction, arguments) != 0;
}

void qvControlContainerManaged::Fire_ClickHyperlink(const std::string& name,
                                                    const std::string& link) {
  IqvEventArgs arguments;
  arguments.name = name;
  arguments.hyperlink = link;
  Ask(events_.ClickHyperlink, arguments);
}

// ---- Mouse and keyboard ----------------------------------------------------------------

bool qvControlContainerManaged::Fire_MouseDown(qvPDFObject* object, int x, int y) {
  return Ask(events_.MouseDown, About(object, x, y)) != 0;
}

void qvControlContainerManaged::Fire_MouseUp(qvPDFObject* object, int x, int y) {
  Ask(events_.MouseUp, About(object, x, y));
}

void qvControlContainerManaged::Fire_MouseMove(qvPDFObject* object, int x, int y) {
  Ask(events_.MouseMove, About(object, x, y));
}

bool qvControlContainerManaged::Fire_MouseRightButtonDown(qvPDFObject* object, int x, int y) {
  return Ask(events_.MouseRightButtonDown, About(object, x, y)) != 0;
}

bool qvControlContainerManaged::Fire_ContextSensitiveMenu() {
  return Ask(events_.ContextSensitiveMenu, EventArgs()) != 0;
}

bool qvControlContainerManaged::Fire_ContextSensitiveMenu2(qvPDFObject* object, int x, int y) {
  return Ask(events_.ContextSensitiveMenu2, About(object, x, y)) != 0;
}

bool qvControlContainerManaged::Fire_KeyDown(int key, std::int64_t details) {
  return Ask(events_.KeyDown, AboutKey(key, details)) != 0;
}

bool qvControlContainerManaged::Fire_KeyUp(int key, std::int64_t details) {
  return Ask(events_.KeyUp, AboutKey(key, details)) != 0;
}

// ---- Scripts ---------------------------------------------------------------------------

int qvControlContainerManaged::Fire_Alert(const std::string& message, int icon, int buttons,
                                          const std::string& title, int preset) {
  ++alerts_;
  return Ask(events_.Alert, IqvAlertEventArgs{{}, message, title, icon, buttons}, preset);
}

int qvControlContainerManaged::Fire_SendEmail(const Mail& mail, int preset) {
  return Ask(
      events_.SendEmail,
      IqvEmailEventArgs{{}, mail.ask_user, mail.to, mail.cc, mail.bcc, mail.subject, mail.message},
      preset);
}

int qvControlContainerManaged::Fire_ChooseFileDialog(const FileDialog& dialog, std::string& chosen,
                                                     int preset) {
  IqvChooseFileDialogEventArgs arguments{{},           dialog.folder, dialog.file_name,
                                         dialog.title, dialog.open,   {}};
  const int answer = Ask(events_.ChooseFileDialog, arguments, preset);
  if (answer != 0 && !arguments.resultFullFileName.empty()) chosen = arguments.resultFullFileName;
  return answer;
}

void qvControlContainerManaged::Fire_JSConsolePrintLn(const std::string& text) {
  Tell(events_.JSConsolePrintLn, IqvJSConsolePrintLnEventArgs{{}, text});
}

}  // namespace Varkel::Folvane::Inside

/*
 * Links the documents of a panel to the host's IqvPanel, in both directions. Join adds handlers to
 * the events of a session's container, and they look up host_ when an event comes, so they do
 * nothing for the host after ForgetHost. Work on the top window goes through RunPlain, which nests
 * it in a call of each session that is still alive. Hooks of the window travel the other way
 * through Ask, which answers a default value once the host is gone.
 */
#include "managed/inside/panel_core.h"

#include <algorithm>
#include <limits>

namespace Varkel::Folvane::Inside {

// ---- Documents -------------------------------------------------------------------------

void PanelCore::Serve(Session& session) {
  // A document with a second window here must not be listed twice, or RunTimers would run its
  // timers twice in one round. Entries of sessions that are gone leave in the same pass.
  std::erase_if(sessions_, [&](const std::weak_ptr<Session>& known) {
    return known.expired() || known.lock().get() == &session;
  });
  // Held weakly, because the session and its event handlers own this core: a strong pointer back
  // would be a cycle that keeps both alive.
  sessions_.push_back(session.weak_from_this());
}

template <class Handler, class Result, class Arguments>
void PanelCore::Join(IqvEvent<Handler>& event,
                     Result (IqvPanel::*handler)(IqvEventSender*, Arguments&)) {
  using Answer = typename Handler::result_type;
  // The handler shares ownership of the core, so host_ can be tested even when the event comes
  // after the panel is gone. A void member gives a value-initialised Answer with or without a
  // host; the other kind gives IqvNoAnswer when there is no host.
  event.Add([core = shared_from_this(), handler](IqvEventSender* sender, Arguments& arguments) {
    if constexpr (std::is_void_v<Result>) {
      if (core->host_) (core->host_->*handler)(sender, arguments);
      return Answer();
    } else {
      return core->host_ ? (core->host_->*handler)(sender, arguments) : IqvNoAnswer;
    }
  });
}

void PanelCore::Join(IqvEvent<OnRefreshDelegate>& event, void (IqvPanel::*handler)()) {
  event.Add([core = shared_from_this(), handler](IqvEventSender*, EventArgs&) {
    if (core->host_) (core->host_->*handler)();
  });
}

void PanelCore::Join(Session& session) {
  // Once this is set, WindowLink calls Serve for further windows of the document, which keeps the
  // handlers below from being added a second time.
  session.panel = shared_from_this();
  Serve(session);
  IqvEvents& events = session.Container().Events();
  // Refresh is joined twice: here with the member that takes no arguments, through the overload
  // for OnRefreshDelegate, and further down with FireRefreshHandler.
  Join(events.Refresh, &IqvPanel::Refresh);
  Join(events.RefreshLowerRulers, &IqvPanel::RefreshLowerRulers);
  Join(events.AdjustScrollBars, &IqvPanel::AdjustScrollBars);
  // ScrollWindow takes two numbers instead of sender and arguments, so neither overload of Join
  // fits and the arguments are unpacked here.
  events.ScrollWindow.Add([core = shared_from_this()](IqvEventSender*, IqvEventArgs& by) {
    return core->host_ ? core->host_->ScrollWindow(by.x, by.y) : IqvNoAnswer;
  });
  Join(events.Refresh, &IqvPanel::FireRefreshHandler);
  Join(events.SelectedObjectChange, &IqvPanel::FireSelectedObjectChange2Handler);
  Join(events.ObjectTextChange, &IqvPanel::FireObjectTextChangeHandler);
  Join(events.ObjectAttributeChanged, &IqvPanel::FireObjectAttributeChangedHandler);
  Join(events.JSConsolePrintLn, &IqvPanel::FireJSConsolePrintLnHandler);
  Join(events.LoadPage, &IqvPanel::FireLoadPageHandler);
  Join(events.SavePage, &IqvPanel::FireSavePageHandler);
  Join(events.PrintPage, &IqvPanel::FirePrintPageHandler);
  Join(events.ProcessingProgress, &IqvPanel::FireProcessingProgressHandler);
  Join(events.BeforeDelete, &IqvPanel::FireBeforeDeleteHandler);
  Join(events.NewObject, &IqvPanel::FireNewObjectHandler);
  Join(events.ActivateObject, &IqvPanel::FireActivateObjectHandler);
  Join(events.PDFAction, &IqvPanel::FirePDFActionHandler);
  Join(events.ClickHyperlink, &IqvPanel::FireClickHyperlinkHandler);
  Join(events.EvaluateExpression, &IqvPanel::FireEvaluateExpressionHandler);
  Join(events.Alert, &IqvPanel::FireAlertHandler);
  Join(events.SendEmail, &IqvPanel::FireSendEmailHandler);
  Join(events.ChooseFileDialog, &IqvPanel::FireChooseFileDialogHandler);
  Join(events.MouseDown, &IqvPanel::FireMouseDownHandler);
  Join(events.MouseUp, &IqvPanel::FireMouseUpHandler);
  Join(events.MouseMove, &IqvPanel::FireMouseMoveHandler);
  Join(events.MouseRightButtonDown, &IqvPanel::FireMouseRightButtonDownHandler);
  Join(events.ContextSensitiveMenu, &IqvPanel::FireContextSensitiveMenuHandler);
  Join(events.ContextSensitiveMenu2, &IqvPanel::FireContextSensitiveMenu2Handler);
  Join(events.KeyDown, &IqvPanel::FireKeyDownHandler);
  Join(events.KeyUp, &IqvPanel::FireKeyUpHandler);
}

// Recursion nests the calls: for sessions A and B, A.Run calls B.Run, which calls work. The span
// looks into the caller's vector, which has to stay until this returns.
void PanelCore::RunIn(std::span<const std::shared_ptr<Session>> sessions,
                      const std::function<void()>& work) {
  if (!sessions.empty()) return sessions.front()->Run([&] { RunIn(sessions.subspan(1), work); });
  work();
}

std::vector<std::shared_ptr<Session>> PanelCore::HoldSessions() const {
  std::vector<std::shared_ptr<Session>> sessions;
  for (const std::weak_ptr<Session>& known : sessions_) {
    if (std::shared_ptr<Session> session = known.lock()) sessions.push_back(std::move(session));
  }
  return sessions;
}

// The core and the sessions are held until the end, since work can reach a handler that disposes
// of the panel or closes a document.
void PanelCore::RunPlain(const std::function<void()>& work) {
  const std::shared_ptr<PanelCore> alive = shared_from_this();
  const std::vector<std::shared_ptr<Session>> sessions = HoldSessions();
  if (!sessions.empty()) return RunIn(sessions, work);
  // With no session to catch a failure, this does what Session::RunPlain does: an exception is
  // stored first and thrown again only after work has unwound.
  const Call call;
  try {
    work();
  } catch (...) {
    Call::FailWithCaught();
  }
  call.ThrowFailure();
}

// Runs the timers of the documents, then those of the top window, and answers the shortest wait. A
// wait of -1 means that nothing is due and must go before the minimum is taken: 40, -1 and 15 give
// 15, where -1 would have won otherwise.
int PanelCore::RunTimers() {
  std::vector<std::int64_t> waits;
  for (const std::shared_ptr<Session>& session : HoldSessions())
    waits.push_back(session->Document().RunTimers());
  top_.GetTimers().Run();
  waits.push_back(top_.GetTimers().UntilNext());
  std::erase(waits, -1);
  if (waits.empty()) return -1;
  // The waits have 64 bits. One of 3,000,000,000 is cut to 2,147,483,647 instead of turning
  // negative in the cast.
  constexpr std::int64_t longest = std::numeric_limits<int>::max();
  return static_cast<int>(std::min(std::ranges::min(waits), longest));
}

// ---- Hooks -----------------------------------------------------------------------------

template <class Hook>
auto PanelCore::Ask(Hook hook) {
  // The default comes from the hook's own return type, without calling it: 0, false or an empty
  // optional, and nothing for a void hook.
  if (!host_) return decltype(hook())();
  return CallHost(hook);
}

// Without a host the answer is false, so Session::DoCommandTool goes on to have the document carry
// out the command.
bool PanelCore::OfferCommand(IqvCommandTool command) {
  return Ask([&] { return host_->DoCommandTool(command); }) != 0;
}

void PanelCore::RequestPaint() {
  Ask([&] { return host_->RequestPaint(); });
}
void PanelCore::ShowCursor(IqvCursor cursor) {
  Ask([&] { return host_->ShowCursor(cursor); });
}
void PanelCore::ShowToolTip(const std::string& text) {
  Ask([&] { return host_->ShowToolTip(text); });
}
void PanelCore::Beep() {
  Ask([&] { return host_->Beep(); });
}
int PanelCore::ShowMenu(const std::vector<IqvMenuItem>& items, int x, int y) {
  return Ask([&] { return host_->ShowMenu(items, x, y); });
}
void PanelCore::ShowMessage(const std::string& text, const std::string& caption) {
  Ask([&] { return host_->ShowMessage(text, caption); });
}
bool PanelCore::ChooseFont(IqvFontChoice& font) {
  return Ask([&] { return host_->ChooseFont(font); });
}
bool PanelCore::ChooseFile(IqvFileChoice& file) {
  return Ask([&] { return host_->ChooseFile(file); });
}
bool PanelCore::ChoosePrint(IqvPrintChoice& choice) {
  return Ask([&] { return host_->ChoosePrint(choice); });
}
bool PanelCore::SetUpPrinter(IqvPrinterChoice& choice) {
  return Ask([&] { return host_->SetUpPrinter(choice); });
}
bool PanelCore::ChooseTrays(IqvTrayChoice& choice) {
  return Ask([&] { return host_->ChooseTrays(choice); });
}
bool PanelCore::ShowFindDialog(bool with_replace) {
  return Ask([&] { return host_->ShowFindDialog(with_replace); });
}
void PanelCore::WriteClipboard(const IqvClipboardData& data) {
  Ask([&] { return host_->WriteClipboard(data); });
}
std::optional<std::string> PanelCore::ReadClipboard(const std::string& format) {
  return Ask([&] { return host_->ReadClipboard(format); });
}

}  // namespace Varkel::Folvane::Inside

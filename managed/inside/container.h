// The engine's road to a host: turns what the engine tells and asks into the events of a document.
// Questions are put at once. News waits until the engine has done its work, so that a handler
// never meets a document that is half changed. Nothing that a handler throws reaches the engine.
#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "managed/events.h"
#include "report/document/host/control_container.h"

namespace Varkel::Folvane::Inside {

class Session;

class qvControlContainerManaged final : public IqvControlContainer {
 public:
  explicit qvControlContainerManaged(Session& session) : session_(session) {}

  IqvEvents& Events() { return events_; }
  // Whom handlers are given; without one, nothing is raised.
  void SetSender(IqvEventSender* sender) { sender_ = sender; }
  // Is the engine waiting for the answer of a handler?
  bool IsAsking() const { return questions_ != 0; }
  // For news that no event of the document brings.
  void TellLater(std::function<void()> handler);
  // Raises what has waited.
  void DeliverNews();

  IqvWindowHooks* GetWindowHooks() override;
  qvUndoManager* GetUndoManager() override;
  qvReportDoc* GetReportDoc() override;
  qvReportView* GetReportView() override;
  void SetBusy(bool busy) override;
  bool GetAutoRefresh() override { return auto_refresh_; }
  void SetAutoRefresh(bool refresh) override { auto_refresh_ = refresh; }
  int ScrollWindow(int x, int y) override;
  void SetZoomFactor(int percent) override;
  void RefreshLowerRulers() override;
  void Refresh() override;
  void AdjustScrollBars() override;
  void SetRefreshEventReason(Reason reason, bool add) override;

  void Fire_Refresh() override { Refresh(); }
  void Fire_ClickHyperlink(const std::string& name, const std::string& link) override;
  bool Fire_BeforeDelete() override;
  bool Fire_ContextSensitiveMenu() override;
  bool Fire_ContextSensitiveMenu2(qvPDFObject* object, int x, int y) override;
  int Fire_SavePage(int page) override;
  int Fire_PrintPage(int page) override;
  void Fire_SelectedObjectChange() override;
  int Fire_LoadPage(int page) override;
  bool Fire_MouseDown(qvPDFObject* object, int x, int y) override;
  void Fire_MouseUp(qvPDFObject* object, int x, int y) override;
  void Fire_MouseMove(qvPDFObject* object, int x, int y) override;
  bool Fire_MouseRightButtonDown(qvPDFObject* object, int x, int y) override;
  bool Fire_ActivateObject(qvPDFObject* object) override;
  void Fire_ObjectTextChange(qvPDFObject* object) override;
  int Fire_NewObject(qvPDFObject* object) override;
  bool Fire_EvaluateExpression(qvPDFObject* object, std::string& expression) override;
  bool Fire_ProcessingProgress(qvPDFObject* object, std::int64_t steps, std::int64_t done) override;
  bool Fire_KeyDown(int key, std::int64_t details) override;
  bool Fire_KeyUp(int key, std::int64_t details) override;
  int Fire_Alert(const std::string& message, int icon, int buttons, const std::string& title,
                 int preset) override;
  int GetAlertCount() const override { return alerts_; }
  int Fire_SendEmail(const Mail& mail, int preset) override;
  int Fire_ChooseFileDialog(const FileDialog& dialog, std::string& chosen, int preset) override;
  void Fire_JSConsolePrintLn(const std::string& text) override;
  bool Fire_PDFAction(int kind, qvObject* object) override;
  void Fire_ObjectAttributeChanged(qvObject* object, const ::Attribute& attribute) override;

 private:
  struct News {
    const void* plain_event;  // of news without arguments, which is told once
    std::function<void()> raise;
  };

  template <class Handler, class Arguments>
  int Raise(const IqvEvent<Handler>& event, Arguments& arguments, int preset);
  template <class Handler, class Arguments>
  int Ask(const IqvEvent<Handler>& event, Arguments&& arguments, int preset = 1);
  template <class Handler, class Arguments>
  void Tell(const IqvEvent<Handler>& event, Arguments arguments);
  void Queue(News news);
  template <class Arguments = IqvEventArgs>
  Arguments About(qvObject* object, int x = 0, int y = 0);

  Session& session_;  // owns the container
  IqvEventSender* sender_ = nullptr;
  IqvEvents events_;
  std::deque<News> news_;
  std::optional<Reason> refresh_reason_;  // of the refresh that is among them
  int questions_ = 0;
  int alerts_ = 0;
  bool auto_refresh_ = true;
};

}  // namespace Varkel::Folvane::Inside

// All that stands behind an IqvPanel: its top window, and the way from there to the host. Documents
// and windows hold it, so it outlives the panel; it answers nothing then. What a hook throws waits
// until the engine is done.
#pragma once

#include "managed/inside/session.h"
#include "managed/panel.h"
#include "platform/window.h"

namespace Varkel::Folvane::Inside {

class PanelCore final : public std::enable_shared_from_this<PanelCore>, private IqvWindowHooks {
 public:
  explicit PanelCore(IqvPanel& host) : host_(&host) {}
  static const std::shared_ptr<PanelCore>& Of(const IqvPanel& panel) { return panel.core_; }
  void ForgetHost() { host_ = nullptr; }

  qvTopWindow& Top() { return top_; }
  // The document has a window here, so every event of the panel is a call into it.
  void Serve(Session& session);
  // Also: the panel's handlers hear its events.
  void Join(Session& session);
  bool OfferCommand(IqvCommandTool command);
  // Inside of Run. Answers the milliseconds until the next one, or -1.
  int RunTimers();

  // Runs work(top window) as a call of all those documents: see Session::Run.
  template <class Work>
  auto Run(Work work) {
    decltype(work(top_)) result{};
    RunPlain([&] { result = work(top_); });
    return result;
  }

 private:
  std::vector<std::shared_ptr<Session>> HoldSessions() const;
  void RunPlain(const std::function<void()>& work);
  static void RunIn(std::span<const std::shared_ptr<Session>> sessions,
                    const std::function<void()>& work);
  template <class Handler, class Result, class Arguments>
  void Join(IqvEvent<Handler>& event, Result (IqvPanel::*handler)(IqvEventSender*, Arguments&));
  void Join(IqvEvent<OnRefreshDelegate>& event, void (IqvPanel::*handler)());
  template <class Hook>
  auto Ask(Hook hook);

  void RequestPaint() override;
  void ShowCursor(IqvCursor cursor) override;
  void ShowToolTip(const std::string& text) override;
  void Beep() override;
  int ShowMenu(const std::vector<IqvMenuItem>& items, int x, int y) override;
  void ShowMessage(const std::string& text, const std::string& caption) override;
  bool ChooseFont(IqvFontChoice& font) override;
  bool ChooseFile(IqvFileChoice& file) override;
  bool ChoosePrint(IqvPrintChoice& choice) override;
  bool SetUpPrinter(IqvPrinterChoice& choice) override;
  bool ChooseTrays(IqvTrayChoice& choice) override;
  bool ShowFindDialog(bool with_replace) override;
  void WriteClipboard(const IqvClipboardData& data) override;
  std::optional<std::string> ReadClipboard(const std::string& format) override;

  IqvPanel* host_;
  qvTopWindow top_{*this};
  std::vector<std::weak_ptr<Session>> sessions_;
};

}  // namespace Varkel::Folvane::Inside

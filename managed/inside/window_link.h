// What a view or a bar of the host API holds: the way to its window, which its document owns. Once
// that is closed, members do nothing and answer 0.
#pragma once

#include "managed/inside/link.h"
#include "managed/inside/panel_core.h"

namespace Varkel::Folvane::Inside {

// Sizes below 0 count as 0.
qvRect RectOfSize(int x, int y, int width, int height);

class WindowLink {
 public:
  // make(document) gives the window. Throws IqvException for a document that is closed.
  using Make = std::function<std::shared_ptr<qvWindow>(qvReportDoc&)>;
  WindowLink(const IqvPanel& panel, const IqvDocument& document, const Make& make)
      : WindowLink(PanelCore::Of(panel), document, make) {}
  WindowLink(std::shared_ptr<PanelCore> panel, const IqvDocument& document, const Make& make);
  ~WindowLink();
  WindowLink(const WindowLink&) = delete;
  WindowLink& operator=(const WindowLink&) = delete;

  // Both are null once the document is closed. The maker sees to it that the window is a Window.
  std::shared_ptr<Session> FindSession() const;
  template <class Window>
  Window* Find() const {
    return FindSession() ? static_cast<Window*>(window_) : nullptr;
  }
  // Runs work(window) as a call of the document. A handler may dispose of the link meanwhile.
  template <class Window, class Work>
  auto With(Work work) const {
    using Result = decltype(work(std::declval<Window&>()));
    const std::shared_ptr<Session> session = FindSession();
    if (!session) return Result();
    return session->Run([&, window = static_cast<Window*>(window_)] { return work(*window); });
  }

  // In the panel, above the windows that are there.
  void Create(const IqvRectangle& rect) const;
  void MoveWindow(int x, int y, int width, int height) const;
  void SetFocus() const;

 private:
  std::weak_ptr<Session> session_;
  std::shared_ptr<PanelCore> panel_;
  qvWindow* window_ = nullptr;
};

}  // namespace Varkel::Folvane::Inside

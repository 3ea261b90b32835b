/*
 * Ties a view or bar of the host to a window that its document's session owns. The constructor
 * makes the window and hands it over, the members reach it through With, and the destructor has
 * the session drop it.
 */
#include "managed/inside/window_link.h"

namespace Varkel::Folvane::Inside {

qvRect RectOfSize(int x, int y, int width, int height) {
  // Added in 64 bits and capped: 2,147,483,000 plus 1,000 gives 2,147,483,647 instead of
  // overflowing.
  const auto sum = [](std::int64_t place, int size) {
    return static_cast<int>(std::min<std::int64_t>(place + std::max(size, 0), INT32_MAX));
  };
  return {x, y, sum(x, width), sum(y, height)};
}

WindowLink::WindowLink(std::shared_ptr<PanelCore> panel, const IqvDocument& document,
                       const Make& make)
    : panel_(std::move(panel)) {
  WithDocument(document, [&](qvReportDoc& shown, Session& session) {
    session_ = session.weak_from_this();
    // The session's events stay with the first panel it joined; any later window just has its
    // panel list the session.
    session.panel ? panel_->Serve(session) : panel_->Join(session);
    std::shared_ptr<qvWindow> window = make(shown);
    window_ = window.get();
    session.KeepWindow(std::move(window));
  });
}

WindowLink::~WindowLink() {
  // Locked directly, since FindSession gives null once the owner is gone, while a running call may
  // still keep the session and its window.
  const std::shared_ptr<Session> session = session_.lock();
  try {
    if (session) session->Run([&] { session->DropWindow(*window_); });
  } catch (...) {  // of a handler; a destructor has nobody to hand it to
  }
}

std::shared_ptr<Session> WindowLink::FindSession() const {
  const std::shared_ptr<Session> session = session_.lock();
  return session && session->Owner() ? session : nullptr;
}

void WindowLink::Create(const IqvRectangle& rect) const {
  // The panel is copied into the lambda because a handler may dispose of this link, and panel_
  // with it, during the call.
  With<qvWindow>([&, panel = panel_](qvWindow& window) {
    window.Create(panel->Top(), {rect.left, rect.top, rect.right, rect.bottom});
  });
}

void WindowLink::MoveWindow(int x, int y, int width, int height) const {
  With<qvWindow>([&](qvWindow& window) { window.MoveWindow(RectOfSize(x, y, width, height)); });
}

void WindowLink::SetFocus() const {
  With<qvWindow>([](qvWindow& window) { window.SetFocus(); });
}

}  // namespace Varkel::Folvane::Inside

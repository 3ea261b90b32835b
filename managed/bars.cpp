/*
 * Gives a host scroll bars and rulers as panels' child windows. Each constructor hands a
 * WindowLink a function that makes the engine's window and then calls Create; later calls reach
 * that window through link_, mostly as a lambda run by With. A scroll bar needs only a document,
 * whereas a ruler belongs to a report view and takes the document from it.
 */
#include "managed/bars.h"

#include "managed/inside/window_link.h"
#include "managed/report_view.h"
#include "view/window/report_view_wnd.h"

namespace Varkel::Folvane {

using Inside::WindowLink;

// ---- Scroll bars -----------------------------------------------------------------------

IqvScrollBar::IqvScrollBar(IqvPanel& parent, IqvDocument& document, Position position)
    : link_(std::make_unique<WindowLink>(parent, document, [&](qvReportDoc& shown) {
        // Position is captured by reference, so this function may run only while the constructor
        // does.
        return std::make_shared<qvScrollBar>(shown.GetContainer(), position);
      })) {
  link_->Create({});
}

// Defined here, where WindowLink is a complete type, as the unique_ptr needs in order to delete
// it.
IqvScrollBar::~IqvScrollBar() = default;

void IqvScrollBar::MoveWindow(int x, int y, int width, int height) {
  link_->MoveWindow(x, y, width, height);
}

int IqvScrollBar::GetExtent() const {
  return link_->With<qvScrollBar>([](qvScrollBar& bar) { return bar.GetExtent(); });
}

void IqvScrollBar::SetExtent(int extent) {
  link_->With<qvScrollBar>([&](qvScrollBar& bar) { bar.SetExtent(extent); });
}

int IqvScrollBar::GetPageSize() const {
  return link_->With<qvScrollBar>([](qvScrollBar& bar) { return bar.GetPageSize(); });
}

void IqvScrollBar::SetPageSize(int size) {
  link_->With<qvScrollBar>([&](qvScrollBar& bar) { bar.SetPageSize(size); });
}

int IqvScrollBar::GetPos() const {
  return link_->With<qvScrollBar>([](qvScrollBar& bar) { return bar.GetPos(); });
}

void IqvScrollBar::SetPos(int position) {
  link_->With<qvScrollBar>([&](qvScrollBar& bar) { bar.SetPos(position); });
}

void IqvScrollBar::OnScroll(IqvScrollCode code, int track_position) {
  link_->With<qvScrollBar>([&](qvScrollBar& bar) { bar.OnScroll(code, track_position); });
}

// ---- Rulers ----------------------------------------------------------------------------

IqvRulerBar::IqvRulerBar(IqvPanel& parent, IqvReportView& view, Position position) {
  // Has to come before the document is dereferenced for the link, which is why link_ is set in the
  // body and not in an initializer.
  if (!view.GetDocument()) throw IqvException(IqvException::InvalidObject);
  link_ = std::make_unique<WindowLink>(parent, *view.GetDocument(), [&](qvReportDoc&) {
    // The ruler is built on the view's own window, so that window must exist by now: the result of
    // Find is dereferenced.
    return std::make_shared<qvRulerBar>(*view.link_->Find<qvReportViewWnd>(), position);
  });
  link_->Create({});
}

IqvRulerBar::~IqvRulerBar() = default;

void IqvRulerBar::MoveWindow(int x, int y, int width, int height) {
  link_->MoveWindow(x, y, width, height);
}

void IqvRulerBar::RefreshSizingGrips() {
  link_->With<qvRulerBar>([](qvRulerBar& ruler) { ruler.Invalidate(); });
}

int IqvRulerBar::BackColor() const {
  const std::uint32_t color =
      link_->With<qvRulerBar>([](qvRulerBar& ruler) { return ruler.GetBackColor(); });
  // Takes the colour apart and drops the alpha byte: 0xFF1F5C4A becomes IqvColor(31, 92, 74).
  return IqvColor(color >> 16 & 255, color >> 8 & 255, color & 255);
}

void IqvRulerBar::SetBackColor(int color) {
  // The mask clears everything above the 24 bits of colour before the conversion to ARGB.
  link_->With<qvRulerBar>(
      [&](qvRulerBar& ruler) { ruler.SetBackColor(qvToARGB(color & 0xFFFFFF)); });
}

}  // namespace Varkel::Folvane

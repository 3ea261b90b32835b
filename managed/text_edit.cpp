/*
 * Places a text editor in a panel and links it to one object at a time. Create puts up an empty
 * editor that holds the rectangle, and SetObject lays a linked one over it. News from the linked
 * editor is queued on the session's container and reaches the host's handlers later, after checks
 * that owner and link are still the current ones.
 */
#include "managed/text_edit.h"

#include "managed/inside/window_link.h"
#include "view/editor/text_edit.h"

namespace Varkel::Folvane {

using namespace Inside;

// An editor works for one document, which owns it; below that lies an empty one, which keeps the
// place. Calls hold the parts, for a handler may dispose of the IqvTextEdit.
struct IqvTextEdit::Parts {
  // Null once the IqvTextEdit is gone or Create has run again; queued news then finds nobody to
  // tell.
  IqvTextEdit* owner = nullptr;
  // True while a change waits in the queue, so that further changes don't queue another call.
  bool has_news_of_change = false;
  std::shared_ptr<PanelCore> panel;
  qvTextEdit empty;
  std::shared_ptr<WindowLink> link;
};

IqvTextEdit::IqvTextEdit() = default;

IqvTextEdit::~IqvTextEdit() {
  if (parts_) parts_->owner = nullptr;
}

void IqvTextEdit::Create(IqvPanel& parent, const IqvRectangle& rect) {
  if (parts_) parts_->owner = nullptr;
  parts_ = std::make_shared<Parts>();
  parts_->owner = this;
  parts_->panel = PanelCore::Of(parent);
  parts_->empty.Create(parts_->panel->Top(), {rect.left, rect.top, rect.right, rect.bottom});
}

void IqvTextEdit::MoveWindow(int x, int y, int width, int height) {
  const std::shared_ptr<Parts> parts = parts_;
  if (!parts) return;
  // The empty editor moves along even when it is covered, because SetObject takes the rectangle
  // for the next link from it.
  parts->empty.MoveWindow(RectOfSize(x, y, width, height));
  if (const auto link = parts->link) link->MoveWindow(x, y, width, height);
}

void IqvTextEdit::SetFocus() {
  if (const auto link = parts_ ? parts_->link : nullptr) link->SetFocus();
}

bool IqvTextEdit::SetObject(IqvDocument& document, const IqvObject& object) {
  const std::shared_ptr<Parts> parts = parts_;
  if (!parts || !object.IsAlive() || object.GetDocument() != &document) return false;
  const auto link = std::make_shared<WindowLink>(
      parts->panel, document, [](qvReportDoc&) { return std::make_shared<qvTextEdit>(); });
  // From here on, news from the former link no longer matches and is dropped.
  parts->link = link;
  const qvRect& rect = parts->empty.GetRect();
  link->Create({rect.left, rect.top, rect.right, rect.bottom});
  // The document owns the editor. One that had another object before has nothing to tell any more.
  const auto tell = [known = std::weak_ptr(parts), sender = link.get(),
                     session = link->FindSession().get()](qvTextEdit::News news) {
    const bool is_change = news == qvTextEdit::News::Changed;
    const std::shared_ptr<Parts> told = known.lock();
    // Three changes before the queue is served lead to one on_change. Loss of focus is not merged
    // this way. The weak pointer keeps the editor's callback from holding the parts that hold its
    // link.
    if (!told || (is_change && std::exchange(told->has_news_of_change, true))) return;
    session->Container().TellLater([=] {
      const std::shared_ptr<Parts> now = known.lock();
      // The flag is cleared before the handler runs, so a change that the handler makes itself is
      // queued again.
      if (is_change && now) now->has_news_of_change = false;
      if (!now || !now->owner || now->link.get() != sender) return;
      // The handler is copied because it may dispose of the IqvTextEdit, which would destroy the
      // function while it runs.
      const std::function<void()> handler =
          is_change ? now->owner->on_change : now->owner->on_focus_lost;
      if (handler) handler();
    });
  };
  return link->With<qvTextEdit>([&](qvTextEdit& editor) {
    // The callback is set before the object, so news that arises while the object is taken in is
    // heard as well.
    editor.tell = tell;
    qvObject* const given = Link::FindObject(object);
    qvPDFObject* const drawn = given ? AsPageObject(*given) : nullptr;
    return drawn && editor.SetObject(*drawn);
  });
}

bool IqvTextEdit::UpdateObjectText() {
  const auto link = parts_ ? parts_->link : nullptr;
  return link &&
         link->With<qvTextEdit>([](qvTextEdit& editor) { return editor.UpdateObjectText(); });
}

IqvTextEdit::Range IqvTextEdit::Selection() const {
  const auto link = parts_ ? parts_->link : nullptr;
  // Without an object the range is 0 to 0, the same as a caret at the start.
  if (!link) return {};
  return link->With<qvTextEdit>([](qvTextEdit& editor) {
    const qvEditBuffer::Range range = editor.GetSelection();
    return Range{range.start, range.end};
  });
}

void IqvTextEdit::SetSelection(const Range& range) {
  if (const auto link = parts_ ? parts_->link : nullptr)
    link->With<qvTextEdit>([&](qvTextEdit& editor) { editor.Select({range.start, range.end}); });
}

}  // namespace Varkel::Folvane

#include "managed/text_edit.h"

#include "managed/inside/window_link.h"
#include "view/editor/text_edit.h"

namespace Varkel::Folvane {

using namespace Inside;

// An editor works for one document, which owns it; below that lies an empty one, which keeps the
// place. Calls hold the parts, for a handler may dispose of the IqvTextEdit.
struct IqvTextEdit::Parts {
  std::shared_ptr<PanelCore> panel;
  qvTextEdit empty;
  std::shared_ptr<WindowLink> link;
};

IqvTextEdit::IqvTextEdit() = default;

IqvTextEdit::~IqvTextEdit() = default;

void IqvTextEdit::Create(IqvPanel& parent, const IqvRectangle& rect) {
  parts_ = std::make_shared<Parts>();
  parts_->panel = PanelCore::Of(parent);
  parts_->empty.Create(parts_->panel->Top(), {rect.left, rect.top, rect.right, rect.bottom});
}

void IqvTextEdit::MoveWindow(int x, int y, int width, int height) {
  const std::shared_ptr<Parts> parts = parts_;
  if (!parts) return;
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
  parts->link = link;
  const qvRect& rect = parts->empty.GetRect();
  link->Create({rect.left, rect.top, rect.right, rect.bottom});
  return link->With<qvTextEdit>([&](qvTextEdit& editor) {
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

}  // namespace Varkel::Folvane

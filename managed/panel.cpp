#include "managed/panel.h"

#include "managed/inside/panel_core.h"
#include "platform/text.h"

namespace Varkel::Folvane {

IqvPanel::IqvPanel() : core_(std::make_shared<Inside::PanelCore>(*this)) {}

IqvPanel::~IqvPanel() {
  core_->ForgetHost();
}

// ---- Pixels ----------------------------------------------------------------------------

void IqvPanel::Resize(int width, int height) {
  core_->Run([&](qvTopWindow& top) {
    top.Resize(width, height);
    return true;
  });
}

std::vector<IqvRectangle> IqvPanel::Paint() {
  return core_->Run([](qvTopWindow& top) {
    std::vector<IqvRectangle> changed;
    for (const qvRect& rect : top.Paint())
      changed.push_back({rect.left, rect.top, rect.right, rect.bottom});
    return changed;
  });
}

IqvSurface IqvPanel::Surface() const {
  qvCanvas* const canvas = core_->Top().GetSurface();
  if (!canvas) return {};
  const auto count = static_cast<std::size_t>(canvas->Width()) * canvas->Height();
  return {{canvas->Row(0).data(), count}, canvas->Width()};
}

// ---- What the user does ----------------------------------------------------------------

bool IqvPanel::SendMouse(const IqvMouseEvent& event) {
  return core_->Run([&](qvTopWindow& top) { return top.SendMouse(event); });
}

bool IqvPanel::SendKeyDown(const IqvKeyEvent& event) {
  return core_->Run([&](qvTopWindow& top) { return top.SendKeyDown(event); });
}

bool IqvPanel::SendKeyUp(const IqvKeyEvent& event) {
  return core_->Run([&](qvTopWindow& top) { return top.SendKeyUp(event); });
}

bool IqvPanel::SendText(std::string_view text) {
  return core_->Run([wide = UTF8ToWide(text)](qvTopWindow& top) {
    bool is_taken = false;
    for (std::size_t next = 0; next < wide.size();)
      is_taken |= top.SendChar(NextCharacter(wide, next));
    return is_taken;
  });
}

bool IqvPanel::SendGesture(const IqvGestureEvent& event) {
  return core_->Run([&](qvTopWindow& top) { return top.SendGesture(event); });
}

bool IqvPanel::SendAppCommand(IqvAppCommand command) {
  return core_->Run([&](qvTopWindow& top) { return top.SendAppCommand(command); });
}

bool IqvPanel::SendFind(const IqvFindRequest& request) {
  return core_->Run([&](qvTopWindow& top) { return top.SendFind(request); });
}

int IqvPanel::RunTimers() {
  const std::shared_ptr<Inside::PanelCore> core = core_;  // a handler may destroy the panel
  return core->Run([&](qvTopWindow&) { return core->RunTimers(); });
}

}  // namespace Varkel::Folvane

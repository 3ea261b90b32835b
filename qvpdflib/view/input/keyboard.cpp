/*
 * Offers a key to the host first and then, unless the host stops it, to the method that handles
 * it; true means that the key is used up. Tab, Space and the arrows act differently while editing
 * and while reading. An arrow that is held down moves in growing steps and gathers its moves in
 * one undo level; OnKeyUp ends both, so it has to be called for the next press to start afresh.
 */
#include "view/input/keyboard.h"

#include "report/document/editing/undo_manager.h"
#include "report/fields/tab_order.h"
#include "view/commands/selection.h"
#include "view/input/activation.h"
#include "view/window/report_view_wnd.h"

using Varkel::Folvane::IqvKey;

bool qvViewKeyboard::OnKeyDown(const qvWindow::KeyEvent& event) {
  using enum Varkel::Folvane::IqvNavigateOption;
  qvReportDoc& document = view_.GetDocument();
  // A false from the host ends the key here, and it counts as handled.
  if (!document.GetContainer()->Fire_KeyDown(static_cast<int>(event.key), event.details))
    return true;
  switch (event.key) {
    case IqvKey::Tab:
      return OnTab(event.held.shift);
    case IqvKey::Escape:
      return OnEscape();
    case IqvKey::Space:
      return OnSpace();
    case IqvKey::PageUp:
    case IqvKey::PageDown:
      view_.Navigate(event.key == IqvKey::PageUp ? PAGE_UP : PAGE_DOWN);
      return true;
    case IqvKey::Home:
    case IqvKey::End:
      view_.Navigate(event.key == IqvKey::Home ? PAGE_HOME : PAGE_END);
      return true;
    case IqvKey::Left:
    case IqvKey::Right:
      return OnArrow({event.key == IqvKey::Left ? -1 : 1, 0}, event.held.control);
    case IqvKey::Up:
    case IqvKey::Down:
      return OnArrow({0, event.key == IqvKey::Up ? -1 : 1}, event.held.control);
    case IqvKey::Delete:
      return qvMayChangeSelection(document) && document.DeleteSelectedObjects();
    default:
      return OnZoomKey(event);
  }
}

bool qvViewKeyboard::OnKeyUp(const qvWindow::KeyEvent& event) {
  // The release of any key does this, not just that of an arrow.
  step_ = first_step;
  move_level_.reset();
  const bool goes_on =
      view_.GetDocument().GetContainer()->Fire_KeyUp(static_cast<int>(event.key), event.details);
  // Relies on the four arrows being neighbours among the key values, with Left the lowest and Down
  // the highest.
  return !goes_on || (event.key >= IqvKey::Left && event.key <= IqvKey::Down);
}

bool qvViewKeyboard::OnTab(bool backwards) {
  qvReportDoc& document = view_.GetDocument();
  const qvRef<qvPDFObject> next(qvNextTabObject(document, backwards));
  if (!next) return false;
  if (document.IsEditing()) {
    qvSelectOnly(document, *next);
    qvFollowSelectionInProperties(view_);
  } else {
    view_.ActivateObject(*next);
  }
  return true;
}

bool qvViewKeyboard::OnEscape() {
  qvViewMouse& mouse = view_.GetMouse();
  // With nothing to break off, the key is left to the caller.
  if (mouse.GetMode() == qvViewMouse::Mode::Select && !mouse.GetDrag()) return false;
  mouse.Reset();
  return true;
}

bool qvViewKeyboard::OnSpace() {
  qvReportDoc& document = view_.GetDocument();
  // Used up without effect, so that it clicks nothing while editing.
  if (document.IsEditing()) return true;
  const qvRef<qvPDFObject> active(document.GetActiveObject());
  if (!active) return false;
  active->EnsureVisible();
  qvClickObject(view_, *active);
  return true;
}

bool qvViewKeyboard::OnArrow(qvPoint direction, bool is_fine) {
  constexpr int growth = 10, longest = 1000;
  // The old value is used and the grown one kept: 20, 30, 40 and so on, reaching 1000 at the 99th
  // repeat. It grows even while the grid decides the step.
  const int own_step = std::exchange(step_, std::min(step_ + growth, longest));
  const int step = view_.GetGridStep() > 0 && !is_fine ? view_.GetGridStep() : own_step;
  const qvPoint by{direction.x * step, direction.y * step};
  qvReportDoc& document = view_.GetDocument();
  // What the editor has no use for mustn't take the page away from under it.
  const IqvTextEditor* const editor = view_.GetTextEditor();
  if (editor && editor->GetEditedObject()) return true;
  // Without a selection that may be changed, the arrows scroll, and turn the page at its end.
  if (!qvMayChangeSelection(document)) {
    view_.Scroll(by, qvReportView::AtEnd::TurnPage);
    return true;
  }
  // One level for all that a key does while it is held.
  qvUndoManager* const undo = document.GetUndoManager();
  qvUndoManager::RecordedChange as_a_whole(undo);
  // The counts differ after a release, or when something else was recorded in between; then a new
  // level begins. Three repeats of 20, 30 and 40 are thus undone as one move of 90.
  if (undo && move_level_ == undo->GetUndoLevels()) {
    as_a_whole.JoinNewestLevel();
  } else if (undo) {
    // Has to come before the move, while the objects are still at their old places.
    undo->RecordChange(document.GetSelectedObjects());
    move_level_ = undo->GetUndoLevels();
  }
  return qvMoveSelection(document, by);
}

bool qvViewKeyboard::OnZoomKey(const qvWindow::KeyEvent& event) {
  if (!event.held.control ||
      !view_.GetDocument().GetSetting(u"ZoomWithCtrlPlusMinusZero").ToInteger()) {
    return false;
  }
  const IqvKey key = event.key;
  int zoom = view_.GetZoomFactor();
  if (key == IqvKey::Plus || key == IqvKey::PadPlus) {
    zoom += view_.zoom_step;
  } else if (key == IqvKey::Minus || key == IqvKey::PadMinus) {
    zoom -= view_.zoom_step;
  } else if (key == IqvKey::Zero || key == IqvKey::PadZero) {
    // Zero fits the page instead of stepping from the present zoom.
    zoom = view_.ComputeFitZoom(Varkel::Folvane::IqvScaleType::qvScaleBoth);
  } else {
    return false;
  }
  view_.SetZoomFactor(zoom);
  return true;
}

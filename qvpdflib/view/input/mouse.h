// What the mouse does in a view: the mode that says what a press begins, the drag that is going on,
// and the cursor that shows both.
#pragma once

#include <memory>
#include <optional>

#include "platform/window.h"
#include "view/input/hit_test.h"

class qvDrag;
class qvReportViewWnd;

class qvViewMouse {
 public:
  using Event = qvWindow::MouseEvent;
  enum class Mode { Select = 1, Tool = 3, Pan = 7, ZoomGlass = 8 };

  explicit qvViewMouse(qvReportViewWnd& view) : view_(view) {}

  // Each of these gives up a drag that is going on.
  void SetMode(Mode mode);
  void SetActiveTool(ObjectTypeConstants tool);
  void Reset() { SetMode(Mode::Select); }
  Mode GetMode() const { return mode_; }
  ObjectTypeConstants GetActiveTool() const { return tool_; }

  void OnMouse(const Event& event);
  qvWindow::Cursor GetCursor(qvPoint point) const;
  qvDrag* GetDrag() const { return drag_.get(); }
  // Of the object that is dragged, or of the only selected one; twips of the current page.
  std::optional<qvRect> GetTrackedRect() const;

 private:
  void OnLeftDown(const Event& event);
  void OnMove(const Event& event);
  void OnLeftUp(const Event& event);
  void OnDoubleClick(const Event& event);
  void OnRightDown(const Event& event);
  void OnWheel(const Event& event);

  bool IsReading() const;
  bool FireMouseEvent(Event::Kind kind, qvPoint point);
  void SelectAtPoint(const qvViewHit& hit, bool adds);
  void BeginDragOfPress();
  void FollowDrag(qvPoint point, qvWindow::Modifiers held);
  void OfferButtonToDrag(const Event& event);
  void EndPress();

  qvReportViewWnd& view_;
  Mode mode_ = Mode::Select;
  ObjectTypeConstants tool_ = qvObjectTypeUnknown;
  std::optional<qvViewHit> press_;  // on an object, until the mouse has moved far enough for a drag
  qvPoint previous_;                // in the window
  std::shared_ptr<qvDrag> drag_;    // whoever calls it holds it too
};

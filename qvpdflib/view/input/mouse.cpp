/*
 * Takes the mouse events of a view through presses, drags and clicks, according to the mode and
 * the state of the document. A left press either starts a drag at once or is kept in press_ until
 * the mouse has moved far enough; from then on moves and buttons go to the drag, until it takes no
 * more and is finished. Mouse capture ties this together: an event that arrives without it first
 * drops press and drag. Hosts are told of events along the way and can stop a button press, and
 * since they and the actions may change the document, hits are looked up again after them.
 */
#include "view/input/mouse.h"

#include "platform/rounding.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/annotations/comment.h"
#include "report/search/text_search.h"
#include "report/tables/table.h"
#include "view/commands/context_menu.h"
#include "view/commands/selection.h"
#include "view/input/activation.h"
#include "view/input/drag.h"
#include "view/window/report_view_wnd.h"

namespace {

using Cursor = qvWindow::Cursor;

// Handles 1 to 8 index the table, so handle 3 reads of_handles[2], SizeRising. Other values, those
// inside an object among them, mean moving.
Cursor CursorOfHandle(int handle) {
  using enum Cursor;
  constexpr Cursor of_handles[] = {SizeFalling, SizeRising, SizeRising, SizeFalling,
                                   SizeAcross,  SizeAcross, SizeDown,   SizeDown};
  return handle >= 1 && handle <= std::ssize(of_handles) ? of_handles[handle - 1] : Move;
}

Cursor CursorOfCell(const qvViewHit& hit) {
  if (!qvHitsSizableEdge(hit)) return Cursor::Cross;
  // An odd number of quarter turns swaps the directions: the right edge of a table turned once is
  // dragged up and down.
  const bool is_turned = hit.GetCell()->GetGrid()->GetQuarterTurns() % 2 != 0;
  return (hit.handle == qvTableGrid::RightEdge) != is_turned ? Cursor::SizeAcross
                                                             : Cursor::SizeDown;
}

// All editors close; a table stays open while the mouse is on its cells.
void EndEditsFor(qvReportViewWnd& view, qvPoint point) {
  // Comes before the hit test, as closing an editor may change what lies under the point.
  view.EndEdit();
  qvReportDoc& document = view.GetDocument();
  if (!document.GetActiveObject()) return;
  const std::optional<qvViewHit> hit = qvHitTest(view, point);
  // Null, for a point off the cells, closes the tables too.
  document.DisactivateAllObjects(hit ? hit->GetCell() : nullptr);
}

// The hit must have an object. Nothing is returned where the cursor of the mode should stay.
std::optional<Cursor> CursorForReader(const qvViewHit& hit) {
  qvPDFObject& object = *hit.object;
  if (qvIsEditableByReader(object)) {
    // Fields and editable objects that aren't widgets take text; the other widgets are clicked.
    const bool is_typed_in =
        object.GetType() == qvObjectTypeField || !dynamic_cast<qvFieldWidget*>(&object);
    return is_typed_in ? Cursor::Text : Cursor::Finger;
  }
  if (!qvFindHyperLink(hit).IsEmpty() || object.GetAction(qvObjectEvent::MouseUp))
    return Cursor::Finger;
  return std::nullopt;
}

qvPDFObject* ObjectOf(const std::optional<qvViewHit>& hit) {
  return hit ? hit->object.get() : nullptr;
}

}  // namespace

// ---- Modes ----

void qvViewMouse::SetMode(Mode mode) {
  mode_ = mode;
  tool_ = qvObjectTypeUnknown;
  // A drag begun in the old mode is dropped without being finished.
  EndPress();
}

void qvViewMouse::SetActiveTool(ObjectTypeConstants tool) {
  SetMode(tool == qvObjectTypeUnknown ? Mode::Select : Mode::Tool);
  // Set last, because SetMode clears it.
  tool_ = tool;
}

void qvViewMouse::EndPress() {
  press_.reset();
  view_.ReleaseCapture();
  // Dropping the drag doesn't finish it, so the document stays unchanged; only its feedback has to
  // go from the window.
  if (std::exchange(drag_, nullptr)) view_.InvalidateMarks();
}

bool qvViewMouse::IsReading() const {
  return view_.GetDocument().GetReportState() == qvReportDoc::ReportState::qvReportStateRun &&
         mode_ != Mode::ZoomGlass;
}

std::optional<qvRect> qvViewMouse::GetTrackedRect() const {
  // A running drag answers alone, even when it has no rectangle to give.
  if (drag_) return drag_->GetTrackedRect();
  qvReportDoc& document = view_.GetDocument();
  const qvPDFObject* const object =
      document.GetSelectedObjectCount() == 1 ? qvFindChiefOfSelection(document) : nullptr;
  if (!object) return std::nullopt;
  // Rectangles are in twips of the object's own page, which would mean another place on the
  // current one.
  if (view_.GetPageOf(*object) != document.GetCurrentPageIndex()) return std::nullopt;
  return qvRounded(object->GetCoveredRect());
}

Cursor qvViewMouse::GetCursor(qvPoint point) const {
  qvReportDoc& document = view_.GetDocument();
  if (document.IsLoading()) return Cursor::Busy;
  if (mode_ == Mode::Tool) return Cursor::Tool;
  if (mode_ == Mode::ZoomGlass)
    return view_.GetModifiers().control ? Cursor::ZoomOut : Cursor::ZoomIn;
  const Cursor usual = mode_ == Mode::Pan ? Cursor::Hand : Cursor::Arrow;
  // During a drag the cursor stays as it is for the mode, which also spares a hit test at each
  // step.
  if (drag_ || (!document.IsEditing() && !IsReading())) return usual;
  const std::optional<qvViewHit> hit = qvHitTest(view_, point);
  if (!ObjectOf(hit)) return usual;
  if (!document.IsEditing()) return CursorForReader(*hit).value_or(usual);
  if (hit->GetCell()) return CursorOfCell(*hit);
  // With several objects selected a drag moves them all, so handles get no sizing cursor;
  // BeginDragOfPress decides in the same way.
  return CursorOfHandle(document.GetSelectedObjectCount() > 1 ? qvPDFObject::Inside : hit->handle);
}

// ---- Events ----

void qvViewMouse::OnMouse(const Event& event) {
  using enum Event::Kind;
  // A menu or another window has taken the mouse, and with it the end of the drag.
  if (!view_.HasCapture()) EndPress();
  switch (event.kind) {
    case LeftDown:
      return OnLeftDown(event);
    case Move:
      return OnMove(event);
    case LeftUp:
      return OnLeftUp(event);
    case LeftDoubleClick:
      return OnDoubleClick(event);
    case RightDown:
      return OnRightDown(event);
    case Wheel:
      return OnWheel(event);
    case Leave:
      return view_.GetHover().SetHoverObject(nullptr);
    case RightUp:
      return;
  }
}

// Hosts get places in twips of the layout. False when they want it to end there.
bool qvViewMouse::FireMouseEvent(Event::Kind kind, qvPoint point) {
  const qvContainerRef& host = view_.GetDocument().GetContainer();
  // The search through a large page would take longer than all the rest of a step.
  const bool is_step = drag_ && kind == Event::Kind::Move;
  // During the steps of a drag the host therefore gets a null object.
  const std::optional<qvViewHit> hit = is_step ? std::nullopt : qvHitTest(view_, point);
  const qvPoint at = view_.Rel2Abs(point);
  // Only the two button presses can be stopped; the answers to moves and releases aren't used.
  if (kind == Event::Kind::LeftDown) return host->Fire_MouseDown(ObjectOf(hit), at.x, at.y);
  if (kind == Event::Kind::Move) host->Fire_MouseMove(ObjectOf(hit), at.x, at.y);
  if (kind == Event::Kind::LeftUp) host->Fire_MouseUp(ObjectOf(hit), at.x, at.y);
  if (kind != Event::Kind::RightDown) return true;
  // Each call is made only if the one before agreed. The object is looked up again for the last
  // one, since the host's handlers may have changed the document.
  return host->Fire_MouseRightButtonDown(ObjectOf(hit), at.x, at.y) &&
         host->Fire_ContextSensitiveMenu() &&
         host->Fire_ContextSensitiveMenu2(ObjectOf(qvHitTest(view_, point)), at.x, at.y);
}

void qvViewMouse::OnLeftDown(const Event& event) {
  // A further press belongs to a drag that takes many clicks and must not start anything new.
  if (drag_) return OfferButtonToDrag(event);
  qvReportDoc& document = view_.GetDocument();
  const qvPoint point{event.x, event.y};
  view_.SetFocus();
  document.GetSearch().ClearLastMatch();
  // Editors are closed before the host hears of the press, so it finds their text already taken
  // over.
  if (document.IsEditing()) EndEditsFor(view_, point);
  if (!FireMouseEvent(Event::Kind::LeftDown, point)) return;

  // Of facing pages, the current one is the left one: no other can be it without moving.
  const bool keeps_pages = view_.GetReportView() == qvReportView::ViewType::qvReportViewFacingPages;
  if (const auto page = view_.FindPageAt(point); page && !keeps_pages) view_.MakePageCurrent(*page);
  // Looked up only now: making a page current can scroll, and the host's handler can change
  // objects.
  std::optional<qvViewHit> hit = qvHitTest(view_, point);
  if (!hit) return;
  // The distance that turns a press into a drag is counted from here.
  previous_ = point;
  view_.SetCapture();
  if (mode_ == Mode::ZoomGlass) {
    drag_ = qvBeginZoomGlass(view_, *hit);
  } else if (IsReading()) {
    if (mode_ == Mode::Select) view_.GetHover().Press(hit->object.get());
    // Asked again, because the actions run by Press may have taken the document out of the reading
    // state.
    if (IsReading()) qvActivateAtPoint(view_, *hit, ActivatedBy::Click);
  } else if (mode_ == Mode::Tool) {
    document.SelectAllObjects(false);
    if (qvIsPageLocked(document, hit->page)) return view_.GetHooks().Beep();
    // Snapping works on window pixels, so it comes before the conversion to twips of the page.
    hit->place =
        view_.WindowToPage(hit->page, {view_.SnapToGrid(point.x, 1), view_.SnapToGrid(point.y, 1)});
    drag_ = qvBeginDrawing(view_, *hit, tool_);
  } else if (document.IsEditing()) {
    SelectAtPoint(*hit, event.held.control);
  }
}

// Cells start their drag at once. Other objects are kept in press_, so that a click without
// movement only selects. Empty ground starts a rubber band, which keeps the present selection if
// adds is set.
void qvViewMouse::SelectAtPoint(const qvViewHit& hit, bool adds) {
  qvReportDoc& document = view_.GetDocument();
  if (hit.GetCell()) {
    // A press on an edge that can be sized leaves the selection alone.
    if (!qvHitsSizableEdge(hit))
      adds ? hit.object->SetSelected(true) : qvSelectOnly(document, *hit.object);
    drag_ = qvBeginCellDrag(view_, hit);
    return;
  }
  document.SelectAllCells(false);
  if (!hit.object) {
    if (!adds) document.SelectAllObjects(false);
    drag_ = qvBeginRubberBand(view_, hit);
  } else if (!hit.object->GetSelected()) {
    document.SelectObject(*hit.object, adds);
    press_ = hit;
  } else if (adds) {
    // No press is kept, so an object that was just deselected can't be dragged by the same press.
    hit.object->SetSelected(false);
  } else {
    // The selection stays as it is, so that several selected objects can be dragged together by
    // one of them.
    press_ = hit;
  }
}

void qvViewMouse::BeginDragOfPress() {
  // Needs a kept press, and takes it away first so that it is tried only once.
  const qvViewHit press = *std::exchange(press_, std::nullopt);
  qvReportDoc& document = view_.GetDocument();
  // The object may have been deselected since the press, or the selection may not be changed.
  if (!press.object->GetSelected() || !qvMayChangeSelection(document)) return;
  const bool resizes = document.GetSelectedObjects().size() == 1 &&
                       (press.handle > qvPDFObject::Nowhere || press.vertex >= 0);
  // The drag starts from the place of the press, so the pixels moved before it began aren't lost.
  drag_ = resizes ? qvBeginResize(view_, press) : qvBeginMove(view_, press);
}

void qvViewMouse::OnMove(const Event& event) {
  const qvPoint point{event.x, event.y};
  if (IsReading() && mode_ == Mode::Select)
    view_.GetHover().SetHoverObject(ObjectOf(qvHitTest(view_, point)));
  // In pixels on either axis: one across and one down is still a click, two across starts a drag.
  constexpr int least_drag = 2;
  if (press_ &&
      std::max(std::abs(point.x - previous_.x), std::abs(point.y - previous_.y)) >= least_drag)
    BeginDragOfPress();
  if (drag_) {
    FollowDrag(point, event.held);
  } else if (mode_ == Mode::Pan && view_.HasCapture() && !view_.GetDocument().IsEditing()) {
    // Scrolls against the movement, so that the page stays under the mouse.
    const qvPoint from = std::exchange(previous_, point);
    view_.Scroll({from.x - point.x, from.y - point.y});
  }
  FireMouseEvent(Event::Kind::Move, point);
}

void qvViewMouse::FollowDrag(qvPoint point, qvWindow::Modifiers held) {
  // Scrolling may lead to EndPress; this copy keeps the drag alive until the end of the method.
  const std::shared_ptr<qvDrag> drag = drag_;
  const qvRect client = view_.GetClientRect();
  const qvPoint inside{std::clamp(point.x, 0, client.right), std::clamp(point.y, 0, client.bottom)};
  // Scrolls by as much as the mouse is outside: at 830 in a window 800 wide, the drag gets 800 and
  // the view scrolls by 30.
  if (inside != point) view_.Scroll({point.x - inside.x, point.y - inside.y});
  const qvPoint from = std::exchange(previous_, inside);
  // An axis on which the mouse rests stays on the line that it was on.
  const auto snap = [&](int now, int before) {
    return view_.SnapToGrid(now, now >= before ? 1 : -1);
  };
  // Converted after the scrolling, and for the page of the drag even when the mouse is over
  // another one.
  drag->Follow(
      view_.WindowToPage(drag->GetPage(), {snap(inside.x, from.x), snap(inside.y, from.y)}), held);
  view_.InvalidateMarks();
}

void qvViewMouse::OfferButtonToDrag(const Event& event) {
  const std::shared_ptr<qvDrag> drag = drag_;
  const qvPoint point{event.x, event.y};
  // The button may come up where no move was reported, so the drag is brought there first. Outside
  // the window it keeps its last place.
  if (point != previous_ && view_.GetClientRect().Contains(point.x, point.y))
    FollowDrag(point, event.held);
  // Following can have ended this drag; then the button has nothing left to finish.
  if (drag != drag_) return;
  if (drag->TakeButton(event.kind)) return view_.InvalidateMarks();
  // A figure of many clicks ends with another button than it began with, and its tool with it.
  const bool keeps_mode = event.kind == Event::Kind::LeftUp &&
                          view_.GetDocument().GetSetting(u"LockLastSelectedTool").ToInteger();
  // The press ends before Finish runs, which may change the document and the view; the local copy
  // keeps the drag alive for it.
  keeps_mode ? EndPress() : Reset();
  // If the page of the drag is no longer shown, it ends without effect.
  if (!view_.GetLayout().Shows(drag->GetPage())) return;
  // Whatever Finish changes is undone in one step.
  const qvUndoManager::RecordedChange as_a_whole(view_.GetDocument().GetUndoManager());
  drag->Finish(event.held);
}

void qvViewMouse::OnLeftUp(const Event& event) {
  const qvPoint point{event.x, event.y};
  if (drag_) {
    OfferButtonToDrag(event);
  } else {
    // Has to be read before EndPress clears the press.
    const bool has_selected = press_.has_value();
    EndPress();
    if (has_selected) qvFollowSelectionInProperties(view_);
    // Outside the reading state null is passed, which ends the press without a click.
    view_.GetHover().Release(IsReading() ? ObjectOf(qvHitTest(view_, point)) : nullptr);
  }
  FireMouseEvent(Event::Kind::LeftUp, point);
}

void qvViewMouse::OnDoubleClick(const Event& event) {
  if (drag_) return OfferButtonToDrag(event);
  const std::optional<qvViewHit> hit = qvHitTest(view_, {event.x, event.y});
  // While editing, the double click ends press and tool before it activates the object; the zoom
  // glass takes it as another press instead.
  if (mode_ != Mode::ZoomGlass && view_.GetDocument().IsEditing()) {
    Reset();
    if (hit) qvActivateAtPoint(view_, *hit, ActivatedBy::DoubleClick);
  } else if (IsReading() && dynamic_cast<qvComment*>(ObjectOf(hit))) {
    qvActivateAtPoint(view_, *hit, ActivatedBy::DoubleClick);
  } else if (!IsReading() || dynamic_cast<qvFieldWidget*>(ObjectOf(hit))) {
    OnLeftDown(event);  // quick clicks count there; a link is followed once
  }
}

void qvViewMouse::OnRightDown(const Event& event) {
  // Right presses can end a figure that is being drawn; other drags ignore them.
  if (drag_) return mode_ == Mode::Tool ? OfferButtonToDrag(event) : void();
  // With nothing being drawn yet, the tool is put away and no menu opens.
  if (mode_ == Mode::Tool) return Reset();
  qvReportDoc& document = view_.GetDocument();
  const qvPoint point{event.x, event.y};
  view_.SetFocus();
  if (!document.IsEditing() && !IsReading()) return;
  if (document.IsEditing()) {
    EndPress();
    EndEditsFor(view_, point);
    const std::optional<qvViewHit> hit = qvHitTest(view_, point);
    // An object that is already selected keeps the whole selection, so the menu is for all of it.
    if (ObjectOf(hit) && !hit->object->GetSelected()) qvSelectOnly(document, *hit->object);
  }
  // The editing state is asked after the host's handlers, which may have changed it. Readers get
  // the events but no menu.
  if (FireMouseEvent(Event::Kind::RightDown, point) && document.IsEditing())
    qvTrackContextMenu(view_, point);
}

void qvViewMouse::OnWheel(const Event& event) {
  if (view_.GetDocument().IsEditing()) view_.EndEdit();
  if (drag_) return;
  if (event.held.control) {
    // A wheel value of 120 adds 12 to the zoom, within the view's limits.
    view_.SetZoomFactor(
        std::clamp(view_.GetZoomFactor() + event.wheel / 10, view_.least_zoom, view_.most_zoom));
  } else {
    // Positive values go towards the top, as the Up key does, and at the end of a page the view
    // turns to the next.
    view_.Scroll({0, -event.wheel}, qvReportView::AtEnd::TurnPage);
  }
}

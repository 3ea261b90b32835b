/*
 * Holds the mouse drags on a page: selecting with a band, zooming, moving, resizing and drawing
 * new objects. A qvBegin function makes the drag from the hit of the press; while it lasts,
 * DrawFeedback shows what would come of it and GetTrackedRect gives its rectangle, if there is one
 * to give. The document stays as it is until Finish. Resizing and drawing therefore work on a
 * ghost, an object without a document, while moving only draws the outlines of the real objects
 * elsewhere.
 */
#include "view/input/drag.h"

#include "platform/rounding.h"
#include "report/document/editing/room_below.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/embedded/ole_object.h"
#include "report/model/factory.h"
#include "report/objects/pictures/barcode.h"
#include "report/objects/shapes/polygon.h"
#include "view/commands/selection.h"
#include "view/input/activation.h"
#include "view/window/report_view_wnd.h"

namespace {

using Tracking = qvPDFObject::Tracking;

qvPointF AsPointF(qvPoint point) {
  return {static_cast<float>(point.x), static_cast<float>(point.y)};
}

// Keeps the direction of the drag: from (500, 500) to (200, 300) the left is 500 and the right
// 200. Who needs a proper rectangle must normalize it.
qvRectF Spanned(qvPoint from, qvPoint to) {
  return {AsPointF(from).x, AsPointF(from).y, AsPointF(to).x, AsPointF(to).y};
}

// What follows the mouse in an object's place. It has no document, so nobody hears of its changes.
// All that has no shape or proportion of its own is a plain rectangle.
qvRef<qvPDFObject> MakeGhost(ObjectTypeConstants type, qvPDFObject* like) {
  constexpr ObjectTypeConstants shaped[] = {qvObjectTypeLine, qvObjectTypeArrow,
                                            qvObjectTypePolygon, qvObjectTypeFreehand,
                                            qvObjectTypePicture};
  qvRef<qvPDFObject> ghost;
  if (std::ranges::count(shaped, type) != 0 || dynamic_cast<qvOLEObject*>(like)) {
    // With a model, its document makes the ghost, so the model must still be in one. It is cut off
    // from that document below, before its name and rectangle are set.
    const qvRef<qvObject> made =
        like ? like->GetDocument()->CreateObject(type, like) : qvCreateByType(type, nullptr);
    ghost = qvRef<qvPDFObject>(static_cast<qvPDFObject*>(made.get()));
  }
  // Also reached when no object could be made for the type, so the result is never null.
  if (!ghost) ghost = qvMakeRef<qvPDFObject>(qvObjectTypeUnknown);
  ghost->SetDocument(nullptr);
  ghost->SetName({});
  if (like) ghost->SetBoundRect(like->GetBoundRect());
  return ghost;
}

class RubberBand : public qvDrag {
 public:
  using qvDrag::qvDrag;

  void Finish(Modifiers) override {
    qvReportDoc& document = view_.GetDocument();
    const bool annotates =
        document.GetReportState() == qvReportDoc::ReportState::qvReportStateAnnotate;
    if (!GetBand().IsEmpty()) {
      const std::vector<qvPDFObject*> inside = document.GetObjectsInRect(GetBand(), {}, page_);
      // The list is copied into references first, because selecting one object may lead to another
      // being deleted. Locked objects and those with an all-zero rectangle are left out, and while
      // annotating also all that isn't an annotation.
      for (const auto& object : std::vector<qvRef<qvPDFObject>>(inside.begin(), inside.end())) {
        if (object->IsLocked() || object->GetIntegerRect() == qvRect()) continue;
        if (!annotates || object->IsAnnotation()) object->SetSelected(true);
      }
    }
    qvFollowSelectionInProperties(view_);
  }
};

class ZoomGlass : public qvDrag {
 public:
  using qvDrag::qvDrag;

  void Finish(Modifiers held) override {
    const qvRect rect = view_.PageToWindow(page_, GetBand());
    // A real band fills the window with its area. A mere click doubles the zoom and Control halves
    // it, with or without a band: 100 becomes 200 or 50, within the view's limits.
    if (!held.control && !rect.IsEmpty() && !IsTiny(GetBand())) return view_.ZoomToRect(rect);
    const int zoom = held.control ? view_.GetZoomFactor() / 2 : view_.GetZoomFactor() * 2;
    view_.SetZoomFactor(std::clamp(zoom, view_.least_zoom, view_.most_zoom),
                        qvPoint{rect.left, rect.top});
  }
};

// Outlines are shown just for the selected objects on the page of the press, but Finish moves the
// selection as a whole. The references are weak, since an object may be deleted while the mouse is
// still down.
class MoveDrag : public qvDrag {
 public:
  MoveDrag(qvReportViewWnd& view, const qvViewHit& press) : qvDrag(view, press) {
    for (qvPDFObject* const object : view.GetDocument().GetSelectedObjects()) {
      if (view.GetPageOf(*object) == page_) objects_.emplace_back(object);
    }
  }

  void Finish(Modifiers) override {
    // The move is recorded as a distance and only once it has been carried out, so a refused one
    // leaves no step of undo.
    if (qvMoveSelection(view_.GetDocument(), GetDistance()))
      qvRecordMoveOfSelection(view_.GetDocument(), GetDistance());
  }

  void DrawFeedback(qvDC& dc) override {
    // The outlines are drawn at the objects' present places; the shifted origin is what brings
    // them to the mouse.
    dc.SetViewportOrigin({-GetDistance().x, -GetDistance().y});
    for (const qvWeak<qvPDFObject>& object : objects_) {
      if (object) object->DrawOutline(dc);
    }
  }

  std::optional<qvRect> GetTrackedRect() const override {
    // With several objects there is no single rectangle to report.
    if (objects_.size() != 1 || !objects_[0]) return std::nullopt;
    return qvRounded(objects_[0]->GetCoveredRect()).Offset(GetDistance().x, GetDistance().y);
  }

 private:
  std::vector<qvWeak<qvPDFObject>> objects_;
};

class ResizeDrag : public qvDrag {
 public:
  ResizeDrag(qvReportViewWnd& view, const qvViewHit& press)
      : qvDrag(view, press),
        object_(press.object.get()),
        handle_(press.handle),
        vertex_(press.vertex),
        turn_(press.object->GetTurn()),
        ghost_(MakeGhost(press.object->GetType(), press.object.get())) {}

  void Follow(qvPoint place, Modifiers held) override {
    to_ = place;
    if (!object_ || !object_->IsInDocument()) return;
    // Made afresh from the untouched object each time, because Apply uses the whole distance since
    // the press. On the old ghost the distances would add up: 10 and then 20 would give 30.
    ghost_ = MakeGhost(object_->GetType(), object_.get());
    Apply(*ghost_, held);
  }

  void Finish(Modifiers held) override {
    const qvRef<qvPDFObject> object(object_.get());
    if (!object || !object->IsInDocument() || GetDistance() == qvPoint()) return;
    if (!qvMayChange(view_.GetDocument(), *object)) return;
    // A whole copy: with proportions kept or edges crossed, the way back isn't the same distance.
    const qvUndoManager::Step with_what_gives_way(view_.GetDocument().GetUndoManager());
    view_.GetDocument().RecordUndo(*object);
    // Both this and the width must be taken before Apply, while the object still has its old size.
    // The step opened above stays open to the end, so what makes room is undone together with the
    // resize.
    const qvRoomBelow room(*object);
    const float width = object->GetBoundRect().Width();
    Apply(*object, held);
    // An edge pulled past the opposite one leaves the rectangle reversed, which would also spoil
    // the comparison of widths.
    object->NormalizeRect();
    if (object->GetBoundRect().Width() != width) room.Make();
  }

  void DrawFeedback(qvDC& dc) override {
    if (turn_.IsIdentity()) return ghost_->DrawOutline(dc);
    // A turned object is shown by its turned frame alone.
    qvPathBuilder outline;
    outline.AddRectangle(ghost_->GetBoundRect());
    dc.SelectBrush(qvFill::None());
    dc.DrawPath(outline.Finish()->Transformed(turn_), FillRule::Winding);
  }

  std::optional<qvRect> GetTrackedRect() const override {
    return qvRounded(turn_.BoundsOf(ghost_->GetBoundRect().Normalized()));
  }

 private:
  void Apply(qvPDFObject& object, Modifiers held) const {
    // The distance is turned back into the object's own directions, so that the right edge of a
    // turned object still follows the mouse.
    const qvPointF by = turn_.Inverse().value_or(qvMatrix()).ApplyVector(AsPointF(GetDistance()));
    // With a sizing point set, Move shifts that one corner of the polygon. It has to be reset to
    // -1, or the next Move would again take the corner instead of the whole.
    if (auto* const polygon = vertex_ >= 0 ? dynamic_cast<qvPolygon*>(&object) : nullptr) {
      polygon->SetSizingPoint(vertex_);
      polygon->Move(by.x, by.y);
      return polygon->SetSizingPoint(-1);
    }
    // Handles below LeftEdge are the corners. Shift constrains only these, as a single edge can't
    // keep the proportions.
    const bool is_corner = handle_ < qvPDFObject::LeftEdge;
    object.SetTracking(is_corner && held.shift ? Tracking::Constrained : Tracking::Free);
    object.ResizeByHandle(handle_, {qvRounded(by.x), qvRounded(by.y)});
    object.SetTracking(Tracking::None);
  }

  qvWeak<qvPDFObject> object_;
  int handle_;
  int vertex_;
  qvMatrix turn_;
  qvRef<qvPDFObject> ghost_;
};

// Draws a new object as a ghost and puts it into the document in Finish. Polygons take the single
// mouse events through Tell and may go on over several clicks; the others are just spanned between
// the press and the mouse.
class DrawingDrag : public qvDrag {
 public:
  DrawingDrag(qvReportViewWnd& view, const qvViewHit& press, ObjectTypeConstants type)
      : qvDrag(view, press), type_(type), ghost_(MakeGhost(type, nullptr)) {
    if (!Tell(qvPolygon::MouseEvent::Down)) ghost_->SetBoundRect(Spanned(from_, to_));
  }

  void Follow(qvPoint place, Modifiers held) override {
    to_ = place;
    if (Tell(qvPolygon::MouseEvent::Move)) return;
    ghost_->SetTracking(held.shift ? Tracking::Constrained : Tracking::Free);
    ghost_->Move(Spanned(from_, to_));
  }

  // True while a polygon wants more clicks. Any kind other than a press or release of the left
  // button is passed on as a double click.
  bool TakeButton(MouseKind kind) override {
    using enum qvPolygon::MouseEvent;
    return Tell(kind == MouseKind::LeftDown ? Down : kind == MouseKind::LeftUp ? Up : DoubleClick);
  }

  void Finish(Modifiers) override {
    qvReportDoc& document = view_.GetDocument();
    // A tiny drawing creates nothing. The page is checked because the document may have lost pages
    // since the press.
    if (IsTiny(ghost_->GetIntegerRect().Normalized()) || page_ >= document.GetPageCount()) return;
    const qvRef<qvPDFObject> object = MakeObject(document);
    document.AddObject(object, page_);
    // The object is already in the document when the host is asked. An answer of 0 takes it out
    // again, and only 1 goes on to the undo record and the editor.
    const int answer = document.GetContainer()->Fire_NewObject(object.get());
    if (answer == 0) document.DeleteObject(*object);
    if (answer != 1 || !object->IsInDocument()) return;
    RecordWithPicture(*object);
    // Activating a frame that is still vacant would ask for a file a second time.
    if (!qvFindVacantPicture(*object) && IsActivatedAtOnce(document, object->GetType()))
      view_.ActivateObject(*object);
  }

  void DrawFeedback(qvDC& dc) override { ghost_->DrawOutline(dc); }

  std::optional<qvRect> GetTrackedRect() const override {
    if (ghost_->GetType() == qvObjectTypePolygon) return std::nullopt;
    return ghost_->GetIntegerRect();
  }

 private:
  // False for all but a polygon that goes on.
  bool Tell(qvPolygon::MouseEvent event) {
    auto* const polygon = dynamic_cast<qvPolygon*>(ghost_.get());
    return polygon && polygon->OnMouseEvent(event, AsPointF(to_));
  }

  // One step for both. Who chooses no file is asked again by a double click on the frame.
  void RecordWithPicture(qvPDFObject& object) {
    qvUndoManager* const undo = view_.GetDocument().GetUndoManager();
    // Loading a picture records its own undo, which the open step joins with the adding of the
    // object.
    const qvUndoManager::Step step(undo);
    if (undo) undo->RecordAddObject(object);
    object.Invalidate(qvReportView::Reason::qvRefreshObjectCreated);
    if (qvPicture* const picture = qvFindVacantPicture(object))
      qvChoosePictureFile(view_, *picture);
  }

  qvRef<qvPDFObject> MakeObject(qvReportDoc& document) const {
    // A polygon's ghost becomes the object itself, because it holds the points drawn so far. Other
    // types are created anew by the document and take only the ghost's rectangle.
    qvRef<qvPDFObject> object = ghost_;
    if (ghost_->GetType() == qvObjectTypePolygon) {
      object->SetDocument(&document);
    } else {
      object = qvRef<qvPDFObject>(static_cast<qvPDFObject*>(document.CreateObject(type_).get()));
    }
    document.ApplyDefaultAttributes(*object);
    // Has to follow the default attributes, which could otherwise replace the type.
    if (type_ == qvObjectTypeBarcode) object->SetAttribute(u"BarcodeType", qvBarcode::Type::PDF417);
    ghost_->NormalizeRect();
    object->Move(ghost_->GetBoundRect());
    if (auto* const embedded = dynamic_cast<qvOLEObject*>(object.get())) embedded->EndCreate();
    object->SetModified(true);
    if (document.GetReportState() == qvReportDoc::ReportState::qvReportStateAnnotate)
      object->SetAnnotation(true);
    return object;
  }

  // Objects that aren't figures open their editor right after drawing; figures do so only with the
  // setting on.
  static bool IsActivatedAtOnce(qvReportDoc& document, ObjectTypeConstants type) {
    return document.GetSetting(u"ActivateObjects").ToInteger() ||
           !qvTypeHas(type, qvTypeTrait::Figure);
  }

  ObjectTypeConstants type_;
  qvRef<qvPDFObject> ghost_;
};

}  // namespace

void qvDrag::DrawFeedback(qvDC& dc) {
  if (from_ == to_) return;
  dc.SelectPen(qvPen(static_cast<float>(view_.ToTwips(1)), 0, qvPen::Dotted));
  dc.SelectBrush(qvFill::None());
  dc.DrawRectangle(Spanned(from_, to_).Normalized());
}

// Both sides must be below 3 pixels, so a flat line of 1 by 40 still counts. Measured in pixels,
// the limit feels the same at every zoom. The rectangle must be normalized, as a negative width
// would pass for a small one.
bool qvDrag::IsTiny(const qvRect& rect) const {
  constexpr int least = 3;
  return view_.ToPixels(rect.Width()) < least && view_.ToPixels(rect.Height()) < least;
}

std::unique_ptr<qvDrag> qvBeginRubberBand(qvReportViewWnd& view, const qvViewHit& press) {
  return std::make_unique<RubberBand>(view, press);
}

std::unique_ptr<qvDrag> qvBeginZoomGlass(qvReportViewWnd& view, const qvViewHit& press) {
  return std::make_unique<ZoomGlass>(view, press);
}

std::unique_ptr<qvDrag> qvBeginMove(qvReportViewWnd& view, const qvViewHit& press) {
  return std::make_unique<MoveDrag>(view, press);
}

std::unique_ptr<qvDrag> qvBeginResize(qvReportViewWnd& view, const qvViewHit& press) {
  return std::make_unique<ResizeDrag>(view, press);
}

// The constructor already gives a polygon the press as its first Down event.
std::unique_ptr<qvDrag> qvBeginDrawing(qvReportViewWnd& view, const qvViewHit& press,
                                       ObjectTypeConstants type) {
  return std::make_unique<DrawingDrag>(view, press, type);
}

// How an object is moved, turned and transformed, with its path, clip and brush.
#include <cmath>
#include <optional>

#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/brushes/brush.h"
#include "report/objects/outline_change.h"
#include "report/objects/pdf_object.h"
#include "report/objects/pdf_object_details.h"

// Changes the wanted rectangle in place, before Move compares it with the present one.
void qvPDFObject::ConstrainRect(qvRectF& rect) const {
  if (HasValidText()) {
    // Text cannot be laid out in crossed edges: left 500 and right 300 become 500 and 501.
    if (rect.left > rect.right) rect.right = rect.left + 1;
    if (rect.top > rect.bottom) rect.bottom = rect.top + 1;
  }
  if (GetTracking() != Tracking::Constrained) return;
  // The longer side decides for both: 200 by 100 becomes 200 by 200. Its sign goes along, so a
  // width of -200 also puts the bottom above the top.
  if (std::fabs(rect.Width()) > std::fabs(rect.Height())) {
    rect.bottom = rect.top + rect.Width();
  } else {
    rect.right = rect.left + rect.Height();
  }
}

qvPDFObject::Frame qvPDFObject::GetFrame() const {
  const qvRectF rect = rect_.Normalized();
  // Leads from the unit square to the object: (0,0) becomes the top left corner and (1,1) the
  // bottom right one, and the turn comes last.
  return {qvMatrix{rect.Width(), 0, 0, rect.Height(), rect.left, rect.top}.Then(GetTurn())};
}

void qvPDFObject::Move(float dx, float dy) {
  Move(rect_.Offset(dx, dy));
}

// Where the object paints, for the kinds of which that is known.
static std::optional<qvRectF> FindPaintedArea(const qvPDFObject& object) {
  // No answer means that the area is unknown, and Move then reports a general change instead of a
  // move.
  if (object.IsAnnotation() || !object.GetView()) return std::nullopt;
  switch (object.GetType()) {
    case qvObjectTypeText:
    case qvObjectTypePicture:
    case qvObjectTypeLine:
      return object.GetCoveredRect().United(object.GetAppearanceRect());
    case qvObjectTypeFrame:
    case qvObjectTypeRoundFrame:
    case qvObjectTypeEllipse:
    case qvObjectTypePolygon:
    case qvObjectTypeFreehand:  // words go on below the figure
      if (object.HasValidText()) return std::nullopt;
      return object.GetCoveredRect().United(object.GetAppearanceRect());
    default:
      return std::nullopt;
  }
}

void qvPDFObject::Move(const qvRectF& rect) {
  const qvRectF old = rect_;
  qvRectF now = rect;
  ConstrainRect(now);
  // Compared after constraining, so a drag that changes nothing in the end neither marks the
  // object nor notifies anyone.
  if (now == old) return;
  // This and the painted area must be taken while the old rectangle still stands, as the place
  // left behind has to be drawn again.
  const qvRectF covered = GetCoveredRect();
  const std::optional<qvRectF> painted = FindPaintedArea(*this);
  constexpr float rounding = 0.01f;
  // Offsets in float do not keep the size exactly; less than a hundredth of a twip is not a
  // resize.
  const bool is_shift = std::fabs(now.Width() - old.Width()) < rounding &&
                        std::fabs(now.Height() - old.Height()) < rounding;
  // Built before rect_ changes and followed after it, since it has to know the outline from
  // before. A mere shift does without it if the clip has room.
  std::optional<qvOutlineChange> outline;
  if (!is_shift || !qvOutlineChange::HasRoomInClip(*this)) outline.emplace(*this);
  rect_ = now;
  // The look follows the top left corner only; this step does not stretch it.
  TransformLook(qvMatrix::Translation(rect_.left - old.left, rect_.top - old.top));
  if (outline) outline->Follow();

  SetModified(true);
  NotifyState(qvReportDoc::Reason::qvRefreshObjectMoved);
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  const std::optional<qvRectF> paints = painted ? FindPaintedArea(*this) : std::nullopt;
  // A move is reported only if the painted area was known both before and after.
  paints ? document->ObjectMoved(*this, *painted, *paints) : document->ObjectChanged(*this);
  document->InvalidateArea(covered, GetPage());
  Invalidate(qvReportDoc::Reason::qvRefreshObjectMoved);
}

// The quiet way to set the rectangle: no constraint, no mark of modification and no notification.
// Clip, brush and soft mask follow the top left corner, while path and quad points stay.
void qvPDFObject::SetEdges(const qvRectF& rect) {
  const qvMatrix move = qvMatrix::Translation(rect.left - rect_.left, rect.top - rect_.top);
  rect_ = rect;
  if (!move.IsIdentity()) TransformPaint(move);
}

void qvPDFObject::TransformPaint(const qvMatrix& matrix) {
  clip_ = qvClip::Moved(clip_, matrix);
  if (const auto* const brush = dynamic_cast<const qvBrush*>(fill_.brush.get())) {
    // A brush that gives no moved one is kept in its old place.
    if (const qvRef<qvBrush> moved = brush->MakeMoved(matrix)) {
      fill_.brush = qvRef<IqvFill>(moved.get());
    }
  }
  if (!transparency_ || !transparency_->soft_mask) return;
  // The transparency is shared and constant, so a copy is changed and put in its place; others who
  // hold the old one see no difference.
  qvTransparency moved = *transparency_;
  moved.soft_mask = moved.soft_mask->MakeMoved(matrix);
  if (moved.soft_mask) transparency_ = std::make_shared<const qvTransparency>(std::move(moved));
}

// What is drawn inside of the rectangle goes where that goes.
void qvPDFObject::TransformLook(const qvMatrix& matrix) {
  if (matrix.IsIdentity()) return;
  if (path_) path_ = path_->Transformed(matrix);
  TransformPaint(matrix);
  if (!details_) return;
  for (qvPoint& point : details_->quad_points) {
    const qvPointF moved = matrix.Apply({static_cast<float>(point.x), static_cast<float>(point.y)});
    point = {qvRounded(moved.x), qvRounded(moved.y)};
  }
}

// Changes rect_ alone. On a page 1000 wide, a turn by 90 takes left 100, top 50, right 300, bottom
// 80 to 920, 100, 950, 300, so width and height change places.
void qvPDFObject::Rotate(int degrees, std::int32_t page_width, std::int32_t page_height) {
  const auto width = static_cast<float>(page_width);
  const auto height = static_cast<float>(page_height);
  const qvRectF r = rect_;
  switch (degrees) {
    case -90:
      rect_ = {r.top, height - r.right, r.bottom, height - r.left};
      break;
    case 90:
      rect_ = {width - r.bottom, r.left, width - r.top, r.right};
      break;
    case 180:
      rect_ = {width - r.right, height - r.bottom, width - r.left, height - r.top};
      break;
    default: {
      // Other angles turn two opposite corners about the origin, without regard to the page's
      // size.
      const qvMatrix turn = qvMatrix::Rotation(degrees);
      const qvPointF from = turn.Apply({r.left, r.top});
      const qvPointF to = turn.Apply({r.right, r.bottom});
      rect_ = {from.x, from.y, to.x, to.y};
    }
  }
}

// ---- With its page ----

void qvPDFObject::TransformWithContents(const qvMatrix& matrix) {
  Transform(matrix);
  SetModified(true);
  if (qvAnnotationSource* const source = GetAnnotationSource()) source->stretches_look = true;
}

void qvPDFObject::Transform(const qvMatrix& of_page) {
  const qvMatrix matrix = AsItMoves(of_page);
  const qvPointF from = matrix.Apply({rect_.left, rect_.top});
  const qvPointF to = matrix.Apply({rect_.right, rect_.bottom});
  rect_ = {from.x, from.y, to.x, to.y};
  // A turn or a mirroring can swap the edges, so they are put in order again.
  NormalizeRect();
  TransformLook(matrix);
  pen_ = pen_.Transformed(matrix);
  // These belong to the clip as it was before TransformLook moved it.
  if (details_) details_->clip_codes = nullptr;
  TransformText(matrix);
}

#include "report/objects/pdf_object.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/rounding.h"
#include "report/document/editing/text_editor.h"
#include "report/document/engine_state.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/actions/action.h"
#include "report/objects/actions/stored_action.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/brushes/brush.h"
#include "report/objects/clip_codes.h"

using enum Varkel::Folvane::qvRefreshEventReasons;

namespace {

constexpr std::int32_t handle_reach = 100;  // twips around a handle that hit it
constexpr std::int32_t edge_reach = 40;     // around the object itself
constexpr std::int32_t handle_size = 100;   // at 100 percent
constexpr COLORREF mark_color = qvRGB(160, 160, 160);

qvPoint Turned(qvPoint point, const qvMatrix& turn) {
  const qvPointF turned = turn.Apply({static_cast<float>(point.x), static_cast<float>(point.y)});
  return {qvRounded(turned.x), qvRounded(turned.y)};
}

bool IsNear(qvPoint a, qvPoint b) {
  return std::abs(std::int64_t{a.x} - b.x) <= handle_reach &&
         std::abs(std::int64_t{a.y} - b.y) <= handle_reach;
}

// Where the eight handles stand; the last four are those on the edges.
std::array<qvPoint, 8> HandlePoints(const qvRect& r) {
  const std::int32_t x = r.left + (r.right - r.left) / 2;
  const std::int32_t y = r.top + (r.bottom - r.top) / 2;
  return {{{r.left, r.top},
           {r.right, r.top},
           {r.left, r.bottom},
           {r.right, r.bottom},
           {r.left, y},
           {r.right, y},
           {x, r.top},
           {x, r.bottom}}};
}

// The form looks after the names of fields; pages and layers may be called anything.
bool HasUniqueName(ObjectTypeConstants type) {
  return type > qvObjectTypeUnknown && type != qvObjectTypePage && type != qvObjectTypeLayer;
}

// A colour of the document counts as long as the plain one still is what it looks like.
const qvDocumentColorRef& IfItLooksLike(const qvDocumentColorRef& color, COLORREF plain) {
  static const qvDocumentColorRef none;
  return color && color->space && color->space->ToColorRef(color->components) == plain ? color
                                                                                       : none;
}

}  // namespace

struct qvPDFObject::Details {
  qvTextStyle text;
  qvObjectBorder border;
  qvString hyperlink;
  qvString markup;
  int opacity = 100;
  std::vector<qvPoint> quad_points;
  std::shared_ptr<qvAnnotationSource> annotation;
  std::unique_ptr<qvClipCodes> clip_codes;  // as they were set
  using Actions = std::array<qvSharedReference, qvObjectEventCount>;
  std::unique_ptr<Actions> actions;  // read from the annotation when somebody asks
};

qvPDFObject::qvPDFObject(ObjectTypeConstants type, qvReportDoc* document)
    : qvObject(type, document) {
  flags_.visible = true;
  flags_.can_activate = true;
}

qvPDFObject::~qvPDFObject() {
  if (qvReportDoc* const document = flags_.selected ? GetDocument() : nullptr) {
    document->SelectionChanged(*this, false);
  }
}

const qvPDFObject::Details& qvPDFObject::GetDetails() const {
  static const Details none;
  return details_ ? *details_ : none;
}

qvPDFObject::Details& qvPDFObject::NeedDetails() {
  if (details_) return *details_;
  const qvTextStyle& usual = qvPDFObject::GetTextStyle();  // those of subclasses may come here
  details_ = std::make_unique<Details>();
  details_->text = usual;
  return *details_;
}

void qvPDFObject::Init() {
  rect_ = {};
  path_ = nullptr;
  fill_ = qvFill::None();
  pen_ = qvPen();
  clip_ = nullptr;
  transparency_ = nullptr;
  fill_color_ = stroke_color_ = nullptr;
  layer_ = qvString();
  source_ = {};
  details_ = nullptr;
  const bool locked = flags_.locked;
  flags_ = {};
  flags_.locked = locked;
  flags_.visible = true;
  flags_.can_activate = true;
  qvObject::Init();
}

// ---- Members ----

qvRect qvPDFObject::GetIntegerRect() const {
  return qvRounded(rect_);
}

void qvPDFObject::SetBoundRect(const qvRect& rect) {
  rect_ = {static_cast<float>(rect.left), static_cast<float>(rect.top),
           static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
}

void qvPDFObject::SetPath(qvPathRef path, FillRule rule) {
  path_ = std::move(path);
  SetFillRule(rule);
  if (path_) rect_ = path_->Bounds();
}

qvPathRef qvPDFObject::GetFittedPath() const {
  if (!path_ || path_->Bounds() == rect_) return path_;
  const qvRectF& box = path_->Bounds();
  const double x = box.Width() == 0 ? 1 : double(rect_.Width()) / box.Width();
  const double y = box.Height() == 0 ? 1 : double(rect_.Height()) / box.Height();
  return path_->Transformed({x, 0, 0, y, rect_.left - box.left * x, rect_.top - box.top * y});
}

void qvPDFObject::SetClip(qvClipRef clip) {
  clip_ = std::move(clip);
  if (details_) details_->clip_codes = nullptr;
}

qvClipCodes qvPDFObject::GetClipCodes() const {
  const qvRectF box = rect_.Normalized();
  const auto& as_set = GetDetails().clip_codes;
  return as_set ? *as_set : qvEncodeClip(clip_, {box.left, box.top});
}

// The lists come one by one, so each has to be kept until the others are there.
void qvPDFObject::SetClipCodes(qvClipCodes codes) {
  if (codes.points.empty() && codes.counts.empty() && codes.operations.empty()) {
    return SetClip(nullptr);
  }
  const qvRectF box = rect_.Normalized();
  clip_ = qvDecodeClip(codes, {box.left, box.top});
  NeedDetails().clip_codes = std::make_unique<qvClipCodes>(std::move(codes));
}

void qvPDFObject::SetTransparency(std::shared_ptr<const qvTransparency> transparency) {
  transparency_ = std::move(transparency);
}

void qvPDFObject::SetColors(qvDocumentColorRef fill, qvDocumentColorRef stroke) {
  fill_color_ = std::move(fill);
  stroke_color_ = std::move(stroke);
}

const qvTextStyle& qvPDFObject::GetTextStyle() const {
  static const qvTextStyle centred = [] {
    qvTextStyle style;
    style.horizontal_alignment = style.vertical_alignment = 2;
    return style;
  }();
  return !details_ && flags_.centres_text ? centred : GetDetails().text;
}
void qvPDFObject::SetTextStyle(const qvTextStyle& style) {
  NeedDetails().text = style;
}
const qvObjectBorder& qvPDFObject::GetBorder() const {
  return GetDetails().border;
}
void qvPDFObject::SetBorder(const qvObjectBorder& border) {
  NeedDetails().border = border;
}
const qvString& qvPDFObject::GetHyperLink() const {
  return GetDetails().hyperlink;
}
void qvPDFObject::SetHyperLink(const qvString& link) {
  if (details_ || !link.IsEmpty()) NeedDetails().hyperlink = link;
}
int qvPDFObject::GetOpacity() const {
  return GetDetails().opacity;
}
void qvPDFObject::SetOpacity(int percent) {
  if (details_ || percent != 100) NeedDetails().opacity = percent;
}
const std::vector<qvPoint>& qvPDFObject::GetQuadPoints() const {
  return GetDetails().quad_points;
}
void qvPDFObject::SetQuadPoints(std::vector<qvPoint> points) {
  NeedDetails().quad_points = std::move(points);
}
qvAnnotationSource* qvPDFObject::GetAnnotationSource() const {
  return GetDetails().annotation.get();
}
void qvPDFObject::SetAnnotationSource(std::shared_ptr<qvAnnotationSource> source) {
  if (details_ || source) NeedDetails().annotation = std::move(source);
}

// ---- Its document ----

void qvPDFObject::SetDocument(qvReportDoc* document) {
  if (flags_.selected && document != GetDocument()) SetSelected(false);
  qvObject::SetDocument(document);
}

qvPDFDocument* qvPDFObject::GetPdfDocument() const {
  return GetDocument() ? GetDocument()->GetPdfDocument() : nullptr;
}

int qvPDFObject::GetPageHeight() const {
  return GetDocument() ? GetDocument()->GetPageHeight() : 0;
}

qvReportView* qvPDFObject::GetView() const {
  return GetDocument() ? GetDocument()->ResolveView() : nullptr;
}

bool qvPDFObject::CopyFrom(qvObject& source) {
  if (!qvObject::CopyFrom(source)) return false;
  // What records can't carry is shared.
  const auto& other = static_cast<const qvPDFObject&>(source);
  pen_ = other.pen_;
  fill_ = other.fill_;
  path_ = other.path_;
  clip_ = other.clip_;
  transparency_ = other.transparency_;
  fill_color_ = other.fill_color_;
  stroke_color_ = other.stroke_color_;
  flags_.even_odd = other.flags_.even_odd;
  CopyAnnotationFrom(other);
  return true;
}

// With all that was read from it, which not every class has attributes for.
void qvPDFObject::CopyAnnotationFrom(const qvPDFObject& other) {
  const Details& from = other.GetDetails();
  SetAnnotationSource(from.annotation);
  if (details_ || from.actions) {
    NeedDetails().actions =
        from.actions ? std::make_unique<Details::Actions>(*from.actions) : nullptr;
  }
  if (!from.annotation) return;
  details_->text = from.text;
  details_->border = from.border;
  details_->quad_points = from.quad_points;
  flags_.visible = other.flags_.visible;
  SetModified(other.IsModified());
}

void qvPDFObject::RecordUndo() {
  if (qvReportDoc* const document = GetDocument()) document->RecordUndo(*this);
}

bool qvPDFObject::IsEdge(const Attribute& attribute) {
  const std::uint16_t id = attribute.Id;
  return (id <= AttributeId::Left && id >= AttributeId::Bottom) ||
         (id <= AttributeId::LeftF && id >= AttributeId::BottomF);
}

// There is no markup without an exporter.
HRESULT qvPDFObject::OnGetAttribute(const Attribute& attribute) {
  if (attribute.Id != AttributeId::XAML) return S_OK;
  qvReportDoc* const document = GetDocument();
  if (!document) return E_NOTIMPL;
  std::string markup;
  const HRESULT result = document->GetServices().RenderToXpsMarkup(*document, *this, markup);
  if (SUCCEEDED(result)) NeedDetails().markup = qvString::FromUTF8(markup);
  return result;
}

const qvString& qvPDFObject::GetLastMarkup() const {
  return GetDetails().markup;
}

HRESULT qvPDFObject::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name && HasUniqueName(GetType()) && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  if (IsEdge(attribute)) NotifyState(qvRefreshObjectMoved);
  // What was only seen on screens is printed as part of the page.
  if (attribute.Id == AttributeId::Annotation && !flags_.annotation && GetAnnotationSource()) {
    flags_.visible = true;
  }
  const bool names_layer = !layer_.IsEmpty() && attribute.Name == u"LayerID" && GetDocument();
  return names_layer && !GetDocument()->FindLayerGroup(layer_) ? E_FAIL : S_OK;
}

// ---- Drawing ----

void qvAddQuads(qvPathBuilder& path, std::span<const qvPoint> quads) {
  for (std::size_t i = 0; i + 4 <= quads.size(); i += 4) {
    // Files give the corners line by line: the last two change places.
    for (const std::size_t corner : {0, 1, 3, 2}) {
      const qvPoint& point = quads[i + corner];
      const qvPointF to{static_cast<float>(point.x), static_cast<float>(point.y)};
      corner == 0 ? path.MoveTo(to) : path.LineTo(to);
    }
    path.Close();
  }
}

void qvPDFObject::Draw(qvDC& dc) {
  const qvRef<qvPDFObject> alive(this);
  if (dc.ExportObject(*this)) return;
  IqvDrawingOwner* const former = dc.SetOwner(this);
  const qvString& link = GetHyperLink();
  dc.SetCurrentObject(link.IsEmpty() ? std::string() : link.ToUTF8());

  qvClipRef clip = GetDrawnClip();
  if (flags_.clips_to_boundaries) {
    const auto& quads = GetQuadPoints();
    if (quads.empty() || quads.size() % 4 != 0) {
      clip = qvClip::Rectangle(std::move(clip), GetCoveredRect());
    } else {
      qvPathBuilder area;
      qvAddQuads(area, quads);
      clip = qvClip::Path(std::move(clip), area.Finish(), FillRule::Winding);
    }
  }
  dc.SetClipPath(clip);

  if (!qvEngineState().keep_original_colors) {
    dc.SetColors(nullptr, nullptr);
  } else if (qvObject::IsModified()) {
    // Its opacity is part of the plain colour only.
    dc.SetColors(IfItLooksLike(fill_color_, GetOpacity() == 100 ? fill_.color : qvNoColor),
                 IfItLooksLike(stroke_color_, pen_.GetColor()));
  } else {
    dc.SetColors(fill_color_, stroke_color_);
  }
  static const qvTransparency opaque;
  dc.SetTransparency(transparency_ ? *transparency_ : opaque);
  flags_.border_drawn = false;
  DrawContent(dc);
  dc.SetOwner(former);
}

void qvPDFObject::DrawContent(qvDC& dc) {
  if (!path_) return;
  dc.SelectPen(pen_);
  dc.SelectBrush(fill_);
  dc.DrawPath(path_, GetFillRule());
}

bool qvPDFObject::ShowsMarks(const qvDC& dc) const {
  return !dc.output && !dc.exporting && GetDocument() && GetDocument()->IsEditing();
}

std::optional<PDFAppearance> qvPDFObject::GetMouseAppearance() const {
  const qvReportView* const view = GetView();
  return view ? view->GetMouseAppearance(*this) : std::nullopt;
}

void qvPDFObject::DrawBorder(qvDC& dc, bool force) {
  if (flags_.border_drawn && GetAnnotationSource() && !force) return;  // with its picture
  const qvObjectBorder& border = GetBorder();
  const bool has_border = border.width != 0 && border.color != qvNoColor;
  flags_.border_drawn = force || has_border || (flags_.selected && ShowsMarks(dc));
  if (!flags_.border_drawn) return;
  const COLORREF color = border.color == qvNoColor ? mark_color : border.color;
  dc.SetColors(nullptr, nullptr);  // those were of what it surrounds
  dc.SelectPen(qvPen(static_cast<float>(border.width) * 20, color));
  dc.SelectBrush(qvFill::None());
  if (border.style == qvObjectBorder::Style::Underline) {
    dc.DrawLine(rect_.left, rect_.bottom, rect_.right, rect_.bottom);
  } else {
    DrawTurnedRect(dc);
  }
}

void qvPDFObject::DrawTurnedRect(qvDC& dc) const {
  const qvMatrix turn = GetTurn();
  if (turn.IsIdentity()) return dc.DrawRectangle(rect_);
  qvPathBuilder outline;
  outline.AddRectangle(rect_);
  dc.DrawPath(outline.Finish()->Transformed(turn), FillRule::Winding);
}

void qvPDFObject::DrawFocusFrame(qvDC& dc, COLORREF color, bool force) {
  if (flags_.border_drawn || dc.output || !GetDocument()) return;
  if (!force && !ShowsMarks(dc)) return;
  dc.SelectPen(qvPen(static_cast<float>(std::max(GetBorder().width, 1)) * 20, color));
  dc.SelectBrush(qvFill::None());
  DrawTurnedRect(dc);
}

void qvPDFObject::DrawOutline(qvDC& dc) {
  dc.SelectPen(qvPen(1, mark_color));
  dc.SelectBrush(qvFill::None());
  DrawTurnedRect(dc);
}

void qvPDFObject::DrawHandles(qvDC& dc) {
  const auto points = HandlePoints(GetIntegerRect());
  const std::size_t count = flags_.edge_handles ? 8 : 4;
  const qvMatrix turn = GetTurn();
  for (std::size_t i = 0; i < count; ++i)
    DrawHandle(dc, Turned(points[i], turn));
}

void qvPDFObject::DrawHandle(qvDC& dc, qvPoint point) const {
  const std::int32_t half = MulDiv(handle_size, 100, std::max(dc.zoom, 1)) / 2;
  const qvReportDoc* const document = GetDocument();
  const bool is_first = document && document->GetSelectedObjectCount() > 1 &&
                        document->GetPrimarySelectedObject() == this;
  dc.SelectPen(qvPen());
  dc.SelectBrush(qvFill::Solid(is_first ? qvRGB(255, 255, 255) : 0));
  const qvRect square{point.x - half, point.y - half, point.x + half, point.y + half};
  dc.DrawRectangle({static_cast<float>(square.left), static_cast<float>(square.top),
                    static_cast<float>(square.right), static_cast<float>(square.bottom)});
}

// ---- The mouse ----

int qvPDFObject::HitTestHandle(qvPoint point) const {
  const qvRect rect = GetIntegerRect().Normalized();
  if (rect == qvRect()) return Nowhere;
  point = Turned(point, GetTurn().Inverse().value_or(qvMatrix()));
  if (flags_.selected) {
    const auto points = HandlePoints(rect);
    const std::size_t count = flags_.edge_handles ? 8 : 4;
    for (std::size_t i = 0; i < count; ++i) {
      if (IsNear(point, points[i])) return static_cast<int>(i) + 1;
    }
  }
  const qvRect reach = rect.Inflated(edge_reach, edge_reach);
  const bool hit = point.x >= reach.left && point.x <= reach.right && point.y >= reach.top &&
                   point.y <= reach.bottom;
  return hit ? Inside : Nowhere;
}

bool qvPDFObject::IsInsideRect(const qvRect& rect) const {
  const qvRect own = qvRounded(GetCoveredRect());
  return own.left >= rect.left && own.right <= rect.right && own.top >= rect.top &&
         own.bottom <= rect.bottom;
}

bool qvPDFObject::IntersectsRect(const qvRect& rect) const {
  qvRect own = qvRounded(GetCoveredRect());
  own.right = std::max(own.right, own.left + 1);
  own.bottom = std::max(own.bottom, own.top + 1);
  return !own.Intersected(rect).IsEmpty();
}

// ---- Moving ----

void qvPDFObject::ConstrainRect(qvRectF& rect) const {
  if (HasValidText()) {
    if (rect.left > rect.right) rect.right = rect.left + 1;
    if (rect.top > rect.bottom) rect.bottom = rect.top + 1;
  }
  if (GetTracking() != Tracking::Constrained) return;
  if (std::fabs(rect.Width()) > std::fabs(rect.Height())) {
    rect.bottom = rect.top + rect.Width();
  } else {
    rect.right = rect.left + rect.Height();
  }
}

void qvPDFObject::Move(float dx, float dy) {
  Move(rect_.Offset(dx, dy));
}

void qvPDFObject::Move(const qvRectF& rect) {
  const qvRectF old = rect_;
  qvRectF now = rect;
  ConstrainRect(now);
  if (now == old) return;
  const qvRectF covered = GetCoveredRect();
  rect_ = now;
  TransformLook(qvMatrix::Translation(rect_.left - old.left, rect_.top - old.top));

  SetModified(true);
  NotifyState(qvRefreshObjectMoved);
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  document->ObjectChanged(*this);
  document->InvalidateArea(covered, page_);
  Invalidate(qvRefreshObjectMoved);
}

void qvPDFObject::SetEdges(const qvRectF& rect) {
  const qvMatrix move = qvMatrix::Translation(rect.left - rect_.left, rect.top - rect_.top);
  rect_ = rect;
  if (!move.IsIdentity()) TransformPaint(move);
}

void qvPDFObject::TransformPaint(const qvMatrix& matrix) {
  clip_ = qvClip::Moved(clip_, matrix);
  if (const auto* const brush = dynamic_cast<const qvBrush*>(fill_.brush.get())) {
    if (const qvRef<qvBrush> moved = brush->MakeMoved(matrix)) {
      fill_.brush = qvRef<IqvFill>(moved.get());
    }
  }
  if (!transparency_ || !transparency_->soft_mask) return;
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

qvPoint qvPDFObject::ResizeByHandle(int handle, qvPoint by) {
  const bool moves_left = handle == TopLeft || handle == BottomLeft || handle == LeftEdge;
  const bool moves_right = handle == TopRight || handle == BottomRight || handle == RightEdge;
  const bool moves_top = handle == TopLeft || handle == TopRight || handle == TopEdge;
  const bool moves_bottom = handle == BottomLeft || handle == BottomRight || handle == BottomEdge;
  const qvRect old = GetIntegerRect();
  qvRectF rect{static_cast<float>(old.left), static_cast<float>(old.top),
               static_cast<float>(old.right), static_cast<float>(old.bottom)};
  if (moves_left) rect.left += static_cast<float>(by.x);
  if (moves_right) rect.right += static_cast<float>(by.x);
  if (moves_top) rect.top += static_cast<float>(by.y);
  if (moves_bottom) rect.bottom += static_cast<float>(by.y);
  Move(rect);
  const qvRect now = GetIntegerRect();
  return {moves_left    ? now.left - old.left
          : moves_right ? now.right - old.right
                        : 0,
          moves_top      ? now.top - old.top
          : moves_bottom ? now.bottom - old.bottom
                         : 0};
}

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
      const qvMatrix turn = qvMatrix::Rotation(degrees);
      const qvPointF from = turn.Apply({r.left, r.top});
      const qvPointF to = turn.Apply({r.right, r.bottom});
      rect_ = {from.x, from.y, to.x, to.y};
    }
  }
}

// ---- What the document does with it ----

void qvPDFObject::Transform(const qvMatrix& of_page) {
  const qvMatrix matrix = AsItMoves(of_page);
  const qvPointF from = matrix.Apply({rect_.left, rect_.top});
  const qvPointF to = matrix.Apply({rect_.right, rect_.bottom});
  rect_ = {from.x, from.y, to.x, to.y};
  NormalizeRect();
  TransformLook(matrix);
  pen_ = pen_.Transformed(matrix);
  if (details_) details_->clip_codes = nullptr;
  TransformText(matrix);
}

void qvPDFObject::MakeIndependent() {
  source_ = {};
  SetModified(true);
  if (!details_ || !details_->annotation || !GetDocument()) return;
  details_->annotation = details_->annotation->Clone(GetDocument()->GetClasses());
}

const qvString& qvPDFObject::NeedName() {
  if (page_ != no_page && GetName().IsEmpty() && GetDocument()) {
    GetDocument()->MakeUniqueObjectName(*this);
  }
  return GetName();
}

// ---- State ----

void qvPDFObject::NotifyState(Varkel::Folvane::qvRefreshEventReasons reason) {
  if (!flags_.notifies) return;
  qvReportView* const view = GetView();
  if (!view || !view->GetDocument().GetNotifyContainer()) return;
  if (IqvControlContainer* const container = view->GetContainer()) {
    container->NotifyStateChange(reason, this, 0);
  }
}

void qvPDFObject::Invalidate(Varkel::Folvane::qvRefreshEventReasons reason) const {
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  document->InvalidateArea(GetCoveredRect(), page_);
  qvReportView* const view = document->ResolveView();
  IqvControlContainer* const container = view ? view->GetContainer() : nullptr;
  if (!container) return;
  if (reason != qvRefreshReasonUnknown) container->SetRefreshEventReason(reason, true);
  if (container->GetAutoRefresh()) {
    container->Fire_Refresh();
    container->SetRefreshEventReason(qvRefreshReasonUnknown, false);
  }
}

void qvPDFObject::EnsureVisible() {
  qvReportDoc* document = GetDocument();
  // Cells lie on the page of their table.
  if (document && document->GetUsage() == DocumentUsage::TableCell)
    document = document->GetParentDocument();
  if (!document) return;
  const bool turns = page_ != no_page;
  if (turns) document->SetCurrentPage(static_cast<std::size_t>(page_));
  qvReportView* const view = document->ResolveView();
  if (!view) return;
  if (turns) document->SetRefreshEventReason(qvRefreshPageScrolledIntoView, true);
  view->ScrollIntoView(qvRounded(GetCoveredRect()));
}

void qvPDFObject::SetSelected(bool selected) {
  if (flags_.selected == selected) return;
  const qvRef<qvPDFObject> alive(this);
  flags_.selected = selected;
  qvReportDoc* const document = GetDocument();
  if (document) document->SelectionChanged(*this, selected);
  NotifyState(qvRefreshSelectedObjectChange);
  Invalidate(qvRefreshReasonUnknown);
  qvReportView* const view = GetView();
  if (!view) return;
  IqvControlContainer* const container = view->GetContainer();
  if (container && !container->GetAutoRefresh()) return;
  document->topDocument().GetContainer()->Fire_SelectedObjectChange();
}

void qvPDFObject::SetLocked(bool locked) {
  SetSelected(false);
  flags_.locked = locked;
}

void qvPDFObject::SetActive(bool active) {
  if (flags_.active == active) return;
  const qvRef<qvPDFObject> alive(this);
  // An edit ends by coming here again, once its text is back.
  if (IqvTextEditor* const editor = GetTextEditor(); editor && editor->GetEditedObject() == this)
    return editor->EndEdit();
  flags_.active = active;
  OnActiveChanged();
  if (active && GetDocument()) GetDocument()->topDocument().may_have_active_ = true;
  if (GetDocument()) GetDocument()->InvalidatePageCache(*this);  // a text may reach far
  NotifyState(qvRefreshObjectActiveStateChange);
  Invalidate(qvRefreshObjectActiveStateChange);

  qvReportDoc* const document = GetDocument();
  const bool is_running =
      document && document->GetReportState() == qvReportDoc::ReportState::qvReportStateRun;
  if (!is_running || !TakesEvents()) return;
  const qvObjectEvent event = active ? qvObjectEvent::Focus : qvObjectEvent::Blur;
  if (document->GetContainer().CanContinuePDFAction(static_cast<int>(event), this)) {
    RunScriptEvent(event);
  }
}

// ---- Events ----

namespace {

// Their names for scripts, and where annotations keep their actions.
struct EventNames {
  const char* name;
  std::string_view key;
};
constexpr EventNames event_names[qvObjectEventCount] = {{"Mouse Enter", "E"},
                                                        {"Mouse Leave", "X"},
                                                        {"Mouse Down", "D"},
                                                        {"Mouse Up", "U"},
                                                        {"Focus", "Fo"},
                                                        {"Blur", "Bl"},
                                                        {"Annot Page Open", "PO"},
                                                        {"Annot Page Close", "PC"},
                                                        {"Annot Page Visible", "PV"},
                                                        {"Annot Page Invisible", "PI"}};

constexpr std::size_t IndexOf(qvObjectEvent event) {
  return static_cast<std::size_t>(event) - 1;
}
constexpr std::size_t click = IndexOf(qvObjectEvent::MouseUp);

// A click does what the annotation itself says, if it says anything.
qvPDFAction* FindAction(qvPDFAnnot& annotation, std::size_t index) {
  if (index == click && annotation.A.Get()) return annotation.A.Get();
  qvPDFAdditionalActions* const more = annotation.AA.Get();
  return more ? more->GetAction(event_names[index].key) : nullptr;
}

// False when there is none now, so that the one among the additional actions has to go as well.
bool WriteClick(qvPDFAnnot& annotation, const qvRef<qvPDFAction>& action) {
  if (auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(&annotation)) {
    const auto* const go = dynamic_cast<qvPDFActionGoTo*>(action.get());
    if (go && go->Next.IsEmpty() && go->D.Get() == link->Dest.Get()) return true;
    link->Dest.Clear();
  }
  if (!action) {
    annotation.A.Clear();
  } else if (action != FindAction(annotation, click)) {
    annotation.A.Set(action);
  }
  return action.get() != nullptr;
}

}  // namespace

void qvPDFObject::LoadActions() {
  Details& details = *details_;
  details.actions = std::make_unique<Details::Actions>();
  if (!details.annotation) return;
  for (std::size_t i = 0; i < qvObjectEventCount; ++i) {
    qvPDFAction* const in_file = FindAction(*details.annotation->Get(), i);
    const qvRef<qvAction> action = qvAction::CreateFromPDFAction(in_file, GetDocument());
    if (action) (*details.actions)[i] = {action, action->GetSharedName()};
  }
  // A link may say where it leads without an action.
  const auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(details.annotation->Get().get());
  if (!link || (*details.actions)[click].object || !link->Dest.Get()) return;
  const auto go = qvMakeRef<qvPDFActionGoTo>();
  go->D.Set(qvRef<qvPDFDestination>(link->Dest.Get()));
  const qvRef<qvAction> action = qvAction::CreateFromPDFAction(go.get(), GetDocument());
  (*details.actions)[click] = {action, action->GetSharedName()};
}

void qvPDFObject::ForgetActions() {
  if (details_) details_->actions = nullptr;
}

void qvPDFObject::WriteActions(qvPDFAnnot& annotation) {
  if (!details_ || !details_->actions) return;  // as they were
  for (std::size_t i = 0; i < qvObjectEventCount; ++i) {
    qvSharedReference& reference = (*details_->actions)[i];
    const qvAction* const own = qvFindAction(*this, reference);
    if (!own && !reference.name.empty()) continue;  // known by name only: the file knows better
    const qvRef<qvPDFAction> action = own ? own->CreatePDFAction() : nullptr;
    if (i == click && WriteClick(annotation, action)) continue;
    if (action == FindAction(annotation, i)) continue;
    // Others may have the same.
    const auto more = qvCopyAdditionalActions(annotation.AA.Get());
    more->SetAction(event_names[i].key, action);
    annotation.AA.Set(more);
  }
}

qvSharedReference* qvPDFObject::GetActionReference(qvObjectEvent event, bool make) {
  const std::size_t index = IndexOf(event);
  if (index >= qvObjectEventCount || (!make && !details_)) return nullptr;
  Details& details = NeedDetails();
  if (!details.actions) {
    // Pages tell all their annotations of their events; few have anything to do then.
    const qvPDFAnnot* const annotation = GetSourceAnnotation().get();
    if (!make && (!annotation || (index != click && annotation->AA.IsEmpty()))) return nullptr;
    LoadActions();
  }
  return &(*details.actions)[index];
}

qvAction* qvPDFObject::GetAction(qvObjectEvent event) {
  qvSharedReference* const reference = GetActionReference(event, false);
  return reference ? qvFindAction(*this, *reference) : nullptr;
}

void qvPDFObject::SetAction(qvObjectEvent event, qvRef<qvAction> action) {
  qvSharedReference* const reference = GetActionReference(event, action.get() != nullptr);
  if (!reference) return;
  *reference = {action, action ? action->GetSharedName() : std::string()};
  SetModified(true);
}

bool qvPDFObject::RunScriptEvent(qvObjectEvent event) {
  qvAction* const action = GetAction(event);
  // While the focus moves, the editor draws anyway.
  const bool moves_focus = event == qvObjectEvent::Focus || event == qvObjectEvent::Blur;
  return action && action->Run(this, event_names[IndexOf(event)].name,
                               moves_focus ? qvAction::Refresh::No : qvAction::Refresh::Yes);
}

bool qvPDFObject::OnMouseAction(MouseAction action) {
  struct Meaning {
    MouseAction action;
    qvObjectEvent event;
  };
  static constexpr Meaning meanings[] = {{MouseAction::Down, qvObjectEvent::MouseDown},
                                         {MouseAction::Up, qvObjectEvent::MouseUp},
                                         {MouseAction::Enter, qvObjectEvent::MouseEnter},
                                         {MouseAction::Leave, qvObjectEvent::MouseLeave}};
  const auto meaning = std::ranges::find(meanings, action, &Meaning::action);
  if (meaning == std::end(meanings) || !GetDocument()) return false;
  RunScriptEvent(meaning->event);
  return true;
}

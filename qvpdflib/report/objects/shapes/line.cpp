/*
 * Draws straight lines and arrows, finds them under the mouse and carries lines to and from
 * annotations. Both kinds run from the left top of their rectangle to its right bottom, and the
 * rectangle may be reversed, so code that needs a box normalizes a copy and leaves the stored one
 * alone. The shared base handles the two ends, the way between them and the marking colour. A line
 * is stroked with its pen, whereas an arrow is built as a closed outline and filled.
 */
#include "report/objects/shapes/line.h"

#include <array>
#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/shapes/shape_rows.h"

namespace {

// In twips, so 5 points to each side of an end, against 2 points beside the line itself.
constexpr std::int32_t end_reach = 100;
constexpr std::int32_t line_reach = 40;
constexpr COLORREF outline_color = qvRGB(160, 160, 160);

// Tests a square around b, edges included, not a circle.
bool IsWithin(qvPoint a, qvPoint b, std::int32_t reach) {
  return std::abs(a.x - b.x) <= reach && std::abs(a.y - b.y) <= reach;
}

// Does the way from one point to the other pass the point? The ends themselves belong to the
// handles.
bool PassesNear(qvPoint from, qvPoint to, qvPoint point) {
  // Describes the way as a share from 0 to 1 and narrows it for x and y in turn. From (0, 0) to
  // (1000, 0) with the point (500, 30), it starts as 0.04 to 0.96, x cuts it to 0.46 to 0.54, and
  // y leaves it, as 30 is below 40. Something remains, so the line is hit.
  const double dx = to.x - from.x;
  const double dy = to.y - from.y;
  const double longer = std::max(std::fabs(dx), std::fabs(dy));
  // Two ends in one place leave no way between them, and the division below would have no meaning.
  if (longer == 0) return false;
  // The part of the way on which both distances are below the reach.
  double start = line_reach / longer;
  // Ways of up to 80 twips have nothing left between their ends: at 80 both bounds are 0.5, and
  // the final comparison fails.
  double end = 1 - start;
  const auto limit = [&](double at, double step) {
    // Without a step in this direction the distance is the same all along: either it rules out the
    // whole way, by an end below any start, or it limits nothing.
    if (step == 0) {
      if (std::fabs(at) >= line_reach) end = -1;
      return;
    }
    const double a = (at - line_reach) / step;
    const double b = (at + line_reach) / step;
    // A way to the left or upwards has a negative step, which swaps the two bounds; min and max
    // put them in order again.
    start = std::max(start, std::min(a, b));
    end = std::min(end, std::max(a, b));
  };
  limit(point.x - from.x, dx);
  limit(point.y - from.y, dy);
  return start < end;
}

}  // namespace

// ---- Both ----

void qvSegment::Init() {
  print_when_ = qvPrintWhen::Always;
  qvPDFObject::Init();
}

COLORREF qvSegment::GetDrawnColor() const {
  const qvReportDoc* const document = GetDocument();
  // Needs a print condition, a document and its design state together; otherwise the pen's own
  // colour is used.
  const bool is_marked =
      print_when_ != qvPrintWhen::Always && document &&
      document->GetReportState() == qvReportDoc::ReportState::qvReportStateDesign;
  return is_marked ? qvRGB(0, 255, 0) : GetPen().GetColor();
}

void qvSegment::DrawHandles(qvDC& dc) {
  const qvRect rect = GetIntegerRect();
  DrawHandle(dc, {rect.left, rect.top});
  DrawHandle(dc, {rect.right, rect.bottom});
}

int qvSegment::HitTestHandle(qvPoint point) const {
  const qvRect rect = GetIntegerRect();
  const qvPoint start{rect.left, rect.top};
  const qvPoint end{rect.right, rect.bottom};
  // The names stand for the start and the end of the line, wherever these lie, as the rectangle
  // isn't normalized. On a very short line both ends can be in reach, and then the start wins.
  if (GetSelected() && IsWithin(point, start, end_reach)) return TopLeft;
  if (GetSelected() && IsWithin(point, end, end_reach)) return BottomRight;
  return PassesNear(start, end, point) ? Inside : Nowhere;
}

void qvSegment::ConstrainRect(qvRectF& rect) const {
  if (GetTracking() != Tracking::Constrained) return;
  // Keeps the longer direction and flattens the other: 300 by -500 becomes vertical. Equal lengths
  // become vertical too. The start stays where it is, only the end moves.
  if (std::fabs(rect.Width()) > std::fabs(rect.Height())) {
    rect.bottom = rect.top;
  } else {
    rect.right = rect.left;
  }
}

HRESULT qvSegment::OnAttributeChanged(const Attribute& attribute) {
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  // Global attributes and failed changes don't mark the object as modified.
  if (SUCCEEDED(result) && !attribute.Is(AttributeIsGlobal)) SetModified(true);
  return result;
}

// ---- Line ----

const AttributeTable& qvLine::GetAttributeTable() const {
  using Rows = qvShapeRows;
  static constexpr auto rows =
      qvJoinRows(Rows::NameAndPlace, Rows::StrokeColor, Rows::StrokeWidth, Rows::StrokeStyle,
                 Rows::Locked, Rows::PrintWhen<qvSegment>(5), Rows::Styles, Rows::StylesF,
                 Rows::ObjectTypeOf(qvObjectTypeLine), Rows::Hidden, Rows::Annotation,
                 Rows::CapsAndJoins, Rows::Clip, Rows::LayerID, Rows::Visible, Rows::Source);
  static const AttributeTable table(rows);
  return table;
}

// A clip that was made for the line's own box would cut off half of its width.
qvClipRef qvLine::GetDrawnClip() const {
  // Clip points count from the upper left of the normalized box. A line from (100, 500) to (700,
  // 200) has its ends at (0, 300) and (600, 0) there. If both are found within 10 twips among the
  // points, the clip is taken for the line's own box and dropped.
  const qvClipRef& clip = GetClip();
  if (!clip || GetPath()) return clip;  // a content means its clips as they are
  const qvRect rect = GetIntegerRect();
  const qvRect box = rect.Normalized();
  const auto has = [codes = GetClipCodes(), &box](std::int32_t x, std::int32_t y) {
    return std::any_of(codes.points.begin(), codes.points.end(), [&](const qvPoint& point) {
      return IsWithin(point, {x - box.left, y - box.top}, 10);
    });
  };
  return has(rect.left, rect.top) && has(rect.right, rect.bottom) ? nullptr : clip;
}

void qvLine::DrawContent(qvDC& dc) {
  // Once the forms are drawn, nothing of the line itself is added.
  if (DrawForms(dc)) return;
  qvPen pen = GetPen();
  // Works on a copy, so that neither the marking colour nor the converted width gets into the
  // stored pen.
  pen.SetWidthInPoints(qvTwipsToPoints(pen.GetWidth()), GetDrawnColor());
  dc.SelectPen(pen);
  dc.SelectBrush(GetPath() ? GetFill() : qvFill::None());
  const qvRectF& rect = GetBoundRect();
  if (!GetPath()) return dc.DrawLine(rect.left, rect.top, rect.right, rect.bottom);
  // That of a content may be closed, and filled.
  qvPathBuilder line;
  line.MoveTo({rect.left, rect.top});
  line.LineTo({rect.right, rect.bottom});
  // The line is rebuilt from the rectangle, so just the closing is taken over from the path, and
  // just when it is the last verb.
  if (GetPath()->Verbs().back() == qvPath::Verb::Close) line.Close();
  dc.DrawPath(line.Finish(), GetFillRule());
}

void qvLine::DrawBorder(qvDC& dc, bool force) {
  if (force) qvPDFObject::DrawBorder(dc, force);
}

void qvLine::DrawOutline(qvDC& dc) {
  qvPen pen = GetPen();
  // A copy again, with a two-hundredth of the width: 600 becomes 3.
  pen.SetWidth(pen.GetWidth() / 200);
  pen.SetColor(outline_color);
  dc.SelectPen(pen);
  const qvRectF& rect = GetBoundRect();
  dc.DrawLine(rect.left, rect.top, rect.right, rect.bottom);
}

HRESULT qvLine::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  const qvAnnotationKeys keys(annotation);
  // With fewer than two ends the rectangle of the base class stays. It is set unsorted on purpose
  // of the line's direction, as sorting it would mirror lines that rise to the right.
  if (const std::vector<qvPointF> ends = keys.GetPoints("L"); ends.size() >= 2) {
    const qvPointF start = GetPageMatrix().Apply(ends[0]);
    const qvPointF end = GetPageMatrix().Apply(ends[1]);
    SetBoundRect(qvRectF{start.x, start.y, end.x, end.y});
  }
  qvPen pen = keys.GetPen();
  // A line consists of nothing but its stroke, so a missing colour becomes black.
  if (pen.GetColor() == qvNoColor) pen.SetColor(0);
  SetPen(pen);
  return result;
}

void qvLine::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  const qvRectF& rect = GetBoundRect();
  // Written from start to end, in the order in which ReadFromPDFAnnotation takes them, so the
  // direction survives.
  const qvPointF ends[] = {{rect.left, rect.top}, {rect.right, rect.bottom}};
  description.keys.SetPoints("L", ends, GetMatrixToAnnotation());
  description.keys.SetPen(GetPen());
}

// A flat line has a box as well, with room for its caps.
qvRectF qvLine::GetAppearanceRect() const {
  // At least a point, and otherwise the full width of the pen, on each of the four sides.
  const float reach = std::max(GetPen().GetWidth(), 20.0f);
  return GetAnnotatedRect().Inflated(reach, reach);
}

// Its ends may stand at the edge of a clip, as they have no width of their own.
qvRectF qvLine::GetShownRect() const {
  const qvRectF rect = GetBoundRect();
  const float length = std::hypot(rect.Width(), rect.Height());
  const float reach = std::max(GetPen().GetWidth(), 2.0f) / 2;
  // Caps other than butt reach past the ends, so the room is the same on all sides. This branch
  // also keeps a length of 0 away from the division below.
  if (length == 0 || GetPen().GetLineCap() != LineCap::Butt)
    return rect.Normalized().Inflated(reach, reach);
  // A butt line is widened just across its direction. With a width of 40, a line of 600 by 800 has
  // a length of 1000 and gains 16 to the left and right and 12 above and below; a horizontal one
  // gains 20 above and below and nothing at its ends.
  return rect.Normalized().Inflated(reach * std::fabs(rect.Height()) / length,
                                    reach * std::fabs(rect.Width()) / length);
}

// ---- Arrow ----

qvArrow::qvArrow(qvReportDoc* document) : qvSegment(qvObjectTypeArrow, document) {
  // Three points, the same as the default of the ArrowWidth row, so both have to change together.
  SetPen(qvPen(qvPointsToTwips(3), 0));
}

void qvArrow::Init() {
  // These values have to match the defaults of the rows below and of the members in the class.
  head_width_ = 8;
  heads_ = Heads::AtEnd;
  head_style_ = HeadStyle::Triangle;
  qvSegment::Init();
}

const AttributeTable& qvArrow::GetAttributeTable() const {
  using Rows = qvShapeRows;
  // Takes the shared row for its number and access and changes what differs: the width is a free
  // number here, so the list of choices is emptied.
  static constexpr Attribute arrow_width = [] {
    Attribute row = Rows::StrokeWidth;
    row.Name = u"ArrowWidth";
    row.Type = AttributeType::Single;
    row.Default = 3;
    row.Values = {};
    return row;
  }();
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace, Rows::StrokeColor, arrow_width,
      Attribute{.Id = 10,
                .Category = '*',
                .Name = u"ArrowHeadWidth",
                .Type = AttributeType::Int32,
                .Default = 8,
                .HelpString = u"Stroke width",
                .Access = qvAccess<qvArrow>([](const qvArrow& arrow) { return arrow.head_width_; },
                                            [](qvArrow& arrow, AttributeValue&& value) {
                                              arrow.head_width_ = value.ToInteger();
                                            })},
      Rows::Locked, Rows::PrintWhen<qvSegment>(5), Rows::ObjectTypeOf(qvObjectTypeArrow),
      Attribute{.Id = 7,
                .Category = '*',
                .Name = u"ArrowHeadLocation",
                .Type = AttributeType::Enum,
                .HelpString = u"Arrow Head Location",
                .Values = u"/0Second End Only/1First End Only/2Both Ends",
                .Access = qvAccess<qvArrow>([](const qvArrow& arrow) { return arrow.heads_; },
                                            [](qvArrow& arrow, AttributeValue&& value) {
                                              arrow.heads_ = Heads(value.ToInteger());
                                            })},
      Attribute{.Id = 8,
                .Category = '*',
                .Name = u"ArrowHeadStyle",
                .Type = AttributeType::Enum,
                .HelpString = u"Arrow Head Style",
                .Values = u"/0Filled Triangle/1Two Lines",
                .Access = qvAccess<qvArrow>([](const qvArrow& arrow) { return arrow.head_style_; },
                                            [](qvArrow& arrow, AttributeValue&& value) {
                                              arrow.head_style_ = HeadStyle(value.ToInteger());
                                            })});
  static const AttributeTable table(rows);
  return table;
}

// Laid along the x axis from the start first, then turned to where it points. The lower half
// mirrors the upper one.
qvPathRef qvArrow::MakeOutline() const {
  // With a length of 1000, a pen of 60 and a filled head of 8 points at the end, the head is 160
  // long and the upper half runs (0, 30), (840, 30), (840, 106.7), (1000, 0). With two lines the
  // shaft goes on to 920, while the corner stays at 840.
  const qvRectF& rect = GetBoundRect();
  const float length = std::hypot(rect.Width(), rect.Height());
  const float half_width = std::max(GetPen().GetWidth(), 0.0f) / 2;
  const auto head = qvPointsToTwips(static_cast<float>(head_width_));
  // Measured from the axis to one side, so the whole head is a third wider than it is long.
  const float spread = head * 2 / 3;
  // Where the shaft meets the head: two lines are hollow behind.
  const float neck = head_style_ == HeadStyle::Lines ? head / 2 : head;
  const bool at_start = heads_ == Heads::AtStart || heads_ == Heads::AtBoth;
  const bool at_end = heads_ != Heads::AtStart;

  std::vector<qvPointF> upper;
  if (at_start) {
    // Tip, outer corner, neck: the half runs from the start to the end, so the head at the end
    // lists the same three in reverse.
    upper.insert(upper.end(), {{0, 0}, {head, spread}, {neck, half_width}});
  } else {
    upper.push_back({0, half_width});
  }
  if (at_end) {
    upper.insert(upper.end(), {{length - neck, half_width}, {length - head, spread}, {length, 0}});
  } else {
    upper.push_back({length, half_width});
  }

  // The signs of both sides count, so the angle is right for all four directions of an unsorted
  // rectangle. The matrix then turns around the start and moves it to the rectangle's left top.
  const double angle = std::atan2(rect.Height(), rect.Width());
  const double cosine = std::cos(angle);
  const double sine = std::sin(angle);
  const qvMatrix place{cosine, sine, -sine, cosine, rect.left, rect.top};
  qvPathBuilder outline;
  for (const qvPointF& point : upper)
    outline.LineTo(place.Apply(point));
  for (auto point = upper.rbegin(); point != upper.rend(); ++point) {
    // Walks back from the end to the start. Points on the axis, such as the tips, are their own
    // mirror image and would be there twice.
    if (point->y != 0) outline.LineTo(place.Apply({point->x, -point->y}));
  }
  outline.Close();
  return outline.Finish();
}

void qvArrow::DrawContent(qvDC& dc) {
  const COLORREF color = GetDrawnColor();
  // The pen of a point in the fill's colour goes around the outline as well, so the drawn arrow is
  // half a point larger on each side.
  dc.SelectPen(qvPen(20, color));
  dc.SelectBrush(qvFill::Solid(color));
  dc.DrawPath(MakeOutline(), FillRule::EvenOdd);
}

void qvArrow::DrawBorder(qvDC& dc, bool force) {
  if (force) qvPDFObject::DrawBorder(dc, force);
}

void qvArrow::DrawOutline(qvDC& dc) {
  dc.SelectPen(qvPen(1, outline_color));
  dc.SelectBrush(qvFill::Solid(0));
  dc.DrawPath(MakeOutline(), FillRule::EvenOdd);
}

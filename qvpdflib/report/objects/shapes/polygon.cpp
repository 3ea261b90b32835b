/*
 * Keeps a polygon in one of two forms and draws, edits and saves it from there: a path as a
 * content brought it, or lists of relative points with an operation for each. The path wins while
 * it exists; the lists are filled from it on demand, and edits of points drop it first. GetPoint
 * and ToRelative convert between the lists and the page, through rotation and rectangle. Drawing
 * with the mouse is a state of its own, in which the lists hold plain coordinates until
 * FinishDrawing scales them.
 */
#include "report/objects/shapes/polygon.h"

#include <algorithm>
#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/shapes/shape_rows.h"

// One pattern serves both directions, with the list as a template argument. Each row sets its list
// alone, so x and y can differ in length for a while; GetPointCount goes by the shorter one.
struct qvPolygon::RowMakers {
  template <auto List>
  static constexpr Attribute Places(std::uint16_t id, std::u16string_view name,
                                    std::u16string_view help) {
    return {.Id = id,
            .Name = name,
            .Type = AttributeType::FloatArray,
            .Options = AttributeIsHidden,
            .HelpString = help,
            .Access = qvAccess<qvPolygon>(
                [](const qvPolygon& polygon) { return (*polygon.lists_).*List; },
                [](qvPolygon& polygon, AttributeValue&& value) {
                  polygon.lists_.Set(List, value.Take<AttributeValue::Floats>());
                })};
  }
  // Places in whole numbers, which are all that old records have.
  template <auto List>
  static constexpr Attribute WholePlaces(std::uint16_t id, std::u16string_view name,
                                         std::u16string_view help) {
    return {.Id = id,
            .Name = name,
            .Type = AttributeType::Array,
            .Options = AttributeIsHidden,
            .HelpString = help,
            .Access = qvAccess<qvPolygon>(
                [](const qvPolygon& polygon) {
                  AttributeValue::Integers places;
                  // Rounded up, so 3333.3 is given as 3334; the exact places are in the float
                  // rows. The clamp keeps huge values within what the cast to 32 bits can take.
                  for (const float place : (*polygon.lists_).*List)
                    places.push_back(
                        static_cast<std::int32_t>(std::clamp(std::ceil(place), -1e9f, 1e9f)));
                  return places;
                },
                [](qvPolygon& polygon, AttributeValue&& value) {
                  const auto places = value.Take<AttributeValue::Integers>();
                  polygon.lists_.Set(List, std::vector<float>(places.begin(), places.end()));
                })};
  }
};

struct qvPolygon::Rows : qvShapeRows, qvPolygon::RowMakers {
  // What was drawn by hand has no regular figure.
  static HRESULT IsRegular(qvObject& polygon, AttributeValue&) {
    // S_FALSE also passes SUCCEEDED, so just a comparison with S_OK tells the two answers apart.
    return static_cast<qvPolygon&>(polygon).kind_ == Kind::Freehand ? S_FALSE : S_OK;
  }
  static constexpr std::u16string_view x_help =
      u"Places of the vertices across the rectangle, from 0 at its left to 10000 at its right";
  static constexpr std::u16string_view y_help =
      u"Places of the vertices down the rectangle, from 0 at its top to 10000 at its bottom";
  // The row itself merely stores the number. OnAttributeChanged then builds the corners from it.
  static constexpr Attribute Points{
      .Id = 27,
      .Category = 'A',
      .Name = u"Points",
      .HelpString = u"Number of vertices; setting it makes a regular polygon",
      .Access = qvAccessMember<&qvPolygon::points_>(),
      .Check = IsRegular};
  // An index into the points, with -1 for none. HitTestHandle sets it and Move reads it.
  static constexpr Attribute SizingPoint{.Id = 28,
                                         .Name = u"SizingPoint",
                                         .Default = -1,
                                         .Options = AttributeIsHidden,
                                         .HelpString = u"Sizing point",
                                         .Access = qvAccessMember<&qvPolygon::sizing_point_>()};
  // 450 means 45 degrees. The lists stay unturned; GetPoint applies the angle each time.
  static constexpr Attribute Rotation{.Id = 29,
                                      .Category = 'A',
                                      .Name = u"Rotation",
                                      .HelpString = u"Polygon rotation (degrees/10)",
                                      .Access = qvAccessMember<&qvPolygon::rotation_>(),
                                      .Check = IsRegular};
  static constexpr Attribute TextAngle{
      .Id = 20,
      .Category = 'E',
      .Name = u"TextAngle",
      .HelpString = u"Text angle in tenths of a degree, about the start of the text",
      .Access = TextStyle<&qvTextStyle::angle>()};
  static constexpr Attribute FillMode{
      .Id = 30,
      .Category = 'A',
      .Name = u"FillMode",
      .Type = AttributeType::Enum,
      .Default = 1,
      .HelpString = u"Polygon filling mode",
      .Values = u"/1Alternate/2Winding",
      .Access =
          qvAccess<qvPolygon>([](const qvPolygon& polygon) { return polygon.GetFillRule(); },
                              [](qvPolygon& polygon, AttributeValue&& value) {
                                // Any value but 2 falls back to the alternate rule.
                                const bool winds = value.ToInteger() == 2;
                                polygon.SetFillRule(winds ? FillRule::Winding : FillRule::EvenOdd);
                              })};
  static constexpr Attribute Operations{
      .Id = 31,
      .Name = u"Operations",
      .Type = AttributeType::Array,
      .Options = AttributeIsHidden,
      .HelpString = u"Operations",
      .Access = qvAccess<qvPolygon>(
          [](const qvPolygon& polygon) { return polygon.lists_->operations; },
          [](qvPolygon& polygon, AttributeValue&& value) {
            polygon.lists_.Set(&Lists::operations, value.Take<AttributeValue::Integers>());
          })};
  static constexpr Attribute HandlesMouseEvents{
      .Id = 65526,
      .Name = u"HandlesMouseEvents",
      .Type = AttributeType::Boolean,
      .Default = 1,
      .Options = AttributeIsHidden | AttributeIsReadOnly | AttributeIsNotSaved,
      .Access = qvAccess<qvPolygon>(
          [](const qvPolygon& polygon) { return polygon.HandlesMouseEvents(); })};
  static constexpr Attribute PolygonType{.Id = 35,
                                         .Name = u"PolygonType",
                                         .Type = AttributeType::Enum,
                                         .Options = AttributeIsHidden | AttributeIsReadOnly,
                                         .Access = qvAccessMember<&qvPolygon::kind_>()};
};

const AttributeTable& qvPolygon::GetAttributeTable() const {
  // Shared rows can have other numbers here than in a frame: Styles is 32 instead of 25, as 25
  // belongs to CharSpacing in this table. Numbers must be unique within a table, not across types.
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace, Rows::Points, Rows::Look, Rows::TextAngle,
      Rows::InCategory(Rows::WithId(Rows::Vertical, 21), 0), Rows::WithId(Rows::TextGap, 22),
      Rows::WholePlaces<&Lists::x>(23, u"XPoints", Rows::x_help),
      Rows::WholePlaces<&Lists::y>(24, u"YPoints", Rows::y_help), Rows::SizingPoint, Rows::Rotation,
      Rows::Locked, Rows::WithId(Rows::CharSpacing, 25), Rows::WithId(Rows::WordSpacing, 26),
      Rows::FillMode, Rows::Operations, Rows::WithId(Rows::Styles, 32),
      Rows::WithId(Rows::StylesF, 36), Rows::ObjectTypeOf(qvObjectTypePolygon),
      Rows::InCategory(Rows::CanHaveText, 'A'), Rows::FormattedText, Rows::Hidden,
      Rows::HandlesMouseEvents, Rows::PolygonType, Rows::Annotation, Rows::CapsAndJoins,
      Rows::FillPattern, Rows::CanActivate, Rows::Clip, Rows::LayerID, Rows::Opacity, Rows::Visible,
      Rows::Places<&Lists::x>(123, u"XPointsF", Rows::x_help),
      Rows::Places<&Lists::y>(124, u"YPointsF", Rows::y_help), Rows::Source);
  static const AttributeTable table(rows);
  return table;
}

// Rows that read or replace the points have to be named here. Otherwise they would be read before
// the lists are filled, or set while a path still hides them.
bool qvPolygon::IsAboutPoints(const Attribute& attribute) {
  constexpr std::u16string_view names[] = {u"Points",  u"Rotation", u"Operations", u"XPoints",
                                           u"YPoints", u"XPointsF", u"YPointsF"};
  return std::ranges::find(names, attribute.Name) != std::end(names);
}

HRESULT qvPolygon::OnGetAttribute(const Attribute& attribute) {
  // The lists may still be empty while a path holds the figure.
  if (IsAboutPoints(attribute)) NeedPoints();
  return qvShape::OnGetAttribute(attribute);
}

void qvPolygon::Save(qvRecordWriter& writer) {
  // The lists have to be there before the base class writes the rows. A copy does without this
  // step.
  if (!writer.IsForCopy()) NeedPoints();
  qvShape::Save(writer);
}

bool qvPolygon::Load(qvRecordReader& reader) {
  // Has to come first: a path left in place would win over the lists that the record brings.
  LeavePath();
  return qvShape::Load(reader);
}

HRESULT qvPolygon::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  // Runs before the value is stored. Setting just XPoints then finds the y places and operations
  // of the former figure, and the path no longer hides the change.
  if (IsAboutPoints(attribute)) LeavePath();
  return qvShape::OnBeforeSetAttribute(attribute, value);
}

HRESULT qvPolygon::OnAttributeChanged(const Attribute& attribute) {
  // Points builds a new figure, the lists merely update the count, and Rotation changes no count
  // at all. After XPoints alone on an empty polygon the count is still 0; YPoints then completes
  // it.
  if (attribute.Id == Rows::Points.Id) {
    MakeRegularPolygon(points_);
  } else if (IsAboutPoints(attribute) && attribute.Id != Rows::Rotation.Id) {
    points_ = static_cast<std::int32_t>(GetPointCount());
  }
  return qvShape::OnAttributeChanged(attribute);
}

// ---- Points ----

namespace {

constexpr qvPointF middle{5000, 5000};

// Moves the middle to the origin, turns there and moves it back, so (5000, 5000) stays in place
// whatever the angle.
qvMatrix TurnAroundMiddle(double degrees) {
  return qvMatrix::Translation(-middle.x, -middle.y)
      .Then(qvMatrix::Rotation(degrees))
      .Then(qvMatrix::Translation(middle.x, middle.y));
}

}  // namespace

// Translates the path into lists once. An empty x list is the sign that this is still to be done,
// so whoever changes the path must also reset the lists. It is const since reading points triggers
// it.
void qvPolygon::NeedPoints() const {
  if (!GetPath() || !lists_->x.empty()) return;
  // Bound by position: the members of Lists must stay in this order.
  auto& [x, y, operations] = lists_.Edit();
  const qvRectF& box = GetPath()->Bounds();
  // With a box that starts at 100 and is 400 wide, a point at 200 becomes 2500. A flat box has no
  // share to give, so its places become 0.
  const auto part = [](float distance, float length) {
    return length == 0 ? 0 : distance * whole / length;
  };
  for (const qvPointF& point : GetPath()->Points()) {
    x.push_back(part(point.x - box.left, box.Width()));
    y.push_back(part(point.y - box.top, box.Height()));
  }
  for (const qvPath::Verb verb : GetPath()->Verbs()) {
    if (verb == qvPath::Verb::CurveTo) {
      // Each point gets a code, so a curve with its three points needs three. Closing has no point
      // of its own and becomes a flag on the code before it. A move, a line, a curve and a closing
      // give five codes, the last one with the flag.
      operations.insert(operations.end(), 3, BezierTo);
    } else if (verb != qvPath::Verb::Close) {
      operations.push_back(verb == qvPath::Verb::MoveTo ? MoveTo : LineTo);
    } else if (!operations.empty()) {
      operations.back() |= CloseFigure;
    }
  }
  points_ = static_cast<std::int32_t>(x.size());
}

void qvPolygon::LeavePath() {
  // The order matters: once the path is gone, there is nothing left to fill the lists from.
  NeedPoints();
  SetPath(nullptr, GetFillRule());
}

void qvPolygon::Transform(const qvMatrix& matrix) {
  if (GetPath()) {
    qvShape::Transform(matrix);
    // The lists described the old path. Emptied, they are filled from the new one when next
    // needed.
    lists_.Reset();
    return;
  }
  // Places on the page depend on the rectangle, so they are collected before the base class
  // changes it and made relative to the new one afterwards.
  std::vector<qvPointF> places;
  for (std::size_t i = 0; i < GetPointCount(); ++i)
    places.push_back(matrix.Apply(GetPoint(i)));
  qvShape::Transform(matrix);
  auto& [x, y, operations] = lists_.Edit();
  for (std::size_t i = 0; i < places.size(); ++i) {
    // While the polygon is being drawn, the lists hold plain coordinates and must not be scaled.
    const qvPointF place = being_drawn_ ? places[i] : ToRelative(places[i]);
    x[i] = place.x;
    y[i] = place.y;
  }
}

// Sends each point of the figure, control points included, through the given function and keeps
// the result as a path. Without a figure nothing happens.
void qvPolygon::MovePoints(const std::function<qvPointF(qvPointF)>& move) {
  const qvPathRef figure = MakeFigure();
  if (!figure) return;
  qvPathBuilder moved;
  std::span<const qvPointF> points = figure->Points();
  // Hands out the moved points one by one. The verbs below must take just as many as they own, or
  // the following ones would get wrong points.
  const auto take = [&] {
    const qvPointF point = move(points.front());
    points = points.subspan(1);
    return point;
  };
  for (const qvPath::Verb verb : figure->Verbs()) {
    switch (verb) {
      case qvPath::Verb::MoveTo:
        moved.MoveTo(take());
        break;
      case qvPath::Verb::LineTo:
        moved.LineTo(take());
        break;
      case qvPath::Verb::CurveTo: {
        // Taken in statements of their own, because C++ doesn't fix the order in which the
        // arguments of a call are evaluated.
        const qvPointF first = take(), second = take();
        moved.CurveTo(first, second, take());
        break;
      }
      case qvPath::Verb::Close:
        moved.Close();
        break;
    }
  }
  const qvPathRef path = moved.Finish();
  // The base class is named on purpose of its plain move: the Move of this class could take the
  // call for the shift of a single vertex.
  qvShape::Move(path->Bounds());
  SetPath(path, GetFillRule());
  lists_.Reset();
  // The moved points already contain the turn; keeping the angle would apply it to them once more.
  rotation_ = 0;
  SetModified(true);
  if (GetDocument()) GetDocument()->ObjectChanged(*this);
  Invalidate(Varkel::Folvane::qvRefreshEventReasons::qvRefreshObjectMoved);
}

std::size_t qvPolygon::GetPointCount() const {
  NeedPoints();
  return std::min(lists_->x.size(), lists_->y.size());
}

// The index must be below GetPointCount, as it isn't checked. The turn comes before the scaling:
// without one, 2500 in a rectangle that starts at 100 and is 400 wide is 200 on the page.
qvPointF qvPolygon::GetPoint(std::size_t index) const {
  NeedPoints();
  qvPointF point{lists_->x[index], lists_->y[index]};
  if (being_drawn_) return point;
  if (rotation_ != 0) point = TurnAroundMiddle(-rotation_ / 10.0).Apply(point);
  const qvRectF& rect = GetBoundRect();
  return {rect.left + rect.Width() * point.x / whole, rect.top + rect.Height() * point.y / whole};
}

// Undoes GetPoint in reverse order, first the scaling and then the turn, by the opposite angle. A
// change to one of them needs the same change in the other. Points outside of the rectangle give
// places below 0 or above 10000.
qvPointF qvPolygon::ToRelative(qvPointF point) const {
  const qvRectF& rect = GetBoundRect();
  const auto part = [](float distance, float length) {
    return length == 0 ? 0 : distance * whole / length;
  };
  const qvPointF relative{part(point.x - rect.left, rect.Width()),
                          part(point.y - rect.top, rect.Height())};
  return rotation_ == 0 ? relative : TurnAroundMiddle(rotation_ / 10.0).Apply(relative);
}

void qvPolygon::AddPoint(qvPointF point, std::int32_t operation, bool even_if_same) {
  // Has to precede the count and the edit, since it may fill the lists from the path.
  LeavePath();
  const std::size_t count = GetPointCount();
  if (!being_drawn_) point = ToRelative(point);
  auto& [x, y, operations] = lists_.Edit();
  // A repeated point needs the same place and the same operation. The sizes are compared first, so
  // that the last code really belongs to the last point.
  const bool is_same = count > 0 && x[count - 1] == point.x && y[count - 1] == point.y &&
                       operations.size() == count && operations.back() == operation;
  if (is_same && !even_if_same) return;
  x.push_back(point.x);
  y.push_back(point.y);
  operations.push_back(operation);
  ++points_;
}

// Takes relative places and replaces all lists, so the path is dropped without being translated
// first. The member points_ isn't touched: callers set it themselves, as a regular polygon counts
// its corners without the repeated one.
void qvPolygon::SetPoints(std::span<const qvPointF> relative) {
  SetPath(nullptr, GetFillRule());
  auto& [x, y, operations] = lists_.Edit();
  x.clear();
  y.clear();
  for (const qvPointF& point : relative) {
    x.push_back(point.x);
    y.push_back(point.y);
  }
  operations.assign(relative.size(), LineTo);
  if (!relative.empty()) operations[0] = MoveTo;
}

void qvPolygon::MakeRegularPolygon(int corners) {
  // A request for 1 corner gives a triangle. The clamped number is also what the Points row shows
  // afterwards.
  points_ = std::clamp(corners, 3, 10'000);
  const qvMatrix turn = TurnAroundMiddle(-360.0 / points_);
  // The last corner is also where the figure begins.
  std::vector<qvPointF> places(static_cast<std::size_t>(points_) + 1);
  // Starts at the middle of the left side and turns on from there. Four corners mean steps of 90
  // degrees and five places: the corners in 1 to 4, and the fourth again in 0, which closes the
  // figure.
  places[1] = {0, middle.y};
  for (std::size_t i = 2; i < places.size(); ++i)
    places[i] = turn.Apply(places[i - 1]);
  places[0] = places.back();
  SetPoints(places);
}

// ---- Drawing with the mouse ----

bool qvPolygon::OnMouseEvent(MouseEvent event, qvPointF point) {
  // Returns true as long as drawing goes on. A first press at A stores A twice, moving to B gives
  // A, B, and a press there gives A, B, B, whose last point follows the mouse again. Releasing in
  // the same place adds nothing.
  const std::size_t count = GetPointCount();
  const bool is_freehand = kind_ == Kind::Freehand;
  switch (event) {
    case MouseEvent::Down:
    case MouseEvent::Up:
      // A freehand line ends when the button is released; other kinds go on until a double click
      // or a cancel.
      if (event == MouseEvent::Up && is_freehand) break;
      if (count == 0) {
        // Set before the first AddPoint, which would otherwise scale the point by the old
        // rectangle. The new rectangle makes relative places and coordinates the same number,
        // apart from any turn.
        being_drawn_ = true;
        SetBoundRect(qvRectF{0, 0, whole, whole});
        AddPoint(point, MoveTo);
      }
      // The new last point follows the mouse.
      AddPoint(point, LineTo, count == 0 || event == MouseEvent::Down);
      return true;
    case MouseEvent::Move:
      if (count == 0) return true;
      // Freehand collects the way of the mouse, less repeated places; otherwise just the last
      // point is shifted.
      if (is_freehand) {
        AddPoint(point, LineTo);
      } else {
        const qvPointF to = being_drawn_ ? point : ToRelative(point);
        lists_.Edit().x[count - 1] = to.x;
        lists_.Edit().y[count - 1] = to.y;
      }
      return true;
    case MouseEvent::Other:
      return true;
    // A cancel finishes the figure like a double click and keeps the points drawn so far.
    case MouseEvent::DoubleClick:
    case MouseEvent::Cancel:
      break;
  }
  FinishDrawing();
  return false;
}

void qvPolygon::FinishDrawing() {
  const std::size_t count = GetPointCount();
  // Ends the drawing once; further calls, or one without points, change nothing.
  if (!being_drawn_ || count == 0) return;
  being_drawn_ = false;
  auto& [x, y, operations] = lists_.Edit();
  const auto [left, right] = std::minmax_element(x.begin(), x.end());
  const auto [top, bottom] = std::minmax_element(y.begin(), y.end());
  // The four iterators point into the lists, so they have to be read before the loop overwrites
  // the values. With x from 200 to 600, a place of 300 then becomes 2500.
  SetBoundRect(qvRectF{*left, *top, *right, *bottom});
  for (std::size_t i = 0; i < count; ++i) {
    const qvPointF relative = ToRelative({x[i], y[i]});
    x[i] = relative.x;
    y[i] = relative.y;
  }
}

// ---- Look ----

qvPathRef qvPolygon::MakeFigure() const {
  // The path is fitted as a whole, so its curves needn't pass through the lists.
  if (GetPath()) return GetFittedPath();
  qvPathBuilder figure;
  std::vector<qvPointF> curve;
  const std::vector<std::int32_t>& operations = lists_->operations;
  for (std::size_t i = 0; i < GetPointCount(); ++i) {
    // Missing codes are filled in: a move for the first point, lines for the others.
    const std::int32_t code = i < operations.size() ? operations[i] : i == 0 ? MoveTo : LineTo;
    // The closing flag may sit on any code, so it is removed before the comparison and looked at
    // again after the point is drawn.
    const std::int32_t operation = code & ~CloseFigure;
    const qvPointF point = GetPoint(i);
    // Control points have the code of the curve, or none.
    if (operation == BezierTo || operation == 0) {
      curve.push_back(point);
      // The first two control points wait here, which skips both the clearing and the closing
      // below. A curve that never gets its third point is left out.
      if (curve.size() < 3) continue;
      figure.CurveTo(curve[0], curve[1], curve[2]);
    } else if (operation == MoveTo) {
      figure.MoveTo(point);
    } else {
      figure.LineTo(point);
    }
    // Also drops control points that a move or a line has interrupted, so they can't slip into the
    // next curve.
    curve.clear();
    if ((code & CloseFigure) != 0) figure.Close();
  }
  // Callers have to expect null, for instance when there are no points yet.
  return figure.IsEmpty() ? nullptr : figure.Finish();
}

void qvPolygon::DrawBorder(qvDC& dc, bool force) {
  if (force) qvShape::DrawBorder(dc, force);
}

void qvPolygon::DrawOutline(qvDC& dc) {
  // While points exist, the polygon itself is the outline; without them just the box of the base
  // class can be shown.
  if (GetPointCount() > 0) return Draw(dc);
  qvPDFObject::DrawOutline(dc);
}

void qvPolygon::DrawHandles(qvDC& dc) {
  // Vertices have handles just in polygons set point by point. The handles of the rectangle follow
  // for all kinds.
  for (std::size_t i = 0; kind_ == Kind::PointByPoint && i < GetPointCount(); ++i) {
    const qvPointF point = GetPoint(i);
    DrawHandle(dc, {static_cast<int>(point.x), static_cast<int>(point.y)});
  }
  qvShape::DrawHandles(dc);
}

// ---- The mouse ----

int qvPolygon::HitTestHandle(qvPoint point) const {
  constexpr float reach = 100;
  // Cleared on each test, or a later Move would shift a vertex that was hit earlier.
  sizing_point_ = -1;
  const bool is_running = GetDocument() && GetDocument()->GetReportState() ==
                                               qvReportDoc::ReportState::qvReportStateRun;
  if (is_running) return Nowhere;
  const qvPointF at{static_cast<float>(point.x), static_cast<float>(point.y)};
  // The first vertex in reach wins, so where a figure returns to its start, the start is taken and
  // not the last point.
  for (std::size_t i = 0; GetSelected() && kind_ == Kind::PointByPoint && i < GetPointCount();
       ++i) {
    const qvPointF corner = GetPoint(i);
    if (std::fabs(corner.x - at.x) > reach || std::fabs(corner.y - at.y) > reach) continue;
    // The caller sees a plain hit inside and drags the whole object. Move then learns from this
    // index that one vertex is meant.
    sizing_point_ = static_cast<std::int32_t>(i);
    return Inside;
  }
  const int handle = qvShape::HitTestHandle(point);
  if (handle == Nowhere) return Nowhere;
  const qvPathRef figure = MakeFigure();
  // Inside the figure its body wins over the handles of the rectangle. The test is even-odd,
  // whatever the fill rule of the polygon.
  return figure && figure->Contains(at, FillRule::EvenOdd) ? Inside : handle;
}

void qvPolygon::Move(const qvRectF& rect) {
  using Reason = Varkel::Folvane::qvRefreshEventReasons;
  const auto index = static_cast<std::size_t>(sizing_point_);
  const qvRectF& old = GetBoundRect();
  // A drag keeps the size, with less than 1 twip of difference allowed for rounding. A change of
  // size is thus passed on to the base class even if a vertex was hit.
  const bool moves_point = sizing_point_ >= 0 && index < GetPointCount() &&
                           std::fabs(rect.Width() - old.Width()) < 1 &&
                           std::fabs(rect.Height() - old.Height()) < 1;
  if (!moves_point) return qvShape::Move(rect);
  LeavePath();
  const qvPointF from = GetPoint(index);
  const auto reach = [this] {
    const qvPathRef figure = MakeFigure();  // none of a curve that lacks points
    return figure ? figure->Bounds() : GetCoveredRect();
  };
  // Taken before the point changes, as the old figure has to be erased as well.
  const qvRectF before = reach();
  // The rectangle stays as it is, and just its shift goes to the vertex: 50 to the right in a
  // width of 400 turns 2500 into 3750, if there is no rotation.
  const qvPointF to = ToRelative({from.x + rect.left - old.left, from.y + rect.top - old.top});
  lists_.Edit().x[index] = to.x;
  lists_.Edit().y[index] = to.y;
  SetModified(true);
  NotifyState(Reason::qvRefreshObjectMoved);
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  document->ObjectChanged(*this);
  // The point may lie far outside of the rectangle.
  document->InvalidateArea(before, GetPage());
  document->InvalidateArea(reach(), GetPage());
  Invalidate(Reason::qvRefreshObjectMoved);
}

// ---- Annotations ----

namespace {

// Needs at least one point, as the iterators are read without a check.
qvRectF MakeBox(const std::vector<qvPointF>& points) {
  const auto [left, right] = std::ranges::minmax_element(points, {}, &qvPointF::x);
  const auto [top, bottom] = std::ranges::minmax_element(points, {}, &qvPointF::y);
  return {left->x, top->y, right->x, bottom->y};
}

}  // namespace

std::string_view qvPolygon::GetAnnotationSubtype() const {
  // Polygons without a source annotation are written as "PolyLine", even if their figure is
  // closed.
  const qvRef<qvPDFAnnot>& source = GetSourceAnnotation();
  return source && source->Subtype == "Polygon" ? "Polygon" : "PolyLine";
}

HRESULT qvPolygon::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvShape::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  std::vector<qvPointF> points = qvAnnotationKeys(annotation).GetPoints("Vertices");
  for (qvPointF& point : points)
    point = GetPageMatrix().Apply(point);
  // The inner colour of an open line is that of its ends.
  if (annotation.Subtype == "PolyLine" && !HasOwnLook()) SetFill(qvFill::None());
  // A "Polygon" closes by itself, the lists don't: three vertices become four points.
  // DescribeAnnotation takes the repeated one away again.
  if (annotation.Subtype == "Polygon" && !points.empty()) points.push_back(points.front());
  if (points.size() > 1) SetBoundRect(MakeBox(points));  // without the room for line and clouds
  // ToRelative uses both the rectangle and the angle, so both have to be final before the loop
  // below.
  rotation_ = 0;
  for (qvPointF& point : points)
    point = ToRelative(point);
  SetPoints(points);
  // SetPoints leaves the count alone. Here it includes the repeated first point.
  points_ = static_cast<std::int32_t>(points.size());
  return result;
}

void qvPolygon::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvShape::DescribeAnnotation(description);
  const qvPathRef figure = MakeFigure();
  if (!figure) return;
  // Curves as lines: other points than corners would be taken for some.
  constexpr double tolerance = 2;
  const bool closes_itself = GetAnnotationSubtype() == "Polygon";
  std::vector<qvPointF> corners;
  // The key takes one row of points, so the parts of a figure are joined one after the other.
  for (const qvPath::Polygon& line : figure->Flattened(tolerance)) {
    corners.insert(corners.end(), line.points.begin(), line.points.end());
    // A square A, B, C, D, A loses its last point in a "Polygon". In a "PolyLine" a part that is
    // closed by its flag alone, A, B, C, D, gets A once more, as nothing else would draw the last
    // side.
    const bool returns = line.points.size() > 1 && line.points.front() == line.points.back();
    if (closes_itself && returns) corners.pop_back();
    if (line.closed && !closes_itself && !returns) corners.push_back(line.points.front());
  }
  description.keys.SetPoints("Vertices", corners, GetMatrixToAnnotation());
}

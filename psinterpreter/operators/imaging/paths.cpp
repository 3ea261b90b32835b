// Building the current path, and asking about it.
#include <algorithm>

#include "psinterpreter/graphics/shapes.h"
#include "psinterpreter/graphics/user_paths.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

// Builds the current path and answers questions about it. Points go through the CTM as they are
// added and are kept in device space, so a later change of the CTM does not move them, and the
// queries map them back through its inverse. User paths for the tests of reach are built inside a
// scope that restores the graphics state, which keeps the program's own path. Several operators
// call Require before popping piece by piece, so that a short stack is noticed before anything has
// been taken from it.
enum class Coordinates { Absolute, Relative };

// Lets relative operators and tangent arcs start on an empty path, from the origin of device
// space.
psPoint CurrentPointOrOrigin(const psPath& path) {
  return path.IsEmpty() ? psPoint() : path.CurrentPoint();
}

template <Coordinates coordinates>
psPoint PopDevicePoint(psInterpreter& ps) {
  const psGState& state = ps.GState();
  if (coordinates == Coordinates::Absolute) return psTransformPoint(state.ctm, ps.PopPoint());
  // The offset is mapped without the CTM's translation. With a scale of 2 and a translation of
  // 100, a current x of 120 and an offset of 10 give 140.
  return CurrentPointOrOrigin(state.path) + psTransformDistance(state.ctm, ps.PopPoint());
}

void NewPath(psInterpreter& ps) {
  ps.GState().path.Clear();
}

template <Coordinates coordinates>
void MoveTo(psInterpreter& ps) {
  ps.GState().path.MoveTo(PopDevicePoint<coordinates>(ps));
}

template <Coordinates coordinates>
void LineTo(psInterpreter& ps) {
  ps.GState().path.LineTo(PopDevicePoint<coordinates>(ps));
}

template <Coordinates coordinates>
void CurveTo(psInterpreter& ps) {
  ps.Require(6);
  // The last point is on top, so the points come off in reverse. All three relative offsets count
  // from the same current point, because the path does not change until CurveTo.
  const psPoint end = PopDevicePoint<coordinates>(ps), second = PopDevicePoint<coordinates>(ps);
  ps.GState().path.CurveTo(PopDevicePoint<coordinates>(ps), second, end);
}

void ClosePath(psInterpreter& ps) {
  ps.GState().path.Close();
}

void CurrentPoint(psInterpreter& ps) {
  const psPoint point = ps.GState().path.CurrentPoint();
  ps.PushPoint(psTransformPoint(psInverse(ps.GState().ctm), point));
}

// 1 is counterclockwise, -1 clockwise.
template <int direction>
void Arc(psInterpreter& ps) {
  ps.Require(5);
  const auto [start, end] = ps.PopPoint();
  const double radius = ps.PopNumber();
  // For `arc` from 350 to 10 this is -340, which the next line turns into 20. For `arcn` from 10
  // to 350 it is also -340, becomes 20 and goes on as -20. A sweep that is not negative stays
  // whole, even beyond 360.
  double sweep = (end - start) * direction;
  if (sweep < 0) sweep = std::fmod(std::fmod(sweep, 360) + 360, 360);
  psAppendArc(ps.GState().path, ps.GState().ctm, ps.PopPoint(), radius, start, sweep * direction);
}

template <bool answers>
void TangentArc(psInterpreter& ps) {
  ps.Require(5);
  const double radius = ps.PopNumber();
  const psPoint to = ps.PopPoint(), corner = ps.PopPoint();
  psGState& state = ps.GState();
  // Taken back to user space, where the corner, the end and the radius are given.
  const psPoint from = psTransformPoint(psInverse(state.ctm), CurrentPointOrOrigin(state.path));
  for (const psPoint touch : psAppendTangentArc(state.path, state.ctm, from, corner, to, radius)) {
    // `arcto` and `arct` draw the same arc, and only `arcto` returns the points of touch.
    if (answers) ps.PushPoint(touch);
  }
}

void SetBBox(psInterpreter& ps) {
  ps.Require(4);
  const qvPointF upper = ps.PopPoint().Narrowed(), lower = ps.PopPoint().Narrowed();
  // The lower corner goes into left and top, and PathBBox reads it back from there.
  const qvRectF box = {lower.x, lower.y, upper.x, upper.y};
  // A box of four zeros withdraws the declared one.
  ps.GState().path.declared_box = box == qvRectF() ? std::nullopt : std::optional(box);
}

// With the control points, so that it holds the curves; `flattenpath` before gives the tight box.
void PathBBox(psInterpreter& ps) {
  const psPath& path = ps.GState().path;
  // A declared box is returned as it was given, without a look at the points or the CTM.
  if (const auto box = path.declared_box) {
    ps.PushPoint({box->left, box->top});
    return ps.PushPoint({box->right, box->bottom});
  }
  if (path.IsEmpty()) {
    ps.PushPoint({});
    return ps.PushPoint({});
  }
  std::span<const psPoint> points = path.Points();
  // A final `moveto` draws nothing, so its point is left out unless it is the only one. After 0 0
  // moveto, 10 10 lineto and 500 500 moveto the box is 0 0 10 10.
  if (points.size() > 1 && path.Verbs().back() == qvPath::Verb::MoveTo)
    points = points.first(points.size() - 1);
  const qvMatrix to_user = psInverse(ps.GState().ctm);
  psPoint lower = psTransformPoint(to_user, points[0]), upper = lower;
  for (const psPoint in_device : points) {
    // Each point is mapped before it is compared. Mapping a finished device box would give too
    // large a result under a rotation.
    const psPoint point = psTransformPoint(to_user, in_device);
    lower = {std::min(lower.x, point.x), std::min(lower.y, point.y)};
    upper = {std::max(upper.x, point.x), std::max(upper.y, point.y)};
  }
  ps.PushPoint(lower);
  ps.PushPoint(upper);
}

void PathForAll(psInterpreter& ps) {
  ps.Require(4);
  psObject procedures[4];  // in the order of the verbs
  // The fourth procedure is on top, so the array is filled from its end.
  for (int i = 3; i >= 0; --i)
    procedures[i] = ps.PopProcedure();
  // A copy, because the procedures may change the current path while it is being walked. The
  // inverse is fixed up front too, so changes to the CTM do not affect the points still to come.
  const psPath path = ps.GState().path;
  if (path.IsEmpty()) return;
  const qvMatrix to_user = psInverse(ps.GState().ctm);
  const psPoint* next = path.Points().data();
  for (const qvPath::Verb verb : path.Verbs()) {
    // next moves on by as many points as the verb owns, which keeps the points in step with the
    // verbs.
    for (int i = 0; i < psPointCount(verb); ++i)
      ps.PushPoint(psTransformPoint(to_user, *next++));
    if (!ps.CallInLoop(procedures[static_cast<int>(verb)])) return;
  }
}

void FlattenPath(psInterpreter& ps) {
  psGState& state = ps.GState();
  // Flatness is given in dots and the path is in points: at 2 dots per point, a flatness of 1
  // allows 0.5.
  state.path =
      psFlattenPath(ps.Memory(), state.path, state.flatness / ps.Settings().dots_per_point);
}

void StrokePath(psInterpreter& ps) {
  psGState& state = ps.GState();
  psPath outline = psStrokeOutline(ps, state);
  // The original path has to be noted here, before the outline replaces it below. EmitFill and
  // Clip look for this note.
  if (!outline.IsEmpty()) outline.SetOutlinedStroke({state.path.ToPath(), state.pen, state.ctm});
  state.path = std::move(outline);
}

void AppendUserPath(psInterpreter& ps) {
  psAppendUserPath(ps, ps.Pop(psType::Array));
}

// ---- Does painting reach a place?

psPath MakeUserPath(psInterpreter& ps, const psObject& path) {
  const psGraphics::Scope scope(ps.Graphics());
  ps.GState().path.Clear();
  psAppendUserPath(ps, path);
  // The copy is made before the scope ends and puts the earlier path back.
  return ps.GState().path;
}

// A point, or all that a user path encloses.
struct Place {
  qvPointF point;
  qvPathRef area;

  bool IsReachedBy(const psPath& painted, FillRule rule) const {
    const qvPathRef path = painted.ToPath();
    // When there is an area the point is not looked at.
    return area ? psAreasOverlap(*path, rule, *area) : path->Contains(point, rule);
  }
};

Place PopPlace(psInterpreter& ps) {
  if (ps.TopIs(psType::Array)) return {{}, MakeUserPath(ps, ps.Pop()).ToPath()};
  return {PopDevicePoint<Coordinates::Absolute>(ps).Narrowed(), nullptr};
}

template <FillRule rule>
void InFill(psInterpreter& ps) {
  const Place place = PopPlace(ps);
  ps.PushBoolean(place.IsReachedBy(ps.GState().path, rule));
}

void InStroke(psInterpreter& ps) {
  const Place place = PopPlace(ps);
  ps.PushBoolean(place.IsReachedBy(psStrokeOutline(ps, ps.GState()), FillRule::Winding));
}

template <FillRule rule>
void InUserFill(psInterpreter& ps) {
  ps.Require(2);
  const psObject path = ps.Pop(psType::Array);
  const Place place = PopPlace(ps);
  ps.PushBoolean(place.IsReachedBy(MakeUserPath(ps, path), rule));
}

void InUserStroke(psInterpreter& ps) {
  ps.Require(2);
  const qvMatrix pen = psPopPenMatrix(ps);
  const psObject path = ps.Pop(psType::Array);
  // Popped before the pen's matrix joins the CTM, which would otherwise move the place being
  // tested.
  const Place place = PopPlace(ps);
  const psGraphics::Scope scope(ps.Graphics());
  // MakeUserPath has restored the state by now, so the path is set again for psStrokeOutline, this
  // time within the outer scope.
  ps.GState().path = MakeUserPath(ps, path);
  ps.Graphics().Concat(pen);
  ps.PushBoolean(place.IsReachedBy(psStrokeOutline(ps, ps.GState()), FillRule::Winding));
}

constexpr psOperatorEntry path_operators[] = {
    {"newpath", NewPath},
    {"moveto", MoveTo<Coordinates::Absolute>},
    {"rmoveto", MoveTo<Coordinates::Relative>},
    {"lineto", LineTo<Coordinates::Absolute>},
    {"rlineto", LineTo<Coordinates::Relative>},
    {"curveto", CurveTo<Coordinates::Absolute>},
    {"rcurveto", CurveTo<Coordinates::Relative>},
    {"closepath", ClosePath},
    {"currentpoint", CurrentPoint},
    {"arc", Arc<1>},
    {"arcn", Arc<-1>},
    {"arct", TangentArc<false>},
    {"arcto", TangentArc<true>},
    {"setbbox", SetBBox},
    {"pathbbox", PathBBox},
    {"pathforall", PathForAll},
    {"flattenpath", FlattenPath},
    {"strokepath", StrokePath},
    {"infill", InFill<FillRule::Winding>},
    {"ineofill", InFill<FillRule::EvenOdd>},
    {"instroke", InStroke},
    {"ucache", psDropOperands<0>},
    {"reversepath", psOperatorNotImplemented},
    {"uappend", AppendUserPath},
    {"upath", psOperatorNotImplemented},
    {"ustrokepath", psOperatorNotImplemented},
    {"inufill", InUserFill<FillRule::Winding>},
    {"inueofill", InUserFill<FillRule::EvenOdd>},
    {"inustroke", InUserStroke},
};

}  // namespace

psOperatorTable psPathOperators() {
  return path_operators;
}

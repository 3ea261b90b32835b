/*
 * Divides the objects of a page into figures that belong together, and tells which objects can be
 * stretched and where their borders are. The finder goes through the objects in their given order,
 * so a figure is always an unbroken run of neighbours, and every object ends up in exactly one.
 * Outlines are first reduced to boxes; whether that works decides if a polygon can stretch, and
 * this in turn decides which runs are drawings. Most limits are multiples of the line size that
 * the caller passes in. Figures only point into the caller's objects, which must outlive them.
 */
#include "report/document/editing/page_figures.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "report/objects/annotations/comment.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/shapes/polygon.h"

namespace {

// Twenty twips are one point. It is the tolerance for straight edges, for flattened curves and for
// parts that touch.
constexpr float hairline = 20;  // twips

// Its corners may be round.
bool IsBoxOfPoints(std::span<const qvPointF> points) {
  // There must be one point at least, as minmax has no answer for an empty range; callers check
  // that.
  const auto [left, right] = std::ranges::minmax(points, {}, &qvPointF::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &qvPointF::y);
  const float width = right.x - left.x, height = bottom.y - top.y;
  // Anything up to 60 twips thin passes as a box, whatever its outline.
  if (std::min(width, height) <= 3 * hairline) return true;
  const auto is_near = [](float a, float b) { return std::fabs(a - b) <= hairline; };
  double area = 0;
  bool follows_edges = true;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const qvPointF from = points[i], to = points[(i + 1) % points.size()];
    // The signed areas add up to that of the whole outline, whichever way it runs, once fabs is
    // applied. The closing edge is needed for this sum, but isn't tested for its direction, hence
    // the break after it.
    area += (double{from.x} * to.y - double{to.x} * from.y) / 2;
    if (i + 1 == points.size()) break;
    follows_edges &=
        (is_near(from.x, to.x) && (is_near(from.x, left.x) || is_near(from.x, right.x))) ||
        (is_near(from.y, to.y) && (is_near(from.y, top.y) || is_near(from.y, bottom.y)));
  }
  // A box of 1000 by 600 with corners of radius 200 loses about 34,300 of its 600,000, so 0.94 is
  // left and it passes. An ellipse fills only 0.79 of its box and fails.
  constexpr double with_round_corners = 0.92;
  return follows_edges || std::fabs(area) >= with_round_corners * width * height;
}

qvRectF GetBoxOf(std::span<const qvPointF> points) {
  const auto [left, right] = std::ranges::minmax(points, {}, &qvPointF::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &qvPointF::y);
  return {left.x, top.y, right.x, bottom.y};
}

// Nothing when one of them is something else.
std::vector<qvRectF> FindBoxes(const qvPolygon& polygon) {
  constexpr std::size_t most_points = 100, most_of_straight = 2000;
  if (!polygon.GetPath()) {
    std::vector<qvPointF> points;
    for (std::size_t i = 0; i < std::min(polygon.GetPointCount(), most_points); ++i)
      points.push_back(polygon.GetPoint(i));
    if (points.empty() || !IsBoxOfPoints(points)) return {};
    return {GetBoxOf(points)};
  }
  const qvPathRef path = polygon.GetFigure();
  const std::size_t count = path->Points().size();
  // Long paths are given up to save time: 500 points pass if all are straight, but not with a
  // single curve among them.
  if (count > most_of_straight ||
      (count > most_points && std::ranges::count(path->Verbs(), qvPath::Verb::CurveTo) > 0))
    return {};
  std::vector<qvRectF> boxes;
  for (const qvPath::Polygon& figure : path->Flattened(hairline)) {
    if (figure.points.empty()) continue;
    // One figure that is no box spoils the whole path, since the others alone wouldn't describe
    // it.
    if (!IsBoxOfPoints(figure.points)) return {};
    boxes.push_back(GetBoxOf(figure.points));
  }
  return boxes;
}

// The window of a comment lies over all columns as it likes.
qvRectF GetRectOnPaper(const qvPDFObject& object) {
  const auto* const comment = dynamic_cast<const qvComment*>(&object);
  if (!comment) return object.GetCoveredRect();
  const qvRect mark = comment->GetMarkRect().Normalized();
  return {static_cast<float>(mark.left), static_cast<float>(mark.top),
          static_cast<float>(mark.right), static_cast<float>(mark.bottom)};
}

// May be a part of a drawing.
bool IsDrawn(const qvPDFObject& object, const qvRectF& rect, float line) {
  // A text counts only if it is a single character and both its sides measure two lines or more;
  // ordinary words never become part of a drawing.
  switch (object.GetType()) {
    case qvObjectTypeText:  // one by one, as programs write letters that run upwards
      return !object.IsAnnotation() && object.GetText()->GetLength() == 1 &&
             std::min(rect.Width(), rect.Height()) >= 2 * line;
    case qvObjectTypeLine:
    case qvObjectTypeFrame:
    case qvObjectTypeRoundFrame:
    case qvObjectTypeEllipse:
    case qvObjectTypePolygon:
    case qvObjectTypeFreehand:
      return !object.IsAnnotation();
    default:
      return false;
  }
}

// How far two boxes are from each other, on the side where they are farther.
float DistanceBetween(const qvRectF& a, const qvRectF& b) {
  // Negative when they overlap in both directions. Boxes at 0 to 100 and 130 to 200 across, which
  // share their height, are 30 apart.
  return std::max(std::max(a.left, b.left) - std::min(a.right, b.right),
                  std::max(a.top, b.top) - std::min(a.bottom, b.bottom));
}

// Remembers the last run of each sort, so FindEndOfDrawing has to be asked with rising indexes, as
// Find does.
class FigureFinder {
 public:
  FigureFinder(std::span<const qvRef<qvPDFObject>> objects, float line)
      : objects_(objects), line_(line) {
    // Worked out once, as rectangles are compared many times. An object and its rectangle have the
    // same index.
    for (const qvRef<qvPDFObject>& object : objects)
      rects_.push_back(GetRectOnPaper(*object));
  }

  std::vector<qvPageFigure> Find() {
    std::vector<qvPageFigure> figures;
    for (std::size_t first = 0, end = 0; first < objects_.size(); first = end) {
      // The end is always past first, so the loop moves on even when an object stands alone.
      end = FindEndOfDrawing(first);
      qvRectF rect = rects_[first];
      for (std::size_t at = first + 1; at < end; ++at)
        rect = rect.United(rects_[at]);
      figures.push_back({objects_.subspan(first, end - first), rect});
    }
    return figures;
  }

 private:
  std::size_t FindEndOfDrawing(std::size_t first) {
    std::size_t end = first + 1;
    if (!IsDrawn(*objects_[first], rects_[first], line_)) return end;
    const std::size_t last_touching =
        FindEnd(touching_, first, [&](std::size_t a, std::size_t b) { return Touches(a, b); });
    const std::size_t last_letter =
        FindEnd(in_line_, first, [&](std::size_t a, std::size_t b) { return GoesOnInLine(a, b); });
    // The longer of the two runs wins. A run behind words matters only if it reaches further
    // still, and it is looked at last because comparing it with the texts is costly.
    end = std::max(last_touching, last_letter);
    const std::size_t last_behind = FindEnd(
        behind_, first, [&](std::size_t a, std::size_t b) { return GoesOnBehindWords(a, b); });
    // Up to behind_nothing_ the same run has been compared with the texts in vain, so its later
    // members skip that.
    if (last_behind <= std::max(end, behind_nothing_)) return end;
    if (LiesBehindWords(first, last_behind)) return last_behind;
    behind_nothing_ = last_behind;
    return end;
  }

  // A map has thousands of curves that go on with each other and are no drawing: each of them would
  // look through all the others again.
  struct Run {
    std::size_t end = 0;
    std::size_t end_of_rigid = 0;  // behind the last one that keeps its shape
  };

  template <class GoesOn>
  std::size_t FindEnd(Run& run, std::size_t first, GoesOn goes_on) const {
    // Inside the known run nothing is compared again: if it goes from 3 to 8, end is 9 and holds
    // for 4 to 8 too. A new run takes its first object untested, as the caller has done that, and
    // then compares neighbours only.
    if (first >= run.end) {
      run.end = first;
      do {
        if (!qvCanStretch(*objects_[run.end++])) run.end_of_rigid = run.end;
      } while (run.end < objects_.size() && IsDrawn(*objects_[run.end], rects_[run.end], line_) &&
               goes_on(run.end - 1, run.end));
    }
    // Objects that can all be stretched need no group. If 6 is the last rigid one in that run,
    // end_of_rigid is 7: asked from 3 the answer is 9, from 7 it is 8. A value left from an
    // earlier run is never above first, so it can't mislead.
    return run.end_of_rigid > first ? run.end : first + 1;
  }

  // Parts of a picture. What lies behind a whole column is the ground of others.
  bool Touches(std::size_t a, std::size_t b) const {
    // Wider parts are left out, even if they touch.
    const float most = 12 * line_;
    return !qvCanStretch(*objects_[a]) && !qvCanStretch(*objects_[b]) &&
           std::max(rects_[a].Width(), rects_[b].Width()) <= most &&
           DistanceBetween(rects_[a], rects_[b]) <= hairline;
  }

  bool LookAlike(std::size_t a, std::size_t b) const {
    const qvPDFObject &one = *objects_[a], &other = *objects_[b];
    return one.GetFill().IsVisible() == other.GetFill().IsVisible() &&
           one.GetFill().color == other.GetFill().color &&
           one.GetPen().GetColor() == other.GetPen().GetColor();
  }

  // Letters as outlines.
  bool GoesOnInLine(std::size_t a, std::size_t b) const {
    // With heights of 240 and 200, the bottoms may differ by 80, the gap may be 120 and neither
    // may be wider than 480. The next one must also begin farther right, so a new row ends the
    // run.
    const qvRectF &one = rects_[a], &other = rects_[b];
    const float height = std::max(one.Height(), other.Height());
    return LookAlike(a, b) && std::fabs(one.bottom - other.bottom) <= height / 3 &&
           2 * std::min(one.Height(), other.Height()) >= height && other.left > one.left &&
           other.left - one.right <= height / 2 && height > 3 * hairline &&
           std::max(one.Width(), other.Width()) <= 2 * height;
  }

  // Large ones that may run upwards.
  bool GoesOnBehindWords(std::size_t a, std::size_t b) const {
    // The longer side is the size, so that turned letters count alike. With a line of 240, sizes
    // 600 and 1500 go together if they are no more than 1500 apart; 600 and 1900 don't.
    const auto size_of = [](const qvRectF& rect) { return std::max(rect.Width(), rect.Height()); };
    const auto [less, more] = std::minmax({size_of(rects_[a]), size_of(rects_[b])});
    return LookAlike(a, b) && less >= 2 * line_ && more <= 3 * less &&
           DistanceBetween(rects_[a], rects_[b]) <= more;
  }

  // Some line crosses their edges.
  bool LiesBehindWords(std::size_t first, std::size_t end) {
    return std::ranges::any_of(std::views::iota(first, end), [&](std::size_t at) {
      return std::ranges::any_of(GetTexts(), [&](const qvRectF& text) {
        const qvRectF& rect = rects_[at];
        const qvRectF shared = text.Intersected(rect);
        // The budget is shared by all calls on this finder. Once it is used up the answer is no,
        // and the objects stay apart rather than the search taking ever longer. A text has to
        // overlap by more than half a line both ways and stick out sideways by more than a line,
        // so a letter never counts as lying over itself.
        return looks_ > 0 && --looks_ > 0 && shared.Height() > line_ / 2 &&
               shared.Width() > line_ / 2 &&
               (text.left < rect.left - line_ || text.right > rect.right + line_);
      });
    });
  }

  // Gathered at the first need, since many pages have no run that asks for them.
  const std::vector<qvRectF>& GetTexts() {
    if (!texts_.empty()) return texts_;
    for (std::size_t at = 0; at < objects_.size(); ++at) {
      if (objects_[at]->GetType() == qvObjectTypeText) texts_.push_back(rects_[at]);
    }
    return texts_;
  }

  std::span<const qvRef<qvPDFObject>> objects_;
  float line_;
  std::vector<qvRectF> rects_;
  std::vector<qvRectF> texts_;
  Run touching_, in_line_, behind_;  // the last ones that were found
  std::size_t behind_nothing_ = 0;   // up to where no words lie over such a run
  int looks_ = 200'000;
};

}  // namespace

bool qvCanStretch(const qvPDFObject& object) {
  if (object.IsAnnotation() || object.IsLocked() || !object.GetTurn().IsIdentity()) return false;
  switch (object.GetType()) {
    case qvObjectTypeFrame:
    case qvObjectTypeRoundFrame:
      return true;
    case qvObjectTypeLine:
      // Only level or upright lines: stretching a slanting one would change its angle. The sides
      // may be negative, hence fabs.
      return std::min(std::fabs(object.GetBoundRect().Width()),
                      std::fabs(object.GetBoundRect().Height())) <= hairline;
    case qvObjectTypePolygon:
      return !FindBoxes(static_cast<const qvPolygon&>(object)).empty();
    default:
      return false;
  }
}

// Gives one rectangle for each figure of the path, and nothing for other types, which callers
// can't tell from a polygon that isn't made of boxes.
std::vector<qvRectF> qvGetBorders(const qvPDFObject& object) {
  if (object.GetType() != qvObjectTypePolygon || object.IsAnnotation() ||
      !object.GetTurn().IsIdentity())
    return {};
  return FindBoxes(static_cast<const qvPolygon&>(object));
}

bool qvPageFigure::IsLocked() const {
  // One locked part holds the whole figure, as its parts must keep their places to each other.
  return is_fixed || std::ranges::any_of(
                         parts, [](const qvRef<qvPDFObject>& part) { return part->IsLocked(); });
}

std::vector<qvPageFigure> qvFindFigures(std::span<const qvRef<qvPDFObject>> objects, float line) {
  return FigureFinder(objects, line).Find();
}

std::vector<qvPageFigure> qvFindWordsInForm(qvFormXObject& form, float line) {
  constexpr std::size_t most_forms = 1000;  // they may show each other again and again
  std::vector<qvFormXObject*> forms{&form};
  std::vector<qvPageFigure> words;
  // Goes by index because the list grows during the loop, which would invalidate iterators. Inner
  // forms are thus searched after the outer ones.
  for (std::size_t at = 0; at < forms.size(); ++at) {
    for (const qvRef<qvPDFObject>& member : forms[at]->GetObjects()) {
      if (auto* const inner = dynamic_cast<qvFormXObject*>(member.get())) {
        // A form that is shown twice is searched twice; the limit is what ends the search when
        // forms contain each other.
        if (forms.size() < most_forms) forms.push_back(inner);
      } else if (member->GetType() == qvObjectTypeText && member->GetTurn().IsIdentity() &&
                 member->GetCoveredRect().Height() <= 2 * line) {
        // The span points at the entry in the form's own list, so that list must stay unchanged
        // while the words are in use.
        words.push_back({std::span(&member, 1), member->GetCoveredRect(), true});
      }
    }
  }
  return words;
}

#include "export/docx/device/ruled_path.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t kMostParts = 1000;  // more make a drawing
constexpr float kLeastLength = 100;       // of the side of a cell
constexpr float kLeastWidth = 1000;       // of a table; a box to tick is smaller
constexpr float kThickestRule = 80;

// What lies over another part doesn't show then.
bool HasOnePaint(const qvKeptDrawing& drawing) {
  const qvFill& fill = drawing.fill;
  return drawing.transparency.IsPlain() &&
         (!drawing.pen.IsVisible() || qvOpacity(drawing.pen.GetColor()) == 1) &&
         (!fill.IsVisible() ||
          (fill.style == FillStyle::Solid && !fill.brush && fill.Opacity() == 1));
}

qvPathRef MakePath(std::span<const qvPointF> points, bool is_closed) {
  qvPathBuilder path;
  path.MoveTo(points.front());
  for (const qvPointF point : points.subspan(1))
    path.LineTo(point);
  if (is_closed) path.Close();
  return path.Finish();
}

// The rectangle as a whole, or else its upright lines. False when it has others.
bool AddFigure(const qvPath::Polygon& figure, bool is_filled, std::vector<qvPathRef>& parts) {
  const auto& points = figure.points;
  qvPathRef whole = MakePath(points, figure.closed);
  if (whole->AsRectangle()) {
    parts.push_back(std::move(whole));
    return true;
  }
  const std::size_t sides = points.size() - (figure.closed ? 0 : 1);
  for (std::size_t at = 0; at < sides; ++at) {
    const qvPointF side[] = {points[at], points[(at + 1) % points.size()]};
    const float width = std::fabs(side[0].x - side[1].x), height = std::fabs(side[0].y - side[1].y);
    if (is_filled || std::min(width, height) > 1) return false;
    if (width + height > 0) parts.push_back(MakePath(side, false));
  }
  return true;
}

// The marks of a printer are far from each other, and short.
bool AreMarks(std::span<const qvPathRef> parts, const qvRectF& all) {
  constexpr float tolerance = 20;
  for (auto part = parts.begin(); part != parts.end(); ++part) {
    const qvRectF box = (*part)->Bounds().Inflated(tolerance, tolerance);
    const auto touches = [&](const qvPathRef& other) {
      return !other->Bounds().Inflated(1, 1).Intersected(box).IsEmpty();
    };
    if (4 * box.Width() > all.Width() || std::any_of(part + 1, parts.end(), touches)) return false;
  }
  return true;
}

// Bars of one direction may be a bar code, and short ones are no sides of cells.
bool MayBeGrid(std::span<const qvPathRef> parts, const qvRectF& all) {
  const auto is_long = [](const qvPathRef& part) {
    return std::max(part->Bounds().Width(), part->Bounds().Height()) >= kLeastLength;
  };
  const auto is_wide = [](const qvPathRef& part) {
    const qvRectF box = part->Bounds();
    return box.Width() >= kLeastLength && 2 * box.Width() > box.Height();
  };
  return parts.size() > 1 && parts.size() <= kMostParts && std::ranges::all_of(parts, is_long) &&
         std::ranges::any_of(parts, is_wide) && !AreMarks(parts, all);
}

// One of two areas may be a hole in the other.
bool HasOverlaps(std::span<const qvPathRef> parts) {
  std::vector<qvRectF> areas;
  for (const qvPathRef& part : parts) {
    const qvRectF box = part->Bounds().Inflated(-1, -1);
    if (std::min(box.Width(), box.Height()) > kThickestRule) areas.push_back(box);
  }
  for (auto area = areas.begin(); area != areas.end(); ++area) {
    const auto overlaps = [&](const qvRectF& other) { return !other.Intersected(*area).IsEmpty(); };
    if (std::any_of(area + 1, areas.end(), overlaps)) return true;
  }
  return false;
}

}  // namespace

std::vector<qvPathRef> zwDocxPartRuledPath(const qvKeptDrawing& drawing) {
  const qvPathRef& path = drawing.path;
  if (!path || path->Points().size() > 5 * kMostParts || path->Bounds().Width() < kLeastWidth ||
      !HasOnePaint(drawing) || std::ranges::count(path->Verbs(), qvPath::Verb::MoveTo) < 2 ||
      std::ranges::count(path->Verbs(), qvPath::Verb::CurveTo) > 0)
    return {};
  const bool is_filled = drawing.fill.IsVisible();
  std::vector<qvPathRef> parts;
  for (const qvPath::Polygon& figure : path->Flattened(1)) {
    if (!AddFigure(figure, is_filled, parts)) return {};
  }
  if (!MayBeGrid(parts, path->Bounds()) || (is_filled && HasOverlaps(parts))) parts.clear();
  return parts;
}

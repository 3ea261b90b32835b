// What a shape looks like to the layout: a rule, a box, the same as another one.
#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

// In twips, so four points.
constexpr int kThickestRule = 80;
constexpr COLORREF kWhitePaint = qvRGB(255, 255, 255);

// White counts as invisible at any opacity, since the top byte is masked out.
bool ShowsOnPaper(COLORREF color) {
  return color != qvNoColor && (color & 0xFFFFFF) != kWhitePaint;
}

// Specks under 20 both ways are passed over, but at least one shape must be larger: an empty span,
// or one of specks alone, gives false.
template <class IsRule>
bool AreAllRules(std::span<zwDocxShapeWriter* const> shapes, IsRule is_rule) {
  const auto counts = [](const zwDocxShapeWriter* s) {
    return s->Width() >= 20 || s->Height() >= 20;
  };
  return std::ranges::any_of(shapes, counts) &&
         std::ranges::all_of(shapes, [&](const auto* s) { return !counts(s) || is_rule(*s); });
}

}  // namespace

// The tolerance matters for pictures only. With 0 they must be the same image; above it their
// sizes and counts may differ by that percentage of this shape's values, and the image itself
// isn't compared.
bool DocxShapeLook::IsSameGeometry(const DocxShapeLook& other, int tolerance) const {
  if (shape_kind != other.shape_kind || fill_color != other.fill_color ||
      line_color != other.line_color)
    return false;
  if (shape_kind != DocxShapeKind::Picture) return points == other.points;
  if (tolerance == 0) return image.id == other.image.id;
  const auto is_near = [=](int own, int others) {
    return zwDocxIsNear(own, others, zwDocxPercentOf(own, tolerance));
  };
  return is_near(image_width, other.image_width) && is_near(image_height, other.image_height) &&
         is_near(rendered_count, other.rendered_count);
}

// One figure of straight lines with three or four corners, or five of which two are the same.
bool zwDocxShapeWriter::HasBoxPoints() const {
  // Four points need something that completes the figure: a close, the kind Rectangle, or a fill
  // without an outline, since filling closes a figure by itself. Three closed points are a
  // triangle and are refused.
  const auto is_line = [](const DocxPathPoint& p) { return p.code == DocxPathPoint::Code::Line; };
  return points.size() >= 3 && points.size() <= 5 &&
         std::all_of(points.begin() + 1, points.end(), is_line) &&
         (points.size() != 4 || points.back().closes || shape_kind == DocxShapeKind::Rectangle ||
          (fill_color != qvNoColor && line_color == qvNoColor)) &&
         (points.size() != 3 || !points.back().closes);
}

// A box of 60 by 60 passes as a horizontal and as a vertical rule when the least length allows it,
// so callers must settle which one they mean.
bool zwDocxShapeWriter::IsHorizontalRule(int least_width) const {
  return Height() <= kThickestRule && Width() >= least_width &&
         (shape_kind == DocxShapeKind::Line || HasBoxPoints());
}

bool zwDocxShapeWriter::IsVerticalRule(int least_height) const {
  return Width() <= kThickestRule && Height() >= least_height &&
         (shape_kind == DocxShapeKind::Line || HasBoxPoints());
}

// A limit of 0 means none in that direction.
bool zwDocxShapeWriter::IsSmallRectangle(int most_width, int most_height) const {
  return HasBoxPoints() && (most_width == 0 || Width() <= most_width) &&
         (most_height == 0 || Height() <= most_height);
}

// With a brush, fill_color is only one end of the gradient and says nothing about the whole area,
// so such boxes are refused.
bool zwDocxShapeWriter::IsOpaqueBox() const {
  return shape_kind == DocxShapeKind::Rectangle && fill_style == FillStyle::Solid && !brush &&
         fill_color != qvNoColor && qvOpacity(fill_color) == 1;
}

bool zwDocxShapeWriter::IsPlainBox() const {
  return (shape_kind == DocxShapeKind::Rectangle || shape_kind == DocxShapeKind::Line) && !brush &&
         !ShowsOnPaper(fill_color) && !ShowsOnPaper(line_color);
}

// The outline as straight edges on the page. Each figure gets an edge back to its start even when
// it is open, as filling needs it. Control points of curves count as corners, so a curve becomes
// the polygon around it.
std::vector<std::pair<qvPoint, qvPoint>> zwDocxShapeWriter::GetEdges() const {
  std::vector<std::pair<qvPoint, qvPoint>> edges;
  qvPoint start, last;
  for (const DocxPathPoint& point : points) {
    // Points are in thousandths of the bounds: with left 100 and width 300, an x of 500 lies at
    // 250.
    const qvPoint place{bounds.left + MulDiv(Width(), point.x, 1000),
                        bounds.top + MulDiv(Height(), point.y, 1000)};
    if (point.code != DocxPathPoint::Code::Move) {
      edges.emplace_back(last, place);
    } else {
      // A new figure begins, so the one before it is closed first; at the very first move there is
      // none.
      if (!edges.empty()) edges.emplace_back(last, start);
      start = place;
    }
    last = place;
  }
  edges.emplace_back(last, start);
  return edges;
}

// Counts the edges to the right of the place; an odd number means inside.
bool zwDocxShapeWriter::FillsAt(qvPoint place) const {
  if (fill_color == qvNoColor && !brush) return false;
  bool is_inside = false;
  for (const auto& [a, b] : GetEdges()) {
    // The first test passes only when the ends lie on different sides, so b.y - a.y can't be zero
    // in the division. It also counts a corner shared by two edges just once.
    if ((a.y > place.y) != (b.y > place.y) &&
        place.x < a.x + MulDiv(b.x - a.x, place.y - a.y, b.y - a.y))
      is_inside = !is_inside;
  }
  return is_inside;
}

// Each edge counts with its bounding box, widened by half the pen, so a slanting line takes in the
// whole rectangle that it crosses.
bool zwDocxShapeWriter::HasLineIn(const DocxBox& box) const {
  const int reach = line_color == qvNoColor ? 0 : zwDocxRoundToTwips(pen.GetWidth() / 2);
  return std::ranges::any_of(GetEdges(), [&](const auto& edge) {
    const auto& [a, b] = edge;
    return DocxBox{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)}
        .Inflated(reach)
        .Overlaps(box);
  });
}

void zwDocxShapeWriter::ConvertRuleToLine() {
  if (!IsRule()) return;
  // A small box can be both kinds of rule; then the longer side decides.
  const bool is_horizontal = IsHorizontalRule(10) && (Width() >= Height() || !IsVerticalRule(10));
  const int thickness = (is_horizontal ? Height() : Width()) - (is_merged ? 10 : 0);
  // Read before the pen is replaced below.
  const float drawn = line_color == qvNoColor ? 0 : pen.GetWidth();
  // A fill that shows gives the line its colour, and so does any fill without an outline.
  // Otherwise the outline keeps its own, as with a white bar in a black frame. This must happen
  // before fill_color is cleared.
  if (ShowsOnPaper(fill_color) || line_color == qvNoColor) {
    line_color = fill_color;
    pen = qvPen(0, line_color);
  }
  // A filled bar of 400 by 30 without an outline, not merged, gets a pen of 30; thinner ones get
  // at least 20.
  pen.SetWidth(std::max(drawn, static_cast<float>(std::max(thickness, 20))));
  fill_color = qvNoColor;
  fill_style = FillStyle::None;
  brush = nullptr;
  shape_kind = DocxShapeKind::Line;
  // Along the upper or the left edge of the bounds, over their full length.
  points = {{0, 0, DocxPathPoint::Code::Move}, {0, 0, DocxPathPoint::Code::Line}};
  (is_horizontal ? points[1].x : points[1].y) = 1000;
}

bool zwDocxAreAllHorizontalRules(std::span<zwDocxShapeWriter* const> shapes) {
  return AreAllRules(shapes, [](const auto& shape) { return shape.IsHorizontalRule(10); });
}

bool zwDocxAreAllVerticalRules(std::span<zwDocxShapeWriter* const> shapes) {
  return AreAllRules(shapes, [](const auto& shape) { return shape.IsVerticalRule(10); });
}

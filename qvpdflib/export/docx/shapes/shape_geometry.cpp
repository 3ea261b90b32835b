// What a shape looks like to the layout: a rule, a box, the same as another one.
#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

constexpr int kThickestRule = 80;
constexpr COLORREF kWhitePaint = qvRGB(255, 255, 255);

bool ShowsOnPaper(COLORREF color) {
  return color != qvNoColor && (color & 0xFFFFFF) != kWhitePaint;
}

template <class IsRule>
bool AreAllRules(std::span<zwDocxShapeWriter* const> shapes, IsRule is_rule) {
  const auto counts = [](const zwDocxShapeWriter* s) {
    return s->Width() >= 20 || s->Height() >= 20;
  };
  return std::ranges::any_of(shapes, counts) &&
         std::ranges::all_of(shapes, [&](const auto* s) { return !counts(s) || is_rule(*s); });
}

}  // namespace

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
  const auto is_line = [](const DocxPathPoint& p) { return p.code == DocxPathPoint::Code::Line; };
  return points.size() >= 3 && points.size() <= 5 &&
         std::all_of(points.begin() + 1, points.end(), is_line) &&
         (points.size() != 4 || points.back().closes || shape_kind == DocxShapeKind::Rectangle) &&
         (points.size() != 3 || !points.back().closes);
}

bool zwDocxShapeWriter::IsHorizontalRule(int least_width) const {
  return Height() <= kThickestRule && Width() >= least_width &&
         (shape_kind == DocxShapeKind::Line || HasBoxPoints());
}

bool zwDocxShapeWriter::IsVerticalRule(int least_height) const {
  return Width() <= kThickestRule && Height() >= least_height &&
         (shape_kind == DocxShapeKind::Line || HasBoxPoints());
}

bool zwDocxShapeWriter::IsSmallRectangle(int most_width, int most_height) const {
  return HasBoxPoints() && (most_width == 0 || Width() <= most_width) &&
         (most_height == 0 || Height() <= most_height);
}

bool zwDocxShapeWriter::IsPlainBox() const {
  return (shape_kind == DocxShapeKind::Rectangle || shape_kind == DocxShapeKind::Line) && !brush &&
         !ShowsOnPaper(fill_color) && !ShowsOnPaper(line_color);
}

void zwDocxShapeWriter::ConvertRuleToLine() {
  if (!IsRule()) return;
  const bool is_horizontal = IsHorizontalRule(10) && (Width() >= Height() || !IsVerticalRule(10));
  const int thickness = (is_horizontal ? Height() : Width()) - (is_merged ? 10 : 0);
  const float drawn = line_color == qvNoColor ? 0 : pen.GetWidth();
  if (ShowsOnPaper(fill_color) || line_color == qvNoColor) {
    line_color = fill_color;
    pen = qvPen(0, line_color);
  }
  pen.SetWidth(std::max(drawn, static_cast<float>(std::max(thickness, 20))));
  fill_color = qvNoColor;
  fill_style = FillStyle::None;
  brush = nullptr;
  shape_kind = DocxShapeKind::Line;
  points = {{0, 0, DocxPathPoint::Code::Move}, {0, 0, DocxPathPoint::Code::Line}};
  (is_horizontal ? points[1].x : points[1].y) = 1000;
}

bool zwDocxAreAllHorizontalRules(std::span<zwDocxShapeWriter* const> shapes) {
  return AreAllRules(shapes, [](const auto& shape) { return shape.IsHorizontalRule(10); });
}

bool zwDocxAreAllVerticalRules(std::span<zwDocxShapeWriter* const> shapes) {
  return AreAllRules(shapes, [](const auto& shape) { return shape.IsVerticalRule(10); });
}

/*
 * Turns the elements of a fixed page into report objects by walking down their tree. Convert
 * begins with a scope that scales units to twips, and ConvertVisual makes a new scope for each
 * element from its transform, opacity and clip, then passes it to the path, the glyphs or the
 * children of a canvas. Paths and glyphs apply that scope to their points, so the objects need no
 * parent. Polygons and texts end in Add, which appends them in the order of the walk.
 */
#include "xps/import/page_conversion.h"

#include <algorithm>

#include "report/objects/brushes/brush.h"
#include "report/objects/shapes/polygon.h"

namespace xps {
namespace {

// Far beyond any page, and small enough to compute with.
bool IsWithinReach(const qvPath& path) {
  constexpr float furthest = 1e15f;
  // A coordinate that is not a number fails these comparisons too.
  return std::ranges::all_of(path.Points(), [](qvPointF point) {
    return std::fabs(point.x) < furthest && std::fabs(point.y) < furthest;
  });
}

}  // namespace

PageConversion::PageConversion(qvReportDoc& document, PackageResources& resources,
                               const ConversionOptions& options)
    : document_(document), resources_(resources), options_(options) {}

PageConversion::~PageConversion() = default;

PageConversion::Objects PageConversion::Convert(const FixedPage& source, std::int32_t page) {
  Objects objects;
  const double scale = XpsTwipsPerUnit * options_.scale;
  const Scope scope{document_, page, objects, qvMatrix::Scale(scale, scale)};
  for (const ElementRef& element : source.Elements)
    ConvertVisual(*element, scope);
  return objects;
}

// Where not all opacities count, 0.5 becomes 1, but 0 stays 0 and keeps the element unseen.
float PageConversion::Heeded(float opacity) const {
  return options_.all_opacities || opacity <= 0 ? std::clamp(opacity, 0.0f, 1.0f) : 1;
}

void PageConversion::ConvertVisual(const PageElement& element, const Scope& outer) {
  const auto& visual = static_cast<const Visual&>(element);
  Scope scope = outer;
  scope.to_page = visual.RenderTransform.Then(outer.to_page);
  scope.opacity *= Heeded(visual.Opacity);
  // A transform without an inverse, such as a scale of 0, flattens the element, so it is left out
  // with all its children.
  if (!scope.to_page.Inverse()) return;
  if (visual.Clip && !visual.Clip->Figures.empty()) {
    const qvPathRef outline = visual.Clip->ToPath(scope.to_page);
    // A clip that has figures but encloses nothing hides the element, while one without figures is
    // ignored above. One out of reach is passed over below, and the outer clip stays.
    if (outline->IsEmpty()) return;
    if (IsWithinReach(*outline))
      scope.clip = qvClip::Path(outer.clip, outline, visual.Clip->GetRule());
  }
  if (const auto* const path = dynamic_cast<const Path*>(&visual)) {
    // The path's own opacity goes along separately, because scope.opacity may have lost it in
    // Heeded.
    ConvertPath(*path, scope, outer.opacity * std::clamp(path->Opacity, 0.0f, 1.0f));
  } else if (const auto* const glyphs = dynamic_cast<const Glyphs*>(&visual)) {
    ConvertGlyphs(*glyphs, scope);
  } else {
    for (const ElementRef& child : static_cast<const Canvas&>(visual).Children)
      ConvertVisual(*child, scope);
  }
}

void PageConversion::ConvertPath(const Path& path, const Scope& scope, float fill_opacity) {
  if (!path.Data) return;
  if (path.Data->IsFilledAndStrokedWhole()) return ConvertFigures(path, scope, fill_opacity);
  // A polygon has one outline for both.
  Path area = path, line = path;
  // The filled part is added first, so that the strokes lie above it. Each copy loses the other's
  // brush, or the parts would be painted twice.
  area.Data = std::make_shared<PathGeometry>(path.Data->GetFilledPart());
  line.Data = std::make_shared<PathGeometry>(path.Data->GetStrokedPart());
  area.Stroke = line.Fill = nullptr;
  if (area.Fill) ConvertFigures(area, scope, fill_opacity);
  if (line.Stroke) ConvertFigures(line, scope, fill_opacity);
}

void PageConversion::ConvertFigures(const Path& path, const Scope& scope, float fill_opacity) {
  const qvPathRef outline = path.Data->ToPath(scope.to_page);
  if (outline->IsEmpty() || !IsWithinReach(*outline)) return;
  const auto* const image = dynamic_cast<const ImageBrush*>(path.Fill.get());
  const bool is_picture = image && ConvertToPicture(*image, outline, path.Data->GetRule(), scope);
  // With a stroke, the polygon is still made on top of the picture, but without a fill.
  if (is_picture && !path.Stroke) return;

  auto polygon = qvMakeRef<qvPolygon>(&scope.document);
  polygon->SetPath(outline, path.Data->GetRule());
  polygon->SetPen(MakePen(path, scope));
  if (path.Fill && !is_picture) {
    const bool is_plain = dynamic_cast<const SolidColorBrush*>(path.Fill.get());
    polygon->SetFill(MakeFill(*path.Fill, scope, is_plain ? fill_opacity : scope.opacity));
  }
  Add(std::move(polygon), scope);
}

void PageConversion::Add(qvRef<qvPDFObject> object, const Scope& scope) {
  object->SetPage(scope.page);
  // A clip that the object already has is kept.
  if (!object->GetClip()) object->SetClip(scope.clip);
  scope.objects.push_back(std::move(object));
}

}  // namespace xps

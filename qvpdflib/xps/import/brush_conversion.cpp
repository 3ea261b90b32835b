// The brushes of the markup as pens, fills and pictures.
#include <algorithm>

#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/brushes/image_brush.h"
#include "report/objects/brushes/pattern_brush.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/report_page.h"
#include "xps/import/page_conversion.h"

namespace xps {
namespace {

constexpr float kPointsPerUnit = 72.0f / 96;
constexpr qvMatrix kUnitsToTwips{XpsTwipsPerUnit, 0, 0, XpsTwipsPerUnit, 0, 0};

COLORREF ToReportColor(ST_RscRefColor color, float opacity) {
  const auto alpha = static_cast<COLORREF>(static_cast<float>(color.argb >> 24) * opacity);
  if (alpha == 0) return qvNoColor;
  const auto rgb = static_cast<int>(color.argb & 0xFFFFFF);
  const COLORREF result = alpha << 24 | qvRGB(rgb >> 16, rgb >> 8, rgb);
  // A visible colour that happens to equal the mark for none is replaced by white, or it would
  // vanish.
  return result == qvNoColor ? qvRGB(255, 255, 255) : result;
}

// ---- Lines ----

// A pen has nothing but a colour.
ST_RscRefColor ColorOfLine(const Brush& brush) {
  // A gradient lends the line its first stop; any other brush, or a gradient without stops, gives
  // opaque black.
  if (const auto* const solid = dynamic_cast<const SolidColorBrush*>(&brush)) return solid->Color;
  const auto* const gradient = dynamic_cast<const GradientBrush*>(&brush);
  return gradient && !gradient->GradientStops.empty() ? gradient->GradientStops.front().Color
                                                      : ST_RscRefColor{0xFF000000};
}

// It also has one cap for all ends, and most ends of a dashed line are those of its dashes.
LineCap CapOfLine(const Path& path) {
  const ST_Cap cap = path.StrokeDashArray.empty() ? path.StrokeStartLineCap : path.StrokeDashCap;
  // Triangles have no counterpart among the caps and end up square, like the square ones.
  return cap == ST_Cap::Flat    ? LineCap::Butt
         : cap == ST_Cap::Round ? LineCap::Round
                                : LineCap::Square;
}

// ---- Gradients ----

qvRef<qvBrush> CreateGradientBrush(const GradientBrush& source, const qvMatrix& to_page,
                                   qvReportDoc& document) {
  using Spread = qvGradient::Spread;
  qvGradient gradient;
  gradient.spread = source.SpreadMethod == ST_SpreadMethod::Pad       ? Spread::Pad
                    : source.SpreadMethod == ST_SpreadMethod::Reflect ? Spread::Reflect
                                                                      : Spread::Repeat;
  gradient.linear_light = source.ColorInterpolationMode == ST_ColorInterpolationMode::ScRgbLinear;
  // A stop that can't be seen keeps its colour, for its neighbours fade towards that.
  for (const auto& [color, offset] : source.GradientStops) {
    // An alpha of 0 is raised to 1, so 0x00FF0000 becomes 0x01FF0000; with 0, ToReportColor would
    // give no colour and lose the red. The opacity is 1 here because MakeFill sets that of the
    // brush on the finished object.
    const std::uint32_t least_alpha = color.argb >> 24 == 0 ? 0x01000000 : 0;
    gradient.stops.push_back({offset, ToReportColor({color.argb | least_alpha}, 1)});
  }
  qvMatrix shape;
  if (const auto* const linear = dynamic_cast<const LinearGradientBrush*>(&source)) {
    gradient.start = kUnitsToTwips.Apply(linear->StartPoint);
    gradient.end = kUnitsToTwips.Apply(linear->EndPoint);
  } else {
    const auto& radial = static_cast<const RadialGradientBrush&>(source);
    // This also refuses radii that are not numbers, and keeps the division below from meeting a
    // zero.
    if (!(radial.RadiusX > 0 && radial.RadiusY > 0)) return nullptr;
    // The ellipse is a circle that is stretched about its centre.
    const double stretch = double{radial.RadiusY} / radial.RadiusX;
    // With radii 10 and 5 and a centre at y = 20, the stretch is 0.5 and the shift 10: y = 20
    // stays where it is and y = 30, the edge of the circle, goes to 25.
    shape = {1, 0, 0, stretch, 0, radial.Center.y * (1 - stretch)};
    gradient.kind = qvGradient::Kind::Radial;
    // The origin is taken back through the shape first, so that the matrix below puts it where the
    // markup wants it. The centre needs no such step, since the shape leaves it in place.
    gradient.start =
        shape.Inverse().value_or(qvMatrix()).Then(kUnitsToTwips).Apply(radial.GradientOrigin);
    gradient.end = kUnitsToTwips.Apply(radial.Center);
    gradient.end_radius = radial.RadiusX * XpsTwipsPerUnit;
  }
  // From right to left in meaning, from left to right in order: twips go back to units, the circle
  // is stretched, then come the brush's transform and the page. Another order would stretch along
  // the wrong axes.
  gradient.matrix = kUnitsToTwips.Inverse()->Then(shape).Then(source.Transform).Then(to_page);
  // Without stops there is nothing to paint, and without an inverse the gradient has collapsed to
  // a line or point; both mean no brush.
  if (gradient.stops.empty() || !gradient.matrix.Inverse()) return nullptr;
  const auto brush = qvCreateBrush<qvGradientBrush>(document);
  brush->SetGradient(std::move(gradient));
  return brush;
}

// ---- Tiles ----

// A tile in the twips of its content, and the way from there to the page.
struct TilePlace {
  qvRectF area;
  qvMatrix to_page;
  qvTileMode mode;
};

std::optional<TilePlace> PlaceTile(const FlatBrush& brush, const qvMatrix& to_page) {
  const Rect& port = brush.Viewport;
  const qvRectF area = kUnitsToTwips.BoundsOf(brush.Viewbox.Edges());
  // Empty rectangles are turned away before their sizes serve as divisors.
  if (brush.Viewbox.Edges().IsEmpty() || area.IsEmpty() || port.Edges().IsEmpty()) return {};
  // The Viewbox moves to the origin, is scaled to the size of the Viewport and moves to its place.
  // A Viewbox 100 units wide in a Viewport of 50 is scaled by 50 / (100 * XpsTwipsPerUnit).
  const qvMatrix matrix = qvMatrix::Translation(-area.left, -area.top)
                              .Then(qvMatrix::Scale(double{port.width} / area.Width(),
                                                    double{port.height} / area.Height()))
                              .Then(qvMatrix::Translation(port.x, port.y))
                              .Then(brush.Transform)
                              .Then(to_page);
  if (!matrix.Inverse()) return {};
  using enum qvTileMode;
  // Indexed by the number of the markup's tile mode, so the list has to keep the order of
  // ST_TileMode.
  constexpr qvTileMode modes[] = {FlipX, FlipXY, FlipY, None, Tile};
  return TilePlace{area, matrix, modes[static_cast<int>(brush.TileMode)]};
}

qvRectF NaturalRectOf(const qvPictureFromFile& file) {
  const qvPointF size = file.GetNaturalSize();
  return {0, 0, size.x, size.y};
}

qvRef<qvPicture> MakePicture(const qvPictureFromFile& file, const qvMatrix& matrix,
                             qvReportDoc& document) {
  const qvRectF rect = NaturalRectOf(file);
  auto picture = qvMakeRef<qvPicture>(&document);
  picture->SetImage(file.image);
  // The image fills a unit square whose y points up: its edge at y = 1 goes to 0 and the one at y
  // = 0 to the height of the picture, before the matrix applies.
  picture->SetPlacement(qvMatrix{rect.right, 0, 0, -rect.bottom, 0, rect.bottom}.Then(matrix));
  return picture;
}

// But for what the rounding of numbers leaves.
bool Covers(const qvRectF& outer, const qvRectF& inner) {
  constexpr float rounding = 0.0005f;
  // The margin grows with the outer rectangle: one that is 1000 wide lets the inner one stick out
  // by 0.5 on either side.
  const qvRectF wider = outer.Inflated(outer.Width() * rounding, outer.Height() * rounding);
  return wider.United(inner) == wider;
}

}  // namespace

qvPen PageConversion::MakePen(const Path& path, const Scope& scope) const {
  if (!path.Stroke) return qvPen(0, 0);
  // Objects take a width of 0 for no line, but such rules are as thin as can be.
  constexpr float thinnest = 1e-4f;
  const COLORREF color =
      ToReportColor(ColorOfLine(*path.Stroke), scope.opacity * Heeded(path.Stroke->Opacity));
  // A stroke of thickness 0 is drawn at 1e-4, while a colour that can't be seen gets a true 0 and
  // no line.
  qvPen pen(color == qvNoColor ? 0 : std::max(path.StrokeThickness, thinnest), color);
  pen.SetLineCap(CapOfLine(path));
  pen.SetLineJoin(path.StrokeLineJoin == ST_LineJoin::Miter   ? LineJoin::Miter
                  : path.StrokeLineJoin == ST_LineJoin::Round ? LineJoin::Round
                                                              : LineJoin::Bevel);
  if (path.StrokeLineJoin == ST_LineJoin::Miter)
    pen.SetMiterLimit(path.StrokeMiterLimit * kPointsPerUnit);
  // Dashes are measured in stroke thicknesses, so on the thinnest lines they would be too short to
  // tell apart; such lines stay solid.
  if (!path.StrokeDashArray.empty() && path.StrokeThickness > thinnest) {
    pen.SetDashArray(path.StrokeDashArray);
    pen.SetDashPhase(path.StrokeDashOffset);
    pen.SetPatternFlag(false);
  }
  pen = pen.Transformed(scope.to_page);
  // Set after the transformation, so that the scale is 1 whatever the matrix of the page was.
  pen.SetDashScale(1);
  return pen;
}

qvFill PageConversion::MakeFill(const Brush& brush, const Scope& scope, float opacity) {
  if (const auto* const solid = dynamic_cast<const SolidColorBrush*>(&brush)) {
    // A solid colour carries all opacity in its alpha. For other brushes it is set on the object
    // below, as a product: 0.5 within 0.5 gives 0.25.
    const COLORREF color = ToReportColor(solid->Color, opacity * Heeded(brush.Opacity));
    return color == qvNoColor ? qvFill::None() : qvFill::Solid(color);
  }
  qvRef<qvBrush> made;
  float own_opacity = std::clamp(brush.Opacity, 0.0f, 1.0f);
  if (const auto* const gradient = dynamic_cast<const GradientBrush*>(&brush)) {
    made = CreateGradientBrush(*gradient, scope.to_page, document_);
  } else if (const auto* const visual = dynamic_cast<const VisualBrush*>(&brush)) {
    made = CreateVisualBrush(*visual, scope);
  } else {
    // The cast is unchecked: every kind of brush but the image brush has to be dealt with in the
    // branches before.
    made = CreateImageBrush(static_cast<const ImageBrush&>(brush), scope);
    own_opacity = Heeded(brush.Opacity);
  }
  if (made) made->SetOpacity(opacity * own_opacity);
  return qvFill::Brush(made.get());
}

qvRef<qvBrush> PageConversion::CreateImageBrush(const ImageBrush& brush, const Scope& scope) {
  const qvPictureFromFile* const file = resources_.LoadPicture(brush.ImageSource);
  const std::optional<TilePlace> tile = PlaceTile(brush, scope.to_page);
  if (!file || !tile) return nullptr;
  const auto made = qvCreateBrush<qvImageBrush>(document_);
  // The picture keeps its natural size in twips, the same space as the area of the tile; only the
  // tile's matrix leads to the page.
  made->SetPicture(MakePicture(*file, {}, document_), tile->area, tile->mode, tile->to_page);
  return made;
}

qvRef<qvBrush> PageConversion::CreateVisualBrush(const VisualBrush& brush, const Scope& scope) {
  const std::optional<TilePlace> tile = PlaceTile(brush, scope.to_page);
  if (!tile || !brush.Visual) return nullptr;
  // The visual is converted once for each brush and then moved to each place of use. This works
  // because the cell is in twips of its own content, without the matrix of the page. The key is an
  // address, so the brush has to live as long as cells_ is used.
  if (!cells_.contains(&brush)) {
    const auto pattern = qvMakeRef<qvPatternBrush>(&document_);
    qvReportDoc& cell = pattern->CreateCellDocument(document_, tile->area, tile->mode, {});
    Objects objects;
    // The scope starts afresh with the cell's document, its page 0 and the scale to twips; the
    // opacity and matrix of the user come in when the brush is placed.
    ConvertVisual(*brush.Visual, {cell, 0, objects, kUnitsToTwips});
    for (qvRef<qvPDFObject>& object : objects)
      cell.GetPage(0)->AddObject(std::move(object));
    cells_[&brush] = pattern;
  }
  qvRef<qvBrush> placed = cells_[&brush]->MakeMoved(tile->to_page);
  placed->SetSharedObjects(&document_.GetSharedObjects());
  return placed;
}

bool PageConversion::ConvertToPicture(const ImageBrush& brush, const qvPathRef& area, FillRule rule,
                                      const Scope& scope) {
  // False asks the caller for a brush instead. True means that the area is dealt with, even when
  // nothing was added because the picture can't be loaded or placed.
  if (options_.image_brushes) return false;
  const qvPictureFromFile* const file = resources_.LoadPicture(brush.ImageSource);
  if (!file) return true;
  // XAML leaves both rectangles out, and means all of the picture over all of the area.
  std::optional<TilePlace> tile = PlaceTile(brush, scope.to_page);
  // The area is already in the coordinates of the page, so this matrix needs no scope.to_page: a
  // picture 200 wide in a box 100 wide is scaled by 0.5.
  if (brush.Viewbox == Rect() && brush.Viewport == Rect() && !area->Bounds().IsEmpty()) {
    const qvRectF all = NaturalRectOf(*file);
    const qvRectF& box = area->Bounds();
    tile = {all,
            {box.Width() / all.right, 0, 0, box.Height() / all.bottom, box.left, box.top},
            qvTileMode::None};
  }
  if (!tile) return true;
  // Taken back into the space of the tile, the area shows whether it needs more than one tile. If
  // it stays within one, the tile mode doesn't matter.
  const qvRectF reach = area->Transformed(tile->to_page.Inverse().value_or(qvMatrix()))->Bounds();
  const bool is_one_tile = Covers(tile->area, reach);
  // Repeated tiles need a brush. Without repetition the space around the tile stays empty, so a
  // single picture will do.
  if (!is_one_tile && tile->mode != qvTileMode::None) return false;

  qvRef<qvPicture> picture = MakePicture(*file, tile->to_page, scope.document);
  qvClipRef clip = scope.clip;
  const std::optional<qvRectF> rectangle = area->AsRectangle();
  // The clip can be spared only when the area is a rectangle that holds the whole picture; any
  // other shape has to cut it.
  if (!rectangle || !Covers(rectangle->Normalized(), picture->GetBoundRect()))
    clip = qvClip::Path(clip, area, rule);
  // Where the area reaches beyond the tile, it would show parts of the picture outside the
  // Viewbox, so that clips as well. Within one tile, the area's own clip already sees to it.
  if (!is_one_tile && !Covers(tile->area, NaturalRectOf(*file))) {
    qvPathBuilder viewbox;
    viewbox.AddRectangle(tile->area);
    clip = qvClip::Path(clip, viewbox.Finish()->Transformed(tile->to_page), FillRule::Winding);
  }
  picture->SetClip(std::move(clip));
  if (const float opacity = scope.opacity * Heeded(brush.Opacity); opacity < 1)
    picture->SetOpacity(static_cast<int>(opacity * 100));
  Add(std::move(picture), scope);
  return true;
}

}  // namespace xps

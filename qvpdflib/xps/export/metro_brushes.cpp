// Fills, masks and pictures as the brushes of the markup.
#include <algorithm>

#include "dc/drawing_owner.h"
#include "platform/rounding.h"
#include "report/export/picture_files.h"
#include "xps/export/metro_dc.h"

namespace xps {
namespace {

// In pixels per inch: PixelsPerTwip sets them against the 96 units that an inch has in XPS.
constexpr double kShadingResolution = 150;
constexpr double kShapeResolution = 300;

// Leads (0, 0) to the box's upper left corner and (1, 1) to its lower right one: a box from (100,
// 200) to (400, 260) gives {300, 0, 0, 60, 100, 200}.
qvMatrix FromUnitSquare(const qvRectF& box) {
  return {box.Width(), 0, 0, box.Height(), box.left, box.top};
}

// ---- Gradients ----

ST_RscRefColor ColorOfStop(COLORREF color) {
  // A stop without colour is white with alpha 0.
  return {color == qvNoColor ? 0x00FFFFFF : qvToARGB(color)};
}

// Null for those that end somewhere, or begin with a circle.
BrushRef ToXpsBrush(const qvGradient& gradient, const qvMatrix& to_units) {
  using Spread = qvGradient::Spread;
  // XPS spreads are pad, reflect and repeat, and its radial brush has an origin point but no first
  // circle. MakeBrush paints what is turned away here as a picture.
  if (gradient.spread == Spread::None || gradient.start_radius != 0) return nullptr;
  // Its own numbers are about as large as they are on the page, where two decimals are enough.
  const qvMatrix matrix = gradient.matrix.Then(to_units);
  const double scale = matrix.MeanScale();
  // Written this way round, the test also turns away a scale that is not a number.
  if (!(scale > 0)) return nullptr;
  const qvMatrix own = qvMatrix::Scale(scale, scale);
  std::shared_ptr<GradientBrush> brush;
  if (gradient.kind == qvGradient::Kind::Linear) {
    const auto linear = std::make_shared<LinearGradientBrush>();
    linear->StartPoint = own.Apply(gradient.start);
    linear->EndPoint = own.Apply(gradient.end);
    brush = linear;
  } else {
    const auto radial = std::make_shared<RadialGradientBrush>();
    radial->GradientOrigin = own.Apply(gradient.start);
    radial->Center = own.Apply(gradient.end);
    radial->RadiusX = radial->RadiusY = static_cast<float>(std::fabs(gradient.end_radius) * scale);
    brush = radial;
  }
  // Undoes the factor that went into the points and radii, then applies the real matrix. With a
  // scale of 0.05, a point at 2000 is written as 100 and the transform takes it back to 2000
  // first. Whatever number is added to the brush must be multiplied by the scale too.
  brush->Transform = qvMatrix::Scale(1 / scale, 1 / scale).Then(matrix);
  brush->SpreadMethod = gradient.spread == Spread::Reflect  ? ST_SpreadMethod::Reflect
                        : gradient.spread == Spread::Repeat ? ST_SpreadMethod::Repeat
                                                            : ST_SpreadMethod::Pad;
  if (gradient.linear_light) brush->ColorInterpolationMode = ST_ColorInterpolationMode::ScRgbLinear;
  for (const qvGradient::Stop& stop : gradient.stops)
    brush->GradientStops.push_back({ColorOfStop(stop.color), stop.offset});
  return brush;
}

// ---- Tiles ----

constexpr float kHatchSquare = 20;

qvTiling TilingOfHatch(int page_height) {
  constexpr float side = 8 * kHatchSquare;
  // The cell is 160 twips wide and high, and the tiles are counted from the page's lower edge.
  // Without an owner the height is 0, so they start at the top.
  return {{0, 0, side, side}, {side, side}, qvMatrix::Translation(0, page_height)};
}

void DrawHatchCell(qvDC& dc, HatchStyle style, COLORREF color) {
  qvPathBuilder squares;
  qvRectF square{0, 0, kHatchSquare, kHatchSquare};
  for (const std::uint8_t row : qvHatchRows(style)) {
    for (int x = 0; x < 8; ++x) {
      // The highest bit is the leftmost square, and a clear bit is painted: a row of 0x7F gives
      // one square at x = 0, a row of 0xFF none.
      if (!(row << x & 0x80)) squares.AddRectangle(square.Offset(x * kHatchSquare, 0));
    }
    square = square.Offset(0, kHatchSquare);
  }
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(color));
  dc.DrawPath(squares.Finish(), FillRule::Winding);
}

// One step of a tiling, from the corner of its cell.
qvRectF PeriodOf(const qvTiling& tiling) {
  const qvRectF& cell = tiling.cell;
  // A step may be negative, but a period has a positive length. A step of 0 means the cell's own
  // length, so the period of a sound cell isn't empty.
  const auto length = [](float step, float own) { return step != 0 ? std::fabs(step) : own; };
  return {cell.left, cell.top, cell.left + length(tiling.step.x, cell.Width()),
          cell.top + length(tiling.step.y, cell.Height())};
}

// Where the cells lie that reach into the period, for those that are larger than their step.
std::vector<qvPoint> FindOverlaps(const qvTiling& tiling) {
  const qvRectF period = PeriodOf(tiling);
  const auto count = [](float cell, float step) {
    // A cell of 250 with a step of 100 reaches into three periods. The small subtraction keeps a
    // cell that exceeds its step by a rounding error at one, and the upper bound holds the copies
    // to 4 by 4.
    return static_cast<int>(std::clamp(std::ceil(cell / step - 0.001f), 1.0f, 4.0f));
  };
  std::vector<qvPoint> steps;
  // Counts down so that (0, 0), the cell itself, comes last and lies on top of its neighbours. For
  // two columns and one row the result is (-1, 0), (0, 0).
  for (int y = count(tiling.cell.Height(), period.Height()); y-- > 0;) {
    for (int x = count(tiling.cell.Width(), period.Width()); x-- > 0;)
      steps.push_back({-x, -y});
  }
  return steps;
}

// A brush stands in the markup of each path that it fills.
bool IsTooLongToRepeat(const PageElement& visual) {
  constexpr std::size_t longest = 100'000;
  MetroString markup;
  MarkupWriter out(markup);
  // The length is known once the tile is written, so this is done here for the count alone and the
  // text is thrown away.
  visual.XMLWrite(out);
  return markup.size() > longest;
}

}  // namespace

// ---- Fills ----

BrushRef qvMetroDC::MakeBrush(const qvFill& fill, const qvRectF& area, float& opacity) {
  const float alpha = State().transparency.fill_alpha;
  // The alpha goes into the colour and opacity stays as the caller had it, so a solid fill that is
  // seen through doesn't make DrawPath part the area from its line.
  if (fill.style == FillStyle::Solid) return SolidColorBrush::Create(ColorOf(fill.color, alpha));
  if (!fill.brush && fill.style != FillStyle::Hatch) return nullptr;
  opacity = OpacityOf(State().transparency, alpha) * (fill.brush ? fill.brush->GetOpacity() : 1);

  if (const qvGradient* const gradient = fill.brush ? fill.brush->GetGradient() : nullptr) {
    if (BrushRef brush = ToXpsBrush(*gradient, ToUnits())) return brush;
  } else if (!fill.brush || fill.brush->GetTiling()) {
    // The origin is part of the brush's transform, so the same fill needs another brush at another
    // origin. A null result is remembered too, and saves a second try. The brushes are shared
    // between paths and must not be changed once they are here.
    const auto known = std::ranges::find_if(known_tiles_, [&](const KnownTiles& tiles) {
      return tiles.fill == fill && tiles.origin == origin_;
    });
    if (known != known_tiles_.end()) return known->brush;
    const BrushRef brush =
        fill.brush
            ? MakeTileBrush(*fill.brush->GetTiling(), [&](qvDC& dc) { fill.brush->DrawCell(dc); })
            : MakeTileBrush(TilingOfHatch(GetOwner() ? GetOwner()->GetPageHeight() : 0),
                            [&](qvDC& dc) { DrawHatchCell(dc, fill.hatch, fill.color); });
    constexpr std::size_t most_known = 64;
    // The oldest entry goes first; being found again doesn't make an entry younger.
    if (known_tiles_.size() == most_known) known_tiles_.erase(known_tiles_.begin());
    known_tiles_.push_back({fill, origin_, brush});
    return brush;
  }

  // Readers fade the rim of a picture, so that lies outside of the area.
  const double density = PixelsPerTwip(kShadingResolution);
  // One pixel, in twips. Where a unit is 15 twips, the density is 150 / 96 / 15, about 0.104, and
  // the rim 9.6 twips.
  const auto rim = static_cast<float>(1 / density);
  // Just the visible part becomes pixels, so a huge area doesn't waste them. Shown needs the
  // canvases that the caller has entered.
  const qvRectF shown = Shown(area);
  if (shown.IsEmpty()) return nullptr;
  opacity = OpacityOf(State().transparency, alpha);
  return Rasterize(shown.Inflated(rim, rim), density, [&](qvDC& dc) {
    // The mask lies on the entered canvas and the alpha goes out through opacity; in the picture
    // as well they would count twice. The curves have no other place than the pixels.
    dc.SetTransparency({.soft_mask = nullptr, .transfer = GetCurves()});
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(fill);
    // Reaches one rim further than the picture does, so that the pixels at its edge are fully
    // covered.
    dc.DrawRectangle(shown.Inflated(2 * rim, 2 * rim));
  });
}

BrushRef qvMetroDC::MakeTileBrush(const qvTiling& tiling, const Drawing& draw) {
  const qvRectF period = PeriodOf(tiling);
  const qvMatrix to_units = tiling.matrix.Then(ToUnits());
  if (tiling.cell.IsEmpty() || period.IsEmpty() || !to_units.Inverse()) return nullptr;

  // The tile is drawn about as large as it is seen. Its size has two decimals, and the transform
  // makes up for the rest: over many tiles that would show.
  constexpr double smallest = 1, largest = 1e6;
  // Keeps the shorter side at one unit or more, or rounding would spoil it. A period of 10 by 40
  // at a mean scale of 0.05 would be 0.5 wide; the scale becomes 0.1 and the tile 1 by 4.
  const double scale =
      std::max(to_units.MeanScale(), smallest / std::min(period.Width(), period.Height()));
  const auto side = [&](float twips) {
    return static_cast<float>(AsWritten(std::min(twips * scale, largest)));
  };
  const qvRectF tile{0, 0, side(period.Width()), side(period.Height())};
  // Divides by the rounded sides, not by the scale. A period of 100 at a scale of 1/15 is written
  // as 6.67; divided by that, the tile's edge is at 100 again, while the scale would put it at
  // 100.05.
  const qvMatrix from_tile =
      qvMatrix::Scale(1.0 / tile.right, 1.0 / tile.bottom).Then(FromUnitSquare(period));
  // Nesting levels 0 to 2 get elements. A deeper one is drawn as a picture, which ends the
  // recursion of a pattern that paints with itself.
  const ElementRef visual =
      nesting_ < deepest_nesting
          ? DrawCell(tiling, from_tile.Inverse().value_or(qvMatrix()), tile, draw)
          : nullptr;
  std::shared_ptr<FlatBrush> brush;
  if (visual && !IsTooLongToRepeat(*visual)) {
    const auto drawn = std::make_shared<VisualBrush>();
    drawn->Visual = visual;
    drawn->Viewbox = {0, 0, tile.right, tile.bottom};
    brush = drawn;
  } else {
    // The scale leads from the pattern's own measure to units, so this is its density in the
    // pattern, not on twips of the page. PixelsPerTwip would leave out the tiling's matrix.
    brush = Rasterize(period, scale * kShapeResolution / 96, [&](qvDC& dc) {
      for (const qvPoint step : FindOverlaps(tiling)) {
        // The origin is subtracted from what is drawn, hence the opposite sign: for the step (-1,
        // 0) and a period of 100 it is 100, and the cell moves 100 to the left.
        dc.SetViewportOrigin(
            {qvRounded(-step.x * period.Width()), qvRounded(-step.y * period.Height())});
        dc.BeginGroup({.box = tiling.cell, .isolated = true});
        draw(dc);
        dc.EndGroup();
      }
    });
  }
  // For a picture, this and the transform replace the placement that MakeImageBrush worked out for
  // the page; its Viewbox stays in pixels.
  brush->Viewport = {0, 0, tile.right, tile.bottom};
  brush->Transform = from_tile.Then(to_units);
  // Without any step the cell is painted once. With a step in one direction it still repeats in
  // both, by its own length in the other.
  brush->TileMode = tiling.step == qvPointF() ? ST_TileMode::None : ST_TileMode::Tile;
  return brush;
}

// A second device draws the cell into a canvas, in the tile's units but into the same package, so
// what it adds there is kept with the rest. The clip cuts off what leaves the cell.
ElementRef qvMetroDC::DrawCell(const qvTiling& tiling, const qvMatrix& to_tile, const qvRectF& tile,
                               const Drawing& draw) {
  const auto cell = std::make_shared<Canvas>();
  qvMetroDC dc(output_);
  dc.nesting_ = nesting_ + 1;
  dc.mixing = mixing;
  dc.SetOwner(GetOwner());
  dc.to_units_ = to_tile;
  dc.area_ = to_tile.BoundsOf(tiling.cell);
  dc.canvases_.emplace(cell->Children, dc.area_);
  draw(dc);
  // A run may still wait for more glyphs, and this device won't get any.
  dc.EndRun();
  qvPathBuilder outline;
  outline.AddRectangle(dc.area_);
  cell->Clip = std::make_shared<PathGeometry>(*outline.Finish(), FillRule::EvenOdd, qvMatrix());

  const std::vector<qvPoint> overlaps = FindOverlaps(tiling);
  if (overlaps.size() == 1) return cell;
  const auto all = std::make_shared<Canvas>();
  for (const qvPoint step : overlaps) {
    // A copy, because each place needs a transform of its own. With a cell of 150 and a step of
    // 100, the copy at -1 shows its last 50 at the tile's beginning.
    const auto neighbour = std::make_shared<Canvas>(*cell);
    neighbour->RenderTransform = qvMatrix::Translation(step.x * tile.right, step.y * tile.bottom);
    all->Children.push_back(neighbour);
  }
  return all;
}

// ---- Masks ----

BrushRef qvMetroDC::MakeMask(const qvRef<IqvSoftMask>& mask) {
  if (!mask || (mixing < Mixing::SoftMasks && !mask->IsShape())) return nullptr;
  // Enter asks for the mask with each element, so the last one is kept, or the same picture would
  // be made over and over.
  if (known_mask_.mask == mask && known_mask_.origin == origin_) return known_mask_.brush;
  const double density = PixelsPerTwip(mask->IsShape() ? kShapeResolution : kShadingResolution);
  const auto rim = static_cast<float>(1 / density);
  // True when nothing shows outside the mask's box: the value there is 0 and the transfer function
  // leaves it at 0. If the function begins with another value, the surroundings show and the
  // picture has to cover the whole area.
  const bool hides_the_rest = (!mask->IsLuminosity() || mask->GetBackdrop() == 0) &&
                              (mask->GetTransfer().empty() || mask->GetTransfer().front() == 0);
  qvRectF area = ToUnits().Inverse().value_or(qvMatrix()).BoundsOf(area_);
  // CaptureMarkup starts a page of 0 by 0, which leaves no area to go by.
  if (area.IsEmpty()) area = mask->GetBox();
  if (hides_the_rest) area = area.Intersected(mask->GetBox());
  area = area.Inflated(rim, rim);
  known_mask_ = {mask, origin_, Rasterize(area, density, [&](qvDC& dc) {
                   dc.SetTransparency({.soft_mask = mask});
                   dc.SelectPen(qvPen::None());
                   // The colour doesn't matter, as an opacity mask in XPS counts by its alpha.
                   dc.SelectBrush(qvFill::Solid(0));
                   dc.DrawRectangle(area.Inflated(rim, rim));
                 })};
  return known_mask_.brush;
}

// A line or a stencil with a pattern comes as an area that is filled through its shape.
void qvMetroDC::DrawThroughShape(const qvPathRef& outline, FillRule rule) {
  const qvTransparency transparency = State().transparency;
  // Enters without the mask, since the shape goes into the pixels below. The caller must have made
  // sure that there is a soft mask, as DrawPath does.
  if (!Enter({})) return;
  const qvRectF area = Shown(transparency.soft_mask->GetBox());
  if (area.IsEmpty()) return;
  AppendPicture(Rasterize(area, PixelsPerTwip(kShapeResolution),
                          [&](qvDC& dc) {
                            dc.SetTransparency({.soft_mask = transparency.soft_mask});
                            dc.SelectPen(State().pen);
                            dc.SelectBrush(State().fill);
                            dc.DrawPath(outline, rule);
                          }),
                FromUnitSquare(area));
}

// ---- Pictures ----

double qvMetroDC::PixelsPerTwip(double resolution) const {
  return to_units_.MeanScale() * resolution / 96;
}

std::shared_ptr<ImageBrush> qvMetroDC::Rasterize(const qvRectF& area, double pixels_per_twip,
                                                 const Drawing& draw) {
  const auto pixels = [&](double twips) {
    constexpr double longest = 4000;
    const double count = std::ceil(twips * pixels_per_twip);
    // Limits the number before it becomes an int, so that a huge one can't overflow. Each side is
    // limited by itself: 5000 by 1000 becomes 4000 by 1000, and the placement stretches it back
    // over the area.
    return count >= 1 ? static_cast<int>(std::min(count, longest)) : 1;
  };
  const auto canvas = qvDrawArea(*this, area, {pixels(area.Width()), pixels(area.Height())}, draw);
  return MakeImageBrush(output_.AddImage(*canvas), FromUnitSquare(area));
}

std::shared_ptr<ImageBrush> qvMetroDC::MakeImageBrush(const PackageOutput::Picture& picture,
                                                      const qvMatrix& placement) const {
  const auto brush = std::make_shared<ImageBrush>();
  brush->ImageSource = picture.name.GetValue();
  brush->Viewbox = {0, 0, static_cast<float>(picture.width), static_cast<float>(picture.height)};
  const qvMatrix m = placement.Then(ToUnits());
  // An upright picture of at least one unit each way is placed by its Viewport. One that is
  // turned, flipped or smaller keeps a Viewport in pixels, and the transform takes that to the
  // unit square and on to the page.
  if (m.b == 0 && m.c == 0 && m.a >= 1 && m.d >= 1) {
    const qvRectF box = m.BoundsOf({0, 0, 1, 1});
    brush->Viewport = {box.left, box.top, box.Width(), box.Height()};
  } else {
    brush->Viewport = brush->Viewbox;
    brush->Transform = qvMatrix::Scale(1.0 / picture.width, 1.0 / picture.height).Then(m);
  }
  return brush;
}

bool qvMetroDC::NeedsImage(const qvRectF& box) {
  // Enter comes first, as Shown reads the canvases. The added twip keeps a picture without width
  // or height from counting as empty.
  return Enter(State().transparency) && !Shown(box.Inflated(1, 1)).IsEmpty();
}

void qvMetroDC::DrawImage(const qvDrawnImage& drawn) {
  const qvFill fill = State().fill;
  if (!drawn.rows || !drawn.placement.Inverse() || (drawn.stencil && !fill.IsVisible())) return;
  if (!Enter(State().transparency)) return;
  qvDrawnImage image = drawn;
  if (mixing == Mixing::None) image.mask = nullptr;
  COLORREF ink = fill.brush ? fill.brush->GetColor() & 0xFFFFFF : fill.color;
  if (const auto curves = GetCurves()) {
    ink = qvWithCurves(ink, *curves);
    // A stencil has no colours of its own; the curves reach it through the ink.
    if (!image.stencil) image = qvWithCurves(image, *curves);
  }
  const std::optional<PackageOutput::Picture> picture = output_.AddImage(image, ToUnits(), ink);
  if (picture) AppendPicture(MakeImageBrush(*picture, image.placement), image.placement);
}

// May change the brush, so it needs one that no other element holds, such as DrawImage and
// DrawThroughShape hand over. The placement must be the one that the brush was made with, or
// picture and shape part.
void qvMetroDC::AppendPicture(std::shared_ptr<ImageBrush> brush, const qvMatrix& placement) {
  // In XAML a picture fills its shape by itself.
  if (output_.GetOptions().xaml && brush->Transform.IsIdentity())
    brush->Viewbox = brush->Viewport = {};
  qvPathBuilder square;
  square.AddRectangle({0, 0, 1, 1});
  const auto path = std::make_shared<Path>();
  path->Data = std::make_shared<PathGeometry>(*square.Finish(), FillRule::EvenOdd,
                                              placement.Then(ToUnits()));
  path->Fill = std::move(brush);
  path->StrokeThickness = 0;
  path->NavigateUri = link_;
  path->Opacity = OpacityOf(State().transparency, State().transparency.fill_alpha);
  Append(path);
}

}  // namespace xps

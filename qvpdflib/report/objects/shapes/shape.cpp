/*
 * Draws a figure that the derived class supplies through MakeFigure, measures how far its line
 * reaches, and carries its look to and from PDF annotations. DrawContent takes pen and fill from
 * GetDrawnPen and GetDrawnFill, which both switch to a plain grey outline while the object is
 * tracked. ReadFromPDFAnnotation and DescribeAnnotation mirror each other: standard keys hold
 * line, inside and opacity, and a private dictionary marks a look that those keys can't tell.
 */
#include "report/objects/shapes/shape.h"

#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/outline_change.h"
#include "report/objects/shapes/shape_rows.h"
#include "report/text/object/editable_text.h"

namespace {

constexpr COLORREF dragged_color = qvRGB(160, 160, 160);

// The colour with an opacity from 0 to 1.
COLORREF WithOpacity(COLORREF color, double opacity) {
  // Cut off, not rounded: 0.5 gives 127. A top byte of 0 stands for an opaque colour, so an alpha
  // of 0 has to become qvNoColor instead.
  const auto alpha = static_cast<COLORREF>(std::clamp(opacity, 0.0, 1.0) * 255);
  if (alpha == 0) return qvNoColor;
  return alpha == 255 ? color & 0xFFFFFF : (color & 0xFFFFFF) | alpha << 24;
}

// Unit vector; the two points must differ, or this divides by zero.
qvPointF Direction(qvPointF from, qvPointF to) {
  const float length = std::hypot(to.x - from.x, to.y - from.y);
  return {(to.x - from.x) / length, (to.y - from.y) / length};
}

// The tips in which a line ends at sharp corners.
void IncludeTips(const qvPath::Polygon& figure, const qvPen& pen, qvRectF& box) {
  std::vector<qvPointF> corners = figure.points;
  const auto is_near = [](qvPointF a, qvPointF b) { return std::hypot(a.x - b.x, a.y - b.y) < 1; };
  // Neighbours less than 1 apart are merged, as Direction needs a distance between them. A closed
  // figure may also repeat its first point at the end.
  corners.erase(std::unique(corners.begin(), corners.end(), is_near), corners.end());
  if (figure.closed && corners.size() > 1 && is_near(corners.front(), corners.back()))
    corners.pop_back();
  const std::size_t count = corners.size();
  const std::size_t ends = figure.closed ? 0 : 1;  // have no corner
  const float limit = pen.GetMiterLimit() == 0 ? 10 : pen.GetMiterLimit();
  // Comparing i + ends with count avoids an unsigned underflow. An open line skips its first and
  // last point, a closed one wraps round by the modulo.
  for (std::size_t i = ends; count > 2 && i + ends < count; ++i) {
    const qvPointF in = Direction(corners[(i + count - 1) % count], corners[i]);
    const qvPointF out = Direction(corners[i], corners[(i + 1) % count]);
    // 1 where the line goes straight on, 0 where it returns.
    const float bluntness = std::hypot(in.x + out.x, in.y + out.y) / 2;
    constexpr float part_of_a_curve = 0.97f;
    // Beyond the miter limit the corner is cut off and has no tip: with a limit of 10, that is a
    // bluntness below 0.1. Nearly straight joints add about 3% of half the width at most; leaving
    // them out also keeps the length of away from being zero below.
    if (bluntness * limit < 1 || bluntness > part_of_a_curve) continue;
    const qvPointF away{in.x - out.x, in.y - out.y};
    // For a right angle, going right and then down, with a width of 20: bluntness is 0.707, away
    // is (1, -1) and reach is 10, so the tip lies 10 right of the corner and 10 above it.
    const float reach = pen.GetWidth() / 2 / bluntness / std::hypot(away.x, away.y);
    const qvPointF tip{corners[i].x + away.x * reach, corners[i].y + away.y * reach};
    box = {std::min(box.left, tip.x), std::min(box.top, tip.y), std::max(box.right, tip.x),
           std::max(box.bottom, tip.y)};
  }
}

}  // namespace

qvShape::qvShape(ObjectTypeConstants type, qvReportDoc* document) : qvPDFObject(type, document) {
  SetFill({FillStyle::None, HatchStyle::None, qvRGB(255, 255, 255), {}});
  CentreText();
}

bool qvShape::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  // The cast is unchecked: source must be a qvShape once the base class has accepted it.
  rare_ = static_cast<const qvShape&>(source).rare_;
  return true;
}

// ---- Drawing ----

qvPen qvShape::GetDrawnPen() const {
  qvPen pen = GetPen();
  if (GetTracking() == Tracking::None) {
    pen.SetWidthInPoints(qvTwipsToPoints(pen.GetWidth()), GetDrawnColor());
  } else {
    pen.SetWidth(pen.GetWidth() / 200);
    pen.SetColor(dragged_color);
  }
  return pen;
}

qvFill qvShape::GetDrawnFill() const {
  if (GetTracking() != Tracking::None) return qvFill::None();
  qvFill fill = GetFill();
  if (fill.style >= FillStyle::Pattern) return qvFill::Brush(fill.brush.get());
  fill.brush = nullptr;
  if (fill.color == qvNoColor) return qvFill::None();
  // An opacity within the colour wins over that of the object; the two aren't multiplied.
  // qvNoColor has to be sorted out before its top byte is read as an opacity.
  const bool has_own = fill.color >> 24 != 0;
  if (GetAlpha() < 1 && !has_own) fill.color = WithOpacity(fill.color, GetAlpha());
  // WithOpacity yields qvNoColor for an opacity below 1/255, and then nothing is filled.
  return fill.color == qvNoColor ? qvFill::None() : fill;
}

void qvShape::DrawContent(qvDC& dc) {
  if (GetTracking() == Tracking::None && DrawForms(dc)) return;
  if (const qvPathRef figure = MakeFigure()) {
    dc.SelectPen(GetDrawnPen());
    dc.SelectBrush(GetDrawnFill());
    dc.DrawPath(figure, GetFillRule());
  }
  // The text of an annotation is its comment.
  if (GetTracking() == Tracking::None && !IsAnnotation()) DrawText(dc);
}

bool qvShape::GetEditableText(qvEditableText& text) {
  if (!CanHaveText()) return false;
  text = DescribeRichText();
  if (GetFill().style == FillStyle::Solid) text.background = GetFill().color;
  return true;
}

bool qvShape::SetEditableText(const FString& text) {
  // Created while the old text is still in place; Follow comes once the new one is set.
  const qvOutlineChange outline(*this);
  *GetFormattedText() = text;
  outline.Follow();
  OnTextEdited();
  return true;
}

// ---- Attributes ----

HRESULT qvShape::OnAttributeChanged(const Attribute& attribute) {
  OnTextAttributeChanged(attribute);
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  const bool keeps_unmodified = attribute.Is(AttributeIsGlobal | AttributeIsSharedByName);
  // A change that the base class refuses leaves the modified mark alone.
  if (SUCCEEDED(result) && !keeps_unmodified) SetModified(true);
  return result;
}

// ---- Annotations ----

HRESULT qvShape::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  SetRichTextFromText(annotation.Contents);

  const qvAnnotationKeys keys(annotation);
  const qvAnnotationKeys own_look = keys.GetPart(own_look_key);
  // Any entry counts, even a HatchStyle of 0, which DescribeAnnotation writes for a fill without a
  // hatch.
  rare_.Set(&Rare::has_own_look, !own_look.GetAll().IsEmpty());
  const COLORREF inside = keys.GetColor("IC");
  if (inside != qvNoColor) SetFill(qvFill::Solid(inside));
  // Comes after the inside colour, because the hatch keeps the colour of the fill set there. 0 and
  // numbers out of range leave the fill as it is.
  if (const int hatch = own_look.Get("HatchStyle").ToInteger(); hatch > 0 && hatch <= 6) {
    qvFill fill = GetFill();
    fill.style = FillStyle::Hatch;
    fill.hatch = HatchStyle{hatch};
    SetFill(fill);
  }

  qvPen pen = keys.GetPen();
  if (pen.GetColor() == qvNoColor) pen.SetColor(0);
  SetPen(pen);
  SetBorder({});
  return result;
}

void qvShape::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  qvAnnotationKeys& keys = description.keys;
  keys.SetText("Contents", *GetText());
  keys.SetPen(GetPen());
  const qvFill& fill = GetFill();
  const bool is_hatched = fill.style == FillStyle::Hatch;
  const bool is_filled = (is_hatched || fill.style == FillStyle::Solid) && fill.color != qvNoColor;
  // There is one opacity for the whole annotation, so that of a visible fill goes before that of
  // the object.
  const double opacity =
      is_filled && qvShapeRows::HasOpacity(fill.color) ? qvOpacity(fill.color) : GetAlpha();
  if (is_filled) keys.SetColor("IC", fill.color);
  if (opacity < 1) keys.Set("CA", qvVariant::Real(opacity));

  // Those of other programs have the outline that their keys say.
  const qvAnnotationSource* const source = GetAnnotationSource();
  const bool is_own = !source || source->IsNew();
  // A new object with an opacity of 0.5 gets the private dictionary even if its fill is solid; one
  // read from another source keeps to the plain keys as long as KeysTellLook agrees.
  const bool keys_tell = KeysTellLook() && !(is_own && opacity < 1);
  if (keys_tell || fill.style > FillStyle::Hatch) return;
  qvAnnotationKeys own_look;
  own_look.Set("HatchStyle",
               qvVariant::Integer(is_hatched ? static_cast<std::int32_t>(fill.hatch) : 0));
  keys.Set(own_look_key, qvVariant::Dictionary(own_look.GetAll()));
}

// The outer half of the line belongs to it; sharp corners reach further.
qvRectF qvShape::GetAppearanceRect() const {
  const qvPathRef figure = MakeFigure();
  const float reach = std::max(GetPen().GetWidth(), 0.0f) / 2;
  // A negative width counts as 0. Without a figure, the annotated rectangle takes its place.
  qvRectF box = (figure ? figure->Bounds() : GetAnnotatedRect()).Inflated(reach, reach);
  if (!figure || !GetPen().IsVisible() || GetPen().GetLineJoin() != LineJoin::Miter) return box;
  constexpr double tolerance = 2;
  // Curves become short straight pieces here, and IncludeTips passes over their blunt joints. Only
  // miter joins get this far, as other joins stay within half the width.
  for (const qvPath::Polygon& part : figure->Flattened(tolerance))
    IncludeTips(part, GetPen(), box);
  return box;
}

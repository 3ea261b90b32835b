// What fills, strokes and opacity masks are painted with.
#pragma once

#include <vector>

#include "xps/model/page_element.h"

namespace xps {

struct Brush : PageElement {
  float Opacity = 1;
};

using BrushRef = std::shared_ptr<const Brush>;

struct SolidColorBrush : Brush {
  static std::shared_ptr<SolidColorBrush> Create(ST_RscRefColor color);

  ST_RscRefColor Color;

  void XMLWrite(MarkupWriter& out) const override;
};

// ---- Gradients ----

struct GradientStop {
  ST_RscRefColor Color;
  float Offset = 0;
};

struct GradientBrush : Brush {
  XpsMatrix Transform;
  ST_ColorInterpolationMode ColorInterpolationMode = ST_ColorInterpolationMode::SRgbLinear;
  ST_SpreadMethod SpreadMethod = ST_SpreadMethod::Pad;
  std::vector<GradientStop> GradientStops;  // in any order

 protected:
  // All that follows the attributes of the shape.
  void WriteRest(MarkupWriter& out, std::string_view name) const;
};

struct LinearGradientBrush : GradientBrush {
  Point2D StartPoint;
  Point2D EndPoint;

  void XMLWrite(MarkupWriter& out) const override;
};

struct RadialGradientBrush : GradientBrush {
  Point2D Center;
  Point2D GradientOrigin;
  float RadiusX = 0;
  float RadiusY = 0;

  void XMLWrite(MarkupWriter& out) const override;
};

// ---- Tiles ----

// The Viewbox of its content is shown in the Viewport, which the Transform then moves.
struct FlatBrush : Brush {
  ST_TileMode TileMode = ST_TileMode::None;
  Rect Viewbox;
  Rect Viewport;
  XpsMatrix Transform;
};

// A picture is as large as its pixels and its own resolution say.
struct ImageBrush : FlatBrush {
  MetroString ImageSource;  // the name of a part

  void XMLWrite(MarkupWriter& out) const override;
};

struct VisualBrush : FlatBrush {
  ElementRef Visual;

  void XMLWrite(MarkupWriter& out) const override;
};

}  // namespace xps

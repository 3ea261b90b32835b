// How an area is painted: nothing, a colour, a hatch, or a brush that knows more (gradients,
// shadings, patterns, pictures). The brushes of the report implement IqvFill; a device asks it
// for what it can draw.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "dc/drawing/pen.h"
#include "platform/base.h"
#include "platform/geometry.h"

class qvDC;
class qvPdfDC;

// Numbers as files and hosts know them. From 3 on a brush does the work.
enum class FillStyle : std::int32_t {
  None = 0,
  Solid = 1,
  Hatch = 2,
  Pattern = 3,
  LinearGradient = 4,
  RadialGradient = 5,
  Shading = 6,
  ShadingPattern = 7,
  Image = 8,
};

// Lines a point wide and 8 points apart. Numbers as files and hosts know them.
enum class HatchStyle : std::int32_t {
  None = 0,
  Horizontal = 1,
  Vertical = 2,
  ForwardDiagonal = 3,   // from top left to bottom right
  BackwardDiagonal = 4,  // from bottom left to top right
  Cross = 5,
  DiagonalCross = 6,
};

// The figure of a hatch: eight rows of eight squares from the top, each a point wide and high. The
// first square of a row is the highest bit; 0 is painted. A cell stands on the page's bottom left
// corner.
std::span<const std::uint8_t, 8> qvHatchRows(HatchStyle style);

// A gradient along a line or between two circles, colours by place.
struct qvGradient {
  enum class Kind : std::uint8_t { Linear, Radial };
  enum class Spread : std::uint8_t { None, Pad, Reflect, Repeat };
  struct Stop {
    float offset = 0;  // 0 to 1, ascending
    COLORREF color = 0;
  };

  Kind kind = Kind::Linear;
  Spread spread = Spread::Pad;  // None: outside of the ends nothing is painted
  qvPointF start;               // twips, before the matrix; of radial ones the focus
  qvPointF end;                 // of radial ones the centre of the outer circle
  float start_radius = 0;
  float end_radius = 0;
  bool linear_light = false;  // colours are mixed as light, not as their codes
  qvMatrix matrix;            // to the page's twips
  std::vector<Stop> stops;
};

// A cell that is repeated without end in both directions.
struct qvTiling {
  qvRectF cell;     // what the cell shows, in its own space (y downwards)
  qvPointF step;    // distance of the repeats there; 0 = drawn once
  qvMatrix matrix;  // from the cell's space to the page's twips
};

// Counted like every object that has AddRef and Release; a device holds a brush while it is
// selected or saved.
class IqvFill {
 public:
  virtual void AddRef() = 0;
  virtual int Release() = 0;

  virtual FillStyle GetStyle() const = 0;
  // What simple devices use instead of the brush.
  virtual COLORREF GetColor() const = 0;
  virtual float GetOpacity() const { return 1; }

  // Null for brushes that are no gradient.
  virtual const qvGradient* GetGradient() const { return nullptr; }

  // Null for brushes that repeat nothing. A device draws the cell once, at its own resolution,
  // and repeats what came out.
  virtual const qvTiling* GetTiling() const { return nullptr; }
  virtual void DrawCell(qvDC& /*dc*/) const {}

  // Shadings: premultiplied 0xAARRGGBB pixels, rows top-down, 0 where nothing is painted. False
  // for brushes that can't.
  virtual bool PaintPixels(const qvMatrix& /*pixel_to_page*/, int /*width*/, int /*height*/,
                           std::span<std::uint32_t> /*pixels*/) const {
    return false;
  }

  // Selects itself as a pattern in PDF content; false when it can't.
  virtual bool ApplyToPdfDC(qvPdfDC& /*dc*/) const { return false; }

 protected:
  ~IqvFill() = default;
};

struct qvFill {
  FillStyle style = FillStyle::Solid;
  HatchStyle hatch = HatchStyle::None;
  COLORREF color = 0;
  qvRef<IqvFill> brush;  // from FillStyle::Pattern on

  static qvFill None() { return {FillStyle::None, HatchStyle::None, qvNoColor, {}}; }
  static qvFill Solid(COLORREF color) { return {FillStyle::Solid, HatchStyle::None, color, {}}; }
  static qvFill Hatched(HatchStyle hatch, COLORREF color) {
    return {FillStyle::Hatch, hatch, color, {}};
  }
  static qvFill Brush(IqvFill* brush) {
    return brush ? qvFill{brush->GetStyle(), HatchStyle::None, brush->GetColor(),
                          qvRef<IqvFill>(brush)}
                 : None();
  }

  bool IsVisible() const {
    return style != FillStyle::None && (brush ? brush->GetOpacity() > 0 : color != qvNoColor);
  }
  // Of its colour; a brush has its own.
  float Opacity() const { return brush ? 1.0f : qvOpacity(color); }

  friend bool operator==(const qvFill&, const qvFill&) = default;
};

// How an area is painted: a colour, or a brush that paints by itself (hatches, gradients,
// pictures, pattern cells). The brushes of the report implement IqvFill; a device asks it for
// what it can draw.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "core/objbase.h"
#include "dc/pen.h"
#include "platform/geometry.h"

class qvPdfDC;
class qvPDFResource;

// Numbers as files and hosts know them.
enum class FillStyle : std::int32_t {
  None = 0,
  Solid = 1,
  Hatch = 2,
  Brush3 = 3,  // 3 to 7: the kinds of the brush objects
  Brush4 = 4,
  Brush5 = 5,
  Brush6 = 6,
  Brush7 = 7,
};

// 1 horizontal, 2 vertical, 3 and 4 the diagonals, 5 upright cross, 6 diagonal cross.
using HatchStyle = std::int32_t;

// A gradient along a line or between two circles, colours by place.
struct qvGradient {
  enum class Kind : std::uint8_t { Linear, Radial };
  enum class Spread : std::uint8_t { None, Pad, Reflect, Repeat };
  struct Stop {
    float offset = 0;  // 0 to 1, ascending
    COLORREF color = 0;
  };

  Kind kind = Kind::Linear;
  Spread spread = Spread::Pad;
  qvPointF start;  // twips, before the matrix
  qvPointF end;
  float start_radius = 0;  // of radial ones
  float end_radius = 0;
  bool extend_start = true;
  bool extend_end = true;
  qvMatrix matrix;
  std::vector<Stop> stops;
};

// Pixels of a pattern cell or picture: 32 bits, premultiplied, rows top-down.
struct qvFillPixels {
  int width = 0;
  int height = 0;
  std::vector<std::uint32_t> pixels;
  qvMatrix matrix;  // from pixels to the page's twips
  qvPointF step;    // distance of the repeats in pixels; 0 = drawn once
};

class IqvFill {
 public:
  virtual FillStyle GetStyle() const = 0;
  // The colour of hatches, and what simple devices use instead of the brush.
  virtual COLORREF GetColor() const = 0;
  virtual HatchStyle GetHatch() const { return 0; }
  // Null for brushes that are no gradient.
  virtual const qvGradient* GetGradient() const { return nullptr; }
  // The cell at so many pixels a twip; null when there is none.
  virtual std::shared_ptr<const qvFillPixels> GetPixels(double /*scale*/,
                                                        const qvRectF& /*painted*/) const {
    return nullptr;
  }
  // Selects itself as a pattern in PDF content; false when it can't.
  virtual bool ApplyToPdfDC(qvPdfDC& /*dc*/) const { return false; }

 protected:
  ~IqvFill() = default;
};

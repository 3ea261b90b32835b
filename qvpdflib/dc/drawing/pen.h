// The pen: everything about a line but its way. Every drawable object and every graphics
// state holds one, so it is small and copied by value; dashes are shared.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/canvas/stroke.h"
#include "platform/geometry.h"

// Colours of the engine: 0x00BBGGRR with the opacity in the top byte, where 0 means opaque.
// Computed opacities must avoid 0; what is wholly transparent isn't drawn at all.
using COLORREF = std::uint32_t;
constexpr COLORREF qvNoColor = 0xFFFFFFFF;

constexpr COLORREF qvRGB(int red, int green, int blue) {
  return static_cast<COLORREF>(red & 255) | static_cast<COLORREF>(green & 255) << 8 |
         static_cast<COLORREF>(blue & 255) << 16;
}
constexpr float qvOpacity(COLORREF color) {
  return color >> 24 == 0 ? 1.0f : static_cast<float>(color >> 24) / 255;
}
// 0xAARRGGBB as the canvas has it; 0 for no colour.
constexpr std::uint32_t qvToARGB(COLORREF color) {
  if (color == qvNoColor) return 0;
  const std::uint32_t alpha = color >> 24 == 0 ? 255 : color >> 24;
  return alpha << 24 | (color & 255) << 16 | (color & 0xFF00) | (color >> 16 & 255);
}

class qvPen {
 public:
  // Style codes; below NoLine, minus the number of own dash entries.
  enum Style : std::int32_t { Solid = 0, Dashed = 1, Dotted = 2, NoLineGdi = 5, NoLine = -1 };

  qvPen() = default;  // black, a point wide
  qvPen(float width, COLORREF color, int style = Solid)
      : style_(style), width_(width), color_(color) {}
  static qvPen None() { return qvPen(0, qvNoColor, NoLine); }

  bool IsVisible() const {
    return (style_ < NoLine || (style_ >= Solid && style_ <= Dotted)) && color_ != qvNoColor;
  }
  int GetStyle() const { return style_; }
  float GetWidth() const { return width_; }  // twips; 0 = the thinnest line of the device
  COLORREF GetColor() const { return color_; }
  LineCap GetLineCap() const { return cap_; }
  LineJoin GetLineJoin() const { return join_; }
  float GetMiterLimit() const { return miter_limit_; }  // 0 = not set (10)
  // Lengths of dashes and gaps as they were set; empty for a line without own dashes.
  std::span<const float> GetDashArray() const {
    return rare_ ? std::span<const float>(rare_->dashes) : std::span<const float>();
  }
  float GetDashPhase() const { return dash_phase_; }
  float GetDashScale() const { return dash_scale_; }
  // True: dashes are lengths in points, to be multiplied by the dash scale. False: they are
  // multiples of the pen's width.
  bool GetFlag() const { return pattern_flag_; }

  // The pen is a circle, and dashes have their lengths, in the space from which this matrix leads
  // to the page. It keeps areas, and is the identity for all but squeezed drawings.
  qvMatrix GetStretch() const { return rare_ ? rare_->stretch : qvMatrix(); }
  // Takes what the matrix does to the shape of a circle.
  void SetStretch(const qvMatrix& matrix);
  // How far the line can go beyond its path; twips.
  float GetReach() const;

  // The line as every device draws it, dashes of all styles included; lengths in twips, or in
  // other units of which a point has so many.
  qvStroke GetStroke(double units_per_point = 20) const;

  // Width, dashes and tip as they are on a drawing that went through the matrix.
  qvPen Transformed(const qvMatrix& matrix) const;

  void SetStyle(int style) { style_ = style; }
  void SetWidth(float twips) { width_ = twips; }
  // A width of 0 means no line.
  void SetWidthInPoints(float points, COLORREF color);
  void SetColor(COLORREF color) { color_ = color; }
  void SetLineCap(LineCap cap) { cap_ = cap; }
  void SetLineJoin(LineJoin join) { join_ = join; }
  void SetMiterLimit(float limit) { miter_limit_ = limit; }
  // The style becomes minus the number of entries; none leave it as it is.
  void SetDashArray(std::span<const float> dashes);
  void SetDashPhase(float phase) { dash_phase_ = phase; }
  void SetDashScale(float scale) { dash_scale_ = scale; }
  void SetPatternFlag(bool flag) { pattern_flag_ = flag; }

  friend bool operator==(const qvPen& a, const qvPen& b);

 private:
  std::int32_t style_ = Solid;
  float width_ = 20;
  COLORREF color_ = 0;
  LineCap cap_ = LineCap::Butt;
  LineJoin join_ = LineJoin::Miter;
  bool pattern_flag_ = true;
  float miter_limit_ = 0;
  float dash_phase_ = 0;
  float dash_scale_ = 1;
  struct Rare {
    std::vector<float> dashes;
    qvMatrix stretch;
  };
  void SetRare(std::span<const float> dashes, const qvMatrix& stretch);
  std::shared_ptr<const Rare> rare_;
};

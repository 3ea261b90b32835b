/*
 * Keeps a line's width in twips together with its colour and dash pattern, and turns them into a
 * stroke in the device's own units. The setters only record values; GetStroke settles style, width
 * and pattern in one place, so a pen can serve devices of different scale.
 */
#include "dc/pen.h"

#include <algorithm>
#include <cmath>

void qvPen::SetWidthInPoints(float points, COLORREF color) {
  width_ = points * 20;
  color_ = color;
  // Dashes set after a zero width make the style a pattern again, so the order of the two setters
  // matters.
  if (points != 0) return;
  style_ = NoLine;
  dashes_.reset();
}

void qvPen::SetDashArray(std::span<const float> dashes) {
  if (dashes.empty()) {
    dashes_.reset();
    return;
  }
  dashes_ = std::make_shared<const std::vector<float>>(dashes.begin(), dashes.end());
  // A single entry would read as "no line".
  style_ = dashes.size() == 1 ? -2 : -static_cast<std::int32_t>(dashes.size());
}

qvStroke qvPen::GetStroke(double units_per_point) const {
  const float unit = static_cast<float>(units_per_point);
  const float scale = unit / 20;
  qvStroke stroke;
  stroke.width = std::fabs(width_) * scale;
  stroke.cap = cap_;
  stroke.join = join_;
  stroke.miter_limit = miter_limit_ == 0 ? 10 : std::max(miter_limit_, 1.0f);

  if (style_ == Dashed || style_ == Dotted) {
    // As long as the line is wide, but not lost in a thin one.
    const float dot = dash_scale_ * std::max(stroke.width, unit);
    stroke.dashes = {style_ == Dashed ? 3 * dot : dot, dot};
    return stroke;
  }
  if (style_ >= NoLine) return stroke;
  // With the flag, lengths are in points; without it they are multiples of the line width.
  const float entry = pattern_flag_ ? dash_scale_ * unit : stroke.width;
  for (const float length : GetDashArray()) {
    stroke.dashes.push_back(length * entry);
  }
  stroke.dash_phase = dash_phase_ * entry;
  // A pattern of nothing but zeros, which a zero width can also cause, becomes a solid line.
  const bool draws = std::ranges::any_of(stroke.dashes, [](float length) { return length > 0; });
  if (!draws) stroke.dashes.clear();
  return stroke;
}

bool operator==(const qvPen& a, const qvPen& b) {
  return a.style_ == b.style_ && a.width_ == b.width_ && a.color_ == b.color_ && a.cap_ == b.cap_ &&
         a.join_ == b.join_ && a.pattern_flag_ == b.pattern_flag_ &&
         a.miter_limit_ == b.miter_limit_ && a.dash_phase_ == b.dash_phase_ &&
         a.dash_scale_ == b.dash_scale_ &&
         (a.dashes_ == b.dashes_ || std::ranges::equal(a.GetDashArray(), b.GetDashArray()));
}

qvPen qvPen::Scaled(double scale) const {
  qvPen pen = *this;
  pen.width_ = static_cast<float>(width_ * scale);
  // Without the flag, lengths follow the width already and would be scaled twice.
  if (pattern_flag_) pen.dash_scale_ = static_cast<float>(dash_scale_ * scale);
  return pen;
}

/*
 * Turns a pen's settings into the stroke that devices draw, and keeps dashes and stretch in one
 * shared block. The block is never changed in place: SetRare makes a new one, so copies of a pen
 * keep theirs. Transformed scales width and dashes and leaves the change of shape to SetStretch.
 */
#include "dc/drawing/pen.h"

#include <algorithm>
#include <cmath>

#include "platform/units.h"

void qvPen::SetWidthInPoints(float points, COLORREF color) {
  width_ = qvPointsToTwips(points);
  color_ = color;
  if (points != 0) return;
  style_ = NoLine;
  // The stretch goes with the dashes.
  rare_.reset();
}

void qvPen::SetRare(std::span<const float> dashes, const qvMatrix& stretch) {
  const bool is_plain = dashes.empty() && stretch.IsIdentity();
  // The dashes may be a view into the old block, so the new one is built before the old is let go.
  rare_ = is_plain ? nullptr
                   : std::make_shared<const Rare>(Rare{{dashes.begin(), dashes.end()}, stretch});
}

void qvPen::SetStretch(const qvMatrix& m) {
  // The matrix without its turning is the root of the ellipse that it makes.
  const double area = std::fabs(m.Determinant());
  const double xx = m.a * m.a + m.c * m.c;
  const double yy = m.b * m.b + m.d * m.d;
  constexpr double hardly_stretched = 2.002;  // one axis is 4.5 % longer than the other
  // Turns and even scaling give xx + yy = 2 * area and need no stretch. A matrix without area is
  // treated alike, which keeps size from being 0.
  if (!(area > 0 && xx + yy > hardly_stretched * area)) {
    if (rare_) SetRare(GetDashArray(), {});
    return;
  }
  const double size = std::sqrt((xx + yy + 2 * area) * area);
  const double slant = (m.a * m.b + m.c * m.d) / size;
  // Scaling by 4 and 1 gives area 4 and size 10, hence the axes 2 and 0.5, whose product is 1.
  SetRare(GetDashArray(), {(xx + area) / size, slant, slant, (yy + area) / size, 0, 0});
}

float qvPen::GetReach() const {
  if (!IsVisible()) return 0;
  constexpr float thinnest = 20;
  const float corners = join_ != LineJoin::Miter ? 1
                        : miter_limit_ == 0      ? 10
                                                 : std::max(miter_limit_, 1.0f);
  const qvMatrix stretch = GetStretch();
  // a + d is the sum of both axes and so exceeds the longer one. An unstretched pen 100 wide with
  // the default miter limit reaches 1000.
  return std::max(std::fabs(width_) * static_cast<float>(stretch.a + stretch.d) / 2, thinnest) *
         std::max(corners, 2.0f);
}

void qvPen::SetDashArray(std::span<const float> dashes) {
  const std::size_t count = dashes.size();
  SetRare(dashes, GetStretch());
  if (count == 0) return;
  // A single entry would read as "no line".
  style_ = count == 1 ? -2 : -static_cast<std::int32_t>(count);
}

qvStroke qvPen::GetStroke(double units_per_point) const {
  const float unit = static_cast<float>(units_per_point);
  const float scale = qvTwipsToPoints(unit);
  qvStroke stroke;
  stroke.width = std::fabs(width_) * scale;
  stroke.cap = cap_;
  stroke.join = join_;
  stroke.miter_limit = miter_limit_ == 0 ? 10 : std::max(miter_limit_, 1.0f);

  if (style_ == Dashed || style_ == Dotted) {
    // As long as the line is wide, but not lost in a thin one.
    const float dot = dash_scale_ * std::max(stroke.width, unit);
    // At 20 units per point and dash scale 1, a dashed pen 40 wide gets 120 and 40; one of 10 gets
    // 60 and 20.
    stroke.dashes = {style_ == Dashed ? 3 * dot : dot, dot};
    return stroke;
  }
  if (style_ >= NoLine) return stroke;
  const float entry = pattern_flag_ ? dash_scale_ * unit : stroke.width;
  for (const float length : GetDashArray()) {
    stroke.dashes.push_back(length * entry);
  }
  stroke.dash_phase = dash_phase_ * entry;
  // Entries that are all 0, as from a width of 0 with the flag off, would never advance along the
  // path; the line becomes solid.
  const bool draws = std::ranges::any_of(stroke.dashes, [](float length) { return length > 0; });
  if (!draws) stroke.dashes.clear();
  return stroke;
}

bool operator==(const qvPen& a, const qvPen& b) {
  return a.style_ == b.style_ && a.width_ == b.width_ && a.color_ == b.color_ && a.cap_ == b.cap_ &&
         a.join_ == b.join_ && a.pattern_flag_ == b.pattern_flag_ &&
         a.miter_limit_ == b.miter_limit_ && a.dash_phase_ == b.dash_phase_ &&
         a.dash_scale_ == b.dash_scale_ &&
         (a.rare_ == b.rare_ || (std::ranges::equal(a.GetDashArray(), b.GetDashArray()) &&
                                 a.GetStretch() == b.GetStretch()));
}

qvPen qvPen::Transformed(const qvMatrix& matrix) const {
  const double scale = matrix.MeanScale();
  qvPen pen = *this;
  pen.SetStretch(GetStretch().Then(matrix));
  pen.width_ = static_cast<float>(width_ * scale);
  // Own dashes that are multiples of the width have grown with it already.
  if (pattern_flag_) pen.dash_scale_ = static_cast<float>(dash_scale_ * scale);
  return pen;
}

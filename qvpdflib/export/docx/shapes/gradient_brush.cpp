/*
 * Reduces a gradient to what VML can express: its end colours with opacity, a text list of colours
 * by offset, and an angle.
 */
#include "export/docx/shapes/gradient_brush.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "export/docx/package/docx_writer.h"

namespace {

// An end that can't be seen stays a colour, for the other end fades towards it.
COLORREF ColorOfEnd(COLORREF color, float opacity) {
  // A top byte of 0 means opaque, so an alpha of 0 is raised to 1; otherwise an invisible end
  // would come out solid.
  const long alpha = color == qvNoColor ? 0 : std::lround(qvOpacity(color) * opacity * 255);
  return (color & 0xFFFFFF) | (alpha >= 255 ? 0 : static_cast<COLORREF>(std::max(alpha, 1L)) << 24);
}

}  // namespace

std::shared_ptr<const zwDocxGradientBrush> zwDocxGradientBrush::CreateDocxBrush(
    const IqvFill& brush, float opacity) {
  const qvGradient* const gradient = brush.GetGradient();
  if (!gradient || gradient->stops.empty()) return nullptr;
  const auto& stops = gradient->stops;
  const std::size_t middle = stops.size() / 2;
  // Equal ends are taken for a mirrored gradient, of which the first half is enough. For A B C B
  // A, C becomes the first colour and A the second, and B moves from offset 0.25 to 0.5.
  const bool is_symmetric = stops.front().color == stops.back().color;

  auto made = std::make_shared<zwDocxGradientBrush>();
  opacity *= brush.GetOpacity();
  made->first_color = ColorOfEnd(stops[is_symmetric ? middle : 0].color, opacity);
  made->second_color = ColorOfEnd(stops.back().color, opacity);
  const auto add = [&](float offset, COLORREF color) {
    if (!made->colors.empty()) made->colors += "; ";
    made->colors += zwDocxDecimals(offset, 3) + " #" + zwDocxColorToHex(color);
  };
  // The list runs from the second colour to the first.
  add(0, made->second_color);
  for (std::size_t i = 1; is_symmetric && i < middle; ++i)
    add(2 * stops[i].offset, stops[i].color);
  add(1, made->first_color);

  // Points from the end to the start. A gradient from left to right gives (-1, 0), so atan2 says
  // 180 and the angle becomes 90.
  const qvPointF back = gradient->matrix.ApplyVector(
      {gradient->start.x - gradient->end.x, gradient->start.y - gradient->end.y});
  made->angle = static_cast<float>(std::atan2(back.y, back.x) * 180 / std::numbers::pi - 90);
  return made;
}

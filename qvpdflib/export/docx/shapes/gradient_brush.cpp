#include "export/docx/shapes/gradient_brush.h"

#include <cmath>
#include <numbers>

#include "export/docx/package/docx_writer.h"

std::shared_ptr<const zwDocxGradientBrush> zwDocxGradientBrush::CreateDocxBrush(
    const IqvFill& brush) {
  const qvGradient* const gradient = brush.GetGradient();
  if (!gradient || gradient->stops.empty()) return nullptr;
  const auto& stops = gradient->stops;
  const std::size_t middle = stops.size() / 2;
  const bool is_symmetric = stops.front().color == stops.back().color;

  auto made = std::make_shared<zwDocxGradientBrush>();
  made->first_color = is_symmetric ? stops[middle].color : stops.front().color;
  made->second_color = stops.back().color;
  const auto add = [&](float offset, COLORREF color) {
    if (!made->colors.empty()) made->colors += "; ";
    made->colors += zwDocxDecimals(offset, 3) + " #" + zwDocxColorToHex(color);
  };
  add(0, made->second_color);
  for (std::size_t i = 1; is_symmetric && i < middle; ++i)
    add(2 * stops[i].offset, stops[i].color);
  add(1, made->first_color);

  const qvPointF back = gradient->matrix.ApplyVector(
      {gradient->start.x - gradient->end.x, gradient->start.y - gradient->end.y});
  made->angle = static_cast<float>(std::atan2(back.y, back.x) * 180 / std::numbers::pi - 90);
  return made;
}

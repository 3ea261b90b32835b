#include "export/flow/drawn_text/drawn_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/text.h"

float qvDrawnRun::MeasureNaturally(std::size_t first, std::size_t end) const {
  float width = 0;
  for (std::size_t at = first; at < std::min(end, text.size());) {
    const std::size_t start = at;
    const float advance = style.font->GetAdvance(NextCharacter(text, at));
    // Nobody knows the face to which a reader turns for what this one lacks.
    width += advance > 0 ? advance * style.size * style.stretch : places[at] - places[start];
  }
  return width;
}

const qvDrawnRun& qvDrawnLine::GetMainRun() const {
  return *std::ranges::max_element(runs, {}, &qvDrawnRun::GetWidth);
}

float qvDrawnLine::GetAscent() const {
  float ascent = 0;
  for (const qvDrawnRun& run : runs)
    ascent = std::max(ascent, run.style.font->ascent * run.style.size + run.rise);
  return ascent;
}

float qvDrawnLine::GetDescent() const {
  float descent = 0;
  for (const qvDrawnRun& run : runs)
    descent = std::max(descent, run.style.font->descent * run.style.size - run.rise);
  return descent;
}

qvRectF qvDrawnLine::GetBounds() const {
  return qvMatrix::Rotation(-angle)
      .Then(qvMatrix::Translation(origin.x, origin.y))
      .BoundsOf(qvRectF{0, -GetAscent(), GetWidth(), GetDescent()});
}

std::u16string qvDrawnLine::GetText() const {
  const bool is_right_to_left = IsRightToLeft();
  std::u16string text;
  for (const qvDrawnRun& run : runs)
    text.insert(is_right_to_left ? 0 : text.size(), run.text);
  return text;
}

float qvAngleOfDirection(qvPointF direction) {
  const double degrees = std::atan2(-direction.y, direction.x) * 180 / std::numbers::pi;
  const double quarter = std::round(degrees / 90) * 90;
  return static_cast<float>(
      std::fmod((std::fabs(degrees - quarter) < 1 ? quarter : degrees) + 360, 360));
}

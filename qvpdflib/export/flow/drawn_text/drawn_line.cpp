/*
 * Measures a finished line and its runs, and puts its text together in reading order, for which
 * the widest run decides the direction. A line needs at least one run, and a run one place more
 * than it has units.
 */
#include "export/flow/drawn_text/drawn_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/text.h"
#include "report/text/layout/visual_order.h"

// An advance of 0.5 em at size 240 and stretch 1.1 gives 132 twips. A joined Arabic shape that the
// face lacks is measured as its plain letter, read at the same index, so joining must keep the
// number of units.
float qvDrawnRun::MeasureNaturally(std::size_t first, std::size_t end) const {
  constexpr char16_t in_ligature = u'\u200D';
  std::u16string_view shown = std::u16string_view(text).substr(first, end - first);
  // Arabic letters are narrower in a word than alone.
  std::u16string joined;
  if (has_right_to_left) shown = joined = qvJoinArabic(shown, in_ligature);
  float width = 0;
  for (std::size_t at = 0; at < shown.size();) {
    const std::size_t start = at;
    const char32_t character = NextCharacter(shown, at);
    if (has_right_to_left && character == in_ligature) continue;
    float advance = style.font->GetAdvance(character);
    if (advance == 0 && has_right_to_left) advance = style.font->GetAdvance(text[first + start]);
    // Nobody knows the face to which a reader turns for what this one lacks.
    width += advance > 0 ? advance * style.size * style.stretch
                         : places[first + at] - places[first + start];
  }
  return width;
}

const qvDrawnRun& qvDrawnLine::GetMainRun() const {
  return *std::ranges::max_element(runs, {}, &qvDrawnRun::GetWidth);
}

float qvDrawnLine::GetAscent() const {
  // Starts from 0, so a run far below the baseline can't make it negative. Size 200, ascent 0.9
  // and rise 60 give 240.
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
  // The box is turned while the beginning of its baseline lies at 0, and moved afterwards; the
  // other order would swing it around the paper's origin.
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
  // The y axis points down, hence the minus above: (0, -1) gives 90. For -89.5 the nearest quarter
  // is -90, which becomes 270.
  const double quarter = std::round(degrees / 90) * 90;
  return static_cast<float>(
      std::fmod((std::fabs(degrees - quarter) < 1 ? quarter : degrees) + 360, 360));
}

/*
 * Turns the glyphs of a run into places on the page, from which their boxes and middles follow.
 * Begin works out what the run shares, its direction, sizes and turn, and Of adds the start and
 * end of one glyph to it. So Begin has to come before Of, and again for the next run. The
 * invisible text of a slanting scan is turned on the way, by the angle its letters lean.
 */
#include "report/content/targets/glyph_place.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float reach_above = 0.85f, reach_below = -0.25f;

// Far beyond any paper. Matrices can lead further, to infinity and to what is no number.
float Bounded(float place) {
  // What is no number fails this comparison and ends at -1e9, so the result is finite for every
  // input.
  constexpr float farthest = 1e9f;
  return place > -farthest ? std::min(place, farthest) : -farthest;
}

// Glyphs of a column hang on its line by their middle.
qvPointF BesideLine(const qvGlyphPlace& place, qvPointF point, float ems) {
  // The reach of 0.85 to -0.25 becomes 0.55 to -0.55 here, with the line in the middle.
  if (place.is_upright) ems -= (reach_above + reach_below) / 2;
  if (place.is_mirrored) ems = -ems;
  return {point.x + place.direction.y * ems * place.size,
          point.y - place.direction.x * ems * place.size};
}

}  // namespace

// The box is parallel to the edges of the page, so on a slanting line it is larger than the glyph.
qvRectF qvGlyphPlace::GetBox() const {
  const qvPointF a = BesideLine(*this, start, reach_above), b = BesideLine(*this, end, reach_above);
  const qvPointF c = BesideLine(*this, start, reach_below), d = BesideLine(*this, end, reach_below);
  return {std::min({a.x, b.x, c.x, d.x}), std::min({a.y, b.y, c.y, d.y}),
          std::max({a.x, b.x, c.x, d.x}), std::max({a.y, b.y, c.y, d.y})};
}

// In a column BesideLine takes the same 0.3 off again, which leaves the middle on the line itself.
qvPointF qvGlyphPlace::GetMiddle(float along) const {
  return BesideLine(*this, {std::lerp(start.x, end.x, along), std::lerp(start.y, end.y, along)},
                    (reach_above + reach_below) / 2);
}

bool qvGlyphPlace::HasWidth() const {
  constexpr float least = 0.02f;  // ems
  return qvOffsetInLine(start, end, direction).along > least * em;
}

double qvScanTurnOf(const qvContentText& text, TextRenderMode mode) {
  constexpr double least = 0.003, most = 0.2;  // what leans more is an italic
  const qvMatrix& em = text.em_to_page;
  const double across = std::fabs(em.a), down = std::fabs(em.b);
  // Two zeros fail this as well, so a matrix without extent gives no turn.
  const bool is_level_or_upright = std::min(across, down) < 0.001 * std::max(across, down);
  if (mode != TextRenderMode::Invisible || !is_level_or_upright || text.font.IsUpright()) return 0;
  // The product of both axes over their determinant is the tangent of the lean: (1, 0) and (0.1,
  // 1) give atan2(0.1, 1), about 0.1, which lies between the limits.
  const double turn = std::atan2(em.a * em.c + em.b * em.d, std::fabs(em.a * em.d - em.b * em.c));
  return std::fabs(turn) > least && std::fabs(turn) < most ? turn : 0;
}

bool qvGlyphPlaces::Begin(const qvContentText& text, TextRenderMode mode) {
  if (font_.get() != &text.font) {
    font_ = qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&text.font));
    apparent_em_ = text.font.GetApparentEm();
  }
  const qvMatrix& em = text.em_to_page;
  common_.is_upright = text.font.IsUpright();
  // Ordinary text with a = 12 and d = -12 has the determinant -144 and isn't mirrored.
  common_.is_mirrored = em.Determinant() > 0;  // a page counts from its top, and fonts upwards
  along_ = em.ApplyVector(common_.is_upright ? qvPointF{0, -1} : qvPointF{1, 0});
  const double turn = text.places.empty() ? 0 : qvScanTurnOf(text, mode);
  to_scan_ = {};
  if (turn != 0) {
    // The turn goes around the first glyph, which stays in place while the others swing onto the
    // slanting line.
    const qvPointF start = text.places.front();
    to_scan_ = qvMatrix::Translation(-start.x, -start.y)
                   .Then(qvMatrix::Rotation(turn * 180 / std::numbers::pi))
                   .Then(qvMatrix::Translation(start.x, start.y));
    along_ = to_scan_.ApplyVector(along_);
  }
  const float length = std::hypot(along_.x, along_.y);
  // Without a usable length the direction still has to be one long, since offsets are measured by
  // it.
  common_.direction = length > 0 && std::isfinite(length)
                          ? qvPointF{along_.x / length, along_.y / length}
                          : qvPointF{1, 0};
  common_.size = Bounded(static_cast<float>(std::hypot(em.c, em.d)) * apparent_em_);
  common_.em = Bounded(length * apparent_em_);
  return length > 0;
}

qvGlyphPlace qvGlyphPlaces::Of(const qvContentText& text, std::size_t glyph) const {
  qvGlyphPlace place = common_;
  const float advance = text.codes[glyph].advance;
  const qvPointF start = to_scan_.Apply(text.places[glyph]);
  place.start = {Bounded(start.x), Bounded(start.y)};
  // The advance counts in plain ems of the matrix; the font's apparent em changes only the sizes.
  place.end = {Bounded(place.start.x + along_.x * advance),
               Bounded(place.start.y + along_.y * advance)};
  return place;
}

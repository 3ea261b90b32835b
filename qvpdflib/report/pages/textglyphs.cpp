/*
 * Measures a run of glyphs along its own baseline, however that is turned, and reads its text with
 * an offset for each UTF-16 unit. The constructor depends on its order: FindAxes gives direction
 * and scale, FindEnds needs them for origin and width, and ReadText measures gaps with both.
 * Transformed makes a new object from the moved glyphs, so everything is measured again and the
 * old one stays as it is.
 */
#include "report/pages/textglyphs.h"

#include <algorithm>
#include <numbers>

#include "platform/text.h"
#include "report/text/textparts.h"

qvTextGlyphs::qvTextGlyphs(const qvContentText& shown)
    : font_(const_cast<qvPDFFont*>(&shown.font)),
      codes_(shown.codes.begin(), shown.codes.end()),
      places_(shown.places.begin(), shown.places.end()),
      end_(shown.end),
      em_to_page_(shown.em_to_page) {
  FindAxes();
  FindEnds();
  const qvLineHeights heights = qvGetLineHeights(*font_);
  ascent_ = heights.ascent * GetEm();
  descent_ = heights.descent * GetEm();
  text_ = qvString::FromWide(ReadText(nullptr));
}

std::shared_ptr<const qvTextGlyphs> qvTextGlyphs::Transformed(const qvMatrix& matrix) const {
  std::vector<qvPointF> places;
  places.reserve(places_.size());
  for (const qvPointF place : places_)
    places.push_back(matrix.Apply(place));
  qvMatrix em_to_page = em_to_page_.Then(matrix);
  // The places have the shift already; the matrix keeps only scale, turn and slant.
  em_to_page.e = em_to_page.f = 0;
  return std::make_shared<const qvTextGlyphs>(
      qvContentText{*font_, codes_, places, matrix.Apply(end_), em_to_page});
}

void qvTextGlyphs::FindAxes() {
  const bool is_upright = font_->IsUpright();
  // An upright font runs down the em, so its line goes along (0, -1) and what counts as up points
  // to the right.
  const qvPointF along = em_to_page_.ApplyVector(is_upright ? qvPointF{0, -1} : qvPointF{1, 0});
  const qvPointF up = em_to_page_.ApplyVector(is_upright ? qvPointF{1, 0} : qvPointF{0, 1});
  const float length = std::hypot(along.x, along.y);
  // A length that is zero, subnormal, infinite or not a number can't be divided by, so the axes
  // keep their initial values.
  if (!std::isnormal(length) || !std::isfinite(up.x + up.y)) return;
  along_ = length;
  direction_ = {along.x / length, along.y / length};
  // Splits the up vector into parts across and along the line. With along (240, 0) and up (0,
  // -240) the height is 240 and the slant 0; mirrored text gets a negative height.
  height_ = up.x * direction_.y - up.y * direction_.x;
  slant_ = up.x * direction_.x + up.y * direction_.y;
  // Page y grows downwards, hence the minus. A line that runs up the page, direction (0, -1),
  // gives 900 tenths of a degree; one that runs down gives -900, which becomes 2700.
  const double tenths = std::atan2(-direction_.y, direction_.x) * 1800 / std::numbers::pi;
  angle_ = static_cast<std::int32_t>(std::lround(tenths) + 3600) % 3600;
}

// Contents may step backwards between glyphs, so the first one needn't be the first on the line.
void qvTextGlyphs::FindEnds() {
  // Offsets count from the first glyph until the true start is known. With offsets 0 and -50 and
  // advances of 40, the origin moves back by 50 and the width is 90.
  origin_ = places_.front();
  float first = 0;
  float last = 0;
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    const float offset = OffsetOf(places_[i]);
    first = std::min(first, offset);
    last = std::max(last, offset + codes_[i].advance * along_);
  }
  origin_ = {origin_.x + direction_.x * first, origin_.y + direction_.y * first};
  width_ = last - first;
}

float qvTextGlyphs::OffsetOf(qvPointF place) const {
  return (place.x - origin_.x) * direction_.x + (place.y - origin_.y) * direction_.y;
}

qvRectF qvTextGlyphs::GetBox() const {
  // The box of the line as if it lay level from its origin; the turn is only in the angle.
  return {origin_.x, origin_.y - ascent_, origin_.x + width_, origin_.y + descent_};
}

qvMatrix qvTextGlyphs::GetShape() const {
  if (height_ == 0) return {};
  constexpr float rounding = 1e-4f;
  const float slant = -slant_ / GetEm();
  return {1, 0, std::fabs(slant) < rounding ? 0 : slant, height_ < 0 ? -1.0 : 1.0, 0, 0};
}

float qvTextGlyphs::GetHorizontalScale() const {
  return height_ == 0 ? 100 : std::round(along_ / GetEm() * 100'000) / 1000;
}

std::vector<float> qvTextGlyphs::GetTextOffsets() const {
  std::vector<float> offsets;
  ReadText(&offsets);
  return offsets;
}

std::u16string qvTextGlyphs::ReadText(std::vector<float>* offsets) const {
  const float widest_gap = 0.199f * along_;  // a fifth of an em, as rounded numbers have it
  std::u16string text;
  std::u16string own;
  float end = 0;  // of the last glyph that says something
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    own.clear();
    font_->AppendText(codes_[i].code, own);
    // A glyph without text leaves the end where it was, so its width counts as part of the gap.
    if (own.empty()) continue;
    const float start = OffsetOf(places_[i]);
    const float advance = codes_[i].advance * along_;
    // With an em of 240 along the line, a gap of 50 exceeds 47.76 and gives a space, one of 40
    // doesn't. A step backwards is negative and never does.
    if (start - end > widest_gap && !text.empty() && text.back() != u' ' && own[0] != u' ') {
      text += u' ';
      if (offsets) offsets->push_back(end);
    }
    text += own;
    end = start + advance;
    // The letters of a ligature share its width; the second unit of a character has none.
    const float share = advance / static_cast<float>(own.size());
    for (std::size_t at = 0, next = 0; offsets && at < own.size(); at = next) {
      NextCharacter(own, next);
      // Three letters of one glyph at 100 with an advance of 30 get 100, 110 and 120. A single
      // surrogate pair there gets 100 and 130.
      offsets->push_back(start + share * static_cast<float>(at));
      if (next - at == 2) offsets->push_back(start + share * static_cast<float>(next));
    }
  }
  // One more offset than units, so unit i reaches from offset i to offset i + 1.
  if (offsets) offsets->push_back(end);
  return text;
}

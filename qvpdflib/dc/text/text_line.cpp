/*
 * Measures one line of text in twips and places it on the page. The constructor reads the codes,
 * works out their advances and the width, and builds one matrix from the line's space to the page.
 * Drawing, glyph places and rules all go through that matrix. The font is held by reference, so it
 * has to outlive the line.
 */
#include "dc/text/text_line.h"

#include <algorithm>

#include "platform/units.h"

namespace {

float EmOf(const IqvLineFont& font) {
  return qvPointsToTwips(font.GetSize());
}

}  // namespace

float qvLineAscent(const IqvLineFont& font) {
  return font.GetAscent() * EmOf(font);
}

float qvLineDescent(const IqvLineFont& font) {
  return font.GetDescent() * EmOf(font);
}

qvTextLine::qvTextLine(const IqvLineFont& font, const qvTextRun& run, bool reversed)
    : font_(font), horizontal_scale_(run.horizontal_scale / 100), rise_(run.rise) {
  if (run.text) codes_ = font.ReadCodes(*run.text);
  const float em = EmOf(font);
  for (std::size_t i = 0; i < codes_.size(); ++i) {
    // Spacings are tenths of a twip: a character spacing of 20 adds 2 twips.
    float advance = codes_[i].advance * em + run.character_spacing / 10;
    if (codes_[i].blank) advance += run.word_spacing / 10;
    if (i < run.adjustments.size()) advance += run.adjustments[i] * em;
    // Upright lines are stretched across, not along.
    if (!font.IsUpright()) advance *= horizontal_scale_;
    advances_.push_back(advance);
    width_ += advance;
  }
  // Adjustments belong to codes in their given order, so codes and advances are reversed together
  // after the sum.
  if (reversed) {
    std::ranges::reverse(codes_);
    std::ranges::reverse(advances_);
  }
  // The rise is taken off in the line's own space, so it is shaped and turned with the line.
  to_page_ = qvMatrix::Translation(0, -rise_)
                 .Then(run.shape.WithoutTranslation())
                 .Then(qvMatrix::Rotation(-run.angle / 10))
                 .Then(qvMatrix::Translation(run.x, run.y + qvLineAscent(font)));
}

std::vector<qvPointF> qvTextLine::Places() const {
  std::vector<qvPointF> places;
  float way = 0;
  for (const float advance : advances_) {
    places.push_back(to_page_.Apply(font_.IsUpright() ? qvPointF{0, way} : qvPointF{way, 0}));
    way += advance;
  }
  return places;
}

qvMatrix qvTextLine::EmToPage() const {
  const float em = EmOf(font_);
  // The minus turns the em square's upward y into the downward y of the line.
  return qvMatrix::Scale(em * horizontal_scale_, -em).Then(to_page_).WithoutTranslation();
}

void qvTextLine::Draw(IqvGlyphTarget& target) const {
  font_.LayoutGlyphRun(target, EmToPage(), codes_, Places());
}

std::vector<qvTextLine::Rule> qvTextLine::Rules() const {
  std::vector<Rule> rules;
  if (font_.IsUpright()) return rules;
  const auto add = [&](float down) {
    rules.push_back({to_page_.Apply({0, down}), to_page_.Apply({width_, down}),
                     font_.IsBold() ? 20.0f : 10.0f});
  };
  // Adding the rise back undoes the matrix's shift, so the underline stays put while the
  // strike-out moves with raised characters.
  if (font_.IsUnderlined()) add(qvLineDescent(font_) * 2 / 3 + rise_);
  if (font_.IsStruckOut()) add(-qvLineAscent(font_) / 3);
  return rules;
}

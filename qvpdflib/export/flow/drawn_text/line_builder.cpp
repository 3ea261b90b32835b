/*
 * Lays glyphs along an axis that the first one sets, and turns them into the runs of a line. Add
 * first looks for a repeated glyph or an accent that joins its letter, and only then asks whether
 * the glyph goes on with the line. Each character holds an index into styles_; MakeRuns cuts where
 * style or height changes and spells out gaps as blanks. Finish needs at least one character and
 * clears them, so that the next Add sets a new axis.
 */
#include "export/flow/drawn_text/line_builder.h"

#include <algorithm>
#include <cmath>

#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

char16_t ShownCharacter(char16_t unit) {
  if (unit < u' ' || (unit >= 0x7F && unit <= 0xA0) || unit >= 0xFFFE) return u' ';
  return qvSpellHyphen(unit);
}

}  // namespace

bool qvDrawnLineBuilder::Add(std::u16string_view text, const qvGlyphPlace& place,
                             const qvDrawnStyle& style, const qvClipRef& clip) {
  // Later clips aren't compared with this first one. A blank noted before the line would only lead
  // it, so it is dropped.
  if (IsEmpty()) {
    origin_ = place.start;
    direction_ = place.direction;
    clip_ = clip;
    right_ = 0;
    has_blank_ = false;
  }
  const Spot spot = Locate(place);
  if (!IsEmpty()) {
    // Both come before Continues, which would refuse a word that is set again, as that begins to
    // the left of the last glyph.
    if (Overprints(text, spot, style) || JoinAccent(text, spot, style)) return true;
    if (!Continues(spot, place, style)) return false;
  }
  Append(text, spot, style);
  return true;
}

qvDrawnLineBuilder::Spot qvDrawnLineBuilder::Locate(const qvGlyphPlace& place) const {
  const auto along = [&](qvPointF point) {
    return (point.x - origin_.x) * direction_.x + (point.y - origin_.y) * direction_.y;
  };
  // For direction (1, 0), a glyph 10 twips further up the paper has rise 10, as y grows downwards.
  // The end is kept from lying before the start.
  const qvPointF start = place.start;
  return {along(start), std::max(along(place.end), along(start)),
          (start.x - origin_.x) * direction_.y - (start.y - origin_.y) * direction_.x};
}

bool qvDrawnLineBuilder::Continues(const Spot& spot, const qvGlyphPlace& place,
                                   const qvDrawnStyle& style) const {
  const qvDrawnStyle& last = styles_[characters_.back().style];
  const float size = std::max(last.size, style.size);
  const float em = std::max(last.size * last.stretch, place.em);
  // Between directions of length 1, 0.999 allows a turn of about 2.6 degrees. Sizes 200 and 100
  // share a line, 240 and 100 don't. The gap counts from right_, the furthest end so far, and not
  // from the last glyph.
  return place.direction.x * direction_.x + place.direction.y * direction_.y > 0.999f &&
         style.IsVisible() == last.IsVisible() && size < 2.2f * std::min(last.size, style.size) &&
         std::fabs(spot.rise) < 0.5f * std::max(size, styles_.front().size) &&
         spot.start > last_glyph_.start - 0.2f * em &&
         !qvIsWideGap(spot.start - right_, em, last.font->blank_width * em);
}

// Bold, outlines and shadows are imitated by setting each glyph again, or each word, a little to
// the side.
bool qvDrawnLineBuilder::Overprints(std::u16string_view text, const Spot& spot,
                                    const qvDrawnStyle& style) {
  constexpr std::size_t most_looks = 500;
  const float near = 0.08f * style.size;
  const bool is_visible = styles_[characters_.back().style].IsVisible();
  // At size 200, near is 16 twips. Glyphs up to 32 wide are left out, as the next equal letter
  // could itself begin that close.
  if (spot.end - spot.start <= 2 * near || style.IsVisible() != is_visible) return false;
  const std::u16string_view letters = qvSpellLigature(text);
  const std::size_t count = characters_.size(), last = count - std::min(count, most_looks);
  for (std::size_t at = count; at > last && characters_[at - 1].start > spot.start - near; --at) {
    const Character& first = characters_[at - 1];
    const float off = std::hypot(spot.start - first.start, spot.rise - first.rise);
    if (first.unit != ShownCharacter(letters.front()) || off >= near) continue;
    // The first letter has found the place, and the whole ligature is repainted from there. At
    // size 200, more than 2 twips off counts as beside.
    for (std::size_t i = at - 1; i < std::min(at - 1 + letters.size(), count); ++i)
      Repaint(characters_[i], style, off > near / 8);
    return true;
  }
  return false;
}

// What is set last is seen.
void qvDrawnLineBuilder::Repaint(Character& letter, qvDrawnStyle style, bool is_beside) {
  const qvDrawnStyle& before = styles_[letter.style];
  if (!qvFillsText(style.mode)) return;
  // A black letter beside its grey shadow takes over the black but isn't made bold, as the colours
  // differ; two in one colour are. NumberOf may move styles_, so before must not be used after
  // that call.
  const bool looks_bold = is_beside || !qvFillsText(before.mode);
  style.bold |= before.bold || (looks_bold && before.color == style.color);
  letter.style = NumberOf(style);
}

// An equal style further back than the last four gets a second number. Characters hold these
// numbers, so entries must keep their places until Finish clears both.
std::size_t qvDrawnLineBuilder::NumberOf(const qvDrawnStyle& style) {
  constexpr std::size_t most_looks = 4;
  for (std::size_t back = 1; back <= std::min(styles_.size(), most_looks); ++back) {
    if (styles_[styles_.size() - back] == style) return styles_.size() - back;
  }
  styles_.push_back(style);
  return styles_.size() - 1;
}

// An accent that is set over a letter as a glyph of its own, before or after it.
bool qvDrawnLineBuilder::JoinAccent(std::u16string_view text, const Spot& spot,
                                    const qvDrawnStyle& style) {
  const char16_t own_mark = qvMarkOfAccent(text);
  const char16_t last_mark = qvMarkOfAccent(characters_.back().unit);
  // Goes on only if exactly one of the two is an accent.
  if ((own_mark == 0) == (last_mark == 0)) return false;
  const Spot& letter = own_mark != 0 ? last_glyph_ : spot;
  const float off = (spot.start + spot.end - last_glyph_.start - last_glyph_.end) / 2;
  if (!qvIsAccentOverLetter(off, letter.end - letter.start) ||
      std::fabs(spot.rise - last_glyph_.rise) >= 0.4f * style.size)
    return false;
  if (own_mark == 0) {
    // The accent came first: it is taken out, and its blank passes to the letter through
    // has_blank_, which Append reads. The origin stays the accent's, so the letter may begin below
    // 0; MakeRuns sets the first start to 0.
    has_blank_ = characters_.back().follows_blank;
    characters_.pop_back();
    Append(qvLetterBeneathAccent(text), spot, style);
  }
  // A copy, since push_back may move the characters. The mark follows its letter, as in Unicode,
  // and has no width, so it opens no gap.
  const Character base = characters_.back();
  characters_.push_back(
      {own_mark != 0 ? own_mark : last_mark, false, base.style, base.end, base.end, base.rise});
  return true;
}

void qvDrawnLineBuilder::Append(std::u16string_view text, const Spot& spot,
                                const qvDrawnStyle& style) {
  const std::size_t number = NumberOf(style);
  std::u16string turned;
  if (text.size() > 1 && std::ranges::any_of(text, qvIsRightToLeft))
    text = turned = qvTurnLettersOfGlyph(text);
  text = qvSpellLigature(text);
  // A ligature of three letters that is 90 twips wide gives each 30. Only the first letter takes
  // the waiting blank.
  const float share = (spot.end - spot.start) / static_cast<float>(text.size());
  float start = spot.start;
  for (const char16_t unit : text) {
    characters_.push_back({ShownCharacter(unit), std::exchange(has_blank_, false), number, start,
                           start + share, spot.rise});
    start += share;
  }
  last_glyph_ = spot;
  right_ = std::max(right_, spot.end);
}

// Before each character.
std::vector<qvLetterGap> qvDrawnLineBuilder::MeasureGaps() const {
  // Entry i is the gap before character i, in em; MakeRuns looks it up by the same index.
  std::vector<qvLetterGap> gaps{{.holds_blank = true}};
  for (std::size_t i = 1; i < characters_.size(); ++i) {
    const Character &before = characters_[i - 1], &next = characters_[i];
    const qvDrawnStyle& style = styles_[next.style];
    gaps.push_back({(next.start - before.end) / (style.size * style.stretch), next.follows_blank,
                    before.unit, next.unit});
  }
  return gaps;
}

std::vector<qvDrawnRun> qvDrawnLineBuilder::MakeRuns() const {
  const std::vector<qvLetterGap> gaps = MeasureGaps();
  const std::vector<bool> is_spaced = qvFindSpacedLetters(gaps);
  const float tightening = qvTighteningOf(gaps);
  std::vector<qvDrawnRun> runs;
  float end = 0, start = 0;
  for (const Character& character : characters_) {
    const qvDrawnStyle& style = styles_[character.style];
    const float em = style.size * style.stretch;
    const bool is_first = runs.empty();
    // Doesn't go back, so places ascend even where a glyph begins a little before the last one.
    // The clamp below needs that order.
    start = is_first ? 0 : std::max(start, character.start);
    if (!is_first && character.unit != u' ' && runs.back().text.back() != u' ' &&
        !is_spaced[static_cast<std::size_t>(&character - characters_.data())] &&
        qvIsBlankGap(start - end + tightening * em, em, character.follows_blank)) {
      // Letters from 0 to 100 and from 150 to 250 become "a b" with the places 0, 100, 150 and
      // 250, if the gap counts as a blank.
      runs.back().text += u' ';
      runs.back().places.push_back(std::clamp(end, runs.back().places.back(), start));
    }
    if (is_first || (&character)[-1].style != character.style ||
        std::fabs(character.rise - runs.back().rise) > 0.08f * style.size) {
      // The start of the next run closes this one, so the two touch.
      if (!is_first) runs.back().places.push_back(start);
      runs.push_back({style, character.rise});
    }
    runs.back().text += character.unit;
    runs.back().places.push_back(start);
    end = std::max(end, character.end);
  }
  runs.back().places.push_back(std::max(end, start));
  return runs;
}

qvDrawnLine qvDrawnLineBuilder::Finish() {
  qvDrawnLine line{origin_, qvAngleOfDirection(direction_), std::move(clip_), MakeRuns()};
  const float rise = line.GetMainRun().rise;
  // If a superscript came first and the main run lies 60 below it, rise is -60: the origin moves
  // down by 60, and the superscript gets rise 60.
  line.origin = {origin_.x + direction_.y * rise, origin_.y - direction_.x * rise};
  for (qvDrawnRun& run : line.runs) {
    run.rise = std::fabs(run.rise - rise) > 0.08f * run.style.size ? run.rise - rise : 0;
    run.has_right_to_left = std::ranges::any_of(run.text, qvIsRightToLeft);
    // Judges the text as shown, so it has to come before the text is put in reading order.
    run.is_from_right = qvIsShownFromRight(run.text);
    if (run.has_right_to_left)
      run.text = qvInReadingOrder(qvWithSeenBrackets(std::move(run.text), typed_bracket_pairs_));
  }
  characters_.clear();
  styles_.clear();
  return line;
}

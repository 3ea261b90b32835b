/*
 * Splits an actual text at its blanks and gives each word the place from its first glyph to its
 * last. Letters and glyphs are matched by count alone: either the glyphs that aren't blank equal
 * the letters, or all glyphs equal all units of the text. The words are views into the caller's
 * text, which has to outlive them.
 */
#include "report/content/targets/actual_words.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

bool IsBlankUnit(char16_t unit) {
  return unit <= u' ' || unit == u'\u00A0';
}

bool StandsForBlank(const qvPDFFont& font, std::uint32_t code) {
  const std::u16string text = qvTextOfCode(font, code);
  // For an empty text all_of holds too, so a code without text has to be ruled out first.
  return !text.empty() && std::ranges::all_of(text, IsBlankUnit);
}

}  // namespace

qvStoodFor::qvStoodFor(const qvGlyphPlace& place, const qvPDFFont& font, std::uint32_t code)
    : place(place), is_blank(StandsForBlank(font, code)) {}

bool qvNamesUnseenHyphen(std::u16string_view text, std::span<const qvStoodFor> glyphs) {
  return text == u"\u00AD" && !glyphs.empty() && std::ranges::all_of(glyphs, &qvStoodFor::is_blank);
}

std::size_t qvCountLetters(std::u16string_view text) {
  return static_cast<std::size_t>(
      std::ranges::count_if(qvSpellArabic(text), [](char16_t c) { return !IsSpace(c); }));
}

std::vector<qvActualWord> qvWordsOfActualText(std::u16string_view text,
                                              std::vector<qvStoodFor> glyphs) {
  if (std::ranges::none_of(text, IsBlankUnit) || std::ranges::any_of(text, qvIsRightToLeft))
    return {};
  const auto letters = text.size() - std::ranges::count_if(text, IsBlankUnit);
  const auto blank_glyphs = std::ranges::count_if(glyphs, &qvStoodFor::is_blank);
  // "No 12" has 4 letters: 5 glyphs with one blank match them, and so do 4 without; 5 of which
  // none is known as blank still match its 5 units.
  const bool has_glyphs_for_letters = letters == glyphs.size() - blank_glyphs;
  if (glyphs.empty() || (!has_glyphs_for_letters && text.size() != glyphs.size())) return {};
  // Taken before blank glyphs are erased, so that room at the front is measured too.
  qvPointF last_end = glyphs.front().place.start;
  if (has_glyphs_for_letters) std::erase_if(glyphs, std::mem_fn(&qvStoodFor::is_blank));

  std::vector<qvActualWord> words;
  auto glyph = glyphs.begin();
  for (auto at = text.begin(); at != text.end();) {
    const auto begin = std::find_if_not(at, text.end(), IsBlankUnit);
    const auto end = std::find_if(begin, text.end(), IsBlankUnit);
    if (!has_glyphs_for_letters) glyph += begin - at;
    if (begin == end) {
      words.push_back({.text = {}, .place = {}, .follows_blank = true});
      break;
    }
    // Blanks in front belong to the word's text until the gap below proves wide enough.
    qvActualWord word{{at, end}, glyph->place};
    glyph += end - begin;
    word.place.end = std::prev(glyph)->place.end;
    // A blank without any room of its own stays with its word.
    const qvGlyphPlace& place = word.place;
    const float room = (place.start.x - last_end.x) * place.direction.x +
                       (place.start.y - last_end.y) * place.direction.y;
    if (at != begin && qvIsBlankGap(std::fabs(room), place.em, true)) {
      word.follows_blank = true;
      word.text = {begin, end};
    }
    words.push_back(word);
    last_end = place.end;
    at = end;
  }
  return words;
}

/*
 * Compares the words that a group of texts stands for with what their fonts say, and where the two
 * differ, hands the words out glyph by glyph. One pass over the texts gathers their joined text,
 * the number of glyphs in each and the first glyph that isn't blank; a second pass deals. Words
 * with right-to-left characters are put into visual order before that, as the glyphs are numbered
 * from left to right.
 */
#include "report/text/object/glyph_words.h"

#include <algorithm>
#include <optional>

#include "fonts/font.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/text.h"
#include "report/text/object/text_glyphs.h"

namespace {

// Makers also mark tabs and markers that nobody sees.
bool SaysNothing(std::u16string_view text) {
  return std::ranges::all_of(text, [](char16_t c) { return c <= u' ' || c == u'\u00A0'; });
}

bool SayTheSame(std::u16string_view shown, std::u16string_view words) {
  return shown == words || (SaysNothing(shown) && SaysNothing(words));
}

}  // namespace

std::vector<qvGlyphWords> qvDealOutWords(std::u16string words,
                                         std::span<const qvText* const> texts) {
  if (std::ranges::any_of(words, qvIsRightToLeft)) words = qvInVisualOrder(std::move(words));
  std::u16string shown;
  std::vector<std::size_t> counts;
  std::size_t glyph_count = 0;
  std::optional<std::size_t> first_letter;  // blanks before it may be cut off
  for (const qvText* const text : texts) {
    if (!text->HasGlyphs() || text->HasBox()) return {};
    shown += text->GetText()->ToWide();
    const std::shared_ptr<const qvTextGlyphs> glyphs = text->GetGlyphs();
    const qvContentText all = glyphs->AsShown();
    counts.push_back(all.codes.size());
    for (std::size_t glyph = 0; !first_letter && glyph < counts.back(); ++glyph) {
      std::u16string own;
      all.font.AppendText(all.codes[glyph].code, own);
      if (!SaysNothing(own)) first_letter = glyph_count + glyph;
    }
    glyph_count += counts.back();
  }
  // Nothing at all is the answer here, while otherwise each text has an entry of its own, in the
  // order of the texts.
  if (SayTheSame(shown, words)) return {};

  // One character for each glyph, or all with the first letter.
  const bool is_spelled = words.size() == glyph_count;
  std::vector<qvGlyphWords> dealt;
  // Counts on from one text to the next. With 2 and 1 glyphs, "abc" gives a and b to the first
  // text and c to the second; "abcd" goes whole to the first glyph that isn't blank, and the
  // others get empty strings.
  std::size_t at = 0;
  for (const std::size_t count : counts) {
    qvGlyphWords& own = dealt.emplace_back();
    for (std::size_t glyph = 0; glyph < count; ++glyph, ++at)
      own.emplace_back(glyph, is_spelled                       ? words.substr(at, 1)
                              : at == first_letter.value_or(0) ? words
                                                               : u"");
  }
  return dealt;
}

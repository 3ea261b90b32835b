#include "report/optimizer/actual_words.h"

#include <algorithm>

#include "report/text/layout/visual_order.h"

namespace {

// Makers also mark tabs and markers that nobody sees.
bool SaysNothing(std::u16string_view text) {
  return std::ranges::all_of(text, [](char16_t c) { return c <= u' ' || c == u'\u00A0'; });
}

bool SayTheSame(std::u16string_view shown, std::u16string_view words) {
  return shown == words || (SaysNothing(shown) && SaysNothing(words));
}

}  // namespace

void qvCutMarkedTexts(std::span<const qvMarkedText> texts, std::u16string words,
                      qvTextPieces& pieces) {
  if (std::ranges::any_of(words, qvIsRightToLeft)) words = qvInVisualOrder(std::move(words));
  std::u16string shown;
  std::size_t glyph_count = 0;
  bool has_only_glyphs = true;
  for (const auto& [text, place] : texts) {
    has_only_glyphs &= text->HasGlyphs() && !text->HasBox();
    shown += text->GetText()->ToWide();
    if (has_only_glyphs) glyph_count += text->GetGlyphs()->AsShown().codes.size();
  }
  const bool keeps_text = !has_only_glyphs || SayTheSame(shown, words);
  // One character for each glyph, or all with the first of them.
  const bool is_spelled = words.size() == glyph_count;
  std::size_t at = 0;
  for (const auto& [text, place] : texts) {
    if (keeps_text) {
      qvCutText(text, place, pieces);
      continue;
    }
    const std::shared_ptr<const qvTextGlyphs> glyphs = text->GetGlyphs();
    qvGlyphWords own;
    for (std::size_t glyph = 0; glyph < glyphs->AsShown().codes.size(); ++glyph, ++at)
      own.emplace_back(glyph, is_spelled ? words.substr(at, 1) : at == 0 ? words : u"");
    const std::size_t first = pieces.size();
    qvCutText(text->MakeWithGlyphs(glyphs->AsShown(), std::move(own)), place, pieces);
    if (first < pieces.size()) pieces[first].original = text;
  }
}

/*
 * Deals the words of /ActualText out among the texts they stand for and cuts each text into pieces
 * along with its share. When nothing could be dealt out, the texts are cut as they are.
 */
#include "report/optimizer/actual_words.h"

void qvCutMarkedTexts(std::span<const qvMarkedText> texts, std::u16string words,
                      qvTextPieces& pieces) {
  std::vector<const qvText*> together;
  for (const qvMarkedText& marked : texts)
    together.push_back(marked.text.get());
  std::vector<qvGlyphWords> dealt = qvDealOutWords(std::move(words), together);
  for (std::size_t i = 0; i < texts.size(); ++i) {
    const auto& [text, place] = texts[i];
    if (dealt.empty()) {
      qvCutText(text, place, pieces);
      continue;
    }
    const std::shared_ptr<const qvTextGlyphs> glyphs = text->GetGlyphs();
    const std::size_t first = pieces.size();
    qvCutText(text->MakeWithGlyphs(glyphs->AsShown(), std::move(dealt[i])), place, pieces);
    // One text may give several pieces or none. The first new one is tied to the text as it was
    // before its glyphs took the words.
    if (first < pieces.size()) pieces[first].original = text;
  }
}

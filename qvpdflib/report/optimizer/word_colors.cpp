/*
 * Gathers the colours with which the pieces were painted and hands them, as a list, to the font of
 * the text that was joined from them.
 */
#include "report/optimizer/word_colors.h"

#include "fonts/rich_text/rich_text.h"
#include "report/text/layout/text_parts.h"

#include <algorithm>

void qvKeepColors(qvText& joined, std::span<const qvTextPiece* const> pieces) {
  const FString& words = *joined.GetFormattedText();
  if (words.IsAttributeUniform(TextAttribute::Colour, 0, words.GetLength() - 1)) return;
  std::vector<qvTextColor> colors;
  const auto add = [&](const qvTextColor& color) {
    // The look is the key: of two pieces with the same look, the colour of the first one stays.
    if (color.color && !std::ranges::count(colors, color.look, &qvTextColor::look))
      colors.push_back(color);
  };
  for (const qvTextPiece* const piece : pieces) {
    add({piece->text->GetFill().color, piece->text->GetFillColor()});
    if (const qvTextColors own = piece->text->GetTextFont().colors)
      std::ranges::for_each(*own, add);
  }
  // Comes before the return below, so it happens even when no list follows.
  joined.SetColors(nullptr, nullptr);
  qvTextFont font = joined.GetTextFont();
  if (colors.empty() || !font.own) return;
  font.colors = std::make_shared<const std::vector<qvTextColor>>(std::move(colors));
  joined.SetOwnFonts(font);
}

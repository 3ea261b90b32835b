/*
 * Writes the rows and paragraphs of a page as lines of text. WriteRow turns the gap before each
 * piece into a tab or blanks, while WriteBlock strings the rows of a paragraph together. Both hand
 * their text to WriteTextLine, which encodes it and ends the line.
 */
#include "export/flow/rtf_export/text/plain_text_renderer.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

void qvPlainTextLayoutRenderer::WriteRow(const std::vector<Piece>& pieces, const qvRect&) {
  constexpr std::int32_t blank_width = 120;  // Courier New at 10 points
  constexpr std::int32_t most_blanks = 2400;
  std::u16string text;
  // Room is the gap before the piece: 600 twips give 5 blanks. It is negative where pieces
  // overlap, which the clamp turns into the least count.
  const auto add = [&](const qvTextBlock& block, bool continues, std::int32_t room) {
    // However narrow a gap is, it parts two words.
    if (options_.use_tabs)
      text += u'\t';
    else if (!continues)
      text.append(std::clamp(room / blank_width, text.empty() ? 0 : 1, most_blanks), u' ');
    text += block.AsLine()->GetText();
  };
  const ColumnLayout* const column = GetColumn();
  std::u16string all;
  for (const Piece& piece : pieces)
    all += piece.block->AsLine()->GetText();
  // Readers turn such a line with all that stands in it.
  if (qvIsReadFromRight(all)) {
    std::int32_t position = column ? column->GetRight() : GetLayout().GetPageRect().right;
    for (std::size_t i = pieces.size(); i-- > 0;) {
      const qvTextBlock& block = *pieces[i].block;
      // Going leftwards, the gap lies between this piece and the one to its right, so it is that
      // one's mark that tells whether they belong together.
      add(block, i + 1 < pieces.size() && pieces[i + 1].continues, position - block.box.right);
      position = block.box.left;
    }
  } else {
    std::int32_t position = column ? column->GetLeft() : 0;
    for (const auto& [block, continues] : pieces) {
      add(*block, continues, block->box.left - position);
      position = block->box.right;
    }
  }
  WriteTextLine(text);
}

void qvPlainTextLayoutRenderer::WriteBlock(const qvTextBlock& paragraph) {
  using enum qvTextBlock::Row::End;
  std::u16string text;
  for (const qvTextBlock::Row& row : paragraph.rows) {
    for (const qvDrawnLine& piece : row.pieces)
      text += (&piece == &row.pieces.front() ? u"" : u" ") + piece.GetText();
    if (&row == &paragraph.rows.back()) break;
    // The hyphen stood there only for the break; without it and without a blank, the word closes
    // up again.
    if (row.end == SoftHyphen && text.ends_with(u'-')) text.pop_back();
    if (row.end == Break) text += u"\r\n";
    if (row.end == Blank) text += u' ';
  }
  WriteTextLine(text);
}

void qvPlainTextLayoutRenderer::WriteTextLine(std::u16string_view text) {
  output_.Write(options_.is_ansi ? WideToWindows1252(text, '?') : WideToUTF8(text));
  output_.Write("\r\n");
}

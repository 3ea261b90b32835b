#include "export/flow/rtf_export/text/plain_text_renderer.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "platform/text.h"

void qvPlainTextLayoutRenderer::WriteRow(const std::vector<Piece>& pieces, const qvRect&) {
  constexpr std::int32_t blank_width = 120;  // Courier New at 10 points
  constexpr std::int32_t most_blanks = 2400;
  std::u16string text;
  std::int32_t position = GetColumn() ? GetColumn()->GetLeft() : 0;
  for (const auto& [block, continues] : pieces) {
    if (options_.use_tabs) {
      text += u'\t';
    } else if (!continues) {
      // However narrow a gap is, it parts two words.
      const std::int32_t blanks = (block->box.left - position) / blank_width;
      text.append(std::clamp(blanks, text.empty() ? 0 : 1, most_blanks), u' ');
    }
    text += block->AsLine()->GetText();
    position = block->box.right;
  }
  WriteTextLine(text);
}

void qvPlainTextLayoutRenderer::WriteBlock(const qvTextBlock& paragraph) {
  using enum qvTextBlock::Row::End;
  std::u16string text;
  for (const qvTextBlock::Row& row : paragraph.rows) {
    for (const qvDrawnLine& piece : row.pieces)
      text += (&piece == &row.pieces.front() ? u"" : u" ") + piece.GetText();
    if (&row != &paragraph.rows.back() && row.end != Nothing)
      text += row.end == Break ? u"\r\n" : u" ";
  }
  WriteTextLine(text);
}

void qvPlainTextLayoutRenderer::WriteTextLine(std::u16string_view text) {
  output_.Write(options_.is_ansi ? WideToWindows1252(text, '?') : WideToUTF8(text));
  output_.Write("\r\n");
}

/*
 * Reads tokens from the given position on and gives back where a run of operators begins whose
 * operand counts fit. A keyword that doesn't fit ends the run, and the next one is tried right
 * behind it. Eight fits in a row are enough, or three that took operands.
 */
#include "report/content/reading/sound_content.h"

#include <optional>

#include "pdf/syntax/reading/content_operators.h"
#include "pdf/syntax/reading/lexer.h"

std::size_t qvFindSoundOperators(ByteView content, std::size_t position) {
  // Of noise, hardly two in a row make sense, and those are mostly single letters.
  constexpr int enough = 8;
  constexpr int enough_with_operands = 3;
  constexpr int enough_at_end = 3;
  qvPDFLexer lexer(content);
  lexer.SetPos(static_cast<std::int64_t>(position));
  std::size_t start = position;
  std::size_t operands = 0;
  int depth = 0;  // of arrays and dictionaries, which count as one
  int sound = 0;
  int with_operands = 0;
  while (true) {
    switch (lexer.NextToken()) {
      case PDFToken::End:
        return sound >= enough_at_end && operands == 0 ? start : content.size();
      case PDFToken::ArrayStart:
      case PDFToken::DictionaryStart:
        if (depth++ == 0) ++operands;
        break;
      case PDFToken::ArrayEnd:
      case PDFToken::DictionaryEnd:
        // A closing bracket too many takes the depth below 0; a keyword met then can't fit, and
        // sets it back.
        --depth;
        break;
      case PDFToken::ImageData:
      case PDFToken::EndOfImage:
        break;
      case PDFToken::Keyword: {
        // Inside an array these two are operands; as operators they would end the run.
        if (depth > 0 && (lexer.IsKeyword("true") || lexer.IsKeyword("false"))) break;
        const std::optional<std::size_t> needed = qvCountOperands(lexer.GetText());
        // In "0 0 m" two operands are counted and two needed, so m fits; in "5 m" it doesn't.
        const bool makes_sense =
            depth == 0 && needed && (*needed == qvAnyOperands || *needed == operands);
        if (makes_sense) {
          ++sound;
          with_operands += operands > 0;
          if (sound == enough || with_operands == enough_with_operands) return start;
        }
        operands = 0;
        depth = 0;
        if (makes_sense) break;
        sound = with_operands = 0;
        start = static_cast<std::size_t>(lexer.GetPos());
        break;
      }
      default:
        if (depth == 0) ++operands;
    }
  }
}

#include "report/content/reading/sound_content.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "pdf/syntax/reading/lexer.h"

namespace {

struct KnownOperators {
  std::string_view names;  // each between blanks
  std::size_t operands;
};
constexpr std::size_t any_number = static_cast<std::size_t>(-1);
constexpr KnownOperators known_operators[] = {
    {" q Q BT ET T* h W W* n s S f F f* b b* B B* EMC BX EX ", 0},
    {" Tj TJ ' Tc Tw Tz TL Tr Ts gs Do g G w J j M i ri cs CS sh BMC MP ", 1},
    {" m l Td TD Tf d d0 BDC DP ", 2},
    {" rg RG \" ", 3},
    {" k K re v y ", 4},
    {" c cm Tm d1 ", 6},
    {" sc SC scn SCN BI ID EI ", any_number}};

std::optional<std::size_t> OperandsOf(std::string_view name) {
  constexpr std::size_t longest = 3;
  if (name.size() > longest) return std::nullopt;
  const std::string between = ' ' + std::string(name) + ' ';
  const auto* const found = std::ranges::find_if(known_operators, [&](const KnownOperators& known) {
    return known.names.find(between) != std::string_view::npos;
  });
  return found != std::end(known_operators) ? std::optional(found->operands) : std::nullopt;
}

}  // namespace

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
        --depth;
        break;
      case PDFToken::ImageData:
      case PDFToken::EndOfImage:
        break;
      case PDFToken::Keyword: {
        if (depth > 0 && (lexer.IsKeyword("true") || lexer.IsKeyword("false"))) break;
        const std::optional<std::size_t> needed = OperandsOf(lexer.GetText());
        const bool makes_sense =
            depth == 0 && needed && (*needed == any_number || *needed == operands);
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

/*
 * Looks up how many operands an operator takes, in a short table grouped by that number.
 */
#include "pdf/syntax/reading/content_operators.h"

#include <algorithm>
#include <string>

namespace {

struct KnownOperators {
  std::string_view names;  // each between blanks
  std::size_t operands;
};
constexpr KnownOperators known_operators[] = {
    {" q Q BT ET T* h W W* n s S f F f* b b* B B* EMC BX EX ", 0},
    {" Tj TJ ' Tc Tw Tz TL Tr Ts gs Do g G w J j M i ri cs CS sh BMC MP ", 1},
    {" m l Td TD Tf d d0 BDC DP ", 2},
    {" rg RG \" ", 3},
    {" k K re v y ", 4},
    {" c cm Tm d1 ", 6},
    {" sc SC scn SCN BI ID EI ", qvAnyOperands}};

}  // namespace

std::optional<std::size_t> qvCountOperands(std::string_view name) {
  // No name in the table is longer, so long words from damaged data cost no search.
  constexpr std::size_t longest = 3;
  if (name.size() > longest) return std::nullopt;
  // The blanks make whole names match only: "T" isn't found in " Tj ", nor is an empty word.
  const std::string between = ' ' + std::string(name) + ' ';
  const auto* const found = std::ranges::find_if(known_operators, [&](const KnownOperators& known) {
    return known.names.find(between) != std::string_view::npos;
  });
  return found != std::end(known_operators) ? std::optional(found->operands) : std::nullopt;
}

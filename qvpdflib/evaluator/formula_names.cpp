/*
 * Replaces the names of objects in a formula without evaluating it. The formula is split by the
 * evaluator's own scanner, names before a point are offered to the callback, and the text between
 * them is copied unchanged. Tokens are views into the formula, so their addresses give the offsets
 * to cut at.
 */
#include "evaluator/formula_names.h"

#include <vector>

#include "evaluator/evaluation.h"
#include "formula_grammar.h"

namespace {

struct Token {
  int kind;
  std::u16string_view text;
};

std::vector<Token> ReadTokens(std::u16string_view formula) {
  // Scanning looks nothing up, so no container is needed.
  QvfYaccClass scanner(formula, nullptr);
  std::vector<Token> tokens;
  QvfLexeme lexeme{};
  for (int kind; (kind = scanner.NextToken(lexeme)) != QVF_YYEOF;)
    tokens.push_back({kind, {lexeme.text, lexeme.length}});
  return tokens;
}

// Where the tokens behind  Pages  or  Pages[2]  go on.
std::size_t SkipIndex(const std::vector<Token>& tokens, std::size_t at) {
  const auto is = [&](std::size_t place, int kind) {
    return place < tokens.size() && tokens[place].kind == kind;
  };
  return is(at, '[') && is(at + 1, QVF_NUMBER) && is(at + 2, ']') ? at + 3 : at;
}

// Otherwise it needs quotes.
bool IsWordOrPage(std::u16string_view name) {
  const std::vector<Token> tokens = ReadTokens(name);
  // The first token must begin where the name does, since the scanner passes over characters it
  // doesn't know. No token may follow the word and its index.
  return !tokens.empty() && tokens[0].kind == QVF_IDENT && tokens[0].text.data() == name.data() &&
         SkipIndex(tokens, 1) == tokens.size();
}

}  // namespace

std::u16string qvChangeNames(std::u16string_view formula, const qvNameChange& change) {
  std::u16string changed;
  std::size_t copied = 0;
  const std::vector<Token> tokens = ReadTokens(formula);
  for (std::size_t at = 0; at < tokens.size(); ++at) {
    // The name of an object stands before a point, and not behind another one.
    const auto& [kind, text] = tokens[at];
    // In  a.b.c  just  a  is taken, because  b  stands behind a point.
    if ((kind != QVF_IDENT && kind != QVF_STRING) || (at > 0 && tokens[at - 1].kind == '.'))
      continue;
    const std::size_t next = kind == QVF_IDENT ? SkipIndex(tokens, at + 1) : at + 1;
    if (next >= tokens.size() || tokens[next].kind != '.') continue;
    const auto start = static_cast<std::size_t>(text.data() - formula.data());
    // For  Pages[2].Count  the last token is the bracket, so the name is  Pages[2].  A quoted
    // token lacks its quotes, which are therefore copied with the rest.
    const std::u16string_view& last = tokens[next - 1].text;
    const auto end = static_cast<std::size_t>(last.data() + last.size() - formula.data());
    const std::u16string_view name = formula.substr(start, end - start);
    const std::u16string new_name = change(name);
    if (new_name == name) continue;
    // A bare name that becomes  my table  gets quotes; one that was quoted has them already.
    const std::u16string_view quote = kind == QVF_STRING || IsWordOrPage(new_name) ? u"" : u"\"";
    changed.append(formula.substr(copied, start - copied));
    changed.append(quote).append(new_name).append(quote);
    copied = end;
  }
  return changed.append(formula.substr(copied));
}

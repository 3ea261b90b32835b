// The tokens of formulas. A character that begins none is passed over.
#include <algorithm>

#include "evaluator/evaluation.h"
#include "formula_grammar.h"
#include "platform/text.h"

namespace {

struct Spelling {
  std::u16string_view text;
  int token;
};
constexpr Spelling keywords[] = {{u"TRUE", QVF_TRUE},
                                 {u"FALSE", QVF_FALSE},
                                 {u"AND", QVF_AND},
                                 {u"OR", QVF_OR},
                                 {u"NOT", QVF_NOT}};
// The longer ones first.
constexpr Spelling signs[] = {
    {u"&&", QVF_AND},           {u"||", QVF_OR},    {u"!=", QVF_NOT_EQUAL},
    {u"<>", QVF_NOT_EQUAL},     {u"==", QVF_EQUAL}, {u"<=", QVF_LESS_EQUAL},
    {u">=", QVF_GREATER_EQUAL}, {u"!", QVF_NOT},    {u"=", QVF_EQUAL}};
// These characters are tokens by themselves, with their own code as the kind.
constexpr std::u16string_view own_tokens = u"<>?:()[]&+-*/.";

bool IsWordStart(char16_t character) {
  // Setting bit 0x20 turns capital letters into small ones, so one range covers both.
  return character == u'_' || ((character | 0x20) >= u'a' && (character | 0x20) <= u'z');
}

std::size_t WordLength(std::u16string_view text) {
  const auto belongs = [](char16_t one) { return IsWordStart(one) || qvIsAsciiDigit(one); };
  return static_cast<std::size_t>(std::ranges::find_if_not(text, belongs) - text.begin());
}

// Each point has a digit behind it.
std::size_t NumberLength(std::u16string_view text) {
  const auto is_digit = [&](std::size_t at) {
    return at < text.size() && qvIsAsciiDigit(text[at]);
  };
  std::size_t end = 0;
  // "1.5" is taken whole, but in "2.x" the point is left over as a token. "1.2.3" also counts as
  // one piece.
  while (is_digit(end) || (is_digit(end + 1) && text[end] == u'.'))
    ++end;
  return end;
}

// With both quotes; 0 when the second is missing.
std::size_t StringLength(std::u16string_view text) {
  // Starts behind the opening quote and steps over the character after a backslash, so an escaped
  // quote doesn't end the text.
  for (std::size_t at = 1; at < text.size(); at += text[at] == u'\\' ? 2 : 1) {
    if (text[at] == u'"') return at + 1;
  }
  return 0;
}

// An empty spelling where no token begins.
Spelling ReadToken(std::u16string_view text) {
  if (qvIsAsciiDigit(text[0])) return {text.substr(0, NumberLength(text)), QVF_NUMBER};
  if (text[0] == u'"') return {text.substr(0, StringLength(text)), QVF_STRING};
  if (IsWordStart(text[0])) {
    // The whole word is compared, so "order" isn't taken for OR.
    const std::u16string_view word = text.substr(0, WordLength(text));
    for (const Spelling& keyword : keywords) {
      if (IsEqualIgnoringCase(word, keyword.text)) return keyword;
    }
    return {word, QVF_IDENT};
  }
  for (const Spelling& sign : signs) {
    if (text.starts_with(sign.text)) return sign;
  }
  // An empty text tells NextToken to skip this character.
  return {text.substr(0, own_tokens.find(text[0]) == own_tokens.npos ? 0 : 1), text[0]};
}

}  // namespace

int QvfYaccClass::NextToken(QvfLexeme& lexeme) {
  while (!rest_.empty()) {
    // After a quote without an end, later quotes are passed over at once; otherwise each would be
    // searched to the end of the formula again.
    const auto [text, token] = has_open_text_ && rest_[0] == u'"' ? Spelling() : ReadToken(rest_);
    // At least one character goes, or the loop would stand still at one that begins no token.
    rest_.remove_prefix(std::max<std::size_t>(text.size(), 1));
    const std::size_t quotes = token == QVF_STRING;
    if (text.empty()) {
      has_open_text_ |= quotes > 0;
      continue;
    }
    // For "abc" with its quotes, 5 characters, this starts at 1 and takes 3. Backslashes inside
    // stay as they are written.
    lexeme = {text.data() + quotes, text.size() - 2 * quotes};
    return token;
  }
  return QVF_YYEOF;
}

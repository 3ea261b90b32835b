/*
 * Counts the operands since the last operator and uses that count to judge words which the plain
 * lexer can't read as proper numbers. NextToken keeps the counts and hands doubtful words to
 * MendWord, which splits off a leading number and settles whether the rest is an operator, a power
 * of ten or a unit. A mended number then stands in for the plain lexer's token and value until the
 * next call. BeginsNoise relies on the count of keywords that NextToken keeps, so the two must be
 * called in step.
 */
#include "pdf/syntax/reading/content_lexer.h"

#include <algorithm>
#include <optional>

#include "pdf/syntax/reading/content_operators.h"
#include "platform/text.h"

namespace {

// A word that begins with a number.
struct OddNumber {
  std::size_t length = 0;  // of the number itself; 0 for other words
  std::string_view rest;   // what is no part of any number
};

// "14Tf" gives length 2 and the rest "Tf", "6.1E-17" gives 3 and "E-17". Digits, points, commas
// and signs behind the number are dropped: "100-20" gives 3 and an empty rest, so it counts as
// 100.
OddNumber SplitNumber(std::string_view word) {
  constexpr std::string_view digits = "0123456789";
  const auto skip = [&](std::string_view characters, std::size_t start) {
    return std::min(word.find_first_not_of(characters, start), word.size());
  };
  const std::size_t first = skip("+-", 0);
  std::size_t end = skip(digits, first);
  if (end < word.size() && word[end] == '.') end = skip(digits, end + 1);
  if (word.substr(0, end).find_first_of(digits) == word.npos) return {};
  return {end, word.substr(skip("0123456789.,+-", end))};
}

std::optional<int> ReadPower(std::string_view text) {
  constexpr std::string_view marks = "eEdD";
  constexpr int most = 99;
  if (text.empty() || marks.find(text[0]) == text.npos) return std::nullopt;
  std::size_t used = 0;
  // The power must fill the rest: "E-17" gives -17, while "E" alone or "E5x" gives nothing.
  const int power = ReadInteger(text.substr(1), &used);
  return used > 0 && used + 1 == text.size() ? std::optional(std::clamp(power, -most, most))
                                             : std::nullopt;
}

bool IsPlain(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return c > ' ' && c < 127 && !qvIsAsciiDigit(c); });
}

// "pt" or "#IND00", and not "l6040", which comes from damaged data.
bool IsUnit(std::string_view text) {
  return text.starts_with('#') || IsPlain(text);
}

bool TakesOperands(std::string_view word, std::size_t count) {
  const std::optional<std::size_t> needed = qvCountOperands(word);
  return needed && (*needed == count || *needed == qvAnyOperands);
}

// "100-20" or "1.5.2".
bool HasStraySign(std::string_view number) {
  int points = 0;
  for (std::size_t i = 0; i < number.size(); ++i) {
    if (number[i] == '.' && ++points > 1) return true;
    if (i > 0 && (number[i] == '-' || number[i] == '+')) return true;
  }
  return false;
}

bool IsValue(std::string_view word) {
  return word.size() > 3 && (word == "true" || word == "false" || word == "null");
}

}  // namespace

PDFToken qvContentLexer::NextToken() {
  // Clearing waits for the token after an operator, and also forgets an array that was never
  // closed. "true", "false" and "null" are keywords too, but they don't end a row of operands.
  if ((token_ == PDFToken::Keyword && !IsValue(GetText())) || token_ == PDFToken::EndOfImage)
    operands_ = depth_ = 0;
  is_odd_ = false;
  token_ = qvPDFLexer::NextToken();
  switch (token_) {
    case PDFToken::ArrayStart:
    case PDFToken::DictionaryStart:
      if (depth_++ == 0) ++operands_;
      return token_;
    case PDFToken::ArrayEnd:
    case PDFToken::DictionaryEnd:
      --depth_;
      return token_;
    case PDFToken::Integer:
    case PDFToken::Real:
      if (HasStraySign(GetText())) MendWord();
      break;
    case PDFToken::Keyword:
      if (GetText()[0] <= '9') MendWord();
      break;
    default:
      break;
  }
  if (token_ == PDFToken::Keyword)
    ++operators_;
  else if (depth_ == 0)
    ++operands_;
  return token_;
}

void qvContentLexer::MendWord() {
  const auto [length, rest] = SplitNumber(GetText());
  if (length == 0) return;
  // Operators go before powers: after five operands "5d1" is 5 and the operator d1, which takes
  // six; otherwise it is 5 with the power 1, so 50.
  if (depth_ == 0 && TakesOperands(rest, operands_ + 1)) {
    TakeNumber(length, 0);
    // Steps back over the operator, so that the next call reads it as a token of its own.
    SetPos(GetPos() - std::ssize(rest));
  } else if (const std::optional<int> power = ReadPower(rest)) {
    TakeNumber(length, *power);
  } else if (rest.empty() || (IsUnit(rest) && IsNeededAsNumber())) {
    TakeNumber(length, 0);
  }
}

void qvContentLexer::TakeNumber(std::size_t length, int power) {
  qvPDFLexer plain(GetText().substr(0, length));
  plain.NextToken();
  std::int64_t digits = plain.GetInteger();
  int decimals = 0;
  plain.GetNumber().GetDecimal(digits, decimals);
  constexpr std::int64_t most_digits = 100'000'000'000'000'000;
  constexpr int most_decimals = 18;
  // 1.5E3 starts as 15 with one decimal and ends as 1500; 6.1E-17 becomes 61 with 18 decimals.
  // Smaller powers divide digits away, and the limit on digits keeps the product within 64 bits.
  for (; power > 0 && std::abs(digits) < most_digits; --power)
    decimals > 0 ? void(--decimals) : void(digits *= 10);
  for (; power < 0; ++power)
    decimals < most_decimals ? void(++decimals) : void(digits /= 10);
  token_ = decimals > 0 ? PDFToken::Real : PDFToken::Integer;
  odd_ = decimals > 0 ? qvVariant::Decimal(digits, decimals) : qvVariant::Integer(digits);
  is_odd_ = true;
}

// Does the next operator get what it needs if the last word and others like it are numbers?
bool qvContentLexer::IsNeededAsNumber() {
  if (depth_ > 0) return true;
  constexpr std::size_t most_operands = 6, enough_bytes = 256;
  qvPDFLexer ahead(Peek(enough_bytes));
  // In "10pt 20pt m" the word in question is operand one and "20pt" operand two; m takes two, so
  // "pt" is a unit.
  for (std::size_t count = operands_ + 1; count <= most_operands; ++count) {
    const PDFToken token = ahead.NextToken();
    if (token == PDFToken::Keyword && SplitNumber(ahead.GetText()).length == 0)
      return TakesOperands(ahead.GetText(), count);
    if (token == PDFToken::End) break;
  }
  return false;
}

bool qvContentLexer::BeginsNoise() {
  constexpr int most_in_a_row = 2;
  // The run goes on only if the keyword just before was unknown too. A second call at the same
  // word would break it.
  if (last_unknown_ + 1 != operators_) unknown_in_a_row_ = 0;
  last_unknown_ = operators_;
  // Plain words neither lengthen the run nor end it; the third other word makes the answer true.
  if (!IsPlain(GetText())) ++unknown_in_a_row_;
  if (unknown_in_a_row_ <= most_in_a_row) return false;
  unknown_in_a_row_ = 0;
  return true;
}

/*
 * Next hands out the file from front to back, and Take shortens rest_ by each piece, so nothing is
 * read twice. Line ends between tokens are dropped. Once rest_ is empty, every further call gives
 * End.
 */
#include "export/flow/rtf_import/reading/rtf_scanner.h"

#include <algorithm>

#include "platform/text.h"

namespace rtf_import {

namespace {

bool EndsText(char character) {
  return character == '\\' || character == '{' || character == '}' || character == '\r' ||
         character == '\n';
}

}  // namespace

std::string_view RtfScanner::Take(std::size_t count) {
  const std::string_view taken = rest_.substr(0, count);
  rest_.remove_prefix(taken.size());
  return taken;
}

RtfToken RtfScanner::Next() {
  using enum RtfToken::Kind;
  Take(rest_.find_first_not_of("\r\n"));
  if (rest_.empty()) return {End};
  if (rest_[0] == '{') return {Open, Take(1)};
  if (rest_[0] == '}') return {Close, Take(1)};
  if (rest_[0] == '\\') return ReadControl();
  return {Text,
          Take(static_cast<std::size_t>(std::ranges::find_if(rest_, EndsText) - rest_.begin()))};
}

RtfToken RtfScanner::ReadControl() {
  using enum RtfToken::Kind;
  Take(1);
  if (rest_.empty()) return {End};
  if (qvIsAsciiLetter(rest_[0])) return ReadWord();
  const std::string_view sign = Take(1);
  if (sign == "'") return ReadEscapedByte();
  if (sign == "\r" || sign == "\n") return {Word, "par"};
  return {EndsText(sign[0]) ? Text : Word, sign};
}

RtfToken RtfScanner::ReadWord() {
  const auto letters = std::ranges::find_if_not(rest_, qvIsAsciiLetter) - rest_.begin();
  RtfToken word{RtfToken::Kind::Word, Take(static_cast<std::size_t>(letters))};
  const std::size_t first_digit = rest_.starts_with('-') ? 1 : 0;
  const std::size_t end =
      std::min(rest_.find_first_not_of("0123456789", first_digit), rest_.size());
  // A "-" without digits stays in the text: in "\par-x" both numbers are 1.
  if (end > first_digit) word.value = ReadInteger(Take(end));
  if (rest_.starts_with(' ')) Take(1);
  if (word.text != "bin") return word;
  // A missing or negative count takes nothing, and one that is too large takes what is left.
  return {RtfToken::Kind::Binary,
          Take(static_cast<std::size_t>(std::max(word.value.value_or(0), 0)))};
}

RtfToken RtfScanner::ReadEscapedByte() {
  int value = 0;
  // "\'e9" gives 14 * 16 + 9 = 233. With fewer digits the value is made of those found, or 0.
  for (int digits = 0; digits < 2 && !rest_.empty() && HexDigitValue(rest_[0]) >= 0; ++digits)
    value = value * 16 + HexDigitValue(Take(1)[0]);
  escaped_ = static_cast<char>(value);
  return {RtfToken::Kind::Text, {&escaped_, 1}};
}

}  // namespace rtf_import

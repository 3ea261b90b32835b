/*
 * Converts between numbers and their text with to_chars and from_chars, which know no locale.
 * JSNumberFromText trims the text, takes off the sign and then tries hexadecimal, the words for
 * infinity and JSReadDecimal in turn; the sign is put back at the end. JSReadDecimal also serves
 * callers that read a number at the front of longer text, so it is JSNumberFromText that insists
 * on nothing being left over.
 */
#include "javascript/engine/values/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "javascript/engine/values/utf8.h"
#include "platform/text.h"

namespace {

// For text beyond the range of a double: is it too great, rather than too small?
bool IsHuge(std::string_view text) {
  const std::size_t exponent = text.find_first_of("eE");
  const std::string_view digits = text.substr(0, exponent);
  // The distance from the first digit that counts to the point gives the size without the
  // exponent. "1e400" has 1 - 0 = 1, and 1 + 400 is huge; "0.001e-400" has 1 - 4 = -3, and -3 -
  // 400 is not.
  const std::size_t first = digits.find_first_not_of("0.");
  const std::size_t point = std::min(digits.find('.'), digits.size());
  const std::int64_t magnitude =
      static_cast<std::int64_t>(point) - static_cast<std::int64_t>(first);
  if (exponent == text.npos) return magnitude > 0;
  text.remove_prefix(exponent + 1);
  const bool negative = text[0] == '-';
  if (negative || text[0] == '+') text.remove_prefix(1);
  std::int64_t power = 0;
  // The cap keeps an exponent of any length from overflowing the sum.
  for (const char digit : text)
    power = std::min<std::int64_t>(power * 10 + (digit - '0'), 1 << 30);
  return magnitude + (negative ? -power : power) > 0;
}

bool IsWhiteSpace(std::uint32_t code) {
  return (code >= 9 && code <= 13) || code == 32 || code == 0xA0 || code == 0x1680 ||
         code == 0x180E || (code >= 0x2000 && code <= 0x200A) || code == 0x2028 || code == 0x2029 ||
         code == 0x202F || code == 0x205F || code == 0x3000;
}

std::string_view TrimWhiteSpace(std::string_view text) {
  // Nearly all of it is blanks, which are quicker to find.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  // When nothing but blanks was there, npos + 1 is 0 and the text ends up empty.
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  while (!text.empty()) {
    const JSCharacter character = JSDecodeUTF8(text);
    if (!IsWhiteSpace(character.code)) break;
    text.remove_prefix(character.length);
  }
  while (!text.empty()) {
    std::size_t last = text.size() - 1;
    // Bytes of the form 10xxxxxx continue a character, so this steps back to where the last one
    // starts: from A0 to C2 for a no-break space.
    while (last > 0 && (text[last] & 0xC0) == 0x80)
      --last;
    if (!IsWhiteSpace(JSDecodeUTF8(text, last).code)) break;
    text = text.substr(0, last);
  }
  return text;
}

bool EqualsWord(std::string_view text, std::string_view lower_case_word) {
  // Setting bit 0x20 makes ASCII capitals small, which is why the word must come in lower case.
  return std::equal(text.begin(), text.end(), lower_case_word.begin(), lower_case_word.end(),
                    [](char a, char b) { return (a | 0x20) == b; });
}

double ReadHexadecimal(std::string_view text) {
  double value = 0;
  const char* end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, value, std::chars_format::hex);
  // A minus would be accepted by from_chars, so "0x-5" has to be refused here. The caller makes
  // sure that there is a first character.
  return result.ec == std::errc() && result.ptr == end && text[0] != '-' ? value : js_not_a_number;
}

}  // namespace

JSNumberToText::JSNumberToText(double number) {
  char* end = text_;
  if (number != number) {
    end = std::copy_n("NaN", 3, text_);
  } else if (std::isinf(number)) {
    end = number < 0 ? std::copy_n("-Infinity", 9, text_) : std::copy_n("Infinity", 8, text_);
  } else if (std::abs(number) < 9223372036854775808.0 &&
             static_cast<double>(static_cast<std::int64_t>(number)) == number) {
    end = std::to_chars(text_, std::end(text_), static_cast<std::int64_t>(number)).ptr;
  } else {
    end = std::to_chars(text_, std::end(text_), number, std::chars_format::general, 15).ptr;
  }
  length_ = static_cast<std::size_t>(end - text_);
}

JSNumberToText::JSNumberToText(std::uint32_t number) {
  length_ = static_cast<std::size_t>(std::to_chars(text_, std::end(text_), number).ptr - text_);
}

double JSReadDecimal(std::string_view& text) {
  // Signs, "inf" and "nan" would get past from_chars, so the first character is checked before.
  if (text.empty() || !(qvIsAsciiDigit(text[0]) || text[0] == '.')) return js_not_a_number;
  double value = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  if (result.ec == std::errc::invalid_argument) return js_not_a_number;
  const std::string_view read = text.substr(0, static_cast<std::size_t>(result.ptr - text.data()));
  // Out of range, from_chars leaves the value alone but still tells where the number ends, so the
  // text is cut as usual.
  if (result.ec == std::errc::result_out_of_range) value = IsHuge(read) ? js_infinity : 0.0;
  text.remove_prefix(read.size());
  return value;
}

double JSNumberFromText(std::string_view text) {
  text = TrimWhiteSpace(text);
  if (text.empty()) return 0;
  const bool negative = text[0] == '-';
  if (negative || text[0] == '+') text.remove_prefix(1);
  double value = js_not_a_number;
  // The sign is already off, so "-0x10" gives -16. A bare "0x" is too short for this branch: the
  // decimal reader takes the 0, and the x left over makes it NaN.
  if (text.size() > 2 && text[0] == '0' && (text[1] | 0x20) == 'x') {
    value = ReadHexadecimal(text.substr(2));
  } else if (EqualsWord(text, "infinity") || EqualsWord(text, "inf")) {
    value = js_infinity;
  } else {
    value = JSReadDecimal(text);
    if (!text.empty()) return js_not_a_number;
  }
  return negative ? -value : value;
}

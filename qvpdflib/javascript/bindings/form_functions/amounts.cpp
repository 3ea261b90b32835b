/*
 * Reads amounts out of text into strings of decimal digits, and shifts and rounds them there
 * without binary fractions. AFReadAmount consumes the text from the front: sign or bracket,
 * currency, digits with their marks, exponent. The Take helpers shorten the view they are given by
 * what they recognise, so the order of the calls matters. EndsInDecimals then judges from the
 * marks which digits are the fraction, and Shifted puts the point in its place.
 */
#include "javascript/bindings/form_functions/amounts.h"

#include <algorithm>
#include <span>
#include <vector>

#include "platform/text.h"

namespace {

constexpr std::string_view amount_digits = "0123456789";
constexpr std::string_view amount_marks = ".,";
constexpr std::size_t group_length = 3;

// Takes it off the text.
bool TakeAny(std::string_view& text, std::initializer_list<std::string_view> signs) {
  // Signs are compared as whole strings, so one of several bytes, such as "€", is taken off
  // entirely or not at all.
  const auto* const found =
      std::ranges::find_if(signs, [&](std::string_view sign) { return text.starts_with(sign); });
  if (found == signs.end()) return false;
  text.remove_prefix(found->size());
  return true;
}

bool TakeBlank(std::string_view& text) {
  return TakeAny(text, {" ", "\t", "\r", "\n", "\u00A0", "\u202F"});
}

std::string_view TakeDigits(std::string_view& text) {
  const std::string_view digits = text.substr(0, text.find_first_not_of(amount_digits));
  text.remove_prefix(digits.size());
  return digits;
}

// Swiss and French groups have signs that never mark decimals. Only three digits make a group.
bool TakeGroup(std::string_view& text, std::string& digits) {
  // Works on a copy, so that a failed group leaves its separator in the text. In "12 34" the rest
  // " 34" stays there, and AFReadAmount refuses it as a second number.
  std::string_view rest = text;
  if (!TakeAny(rest, {"'", "\u2019", " ", "\u00A0", "\u202F"})) return false;
  const std::string_view group = TakeDigits(rest);
  if (group.size() != group_length) return false;
  digits += group;
  text = rest;
  return true;
}

struct MarkedDigits {
  std::string marks;                // those between the parts
  std::vector<std::string> digits;  // one more than there are marks
};

MarkedDigits TakeMarkedDigits(std::string_view& text) {
  MarkedDigits taken{{}, {std::string(TakeDigits(text))}};
  // Groups can follow only one to three leading digits: "1 234 567" is joined to "1234567", but
  // "1234 567" is not.
  const bool may_be_group = !taken.digits[0].empty() && taken.digits[0].size() <= group_length;
  while (may_be_group && TakeGroup(text, taken.digits[0])) {
  }
  while (!text.empty() && amount_marks.find(text[0]) != amount_marks.npos) {
    taken.marks += text[0];
    text.remove_prefix(1);
    // Added even when no digits follow the mark, which keeps one part more than marks: "5," gives
    // "5" and an empty part.
    taken.digits.emplace_back(TakeDigits(text));
  }
  return taken;
}

// Whether the last mark is that of the decimals; nothing when the digits are no amount.
std::optional<bool> EndsInDecimals(const MarkedDigits& read, char decimal) {
  const std::string& marks = read.marks;
  const bool may_be_decimal = marks.size() == 1 && (marks[0] == '.' || decimal == ',');
  if (marks.empty() || may_be_decimal) return !marks.empty();
  // Counts the marks that would have to separate groups: all of them when the last equals the
  // first, otherwise all but the last. "1,234,567" has two, "1.234,50" has one and then a decimal
  // mark. "1.2.2020" fails because its parts aren't three digits long, and so is no amount.
  const std::size_t groups = marks.size() - (marks.back() == marks[0] ? 0 : 1);
  const bool are_alike = marks.find_first_not_of(marks[0]) >= groups;
  const auto is_group = [](const std::string& part) { return part.size() == group_length; };
  if (are_alike && !read.digits[0].empty() && read.digits[0].size() <= group_length &&
      std::ranges::all_of(std::span(read.digits).subspan(1, groups), is_group))
    return groups < marks.size();
  // A single comma that separates no proper group marks decimals after all: "1,5" is one and a
  // half even where points mark decimals.
  return marks.size() == 1 ? std::optional(true) : std::nullopt;
}

// Of a number that a script has written.
int TakeExponent(std::string_view& text) {
  constexpr int largest = 400;
  std::size_t used = 0;
  if (!text.starts_with('e') && !text.starts_with('E')) return 0;
  const int exponent = ReadInteger(text.substr(1), &used);
  // A blank behind the "e" makes it a word and not an exponent, and the text then stays as it is.
  // The limit on the result also bounds the zeros that Shifted has to write.
  const bool is_one = used > 0 && text[1] != ' ';
  text.remove_prefix(is_one ? used + 1 : 0);
  return is_one ? std::clamp(exponent, -largest, largest) : 0;
}

void RoundAt(AFAmount& amount, std::size_t decimals) {
  if (amount.fraction.size() <= decimals) return;
  const bool rounds_up = amount.fraction[decimals] >= '5';
  amount.fraction.resize(decimals);
  if (!rounds_up) return;
  // The extra zero in front takes the carry and stops the loop below. 9.99 to one decimal gives
  // "099", then "100", which is split into "10" and "0". Without a carry that far, the zero is
  // dropped again. The sign isn't looked at, so halves go away from zero.
  std::string digits = '0' + amount.whole + amount.fraction;
  std::size_t last = digits.size() - 1;
  for (; digits[last] == '9'; --last)
    digits[last] = '0';
  ++digits[last];
  const std::size_t point = digits.size() - decimals;
  const std::size_t first = digits[0] == '0' ? 1 : 0;
  amount.whole = digits.substr(first, point - first);
  amount.fraction = digits.substr(point);
}

// "EUR 5"
void TakeCurrency(std::string_view& text) {
  constexpr std::size_t code_length = 3;
  if (TakeAny(text, {"$", "€", "£", "¥"})) return;
  const std::string_view code = text.substr(0, code_length);
  if (code.size() == code_length &&
      std::ranges::all_of(code, [](char one) { return one >= 'A' && one <= 'Z'; }))
    text.remove_prefix(code_length);
}

}  // namespace

bool AFAmount::IsZero() const {
  return (whole + fraction).find_first_not_of('0') == std::string::npos;
}

double AFAmount::ToNumber() const {
  return ReadNumber((is_negative ? "-" : "") + whole + '.' + fraction);
}

// The whole part must not be empty. For a negative shift, zeros go in front and the point keeps
// its index: 5 by -2 turns "005" into 0.05. For a positive one they go behind and the point moves
// along: 1.5 by 2 gives 150.0.
AFAmount AFAmount::Shifted(int places) const {
  const auto count = static_cast<std::size_t>(std::abs(places));
  std::string digits = whole + fraction;
  std::size_t point = whole.size();
  if (places < 0) {
    digits.insert(0, count, '0');
  } else {
    digits.append(count, '0');
    point += count;
  }
  // Strips leading zeros but leaves one digit before the point. The minimum also covers digits
  // that are all zeros, where the search finds nothing.
  const std::size_t first = std::min(digits.find_first_not_of('0'), point - 1);
  return {is_negative, digits.substr(first, point - first), digits.substr(point)};
}

AFAmount AFAmount::Rounded(std::size_t decimals) const {
  // What a calculation leaves beyond these digits is noise: 1.0049999999999999 is 1.005.
  constexpr std::size_t certain_digits = 15;
  AFAmount rounded = *this;
  // Zeros directly behind the point of a number below one are no significant digits, so they are
  // added to the places kept. The test for "0" relies on a whole part without leading zeros, as
  // Shifted leaves it.
  const std::size_t zeros =
      whole == "0" ? std::min(fraction.find_first_not_of('0'), fraction.size()) : 0;
  const std::size_t figures = whole == "0" ? 0 : whole.size();
  // Guards the unsigned subtraction. 1.0049999999999999 is first rounded to 14 decimals, which
  // gives 1.005, and then to two, which gives 1.01. The maximum keeps this first step from cutting
  // more than was asked for.
  if (figures < certain_digits)
    RoundAt(rounded, std::max(decimals, zeros + certain_digits - figures));
  RoundAt(rounded, decimals);
  rounded.fraction.resize(decimals, '0');
  return rounded;
}

std::optional<AFAmount> AFReadAmount(std::string_view text, char decimal) {
  const auto take_blanks = [&] {
    while (TakeBlank(text)) {
    }
  };
  take_blanks();
  const bool is_in_brackets = text.starts_with('(') && text.ends_with(')');
  bool is_negative = is_in_brackets || text.starts_with('-');
  // Takes off one character, be it the sign or the opening bracket. The closing bracket stays and
  // is passed over as trailing text.
  if (is_negative || text.starts_with('+')) text.remove_prefix(1);
  TakeCurrency(text);
  take_blanks();
  // The minus may also stand behind the currency, as in "$-5".
  if (!is_negative) is_negative = TakeAny(text, {"-"});

  const MarkedDigits read = TakeMarkedDigits(text);
  const std::optional<bool> has_decimals = EndsInDecimals(read, decimal);
  // One side of the mark may be empty, as in ".5" or "5,", but not both.
  if (!has_decimals || (read.digits[0].empty() && read.digits.back().empty())) return std::nullopt;
  // Must come before the search for further digits, which would take those of "1e-7" for a second
  // number.
  const int exponent = TakeExponent(text);
  // A date or a range is no amount.
  if (text.starts_with('/') || text.starts_with(':')) return std::nullopt;
  if (text.find_first_of(amount_digits) != text.npos) return std::nullopt;
  // "5-" is below zero, "5,-" has no cents.
  if (text.starts_with('-') && (read.marks.empty() || !read.digits.back().empty()))
    is_negative = true;

  // Digits are appended behind this "0", so ".5" has a whole part too. "1.234,50" becomes "01234"
  // and "50", and Shifted removes the surplus zero, which is why it is called even for an exponent
  // of 0.
  AFAmount amount{is_negative, "0"};
  for (std::size_t i = 0; i < read.digits.size(); ++i)
    (*has_decimals && i + 1 == read.digits.size() ? amount.fraction : amount.whole) +=
        read.digits[i];
  return amount.Shifted(exponent);
}

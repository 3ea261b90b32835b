/*
 * Reads numbers as people write them, with currency, sign, group marks and either decimal mark,
 * and judges whether pieces of text are numbers. qvReadWrittenNumber does the main work: it sorts
 * out dates, cuts the text at its first and last digit, explains the signs outside and then splits
 * the digits inside into whole part and decimals. Each step takes away what it understands, and
 * anything left over makes the reading fail. The functions for neighbouring pieces and table cells
 * build on that reading. Nothing is kept between calls.
 */
#include "core/text/written_number.h"

#include <algorithm>
#include <array>

#include "platform/text.h"

namespace {

using NumberKind = qvWrittenNumber::Kind;
using NumberSense = qvWrittenNumber::Sense;
using DigitGroups = qvWrittenNumber::Groups;

constexpr std::size_t length_of_group = 3;
constexpr std::u16string_view decimal_digits = u"0123456789";
constexpr std::u16string_view dashes = u"-\u2010\u2011\u2012\u2013\u2014\u2015\u2212";
// Fewer than the dashes above: an em dash may fill an empty table cell, but before digits it makes
// no negative number.
constexpr std::u16string_view minus_signs = u"-\u2013\u2212";

// Compared whole, with case, and after blanks are removed, so "US $" matches "US$" but "eur"
// matches nothing.
constexpr std::u16string_view currencies[] = {
    u"EUR", u"USD", u"GBP", u"CHF", u"JPY", u"CNY", u"INR", u"CAD",     u"AUD",
    u"NZD", u"SEK", u"NOK", u"DKK", u"PLN", u"CZK", u"HUF", u"RON",     u"BGN",
    u"TRY", u"RUB", u"UAH", u"ILS", u"AED", u"SAR", u"ZAR", u"BRL",     u"MXN",
    u"SGD", u"HKD", u"KRW", u"THB", u"MYR", u"IDR", u"PHP", u"VND",     u"TWD",
    u"US$", u"R$",  u"Fr.", u"Rs",  u"Rs.", u"kr",  u"kr.", u"z\u0142", u"K\u010D"};

bool IsAmong(char16_t character, std::u16string_view characters) {
  return characters.find(character) != characters.npos;
}

bool IsApostrophe(char16_t character) {
  return character == u'\'' || character == u'\u2019';
}

std::u16string WithoutBlanks(std::u16string text) {
  std::erase_if(text, IsSpace);
  return text;
}

// ---- SignsOfNumber beside the digits ----

using SignsOfNumber = qvWrittenNumber::Signs;

// Removes one mark at most. The second minus of "--5" stays behind, and KindOf then refuses the
// text.
bool Take(std::u16string& from, std::u16string_view marks) {
  const std::size_t place = from.find_first_of(marks);
  if (place != from.npos) from.erase(place, 1);
  return place != from.npos;
}

// Takes the marks away that say so.
NumberSense TakeSense(SignsOfNumber& signs) {
  auto& [before, after] = signs;
  if (Take(before, minus_signs)) return NumberSense::Negative;
  if (Take(after, minus_signs)) return NumberSense::NegativeInBooks;
  if (Take(before, u"+")) return NumberSense::WithPlus;
  // Parentheses count only as a pair. A single one isn't taken, so KindOf meets it and refuses the
  // number.
  if (before.find(u'(') == before.npos || after.find(u')') == after.npos)
    return NumberSense::Positive;
  Take(before, u"(");
  Take(after, u")");
  return NumberSense::NegativeInBooks;
}

// In "5,-" the dash stands for the cents.
std::u16string TakeDashForCents(std::u16string& after) {
  constexpr std::u16string_view dashes_for_cents = u"-\u2013\u2014";
  const bool has_one =
      after.size() >= 2 && IsAmong(after[0], u".,") && IsAmong(after[1], dashes_for_cents);
  // Runs over all dashes in a row, so ",--" is taken whole; from ",- EUR" it takes ",-" and leaves
  // " EUR". Without such a dash the end is 0 and nothing is taken.
  const std::size_t end = has_one ? after.find_first_not_of(dashes_for_cents, 1) : 0;
  const std::u16string dash = after.substr(0, end);
  after.erase(0, end);
  return dash;
}

// Expects the signs from both sides joined, without blanks and sense marks. "$5$" thus arrives as
// "$$" and is refused.
std::optional<NumberKind> KindOf(const std::u16string& signs) {
  if (signs.empty()) return NumberKind::Plain;
  if (signs == u"%") return NumberKind::Percentage;
  const bool is_currency = (signs.size() == 1 && qvIsCurrencySign(signs[0])) ||
                           std::ranges::find(currencies, signs) != std::end(currencies);
  return is_currency ? std::optional(NumberKind::Amount) : std::nullopt;
}

// ---- Digits ----

// The last mark, unless it may part groups as well: "1.234" has a thousand.
char16_t FindSeparator(std::u16string_view number) {
  const std::size_t last = number.find_last_of(u".,");
  if (last == number.npos) return u'.';
  const char16_t mark = number[last], other = mark == u'.' ? u',' : u'.';
  // A mark that occurs twice can only part groups: "1.234.567" has the comma for its decimals,
  // though none is there.
  if (number.find(mark) != last) return other;
  const std::size_t begin = number.find_first_of(u" .,'\u2019\u00A0\u2009\u202F");
  // Doubtful only if the mark is the first of any kind, with one to three digits before it and
  // exactly three behind. "1,234.567", "1234.567" and "0.125" therefore keep their last mark as
  // the decimal one.
  const bool may_be_group = number.size() - last - 1 == length_of_group && begin == last &&
                            last > 0 && last <= length_of_group && number[0] != u'0';
  return may_be_group ? other : mark;
}

// Nothing when it is no whole number.
std::optional<DigitGroups> TakeGroups(std::u16string_view whole, char16_t separator,
                                      std::u16string& digits) {
  const std::size_t start = std::min(whole.find_first_not_of(decimal_digits), whole.size());
  digits = whole.substr(0, start);
  // Also the way out for an empty whole part, as in ".5"; digits is then empty too.
  if (start == whole.size()) return DigitGroups::None;
  const char16_t mark = whole[start];
  if (mark != (separator == u'.' ? u',' : u'.') && !IsApostrophe(mark) && !IsSpace(mark))
    return std::nullopt;
  // "0,125" is a fraction of another country, and "2010 123" two numbers.
  if (start == 0 || start > length_of_group || whole[0] == u'0') return std::nullopt;

  DigitGroups groups = DigitGroups::Thousands;
  for (std::size_t at = start; at < whole.size();) {
    const std::u16string_view rest = whole.substr(at + 1);
    const std::size_t length = std::min(rest.find_first_not_of(decimal_digits), rest.size());
    const bool is_last = length == rest.size();
    if (whole[at] != mark) return std::nullopt;
    // In "12,34,567" the pair 34 switches to Indian groups. From then on three digits may stand
    // only in the last group, here 567. A pair at the end, as in "12,34", is refused below.
    if (length == 2 && start <= 2 && mark == u',' && !is_last)
      groups = DigitGroups::Indian;
    else if (length != length_of_group || (groups == DigitGroups::Indian && !is_last))
      return std::nullopt;
    digits += rest.substr(0, length);
    at += length + 1;
  }
  return groups;
}

// ---- Dates ----

bool IsDay(int number) {
  return number >= 1 && number <= 31;
}

// The first character is looked at only for four digits, where it must be 1 or 2: "3012" is no
// year.
bool IsYear(std::u16string_view digits) {
  return digits.size() == 2 || (digits.size() == 4 && IsAmong(digits[0], u"12"));
}

// Days, months and years between signs, or with the month as a word.
bool IsDate(std::u16string_view text) {
  struct Part {
    std::u16string_view text;
    char16_t behind;
  };
  std::array<Part, 3> parts;
  std::size_t count = 0;
  while (!text.empty()) {
    const bool is_word = !qvIsAsciiDigit(text[0]);
    // A word ends at the first character without upper and lower case, a number at the first that
    // is no digit. A part that would begin with another sign has length 0 and ends the attempt.
    const auto end = std::ranges::find_if(
        text, [=](char16_t c) { return is_word ? ToUpper(c) == ToLower(c) : !qvIsAsciiDigit(c); });
    const auto length = static_cast<std::size_t>(end - text.begin());
    if (length == 0 || count == parts.size()) return false;
    parts[count++] = {text.substr(0, length), length < text.size() ? text[length] : char16_t()};
    text.remove_prefix(std::min(length + 1, text.size()));
    while (!text.empty() && IsSpace(text[0]))
      text.remove_prefix(1);
  }
  // The third part must close the text, so "12.03.2024." is no date.
  if (count != parts.size() || parts[2].behind != 0) return false;
  const auto& [first, second, third] = parts;
  const auto is_number = [](const Part& part) { return qvIsAsciiDigit(part.text[0]); };
  const auto small = [&](const Part& part) {
    // Words and longer numbers become 0, which IsDay refuses.
    return is_number(part) && part.text.size() <= 2 ? ReadInteger(part.text) : 0;
  };
  constexpr std::size_t shortest_month = 3;
  if (is_number(first) != is_number(second)) {
    const Part &month = is_number(first) ? second : first, &day = is_number(first) ? first : second;
    // Any word of three letters or more passes as the month; beside it the year needs all four
    // digits.
    return month.text.size() >= shortest_month && IsDay(small(day)) && is_number(third) &&
           third.text.size() == 4 && IsYear(third.text);
  }
  constexpr int months = 12;
  if (!is_number(first) || !is_number(third) || first.behind != second.behind ||
      !IsAmong(first.behind, u"./-"))
    return false;
  const bool is_year_first = first.text.size() == 4;
  const int a = small(is_year_first ? third : first), b = small(second);
  // Day and month may come in either order, so one of them must be 12 or less: "03/25/2024"
  // passes, "13.14.2024" doesn't.
  return IsDay(a) && IsDay(b) && std::min(a, b) <= months &&
         IsYear((is_year_first ? first : third).text);
}

}  // namespace

double qvWrittenNumber::GetValue() const {
  // The zeros at both ends keep the text readable when a part is empty: ".5" becomes "0.50". The
  // sense and a percent sign don't enter the value.
  return ReadNumber(u'0' + whole + u'.' + decimals + u'0');
}

std::optional<qvWrittenNumber> qvReadWrittenNumber(std::u16string_view text, char16_t separator) {
  constexpr std::size_t longest = 30;
  std::size_t start = text.find_first_of(decimal_digits);
  if (start == text.npos || text.size() > longest) return std::nullopt;
  // Must come before the signs and groups are read, which would refuse a month's name or the two
  // digits between the points of "12.03.2024". For a date only the kind is set.
  if (IsDate(text)) return qvWrittenNumber{.kind = NumberKind::Date};
  // Keeps the leading mark of ".5" with the digits; left outside, it would be refused as an
  // unknown sign.
  if (start > 0 && IsAmong(text[start - 1], separator ? std::u16string_view(&separator, 1) : u".,"))
    --start;
  const std::size_t end = text.find_last_of(decimal_digits) + 1;
  qvWrittenNumber number;
  number.seen = {std::u16string(text.substr(0, start)), std::u16string(text.substr(end))};
  number.money = number.seen;
  // Has to run before TakeSense, which would take the dash of "5,-" for a minus behind the number.
  const std::u16string dash = TakeDashForCents(number.money.after);
  number.sense = TakeSense(number.money);
  const std::optional<NumberKind> kind =
      KindOf(WithoutBlanks(number.money.before + number.money.after));
  if (!kind || (!dash.empty() && *kind == NumberKind::Percentage)) return std::nullopt;
  number.kind = dash.empty() ? *kind : NumberKind::Amount;
  // The dash goes back in front of what followed it, so money.after lacks only the marks of the
  // sense.
  number.money.after.insert(0, dash);

  text = text.substr(start, end - start);
  // "+1 555 123" is somebody's telephone.
  if (number.sense == NumberSense::WithPlus && std::ranges::any_of(text, IsSpace))
    return std::nullopt;
  // Only the stretch between first and last digit is searched, so the point of "Rs. 5" has no say.
  // A separator given by the caller is used as it is.
  if (!separator) separator = FindSeparator(text);
  const std::u16string_view whole = text.substr(0, text.find(separator));
  // Without a separator the whole part fills the text, and one place further would lie outside it,
  // where substr throws.
  number.decimals = text.substr(std::min(whole.size() + 1, text.size()));
  const std::optional<DigitGroups> groups = TakeGroups(whole, separator, number.whole);
  if (!groups || !std::ranges::all_of(number.decimals, qvIsAsciiDigit)) return std::nullopt;
  number.groups = *groups;
  return number;
}

bool qvIsCurrencySign(char16_t c) {
  return IsAmong(c, u"$\u00A2\u00A3\u00A5\uFF04\uFFE0\uFFE1\uFFE5") || (c >= 0x20A0 && c < 0x20D0);
}

// Looks at single characters, not their order, and an empty text passes; callers that need a digit
// check for it themselves.
bool qvIsPieceOfNumber(std::u16string_view text) {
  constexpr std::u16string_view signs = u",.'\u2019()%";
  return std::ranges::all_of(text, [=](char16_t c) {
    return qvIsAsciiDigit(c) || IsAmong(c, signs) || IsAmong(c, dashes) || IsSpace(c) ||
           qvIsCurrencySign(c);
  });
}

qvNumberPair qvCompareNumbers(std::u16string_view before, std::u16string_view behind) {
  using enum qvNumberPair;
  constexpr std::u16string_view marks = u".,";
  if (before.empty() || behind.empty() || IsAmong(before.back(), marks) ||
      IsAmong(behind.back(), marks) || IsAmong(behind.front(), u".,("))
    return MayBeOne;
  const std::u16string both = std::u16string(before) + u' ' + std::u16string(behind);
  // They may also be the last groups of a larger one, like "000 000".
  if (qvReadWrittenNumber(both) || qvReadWrittenNumber(u"1 " + both)) return MayBeOne;
  const bool are_written_so = both.find_first_of(u".,%") != both.npos &&
                              qvReadWrittenNumber(before) && qvReadWrittenNumber(behind);
  // "1.5" and "2.5" don't read as one but each reads alone, so they are two. "12" and "45" have no
  // mark to show that and end as WholeNumbers.
  return are_written_so ? Two : WholeNumbers;
}

bool qvIsNumberInTable(std::u16string_view text) {
  if (text.empty()) return false;
  // A cell of nothing but dashes counts as a number.
  if (text.find_first_not_of(dashes) == text.npos || qvReadWrittenNumber(text)) return true;
  std::u16string signs(text);
  std::erase_if(signs, [](char16_t c) { return IsAmong(c, u":/*+\u00B1#<>\u2020\u2021"); });
  // Times, fractions and footnote marks come through here: "12:30" is checked as "1230". The
  // search for a digit keeps out cells such as "()" or "%".
  return text.find_first_of(decimal_digits) != text.npos && qvIsPieceOfNumber(signs);
}

#include "export/flow/excel/cell_number.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::size_t group_length = 3;

// Nothing when it is no whole number.
std::optional<std::u16string> DigitsOf(std::u16string_view whole, char16_t separator) {
  const auto first = std::ranges::find_if_not(whole, qvIsAsciiDigit);
  if (first == whole.end()) return std::u16string(whole);
  const auto start = static_cast<std::size_t>(first - whole.begin());
  if (*first != u' ' && *first != (separator == u'.' ? u',' : u'.')) return std::nullopt;
  // "0,125" is a fraction of another country, and "2010 123" two numbers.
  if (start == 0 || start > group_length || whole[0] == u'0') return std::nullopt;

  std::u16string digits(whole.substr(0, start));
  for (std::size_t at = start; at < whole.size(); at += group_length + 1) {
    const std::u16string_view group = whole.substr(at + 1, group_length);
    if (whole[at] != *first || std::ranges::count_if(group, qvIsAsciiDigit) != group_length)
      return std::nullopt;
    digits += group;
  }
  return digits;
}

}  // namespace

std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator) {
  constexpr std::size_t longest = 30, most_significant = 15, most_shown_in_general = 11;
  const bool is_negative = text.starts_with(u'-');
  text.remove_prefix(is_negative);
  if (text.empty() || text.size() > longest || !qvIsAsciiDigit(text.back())) return std::nullopt;
  const std::u16string_view whole = text.substr(0, text.find(separator));
  const std::u16string decimals(text.substr(std::min(whole.size() + 1, text.size())));
  const std::optional<std::u16string> digits = DigitsOf(whole, separator);
  if (!digits || !std::ranges::all_of(decimals, qvIsAsciiDigit)) return std::nullopt;
  const std::u16string all = *digits + decimals;
  if (all.size() - std::min(all.find_first_not_of(u'0'), all.size()) > most_significant)
    return std::nullopt;

  std::u16string format;
  if (digits->size() < whole.size()) {
    format = u"#,##0";
  } else if (digits->starts_with(u'0')) {
    format.assign(digits->size(), u'0');
  } else if (!decimals.empty() || digits->size() > most_shown_in_general) {
    format = digits->empty() ? u"#" : u"0";
  }
  if (!decimals.empty()) format.append(1, u'.').append(decimals.size(), u'0');
  const double value = ReadNumber(u'0' + *digits + u'.' + decimals + u'0');
  return qvCellNumber{is_negative ? -value : value, !decimals.empty(), std::move(format)};
}

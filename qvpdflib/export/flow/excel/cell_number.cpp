#include "export/flow/excel/cell_number.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::size_t group_length = 3;
constexpr std::u16string_view all_digits = u"0123456789";

bool IsBlank(char16_t character) {
  return character == u' ' || character == u'\u00A0' || character == u'\u2009' ||
         character == u'\u202F';
}

// Nothing when it is no whole number.
std::optional<std::u16string> DigitsOf(std::u16string_view whole, char16_t separator) {
  const auto first = std::ranges::find_if_not(whole, qvIsAsciiDigit);
  if (first == whole.end()) return std::u16string(whole);
  const auto start = static_cast<std::size_t>(first - whole.begin());
  const bool parts_groups =
      *first == (separator == u'.' ? u',' : u'.') || *first == u'\'' || IsBlank(*first);
  if (!parts_groups) return std::nullopt;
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

// What stands before and behind the digits of an amount.
struct Signs {
  std::u16string before;
  std::u16string after;

  std::u16string AroundFormat(const std::u16string& format) const {
    const auto quoted = [](const std::u16string& sign) {
      return sign.empty() ? sign : u'"' + sign + u'"';
    };
    return quoted(before) + format + quoted(after);
  }

  bool IsCurrency() const {
    constexpr std::u16string_view known[] = {u"",    u"$",   u"\u20AC", u"\u00A3", u"\u00A5",
                                             u"EUR", u"USD", u"GBP",    u"CHF"};
    std::u16string sign = before + after;
    std::erase_if(sign, IsBlank);
    return std::ranges::find(known, sign) != std::end(known);
  }
};

enum class Sense {
  Positive,
  WithPlus,
  Negative,
  NegativeInBooks,  // "(5)" and "5-"
};

// Takes the marks of a negative amount away.
Sense TakeSense(Signs& signs) {
  constexpr std::u16string_view minus = u"-\u2212";
  const auto take = [](std::u16string& from, std::u16string_view marks) {
    const std::size_t place = from.find_first_of(marks);
    if (place != from.npos) from.erase(place, 1);
    return place != from.npos;
  };
  if (take(signs.before, minus)) return Sense::Negative;
  if (take(signs.after, minus)) return Sense::NegativeInBooks;
  if (take(signs.before, u"+")) return Sense::WithPlus;
  const bool is_in_parentheses =
      signs.before.find(u'(') != signs.before.npos && signs.after.find(u')') != signs.after.npos;
  if (!is_in_parentheses) return Sense::Positive;
  take(signs.before, u"(");
  take(signs.after, u")");
  return Sense::NegativeInBooks;
}

}  // namespace

std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator) {
  constexpr std::size_t longest = 30, most_significant = 15, most_shown_in_general = 11;
  std::size_t start = text.find_first_of(all_digits);
  if (start == text.npos || text.size() > longest) return std::nullopt;
  if (start > 0 && text[start - 1] == separator) --start;
  const std::size_t end = text.find_last_of(all_digits) + 1;
  const Signs seen{std::u16string(text.substr(0, start)), std::u16string(text.substr(end))};
  Signs signs = seen;
  const Sense sense = TakeSense(signs);
  if (!signs.IsCurrency()) return std::nullopt;

  text = text.substr(start, end - start);
  // "+1 555 123" is somebody's telephone.
  if (sense == Sense::WithPlus && std::ranges::any_of(text, IsBlank)) return std::nullopt;
  const std::u16string_view whole = text.substr(0, text.find(separator));
  const std::u16string decimals(text.substr(std::min(whole.size() + 1, text.size())));
  const std::optional<std::u16string> digits = DigitsOf(whole, separator);
  if (!digits || !std::ranges::all_of(decimals, qvIsAsciiDigit)) return std::nullopt;
  const std::u16string all = *digits + decimals;
  if (all.size() - std::min(all.find_first_not_of(u'0'), all.size()) > most_significant)
    return std::nullopt;
  // More decimals than money has are those of an error, as "0.125 (0.013)".
  constexpr std::size_t cents = 2;
  if (sense == Sense::NegativeInBooks && decimals.size() > cents) return std::nullopt;

  std::u16string format;
  if (digits->size() < whole.size()) {
    format = u"#,##0";
  } else if (digits->starts_with(u'0')) {
    format.assign(digits->size(), u'0');
  } else if (!decimals.empty() || digits->size() > most_shown_in_general) {
    format = digits->empty() ? u"#" : u"0";
  }
  if (!decimals.empty()) format.append(1, u'.').append(decimals.size(), u'0');
  if (!seen.after.empty() || (!seen.before.empty() && seen.before != u"-")) {
    if (format.empty()) format = u"0";
    const std::u16string shown = signs.AroundFormat(format);
    format = sense == Sense::Positive   ? shown
             : sense == Sense::WithPlus ? seen.AroundFormat(format) + u";-" + shown + u';' + shown
                                        : shown + u';' + seen.AroundFormat(format);
  }
  const double value = ReadNumber(u'0' + *digits + u'.' + decimals + u'0');
  const bool is_negative = sense != Sense::Positive && sense != Sense::WithPlus;
  return qvCellNumber{.value = is_negative ? -value : value,
                      .has_decimals = !decimals.empty(),
                      .may_be_note = sense == Sense::NegativeInBooks &&
                                     digits->size() == whole.size() && decimals.size() < cents,
                      .format = std::move(format)};
}

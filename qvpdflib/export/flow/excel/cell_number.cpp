#include "export/flow/excel/cell_number.h"

#include "core/text/written_number.h"

namespace {

using Sense = qvWrittenNumber::Sense;

std::u16string GetDigitFormat(const qvWrittenNumber& number) {
  constexpr std::size_t most_shown_in_general = 11;
  std::u16string format;
  if (number.groups != qvWrittenNumber::Groups::None) {
    format = u"#,##0";
  } else if (number.whole.starts_with(u'0')) {
    format.assign(number.whole.size(), u'0');
  } else if (!number.decimals.empty() || number.whole.size() > most_shown_in_general) {
    format = number.whole.empty() ? u"#" : u"0";
  }
  if (!number.decimals.empty()) format.append(1, u'.').append(number.decimals.size(), u'0');
  return format;
}

// The general format shows a minus by itself.
std::u16string GetFormat(const qvWrittenNumber& number) {
  const std::u16string digits = GetDigitFormat(number);
  const auto& [before, after] = number.seen;
  if (after.empty() && (before.empty() || before == u"-")) return digits;
  const auto with = [&](const qvWrittenNumber::Signs& signs) {
    const auto quoted = [](const std::u16string& sign) {
      return sign.empty() ? sign : u'"' + sign + u'"';
    };
    return quoted(signs.before) + (digits.empty() ? u"0" : digits) + quoted(signs.after);
  };
  const std::u16string seen = with(number.seen), positive = with(number.money);
  return number.sense == Sense::Positive   ? seen
         : number.sense == Sense::WithPlus ? seen + u";-" + positive + u';' + positive
                                           : positive + u';' + seen;
}

}  // namespace

std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator) {
  constexpr std::size_t most_significant = 15, cents = 2;
  const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(text, separator);
  if (!number || number->kind == qvWrittenNumber::Kind::Date ||
      number->kind == qvWrittenNumber::Kind::Percentage ||
      number->groups == qvWrittenNumber::Groups::Indian)
    return std::nullopt;
  const std::u16string all = number->whole + number->decimals;
  if (all.size() - std::min(all.find_first_not_of(u'0'), all.size()) > most_significant)
    return std::nullopt;
  // More decimals than money has are those of an error, as "0.125 (0.013)".
  const bool is_in_books = number->sense == Sense::NegativeInBooks;
  if (is_in_books && number->decimals.size() > cents) return std::nullopt;
  const double value = number->GetValue();
  return qvCellNumber{.value = number->IsNegative() ? -value : value,
                      .has_decimals = !number->decimals.empty(),
                      .may_be_note = is_in_books &&
                                     number->groups == qvWrittenNumber::Groups::None &&
                                     number->decimals.size() < cents,
                      .format = GetFormat(*number)};
}

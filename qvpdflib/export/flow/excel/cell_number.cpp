/*
 * Reads a cell's text as a number and builds the format that shows it as it was written.
 * qvReadCellNumber first refuses what a number would show wrongly, then takes the value and has
 * GetFormat join the digits with the signs around them. An empty format stands for the general
 * one. qvMayNumberSection works apart from this and only looks at the shape of a text.
 */
#include "export/flow/excel/cell_number.h"

#include <algorithm>

#include "core/text/written_number.h"
#include "platform/text.h"

namespace {

using Sense = qvWrittenNumber::Sense;

// "007" gives "000", "12.50" gives "0.00" and ".5" gives "#.0". A plain whole number of up to 11
// digits gives an empty format; a longer one gets "0", as the general format would turn to an
// exponent.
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

std::u16string WithSigns(const std::u16string& digits, const qvWrittenNumber::Signs& signs) {
  const auto quoted = [](const std::u16string& sign) {
    // Unquoted, it shows hundredths.
    const std::size_t percent = std::min(sign.find(u'%'), sign.size());
    std::u16string format;
    // The sign " %" is cut before the percent: the blank is quoted and the percent stays bare. An
    // empty sign adds nothing.
    for (const std::u16string& part : {sign.substr(0, percent), sign.substr(percent)}) {
      const bool is_percent = part.starts_with(u'%');
      if (is_percent) format += u'%';
      if (part.size() > is_percent) format += u'"' + part.substr(is_percent) + u'"';
    }
    return format;
  };
  // Signs need a digit to stand beside, so an empty general format becomes "0" here.
  return quoted(signs.before) + (digits.empty() ? u"0" : digits) + quoted(signs.after);
}

// Formats know groups of three digits only, so the commas of the others are signs, which each size
// has at other places. `digits` has groups of three.
std::u16string GetIndianFormat(const qvWrittenNumber& number, const std::u16string& digits) {
  const std::u16string last_group = digits.substr(digits.find(u"##0"));
  const auto with_pairs = [&](std::size_t count) {
    std::u16string format;
    while (count-- > 0)
      format += u"##\\,";
    return format + last_group;
  };
  if (!number.IsNegative()) {
    // Escaped commas show even where no digit precedes them, so each size needs a section of its
    // own: 1234567 takes two pairs as 12,34,567, while 12345 takes the usual groups.
    return u"[>=10000000]" + WithSigns(with_pairs(3), number.seen) + u";[>=100000]" +
           WithSigns(with_pairs(2), number.seen) + u';' + WithSigns(digits, number.seen);
  }
  // Readers differ in the sign that a negative number has below a condition.
  constexpr std::size_t last_digits = 3;
  // Seven digits make (7 - 3 + 1) / 2 = 2 pairs, and so do six. The commas fit negative numbers of
  // this length.
  const std::size_t pairs = (number.whole.size() - last_digits + 1) / 2;
  return WithSigns(digits, number.money) + u';' + WithSigns(with_pairs(pairs), number.seen);
}

// The general format shows a minus by itself.
std::u16string GetFormat(const qvWrittenNumber& number) {
  const std::u16string digits = GetDigitFormat(number);
  const auto& [before, after] = number.seen;
  if (number.groups == qvWrittenNumber::Groups::Indian) return GetIndianFormat(number, digits);
  if (after.empty() && (before.empty() || before == u"-")) return digits;
  const std::u16string seen = WithSigns(digits, number.seen);
  const std::u16string positive = WithSigns(digits, number.money);
  // The sections are for positive, negative and zero values. For a negative 5.00 seen in brackets,
  // without a money sign, the result is 0.00;"("0.00")", so a positive value typed later shows
  // none.
  return number.sense == Sense::Positive   ? seen
         : number.sense == Sense::WithPlus ? seen + u";-" + positive + u';' + positive
                                           : positive + u';' + seen;
}

// The nearest one, as if it had been typed.
double GetHundredth(const qvWrittenNumber& number) {
  // Moves the point within the text: "6.9" becomes "0.069", and the two zeros in front make room
  // for it. Dividing by 100 could end on a neighbouring value.
  const std::u16string digits = u"00" + number.whole;
  const std::size_t cents = digits.size() - 2;
  return ReadNumber(digits.substr(0, cents) + u'.' + digits.substr(cents) + number.decimals);
}

}  // namespace

bool qvMayNumberSection(std::u16string_view text) {
  constexpr std::size_t longest = 5;
  const std::size_t point = text.find(u'.');
  if (text.size() > longest || point == text.npos) return false;
  const std::u16string_view chapter = text.substr(0, point), section = text.substr(point + 1);
  const auto counts = [](std::u16string_view digits) {
    return !digits.empty() && std::ranges::all_of(digits, qvIsAsciiDigit);
  };
  // "1.10" and "1.0" pass; "0.5", "1.05" and "1.2.3" don't. Both parts are known to have digits
  // before their first one is read.
  return counts(chapter) && counts(section) && chapter[0] != u'0' &&
         (section[0] != u'0' || section.size() == 1);
}

std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator) {
  constexpr std::size_t most_significant = 15, cents = 2;
  const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(text, separator);
  if (!number || number->kind == qvWrittenNumber::Kind::Date) return std::nullopt;
  // "6,900 %" is a bit less than seven.
  const bool is_percentage = number->kind == qvWrittenNumber::Kind::Percentage;
  if (is_percentage && number->groups != qvWrittenNumber::Groups::None) return std::nullopt;
  const std::u16string all = number->whole + number->decimals;
  // Leading zeros don't count: "0.00123" has three significant digits, and a text of zeros has
  // none. Beyond 15, a double can't keep every digit.
  if (all.size() - std::min(all.find_first_not_of(u'0'), all.size()) > most_significant)
    return std::nullopt;
  // More decimals than money has are those of an error, as "0.125 (0.013)".
  const bool is_in_books = number->sense == Sense::NegativeInBooks;
  if (is_in_books && number->decimals.size() > cents) return std::nullopt;
  const double value = is_percentage ? GetHundredth(*number) : number->GetValue();
  // In brackets, 5 and 1.5 may be the number of a note; 1.50 and 1,200 are taken as amounts. The
  // value gets its minus here, as the digits were read without it.
  return qvCellNumber{.value = number->IsNegative() ? -value : value,
                      .has_decimals = is_percentage || !number->decimals.empty(),
                      .may_be_note = is_in_books &&
                                     number->groups == qvWrittenNumber::Groups::None &&
                                     number->decimals.size() < cents,
                      .format = GetFormat(*number)};
}

/*
 * Writes a value through a number or date mask, or as plain text. The data type picks the writer,
 * and a value that the writer can't use falls back to its plain text. Numbers are written without
 * their sign between the first and last digit signs of the mask, and the text around them is put
 * back afterwards.
 */
#include "evaluator/value_format.h"

#include <algorithm>
#include <cmath>

#include "core/text/date_pattern.h"
#include "core/text/dates.h"
#include "core/text/digit_groups.h"
#include "evaluator/conversions.h"
#include "evaluator/evaluator.h"
#include "platform/text.h"

namespace {

std::string WriteMaskedDigits(double amount, std::string_view mask) {
  const std::string_view whole = mask.substr(0, mask.find('.'));
  // The limit keeps substr within the mask when it has no point; the fraction is then empty.
  const std::string_view fraction = mask.substr(std::min(whole.size() + 1, mask.size()));
  std::string text;
  WriteNumber(text, amount, NumberFormat::Fixed(static_cast<int>(fraction.size())));
  std::string digits = text.substr(0, text.find('.'));
  std::string decimals = text.substr(std::min(digits.size() + 1, text.size()));

  const auto least_digits = static_cast<std::size_t>(std::ranges::count(whole, '0'));
  // Each 0 of the mask stands for a digit at least: 7 under "000" becomes "007". This comes before
  // grouping, so added zeros are grouped too.
  if (digits.size() < least_digits) digits.insert(0, least_digits - digits.size(), '0');
  if (whole.find(',') != whole.npos) digits = qvGroupDigits(digits, ',');
  // There are as many decimals as mask signs, so the last of each match. Under "0.0#", 1.5 is
  // first "1.50" and then loses its last zero.
  while (decimals.ends_with('0') && fraction[decimals.size() - 1] == '#')
    decimals.pop_back();
  return decimals.empty() ? digits : digits + '.' + decimals;
}

std::optional<std::string> WriteMaskedNumber(const VARIANT& value, const std::string& mask) {
  const std::optional<double> number = qvVariantToNumber(value);
  const std::size_t first = mask.find_first_of("0#");
  if (!number || !std::isfinite(*number) || first == mask.npos) return std::nullopt;
  const std::size_t end = mask.find_last_of("0#") + 1;
  // Under "0.#%", 0.125 becomes 12.5 and is written "12.5%".
  const double amount = std::abs(*number) * (mask.find('%') == mask.npos ? 1 : 100);
  const std::string digits = WriteMaskedDigits(amount, mask.substr(first, end - first));
  // The sign depends on the rounded digits, so -0.001 under "0.00" is "0.00" and not "-0.00".
  const bool has_sign = *number < 0 && digits.find_first_of("123456789") != digits.npos;
  return (has_sign ? "-" : "") + mask.substr(0, first) + digits + mask.substr(end);
}

std::optional<std::string> WriteMaskedDate(const VARIANT& value, const std::string& mask) {
  constexpr double days_before_1970 = 25569, most_days = 3e6, seconds_of_day = 86400;
  if (const std::optional<double> days = qvVariantToNumber(value)) {
    // Written as a negation so that NaN is refused too.
    if (!(std::abs(*days) < most_days)) return std::nullopt;
    // Day 25570.5 is 1.5 days after the start of 1970, or 129600 seconds.
    return qvWriteDate(
        mask, qvDateFromSeconds(std::llround((*days - days_before_1970) * seconds_of_day)));
  }
  // A text that is no number is read as a PDF date, where 0 counts as none. Its moment is moved to
  // local time; day numbers are not.
  const std::int64_t moment = qvParsePDFDate(WideToUTF8(qvVariantToText(value).value_or(u"")));
  if (moment == 0) return std::nullopt;
  return qvWriteDate(mask, qvDateFromSeconds(moment + qvLocalOffset(moment)));
}

}  // namespace

BSTR qvFormatValue(const VARIANT& value, std::u16string_view mask,
                   Varkel::Folvane::IqvDataType type) {
  using enum Varkel::Folvane::IqvDataType;
  if (!mask.empty() && type != qvDataTypeText && value.Type() != VT_EMPTY) {
    const auto write = type == qvDataTypeDate ? WriteMaskedDate : WriteMaskedNumber;
    if (const auto text = write(value, WideToUTF8(mask))) return UTF8ToWide(*text);
  }
  return qvVariantToText(value).value_or(BSTR(qvEvaluator::error_text));
}

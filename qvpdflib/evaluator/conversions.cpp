/*
 * Converts the values of formulas to numbers, booleans and text. Booleans and text both fall back
 * on the conversion to a number, so its rules hold for them too.
 */
#include "evaluator/conversions.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"

namespace {

std::optional<double> ReadWholeNumber(BSTR text) {
  const auto point = text.begin() + std::ptrdiff_t(std::min(text.find(u'.'), text.size()));
  // Commas go just before the first point: "1,234.5" reads as 1234.5, while the comma in "1.2,3"
  // stays and makes the text fail.
  text.erase(std::remove(text.begin(), point, u','), point);
  std::size_t used = 0;
  const double number = ReadNumber(text, &used);
  if (used == 0 || text.find_first_not_of(u" \t\r\n", used) != text.npos) return std::nullopt;
  return number;
}

}  // namespace

std::optional<double> qvVariantToNumber(const VARIANT& value) {
  return std::visit(
      []<class T>(const T& held) -> std::optional<double> {
        if constexpr (std::is_same_v<T, std::monostate>) return 0;
        if constexpr (std::is_arithmetic_v<T>)
          return std::is_same_v<T, bool> ? -int(held) : held + 0.0;
        if constexpr (std::is_same_v<T, BSTR>) return ReadWholeNumber(held);
        return std::nullopt;
      },
      value.value);
}

std::optional<bool> qvVariantToBoolean(const VARIANT& value) {
  if (const BSTR* const text = std::get_if<BSTR>(&value.value)) {
    if (IsEqualIgnoringCase(*text, u"True")) return true;
    if (IsEqualIgnoringCase(*text, u"False")) return false;
  }
  // Other texts count by their number: "0" is false, and "abc" gives nothing.
  const std::optional<double> number = qvVariantToNumber(value);
  return number ? std::optional(*number != 0) : std::nullopt;
}

std::optional<BSTR> qvVariantToText(const VARIANT& value) {
  if (value.Type() == VT_EMPTY) return BSTR();
  if (const BSTR* const text = std::get_if<BSTR>(&value.value)) return *text;
  const std::optional<double> number = qvVariantToNumber(value);
  if (!number || !std::isfinite(*number)) return std::nullopt;
  std::string text;
  // A float has about 7 sound digits; with 15, 0.1f would show the noise of its binary form.
  WriteNumber(text, *number, NumberFormat::Significant(value.Type() == VT_R4 ? 7 : 15));
  return UTF8ToWide(text);
}

#include "managed/value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/text.h"

namespace Varkel::Folvane {

bool IqvValue::ToBool() const {
  const auto* const text = std::get_if<std::string>(&value_);
  return (text && *text == "True") || ToDouble() != 0;
}

int IqvValue::ToInt() const {
  constexpr double most = std::numeric_limits<int>::max();
  const double number = ToDouble();
  return std::isnan(number) ? 0 : static_cast<int>(std::clamp(number, -most - 1, most));
}

double IqvValue::ToDouble() const {
  if (const auto* const yes = std::get_if<bool>(&value_)) return *yes;
  if (const auto* const number = std::get_if<int>(&value_)) return *number;
  if (const auto* const text = std::get_if<std::string>(&value_)) return ReadNumber(*text);
  return Or<double>();
}

std::string IqvValue::ToString() const {
  if (const auto* const yes = std::get_if<bool>(&value_)) return *yes ? "True" : "False";
  if (const auto* const number = std::get_if<int>(&value_)) return std::to_string(*number);
  const auto* const number = std::get_if<double>(&value_);
  if (!number) return Or<std::string>();
  // Attributes hold floats, of which a double would show digits that nobody gave.
  const auto single = static_cast<float>(*number);
  char digits[32];
  const auto written = single == *number ? std::to_chars(digits, std::end(digits), single)
                                         : std::to_chars(digits, std::end(digits), *number);
  return {digits, written.ptr};
}

}  // namespace Varkel::Folvane

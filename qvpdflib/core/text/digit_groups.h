// Long numbers as people write them.
#pragma once

#include <string>
#include <string_view>

// "1234567" as "1,234,567".
inline std::string qvGroupDigits(std::string_view digits, char separator) {
  std::string text;
  for (std::size_t i = 0; i < digits.size(); ++i) {
    if (i > 0 && (digits.size() - i) % 3 == 0) text += separator;
    text += digits[i];
  }
  return text;
}

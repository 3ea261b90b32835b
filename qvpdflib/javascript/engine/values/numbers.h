// Numbers as text, the way scripts write and read them; the same in every locale.
#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

inline constexpr double js_not_a_number = std::numeric_limits<double>::quiet_NaN();
inline constexpr double js_infinity = std::numeric_limits<double>::infinity();

// The text of a number, without allocating any.
class JSNumberToText {
 public:
  // Whole numbers in full, others with up to 15 significant digits: 0.1, 1e+21, 1.5e-07.
  explicit JSNumberToText(double number);
  explicit JSNumberToText(std::uint32_t number);
  operator std::string_view() const { return {text_, length_}; }

 private:
  char text_[32];
  std::size_t length_;
};

// Text to number as scripts convert it: white space around it is dropped, no text at all is 0,
// and what isn't a number as a whole is NaN.
double JSNumberFromText(std::string_view text);

// The number that the text begins with: digits, a point, an exponent; no sign. Cuts what it
// read off the text; NaN (and nothing cut) when there is no number.
double JSReadDecimal(std::string_view& text);

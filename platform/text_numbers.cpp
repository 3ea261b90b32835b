// Numbers as text, read and written alike in every locale.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "platform/text.h"

namespace {

// Powers of ten are exact as doubles up to 1e22, so the table ends there.
constexpr double kPowersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                   1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                   1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
constexpr std::uint64_t kExactInteger = std::uint64_t{1} << 53;

// The parts of a decimal number before it is put together.
struct Decimal {
  bool negative = false;
  std::uint64_t digits = 0;  // the first 19 of them
  bool exact = true;         // they are all there
  int exponent = 0;          // of ten
};

// The ordinary road for numbers that a double and one step of arithmetic hold exactly.
bool ComposeExactly(const Decimal& number, double& value) {
  // With both operands exact, the single multiplication or division rounds just once and gives the
  // nearest double. 12.5 arrives as 125 with exponent -1 and becomes 125 / 10.
  if (!number.exact || number.digits > kExactInteger || std::abs(number.exponent) > 22) {
    return false;
  }
  value = static_cast<double>(number.digits);
  if (number.exponent < 0) {
    value /= kPowersOfTen[-number.exponent];
  } else {
    value *= kPowersOfTen[number.exponent];
  }
  return true;
}

// All others: the digits are read again by the standard library.
template <class C>
double ComposeSlowly(std::basic_string_view<C> digits, const Decimal& number) {
  // Read has let through only ASCII digits, a point and an exponent, so narrowing loses nothing.
  // The sign is left out; Read applies it afterwards.
  const std::string text(digits.begin(), digits.end());
  double value = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  // from_chars leaves the value alone here, so the exponent decides: 1e400 becomes the largest
  // double rather than infinity, and 1e-400 becomes 0.
  if (result.ec == std::errc::result_out_of_range) {
    value = number.exponent < 0 ? 0 : std::numeric_limits<double>::max();
  }
  return value;
}

template <class C>
std::size_t SkipBlanks(std::basic_string_view<C> text) {
  std::size_t at = 0;
  while (at < text.size() && (text[at] == ' ' || (text[at] >= 9 && text[at] <= 13)))
    ++at;
  return at;
}

// Reads the number at the start and ignores what follows. 1.25e3 gathers the digits 125 and
// exponent -2, adds 3 and yields 125 * 10. The used length includes blanks and sign, and is 0 when
// there is no number.
template <class C>
double Read(std::basic_string_view<C> text, std::size_t* used) {
  if (used) *used = 0;
  std::size_t at = SkipBlanks(text);
  Decimal number;
  if (at < text.size() && (text[at] == '-' || text[at] == '+')) number.negative = text[at++] == '-';

  const std::size_t first = at;
  std::size_t count = 0;  // of digits
  bool point = false;
  for (; at < text.size(); ++at) {
    const C character = text[at];
    if (qvIsAsciiDigit(character)) {
      ++count;
      // Below 10^18 one more digit still fits: the most it can give is 10^19 - 1, which is under
      // 2^64. Leading zeros use up no room.
      if (number.digits < 1'000'000'000'000'000'000u) {
        number.digits = number.digits * 10 + static_cast<unsigned>(character - '0');
        number.exponent -= point;
      } else {
        number.exact = number.exact && character == '0';
        // A dropped digit before the point still makes the number ten times larger; one after it
        // doesn't move the exponent.
        number.exponent += !point;
      }
    } else if (character == '.' && !point) {
      point = true;
    } else {
      break;
    }
  }
  // Digits are counted because the value alone can't tell a written 0 from a lone sign or point.
  if (count == 0) return 0;

  if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
    // Looks ahead and takes the exponent only when it has a digit: 3em reads as 3, and the used
    // length stops before the e.
    std::size_t digit = at + 1;
    const bool negative = digit < text.size() && text[digit] == '-';
    if (digit < text.size() && (text[digit] == '-' || text[digit] == '+')) ++digit;
    if (digit < text.size() && qvIsAsciiDigit(text[digit])) {
      int exponent = 0;
      for (; digit < text.size() && qvIsAsciiDigit(text[digit]); ++digit) {
        // The cap keeps the int from overflowing, while the loop still passes over all the digits
        // so that the used length is right.
        exponent = std::min(exponent * 10 + static_cast<int>(text[digit] - '0'), 100'000);
      }
      number.exponent += negative ? -exponent : exponent;
      at = digit;
    }
  }
  if (used) *used = at;
  double value = 0;
  if (!ComposeExactly(number, value)) value = ComposeSlowly(text.substr(first, at - first), number);
  return number.negative ? -value : value;
}

// Stops at a point or an e: 12.7 gives 12 with a used length of 2. What goes beyond 32 bits ends
// at the nearest limit, so 3000000000 gives 2147483647.
template <class C>
std::int32_t ReadWhole(std::basic_string_view<C> text, std::size_t* used) {
  if (used) *used = 0;
  std::size_t at = SkipBlanks(text);
  const bool negative = at < text.size() && text[at] == '-';
  if (at < text.size() && (text[at] == '-' || text[at] == '+')) ++at;
  const std::size_t first = at;
  std::int64_t value = 0;
  for (; at < text.size() && qvIsAsciiDigit(text[at]); ++at) {
    // 2^40 is beyond the range of the result, and ten times that still fits into 64 bits, so any
    // number of digits may follow.
    value = std::min<std::int64_t>(value * 10 + (text[at] - '0'), std::int64_t{1} << 40);
  }
  if (at == first) return 0;
  if (used) *used = at;
  return static_cast<std::int32_t>(
      std::clamp<std::int64_t>(negative ? -value : value, std::numeric_limits<std::int32_t>::min(),
                               std::numeric_limits<std::int32_t>::max()));
}

// value * 10^decimals, rounded. False when a double can't tell to which side it goes: near a
// half, and for large numbers.
bool ScaleToInteger(double value, int decimals, std::uint64_t& result) {
  // Neither argument may be negative: WriteNumber takes off the sign, and Write clamps the digits.
  if (decimals > 15) return false;
  const double scaled = value * kPowersOfTen[decimals];
  if (!(scaled < 1e15)) return false;
  const auto whole = static_cast<std::uint64_t>(scaled);
  const double rest = scaled - static_cast<double>(whole);
  // The product may be off by a rounding, so close to a half its side is uncertain: 1.005 * 100
  // comes out as 100.49999999999999 and is left to to_chars.
  if (std::abs(rest - 0.5) <= scaled * 1e-15) return false;
  result = whole + (rest > 0.5);
  return true;
}

// An integer with a point set before its last `decimals` digits.
char* WriteScaled(char* to, std::uint64_t digits, int decimals, bool drop_zeros) {
  if (drop_zeros) {
    while (decimals > 0 && digits % 10 == 0) {
      digits /= 10;
      --decimals;
    }
  }
  char text[24];
  char* const end = std::end(text);
  char* at = end;
  // Writes from the back, and at least one digit more than there are decimals, so that one stands
  // before the point: 5 with two decimals becomes 0.05.
  for (int i = 0; digits != 0 || i <= decimals; ++i) {
    if (i == decimals && decimals > 0) *--at = '.';
    *--at = static_cast<char>('0' + digits % 10);
    digits /= 10;
  }
  return std::copy(at, end, to);
}

// Six significant digits of an ordinary number; null for those outside.
char* WriteShortNumber(char* to, double value) {
  // From 999999.5 on, six digits would round up to 1000000, and below 1e-4 the general format
  // turns to an exponent. to_chars deals with both.
  if (value >= 999999.5 || (value < 1e-4 && value != 0)) return nullptr;
  // 1234.5 gets two decimals and scales to 123450; 0.05 gets seven and scales to 500000. The cap
  // at 9 is what 1e-4 needs, and it ends the second loop for 0.
  int decimals = 5;
  for (double limit = 10; value >= limit; limit *= 10)
    --decimals;
  for (double limit = 1; value < limit && decimals < 9; limit /= 10)
    ++decimals;
  std::uint64_t digits = 0;
  if (!ScaleToInteger(value, decimals, digits)) return nullptr;
  return WriteScaled(to, digits, decimals, true);
}

}  // namespace

double ReadNumber(std::string_view text, std::size_t* used) {
  return Read(text, used);
}
double ReadNumber(std::u16string_view text, std::size_t* used) {
  return Read(text, used);
}
std::int32_t ReadInteger(std::string_view text, std::size_t* used) {
  return ReadWhole(text, used);
}
std::int32_t ReadInteger(std::u16string_view text, std::size_t* used) {
  return ReadWhole(text, used);
}

char* WriteNumber(char* to, double value, NumberFormat format) {
  if (!std::isfinite(value)) value = 0;
  // Negative zero passes this test too, and abs takes off its sign.
  if (value >= 0) return format.Write(to, std::abs(value));
  *to = '-';
  char* const end = format.Write(to + 1, -value);
  // A small negative may round to zero: -0.001 with two decimals is written as -0.00, then moved
  // down over its sign.
  const bool zero = std::all_of(to + 1, end, [](char c) { return c == '0' || c == '.'; });
  return zero ? std::copy(to + 1, end, to) : end;
}

char* NumberFormat::Write(char* to, double value) const {
  // One less than the whole length, as WriteNumber may have put a minus in front.
  char* const limit = to + kNumberLength - 1;
  const int digits = std::clamp(digits_, 0, 60);
  switch (kind_) {
    case Kind::Fixed: {
      std::uint64_t scaled = 0;
      if (ScaleToInteger(value, digits, scaled)) return WriteScaled(to, scaled, digits, false);
      return std::to_chars(to, limit, value, std::chars_format::fixed, digits).ptr;
    }
    case Kind::Plain:
    case Kind::Significant: {
      if (digits == 6) {
        if (char* end = WriteShortNumber(to, value)) return end;
      }
      char* const end = std::to_chars(to, limit, value, std::chars_format::general, digits).ptr;
      // Plain allows no exponent: 1234567 with six digits first gives 1.23457e+06, and is then
      // written again as 1234567.0000.
      if (kind_ == Kind::Significant || std::find(to, end, 'e') == end) return end;
      return std::to_chars(to, limit, value, std::chars_format::fixed, 4).ptr;
    }
    case Kind::Shortest:
      return std::to_chars(to, limit, value).ptr;
    case Kind::Exponent:
      return std::to_chars(to, limit, value, std::chars_format::scientific, digits).ptr;
  }
  return to;
}

void WriteNumber(std::string& text, double value, NumberFormat format) {
  // No zero ends the characters; the returned pointer alone tells the length.
  char number[kNumberLength];
  text.append(number, WriteNumber(number, value, format));
}

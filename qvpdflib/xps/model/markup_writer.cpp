/*
 * Turns values into the text of attributes. Each Put appends to the one text and returns the
 * writer, so calls can be chained.
 */
#include "xps/model/markup_writer.h"

#include <charconv>
#include <cmath>

#include "platform/text.h"

namespace xps {

// Rounds as Put does with two decimals, by the current rounding mode, because WriteAbbreviated
// reckons its drift from this: usually 0.125 becomes 0.12.
double AsWritten(double number) {
  return std::nearbyint(number * 100) / 100;
}

MarkupWriter& MarkupWriter::Put(std::string_view text) {
  opc::MetroWriteEscaped(text_, text);
  return *this;
}

MarkupWriter& MarkupWriter::Put(std::int32_t number) {
  return Raw(std::to_string(number));
}

MarkupWriter& MarkupWriter::Put(double number, int decimals) {
  // Written as a negation so that NaN goes this way too. Below the limit, the hundredths fit a
  // long of 32 bits.
  if (decimals != 2 || !(std::fabs(number) < 1e7)) {
    WriteNumber(text_, number, NumberFormat::Fixed(decimals));
    return *this;
  }
  // Coordinates are most of a page's markup, and whole numbers are much quicker to write.
  const long signed_hundredths = std::lrint(number * 100);
  const long hundredths = std::labs(signed_hundredths);
  char digits[16] = "-";
  // Digits start after the "-" or overwrite it. The sign comes from the rounded number: -0.5 gives
  // "-0.50", but -0.004 gives "0.00".
  char* end = std::to_chars(digits + (signed_hundredths < 0), digits + 12, hundredths / 100).ptr;
  *end++ = '.';
  *end++ = static_cast<char>('0' + hundredths / 10 % 10);
  *end++ = static_cast<char>('0' + hundredths % 10);
  return Raw({digits, end});
}

MarkupWriter& MarkupWriter::Put(const Rect& rect, int decimals) {
  Put(rect.x, decimals).Raw(",").Put(rect.y, decimals).Raw(",");
  return Put(rect.width, decimals).Raw(",").Put(rect.height, decimals);
}

// With two decimals, a turn would be a third of a degree off.
MarkupWriter& MarkupWriter::Put(const XpsMatrix& matrix) {
  constexpr int decimals = 6;
  for (const double number : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e})
    Put(number, decimals).Raw(",");
  return Put(matrix.f, decimals);
}

MarkupWriter& MarkupWriter::Put(ST_RscRefColor color) {
  text_ += '#';
  AppendHex(text_, color.argb, 8);
  return *this;
}

}  // namespace xps

/*
 * Checks and cleans single attribute values before the model uses them. A number below its least
 * value ends in a MetroException and otherwise comes back unchanged; a name is rewritten instead
 * of refused.
 */
#include "xps/model/values.h"

#include "platform/text.h"

namespace xps {
namespace {

template <class Number>
Number AtLeast(Number value, Number least, const char* complaint) {
  if (value < least) throw MetroException(complaint, ErrorType::IllegalArguments);
  return value;
}

}  // namespace

float ST_GEZero(float value) {
  return AtLeast(value, 0.0f, "GEZero size must be greater than or equal to zero");
}

std::int32_t ST_IntGEOne(std::int32_t value) {
  return AtLeast(value, 1, "IntGEOne size must be greater than or equal to one");
}

std::int32_t ST_TableSpan(std::int32_t value) {
  return AtLeast(value, 1, "TableSpan size must be greater than or equal to one");
}

MetroString ST_Name(std::string_view text) {
  MetroString name = !text.empty() && qvIsAsciiDigit(text.front()) ? "_" : "";
  // Bytes are taken one by one: "[1.x]" becomes "_lb_1_d_x_rb_", and "1a" becomes "_1a".
  for (const char c : text) {
    // Without this, a two-byte character such as é would give two underscores instead of one.
    const bool continues_character = (c & 0xC0) == 0x80;
    if (qvIsAsciiDigit(c) || qvIsAsciiLetter(c)) {
      name += c;
    } else if (!continues_character) {
      name += c == '[' ? "_lb_" : c == ']' ? "_rb_" : c == '.' ? "_d_" : "_";
    }
  }
  return name;
}

}  // namespace xps

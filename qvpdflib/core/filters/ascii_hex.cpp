/*
 * Writes bytes as hex digits broken into lines, and reads such digits back while skipping blanks.
 * Both directions carry state between calls: the encoder the length of the current line, the
 * decoder a first digit whose partner comes with the next piece.
 */
#include "core/filters/ascii_hex.h"

#include "core/filters/filters.h"
#include "platform/text.h"

namespace {
constexpr int longest_hex_line = 250;
}  // namespace

bool ASCIIHexEncoder::Encode(ByteView data, ByteSink& next) {
  Bytes text;
  // Two digits for each byte, and enough for the line breaks, which come once in 125 bytes.
  text.reserve(data.size() * 2 + data.size() / 100 + 1);
  for (const std::uint8_t byte : data) {
    AppendHex(text, byte, 2);
    line_length_ += 2;
    if (line_length_ >= longest_hex_line) {
      text.push_back('\n');
      line_length_ = 0;
    }
  }
  return next.Write(text);
}

bool ASCIIHexEncoder::Finish(ByteSink&) {
  line_length_ = 0;
  return true;
}

std::size_t ASCIIHexDecoder::Decode(ByteView data, Bytes& out, std::size_t) {
  out.reserve(out.size() + data.size() / 2 + 1);
  for (std::size_t i = 0; i < data.size(); ++i) {
    const int digit = HexDigitValue(data[i]);
    if (digit < 0) {
      if (qvIsBlank(data[i])) continue;
      // Other characters end the data. The half pair goes out first; ">" counts as used, while a
      // stray character is left to the caller.
      Finish(out);
      complete_ = data[i] == '>';
      return complete_ ? i + 1 : i;
    }
    if (high_digit_ < 0) {
      high_digit_ = digit;
    } else {
      out.push_back(static_cast<std::uint8_t>(high_digit_ << 4 | digit));
      high_digit_ = -1;
    }
  }
  return data.size();
}

// A single last digit counts as if 0 followed it.
void ASCIIHexDecoder::Finish(Bytes& out) {
  if (high_digit_ >= 0) out.push_back(static_cast<std::uint8_t>(high_digit_ << 4));
  high_digit_ = -1;
  ended_ = true;
}

std::optional<Bytes> qvASCIIHexDecodeBuffer(ByteView data, std::size_t* used) {
  ASCIIHexDecoder decoder;
  return qvDecodeAll(decoder, data, Limits(), used);
}

/*
 * Turns bytes into ASCII85 text and back, four bytes against five digits. Both directions keep an
 * unfinished group between calls, so pieces may be cut anywhere, and Finish handles the short
 * group at the end.
 */
#include "core/filters/ascii85.h"

#include <algorithm>

#include "core/filters/filters.h"

namespace {
constexpr int longest_line = 250;
constexpr std::uint32_t powers[5] = {85 * 85 * 85 * 85, 85 * 85 * 85, 85 * 85, 85, 1};
}  // namespace

bool ASCII85Encoder::Encode(ByteView data, ByteSink& next) {
  Bytes text;
  text.reserve(data.size() / 4 * 5 + data.size() / 200 + 16);
  for (const std::uint8_t byte : data) {
    group_ = group_ << 8 | byte;
    if (++count_ < 4) continue;
    count_ = 0;
    if (group_ == 0) {
      text.push_back('z');
      line_length_ += 1;
    } else {
      // Highest digit first: the bytes 0, 0, 0, 1 give four times '!' and then a double quote.
      for (const std::uint32_t power : powers) {
        text.push_back(static_cast<std::uint8_t>(group_ / power % 85 + '!'));
      }
      line_length_ += 5;
    }
    // Checked only between groups, so a group is never split by a line break.
    if (line_length_ >= longest_line) {
      text.push_back('\n');
      line_length_ = 0;
    }
  }
  return text.empty() || next.Write(text);
}

bool ASCII85Encoder::Finish(ByteSink& next) {
  Bytes text;
  if (count_ > 0) {
    group_ <<= 8 * (4 - count_);
    // n bytes give n + 1 digits: the single byte 77 becomes the digits 24 and 63. A short group of
    // zeros is written out too, since 'z' stands for four bytes.
    for (int i = 0; i <= count_; ++i) {
      text.push_back(static_cast<std::uint8_t>(group_ / powers[i] % 85 + '!'));
    }
  }
  text.push_back('~');
  text.push_back('>');
  *this = ASCII85Encoder();
  return next.Write(text);
}

std::size_t ASCII85Decoder::Decode(ByteView data, Bytes& out, std::size_t) {
  for (std::size_t i = 0; i < data.size(); ++i) {
    const std::uint8_t character = data[i];
    if (qvIsBlank(character)) continue;
    // closing_ outlasts the call, so '~' and '>' may come in different pieces. A character other
    // than '>' is left unread.
    if (closing_) {
      Finish(out);
      complete_ = character == '>';
      return complete_ ? i + 1 : i;
    }
    if (character >= '!' && character <= 'u') {
      group_ = group_ * 85 + (character - '!');
      if (++count_ < 5) continue;
      const std::uint8_t bytes[4] = {
          static_cast<std::uint8_t>(group_ >> 24), static_cast<std::uint8_t>(group_ >> 16),
          static_cast<std::uint8_t>(group_ >> 8), static_cast<std::uint8_t>(group_)};
      out.insert(out.end(), bytes, bytes + 4);
      group_ = 0;
      count_ = 0;
    } else if (character == 'z') {
      out.insert(out.end(), 4, 0);
    } else if (character == '~') {
      closing_ = true;
    } else {
      Finish(out);
      return i;
    }
  }
  return data.size();
}

// A last group of n digits stands for n - 1 bytes.
void ASCII85Decoder::Finish(Bytes& out) {
  if (count_ > 1) {
    // Filling up with the highest digit makes up for the digits that were cut off: 24 and 63
    // followed by three times 84 give 77 again as the top byte. A single digit yields nothing.
    for (int i = count_; i < 5; ++i)
      group_ = group_ * 85 + 84;
    for (int i = 0; i < count_ - 1; ++i) {
      out.push_back(static_cast<std::uint8_t>(group_ >> (24 - 8 * i)));
    }
  }
  count_ = 0;
  ended_ = true;
}

std::optional<Bytes> qvASCII85DecodeBuffer(ByteView data, std::size_t* used) {
  ASCII85Decoder decoder;
  return qvDecodeAll(decoder, data, Limits(), used);
}

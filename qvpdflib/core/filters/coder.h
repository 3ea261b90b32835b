// The two kinds of stages that a filter chain is made of. A coder does one transformation,
// keeps its state in named members, and takes its bytes in pieces of any size.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/base.h"

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

inline Bytes ToBytes(std::string_view text) {
  return {text.begin(), text.end()};
}

// Where an encoder hands its output.
class ByteSink {
 public:
  virtual bool Write(ByteView data) = 0;

 protected:
  ~ByteSink() = default;
};

class Encoder {
 public:
  virtual ~Encoder() = default;
  virtual bool Encode(ByteView data, ByteSink& next) = 0;
  // Hands on what was held back and the mark that ends the data. A later Encode begins anew.
  virtual bool Finish(ByteSink& next) = 0;
};

class Decoder {
 public:
  virtual ~Decoder() = default;
  // Decodes from the front of the data and appends to `out` until that has grown by about
  // `room` bytes. Answers how many bytes of the data were used; all of them, unless the room
  // ran out or the encoded data ended.
  virtual std::size_t Decode(ByteView data, Bytes& out, std::size_t room) = 0;
  // The input ended, with or without the mark of its end: appends what was held back.
  virtual void Finish(Bytes& out) = 0;
  // Nothing more will come: the data ended, or is damaged from here on.
  virtual bool Ended() const = 0;
  // The next Decode begins with new data.
  virtual void Restart() = 0;
};

// Everything that the data holds; nothing when that passes the limits. `used`, when given,
// gets the number of bytes that were consumed.
std::optional<Bytes> qvDecodeAll(Decoder& decoder, ByteView data, const Limits& limits,
                                 std::size_t* used = nullptr);

// What may stand between the characters of encoded text.
constexpr bool qvIsBlank(std::uint8_t character) {
  return character == ' ' || (character >= 8 && character <= 13) || character == 0;
}

// Bytes as pairs of hex digits; ">" ends them.
#pragma once

#include "core/filters/coder.h"

class ASCIIHexEncoder : public Encoder {
 public:
  bool Encode(ByteView data, ByteSink& next) override;
  // Writes nothing: whoever embeds the digits closes them.
  bool Finish(ByteSink& next) override;

 private:
  int line_length_ = 0;
};

class ASCIIHexDecoder : public Decoder {
 public:
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override;
  bool Ended() const override { return ended_; }
  void Restart() override { *this = ASCIIHexDecoder(); }
  // The data ended with its mark.
  bool Complete() const { return complete_; }

 private:
  int high_digit_ = -1;
  bool ended_ = false;
  bool complete_ = false;
};

// ASCII base 85: four bytes as five characters, "z" for four zero bytes, "~>" at the end.
#pragma once

#include "core/filters/coder.h"

class ASCII85Encoder : public Encoder {
 public:
  bool Encode(ByteView data, ByteSink& next) override;
  bool Finish(ByteSink& next) override;

 private:
  std::uint32_t group_ = 0;  // bytes that don't fill a group yet
  int count_ = 0;
  int line_length_ = 0;
};

class ASCII85Decoder : public Decoder {
 public:
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override;
  bool Ended() const override { return ended_; }
  void Restart() override { *this = ASCII85Decoder(); }
  // The data ended with its mark.
  bool Complete() const { return complete_; }

 private:
  std::uint32_t group_ = 0;
  int count_ = 0;         // digits in the group
  bool closing_ = false;  // "~" was read
  bool ended_ = false;
  bool complete_ = false;
};

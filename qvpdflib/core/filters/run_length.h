// Run lengths: a byte of 0 to 127 is followed by one more bytes than it says, one of 129 to
// 255 by a byte that is repeated 257 minus that often; 128 ends the data.
#pragma once

#include "core/filters/coder.h"

class RunLengthEncoder : public Encoder {
 public:
  // Each piece is encoded by itself.
  bool Encode(ByteView data, ByteSink& next) override;
  bool Finish(ByteSink& next) override;
};

class RunLengthDecoder : public Decoder {
 public:
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes&) override { ended_ = true; }
  bool Ended() const override { return ended_; }
  void Restart() override { *this = RunLengthDecoder(); }

 private:
  std::size_t literals_ = 0;  // bytes of the run that are still to be copied
  std::size_t repeats_ = 0;   // how often the next byte counts
  bool ended_ = false;
};

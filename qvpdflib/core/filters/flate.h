// Flate data through zlib, in pieces. The one-shot functions stand in filters.h.
#pragma once

#include <memory>

#include "core/filters/coder.h"

class FlateEncoder : public Encoder {
 public:
  // Level 1 is quick, 9 small.
  explicit FlateEncoder(int level);
  ~FlateEncoder() override;
  bool Encode(ByteView data, ByteSink& next) override;
  bool Finish(ByteSink& next) override;

 private:
  struct Deflater;
  bool Run(ByteView data, int flush, ByteSink& next);

  std::unique_ptr<Deflater> deflater_;
  bool finished_ = false;
};

class FlateDecoder : public Decoder {
 public:
  FlateDecoder();
  ~FlateDecoder() override;
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override;
  bool Ended() const override { return ended_; }
  void Restart() override;
  // Saves the time that adding the bytes up takes. For data that is used anyhow.
  void IgnoreChecksum();
  // The data came to its proper end.
  bool Complete() const { return complete_; }

 private:
  struct Inflater;

  std::unique_ptr<Inflater> inflater_;
  bool checks_ = true;
  bool begun_ = false;
  bool ended_ = false;
  bool complete_ = false;
};

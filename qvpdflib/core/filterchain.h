// The filters through which a stream's Read and Write pass, so that data is compressed,
// encoded and encrypted while it is written, and comes back while it is read, without the
// writer or reader knowing. The stream owns its chain.
#pragma once

#include <memory>
#include <vector>

#include "core/coder.h"

class qvIOBasic;

class FilterChain {
 public:
  explicit FilterChain(qvIOBasic& stream);
  ~FilterChain();
  FilterChain(const FilterChain&) = delete;
  FilterChain& operator=(const FilterChain&) = delete;

  // ---- For the stream ----
  bool Encodes() const { return !encoders_.empty(); }
  bool Decodes() const { return !decoders_.empty(); }
  bool Write(ByteView data);
  // Decoded bytes at hand; none at the end of the data.
  ByteView Window() { return Window(decoders_.size()); }
  void Advance(std::size_t count) { Advance(decoders_.size(), count); }
  // The stream was moved: decoders begin with new data.
  void RestartDecoders();

 private:
  struct EncodingStage;
  struct DecodingStage;
  struct Medium;

  // Level 0 is the stream itself, level n what the n-th decoder makes.
  ByteView Window(std::size_t level);
  void Advance(std::size_t level, std::size_t count);

  qvIOBasic& stream_;
  std::unique_ptr<Medium> medium_;
  std::vector<std::unique_ptr<EncodingStage>> encoders_;  // the last one writes to the medium
  std::vector<std::unique_ptr<DecodingStage>> decoders_;  // the first one reads the medium
};

/*
 * Pushes written data through encoders and pulls read data through decoders. Writing starts at the
 * first encoder, and each stage hands its result to the next sink. Reading starts at the last
 * decoder, which asks the level below for input only when its own decoded bytes are used up.
 */
#include "core/filterchain.h"

#include <algorithm>

#include "core/stream.h"

namespace {
// How much a decoder gets and gives at once.
constexpr std::size_t decoder_input = 16384;
constexpr std::size_t decoder_output = 65536;
}  // namespace

struct FilterChain::Medium : ByteSink {
  explicit Medium(qvIOBasic& stream) : stream(stream) {}
  bool Write(ByteView data) override {
    // A partial write counts as a failure.
    return stream.RawWrite(data.data(), data.size()) == data.size();
  }
  qvIOBasic& stream;
};

struct FilterChain::EncodingStage : ByteSink {
  bool Write(ByteView data) override { return encoder->Encode(data, *next); }
  std::unique_ptr<Encoder> encoder;
  ByteSink* next = nullptr;
};

struct FilterChain::DecodingStage {
  std::unique_ptr<Decoder> decoder;
  Bytes decoded;
  std::size_t taken = 0;
  bool ended = false;
};

FilterChain::FilterChain(qvIOBasic& stream)
    : stream_(stream), medium_(std::make_unique<Medium>(stream)) {}

FilterChain::~FilterChain() = default;

// Needs at least one encoder, so ask Encodes first.
bool FilterChain::Write(ByteView data) {
  return encoders_.front()->Write(data);
}

ByteView FilterChain::Window(std::size_t level) {
  if (level == 0) return stream_.Window();
  DecodingStage& stage = *decoders_[level - 1];
  // Loops because a decoder may take input and give nothing yet, as when it holds back a block.
  while (stage.taken == stage.decoded.size() && !stage.ended) {
    stage.decoded.clear();
    stage.taken = 0;
    ByteView input = Window(level - 1);
    if (input.empty()) {
      // Finish may still add bytes, which are handed out before the window turns empty.
      stage.decoder->Finish(stage.decoded);
      stage.ended = true;
      break;
    }
    input = input.first(std::min(input.size(), decoder_input));
    // Only what the decoder used is taken from the level below.
    Advance(level - 1, stage.decoder->Decode(input, stage.decoded, decoder_output));
    stage.ended = stage.decoder->Ended();
  }
  return ByteView(stage.decoded).subspan(stage.taken);
}

void FilterChain::Advance(std::size_t level, std::size_t count) {
  if (level == 0)
    stream_.Advance(count);
  else
    decoders_[level - 1]->taken += count;
}

void FilterChain::RestartDecoders() {
  for (const auto& stage : decoders_) {
    stage->decoder->Restart();
    stage->decoded.clear();
    stage->taken = 0;
    stage->ended = false;
  }
}

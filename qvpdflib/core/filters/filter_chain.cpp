/*
 * Passes written data through a row of encoders and read data through a row of decoders. Writing
 * pushes: each encoder hands its output to the next, and the last one to the stream's raw write.
 * Reading pulls: a request for bytes goes down from the last decoder to the stream, and a level
 * decodes only when its buffer is used up. Switches insert and remove stages between writes or
 * reads, and an encoder that leaves first writes its end through those behind it.
 */
#include "core/filters/filter_chain.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>

#include "core/ciphers/cipher.h"
#include "core/filters/ascii85.h"
#include "core/filters/ascii_hex.h"
#include "core/filters/flate.h"
#include "core/filters/run_length.h"
#include "core/streams/stream.h"

namespace {

// How much a decoder gets and gives at once.
constexpr std::size_t decoder_input = 16384;
constexpr std::size_t decoder_output = 65536;

// The way of written data; read data goes back from the end.
constexpr std::array writing_order{FilterId::RunLength, FilterId::ASCII85, FilterId::ASCIIHex,
                                   FilterId::Flate, FilterId::Encryption};

// Those that need no more than a switch, in the same order.
constexpr std::array text_and_flate{FilterId::RunLength, FilterId::ASCII85, FilterId::ASCIIHex,
                                    FilterId::Flate};

// Encryption has no case here, since its coder needs a key; SetEncryptionKey builds it.
std::unique_ptr<Encoder> MakeEncoder(FilterId filter, int value) {
  switch (filter) {
    case FilterId::RunLength:
      return std::make_unique<RunLengthEncoder>();
    case FilterId::ASCII85:
      return std::make_unique<ASCII85Encoder>();
    case FilterId::ASCIIHex:
      return std::make_unique<ASCIIHexEncoder>();
    case FilterId::Flate:
      return std::make_unique<FlateEncoder>(value);
    default:
      return nullptr;
  }
}

std::unique_ptr<Decoder> MakeDecoder(FilterId filter) {
  switch (filter) {
    case FilterId::RunLength:
      return std::make_unique<RunLengthDecoder>();
    case FilterId::ASCII85:
      return std::make_unique<ASCII85Decoder>();
    case FilterId::ASCIIHex:
      return std::make_unique<ASCIIHexDecoder>();
    case FilterId::Flate:
      return std::make_unique<FlateDecoder>();
    default:
      return nullptr;
  }
}

}  // namespace

struct FilterChain::Medium : ByteSink {
  explicit Medium(qvIOBasic& stream) : stream(stream) {}
  bool Write(ByteView data) override {
    // A short write counts as a failure.
    return stream.RawWrite(data.data(), data.size()) == data.size();
  }
  qvIOBasic& stream;
};

struct FilterChain::EncodingStage : ByteSink {
  EncodingStage(FilterId filter, int value, std::unique_ptr<Encoder> encoder)
      : filter(filter), value(value), encoder(std::move(encoder)) {}
  bool Write(ByteView data) override {
    open = true;
    return encoder->Encode(data, *next);
  }
  // Clearing the flag makes a second Finish without new data do nothing, so the end is written
  // once. The flag starts out set, because an encoder that never got a byte must still write the
  // end of empty data.
  bool Finish() { return !std::exchange(open, false) || encoder->Finish(*next); }

  FilterId filter;
  int value;
  std::unique_ptr<Encoder> encoder;
  ByteSink* next = nullptr;
  bool open = true;  // its data has no end yet
};

struct FilterChain::DecodingStage {
  DecodingStage(FilterId filter, int value, std::unique_ptr<Decoder> decoder)
      : filter(filter), value(value), decoder(std::move(decoder)) {}
  FilterId filter;
  int value;
  std::unique_ptr<Decoder> decoder;
  Bytes decoded;
  // Bytes of `decoded` that were handed on already; those behind them are the stage's window.
  std::size_t taken = 0;
  bool ended = false;
};

FilterChain::FilterChain(qvIOBasic& stream)
    : stream_(stream), medium_(std::make_unique<Medium>(stream)) {}

FilterChain::~FilterChain() = default;

// ---- Switches ------------------------------------------------------------------

bool FilterChain::IsReading() const {
  return stream_.Access() == StreamAccess::Read;
}

int FilterChain::ValueOf(FilterId filter) const {
  const auto value = [&](const auto& stages) {
    for (const auto& stage : stages) {
      if (stage->filter == filter) return stage->value;
    }
    return 0;
  };
  return IsReading() ? value(decoders_) : value(encoders_);
}

int FilterChain::SetFlate(int level) {
  const int before = ValueOf(FilterId::Flate);
  Switch(FilterId::Flate, level);
  return before;
}

void FilterChain::SetASCII85(bool on) {
  Switch(FilterId::ASCII85, on);
}

void FilterChain::SetASCIIHexEncode(bool on) {
  Switch(FilterId::ASCIIHex, on);
}

void FilterChain::SetRunLengthEncode(bool on) {
  Switch(FilterId::RunLength, on);
}

void FilterChain::SetEncryptionKey(const qvCipherContext* key) {
  constexpr FilterId filter = FilterId::Encryption;
  // Not by way of Switch, which would take a new key for no change, as the value is 1 with each
  // key.
  Remove(filter);
  if (!key) return;
  if (IsReading())
    InsertDecoder(PlaceOf(filter), filter, 1, std::make_unique<DecryptionDecoder>(*key));
  else
    InsertEncoder(PlaceOf(filter), filter, 1, std::make_unique<EncryptionEncoder>(*key));
}

void FilterChain::SetFilters(std::uint32_t filter_set, int flate_level) {
  std::vector<Setting> wanted;
  for (const std::uint32_t group : {filter_set & 0xFFFF, filter_set >> 16}) {
    for (const FilterId filter : text_and_flate | std::views::reverse) {
      // Within a group Flate decodes first and run lengths last. A set of 0x00100002 gives
      // ASCII85, then Flate.
      if (!(group & static_cast<std::uint32_t>(filter))) continue;
      wanted.emplace_back(filter, filter == FilterId::Flate ? flate_level : 1);
    }
  }
  // Removing and inserting again would end the data of running encoders, so equal settings leave
  // them alone.
  if (wanted == Settings()) return;
  for (const FilterId filter : text_and_flate)
    Remove(filter);
  // Written data goes through the last one named first.
  const std::size_t first = PlaceOf(text_and_flate.front());
  // Each new encoder goes in front of those inserted before it: with ASCII85, then Flate wanted,
  // written data meets Flate first. Decoders are appended, behind that of the cipher.
  for (const auto& [filter, value] : wanted) {
    Insert(IsReading() ? decoders_.size() : first, filter, value);
  }
}

// The text and Flate filters that are on, the first to decode first.
std::vector<FilterChain::Setting> FilterChain::Settings() const {
  std::vector<Setting> settings;
  const auto add = [&](const auto& stage) {
    if (std::ranges::count(text_and_flate, stage->filter)) {
      settings.emplace_back(stage->filter, stage->value);
    }
  };
  if (IsReading())
    std::ranges::for_each(decoders_, add);
  else
    std::ranges::for_each(encoders_ | std::views::reverse, add);
  return settings;
}

std::uint32_t FilterChain::GetFilters() const {
  std::uint32_t filter_set = 0;
  // The last encoder is the first to decode, so it takes the low half; the others share the high
  // half. Run lengths, ASCII85 and Flate together give 0x00030010. The cipher has no name and is
  // left out.
  for (const auto& stage : encoders_ | std::views::reverse) {
    const auto filter = static_cast<std::uint32_t>(stage->filter);
    if (qvFilterNameFromId(static_cast<int>(filter)).empty()) continue;
    filter_set |= filter_set == 0 ? filter : filter << 16;
  }
  return filter_set;
}

void FilterChain::Switch(FilterId filter, int value) {
  // The same value changes nothing; another Flate level ends the compressed data and begins anew.
  if (value == ValueOf(filter)) return;
  Remove(filter);
  if (value != 0) Insert(PlaceOf(filter), filter, value);
}

void FilterChain::Remove(FilterId filter) {
  if (IsReading()) {
    std::erase_if(decoders_, [&](const auto& stage) { return stage->filter == filter; });
    return;
  }
  const auto found =
      std::ranges::find_if(encoders_, [&](const auto& stage) { return stage->filter == filter; });
  if (found == encoders_.end()) return;
  // From the front, because the tail of each encoder is input for the next one. Encoders ahead of
  // the found one stay and begin new data with the next Write. A failure doesn't stop the removal.
  for (auto stage = encoders_.begin(); stage <= found; ++stage) {
    if (!(*stage)->Finish()) stream_.SetFailed();
  }
  // The link must skip the stage before erase destroys it.
  if (found != encoders_.begin()) found[-1]->next = (*found)->next;
  encoders_.erase(found);
}

std::size_t FilterChain::PlaceOf(FilterId filter) const {
  const auto rank = [](FilterId id) { return std::ranges::find(writing_order, id); };
  const auto stands_before = [&](const auto& stage) { return rank(stage->filter) < rank(filter); };
  const auto stands_behind = [&](const auto& stage) { return rank(stage->filter) > rank(filter); };
  // With Flate and the cipher on, ASCII85 gets place 0 among the encoders and place 2 among the
  // decoders.
  return static_cast<std::size_t>(IsReading() ? std::ranges::count_if(decoders_, stands_behind)
                                              : std::ranges::count_if(encoders_, stands_before));
}

void FilterChain::Insert(std::size_t place, FilterId filter, int value) {
  if (IsReading())
    InsertDecoder(place, filter, value, MakeDecoder(filter));
  else
    InsertEncoder(place, filter, value, MakeEncoder(filter, value));
}

void FilterChain::InsertEncoder(std::size_t place, FilterId filter, int value,
                                std::unique_ptr<Encoder> coder) {
  auto stage = std::make_unique<EncodingStage>(filter, value, std::move(coder));
  // These links stay good when the vector grows, since it holds pointers to the stages and not the
  // stages themselves.
  stage->next =
      place == encoders_.size() ? static_cast<ByteSink*>(medium_.get()) : encoders_[place].get();
  if (place > 0) encoders_[place - 1]->next = stage.get();
  encoders_.insert(encoders_.begin() + static_cast<std::ptrdiff_t>(place), std::move(stage));
}

void FilterChain::InsertDecoder(std::size_t place, FilterId filter, int value,
                                std::unique_ptr<Decoder> coder) {
  decoders_.insert(decoders_.begin() + static_cast<std::ptrdiff_t>(place),
                   std::make_unique<DecodingStage>(filter, value, std::move(coder)));
}

// ---- Data ----------------------------------------------------------------------

bool FilterChain::Write(ByteView data) {
  // Needs at least one encoder, which Encodes() tells.
  return encoders_.front()->Write(data);
}

ByteView FilterChain::Window(std::size_t level) {
  if (level == 0) return stream_.Window();
  DecodingStage& stage = *decoders_[level - 1];
  // A decoder may use input and make nothing of it, such as blanks between digits, so this goes on
  // until there are bytes or the end.
  while (stage.taken == stage.decoded.size() && !stage.ended) {
    stage.decoded.clear();
    stage.taken = 0;
    ByteView input = Window(level - 1);
    // The level below has ended: what the decoder held back, such as a single hex digit, comes out
    // now.
    if (input.empty()) {
      stage.decoder->Finish(stage.decoded);
      stage.ended = true;
      break;
    }
    input = input.first(std::min(input.size(), decoder_input));
    // Only what was used is taken from the level below; the rest shows up in its window next time.
    Advance(level - 1, stage.decoder->Decode(input, stage.decoded, decoder_output));
    stage.ended = stage.decoder->Ended();
  }
  return ByteView(stage.decoded).subspan(stage.taken);
}

// `count` must stay within the window that the level gave last.
void FilterChain::Advance(std::size_t level, std::size_t count) {
  if (level == 0)
    stream_.Advance(count);
  else
    decoders_[level - 1]->taken += count;
}

void FilterChain::RestartDecoders() {
  for (const auto& stage : decoders_) {
    stage->decoder->Restart();
    // Decoded bytes that nobody has read yet belong to the old position.
    stage->decoded.clear();
    stage->taken = 0;
    stage->ended = false;
  }
}

/*
 * Compresses and expands zlib data in pieces, with zlib's state kept from call to call. A coder
 * takes its zlib stream from a spare place of the thread and puts it back when destroyed, so a
 * taken stream may carry leftovers and is reset before use. Encoding goes through a fixed block to
 * the sink; decoding writes straight into the caller's buffer, which grows by guesses and is cut
 * to what was made.
 */
#include "core/filters/flate.h"

#include <zlib.h>

#include <algorithm>
#include <new>

#include "core/filters/filters.h"

namespace {
constexpr std::size_t flate_block_size = 65536;
// How much room inflating gets at once; zlib keeps a window across the blocks.
constexpr std::size_t smallest_block = 1024;
constexpr std::size_t largest_block = 262144;
// zlib counts in 32 bits.
constexpr std::size_t largest_input = std::size_t{1} << 30;

// Setting zlib up costs more than coding a small object, and documents have thousands of
// those: each thread keeps the coder that it used last.
template <class Coder>
std::unique_ptr<Coder>& Spare() {
  thread_local std::unique_ptr<Coder> spare;
  return spare;
}

template <class Coder>
std::unique_ptr<Coder> TakeCoder() {
  // Moving out leaves the place empty, so a second coder alive at the same time gets its own.
  if (Spare<Coder>()) return std::move(Spare<Coder>());
  return std::make_unique<Coder>();
}
}  // namespace

// ---- Encoding ------------------------------------------------------------------

struct FlateEncoder::Deflater {
  Deflater() {
    if (deflateInit(&stream, Z_DEFAULT_COMPRESSION) != Z_OK) throw std::bad_alloc();
  }
  ~Deflater() { deflateEnd(&stream); }

  z_stream stream{};
  std::uint8_t block[flate_block_size];
};

FlateEncoder::FlateEncoder(int level) : deflater_(TakeCoder<Deflater>()) {
  // The reset comes first: changing the level of a stream with data under way could make zlib
  // compress that data.
  deflateReset(&deflater_->stream);
  deflateParams(&deflater_->stream, std::clamp(level, 1, 9), Z_DEFAULT_STRATEGY);
}

FlateEncoder::~FlateEncoder() {
  Spare<Deflater>() = std::move(deflater_);
}

bool FlateEncoder::Encode(ByteView data, ByteSink& next) {
  while (data.size() > largest_input) {
    if (!Run(data.first(largest_input), Z_NO_FLUSH, next)) return false;
    data = data.subspan(largest_input);
  }
  return Run(data, Z_NO_FLUSH, next);
}

bool FlateEncoder::Finish(ByteSink& next) {
  const bool good = Run({}, Z_FINISH, next);
  // The reset waits for the next Run, which then begins a new zlib stream.
  finished_ = true;
  return good;
}

bool FlateEncoder::Run(ByteView data, int flush, ByteSink& next) {
  z_stream& stream = deflater_->stream;
  if (finished_) deflateReset(&stream);
  finished_ = false;
  stream.next_in = const_cast<Bytef*>(data.data());
  stream.avail_in = static_cast<uInt>(data.size());
  // A full block may mean that zlib holds more output; a block with room left shows that there is
  // no more for now.
  do {
    stream.next_out = deflater_->block;
    stream.avail_out = flate_block_size;
    deflate(&stream, flush);
    const std::size_t made = flate_block_size - stream.avail_out;
    if (made > 0 && !next.Write({deflater_->block, made})) return false;
  } while (stream.avail_out == 0);
  return true;
}

Bytes qvFlateEncodeBuffer(ByteView data, int level) {
  struct Collector : ByteSink {
    bool Write(ByteView part) override {
      bytes.insert(bytes.end(), part.begin(), part.end());
      return true;
    }
    Bytes bytes;
  } collector;
  FlateEncoder encoder(level);
  encoder.Encode(data, collector);
  encoder.Finish(collector);
  return std::move(collector.bytes);
}

// ---- Decoding ------------------------------------------------------------------

struct FlateDecoder::Inflater {
  Inflater() {
    if (inflateInit(&stream) != Z_OK) throw std::bad_alloc();
  }
  ~Inflater() { inflateEnd(&stream); }

  z_stream stream{};
};

FlateDecoder::FlateDecoder() : inflater_(TakeCoder<Inflater>()) {
  Restart();
}

FlateDecoder::~FlateDecoder() {
  Spare<Inflater>() = std::move(inflater_);
}

void FlateDecoder::Restart() {
  inflateReset(&inflater_->stream);
  // Set each time, because a spare stream keeps the choice of its last user.
  inflateValidate(&inflater_->stream, checks_ ? 1 : 0);
  begun_ = ended_ = complete_ = false;
}

void FlateDecoder::IgnoreChecksum() {
  checks_ = false;
  Restart();
}

std::size_t FlateDecoder::Decode(ByteView data, Bytes& out, std::size_t room) {
  std::size_t blanks = 0;
  if (!begun_) {  // no compressed data begins with one
    while (blanks < data.size() && std::string_view(" \r\n\t").find(
                                       static_cast<char>(data[blanks])) != std::string_view::npos) {
      ++blanks;
    }
    // A piece of nothing but blanks is used up, and the search goes on with the next one. Once
    // data has begun, these characters belong to it.
    if (blanks == data.size()) return blanks;
    begun_ = true;
  }
  z_stream& stream = inflater_->stream;
  const std::size_t given = std::min(data.size() - blanks, largest_input);
  stream.next_in = const_cast<Bytef*>(data.data() + blanks);
  stream.avail_in = static_cast<uInt>(given);
  const std::size_t before = out.size();
  do {
    const std::size_t old = out.size();
    // With a room of 65536, 16384 bytes get all of it at once, while 100 bytes get 1024 and in
    // later turns as much as was made so far.
    const std::size_t likely =
        std::max({std::size_t{4} * stream.avail_in, old - before, smallest_block});
    const std::size_t part = std::min({likely, room, largest_block});
    out.resize(old + part);
    stream.next_out = out.data() + old;
    stream.avail_out = static_cast<uInt>(part);
    const int result = inflate(&stream, Z_NO_FLUSH);
    out.resize(old + part - stream.avail_out);
    complete_ = result == Z_STREAM_END;
    // Z_BUF_ERROR only says that input or space ran out, which the next call can mend; other
    // results end the data.
    ended_ = complete_ || (result != Z_OK && result != Z_BUF_ERROR);
  } while (!ended_ && stream.avail_out == 0 && out.size() - before < room);
  return blanks + given - stream.avail_in;
}

void FlateDecoder::Finish(Bytes& out) {
  const std::uint8_t none = 0;
  // Decode may have stopped for lack of room, so zlib can still hold output when the input is
  // gone.
  if (begun_ && !ended_) Decode({&none, 0}, out, SIZE_MAX - out.size());
  ended_ = true;
}

std::optional<Bytes> qvFlateDecodeBuffer(ByteView data, const Limits& limits, std::size_t* used) {
  FlateDecoder decoder;
  auto decoded = qvDecodeAll(decoder, data, limits, used);
  // An empty result is right for a complete stream of no bytes, but not for one that broke before
  // its first byte.
  if (decoded && decoded->empty() && !decoder.Complete()) return std::nullopt;
  return decoded;
}

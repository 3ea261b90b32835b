/*
 * Walks the headers of a JPEG 2000 code stream and estimates the library's bookkeeping without
 * decoding anything. EstimateMemory goes from marker to marker; ReadSize keeps the samples of a
 * tile and the number of components, and ReadPieces lets Pieces turn these into blocks and
 * precincts. The size therefore has to come before the coding styles, or they count as nothing.
 * The largest estimate of all headers wins, and doubles keep absurd sizes from overflowing.
 */
#include "imaging/jpeg2000/stream_memory.h"

#include <algorithm>
#include <cmath>

#include "imaging/coding/byte_reader.h"

namespace {

enum Marker : std::uint16_t {
  Start = 0xFF4F,
  Size = 0xFF51,
  Coding = 0xFF52,
  CodingOfComponent = 0xFF53,
  TilePart = 0xFF90,
  Data = 0xFF93,
};

// How each component of a tile is cut into pieces. Sizes are powers of two.
struct Pieces {
  Pieces(NumberReader& reader, bool has_precincts) {
    levels = std::min<int>(reader.Byte(), most_levels);
    // Stored as an exponent less 2: a 4 means blocks of 2 to the 6th, 64 samples.
    block_width = reader.Byte() + 2;
    block_height = reader.Byte() + 2;
    reader.Skip(2);
    // One byte for each resolution, which is one more than the levels.
    if (has_precincts) precincts = reader.Take(static_cast<std::uint64_t>(levels) + 1);
  }

  // Each level halves the picture; the first one counted is the smallest.
  void Count(double samples) {
    for (int level = 0; level <= levels; ++level) {
      // With 5 levels and 1,048,576 samples, level 0 has 1024 of them and level 5 has all.
      const double here = std::ldexp(samples, -2 * (levels - level));
      const auto index = static_cast<std::size_t>(level);
      // Without a size of its own a level gets 0xFF, precincts of 32768 by 32768. The low four
      // bits are the width's exponent, the high four the height's.
      const int sizes = index < precincts.size() ? precincts[index] : 0xFF;
      const int width = sizes & 15, height = sizes >> 4, halved = level > 0 ? 1 : 0;
      // A block can't be larger than its precinct, which above the smallest level is halved each
      // way among the bands. Precincts of 0x55 with blocks of 64 give exponents of 4 and 4: one
      // block for every 256 samples.
      blocks += std::ldexp(here, -std::clamp(width - halved, 0, block_width) -
                                     std::clamp(height - halved, 0, block_height));
      most_precincts = std::max(most_precincts, std::ldexp(here, -width - height));
    }
  }

  static constexpr int most_levels = 32;
  int levels, block_width, block_height;
  std::span<const std::uint8_t> precincts;
  double blocks = 0;
  double most_precincts = 1;
};

class StreamHeaders {
 public:
  explicit StreamHeaders(std::span<const std::uint8_t> stream)
      : reader_(stream, NumberReader::First::HighByte) {}

  double EstimateMemory() {
    if (reader_.Word() != Start) return 0;
    std::size_t tile_part = 0;
    std::uint32_t tile_part_size = 0;
    while (reader_.IsGood()) {
      const std::size_t begin = reader_.Position();
      const std::uint16_t marker = reader_.Word();
      if (marker == Data) {
        if (tile_part_size == 0) break;  // the last one
        // The size counts from the tile part's own marker. The second bound keeps the walk moving
        // forward when the size is too small.
        reader_.Seek(std::max(tile_part + tile_part_size, begin + 2));
        continue;
      }
      // The length counts its own two bytes but not the marker: at 2 with length 41 the next
      // marker is at 45. Seeking there lets the readers below leave a segment half read.
      const std::size_t end = begin + 2 + std::max<std::size_t>(reader_.Word(), 2);
      if (marker == Size) ReadSize();
      if (marker == Coding || marker == CodingOfComponent) ReadPieces(marker);
      if (marker == TilePart) {
        tile_part = begin;
        reader_.Skip(2);
        tile_part_size = reader_.Long();
      }
      reader_.Seek(end);
    }
    return memory_;
  }

 private:
  void ReadSize() {
    // From here the order of the reads is that of the fields. Subsampling isn't read, so each
    // component counts at full size.
    reader_.Skip(2);
    const double right = reader_.Long(), bottom = reader_.Long();
    const double left = reader_.Long(), top = reader_.Long();
    const double tile_width = reader_.Long(), tile_height = reader_.Long();
    reader_.Skip(8);
    components_ = reader_.Word();
    // One tile at a time.
    samples_ = std::max(std::min(right - left, tile_width), 0.0) *
               std::max(std::min(bottom - top, tile_height), 0.0);
  }

  void ReadPieces(std::uint16_t marker) {
    constexpr double bytes_of_block = 2200, bytes_of_packet = 2;
    // A component's number takes two bytes once there are 257 or more.
    if (marker == CodingOfComponent) reader_.Skip(components_ < 257 ? 1 : 2);
    const bool has_precincts = reader_.Byte() & 1;
    if (marker == Coding) {
      reader_.Skip(1);
      layers_ = reader_.Word();
      reader_.Skip(1);
    }
    Pieces pieces(reader_, has_precincts);
    pieces.Count(samples_);
    const double packets = (layers_ + 1.0) * (pieces.levels + 1) * pieces.most_precincts;
    // A style for one component is counted as if all had it. The layers are those of the last
    // general style.
    memory_ = std::max(memory_,
                       components_ * (pieces.blocks * bytes_of_block + packets * bytes_of_packet));
  }

  NumberReader reader_;
  double samples_ = 0;  // of a component in a tile
  int components_ = 0;
  int layers_ = 0;
  double memory_ = 0;
};

}  // namespace

double img_jp2_stream_memory(std::span<const std::uint8_t> stream) {
  return StreamHeaders(stream).EstimateMemory();
}

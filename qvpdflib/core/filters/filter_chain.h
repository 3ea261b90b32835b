// The filters through which a stream's Read and Write pass, so that data is compressed,
// encoded and encrypted while it is written, and comes back while it is read, without the
// writer or reader knowing. The stream owns its chain.
//
// Filters decode on a stream that is opened for reading only, and encode on all others.
// Whatever the order of the switches, written data passes pictures, run lengths, ASCII85,
// ASCIIHex, Flate and the cipher in this order, and read data the other way round.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "core/filters/coder.h"
#include "core/filters/filters.h"

class qvCipherContext;
class qvIOBasic;

class FilterChain {
 public:
  explicit FilterChain(qvIOBasic& stream);
  ~FilterChain();
  FilterChain(const FilterChain&) = delete;
  FilterChain& operator=(const FilterChain&) = delete;

  // ---- Switches ----
  // Switching an encoder off writes the end of its data, and before that the end of what the
  // encoders ahead of it hold; those behind it go on. Failures are kept by the stream.

  // Level 1 is quick, 9 small, 0 switches off; answers the level before.
  int SetFlate(int level);
  void SetASCII85(bool on);
  void SetASCIIHexEncode(bool on);
  void SetRunLengthEncode(bool on);
  // A copy of the key goes with the data; null switches off.
  void SetEncryptionKey(const qvCipherContext* key);

  // The text and Flate filters of a set, and no others, in the order in which a stream
  // dictionary names them: the first one named is the first to decode. 0 ends them all; the
  // cipher stays.
  void SetFilters(std::uint32_t filter_set, int flate_level = 6);
  // What a dictionary must name for the data that is being written.
  std::uint32_t GetFilters() const;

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
  using Setting = std::pair<FilterId, int>;  // a filter and the value it is on with

  bool IsReading() const;
  // The value with which a filter was switched on; 0 = it is off.
  int ValueOf(FilterId filter) const;
  std::vector<Setting> Settings() const;
  void Switch(FilterId filter, int value);
  void Remove(FilterId filter);
  // Where a filter belongs by the fixed order.
  std::size_t PlaceOf(FilterId filter) const;
  void Insert(std::size_t place, FilterId filter, int value);
  void InsertEncoder(std::size_t place, FilterId filter, int value, std::unique_ptr<Encoder> coder);
  void InsertDecoder(std::size_t place, FilterId filter, int value, std::unique_ptr<Decoder> coder);

  // Level 0 is the stream itself, level n what the n-th decoder makes.
  ByteView Window(std::size_t level);
  void Advance(std::size_t level, std::size_t count);

  qvIOBasic& stream_;
  std::unique_ptr<Medium> medium_;
  std::vector<std::unique_ptr<EncodingStage>> encoders_;  // the last one writes to the medium
  std::vector<std::unique_ptr<DecodingStage>> decoders_;  // the first one reads the medium
};

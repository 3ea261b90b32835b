// The bytes of a stream object. As long as nobody changes them they stay where they are, in the
// file that they were read from, and a save copies them from there, still encoded. Data that is
// set from the program is compressed once, when it is first written.
#pragma once

#include <cstdint>
#include <optional>

#include "core/coder.h"
#include "core/variant.h"
#include "platform/base.h"

class qvPDFSource;

class qvPDFStreamBody {
 public:
  qvPDFStreamBody() = default;
  // Data as it stands in a file. The length is what the file says (a number or a reference);
  // it is checked when the bytes are needed.
  qvPDFStreamBody(qvPDFSource& source, std::uint32_t number, std::uint16_t generation,
                  std::int64_t position, qvVariant length);

  // The entries Filter and DecodeParms, as they will be written.
  const qvVariant& GetFilter() const { return filter_; }
  const qvVariant& GetDecodeParms() const { return parameters_; }
  void SetFilter(qvVariant filter, qvVariant parameters);

  // The data decoded through all its filters. Filters that make pictures (DCT, JPX, JBIG2,
  // CCITT) need more than the bytes: with `picture_filter` decoding stops before such a filter
  // and names it (0 = none); without, it fails. Nothing as well when the data is damaged from
  // its beginning, has more than two filters, or passes the limits.
  std::optional<Bytes> GetData(std::uint32_t* picture_filter = nullptr) const;
  // The bytes as the filters left them, decrypted.
  std::optional<Bytes> GetEncodedData() const;
  bool IsEmpty() const;

  // New data. Saving compresses it, unless it shall stay as it is.
  void SetData(Bytes data, bool compress = true);
  // New data that is encoded already.
  void SetEncodedData(Bytes data, qvVariant filter, qvVariant parameters = {});

 private:
  friend class StreamWrapper;

  // In the file, measured; false when the bytes can't be found.
  bool Locate() const;
  void Encode() const;

  mutable Bytes data_;
  mutable qvVariant filter_;
  qvVariant parameters_;
  bool is_plain_ = false;  // `data_` is still to be compressed

  // The place in a file, instead of the data.
  qvWeak<qvPDFSource> source_;
  std::int64_t position_ = 0;
  mutable qvVariant length_;
  std::uint32_t number_ = 0;
  std::uint16_t generation_ = 0;
};

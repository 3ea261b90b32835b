// The bytes of a stream object. As long as nobody changes them they stay where they are, in the
// file that they were read from, and a save copies them from there, still encoded. Data that is
// set from the program is compressed once, when it is first written.
#pragma once

#include <cstdint>
#include <optional>

#include "core/ciphers/sha256.h"
#include "core/filters/coder.h"
#include "core/values/variant.h"
#include "platform/base.h"

class qvEncodedBytes;
class qvPDFSource;
class StreamWrapper;

class qvPDFStreamBody {
 public:
  // Where a stream stands in its file.
  struct Place {
    std::uint32_t number = 0;  // of the object
    std::uint16_t generation = 0;
    std::int64_t position = 0;
    qvVariant length;  // what the file says, a number or a reference: not always true
  };

  qvPDFStreamBody() = default;  // empty
  // The dictionary is the stream's own, from which the entries about the body are taken out.
  qvPDFStreamBody(qvPDFSource& source, Place place, qvDictionary& dictionary);

  // The entries Filter and DecodeParms, as they stand in the file and will be written.
  const qvVariant& GetFilter() const { return filter_; }
  const qvVariant& GetDecodeParms() const { return parameters_; }

  // The data decoded through all its filters. Filters that make pictures (DCT, JPX, JBIG2,
  // CCITT) need more than the bytes: with `picture_filter` decoding stops before such a one and
  // names it (0 = there was none); without, it fails. Nothing as well when the data can't be
  // decoded or passes the limits: those of the document, and a sound proportion to the encoded
  // form.
  std::optional<Bytes> GetData(int* picture_filter = nullptr) const;
  // The same for data that says where objects are or holds them, with closer limits.
  std::optional<Bytes> GetObjectData() const;
  // The bytes as the filters left them, decrypted.
  std::optional<Bytes> GetEncodedData() const;
  std::optional<qvEncodedBytes> OpenEncodedData() const;
  std::optional<qvSHA256Context::Digest> MakeDigest() const;  // of those
  // Is it known to hold nothing?
  bool IsEmpty() const;

  // New data. Saving compresses it, unless it shall stay as it is.
  void SetData(Bytes data, bool compress = true);
  // New data that is encoded already.
  void SetEncodedData(Bytes data, qvVariant filter, qvVariant parameters = {});

  // Writes the rest of the stream object that the stream is at: the entries about the body, the
  // end of the dictionary, and the bytes up to "endstream". False when they can't be had.
  bool Write(StreamWrapper& stream, std::string_view type) const;

 private:
  std::optional<Bytes> Decode(int* picture_filter, std::uint64_t always_allowed) const;
  bool IsInFile() const { return place_.number != 0; }
  // The real length in the file; -1 when there is no file any more.
  std::int64_t Measure() const;
  void Compress() const;
  bool Describe(StreamWrapper& stream) const;
  // The name of the stream's own crypt filter; empty without one.
  std::string_view GetCryptFilter() const;
  template <class Take>
  bool ReadFile(const Take& take) const;

  mutable Bytes data_;
  mutable qvVariant filter_;
  qvVariant parameters_;
  mutable bool to_compress_ = false;

  // Of data that still stands in a file:
  qvWeak<qvPDFSource> source_;
  mutable Place place_;
  mutable bool is_measured_ = false;
  qvName type_;
};

// The encoded bytes of a stream for who goes through them from front to back: large ones are taken
// from the file piece by piece, and never held as a whole. The file stays open for them, whatever
// becomes of the document.
#pragma once

#include <cstdint>
#include <memory>

#include "core/filters/coder.h"

class qvIOBasic;

class qvEncodedBytes {
 public:
  explicit qvEncodedBytes(Bytes held);
  qvEncodedBytes(std::shared_ptr<qvIOBasic> file, std::int64_t position, std::uint64_t size);

  std::uint64_t GetSize() const { return size_; }
  // As many as are at hand from that place on; none at the end, or when the file can't be read any
  // more. Valid until somebody reads from the file again.
  ByteView From(std::uint64_t place);

 private:
  Bytes held_;
  std::shared_ptr<qvIOBasic> file_;
  std::int64_t position_ = 0;
  std::uint64_t size_;
};

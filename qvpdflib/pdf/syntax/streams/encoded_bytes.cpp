/*
 * Serves a stream's encoded bytes from memory, or else through the file's own window, which may
 * reach past the end of the stream and is therefore cut to what is left of the size.
 */
#include "pdf/syntax/streams/encoded_bytes.h"

#include <algorithm>

#include "core/streams/stream.h"

qvEncodedBytes::qvEncodedBytes(Bytes held) : held_(std::move(held)), size_(held_.size()) {}

qvEncodedBytes::qvEncodedBytes(std::shared_ptr<qvIOBasic> file, std::int64_t position,
                               std::uint64_t size)
    : file_(std::move(file)), position_(position), size_(size) {}

ByteView qvEncodedBytes::From(std::uint64_t place) {
  if (place >= size_) return {};
  if (!file_) return ByteView(held_).subspan(place);
  if (!file_->SetPos(position_ + static_cast<std::int64_t>(place))) return {};
  const ByteView window = file_->Window();
  return window.first(std::min<std::uint64_t>(window.size(), size_ - place));
}

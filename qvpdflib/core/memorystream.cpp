/*
 * A stream over memory, whose use_ decides what it may do: grow its own block, fill a fixed one,
 * read foreign bytes or merely count. Reading goes through view_, writing through block_, so view_
 * has to be set again whenever block_ changes. length_ is how far the content goes, size_ the
 * room.
 */
#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>

#include "core/stream.h"

// Room is reserved, but block_ stays empty. For a fixed stream size_ is also the limit of writing.
qvBasicStream::qvBasicStream(std::size_t size, bool growable)
    : size_(static_cast<std::int64_t>(size)), use_(growable ? Use::Own : Use::Fixed) {
  block_.reserve(size);
}

qvBasicStream::~qvBasicStream() = default;

// Only the span is kept, so the bytes must outlive the stream.
std::unique_ptr<qvBasicStream> qvBasicStream::Over(std::span<const std::uint8_t> bytes) {
  auto stream = std::make_unique<qvBasicStream>();
  stream->view_ = bytes;
  stream->length_ = stream->size_ = static_cast<std::int64_t>(bytes.size());
  stream->use_ = Use::Foreign;
  stream->access_ = StreamAccess::Read;
  return stream;
}

// The view is taken before the move and stays right, because a moved vector hands over its buffer.
// The use remains Foreign, so writes are refused.
std::unique_ptr<qvBasicStream> qvBasicStream::Owning(std::vector<std::uint8_t> bytes) {
  auto stream = Over(bytes);
  stream->block_ = std::move(bytes);  // the bytes stay where they are
  return stream;
}

std::unique_ptr<qvBasicStream> qvBasicStream::Counting() {
  auto stream = std::make_unique<qvBasicStream>();
  stream->use_ = Use::Count;
  stream->access_ = StreamAccess::Write;
  return stream;
}

// ---- Position ------------------------------------------------------------------

bool qvBasicStream::Move(std::int64_t offset, StreamOrigin origin) {
  const std::int64_t target = MoveTarget(offset, origin);
  if (target < 0) return false;
  position_ = target;
  Moved();
  return true;
}

std::int64_t qvBasicStream::GetSize() const {
  return std::max(size_, length_);
}

// Foreign bytes can only be cut, a fixed stream ends at its room, and a growing one is filled up
// with zeros. The position isn't moved, even when it then lies past the end.
void qvBasicStream::SetLength(std::int64_t length) {
  length = std::max<std::int64_t>(length, 0);
  if (use_ == Use::Fixed) length = std::min(length, size_);
  if (use_ == Use::Foreign) {
    length = std::min(length, length_);
    view_ = view_.first(static_cast<std::size_t>(length));
  } else if (use_ != Use::Count) {
    block_.resize(static_cast<std::size_t>(length));
    view_ = block_;
  }
  length_ = length;
}

// ---- Bytes ---------------------------------------------------------------------

std::span<const std::uint8_t> qvBasicStream::Window() {
  const auto position = static_cast<std::size_t>(position_);
  if (position >= view_.size() || access_ == StreamAccess::Write) return {};
  return view_.subspan(position);
}

void qvBasicStream::Advance(std::size_t count) {
  position_ += static_cast<std::int64_t>(count);
}

std::size_t qvBasicStream::RawRead(void* buffer, std::size_t count) {
  const auto position = static_cast<std::size_t>(position_);
  if (position >= view_.size()) return 0;
  count = std::min(count, view_.size() - position);
  if (count > 0) std::memcpy(buffer, view_.data() + position, count);
  position_ += static_cast<std::int64_t>(count);
  return count;
}

std::size_t qvBasicStream::RawWrite(const void* data, std::size_t count) {
  if (count == 0) return 0;
  const std::int64_t end = position_ + static_cast<std::int64_t>(count);
  const bool fits = end <= size_;
  // What doesn't fit is refused as a whole: with 10 bytes of room, 3 bytes at position 8 write
  // nothing.
  if (use_ == Use::Foreign || (use_ == Use::Fixed && !fits)) {
    SetFailed();
    return 0;
  }
  if (use_ != Use::Count) {
    const auto* bytes = static_cast<const std::uint8_t*>(data);
    const auto position = static_cast<std::size_t>(position_);
    try {
      // A position past the end leaves a gap, which is filled with zeros. Then the bytes that
      // overlap the block are replaced and the rest is appended: 5 bytes at position 8 of 10
      // replace 2 and add 3. The data mustn't lie in block_ itself, which may move here.
      if (position > block_.size()) block_.resize(position);
      const std::size_t over = std::min(count, block_.size() - position);
      if (over > 0) std::memcpy(block_.data() + position, bytes, over);
      block_.insert(block_.end(), bytes + over, bytes + count);
    } catch (const std::exception&) {  // no memory
      SetFailed();
      return 0;
    }
    view_ = block_;
    // The room grows in steps of at least 256, so GetSize can tell more than was written: 10 bytes
    // in a growable stream of size 0 make it 256.
    if (!fits) size_ += std::max<std::int64_t>(static_cast<std::int64_t>(count) + 1, 256);
  }
  position_ = end;
  length_ = std::max(length_, end);
  return count;
}

// An owned block is moved out without copying; bytes that are only viewed are copied. The stream
// is empty afterwards but keeps its use, so a fixed one has no room left.
std::vector<std::uint8_t> qvBasicStream::Detach() {
  std::vector<std::uint8_t> bytes = std::move(block_);
  if (use_ == Use::Foreign && bytes.empty()) bytes.assign(view_.begin(), view_.end());
  block_.clear();
  view_ = {};
  position_ = length_ = size_ = 0;
  Moved();
  return bytes;
}

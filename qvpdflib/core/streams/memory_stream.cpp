/*
 * Keeps a stream in memory in one of four uses: Own grows, Fixed refuses what goes past its size,
 * Foreign reads a view of other bytes, Count stores nothing. length_ is the end of the data, size_
 * what GetSize reports and capacity_ what is really allocated. Reading goes through view_, so
 * ShowBlock has to follow whatever changes the length or moves the block.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "core/streams/stream.h"

qvBasicStream::qvBasicStream(std::size_t size, bool growable)
    : size_(static_cast<std::int64_t>(size)), use_(growable ? Use::Own : Use::Fixed) {
  if (size > 0 && !Reserve(size_)) throw std::bad_alloc();
}

qvBasicStream::~qvBasicStream() = default;

// The block comes from realloc, so it must go back through free and not delete[].
void qvBasicStream::Freer::operator()(std::uint8_t* block) const {
  std::free(block);
}

std::unique_ptr<qvBasicStream> qvBasicStream::Over(std::span<const std::uint8_t> bytes) {
  auto stream = std::make_unique<qvBasicStream>();
  stream->view_ = bytes;
  stream->length_ = stream->size_ = static_cast<std::int64_t>(bytes.size());
  stream->use_ = Use::Foreign;
  stream->access_ = StreamAccess::Read;
  return stream;
}

std::unique_ptr<qvBasicStream> qvBasicStream::Owning(std::vector<std::uint8_t> bytes) {
  auto stream = Over(bytes);
  stream->taken_ = std::move(bytes);  // the bytes stay where they are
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
  // Moving may go past the data up to the size. In a fixed block of 1000 with 100 bytes written, a
  // move to 500 is accepted; a write there first fills 100 to 499 with zeros.
  const std::int64_t target = MoveTarget(offset, origin);
  if (target < 0) return false;
  position_ = target;
  Moved();
  return true;
}

std::int64_t qvBasicStream::GetSize() const {
  // SetLength can raise length_ above size_.
  return std::max(size_, length_);
}

void qvBasicStream::SetLength(std::int64_t length) {
  length = std::max<std::int64_t>(length, 0);
  // Foreign bytes can be shortened but not extended, and a fixed block ends at its size. Asking
  // 150 of 100 foreign bytes leaves 100.
  if (use_ == Use::Foreign) length = std::min(length, length_);
  if (use_ == Use::Fixed) length = std::min(length, size_);
  // When memory runs out, the old length and view stay as they were.
  if (length > length_ && !FillUpTo(length)) return;
  length_ = length;
  ShowBlock();
}

// The system moves the pages of large blocks, so growing copies and clears next to nothing.
bool qvBasicStream::Reserve(std::int64_t end) {
  const auto needed = static_cast<std::size_t>(end);
  if (use_ == Use::Count || needed <= capacity_) return true;
  // Doubling keeps many small writes from reallocating each time: 100 bytes needed at a capacity
  // of 64 give 128.
  const std::size_t capacity = std::max({needed, 2 * capacity_, std::size_t{64}});
  void* block = std::realloc(block_.get(), capacity);
  // The old block is still valid after a failed realloc, and block_ still holds it.
  if (!block) {
    SetFailed();
    return false;
  }
  // realloc has already dealt with the old block; without release, reset would free it a second
  // time.
  static_cast<void>(block_.release());
  block_.reset(static_cast<std::uint8_t*>(block));
  capacity_ = capacity;
  return true;
}

// Bytes that nobody wrote are zeros.
bool qvBasicStream::FillUpTo(std::int64_t position) {
  if (!Reserve(position)) return false;
  if (use_ != Use::Count) std::fill(&block_[0] + length_, &block_[0] + position, std::uint8_t{0});
  length_ = position;
  return true;
}

void qvBasicStream::ShowBlock() {
  if (use_ == Use::Foreign)
    view_ = view_.first(static_cast<std::size_t>(length_));
  else if (use_ != Use::Count)
    view_ = {block_.get(), static_cast<std::size_t>(length_)};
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
  // Checked before anything changes: a write that doesn't fit is refused whole, with no part of it
  // stored.
  if (use_ == Use::Foreign || (use_ == Use::Fixed && !fits)) {
    SetFailed();
    return 0;
  }
  // Room for the end is made first, then a gap before the position is filled.
  if (!Reserve(end) || (position_ > length_ && !FillUpTo(position_))) return 0;
  if (use_ != Use::Count) std::memcpy(block_.get() + position_, data, count);
  // The reported size grows in steps of its own. 10 bytes into an empty stream make it 256; 300
  // more at 250 add 301, which gives 557.
  if (!fits) size_ += std::max<std::int64_t>(static_cast<std::int64_t>(count) + 1, 256);
  position_ = end;
  length_ = std::max(length_, end);
  ShowBlock();
  return count;
}

std::vector<std::uint8_t> qvBasicStream::Detach() {
  // A vector taken by Owning goes out without copying while its full length is in use. Bytes of
  // the own block are copied, which must happen before the block is freed below.
  std::vector<std::uint8_t> bytes = std::move(taken_);
  if (bytes.size() != view_.size()) bytes.assign(view_.begin(), view_.end());
  taken_.clear();
  block_.reset();
  capacity_ = 0;
  view_ = {};
  position_ = length_ = size_ = 0;
  Moved();
  return bytes;
}

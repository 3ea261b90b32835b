/*
 * One 64 KB buffer serves reading ahead and collecting small writes. start_ and count_ tell which
 * stretch of the medium it holds, and dirty_ whether that stretch still has to be written. Window
 * and RawRead fetch through Fill, RawWrite collects, and Flush writes out before the buffer gets
 * other contents. The medium itself is reached through ReadMedium, WriteMedium, ResizeMedium and
 * MeasureMedium, which derived classes supply.
 */
#include <algorithm>
#include <cstring>

#include "core/streams/stream.h"

namespace {
constexpr std::size_t buffer_size = 65536;
// Jumping through a document meets small objects; only who reads on gets full buffers.
constexpr std::size_t first_read = 16384;
// Must stay a power of two, as Fill rounds down with a mask.
constexpr std::int64_t page_size = 4096;
}  // namespace

// Drops buffered bytes without writing them, so Flush has to come before. In measured_, -2 means
// not asked yet, while a measured -1 means that the medium can't tell.
void qvBufferedStream::Restart() {
  start_ = position_ = reached_ = 0;
  count_ = 0;
  dirty_ = false;
  measured_ = -2;
  Moved();
}

// ---- Position ------------------------------------------------------------------

bool qvBufferedStream::Move(std::int64_t offset, StreamOrigin origin) {
  const std::int64_t target = MoveTarget(offset, origin);
  if (target < 0) return false;
  position_ = target;
  Moved();
  return true;
}

// The medium is measured once and reached_ covers what was written since. With 100 bytes measured,
// 20 bytes written at 90 make the size 110, even while they are still in the buffer.
std::int64_t qvBufferedStream::GetSize() const {
  if (measured_ == -2) measured_ = MeasureMedium();
  return measured_ < 0 ? -1 : std::max(measured_, reached_);
}

std::int64_t qvBufferedStream::GetLength() const {
  return std::max(GetSize(), reached_);
}

// Flush has to come first: bytes written out after the cut would lengthen the medium again.
// reached_ goes back to 0, or the old end would hide a shorter length.
void qvBufferedStream::SetLength(std::int64_t length) {
  length = std::max<std::int64_t>(length, 0);
  if (!Flush() || !ResizeMedium(length)) {
    SetFailed();
    return;
  }
  measured_ = length;
  reached_ = 0;
  count_ = 0;
}

// ---- Reading -------------------------------------------------------------------

// A medium that ends before its own length (a file that was cut, a disk that is gone) must not
// pass for a short document. A network may only hiccup, so it is asked twice.
std::size_t qvBufferedStream::ReadPart(std::int64_t position, void* buffer, std::size_t count) {
  std::size_t got = ReadMedium(position, buffer, count);
  // Reading 100 bytes at 950 of 1000 gives 50 and is no loss, as 950 + 50 reaches the size. With
  // an unknown size, -1, nothing counts as short.
  const auto is_short = [&] {
    return got < count && position + static_cast<std::int64_t>(got) < GetSize();
  };
  if (is_short()) {
    got += ReadMedium(position + static_cast<std::int64_t>(got),
                      static_cast<std::uint8_t*>(buffer) + got, count - got);
  }
  if (is_short()) {
    // The first missing byte is what TryAgain asks for later.
    lost_position_ = position + static_cast<std::int64_t>(got);
    SetLacksBytes(true);
  }
  return got;
}

bool qvBufferedStream::TryAgain() {
  std::uint8_t byte = 0;
  if (Failed() && ReadMedium(lost_position_, &byte, 1) == 1) SetLacksBytes(false);
  return !Failed();
}

// Flush comes first because the new bytes overwrite the buffer.
void qvBufferedStream::Fill() {
  Flush();
  if (!buffer_) buffer_ = std::make_unique_for_overwrite<std::uint8_t[]>(buffer_size);
  // Standing right behind the buffered bytes means reading on, which fetches 65536 bytes from
  // there. A jump to 10000 starts at 8192 instead and fetches 16384 bytes, which still covers the
  // position, as rounding takes off at most 4095.
  const bool reads_on = position_ == start_ + static_cast<std::int64_t>(count_);
  // After a jump, the bytes just before come along for whoever steps back a little.
  start_ = reads_on ? position_ : position_ & ~(page_size - 1);
  const std::size_t wanted = reads_on ? buffer_size : first_read;
  count_ = ReadMedium(start_, buffer_.get(), wanted);
  // Bytes that are only read ahead are not missed yet.
  if (!IsBuffered(position_)) count_ = ReadPart(start_, buffer_.get(), wanted);
}

std::span<const std::uint8_t> qvBufferedStream::Window() {
  if (access_ == StreamAccess::Write) return {};
  if (!IsBuffered(position_)) Fill();
  if (!IsBuffered(position_)) return {};
  const auto offset = static_cast<std::size_t>(position_ - start_);
  return {buffer_.get() + offset, count_ - offset};
}

// Nothing is checked here; the count must stay within the last window. Stepping exactly to its end
// makes the next Fill read on.
void qvBufferedStream::Advance(std::size_t count) {
  position_ += static_cast<std::int64_t>(count);
}

std::size_t qvBufferedStream::RawRead(void* buffer, std::size_t count) {
  auto* out = static_cast<std::uint8_t*>(buffer);
  std::size_t done = 0;
  while (done < count) {
    const std::size_t left = count - done;
    if (!IsBuffered(position_)) {
      // Unwritten bytes must reach the medium before it is read past the buffer. The empty buffer
      // is then put at the new position, so that the next Fill sees reading on.
      if (left >= buffer_size) {  // large blocks go straight to their place
        Flush();
        const std::size_t got = ReadPart(position_, out + done, left);
        position_ += static_cast<std::int64_t>(got);
        start_ = position_;
        count_ = 0;
        return done + got;
      }
      Fill();
      if (!IsBuffered(position_)) break;
    }
    const auto offset = static_cast<std::size_t>(position_ - start_);
    const std::size_t part = std::min(left, count_ - offset);
    std::memcpy(out + done, buffer_.get() + offset, part);
    position_ += static_cast<std::int64_t>(part);
    done += part;
  }
  return done;
}

// ---- Writing -------------------------------------------------------------------

std::size_t qvBufferedStream::RawWrite(const void* data, std::size_t count) {
  if (count == 0) return 0;
  const std::int64_t end = position_ + static_cast<std::int64_t>(count);
  // A write joins when it leaves no gap and fits. With 100 unwritten bytes from 0, 50 bytes at 100
  // or at 80 join; at 200 they don't, since the gap between would be written with whatever the
  // buffer holds there.
  const bool joins = dirty_ && position_ >= start_ &&
                     position_ <= start_ + static_cast<std::int64_t>(count_) &&
                     end <= start_ + static_cast<std::int64_t>(buffer_size);
  if (!joins) {
    // What was read ahead would be stale after this write.
    if (!Flush()) return 0;
    start_ = position_;
    count_ = 0;
  }
  if (count < buffer_size) {
    if (!buffer_) buffer_ = std::make_unique_for_overwrite<std::uint8_t[]>(buffer_size);
    std::memcpy(buffer_.get() + (position_ - start_), data, count);
    // Overwriting in the middle must not shorten what is to be written.
    count_ = std::max(count_, static_cast<std::size_t>(end - start_));
    dirty_ = true;
  } else {
    if (!WriteMedium(position_, data, count)) {
      SetFailed();
      return 0;
    }
    start_ = end;
  }
  position_ = end;
  reached_ = std::max(reached_, end);
  return count;
}

bool qvBufferedStream::Flush() {
  if (dirty_) {
    // Cleared before the attempt, so a block that failed isn't written again later; the failure
    // stays in Failed().
    dirty_ = false;
    if (!WriteMedium(start_, buffer_.get(), count_)) SetFailed();
  }
  return !Failed();
}

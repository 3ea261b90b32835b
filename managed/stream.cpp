/*
 * Implements the ready streams over memory and over the standard library. The memory ones share
 * one position and one way of reading through bytes_, which IqvMemoryStream points at its own
 * storage again after each change. IqvStandardStream reads and seeks on the stream buffer directly
 * but writes through the stream itself, so reading and writing have separate ways to fail.
 */
#include "managed/stream.h"

#include <algorithm>
#include <istream>
#include <ostream>

namespace Varkel::Folvane {

// ---- Memory ----------------------------------------------------------------------------

std::optional<std::size_t> IqvSpanStream::Read(std::span<std::uint8_t> buffer) {
  // The position never passes the end, so the subtraction can't wrap. With 10 bytes and position
  // 8, a buffer of 4 gets 2 bytes, and the next call returns 0.
  const std::size_t count = std::min(buffer.size(), bytes_.size() - position_);
  std::ranges::copy(bytes_.subspan(position_, count), buffer.begin());
  position_ += count;
  return count;
}

bool IqvSpanStream::SetPosition(std::int64_t position) {
  // The length itself is allowed: it is the end, where reading gives 0 bytes and writing appends.
  if (position < 0 || position > Length()) return false;
  position_ = static_cast<std::size_t>(position);
  return true;
}

IqvMemoryStream::IqvMemoryStream(std::vector<std::uint8_t> bytes)
    : IqvSpanStream({}), own_(std::move(bytes)) {
  // The base is built before own_, so bytes_ can only be set here.
  bytes_ = own_;
}

bool IqvMemoryStream::Write(std::span<const std::uint8_t> bytes) {
  // Writing overwrites first and grows only as needed: 5 bytes at position 8 of 10 make 13, but at
  // position 2 the size stays 10. As resizing may move the storage, bytes_ is set again below.
  own_.resize(std::max(own_.size(), position_ + bytes.size()));
  std::ranges::copy(bytes, own_.data() + position_);
  position_ += bytes.size();
  bytes_ = own_;
  return true;
}

bool IqvMemoryStream::CutOff() {
  own_.resize(position_);
  bytes_ = own_;
  return true;
}

// ---- The standard library --------------------------------------------------------------

IqvStandardStream::IqvStandardStream(std::iostream& stream) : in_(&stream), out_(&stream) {}

bool IqvStandardStream::CanRead() const {
  return in_ && !in_->fail();
}

std::optional<std::size_t> IqvStandardStream::Read(std::span<std::uint8_t> buffer) {
  if (!CanRead()) return {};
  // Past the stream's own read, which takes the end for a failure.
  try {
    return static_cast<std::size_t>(in_->rdbuf()->sgetn(
        reinterpret_cast<char*>(buffer.data()), static_cast<std::streamsize>(buffer.size())));
  } catch (const std::ios::failure&) {
    return {};
  }
}

bool IqvStandardStream::CanWrite() const {
  return out_ && !out_->fail();
}

bool IqvStandardStream::Write(std::span<const std::uint8_t> bytes) {
  return out_ && out_->write(reinterpret_cast<const char*>(bytes.data()),
                             static_cast<std::streamsize>(bytes.size()));
}

bool IqvStandardStream::Flush() {
  return !out_ || out_->flush();
}

std::int64_t IqvStandardStream::LengthBehind() const {
  if (!CanWrite()) return 0;
  std::streambuf& buffer = *out_->rdbuf();
  // Seeking by 0 only asks for the place where writing goes on. A negative answer means that the
  // buffer can't seek, and then nothing counts as left behind. At 600 of 1000 bytes the result is
  // 400, and the old place is restored before returning.
  const std::int64_t position = buffer.pubseekoff(0, std::ios::cur, std::ios::out);
  if (position < 0) return 0;
  const std::int64_t length = buffer.pubseekoff(0, std::ios::end, std::ios::out);
  buffer.pubseekpos(position, std::ios::out);
  return length - position;
}

bool IqvStandardStream::CanSeek() const {
  return Position() >= 0;
}

std::int64_t IqvStandardStream::Position() const {
  return CanRead() ? std::int64_t{in_->rdbuf()->pubseekoff(0, std::ios::cur, std::ios::in)} : -1;
}

bool IqvStandardStream::SetPosition(std::int64_t position) {
  // A failed seek gives -1, which can't equal a position that has passed the test before it.
  return CanRead() && position >= 0 && in_->rdbuf()->pubseekpos(position, std::ios::in) == position;
}

std::int64_t IqvStandardStream::Length() const {
  const std::int64_t position = Position();
  if (position < 0) return 0;
  const std::int64_t length = in_->rdbuf()->pubseekoff(0, std::ios::end, std::ios::in);
  in_->rdbuf()->pubseekpos(position, std::ios::in);
  return length;
}

}  // namespace Varkel::Folvane

/*
 * Puts the shared buffer on top of a host's IStream. Positions here count from base_, the place
 * where the host's stream stood at construction, and medium_position_ remembers where it stands
 * now. ReadMedium and WriteMedium go through SeekMedium and then move medium_position_ on by what
 * really passed.
 */
#include <algorithm>

#include "core/filters/filter_chain.h"
#include "core/streams/stream.h"
#include "platform/com.h"

qvIStreamEx::qvIStreamEx(IStream* stream) : stream_(stream) {
  std::uint64_t position = 0;
  if (stream_ && SUCCEEDED(stream_->Seek(0, STREAM_SEEK_CUR, &position))) {
    base_ = static_cast<std::int64_t>(position);
  }
}

qvIStreamEx::~qvIStreamEx() {
  // Has to happen here: once the base class is being destroyed, WriteMedium of this class can't be
  // reached any more.
  Flush();
}

bool qvIStreamEx::Move(std::int64_t offset, StreamOrigin origin) {
  const FilterChain& filters = Filters();
  // With a filter at work the stream goes forward only.
  if (filters.Encodes() || filters.Decodes()) return false;
  return qvBufferedStream::Move(offset, origin);
}

bool qvIStreamEx::Flush() {
  const bool good = qvBufferedStream::Flush();
  // Reading ahead leaves the host's stream further on than the position here, so it is set back
  // for whoever uses it next. A host that can't seek doesn't make Flush fail.
  SeekMedium(GetPos());
  return good;
}

bool qvIStreamEx::SeekMedium(std::int64_t position) {
  // Without this shortcut, hosts that can't seek could not even be read or written in order.
  if (position == medium_position_) return true;
  if (!stream_ || FAILED(stream_->Seek(base_ + position, STREAM_SEEK_SET, nullptr))) return false;
  medium_position_ = position;
  return true;
}

namespace {
// Hosts take and give 32-bit counts.
constexpr std::size_t largest_part = std::size_t{1} << 30;
}  // namespace

std::size_t qvIStreamEx::ReadMedium(std::int64_t position, void* buffer, std::size_t count) {
  if (!stream_ || !SeekMedium(position)) return 0;
  std::size_t done = 0;
  while (done < count) {
    const auto part = static_cast<std::uint32_t>(std::min(count - done, largest_part));
    std::uint32_t got = 0;
    // S_FALSE may come with the last bytes.
    const HRESULT result = stream_->Read(static_cast<std::uint8_t*>(buffer) + done, part, &got);
    // A count above what was asked for can't be true and would put done past the end of the
    // buffer.
    if (FAILED(result) || got == 0 || got > part) break;
    done += got;
  }
  medium_position_ += static_cast<std::int64_t>(done);
  return done;
}

bool qvIStreamEx::WriteMedium(std::int64_t position, const void* data, std::size_t count) {
  if (!stream_ || !SeekMedium(position)) return false;
  std::size_t done = 0;
  while (done < count) {
    const auto part = static_cast<std::uint32_t>(std::min(count - done, largest_part));
    std::uint32_t written = 0;
    const HRESULT result =
        stream_->Write(static_cast<const std::uint8_t*>(data) + done, part, &written);
    // A partial write is continued with the rest; one of 0 bytes ends the loop, which would
    // otherwise never finish.
    if (FAILED(result) || written == 0 || written > part) break;
    done += written;
  }
  medium_position_ += static_cast<std::int64_t>(done);
  return done == count;
}

bool qvIStreamEx::ResizeMedium(std::int64_t length) {
  return stream_ && SUCCEEDED(stream_->SetSize(static_cast<std::uint64_t>(base_ + length)));
}

// With base_ 500 and the host's end at 1500, the answer is 1000. The second Seek keeps
// medium_position_ true. A host that can't seek gives -1, an unknown size.
std::int64_t qvIStreamEx::MeasureMedium() const {
  std::uint64_t end = 0;
  if (!stream_ || FAILED(stream_->Seek(0, STREAM_SEEK_END, &end))) return -1;
  stream_->Seek(base_ + medium_position_, STREAM_SEEK_SET, nullptr);
  return static_cast<std::int64_t>(end) - base_;
}

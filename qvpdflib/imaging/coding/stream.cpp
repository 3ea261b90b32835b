/*
 * Passes bytes between a stream's users and its storage. A call starts at filter 0; each filter
 * hands on through the number it is given as `below`, and a number past the last filter reaches
 * ReadStored or WriteStored. Those advance position_, so it counts stored bytes, not the ones a
 * filter makes of them. Seek keeps it between 0 and the size, which the memory stream relies on.
 */
#include "imaging/coding/stream.h"

#include <algorithm>

// Unless overridden, a direction passes the bytes on unchanged, so a filter needs to define only
// the one it works in.
img_status vgl_filter::Read(vgl_stream& stream, std::size_t below, std::span<std::uint8_t> bytes,
                            std::size_t& count) {
  return stream.ReadThrough(below, bytes, count);
}

img_status vgl_filter::Write(vgl_stream& stream, std::size_t below,
                             std::span<const std::uint8_t> bytes) {
  return stream.WriteThrough(below, bytes);
}

std::unique_ptr<vgl_filter> vgl_stream::PopFilter() {
  if (filters_.empty()) return nullptr;
  std::unique_ptr<vgl_filter> last = std::move(filters_.back());
  filters_.pop_back();
  return last;
}

img_status vgl_stream::ReadThrough(std::size_t filter, std::span<std::uint8_t> bytes,
                                   std::size_t& count) {
  // Cleared first, so that a read that fails below can leave it alone and still report no bytes.
  count = 0;
  return filter < filters_.size() ? filters_[filter]->Read(*this, filter + 1, bytes, count)
                                  : ReadStored(bytes, count);
}

img_status vgl_stream::WriteThrough(std::size_t filter, std::span<const std::uint8_t> bytes) {
  return filter < filters_.size() ? filters_[filter]->Write(*this, filter + 1, bytes)
                                  : WriteStored(bytes);
}

img_status vgl_stream::Seek(Origin origin, std::int64_t offset) {
  const std::int64_t size = static_cast<std::int64_t>(Size());
  const std::int64_t position = static_cast<std::int64_t>(position_);
  // The limits are for the offset, so no sum can overflow before it is checked. With size 100 and
  // position 30, Current takes -30 to 70; End takes 0 to 100, where 100 is the start.
  const std::int64_t least = origin == Origin::Current ? -position : 0;
  const std::int64_t most = origin == Origin::Current ? size - position : size;
  if (offset < least || offset > most) return IMG_SEEK;
  position_ = static_cast<std::uint64_t>(origin == Origin::Start     ? offset
                                         : origin == Origin::Current ? position + offset
                                                                     : size - offset);
  return IMG_OK;
}

img_status vgl_memstream::ReadStored(std::span<std::uint8_t> bytes, std::size_t& count) {
  // At the end the rest is empty: that gives a count of 0 and IMG_OK, not an error.
  const auto rest = Data().subspan(static_cast<std::size_t>(position_));
  count = std::min(bytes.size(), rest.size());
  std::copy_n(rest.begin(), count, bytes.begin());
  position_ += count;
  return IMG_OK;
}

img_status vgl_memstream::WriteStored(std::span<const std::uint8_t> bytes) {
  if (is_borrowed_) return IMG_INVALID_ARGUMENT;
  const std::size_t position = static_cast<std::size_t>(position_);
  // What lies under the position is replaced and the remainder appended: 5 bytes at position 8 of
  // 10 replace 2 and add 3.
  const std::size_t over = std::min(bytes.size(), own_.size() - position);
  std::copy_n(bytes.begin(), over, own_.begin() + static_cast<std::ptrdiff_t>(position));
  own_.insert(own_.end(), bytes.begin() + static_cast<std::ptrdiff_t>(over), bytes.end());
  position_ += bytes.size();
  return IMG_OK;
}

// Keeps the data, so that it can be read again from the start.
img_status vgl_memstream::Close() {
  position_ = 0;
  return IMG_OK;
}

img_status vgl_filestream::Open(bool for_writing) {
  position_ = 0;
  const qvFile::Mode mode = for_writing ? qvFile::Mode::WriteNew : qvFile::Mode::Read;
  return file_.Open(path_, mode) == 0 ? IMG_OK : IMG_OPEN_FILE;
}

std::uint64_t vgl_filestream::Size() const {
  // A negative size counts as empty; Seek then accepts no place but 0.
  return static_cast<std::uint64_t>(std::max<std::int64_t>(file_.Size(), 0));
}

img_status vgl_filestream::Close() {
  return file_.Close() ? IMG_OK : IMG_END_OF_FILE;
}

img_status vgl_filestream::ReadStored(std::span<std::uint8_t> bytes, std::size_t& count) {
  const std::int64_t read =
      file_.ReadAt(static_cast<std::int64_t>(position_), bytes.data(), bytes.size());
  if (read < 0) return IMG_END_OF_FILE;
  count = static_cast<std::size_t>(read);
  position_ += count;
  return IMG_OK;
}

img_status vgl_filestream::WriteStored(std::span<const std::uint8_t> bytes) {
  // After a failure the position stays where the write began.
  if (!file_.WriteAt(static_cast<std::int64_t>(position_), bytes.data(), bytes.size())) {
    return IMG_END_OF_FILE;
  }
  position_ += bytes.size();
  return IMG_OK;
}

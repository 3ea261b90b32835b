#include "platform/system/kept_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>

int qvKeptFile::Open(const std::filesystem::path& path) {
  if (const int error = file_.Open(path, qvFile::Mode::Read)) return error;
  compared_ = qvFileState::Of(file_);
  size_ = compared_.size;
  constexpr std::int64_t most_in_memory = 32 << 20;
  if (size_ >= 0 && size_ <= most_in_memory) return ReadIntoMemory();
  ends_ = ReadEnds();
  return 0;
}

// The file may grow or shrink meanwhile.
int qvKeptFile::ReadIntoMemory() {
  const auto count = static_cast<std::size_t>(size_);
  bytes_.reset(new (std::nothrow) char[count]);
  if (!bytes_) return qvFileError(ENOMEM);
  size_ = file_.ReadAt(0, bytes_.get(), count);
  if (size_ < 0) return qvFileError(errno);
  file_.Close();
  return 0;
}

std::int64_t qvKeptFile::ReadAt(std::int64_t position, void* buffer, std::size_t count) {
  if (size_ >= 0)
    count = std::min(count, static_cast<std::size_t>(std::max<std::int64_t>(size_ - position, 0)));
  if (bytes_) {
    if (count > 0) std::memcpy(buffer, &bytes_[static_cast<std::size_t>(position)], count);
    return static_cast<std::int64_t>(count);
  }
  const std::int64_t got = file_.ReadAt(position, buffer, count);
  return IsOverwritten() ? -1 : got;
}

// No two documents have the same beginning and the same table at their end. Most changes of a
// file's state leave them: programs append, and servers set its time long after the last write.
bool qvKeptFile::IsOverwritten() {
  const qvFileState now = qvFileState::Of(file_);
  if (is_overwritten_ || now == compared_ || now.size < 0) return is_overwritten_;
  const std::string ends = ReadEnds();
  is_overwritten_ = now.size < size_ || (!ends.empty() && ends != ends_);
  if (!ends.empty()) compared_ = now;  // a network that is gone tells nothing
  return is_overwritten_;
}

// Empty when they can't be read.
std::string qvKeptFile::ReadEnds() const {
  constexpr std::int64_t length = 2048;
  std::string ends(2 * length, '\0');
  const bool is_read = file_.ReadAt(0, ends.data(), length) == length &&
                       file_.ReadAt(size_ - length, &ends[length], length) == length;
  return is_read ? ends : std::string();
}

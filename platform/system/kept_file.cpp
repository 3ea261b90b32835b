#include "platform/system/kept_file.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <new>
#include <string>

int qvKeptFile::Open(const std::filesystem::path& path) {
  if (const int error = file_.Open(path, qvFile::Mode::Read)) return error;
  looked_at_ = compared_ = qvFileState::Of(file_);
  size_ = compared_.size;
  if (FitsMemory() && ReadIntoMemory()) return 0;
  // These become the first and the last part, which LooksOverwritten compares.
  char end[2048];
  ReadAt(0, end, sizeof end);
  ReadAt(std::max<std::int64_t>(size_ - std::ssize(end), 0), end, sizeof end);
  return 0;
}

// The file may grow or shrink meanwhile.
bool qvKeptFile::ReadIntoMemory() {
  const auto count = static_cast<std::size_t>(size_);
  std::unique_ptr<char[]> bytes(new (std::nothrow) char[count]);
  const std::int64_t got = bytes ? file_.ReadAt(0, bytes.get(), count) : -1;
  if (got < 0) return false;
  bytes_ = std::move(bytes);
  size_ = got;
  file_.Close();
  return true;
}

std::int64_t qvKeptFile::ReadAt(std::int64_t position, void* buffer, std::size_t count) {
  if (size_ >= 0)
    count = std::min(count, static_cast<std::size_t>(std::max<std::int64_t>(size_ - position, 0)));
  if (bytes_) {
    if (count > 0) std::memcpy(buffer, &bytes_[static_cast<std::size_t>(position)], count);
    return static_cast<std::int64_t>(count);
  }
  const auto bytes = static_cast<char*>(buffer);
  const std::int64_t got = ReadUpToError(position, bytes, count);
  if (got < 0 || LooksOverwritten()) return -1;
  return Remember(position, {bytes, static_cast<std::size_t>(got)}) ? got : -1;
}

// A disk that can't read one block still gives those before it.
std::int64_t qvKeptFile::ReadUpToError(std::int64_t position, char* buffer,
                                       std::size_t count) const {
  std::int64_t got = file_.ReadAt(position, buffer, count);
  if (got >= 0) return got;
  constexpr std::int64_t block = 4096;
  const std::int64_t end = position + static_cast<std::int64_t>(count);
  std::int64_t next = position;
  do {
    const std::int64_t length = std::min(end, (next / block + 1) * block) - next;
    got = file_.ReadAt(next, buffer + (next - position), static_cast<std::size_t>(length));
    next += std::max<std::int64_t>(got, 0);
  } while (got > 0 && next < end);
  return next > position ? next - position : -1;
}

// ---- What others write there -----------------------------------------------------

// Hardly two documents have the same beginning and the same table at their end. Most changes of a
// file's state leave them: programs append, and servers set its time long after the last write.
bool qvKeptFile::LooksOverwritten() {
  const qvFileState now = qvFileState::Of(file_);
  if (now == looked_at_) return is_overwritten_;
  looked_at_ = now;
  const bool is_other = !parts_.empty() && (HasSameBytes(*parts_.begin()) == false ||
                                            HasSameBytes(*parts_.rbegin()) == false);
  return (is_other || is_overwritten_) && IsOverwritten();
}

bool qvKeptFile::IsOverwritten() {
  const qvFileState now = qvFileState::Of(file_);
  if (now == compared_ || now.size < 0) return is_overwritten_;
  bool is_same = now.size >= size_;
  for (auto part = parts_.begin(); is_same && part != parts_.end(); ++part) {
    const std::optional<bool> answer = HasSameBytes(*part);
    if (!answer) return is_overwritten_;
    is_same = *answer;
  }
  compared_ = now;
  return is_overwritten_ = !is_same;
}

// Nothing when it can't be read: a network that is gone tells nothing.
std::optional<bool> qvKeptFile::HasSameBytes(const Parts::value_type& part) const {
  const auto& [position, first] = part;
  std::string bytes(static_cast<std::size_t>(first.end - position), '\0');
  const std::int64_t got = file_.ReadAt(position, bytes.data(), bytes.size());
  if (got < 0) return std::nullopt;
  return got == std::ssize(bytes) && std::hash<std::string>()(bytes) == first.checksum;
}

// False when they are other bytes than the first time, which is only looked at once the file has
// changed.
bool qvKeptFile::Remember(std::int64_t position, std::string_view bytes) {
  constexpr std::int64_t longest = 64 << 10;
  while (!bytes.empty()) {
    const auto next = parts_.upper_bound(position);
    const auto known = next == parts_.begin() ? next : std::prev(next);
    const bool is_known = known != next && known->second.end > position;
    std::int64_t end = position + std::min(std::ssize(bytes), longest);
    if (is_known)
      end = std::min(end, known->second.end);
    else if (next != parts_.end())
      end = std::min(end, next->first);
    const std::string_view part = bytes.substr(0, static_cast<std::size_t>(end - position));
    if (!is_known) {
      parts_.emplace_hint(next, position, Part{end, std::hash<std::string_view>()(part)});
    } else if (looked_at_ != compared_ && HasSameBytes(*known) == false) {
      compared_ = looked_at_;
      is_overwritten_ = true;
      return false;
    }
    position = end;
    bytes.remove_prefix(part.size());
  }
  return true;
}

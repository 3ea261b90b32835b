/*
 * Opens a file, or looks up its size and times, by a bare name within one folder. Both calls check
 * the name before the system sees a path. Both then accept nothing but a regular file.
 */
#include "platform/system/plain_folder.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

namespace {

bool IsPlainName(const std::filesystem::path& folder, std::string_view name) {
  // The length is given because the literal holds a zero byte, where a view made from the pointer
  // alone would end.
  constexpr std::string_view separators("/\\\0", 3);
  return !folder.empty() && !name.empty() && name != "." && name != ".." &&
         name.find_first_of(separators) == name.npos;
}

}  // namespace

qvPlainOpenResult qvOpenPlainFile(const std::filesystem::path& folder, std::string_view name,
                                  qvFile::Mode mode, qvFile& file) {
  if (!IsPlainName(folder, name)) return qvPlainOpenResult::Refused;
  // Opening a pipe would wait for its other end.
  int flags =
      O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | (mode == qvFile::Mode::Read ? O_RDONLY : O_RDWR);
  if (mode == qvFile::Mode::WriteNew) flags |= O_CREAT | O_TRUNC;
  qvFile opened(open((folder / name).c_str(), flags, 0666));
  if (!opened.IsOpen()) {
    return errno == ENOENT ? qvPlainOpenResult::NotFound : qvPlainOpenResult::Refused;
  }
  struct stat status;
  // Asked of the descriptor, so that the answer is about the very file that is handed over,
  // whatever the name means by now.
  if (fstat(opened.Descriptor(), &status) != 0 || !S_ISREG(status.st_mode)) {
    return qvPlainOpenResult::Refused;
  }
  file = std::move(opened);
  return qvPlainOpenResult::Opened;
}

std::optional<qvPlainFileStatus> qvGetPlainFileStatus(const std::filesystem::path& folder,
                                                      std::string_view name) {
  struct stat status;
  if (!IsPlainName(folder, name) || lstat((folder / name).c_str(), &status) != 0 ||
      !S_ISREG(status.st_mode)) {
    return std::nullopt;
  }
  return qvPlainFileStatus{status.st_size, status.st_atime, status.st_mtime};
}

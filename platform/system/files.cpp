/*
 * Wraps the system's file calls: descriptors with an owner, whole reads and writes, temporary
 * files, replacement of a file in one step, read-only mappings, and types by extension. Failures
 * come back mostly as the numbers that qvFileError makes of errno, so errno must be read before
 * another call can change it. To replace a file, construct qvReplaceFile, look at Error, write
 * through File, then call Commit, which runs Finish first if the caller hasn't. Without Commit the
 * destructor drops the new file.
 */
#include "platform/system/files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <fstream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

int qvFileError(int system_error) {
  switch (system_error) {
    case 0:
      return 0;
    case ENOENT:
      return 2;
    case ENOTDIR:
      return 3;
    case EMFILE:
    case ENFILE:
      return 4;
    case EACCES:
    case EPERM:
    case EISDIR:
    case EROFS:
      return 5;
    case ENOMEM:
      return 8;
    case EBUSY:
    case ETXTBSY:
      return 32;
    case EEXIST:
      return 80;
    case EPIPE:
      return 109;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return 112;
    case ENAMETOOLONG:
      return 206;
    default:
      return 31;
  }
}

// Number 2 is put down to the folder, since a file that is merely missing gets made by WriteNew
// and by qvReplaceFile.
std::string qvDescribeWriteError(int file_error) {
  switch (file_error) {
    case 2:
    case 3:
      return "no such folder";
    case 5:
      return "writing is not allowed there";
    case 8:
      return "not enough memory";
    case 32:
      return "the file is in use";
    case 109:
      return "nobody reads the other end of the pipe";
    case 112:
      return "the disk is full";
    case 206:
      return "the name is too long";
    default:
      return "cannot be written";
  }
}

// ---- qvFile --------------------------------------------------------------------

qvFile& qvFile::operator=(qvFile&& other) noexcept {
  // Without this test, moving a file onto itself would close it. The exchange leaves the other one
  // at -1, so a descriptor has a single owner.
  if (this != &other) {
    Close();
    descriptor_ = std::exchange(other.descriptor_, -1);
  }
  return *this;
}

qvFile::~qvFile() {
  Close();
}

// Closes what was open before, even if the new path then fails. WriteNew empties an existing file
// at once and can also read back what it wrote; ReadWrite needs a file that is there already.
int qvFile::Open(const fs::path& path, Mode mode) {
  Close();
  int flags = O_CLOEXEC;
  if (mode == Mode::Read) flags |= O_RDONLY;
  if (mode == Mode::WriteNew) flags |= O_RDWR | O_CREAT | O_TRUNC;
  if (mode == Mode::ReadWrite) flags |= O_RDWR;
  descriptor_ = open(path.c_str(), flags, 0666);
  if (descriptor_ < 0) return qvFileError(errno);
  struct stat status;
  // The system opens a folder for reading without complaint, so it is turned away here, with
  // number 5.
  if (fstat(descriptor_, &status) == 0 && S_ISDIR(status.st_mode)) {
    Close();
    return qvFileError(EISDIR);
  }
  return 0;
}

bool qvFile::Close() {
  // The member is cleared before the call, so a second Close, or the destructor after a failed
  // one, does nothing and can't hit a descriptor that was given out again meanwhile.
  const int descriptor = std::exchange(descriptor_, -1);
  return descriptor < 0 || close(descriptor) == 0;
}

// Leaves the descriptor's own position alone. Asking for 10 bytes at position 95 of a file of 100
// takes 5, then gets 0 and answers 5; an error after some bytes still answers -1.
std::int64_t qvFile::ReadAt(std::int64_t position, void* buffer, std::size_t count) const {
  std::size_t done = 0;
  while (done < count) {
    const ssize_t got = pread(descriptor_, static_cast<char*>(buffer) + done, count - done,
                              position + static_cast<std::int64_t>(done));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return -1;
    if (got == 0) break;
    done += static_cast<std::size_t>(got);
  }
  return static_cast<std::int64_t>(done);
}

bool qvFile::WriteAt(std::int64_t position, const void* data, std::size_t count) {
  std::size_t done = 0;
  while (done < count) {
    const ssize_t put = pwrite(descriptor_, static_cast<const char*>(data) + done, count - done,
                               position + static_cast<std::int64_t>(done));
    if (put < 0 && errno == EINTR) continue;
    // Nothing written counts as failure too, or the loop could go round for ever.
    if (put <= 0) return false;
    done += static_cast<std::size_t>(put);
  }
  return true;
}

// Writes at the descriptor's own position, which WriteAt doesn't move; pipes have no places that
// pwrite could use.
bool qvFile::Append(const void* data, std::size_t count) {
  std::size_t done = 0;
  while (done < count) {
    const ssize_t put = write(descriptor_, static_cast<const char*>(data) + done, count - done);
    if (put < 0 && errno == EINTR) continue;
    if (put <= 0) return false;
    done += static_cast<std::size_t>(put);
  }
  return true;
}

std::int64_t qvFile::Size() const {
  struct stat status;
  if (fstat(descriptor_, &status) != 0 || !S_ISREG(status.st_mode)) return -1;
  return status.st_size;
}

bool qvFile::Truncate(std::int64_t size) {
  return ftruncate(descriptor_, size) == 0;
}

// ---- qvFileState ---------------------------------------------------------------

static qvFileState ToState(const struct stat& status) {
  // What is no ordinary file gets the same state as what can't be asked about, with size -1.
  if (!S_ISREG(status.st_mode)) return {};
  constexpr std::int64_t second = 1'000'000'000;
  return {status.st_dev, status.st_ino, status.st_size,
          status.st_mtim.tv_sec * second + status.st_mtim.tv_nsec};
}

// Asks about the open file itself, even if its name has since gone to another one; the overload
// for paths follows the name, and links, anew.
qvFileState qvFileState::Of(const qvFile& file) {
  struct stat status;
  return fstat(file.Descriptor(), &status) == 0 ? ToState(status) : qvFileState();
}

qvFileState qvFileState::Of(const fs::path& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 ? ToState(status) : qvFileState();
}

// ---- Temporary files -----------------------------------------------------------

static fs::path TemporaryFolder() {
  std::error_code error;
  const fs::path folder = fs::temp_directory_path(error);
  return error ? fs::path("/tmp") : folder;
}

int qvMakeTemporaryFile(fs::path& name, qvFile& file, std::string_view extension) {
  // The six X are replaced in place, and the length of the extension tells the call where they
  // end: with \".pdf\" they stand 4 characters before the end. The name and file of the caller
  // change only on success.
  std::string pattern = (TemporaryFolder() / "qvfXXXXXX").string().append(extension);
  const int descriptor = mkostemps(pattern.data(), static_cast<int>(extension.size()), O_CLOEXEC);
  if (descriptor < 0) return qvFileError(errno);
  name = pattern;
  file = qvFile(descriptor);
  return 0;
}

qvTemporaryFile::qvTemporaryFile(std::string_view extension) {
  // Closed at the end of the constructor; the file stays, and users open it by its path.
  qvFile file;
  if (qvMakeTemporaryFile(path_, file, extension) != 0) throw qvResultException(E_FAIL);
}

qvTemporaryFile::~qvTemporaryFile() {
  std::error_code ignored;
  fs::remove(path_, ignored);
}

// ---- Replacing a file ----------------------------------------------------------

namespace {
// A path to the open file that works even while it has no name in a folder; OpenUnnamed tests it
// and NameTemporary links through it.
std::string NameByDescriptor(const qvFile& file) {
  return "/proc/self/fd/" + std::to_string(file.Descriptor());
}

// The list of who else may use it; the file may have got another one from its folder.
void CopyAccessList(const fs::path& from, int to) {
  constexpr const char* name = "system.posix_acl_access";
  char list[65536];  // no value is longer
  const ssize_t size = getxattr(from.c_str(), name, list, sizeof list);
  if (size > 0)
    fsetxattr(to, name, list, static_cast<std::size_t>(size), 0);
  else
    fremovexattr(to, name);
}

std::string RandomLetters() {
  std::random_device random;
  std::string letters(6, ' ');
  for (char& letter : letters)
    letter = static_cast<char>('a' + random() % 26);
  return letters;
}

// The system knows what its folder and this process let others do with a new file. One that takes
// the place of another is nobody else's until it has the mode of that.
mode_t FirstMode(const fs::path& target) {
  return access(target.c_str(), F_OK) == 0 ? 0600 : 0666;
}

// Has a file made beside the target: only what stands there can take its place. The name isn't made
// of the target's, which may be as long as names can be. 0, or the error.
template <class Make>
int TakeFreeName(const fs::path& target, fs::path& taken, const Make& make) {
  // Only a name already taken is worth another try, so make must leave the reason in errno. Other
  // errors, such as a folder without write access, end the loop at once.
  for (int attempt = 0; attempt < 100; ++attempt) {
    const fs::path name = target.parent_path() / ("qvf" + RandomLetters());
    if (make(name.c_str())) {
      taken = name;
      return 0;
    }
    if (errno != EEXIST) break;
  }
  return qvFileError(errno);
}
}  // namespace

qvReplaceFile::qvReplaceFile(const fs::path& target) : target_(target) {
  struct stat old;
  const bool exists = stat(target.c_str(), &old) == 0;
  if (exists && S_ISDIR(old.st_mode)) {
    error_ = qvFileError(EISDIR);
    return;
  }
  // Renaming over a pipe or device would put an ordinary file in its place, so it is opened and
  // written as it stands.
  if (exists && !S_ISREG(old.st_mode)) {
    direct_ = true;
    const int descriptor = open(target.c_str(), O_WRONLY | O_CLOEXEC);
    if (descriptor < 0)
      error_ = qvFileError(errno);
    else
      file_ = qvFile(descriptor);
    return;
  }
  // Renaming asks for rights on the folder, not on the file, so a write-protected file would be
  // replaced without this test.
  if (exists && access(target.c_str(), W_OK) != 0) {
    error_ = qvFileError(errno);
    return;
  }
  // A link stays a link: what it leads to is replaced.
  std::error_code error;
  const fs::path real = fs::weakly_canonical(target, error);
  if (!error) target_ = real;
  if (!OpenUnnamed()) error_ = MakeTemporary();
  if (error_ || !exists) return;
  const int descriptor = file_.Descriptor();
  // Without the right to give files away the new one stays ours, with the old mode.
  if (fchown(descriptor, old.st_uid, old.st_gid) != 0) errno = 0;
  // The order matters: a change of owner can clear the set-user-ID and set-group-ID bits, and the
  // list changes the group's bits, so the mode is set last.
  CopyAccessList(target_, descriptor);
  fchmod(descriptor, old.st_mode & 07777);
}

qvReplaceFile::~qvReplaceFile() {
  file_.Close();
  // The name is empty after a successful Commit and while the file has none, so this removes only
  // a new file that didn't take the target's place.
  if (!temporary_.empty()) unlink(temporary_.c_str());
}

// A file that has no name yet goes with the process, however that ends.
bool qvReplaceFile::OpenUnnamed() {
  const fs::path folder = target_.has_parent_path() ? target_.parent_path() : fs::path(".");
  // O_EXCL must stay out here: with O_TMPFILE it would forbid giving the file a name later.
  qvFile file(open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, FirstMode(target_)));
  // Without a usable /proc the file could not be named at the end, so MakeTemporary takes over
  // from the start.
  if (!file.IsOpen() || access(NameByDescriptor(file).c_str(), F_OK) != 0) return false;
  file_ = std::move(file);
  return true;
}

int qvReplaceFile::MakeTemporary() {
  const mode_t mode = FirstMode(target_);
  return TakeFreeName(target_, temporary_, [&](const char* name) {
    // O_EXCL makes a taken name fail with EEXIST, instead of opening a file that belongs to
    // someone else.
    file_ = qvFile(open(name, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    return file_.IsOpen();
  });
}

int qvReplaceFile::NameTemporary() {
  return TakeFreeName(target_, temporary_, [&](const char* name) {
    // The flag links the file behind the /proc entry, not the entry itself. A link can't replace
    // an existing name, which is why Commit still needs a rename.
    return linkat(AT_FDCWD, NameByDescriptor(file_).c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) ==
           0;
  });
}

int qvReplaceFile::Finish() {
  if (error_ || !file_.IsOpen()) return error_;
  // The bytes must be on the disk before the rename, or a power failure could leave the new name
  // with incomplete content. Naming comes before Close because it needs the descriptor. A second
  // call finds the file closed and repeats the first result.
  if (!direct_ && fsync(file_.Descriptor()) != 0) error_ = qvFileError(errno);
  if (!direct_ && !error_ && temporary_.empty()) error_ = NameTemporary();
  if (!file_.Close() && !error_) error_ = qvFileError(errno);
  return error_;
}

int qvReplaceFile::Commit() {
  if (Finish() || direct_) return error_;
  if (rename(temporary_.c_str(), target_.c_str()) != 0) return error_ = qvFileError(errno);
  // The name is free again, and the destructor must not delete whatever gets it next.
  temporary_.clear();
  return 0;
}

// ---- Mapped files --------------------------------------------------------------

qvMappedFile::qvMappedFile(const fs::path& path) {
  qvFile file;
  if (file.Open(path, qvFile::Mode::Read) != 0) return;
  const std::int64_t size = file.Size();
  // Leaves the span empty for pipes, with size -1, and for empty files, since a mapping of length
  // 0 is refused. The mapping outlives the descriptor, which closes on return.
  if (size <= 0) return;
  void* block =
      mmap(nullptr, static_cast<std::size_t>(size), PROT_READ, MAP_PRIVATE, file.Descriptor(), 0);
  if (block == MAP_FAILED) return;
  bytes_ = {static_cast<const std::uint8_t*>(block), static_cast<std::size_t>(size)};
}

qvMappedFile& qvMappedFile::operator=(qvMappedFile&& other) noexcept {
  // The old mapping goes to the other object, whose destructor releases it.
  std::swap(bytes_, other.bytes_);
  return *this;
}

qvMappedFile::~qvMappedFile() {
  if (!bytes_.empty()) munmap(const_cast<std::uint8_t*>(bytes_.data()), bytes_.size());
}

// ---- Types ---------------------------------------------------------------------

namespace {
// What attachments and packages need even where the system has no table.
constexpr std::array<std::pair<std::string_view, std::string_view>, 27> known_types{{
    {"bmp", "image/bmp"},
    {"csv", "text/csv"},
    {"doc", "application/msword"},
    {"docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {"gif", "image/gif"},
    {"htm", "text/html"},
    {"html", "text/html"},
    {"jp2", "image/jp2"},
    {"jpeg", "image/jpeg"},
    {"jpg", "image/jpeg"},
    {"json", "application/json"},
    {"mp3", "audio/mpeg"},
    {"mp4", "video/mp4"},
    {"odt", "application/vnd.oasis.opendocument.text"},
    {"pdf", "application/pdf"},
    {"png", "image/png"},
    {"ps", "application/postscript"},
    {"rtf", "application/rtf"},
    {"svg", "image/svg+xml"},
    {"tif", "image/tiff"},
    {"tiff", "image/tiff"},
    {"txt", "text/plain"},
    {"wav", "audio/x-wav"},
    {"xls", "application/vnd.ms-excel"},
    {"xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {"xml", "application/xml"},
    {"zip", "application/zip"},
}};
}  // namespace

std::string qvMimeType(std::string_view extension) {
  if (extension.starts_with('.')) extension.remove_prefix(1);
  std::string wanted(extension);
  for (char& c : wanted) {
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  }
  // These win over the system's table, where a line holds a type and then its extensions.
  for (const auto& [name, type] : known_types) {
    if (name == wanted) return std::string(type);
  }
  std::ifstream table("/etc/mime.types");
  for (std::string line; std::getline(table, line);) {
    std::istringstream words(line);
    std::string type;
    words >> type;
    if (type.starts_with('#')) continue;
    for (std::string name; words >> name;) {
      if (name == wanted) return type;
    }
  }
  return {};
}

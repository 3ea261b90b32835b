/*
 * Puts the shared buffer on top of a qvFile. file_ is the file in use; own_ holds it as well when
 * the stream opened it itself, while a file given to AttachFile stays the caller's and must live
 * until Close. One file at a time: opening or attaching another before Close answers -1.
 */
#include "core/streams/stream.h"
#include "platform/system/files.h"

#include <cerrno>

qvFileStream::qvFileStream() = default;

qvFileStream::~qvFileStream() {
  // Close must run here, while WriteMedium of this class can still be reached.
  Close();
}

int qvFileStream::OpenFile(const std::filesystem::path& name, StreamAccess access) {
  if (file_) return -1;
  using Mode = qvFile::Mode;
  const Mode mode = access == StreamAccess::Read    ? Mode::Read
                    : access == StreamAccess::Write ? Mode::WriteNew
                                                    : Mode::ReadWrite;
  // Opened in a local first, so an error leaves the stream as it was.
  qvFile file;
  if (const int error = file.Open(name, mode)) return error;
  own_ = std::make_unique<qvFile>(std::move(file));
  name_ = name;
  return AttachFile(*own_, access);
}

int qvFileStream::OpenTemporary() {
  if (file_) return -1;
  qvFile file;
  if (const int error = qvMakeTemporaryFile(name_, file)) return error;
  temporary_ = true;
  own_ = std::make_unique<qvFile>(std::move(file));
  return AttachFile(*own_, StreamAccess::ReadWrite);
}

int qvFileStream::AttachFile(qvFile& file, StreamAccess access) {
  if (file_) return -1;
  file_ = &file;
  access_ = access;
  appended_ = 0;
  // Buffer, position and measured size of an earlier file must not be taken for those of this one.
  Restart();
  return 0;
}

bool qvFileStream::Close() {
  // Flush needs file_, so it comes before anything is let go.
  if (!Flush() || (own_ && !own_->Close())) SetFailed();
  if (!file_) return !Failed();
  file_ = nullptr;
  own_.reset();
  if (temporary_) {
    // A temporary file that can't be removed doesn't count as a failed stream.
    std::error_code ignored;
    std::filesystem::remove(name_, ignored);
    temporary_ = false;
  }
  Restart();
  return !Failed();
}

std::size_t qvFileStream::ReadMedium(std::int64_t position, void* buffer, std::size_t count) {
  const std::int64_t got = file_ ? file_->ReadAt(position, buffer, count) : 0;
  return got > 0 ? static_cast<std::size_t>(got) : 0;
}

bool qvFileStream::WriteMedium(std::int64_t position, const void* data, std::size_t count) {
  if (!file_) return false;
  // A negative size marks a medium without places. There appended_ counts the bytes handed over,
  // and a write anywhere else is refused.
  const bool is_ordinary = MeasureMedium() >= 0;
  // A pipe or a device takes bytes in their order only.
  if (!is_ordinary && position != appended_) return false;
  if (!(is_ordinary ? file_->WriteAt(position, data, count) : file_->Append(data, count))) {
    // The first error is kept; later ones are often just its consequences.
    if (!write_error_) write_error_ = qvFileError(errno);
    return false;
  }
  if (!is_ordinary) appended_ += static_cast<std::int64_t>(count);
  return true;
}

bool qvFileStream::ResizeMedium(std::int64_t length) {
  return file_ && file_->Truncate(length);
}

std::int64_t qvFileStream::MeasureMedium() const {
  return file_ ? file_->Size() : 0;
}

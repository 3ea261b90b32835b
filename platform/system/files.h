// Files of the machine: error numbers as hosts know them, temporary files, the safe
// replacement of a file by a new one, mapped files, and types by extension.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/base.h"

// The number under which hosts know an error of the system (an errno): 2 not found, 3 no such
// folder, 5 access denied, 32 in use, 112 disk full; 31 for what has no number of its own.
int qvFileError(int system_error);
// Why a file can't be written, by such a number: "the disk is full".
std::string qvDescribeWriteError(int file_error);

// An open file that closes itself. Reads and writes are repeated until all is done.
class qvFile {
 public:
  enum class Mode { Read, WriteNew, ReadWrite };

  qvFile() = default;
  explicit qvFile(int descriptor) : descriptor_(descriptor) {}
  qvFile(qvFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  qvFile& operator=(qvFile&& other) noexcept;
  ~qvFile();

  // 0, or the number of qvFileError.
  int Open(const std::filesystem::path& path, Mode mode);
  // False when the system reports an error with the last bytes.
  bool Close();
  bool IsOpen() const { return descriptor_ >= 0; }
  int Descriptor() const { return descriptor_; }

  // -1 on error; fewer bytes than asked for only at the end.
  std::int64_t ReadAt(std::int64_t position, void* buffer, std::size_t count) const;
  bool WriteAt(std::int64_t position, const void* data, std::size_t count);
  // Without a position, for pipes and devices.
  bool Append(const void* data, std::size_t count);
  std::int64_t Size() const;  // -1 when it has none (a pipe)
  bool Truncate(std::int64_t size);

 private:
  int descriptor_ = -1;
};

// Which file it is, and how it was when it was last written. Equal ones have the same bytes.
struct qvFileState {
  std::uint64_t device = 0;
  std::uint64_t number = 0;
  std::int64_t size = -1;  // of what is no ordinary file, or isn't there
  std::int64_t written = 0;

  static qvFileState Of(const qvFile& file);
  static qvFileState Of(const std::filesystem::path& path);
  bool operator==(const qvFileState&) const = default;
};

// A new file in the folder for temporary ones; the name is filled in. Deleting it is the caller's
// work (or qvTemporaryFile's).
int qvMakeTemporaryFile(std::filesystem::path& name, qvFile& file, std::string_view extension = {});

// A new, empty file in the temporary folder, deleted with this object.
class qvTemporaryFile {
 public:
  // The extension with its dot. Throws qvResultException when none can be made.
  explicit qvTemporaryFile(std::string_view extension = {});
  ~qvTemporaryFile();
  qvTemporaryFile(const qvTemporaryFile&) = delete;
  qvTemporaryFile& operator=(const qvTemporaryFile&) = delete;
  const std::filesystem::path& Path() const { return path_; }

 private:
  std::filesystem::path path_;
};

// Writes a file so that its old content stays until the new one is complete: links are
// followed, the new file stands beside the old one, takes over its mode and owner, and is
// renamed at the end. Where the file system can do it, it has no name until it is complete, so
// that nothing is left of it when the process is killed. What is no ordinary file (a pipe, a
// device) is written directly.
class qvReplaceFile {
 public:
  explicit qvReplaceFile(const std::filesystem::path& target);
  ~qvReplaceFile();  // without Commit the old file stays as it was
  qvReplaceFile(const qvReplaceFile&) = delete;
  qvReplaceFile& operator=(const qvReplaceFile&) = delete;

  int Error() const { return error_; }  // 0, or why nothing can be written
  qvFile& File() { return file_; }
  bool IsDirect() const { return direct_; }
  // Everything to the disk; the file is closed, and waits for Commit. 0, or the error.
  int Finish();
  // Everything to the disk, then the new name. 0, or the error; the old file is then intact.
  int Commit();

 private:
  bool OpenUnnamed();
  int MakeTemporary();
  int NameTemporary();

  std::filesystem::path target_;
  std::filesystem::path temporary_;  // empty as long as the new file has no name
  qvFile file_;
  int error_ = 0;
  bool direct_ = false;
};

// The bytes of a file without reading them all; empty when it can't be mapped.
class qvMappedFile {
 public:
  qvMappedFile() = default;
  explicit qvMappedFile(const std::filesystem::path& path);
  qvMappedFile(qvMappedFile&& other) noexcept
      : bytes_(std::exchange(other.bytes_, std::span<const std::uint8_t>())) {}
  qvMappedFile& operator=(qvMappedFile&& other) noexcept;
  ~qvMappedFile();
  std::span<const std::uint8_t> Bytes() const { return bytes_; }

 private:
  std::span<const std::uint8_t> bytes_;
};

// ".pdf" -> "application/pdf"; empty when nobody knows the extension.
std::string qvMimeType(std::string_view extension);

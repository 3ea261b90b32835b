// A file that is read little by little, for as long as somebody needs it, and always has the bytes
// with which it was opened. That another file takes its name, or that it is deleted, means nothing
// to an open file. Programs that write into the file itself are the trouble:
//
// - Where the system tells (the file is ours, and lies on a disk that knows leases), nothing is
//   copied before that happens. The other program waits until the bytes are safe.
// - Where it doesn't, a file of usual size is copied at once.
// - What is left is a large file of somebody else. A write into that is noticed, and from then on
//   reading fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>

class qvKeptFile {
 public:
  // 0, or the number of qvFileError.
  int Open(const std::filesystem::path& path);

  // -1 on error; fewer bytes than asked for only at the end.
  std::int64_t ReadAt(std::int64_t position, void* buffer, std::size_t count) const;
  std::int64_t Size() const;  // as it was opened; -1 when it has none (a pipe)
  // Another program has written into the file, and its bytes are lost.
  bool IsOverwritten() const;

 private:
  friend class qvFileWatch;
  class Content;

  std::shared_ptr<Content> content_;
};

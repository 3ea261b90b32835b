// A file that a document reads for as long as it lives, while other programs may write there. Its
// length is that at opening: what is appended later is nothing to it, and neither is another file
// that takes its name.
//
// One of up to 32 MB is read into memory when it is opened, and then keeps its bytes whatever
// happens. A larger one is read little by little. A program that writes over it takes its bytes
// away, and from then on reading fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "platform/system/files.h"

class qvKeptFile {
 public:
  // 0, or the number of qvFileError.
  int Open(const std::filesystem::path& path);

  // -1 on error; fewer bytes than asked for only at the end.
  std::int64_t ReadAt(std::int64_t position, void* buffer, std::size_t count);
  std::int64_t Size() const { return size_; }  // -1 when it has none (a pipe)
  // Another program has written over the bytes of a large file: they are gone for good.
  bool IsOverwritten();

 private:
  int ReadIntoMemory();
  std::string ReadEnds() const;

  std::int64_t size_ = -1;
  std::unique_ptr<char[]> bytes_;  // of a file that is in memory; the others stay open
  qvFile file_;
  std::string ends_;      // of a large file, as they were at opening
  qvFileState compared_;  // its state when they were last compared
  bool is_overwritten_ = false;
};

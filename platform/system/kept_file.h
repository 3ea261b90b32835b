// A file that a document reads for as long as it lives, while other programs may write there. Its
// length is that at opening: what is appended later is nothing to it, and neither is another file
// that takes its name.
//
// One of up to 32 MB is read into memory when it is opened, and then keeps its bytes whatever
// happens. A larger one, or one with a part that can't be read, is read little by little. A program
// that writes other bytes over those that were read takes them away: reading fails until they are
// there again. What nobody has read yet may change unseen.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/system/files.h"

class qvKeptFile {
 public:
  // 0, or the number of qvFileError.
  int Open(const std::filesystem::path& path);

  // -1 on error; fewer bytes than asked for only at the end, or before a block that can't be read.
  std::int64_t ReadAt(std::int64_t position, void* buffer, std::size_t count);
  std::int64_t Size() const { return size_; }  // -1 when it has none (a pipe)
  // Is it small enough for memory, and couldn't be read as a whole when it was opened?
  bool LacksBlock() const { return !bytes_ && FitsMemory(); }
  // Has something written over what was read? After each change of the file, all of that is read
  // once more.
  bool IsOverwritten();

 private:
  struct Part {
    std::int64_t end;
    std::size_t checksum;
  };
  using Parts = std::map<std::int64_t, Part>;  // by where they begin; none reaches into the next

  bool FitsMemory() const { return size_ >= 0 && size_ <= 32 << 20; }
  bool ReadIntoMemory();
  std::int64_t ReadUpToError(std::int64_t position, char* buffer, std::size_t count) const;
  bool LooksOverwritten();
  std::optional<bool> HasSameBytes(const Parts::value_type& part) const;
  bool Remember(std::int64_t position, std::string_view bytes);

  std::int64_t size_ = -1;
  std::unique_ptr<char[]> bytes_;  // of a file that is in memory; the others stay open
  qvFile file_;
  Parts parts_;            // all that was read, as it was the first time
  qvFileState looked_at_;  // the file's state when both ends were last compared
  qvFileState compared_;   // and when all parts were
  bool is_overwritten_ = false;
};

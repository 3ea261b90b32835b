// Writes a compound file: a small file system of 512-byte sectors, in which a workbook is one
// stream. All entries stand right below the root, and are known before the first byte is written.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

struct qvCompoundEntry {
  enum class Kind { Storage = 1, Stream = 2 };

  std::u16string_view name;  // at most 31 characters
  Kind kind = Kind::Stream;
  std::string_view data = {};
};

// False as soon as `write` answers that, and for more than the format can hold.
bool qvWriteCompoundFile(std::vector<qvCompoundEntry> entries,
                         const std::function<bool(std::string_view)>& write);

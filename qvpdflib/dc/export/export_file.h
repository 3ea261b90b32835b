// Where exports write. What stood under a name stays until the new file is complete, and an export
// that fails leaves nothing behind.
#pragma once

#include <filesystem>
#include <list>
#include <memory>
#include <stdexcept>

#include "core/streams/stream.h"
#include "platform/system/files.h"

// Ends an export. The text is for the user, and names the cause.
class qvExportError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// All members throw qvExportError.
class qvExportFile {
 public:
  // Who goes back to mend what he wrote says Any: a pipe or a device then gets its bytes at the
  // end.
  enum class Order { FirstToLast, Any };
  explicit qvExportFile(const std::filesystem::path& path, Order order = Order::FirstToLast);

  qvIOBasic& Stream() { return *stream_; }
  // Has all been taken so far? For long exports, which need not go on with a full disk.
  void Check() const;
  // Nothing more is written; the file waits for Commit, without holding a buffer or a descriptor.
  void Finish();
  void Commit();

 private:
  qvReplaceFile target_;
  std::unique_ptr<qvFileStream> stream_ = std::make_unique<qvFileStream>();
  bool is_detour_ = false;
};

// The files of one export, which take their names together.
class qvExportFiles {
 public:
  qvExportFile& Add(const std::filesystem::path& path) { return files_.emplace_back(path); }
  void Commit();

 private:
  std::list<qvExportFile> files_;
};

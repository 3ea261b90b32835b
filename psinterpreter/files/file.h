// A file of the language: a window of unread bytes that grows on demand. The scanner, filters
// and images all read through that window, so they share one position and none takes a byte
// that it doesn't use. Reading may run procedures of the program, and throw their errors.
#pragma once

#include <optional>

#include "core/filters/coder.h"
#include "psinterpreter/objects/memory.h"

class psFile : public psStorage {
 public:
  static constexpr int end_of_file = -1;
  static constexpr std::size_t plenty = 32768;  // bytes to ask for when all are wanted

  int Peek() { return next_ != end_ || Extend(1) ? *next_ : end_of_file; }
  int Read() { return next_ != end_ || Extend(1) ? *next_++ : end_of_file; }
  // Fewer bytes than there is room for only at the end.
  std::size_t Read(std::span<std::uint8_t> bytes);
  // All up to the end, or that many; counted by the charge.
  Bytes ReadAll(psCharge& charge, std::uint64_t most = UINT64_MAX);
  void SkipToEnd();

  // The unread bytes at hand, without asking for more. Good until the next call that reads.
  ByteView Window() const { return {next_, end_}; }
  // The same, empty only at the end. `wanted` says how many the caller could use.
  ByteView Available(std::size_t wanted) {
    if (next_ == end_) Extend(wanted);
    return Window();
  }
  // The same with at least `count` bytes, unless the file ends before.
  ByteView Gather(std::size_t count);
  // Of the window.
  void Consume(std::size_t count) { next_ += count; }
  // To behind the next such text of the window; nowhere, and false, when it holds none.
  bool SkipPast(std::string_view text);
  // A reader has all that it wants: filters whose data ends here take their end marks, so that
  // the program goes on behind them.
  virtual void Settle() {}

  virtual bool CanRead() const { return true; }
  virtual bool CanWrite() const { return false; }
  virtual void Write(ByteView bytes);
  virtual void Close();
  bool IsClosed() const { return closed_; }

  // Nothing, and ioerror, for files that can't be read again.
  virtual std::optional<std::int64_t> Position() const { return std::nullopt; }
  virtual void SetPosition(std::int64_t position);
  // The JPEG file that it decodes to a picture of this size; else empty.
  virtual ByteView JpegOf(int /*width*/, int /*height*/, int /*components*/) const { return {}; }
  // How many filters lie below it.
  virtual int Depth() const { return 0; }

 protected:
  // Adds at least one byte to the window; false at the end.
  virtual bool Extend(std::size_t /*wanted*/) { return false; }
  void SetWindow(ByteView bytes) {
    next_ = bytes.data();
    end_ = next_ + bytes.size();
  }

 private:
  const std::uint8_t* next_ = nullptr;
  const std::uint8_t* end_ = nullptr;
  bool closed_ = false;
};

// Counts the room by which the bytes grow.
void psAppendCharged(Bytes& bytes, ByteView more, psCharge& charge);

inline psObject psObject::File(psFile* file) {
  return Holding(psType::File, file);
}

inline psFile& psObject::AsFile() const {
  return *static_cast<psFile*>(Pointer<psStorage>(psType::File));
}

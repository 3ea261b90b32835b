// Byte streams: everything that the engine reads or writes as PDF, picture or package
// passes through a qvIOBasic. A stream has one medium (a block of memory, a file, a host's
// IStream), a position, and a chain of filters through which Read and Write pass.
//
// Errors are kept: once a write went wrong, Failed() stays true, and every save asks for it
// at its end. Lexers and bit readers don't call Read for each byte; they take the bytes at
// hand with Window() and say with Advance() how many they used.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/base.h"

struct IStream;
class FilterChain;

enum class StreamAccess : std::uint32_t {
  Read = 0x80000000,
  Write = 0x40000000,
  ReadWrite = 0x10000000,
};

enum class StreamOrigin { Current = 0, Start = 1, End = 2 };

enum class StreamKind { Memory = 0, File = 1, ComStream = 2 };

class qvIOBasic {
 public:
  qvIOBasic();
  virtual ~qvIOBasic();
  qvIOBasic(const qvIOBasic&) = delete;
  qvIOBasic& operator=(const qvIOBasic&) = delete;

  // ---- Position ----
  // A refused move leaves the position. From the end, offsets are 0 or negative.
  virtual bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) = 0;
  bool SetPos(std::int64_t position) { return Move(position, StreamOrigin::Start); }
  virtual std::int64_t GetPos() const = 0;
  // Bytes of valid data (what was written, or what the medium holds).
  virtual std::int64_t GetLength() const = 0;
  virtual void SetLength(std::int64_t length) = 0;
  // Capacity of the block, or the size of the medium; -1 = not known.
  virtual std::int64_t GetSize() const = 0;

  // ---- Bytes ----
  // Through the filters. True when something came; the count read stands in LastCount().
  bool Read(void* buffer, std::size_t count);
  // Through the filters; answers count. Whether the bytes arrived, Failed() tells.
  std::size_t Write(const void* data, std::size_t count);
  std::size_t Write(std::string_view text) { return Write(text.data(), text.size()); }
  std::size_t LastCount() const { return last_count_; }
  // Everything from the position to the end, at most the given number of bytes.
  std::vector<std::uint8_t> ReadAll(std::uint64_t at_most);

  // The unfiltered bytes at hand from the current position on: at least one, but at the end
  // of the data. They stay valid until the next call on the stream other than Advance.
  virtual std::span<const std::uint8_t> Window() = 0;
  // Steps over bytes of the last Window().
  virtual void Advance(std::size_t count) = 0;

  // The medium itself, past the filters.
  virtual std::size_t RawRead(void* buffer, std::size_t count) = 0;
  virtual std::size_t RawWrite(const void* data, std::size_t count) = 0;
  // Hands everything that is still buffered to the medium.
  virtual bool Flush() { return !Failed(); }

  // ---- Errors ----
  bool Failed() const { return failed_; }
  void SetFailed() { failed_ = true; }

  // ---- Bits, most significant first unless lsb_first ----
  // 0 or 1; -1 at the end of the data.
  int GetNextBit(bool lsb_first = false);
  std::uint32_t PeekBits(int count, bool lsb_first = false, bool restore = true);
  void SkipBits(int count, bool lsb_first = false);

  // ---- Characters of PDF strings ----
  // One character of a literal string with its escapes undone. The caller has read the
  // opening delimiter and counts the nested ones.
  enum class StringChar { End, Character, Open, Close };
  StringChar ReadChar(std::uint8_t& character);
  // Hex digits up to ">" into bytes; answers the number of bytes.
  std::size_t ReadHex(std::vector<std::uint8_t>& bytes);
  std::size_t WriteHex(std::span<const std::uint8_t> bytes);

  // ---- Counted values of stored records ----
  bool ReadCountedStringA(std::string& text);
  bool ReadCountedStringW(std::u16string& text);
  std::size_t WriteCountedStringA(std::string_view text);
  std::size_t WriteCountedStringW(std::u16string_view text);
  std::size_t WriteUInt32(std::uint32_t value, bool big_endian);

  // ---- Filters ----
  FilterChain& Filters();
  StreamAccess Access() const { return access_; }
  void SetAccesRights(StreamAccess access) { access_ = access; }

 protected:
  std::size_t last_count_ = 0;
  StreamAccess access_ = StreamAccess::ReadWrite;
  bool failed_ = false;

 private:
  std::unique_ptr<FilterChain> chain_;  // made on first use
  std::uint32_t bit_buffer_ = 0;
  int bits_left_ = 0;
};

// A block of memory: somebody else's that is read or filled, or an own one that grows.
class qvBasicStream : public qvIOBasic {
 public:
  // An own block. Without a size it grows as it is written.
  explicit qvBasicStream(std::size_t size = 0, bool growable = true);
  ~qvBasicStream() override;

  // Reads somebody else's bytes; they must outlive the stream.
  static std::unique_ptr<qvBasicStream> Over(std::span<const std::uint8_t> bytes);
  // Takes a block over for reading.
  static std::unique_ptr<qvBasicStream> Owning(std::vector<std::uint8_t> bytes);
  // Stores nothing and only counts what is written.
  static std::unique_ptr<qvBasicStream> Counting();

  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  std::int64_t GetPos() const override;
  std::int64_t GetLength() const override;
  void SetLength(std::int64_t length) override;
  std::int64_t GetSize() const override;
  std::span<const std::uint8_t> Window() override;
  void Advance(std::size_t count) override;
  std::size_t RawRead(void* buffer, std::size_t count) override;
  std::size_t RawWrite(const void* data, std::size_t count) override;

  // What stands in the block up to the length.
  std::span<const std::uint8_t> Data() const;
  // Gives the written block away and leaves the stream empty.
  std::vector<std::uint8_t> Detach();

 private:
  std::vector<std::uint8_t> block_;
  std::span<const std::uint8_t> view_;  // what is read: the own block, or somebody else's
  std::size_t position_ = 0;
  std::size_t length_ = 0;
  bool growable_ = true;
  bool counting_ = false;
};

// A file, buffered both ways.
class qvFileStream : public qvIOBasic {
 public:
  qvFileStream();
  ~qvFileStream() override;

  // 0, or the number by which hosts know the error (2 not found, 5 access denied, 112 disk
  // full ...). Writing makes the file anew.
  int OpenFile(const std::filesystem::path& name, StreamAccess access);
  // A new file in the temporary folder that goes with the stream.
  int OpenTemporary();
  // Writes what is buffered and closes; false when any write had failed.
  bool Close();
  const std::filesystem::path& getFileName() const { return name_; }

  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  std::int64_t GetPos() const override;
  std::int64_t GetLength() const override;
  void SetLength(std::int64_t length) override;
  std::int64_t GetSize() const override;
  std::span<const std::uint8_t> Window() override;
  void Advance(std::size_t count) override;
  std::size_t RawRead(void* buffer, std::size_t count) override;
  std::size_t RawWrite(const void* data, std::size_t count) override;
  bool Flush() override;

 private:
  struct State;
  std::unique_ptr<State> state_;
  std::filesystem::path name_;
};

// A host's IStream; its position at construction is position 0 here.
class qvIStreamEx : public qvIOBasic {
 public:
  explicit qvIStreamEx(IStream* stream);
  ~qvIStreamEx() override;

  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  std::int64_t GetPos() const override;
  std::int64_t GetLength() const override;
  void SetLength(std::int64_t length) override;
  std::int64_t GetSize() const override;
  std::span<const std::uint8_t> Window() override;
  void Advance(std::size_t count) override;
  std::size_t RawRead(void* buffer, std::size_t count) override;
  std::size_t RawWrite(const void* data, std::size_t count) override;
  bool Flush() override;
  IStream* GetIStream() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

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
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base.h"

struct IStream;
class qvFile;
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

  virtual StreamKind Kind() const = 0;

  // ---- Position ----
  // A refused move leaves the position. From the end, offsets are 0 or negative. Filters that
  // decode begin anew at the new position.
  virtual bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) = 0;
  bool SetPos(std::int64_t position) { return Move(position, StreamOrigin::Start); }
  virtual std::int64_t GetPos() const = 0;
  // Bytes of valid data (what was written, or what the medium holds).
  virtual std::int64_t GetLength() const = 0;
  virtual void SetLength(std::int64_t length) = 0;
  // Capacity of the block, or the size of the medium; -1 = not known.
  virtual std::int64_t GetSize() const = 0;

  // ---- Bytes ----
  // Through the filters. False when bytes were asked for and none came; the count read stands
  // in LastCount().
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

  // The medium itself, past the filters. Fewer bytes than asked for come only at the end.
  virtual std::size_t RawRead(void* buffer, std::size_t count) = 0;
  virtual std::size_t RawWrite(const void* data, std::size_t count) = 0;
  // Hands everything that is still buffered to the medium.
  virtual bool Flush() { return !Failed(); }

  // ---- Errors ----
  bool Failed() const { return failed_ || lacks_bytes_; }
  void SetFailed() { failed_ = true; }
  // How often a medium that has the bytes failed to give them, as a network does. What was made
  // of a read that this counts must not be kept.
  std::uint32_t CountLostReads() const { return lost_reads_; }
  // Asks such a medium once more. False as long as it fails; a write that failed stays so.
  virtual bool TryAgain() { return !Failed(); }

  // ---- Bits ----
  // The next bit, most significant first unless lsb_first; -1 at the end of the data. Bits
  // are taken out of whole bytes, some of them ahead: Move before reading bytes again.
  int GetNextBit(bool lsb_first = false);
  // Up to 32 bits as a number, the first one highest; bits beyond the end are ones. They stay
  // to be read again unless `restore` is false.
  std::uint32_t PeekBits(int count, bool lsb_first = false, bool restore = true);
  // Negative counts step back, over 24 bits at least.
  void SkipBits(int count, bool lsb_first = false);

  // ---- Characters of PDF strings ----
  // One character of a literal string with its escapes undone. The caller has read the
  // opening delimiter and counts the nested ones.
  enum class StringChar { End, Character, Open, Close };
  StringChar ReadChar(std::uint8_t& character);
  // Hex digits up to ">", which stays unread, into bytes; answers the number of bytes.
  std::size_t ReadHex(std::vector<std::uint8_t>& bytes);
  std::size_t WriteHex(std::span<const std::uint8_t> bytes);

  // ---- Counted values of stored records ----
  // Reading answers false, and gives no text, when the data ends too early.
  bool ReadCountedStringA(std::string& text);
  bool ReadCountedStringW(std::u16string& text);
  std::size_t WriteCountedStringA(std::string_view text);
  std::size_t WriteCountedStringW(std::u16string_view text);
  std::size_t WriteUInt32(std::uint32_t value, bool big_endian);

  // ---- Filters ----
  // The chain belongs to the stream.
  FilterChain& Filters();
  StreamAccess Access() const { return access_; }
  void SetAccesRights(StreamAccess access) { access_ = access; }

 protected:
  // Where a move would lead, or -1 when that lies outside the data.
  std::int64_t MoveTarget(std::int64_t offset, StreamOrigin origin) const;
  // Every successful move calls this.
  void Moved();

  void SetLacksBytes(bool lacks_bytes) {
    lacks_bytes_ = lacks_bytes;
    lost_reads_ += lacks_bytes;
  }

  StreamAccess access_ = StreamAccess::ReadWrite;

 private:
  std::span<const std::uint8_t> DecodedWindow();
  void DecodedAdvance(std::size_t count);
  int PeekByte();  // -1 at the end
  int NextByte();
  bool LoadBits(bool lsb_first);
  template <class Text>
  bool ReadCounted(Text& text);

  std::unique_ptr<FilterChain> chain_;  // made on first use
  std::size_t last_count_ = 0;
  std::uint64_t bit_buffer_ = 0;  // the bytes last loaded, the newest lowest
  int bits_held_ = 0;             // valid bits of the buffer
  int bits_left_ = 0;             // those that are still to be read
  bool failed_ = false;
  bool lacks_bytes_ = false;
  std::uint32_t lost_reads_ = 0;
};

// A block of memory: somebody else's that is read, or an own one that grows.
class qvBasicStream : public qvIOBasic {
 public:
  // An own block. One that doesn't grow refuses what passes its size.
  explicit qvBasicStream(std::size_t size = 0, bool growable = true);
  ~qvBasicStream() override;

  // Reads somebody else's bytes; they must outlive the stream.
  static std::unique_ptr<qvBasicStream> Over(std::span<const std::uint8_t> bytes);
  // Takes a block over for reading.
  static std::unique_ptr<qvBasicStream> Owning(std::vector<std::uint8_t> bytes);
  // Stores nothing and only counts what is written.
  static std::unique_ptr<qvBasicStream> Counting();

  StreamKind Kind() const override { return StreamKind::Memory; }
  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  std::int64_t GetPos() const override { return position_; }
  std::int64_t GetLength() const override { return length_; }
  void SetLength(std::int64_t length) override;
  std::int64_t GetSize() const override;
  std::span<const std::uint8_t> Window() override;
  void Advance(std::size_t count) override;
  std::size_t RawRead(void* buffer, std::size_t count) override;
  std::size_t RawWrite(const void* data, std::size_t count) override;

  // What stands in the block up to the length.
  std::span<const std::uint8_t> Data() const { return view_; }
  // The valid data as a vector of its own; the stream is empty afterwards.
  std::vector<std::uint8_t> Detach();

 private:
  enum class Use { Own, Fixed, Foreign, Count };

  bool Reserve(std::int64_t end);
  bool FillUpTo(std::int64_t position);
  void ShowBlock();

  struct Freer {
    void operator()(std::uint8_t* block) const;
  };
  std::unique_ptr<std::uint8_t[], Freer> block_;
  std::size_t capacity_ = 0;            // of the block; runs ahead of the size that is told
  std::vector<std::uint8_t> taken_;     // a block that was taken over
  std::span<const std::uint8_t> view_;  // what is read: a block of ours, or somebody else's
  std::int64_t position_ = 0;
  std::int64_t length_ = 0;
  std::int64_t size_ = 0;  // what GetSize tells
  Use use_ = Use::Own;
};

// What streams on a slow medium share: a buffer that reads ahead or collects what is
// written. A class on top only moves blocks between the medium and memory, and calls Flush
// in its destructor.
class qvBufferedStream : public qvIOBasic {
 public:
  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  std::int64_t GetPos() const override { return position_; }
  std::int64_t GetLength() const override;
  void SetLength(std::int64_t length) override;
  std::int64_t GetSize() const override;
  std::span<const std::uint8_t> Window() override;
  void Advance(std::size_t count) override;
  std::size_t RawRead(void* buffer, std::size_t count) override;
  std::size_t RawWrite(const void* data, std::size_t count) override;
  bool Flush() override;
  bool TryAgain() override;

 protected:
  // Fewer bytes than asked for mean the end of the data.
  virtual std::size_t ReadMedium(std::int64_t position, void* buffer, std::size_t count) = 0;
  virtual bool WriteMedium(std::int64_t position, const void* data, std::size_t count) = 0;
  virtual bool ResizeMedium(std::int64_t length) = 0;
  virtual std::int64_t MeasureMedium() const = 0;  // -1 = not known
  // Forgets the buffer and begins at the start of a medium.
  void Restart();

 private:
  std::size_t ReadPart(std::int64_t position, void* buffer, std::size_t count);
  void Fill();
  bool IsBuffered(std::int64_t position) const {
    return position >= start_ && position < start_ + static_cast<std::int64_t>(count_);
  }

  std::unique_ptr<std::uint8_t[]> buffer_;  // made on first use
  std::int64_t start_ = 0;                  // position of the buffer's first byte
  std::size_t count_ = 0;                   // its valid bytes
  bool dirty_ = false;                      // they are not on the medium yet
  std::int64_t position_ = 0;
  std::int64_t reached_ = 0;            // the furthest byte that was written
  mutable std::int64_t measured_ = -2;  // size of the medium; -1 not known, -2 not asked yet
  std::int64_t lost_position_ = 0;      // the first byte that the last lost read lacked
};

// A file, buffered both ways.
class qvFileStream : public qvBufferedStream {
 public:
  qvFileStream();
  ~qvFileStream() override;

  // 0, or the number by which hosts know the error (2 not found, 5 access denied, 112 disk
  // full ...). Write makes the file anew, ReadWrite changes one that exists. -1 when the
  // stream has a file already.
  int OpenFile(const std::filesystem::path& name, StreamAccess access);
  // A new file in the temporary folder that goes with the stream.
  int OpenTemporary();
  // Works on an open file that somebody else closes, after the stream.
  int AttachFile(qvFile& file, StreamAccess access);
  // Writes what is buffered and closes; false when any write had failed.
  bool Close();
  const std::filesystem::path& getFileName() const { return name_; }
  // The number of the first write that failed; 0 without one.
  int GetWriteError() const { return write_error_; }

  StreamKind Kind() const override { return StreamKind::File; }

 protected:
  std::size_t ReadMedium(std::int64_t position, void* buffer, std::size_t count) override;
  bool WriteMedium(std::int64_t position, const void* data, std::size_t count) override;
  bool ResizeMedium(std::int64_t length) override;
  std::int64_t MeasureMedium() const override;

 private:
  std::unique_ptr<qvFile> own_;
  qvFile* file_ = nullptr;     // the own one, or somebody else's
  std::int64_t appended_ = 0;  // bytes that went into a pipe or a device
  std::filesystem::path name_;
  bool temporary_ = false;
  int write_error_ = 0;
};

// A host's IStream; its position at construction is position 0 here. When the stream is
// flushed or ends, the host's position is where reading or writing stopped.
class qvIStreamEx : public qvBufferedStream {
 public:
  explicit qvIStreamEx(IStream* stream);
  ~qvIStreamEx() override;

  StreamKind Kind() const override { return StreamKind::ComStream; }
  // Refused while filters are at work.
  bool Move(std::int64_t offset, StreamOrigin origin = StreamOrigin::Current) override;
  bool Flush() override;
  // Without a reference of its own.
  IStream* GetIStream() const { return stream_.get(); }

 protected:
  std::size_t ReadMedium(std::int64_t position, void* buffer, std::size_t count) override;
  bool WriteMedium(std::int64_t position, const void* data, std::size_t count) override;
  bool ResizeMedium(std::int64_t length) override;
  std::int64_t MeasureMedium() const override;

 private:
  bool SeekMedium(std::int64_t position);

  qvRef<IStream> stream_;
  std::int64_t base_ = 0;             // the host's position that is 0 here
  std::int64_t medium_position_ = 0;  // where the host's stream stands, counted from there
};

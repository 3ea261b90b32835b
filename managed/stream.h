// Where documents come from and go to when that is no file: an abstract stream that a host
// implements, and ready ones for memory and for the streams of the standard library.
//
// A document begins at the position that its stream has when it is handed in. The engine never
// closes a stream. What a stream throws comes back to the host as IqvException with that message.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "managed/export.h"

namespace Varkel::Folvane {

// A stream overrides what it can do; here it can do nothing.
class FOLVANE_API IqvStream {
 public:
  virtual ~IqvStream() = default;

  virtual bool CanRead() const { return false; }
  // How many bytes came: 0 at the end. Nothing when reading failed.
  virtual std::optional<std::size_t> Read(std::span<std::uint8_t> /*buffer*/) { return {}; }

  virtual bool CanWrite() const { return false; }
  // False when not all were taken.
  virtual bool Write(std::span<const std::uint8_t> /*bytes*/) { return false; }
  virtual bool Flush() { return true; }
  // What an earlier, longer file left behind the place where writing goes on, in bytes; and ends
  // the stream there. Where that can't be done, blanks take the place of those bytes.
  virtual std::int64_t LengthBehind() const { return CanSeek() ? Length() - Position() : 0; }
  virtual bool CutOff() { return false; }

  // Positions count from the stream's first byte. IqvDocument::OpenEx needs these.
  virtual bool CanSeek() const { return false; }
  virtual std::int64_t Position() const { return 0; }
  virtual bool SetPosition(std::int64_t /*position*/) { return false; }
  virtual std::int64_t Length() const { return 0; }
};

// Reads bytes that stay the host's, and must outlive the stream.
class FOLVANE_API IqvSpanStream : public IqvStream {
 public:
  explicit IqvSpanStream(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

  bool CanRead() const override { return true; }
  std::optional<std::size_t> Read(std::span<std::uint8_t> buffer) override;
  bool CanSeek() const override { return true; }
  std::int64_t Position() const override { return static_cast<std::int64_t>(position_); }
  bool SetPosition(std::int64_t position) override;
  std::int64_t Length() const override { return static_cast<std::int64_t>(bytes_.size()); }

 protected:
  std::span<const std::uint8_t> bytes_;
  std::size_t position_ = 0;
};

// Has bytes of its own, and grows with what is written.
class FOLVANE_API IqvMemoryStream : public IqvSpanStream {
 public:
  IqvMemoryStream() : IqvSpanStream({}) {}
  explicit IqvMemoryStream(std::vector<std::uint8_t> bytes);
  IqvMemoryStream(const IqvMemoryStream&) = delete;
  IqvMemoryStream& operator=(const IqvMemoryStream&) = delete;

  // Good until the next Write.
  std::span<const std::uint8_t> Bytes() const { return bytes_; }

  bool CanWrite() const override { return true; }
  bool Write(std::span<const std::uint8_t> bytes) override;
  bool CutOff() override;

 private:
  std::vector<std::uint8_t> own_;
};

// Works on a stream of the standard library, which must outlive it.
class FOLVANE_API IqvStandardStream : public IqvStream {
 public:
  explicit IqvStandardStream(std::istream& stream) : in_(&stream) {}
  explicit IqvStandardStream(std::ostream& stream) : out_(&stream) {}
  explicit IqvStandardStream(std::iostream& stream);

  bool CanRead() const override;
  std::optional<std::size_t> Read(std::span<std::uint8_t> buffer) override;
  bool CanWrite() const override;
  bool Write(std::span<const std::uint8_t> bytes) override;
  bool Flush() override;
  std::int64_t LengthBehind() const override;
  // Where it is read; writing goes on where the stream itself stands.
  bool CanSeek() const override;
  std::int64_t Position() const override;
  bool SetPosition(std::int64_t position) override;
  std::int64_t Length() const override;

 private:
  std::istream* in_ = nullptr;
  std::ostream* out_ = nullptr;
};

}  // namespace Varkel::Folvane

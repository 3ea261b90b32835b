// Hosts that print hand in streams of another make: one face to read, one to write. Here they
// become an IStream, so that qvIStreamEx can work on them like on any other.
#pragma once

#include "platform/com.h"

struct IPrintReadStream : IUnknown {
  static constexpr GUID IID{
      0x4D47A67C, 0x66CC, 0x4430, {0x85, 0x0E, 0xDA, 0xF4, 0x66, 0xFE, 0x5B, 0xC4}};

  virtual HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) = 0;
  virtual HRESULT ReadBytes(void* buffer, std::uint32_t count, std::uint32_t* got,
                            std::int32_t* end_of_file) = 0;
};

struct IPrintWriteStream : IUnknown {
  static constexpr GUID IID{
      0x65BB7F1B, 0x371E, 0x4571, {0x8A, 0xC7, 0x91, 0x2F, 0x51, 0x0C, 0x1A, 0x38}};

  virtual HRESULT WriteBytes(const void* data, std::uint32_t count, std::uint32_t* written) = 0;
  virtual void Close() = 0;
};

// The object's own IStream, or one that is made around its print stream. What the print stream
// can't do answers E_NOTIMPL; a write stream is closed with the last reference.
qvRef<IStream> qvStreamOfObject(IUnknown* object);

#include "platform/base.h"

#include <sys/random.h>

#include <cerrno>
#include <cstring>
#include <iostream>

const char* qvResultException::what() const noexcept {
  switch (result_) {
    case E_OUTOFMEMORY:
      return "out of memory";
    case E_INVALIDARG:
      return "invalid argument";
    case E_OVERFLOW:
      return "arithmetic overflow";
    case E_ACCESSDENIED:
      return "access denied";
    case E_NOTIMPL:
      return "not implemented";
    default:
      return "operation failed";
  }
}

void qvRandomBytes(std::span<std::uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
    if (got < 0) {
      if (errno == EINTR) continue;
      throw qvResultException(E_FAIL);
    }
    bytes = bytes.subspan(static_cast<std::size_t>(got));
  }
}

GUID qvNewGuid() {
  std::uint8_t bytes[16];
  qvRandomBytes(bytes);
  GUID guid;
  std::memcpy(&guid.Data1, bytes, 4);
  std::memcpy(&guid.Data2, bytes + 4, 2);
  std::memcpy(&guid.Data3, bytes + 6, 2);
  std::memcpy(guid.Data4, bytes + 8, 8);
  guid.Data3 = static_cast<std::uint16_t>((guid.Data3 & 0x0FFF) | 0x4000);
  guid.Data4[0] = static_cast<std::uint8_t>((guid.Data4[0] & 0x3F) | 0x80);
  return guid;
}

void qvDebugText(std::string_view text) {
  std::cerr << text;
}

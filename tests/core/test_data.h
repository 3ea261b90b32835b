// What the tests of streams, filters and ciphers share.
#pragma once

#include "core/filters/filters.h"
#include "core/streams/stream.h"
#include "tests/support/bytes.h"

inline Bytes FromHex(std::string_view digits) {
  return *qvASCIIHexDecodeBuffer(View(digits));
}

inline std::string Rest(qvIOBasic& stream) {
  return Text(stream.ReadAll(1 << 30));
}

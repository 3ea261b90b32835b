// Copies what one stream holds to another one, block by block.
#pragma once

#include <algorithm>

#include "core/streams/stream.h"

// From the position on; false when the bytes can't be read or written.
inline bool qvCopyBytes(qvIOBasic& from, std::int64_t position, std::int64_t length,
                        qvIOBasic& to) {
  from.SetPos(position);
  while (length > 0) {
    const auto window = from.Window();
    if (window.empty()) return false;
    const auto part = std::min(length, static_cast<std::int64_t>(window.size()));
    to.Write(window.data(), static_cast<std::size_t>(part));
    from.Advance(static_cast<std::size_t>(part));
    length -= part;
  }
  return !to.Failed();
}

// For readers that want a file in one piece. False also when the limits don't allow that.
inline bool qvCopyIntoMemory(qvIOBasic& from, const Limits& limits, qvBasicStream& to) {
  const std::int64_t length = from.GetLength();
  return limits.Allows(static_cast<std::uint64_t>(length)) && qvCopyBytes(from, 0, length, to);
}

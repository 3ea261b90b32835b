/*
 * Packs bytes into run lengths and unpacks them, piece by piece. The encoder looks for repeats
 * within a piece and gathers what lies between them as literals; Finish adds the end mark, so it
 * belongs after the last piece. The decoder may be stopped anywhere, because its two counters
 * carry an open run into the next call.
 */
#include "core/filters/run_length.h"

#include <algorithm>

#include "core/filters/filters.h"

namespace {
constexpr std::size_t longest_run = 128;
constexpr std::size_t shortest_repeat = 3;
constexpr std::uint8_t end_of_data = 128;
}  // namespace

bool RunLengthEncoder::Encode(ByteView data, ByteSink& next) {
  Bytes runs;
  // Enough for data without repeats, which needs one more byte for each 128 begun: 300 bytes
  // become 303.
  runs.reserve(data.size() + data.size() / longest_run + 1);
  std::size_t literals = 0;  // where the bytes begin that no run has taken yet
  const auto flush_literals = [&](std::size_t end) {
    while (literals < end) {
      const std::size_t count = std::min(end - literals, longest_run);
      runs.push_back(static_cast<std::uint8_t>(count - 1));
      const auto from = data.begin() + static_cast<std::ptrdiff_t>(literals);
      runs.insert(runs.end(), from, from + static_cast<std::ptrdiff_t>(count));
      literals += count;
    }
  };
  for (std::size_t at = 0; at < data.size();) {
    std::size_t count = 1;
    while (at + count < data.size() && count < longest_run && data[at + count] == data[at]) {
      ++count;
    }
    // A pair would take two bytes as a repeat as well, and could split the literals around it, so
    // it stays among them.
    if (count >= shortest_repeat) {
      flush_literals(at);
      // 3 equal bytes give 254 and 128 give 129, so the end mark 128 can't arise here.
      runs.push_back(static_cast<std::uint8_t>(257 - count));
      runs.push_back(data[at]);
      literals = at + count;
    }
    at += count;
  }
  flush_literals(data.size());
  return next.Write(runs);
}

bool RunLengthEncoder::Finish(ByteSink& next) {
  return next.Write({&end_of_data, 1});
}

std::size_t RunLengthDecoder::Decode(ByteView data, Bytes& out, std::size_t room) {
  // Capped so that a huge room can't overflow the sum. The limit is looked at between runs, so the
  // last one may go past it by up to 127 bytes.
  const std::size_t enough = out.size() + std::min(room, SIZE_MAX - out.size());
  std::size_t at = 0;
  while (at < data.size() && out.size() < enough) {
    if (literals_ > 0) {
      const std::size_t count = std::min(literals_, data.size() - at);
      const auto from = data.begin() + static_cast<std::ptrdiff_t>(at);
      out.insert(out.end(), from, from + static_cast<std::ptrdiff_t>(count));
      literals_ -= count;
      at += count;
    } else if (repeats_ > 0) {
      out.insert(out.end(), repeats_, data[at++]);
      repeats_ = 0;
    } else {
      const std::uint8_t length = data[at++];
      if (length == end_of_data) {
        ended_ = true;
        break;
      }
      if (length < end_of_data)
        literals_ = length + std::size_t{1};
      else
        repeats_ = std::size_t{257} - length;
    }
  }
  // Tells how much of the piece was used; bytes after the end mark are left to the caller.
  return at;
}

std::optional<Bytes> qvRunLengthDecodeBuffer(ByteView data, const Limits& limits,
                                             std::size_t* used) {
  RunLengthDecoder decoder;
  return qvDecodeAll(decoder, data, limits, used);
}

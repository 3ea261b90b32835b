/*
 * The parts of psFile that may go through several windows, and the defaults for files that can't
 * be written or moved. The reading loops ask Available for bytes, use some and Consume them; an
 * empty window means the end.
 */
#include "psinterpreter/files/file.h"

#include <algorithm>
#include <cstring>

#include "psinterpreter/objects/conversions.h"

std::size_t psFile::Read(std::span<std::uint8_t> bytes) {
  std::size_t done = 0;
  while (done < bytes.size()) {
    const ByteView window = Available(bytes.size() - done);
    if (window.empty()) break;
    const std::size_t count = std::min(window.size(), bytes.size() - done);
    std::memmove(bytes.data() + done, window.data(), count);
    Consume(count);
    done += count;
  }
  return done;
}

Bytes psFile::ReadAll(psCharge& charge, std::uint64_t most) {
  Bytes bytes;
  while (const std::uint64_t wanted = std::min<std::uint64_t>(most - bytes.size(), plenty)) {
    ByteView window = Available(wanted);
    if (window.empty()) break;
    // `wanted` is only a hint to Available, so the window may hold more; cutting it keeps the rest
    // unread.
    window = window.first(std::min<std::size_t>(window.size(), wanted));
    psAppendCharged(bytes, window, charge);
    Consume(window.size());
  }
  return bytes;
}

void psFile::SkipToEnd() {
  while (!Available(plenty).empty())
    next_ = end_;
}

ByteView psFile::Gather(std::size_t count) {
  // Extend may add less than asked, so it is asked again for what is still missing.
  while (Window().size() < count && Extend(count - Window().size())) {
  }
  return Window();
}

bool psFile::SkipPast(std::string_view text) {
  const std::size_t at = psFindText({reinterpret_cast<const char*>(next_), Window().size()}, text);
  if (at == text.npos) return false;
  Consume(at + text.size());
  return true;
}

void psFile::Write(ByteView) {
  psThrow(psErrorCode::InvalidAccess);
}

void psFile::Close() {
  closed_ = true;
  SetWindow({});
}

void psFile::SetPosition(std::int64_t) {
  psThrow(psErrorCode::IOError);
}

void psAppendCharged(Bytes& bytes, ByteView more, psCharge& charge) {
  if (const std::size_t size = bytes.size() + more.size(); size > bytes.capacity()) {
    // At least doubles, and charges only the growth: capacity 100 with 120 needed gives room 200
    // and a charge of 100.
    const std::size_t room = std::max(size, 2 * bytes.capacity());
    charge.Add(room - bytes.capacity());
    bytes.reserve(room);
  }
  bytes.insert(bytes.end(), more.begin(), more.end());
}

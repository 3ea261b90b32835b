/*
 * Holds what the streams share, on top of the Window, Advance, RawRead and RawWrite of each
 * medium. Read and Write send bytes through the filter chain where one is active. Bits, string
 * characters and hex digits take theirs from NextByte and PeekByte, which look at the decoded
 * window. Bits are loaded by whole bytes, so the position already stands behind the byte whose
 * bits are being used; Moved drops them.
 */
#include "core/streams/stream.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

#include "core/filters/filter_chain.h"
#include "platform/text.h"

// Counts and UTF-16 text are read and written as they lie in memory.
static_assert(std::endian::native == std::endian::little, "stored records are little-endian");

qvIOBasic::qvIOBasic() = default;
qvIOBasic::~qvIOBasic() = default;

FilterChain& qvIOBasic::Filters() {
  // Elsewhere a null chain_ means no filters, so plain streams do without one.
  if (!chain_) chain_ = std::make_unique<FilterChain>(*this);
  return *chain_;
}

// ---- Position ------------------------------------------------------------------

std::int64_t qvIOBasic::MoveTarget(std::int64_t offset, StreamOrigin origin) const {
  std::int64_t base = 0;
  if (origin == StreamOrigin::Current) base = GetPos();
  if (origin == StreamOrigin::End) base = GetLength();
  std::int64_t target = 0;
  if (__builtin_add_overflow(base, offset, &target) || target < 0) return -1;
  if (origin == StreamOrigin::End && offset > 0) return -1;
  const std::int64_t size = GetSize();
  return size >= 0 && target > size ? -1 : target;
}

// Bits left over and the state of the decoders belong to the old position.
void qvIOBasic::Moved() {
  bits_left_ = 0;
  bits_held_ = 0;
  if (chain_) chain_->RestartDecoders();
}

// ---- Bytes ---------------------------------------------------------------------

std::span<const std::uint8_t> qvIOBasic::DecodedWindow() {
  return chain_ && chain_->Decodes() ? chain_->Window() : Window();
}

void qvIOBasic::DecodedAdvance(std::size_t count) {
  if (chain_ && chain_->Decodes())
    chain_->Advance(count);
  else
    Advance(count);
}

bool qvIOBasic::Read(void* buffer, std::size_t count) {
  last_count_ = 0;
  if (access_ == StreamAccess::Write) return false;
  if (!chain_ || !chain_->Decodes()) {
    last_count_ = RawRead(buffer, count);
    // Fewer bytes than asked for still give true, so whoever needs them all compares LastCount().
    // Asking for 0 bytes succeeds.
    return last_count_ > 0 || count == 0;
  }
  auto* out = static_cast<std::uint8_t*>(buffer);
  // A decoder shows its output piece by piece, so one request may take several windows.
  while (last_count_ < count) {
    const auto window = chain_->Window();
    if (window.empty()) break;
    const std::size_t part = std::min(window.size(), count - last_count_);
    std::memcpy(out + last_count_, window.data(), part);
    chain_->Advance(part);
    last_count_ += part;
  }
  return last_count_ > 0 || count == 0;
}

std::vector<std::uint8_t> qvIOBasic::ReadAll(std::uint64_t at_most) {
  std::vector<std::uint8_t> bytes;
  // How much a decoder will give isn't known beforehand, so room is reserved for plain data alone,
  // and not for more than is left.
  if (!chain_ || !chain_->Decodes()) {
    const std::int64_t left = std::max<std::int64_t>(GetLength() - GetPos(), 0);
    bytes.reserve(std::min(at_most, static_cast<std::uint64_t>(left)));
  }
  while (bytes.size() < at_most) {
    auto window = DecodedWindow();
    if (window.empty()) break;
    // The rest of the window isn't advanced over and stays for the next read.
    if (window.size() > at_most - bytes.size()) window = window.first(at_most - bytes.size());
    bytes.insert(bytes.end(), window.begin(), window.end());
    DecodedAdvance(window.size());
  }
  return bytes;
}

std::size_t qvIOBasic::Write(const void* data, std::size_t count) {
  if (count == 0) return 0;
  bool arrived = false;
  if (access_ == StreamAccess::Read)
    arrived = false;
  else if (chain_ && chain_->Encodes())
    arrived = chain_->Write({static_cast<const std::uint8_t*>(data), count});
  else
    arrived = RawWrite(data, count) == count;
  if (!arrived) SetFailed();
  return count;
}

int qvIOBasic::PeekByte() {
  const auto window = DecodedWindow();
  return window.empty() ? -1 : window.front();
}

int qvIOBasic::NextByte() {
  const int byte = PeekByte();
  if (byte >= 0) DecodedAdvance(1);
  return byte;
}

// ---- Bits ----------------------------------------------------------------------

namespace {
// Swaps halves, then pairs, then single bits: 0x16 becomes 0x61, 0x94 and at last 0x68.
constexpr std::uint8_t MirrorBits(std::uint8_t byte) {
  byte = static_cast<std::uint8_t>((byte & 0xF0) >> 4 | (byte & 0x0F) << 4);
  byte = static_cast<std::uint8_t>((byte & 0xCC) >> 2 | (byte & 0x33) << 2);
  return static_cast<std::uint8_t>((byte & 0xAA) >> 1 | (byte & 0x55) << 1);
}
}  // namespace

// One more byte; mirrored, bits that come lowest first are read like the others.
bool qvIOBasic::LoadBits(bool lsb_first) {
  const int next = NextByte();
  if (next < 0) return false;
  const auto byte = static_cast<std::uint8_t>(next);
  // New bits enter at the bottom and push older ones up. bits_left_ counts the unused ones, while
  // bits_held_ also counts used ones that are still there, up to 64, so that SkipBits can go back.
  bit_buffer_ = bit_buffer_ << 8 | (lsb_first ? MirrorBits(byte) : byte);
  bits_left_ += 8;
  bits_held_ = std::min(bits_held_ + 8, 64);
  return true;
}

int qvIOBasic::GetNextBit(bool lsb_first) {
  if (bits_left_ == 0 && !LoadBits(lsb_first)) return -1;
  --bits_left_;
  return static_cast<int>(bit_buffer_ >> bits_left_ & 1);
}

// Past the end of the data, missing bits read as ones. With 101 left and 8 bits wanted, there is 3
// and missing is 5, which gives 10111111. Without restore, just the bits that were there are used
// up.
std::uint32_t qvIOBasic::PeekBits(int count, bool lsb_first, bool restore) {
  count = std::min(count, 32);
  if (count <= 0) return 0;
  while (bits_left_ < count && LoadBits(lsb_first)) {
  }
  const int there = std::min(count, bits_left_);
  const int missing = count - there;
  std::uint64_t value = bit_buffer_ >> (bits_left_ - there);
  value = value << missing | ((std::uint64_t{1} << missing) - 1);
  if (!restore) bits_left_ -= there;
  // Bits already used still stand above the wanted ones and are masked off.
  return static_cast<std::uint32_t>(value & ((std::uint64_t{1} << count) - 1));
}

void qvIOBasic::SkipBits(int count, bool lsb_first) {
  // A negative count steps back: with 3 bits left and 16 held, -5 makes 8 left. It can't go
  // further back than the bits held.
  if (count < 0) {
    bits_left_ =
        static_cast<int>(std::min<std::int64_t>(bits_left_ - std::int64_t{count}, bits_held_));
    return;
  }
  // Skipping 20 bits with 3 left takes those 3, loads three bytes and leaves 7 bits of the last
  // one. At the end of the data the skip stops with none left.
  while (bits_left_ < count) {
    count -= bits_left_;
    bits_left_ = 0;
    if (!LoadBits(lsb_first)) return;
  }
  bits_left_ -= count;
}

// ---- Characters of PDF strings -------------------------------------------------

qvIOBasic::StringChar qvIOBasic::ReadChar(std::uint8_t& character) {
  for (;;) {
    int byte = NextByte();
    if (byte < 0) return StringChar::End;
    // Set for parentheses too, so a caller can store nested ones.
    character = static_cast<std::uint8_t>(byte);
    if (byte == '(') return StringChar::Open;
    if (byte == ')') return StringChar::Close;
    if (byte != '\\') return StringChar::Character;

    // Only peeked at: in \q the backslash comes out as a character, and q follows with the next
    // call.
    byte = PeekByte();
    if (byte < 0) return StringChar::End;
    if (byte == '\n' || byte == '\r') {  // an escaped line end is no character
      NextByte();
      // CR and LF together are one line end.
      if (byte == '\r' && PeekByte() == '\n') NextByte();
      continue;
    }
    if (byte >= '0' && byte <= '9') {
      unsigned value = 0;
      // Stops at three digits or the first other byte: \101 gives 65, and \53 before a letter
      // gives 43. Values above 255 keep their low eight bits, so \400 gives 0.
      for (int digits = 0; digits < 3 && byte >= '0' && byte <= '9'; ++digits) {
        value = value * 8 + static_cast<unsigned>(byte - '0');
        NextByte();
        byte = PeekByte();
      }
      character = static_cast<std::uint8_t>(value);
      return StringChar::Character;
    }
    // Both strings must keep the same order, as the place in one picks the meaning in the other.
    // Escaped parentheses come out as Character, so callers don't count them as nesting.
    constexpr std::string_view escapes = "()\\bfnrt";
    constexpr std::string_view meanings = "()\\\b\f\n\r\t";
    const std::size_t index = escapes.find(static_cast<char>(byte));
    if (index != escapes.npos) {
      NextByte();
      character = static_cast<std::uint8_t>(meanings[index]);
    }
    return StringChar::Character;  // an unknown escape keeps its backslash
  }
}

std::size_t qvIOBasic::ReadHex(std::vector<std::uint8_t>& bytes) {
  bytes.clear();
  bool half = false;
  // The closing > is not taken and stays for the caller.
  for (int byte = PeekByte(); byte >= 0 && byte != '>'; byte = PeekByte()) {
    NextByte();
    const int digit = HexDigitValue(byte);
    // Spaces and other bytes that aren't digits are skipped without upsetting the pairs. An odd
    // last digit is the upper half of its byte: 4A7 gives 4A and 70.
    if (digit < 0) continue;
    if (half)
      bytes.back() = static_cast<std::uint8_t>(bytes.back() | digit);
    else
      bytes.push_back(static_cast<std::uint8_t>(digit << 4));
    half = !half;
  }
  return bytes.size();
}

std::size_t qvIOBasic::WriteHex(std::span<const std::uint8_t> bytes) {
  Bytes text;
  text.reserve(bytes.size() * 2);
  for (const std::uint8_t byte : bytes)
    AppendHex(text, byte, 2);
  return Write(text.data(), text.size());
}

// ---- Counted values ------------------------------------------------------------

// The text grows as its bytes come, so a wrong count takes no more memory than there is data.
template <class Text>
bool qvIOBasic::ReadCounted(Text& text) {
  using Character = typename Text::value_type;
  text.clear();
  std::int32_t count = 0;
  // Read is true for a partial count as well, hence the check of last_count_.
  if (!Read(&count, sizeof count) || last_count_ != sizeof count || count < 0) return false;
  auto left = static_cast<std::size_t>(count);
  while (left > 0) {
    // The count is in characters, not bytes. 100000 of them come in parts of 16384, 16384, 32768
    // and 34464, each at most as large as what has already arrived, apart from the first.
    const std::size_t part = std::min<std::size_t>(left, std::max<std::size_t>(text.size(), 16384));
    const std::size_t old = text.size();
    text.resize(old + part);
    if (!Read(text.data() + old, part * sizeof(Character)) ||
        last_count_ != part * sizeof(Character)) {
      // On failure the caller gets an empty text, not a partial one.
      text.clear();
      return false;
    }
    left -= part;
  }
  return true;
}

bool qvIOBasic::ReadCountedStringA(std::string& text) {
  return ReadCounted(text);
}

bool qvIOBasic::ReadCountedStringW(std::u16string& text) {
  return ReadCounted(text);
}

std::size_t qvIOBasic::WriteCountedStringA(std::string_view text) {
  return WriteUInt32(static_cast<std::uint32_t>(text.size()), false) + Write(text);
}

std::size_t qvIOBasic::WriteCountedStringW(std::u16string_view text) {
  // The count stands for UTF-16 units: two of them make 4 bytes of text, and the answer is 8 with
  // the count's own 4.
  return WriteUInt32(static_cast<std::uint32_t>(text.size()), false) +
         Write(text.data(), text.size() * sizeof(char16_t));
}

std::size_t qvIOBasic::WriteUInt32(std::uint32_t value, bool big_endian) {
  // Memory order is little-endian here, so swapping makes 1 go out as 00 00 00 01.
  if (big_endian) value = __builtin_bswap32(value);
  return Write(&value, sizeof value);
}

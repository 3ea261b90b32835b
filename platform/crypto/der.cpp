/*
 * Writes and reads DER elements, each a tag, a length and a content. Writing goes from the inside
 * out: finished parts are handed to DerEncode, which must know their total length before it can
 * write the header. Reading copies nothing: DerTake cuts views out of the caller's bytes, which
 * must outlive them, and DerChild steps through an element with it.
 */
#include "platform/crypto/der.h"

#include <bit>
#include <charconv>
#include <utility>

#include "platform/text.h"

namespace {

// Seven bits to a byte, highest first, with the top bit set on all but the last: 840 becomes 86
// 48. The "| 1" lets 0 still give one byte.
void DerWriteBase128(std::uint64_t number, DerBytes& bytes) {
  for (int shift = (static_cast<int>(std::bit_width(number | 1)) - 1) / 7 * 7; shift >= 0;
       shift -= 7)
    bytes.push_back(static_cast<std::uint8_t>((number >> shift & 0x7F) | (shift ? 0x80 : 0)));
}

bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (!IsEqualIgnoringCase(text.substr(0, prefix.size()), prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

}  // namespace

void DerWriteHeader(DerTag tag, std::size_t length, DerBytes& bytes) {
  bytes.push_back(tag);
  if (length < 0x80) return bytes.push_back(static_cast<std::uint8_t>(length));
  // From 128 on, a byte tells how many length bytes follow: 300 is written 82 01 2C.
  int count = (static_cast<int>(std::bit_width(length)) + 7) / 8;
  bytes.push_back(static_cast<std::uint8_t>(0x80 | count));
  while (count-- > 0)
    bytes.push_back(static_cast<std::uint8_t>(length >> 8 * count));
}

DerBytes DerEncode(DerTag tag, const std::vector<DerBytes>& parts) {
  std::size_t length = 0;
  for (const DerBytes& part : parts)
    length += part.size();
  DerBytes bytes;
  DerWriteHeader(tag, length, bytes);
  for (const DerBytes& part : parts)
    bytes.insert(bytes.end(), part.begin(), part.end());
  return bytes;
}

DerBytes DerEncodeObjectId(std::string_view text) {
  const bool is_relative = !TakePrefix(text, "ABSOLUTE.") && TakePrefix(text, "RELATIVE.");
  std::vector<std::uint64_t> arcs;
  for (const char *next = text.data(), *const end = next + text.size();; ++next) {
    const auto read = std::from_chars(next, end, arcs.emplace_back());
    // An empty arc, as in "2..5" or after a last dot, fails here too.
    if (read.ec != std::errc() || (read.ptr != end && *read.ptr != '.')) return {};
    next = read.ptr;
    if (next == end) break;
  }
  if (!is_relative) {
    if (arcs.size() < 2 || arcs[0] > 2 || (arcs[0] < 2 && arcs[1] > 39)) return {};
    // The first two arcs share one number: 2.16 becomes 96.
    arcs[1] += arcs[0] * 40;
    arcs.erase(arcs.begin());
  }
  DerBytes bytes;
  for (const std::uint64_t arc : arcs)
    DerWriteBase128(arc, bytes);
  return bytes;
}

DerElement DerTake(DerView& bytes) {
  // The caller's view is emptied first and set again only on success, so damage ends a walk over
  // elements.
  const DerView all = std::exchange(bytes, {});
  if (all.size() < 2) return {};
  const std::size_t count = all[1] < 0x80 ? 0 : all[1] & 0x7F;
  if (all[1] == 0x80 || count > 4 || all.size() < 2 + count) return {};
  std::size_t length = count ? 0 : all[1];
  for (const std::uint8_t byte : all.subspan(2, count))
    length = length << 8 | byte;
  // Subtracting can't wrap, since the line above the loop has made sure of 2 + count bytes.
  if (length > all.size() - 2 - count) return {};
  bytes = all.subspan(2 + count + length);
  return {all.first(2 + count + length), all.subspan(2 + count, length)};
}

DerElement DerChild(DerView bytes, std::size_t index) {
  DerView children = DerTake(bytes).content;
  for (; index > 0; --index)
    DerTake(children);
  return DerTake(children);
}

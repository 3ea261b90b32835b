// The few steps of DER (X.690) with which messages are put together and taken apart.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

using DerBytes = std::vector<std::uint8_t>;
using DerView = std::span<const std::uint8_t>;

enum DerTag : std::uint8_t {
  DerBoolean = 0x01,
  DerInteger = 0x02,
  DerOctets = 0x04,
  DerNull = 0x05,
  DerObjectId = 0x06,
  DerSequence = 0x30,
  DerSet = 0x31,
  DerContext0 = 0xA0,
  DerContext1 = 0xA1,
};

void DerWriteHeader(DerTag tag, std::size_t length, DerBytes& bytes);
// The parts one after the other, behind their header.
DerBytes DerEncode(DerTag tag, const std::vector<DerBytes>& parts);
inline DerBytes DerEncodeSequence(const std::vector<DerBytes>& elements) {
  return DerEncode(DerSequence, elements);
}
// The content octets of "2.16.840.1", "ABSOLUTE.2.16" or "RELATIVE.5.3"; none for other texts.
DerBytes DerEncodeObjectId(std::string_view text);

// Both views are empty for what isn't there or is damaged.
struct DerElement {
  DerView whole;
  DerView content;
};
// Takes the first element off the bytes.
DerElement DerTake(DerView& bytes);
// That one of the elements inside the first.
DerElement DerChild(DerView bytes, std::size_t index);

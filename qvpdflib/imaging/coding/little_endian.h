// Numbers as picture files, workbooks and metafiles hold them, lowest byte first.
#pragma once

#include <bit>
#include <cstdint>
#include <string>

// Behind a text or a vector of bytes; at most 8.
template <class Container>
void qvAppendLittleEndian(Container& bytes, std::uint64_t value, std::size_t size) {
  for (std::size_t i = 0; i < size; ++i)
    bytes.push_back(static_cast<typename Container::value_type>(value >> 8 * i));
}

class qvLittleEndian {
 public:
  qvLittleEndian& Byte(std::uint64_t value) { return Number(value, 1); }
  qvLittleEndian& Word(std::uint64_t value) { return Number(value, 2); }
  qvLittleEndian& Long(std::uint64_t value) { return Number(value, 4); }
  qvLittleEndian& Double(double value) { return Number(std::bit_cast<std::uint64_t>(value), 8); }
  qvLittleEndian& Zeros(std::size_t count) {
    bytes.append(count, '\0');
    return *this;
  }
  // Of one byte or of two each.
  qvLittleEndian& Characters(std::u16string_view text, bool wide) {
    for (const char16_t unit : text)
      Number(unit, wide ? 2 : 1);
    return *this;
  }
  // In place of what was written there.
  void Patch(std::size_t position, std::uint64_t value, int size) {
    for (int i = 0; i < size; ++i)
      bytes[position++] = static_cast<char>(value >> 8 * i);
  }

  std::string bytes;

 private:
  qvLittleEndian& Number(std::uint64_t value, std::size_t size) {
    qvAppendLittleEndian(bytes, value, size);
    return *this;
  }
};

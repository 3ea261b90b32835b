/*
 * Keeps the entries in one vector indexed by object number, so the vector's length is the size of
 * the table. SetXRef overwrites an entry, while AddRead only fills one that is still unknown.
 */
#include "pdf/syntax/xref.h"

#include <algorithm>

void XrefManager::SetXrefSize(std::uint64_t size) {
  size = std::min<std::uint64_t>(size, std::uint64_t{highest_number} + 1);
  if (size > table_.size()) table_.resize(size);
}

void XrefManager::ClearXref() {
  table_.clear();
}

const XREF_ELEMENT& XrefManager::Get(std::uint32_t number) const {
  static const XREF_ELEMENT unknown;
  // The reference into the vector holds only until the table grows or is cleared.
  return number < table_.size() ? table_[number] : unknown;
}

bool XrefManager::SetXRef(std::uint32_t number, std::int64_t offset, Type type,
                          std::uint32_t index) {
  if (number > highest_number) return false;
  if (number >= table_.size()) {
    // By half as much again, because numbers often come one by one.
    if (number >= table_.capacity()) table_.reserve(std::size_t{number} + number / 2 + 64);
    // Number 1000 in a full table reserves 1564 places, but the size becomes 1001.
    table_.resize(std::size_t{number} + 1);
  }
  table_[number] = {offset, index, type};
  return true;
}

bool XrefManager::AddRead(std::uint32_t number, std::int64_t offset, Type type,
                          std::uint32_t index) {
  if (IsKnown(number)) return true;
  if (type == Type::InFile) offset += file_offset_;
  return SetXRef(number, offset, type, index);
}

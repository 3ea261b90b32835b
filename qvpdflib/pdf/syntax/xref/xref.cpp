/*
 * Keeps the entries in blocks and their size as a separate number, so the size can grow without
 * taking memory. SetXRef overwrites an entry, while AddRead only fills one that is still unknown.
 */
#include "pdf/syntax/xref/xref.h"

#include <algorithm>

void XrefManager::SetXrefSize(std::uint64_t size) {
  // Cut before the cast, which would drop the upper half of a larger value.
  size = std::min<std::uint64_t>(size, std::uint64_t{highest_number} + 1);
  size_ = std::max(size_, static_cast<std::uint32_t>(size));
}

void XrefManager::ClearXref() {
  table_.RemoveAll();
  size_ = 0;
}

const XREF_ELEMENT& XrefManager::Get(std::uint32_t number) const {
  static const XREF_ELEMENT unknown;
  const XREF_ELEMENT* const known = table_.Find(number);
  return known ? *known : unknown;
}

bool XrefManager::SetXRef(std::uint32_t number, std::int64_t offset, Type type,
                          std::uint32_t index) {
  if (number > highest_number) return false;
  size_ = std::max(size_, number + 1);
  table_[number] = {offset, index, type};
  return true;
}

bool XrefManager::AddRead(std::uint32_t number, std::int64_t offset, Type type,
                          std::uint32_t index) {
  if (IsKnown(number)) return true;
  // For InStream the offset is an object number and must not be shifted.
  if (type == Type::InFile) offset += file_offset_;
  return SetXRef(number, offset, type, index);
}

// How texts are marked in a record: what its writer and its reader agree on.
#pragma once

#include <cstdint>

#include "report/model/records/record.h"

namespace qvRecordMarks {

// What stands before a text and says of what it is made.
constexpr std::uint16_t wide_marker = 16;
constexpr std::uint16_t narrow_marker = 8199;

// Rich text is stored as such, but for a host's own attribute, which has no more than its words.
inline bool IsMarkedText(const Attribute& row) {
  using enum AttributeType;
  return row.Type == String || row.Type == Format || row.Type == Font || row.Type == File ||
         row.Type == Field ||
         (row.IsDynamic() && (row.Type == AttributeType::FString || row.Type == TaggedFString));
}

}  // namespace qvRecordMarks

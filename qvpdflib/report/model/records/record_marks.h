// How texts are marked in a record: what its writer and its reader agree on.
#pragma once

#include <cstdint>

#include "report/model/records/record.h"

namespace qvRecordMarks {

// What stands before a text and says of what it is made.
constexpr std::uint16_t wide_marker = 16;
constexpr std::uint16_t narrow_marker = 8199;

inline bool IsMarkedText(AttributeType type) {
  return type == AttributeType::String || type == AttributeType::Format ||
         type == AttributeType::Font || type == AttributeType::File || type == AttributeType::Field;
}

}  // namespace qvRecordMarks

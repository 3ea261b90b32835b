// Where each object of a file stands: at a position of the file, or inside an object stream.
// Opening fills the table from the newest section to the oldest one, saving fills it anew.
#pragma once

#include <cstdint>

#include "pdf/syntax/xref/number_table.h"

struct XREF_ELEMENT {
  enum class Type : std::uint8_t {
    Free = 0,
    InFile = 1,
    InStream = 2,
    Unknown = 255,  // no section has said anything about this number yet
  };

  std::int64_t offset = 0;  // InFile: in the file; InStream: the number of the object stream
  std::uint32_t index = 0;  // InFile: the generation; InStream: the place in the object stream
  Type type = Type::Unknown;
};

class XrefManager {
 public:
  using Type = XREF_ELEMENT::Type;

  // No file has more objects than this.
  static constexpr std::uint32_t highest_number = 8'388'607;

  // One more than the highest number.
  std::uint32_t GetXrefSize() const { return size_; }
  // Never shrinks; sizes beyond the limit are cut.
  void SetXrefSize(std::uint64_t size);
  void ClearXref();

  // An entry that says nothing for a number outside the table.
  const XREF_ELEMENT& Get(std::uint32_t number) const;
  bool hasOffsetEntry(std::uint32_t number) const {
    const Type type = Get(number).type;
    return type == Type::InFile || type == Type::InStream;
  }
  // Has any section named this number, be it as free?
  bool IsKnown(std::uint32_t number) const { return Get(number).type != Type::Unknown; }
  bool isObjectInCompressedStream(std::uint32_t number) const {
    return Get(number).type == Type::InStream;
  }

  // Records an entry, growing the table; false for a number beyond the limit.
  bool SetXRef(std::uint32_t number, std::int64_t offset, Type type = Type::InFile,
               std::uint32_t index = 0);
  // While reading: adds the position of the file's header, and keeps what a newer section said.
  bool AddRead(std::uint32_t number, std::int64_t offset, Type type, std::uint32_t index);
  void SetFileOffset(std::int64_t base) { file_offset_ = base; }
  std::int64_t GetFileOffset() const { return file_offset_; }

 private:
  qvNumberTable<XREF_ELEMENT> table_;
  std::uint32_t size_ = 0;
  std::int64_t file_offset_ = 0;
};

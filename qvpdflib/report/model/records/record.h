// Objects as records: how documents store their editable objects, and how undo and clipboard
// carry them. A record says the type of its object, and the attributes that differ from those of
// a new one; an engine that doesn't know an attribute passes the rest of the record over.
//
// A writer collects records in memory, a reader takes them out of memory; both count on nothing
// that the bytes claim.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/text/string.h"
#include "fonts/rich_text/rich_text_names.h"
#include "platform/base.h"
#include "report/model/attributes/attribute.h"

class AttributeValue;
class FString;
class qvObject;
class qvReportDoc;
struct DynamicAttribute;

class qvRecordWriter {
 public:
  enum class What {
    Changes,    // what differs from a new object
    Everything  // of the first object, so that one which exists can become the same
  };
  explicit qvRecordWriter(What what = What::Changes)
      : what_(what), is_for_copy_(what == What::Everything) {}

  const std::string& Bytes() const { return bytes_; }
  void CutBack(std::size_t length) { bytes_.resize(length); }
  // The next record is for an object that won't be new when it loads it.
  void IncludeDefaultsOnce() { what_ = What::Everything; }
  // The record serves CopyFrom, which shares what is long: classes leave that out.
  bool IsForCopy() const { return is_for_copy_; }

  // Numbers, and records of them, as they lie in memory.
  template <class T>
  void Write(T number) {
    static_assert(std::is_trivially_copyable_v<T>);
    bytes_.append(reinterpret_cast<const char*>(&number), sizeof number);
  }
  void WriteBytes(std::string_view bytes) { bytes_.append(bytes); }
  // With the count of characters before them.
  void WriteWide(std::u16string_view text);
  void WriteNarrow(std::string_view text);
  // In the width that the text has, which a prefix tells.
  void WriteText(const qvString& text);

  // The targets of links in rich text: records hold only their numbers. Who stores the records
  // stores these too, and gives them to the reader.
  qvStoredTextNames text_names;

  // The shared objects that the records know by name only (record_bundle.h).
  std::vector<std::string> shared_names;

  // What qvObject::Save does: the record with the attributes.
  void WriteAttributes(qvObject& object);

 private:
  void WriteValue(qvObject& object, const Attribute& row, bool everything);
  void WriteRichText(const FString& text, const Attribute& row);
  bool WritePayload(const Attribute& row, AttributeValue value);
  void WriteDescription(const Attribute& row);
  void WriteObject(qvObject& object);
  void LeaveOutOpen(AttributeValue& value) const;
  std::size_t BeginSize();
  void EndSize(std::size_t place, std::size_t counted_from);

  std::string bytes_;
  std::vector<const qvObject*> open_;  // the object that is being written, and those around it
  What what_;
  bool is_for_copy_;
};

class qvRecordReader {
 public:
  // The document is that of the new objects. The bytes must outlive the reader.
  qvRecordReader(std::span<const std::uint8_t> bytes, qvReportDoc* document)
      : bytes_(bytes), end_(bytes.size()), document_(document) {}
  qvRecordReader(std::string_view bytes, qvReportDoc* document)
      : qvRecordReader({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()},
                       document) {}

  qvReportDoc* GetDocument() const { return document_; }
  std::size_t BytesLeft() const { return end_ - position_; }

  // False, and nothing read, when the bytes don't suffice.
  template <class T>
  bool Read(T& number) {
    static_assert(std::is_trivially_copyable_v<T>);
    if (BytesLeft() < sizeof number) return false;
    std::memcpy(&number, bytes_.data() + position_, sizeof number);
    position_ += sizeof number;
    return true;
  }
  bool ReadBytes(std::size_t count, std::string_view& bytes);
  bool ReadWide(std::u16string& text);
  bool ReadNarrow(std::string_view& text);
  bool ReadText(qvString& text);

  qvStoredTextNames text_names;

  // The object that the next record describes. Null when there is none that can be made; the
  // record is passed over then, if it says how long it is.
  qvRef<qvObject> ReadObject();
  // What qvObject::Load does: the record with the attributes.
  bool ReadAttributes(qvObject& object);

  static constexpr int most_nesting = 64;

 private:
  struct Header {
    std::uint16_t version = 0;
    std::int32_t type = 0;
    std::size_t end = 0;  // 0 = not told
  };
  bool ReadHeader(Header& header);
  bool ReadRows(qvObject& object, int version);
  const Attribute* FindRow(qvObject& object, std::uint16_t id, int version, std::size_t number);
  const Attribute* ReadDescription(qvObject& object, std::uint16_t id, int version);
  bool ReadValue(qvObject& object, const Attribute& row, int version);
  bool ReadPayload(qvObject& object, const Attribute& row, int version, AttributeType stored,
                   AttributeValue& value);
  bool ReadReference(qvObject& object, const Attribute& row);
  bool ReadRichText(FString& text, const Attribute& row, int version);
  bool ReadMarkedText(int version, AttributeType stored, std::u16string& text);
  bool ReadOldText(qvString& text);
  template <class T>
  bool ReadList(std::vector<T>& list);

  std::span<const std::uint8_t> bytes_;
  std::size_t position_ = 0;
  std::size_t end_;  // of the innermost record that is being read
  qvReportDoc* document_;
  int nesting_ = 0;
};

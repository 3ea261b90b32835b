/*
 * Takes objects and attribute values out of record bytes, in the layouts of old versions as well
 * as the current one. ReadObject looks at the header to create an object, whose Load leads back to
 * ReadAttributes; this reads rows until a zero id, and nested objects start the same path again.
 * One position moves through all of it, while end_ shrinks to the innermost sized record and is
 * put back afterwards. Since every read is checked against end_, a damaged record can't take bytes
 * from what follows it.
 */
#include "report/model/records/record.h"

#include <algorithm>
#include <utility>

#include "core/streams/stream.h"
#include "fonts/rich_text/rich_text.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/model/factory.h"
#include "report/model/records/record_marks.h"
#include "report/model/ref_id.h"

constexpr int first_sized_version = 10;

// The view points into the reader's bytes and is not a copy, so it lasts only as long as they do.
// On failure the position stays.
bool qvRecordReader::ReadBytes(std::size_t count, std::string_view& bytes) {
  if (BytesLeft() < count) return false;
  bytes = {reinterpret_cast<const char*>(bytes_.data()) + position_, count};
  position_ += count;
  return true;
}

bool qvRecordReader::ReadNarrow(std::string_view& text) {
  std::uint32_t count = 0;
  return Read(count) && ReadBytes(count, text);
}

// The count is of characters, so 3 stands before 6 bytes. They are copied by memcpy because they
// may lie at an odd address.
bool qvRecordReader::ReadWide(std::u16string& text) {
  std::uint32_t count = 0;
  std::string_view bytes;
  if (!Read(count) || !ReadBytes(std::size_t{count} * sizeof(char16_t), bytes)) return false;
  text.resize(count);
  std::memcpy(text.data(), bytes.data(), bytes.size());
  return true;
}

namespace {

// An odd last byte is dropped: 5 bytes give 2 characters.
std::u16string ToUnits(std::string_view bytes) {
  std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
  return text;
}

}  // namespace

bool qvRecordReader::ReadText(qvString& text) {
  std::string_view bytes;
  if (!ReadNarrow(bytes)) return false;
  const bool is_narrow = bytes.starts_with('a');
  // Takes off "a:" or the same two characters in wide form, 4 bytes. The minimum matters for texts
  // shorter than their prefix, as removing more than a view holds is undefined.
  bytes.remove_prefix(std::min<std::size_t>(bytes.size(), is_narrow ? 2 : 4));
  text = is_narrow ? qvString::FromBytes(bytes) : qvString::FromWide(ToUnits(bytes));
  return true;
}

// Before there were prefixes.
bool qvRecordReader::ReadOldText(qvString& text) {
  std::string_view bytes;
  if (!ReadNarrow(bytes)) return false;
  text = qvString::FromWide(ToUnits(bytes));
  return true;
}

bool qvRecordReader::ReadMarkedText(int version, AttributeType stored, std::u16string& text) {
  std::uint16_t marker = qvRecordMarks::narrow_marker;
  // Without a marker in the bytes, the narrow one set above stands, and the text is read as
  // Windows-1252. A marker that is neither of the two fails.
  const bool has_marker = version >= first_sized_version && stored != AttributeType::NarrowString;
  if (has_marker && !Read(marker)) return false;
  if (marker == qvRecordMarks::wide_marker) return ReadWide(text);
  std::string_view bytes;
  if (marker != qvRecordMarks::narrow_marker || !ReadNarrow(bytes)) return false;
  text = Windows1252ToWide(bytes);
  return true;
}

template <class T>
bool qvRecordReader::ReadList(std::vector<T>& list) {
  std::uint32_t count = 0;
  std::string_view bytes;
  if (!Read(count) || !ReadBytes(std::size_t{count} * sizeof(T), bytes)) return false;
  list.resize(count);
  // An empty vector may have a null data pointer, which memcpy must not get even for zero bytes.
  if (count > 0) std::memcpy(list.data(), bytes.data(), bytes.size());
  return true;
}

bool qvRecordReader::ReadHeader(Header& header) {
  if (!Read(header.version) || !Read(header.type)) return false;
  // Older records tell no size; end stays 0, and only reading all their rows finds where they
  // stop.
  if (header.version < first_sized_version) return true;
  const std::size_t begin = position_;
  std::uint32_t size = 0;
  // The size counts itself and the mark that ends the attributes.
  if (!Read(size) || size < 6 || size > end_ - begin) return false;
  // The size counts from its own first byte. In a record at offset 0, version and type take 6
  // bytes, so the least size, 6, puts the end at 12.
  header.end = begin + size;
  return true;
}

qvRef<qvObject> qvRecordReader::ReadObject() {
  const std::size_t begin = position_;
  Header header;
  // The depth is tested before anything is read, so at the limit the position hasn't moved, and a
  // loop over children can tell that it makes no progress.
  if (nesting_ >= most_nesting || !ReadHeader(header)) return nullptr;
  const ObjectTypeConstants type{header.type};
  qvRef<qvObject> object =
      document_ ? document_->CreateObject(type) : qvCreateByType(type, nullptr);
  if (!object) {
    if (header.end) position_ = header.end;
    return nullptr;
  }
  // Load reads the header itself, so the position goes back to it.
  position_ = begin;
  ++nesting_;
  const bool loaded = object->Load(*this);
  --nesting_;
  return loaded ? object : nullptr;
}

bool qvRecordReader::ReadAttributes(qvObject& object) {
  Header header;
  if (!ReadHeader(header) || header.version > qvObject::current_version) return false;
  const auto type = static_cast<std::int32_t>(object.GetType());
  // Forms were tables once.
  const bool was_table = object.GetType() == qvObjectTypeFormXObject &&
                         ObjectTypeConstants{header.type} == qvObjectTypeTable;
  // The header must fit the object that is being filled, as its rows are looked up in that
  // object's table.
  if (header.type != type && !was_table) return false;
  object.version_ = static_cast<std::int8_t>(header.version);

  const std::size_t end = end_;
  // From here BytesLeft counts only to the end of this record, also for whatever is nested in it.
  // The old end must come back before returning, or the caller couldn't read on.
  if (header.end) end_ = header.end;
  const bool complete = ReadRows(object, header.version);
  end_ = end;
  object.SetModified(false);
  // Without a size nobody knows where the next record starts, so a failed row fails the whole.
  // With one, the rows read so far are kept and the object counts as loaded.
  if (!header.end) return complete;
  // What can't be read is passed over with the rest of the record.
  position_ = header.end;
  return true;
}

bool qvRecordReader::ReadRows(qvObject& object, int version) {
  std::uint16_t id = 0;
  // Bytes that run out before the zero id make the record incomplete. The number counts the rows
  // met, for versions that go by order.
  for (std::size_t number = 0; Read(id); ++number) {
    if (id == 0) return true;
    const Attribute* const row = FindRow(object, id, version, number);
    if (!row) return false;
    if (row->Is(AttributeIsOutsideRecords)) continue;
    if (!ReadValue(object, *row, version)) return false;
    object.OnAttributeLoaded(*row);
  }
  return false;
}

const Attribute* qvRecordReader::FindRow(qvObject& object, std::uint16_t id, int version,
                                         std::size_t number) {
  if (id >= AttributeId::FirstDynamic && id <= AttributeId::LastDynamic) {
    return ReadDescription(object, id, version);
  }
  // The first records counted on the order of the rows alone.
  const auto rows = object.GetAttributeTable().Rows();
  if (version < 2) return number < rows.size() ? &rows[number] : nullptr;
  return object.FindAttribute(id);
}

const Attribute* qvRecordReader::ReadDescription(qvObject& object, std::uint16_t id, int version) {
  DynamicAttribute row;
  row.Id = id;
  std::u16string name, help, values;
  std::uint16_t repeated = 0;
  const auto stored = AttributeType::String;
  // The order is that of WriteDescription. The last id is already that of the value row behind it;
  // if it differs, the fields were not read where they were written.
  if (!Read(row.Category) || !ReadMarkedText(version, stored, name) || !Read(row.Type) ||
      !ReadMarkedText(version, stored, help) || !Read(row.Options) ||
      !ReadMarkedText(version, stored, values) || !Read(repeated) || repeated != id) {
    return nullptr;
  }
  // Loaded for a second time, say to undo: hosts may hold the row.
  if (const Attribute* const known = object.FindAttribute(id)) {
    // A known row serves again only with the same type; otherwise reading of the rows ends here.
    return known->Type == row.Type ? known : nullptr;
  }
  row.SetTexts(std::move(name), std::move(help), std::move(values));
  return object.AddToDynamicAttributeList(std::move(row));
}

bool qvRecordReader::ReadReference(qvObject& object, const Attribute& row) {
  std::string_view name;
  if (!ReadNarrow(name)) return false;
  // The accessor learns whether there is a name to hold. An empty name still overwrites a
  // reference that exists, which is how a full record clears one.
  if (qvSharedReference* const reference = row.Access.reference(object, !name.empty())) {
    *reference = {nullptr, std::string(name)};
    qvResolve(object, *reference);
  }
  return true;
}

bool qvRecordReader::ReadValue(qvObject& object, const Attribute& row, int version) {
  AttributeType stored = row.Type;
  // The stored type must be consumed from version 10 on, but the row's own type chooses the
  // layout. The stored one matters only for marked texts, where NarrowString means that no marker
  // follows.
  if (version >= first_sized_version && !Read(stored)) return false;
  if (row.IsReference()) return ReadReference(object, row);
  if (row.Access.text) return ReadRichText(*row.Access.text(object), row, version);
  AttributeValue value;
  if (!ReadPayload(object, row, version, stored, value) || !value.FitTo(row.Type)) return false;
  // No record decides for all documents of the process.
  if (!row.Is(AttributeIsGlobal) || row.IsDynamic()) object.StoreValue(row, std::move(value));
  return true;
}

bool qvRecordReader::ReadRichText(FString& text, const Attribute& row, int version) {
  if (version >= 7) {
    // Nothing tells the length of rich text. The stream gets all that is left of the record, and
    // the position follows by as much as Load consumed.
    const auto stream = qvBasicStream::Over(bytes_.subspan(position_, BytesLeft()));
    const bool complete = text.Load(*stream, version, text_names);
    position_ += static_cast<std::size_t>(stream->GetPos());
    return complete;
  }
  if (version < 4 && row.Name == u"TextW") {
    std::u16string wide;
    if (!ReadWide(wide)) return false;
    text.SetPlainText(qvString::FromWide(wide));
    return true;
  }
  std::string_view bytes;
  if (!ReadNarrow(bytes)) return false;
  // Before version 4 the string is plain text; from 4 to 6 it is parsed for its formatting.
  if (version < 4) {
    text.SetPlainText(qvString::FromBytes(bytes));
  } else {
    text.ParseFormattedText(qvString::FromBytes(bytes), true, true);
  }
  return true;
}

bool qvRecordReader::ReadPayload(qvObject& object, const Attribute& row, int version,
                                 AttributeType stored, AttributeValue& value) {
  const auto read_number = [&](auto number) {
    if (!Read(number)) return false;
    value = number;
    return true;
  };
  const auto read_list = [&](auto list) {
    if (!ReadList(list)) return false;
    value = std::move(list);
    return true;
  };
  switch (row.Type) {
    case AttributeType::Int16: {
      // Takes two bytes, though values hold integers in four.
      std::int16_t number = 0;
      if (!Read(number)) return false;
      value = std::int32_t{number};
      return true;
    }
    case AttributeType::Int32:
    case AttributeType::Boolean:
    case AttributeType::Enum:
    case AttributeType::Color:
      return read_number(std::int32_t{0});
    case AttributeType::Single:
    case AttributeType::EnumSingle:
      // Rows with this flag held integers before version 3. The same four bytes read as a float
      // would give another number: an integer 1 would become a tiny fraction.
      if (version < 3 && row.Is(AttributeWasInteger)) return read_number(std::int32_t{0});
      return read_number(0.0f);
    case AttributeType::PlainString: {
      std::u16string text;
      if (!ReadWide(text)) return false;
      value = qvString::FromWide(text);
      return true;
    }
    case AttributeType::NarrowString: {
      std::string_view text;
      if (!ReadNarrow(text)) return false;
      value = qvString::FromBytes(text);
      return true;
    }
    case AttributeType::QVString:
    case AttributeType::QVText: {
      qvString text;
      if (!(version < 4 ? ReadOldText(text) : ReadText(text))) return false;
      value = std::move(text);
      return true;
    }
    case AttributeType::StringArray: {
      std::uint32_t count = 0;
      // Each text takes at least the 4 bytes of its count, so with 12 bytes left there can be no
      // more than 3. The test comes before the vector is allocated, so a false count can't ask for
      // huge memory.
      if (!Read(count) || count > BytesLeft() / sizeof(std::uint32_t)) return false;
      AttributeValue::Strings texts(count);
      for (qvString& text : texts) {
        if (!ReadText(text)) return false;
      }
      value = std::move(texts);
      return true;
    }
    case AttributeType::Array:
      return read_list(AttributeValue::Integers());
    case AttributeType::FloatArray:
      return read_list(AttributeValue::Floats());
    case AttributeType::Points:
      return read_list(AttributeValue::Points());
    case AttributeType::Data:
      return read_list(AttributeValue::Data());
    case AttributeType::CLSID:
      return read_number(GUID());
    case AttributeType::Object: {
      std::uint32_t size = 0;
      if (!Read(size) || size > BytesLeft()) return false;
      // Set before the size is looked at, so that size 0 yields an empty reference and not a value
      // without a type.
      value = qvRef<qvObject>();
      if (size == 0) return true;
      const std::size_t after = position_ + size;
      // It has these bytes and no others; one that this engine can't make is passed over.
      const std::size_t end = std::exchange(end_, after);
      // The writer puts a qvRefID in place of a shared object, so what was read goes through
      // Replace before it is stored.
      value = qvRefID::Replace(ReadObject(), document_);
      end_ = end;
      // Wherever ReadObject stopped, also when it failed, the next row starts behind the stated
      // size.
      position_ = after;
      return true;
    }
    case AttributeType::ObjArray: {
      std::uint32_t count = 0;
      if (!Read(count) || nesting_ >= most_nesting) return false;
      AttributeValue::Objects objects;
      // The count isn't checked against the bytes; the loop ends instead at the first child that
      // can't be read and moves nothing.
      for (; count > 0; --count) {
        const std::size_t left = BytesLeft();
        qvRef<qvObject> child;
        // Such rows make their elements themselves, so the type in the child's header doesn't
        // choose the class. Load is called here directly and has to count the nesting as
        // ReadObject does.
        if (row.NewElement) {
          child = qvRef<qvObject>::Adopt(row.NewElement(object));
          ++nesting_;
          const bool loaded = child && child->Load(*this);
          --nesting_;
          if (!loaded) child = nullptr;
        } else {
          child = ReadObject();
        }
        // A null child after which the position has moved was skipped, and the next may be good.
        // Elements of the row's own making get no such second chance: the first failure ends the
        // list, and those before it are kept.
        if (!child && BytesLeft() != left && !row.NewElement) continue;  // passed over
        if (!child) break;
        objects.push_back(qvRefID::Replace(std::move(child), document_));
      }
      value = std::move(objects);
      return true;
    }
    default: {
      std::u16string text;
      if (!qvRecordMarks::IsMarkedText(row) || !ReadMarkedText(version, stored, text)) return false;
      value = qvString::FromWide(text);
      return true;
    }
  }
}

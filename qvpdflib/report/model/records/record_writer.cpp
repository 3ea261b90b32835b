// Writes objects and their values as records.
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

// The count is of characters, not bytes: a text of 3 is stored as the number 3 and 6 bytes.
void qvRecordWriter::WriteWide(std::u16string_view text) {
  Write(static_cast<std::uint32_t>(text.size()));
  bytes_.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
}

void qvRecordWriter::WriteNarrow(std::string_view text) {
  Write(static_cast<std::uint32_t>(text.size()));
  bytes_.append(text);
}

void qvRecordWriter::WriteText(const qvString& text) {
  const std::size_t prefix = text.IsUnicode() ? 4 : 2;
  // The length includes the prefix. A narrow "abc" gets 5 and then "a:abc"; a wide one gets 4 + 6
  // = 10.
  Write(static_cast<std::uint32_t>(prefix + static_cast<std::size_t>(text.GetByteLength())));
  if (!text.IsUnicode()) {
    bytes_.append("a:").append(text.Bytes());
    return;
  }
  // The length is given because the literal has zeros in it; without it, append would stop after
  // the "u".
  bytes_.append("u\0:\0", 4);
  bytes_.append(reinterpret_cast<const char*>(text.Wide().data()),
                static_cast<std::size_t>(text.GetByteLength()));
}

// Holds the place for a size not known yet. An offset is returned, not a pointer, since the string
// may move as it grows.
std::size_t qvRecordWriter::BeginSize() {
  Write(std::uint32_t{0});
  return bytes_.size() - sizeof(std::uint32_t);
}

// The second offset decides whether the size counts itself: records count from the place, object
// values from the 4 bytes behind it.
void qvRecordWriter::EndSize(std::size_t place, std::size_t counted_from) {
  const auto size = static_cast<std::uint32_t>(bytes_.size() - counted_from);
  std::memcpy(bytes_.data() + place, &size, sizeof size);
}

void qvRecordWriter::WriteAttributes(qvObject& object) {
  // Reset before the rows are written, so that only this object is written in full. Objects nested
  // in it are created new by the reader and need just their changes.
  const bool everything = std::exchange(what_, What::Changes) == What::Everything;
  Write(std::uint16_t{qvObject::current_version});
  Write(static_cast<std::int32_t>(object.GetType()));
  const std::size_t size = BeginSize();
  // Stays there while the values are written, so that a dynamic attribute leading back to this
  // object is found.
  open_.push_back(&object);
  for (std::uint32_t index = 0;; ++index) {
    const Attribute* const row = object.GetAttributePtr(index);
    if (!row) break;
    if (!row->Is(AttributeIsNotSaved | AttributeIsOutsideRecords)) {
      WriteValue(object, *row, everything);
    }
  }
  open_.pop_back();
  // No attribute has the id 0, on which the reader stops. It must be written before the size is
  // filled in, which counts it.
  Write(std::uint16_t{0});
  EndSize(size, size);
}

// Hosts may lead from an object to any other, also back to where they came from. Copies take them
// as they are.
void qvRecordWriter::LeaveOutOpen(AttributeValue& value) const {
  // If A leads to B and B back to A, both are open while B's values are written, so A is left out
  // there and the recursion ends. The depth limit is the reader's, which would refuse deeper
  // objects.
  const auto is_open = [&](const qvRef<qvObject>& object) {
    return is_for_copy_ || open_.size() >= qvRecordReader::most_nesting ||
           std::ranges::find(open_, object.get()) != open_.end();
  };
  if (const auto* const object = value.As<qvRef<qvObject>>(); object && is_open(*object))
    value = qvRef<qvObject>();
  if (const auto* const objects = value.As<AttributeValue::Objects>()) {
    AttributeValue::Objects others = *objects;
    std::erase_if(others, is_open);
    value = std::move(others);
  }
}

void qvRecordWriter::WriteValue(qvObject& object, const Attribute& row, bool everything) {
  const std::size_t begin = bytes_.size();
  if (row.IsReference()) {
    const qvSharedReference* const reference = row.Access.reference(object, false);
    const bool is_empty = !reference || (!reference->object && reference->name.empty());
    // In a full record an empty reference is written with an empty name, so that the loading
    // object gives up the one it has.
    if (is_empty && !everything) return;
    Write(row.Id);
    Write(row.Type);
    const bool is_shared = reference && reference->object && reference->object->isShared();
    if (is_shared) shared_names.push_back(reference->object->GetSharedName());
    WriteNarrow(is_shared    ? reference->object->GetSharedName()
                : !reference ? std::string_view()
                             : reference->name);
    return;
  }
  if (row.Access.text) {
    const FString& text = *row.Access.text(object);
    if (everything || !text.IsEmpty()) WriteRichText(text, row);
    return;
  }
  AttributeValue value = row.Access.get(object, row);
  if (!value.FitTo(row.Type)) return;
  // This attribute is a plain string that names a shared object. Noting the name lets
  // qvPackRecords take that object along.
  if (row.Id == AttributeId::FillBrushRefID) shared_names.push_back(value.ToString().ToUTF8());
  // Dynamic rows are written even with their usual value: the description is what makes the row
  // known to an object that lacks it.
  if (row.IsDynamic()) {
    LeaveOutOpen(value);
    WriteDescription(row);
  } else if (!everything) {
    // A new object of the row's default is never the same object.
    const bool is_object = row.Type == AttributeType::Object;
    // Both sides are fitted to the row's type before they are compared, so that a default kept in
    // another form doesn't count as a change.
    AttributeValue usual = is_object ? AttributeValue() : qvDefaultValue(row);
    usual.FitTo(row.Type);
    if (value == usual) return;
  }
  Write(row.Id);
  Write(row.Type);
  // Takes back the id and type, and the description too if there was one; a row without a payload
  // would put the reader out of step.
  if (!WritePayload(row, std::move(value))) bytes_.resize(begin);
}

// Ends without the value. WriteValue goes on with the id again, by which the reader checks that it
// is in step.
void qvRecordWriter::WriteDescription(const Attribute& row) {
  const auto write_text = [&](std::u16string_view text) {
    Write(qvRecordMarks::wide_marker);
    WriteWide(text);
  };
  Write(row.Id);
  Write(row.Category);
  write_text(row.Name);
  Write(row.Type);
  write_text(row.HelpString);
  Write(row.Options);
  write_text(row.Values);
}

// A shared object stays where it is: its name stands for it.
void qvRecordWriter::WriteObject(qvObject& object) {
  if (object.isShared()) {
    shared_names.push_back(object.GetSharedName());
    // What goes into the record is a temporary qvRefID with the name, saved like any other object.
    qvMakeRef<qvRefID>(nullptr, object.GetSharedName())->Save(*this);
  } else {
    object.Save(*this);
  }
}

void qvRecordWriter::WriteRichText(const FString& text, const Attribute& row) {
  Write(row.Id);
  Write(row.Type);
  qvBasicStream stream;
  text.Save(stream, text_names);
  const auto data = stream.Data();
  // No length goes before the data; the reader learns from its stream how far the text went.
  WriteBytes({reinterpret_cast<const char*>(data.data()), data.size()});
}

bool qvRecordWriter::WritePayload(const Attribute& row, AttributeValue value) {
  const auto write_list = [&](const auto& list) {
    Write(static_cast<std::uint32_t>(list.size()));
    for (const auto& item : list)
      Write(item);
  };
  switch (row.Type) {
    case AttributeType::Int16:
      Write(static_cast<std::int16_t>(value.ToInteger()));
      return true;
    case AttributeType::Int32:
    case AttributeType::Boolean:
    case AttributeType::Enum:
    case AttributeType::Color:
      Write(value.ToInteger());
      return true;
    case AttributeType::Single:
    case AttributeType::EnumSingle:
      Write(value.ToFloat());
      return true;
    case AttributeType::PlainString:
      WriteWide(value.ToString().ToWide());
      return true;
    case AttributeType::NarrowString: {
      qvString text = value.ToString();
      text.ToMultiByte();
      WriteNarrow(text.Bytes());
      return true;
    }
    case AttributeType::QVString:
    case AttributeType::QVText:
      WriteText(value.ToString());
      return true;
    case AttributeType::StringArray: {
      const auto& texts = *value.As<AttributeValue::Strings>();
      Write(static_cast<std::uint32_t>(texts.size()));
      for (const qvString& text : texts)
        WriteText(text);
      return true;
    }
    case AttributeType::Array:
      write_list(*value.As<AttributeValue::Integers>());
      return true;
    case AttributeType::FloatArray:
      write_list(*value.As<AttributeValue::Floats>());
      return true;
    case AttributeType::Points:
      write_list(*value.As<AttributeValue::Points>());
      return true;
    case AttributeType::Data: {
      const auto& data = *value.As<AttributeValue::Data>();
      // The same form as a list, a count and then the items, but appended in one go.
      WriteNarrow({reinterpret_cast<const char*>(data.data()), data.size()});
      return true;
    }
    case AttributeType::CLSID:
      Write(*value.As<GUID>());
      return true;
    case AttributeType::Object: {
      const std::size_t size = BeginSize();
      const auto& object = *value.As<qvRef<qvObject>>();
      if (object) WriteObject(*object);
      // Here the size leaves itself out, so an empty reference gives 0, which the reader takes as
      // no object.
      EndSize(size, size + sizeof(std::uint32_t));
      return true;
    }
    case AttributeType::ObjArray: {
      const auto& objects = *value.As<AttributeValue::Objects>();
      // Null entries are neither counted nor written, so the count agrees with the records that
      // follow: three entries with one null give 2.
      Write(static_cast<std::uint32_t>(
          std::count_if(objects.begin(), objects.end(), [](auto& object) { return !!object; })));
      for (const qvRef<qvObject>& object : objects) {
        if (object) WriteObject(*object);
      }
      return true;
    }
    default:
      // A type with no known form writes nothing and returns false, on which WriteValue cuts the
      // row off. Marked texts are written wide, whatever marker they may have been read with.
      if (!qvRecordMarks::IsMarkedText(row)) return false;
      Write(qvRecordMarks::wide_marker);
      WriteWide(value.ToString().ToWide());
      return true;
  }
}

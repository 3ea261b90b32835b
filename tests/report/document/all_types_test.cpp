// Every type that the factory makes, with every attribute that it has: what a host sets comes
// through a record, a copy, and an undo with its redo.
#include <map>

#include "report/document/editing/object_request.h"
#include "report/document/engine_state.h"
#include "report/model/factory.h"
#include "report/model/records/record_bundle.h"
#include "tests/report/document/editing.h"

namespace {

// Tries every number from -5 up to the last brush and keeps those for which the factory returns an
// object, so that a new type within these bounds joins the test without a list to maintain. The
// objects made here are dropped at once; only their numbers are returned.
std::vector<int> AllTypes() {
  Editing editing(1);
  std::vector<int> types;
  for (int type = -5; type <= int(qvObjectTypePatternBrush); ++type) {
    // Documents and attachments stand for files, and a reference is gone once it is read.
    constexpr ObjectTypeConstants others[] = {qvObjectTypeDocument, qvObjectTypeAttachment,
                                              qvObjectTypeRefID};
    if (std::ranges::count(others, ObjectTypeConstants{type})) continue;
    if (qvCreateByType(ObjectTypeConstants{type}, editing.document.get())) types.push_back(type);
  }
  return types;
}

// Turns a value into text that two objects can be compared by. Lists print their items, but a list
// of objects gives just its size, because a copy or a loaded object may hold objects of its own.
std::string Show(const AttributeValue& value) {
  if (value.As<qvString>()) return value.ToString().ToUTF8();
  if (const auto* const list = value.As<AttributeValue::Integers>())
    return testing::PrintToString(*list);
  if (const auto* const list = value.As<AttributeValue::Floats>())
    return testing::PrintToString(*list);
  if (const auto* const list = value.As<AttributeValue::Data>())
    return testing::PrintToString(*list);
  if (const auto* const list = value.As<AttributeValue::Points>())
    return testing::PrintToString(*list);
  if (const auto* const list = value.As<AttributeValue::Objects>())
    return std::to_string(list->size());
  // Only whether something is referred to counts here, not which object it is.
  if (const auto* const object = value.As<qvRef<qvObject>>()) return *object ? "an object" : "none";
  // Whatever is left counts as a number. A list of strings also comes here and has its items
  // appended, each ended by a semicolon.
  std::string text = std::to_string(value.ToFloat());
  if (const auto* const list = value.As<AttributeValue::Strings>()) {
    for (const qvString& item : *list)
      text += item.ToUTF8() + ";";
  }
  return text;
}

using Values = std::map<std::string, std::string>;

// What says where the object stands in its document, not what it is.
bool IsOfItsPlace(const Attribute& row) {
  return row.Id == AttributeId::Page || row.Id == AttributeId::Name ||
         row.Id == AttributeId::StartOffset || row.Id == AttributeId::EndOffset;
}

// Without those that have one of these options.
Values ReadAll(qvObject& object, std::uint32_t without = 0) {
  Values values;
  // The row pointer becomes null after the last attribute, which ends the loop.
  for (std::uint32_t i = 0; const Attribute* const row = object.GetAttributePtr(i); ++i) {
    AttributeValue value;
    if (row->Is(without) || IsOfItsPlace(*row)) continue;
    // An attribute that can't be read gets no entry. If it could be read on the other side,
    // ExpectSame reports it as "missing".
    if (SUCCEEDED(object.GetAttribute(row, value)))
      values[qvString::FromWide(row->Name).ToUTF8()] = Show(value);
  }
  return values;
}

// Looks only for the names in wanted; what found has beyond them is not reported. All differences
// go into one failure, such as "Left: 5.000000 for 8.000000; ", with each value cut to 40
// characters.
void ExpectSame(const Values& wanted, const Values& found, const std::string& where) {
  std::string text;
  for (const auto& [name, value] : wanted) {
    const std::string other = found.contains(name) ? found.at(name) : "missing";
    if (other != value)
      text += name + ": " + other.substr(0, 40) + " for " + value.substr(0, 40) + "; ";
  }
  if (!text.empty()) ADD_FAILURE() << where << ": " << text;
}

// Empty for types that only their owner can fill sensibly.
AttributeValue AnotherValue(const Attribute& row, const AttributeValue& now) {
  using enum AttributeType;
  if (row.Name.starts_with(u"Predictor")) return {};  // of encoded pixels, which there are none
  switch (row.Type) {
    case Boolean:
      return now.ToInteger() == 0;
    case Int16:
    case Int32:
    case Single:
    case EnumSingle:
      return now.ToInteger() + 3;
    case Color:
      return 0x123456;
    case Enum: {
      // Values lists the choices with a slash between them, each starting with its number. Without
      // a slash, rfind gives npos, and adding 1 wraps to 0, so that atoi reads from the start.
      const std::string values = qvString::FromWide(row.Values).ToUTF8();
      const int last = std::atoi(values.c_str() + values.rfind('/') + 1);
      // Takes the last choice, or the first if the last is already set. With "/0 a/1 b/2 c" a 0
      // becomes 2, while a 2 becomes 0, read after skipping the leading character. An empty text
      // gives 0.
      return last != now.ToInteger() ? last : std::atoi(values.c_str() + !values.empty());
    }
    case Font:
      return u"Arial,9,700,0,0,0,0";
    case Array:
      return AttributeValue::Integers{4, 2};
    case FloatArray:
      return AttributeValue::Floats{4, 2};
    case StringArray:
      return AttributeValue::Strings{Text("one"), Text("two")};
    default:
      // An empty result tells the test to leave the attribute alone.
      return now.As<qvString>() ? AttributeValue(u"Other") : AttributeValue();
  }
}

TEST(AllTypes, KeepEveryAttributeThroughRecordCopyAndUndo) {
  const std::vector<int> types = AllTypes();
  // Without this, a factory that makes nothing would let the loop below pass without testing
  // anything.
  ASSERT_GE(types.size(), 20u);
  for (const int number : types) {
    const ObjectTypeConstants type{number};
    Editing editing(1);
    qvRef<qvObject> object;
    ASSERT_EQ(editing->CreateObject({.type = type}, object), S_OK) << number;
    // Decides both whether the cast to qvPDFObject is made and whether undo is checked, since only
    // objects on a page are expected to leave levels.
    const bool is_on_page = qvReportPage::CanHold(object.get());
    if (is_on_page) static_cast<qvPDFObject&>(*object).Move(qvRectF{200, 200, 1800, 900});
    // An attribute that was added by a host has to survive the same round trips as the built-in
    // ones.
    object->AddAttribute(u"Own", AttributeType::String);

    for (std::uint32_t i = 0; const Attribute* const row = object->GetAttributePtr(i); ++i) {
      const std::string where =
          std::to_string(number) + " " + qvString::FromWide(row->Name).ToUTF8();
      AttributeValue now;
      object->GetAttribute(row, now);
      const AttributeValue other = AnotherValue(*row, now);
      // Writing to a read-only row has to be refused even if AnotherValue had nothing to offer.
      if (row->Is(AttributeIsReadOnly)) {
        EXPECT_EQ(object->SetAttribute(row, other), E_ACCESSDENIED);
      }
      if (row->Is(AttributeIsReadOnly | AttributeIsGlobal) || other.IsEmpty()) continue;

      const Values before = ReadAll(*object);
      // Counted before the change, so that a level added without any visible difference is noticed
      // as well. A change without a level is noticed too: Undo then fails or brings back something
      // other than the values in before.
      const std::size_t levels = editing.undo.GetUndoLevels();
      object->SetAttribute(row, other);
      const Values after = ReadAll(*object);
      // A value that a field refuses, or has already, leaves no level.
      if (is_on_page && (after != before || editing.undo.GetUndoLevels() != levels)) {
        ASSERT_TRUE(editing.undo.Undo());
        ExpectSame(before, ReadAll(*object), where + " undo");
        // After the redo the new value stays, so the copy and the record below are made from an
        // object with nearly all of its attributes altered.
        ASSERT_TRUE(editing.undo.Redo());
        ExpectSame(after, ReadAll(*object), where + " redo");
      }
    }

    const std::string where = std::to_string(number);
    const qvRef<qvObject> copy = editing->CreateObject(type, object.get());
    ASSERT_TRUE(copy);
    ExpectSame(ReadAll(*object), ReadAll(*copy), where + " copy");

    qvRecordWriter writer;
    object->Save(writer);
    const std::string bytes = qvPackRecords(writer, *editing.document);
    // The record is read into a second document, so that nothing it needs can be found by way of
    // the first one.
    Editing elsewhere(1);
    qvRecordBundle bundle(bytes, *elsewhere.document);
    const qvRef<qvObject> loaded = bundle.GetRecords()->ReadObject();
    ASSERT_TRUE(loaded);
    // References to shared objects are resolved in a step of their own after reading, so this has
    // to come before the attributes are compared.
    loaded->ResolveSharedReferences();
    // Rows with these options are left out on both sides; otherwise ExpectSame would report values
    // that a record doesn't carry.
    constexpr std::uint32_t unsaved = AttributeIsNotSaved | AttributeIsOutsideRecords;
    ExpectSame(ReadAll(*object, unsaved), ReadAll(*loaded, unsaved), where + " record");
    // Save also has the file checked, here with all the altered values in it.
    editing.Save();
  }
}

TEST(AllTypes, APageGoesThroughItsRecord) {
  Editing editing, other;
  editing->InitBlank();
  other->InitBlank();
  editing->SetPageWidth(5000);
  editing->RotatePage(0, 90);
  editing->GetPage(0)->SetAttribute(u"Copies", 3);
  editing.Create(qvObjectTypeFrame, {200, 200, 1600, 700}, 1, "box");
  qvRecordWriter writer;
  editing->GetPage(0)->Save(writer);
  qvRecordReader reader(writer.Bytes(), other.document.get());
  ASSERT_TRUE(other->GetPage(0)->Load(reader));
  // ReadAll compares the page's own attributes, such as its size and its copies. The pictures
  // compared next also show whether the frame and the rotation came along.
  ExpectSame(ReadAll(*editing->GetPage(0)), ReadAll(*other->GetPage(0)), "page");
  EXPECT_EQ(Difference(Draw(*other.document, 0), Draw(*editing.document, 0)), 0);
}

}  // namespace

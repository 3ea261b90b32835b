/*
 * Checks the binary records in which objects are saved, and the registry of objects shared by
 * name. Objects go through a writer into bytes and through a reader into a new object, which is
 * then compared. Item and User are types of this test with attributes that lines lack; the factory
 * can't make an Item, which also serves to test unknown types. Other records are written by hand,
 * field by field, to give the reader old versions and unknown attributes. The last tests follow a
 * shared object through renaming, its last user and pasting.
 */
#include <gmock/gmock.h>

#include "report/model/attributes/access.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/brush.h"
#include "report/objects/shapes/line.h"
#include "tests/report/test_document.h"

namespace {

std::string Record(qvObject& object, qvRecordWriter::What what = qvRecordWriter::What::Changes) {
  qvRecordWriter writer(what);
  object.Save(writer);
  return writer.Bytes();
}

bool LoadFrom(const std::string& bytes, qvObject& object) {
  qvRecordReader reader(bytes, nullptr);
  return object.Load(reader);
}

TEST(Records, SayOnlyWhatDiffersFromANewObject) {
  const auto line = qvMakeRef<qvLine>();
  // Version 10 in two bytes, type 1 in four, the size in four and a closing attribute number 0 in
  // two. The size counts its own four bytes and what follows: 4 + 2 = 6. The length 12 has to be
  // given because the text contains zero bytes.
  EXPECT_EQ(Record(*line), std::string("\x0A\0\1\0\0\0\6\0\0\0\0\0", 12));

  line->SetBoundRect(qvRectF{10.5f, 20, 3000, 5});
  qvPen pen(30, qvRGB(1, 2, 3));
  pen.SetDashArray(std::array{3.5f, 2.0f});
  line->SetPen(pen);
  line->SetLayer(qvString::FromWide(u"Möbel"));
  line->SetVisible(false);
  line->SetClip(qvClip::Path(
      qvClip::Rectangle(nullptr, {0, 0, 400, 400}),
      [] {
        qvPathBuilder path;
        path.MoveTo({10, 10});
        path.CurveTo({40, 10}, {50, 80}, {90, 90});
        path.Close();
        return path.Finish();
      }(),
      FillRule::EvenOdd));
  const std::string record = Record(*line);
  qvRecordReader reader(record, nullptr);
  const auto read = reader.ReadObject();
  ASSERT_TRUE(read);
  EXPECT_EQ(reader.BytesLeft(), 0u);
  const auto& copy = static_cast<qvLine&>(*read);
  EXPECT_EQ(copy.GetBoundRect(), line->GetBoundRect());
  EXPECT_EQ(copy.GetPen(), pen);
  EXPECT_EQ(copy.GetLayer(), line->GetLayer());
  EXPECT_FALSE(copy.IsVisible());
  ASSERT_TRUE(copy.GetClip() && copy.GetClip()->GetParent());
  EXPECT_EQ(copy.GetClip()->GetRule(), FillRule::EvenOdd);
  // One verb each for the move, the curve and the closing.
  EXPECT_EQ(copy.GetClip()->GetPath()->Verbs().size(), 3u);
  // Read again from the copy, nothing was lost.
  EXPECT_EQ(Record(*read), record);
}

// An object with the attributes that lines don't have.
struct Item : qvObject {
  Item() : qvObject(ObjectTypeConstants{900}) {}
  // Has to equal the Default of the Title row below, because a record leaves out what equals the
  // default.
  qvString title = qvString::FromWide(u"untitled");
  AttributeValue::Data data;
  AttributeValue::Strings notes;
  qvRef<qvObject> child;
  AttributeValue::Objects children;
  std::int32_t last = 0;

  const AttributeTable& GetAttributeTable() const override {
// Makes the getter and the setter of a row from the name of a member; decltype picks the type to
// take out of the value, so a row's Type has to suit its member.
#define VALUE(member)                               \
  qvAccess<Item>(                                   \
      [](const Item& item) { return item.member; }, \
      [](Item& item, AttributeValue&& value) { item.member = value.Take<decltype(member)>(); })
    static constexpr Attribute rows[] = {
        {.Id = 1,
         .Name = u"Title",
         .Type = AttributeType::String,
         .Default = u"untitled",
         .Access = VALUE(title)},
        {.Id = 2, .Name = u"Data", .Type = AttributeType::Data, .Access = VALUE(data)},
        {.Id = 3, .Name = u"Notes", .Type = AttributeType::StringArray, .Access = VALUE(notes)},
        {.Id = 4, .Name = u"Child", .Type = AttributeType::Object, .Access = VALUE(child)},
        {.Id = 5, .Name = u"Children", .Type = AttributeType::ObjArray, .Access = VALUE(children)},
        {.Id = 6, .Name = u"Last", .Type = AttributeType::Int32, .Access = VALUE(last)},
    };
#undef VALUE
    static const AttributeTable table(rows);
    return table;
  }
};

// Gives each attribute a value other than its default, so that all six are written. The title is
// emptied for that reason, and the notes hold one text made from bytes and one wide text.
qvRef<Item> FullItem() {
  auto item = qvMakeRef<Item>();
  item->title = qvString();
  item->data = {1, 2, 3};
  item->notes = {qvString::FromBytes("abc"), qvString::FromWide(u"Ωb")};
  const auto line = qvMakeRef<qvLine>();
  line->SetBoundRect(qvRect{1, 2, 3, 4});
  item->child = line;
  item->children = {qvMakeRef<qvArrow>(), line};
  item->last = 77;
  return item;
}

TEST(Records, HoldTextsListsAndObjects) {
  const auto copy = qvMakeRef<Item>();
  ASSERT_TRUE(LoadFrom(Record(*FullItem()), *copy));
  EXPECT_TRUE(copy->title.IsEmpty());  // was cleared, though new ones have a title
  EXPECT_EQ(copy->data, (AttributeValue::Data{1, 2, 3}));
  EXPECT_EQ(copy->notes, FullItem()->notes);
  ASSERT_TRUE(copy->child);
  EXPECT_EQ(static_cast<qvLine&>(*copy->child).GetIntegerRect(), (qvRect{1, 2, 3, 4}));
  ASSERT_EQ(copy->children.size(), 2u);
  EXPECT_EQ(copy->children[0]->GetType(), qvObjectTypeArrow);
  // The last row comes after all the lists and objects, so it is right only if each of them was
  // read to its exact end.
  EXPECT_EQ(copy->last, 77);

  // Into an object that has other values: all of them go back.
  ASSERT_TRUE(copy->CopyFrom(*qvMakeRef<Item>()));
  EXPECT_EQ(copy->title.ToUTF8(), "untitled");
  EXPECT_TRUE(copy->data.empty() && copy->notes.empty() && copy->children.empty() && !copy->child);
  EXPECT_EQ(copy->last, 0);
}

TEST(Records, GoOnAfterObjectsThatNobodyKnows) {
  const auto item = qvMakeRef<Item>();
  item->child = qvMakeRef<Item>();  // only the test can make these
  item->children = {qvMakeRef<Item>(), qvMakeRef<qvLine>()};
  item->last = 5;
  const auto copy = qvMakeRef<Item>();
  // The reader can't make type 900 and passes over such objects, nested ones included. The single
  // child becomes null, the list shrinks from two to the one line, and Last is still found behind
  // them.
  ASSERT_TRUE(LoadFrom(Record(*item), *copy));
  EXPECT_FALSE(copy->child);
  EXPECT_EQ(copy->children.size(), 1u);
  EXPECT_EQ(copy->last, 5);
}

TEST(Records, AreReadFromOlderEngines) {
  // Version 2: no sizes, no types, 8-bit texts, whole numbers for the pen's width.
  qvRecordWriter writer;
  writer.Write(std::uint16_t{2});
  writer.Write(std::int32_t{1});
  writer.Write(AttributeId::Name);
  writer.WriteNarrow("caf\xE9");
  // Number 3 is the pen's width, here 4 points, which gives 4 * 20 = 80 twips below.
  writer.Write(std::uint16_t{3});
  writer.Write(std::int32_t{4});
  writer.Write(AttributeId::LeftF);
  writer.Write(12.5f);
  // The number 0 ends the attributes; in this version there is no size that could tell the end.
  writer.Write(std::uint16_t{0});
  const auto line = qvMakeRef<qvLine>();
  ASSERT_TRUE(LoadFrom(writer.Bytes(), *line));
  EXPECT_EQ(line->GetName().ToUTF8(), "café");
  EXPECT_EQ(line->GetPen().GetWidth(), 80);
  EXPECT_EQ(line->GetBoundRect().left, 12.5f);
}

TEST(Records, PassOverWhatTheyDontKnow) {
  qvRecordWriter writer;
  writer.Write(std::uint16_t{10});
  writer.Write(std::int32_t{1});
  // The size covers its own 4 bytes, then number, type and value of LeftF (2 + 2 + 4), then the
  // unknown number and its nine bytes (2 + 9), 23 in all. With it the reader can jump to the end
  // of the record although it can't tell how long the value of 999 is.
  writer.Write(std::uint32_t{4 + 2 + 2 + 4 + 2 + 9});
  writer.Write(AttributeId::LeftF);
  writer.Write(AttributeType::Single);
  writer.Write(9.0f);
  writer.Write(std::uint16_t{999});
  writer.WriteBytes("whatever.");
  qvMakeRef<qvArrow>()->Save(writer);
  qvRecordReader reader(writer.Bytes(), nullptr);
  const auto line = reader.ReadObject();
  ASSERT_TRUE(line);
  EXPECT_EQ(static_cast<qvLine&>(*line).GetBoundRect().left, 9);
  // Reading the arrow proves that the jump ended exactly where the next record begins.
  const auto arrow = reader.ReadObject();
  ASSERT_TRUE(arrow);
  EXPECT_EQ(arrow->GetType(), qvObjectTypeArrow);
}

TEST(Records, SurviveAnyDamage) {
  const std::string whole = Record(*FullItem());
  for (std::size_t length = 0; length < whole.size(); ++length) {
    // A record cut short at any length must be refused, even if it ends cleanly between two
    // attributes.
    EXPECT_FALSE(LoadFrom(whole.substr(0, length), *qvMakeRef<Item>())) << length;
    for (const char byte : {'\0', '\x7F', '\xFF'}) {
      std::string damaged = whole;
      damaged[length] = byte;
      // The result is not checked, since a changed byte may still give a valid record, or be the
      // byte that was there. What counts is that loading returns.
      LoadFrom(damaged, *qvMakeRef<Item>());
    }
  }
}

// ---- Shared objects ----

struct Brush : qvBrush {
  using qvBrush::qvBrush;
  // Generated shared names start with this word, followed by a number: brush0.
  std::string_view GetTypeName() const override { return "brush"; }
};
struct User : qvObject {
  explicit User(qvReportDoc* document) : qvObject(ObjectTypeConstants{901}, document) {}
  qvSharedReference brush;
  const AttributeTable& GetAttributeTable() const override {
    static constexpr Attribute rows[] = {
        {.Id = 1,
         .Name = u"Brush",
         .Type = AttributeType::Object,
         .Options = AttributeIsSharedByName,
         .Access = qvAccessReference<User>([](User& user, bool) { return &user.brush; })}};
    static const AttributeTable table(rows);
    return table;
  }
};

TEST(SharedObjects, AreFoundByNameAndLeaveWithTheirLastUser) {
  const auto document = MakeTestDocument();
  auto& registry = document->GetSharedObjects();
  auto brush = qvMakeRef<Brush>(document.get());
  brush->SetSharedObjects(&registry);
  EXPECT_EQ(brush->GetSharedName(), "brush0");

  const auto user = qvMakeRef<User>(document.get());
  EXPECT_EQ(user->SetAttribute(u"Brush", qvRef<qvObject>(brush)), S_OK);
  const std::string record = Record(*user);
  const auto reader = qvMakeRef<User>(document.get());
  ASSERT_TRUE(LoadFrom(record, *reader));
  // Loading finds the very same object by its name and makes no copy.
  EXPECT_EQ(reader->brush.object.get(), brush.get());

  // Renamed: the old name is free, and another object that takes it is not touched.
  brush->SetSharedObjects(&registry, "green");
  const auto other = qvMakeRef<Brush>(document.get());
  other->SetSharedObjects(&registry, "brush0");
  EXPECT_EQ(registry.FindSharedObject("green"), brush.get());
  // Now only the two users hold the brush. After the first lets go, the registry still counts
  // green and brush0; after the second, green leaves and the count drops from 2 to 1.
  brush = nullptr;
  user->ClearSharedReferences();
  EXPECT_EQ(registry.GetCount(), 2u);
  reader->ClearSharedReferences();
  EXPECT_EQ(registry.GetCount(), 1u);
  EXPECT_EQ(registry.FindSharedObject("brush0"), other.get());
}

TEST(SharedObjects, ThatArePastedKeepApartFromThoseThatAreThere) {
  const auto document = MakeTestDocument();
  const auto own = qvMakeRef<qvLine>(document.get());
  own->SetSharedObjects(&document->GetSharedObjects(), "brush1");
  const auto source = qvMakeRef<qvArrow>(document.get());
  qvRecordWriter writer;
  {
    qvSharedObjectsManager copied;
    source->SetSharedObjects(&copied, "brush1");
    copied.Save(writer);
  }
  // The manager ended with the block above, and the arrow, which lives on, must not point to it
  // any more.
  EXPECT_FALSE(source->isShared());

  qvSharedObjectsManager pasted;
  qvRecordReader reader(writer.Bytes(), document.get());
  std::vector<qvRef<qvObject>> objects;
  ASSERT_TRUE(pasted.Load(reader, objects));
  // While a parent is set, names are looked for there first: brush1 gives the pasted arrow, not
  // the document's own line. As that name is taken in the document, the arrow moves in under a new
  // one, and the reference of the user is changed to match.
  document->GetSharedObjects().SetParent(&pasted);
  const auto user = qvMakeRef<User>(document.get());
  user->brush.name = "brush1";
  user->ResolveSharedReferences();
  // Taken back before the lookups below, so that they search the document's own registry alone,
  // and before pasted is destroyed at the end of the test.
  document->GetSharedObjects().SetParent(nullptr);
  ASSERT_TRUE(user->brush.object);
  EXPECT_EQ(user->brush.object->GetType(), qvObjectTypeArrow);
  EXPECT_NE(user->brush.name, "brush1");
  EXPECT_EQ(document->GetSharedObjects().FindSharedObject(user->brush.name),
            user->brush.object.get());
  EXPECT_EQ(document->GetSharedObjects().FindSharedObject("brush1"), own.get());
}

}  // namespace

/*
 * Exercises attributes from the outside: values are set by name or number, as text, as VARIANT or
 * as plain values, and read back through GetAttribute. Most tests use a line, since it needs no
 * document to work. The change test logs the steps of one assignment from the object and from its
 * host into a single list, which proves their order. The document tests separate values kept per
 * document from those in qvEngineState, which all documents share and which therefore has to be
 * reset after use.
 */
#include <gmock/gmock.h>

#include "report/document/engine_state.h"
#include "report/model/attributes/attribute_value.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/shapes/line.h"
#include "tests/report/test_document.h"

using testing::ElementsAre;

namespace {

TEST(Attributes, ANewObjectOfEachTypeHasTheDefaultsOfItsTable) {
  const auto document = MakeTestDocument();
  int types = 0;
  // The range goes past the known numbers on both sides; the factory gives null for a number
  // without a class, and that number is skipped.
  for (int type = -5; type <= 60; ++type) {
    const auto object = qvCreateByType(ObjectTypeConstants{type}, document.get());
    if (!object) continue;
    ++types;
    for (const Attribute& row : object->GetAttributeTable().Rows()) {
      // What a number beyond the class's own stands for: an oval is a frame.
      if (row.Is(AttributeIsReadOnly) || row.Name == u"FrameType") continue;
      if (row.Name == u"PdfVersion") continue;      // that of the file
      if (row.Name == u"XAML") continue;            // an exporter's
      if (row.Name == u"TurnsAboutText") continue;  // records from before it lack it
      // Without pixels, a picture has no data to give and no masks.
      const bool needs_pixels = row.Type == AttributeType::Data ||
                                row.Type == AttributeType::Object || row.Name == u"ColorDepth";
      if (type == 7 && needs_pixels) continue;
      // What fields and widgets work out from their dictionaries.
      if (object->FindAttribute(u"JSType") && row.Is(AttributeHasNoDefault)) continue;
      AttributeValue value;
      ASSERT_EQ(object->GetAttribute(row, value), S_OK);
      AttributeValue usual = qvDefaultValue(row);
      // Both sides are brought to the type of the row first, so that a default written as a plain
      // number can equal a value held in another type.
      ASSERT_TRUE(value.FitTo(row.Type) && usual.FitTo(row.Type));
      // For a row that holds an object, a default other than 0 is the type number of the object
      // expected there, so types are compared instead of the objects.
      if (row.Type == AttributeType::Object && row.Default.number != 0) {
        value = value.Take<qvRef<qvObject>>()->GetType();
        usual = row.Default.number;
      }
      EXPECT_EQ(value, usual) << type << " " << row.Id;
    }
    AttributeValue own_type;
    EXPECT_EQ(object->GetAttribute(u"objecttype", own_type), S_OK);
    const bool is_frame = type == 3 || type == 4;
    // Some numbers make an object that reports another type: 3 and 4 come out as 2, 9 as 8, and
    // the negative ones as 55.
    EXPECT_EQ(own_type.ToInteger(), is_frame ? 2 : type == 9 ? 8 : type < 0 ? 55 : type);
    EXPECT_EQ(object->SetAttribute(u"ObjectType", 2), E_ACCESSDENIED);
  }
  // Without this, a factory that makes nothing would pass, as the loop would have nothing to
  // compare.
  EXPECT_GE(types, 4);
}

TEST(Attributes, AreSetAsUsersTypeThem) {
  struct Case {
    const char16_t* name;
    const char16_t* text;
    std::int32_t value;
  };
  const auto line = qvMakeRef<qvLine>();
  // The rows share one line and build on each other, since text that makes no sense returns S_OK
  // and leaves the value alone: FF000 has five digits, so the colour stays 0xFF0000. 1Dashed
  // counts by its leading number. Names ignore case, but the value true is not True and gives 0.
  for (const Case& c : std::initializer_list<Case>{
           {u"StrokeStyle", u"2", 2},
           {u"StrokeStyle", u"7", 2},  // no such style: as it was
           {u"StrokeStyle", u"1Dashed", 1},
           {u"STROKECOLOR", u"FF0000", 0xFF0000},
           {u"StrokeColor", u"FF000", 0xFF0000},
           {u"StrokeColor", u"-1", -1},
           {u"Visible", u"true", 0},
           {u"Visible", u"True", 1},
           {u"StrokeWidth", u"2.75", 2},
           {u"Left", u"-120", -120},
       }) {
    EXPECT_EQ(line->SetAttributeText(c.name, c.text), S_OK);
    AttributeValue value;
    EXPECT_EQ(line->GetAttribute(c.name, value), S_OK);
    EXPECT_EQ(value.ToInteger(), c.value) << qvString::FromWide(c.name).ToUTF8();
  }
  EXPECT_EQ(line->SetAttributeText(u"Nothing", u"1"), E_FAIL);
  // The 2.75 from the table is in points, and a point has 20 twips: 2.75 * 20 = 55.
  EXPECT_FLOAT_EQ(line->GetPen().GetWidth(), 55);  // twips
}

TEST(Attributes, TravelToHostsInTheirOwnTypes) {
  const auto line = qvMakeRef<qvLine>();
  const auto type_of = [&](const AttributeKey& key) {
    VARIANT value;
    EXPECT_EQ(line->GetAttribute(key, value), S_OK);
    return value.Type();
  };
  EXPECT_EQ(type_of(u"Visible"), VT_BOOL);
  EXPECT_EQ(type_of(u"Hidden"), VT_I2);
  EXPECT_EQ(type_of(u"LeftF"), VT_R4);
  EXPECT_EQ(type_of(u"Name"), VT_BSTR);
  EXPECT_EQ(type_of(u"ClipPoints"), VT_ARRAY | VT_I4);

  // The array is flat, with x and y in turn: (0, 0), (90, 0) and (90, 80).
  EXPECT_EQ(
      line->SetAttribute(u"ClipPoints", VARIANT(SAFEARRAY<std::int32_t>{0, 0, 90, 0, 90, 80})),
      S_OK);
  EXPECT_TRUE(line->GetClip());
  EXPECT_EQ(line->SetAttribute(u"Left", VARIANT(BSTR(u"wide"))), DISP_E_TYPEMISMATCH);
  EXPECT_EQ(line->SetAttribute(u"LeftF", VARIANT(std::int32_t{7})), S_OK);
  EXPECT_EQ(line->GetBoundRect().left, 7);
}

// Everybody who takes part in a change, in order.
struct Watched : qvLine {
  using qvLine::qvLine;
  std::vector<std::string> steps;

  void RecordUndo() override { steps.push_back("undo"); }
  // Runs while the old value is still stored, and an error returned here keeps the new one out.
  HRESULT OnBeforeSetAttribute(const Attribute&, AttributeValue& value) override {
    steps.push_back("before " + std::to_string(GetIntegerRect().left));
    return value.ToInteger() < 0 ? E_INVALIDARG : S_OK;
  }
  // S_FALSE is a success code other than S_OK, so the test can tell that this result reaches the
  // caller of SetAttribute.
  HRESULT OnAttributeChanged(const Attribute&) override {
    steps.push_back("after " + std::to_string(GetIntegerRect().left));
    return S_FALSE;
  }
};
struct Host : IqvControlContainer {
  // Points to the list of the watched line, so that both write into one sequence. It has to be set
  // before the first event, as it is used unchecked.
  std::vector<std::string>* steps = nullptr;
  void Fire_ObjectAttributeChanged(qvObject*, const Attribute& attribute) override {
    steps->push_back("told " + qvString::FromWide(attribute.Name).ToUTF8());
  }
};

TEST(Attributes, AChangeIsRecordedCheckedStoredAndTold) {
  const auto document = MakeTestDocument();
  const auto line = qvMakeRef<Watched>(document.get());
  Host host;
  host.steps = &line->steps;
  document->GetContainer().Set(&host);
  document->SetRaisesAttributeEvents(true);
  line->SetUndoEnabled(true);

  EXPECT_EQ(line->SetAttribute(AttributeId::Left, -5), E_INVALIDARG);
  EXPECT_FALSE(document->IsModified());
  EXPECT_EQ(line->SetAttribute(AttributeId::Left, 5), S_FALSE);
  EXPECT_TRUE(document->IsModified());
  // The refused -5 leaves "undo" and "before 0": undo is recorded ahead of the check, and nobody
  // is told. The second try also starts from 0, so the first stored nothing.
  EXPECT_THAT(line->steps,
              ElementsAre("undo", "before 0", "undo", "before 0", "after 5", "told Left"));
}

TEST(Attributes, HostsAddTheirOwn) {
  const auto line = qvMakeRef<qvLine>();
  const Attribute* const first = line->AddAttribute(u"Price", AttributeType::Single);
  const Attribute* const second = line->AddAttribute(u"Note", AttributeType::String);
  ASSERT_TRUE(first && second);
  EXPECT_EQ(first->Id, 4096);
  EXPECT_EQ(second->Id, 4097);
  EXPECT_EQ(line->FindAttribute(u"price"), first);
  // Objects can't be added as attributes by hosts; the result is null and no row is made.
  EXPECT_FALSE(line->AddAttribute(u"Object", AttributeType::Object));

  line->SetAttributeText(u"PRICE", u"1.5");
  const auto copy = qvMakeRef<qvLine>();
  ASSERT_TRUE(copy->CopyFrom(*line) && copy->CopyFrom(*line));  // twice: no second row
  EXPECT_EQ(copy->GetDynAttribCount(), 2u);
  AttributeValue price;
  EXPECT_EQ(copy->GetAttribute(u"Price", price), S_OK);
  EXPECT_EQ(price.ToFloat(), 1.5f);
}

TEST(Attributes, ObjectsOutliveTheirDocument) {
  auto document = MakeTestDocument();
  const auto line = qvMakeRef<qvLine>(document.get());
  document->AddObject(line, 0);
  const auto second = qvMakeRef<qvLine>(document.get());
  // The document has named the first line qvLine1 by itself. The second asks for the same name and
  // gets the next free number instead of an error.
  second->SetAttribute(u"Name", u"qvLine1");
  EXPECT_EQ(line->GetName().ToUTF8(), "qvLine1");
  EXPECT_EQ(second->GetName().ToUTF8(), "qvLine2");
  line->SetSelected(true);
  // This was the last reference to the document. The line lives on with a null document, and both
  // setting a value and dropping the selection must work without one.
  document = nullptr;
  EXPECT_EQ(line->GetDocument(), nullptr);
  EXPECT_EQ(line->SetAttribute(u"Left", 4), S_OK);
  line->SetSelected(false);
}

TEST(DocumentAttributes, MarkupIsRefusedWithoutAnExporter) {
  AttributeValue value;
  EXPECT_EQ(MakeTestDocument()->GetAttribute(u"XAML", value), E_NOTIMPL);
}

TEST(DocumentAttributes, AreKeptByTheDocumentTheFileOrTheEngine) {
  const auto document = MakeTestDocument();
  const auto other = MakeTestDocument();
  const auto text_of = [](qvReportDoc& from, const AttributeKey& key) {
    AttributeValue value;
    EXPECT_EQ(from.GetAttribute(key, value), S_OK);
    return value.ToString().ToUTF8();
  };
  const auto number_of = [](qvReportDoc& from, const AttributeKey& key) {
    AttributeValue value;
    EXPECT_EQ(from.GetAttribute(key, value), S_OK);
    return value.ToInteger();
  };
  // Adding or removing a document attribute changes this count, and the number here has to follow.
  EXPECT_EQ(document->CountKeys(), 181u);
  EXPECT_EQ(text_of(*document, u"Creator"), "Varkel Folvane");
  EXPECT_EQ(document->SetAttribute(u"Producer", u"me"), E_ACCESSDENIED);
  EXPECT_EQ(document->SetAttribute(u"Title", u"Größe"), S_OK);
  EXPECT_EQ(text_of(*document, u"title"), "Größe");
  EXPECT_EQ(text_of(*other, u"Title"), "");
  EXPECT_EQ(number_of(*document, u"PageCount"), 1);
  EXPECT_EQ(number_of(*document, u"ZoomFactor"), 140);

  // Two names for one value, in every document.
  EXPECT_EQ(document->SetAttribute(u"UseGdiPlus", 2), S_OK);
  EXPECT_EQ(number_of(*other, u"ScreenRenderer"), 2);
  EXPECT_EQ(document->SetAttribute(321, 0), S_OK);
  EXPECT_EQ(number_of(*document, u"BlackAndWhiteImageInterpolation"), 0);
  EXPECT_EQ(number_of(*other, 921), 1);
  // The renderer was set for the whole process, so it would reach later tests as well. The reset
  // brings back the default, 1.
  qvEngineState() = {};
  EXPECT_EQ(number_of(*other, u"ScreenRenderer"), 1);

  // Passwords are no part of what is stored.
  document->SetAttribute(u"OwnerPassword", u"secret");
  qvRecordWriter writer(qvRecordWriter::What::Everything);
  document->Save(writer);
  EXPECT_EQ(writer.Bytes().find("secret"), std::string::npos);
}

}  // namespace

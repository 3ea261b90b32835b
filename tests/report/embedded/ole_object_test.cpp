/*
 * Puts embedded objects on a report page with a made-up server behind them, and checks how they
 * are activated, drawn, merged and stored. The fixture is itself the server: it registers in its
 * constructor, hands out items that refer back to it, and the items write down there what the
 * report asked of them. A test embeds an object, acts on the document, and then compares these
 * notes. The last test is about the attribute table of an external object and needs no server.
 */
#include "report/embedded/ole_object.h"

#include "platform/canvas/canvas.h"
#include "report/embedded/external_object.h"
#include "report/model/records/record.h"
#include "report/objects/pdf_object_rows.h"
#include "tests/report/document/editing.h"

namespace {

using testing::ElementsAre;

// All its items are one document, which is blue in its upper half.
class EmbeddingTest : public testing::Test, public IqvEmbeddingServer {
 protected:
  struct Item : IqvEmbeddedItem {
    explicit Item(EmbeddingTest& test) : test(test) {}
    // The bytes are looked up at the time of saving, so a test that changes them changes what each
    // item would save and what Load accepts.
    std::optional<std::string> Save() override { return test.bytes; }
    bool Draw(qvCanvas& canvas) override {
      test.drawn = {canvas.Width(), canvas.Height()};
      // Only the upper rows are filled, with opaque blue. The lower half stays as the canvas was
      // handed over, which shows whether the picture is the right way up.
      for (int y = 0; y < canvas.Height() / 2; ++y)
        std::ranges::fill(canvas.Row(y), 0xFF0000FF);
      return true;
    }
    void SetExtent(std::int32_t width, std::int32_t height) override {
      test.extent = {width, height};
    }
    bool Activate(bool activate) override {
      test.is_open = activate;
      return true;
    }
    std::vector<Cell> ListCells() override {
      // Braces in the first text of a pair ask for a value. The second pair has them only in its
      // second text and has to be left alone, so just the cells 0 and 2 are merged.
      return {
          {u"{Document.Title}", u"{Document.Title}"}, {u"=1+1", u"{2}"}, {u"{=2+3}", u"{=2+3}"}};
    }
    std::vector<Field> ListFields() override {
      // The first field has a switch after its name, which must not become part of the name. The
      // second is no merge field. In the third, two spaces follow the keyword, and it gets what an
      // empty expression gives.
      return {{59, u"  MERGEFIELD Document.Title \\* Upper"},
              {33, u" PAGE 1"},
              {59, u"MERGEFIELD  Document.Title"}};
    }
    void SetCellFormula(std::size_t index, std::u16string_view text) override {
      test.merged.push_back(std::to_string(index) + ":" + qvString::FromWide(text).ToUTF8());
    }
    void SetFieldResult(std::size_t index, std::u16string_view text) override {
      // Cells and fields share one list, so both kinds are compared in the form "index:text".
      SetCellFormula(index, text);
    }
    EmbeddingTest& test;
  };

  EmbeddingTest() { qvSetEmbeddingServer(this); }
  // Unregistered before the members are destroyed, so nobody can reach a server that is half gone.
  ~EmbeddingTest() override { qvSetEmbeddingServer(nullptr); }
  GUID FindClassId(std::string_view program) override {
    // The first letter of the program is enough to tell the class ids apart.
    return {static_cast<std::uint32_t>(program[0])};
  }
  std::unique_ptr<IqvEmbeddedItem> Create(const GUID&) override {
    return std::make_unique<Item>(*this);
  }
  std::unique_ptr<IqvEmbeddedItem> Load(std::string_view read) override {
    // Null stands for bytes that the server can't read, which is the case as soon as they differ
    // from its own.
    return read == bytes ? Create({}) : nullptr;
  }

  qvRef<qvPDFObject> Embed(ObjectTypeConstants type) {
    // The box is 1440 by 720 twips, an inch by half an inch, and the sizes expected further down
    // follow from that.
    const qvRef<qvPDFObject> object = editing.Create(type, {1000, 200, 2440, 920}, 1, "embedded");
    object->Activate(true);
    return object;
  }
  static std::string RecordOf(qvObject& object) {
    qvRecordWriter writer;
    object.Save(writer);
    return writer.Bytes();
  }

  // The length is given because the text has a zero in it, at which it would otherwise end after
  // "item".
  std::string bytes{"item\0data", 9};
  qvPoint drawn, extent;
  bool is_open = false;
  std::vector<std::string> merged;
  // Declared last and thus destroyed first, while the members that its items refer to still exist.
  Editing editing{1};
};

TEST_F(EmbeddingTest, AnItemIsMadeByActivationAndDrawnWith300DotsAnInch) {
  // This type doesn't say which program it belongs to, so activating it makes no item.
  EXPECT_FALSE(Embed(qvObjectTypeOLE)->IsActive());
  EXPECT_FALSE(is_open);
  const qvRef<qvPDFObject> chart = Embed(qvObjectTypeGraph);
  EXPECT_TRUE(is_open);
  // In hundredths of a millimetre: an inch is 2540 and half an inch 1270.
  EXPECT_EQ(extent, (qvPoint{2540, 1270}));
  editing->DisactivateAllObjects();
  EXPECT_FALSE(is_open);

  const PagePicture picture = Draw(*editing.document, 0);
  EXPECT_EQ(drawn, (qvPoint{300, 150}));
  // The picture reaches from row 10 to row 46, as 200 twips are 10 points and 920 are 46. Row 15
  // is in its blue half and row 40 in the white one.
  EXPECT_EQ(picture.At(80, 15), 0x0000FFu);
  EXPECT_EQ(picture.At(80, 40), 0xFFFFFFu);
  EXPECT_LT(editing.DifferenceWhenSaved(0), 0.05);

  // A box of 1000 inches would need 300,000 dots each way. The item learns its new extent but
  // isn't asked to draw at that size, so the last size noted stays.
  chart->Move(qvRectF{0, 0, 1'440'000, 1'440'000});
  EXPECT_EQ(extent, (qvPoint{2'540'000, 2'540'000}));
  Draw(*editing.document, 0);
  EXPECT_EQ(drawn, (qvPoint{300, 150}));
}

TEST_F(EmbeddingTest, MergeFieldsGetTheirValuesWhenTheDocumentRuns) {
  using enum qvReportDoc::ReportState;
  editing->SetAttribute(u"Title", u"Report");
  const auto merge = [&](ObjectTypeConstants type) {
    // Back to the design first, since it is the change to the running state that merges. The
    // object is deleted and the notes are emptied, so that each call starts afresh.
    editing->SetReportState(qvReportStateDesign);
    const qvRef<qvPDFObject> object = Embed(type);
    editing->SetReportState(qvReportStateRun);
    editing->DeleteObject(*object);
    return std::exchange(merged, {});
  };
  EXPECT_THAT(merge(qvObjectTypeExcel), ElementsAre("0:Report", "2:5"));
  const qvRef<qvPDFObject> again = Embed(qvObjectTypeExcel);
  // Evaluating merges as well, without any change of state, and once only.
  editing->EvaluateObjects();
  EXPECT_THAT(std::exchange(merged, {}), ElementsAre("0:Report", "2:5"));
  editing->DeleteObject(*again);
  // Asked for instead of written down, so the test doesn't depend on how an empty result looks.
  const std::string nothing = editing->EvaluateExpression(*editing.document, Text("=")).ToUTF8();
  EXPECT_THAT(merge(qvObjectTypeWord), ElementsAre("0:Report", "2:" + nothing));
  EXPECT_THAT(merge(qvObjectTypeGraph), ElementsAre());
}

TEST_F(EmbeddingTest, BytesThatNoServerReadsAreKept) {
  Embed(qvObjectTypeWord);
  editing->SetAttribute(u"FileSaveOption", Varkel::Folvane::IqvFileSaveOption::qvFileSaveAll);
  // An item is stored as its length in four bytes, the lowest first, followed by its bytes, and
  // that is the end of the record.
  const std::string tail = std::string("\x09\0\0\0", 4) + bytes;
  const std::filesystem::path file = editing.Save();
  // Must come after the saving: from here on the server takes the bytes in the file for foreign
  // ones.
  bytes = "of a newer program";
  const DesignIsRead design_is_read;

  Editing other;
  ASSERT_EQ(other->OpenFile(file), PDFOpenResult::Opened);
  qvObject* const object = other->FindObject(Text("embedded"));
  ASSERT_TRUE(object);
  const PagePicture picture = Draw(*other.document, 0);
  EXPECT_EQ(picture.At(80, 15), 0xFFFFFFu);
  // In place of the picture there is a white box with an outline. Its upper edge lies between two
  // rows, so it is enough if one of them isn't white.
  EXPECT_NE(picture.At(80, 9) & picture.At(80, 10), 0xFFFFFFu);
  object->SetAttribute(u"Left", 0);
  // Undoing a move and copying the object both pass its record on, and the unread bytes have to
  // survive both.
  ASSERT_TRUE(other.undo.Undo());
  EXPECT_THAT(RecordOf(*other->CreateObject(qvObjectTypeWord, object)), testing::EndsWith(tail));
  other->SetAttribute(u"FileSaveOption", Get(*editing.document, u"FileSaveOption"));
  // They also have to survive being saved by a document that never understood them.
  Editing third;
  ASSERT_EQ(third->OpenFile(other.Save()), PDFOpenResult::Opened);
  ASSERT_TRUE(third->FindObject(Text("embedded")));
  EXPECT_THAT(RecordOf(*third->FindObject(Text("embedded"))), testing::EndsWith(tail));
}

TEST_F(EmbeddingTest, ARecordTakesNeitherMoreNorLessThanItsOwnBytes) {
  const std::string full = RecordOf(*Embed(qvObjectTypeExcel));
  // An object without an item, a complete one, and one whose last byte is missing follow each
  // other without a gap. The second can only be read if the first stopped exactly at its end, and
  // the third must fail instead of reading past the data.
  const std::string records =
      RecordOf(*Embed(qvObjectTypeOLE)) + full + full.substr(0, full.size() - 1);
  qvRecordReader reader(records, editing.document.get());
  EXPECT_TRUE(reader.ReadObject());
  EXPECT_TRUE(reader.ReadObject());
  EXPECT_FALSE(reader.ReadObject());
}

TEST(ExternalObject, ItsCopyHasTheTableOfItsMaker) {
  static constexpr Attribute rows[] = {qvPDFObjectRows::Name, qvPDFObjectRows::StrokeColor};
  static const AttributeTable table(rows);
  Editing editing(1);
  const auto object = qvMakeRef<qvExternalObject>(editing.document.get(), table);
  object->SetAttribute(u"StrokeColor", 0x123456);
  // The copy is made from the type and the object to be copied. It must take over the short table
  // of two attributes along with the values.
  const qvRef<qvObject> copy = editing->CreateObject(qvObjectTypeExternal, object.get());
  EXPECT_EQ(Get(*copy, u"StrokeColor").ToInteger(), 0x123456);
  EXPECT_EQ(copy->CountKeys(), 2u);
}

}  // namespace

/*
 * Checks the writing of objects into a new file by saving and reading back. GetNumber gives an
 * object of a source its number in the target and queues it; WritePending then writes what is
 * queued, saveContainerObjects the object streams, and saveXRefStream the table that ends the
 * file. Saved runs these steps in that order and opens the result as a TestPDF, while ShiftCipher
 * stands in for real encryption. The last test covers a resource map, which loads its entries on
 * demand.
 */
#include "pdf/syntax/writing/target.h"

#include <gmock/gmock.h>

#include "core/filters/filters.h"
#include "pdf/syntax/objects/resource.h"
#include "tests/pdf/syntax/open_pdf.h"
#include "tests/support/files.h"

namespace {

// Adds the object's number to each byte, and a byte before all others; texts get the number of
// the string as well. Metadata stays readable.
class ShiftCipher : public IqvPDFCipher {
 public:
  std::string DecryptString(std::string_view bytes, const qvPDFCipherPlace& place) override {
    // Drops the first byte without looking at it. Even an empty text has that byte once encrypted,
    // and substr would throw without it.
    return Shift(bytes.substr(1), -static_cast<int>(place.number));
  }
  std::string EncryptString(std::string_view bytes, const qvPDFCipherPlace& place) override {
    return static_cast<char>(place.part) + Shift(bytes, static_cast<int>(place.number));
  }
  std::unique_ptr<Decoder> MakeDecoder(const qvPDFCipherPlace& place) override {
    // Without a decoder the bytes pass as they are. MakeEncoder has to make the same choice, or
    // metadata would be changed on one way only.
    if (place.type == "Metadata") return nullptr;
    return std::make_unique<Unshift>(static_cast<int>(place.number));
  }
  std::unique_ptr<Encoder> MakeEncoder(const qvPDFCipherPlace& place) override {
    if (place.type == "Metadata") return nullptr;
    return std::make_unique<DoShift>(static_cast<int>(place.number));
  }
  // Counts the byte that DoShift puts first: the 9 bytes of "in stream" become 10.
  std::uint64_t EncryptedLength(std::uint64_t length) const override { return length + 1; }

 private:
  static std::string Shift(std::string_view bytes, int by) {
    std::string out(bytes);
    for (char& c : out)
      c = static_cast<char>(c + by);
    return out;
  }
  struct Unshift : Decoder {
    explicit Unshift(int number) : by(number) {}
    std::size_t Decode(ByteView data, Bytes& out, std::size_t) override {
      // Data may come in several pieces, and only the first of them begins with the extra byte.
      for (const std::uint8_t byte : data.subspan(is_first ? 1 : 0))
        out.push_back(static_cast<std::uint8_t>(byte - by));
      is_first = false;
      return data.size();
    }
    void Finish(Bytes&) override {}
    bool Ended() const override { return false; }
    void Restart() override {}
    int by;
    bool is_first = true;
  };
  struct DoShift : Encoder {
    explicit DoShift(int number) : by(number) {}
    bool Encode(ByteView data, ByteSink& next) override {
      // Parentheses, not braces: one byte with the value '!', or none after the first piece.
      // Unshift drops it whatever it is.
      Bytes out(is_first ? 1 : 0, '!');
      for (const std::uint8_t byte : data)
        out.push_back(static_cast<std::uint8_t>(byte + by));
      is_first = false;
      return next.Write(out);
    }
    bool Finish(ByteSink&) override { return true; }
    int by;
    bool is_first = true;
  };
};

struct Saved {
  // The header goes out before any object, so that the offsets in the table count it.
  explicit Saved(XrefMode mode) : target(stream, mode) { stream.WriteString("%PDF-1.7\n"); }
  // Ends the file and opens it again.
  void Reopen(std::uint32_t root, TestPDF& pdf) {
    qvPDFXrefSection section;
    section.root = root;
    section.id[0] = section.id[1] = "id";
    // The order matters: pending objects may still go into object streams, and the table can list
    // only what has been placed before it.
    ASSERT_TRUE(target.WritePending());
    ASSERT_TRUE(target.saveContainerObjects());
    ASSERT_TRUE(target.saveXRefStream(section));
    // The cast rests on a StreamWrapper made without a stream, which writes into memory.
    const auto data = static_cast<qvBasicStream&>(stream.GetStream()).Data();
    text.assign(data.begin(), data.end());
    pdf.Open(qvBasicStream::Owning({data.begin(), data.end()}));
    ASSERT_TRUE(pdf.is_open);
  }

  // Declared before the target, which is built on it and so needs it first.
  StreamWrapper stream;
  qvPDFTarget target;
  std::string text;
};

TEST(Target, CollectsSmallObjects) {
  Saved saved(XrefMode::ObjectStreams);
  const auto root = qvMakeRef<qvPDFCoreObject>();
  CVariantArray kids;
  for (int i = 0; i < 599; ++i) {
    auto kid = qvMakeRef<qvPDFCoreObject>();
    kid->Set("I", qvVariant::Integer(i));
    kids.Add(qvVariant::Object(kid));
    kids.Add(qvVariant::Object(kid));  // one object, however often it is referred to
  }
  root->Set("Kids", qvVariant::Array(kids));
  ASSERT_TRUE(saved.target.WriteObject(*root));
  TestPDF pdf;
  saved.Reopen(saved.target.GetNumber(*root), pdf);
  // 600 objects, three object streams and the table.
  EXPECT_EQ(pdf.source->GetXref().GetXrefSize(), 605u);
  // One number for each stream: the members of an object stream, or 0 for the table, which has no
  // N. The 600 objects fill two streams of 256 and leave 88.
  std::vector<int> counts;
  for (std::uint32_t number = 1; number < 605; ++number) {
    qvPDFContent content;
    ASSERT_TRUE(pdf.source->ReadContent(number, content));
    if (content.body)
      counts.push_back(content.value.GetDictionary()->Find("N")
                           ? content.value.GetDictionary()->Find("N")->ToInteger()
                           : 0);
  }
  EXPECT_THAT(counts, testing::ElementsAre(256, 256, 88, 0));
  const auto again =
      pdf.source->Load<qvPDFCoreObject>(pdf.trailer["Root"].GetNumber(), "PDFCoreObject");
  const CVariantArray& list = *again->Get("Kids").GetArray();
  ASSERT_EQ(list.GetCount(), 1198u);
  // Both entries refer to the last kid, since an object that already has a number keeps it.
  EXPECT_EQ(list[1196], list[1197]);
  EXPECT_EQ(pdf.source->Resolve(list[1196]).GetDictionary()->Find("I")->ToInteger(), 598);
}

TEST(Target, EncryptsByThePlaceOfEachObject) {
  for (const XrefMode mode : {XrefMode::Stream, XrefMode::ObjectStreams}) {
    // From plain to encrypted, to encrypted under other numbers, and back.
    TestPDF first;
    first.OpenObjects(
        {"<</A(secret one)/B[(secret two)()]/C 2 0 R/M 3 0 R/Sig<</ByteRange[0 "
         "1]/Contents<3132>>>>>",
         "<</Length 9>>stream\nin stream\nendstream",
         "<</Type/Metadata/Length 8>>stream\nreadable\nendstream"});
    TestPDF* from = &first;
    // Kept outside of the loop, because each round reads from the copy that the round before made.
    TestPDF copies[3];
    std::string texts[3];
    for (int i = 0; i < 3; ++i) {
      Saved saved(mode);
      if (i < 2) saved.target.SetCipher(std::make_shared<ShiftCipher>());
      // Numbers start higher in each round, by 0, 10 and 20. As the cipher depends on the number,
      // bytes copied without decrypting them first would come out wrong.
      saved.target.SetCurrentXrefID(static_cast<std::uint32_t>(10 * i));
      saved.Reopen(saved.target.GetNumber(*from->source, from->trailer["Root"].GetNumber()),
                   copies[i]);
      from = &copies[i];
      // The copy was written with this cipher, so its source needs one before any string or stream
      // is read from it.
      if (i < 2) from->source->SetCipher(std::make_shared<ShiftCipher>(), 0);
      texts[i] = saved.text;
      const qvVariant root = from->source->Resolve(from->trailer["Root"]);
      const qvDictionary& keys = *root.GetDictionary();
      EXPECT_EQ(keys["A"].Bytes(), "secret one");
      EXPECT_EQ((*keys["B"].GetArray())[0].Bytes(), "secret two");
      EXPECT_EQ(keys["Sig"].GetDictionary()->Find("Contents")->Bytes(), "12");
      for (const char* key : {"C", "M"}) {
        qvPDFContent content;
        ASSERT_TRUE(from->source->ReadContent(keys[key].GetNumber(), content));
        const auto data = content.body->GetData();
        EXPECT_EQ(std::string(data->begin(), data->end()), *key == 'C' ? "in stream" : "readable");
      }
      // Only the last copy, written without a cipher, may show the text of the stream; metadata is
      // readable in all three.
      EXPECT_EQ(texts[i].find("in stream") == std::string::npos, i < 2);
      EXPECT_NE(texts[i].find("readable"), std::string::npos);
    }
    EXPECT_EQ(texts[0].find("secret"), std::string::npos);
  }
}

TEST(Target, DropsCryptFiltersFromPlainFiles) {
  TestPDF pdf;
  pdf.OpenObjects(
      {"<</Filter[/Crypt/AHx]/DecodeParms[<</Name/Identity>>null]/Length 5>>"
       "stream\n4142>\nendstream"});
  Saved saved(XrefMode::Stream);
  TestPDF again;
  saved.Reopen(saved.target.GetNumber(*pdf.source, 1), again);
  // The filter goes together with its entry in DecodeParms, as the two arrays are matched by
  // position. The null for AHx stays, and so do the 5 bytes of data.
  EXPECT_NE(saved.text.find("/Filter [/AHx]\n/DecodeParms [null]\n/Length 5\n>>"),
            std::string::npos);
}

TEST(Target, RefersToWhatTheSaveWritesItself) {
  TestPDF pdf;
  pdf.OpenObjects({"<</Page 2 0 R/Parent 3 0 R/Gone 9 0 R/Other 4 0 R>>", "<</Type/Page>>",
                   "<</Type/Pages>>", "<</X 1 0 R>>"});
  Saved saved(XrefMode::Stream);
  qvPDFTarget& target = saved.target;
  // The page is written by hand, the old page tree gives way to the new one.
  const std::uint32_t page = target.AddObject();
  target.SetNumber(*pdf.source, 2, page);
  // Old page and old parent both map to the new number, so neither is copied and references to
  // either lead to the page.
  target.SetNumber(*pdf.source, 3, page);
  target.BeginObject(page).WriteString("(by hand)");
  target.EndObject();
  // An object that was changed after it was queued is written as it is now.
  const std::uint32_t root = target.GetNumber(*pdf.source, 1);
  // Queues the object before it is changed on the next line.
  target.GetNumber(*pdf.source, 4);
  pdf.source->Load<qvPDFCoreObject>(4, "PDFCoreObject")->Set("New", qvVariant::Boolean(true));
  TestPDF again;
  saved.Reopen(root, again);
  const qvVariant keys = again.source->Resolve(again.trailer["Root"]);
  const qvDictionary& dictionary = *keys.GetDictionary();
  EXPECT_EQ(again.source->Resolve(dictionary["Page"]).Bytes(), "by hand");
  EXPECT_EQ(dictionary["Parent"], dictionary["Page"]);
  EXPECT_TRUE(dictionary["Gone"].IsEmpty());
  const qvVariant other = again.source->Resolve(dictionary["Other"]);
  EXPECT_TRUE(other.GetDictionary()->Find("New"));
  // The reference back to the root uses the number that the root already has, so the circle ends.
  EXPECT_EQ(*other.GetDictionary()->Find("X"), again.trailer["Root"]);
  // Entry 0, the page, the root, the object behind Other and the table.
  EXPECT_EQ(again.source->GetXref().GetXrefSize(), 5u);
}

TEST(Target, FailsWhenBytesDoNotArrive) {
  // A stream of 100 bytes that does not grow, too small for the body of 1000.
  auto full = std::make_shared<qvBasicStream>(100, false);
  StreamWrapper stream(full);
  qvPDFTarget target(stream, XrefMode::Stream);
  const auto object = qvMakeRef<qvPDFCoreObject>();
  object->GetBody().SetData(Bytes(1000, 'x'), false);
  EXPECT_FALSE(target.WriteObject(*object));
  // After one failed write the target stays failed, so a caller may check at the end of a save.
  EXPECT_FALSE(target.saveXRefStream({}));
  EXPECT_TRUE(target.Failed());
}

class TestFont : public qvPDFResource {
 public:
  ResourceType GetResourceType() const override { return ResourceType::Font; }
};

TEST(Resources, AreReadWhenTheyAreCalled) {
  // The class table is shared by every TestOwner in the program, so the font class stays known to
  // tests that run later.
  TestOwner::Classes().Add<TestFont>("Font");
  TestPDF pdf;
  pdf.OpenObjects({"<</ProcSet[/PDF]/Font 2 0 R/XObject<</F1 3 0 R>>/Odd/x>>",
                   "<</F1 3 0 R/F2<</B 1>>/F3 9 0 R>>", "<</Type/Font>>"});
  qvResourceMap map;
  map.SetValue(qvVariant::Reference(1), pdf.source.get());
  // Refers to the map itself, so each call shows its state at that moment.
  const auto written = [&] {
    StreamWrapper stream;
    EXPECT_TRUE(map.Write(stream));
    stream.Rewind(StreamAccess::Read);
    return std::string(stream.Peek(1000));
  };
  // An untouched map is written as the reference it came from; after the changes below it is
  // written out in full.
  EXPECT_EQ(written(), "1 0 R");
  // Three fonts and one XObject; ProcSet and Odd are not resources but are kept for writing.
  EXPECT_EQ(map.GetCount(), 4u);
  // Counting has loaded nothing: the font comes into being with the first Lookup, and the source
  // then knows the same object.
  EXPECT_EQ(pdf.source->GetObject(3), nullptr);
  const qvPDFResource* font = map.Lookup("F1", ResourceType::Font);
  ASSERT_TRUE(font);
  EXPECT_EQ(font, pdf.source->GetObject(3));
  EXPECT_EQ(font->GetId(), "F1");
  // F3 refers to object 9, which does not exist. F2 is there, but as a font and not as a pattern.
  EXPECT_EQ(map.Lookup("F3", ResourceType::Font), nullptr);
  EXPECT_EQ(map.Lookup("F2", ResourceType::Pattern), nullptr);
  // F1 to F3 are taken, even though F3 leads nowhere; without any shading the count begins at 0.
  EXPECT_EQ(map.MakeName(ResourceType::Font), "F4");
  EXPECT_EQ(map.MakeName(ResourceType::Shading), "SH0");
  map.RemoveResource("F3", ResourceType::Font);
  // Replaces the dictionary that stood directly under F2, so both names now lead to object 3.
  map.SetAt("F2", qvRef<qvPDFResource>(map.Lookup("F1", ResourceType::Font)));
  EXPECT_EQ(
      written(),
      "<<\n/Font <</F1 3 0 R/F2 3 0 R>>\n/XObject <</F1 3 0 R>>\n/ProcSet [/PDF]\n/Odd /x\n>>");
}

}  // namespace

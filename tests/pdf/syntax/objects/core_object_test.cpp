/*
 * Tests how objects are read and written by a table of keys, in which each row ties a PDF key to a
 * member of the class. Sample has a row of every kind, and Written gives the text that an object
 * would be saved as. What was read is written back as it stood until the member changes, and keys
 * without a fitting row are carried along. Further tests follow links between objects in a
 * TestPDF, turn plain objects into ones of a class, and detect types from dictionaries. Classes
 * have to be added to TestOwner before objects of them are loaded.
 */
#include "pdf/syntax/objects/core_object.h"

#include <gtest/gtest.h>

#include <ctime>

#include "pdf/syntax/stream_wrapper.h"
#include "tests/pdf/syntax/open_pdf.h"

namespace {

// One key of every kind.
class Sample : public qvPDFCoreObject {
 public:
  // Has to be called here and not by the base class, whose constructor can't reach the table of
  // Sample yet. The initial values of the members are set before this, so the standards of the
  // table replace them: CA starts as 1, not 0.
  Sample() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t F = 0;
  std::uint8_t Small = 0;
  bool Open = false;
  double CA = 0;
  std::string Contents;
  qvString T;
  qvName S;
  qvArray<std::int32_t> D;
  qvArray<double> Matrix;
  qvArray<qvName> Names;
  CVariantArray Rect;
  qvVariant Dest;
  qvDictionary RoleMap;
  std::int64_t M = 0;
  std::uint32_t Parent = 0;
  qvPDFLink<Sample> Popup;
  qvPDFLink<Sample> BS;
  qvPDFObjArray<Sample> Kids;
  std::string special;

 protected:
  // An empty value is reported as not taken.
  bool ReadSpecialKey(const DictionaryEntries&, qvVariant& value) override {
    special = value.Bytes();
    return !special.empty();
  }
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override {
    // The added mark shows in the output that the value went through this method: x is written as
    // x!.
    if (!special.empty()) stream.WriteKey(key.name, qvVariant::Name(special + "!"));
    return true;
  }
};

std::span<const DictionaryEntries> Sample::GetKeyTable() const {
  using enum KeyType;
  // The order of the rows is the order in which keys are written. A value equal to its standard is
  // left out if it wasn't read, Small is written even when 0, Matrix takes exactly six numbers,
  // and P is read but not written again. The array is static because the returned span merely
  // points to it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Sample::Type>(1, "Type", {.standard = "Sample", .values = "Sample,Other"}),
      Key<Integer, &Sample::F>(2, "F", {.standard = 4}),
      Key<Byte, &Sample::Small>(3, "Small", {.always = true}),
      Key<Boolean, &Sample::Open>(4, "Open"),
      Key<Real, &Sample::CA>(5, "CA", {.standard = 1}),
      Key<Text, &Sample::Contents>(6, "Contents"),
      Key<String, &Sample::T>(7, "T"),
      Key<Name, &Sample::S>(8, "S"),
      Key<Integers, &Sample::D>(9, "D"),
      Key<Reals, &Sample::Matrix>(10, "Matrix", {.count = 6}),
      Key<Names, &Sample::Names>(11, "Names"),
      Key<Values, &Sample::Rect>(12, "Rect"),
      Key<Value, &Sample::Dest>(13, "Dest"),
      Key<Dictionary, &Sample::RoleMap>(14, "RoleMap"),
      Key<Date, &Sample::M>(15, "M"),
      Key<ObjectNumber, &Sample::Parent>(16, "Parent"),
      Key<Object, &Sample::Popup>(17, "Popup", {.object_type = "Sample"}),
      Key<Object, &Sample::BS>(18, "BS", {.object_type = "Sample", .in_place = true}),
      Key<Objects, &Sample::Kids>(19, "Kids", {.object_type = "Sample"}),
      SpecialKey(20, "Special"),
      DroppedKey(21, "P", Object),
  };
  return keys;
}

std::string Written(qvPDFCoreObject& object) {
  StreamWrapper stream;
  EXPECT_TRUE(object.WriteContent(stream));
  // The stream was just written to and has to go back to its start before it can be read.
  stream.Rewind(StreamAccess::Read);
  // Longer output would be cut here, so this suits small objects.
  std::string text(stream.Peek(10'000));
  std::replace(text.begin(), text.end(), '\n', ' ');
  return text;
}

TEST(KeyTable, HoldsEveryKindOfKey) {
  Sample sample;
  // The keys stand in another order than the rows, to show that the output follows the table. Own
  // has no row and comes last.
  ASSERT_TRUE(sample.ReadText(
      "<</CA .5/F 2/Small 200/Open true/Contents(Note)/T(text)/D[1 2]/Matrix[1 0 0 1 0 0]"
      "/Names/One/Rect[1 2 3.5 4]/Dest/Top/RoleMap<</A/B>>/M(D:20210302130509+01'00')"
      "/Parent 5 0 R/Popup 6 0 R/BS<</F 1>>/Kids[7 0 R<</F 3>>]/Special/x/P 9 0 R/Own(1)>>"));
  EXPECT_EQ(sample.Type, "Sample");
  EXPECT_EQ(sample.F, 2);
  EXPECT_EQ(sample.Small, 200);
  EXPECT_TRUE(sample.Open);
  EXPECT_EQ(sample.CA, 0.5);
  EXPECT_EQ(sample.T.Bytes(), "text");
  EXPECT_EQ(sample.D.GetCount(), 2u);
  EXPECT_EQ(sample.Matrix[3], 1);
  // A single name in place of an array is read as an array of one, and is written as a single name
  // again.
  EXPECT_EQ(sample.Names[0], "One");
  EXPECT_EQ(sample.Rect.GetFloat(2), 3.5f);
  EXPECT_TRUE(sample.RoleMap["A"].IsName("B"));
  // 13:05:09 at one hour ahead of UTC is 12:05:09 UTC. The text keeps its offset in the output
  // because the value isn't changed.
  EXPECT_EQ(sample.M, 1614686709);
  EXPECT_EQ(sample.Parent, 5u);
  EXPECT_EQ(sample.special, "x");
  // Tells whether the key was there, not whether the member has a value.
  EXPECT_TRUE(sample.GetKeyState("CA"));
  EXPECT_FALSE(sample.GetKeyState("S"));

  const std::string text = Written(sample);
  EXPECT_EQ(
      text,
      "<< /Type /Sample /F 2 /Small 200 /Open true /CA 0.5 /Contents (Note) /T (text) /D [1 2] "
      "/Matrix [1 0 0 1 0 0] /Names /One /Rect [1 2 3.5 4] /Dest /Top /RoleMap <</A /B>> "
      "/M (D:20210302130509+01'00') /Parent 5 0 R /Popup 6 0 R /BS <</F 1>> "
      "/Kids [7 0 R <</F 3>> ] /Special /x! /Own (1) >>");
  Sample copy;
  ASSERT_TRUE(copy.CopyFrom(sample));
  // Copying passes through WriteSpecialKey, which adds its mark. It is taken off again, or the
  // output below would end in two.
  EXPECT_EQ(copy.special, "x!");
  copy.special = "x";
  EXPECT_EQ(Written(copy), text);
}

TEST(KeyTable, WritesWhatWasReadUntilItChanges) {
  // Defaults that stood there, values of another kind, and what no row can take.
  const std::string text =
      "<< /Type /Sample /F 4.0 /CA 1 /T () /S /S /D [1.5] /M (yesterday) /Matrix [1 2] /Small 300 "
      "/Type2 /T >>";
  Sample sample;
  ASSERT_TRUE(sample.ReadText(text));
  // The fraction is cut off in the member, yet the text keeps 1.5 until the member is changed.
  EXPECT_EQ(sample.D[0], 1);
  // A date that is none, a matrix of two numbers and a byte of 300 fit no row. They are kept like
  // unknown keys behind the others, in the order they were read, and no /Small 0 is added beside
  // the 300.
  EXPECT_EQ(Written(sample), text);
  sample.F = 5;
  sample.Small = 30;
  sample.D[0] = 2;
  sample.M = 1614686709;
  // A letter outside Latin text, so the string has to be written as UTF-16 with its byte order
  // mark.
  sample.T = qvString::FromWide(u"\u0416");
  const std::string changed = Written(sample);
  EXPECT_NE(changed.find("/F 5 /Small 30 /CA 1 /T <FEFF0416> /S /S /D [2] /M (D:20210302"),
            std::string::npos)
      << changed;
  // The new value has to replace the one that didn't fit, or the key would stand there twice.
  EXPECT_EQ(changed.find("300"), std::string::npos);
}

TEST(KeyTable, CopiesManyKeysOfNoRow) {
  constexpr int count = 50'000;
  std::string text = "<</F 2";
  for (int i = 0; i < count; ++i)
    text += "/K" + std::to_string(i) + " 1";
  Sample sample;
  ASSERT_TRUE(sample.ReadText(text + ">>"));
  const std::clock_t start = std::clock();
  Sample copy;
  ASSERT_TRUE(copy.CopyFrom(sample));
  // Processor time, so that other programs matter little. Comparing each key with those before it
  // would take about 1.25 billion steps for 50,000 keys.
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
  EXPECT_EQ(copy.F, 2);
  EXPECT_EQ(copy.Get("K49999").ToInteger(), 1);
}

TEST(KeyTable, ReadsObjectsWhenTheyAreAskedFor) {
  // The rows name their class as "Sample", and links can make objects only of classes known under
  // such a name.
  TestOwner::Classes().Add<Sample>("Sample");
  TestPDF pdf;
  pdf.OpenObjects({"<</F 1/Popup 2 0 R/Kids 3 0 R/BS<</F 9>>>>", "<</F 2/Popup 1 0 R>>",
                   "[2 0 R 4 0 R null<</F 3>>]"});
  ASSERT_TRUE(pdf.is_open);
  const auto first = pdf.source->Load<Sample>(1, "Sample");
  ASSERT_TRUE(first);
  // Loading the first object must not load what it links to; the next line does that by following
  // Popup.
  EXPECT_EQ(pdf.source->GetObject(2), nullptr);
  ASSERT_TRUE(first->Popup);
  EXPECT_EQ(first->Popup->F, 2);
  // The two objects refer to each other, and the way back has to end at the same object, not at a
  // second copy.
  EXPECT_EQ(first->Popup->Popup.Get(), first.get());
  // The array is an object of its own. The reference to the missing object 4 and the null keep
  // their places, so the indexes match the file.
  ASSERT_EQ(first->Kids.GetCount(), 4u);
  EXPECT_EQ(first->Kids[0], first->Popup.Get());
  EXPECT_EQ(first->Kids[1], nullptr);  // no such object
  EXPECT_EQ(first->Kids[2], nullptr);
  EXPECT_EQ(first->Kids[3]->F, 3);
  EXPECT_EQ(first->BS->F, 9);
  // What stands in place stays there, also after it was changed.
  first->BS->F = 10;
  // Once loaded and changed, the inner object is written from its own table, hence the type and
  // Small, and still not as a reference.
  EXPECT_NE(Written(*first).find("/BS << /Type /Sample /F 10 /Small 0 >>"), std::string::npos)
      << Written(*first);
}

TEST(PlainObject, BecomesOneOfItsClass) {
  TestOwner::Classes().Add<Sample>("Sample");
  TestPDF pdf;
  pdf.OpenObjects({"<</F 1>>"});
  const auto plain = pdf.source->Load<qvPDFCoreObject>(1, "PDFCoreObject");
  plain->Set("F", qvVariant::Integer(7));
  // The same object asked for as a Sample takes over the change made to the plain one: 7, not the
  // 1 of the file.
  const auto sample = pdf.source->Load<Sample>(1, "Sample");
  EXPECT_EQ(sample->F, 7);
  EXPECT_EQ(&plain->GetAlternate(), sample.get());
  sample->SetAlternate(plain);  // would be a ring
  EXPECT_FALSE(sample->HasAlternate());
}

TEST(PlainObject, KeepsTextsForTheProgram) {
  Sample sample;
  // Refused because F has a row, and that row holds integers.
  EXPECT_FALSE(sample.AddTextKey("F", qvString::FromBytes("no")));
  EXPECT_TRUE(sample.AddTextKey("Lang", qvString::FromBytes("de")));
  // The last argument keeps the key out of the file: it can be looked up below but is missing from
  // the written text.
  EXPECT_TRUE(sample.AddTextKey("path", qvString::FromBytes("/tmp"), false));
  qvString text;
  EXPECT_TRUE(sample.GetTextValue("path", text));
  EXPECT_EQ(text.Bytes(), "/tmp");
  EXPECT_FALSE(sample.GetTextValue("F", text));
  EXPECT_EQ(Written(sample), "<< /Type /Sample /Small 0 /Lang (de) >>");
}

TEST(ClassTable, DetectsTypes) {
  // Each case gives a dictionary, the number of its object and the kinds expected with and without
  // a look at the subtype. Keys go before the number: object 1 with Kids is a page tree, while an
  // empty one is taken for the information.
  const struct {
    std::string_view text;
    std::uint32_t number;
    PDFObjectKind with_subtype;
    PDFObjectKind without;
    std::string_view name;
  } cases[] = {
      {"<</S/URI>>", 9, PDFObjectKind::Action, PDFObjectKind::Other, "ActionURI"},
      {"<</Type/a/S/GoTo>>", 9, PDFObjectKind::Action, PDFObjectKind::Action, "ActionGoTo"},
      {"<</Type/Annot/Subtype/Sig>>", 9, PDFObjectKind::Signature, PDFObjectKind::Widget,
       "PDFCoreObject"},
      {"<</Type/Annot/Subtype/Ink>>", 9, PDFObjectKind::Annotation, PDFObjectKind::Widget,
       "Annotation"},
      {"<</Type/Page/Subtype/X>>", 9, PDFObjectKind::Page, PDFObjectKind::Page, "PDFCoreObject"},
      {"<</Type/Font/Subtype/TrueType>>", 9, PDFObjectKind::Other, PDFObjectKind::Font,
       "PDFCoreObject"},
      {"<</Kids[]>>", 1, PDFObjectKind::Pages, PDFObjectKind::Pages, "PDFCoreObject"},
      {"<<>>", 1, PDFObjectKind::Info, PDFObjectKind::Info, "PDFCoreObject"},
      {"<<>>", 4, PDFObjectKind::Encrypt, PDFObjectKind::Encrypt, "PDFCoreObject"},
  };
  for (const auto& [text, number, with_subtype, without, name] : cases) {
    qvPDFCoreObject object;
    ASSERT_TRUE(object.ReadText(text));
    const qvDictionary& keys = *object.GetContent().GetDictionary();
    EXPECT_EQ(qvPDFGetObjectType(keys, number, true).kind, with_subtype) << text;
    EXPECT_EQ(qvPDFGetObjectType(keys, number, false).kind, without) << text;
    EXPECT_EQ(qvPDFDetectTypeName(keys, number), name) << text;
  }
  // Upper and lower case don't matter when a class is looked up, but one letter too many does.
  EXPECT_TRUE(TestOwner::Classes().Create("decodeparams"));
  EXPECT_FALSE(TestOwner::Classes().Create("DecodeParamss"));
}

}  // namespace

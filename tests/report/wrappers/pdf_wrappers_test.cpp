/*
 * Reads and changes the objects of a PDF through their wrappers and checks the outcome in the
 * saved file with qpdf. The fixture opens a small document made by hand and keeps wrappers of its
 * page and annotation. Tests of changes save once before and once after, and FindNewLines reduces
 * the two files to the lines that differ. The last test does the same with a real document, after
 * walking through what its wrappers lead to.
 */
#include "report/wrappers/pdf_wrappers.h"

#include <sstream>

#include "tests/report/document/editing.h"
#include "tests/support/make_pdf.h"

namespace {

using Wrapper = qvRef<qvPDFObjectWrapper>;
using Variants = SAFEARRAY<VARIANT>;

template <class T>
T KeyOf(const Wrapper& object, std::u16string_view name) {
  // The kind is checked as well as the value: std::get throws when the variant holds another type,
  // which fails the test. With std::monostate this checks that a key reads as empty.
  VARIANT value;
  EXPECT_EQ(object->GetAttribute(name, value), S_OK);
  return std::get<T>(value.value);
}

Wrapper Unwrap(const qvRef<IUnknown>& object) {
  return Wrapper(dynamic_cast<qvPDFObjectWrapper*>(object.get()));
}

Wrapper ElementOf(const Wrapper& object, std::u16string_view list, std::size_t index = 0) {
  return Unwrap(std::get<qvRef<IUnknown>>(KeyOf<Variants>(object, list).at(index).value));
}

// The lines that only the second file has, as another reader shows their objects.
std::vector<std::string> FindNewLines(const std::filesystem::path& before,
                                      const std::filesystem::path& after) {
  // Blanks and commas go, so that neither indentation nor a comma after a former last member makes
  // a line differ. comm needs its input sorted, which also means that the order of the result says
  // nothing about places in the file.
  const auto json = [](const std::filesystem::path& file) {
    return "<(qpdf --json --json-key=qpdf " + ShellQuote(file) + " | tr -d ' ,' | sort)";
  };
  // The <( ) of the two inputs is understood by bash but not by a plain sh, hence the explicit
  // bash.
  const std::string command = "comm -3 " + json(before) + " " + json(after);
  std::istringstream output(RunCommand("bash -c " + ShellQuote(command)).output);
  std::vector<std::string> lines;
  for (std::string line; std::getline(output, line);) {
    // Lines with binary strings, which qpdf writes as "b:" and hex digits, and with the date of
    // change are dropped, as they may differ between saves without any edit.
    const bool is_of_save = line.find("\"b:") != line.npos || line.find("ModDate") != line.npos;
    // comm puts a tab before lines of the second file. Lines of the first file alone are kept too,
    // marked with a minus: F going from 4 to 0 gives -"/F":4 and "/F":0.
    if (!is_of_save) lines.push_back(line[0] == '\t' ? line.substr(1) : "-" + line);
  }
  return lines;
}

// Both sides of a comparison are saved through here with the same setting, so that the setting
// itself causes no difference.
std::filesystem::path SaveAs(Editing& editing, const char* name) {
  editing->KeepSetting(u"SaveCompressedPDF", 0);
  EXPECT_TRUE(editing->SaveFile(editing.folder / name));
  return editing.folder / name;
}

class PdfWrappers : public testing::Test {
 protected:
  static void Open(Editing& editing) {
    // The objects are numbered from 1 in the order of this list. Object 6 is a bare 7 that Rect
    // reaches by reference, and object 8 is an array that holds itself, which a reader of Border
    // must survive.
    const std::string file = MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[4 0 R]/Resources<</Font<</F "
         "5 0 R>>/Properties<</L 7 0 R>>>>>>",
         "<</Subtype/Square/Rect[0 .5 6 0 R 9]/F 4/BS<</S/D/W 2>>/Border[[true(a)]/Name 5 0 R "
         "8 0 R]/M(D:2020)>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", "7", "<</Type/OCG/Name(Layer)>>",
         "[8 0 R]"});
    ASSERT_EQ(editing->Open(StreamOf(file)), PDFOpenResult::Opened);
  }
  void SetUp() override {
    Open(editing);
    // Pages and Annotations are lists that the wrappers offer under names of their own; the page
    // above has /Annots, and its fonts lie in /Resources.
    page = ElementOf(editing->GetCoreDocument(), u"Pages");
    note = ElementOf(page, u"Annotations");
  }

  Editing editing;
  Wrapper page, note;
};

TEST_F(PdfWrappers, ShowValuesByTheirKinds) {
  std::uint32_t number = 0;
  EXPECT_EQ(note->GetObjectNumber(number), S_OK);
  EXPECT_EQ(number, 4u);
  BSTR type;
  ElementOf(page, u"Fonts")->GetTypeName(type);
  EXPECT_EQ(type, u"Font");
  EXPECT_EQ(KeyOf<std::int32_t>(note, u"F"), 4);
  // W is written as a plain 2, like the 4 of F, yet comes as a float: the way a number is written
  // doesn't settle its type here.
  EXPECT_EQ(KeyOf<float>(Unwrap(KeyOf<qvRef<IUnknown>>(note, u"BS")), u"W"), 2);
  // Popup and C are missing, and M has no more than a year. All three read as empty, with success.
  for (const char16_t* empty : {u"Popup", u"M", u"C"})
    KeyOf<std::monostate>(note, empty);

  const auto rect = KeyOf<Variants>(note, u"Rect");
  // Within Rect the elements keep their own types: .5 is a float, and the referenced 7 an integer.
  EXPECT_EQ(std::get<float>(rect.at(1).value), 0.5f);
  EXPECT_EQ(std::get<std::int32_t>(rect.at(2).value), 7);
  const auto mixed = KeyOf<Variants>(note, u"Border");  // its last element holds itself
  EXPECT_EQ(std::get<BSTR>(std::get<Variants>(mixed.at(0).value).at(1).value), u"a");
  // The second element is a name, which comes out empty inside this mixed array.
  EXPECT_EQ(mixed.at(1).Type(), VT_EMPTY);
  EXPECT_EQ(KeyOf<BSTR>(ElementOf(note, u"Border", 2), u"BaseFont"), u"Helvetica");
}

TEST_F(PdfWrappers, ChangeTheKeysThatAreSetAndNoOthers) {
  const std::filesystem::path before = SaveAs(editing, "before.pdf");
  // These calls run one after the other on the same annotation. Some succeed, such as M, but none
  // may mark the document as modified, which is checked before the real changes start.
  const struct {
    const char16_t* key;
    VARIANT value;
    HRESULT result;
  } without_change[] = {{u"Nothing", VARIANT(1), E_INVALIDARG},
                        {u"Subtype", VARIANT(1), E_FAIL},
                        {u"BS", VARIANT(), E_FAIL},
                        {u"ObjectId", VARIANT(9), E_FAIL},
                        {u"F", VARIANT(BSTR(u"x")), DISP_E_TYPEMISMATCH},
                        {u"Rect", VARIANT(1), E_FAIL},
                        {u"Rect", VARIANT(), S_OK},
                        {u"IC", VARIANT(1), E_FAIL},
                        {u"M", VARIANT(1), S_OK}};
  for (const auto& [key, value, result] : without_change)
    EXPECT_EQ(note->SetAttribute(key, value), result) << qvString::FromWide(key).ToUTF8();
  // 1e12 is beyond the range of a 32-bit integer. Any failure will do here.
  EXPECT_TRUE(FAILED(note->SetAttribute(u"F", VARIANT(1e12))));
  EXPECT_FALSE(editing->IsModified());

  const Wrapper border = Unwrap(KeyOf<qvRef<IUnknown>>(note, u"BS"));
  const Wrapper info = Unwrap(KeyOf<qvRef<IUnknown>>(editing->GetCoreDocument(), u"Info"));
  // Many values come in another type than the file needs. The text "0" must become the number of
  // F, while texts become a name for Name and Intent but a string for DA and L.
  const std::tuple<Wrapper, const char16_t*, VARIANT> changes[] = {
      {note, u"Name", VARIANT(BSTR(u"Key"))},
      {note, u"F", VARIANT(BSTR(u"0"))},
      {note, u"Open", VARIANT(1)},
      {note, u"CA", VARIANT(0.1f)},
      {note, u"DA", VARIANT(BSTR(u"g"))},
      {note, u"Contents", VARIANT(BSTR(u"Ωmega"))},
      {note, u"IC", VARIANT(Variants{VARIANT(0.25), VARIANT(BSTR(u"1"))})},
      {note, u"L", VARIANT(SAFEARRAY<BSTR>{u"end"})},
      {border, u"D", VARIANT(SAFEARRAY<std::int32_t>{31})},
      {ElementOf(page, u"Properties"), u"Intent", VARIANT(SAFEARRAY<BSTR>{u"Design"})}};
  for (const auto& [object, key, value] : changes)
    EXPECT_EQ(object->SetAttribute(key, value), S_OK) << qvString::FromWide(key).ToUTF8();
  EXPECT_TRUE(editing->IsModified());
  EXPECT_TRUE(note->getObject()->GetKeyState("Name"));
  // comm pairs equal lines off one by one, so the four new arrays give four closing brackets. Of
  // IC just 0.25 is expected: the text "1" in it leaves no line. CA must be written as 0.1,
  // without the digits that a float adds when widened.
  EXPECT_THAT(FindNewLines(before, SaveAs(editing, "after.pdf")),
              testing::UnorderedElementsAre(R"("/Name":"/Key")", R"(-"/F":4)", R"("/F":0)",
                                            R"("/Open":true)", R"("/CA":0.1)", R"("/DA":"u:g")",
                                            R"("/Contents":"u:Ωmega")", R"("/IC":[)", "0.25", "]",
                                            R"("/L":[)", R"("u:end")", "]", R"("/D":[)", "31", "]",
                                            R"("/Intent":[)", R"("/Design")", "]"));

  // Zero and 255 show that the bytes are neither cut at a null nor changed as text would be. The
  // same key refuses an array of 32-bit integers.
  const SAFEARRAY<std::uint8_t> bytes{0, 255, 7};
  EXPECT_EQ(info->SetAttribute(u"TargetPrinterDevmode", VARIANT(SAFEARRAY<std::int32_t>{1})),
            E_FAIL);
  EXPECT_EQ(info->SetAttribute(u"TargetPrinterDevmode", VARIANT(bytes)), S_OK);
  EXPECT_EQ(KeyOf<SAFEARRAY<std::uint8_t>>(info, u"TargetPrinterDevmode"), bytes);
  EXPECT_THAT(RunCommand("qpdf --qdf " + ShellQuote(editing.Save()) + " -").output,
              testing::HasSubstr("/TargetPrinterDevmode <00ff07>"));
}

TEST_F(PdfWrappers, DescribeKeysForOneDocumentAndOutliveIt) {
  const auto flags_of = [](const Wrapper& object) {
    qvRef<qvPDFAttribute> attribute;
    object->AttributeByIndex(static_cast<std::uint32_t>(object->getObject()->FindKey("F")),
                             attribute);
    return attribute;
  };
  const qvRef<qvPDFAttribute> flags = flags_of(note);
  EXPECT_EQ(flags->SetProperty(u"Name", VARIANT(BSTR(u"Flags"))), S_OK);
  EXPECT_EQ(flags->SetOptions(300), S_OK);
  EXPECT_EQ(flags->SetType(0x4005), S_OK);
  EXPECT_EQ(flags->SetType(23), E_FAIL);
  // Read through new wrappers of the same annotation, so the description must be kept outside of
  // the wrapper that set it.
  const qvKeyDescription seen =
      flags_of(ElementOf(ElementOf(editing->GetCoreDocument(), u"Pages"), u"Annotations"))
          ->GetDescription();
  EXPECT_EQ(std::tuple(seen.name, seen.options, seen.type), std::tuple("Flags", 300, 0x4005));
  // The new name describes the key and doesn't rename it: the file still says /F.
  EXPECT_THAT(RunCommand("qpdf --json " + ShellQuote(editing.Save())).output,
              testing::HasSubstr(R"("/F": 4)"));
  // A second document with the same content must not see the descriptions of the first.
  Editing other;
  Open(other);
  EXPECT_EQ(flags_of(ElementOf(ElementOf(other->GetCoreDocument(), u"Pages"), u"Annotations"))
                ->GetDescription()
                .name,
            "F");

  std::vector<qvRef<qvPDFAttribute>> all;
  ASSERT_EQ(note->GetAttributes(all), S_OK);
  // The index equal to the count is the first one out of range.
  EXPECT_EQ(note->AttributeByIndex(static_cast<std::uint32_t>(all.size()), all[0]), E_INVALIDARG);
  // This replaces the content while note and flags are still held. They must then fail cleanly
  // instead of reaching into the former document.
  editing->InitBlank();
  VARIANT value;
  EXPECT_EQ(note->GetAttribute(u"F", value), E_FAIL);
  EXPECT_EQ(flags->SetValue(VARIANT(1)), E_FAIL);
}

// Reads all that can be reached.
void WalkKeys(const VARIANT& value, std::set<qvPDFCoreObject*>& seen) {
  if (const auto* const list = std::get_if<Variants>(&value.value)) {
    for (const VARIANT& element : *list)
      WalkKeys(element, seen);
  }
  const auto* const held = std::get_if<qvRef<IUnknown>>(&value.value);
  std::vector<qvRef<qvPDFAttribute>> keys;
  // Objects lead back to each other, so the keys of each are read just on the first visit. The set
  // holds the core objects, because two wrappers may stand for the same one. On a later visit keys
  // stays empty and the recursion ends.
  if (held && seen.insert(Unwrap(*held)->getObject().get()).second)
    Unwrap(*held)->GetAttributes(keys);
  for (const qvRef<qvPDFAttribute>& key : keys) {
    VARIANT inner;
    EXPECT_TRUE(SUCCEEDED(key->GetValue(inner)));
    WalkKeys(inner, seen);
  }
}

TEST(PdfWrappersOfRealFile, WalkAllOfItAndChangeOnlyWhatIsSet) {
  const std::filesystem::path file = CorpusFile("012-libreoffice-form/libreoffice-form.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  Editing editing;
  ASSERT_EQ(editing->OpenFile(file), PDFOpenResult::Opened);
  // Saved before the walk, so the comparison at the end also shows that reading the keys changes
  // nothing in the file.
  const std::filesystem::path before = SaveAs(editing, "before.pdf");
  const Wrapper document = editing->GetCoreDocument();
  std::set<qvPDFCoreObject*> seen;
  WalkKeys(VARIANT(qvRef<IUnknown>(document)), seen);
  // A walk that broke off near the catalog would pass the other checks.
  EXPECT_GT(seen.size(), 10u);
  const Wrapper page = ElementOf(document, u"Pages");
  ElementOf(page, u"Annotations")->SetAttribute(u"NM", VARIANT(BSTR(u"first")));
  const Wrapper descriptor =
      Unwrap(KeyOf<qvRef<IUnknown>>(ElementOf(page, u"Fonts"), u"FontDescriptor"));
  descriptor->SetAttribute(u"Leading", VARIANT(1234));
  EXPECT_THAT(FindNewLines(before, SaveAs(editing, "after.pdf")),
              testing::UnorderedElementsAre(R"("/NM":"u:first")", R"("/Leading":1234)"));
}

}  // namespace

// The file as a whole: its parts, its fonts, its settings, and what happens when it can't be made.
#include "core/settings/docx_settings.h"
#include "export/docx/package/part_store.h"
#include "export/docx/package/styles.h"
#include "export/docx/shapes/drawing_ml.h"
#include "fonts/font_export.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/system/settings.h"
#include "report/pages/report_page.h"
#include "tests/export/docx/docx_file.h"
#include "tests/support/readers.h"

using namespace testing;

TEST(DocxPackage, AnEmptyPageMakesASoundFile) {
  const DocxFile file({{""}});
  // The list is exact: a page without text must bring no table of fonts, no numbering and no media
  // along.
  EXPECT_THAT(file.PartsBelow(""),
              UnorderedElementsAre("[Content_Types].xml", "_rels/.rels", "docProps/app.xml",
                                   "docProps/core.xml", "word/_rels/document.xml.rels",
                                   "word/document.xml", "word/settings.xml", "word/styles.xml"));
}

TEST(DocxPackage, TheCheckFindsWhatIsMissing) {
  const DocxFile file({{ShowProse(100)}});
  // The parts are copied so that one can be taken out of an otherwise complete package. The
  // relationship to the styles and the runs that use them stay behind, and each gives a complaint
  // of its own.
  std::map<std::string, std::string> parts;
  for (const std::string& name : file.PartsBelow(""))
    parts[name] = file.Part(name);
  parts.erase("word/styles.xml");
  EXPECT_THAT(CheckDocxPackage(parts),
              IsSupersetOf({HasSubstr("needs the part word/styles.xml"),
                            HasSubstr("needs the style zwStylecharacter0")}));
}

TEST(DocxPackage, APartWithAnOpenElementIsRefused) {
  qvBasicStream stream;
  zwDocxWriter part;
  part.OpenRoot(DocxElement::Header, DocxPartKind::Story);
  part.OpenElement(DocxElement::Paragraph);
  // The paragraph is still open inside the header, so the header can't be closed yet. The part
  // then stays unfinished, and the store throws instead of writing it.
  EXPECT_FALSE(part.CloseElement(DocxElement::Header));
  EXPECT_THROW(DocxPartStore(stream).WritePart(DocxPart::Header, part, 1), opc::MetroException);
}

TEST(DocxPackage, EveryPageIsEndedOnce) {
  for (const int count : {1, 3, 4, 5, 9}) {
    std::vector<LetterPage> pages;
    for (int i = 0; i < count; ++i)
      pages.push_back({ShowText(72, 200, "Sheet number " + std::to_string(i))});
    const auto document = MakeSamplePdf(pages);
    const DocxFile file(*document);
    EXPECT_EQ(CountOf(file.Body(), "<w:sectPr"), count);
    // One paragraph a page: the end of a section must not add an empty one, neither between the
    // pages nor after the last.
    EXPECT_THAT(file.Paragraphs(), SizeIs(count));
    EXPECT_EQ(file.Paragraphs().back(), "Sheet number " + std::to_string(count - 1));
    EXPECT_THAT(file.Part("docProps/app.xml"), HasSubstr("<Pages>" + std::to_string(count) + "<"));
    // The export must not leave the page interpreted in the caller's document.
    EXPECT_FALSE(document->GetPage(0)->IsInterpreted());
  }
}

TEST(DocxPackage, OddPagesDoNotCostTheOthers) {
  // The first page multiplies two huge matrices, names a font it doesn't have and closes what was
  // never opened. The second is larger than Word allows, the third is almost nothing, and the last
  // is ordinary and has to come through.
  const DocxFile file(
      {{"1e30 0 0 1e30 0 0 cm 0 0 1 1 re f BT /Missing 9 Tf (x) Tj ] ) Q Q"},
       {ShowText(72, 700, "Wide") + ShowText(2800, 700, "Far"), "/MediaBox[0 0 3000 1000]"},
       {"", "/MediaBox[0 0 0.01 0.01]"},
       {ShowText(72, 200, "Last")}});
  EXPECT_THAT(file.Paragraphs(), IsSupersetOf({"Wide\tFar", "Last"}));
  // Word's limit is 22 inches, or 31680 twentieths of a point. The width of 3000 points would be
  // 60000, so the page shrinks by 0.528, and the height goes with it from 20000 to 10560.
  EXPECT_THAT(file.Attributes("w:pgSz", "w:w"), Contains("31680"));
  EXPECT_THAT(file.Attributes("w:pgSz", "w:h"), Contains("10560"));
}

TEST(DocxPackage, PropertiesAndSettingsAreWritten) {
  const auto document = MakeSamplePdf({{ShowProse(100)}});
  document->SetAttribute(u"Title", AttributeValue(qvString::FromUTF8("Salt & <pepper>")));
  // The time is five past three in a zone one hour ahead of UTC, so the file has to say 14:05 with
  // a Z.
  document->SetAttribute(u"CreationDate",
                         AttributeValue(qvString::FromUTF8("D:20200109150500+01'00'")));
  const DocxFile file(*document, {{"Configurable:Zoom", "120"},
                                  {"Dynamic:AutoHyphenation", "t"},
                                  {"Dynamic:HideSpellingErrors", "f"}});
  EXPECT_THAT(file.Part("docProps/core.xml"),
              AllOf(HasSubstr("<dc:title>Salt &#38; &#60;pepper&#62;<"),
                    HasSubstr(">2020-01-09T14:05:00Z<")));
  // A switch that is on becomes an element, one that is off leaves none.
  EXPECT_THAT(file.Part("word/settings.xml"),
              AllOf(HasSubstr("w:percent=\"120\""), HasSubstr("<w:autoHyphenation/>"),
                    Not(HasSubstr("hideSpellingErrors"))));
}

TEST(DocxPackage, TheUsersFileOfSettingsCountsBelowTheRequest) {
  const TemporaryFolder folder;
  zwDocxSettings own;
  // The zoom is set only in the user's file and must come through. The tab stops are set in both
  // places, and there the 300 of the request wins over the 700.
  own.SetText("Configurable:Zoom", "55");
  own.SetText("Configurable:TabStops", "700");
  WriteFileBytes(folder / "own.xml", own.Save());
  // The path must be in place while the DocxFile is made, for that is when the export reads it. It
  // is replaced right afterwards, before anything is compared.
  qvOverrideSetting("Default", "default_docxsettings_xmlfile", (folder / "own.xml").string());
  const DocxFile file({{""}}, {{"Configurable:TabStops", "300"}});
  qvOverrideSetting("Default", "default_docxsettings_xmlfile", "");
  EXPECT_THAT(file.Attributes("w:zoom", "w:percent", "word/settings.xml"), ElementsAre("55"));
  EXPECT_THAT(file.Attributes("w:defaultTabStop", "w:val", "word/settings.xml"),
              ElementsAre("300"));
}

TEST(DocxPackage, AFailureLeavesTheTargetAsItWas) {
  const TemporaryFolder folder;
  const auto target = folder / "kept.docx";
  WriteFileBytes(target, "before");
  // The first two fail because of the request: pages that a document of one page doesn't have, and
  // an unknown key. The third can't create its file. The last can be opened on Linux, but every
  // write to it reports a full disk, so the failure comes late.
  const std::pair<std::filesystem::path, qvDocxRequest> cases[] = {
      {target, {.range = {5, 9}}},
      {target, {.settings = {{"Special:NoSuchKey", "t"}}}},
      {folder / "missing/new.docx", {}},
      {"/dev/full", {}}};
  for (const auto& [path, request] : cases) {
    // A new document for each case, so that the errors found in it come from this export and not
    // from an earlier one.
    const auto document = MakeSamplePdf({{ShowProse(100)}});
    EXPECT_TRUE(FAILED(qvExportToDocx(*document, path, request))) << path;
    EXPECT_THAT(document->GetErrors(), Not(IsEmpty()));
    EXPECT_EQ(ReadFileText(target), "before");
  }
}

TEST(DocxFonts, RunsNameTheSubstituteAndShareStyles) {
  const DocxFile file(
      {{ShowText(72, 100, "Plain") + "0.01 0 0 rg " + ShowText(72, 200, "Nearly black") +
        ShowText(72, 300, "Strong", "/B 11") + ShowText(72, 400, "Old", "/T 10.25")}});
  // Four texts leave three styles, because the nearly black one shares the style of the plain one.
  EXPECT_THAT(file.Attributes("w:rFonts", "w:ascii", "word/styles.xml"),
              ElementsAre("Arial", "Arial", "Times New Roman"));
  // Sizes are in half points: 11 gives 22, and 10.25 gives 20.5, which is rounded up to 21.
  EXPECT_THAT(file.Attributes("w:sz", "w:val", "word/styles.xml"), ElementsAre("22", "22", "21"));
  EXPECT_EQ(CountOf(file.Part("word/styles.xml"), "<w:b/>"), 1);
  EXPECT_THAT(file.Attributes("w:font", "w:name", "word/fontTable.xml"),
              ElementsAre("Arial", "Times New Roman"));
}

TEST(DocxFonts, EachProgramIsEmbeddedUnderANameOfItsOwn) {
  // Both fonts are called House behind their tags but hold different programs. The name alone
  // would make them one, and one of the texts would be shown with the wrong letters.
  const auto font = [](const std::string& tag, int program) {
    return "<</Type/Font/Subtype/TrueType/Encoding/WinAnsiEncoding/BaseFont/" + tag +
           "+House/FontDescriptor<</Type/FontDescriptor/Flags 32/FontFile2 " +
           std::to_string(program) + " 0 R>>>>";
  };
  const auto program = [](const std::string& family) {
    return MakeStream(ReadFileText(qvFindFont({.family = family}).file));
  };
  const auto document =
      MakeSamplePdf({{ShowText(72, 100, "One", "/X 11") + ShowText(72, 200, "Two", "/Y 11"),
                      "/Resources<</Font<</X 10 0 R/Y 11 0 R>>>>"}},
                    "",
                    {font("AAAAAA", 12), font("BBBBBB", 13), program("Liberation Sans"),
                     program("Liberation Serif")});
  // Without the setting no program is stored.
  EXPECT_THAT(DocxFile(*document).PartsBelow("word/fonts/"), IsEmpty());

  const DocxFile file(*document, {{"Standard:FontEmbeddingEnabled", "t"}});
  // The first keeps the plain name, the second gets a suffix.
  EXPECT_THAT(file.Attributes("w:rFonts", "w:ascii", "word/styles.xml"),
              ElementsAre("House", "House+zwFn00001"));
  const auto keys = file.Attributes("w:embedRegular", "w:fontKey", "word/fontTable.xml");
  ASSERT_THAT(keys, SizeIs(2));
  const std::string stored = file.Part("word/fonts/font2.odttf");
  Bytes bytes(stored.begin(), stored.end());
  // The key is a GUID in braces, and the 36 characters between them are what counts. Scrambling is
  // an exclusive or with the key, so doing it again restores the font. The second key has to fit
  // the second file.
  ASSERT_TRUE(qvObfuscateFont(bytes, keys[1].substr(1, 36)));
  const auto face = qvFontFace::FromMemory(std::make_shared<const Bytes>(bytes));
  ASSERT_TRUE(face);
  // Glyph 0 stands for a missing character. The T is the first letter of the text set in this
  // second font.
  EXPECT_NE(face->GlyphOfCharacter('T'), 0u);
}

TEST(DocxStyles, EachKindHasItsOwn) {
  using enum DocxStyleKind;
  zwDocxStylesDataBase styles(false);
  const DocxCharacterFormat serif{.face_name = "Times New Roman", .size = 12};
  // Each kind counts from 0 on its own, so the same format gets one style as a paragraph and
  // another as characters, which is the kind used when none is given.
  EXPECT_EQ(styles.FindOrAdd(serif, Paragraph)->Id(), "zwStyleparagraph0");
  EXPECT_EQ(styles.FindOrAdd(serif)->Id(), "zwStylecharacter0");
  EXPECT_EQ(styles.FindOrAdd({.face_name = "Arial"}, Paragraph)->Id(), "zwStyleparagraph1");
  // The format makes no difference to a table: both calls have to return the same style.
  EXPECT_EQ(styles.FindOrAdd({}, Table), styles.FindOrAdd(serif, Table));
  styles.FindOrAdd({}, Numbering);
  zwDocxWriter out;
  styles.Write(out);
  EXPECT_EQ(CountOf(std::string(out.GetText()), "w:default=\"1\""), 1);
  // The styles are written kind by kind and not in the order they were added: the second paragraph
  // style comes before the character style that was made earlier. Those for tables and numbering
  // end right after their opening, with no format inside.
  EXPECT_THAT(out.GetText(),
              ContainsRegex("paragraph0.*Times New Roman.*paragraph1.*Arial.*character0.*Times New "
                            "Roman.*table0\"/></w:style>.*numbering0\"/></w:style>"));
}

TEST(DocxShapes, DrawingMLHasALookAndText) {
  const TemporaryFolder folder;
  DocxPartStore parts(folder / "shape.docx");
  zwDocxWriter out;
  out.WriteDeclaration();
  out.OpenRoot(DocxElement::Document, DocxPartKind::ShapeStory);
  // The markup declares only the prefix a, so the root opened above has to declare w, wp and wps.
  out.WriteMarkup(
      R"(<w:body><w:p><w:r><w:drawing><wp:inline><wp:extent cx="3000000" cy="900000"/>)"
      R"(<wp:docPr id="1" name="box"/><a:graphic)"
      R"( xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><a:graphicData)"
      R"( uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp>)"
      R"(<wps:cNvSpPr/><wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="3000000" cy="900000"/>)"
      R"(</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></wps:spPr>)");
  // The order is fixed by the schema: the look follows the shape's properties, then comes the text
  // box, and the properties of the body are last.
  zwDocxWriteWpsStyle(out);
  out.WriteMarkup(
      "<wps:txbx><w:txbxContent><w:p><w:r><w:t>In the box</w:t></w:r></w:p>"
      "</w:txbxContent></wps:txbx>");
  zwDocxWriteWpsBodyProperties(out);
  out.WriteMarkup(
      "</wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>"
      "</w:body>");
  out.CloseElement(DocxElement::Document);
  // The package must be complete on disk before the office program opens it. The text is then read
  // back from the PDF it makes, which shows that the shape was understood and not just
  // well-formed.
  ASSERT_TRUE(parts.Close(std::move(out)));
  ConvertWithOffice(folder, "shape.docx");
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(folder / "shape.pdf") + " -").output,
              HasSubstr("In the box"));
}

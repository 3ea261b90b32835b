// Whatever a document brings along, the archive that is made of it keeps the standard that it
// claims, shows the same, and says of itself what the document said.
#include <sstream>

#include "tests/managed/sample_page.h"
#include "tests/managed/saving/written_objects.h"

namespace {

using enum IqvFileSaveOption;
using testing::AllOf;

// PDFALevel is set in the document itself and not just for this save; part 0 asks for no
// particular one. A failed save is reported by EXPECT, since ASSERT can't be used in a function
// that returns a value.
SavedFile SaveArchive(IqvDocument& document, int part) {
  document.Attribute("PDFALevel").SetValue(part);
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream, qvFileSavePDFA)) << document.SaveErrorText();
  return SavedFile(stream);
}

std::string ReadMetadata(const SavedFile& file) {
  return file.Ask("pdfinfo -meta {}");
}

// Inks in the content and in pictures, a field that readers have to draw, and keys that say nothing
// to most of them.
SamplePage MakeCommon() {
  // The rectangle, the picture and the inline picture are 40 points wide and begin at x 10, 60 and
  // 110, so their middles are at 30, 80 and 130. The field has a value but no appearance, which
  // leaves the drawing to the reader.
  return {.content =
              "/State gs 0 1 0 0 k 10 10 40 40 re f q 40 0 0 40 60 10 cm /Picture Do Q "
              "q 40 0 0 40 110 10 cm BI/W 1/H 1/BPC 8/CS/G/I true ID \x80 EI Q",
          .resources = "/ExtGState<</State<</TR/Identity>>>>/XObject<</Picture 10 0 R>>",
          .page_keys = "/Group<</S/Transparency/CS/DeviceRGB>>/Annots[11 0 R]",
          .catalog_keys =
              "/AcroForm<</Fields[11 0 R]/NeedAppearances true/XFA 12 0 R"
              "/DA(/Helv 8 Tf 0 g)>>",
          .objects = {MakeStream("803fe04ff808>",
                                 "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace"
                                 "/DeviceCMYK/BitsPerComponent 8/Interpolate true"
                                 "/Filter[/ASCIIHexDecode/LZWDecode]"),
                      "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/V(typed)/F 4"
                      "/Rect[10 60 100 80]/DA(/Helv 8 Tf 0 g)>>",
                      MakeStream("<xdp/>")}};
}

TEST(Archive, KeepsWhatItClaimsOfACommonDocument) {
  IqvDocument document = MakeCommon().Open();
  // Saved before the first archive, as the picture that the three archives are compared with.
  const SavedFile plain(document);
  for (const int part : {1, 2, 3}) {
    SCOPED_TRACE(part);
    const SavedFile archive = SaveArchive(document, part);
    EXPECT_THAT(ReadMetadata(archive), HasSubstr("pdfaid:part>" + std::to_string(part)));
    const std::string objects = ReadWrittenObjects(archive);
    // DefaultCMYK ties the bare inks of the content to a defined colour space.
    EXPECT_THAT(objects, HasSubstr("/DefaultCMYK"));
    for (const char* const forbidden :
         {"/Interpolate true", "/I true", "LZW", "/TR", "/XFA", "/NeedAppearances"})
      EXPECT_THAT(objects, Not(HasSubstr(forbidden)));
    // Part 1 of PDF/A forbids transparency while parts 2 and 3 allow it, so the group must be
    // missing exactly when the part is 1.
    EXPECT_EQ(objects.find("/Transparency") == objects.npos, part == 1);
    // With /NeedAppearances gone, a reader can't be counted on to draw the value, so the archive
    // needs an appearance for the field.
    EXPECT_THAT(archive.Texts(), ElementsAre(HasSubstr("typed")));
    const Picture before = plain.Show(Reader::Poppler), after = archive.Show(Reader::Poppler);
    // The middles of the three shapes in twips: 30, 80 and 130 points times 20. 1400 twips from
    // the top are 70 of the 100 points, which is y 30 from below.
    for (const int x : {600, 1600, 2600}) {
      for (const int shift : {0, 8, 16}) {
        // The shift binds tighter than the &, so one channel of 8 bits is cut out at a time.
        // Colours that go through a profile may differ a little, hence the margin of 12.
        EXPECT_NEAR(before.ColorAt(x, 1400) >> shift & 0xFF, after.ColorAt(x, 1400) >> shift & 0xFF,
                    12)
            << x;
      }
    }
  }
  // The document has what it had.
  IqvMemoryStream stream;
  // The missing /AP shows that the appearance made for the archives wasn't left behind in the
  // document.
  ASSERT_TRUE(document.Save(stream, qvFileSaveView));
  EXPECT_THAT(ReadWrittenObjects(SavedFile(stream)),
              AllOf(HasSubstr("/Interpolate true"), HasSubstr("/XFA"), Not(HasSubstr("/AP"))));
}

// A note that isn't printed, a mask without half-tones, a tab in a font that the machine lacks; and
// an icon for scripts that would cost the claim.
TEST(Archive, ShowsWhatTheScreenShows) {
  // The samples of the mask are ff and 00, so the left half of the picture shows and the right
  // half doesn't, which needs no blending. The square lacks the print flag. The font has no
  // program and gives its one width, 900, to code 9, the tab. The icon, object 14, is reached
  // through the names alone and asks for half opacity.
  IqvDocument document =
      SamplePage{
          .content = "q 80 0 0 40 10 10 cm /Picture Do Q BT /Other 40 Tf 10 60 Td (a\\tb) Tj ET",
          .resources = "/XObject<</Picture 10 0 R>>",
          .page_keys = "/Annots[12 0 R]",
          .catalog_keys = "/Names<</AP<</Names[(icon)14 0 R]>>>>",
          .objects = {MakeStream(
                          "f80>",
                          "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace"
                          "/DeviceGray/BitsPerComponent 8/Filter/ASCIIHexDecode/SMask 11 0 R"),
                      MakeStream("ff00>",
                                 "/Type/XObject/Subtype/Image/Width 2/Height 1/ColorSpace"
                                 "/DeviceGray/BitsPerComponent 8/Filter/ASCIIHexDecode"),
                      "<</Type/Annot/Subtype/Square/Rect[120 10 190 50]/AP<</N 13 0 R>>>>",
                      SampleForm("1 0 0 rg 0 0 200 100 re f"),
                      SampleForm("/State gs 0 0 9 9 re f",
                                 "/Resources<</ExtGState<</State<</ca 0.5>>>>>>")},
          .fonts =
              "/Other<</Type/Font/Subtype/TrueType/BaseFont/Helvetica/Encoding/WinAnsiEncoding"
              "/FirstChar 9/LastChar 9/Widths[900]>>"}
          .Open();
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  for (const int part : {1, 2}) {
    SCOPED_TRACE(part);
    const SavedFile archive = SaveArchive(document, part);
    EXPECT_THAT(ReadMetadata(archive), HasSubstr("pdfaid:part>" + std::to_string(part)));
    EXPECT_LT(MeanDifference(before, archive.Show(Reader::Poppler)), 1);
    // Skips the two heading lines and takes the column that tells whether a font is embedded. It
    // is counted from the end, where sub, uni and the two numbers of the object follow it, because
    // the type may contain spaces.
    EXPECT_THAT(archive.Ask("pdffonts {} | awk 'NR > 2 {print $(NF-4)}'"), Not(HasSubstr("no")));
  }
}

TEST(Archive, OfAnInvoiceIsStillOne) {
  // The extension schema declares just DocumentType, and PDF/A wants such a declaration for
  // properties outside its predefined schemas. own:secret and fx:Other have none, and both hold
  // the word "undeclared", so one search shows whether either was kept.
  const std::string packet = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:fx="urn:invoice#" xmlns:own="urn:own#" xmlns:xmp="http://ns.adobe.com/xap/1.0/"
 xmlns:dc="http://purl.org/dc/elements/1.1/" fx:DocumentType="INVOICE" own:secret="undeclared"
 xmp:CreateDate="2020-06-20T09:25:07+02:00"><fx:Other>undeclared</fx:Other>
<dc:title><rdf:Alt><rdf:li xml:lang="x-default">Old</rdf:li></rdf:Alt></dc:title>
<dc:rights><rdf:Alt><rdf:li xml:lang="x-default">All &amp; more</rdf:li></rdf:Alt></dc:rights></rdf:Description>
<rdf:Description rdf:about="" xmlns:e="http://www.aiim.org/pdfa/ns/extension/"
 xmlns:s="http://www.aiim.org/pdfa/ns/schema#" xmlns:p="http://www.aiim.org/pdfa/ns/property#"><e:schemas><rdf:Bag>
<rdf:li rdf:parseType="Resource"><s:namespaceURI>urn:invoice#</s:namespaceURI><s:property><rdf:Seq>
<rdf:li rdf:parseType="Resource"><p:name>DocumentType</p:name></rdf:li></rdf:Seq></s:property></rdf:li>
</rdf:Bag></e:schemas></rdf:Description></rdf:RDF></x:xmpmeta>)";
  IqvDocument document = SamplePage{.catalog_keys = "/Metadata 10 0 R",
                                    .objects = {MakeStream(packet, "/Type/Metadata/Subtype/XML")}}
                             .Open();
  // Has to replace the title in the packet, "Old", while the rights beside it are kept.
  document.Attribute("Title").SetValue("New");
  const SavedFile archive = SaveArchive(document, 3);
  const std::string saved = archive.Ask("pdfinfo -meta {} | xmllint --format -");
  EXPECT_THAT(saved, AllOf(HasSubstr("fx:DocumentType"), HasSubstr(">DocumentType</p:name>"),
                           HasSubstr("2020-06-20"), HasSubstr("All &amp; more"), HasSubstr("New"),
                           HasSubstr("pdfaid:part>3")));
  EXPECT_THAT(saved, AllOf(Not(HasSubstr("undeclared")), Not(HasSubstr("Old"))));
  // The source has no information dictionary, and the date of its metadata must not turn up in
  // one.
  EXPECT_THAT(archive.Ask("pdfinfo {}"), Not(HasSubstr("CreationDate")));
  // Strict readers know only the namespaces that a description declares for all that it holds.
  EXPECT_THAT(ReadMetadata(archive), AllOf(HasSubstr("<fx:DocumentType>"), HasSubstr("<e:schemas>"),
                                           HasSubstr("<dc:rights>")));

  // Nobody asks for another part, and a password ends the claim.
  IqvDocument again;
  ASSERT_TRUE(again.Open(archive.Path()) && again.Encrypt256("owner", ""));
  EXPECT_THAT(ReadMetadata(SavedFile(again)), Not(HasSubstr("pdfaid:part>")));
  // Part 0 leaves the choice to the document, which still knows part 3 from the file it was opened
  // from, although the save before this one dropped the claim.
  EXPECT_THAT(ReadMetadata(SaveArchive(again, 0)), HasSubstr("pdfaid:part>3"));
}

// A file of which nothing is known, a layer that no list shows, and a page that only a field leads
// to.
TEST(Archive, TellsWhatItsDocumentLeftOpen) {
  // Object 12 is a page outside the page tree, reached by the /P of field 11, and both carry the
  // script of object 16. The attachment b.x is a dictionary written straight into the list, while
  // a.x hangs on an icon. Neither has a /UF or a relationship.
  IqvDocument document =
      SamplePage{
          .page_keys = "/Annots[10 0 R]",
          .catalog_keys =
              "/OCProperties<</OCGs[15 0 R]/D<</Order[]>>>>/AcroForm<</Fields[11 0 R]>>"
              "/Names<</EmbeddedFiles<</Names[(b)<</Type/Filespec/F(b.x)/EF<</F 14 0 R>>>>]>>>>",
          .objects = {"<</Type/Annot/Subtype/FileAttachment/Rect[0 0 9 9]/FS 13 0 R/F 4>>",
                      "<</FT/Tx/T(a)/Subtype/Widget/Rect[0 0 9 9]/P 12 0 R/AA<</F 16 0 R>>>>",
                      "<</Type/Page/MediaBox[0 0 99 99]/Annots[11 0 R]/AA<</O 16 0 R>>>>",
                      "<</Type/Filespec/F(a.x)/EF<</F 14 0 R>>>>", MakeStream("text"),
                      "<</Type/OCG/Name(layer)>>", "<</S/JavaScript/JS(1)>>"}}
          .Open();
  // What was left open is filled in: "Unspecified" for the relationship, octet-stream for the
  // type, /UF from /F, and the layer in the empty /Order. /AcroForm is a key of the catalog, so
  // the first pattern looks at the catalog's own /AF.
  const std::string objects = ReadWrittenObjects(SaveArchive(document, 3));
  EXPECT_THAT(objects, AllOf(HasSubstr("/AFRelationship /Unspecified"), HasSubstr("/ModDate"),
                             HasSubstr("/UF (a.x)"), HasSubstr("octet-stream"),
                             testing::ContainsRegex("/AF .\n +[0-9]+ 0 R\n  /AcroForm"),
                             testing::ContainsRegex("/Order \\[\n +[0-9]+ 0 R"),
                             Not(HasSubstr("/JavaScript"))));
}

TEST(Archive, SatisfiesStrictValidators) {
  // Flag 65536 is bit 17, which makes the field a push button. Its widget gives /N as a plain
  // stream, and the information dictionary has an empty title and a date without a time zone.
  std::string bytes =
      SamplePage{
          .page_keys = "/Annots[10 0 R]",
          .catalog_keys = "/AcroForm<</Fields[11 0 R]>>",
          .objects = {"<</Subtype/Widget/Parent 11 0 R/Rect[10 10 90 50]/F 4/AP<</N 12 0 R>>>>",
                      "<</FT/Btn/Ff 65536/T(press)/Kids[10 0 R]>>",
                      SampleForm("1 0 0 rg 0 0 200 100 re f"),
                      "<</Title()/Author(Ada)/CreationDate(D:20200620092507)>>"}}
          .Bytes();
  // The last /Root is the one in the trailer, behind the objects, so the key goes in without
  // moving any of them.
  bytes.insert(bytes.rfind("/Root"), "/Info 13 0 R");
  IqvDocument document = OpenBytes(bytes);
  const SavedFile archive = SaveArchive(document, 1);
  const std::string objects = ReadWrittenObjects(archive);
  // The empty title is dropped, and the plain stream becomes the state /On in a dictionary of
  // appearances.
  EXPECT_THAT(objects, AllOf(Not(HasSubstr("/Title")), HasSubstr("(Ada)"),
                             testing::ContainsRegex("/N <<\n +/On [0-9]+ 0 R")));
  // The "<" right after the seconds shows that no time zone was made up.
  EXPECT_THAT(ReadMetadata(archive), HasSubstr("CreateDate>2020-06-20T09:25:07<"));
  // 50 points from the left and 30 from below, inside the rectangle of the button. Both readers
  // have to find the stream in its new place.
  for (const Reader reader : {Reader::Poppler, Reader::Mu})
    EXPECT_EQ(archive.Show(reader).ColorAt(1000, 1400), IqvColor(255, 0, 0));
}

// Who reads strictly compares the widths, goes backwards, and knows no inks behind others.
TEST(Archive, AgreesWithItself) {
  const std::string program =
      ReadFileText("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf");
  // The document says 900 for "A" where the program itself has 667, so the two have to be made to
  // agree without changing the looks. The spot colour has bare inks behind it. The outline lacks
  // /Last, /Prev and /Count, and one entry leads to object 99, which doesn't exist.
  IqvDocument document =
      SamplePage{.content = "/Spot cs 1 scn 150 10 40 40 re f BT /Own 40 Tf 10 20 Td (AAA) Tj ET",
                 .resources =
                     "/ColorSpace<</Spot[/Separation/Gold/DeviceCMYK<</FunctionType 2/N 1"
                     "/Domain[0 1]/C0[0 0 0 0]/C1[0 0 1 0]>>]>>",
                 .catalog_keys = "/Outlines 12 0 R",
                 .objects = {"<</Type/FontDescriptor/FontName/Own/Flags 32/FontFile2 11 0 R>>",
                             MakeStream(program), "<</First 13 0 R>>",
                             "<</Title(One)/Next 14 0 R/Dest[99 0 R/Fit]/First 15 0 R>>",
                             "<</Title(Two)>>", "<</Title(Below)>>"},
                 .fonts =
                     "/Own<</Type/Font/Subtype/TrueType/BaseFont/Own/FontDescriptor 10 0 R"
                     "/Encoding/WinAnsiEncoding/FirstChar 65/LastChar 65/Widths[900]>>"}
          .Open();
  const SavedFile plain(document), archive = SaveArchive(document, 1);
  EXPECT_LT(MeanDifference(plain.Show(Reader::Poppler), archive.Show(Reader::Poppler)), 1);
  EXPECT_THAT(archive.Texts(), ElementsAre("AAA"));
  // A plus sign follows the tag of a subset, so the font was written anew under its old name.
  EXPECT_THAT(archive.Ask("pdffonts {}"), HasSubstr("+Own"));
  const std::string objects = ReadWrittenObjects(archive);
  // The reference after Gold stands where DeviceCMYK was named. A /Count of -1 means a closed
  // entry with one child, here "Below" under "One".
  EXPECT_THAT(objects,
              AllOf(testing::ContainsRegex("/Separation\n +/Gold\n +[0-9]+ 0 R"),
                    testing::ContainsRegex("/Count -1"), HasSubstr("/Prev"), HasSubstr("/Last")));
}

// Others may know what a map means that says nothing to us, and show its letters. Each code has the
// width of the program's box then, which says nothing.
TEST(Archive, KeepsAFontThatItMayHaveMisread) {
  const std::string program =
      ReadFileText("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf");
  // The encoding is a stream without a usable mapping, so nothing tells which CID the code 0024
  // stands for. CID 0 is 365 wide and the others are 667. /ToUnicode still gives the letter, "A".
  IqvDocument document =
      SamplePage{.content = "BT /Own 40 Tf 10 20 Td <0024> Tj ET",
                 .objects = {"<</Type/FontDescriptor/FontName/Own/Flags 4/FontFile2 11 0 R>>",
                             MakeStream(program), MakeStream("beginriddle <0024> endriddle"),
                             MakeStream("1 begincodespacerange <0000> <ffff> endcodespacerange "
                                        "1 beginbfchar <0024> <0041> endbfchar")},
                 .fonts =
                     "/Own<</Type/Font/Subtype/Type0/BaseFont/Own/Encoding 12 0 R/ToUnicode 13 0 R"
                     "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Own"
                     "/FontDescriptor 10 0 R/DW 667/W[0[365]]>>]>>"}
          .Open();
  const SavedFile archive = SaveArchive(document, 2);
  // Without the tag of a subset the font is the one that came in. The archive is still written,
  // but it makes no claim, and the log names the font.
  EXPECT_THAT(archive.Ask("pdffonts {}"), Not(HasSubstr("+Own")));
  EXPECT_THAT(ReadMetadata(archive), Not(HasSubstr("pdfaid:part>")));
  EXPECT_THAT(document.Attribute("Log").Value().ToString(),
              AllOf(HasSubstr("doesn't claim"), HasSubstr("Own")));
}

// Words over scans are often set in a font without glyphs. The program here has none for the code
// 1, which says "A", and shows a box 602 wide.
TEST(Archive, ShowsNoGlyphWhereTheWidthSaysThatNoneIsMeant) {
  const std::string program = ReadFileText("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf");
  for (const std::string width : {"602", "365"}) {
    // The same code goes through a simple font and through a composite one. The map of the latter
    // has two bytes for each CID, so its four zero bytes send CIDs 0 and 1 to glyph 0, the box.
    for (const std::string& font :
         {"TrueType/FontDescriptor 10 0 R/FirstChar 1/Widths[" + width + "]",
          "Type0/Encoding 13 0 R/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Own"
          "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
          "/FontDescriptor 10 0 R/CIDToGIDMap 14 0 R/DW " +
              width + ">>]"}) {
      SCOPED_TRACE(font);
      // Object 12 turns code 1 into "A" for whoever reads the text, and object 13 turns it into
      // CID 1 for the composite font. The zero bytes of object 14 are given by their count, since
      // a literal would end at the first of them.
      IqvDocument document =
          SamplePage{
              .content = "BT /Own 40 Tf 10 20 Td (\1\1) Tj ET",
              .objects = {"<</Type/FontDescriptor/FontName/Own/Flags 4/FontFile2 11 0 R>>",
                          MakeStream(program),
                          MakeStream("1 begincodespacerange <00> <ff> endcodespacerange "
                                     "1 beginbfchar <01> <0041> endbfchar"),
                          MakeStream("1 begincodespacerange <00> <ff> endcodespacerange "
                                     "1 begincidchar <01> 1 endcidchar"),
                          MakeStream(std::string(4, '\0'))},
              .fonts = "/Own<</Type/Font/BaseFont/Own/ToUnicode 12 0 R/Subtype/" + font + ">>"}
              .Open();
      const SavedFile plain(document), archive = SaveArchive(document, 2);
      // The claim stands for 602, the width of the box itself, and is given up for 365. The words
      // and the looks have to stay the same either way.
      EXPECT_EQ(ReadMetadata(archive).find("pdfaid:part>2") != std::string::npos, width == "602");
      EXPECT_THAT(archive.Texts(), ElementsAre("AA"));
      EXPECT_LT(MeanDifference(plain.Show(Reader::Poppler), archive.Show(Reader::Poppler)), 1);
    }
  }
}

TEST(Archive, KeepsTheInksThatItsColoursAreMadeFor) {
  // Only the head of the profile counts for that.
  std::string profile(128, '\0');
  profile.replace(8, 1, "\x02").replace(12, 8, "prtrCMYK").replace(36, 4, "acsp");
  IqvDocument document = SamplePage{
      .content = "0 1 0 0 k 10 10 40 40 re f 1 0 0 rg 60 10 40 40 re f",
      .catalog_keys =
          "/OutputIntents[<</S/GTS_PDFX/OutputConditionIdentifier(Press)"
          "/DestOutputProfile 10 0 R>>]",
      .objects = {MakeStream(
          profile, "/N 4")}}.Open();
  const std::string objects = ReadWrittenObjects(SaveArchive(document, 2));
  // The inks already belong to the profile of the press and need no default, while the red given
  // in RGB does. The name of the press has to be kept beside the intent for PDF/A.
  EXPECT_THAT(objects, AllOf(HasSubstr("(Press)"), HasSubstr("/GTS_PDFA1"),
                             HasSubstr("/DefaultRGB"), Not(HasSubstr("/DefaultCMYK"))));
}

// The page, a group on it, and a mask that ends in the middle.
TEST(Archive, ShowsWhatIsBlendedInInks) {
  const std::string group = "/Group<</S/Transparency/I true/CS/DeviceCMYK>>";
  // Yellow covers x 150 to 200, a quarter of the page. Cyan is painted over the whole page, but
  // the mask is white up to x 100 and black beyond, which leaves the left half.
  IqvDocument document = SamplePage{.content = "/Form Do /Masked gs 1 0 0 0 k 0 0 200 100 re f",
                                    .resources =
                                        "/XObject<</Form 10 0 R>>"
                                        "/ExtGState<</Masked<</SMask<</S/Luminosity/G 11 0 R>>>>>>",
                                    .page_keys = group,
                                    .objects = {SampleForm("0 0 1 0 k 150 0 50 100 re f", group),
                                                SampleForm("1 g 0 0 100 100 re f", group)}}
                             .Open();
  const SavedFile archive = SaveArchive(document, 2);
  // The coverage is printed in the order cyan, magenta, yellow and black, so magenta is read just
  // to get to yellow. Half a page and a quarter give 0.5 and 0.25, and the limits lie a little
  // below.
  double cyan = 0, magenta = 0, yellow = 0;
  std::istringstream(archive.Ask("gs -q -sDEVICE=inkcov -o - {}")) >> cyan >> magenta >> yellow;
  EXPECT_GT(cyan, 0.49);
  EXPECT_GT(yellow, 0.24);
  const Picture shown = archive.Show(Reader::Poppler);
  // 1000 twips are 50 points, in the cyan half. 2500 are 125 points, between the end of the mask
  // and the yellow, where the page has to stay white.
  EXPECT_NE(shown.ColorAt(1000, 1000), 0xFFFFFFu);
  EXPECT_EQ(shown.ColorAt(2500, 1000), 0xFFFFFFu);
}

TEST(FileWithoutLayers, LacksWhatTheyHideByBeingOn) {
  // /AllOff shows the first text while the layers it names are off. Layer 10 is on, so the text is
  // hidden.
  IqvDocument document =
      SamplePage{.content = "/OC /Other BDC " + SampleText(10, 50, "(hidden) Tj") + " EMC " +
                            SampleText(10, 20, "(shown) Tj"),
                 .resources = "/Properties<</Other 11 0 R>>",
                 .catalog_keys = "/OCProperties<</OCGs[10 0 R]/D<</ON[10 0 R]>>>>",
                 .objects = {"<</Type/OCG/Name(Deutsch)>>", "<</Type/OCMD/OCGs[10 0 R]/P/AllOff>>"}}
          .Open();
  // PDF 1.4 knows no layers, which came with 1.5, so hidden text would appear there if it were
  // written. It has to be left out, and the log tells of it.
  for (const auto option : {qvFileSavePDFA, qvFileSavePDF14}) {
    IqvMemoryStream stream;
    ASSERT_TRUE(document.Save(stream, option));
    EXPECT_THAT(SavedFile(stream).Texts(), ElementsAre("shown"));
    EXPECT_THAT(document.Attribute("Log").Value().ToString(), HasSubstr("the layers hide"));
  }
}

TEST(SavedFileOfADamagedOne, TellsWhatIsSaidInPlaceOfANumber) {
  // Object 10 is a number where /Info needs a dictionary, so the new title has nothing to go into
  // until one is made.
  std::string bytes = SamplePage{.objects = {"5"}}.Bytes();
  bytes.insert(bytes.rfind("/Root"), "/Info 10 0 R");
  IqvDocument document = OpenBytes(bytes);
  document.Attribute("Title").SetValue("New");
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo {}"), HasSubstr("New"));
  EXPECT_THAT(ReadMetadata(SaveArchive(document, 1)), HasSubstr("New"));
}

TEST(SavedFileOfADamagedOne, HasAVersionAndTheKeysOfThePageTree) {
  // Object 2 is the root of the page tree and, through /MarkInfo, the mark information as well, so
  // a key that is foreign to page trees has to survive in it.
  std::string bytes = SamplePage{.catalog_keys = "/MarkInfo 2 0 R"}.Bytes();
  ASSERT_THAT(bytes, HasSubstr("/Type/Pages"));
  // 11 and 7 are the lengths of the texts that are replaced. The second replacement takes the dot
  // out of the version. Both shift the bytes behind them, so offsets counted before no longer fit.
  bytes.replace(bytes.find("/Type/Pages"), 11, "/Marked true/Type/Pages");
  bytes.replace(bytes.find("%PDF-1."), 7, "%PDF-1");
  IqvDocument document = OpenBytes(bytes);
  const SavedFile saved(document);
  EXPECT_THAT(saved.Ask("head -c 8 {}"), testing::MatchesRegex("%PDF-1\\.[0-9]"));
  EXPECT_THAT(saved.Ask("pdfinfo {}"), HasSubstr("Tagged:          yes"));
}

// The option of a save counts for later ones, too.
TEST(Archive, GivesWayToAPassword) {
  // The archive's option is still in force at the plain Save below, but PDF/A forbids encryption.
  // A password has to win, whichever way it was set.
  for (const bool by_attribute : {true, false}) {
    IqvDocument document = SamplePage{}.Open();
    SaveArchive(document, 2);
    if (by_attribute)
      document.Attribute("OwnerPassword").SetValue("secret");
    else
      EXPECT_TRUE(document.Encrypt256("secret", ""));
    IqvMemoryStream stream;
    ASSERT_TRUE(document.Save(stream));
    EXPECT_THAT(SavedFile(stream).Ask("pdfinfo {}"), HasSubstr("Encrypted:       yes"));
  }
}

}  // namespace

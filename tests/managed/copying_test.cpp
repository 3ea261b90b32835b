// Objects copied to other places: they look and say there what they did.
#include "tests/managed/sample_page.h"

namespace {

// A document with copies of all objects of that page, on a page of the same size.
IqvDocument CopyAll(IqvDocument& source) {
  IqvDocument copy = SamplePage{}.Open();
  for (const IqvObject& object : source.GetPage(1).Objects())
    EXPECT_TRUE(copy.CreateObjectCopy(object, "", 1));
  return copy;
}

TEST(Copying, KeepsPatternsPicturesOfButtonsAndWhatGlyphsStandFor) {
  IqvDocument source =
      SamplePage{
          .content = "/Pattern cs /Tiles scn " + SampleText(10, 60, "(tiles) Tj") +
                     " 0 g /Span <</ActualText (-239)>> BDC " + SampleText(10, 30, "(239) Tj") +
                     " EMC",
          .resources = "/Pattern<</Tiles 12 0 R>>",
          .page_keys = "/Annots[10 0 R]",
          .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
          .objects = {"<</Subtype/Widget/FT/Btn/Ff 65536/T(go)/F 4/Rect[100 10 150 60]"
                      "/AP<</N 11 0 R>>>>",
                      MakeStream("1 0 0 rg 10 10 30 30 re f",
                                 "/Type/XObject/Subtype/Form/BBox[0 0 50 50]"),
                      MakeStream("0 0 1 rg 0 0 2 4 re f",
                                 "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 4 4]/XStep 4"
                                 "/YStep 4/Resources<<>>")}}
          .Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
  const SavedFile saved(copy);
  EXPECT_THAT(saved.Texts(), ElementsAre("tiles -239"));
  EXPECT_EQ(saved.Show(Reader::Poppler).ColorAt(125 * 20, 65 * 20), 0xFF);
}

TEST(Copying, BlendsNoObjectWithWhitePaper) {
  IqvDocument source = SamplePage{.content = "/Blend gs 0.9 0.4 0.3 rg 20 20 60 40 re f",
                                  .resources = "/ExtGState<</Blend<</BM/Difference>>>>"}
                           .Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
}

TEST(Copying, KeepsColoursAndDashesInACopyOfACopy) {
  IqvDocument source =
      SamplePage{.content = "/Spot CS 1 SCN 10 w [30 10] 15 d 20 50 m 180 50 l S",
                 .resources =
                     "/ColorSpace<</Spot[/Separation/Gold/DeviceRGB<</FunctionType 2"
                     "/Domain[0 1]/C0[1 1 1]/C1[0.8 0.6 0.1]/N 1>>]>>"}
          .Open();
  IqvDocument copy = CopyAll(source);
  IqvDocument again = CopyAll(copy);
  EXPECT_TRUE(PngOf(again) == PngOf(source));
  EXPECT_THAT(SavedFile(again).Ask("qpdf --qdf --object-streams=disable {} -"), HasSubstr("/Gold"));
}

// A figure whose edge is painted with a pattern is a group.
TEST(Copying, KeepsLooksInADocumentThatIsAppended) {
  IqvDocument source =
      SamplePage{.content = "/Pattern CS /Tiles SCN 10 w 1 0 0 rg 20 20 60 40 re B",
                 .resources = "/Pattern<</Tiles 10 0 R>>",
                 .objects = {MakeStream("0 0 1 rg 0 0 2 4 re f",
                                        "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 4 4]"
                                        "/XStep 4/YStep 4/Resources<<>>")}}
          .Open();
  IqvDocument joined;
  joined.InitBlank();
  IqvDocument copy = CopyAll(source);
  SavedFile{copy};
  ASSERT_TRUE(joined.Append(copy));
  EXPECT_TRUE(PngOf(joined, 2) == PngOf(source));
}

// Rows of dots are often marked with a word that says nothing.
TEST(Copying, ReadsGlyphsWhoseWordsSayNothing) {
  IqvDocument source = SamplePage{.content = "/Span <</ActualText <FEFFFFFDFFFD>>> BDC " +
                                             SampleText(10, 60, "(..) Tj") + " EMC"}
                           .Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_THAT(SavedFile(copy).Texts(), ElementsAre(".."));
}

// A picture names its layer itself, and so may a form.
TEST(Copying, PicturesLeaveTheirLayerInTheFileToo) {
  IqvDocument document =
      SamplePage{.content = "60 0 0 60 20 20 cm /Picture Do",
                 .resources = "/XObject<</Picture 10 0 R>>",
                 .catalog_keys = "/OCProperties<</OCGs[11 0 R]/D<</OFF[11 0 R]>>>>",
                 .objects = {MakeStream("0",
                                        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                        "/ColorSpace/DeviceGray/OC 11 0 R"),
                             "<</Type/OCG/Name(off)>>"}}
          .Open();
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(50 * 20, 50 * 20), 0xFFFFFF);
  ASSERT_TRUE(document.GetPage(1).Objects()[0].Attribute("LayerID").SetValue(""));
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(50 * 20, 50 * 20), 0x303030);
}

}  // namespace

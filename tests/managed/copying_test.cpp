// Objects copied to other places: they look and say there what they did.
#include "tests/managed/sample_page.h"

namespace {

// A document with copies of all objects of that page, on a page of the same size.
IqvDocument CopyAll(IqvDocument& source) {
  // Copies go one by one in the order in which the page lists its objects. One that fails is
  // reported, and the others are still copied.
  IqvDocument copy = SamplePage{}.Open();
  for (const IqvObject& object : source.GetPage(1).Objects())
    EXPECT_TRUE(copy.CreateObjectCopy(object, "", 1));
  return copy;
}

TEST(Copying, KeepsPatternsPicturesOfButtonsAndWhatGlyphsStandFor) {
  // The picture of the button is red from 10 to 40 within its 50 points, the pattern is blue in
  // one half of each tile, and the glyphs 239 are marked as standing for -239.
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
  // The words that the glyphs stand for have to be read, not the glyphs themselves.
  EXPECT_THAT(saved.Texts(), ElementsAre("tiles -239"));
  // The point lies 25 points into the button both ways, thus in the red square. Red is the lowest
  // byte of a colour.
  EXPECT_EQ(saved.Show(Reader::Poppler).ColorAt(125 * 20, 65 * 20), 0xFF);
}

TEST(Copying, KeepsWhatOnlyPicturesOfFieldsShow) {
  // The check box has pictures for two states but no key that says which one holds. Both are the
  // same red square, so either choice will do. The text field has no value; "surname" stands in
  // its picture alone.
  IqvDocument source =
      SamplePage{
          .page_keys = "/Annots[10 0 R 11 0 R]",
          .catalog_keys = "/AcroForm<</Fields[10 0 R 11 0 R]>>",
          .objects = {"<</Subtype/Widget/FT/Btn/F 4/T(box)/Rect[10 10 50 50]"
                      "/AP<</N<</Ja 12 0 R/Off 12 0 R>>>>>>",
                      "<</Subtype/Widget/FT/Tx/F 4/T(hint)/Rect[60 10 160 50]/AP<</N 13 0 R>>>>",
                      MakeStream("1 0 0 rg 0 0 40 40 re f",
                                 "/Type/XObject/Subtype/Form/BBox[0 0 40 40]"),
                      MakeStream("/Tx BMC BT /F 12 Tf 2 5 Td (surname) Tj ET EMC",
                                 "/Type/XObject/Subtype/Form/BBox[0 0 100 40]/Resources<</Font"
                                 "<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>")}}
          .Open();
  IqvDocument copy = CopyAll(source);
  const SavedFile saved(copy);
  EXPECT_EQ(saved.Show(Reader::Mu).ColorAt(30 * 20, 70 * 20), 0xFF) << "the state has to be named";
  EXPECT_THAT(saved.Texts(), ElementsAre("surname"));
}

// Its keys name a red frame, which its picture doesn't have.
TEST(Copying, DrawsNoFieldAnewThatStaysAsItIs) {
  // Drawing the field by its keys would give it a red frame 4 points wide, from about 10 to 14.
  // Its own picture has nothing there, only a blue bar from 40 to 60.
  IqvDocument source =
      SamplePage{.page_keys = "/Annots[10 0 R]",
                 .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
                 .objects = {"<</Subtype/Widget/FT/Tx/F 4/T(name)/V(Ann)/Rect[10.03 10.01 90.07 "
                             "40.02]/MK<</BC[1 0 0]>>/BS<</W 4>>/AP<</N 11 0 R>>>>",
                             MakeStream("/Tx BMC 0 0 1 rg 30 10 20 10 re f EMC",
                                        "/Type/XObject/Subtype/Form/BBox[0 0 80.04 30.01]")}}
          .Open();
  IqvDocument other = CopyAll(source);
  const IqvObject beside = source.CreateObjectCopy(source.ObjectByName("name"), "", 1);
  // The new place is 80 by 30 points and the former one 80.04 by 30.01. So small a difference must
  // not count as another size for which the field would be drawn anew.
  beside.SetCoordinates({2200, 1200, 3800, 1800});
  for (IqvDocument* const document : {&source, &other}) {
    const auto page = SavedFile(*document).Show(Reader::Poppler);
    // At 12 the frame would be, at 50 the blue bar is. The copy beside it is checked 100 points
    // further right, at 112 and 150.
    EXPECT_EQ(page.ColorAt(12 * 20, 75 * 20), IqvColor(255, 255, 255));
    EXPECT_EQ(page.ColorAt(50 * 20, 75 * 20), IqvColor(0, 0, 255));
  }
  const auto page = SavedFile(source).Show(Reader::Poppler);
  EXPECT_EQ(page.ColorAt(112 * 20, 75 * 20), IqvColor(255, 255, 255));
  EXPECT_EQ(page.ColorAt(150 * 20, 75 * 20), IqvColor(0, 0, 255));
}

TEST(Copying, KeepsThePicturesOfEachStateOfACheckBox) {
  const auto square = [](const char* color) {
    return MakeStream(color + std::string(" rg 0 0 40 40 re f"),
                      "/Type/XObject/Subtype/Form/BBox[0 0 40 40]");
  };
  // The value and the state of the picture are set alike, as a box would otherwise say one thing
  // and show another.
  const auto box = [](const char* name, int left, const char* state) {
    return "<</Subtype/Widget/FT/Btn/F 4/T(" + std::string(name) + ")/V/" + state + "/AS/" + state +
           "/Rect[" + std::to_string(left) + " 10 " + std::to_string(left + 40) +
           " 50]/AP<</N<</Ja 12 0 R/Off 13 0 R>>>>>>";
  };
  IqvDocument source = SamplePage{
      .page_keys = "/Annots[10 0 R 11 0 R]",
      .catalog_keys = "/AcroForm<</Fields[10 0 R 11 0 R]>>",
      .objects = {
          box("on", 10, "Ja"), box("off", 60, "Off"), square("1 0 0"),
          square("0 0 1")}}.Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
  // Switching both boxes shows the picture that each didn't show before. A copy that had brought
  // along just the current one would fail here.
  for (IqvDocument* const document : {&source, &copy}) {
    EXPECT_TRUE(document->ObjectByName("on").Attribute("Value").SetValue("Off"));
    EXPECT_TRUE(document->ObjectByName("off").Attribute("Value").SetValue("Ja"));
  }
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
  const SavedFile saved(copy);
  // "on" is off now and thus blue, "off" is on and thus red.
  EXPECT_EQ(saved.Show(Reader::Mu).ColorAt(30 * 20, 65 * 20), IqvColor(0, 0, 255));
  EXPECT_EQ(saved.Show(Reader::Mu).ColorAt(80 * 20, 65 * 20), IqvColor(255, 0, 0));
}

// The first copy makes it a field with two places, which lies on no page itself.
TEST(Copying, TakesAFieldByItsNameAsOftenAsOneLikes) {
  IqvDocument source = SamplePage{}.Open();
  source.GetPage(1).CreateObject(qvObjectTypeField, "name");
  IqvDocument other = SamplePage{}.Open();
  // Each document comes twice: first the field is copied within its own document, then into
  // another that doesn't know it yet.
  for (IqvDocument* const document : {&source, &source, &other, &other}) {
    // The field is looked up by name each time, so the later rounds meet it as the first copy has
    // left it.
    const IqvObject copy = document->CreateObjectCopy(source.ObjectByName("name"), "", 1);
    EXPECT_EQ(copy.PageNumber(), 1);
  }
  // The original and two copies here, two copies there.
  EXPECT_EQ(source.GetPage(1).ObjectCount(), 3);
  EXPECT_EQ(other.GetPage(1).ObjectCount(), 2);
}

// The first and the third button share the value "card", so the value alone doesn't tell which of
// them is on. Copying one button after the other must leave the picture as it was.
TEST(Copying, SwitchesNoOtherButtonOfAGroupOn) {
  IqvDocument source = SamplePage{}.Open();
  std::vector<IqvObject> buttons;
  for (const char* const value : {"card", "cash", "card"}) {
    // The buttons are 400 wide and start at 200, 800 and 1400, so they don't touch.
    const int left = 200 + static_cast<int>(buttons.size()) * 600;
    buttons.push_back(source.GetPage(1).CreateObject(IqvObjectType::qvObjectTypeCheckBox));
    buttons.back().SetCoordinates({left, 200, left + 400, 600});
    EXPECT_TRUE(buttons.back().Attribute("ButtonType").SetValue(2));
    EXPECT_TRUE(buttons.back().Attribute("FieldName").SetValue("pay"));
    EXPECT_TRUE(buttons.back().Attribute("ExportValues").SetValue(value));
  }
  EXPECT_TRUE(buttons[0].Attribute("Value").SetValue("card"));
  IqvDocument copy = CopyAll(source);
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
}

TEST(Copying, TurnsNothingOnAPageThatIsTurned) {
  // The form is red in its lower left quarter only, so that a wrong turn shows. Stamp and button
  // use it as their picture and the last button as its icon, while the free text has no picture
  // and has to be drawn. The second page, with just a blank as content, takes copies.
  IqvDocument source =
      SamplePage{.page_keys = "/Rotate 180/Annots[10 0 R 12 0 R 13 0 R 14 0 R]",
                 .catalog_keys = "/AcroForm<</Fields[12 0 R 14 0 R]>>",
                 .objects = {"<</Subtype/Stamp/F 4/Rect[20 20 80 50]/AP<</N 11 0 R>>>>",
                             MakeStream("1 0 0 rg 0 0 30 15 re f",
                                        "/Type/XObject/Subtype/Form/BBox[0 0 60 30]"),
                             "<</Subtype/Widget/FT/Btn/Ff 65536/T(go)/F 4/Rect[20 60 80 90]"
                             "/AP<</N 11 0 R>>>>",
                             "<</Subtype/FreeText/F 4/Rect[90 20 140 60]/Contents(Up)"
                             "/DA(/Helv 12 Tf)>>",
                             "<</Subtype/Widget/FT/Btn/Ff 65536/T(icon)/F 4/Rect[150 60 190 90]"
                             "/MK<</TP 1/I 11 0 R>>>>"},
                 .second_content = " "}
          .Open();
  // A field that is made here and not read from the file has to stand upright, too.
  const IqvObject field = source.GetPage(1).CreateObject(qvObjectTypeField, "field");
  field.SetCoordinates({200, 200, 1600, 600});
  ASSERT_TRUE(field.Attribute("Value").SetValue("Up"));
  IqvDocument other = SamplePage{}.Open();
  // The objects of the first page are listed once before the loop, and copies go to the second
  // page or the other document, so the loop doesn't meet its own copies.
  for (const IqvObject& object : source.GetPage(1).Objects()) {
    ASSERT_TRUE(source.CreateObjectCopy(object, "", 2));
    ASSERT_TRUE(other.CreateObjectCopy(object, "", 1));
  }
  // The first page is compared as it is seen, turned by 180 degrees.
  EXPECT_TRUE(PngOf(source, 2) == PngOf(source, 1));
  EXPECT_TRUE(PngOf(other) == PngOf(source, 1));
}

TEST(Copying, TakesWindowsAndRepliesAlong) {
  // A square with a window, an answer to it with a window of its own, and an answer to that
  // answer. Together they count as one object.
  const std::string place = "<</Rect[20 20 40 40]/F 4/Subtype/";
  IqvDocument source =
      SamplePage{.page_keys = "/Rotate 90/Annots[10 0 R 11 0 R 12 0 R 13 0 R 14 0 R]",
                 .objects = {place + "Square/Contents(asked)/Popup 11 0 R>>",
                             place + "Popup/Parent 10 0 R>>",
                             place + "Text/Contents(answered)/IRT 10 0 R/Popup 13 0 R>>",
                             place + "Popup/Parent 12 0 R>>",
                             place + "Text/Contents(thanked)/IRT 12 0 R>>"}}
          .Open();
  IqvDocument copy = CopyAll(source);
  // Windows and answers must come along with the square, but not as objects of their own.
  EXPECT_EQ(copy.GetPage(1).Objects().size(), 1u);
  // Moves the square before the count, as those that belong to it have to stay attached.
  copy.GetPage(1).Objects().front().SetCoordinates({1000, 1000, 1400, 1400});
  // Each key has a line of its own after qpdf has written the file out, so lines can be counted: 2
  // windows, 2 references to what is answered and 3 contents make 7. The dot stands for the
  // parenthesis before the words.
  const std::string count =
      "qpdf --qdf --object-streams=disable {} - |"
      " grep -acE '/Subtype /Popup|/IRT [0-9]|/Contents .(asked|answered|thanked)'";
  EXPECT_EQ(SavedFile(copy).Ask(count), "7\n");
  // Deleting the square takes its windows and the whole chain of answers with it, so that nothing
  // is left to count.
  ASSERT_TRUE(copy.GetPage(1).Objects().front().Delete());
  EXPECT_EQ(SavedFile(copy).Ask(count), "0\n");
}

TEST(Copying, BlendsNoObjectWithWhitePaper) {
  // Difference takes the distance to what lies below. Over white, 0.9 0.4 0.3 would turn into 0.1
  // 0.6 0.7, so a copy that mixes otherwise than its source has clearly different colours.
  IqvDocument source = SamplePage{.content = "/Blend gs 0.9 0.4 0.3 rg 20 20 60 40 re f",
                                  .resources = "/ExtGState<</Blend<</BM/Difference>>>>"}
                           .Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_TRUE(PngOf(copy) == PngOf(source));
}

TEST(Copying, KeepsColoursAndDashesInACopyOfACopy) {
  // The dashes start 15 points into the pattern: the first one is 15 long, then come gaps of 10
  // and dashes of 30. A copy that lost the offset would start with a full dash.
  IqvDocument source =
      SamplePage{.content = "/Spot CS 1 SCN 10 w [30 10] 15 d 20 50 m 180 50 l S",
                 .resources =
                     "/ColorSpace<</Spot[/Separation/Gold/DeviceRGB<</FunctionType 2"
                     "/Domain[0 1]/C0[1 1 1]/C1[0.8 0.6 0.1]/N 1>>]>>"}
          .Open();
  IqvDocument copy = CopyAll(source);
  // The second copy is made from the first and not from the file, so whatever the first one
  // dropped is gone here.
  IqvDocument again = CopyAll(copy);
  EXPECT_TRUE(PngOf(again) == PngOf(source));
  // The same look isn't enough: the named colour has to be in the file, not just the RGB mixture
  // that replaces it.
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
  // Copying, saving and appending follow each other here, and the pattern has to survive all
  // three. The saved file itself is dropped at once.
  IqvDocument copy = CopyAll(source);
  SavedFile{copy};
  ASSERT_TRUE(joined.Append(copy));
  // The joined document had one page before, so the appended one is the second.
  EXPECT_TRUE(PngOf(joined, 2) == PngOf(source));
}

// Rows of dots are often marked with a word that says nothing.
TEST(Copying, ReadsGlyphsWhoseWordsSayNothing) {
  // Here the glyphs have to be read in spite of the mark, unlike those above that stand for -239.
  IqvDocument source = SamplePage{.content = "/Span <</ActualText <FEFFFFFDFFFD>>> BDC " +
                                             SampleText(10, 60, "(..) Tj") + " EMC"}
                           .Open();
  IqvDocument copy = CopyAll(source);
  EXPECT_THAT(SavedFile(copy).Texts(), ElementsAre(".."));
}

// A picture names its layer itself, and so may a form.
TEST(Copying, PicturesLeaveTheirLayerInTheFileToo) {
  // The picture itself refers to the layer, which is off; nothing in the content of the page
  // mentions it.
  IqvDocument document =
      SamplePage{.content = "60 0 0 60 20 20 cm /Picture Do",
                 .resources = "/XObject<</Picture 10 0 R>>",
                 .catalog_keys = "/OCProperties<</OCGs[11 0 R]/D<</OFF[11 0 R]>>>>",
                 .objects = {MakeStream("0",
                                        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                        "/ColorSpace/DeviceGray/OC 11 0 R"),
                             "<</Type/OCG/Name(off)>>"}}
          .Open();
  // The point lies in the picture, which reaches from 20 to 80. It is white at first, as the layer
  // hides the picture. Later it has the gray of the only sample, the character 0, whose code is
  // 0x30.
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(50 * 20, 50 * 20), 0xFFFFFF);
  ASSERT_TRUE(document.GetPage(1).Objects()[0].Attribute("LayerID").SetValue(""));
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(50 * 20, 50 * 20), 0x303030);
}

// Screen readers go through the structure. The second chapter goes on behind the page.
IqvDocument OpenTagged(const std::string& parent_tree) {
  // The number links the words to the element that names it. Numbers count anew on each page and
  // in the form, so 0 occurs three times.
  const auto mark = [](int number, int y, const std::string& word) {
    return "/P <</MCID " + std::to_string(number) + ">> BDC " +
           SampleText(10, y, "(" + word + ") Tj") + " EMC ";
  };
  return SamplePage{
      .content = mark(0, 80, "head") + mark(1, 60, "cell") + mark(2, 40, "begun") + "/Form Do",
      .resources = "/XObject<</Form 20 0 R>>",
      .page_keys = "/StructParents 0/Annots[21 0 R]",
      .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
      .objects = {"<</Type/StructTreeRoot/K 11 0 R/RoleMap<</Chapter/Sect>>" + parent_tree + ">>",
                  "<</S/Document/P 10 0 R/K[13 0 R 14 0 R]>>",
                  "<</Nums[0[15 0 R 17 0 R 19 0 R]1[22 0 R]2 22 0 R 3[19 0 R 23 0 R]]>>",
                  "<</S/Chapter/P 11 0 R/K[15 0 R 16 0 R]>>",
                  "<</S/Chapter/P 11 0 R/K[22 0 R 19 0 R 23 0 R]>>",
                  "<</S/H1/P 13 0 R/Pg 3 0 R/K 0>>", "<</S/TR/P 13 0 R/K[17 0 R 18 0 R]>>",
                  "<</S/TD/P 16 0 R/Pg 3 0 R/K[1]>>", "<</S/TD/P 16 0 R/ID(empty)>>",
                  "<</S/P/P 14 0 R/Pg 3 0 R/K[2<</Type/MCR/Pg 7 0 R/MCID 0>>]>>",
                  SampleForm(mark(0, 20, "inner"), "/StructParents 1/Resources 5 0 R"),
                  "<</Subtype/Link/Rect[10 20 40 30]/StructParent 2/A<</S/URI/URI(a:b)>>>>",
                  "<</S/Link/P 14 0 R/Pg 3 0 R/K[<</Type/MCR/Stm 20 0 R/MCID 0>>"
                  "<</Type/OBJR/Obj 21 0 R>>]>>",
                  "<</S/P/P 14 0 R/Pg 7 0 R/K 1>>"},
      .second_content = mark(0, 80, "ended") + mark(1, 60, "next")}
      .Open();
}

// Makes one word of the tree, without blanks, line ends, quotes and notes in parentheses. Levels
// are lost by this, so the results tell the order of elements, not how deep they stand.
std::string ReadStructure(const SavedFile& file) {
  return file.Ask(
      "pdfinfo -struct-text {} | sed 's/([a-z]*)//; s/Object.*/Object/' | tr -d ' \\n\"'");
}

// The second TD is empty. In the original its ID follows as <empty>; copies don't have it, as an
// ID may name one element only.
const std::string first_chapter = "SectH1headTRTDcellTD";

TEST(Copying, APageBringsItsTags) {
  IqvDocument document = OpenTagged("/ParentTree 12 0 R");
  const auto structure = [&] { return ReadStructure(SavedFile(document)); };
  ASSERT_EQ(structure(), "Document" + first_chapter + "<empty>SectLinkinnerObjectPbegunendedPnext");
  ASSERT_TRUE(document.DuplicatePage(1));
  // The tags of the copy come after those of the first page and before "next". "ended" is on the
  // last page but stays ahead of them, as it is one paragraph with "begun".
  const std::string both = "Document" + first_chapter + "<empty>SectLinkinnerObjectPbegunended" +
                           first_chapter + "LinkinnerObjectPbegunPnext";
  EXPECT_EQ(structure(), both);
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(structure(), "Document" + first_chapter + "<empty>SectLinkinnerObjectPbegunendedPnext");
  ASSERT_TRUE(document.Redo());
  EXPECT_EQ(structure(), both);
  ASSERT_TRUE(document.DeletePage(1));
  // The original "begun" is gone, and "ended" remains as a paragraph of its own. It now follows
  // the tags of the copy, as its page does.
  EXPECT_EQ(structure(), "DocumentSect" + first_chapter + "LinkinnerObjectPbegunPendedPnext");
}

// Some files lack the way from a page to its tags.
TEST(Copying, APageThatIsSavedTwiceHasItsTagsTwice) {
  // The tags have to be found by both ways: through the tree that leads to them, or else by going
  // through the elements.
  for (const char* parent_tree : {"/ParentTree 12 0 R", ""}) {
    IqvDocument document = OpenTagged(parent_tree);
    const std::string before = ReadStructure(SavedFile(document));
    const std::string first = "Document" + first_chapter + "<empty>SectLinkinnerObjectPbegun";
    // The second page is left out, so neither "ended" nor "next" is expected.
    ASSERT_TRUE(document.Attribute("PageSequence").SetValue(std::vector{1, 1}));
    const std::string twice = first + first_chapter + "SectLinkinnerObjectPbegun";
    EXPECT_EQ(ReadStructure(SavedFile(document)), twice);
    // The empty sequence brings back the usual order before the page is saved twice by hand, which
    // has to give the same tags.
    ASSERT_TRUE(document.Attribute("PageSequence").SetValue(std::vector<int>()));
    const auto stream = std::make_shared<IqvMemoryStream>();
    ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(1) &&
                document.SavePageNumber(1) && document.EndSave());
    EXPECT_EQ(ReadStructure(SavedFile(*stream)), twice);
    // Saving in these ways must leave the tags of the document itself as they were.
    EXPECT_EQ(ReadStructure(SavedFile(document)), before);
  }
}

TEST(Copying, PagesThatAreSavedTwiceHaveTheirTagsInOrder) {
  IqvDocument document = OpenTagged("");
  // In the first round "begun" and "ended" stay one paragraph; in the second they are expected as
  // two, each in the place of its page.
  ASSERT_TRUE(document.Attribute("PageSequence").SetValue(std::vector{1, 2, 1, 2}));
  EXPECT_EQ(ReadStructure(SavedFile(document)),
            "Document" + first_chapter + "<empty>SectLinkinnerObjectPbegunendedPnext" +
                first_chapter + "SectLinkinnerObjectPbegunPendedPnext");
}

TEST(Moving, PagesTakeTheirTagsAlong) {
  const auto tagged = [](const std::string& word) {
    return "/P <</MCID 0>> BDC " + SampleText(10, 80, "(" + word + ") Tj") + " EMC";
  };
  // The figure has no content on either page. It stands behind the paragraph of the first page and
  // is expected to follow that one.
  const SamplePage sample{.content = tagged("one"),
                          .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
                          .objects = {"<</Type/StructTreeRoot/K 11 0 R>>",
                                      "<</S/Document/P 10 0 R/K[12 0 R 13 0 R 14 0 R]>>",
                                      "<</S/P/P 11 0 R/Pg 3 0 R/K 0>>", "<</S/Figure/P 11 0 R>>",
                                      "<</S/H1/P 11 0 R/Pg 7 0 R/K 0>>"},
                          .second_content = tagged("two")};
  IqvDocument document = sample.Open();
  ASSERT_TRUE(document.MovePages(2, 1, 1));
  EXPECT_EQ(ReadStructure(SavedFile(document)), "DocumentH1twoPoneFigure");
  // The pages have changed places, so 2 is "one" now. It is saved twice, but the figure, which
  // belongs to no page, comes just once.
  ASSERT_TRUE(document.Attribute("PageSequence").SetValue(std::vector{2, 1, 2}));
  EXPECT_EQ(ReadStructure(SavedFile(document)), "DocumentPoneFigureH1twoPone");

  // The other document names a language and this one doesn't. Its tags stay in a Document element
  // of their own after joining.
  SamplePage german = sample;
  german.catalog_keys += "/Lang(de)";
  IqvDocument joined = sample.Open();
  ASSERT_TRUE(joined.Append(german.Open()));
  const std::string one_by_one = ReadStructure(SavedFile(joined));
  ASSERT_TRUE(joined.MovePages(1, 1, 3));  // amid those of the other one
  // The moved page parts the tags of the other document, so three Document elements stand where
  // there were two.
  EXPECT_EQ(ReadStructure(SavedFile(joined)),
            "DocumentH1twoDocumentPoneFigurePoneFigureDocumentH1two");
  // Undo has to put the parted elements together again, too.
  ASSERT_TRUE(joined.Undo());
  EXPECT_EQ(ReadStructure(SavedFile(joined)), one_by_one);
}

// Looking at each place of each one would never end.
TEST(Moving, PagesMoveAlthoughChaptersStandTwiceInEachOther) {
  // Objects 11 to 59 are 49 chapters, and each lists the next one twice. So 2 to the power of 49
  // ways lead to the paragraph at the end, while there are only some 50 elements to look at.
  SamplePage sample{.content = SampleText(10, 80, "(one) Tj"),
                    .catalog_keys = "/StructTreeRoot 10 0 R",
                    .objects = {"<</Type/StructTreeRoot/K 11 0 R>>"},
                    .second_content = SampleText(10, 80, "(two) Tj")};
  for (int number = 11; number < 60; ++number) {
    const std::string next = std::to_string(number + 1) + " 0 R ";
    sample.objects.push_back("<</S/Sect/P " + std::to_string(number - 1) + " 0 R/K[" + next + next +
                             "]>>");
  }
  // This is object 60, which the last chapter names as its child.
  sample.objects.push_back("<</S/P/P 59 0 R/Pg 3 0 R/K 0>>");
  IqvDocument document = sample.Open();
  ASSERT_TRUE(document.MovePages(2, 1, 1));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("two", "one"));
}

}  // namespace

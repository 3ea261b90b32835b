// Objects under the mouse and the keys of those who edit, and on the clipboard.
#include <ctime>

#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

IqvDocument MakeBlank() {
  IqvDocument document;
  document.InitBlank();
  return document;
}

// The clipboard format that holds copied objects; the tests below read, shorten and search its
// block.
const std::string objects_format = "qvReportView Format v10 design info";

// With a clipboard of its own, and dialogs that answer.
struct Editor : ShownDocument {
  // Starts in design mode, as most tools and keys tested here need it.
  explicit Editor(IqvDocument opened = MakeBlank()) : ShownDocument(std::move(opened)) { Design(); }
  void WriteClipboard(const IqvClipboardData& data) override { clipboard = data; }
  // A format that isn't there gives an empty string and not an empty optional.
  std::optional<std::string> ReadClipboard(const std::string& format) override {
    return clipboard[format];
  }
  // Answers with the path in file. While that is empty the result is false, as if the dialog had
  // been cancelled.
  bool ChooseFile(IqvFileChoice& choice) override { return !(choice.path = file).empty(); }
  bool ChooseFont(IqvFontChoice& font) override {
    // A new choice with just a name and a size, twice the old one; whatever else the old choice
    // said is dropped.
    font = {"Courier", font.points * 2};
    return true;
  }
  std::vector<IqvObject> Objects() { return document.CurrentPage().Objects(); }
  IqvObject Box(const IqvRectangle& place) { return AddBox(document.CurrentPage(), place, 0xFF); }

  // Tests copy this from one editor to another to carry objects between documents.
  IqvClipboardData clipboard;
  std::string file;
};

struct ToolCase {
  IqvCommandTool tool;
  // Null for tools whose object is visible as it is drawn.
  const char* attribute = nullptr;  // that makes its object show
  IqvValue value = {};
};

class EachTool : public testing::TestWithParam<ToolCase> {};

// Takes one object through its life with the mouse: drawn, moved, resized, copied into a second
// document, deleted and undone. Pictures of the saved files are compared along with the screen, so
// both ways of drawing are tested for each tool.
TEST_P(EachTool, DrawsMovesResizesCopiesAndDeletes) {
  ShownDocument shown(MakeBlank()), other(MakeBlank());
  IqvDocument& document = shown.document;
  shown.Design();
  other.Design();
  const std::vector<std::uint32_t> blank = shown.Screen();
  const Picture white = SavedFile(document).Show(Reader::Poppler);

  ASSERT_TRUE(shown.Do(GetParam().tool));
  shown.Drag({2000, 2000}, {4000, 3000});
  // A polygon needs more than one drag: the drag gives its first edge, and the double click adds
  // the last vertex and ends it. The triangle fills the same box as the other objects.
  if (GetParam().tool == qvCommandToolPolygon) {
    shown.Click({4000, 3000});
    shown.DoubleClick({2000, 3000});
  }
  shown.Do(qvCommandToolSelect);
  ASSERT_EQ(document.CurrentPage().Objects().size(), 1u);
  const IqvObject object = document.CurrentPage().Objects()[0];
  // Ends the typing that a tool for texts or fields may have begun, before coordinates and steps
  // are checked.
  document.ActivateObject("");
  EXPECT_EQ(object.Coordinates(), (IqvRectangle{2000, 2000, 4000, 3000}));
  EXPECT_EQ(document.UndoLevels(), 1);

  // Moves the object by 1000 both ways, from {2000, 2000, 4000, 3000} to {3000, 3000, 5000, 4000}.
  shown.Drag({3000, 2500}, {4000, 3500});
  EXPECT_EQ(object.Coordinates(), (IqvRectangle{3000, 3000, 5000, 4000}));
  // The corners of a polygon's own are its vertices.
  const bool has_vertices = GetParam().tool == qvCommandToolPolygon;
  // The moved triangle has a vertex at the lower right, which would be dragged alone. Its upper
  // right corner is free, so that one resizes the whole: the top goes from 3000 to 2000 and the
  // right side from 5000 to 6000.
  shown.Drag({5000, has_vertices ? 3000 : 4000}, {6000, has_vertices ? 2000 : 5000});
  const IqvRectangle place =
      has_vertices ? IqvRectangle{3000, 2000, 6000, 4000} : IqvRectangle{3000, 3000, 6000, 5000};
  EXPECT_EQ(object.Coordinates(), place);
  // Drawing, moving and resizing are one step each.
  EXPECT_EQ(document.UndoLevels(), 3);
  // Done after the steps were counted, so the change doesn't disturb that number.
  if (GetParam().attribute) object.Attribute(GetParam().attribute).SetValue(GetParam().value);
  EXPECT_EQ(shown.CountStalePixels(), 0);

  ASSERT_TRUE(shown.Do(qvCommandToolCopy));
  ASSERT_TRUE(other.Do(qvCommandToolPaste));
  EXPECT_EQ(other.document.UndoLevels(), 1);
  const Picture original = SavedFile(document).Show(Reader::Poppler);
  EXPECT_NE(original.Difference(white), IqvRectangle());
  // The same picture also means the same place: what is pasted into another document isn't
  // shifted.
  EXPECT_EQ(SavedFile(other.document).Show(Reader::Poppler).Difference(original), IqvRectangle());

  shown.Press(IqvKey::Delete);
  EXPECT_FALSE(object.IsAlive());
  document.Undo();
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(original), IqvRectangle());
  while (document.Undo())
    continue;
  // Even the marks of the selection must be gone once the last step is undone.
  EXPECT_TRUE(shown.Screen() == blank);
}

// Texts, fields, tables and barcodes get a value that makes them show. The lambda names a case by
// the tool's number, because test names may have only letters and digits.
INSTANTIATE_TEST_SUITE_P(
    View, EachTool,
    testing::Values(ToolCase{qvCommandToolLine}, ToolCase{qvCommandToolArrow},
                    ToolCase{qvCommandToolFrame}, ToolCase{qvCommandToolRoundFrame},
                    ToolCase{qvCommandToolEllipse}, ToolCase{qvCommandToolPolygon},
                    ToolCase{qvCommandToolFreehand}, ToolCase{qvCommandToolLabel, "Text", "Hello"},
                    ToolCase{qvCommandToolField, "Value", "Hello"}, ToolCase{qvCommandToolCheckBox},
                    ToolCase{qvCommandToolSelection}, ToolCase{qvCommandToolStickyNote},
                    ToolCase{qvCommandToolHighlight},
                    ToolCase{qvCommandToolTable, "BorderWidth", 1},
                    ToolCase{qvCommandToolBarcode, "Text", "1234"}),
    [](const auto& info) { return std::to_string(static_cast<int>(info.param.tool)); });

TEST(Tools, APictureAsksForItsFileAndKeepsItsDataInAnotherDocument) {
  Editor editor, other;
  const TemporaryFolder folder;
  editor.Box({0, 0, 20000, 20000});
  const std::vector<std::uint8_t> png = editor.document.GetCurrentPageAsImage(10);
  // Sets the answer of the file dialog in the same line that writes the picture.
  WriteFileBytes(editor.file = folder / "red.png", std::string(png.begin(), png.end()));
  editor.document.InitBlank();

  editor.Do(qvCommandToolPicture);
  editor.Drag({2000, 2000}, {4000, 3000});
  editor.Do(qvCommandToolSelect);
  editor.DoubleClick({3000, 2500});
  editor.Drag({3000, 2500}, {4000, 3500});
  editor.Do(qvCommandToolCut);
  other.clipboard = editor.clipboard;
  // The first document is gone before the paste, so the picture's data has to come from the
  // clipboard alone.
  editor.document = MakeBlank();
  other.Do(qvCommandToolPaste);
  // The middle of the picture after its move by 1000, from {2000, 2000, 4000, 3000} to {3000,
  // 3000, 5000, 4000}.
  EXPECT_EQ(SavedFile(other.document).Show(Reader::Poppler).ColorAt(4000, 3500), 0xFF);
}

TEST(Tools, TheFrameOfAPictureIsSeenAndFilledOnAnotherPicture) {
  const TemporaryFolder folder;
  const std::string red = "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB";
  // A red picture of one pixel is stretched as the background, so white can come only from the
  // picture that is placed on it.
  Editor editor(SamplePage{.content = "200 0 0 100 0 0 cm /I Do",
                           .resources = "/XObject<</I 10 0 R>>",
                           .objects = {MakeStream("\xFF\1\1", red)}}
                    .Open());
  const std::vector<std::uint8_t> png = MakePages(1).GetCurrentPageAsImage(10);
  const std::vector<std::uint32_t> before = editor.Screen();
  editor.Do(qvCommandToolPicture);
  editor.Drag({1000, 500}, {2000, 1500});  // its dialog is cancelled
  editor.Press(IqvKey::Escape);
  // Takes the marks of the selection off the screen; what still differs is the frame of the empty
  // picture.
  editor.document.SelectAllObjects(false);
  EXPECT_NE(editor.Screen(), before);

  WriteFileBytes(editor.file = folder / "white.png", std::string(png.begin(), png.end()));
  // A double click on the empty frame asks for the file again, and now there is one.
  editor.DoubleClick({1500, 1000});
  EXPECT_EQ(editor.ColorAt(editor.At({1500, 700})), 0xFFFFFF);
  // With a file at once, it is one step.
  editor.Do(qvCommandToolPicture);
  editor.Drag({2500, 500}, {3500, 1500});
  EXPECT_EQ(editor.ColorAt(editor.At({3000, 700})), 0xFFFFFF);
  EXPECT_TRUE(editor.document.Undo());
  // The background and the first picture remain, as drawing and filling the second one are undone
  // together.
  EXPECT_EQ(editor.Objects().size(), 2u);
}

TEST(Tools, StayArmedAndLeaveTheLastWordToTheHost) {
  Editor editor;
  IqvDocument& document = editor.document;
  int answer = 1, asked = 0;
  // Counts the questions and gives the answer that the loop below has set.
  document.Events().NewObject.Add([&](IqvEventSender*, IqvEventArgs&) { return ++asked, answer; });
  editor.Do(qvCommandToolFrame);
  // Forty units, 2 points, are too short to be meant as drawing: nothing is created, and the host
  // isn't asked.
  editor.Drag({2000, 2000}, {2040, 2040});
  EXPECT_EQ(asked, 0);
  EXPECT_FALSE(document.Modified());
  // Answer 0 rejects the object, 2 keeps it without an undo step, and 1 keeps it with one. The
  // counts add up over the rounds.
  for (const auto [given, objects, levels] : {std::array{0, 0, 0}, {2, 1, 0}, {1, 2, 1}}) {
    answer = given;
    editor.Drag({4000, 4000}, {2000, 3000}, {.shift = true});
    EXPECT_EQ(std::ssize(editor.Objects()), objects);
    EXPECT_EQ(document.UndoLevels(), levels);
  }
  // Shift makes a square of the longer side: from {4000, 4000} the drag is 2000 wide and 1000
  // high, so it is 2000 both ways, towards the upper left.
  EXPECT_EQ(editor.Objects()[1].Coordinates(), (IqvRectangle{2000, 2000, 4000, 4000}));
  EXPECT_EQ(document.ActiveTool(), qvObjectTypeFrame);
  editor.Press(IqvKey::Escape);
  EXPECT_EQ(document.ActiveTool(), qvObjectTypeUnknown);

  document.SetReportState(IqvReportState::qvReportStateAnnotate);
  // When annotating, this tool is refused, while the ellipse is allowed and becomes an annotation.
  // Running the document disarms the tool and refuses it too.
  EXPECT_FALSE(editor.Do(qvCommandToolArrow));
  editor.Do(qvCommandToolEllipse);
  editor.Drag({2000, 2000}, {3000, 3000});
  EXPECT_TRUE(editor.Objects().back().Annotation());
  editor.Do(qvCommandToolRunDocument);
  EXPECT_EQ(document.ActiveTool(), qvObjectTypeUnknown);
  EXPECT_FALSE(editor.Do(qvCommandToolEllipse));
}

TEST(Tools, LetTheHostAddObjectsOfItsOwnToADrawnOne) {
  Editor editor;
  editor.document.Events().NewObject.Add([&](IqvEventSender*, IqvEventArgs&) {
    // Creating an object here must not raise the event again, or the handler would call itself
    // without end.
    return editor.document.CurrentPage().CreateObject(qvObjectTypeText) ? 1 : 0;
  });
  editor.Do(qvCommandToolFrame);
  editor.Drag({2000, 2000}, {4000, 3000});
  EXPECT_EQ(editor.Objects().size(), 2u);
}

TEST(Selecting, HitsWhatIsDrawnOnTurnedAndCroppedPages) {
  // The cropped page is 200 by 150 points and starts at 100, 50 within a larger media box, so
  // places on it have to allow for crop and rotation.
  const auto page = [](int rotation) {
    return "<</Type/Page/Parent 2 0 R/MediaBox[10 20 400 300]/CropBox[100 50 300 200]/Rotate " +
           std::to_string(rotation) + "/Contents 3 0 R>>";
  };
  Editor editor(OpenObjects(
      {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 4/Kids[4 0 R 5 0 R 6 0 R 7 0 R]>>",
       MakeStream("1 0 0 rg 120 70 20 20 re f"), page(0), page(90), page(180), page(270)}));
  editor.document.SetZoomFactor(70);
  // How many of the four pages can be reached without turning pages in each kind of view.
  for (const auto& [type, count] : {std::pair{qvReportViewPage, 1},
                                    {qvReportViewFacingPages, 2},
                                    {qvReportViewPageContinuous, 4},
                                    {qvReportViewFacingPagesContinuous, 4}}) {
    editor.view->SetReportView(type);
    editor.Design();
    for (int number = 1; number <= count; ++number) {
      // The middle of the same red square on each page. It lies 30 points from the left and the
      // bottom of the crop box: unturned that is x 600 and y (150 - 30) * 20 = 2400, and turned by
      // 90 degrees it is 600, 600.
      const Spot squares[] = {{600, 2400, 1}, {600, 600, 2}, {3400, 600, 3}, {2400, 3400, 4}};
      const Spot square = squares[number - 1];
      ASSERT_EQ(editor.ColorAt(editor.At(square)), 0xFF);
      editor.Click(square);
      EXPECT_EQ(editor.document.GetLastSelectedObject().PageNumber(), number);
      // Two facing pages that don't scroll keep the first as the current one, even when something
      // on the other is selected.
      EXPECT_EQ(editor.document.CurrentPageNumber(), type == qvReportViewFacingPages ? 1 : number);
      // The square reaches 10 points from its middle, so 20 points to the side is a miss that
      // clears the selection.
      editor.Click({square.x + 400, square.y, number});
      EXPECT_EQ(editor.document.GetSelectedObjectCount(), 0);
    }
  }
}

TEST(Selecting, ByClicksAndByABand) {
  Editor editor;
  const IqvObject a = editor.Box({1000, 1000, 2000, 2000}),
                  b = editor.Box({3000, 1000, 4000, 2000});
  const int levels = editor.document.UndoLevels();
  const auto selected = [&] { return std::pair(a.Selected(), b.Selected()); };
  // Twenty units are too little for a move: the box is selected as by a click, and there is no new
  // step.
  editor.Drag({1500, 1500}, {1520, 1500});
  EXPECT_EQ(selected(), std::pair(true, false));
  EXPECT_EQ(editor.document.UndoLevels(), levels);
  editor.Mouse(MouseKind::Move, editor.At({2000, 2000}));
  EXPECT_EQ(editor.cursor, IqvCursor::SizeFalling);
  editor.Click({3500, 1500}, {.control = true});
  EXPECT_EQ(selected(), std::pair(true, true));
  editor.Click({1500, 1500}, {.control = true});
  EXPECT_EQ(selected(), std::pair(false, true));
  // The band holds the first box entirely but cuts through the second, which reaches to 4000 and
  // so isn't taken.
  editor.Drag({500, 500}, {3500, 2500});
  EXPECT_EQ(selected(), std::pair(true, false));
  b.Attribute("Locked").SetValue(true);
  // Drawn from the lower right, this band encloses both boxes, but the locked one is left out.
  editor.Drag({4500, 2500}, {500, 500});
  EXPECT_EQ(selected(), std::pair(true, false));
}

// A page of its content, where /S is a form as large as the page, with a line and a text.
std::string MakeCoveredPage(const std::string& content) {
  const std::string font = "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>";
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<<" + font +
           "/XObject<</S 5 0 R>>>>>>",
       MakeStream("BT /F 12 Tf 100 700 Td (Total 36,30) Tj ET " + content),
       MakeStream("50 600 m 500 600 l S BT /F 12 Tf 100 500 Td (Footer) Tj ET",
                  "/Type/XObject/Subtype/Form/BBox[0 0 595 842]/Resources<<" + font + ">>")});
}

// What a double click on a place and some typing make of a page.
TEST(Pointing, MeansWhatHasWordsOrInkUnderTheMouse) {
  // The first place is on the words, 120 points from the left and 842 - 138 = 704 from the bottom.
  // The second is at the same height to the right of them, and the third is on the words of the
  // form.
  constexpr Spot total{2400, 2760}, beside{6000, 2760}, footer{2200, 6760};
  struct Case {
    const char* content;
    Spot spot;
    const char* text;
  };
  // The # shows where typing went. A frame around the words isn't meant by a click on its empty
  // inside, but a frame that holds nothing is. A filled area is meant before the words that it
  // covers, a white one as large as the page isn't, and a form counts only where it has words or
  // ink.
  const Case cases[] = {{"90 650 400 100 re S", total, "Total 36,30#"},
                        {"90 650 400 100 re S", beside, "Total 36,30"},
                        {"1 0 0 rg 90 650 400 100 re f", total, "Total 36,30 #"},
                        {"q 0 1 -1 0 595 0 cm Q /S Do", total, "Total 36,30# Footer"},
                        {"/S Do", footer, "Total 36,30 Footer#"},
                        {"/S Do", beside, "Total 36,30 Footer"},
                        {"250 690 200 40 re S", beside, "Total 36,30 #"},  // where nothing else is
                        {"1 g 0 0 595 842 re f 0 g BT /F 12 Tf 100 650 Td (On it) Tj ET", beside,
                         "Total 36,30 On it"}};
  for (const int zoom : {60, 100}) {
    for (const Case& one : cases) {
      SCOPED_TRACE(one.content);
      Editor editor(OpenBytes(MakeCoveredPage(one.content)));
      editor.document.SetZoomFactor(zoom);
      editor.DoubleClick(one.spot);
      // Puts the caret at the end, so the sign stands behind the words if there are any.
      editor.Press(IqvKey::End);
      editor.SendText("#");
      editor.Press(IqvKey::Escape);
      EXPECT_EQ(editor.CountStalePixels(), 0);
      EXPECT_EQ(SavedFile(editor.document).Texts()[0], one.text);
      while (editor.document.Undo())
        continue;
      // If typing changed anything, the undo has to take it back; where nothing was hit there is
      // nothing to undo.
      EXPECT_THAT(SavedFile(editor.document).Texts()[0], Not(HasSubstr("#")));
    }
  }
}

// One letter of the joined line comes from a font that says to be three lines high.
TEST(Pointing, MeansTheLineUnderTheMouseHoweverHighTheNextOneIs) {
  // The baselines are 11 points apart, but the L claims to reach 2500 / 1000 * 10 = 25 points
  // above its own and so across the line above.
  const std::string line = SampleText(10, 60, "(EXCE) Tj /G 10 Tf (L) Tj /F 10 Tf (LENT) Tj");
  Editor editor(
      SamplePage{.content = SampleText(10, 71, "(ABOVE) Tj") + line,
                 .objects = {"<</Type/Font/Subtype/TrueType/BaseFont/High/FirstChar 76/LastChar 76"
                             "/Widths[600]/FontDescriptor 11 0 R/Encoding/WinAnsiEncoding>>",
                             "<</Type/FontDescriptor/FontName/High/Flags 32/Ascent 2500"
                             "/Descent -500/FontBBox[0 -500 600 2500]>>"},
                 .fonts = "/G 10 0 R"}
          .Open());
  // Makes one text of the three pieces, which then includes the tall L.
  ASSERT_TRUE(editor.document.OptimizeDocument(2));
  // The places are 230 units apart, about one line. The upper one lies within the height that the
  // L claims, yet must give the line above.
  for (const auto& [y, text] : {std::pair(510, "ABOVE"), {740, "EXCELLENT"}}) {
    editor.Click({400, y});
    ASSERT_EQ(editor.document.GetSelectedObjectCount(), 1) << text;
    EXPECT_EQ(editor.document.GetLastSelectedObject().Attribute("Text").Value().ToString(), text);
  }
}

// Each is drawn twice, and a quarter of a million times together.
TEST(Pointing, EndsInFormsWithinEachOther) {
  // Two drawings in each of 18 forms make 2 to the power of 18, or 262144, for the innermost one.
  constexpr int depth = 18;
  std::vector<std::string> objects{
      "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources"
      "<</XObject<</X 5 0 R>>>>>>",
      MakeStream("/X Do")};
  // Before the push, size() + 1 is the number of the new form and size() + 2 that of the next. The
  // first is object 5 and draws 6; the last is 22 and draws 23, the square added after the loop.
  for (int i = 1; i <= depth; ++i) {
    objects.push_back(
        MakeStream("/X Do /X Do", "/Subtype/Form/BBox[0 0 200 100]/Resources<</XObject<</X " +
                                      std::to_string(objects.size() + 2) + " 0 R>>>>"));
  }
  objects.push_back(MakeStream("0 0 50 100 re f", "/Subtype/Form/BBox[0 0 200 100]"));
  // The first click draws the page once more, to know where its ink is, and with the same limits.
  // The others know.
  const auto click_quickly = [&] {
    const std::clock_t start = std::clock();
    Editor editor(OpenObjects(objects));
    const std::clock_t shown = std::clock();
    editor.Click({500, 1000});
    const std::clock_t clicked = std::clock();
    for (const int x : {520, 540})
      editor.Click({x, 1000});
    EXPECT_EQ(editor.document.GetSelectedObjectCount(), 1);
    EXPECT_LT(double(std::clock() - clicked), 0.1 * double(clicked - shown));
    return double(clicked - shown) < 1.1 * double(shown - start);
  };
  // What else the machine does disturbs one measurement, but hardly three.
  EXPECT_TRUE(click_quickly() || click_quickly() || click_quickly());
}

TEST(Dragging, ShowsAnOutlineSnapsAndScrolls) {
  Editor editor;
  const IqvObject box = editor.Box({1000, 1000, 2000, 2000});
  // Forgets the change that adding the box has made, so the check after the cancelled drag sees
  // only what the drag did.
  editor.document.SetModified(false);
  editor.Mouse(MouseKind::LeftDown, editor.At({1500, 1500}));
  editor.Mouse(MouseKind::Move, editor.At({4510, 1500}));
  // Combines two pixels next to each other: the result is white only if both are, so the outline
  // may lie on either of them.
  EXPECT_NE(editor.ColorAt(editor.At({4000, 1500})) & editor.ColorAt(editor.At({3980, 1500})),
            IqvColor(255, 255, 255));
  editor.Press(IqvKey::Escape);
  // The button comes up after Escape has ended the drag, and must not move the box any more.
  editor.Mouse(MouseKind::LeftUp, editor.At({4500, 1500}));
  EXPECT_FALSE(editor.document.Modified());
  EXPECT_EQ(editor.CountStalePixels(), 0);

  editor.Mouse(MouseKind::LeftDown, editor.At({1500, 1500}));
  editor.Mouse(MouseKind::LeftUp, editor.At({1500, 1500}));
  editor.Mouse(MouseKind::LeftDown, editor.At({1500, 1500}));
  const Pixel below = editor.At({1500, 13500});
  editor.Mouse(MouseKind::Move, below);
  editor.Mouse(MouseKind::LeftUp, below);
  // The mouse went 12000 units down, from 1500 to 13500, and the top of the box went with it from
  // 1000, although the view had to scroll on the way.
  EXPECT_EQ(box.Coordinates().top, 13000);
  EXPECT_EQ(editor.down->GetPos(), 105);

  // A dialog that is confirmed at once with a step of 500.
  struct : IqvGridCtrl {
    bool DoModal() override { return true; }
    int GridSteps() const override { return 500; }
  } grid;
  editor.view->SetGridCtrlInterface(&grid);
  editor.Do(qvCommandToolGridSpacing);
  editor.Do(qvCommandToolFrame);
  editor.Drag({3040, 3060}, {4130, 4170});
  // Without the grid the frame would be 4130 - 3040 = 1090 wide.
  EXPECT_EQ(editor.Objects().back().Coordinates().Width() % 500, 0);
  // A step of less than a pixel snaps nothing.
  editor.view->SetGridStep(1);
  editor.Drag({3040, 3060}, {4140, 4160});
  EXPECT_EQ(editor.Objects().back().Coordinates(), (IqvRectangle{3040, 3060, 4140, 4160}));
}

TEST(Keys, MoveObjectsOnlyForThoseWhoEdit) {
  Editor editor;
  const IqvObject box = editor.Box({1000, 1000, 2000, 2000});
  // With nothing selected the arrows scroll the view; the third argument repeats the key as if it
  // were held down.
  editor.Press(IqvKey::Down, {}, 2);
  EXPECT_EQ(editor.down->GetPos(), 50);
  box.SetSelected(true);
  editor.Press(IqvKey::Right, {}, 3);
  editor.Press(IqvKey::Right);
  EXPECT_EQ(box.Coordinates().left, 1110);
  // Two undos are enough for four moves, since those of a held key are one step.
  editor.document.Undo();
  editor.document.Undo();
  EXPECT_EQ(box.Coordinates(), (IqvRectangle{1000, 1000, 2000, 2000}));
  EXPECT_TRUE(box.Selected());

  editor.Do(qvCommandToolRunDocument);
  // A selection made by the program doesn't bring editing back: the arrow scrolls again, and
  // Delete leaves the box alone.
  box.SetSelected(true);
  editor.Press(IqvKey::Down);
  editor.Press(IqvKey::Delete);
  EXPECT_EQ(box.Coordinates().top, 1000);
  EXPECT_EQ(editor.down->GetPos(), 70);
  // A handler that returns 0 keeps the key from the view, so the position stays at 70.
  editor.document.Events().KeyDown.Add([](IqvEventSender*, IqvKeyboardEventArgs&) { return 0; });
  editor.Press(IqvKey::Down);
  EXPECT_EQ(editor.down->GetPos(), 70);
}

TEST(Keys, TabSelectsOneObjectAfterTheOther) {
  Editor editor(MakePages(2));
  const IqvObject box = editor.Box({1000, 5000, 2000, 6000});
  // The page's own text is first in turn and the box second. The next Tab goes on to the second
  // page, and shift leads back across the pages.
  editor.Press(IqvKey::Tab, {}, 2);
  EXPECT_TRUE(box.Selected());
  editor.Press(IqvKey::Tab);
  EXPECT_EQ(editor.document.CurrentPageNumber(), 2);
  editor.Press(IqvKey::Tab, {.shift = true});
  EXPECT_TRUE(box.Selected());
  EXPECT_EQ(editor.document.GetSelectedObjectCount(), 1);
}

TEST(Commands, ChangeTheFontsOfTheSelection) {
  Editor editor;
  const IqvObject text = AddText(editor.document.CurrentPage(), "Hello", {1000, 1000, 4000, 2000});
  // Nothing is selected yet, so the command is refused.
  EXPECT_FALSE(editor.Do(qvCommandToolBold));
  text.SetSelected(true);
  editor.Do(qvCommandToolBold);
  EXPECT_TRUE(Has(editor.document.UpdateCommandTool(qvCommandToolBold),
                  IqvCommandToolStatus::qvCommandToolStatusPressed));
  EXPECT_THAT(SavedFile(editor.document).Ask("pdffonts {}"), HasSubstr("Bold"));
  editor.Do(qvCommandToolUnderline);
  editor.Do(qvCommandToolFont);
  // The dialog's answer sets the name, twice the 12 points and the plain weight of 400, while the
  // underline that was set before remains.
  EXPECT_EQ(text.Attribute("TextFont").Value().ToString(), "Courier,24.0000,400,0,1,0,0");
  editor.document.Undo();
  // One undo takes back the dialog alone: size 12 and weight 700 return, and the underline stays.
  EXPECT_THAT(text.Attribute("TextFont").Value().ToString(), HasSubstr("12.0000,700,0,1"));
}

TEST(Commands, OfTheContextMenu) {
  // Keeps apart which object it was given last and which one it was opened for.
  struct : IqvPropertiesCtrl {
    void SetObject(const IqvObject& object) override { shown = object; }
    void DoModal() override { opened = shown; }
    IqvObject shown, opened;
  } properties;
  Editor editor;
  editor.view->SetPropertiesCtrlInterface(&properties);
  const IqvObject box = editor.Box({1000, 1000, 2000, 2000});
  // The entry that is chosen as soon as the menu opens.
  editor.choice = "Pa&ge Properties";
  editor.Mouse(MouseKind::RightDown, editor.At({5000, 5000}));
  EXPECT_THAT(editor.menu, ElementsAre("(&Activate)", "(&Properties)", "-", "&Document Properties",
                                       "Pa&ge Properties"));
  // Over an empty place the properties are those of the page, which is handed over as an object.
  EXPECT_EQ(properties.opened, editor.document.CurrentPage());
  editor.Click({1500, 1500});
  // Selecting tells the control about the new object without opening it.
  EXPECT_EQ(properties.shown, box);

  editor.clipboard[IqvClipboardText] = "One\r\ntwo";
  editor.choice = "Pas&te";
  editor.Mouse(MouseKind::RightDown, editor.At({5000, 5000}));
  EXPECT_THAT(editor.menu, testing::IsSupersetOf({"&Activate", "&Copy", "Pas&te"}));
  // The text is pasted where the mouse opened the menu.
  EXPECT_EQ(editor.document.GetLastSelectedObject().Coordinates().left, 5000);
  EXPECT_THAT(SavedFile(editor.document).Ask("pdftotext {} -"), HasSubstr("One\ntwo"));

  // Drops the entries of the last menu, which would hide that no new one has come.
  editor.menu.clear();
  editor.document.Events().ContextSensitiveMenu.Add([](IqvEventSender*, EventArgs&) { return 0; });
  editor.Mouse(MouseKind::RightDown, editor.At({5000, 5000}));
  EXPECT_THAT(editor.menu, testing::IsEmpty());
}

TEST(Properties, AreShownOfAnyObjectWhenAHostAsks) {
  struct : IqvPropertiesCtrl {
    void SetObject(const IqvObject& object) override { shown = object; }
    bool AlwaysVisible() const override { return stays; }
    void SetAlwaysVisible(bool visible) override { stays = visible; }
    void DoModal() override { opened = "modal"; }
    void DoModeless() override { opened = "beside"; }
    IqvObject shown;
    bool stays = false;
    std::string opened;
  } properties;
  Editor editor;
  const IqvObject box = editor.Box({1000, 1000, 2000, 2000});
  // There is no control yet that could show them.
  EXPECT_FALSE(box.ShowProperties(true));
  editor.view->SetPropertiesCtrlInterface(&properties);
  for (const bool modal : {true, false}) {
    EXPECT_TRUE(box.ShowProperties(modal));
    EXPECT_EQ(properties.opened, modal ? "modal" : "beside");
  }
  EXPECT_EQ(properties.shown, box);
  EXPECT_FALSE(box.Selected());
  editor.view->PropertiesCtrlInterface()->SetAlwaysVisible(true);
  editor.Do(qvCommandToolDocumentProperties);
  // A control that stays visible must not be opened modally, which would set opened to "modal".
  EXPECT_EQ(properties.opened, "beside");
}

TEST(Clipboard, TakesPicturesAndRefusesDamagedBlocks) {
  Editor editor;
  editor.Box({1000, 1000, 2000, 2000});
  AddText(editor.document.CurrentPage(), "Hello", {1000, 3000, 4000, 4000});
  editor.document.SelectAllObjects(true);
  editor.Do(qvCommandToolCopy);
  EXPECT_EQ(editor.clipboard[IqvClipboardText], "Hello");
  const std::string block = editor.clipboard[objects_format];
  // Cuts the block at each possible length. The paste has to be refused even though the clipboard
  // still offers "Hello" as plain text. Length 0 is left out, as an empty string is also what a
  // missing format gives.
  for (std::size_t length = 1; length < block.size(); ++length) {
    editor.clipboard[objects_format] = block.substr(0, length);
    ASSERT_FALSE(editor.Do(qvCommandToolPaste)) << length;
  }
  editor.clipboard[objects_format] = block;
  editor.Do(qvCommandToolPaste);
  // Both objects come from one paste, and the single undo below takes both away again.
  EXPECT_EQ(editor.Objects().size(), 4u);
  editor.document.Undo();
  EXPECT_EQ(editor.Objects().size(), 2u);

  const std::vector<std::uint8_t> png = editor.document.GetCurrentPageAsImage(10);
  // Replaces the whole clipboard, so neither objects nor text are there to be preferred to the
  // picture.
  editor.clipboard = {{IqvClipboardPicture, std::string(png.begin(), png.end())}};
  ASSERT_TRUE(editor.Do(qvCommandToolPaste));
  EXPECT_NEAR(editor.Objects().back().Coordinates().Width(), editor.document.PageWidth() / 10, 20);
}

// With what no record tells: a blend mode, glyphs of a font of its own, ink, a stamp, and a link
// that leads to a second page.
IqvDocument OpenUnrecordable(const std::string& page_keys = {}) {
  // Object 7, the page that the link leads to, has a remark as a marker: it shows up in the
  // clipboard if copying the link takes its target along. The page keys let a test turn the first
  // page.
  return OpenObjects(
      {"<</Type/Catalog/Pages 2 0 R>>",
       "<</Type/Pages/Count 2/Kids[3 0 R 7 0 R]/MediaBox[0 0 200 200]>>",
       "<</Type/Page/Parent 2 0 R/Contents 4 0 R" + page_keys +
           "/Resources<</ExtGState<</G<</BM/Difference>>>>/Font<</F<</Type/Font/Subtype/Type3"
           "/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 65/LastChar 65/Widths[2]"
           "/Encoding<</Differences[65/A]>>/CharProcs<</A 5 0 R>>>>>>>>"
           "/Annots[<</Subtype/Ink/Rect[100 100 150 150]/C[0 0 1]/InkList[[100 100 150 150]]>>"
           "<</Subtype/Stamp/NM(seal)/Rect[100 20 180 60]/AP<</N 6 0 R>>>>"
           "<</Subtype/Link/Rect[0 0 9 9]/Border[0 0 0]/Dest[7 0 R/Fit]>>]>>",
       MakeStream("BT/F 10 Tf 10 150 Td(AA)Tj ET "
                  "1 0 0 rg 10 10 50 50 re f /G gs 1 1 0 rg 30 30 50 50 re f"),
       MakeStream("2 0 0 0 1 1 d1 0 0 1 1 re f"),
       MakeStream("0 1 0 rg 0 0 1 1 re f", "/Subtype/Form/BBox[0 0 2 2]"),
       "<</Type/Page/Parent 2 0 R/Remark(not copied)>>"});
}

IqvDocument OpenSquarePage() {
  // As large as the page above, 200 by 200 points, but with its origin at 50, 70, so that pasted
  // content has to be moved to look the same.
  return OpenObjects({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[50 70 250 270]>>"});
}

TEST(Clipboard, LosesNothingWithinADocumentOrInAnotherOne) {
  for (const char* const turn : {"", "/Rotate 90", "/Rotate 180"}) {
    SCOPED_TRACE(turn);
    Editor editor(OpenUnrecordable(turn)), other(OpenSquarePage());
    const Picture before = SavedFile(editor.document).Show(Reader::Mu);
    editor.document.SelectAllObjects(true);
    // Cut and pasted where it was, the content must not lose or shift anything, whichever way the
    // page is turned.
    ASSERT_TRUE(editor.Do(qvCommandToolCut) && editor.Do(qvCommandToolPaste));
    EXPECT_EQ(SavedFile(editor.document).Show(Reader::Mu).Difference(before), IqvRectangle());

    other.clipboard = editor.clipboard;
    // The source is gone before the paste, so the clipboard must hold all that the objects need,
    // such as fonts and forms.
    editor.document = MakeBlank();
    ASSERT_TRUE(other.Do(qvCommandToolPaste));
    // The target page isn't turned, so what comes from a turned page must be turned itself to look
    // as before.
    EXPECT_EQ(SavedFile(other.document).Show(Reader::Mu).Difference(before), IqvRectangle());
    EXPECT_EQ(other.clipboard[objects_format].find("not copied"), std::string::npos);
    EXPECT_EQ(other.document.UndoLevels(), 1);
  }
}

TEST(Clipboard, PicturesKeepTheirInksThroughSeveralCopies) {
  Editor first(OpenObjects(
      {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R"
       "/Resources<</XObject<</I 5 0 R>>>>>>",
       MakeStream("q 100 0 0 100 50 50 cm /I Do Q"),
       MakeStream("\x20\xFF\xFF\x20",
                  "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                  "/ColorSpace/DeviceCMYK/SMask 6 0 R"),
       MakeStream("\x80",
                  "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray")}));
  Editor second(OpenSquarePage()), third(OpenSquarePage());
  // Replaces the source after each copy, so the second one can draw only on what the first has
  // brought.
  const auto copy = [](Editor& from, Editor& to) {
    from.document.SelectAllObjects(true);
    from.Do(qvCommandToolCopy);
    to.clipboard = from.clipboard;
    EXPECT_TRUE(to.Do(qvCommandToolPaste));
    from.document = MakeBlank();
  };
  // Taken first, as copying empties the document.
  const Picture before = SavedFile(first.document).Show(Reader::Poppler);
  copy(first, second);
  copy(second, third);
  const SavedFile saved(third.document);
  EXPECT_EQ(saved.Show(Reader::Poppler).Difference(before), IqvRectangle());
  // The same look isn't enough: the picture must still have its four inks and its soft mask, and
  // not be converted to another colour space.
  EXPECT_THAT(saved.Ask("pdfimages -list {}"),
              testing::AllOf(HasSubstr("cmyk"), HasSubstr("smask")));
}

TEST(Objects, CopiesInAnotherDocumentOutliveTheirOwnOne) {
  IqvDocument source = OpenUnrecordable(), target = OpenSquarePage();
  // Edits a text in the file's own glyphs before copying, so the copy has to include a change as
  // well as the font.
  source.GetPage(1).Objects()[0].Attribute("Text").SetValue("AAA");
  const Picture before = SavedFile(source).Show(Reader::Mu);
  for (const IqvObject& object : source.GetPage(1).Objects())
    ASSERT_TRUE(target.GetPage(1).CreateObjectCopy(object));
  // Ends the source while its copies live on; the target is saved only afterwards.
  source = IqvDocument();
  const SavedFile saved(target);
  EXPECT_EQ(saved.Show(Reader::Mu).Difference(before), IqvRectangle());
  // The annotations must have stayed what they were, and not have become mere drawings on the
  // page.
  EXPECT_THAT(saved.Ask("qpdf --json {}"),
              testing::AllOf(HasSubstr("/Stamp"), HasSubstr("/InkList")));
}

TEST(Frames, OfAllObjectsShowForThoseWhoEditAndAskForThem) {
  Editor editor;
  AddText(editor.document.CurrentPage(), "Hi", {1000, 1000, 4000, 3000});
  const std::vector<std::uint32_t> plain = editor.Screen();
  editor.document.Attribute("ShowObjectsBorders").SetValue(2);
  EXPECT_FALSE(editor.Screen() == plain);
  editor.Do(qvCommandToolRunDocument);
  // The setting is still on, but a running document shows no frames.
  EXPECT_TRUE(editor.Screen() == plain);
}

TEST(Rights, OfAnEncryptedFileHoldInTheView) {
  IqvDocument source = MakePages(1);
  source.Encrypt256("owner", "user", IqvPermissions::qvEditAnnotationsAndFeilds);
  IqvDocument document;
  IqvMemoryStream file;
  source.Save(file);
  // Saving leaves the stream at its end, and opening has to read from its start.
  file.SetPosition(0);
  // Opened with the user's password, so the granted rights apply: annotations may be edited, but
  // the page's content may not.
  ASSERT_TRUE(document.Open(file, "user"));
  ShownDocument shown(std::move(document));
  // Finding selects the text, so the copy below is refused for want of the right and not of a
  // selection.
  shown.SendFind({.text = "Page"});
  ASSERT_EQ(shown.document.GetSelectedObjectCount(), 1);
  EXPECT_FALSE(shown.Do(qvCommandToolCopy));
  EXPECT_EQ(shown.document.UpdateCommandTool(qvCommandToolReplace),
            IqvCommandToolStatus::qvCommandToolStatusDisabled);
  shown.Do(qvCommandToolAnnotationMode);
  EXPECT_TRUE(shown.Do(qvCommandToolHighlight));
  EXPECT_FALSE(shown.Do(qvCommandToolField));
  FindText(shown.document.GetPage(1), "Page").SetSelected(true);
  shown.Press(IqvKey::Delete);
  shown.Press(IqvKey::Right);
  // Neither deleting nor moving the page's text may have had an effect, though it was selected.
  EXPECT_FALSE(shown.document.Modified());
}

// Only a document that is as its file can be appended.
TEST(Editor, WhatAnUndoTakesBackIsNoChange) {
  Editor editor(MakePages(1));
  ASSERT_TRUE(editor.Do(qvCommandToolFrame));
  editor.Drag({2000, 4000}, {4000, 5000});
  editor.Do(qvCommandToolSelect);
  editor.Click({3000, 4500});
  editor.Drag({3000, 4500}, {4000, 5500});
  editor.Drag({5000, 6000}, {6000, 7000});
  editor.Press(IqvKey::Right, {}, 3);
  ASSERT_TRUE(editor.Do(qvCommandToolCopy) && editor.Do(qvCommandToolPaste) &&
              editor.Do(qvCommandToolCut));
  // Drawing, moving, resizing, the held arrow key, pasting and cutting make six. Selecting and
  // copying are no steps.
  EXPECT_EQ(editor.document.UndoLevels(), 6);
  // The document differs from its file at this point, so appending it is refused with an
  // exception.
  EXPECT_THROW(MakePages(1).Append(editor.document), ArgumentException);
  while (editor.document.UndoLevels() > 0)
    ASSERT_TRUE(editor.document.Undo());
  EXPECT_TRUE(MakePages(1).Append(editor.document));
}

TEST(Editor, GoesOnAfterASaveWithCaretAndSelection) {
  Editor editor(MakePages(1));
  const IqvObject text =
      AddText(editor.document.CurrentPage(), "Dear Zoe", {2000, 4000, 6000, 4400});
  const auto save = [&] {
    IqvMemoryStream file;
    EXPECT_TRUE(editor.document.Save(file));
  };
  editor.DoubleClick({2400, 4150});
  editor.Press(IqvKey::End);
  editor.SendText("!");
  editor.Press(IqvKey::Home);
  // Selects "Dear" from the start, without the space behind it.
  editor.Press(IqvKey::Right, {.shift = true}, 4);
  save();
  // Saving takes over what was typed so far, although the editing hasn't ended.
  EXPECT_EQ(text.Attribute("Text").Value().ToString(), "Dear Zoe!");
  editor.SendText("Hello");
  editor.Press(IqvKey::Escape);
  // The new word has replaced the selected one, so caret and selection have outlasted the save.
  EXPECT_EQ(text.Attribute("Text").Value().ToString(), "Hello Zoe!");

  // Who only has selected it goes on with the next one.
  const IqvObject next = editor.Box({1000, 5000, 2000, 6000});
  // A single click selects the text without opening it for typing.
  editor.Click({2400, 4150});
  ASSERT_TRUE(text.Selected());
  save();
  editor.Press(IqvKey::Tab);
  EXPECT_TRUE(next.Selected());
}

// It is edited level, and doesn't run out of the window with that.
TEST(Editor, OfATurnedTextStaysInSight) {
  const std::string font =
      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
  // Turned by 180 degrees, the text starts at 740 and runs to the left. Laid level from there it
  // would have just 50 of the 790 points left.
  const char* const content =
      "BT /F 12 Tf -1 0 0 -1 740 200 Tm (Turned text that stands here) Tj ET";
  Editor editor(OpenBytes(MakeEqualPages(content, "/MediaBox[0 0 790 400]" + font)));
  // Counts the dark pixels, those with red, green and blue all below 0x40; the mask tests the two
  // highest bits of each.
  const auto count_ink = [&] {
    return std::ranges::count_if(editor.Screen(),
                                 [](std::uint32_t c) { return (c & 0xC0C0C0) == 0; });
  };
  const auto ink = count_ink();
  // The letters hang upside down from their baseline, which is 200 points from the top, so 203
  // lies on them.
  editor.DoubleClick({690 * 20, 203 * 20});
  EXPECT_EQ(editor.cursor, IqvCursor::Text);
  EXPECT_NEAR(double(count_ink()), double(ink), 80);  // another 300 are those of the lost words
}

}  // namespace

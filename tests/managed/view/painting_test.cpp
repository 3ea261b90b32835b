// What the window shows.
#include "tests/managed/view/shown_document.h"

namespace {

// How many pixels of the first page, as far as it shows, differ from those of the picture.
int CountDifferences(ShownDocument& shown, const IqvSurface& picture) {
  // At({}) gives the pixel where the page starts in the window, and the picture starts with the
  // page, so equal x and y match although the rows may differ in width. The picture must be at
  // least 590 by 560 pixels, as nothing here checks its size.
  const Pixel corner = shown.At({});
  const std::vector<std::uint32_t>& screen = shown.Screen();
  int count = 0;
  for (int y = 0; y < 560; ++y) {
    for (int x = 0; x < 590; ++x) {
      count += screen[(corner.y + y) * shown.Surface().width + corner.x + x] !=
               picture.pixels[y * picture.width + x];
    }
  }
  return count;
}

TEST(ViewPainting, ShowsThePageAsItIsDrawnWithEachRenderer) {
  ShownDocument shown(OpenExample("drawing"));
  std::vector<std::uint32_t> smooth(600 * 600, 0xFFFFFFFF), plain = smooth;
  shown.document.DrawCurrentPage({smooth, 600});
  shown.document.DrawAllObjects({{plain, 600}});
  // If both drawings were alike, the loop below could not tell which of them a renderer uses: 0
  // must give the plain one, 1 and 2 the smooth one.
  EXPECT_NE(smooth, plain);
  for (const int renderer : {0, 2, 1}) {
    shown.document.Attribute("ScreenRenderer").SetValue(renderer);
    EXPECT_EQ(CountDifferences(shown, {renderer == 0 ? plain : smooth, 600}), 0) << renderer;
  }
  const Pixel corner = shown.At({});
  EXPECT_EQ(shown.ColorAt({corner.x - 1, corner.y}), 0);
  EXPECT_EQ(shown.ColorAt({corner.x - 2, corner.y}), IqvColor(99, 99, 99));
}

TEST(ViewPainting, LeavesNothingStale) {
  for (const char* const name : {"letter", "drawing", "form"}) {
    SCOPED_TRACE(name);
    ShownDocument shown(OpenExample(name));
    const IqvObject box = AddBox(shown.document.GetPage(1), {3000, 3000, 5000, 4000}, 0xFF);
    shown.Design();
    // The steps build on each other and must keep their order: the click selects the box that the
    // drag then moves, and the label tool turns a later drag into the label that takes the typed
    // words.
    const std::function<void()> steps[] = {
        [&] {
          shown.Click({4000, 3500});
        },
        [&] {
          shown.Drag({4000, 3500}, {6010, 4170});
        },
        [&] { box.Attribute("StrokeWidth").SetValue(30); },
        [&] {
          shown.Drag({100, 100}, {11000, 9000});
        },
        [&] { shown.Press(IqvKey::Right, {}, 3); },
        [&] {
          shown.Click({50, 50});
        },
        [&] { shown.document.Undo(); },
        [&] { shown.document.SetZoomFactor(237); },
        [&] { shown.Do(qvCommandToolLabel); },
        [&] {
          shown.Drag({500, 2000}, {3000, 3000});
        },
        [&] { EXPECT_TRUE(shown.SendText("Some words that take more than one line")); },
        [&] { shown.Press(IqvKey::Backspace, {}, 20); },
        [&] { shown.view->Scroll(333, 777); },
        [&] { shown.document.SelectAllObjects(true); },
        [&] { shown.document.SelectAllObjects(false); },
        [&] { shown.Do(qvCommandToolRotateRight); },
        [&] { shown.view->SetReportView(qvReportViewFacingPagesContinuous); },
        [&] { shown.Do(qvCommandToolAppendPage); },
        [&] { shown.Wheel(-3, {.control = true}); },
        [&] { shown.document.ReachText(IqvReachTextOption::qvReachTextOptionStart, "e"); },
    };
    for (const auto& step : steps) {
      step();
      EXPECT_EQ(shown.CountStalePixels(), 0) << "step " << &step - steps;
    }
  }
}

TEST(ViewPainting, PaintsOnlyTheSurroundingsOfWhatMoves) {
  ShownDocument shown(OpenExample("letter"));
  const IqvObject box = AddBox(shown.document.GetPage(1), {3000, 3000, 5000, 4000}, 0xFF);
  shown.Design();
  box.SetSelected(true);
  const IqvObject text = FindText(shown.document.GetPage(1), "e");
  const std::function<void()> steps[] = {
      [&] { box.Redraw(); }, [&] { shown.SendKeyDown({IqvKey::Right}); }, [&] { text.Redraw(); },
      [&] {
        const IqvRectangle place = text.Coordinates();
        text.SetCoordinates({place.left + 20, place.top, place.right + 20, place.bottom});
      }};
  for (const auto& step : steps) {
    // Painting first clears what is still due, so the rectangles from Paint below come from the
    // step alone.
    shown.Screen();
    step();
    int area = 0;
    for (const IqvRectangle& rect : shown.Paint()) {
      // A rectangle that lies wholly within the top or the left ruler is left out of the area.
      const bool is_ruler = rect.right <= shown.ruler_depth || rect.bottom <= shown.ruler_depth;
      if (!is_ruler) area += rect.Width() * rect.Height();
    }
    // The lower bound rules out a step that paints nothing; the upper one is an eighth of the
    // window. Rectangles that overlap count twice.
    EXPECT_GT(area, 0);
    EXPECT_LT(area, 60'000) << "step " << &step - steps;  // of 480,000
  }
}

TEST(ViewPainting, ShowsTheWindowsOfOpenNotes) {
  ShownDocument shown(MakePages(1));
  const IqvObject note = shown.document.GetPage(1).CreateObject(qvObjectTypeStickyNote);
  const std::pair<const char*, int> attributes[] = {{"Note Left", 3000},  {"Note Top", 3000},
                                                    {"Note Right", 6000}, {"Note Bottom", 5000},
                                                    {"BackColor", 0xFF},  {"Open", 1}};
  for (const auto& [name, value] : attributes)
    note.Attribute(name).SetValue(value);
  // The point lies in the window of the note, which goes from 3000 to 6000 across and from 3000 to
  // 5000 down. That window belongs to the view, so the saved file must not show it there.
  EXPECT_EQ(shown.ColorAt(shown.At({4000, 4500})), 0xFF);
  EXPECT_NE(SavedFile(shown.document).Show(Reader::Poppler).ColorAt(4000, 4500), 0xFF);
  note.Attribute("Open").SetValue(false);
  EXPECT_EQ(shown.ColorAt(shown.At({4000, 4500})), IqvColor(255, 255, 255));
}

TEST(ViewPainting, ShowsChangesOnPagesThatAreNotCurrent) {
  ShownDocument shown(MakePages(2));
  shown.view->SetReportView(qvReportViewFacingPages);
  shown.document.SetZoomFactor(50);
  // Painted before the box is added, so the box appears only if a change on the second page makes
  // the window paint again while the first stays current.
  shown.Screen();
  AddBox(shown.document.GetPage(2), {3000, 3000, 5000, 4000}, 0xFF);
  EXPECT_EQ(shown.ColorAt(shown.At({4000, 3500, 2})), 0xFF);
}

TEST(ViewPainting, EndsAtThePaperUnlessToldOtherwise) {
  ShownDocument shown(MakePages(1));
  // The box lies half beyond the left edge of the paper. Without clipping its outer half shows,
  // while the point at 5000, below the box, stays gray.
  AddBox(shown.document.GetPage(1), {-1000, 3000, 1000, 4000}, 0xFF);
  EXPECT_EQ(shown.ColorAt(shown.At({-500, 3500})), IqvColor(99, 99, 99));
  shown.document.Attribute("ClipToBoundaries").SetValue(false);
  EXPECT_EQ(shown.ColorAt(shown.At({-500, 3500})), 0xFF);
  EXPECT_EQ(shown.ColorAt(shown.At({-500, 5000})), IqvColor(99, 99, 99));
}

TEST(ViewPainting, MarksTheEdgesOfWhatIsShownWhenAsked) {
  ShownDocument shown(MakePages(1));
  EXPECT_EQ(shown.ColorAt(shown.At({0, 3000})), IqvColor(255, 255, 255));
  shown.view->SetShowMargins(true);
  EXPECT_EQ(shown.ColorAt(shown.At({0, 3000})), IqvColor(240, 240, 240));
}

TEST(PageImages, ServeNearZoomsAndGoWithAChange) {
  ShownDocument shown(OpenExample("letter"));
  IqvDocument& document = shown.document;
  const std::vector<std::uint32_t> drawn = shown.Screen();
  document.Attribute("DrawAsImage").SetValue(true);
  EXPECT_TRUE(shown.Screen() == drawn);
  // Makes an image of the page at 100 and then changes the zoom. Pixels count as stale when they
  // come from that image enlarged: at 130 it still serves, at 131 the page is drawn anew.
  const auto is_enlarged_at = [&](int zoom) {
    document.SetZoomFactor(100);
    document.Refresh();
    shown.Screen();
    document.SetZoomFactor(zoom);
    return shown.CountStalePixels() != 0;
  };
  EXPECT_TRUE(is_enlarged_at(130));
  EXPECT_FALSE(is_enlarged_at(131));
  EXPECT_EQ(document.ZoomFactor(), 131);
  EXPECT_FALSE(document.Modified());

  AddBox(document.GetPage(1), {3000, 3000, 5000, 4000}, 0xFF);
  EXPECT_EQ(shown.ColorAt(shown.At({4000, 3500})), 0xFF);
  document.Attribute("DrawAsImage").SetValue(false);
}

TEST(PageImages, AreKeptForSoManyPages) {
  ShownDocument shown(MakePages(3));
  IqvDocument& document = shown.document;
  document.Attribute("DrawAsImage").SetValue(true);
  for (const int kept : {3, 2}) {
    document.Attribute("PagesInCache").SetValue(kept);
    document.SetZoomFactor(100);
    for (const int page : {1, 2, 3}) {
      document.SetCurrentPageNumber(page);
      shown.Screen();
    }
    // No painting may come between this line and the next, as it would make a new image of page 1
    // at 100. With three kept, the old image is enlarged to 120; with two, pages 2 and 3 have
    // pushed it out and the page is drawn anew.
    document.SetCurrentPageNumber(1);
    document.SetZoomFactor(120);
    EXPECT_EQ(shown.CountStalePixels() != 0, kept == 3);
  }
  document.Attribute("PagesInCache").SetValue(0);
  document.Attribute("DrawAsImage").SetValue(false);
}

// Each content has a fault, which is noted when it is read.
TEST(ViewPainting, ReadsOnlyThePagesInView) {
  // The page tree is object 2, left empty until the list of kids is known.
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "", MakeStream("/Missing Do")};
  std::string kids;
  for (int page = 0; page < 1000; ++page) {
    objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 400]/Contents 3 0 R>>");
    // Object numbers start at 1, so the size after adding a page is its number: the first page is
    // object 4.
    kids += std::to_string(objects.size()) + " 0 R ";
  }
  objects[1] = "<</Type/Pages/Count 1000/Kids[" + kids + "]>>";
  ShownDocument shown(OpenObjects(objects));
  shown.view->SetReportView(qvReportViewPageContinuous);
  shown.document.SetCurrentPageNumber(500);
  shown.Click({1000, 1000, 500});
  // The pages share one faulty content, so only the page number of an error tells which of them
  // was read. The set counts a page once, however often its fault is noted.
  std::set<int> read;
  for (const IqvObject& error : shown.document.Attribute("Errors").Value().ToObjects()) {
    if (error.Attribute("AdditionalInfo").Value().ToString().find("Missing") != std::string::npos)
      read.insert(error.Attribute("PageNumber").Value().ToInt());
  }
  EXPECT_THAT(read, testing::SizeIs(4));  // the first one, and those around the 500th
}

}  // namespace

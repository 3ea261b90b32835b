// Layout, zoom, scrolling and the bars.
#include <numbers>
#include <thread>

#include "tests/managed/view/shown_document.h"

namespace {

// Drives a shown document through layout, zoom, scrolling, scroll bars and rulers, and checks the
// result in logical units, pixels and colours. Each test builds its own document here, with pages
// of 12240 by 15840 units. At 100 percent 20 units make one pixel, so a page is 612 by 792 pixels,
// and the view keeps a gap of 30 pixels around a page that does not fit. Most expected numbers
// follow from these. Steps within a test build on each other, as zoom, position and current page
// carry over.
IqvDocument MakeLetterPages(int count) {
  IqvDocument document;
  document.SetPageWidth(12240);
  document.SetPageLength(15840);
  for (int number = 1; number <= count; ++number)
    document.AddPage(number);
  return document;
}

TEST(ViewLayout, PutsPagesWhereItsTypeSays) {
  ShownDocument shown(MakeLetterPages(3));
  const struct {
    IqvReportViewType type;
    bool is_stitched;
    IqvReportView::Size size;
    // The page whose corner is checked, and where that corner should lie in the whole layout.
    int page, x, y;
  } cases[] = {
      {qvReportViewPage, false, {12240, 15840}, 1, 0, 0},
      {qvReportViewPageContinuous, false, {12240, 48420}, 3, 0, 32280},
      {qvReportViewPageContinuous, true, {12240, 47520}, 3, 0, 31680},
      {qvReportViewFacingPages, false, {24780, 15840}, 2, 12540, 0},
      {qvReportViewFacingPagesContinuous, true, {24780, 32280}, 3, 0, 16140},
  };
  // Unstitched, each page in a column takes 15840 + 300 units, the last one too: 3 * 16140 =
  // 48420. Stitching drops the 300 in the single column, but the facing rows still start 16140
  // apart.
  for (const auto& c : cases) {
    shown.document.Attribute("StitchPagesInContinuousPageMode").SetValue(c.is_stitched);
    shown.view->SetReportView(c.type);
    EXPECT_EQ(shown.view->LogicalViewSize(), c.size);
    const auto page = shown.view->GetScreenCoordinates("Pages[" + std::to_string(c.page) + "]");
    EXPECT_EQ(shown.view->Rel2AbsX(page.left), c.x);
    EXPECT_EQ(shown.view->Rel2AbsY(page.top), c.y);
  }
  // A value that is no view type is ignored, so the type from the last row above stays.
  shown.view->SetReportView(IqvReportViewType(5));
  EXPECT_EQ(shown.view->ReportView(), qvReportViewFacingPagesContinuous);
  EXPECT_EQ(shown.view->GetScreenCoordinates("nobody"), (IqvRectangle{-1, -1, -1, -1}));

  shown.view->SetReportView(qvReportViewTable);
  EXPECT_EQ(shown.ColorAt({400, 300}), IqvColor(99, 99, 99));
  shown.Design();
  shown.Do(qvCommandToolNormalView);
  EXPECT_EQ(shown.document.ReportState(), IqvReportState::qvReportStateRun);
}

TEST(ViewLayout, CentresASmallPageAndKeepsAGapAroundALargeOne) {
  ShownDocument shown(MakeLetterPages(1), 1000, 600);
  // The 612 pixel page is centred in 1000: (1000 - 612) / 2 = 194.
  EXPECT_EQ(shown.view->Abs2RelX(0), 194);
  shown.view->MoveWindow(20, 20, 500, 600);
  EXPECT_EQ(shown.view->Abs2RelX(0), 30);
  // Scroll returns the distance really moved, cut off where the gap of 30 pixels shows beyond the
  // page: its right edge then lies at 500 - 30 = 470.
  EXPECT_EQ(shown.view->Scroll(1000, 0), 612 + 60 - 500);
  EXPECT_EQ(shown.view->Abs2RelX(12240), 470);
  EXPECT_EQ(shown.view->Scroll(-1000, 0), -172);
}

TEST(ViewZoom, FitsUntilTheUserZooms) {
  ShownDocument shown(MakeLetterPages(1));
  shown.document.SetScaleToWindow(IqvScaleType::qvScaleHorizontal);
  EXPECT_EQ(shown.document.ZoomFactor(), 119);
  // A new document starts with the zoom that the fit gave. The 10 percent that the resize below
  // leads to is not passed on in this way.
  EXPECT_EQ(IqvDocument().ZoomFactor(), 119);
  shown.view->MoveWindow(20, 20, 40, 600);
  // Fitting stops at 10 percent at the low end, and at 1000 for the tiny page below.
  EXPECT_EQ(shown.document.ZoomFactor(), 10);
  EXPECT_EQ(IqvDocument().ZoomFactor(), 119);

  // A tiny page is fitted as far as that goes, and only once.
  shown.view->MoveWindow(20, 20, 800, 600);
  shown.document.SetPageWidth(200);
  shown.Screen();
  EXPECT_EQ(shown.document.ZoomFactor(), 1000);
  EXPECT_THAT(shown.Paint(), testing::IsEmpty());

  // Zooming by hand ends the fitting, otherwise the next layout would undo it.
  shown.Wheel(-1, {.control = true});
  EXPECT_EQ(shown.document.ZoomFactor(), 988);
  EXPECT_EQ(shown.document.ScaleToWindow(), IqvScaleType::qvScaleNone);
  EXPECT_THROW(shown.document.SetZoomFactor(1001), ArgumentException);
}

TEST(ViewZoom, KeepsWhatIsLookedAt) {
  ShownDocument shown(MakeLetterPages(50));
  shown.view->SetReportView(qvReportViewPageContinuous);
  shown.document.SetCurrentPageNumber(40);
  const int top = shown.view->Rel2AbsY(0);
  shown.Do(qvCommandToolZoomIn);
  EXPECT_EQ(shown.document.ZoomFactor(), 110);
  // 20 units are one pixel at 100 percent, so rounding may shift the view no further than that.
  EXPECT_NEAR(shown.view->Rel2AbsY(0), top, 20);

  shown.document.SetZoomFactor(100);
  shown.Do(qvCommandToolZoomGlass);
  // The dragged frame is 200 by 150 pixels at 100 percent and fills the view of 800 by 600, which
  // makes 400 percent. Its top left corner moves to the corner of the view, next to the rulers.
  shown.Drag({2000, 2000, 40}, {6000, 5000, 40});
  EXPECT_EQ(shown.document.ZoomFactor(), 400);
  EXPECT_NEAR(shown.At({2000, 2000, 40}).x, shown.ruler_depth, 2);
  EXPECT_NEAR(shown.At({2000, 2000, 40}).y, shown.ruler_depth, 2);
  shown.Click({3000, 3000, 40}, {.control = true});
  EXPECT_EQ(shown.document.ZoomFactor(), 200);
  EXPECT_EQ(shown.cursor, IqvCursor::ZoomOut);

  // Only one of the two key presses may count: a step adds 10, so 200 becomes 210. This one comes
  // before the attribute is turned on.
  shown.Press(IqvKey::Plus, {.control = true});
  shown.document.Attribute("ZoomWithCtrlPlusMinusZero").SetValue(true);
  shown.Press(IqvKey::PadPlus, {.control = true});
  shown.document.Attribute("ZoomWithCtrlPlusMinusZero").SetValue(false);
  EXPECT_EQ(shown.document.ZoomFactor(), 210);
}

TEST(ViewScrolling, KeysTurnPages) {
  ShownDocument shown(MakeLetterPages(6));
  const auto pages_after = [&](std::initializer_list<IqvKey> keys) {
    std::vector<int> pages;
    for (const IqvKey key : keys) {
      shown.Press(key);
      pages.push_back(shown.document.CurrentPageNumber());
      // Every key must bring the top of the new page to 30 pixels below the ruler, not merely
      // change the page number.
      EXPECT_EQ(shown.At({0, 0, pages.back()}).y, shown.ruler_depth + 30);
    }
    return pages;
  };
  using enum IqvKey;
  for (const IqvReportViewType type : {qvReportViewPage, qvReportViewPageContinuous}) {
    shown.view->SetReportView(type);
    // The list ends with Home, so the next view type starts from page 1 again.
    EXPECT_THAT(pages_after({PageDown, End, PageDown, PageUp, Home}), ElementsAre(2, 6, 6, 5, 1));
  }
  shown.view->SetReportView(qvReportViewFacingPages);
  // PageDown moves by two pages, but from 5 it stops at the last page, 6. PageUp then goes two
  // back to 4, and the Backward command only one, to 3.
  EXPECT_THAT(pages_after({PageDown, PageDown, PageDown, PageUp}), ElementsAre(3, 5, 6, 4));
  shown.SendAppCommand(IqvAppCommand::Backward);
  EXPECT_EQ(shown.document.CurrentPageNumber(), 3);
}

TEST(ViewScrolling, TheWheelGoesThroughPages) {
  ShownDocument shown(MakeLetterPages(3));
  shown.Wheel(-3);
  // The page can scroll by 792 + 60 - 600 = 252 pixels. The wheel stops there first, and only a
  // further notch turns the page.
  EXPECT_EQ(shown.down->GetPos(), 252);
  shown.Wheel(-1);
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  EXPECT_EQ(shown.down->GetPos(), 0);
  shown.Wheel(1);
  EXPECT_EQ(shown.document.CurrentPageNumber(), 1);
  // Going back enters the previous page at its bottom, so that reading goes on where it left off.
  EXPECT_EQ(shown.down->GetPos(), 252);

  shown.view->SetReportView(qvReportViewPageContinuous);
  std::vector<qvRefreshEventReasons> reasons;
  shown.document.Events().Refresh.Add(
      [&](IqvEventSender*, EventArgs&) { reasons.push_back(shown.document.RefreshEventReason()); });
  shown.Wheel(-5);
  // At 600, page 1 ends 222 pixels down the view and page 2 starts at 237, so page 2 fills the
  // larger part.
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  EXPECT_EQ(shown.down->GetPos(), 600);
  // Scrolling and the page change arrive together in a single event.
  EXPECT_THAT(reasons, ElementsAre(qvRefreshEventReasons::qvRefreshPageScrolled |
                                   qvRefreshEventReasons::qvRefreshCurrentPageChanged));
  shown.Press(IqvKey::End);
  constexpr qvRefreshEventReasons has_scrolled{0x80000};
  EXPECT_EQ(reasons.back(), qvRefreshEventReasons::qvRefreshCurrentPageChanged | has_scrolled);
}

TEST(ViewScrolling, TheLastPageStaysCurrentWhereOthersShowMore) {
  ShownDocument shown(MakeLetterPages(9));
  shown.view->SetReportView(qvReportViewPageContinuous);
  shown.document.SetZoomFactor(20);
  shown.Press(IqvKey::End);
  // At 20 percent a page is about 158 pixels high, so earlier pages are in full view beside page
  // 9.
  EXPECT_EQ(shown.document.CurrentPageNumber(), 9);
}

TEST(ViewScrolling, HandAndFingersDragThePage) {
  ShownDocument shown(MakeLetterPages(1));
  shown.Do(qvCommandToolPanningMode);
  shown.Drag({5000, 5000}, {5000, 4000});
  // Dragging up by 1000 units moves the page 50 pixels. The finger adds 30 to that below.
  EXPECT_EQ(shown.down->GetPos(), 50);
  EXPECT_EQ(shown.cursor, IqvCursor::Hand);

  using enum IqvGestureEvent::Kind;
  shown.SendGesture({Begin, 300, 300});
  shown.SendGesture({Pan, 300, 270});
  EXPECT_EQ(shown.down->GetPos(), 80);
  for (const double distance : {50, 60, 70})
    shown.SendGesture({Zoom, 300, 270, distance});
  EXPECT_EQ(shown.document.ZoomFactor(), 120);
  for (const double angle : {0.5, 1.0, std::numbers::pi})
    shown.SendGesture({Rotate, 300, 270, angle});
  // The rotate events turn the page once, as a single undo step, and its width and height change
  // places.
  EXPECT_EQ(shown.document.UndoLevels(), 1);
  EXPECT_EQ(shown.view->LogicalViewSize(), (IqvReportView::Size{15840, 12240}));
}

TEST(ScrollBars, ScrollTheViewThroughTheHost) {
  ShownDocument shown(MakeLetterPages(1));
  IqvScrollBar& bar = *shown.down;
  // Pixels scrolled from the top, where the page starts 30 pixels down.
  const auto scrolled = [&] { return 30 - shown.view->Abs2RelY(0); };
  // Repeated line steps grow: 2, then 4, then 6 pixels.
  for (const int expected : {2, 6, 12}) {
    bar.OnScroll(IqvScrollCode::LineDown);
    EXPECT_EQ(scrolled(), expected);
  }
  bar.OnScroll(IqvScrollCode::PageDown);
  EXPECT_EQ(scrolled(), 252);
  bar.OnScroll(IqvScrollCode::ThumbTrack, -50);
  EXPECT_EQ(scrolled(), 0);

  shown.Mouse(MouseKind::LeftDown, {828, 100});
  // The drag goes on although the pointer leaves the bar sideways. 87 pixels of thumb travel
  // scroll half the range, 126 of 252.
  shown.Mouse(MouseKind::Move, {700, 187});
  shown.Mouse(MouseKind::LeftUp, {700, 187});
  EXPECT_EQ(scrolled(), 126);

  // An arrow repeats while it is held.
  shown.Mouse(MouseKind::LeftDown, {828, 612});
  EXPECT_EQ(scrolled(), 128);
  // RunTimers gives the time to wait before the next call. The loop ends at the first repeat,
  // which moves 4 pixels after the first 2.
  while (scrolled() == 128)
    std::this_thread::sleep_for(std::chrono::milliseconds(shown.RunTimers()));
  shown.Mouse(MouseKind::LeftUp, {828, 612});
  EXPECT_EQ(scrolled(), 132);
  EXPECT_EQ(shown.CountStalePixels(), 0);

  bar.SetExtent(-5);
  EXPECT_EQ(bar.GetPos(), 0);
  // The view must let go of a destroyed bar, and the reference above is invalid from here on.
  // Scrolling works without it: 252 - 132 = 120 pixels are left.
  shown.down.reset();
  EXPECT_EQ(shown.view->GetVertScrollBar(), nullptr);
  EXPECT_EQ(shown.view->Scroll(0, 1000), 120);
}

TEST(Rulers, MarkThePageAndTheSelectedObject) {
  ShownDocument shown(MakeLetterPages(1));
  shown.Design();
  AddBox(shown.document.GetPage(1), {2000, 3000, 4000, 5000}, 0).SetSelected(true);
  // The top byte is no part of the colour and gets dropped.
  shown.top_ruler->SetBackColor(IqvColor(1, 2, 3) | 0x7F000000);
  EXPECT_EQ(shown.top_ruler->BackColor(), IqvColor(1, 2, 3));
  EXPECT_EQ(shown.ColorAt({shown.At({-200, 0}).x, 6}), IqvColor(1, 2, 3));
  EXPECT_EQ(shown.ColorAt({shown.At({200, 0}).x, 6}), IqvColor(255, 255, 255));
  // The ruler marks must follow the scrolled page, so the places below are worked out after the
  // wheel turn.
  shown.Wheel(-1);
  EXPECT_EQ(shown.ColorAt({shown.At({4000, 0}).x, 18}), 0);
  EXPECT_EQ(shown.ColorAt({18, shown.At({0, 3000}).y}), 0);
  EXPECT_NE(shown.ColorAt({18, shown.At({0, 3100}).y}), 0);

  const Pixel half_inch{shown.At({720, 0}).x, 7};
  // Half an inch has no mark until the ruler counts in inches.
  EXPECT_NE(shown.ColorAt(half_inch), 0);
  shown.document.Attribute("MeasurementUnit").SetValue(IqvMeasurementUnit::Inches);
  shown.top_ruler->RefreshSizingGrips();
  EXPECT_EQ(shown.ColorAt(half_inch), 0);
  shown.document.Attribute("MeasurementUnit").SetValue(IqvMeasurementUnit::Millimeters);
}

}  // namespace

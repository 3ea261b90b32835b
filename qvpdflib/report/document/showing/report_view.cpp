/*
 * Keeps zoom, scroll position and page layout in step with the document, the window's size and the
 * settings, and converts places between twips and pixels. Changes from outside arrive through
 * Refresh or ComputeLayout, which lead to FollowGeometry: it fits the zoom first, then
 * NoticeGeometry compares the geometry with the last one and pulls the scroll position back into
 * range. Every change of scroll_ goes through ScrollTo, which clamps it and tells the window but
 * not the host; its callers report to the host. The current page belongs to the document, so
 * reached_page_ and page_in_view_ record whether a change of it still has to be followed by
 * scrolling.
 */
#include "report/document/showing/report_view.h"

#include <algorithm>

#include "platform/rounding.h"
#include "report/document/editing/text_editor.h"
#include "report/document/engine_state.h"
#include "report/document/report_doc.h"
#include "report/printing/preview_pages.h"

using Varkel::Folvane::IqvNavigateOption;
using Varkel::Folvane::IqvScaleType;

namespace {

// Places come from files and hosts; within this, their sums and conversions stay in their type.
int WithinLayout(std::int64_t place) {
  // This is 805,306,368. Two such places add up to 1,610,612,736, which still fits a 32-bit int.
  constexpr std::int64_t farthest = (1 << 29) + (1 << 28);
  return static_cast<int>(std::clamp(place, -farthest, farthest));
}

// How far to scroll so that as much as possible of a stretch shows, and its beginning in any case.
int DistanceIntoView(int from, int to, int size) {
  // With size 300, a stretch from 50 to 320 scrolls by 20, just enough to show its end. One from
  // 50 to 400 would need 100 but gets 50, so that its beginning stays in view. A negative
  // beginning is handled first because clamp needs an upper bound that is not below 0.
  return from < 0 ? from : std::clamp(to - size, 0, from);
}

}  // namespace

// The current page counts as reached from the start, so a first Refresh doesn't scroll unless the
// page has changed or a document was opened.
qvReportView::qvReportView(qvReportDoc& document)
    : document_(document), reached_page_(document.GetCurrentPageIndex()) {}

IqvControlContainer* qvReportView::GetContainer() const {
  return document_.GetContainer().Get();
}

// Without an editor there is nothing to end, which counts as success.
bool qvReportView::EndEdit() {
  IqvTextEditor* const editor = GetTextEditor();
  return !editor || editor->EndEdit();
}

void qvReportView::FireRefresh(Reason reason) {
  const qvContainerRef& host = document_.GetContainer();
  if (!host->GetAutoRefresh()) return;
  // Fire_Refresh carries no reason itself, so the document has to hold it before the event starts.
  document_.SetRefreshEventReason(reason, true);
  host->Fire_Refresh();
  document_.SetRefreshEventReason(Reason::qvRefreshReasonUnknown, false);
}

void qvReportView::Refresh(Reason reason) {
  using enum Reason;
  constexpr Reason of_pages = qvRefreshPageDeleted | qvRefreshPageAdded | qvRefreshDocumentOpened |
                              qvRefreshPageRotated | qvRefreshPagesMoved;
  constexpr Reason keeps_looks = qvRefreshZoomFactorChange | qvRefreshCurrentPageChanged |
                                 qvRefreshPageScrolled | qvRefreshPageScrolledIntoView |
                                 qvRefreshReportViewChange;
  // One reason outside of keeps_looks is enough to repaint everything, as a zoom change together
  // with an added page. No reason at all repaints too.
  if (reason == Reason() || (reason & ~keeps_looks) != Reason()) InvalidatePage(std::nullopt);
  // GetLayout notices by itself only that the rules differ, so a change of the pages has to drop
  // the layout before FollowGeometry measures it.
  if ((reason & of_pages) != Reason()) layout_.reset();
  FollowGeometry();
  const std::size_t current = document_.GetCurrentPageIndex();
  // MakePageCurrent is turning to this page, which is in view already. Taking it as reached keeps
  // the view from jumping to its top.
  if (current == page_in_view_) reached_page_ = current;
  if (current == reached_page_ && !Has(reason, qvRefreshDocumentOpened)) return;
  const qvPoint before = scroll_;
  ScrollViewToReachPage(current);
  constexpr Reason has_scrolled{0x80000};  // hosts know it as a number only
  // The extra reason is added only if reaching the page really moved the view.
  if (Has(reason, qvRefreshCurrentPageChanged) && scroll_ != before)
    document_.SetRefreshEventReason(has_scrolled, true);
}

// ---- Layout ----

void qvReportView::SetReportView(ViewType type) {
  if (type < ViewType::qvReportViewPage || type > ViewType::qvReportViewFacingPagesContinuous)
    return;
  // This comes before the comparison with the present type, so asking again for the same type
  // still puts the document into the Run state.
  if (type > ViewType::qvReportViewTable)
    document_.SetReportState(qvReportDoc::ReportState::qvReportStateRun);
  if (type == type_) return;
  EndEdit();
  type_ = type;
  // The new type's layout and zoom have to be settled before the page's position in it can be
  // scrolled to.
  FollowGeometry();
  ScrollViewToReachPage(document_.GetCurrentPageIndex());
  FireRefresh(Reason::qvRefreshReportViewChange);
}

// The rules are worked out anew at each call and compared with those of the kept layout. A rebuild
// replaces the object, so don't hold the reference across changes of the document or the type.
const qvPageLayout& qvReportView::GetLayout() const {
  const qvPageLayout::Rules rules(document_, type_);
  if (!layout_ || layout_->GetRules() != rules) layout_.emplace(document_, rules);
  return *layout_;
}

void qvReportView::ComputeLayout() {
  layout_.reset();
  // An empty geometry has a zoom of 0, which no real one has, so NoticeGeometry is sure to see a
  // change and to call OnGeometryChanged.
  geometry_ = {};
  FollowGeometry();
}

qvPoint qvReportView::GetGap() const {
  constexpr int widest = 1 << 12;
  const int gap = std::clamp(document_.GetSetting(u"MinimumGap").ToInteger(), 0, widest);
  // The titles of its rows stand beside a table document.
  return {document_.GetGrid() ? 4 * gap : gap, gap};
}

// At zoom 100 a pixel is 20 twips. A window 800 pixels wide holds 16000 twips, so a layout of
// 12000 gets 2000 on the left. One too wide for the window gets just the gap, 200 twips for 10
// pixels.
qvPoint qvReportView::GetMargins() const {
  const qvPoint client = GetClientSize(), size = GetLogicalViewSize(), gap = GetGap();
  return {std::max((ToTwips(client.x) - size.x) / 2, ToTwips(gap.x)),
          std::max((ToTwips(client.y) - size.y) / 2, ToTwips(gap.y))};
}

void qvReportView::FollowGeometry() {
  const int fitted =
      ComputeFitZoom(IqvScaleType(document_.GetSetting(u"ScaleToWindow").ToInteger()));
  // ApplyZoom calls NoticeGeometry itself, and not this method, so fitting happens once and can't
  // go round in circles.
  if (fitted != GetZoomFactor()) return ApplyZoom(fitted, std::nullopt);
  NoticeGeometry();
}

void qvReportView::NoticeGeometry() {
  const qvPageLayout& layout = GetLayout();
  const Geometry now{GetClientSize(), layout.GetSize(), GetGap(), layout.GetRules(),
                     GetZoomFactor()};
  // The new geometry is stored before anyone is told, so a call that comes back here from
  // OnGeometryChanged finds nothing new and stops.
  if (std::exchange(geometry_, now) == now) return;
  OnGeometryChanged();
  // Scrolling to the present position looks idle, but ScrollTo clamps it to the extent, which may
  // have shrunk.
  ScrollTo(scroll_.x, scroll_.y);
}

// ---- Zoom ----

int qvReportView::GetZoomFactor() const {
  // The setting may hold any number. The lower limit also keeps ToTwips from dividing by zero.
  return std::clamp(document_.GetSetting(u"ZoomFactor").ToInteger(), least_zoom, most_zoom);
}

HRESULT qvReportView::SetZoomFactor(int zoom, std::optional<qvPoint> anchor) {
  if (zoom < least_zoom || zoom > most_zoom) return E_INVALIDARG;
  EndEdit();
  if (zoom == GetZoomFactor()) return S_FALSE;
  // If fitting stayed on, the next FollowGeometry would replace the zoom that was just asked for.
  document_.KeepSetting(u"ScaleToWindow", IqvScaleType::qvScaleNone);
  ApplyZoom(zoom, anchor);
  return S_OK;
}

void qvReportView::ApplyZoom(int zoom, std::optional<qvPoint> anchor) {
  const qvPoint fixed = anchor.value_or(qvPoint());
  // This has to be taken at the old zoom and scroll position, before the setting changes.
  const qvPoint place = Rel2Abs(fixed);
  const qvPoint before = scroll_;
  document_.KeepSetting(u"ZoomFactor", zoom);
  constexpr int least_default = 71;
  // Zooms below 71 apply to this view but don't become the default.
  if (zoom >= least_default) qvEngineState().default_zoom = zoom;
  NoticeGeometry();
  // Margins and scroll position may have changed by now, so the place is converted afresh. With 10
  // pixels of gap and a scroll position of 100, pixel 110 is at 4000 twips at zoom 100. At zoom
  // 200 that lies at 310, so the view scrolls to 100 + 310 - 110 = 300.
  const qvPoint now = Abs2Rel(place);
  // A view that shows the beginning of the layout goes on doing so.
  ScrollTo(anchor || before.x != 0 ? scroll_.x + now.x - fixed.x : 0,
           anchor || before.y != 0 ? scroll_.y + now.y - fixed.y : 0);
  FireRefresh(Reason::qvRefreshZoomFactorChange);
}

// A scale that asks for no fitting, or a window without a size, gives the present zoom, which
// FollowGeometry takes as no change.
int qvReportView::ComputeFitZoom(IqvScaleType scale) const {
  using enum IqvScaleType;
  if (scale < qvScaleHorizontal || scale > qvScaleBoth) return GetZoomFactor();
  const qvPoint client = GetClientSize(), size = GetLogicalViewSize(), gap = GetGap();
  if (client.x == 0 || client.y == 0 || size.x == 0) return GetZoomFactor();
  constexpr int slack = 2;
  // For 800 pixels, a gap of 10 and a layout of 12000 twips this is 780 * 2000 / 12000 = 130, less
  // 2. The slack leaves room for rounding, so that the fitted layout doesn't need scrolling.
  const int across = MulDiv(twips_of_zoom, client.x - 2 * gap.x, size.x) - slack;
  const int down = MulDiv(twips_of_zoom, client.y - 2 * gap.y, size.y) - slack;
  const int zoom = scale == qvScaleHorizontal ? across
                   : scale == qvScaleVertical ? down
                                              : std::min(across, down);
  return std::clamp(zoom, least_zoom, most_zoom);
}

void qvReportView::ZoomToRect(const qvRect& rect) {
  if (rect.IsEmpty()) return;
  // The corner is kept in twips because its pixel means another place once the zoom has changed.
  const qvPoint corner = Rel2Abs({rect.left, rect.top}), client = GetClientSize();
  const int zoom = GetZoomFactor();
  // The larger ratio wins, so the rectangle covers the window both ways and may reach beyond it in
  // one. In a window of 800 by 600, one of 200 by 300 at zoom 100 gives 400 and 200, hence 400.
  const int filling =
      std::max(MulDiv(client.x, zoom, rect.Width()), MulDiv(client.y, zoom, rect.Height()));
  SetZoomFactor(std::min(filling, most_zoom));
  // The corner's distance from the window's corner is just how far to scroll.
  Scroll(Abs2Rel(corner));
}

// ---- Places ----

qvPoint qvReportView::Abs2Rel(qvPoint point) const {
  // The scroll position is taken off after rounding, so scrolling shifts everything by the same
  // whole pixels. Rel2Abs undoes the steps in reverse order.
  const qvPoint margins = GetMargins();
  return {ToPixels(WithinLayout(std::int64_t{point.x} + margins.x)) - scroll_.x,
          ToPixels(WithinLayout(std::int64_t{point.y} + margins.y)) - scroll_.y};
}

qvPoint qvReportView::Rel2Abs(qvPoint point) const {
  const qvPoint margins = GetMargins();
  return {WithinLayout(ToTwips(WithinLayout(std::int64_t{point.x} + scroll_.x))) - margins.x,
          WithinLayout(ToTwips(WithinLayout(std::int64_t{point.y} + scroll_.y))) - margins.y};
}

qvPoint qvReportView::GetPageOrigin(std::size_t page) const {
  const qvRect rect = GetLayout().GetPageRect(page);
  return Abs2Rel({rect.left, rect.top});
}

qvRect qvReportView::GetPageWindowRect(std::size_t page) const {
  const qvRect rect = GetLayout().GetPageRect(page);
  const qvPoint origin = GetPageOrigin(page);
  // Every pixel that the page touches.
  const auto pixels = [zoom = std::int64_t{GetZoomFactor()}](int twips) {
    // Rounds up: at zoom 100, 2001 twips take 101 pixels. The product is 64 bits wide because zoom
    // is.
    return static_cast<int>((twips * zoom + twips_of_zoom - 1) / twips_of_zoom);
  };
  return qvRect{0, 0, pixels(rect.Width()), pixels(rect.Height())}.Offset(origin.x, origin.y);
}

qvMatrix qvReportView::GetPageToWindow(std::size_t page) const {
  const double scale = double(GetZoomFactor()) / twips_of_zoom;
  const qvPoint origin = GetPageOrigin(page);
  return {scale, 0, 0, scale, double(origin.x), double(origin.y)};
}

qvPoint qvReportView::WindowToPage(std::size_t page, qvPoint point) const {
  const qvPoint origin = GetPageOrigin(page);
  return {WithinLayout(ToTwips(point.x - origin.x)), WithinLayout(ToTwips(point.y - origin.y))};
}

qvRect qvReportView::PageToWindow(std::size_t page, const qvRect& rect) const {
  const qvPoint origin = GetPageOrigin(page);
  const auto pixels = [&](int twips) { return ToPixels(WithinLayout(twips)); };
  // The edges are rounded relative to the page's corner and moved afterwards, so a rectangle keeps
  // its size in pixels wherever the page is scrolled.
  return qvRect{pixels(rect.left), pixels(rect.top), pixels(rect.right), pixels(rect.bottom)}
      .Normalized()
      .Offset(origin.x, origin.y);
}

qvRect qvReportView::RightRelRect(const qvRect& rect) const {
  return PageToWindow(document_.GetCurrentPageIndex(), rect);
}

qvRect qvReportView::GetScreenCoordinates(const qvPDFObject& object) const {
  const auto page = static_cast<std::size_t>(object.GetPage());
  if (object.GetType() == qvObjectTypePage) return GetPageWindowRect(page);
  return PageToWindow(page, qvRounded(object.GetCoveredRect()));
}

bool qvReportView::IsInWindow(const qvRect& rect) const {
  const qvPoint client = GetClientSize();
  return !rect.Intersected({0, 0, client.x, client.y}).IsEmpty();
}

std::optional<std::size_t> qvReportView::FindPageAt(qvPoint point) const {
  const qvPoint place = Rel2Abs(point);
  return GetLayout().FindPageAt(place);
}

std::vector<std::size_t> qvReportView::FindVisiblePages(int reach) const {
  const qvPoint client = GetClientSize();
  const qvRect area = qvRect{0, 0, client.x, client.y}.Inflated(reach, reach);
  // The band is a pixel wider on both sides to make up for rounding. The exact test in pixels
  // below then drops the pages that don't reach the area.
  const int top = Rel2Abs({0, area.top - 1}).y, bottom = Rel2Abs({0, area.bottom + 1}).y;
  std::vector<std::size_t> pages = GetLayout().FindPages(top, bottom);
  std::erase_if(
      pages, [&](std::size_t page) { return GetPageWindowRect(page).Intersected(area).IsEmpty(); });
  return pages;
}

// ---- Scrolling ----

qvPoint qvReportView::ComputeScrollExtent() const {
  const qvPoint client = GetClientSize(), size = GetLogicalViewSize(), gap = GetGap();
  // At zoom 100, 12000 twips are 600 pixels; with two gaps of 10 and a window of 500, 120 remain
  // to scroll.
  return {std::max(ToPixels(size.x) + 2 * gap.x - client.x, 0),
          std::max(ToPixels(size.y) + 2 * gap.y - client.y, 0)};
}

// Answers how far the view really went, which is less than asked at the ends. OnScrolled runs
// after scroll_ is set and is left out when nothing moved.
qvPoint qvReportView::ScrollTo(std::int64_t x, std::int64_t y) {
  const qvPoint extent = GetScrollExtent();
  const qvPoint now{std::clamp(WithinLayout(x), 0, extent.x),
                    std::clamp(WithinLayout(y), 0, extent.y)};
  const qvPoint by{now.x - scroll_.x, now.y - scroll_.y};
  scroll_ = now;
  if (by != qvPoint()) OnScrolled(by);
  return by;
}

qvPoint qvReportView::Scroll(qvPoint by, AtEnd at_end) {
  FollowGeometry();
  const qvPoint moved = ScrollTo(std::int64_t{scroll_.x} + by.x, std::int64_t{scroll_.y} + by.y);
  // The page turns only if the step couldn't move the view down or up at all. A step cut short by
  // the end stops there, and the next one turns.
  if (by.y != 0 && moved.y == 0 && at_end == AtEnd::TurnPage && TurnPageAtEnd(by.y)) return by;
  if (moved == qvPoint()) return moved;
  // The current page is settled before the host hears of the scrolling, so it finds the new one.
  FollowMostlyVisiblePage();
  FireRefresh(Reason::qvRefreshPageScrolled);
  return moved;
}

bool qvReportView::TurnPageAtEnd(int direction) {
  // Going back from page 0 wraps around to a huge number, which the comparison with the page count
  // refuses.
  const std::size_t page = document_.GetCurrentPageIndex() + (direction > 0 ? 1 : -1);
  if (type_ != ViewType::qvReportViewPage || page >= document_.GetPageCount() ||
      !document_.GetSetting(u"ScrollThroughPages").ToInteger()) {
    return false;
  }
  MakePageCurrent(page);
  // Going forward starts at the top of the new page, going back at its bottom, so that reading
  // continues where it left off.
  ScrollTo(scroll_.x, direction > 0 ? 0 : GetScrollExtent().y);
  FireRefresh(Reason::qvRefreshPageScrolled | Reason::qvRefreshCurrentPageChanged);
  return true;
}

void qvReportView::FollowMostlyVisiblePage() {
  if (!GetLayout().GetRules().IsContinuous() ||
      !document_.GetSetting(u"SetMostlyVisiblePageAsCurrentPage").ToInteger()) {
    return;
  }
  const qvPoint client = GetClientSize();
  const auto shown = [&](std::size_t page) {
    const qvRect part = GetPageWindowRect(page).Intersected({0, 0, client.x, client.y});
    return std::int64_t{part.Width()} * part.Height();
  };
  const std::vector<std::size_t> pages = FindVisiblePages();
  // Among pages that show equally much, the first in the list wins.
  if (!pages.empty()) MakePageCurrent(std::ranges::max(pages, {}, shown));
}

void qvReportView::MakePageCurrent(std::size_t page) {
  if (page == document_.GetCurrentPageIndex()) return;
  // Marks the page as in view while the document changes over, for Refresh to see. The former
  // value is put back afterwards, so nested calls don't lose the outer one.
  const std::optional<std::size_t> outer = std::exchange(page_in_view_, page);
  document_.SetCurrentPage(page);
  page_in_view_ = outer;
}

void qvReportView::ScrollIntoView(const qvRect& rect, Reach reach) {
  FollowGeometry();
  const qvRect place = RightRelRect(rect);
  const qvPoint client = GetClientSize();
  // Top leaves the gap free above the rectangle, and scrolls even if all of it shows already.
  const int down = reach == Reach::Top ? place.top - GetGap().y
                                       : DistanceIntoView(place.top, place.bottom, client.y);
  const qvPoint moved = ScrollTo(scroll_.x + DistanceIntoView(place.left, place.right, client.x),
                                 std::int64_t{scroll_.y} + down);
  if (moved != qvPoint()) FireRefresh(Reason::qvRefreshPageScrolled);
}

void qvReportView::ScrollViewToReachPage(std::size_t page) {
  reached_page_ = document_.GetCurrentPageIndex();
  const qvRect rect = GetLayout().GetPageRect(page);
  // The margins are left out on purpose of the sum: a page at 20000 twips scrolls to 1000 at zoom
  // 100, and with a gap of 10 pixels its corner stands 10 below the window's edge.
  ScrollTo(ToPixels(rect.left), ToPixels(rect.top));
}

void qvReportView::Navigate(IqvNavigateOption option) {
  const std::vector<std::size_t> pages = qvGetPreviewedPages(document_);
  if (pages.empty()) return;
  const std::size_t last = pages.size() - 1;
  const auto here = std::ranges::find(pages, document_.GetCurrentPageIndex());
  // Steps count within the previewed pages, not the page numbers. A current page that isn't among
  // them counts as the first.
  const std::size_t current =
      here == pages.end() ? 0 : static_cast<std::size_t>(here - pages.begin());
  const bool is_single =
      type_ == ViewType::qvReportViewPage || type_ == ViewType::qvReportViewPageContinuous;
  const std::size_t step = is_single ? 1 : 2;
  switch (option) {
    case IqvNavigateOption::PAGE_UP:
      return document_.SetCurrentPage(pages[current - std::min(current, step)]);
    case IqvNavigateOption::PAGE_DOWN:
      // Where a step of two would pass the end, it becomes one: with a last position of 9, going
      // down from 8 leads to 9, and from 9 it stays.
      return document_.SetCurrentPage(
          pages[std::min(current + (current + step <= last ? step : 1), last)]);
    case IqvNavigateOption::PAGE_HOME:
      return document_.SetCurrentPage(pages.front());
    case IqvNavigateOption::PAGE_END:
      return document_.SetCurrentPage(pages.back());
  }
}

// ---- The grid ----

void qvReportView::SetGridStep(int step) {
  constexpr int widest = 1 << 20;
  grid_step_ = std::clamp(step, 0, widest);
}

int qvReportView::SnapToGrid(int pixel, int direction) const {
  // A fine grid can round to nothing at a small zoom, as 40 twips at zoom 10; then nothing snaps.
  const int step = ToPixels(grid_step_);
  if (step < 1 || direction == 0) return pixel;
  const int rest = pixel % step;
  // Halfway between two lines, it stays behind.
  const bool rounds_up = direction > 0 ? 2 * rest > step : 2 * rest >= step;
  return pixel - rest + (rounds_up ? step : 0);
}

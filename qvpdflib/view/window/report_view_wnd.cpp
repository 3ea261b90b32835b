/*
 * Connects the document's view to a window, its scroll bars and rulers. Before each painting
 * PreparePaint brings the layout up to date, tells pages that they have come into sight or left
 * it, and then readies the painter. While painting runs, requests to invalidate or refresh are
 * dropped. Mouse and gestures go to their own handlers; commands are offered to the text editor
 * first and reach the view only when it declines.
 */
#include "view/window/report_view_wnd.h"

#include <algorithm>

#include "report/pages/report_page.h"
#include "report/search/text_search.h"
#include "view/commands/view_commands.h"
#include "view/editor/text_edit.h"
#include "view/input/activation.h"

qvReportViewWnd::qvReportViewWnd(qvReportDoc& document)
    : qvReportView(document), gestures_(*this), editor_(std::make_unique<qvTextEdit>(*this)) {}

qvReportViewWnd::~qvReportViewWnd() = default;

// An object of another document has no page number that means anything here, so the current page
// stands in for it.
std::size_t qvReportViewWnd::GetPageOf(const qvPDFObject& object) const {
  return object.GetDocument() == &GetDocument() ? static_cast<std::size_t>(object.GetPage())
                                                : GetDocument().GetCurrentPageIndex();
}

// ---- Following the document ----

void qvReportViewWnd::InvalidateMarks() {
  Invalidate();
  InvalidateRulers();
  GetDocument().GetContainer()->RefreshLowerRulers();
}

void qvReportViewWnd::InvalidateRulers() {
  for (const qvWeak<qvRulerBar>& ruler : {bars.horizontal_ruler, bars.vertical_ruler}) {
    if (ruler) ruler->Invalidate();
  }
}

void qvReportViewWnd::InvalidatePageRect(const qvRect& rect, std::size_t page) {
  // Otherwise something that changes as it is drawn could ask for another painting each time.
  if (painter_.IsPainting()) return;
  painter_.InvalidatePageRect(rect, page);
  constexpr int half_a_handle = 4;
  // The handles of a selected object reach beyond its rectangle, so the area is widened to repaint
  // them too.
  Invalidate(PageToWindow(page, rect).Inflated(half_a_handle, half_a_handle));
  if (GetDocument().GetSelectedObjectCount() > 0) InvalidateRulers();
  GetDocument().GetContainer()->RefreshLowerRulers();
}

void qvReportViewWnd::InvalidatePage(std::optional<std::size_t> page) {
  if (painter_.IsPainting()) return;
  painter_.InvalidatePage(page);
  // The whole window is repainted even when only one page is named; the number matters to the
  // painter alone.
  InvalidateMarks();
}

void qvReportViewWnd::Refresh(Reason reason) {
  if (painter_.IsPainting()) return;
  if (Has(reason, Reason::qvRefreshReportStateChange) ||
      Has(reason, Reason::qvRefreshDocumentOpened)) {
    // Mouse and hover let go of what they hold before the base class refreshes, so that nothing
    // from the former state is carried on.
    mouse_.Reset();
    hover_.Forget();
  }
  // Only a newly opened document drops this; a mere change of the report's state keeps it.
  if (Has(reason, Reason::qvRefreshDocumentOpened)) copied_ = {};
  qvReportView::Refresh(reason);
  InvalidateRulers();
}

// ---- Size and scrolling ----

qvPoint qvReportViewWnd::GetScrollExtent() const {
  // A bar's own extent takes precedence, and the computed one serves for a direction that has no
  // bar.
  const qvPoint own = ComputeScrollExtent();
  return {bars.horizontal ? bars.horizontal->GetExtent() : own.x,
          bars.vertical ? bars.vertical->GetExtent() : own.y};
}

void qvReportViewWnd::OnGeometryChanged() {
  // Ended before bars and marks follow the new layout, so no edit stays open at a place that no
  // longer fits.
  EndEdit();
  // The position is set last, after the range in which it has to lie. A window may lack either
  // bar.
  const auto adjust = [](qvScrollBar* bar, int extent, int page_size, int position) {
    if (!bar) return;
    bar->SetExtent(extent);
    bar->SetPageSize(page_size);
    bar->SetPos(position);
  };
  const qvPoint extent = ComputeScrollExtent(), size = GetClientSize(), at = GetScrollPosition();
  adjust(bars.horizontal.get(), extent.x, size.x, at.x);
  adjust(bars.vertical.get(), extent.y, size.y, at.y);
  InvalidateMarks();
  GetDocument().GetContainer()->AdjustScrollBars();
}

void qvReportViewWnd::OnScrolled(qvPoint by) {
  // The content moves against the scrolling: going down by 30 shifts it up by 30.
  ScrollWindow({-by.x, -by.y});
  if (bars.horizontal) bars.horizontal->SetPos(GetScrollPosition().x);
  if (bars.vertical) bars.vertical->SetPos(GetScrollPosition().y);
  InvalidateMarks();
}

void qvReportViewWnd::OnSize() {
  FollowGeometry();
}

// ---- Painting ----

void qvReportViewWnd::PreparePaint() {
  // The order matters: which pages are visible depends on the layout, and what the pages' handlers
  // change can still enter this painting.
  FollowGeometry();
  UpdateVisiblePages();
  painter_.Prepare();
}

void qvReportViewWnd::UpdateVisiblePages() {
  std::vector<qvWeak<qvReportPage>> now;
  for (const std::size_t index : FindVisiblePages())
    now.emplace_back(GetDocument().GetPage(index));
  // The new list is stored before any event fires, so a handler that leads back here doesn't set
  // off the same events again. It is stored during editing too, when no events fire, so these
  // aren't made up for later.
  const std::vector<qvWeak<qvReportPage>> before = std::exchange(visible_pages_, now);
  const auto tell = [&](const auto& pages, const auto& but, qvPageEvent event) {
    for (const qvWeak<qvReportPage>& page : pages) {
      // If pages 1 to 3 were visible and now 2 to 4 are, page 1 is told that it is invisible, then
      // page 4 that it is visible. The pointers are weak and checked one by one, because a handler
      // may remove a page.
      const bool is_new = std::find(but.begin(), but.end(), page) == but.end();
      if (is_new && page && page->IsInDocument() && !GetDocument().IsEditing())
        page->FireEvent(event);
    }
  };
  tell(before, now, qvPageEvent::Invisible);
  tell(now, before, qvPageEvent::Visible);
}

std::optional<PDFAppearance> qvReportViewWnd::GetMouseAppearance(const qvPDFObject& object) const {
  // Hovering changes only how an object is painted; at other times there is no such appearance to
  // report.
  return painter_.IsPainting() ? hover_.GetAppearance(object) : std::nullopt;
}

// ---- Input ----

bool qvReportViewWnd::OnMouse(const MouseEvent& event) {
  // The layout must be current before the point is matched to what lies under it.
  FollowGeometry();
  mouse_.OnMouse(event);
  return true;
}

bool qvReportViewWnd::OnGesture(const GestureEvent& event) {
  gestures_.OnGesture(event);
  return true;
}

bool qvReportViewWnd::OnAppCommand(AppCommand command) {
  qvReportDoc& document = GetDocument();
  document.SetCurrentPage(document.GetCurrentPageIndex() +
                          (command == AppCommand::Forward ? 1 : -1));
  return true;
}

bool qvReportViewWnd::OnFindReplace(const FindRequest& request) {
  EndEdit();
  qvTextSearch& search = GetDocument().GetSearch();
  const qvString text = qvString::FromUTF8(request.text);
  const qvString replacement = qvString::FromUTF8(request.replacement);
  const bool is_found = request.kind == FindRequest::Kind::FindNext
                            ? search.FindNext(text, request.match_case)
                        : request.kind == FindRequest::Kind::Replace
                            ? search.Replace(text, replacement, request.match_case)
                            : search.ReplaceAll(text, replacement, request.match_case) > 0;
  // A plain search changes nothing, so a refusal is asked about only after replacing.
  const bool is_refused = request.kind != FindRequest::Kind::FindNext && search.WasRefused();
  if (is_found && !is_refused) return true;
  // This is itself a search, made only when the first one found nothing. After a Replace it finds
  // the text from the top but doesn't replace it. ReplaceAll is left out.
  const bool is_above = !is_found && request.kind != FindRequest::Kind::ReplaceAll &&
                        search.FindFromTop(text, request.match_case);
  GetHooks().ShowMessage(is_refused ? "The text that was found can't be changed."
                         : is_above ? "The search went on from the top."
                                    : "The search item was not found.",
                         {});
  // Also true when nothing was found, since the user has been told.
  return true;
}

bool qvReportViewWnd::ActivateObject(qvPDFObject& object) {
  return qvActivateObject(*this, object);
}

std::optional<HRESULT> qvReportViewWnd::DoCommand(Command command) {
  // A command that the editor takes leaves the edit open. For others the edit ends first, so the
  // view's command doesn't run in the middle of it.
  if (const std::optional<HRESULT> result = editor_->DoCommand(command)) return result;
  EndEdit();
  return qvDoViewCommand(*this, command);
}

std::optional<qvReportView::Status> qvReportViewWnd::GetCommandStatus(Command command) {
  // Asks in the same order as DoCommand, so that the status belongs to whichever would carry the
  // command out, but without ending the edit.
  const auto status = editor_->GetCommandToolStatus(command);
  return status ? status : qvGetViewCommandStatus(*this, command);
}

// What a host does with whole pages: walk, change and show them.
#include <algorithm>
#include <cmath>
#include <ostream>

#include "dc/screen/canvas_png.h"
#include "dc/screen/windows_dc.h"
#include "managed/document.h"
#include "managed/inside/link.h"
#include "report/content/reading/page_content.h"
#include "report/document/hand_over.h"
#include "report/document/showing/current_page.h"
#include "report/document/showing/rendering.h"
#include "report/document/showing/report_view.h"
#include "report/pages/report_page.h"
#include "report/printing/preview_pages.h"
#include "report/tables/table_grid.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// Runs page work for the host inside callbacks that the session helpers call with the document.
// Page numbers count from 1 and go through IndexOf before the engine sees them; AddPage alone
// takes an index. Edits test a right before they touch the document and tell most failures as
// false, while drawing failures are thrown. Drawing goes through DrawOn, which copies the host's
// surface into a canvas, draws, and copies it back; DrawWithDevice puts a scaled device on top of
// that. Both setters of the current page share GoToPage.
constexpr char not_drawn[] = "Failed to draw the current page";

// Runs change(document), which answers a result code.
template <class Change>
bool ChangePages(const IqvDocument& handle, qvRight right, Change change) {
  return WithDocumentAtRest(handle, [&](qvReportDoc& document) {
    // The right is tested first, so without it change never runs and the host gets false.
    // SUCCEEDED takes every code that isn't negative, so S_FALSE counts as done.
    return qvPermits(document, right) && SUCCEEDED(change(document));
  });
}

// Throws OutOfRange where GetPagePtr answers null, so callers can use the reference without a
// test.
qvPDFPage& NeedPage(qvReportDoc& document, int page_number) {
  qvPDFPage* const page = document.Pdf().GetPagePtr(IndexOf(page_number));
  if (!page) throw IqvException(IqvException::OutOfRange);
  return *page;
}

// Where find(document) says.
template <class Find>
void GoToPage(const IqvDocument& handle, Find find) {
  WithDocument(handle, [&](qvReportDoc& document, Session& session) {
    const std::size_t page = find(document);
    // An index past the end is dropped silently: with 5 pages, 0 to 4 pass, and 5 leaves the
    // current page, the view and the host alone. Indexes are unsigned, so one that wrapped below 0
    // ends here too.
    if (page >= document.GetPageCount()) return;
    document.SetCurrentPage(page);
    // A document may have no view; its current page is changed all the same.
    if (qvReportView* const view = document.ResolveView())
      view->ScrollViewToReachPage(document.GetCurrentPageIndex());
    // Comes last, so whoever is told finds the new page already set and the view moved.
    session.RefreshParent(qvRefreshEventReasons::qvRefreshCurrentPageChanged);
  });
}

// Runs draw(document, canvas) on a canvas that begins as the surface, and ends in it.
template <class Draw>
void DrawOn(const IqvDocument& handle, const IqvSurface& surface, Draw draw) {
  // A negative width becomes 0 here, since the cast would make it a huge number.
  const auto width = static_cast<std::size_t>(std::max(surface.width, 0));
  // The test for 0 must stay in front of the remainder, which would divide by it. Only whole rows
  // pass: 12 pixels of width 4 make 3 rows, 13 pixels are refused.
  if (width == 0 || surface.pixels.empty() || surface.pixels.size() % width != 0)
    throw ArgumentException("IqvDocument::DrawCurrentPage: surface is invalid.");
  // Rows lie one after the other without a gap: with width 4, row 2 is pixels 8 to 11.
  const auto row = [&](int y) { return surface.pixels.subspan(y * width, width); };
  WithDocument(handle, [&](qvReportDoc& document) {
    qvCanvas canvas(surface.width, static_cast<int>(surface.pixels.size() / width));
    // The canvas takes over the host's pixels first, so what draw leaves untouched comes back
    // unchanged.
    for (int y = 0; y < canvas.Height(); ++y)
      std::ranges::copy(row(y), canvas.Row(y).begin());
    // Thrown before anything is copied back, so a failed drawing leaves the surface as it was.
    if (FAILED(draw(document, canvas))) throw IqvException(not_drawn);
    for (int y = 0; y < canvas.Height(); ++y)
      std::ranges::copy(canvas.Row(y), row(y).begin());
  });
}

// Here draw answers nothing; it can only fail by throwing. The one bad code comes from the test of
// the factors, and DrawOn turns it into an exception.
template <class Draw>
void DrawWithDevice(const IqvDocument& handle, const IqvWindowsDC& dc, Draw draw) {
  DrawOn(handle, dc.surface, [&](qvReportDoc& document, qvCanvas& canvas) {
    // One test of the smallest covers all three. It also keeps 0 out of the division by
    // scale_factor below.
    if (std::min({dc.drawing_unit, dc.zoom_factor, dc.scale_factor}) < 1) return E_INVALIDARG;
    const qvReportPage* const page = document.GetCurrentPage();
    // Without a current page, or without a PDF page behind it, the unit is 1 and changes nothing.
    const double unit = page && page->Pdf() ? page->Pdf()->GetUserUnit() : 1;
    // Begins with unit, a double, so the division keeps its fraction: unit 1, zoom 100 and scale
    // factor 200 give 0.5.
    const double scale = unit * dc.zoom_factor / dc.scale_factor;
    canvas.SetMatrix(qvMatrix::Scale(scale, scale));
    qvWindowsDC device(canvas);
    device.SetDrawingUnit(dc.drawing_unit);
    draw(document, device);
    return S_OK;
  });
}

}  // namespace

// ---- Walking ---------------------------------------------------------------------------

int IqvDocument::PageCount() const {
  return WithDocument(
      *this, [](qvReportDoc& document) { return static_cast<int>(document.GetPageCount()); });
}

// The host gets a handle tied to this session, not the engine's own page.
IqvPage IqvDocument::GetPage(int page_number) const {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    return IqvPage(Link::Handle(session, document.GetPage(IndexOf(page_number))));
  });
}

// Enters the document twice, first for the number and then for the page.
IqvPage IqvDocument::CurrentPage() const {
  return GetPage(CurrentPageNumber());
}

// The engine counts from 0: index 0 is told as page 1.
int IqvDocument::CurrentPageNumber() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    return static_cast<int>(document.GetCurrentPageIndex() + 1);
  });
}

void IqvDocument::SetCurrentPage(const IqvPage& page) {
  // A page that is gone or belongs to another document is ignored without an error. IsAlive comes
  // first, so a dead page isn't asked for its document.
  if (!page.IsAlive() || page.GetDocument() != this) return;
  GoToPage(*this, [&](qvReportDoc&) { return IndexOf(page.PageNumber()); });
}

void IqvDocument::SetCurrentPageNumber(int page_number) {
  // Unlike in SetCurrentPage, the index passes through qvFindPreviewedPage, so the page reached
  // may be another than the one named. Its answer still has to pass the test against the page
  // count in GoToPage.
  GoToPage(*this, [&](qvReportDoc& document) {
    return qvFindPreviewedPage(document, IndexOf(page_number));
  });
}

// ---- Changing --------------------------------------------------------------------------

bool IqvDocument::AddPage(int index) {
  // The index counts from 0, unlike the page numbers that DuplicatePage and DeletePage take.
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // An index below 0 lies beyond the end, too.
    return qvPermits(document, qvRight::Assemble) &&
           document.AddPage(static_cast<std::size_t>(index)) < document.GetPageCount();
  });
}

bool IqvDocument::DuplicatePage(int page_number) {
  return ChangePages(*this, qvRight::Assemble, [&](qvReportDoc& document) {
    return document.DuplicatePage(IndexOf(page_number));
  });
}

bool IqvDocument::DeletePage(int page_number, bool can_undo) {
  // Takes the answer of DeletePage as true or false, so ChangePages wouldn't do here: its
  // SUCCEEDED would count a 0 as success.
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return qvPermits(document, qvRight::Assemble) &&
           document.DeletePage(IndexOf(page_number), UndoableIf(can_undo));
  });
}

bool IqvDocument::MovePages(int page_number, int page_count, int destination) {
  return ChangePages(*this, qvRight::Assemble, [&](qvReportDoc& document) {
    // Tested before the count is cast to an unsigned type, where -1 would become the largest
    // number. The code makes ChangePages answer false.
    if (page_count < 1 || destination < 1) return E_INVALIDARG;
    return document.MovePages(IndexOf(page_number), static_cast<std::size_t>(page_count),
                              IndexOf(destination));
  });
}

bool IqvDocument::RotatePage(int page_number, IqvRotatePageOption option) {
  // The engine gets the option as its bare number, so the values of the enum matter, not just its
  // names.
  return ChangePages(*this, qvRight::Assemble, [&](qvReportDoc& document) {
    return document.RotatePage(IndexOf(page_number), static_cast<int>(option));
  });
}

bool IqvDocument::ScalePageContents(int page_number, int percent, IqvScalePageOption option) {
  // What alters the contents of a page needs Modify; adding, moving, turning and deleting pages
  // need Assemble.
  return ChangePages(*this, qvRight::Modify, [&](qvReportDoc& document) {
    return document.ScalePageContents(IndexOf(page_number), percent, option);
  });
}

bool IqvDocument::FlattenPageContents(int page_number, int dots_per_inch) {
  return ChangePages(*this, qvRight::Modify, [&](qvReportDoc& document) {
    return document.FlattenPageContents(IndexOf(page_number), dots_per_inch);
  });
}

bool IqvDocument::RasterizePageRange(int first_page, int last_page, int dots_per_inch,
                                     IqvRasterizeColorOption color,
                                     IqvImageCompressionConstants compression) {
  return ChangePages(*this, qvRight::Modify, [&](qvReportDoc& document) {
    // An empty range, such as 5 to 4, is a success that does nothing, even when its numbers name
    // no pages.
    if (first_page > last_page) return S_OK;
    // As first_page is no greater than last_page here, one lower and one upper test cover both
    // numbers.
    if (first_page < 1 || IndexOf(last_page) >= document.GetPageCount())
      throw ArgumentException("Invalid argument(s) for page range");
    for (int number = first_page; number <= last_page; ++number) {
      qvReportPage* const page = document.GetPage(IndexOf(number));
      // There is no way back in this loop: the pages before the one that stops it stay rasterized.
      if (!page) return E_FAIL;
      // Stricter than SUCCEEDED: S_FALSE counts as a failure here.
      if (page->Rasterize(dots_per_inch, color, static_cast<int>(compression)) != S_OK)
        throw ArgumentException("Page rasterization failed");
      // Set after each page rather than after the loop, so the document counts as modified even
      // when a later page fails.
      document.SetModified(true);
    }
    return S_OK;
  });
}

bool IqvDocument::SetPageNumbering(IqvPageNumbersPosition position, std::string_view font,
                                   int horizontal_margin, int vertical_margin, int color,
                                   int first_page, std::string_view format) {
  // The color is taken over as a COLORREF, which has red in its lowest byte: 255 is pure red.
  return WithRight(*this, qvRight::Modify, [&](qvReportDoc& document) {
    return SUCCEEDED(document.SetPageNumbering(
        position, qvString::FromUTF8(font), horizontal_margin, vertical_margin,
        static_cast<COLORREF>(color), first_page, qvString::FromUTF8(format)));
  });
}

// ---- Sizes -----------------------------------------------------------------------------

int IqvDocument::PageWidth() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetPageWidth(); });
}

int IqvDocument::PageLength() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetPageLength(); });
}

// Setting a size needs the right to assemble; PageWidth and PageLength ask for none.
bool IqvDocument::SetPageWidth(int width) {
  return WithRight(*this, qvRight::Assemble,
                   [&](qvReportDoc& document) { return SUCCEEDED(document.SetPageWidth(width)); });
}

bool IqvDocument::SetPageLength(int length) {
  return WithRight(*this, qvRight::Assemble, [&](qvReportDoc& document) {
    return SUCCEEDED(document.SetPageLength(length));
  });
}

IqvDocument::PageSize IqvDocument::GetPageSize(int page_number) const {
  return WithDocument(*this, [&](qvReportDoc& document) {
    // A missing page throws here, so a size that comes back is that of a real page.
    const qvPDFPage& page = NeedPage(document, page_number);
    const qvPDFPage::Size size = page.GetShownSize();
    // A PDF page may count in units larger than 1/72 inch. A page of 612 by 792 with a unit of 2
    // is told as 1224 by 1584.
    const double unit = page.GetUserUnit();
    return PageSize{size.width * unit, size.height * unit};
  });
}

// ---- Showing ---------------------------------------------------------------------------

bool IqvDocument::DrawPage(int page_number, std::ostream& png, double dots_per_inch) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    // Lives until the lambda ends, so it spans both the rendering and the writing.
    const qvLookOfUse look(document);
    const auto canvas =
        document.RenderPageToImage(IndexOf(page_number), {.dots_per_inch = dots_per_inch});
    // Asked after the rendering but before the first byte is written, so this failure leaves the
    // host's stream untouched.
    if (qvIsOverwritten(document)) return false;
    IqvStandardStream stream(png);
    const auto write = [&](std::span<const std::uint8_t> bytes) { return stream.Write(bytes); };
    // The canvas may be null, so it is tested before it is used. Rendering takes the exact
    // resolution, but the PNG is given a whole number: 95.6 becomes 96. When writing fails, the
    // stream may already hold a part of the picture.
    return canvas && qvWritePng(*canvas, write, static_cast<int>(std::lround(dots_per_inch))) &&
           stream.Flush();
  });
}

std::string IqvDocument::GetPageText(int page_number) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    // Called only for its exception: a missing page must not look like a page without text.
    NeedPage(document, page_number);
    return document.GetPageText(IndexOf(page_number));
  });
}

std::vector<std::uint8_t> IqvDocument::GetCurrentPageAsImage(int zoom) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    const qvLookOfUse look(document);
    std::vector<std::uint8_t> png;
    // Thrown, so that the host never gets an empty vector in place of a picture that failed.
    if (FAILED(qvGetCurrentPageAsImage(document, png, zoom))) throw IqvException(not_drawn);
    return png;
  });
}

void IqvDocument::DrawCurrentPage(const IqvSurface& surface) {
  // The zoom is read before DrawOn enters the document.
  DrawCurrentPageEx(surface, ZoomFactor());
}

void IqvDocument::DrawCurrentPageEx(const IqvSurface& surface, int zoom) {
  DrawOn(*this, surface, [&](qvReportDoc& document, qvCanvas& canvas) {
    return qvDrawCurrentPage(document, canvas, true, zoom);
  });
}

void IqvDocument::DrawAllObjects(const IqvWindowsDC& dc) {
  DrawWithDevice(*this, dc, [](qvReportDoc& document, qvDC& device) {
    document.DrawPageObjects(device, document.GetCurrentPageIndex());
  });
}

void IqvDocument::DrawAllRows(const IqvWindowsDC& dc) {
  DrawWithDevice(*this, dc, [](qvReportDoc& document, qvDC& device) {
    // Without a grid nothing is drawn, and the host's pixels come back as they were.
    if (qvTableGrid* const grid = document.GetGrid()) grid->DrawAllRows(device);
  });
}

void IqvDocument::DrawCurrentPageRT(const IqvSurface& surface, int scroll_x, int scroll_y) {
  DrawCurrentPageRTEx(surface, scroll_x, scroll_y, 1);
}

void IqvDocument::DrawCurrentPageRTEx(const IqvSurface& surface, int scroll_x, int scroll_y,
                                      float scale) {
  // The scale and the scroll position go to the engine as they are; no matrix is set here, unlike
  // in DrawWithDevice.
  DrawOn(*this, surface, [&](qvReportDoc& document, qvCanvas& canvas) {
    return qvDrawCurrentPageRT(document, canvas, scale, {scroll_x, scroll_y});
  });
}

}  // namespace Varkel::Folvane

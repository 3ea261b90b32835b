/*
 * Paints in layers and finds out when the window needs it. Prepare compares what is marked with
 * the last time and lets the page tiles follow the view; Paint then lays down backdrop, frames,
 * pages, table marks, handles and feedback. Marks are drawn afresh on the window's canvas each
 * time and never enter the tiles, so a new selection costs no page drawing. Feedback comes last
 * because it inverts what lies below it.
 */
#include "view/painting/view_painter.h"

#include "dc/screen/windows_dc.h"
#include "platform/rounding.h"
#include "report/content/reading/page_content.h"
#include "report/pages/report_page.h"
#include "report/search/text_search.h"
#include "view/input/drag.h"
#include "view/painting/table_marks.h"
#include "view/window/report_view_wnd.h"

namespace {

constexpr std::uint32_t backdrop_color = 0xFF636363;

// Runs draw(dc) on a device for the twips of a page; the corner is that of the window.
template <class Draw>
void DrawOnPage(const qvReportView& view, std::size_t page, qvCanvas& canvas, qvPoint corner,
                Draw draw) {
  const qvMatrix former = canvas.GetMatrix();
  // From twips to window pixels, then on by the corner, which lets the same drawing go to a canvas
  // that holds only a part of the window.
  canvas.SetMatrix(view.GetPageToWindow(page).Then(qvMatrix::Translation(corner.x, corner.y)));
  {
    // The braces end the device while its matrix is still set.
    qvWindowsDC dc(canvas);
    dc.zoom = view.GetZoomFactor();
    draw(dc);
  }
  canvas.SetMatrix(former);
}

// Those who edit may ask for a frame around every object, of the document and of its template.
void DrawObjectFrames(qvReportDoc& document, std::size_t page, qvDC& dc) {
  using enum Varkel::Folvane::IqvShowObjectsBorders;
  // A set of bits, one for each kind; 0 for those who don't edit, so that both kinds are skipped.
  const int wanted =
      document.IsEditing() ? document.GetSetting(u"ShowObjectsBorders").ToInteger() : 0;
  for (const auto kind : {qvShowInTemplate, qvShowInMain}) {
    if ((wanted & static_cast<int>(kind)) == 0) continue;
    qvReportPage* const sheet =
        kind == qvShowInMain ? document.GetPage(page) : document.GetTemplatePage(page);
    if (!sheet) continue;
    for (const qvRef<qvPDFObject>& object : sheet->GetObjects())
      object->DrawFocusFrame(dc, qvRGB(160, 160, 160), true);
  }
}

}  // namespace

qvViewPainter::qvViewPainter(qvReportViewWnd& view) : view_(view), pages_(view) {}

void qvViewPainter::Prepare() {
  qvReportDoc& document = view_.GetDocument();
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  // The pointers are kept to be compared, not followed, so it doesn't matter if an object is gone
  // by the next call.
  const Marked now{{selected.begin(), selected.end()},
                   document.FindSelectedCells() != nullptr,
                   document.GetSearch().HasMatch()};
  // The record only says that there are selected cells, not which, so with cells the marks count
  // as changed each time.
  const bool has_same_marks = std::exchange(marked_, now) == now && !now.has_cells;
  if (!has_same_marks) view_.InvalidateRulers();
  // FollowView has to stand first: it drops tiles and takes over the zoom, which must happen even
  // when the marks alone call for a repaint.
  if (!pages_.FollowView() || !has_same_marks) view_.Invalidate();
}

void qvViewPainter::Paint(const qvPainting& painting) {
  // Resets the flag on every way out, also when an exception leaves the function.
  struct Painting {
    bool& flag;
    ~Painting() { flag = false; }
  } const while_painting{is_painting_ = true};
  painting.Fill(painting.area, backdrop_color);
  const std::vector<std::size_t> pages = pages_.FindPages();
  // All frames before the first page, so that no shadow falls on a neighbouring page.
  for (const std::size_t page : pages)
    DrawPageFrame(painting, page);
  for (const std::size_t page : pages)
    PaintPage(painting, page);
  qvDrawTableMarks(view_, painting);
  DrawMarks(painting);
  DrawFeedback(painting);
}

void qvViewPainter::PaintPage(const qvPainting& painting, std::size_t page) {
  try {
    pages_.Paint(painting, page);
  } catch (const std::exception& failure) {
    // What was drawn so far stays, so this comes once, and the other pages still show.
    const qvReportDoc::PageReading reading(view_.GetDocument(), static_cast<std::int32_t>(page));
    view_.GetDocument().AddError(0, {}, {}, E_FAIL, qvString::FromUTF8(failure.what()), 0);
  }
  // Outside the try block, so that a page that failed gets its margins too.
  if (view_.shows_margins) DrawMargins(painting, page);
}

void qvViewPainter::DrawPageFrame(const qvPainting& painting, std::size_t page) const {
  // Without a gap the pages join into one strip, which frames would cut.
  const bool is_stitched = view_.GetLayout().GetRules().gap.y == 0;
  if (is_stitched) return;
  constexpr int shadow = 3;
  const qvRect frame = view_.GetPageWindowRect(page).Inflated(1, 1);
  painting.Frame(frame, 1, qvSystemColor::Black);
  // The right strip reaches past the bottom and fills the corner: for a frame of 100 by 200 at 0,
  // it covers 100 to 103 by 3 to 203, the lower one 3 to 100 by 200 to 203.
  painting.Fill({frame.right, frame.top + shadow, frame.right + shadow, frame.bottom + shadow},
                qvSystemColor::Black);
  painting.Fill({frame.left + shadow, frame.bottom, frame.right, frame.bottom + shadow},
                qvSystemColor::Black);
}

// Along the edges of the crop box, as far as the paper goes.
void qvViewPainter::DrawMargins(const qvPainting& painting, std::size_t page) const {
  const qvPDFPage* const pdf = view_.GetDocument().Pdf().GetPagePtr(page);
  if (!pdf) return;
  const qvRect paper = view_.PageToWindow(page, qvRounded(qvPaperAreaOf(*pdf)));
  const qvRect crop = view_.GetPageWindowRect(page);
  // The right edge is exclusive, so the last column inside lies one before it.
  for (const int x : {crop.left, crop.right - 1})
    painting.Fill({x, paper.top, x + 1, paper.bottom}, qvSystemColor::ButtonFace);
  for (const int y : {crop.top, crop.bottom - 1})
    painting.Fill({paper.left, y, paper.right, y + 1}, qvSystemColor::ButtonFace);
}

void qvViewPainter::DrawMarks(const qvPainting& painting) const {
  qvReportDoc& document = view_.GetDocument();
  // Without the setting the list is empty, but frames and the search mark are still drawn.
  const std::vector<qvPDFObject*> selected =
      document.GetSetting(u"DrawObjectSizingGrips").ToInteger() ? document.GetSelectedObjects()
                                                                : std::vector<qvPDFObject*>();
  for (const std::size_t page : pages_.FindPages()) {
    DrawOnPage(view_, page, painting.canvas, painting.origin, [&](qvDC& dc) {
      DrawObjectFrames(document, page, dc);
      document.GetSearch().DrawMark(dc, page);
      for (qvPDFObject* const object : selected) {
        // The matrix is that of one page; handles from another would land in the wrong place.
        if (view_.GetPageOf(*object) == page) object->DrawHandles(dc);
      }
    });
  }
  // Buttons and lists have no editor that would show that they have the focus.
  const IqvTextEditor* const editor = view_.GetTextEditor();
  const qvPDFObject* const active =
      editor && editor->GetEditedObject() ? nullptr : document.GetActiveObject();
  if (active && view_.GetLayout().Shows(view_.GetPageOf(*active))) {
    painting.Frame(view_.GetScreenCoordinates(*active).Inflated(2, 2), 1,
                   qvSystemColor::ButtonShadow);
  }
}

// With exclusive or, so that it shows on every colour.
void qvViewPainter::DrawFeedback(const qvPainting& painting) const {
  qvDrag* const drag = view_.GetMouse().GetDrag();
  if (!drag || !view_.GetLayout().Shows(drag->GetPage())) return;
  const qvRect& area = painting.area;
  // Only as large as the painted area, and blank at first: below, a pixel that isn't 0 means that
  // the drag drew there.
  qvCanvas shape(area.Width(), area.Height());
  // Moved back by the area's corner: with the area at 200, window x 250 becomes 50.
  DrawOnPage(view_, drag->GetPage(), shape, {-area.left, -area.top},
             [&](qvDC& dc) { drag->DrawFeedback(dc); });
  for (int y = 0; y < shape.Height(); ++y) {
    const std::span<const std::uint32_t> drawn = shape.Row(y);
    const std::span<std::uint32_t> pixels = painting.canvas.Row(painting.origin.y + area.top + y)
                                                .subspan(painting.origin.x + area.left);
    // The shape decides, not its colour: each pixel drawn flips the same bits. The mask leaves the
    // top byte of the canvas as it is.
    for (std::size_t x = 0; x < drawn.size(); ++x)
      pixels[x] ^= drawn[x] != 0 ? qvSystemColor::ButtonShadow & 0xFFFFFF : 0;
  }
}

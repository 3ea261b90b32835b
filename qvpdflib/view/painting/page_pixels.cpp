/*
 * Keeps each page as tiles of at most 1280 pixels a side, counted from the page's corner, so that
 * scrolling leaves them valid. FollowView comes before painting, because it takes over the zoom
 * and settings that the other methods read from look_. Invalidate only marks parts as stale; Paint
 * draws them when they are next wanted, through Refresh and Draw.
 */
#include "view/painting/page_pixels.h"

#include <algorithm>

#include "dc/screen/windows_dc.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/document/showing/report_view.h"

namespace {

// An ordinary page at the usual zoom is one tile.
constexpr int tile_size = 1280;
// How far beyond the paper things are shown, in documents that don't end there; pixels.
constexpr int beyond_paper = 640;

}  // namespace

qvPagePixels::qvPagePixels(qvReportView& view) : view_(view), images_(view.GetDocument()) {}

bool qvPagePixels::FollowView() {
  qvReportDoc& document = view_.GetDocument();
  const Look look{view_.GetZoomFactor(),
                  zwRenderingEngines::Renderer(document.GetSetting(u"ScreenRenderer").ToInteger()),
                  document.GetSetting(u"ClipToBoundaries").ToInteger() != 0,
                  document.GetSetting(u"DrawAsImage").ToInteger() != 0};
  if (!look.uses_images) images_.Discard(std::nullopt);
  // The new look is stored and the former one compared. Tiles count in pixels of their zoom, so
  // none survives a change.
  if (std::exchange(look_, look) != look) {
    tiles_.clear();
    return false;
  }
  const std::vector<std::size_t> pages = FindPages();
  std::erase_if(tiles_, [&](const auto& entry) {
    const std::size_t page = std::get<0>(entry.first);
    const qvPoint origin = view_.GetPageOrigin(page);
    return std::ranges::count(pages, page) == 0 ||
           !view_.IsInWindow(entry.second.rect.Offset(origin.x, origin.y));
  });
  return true;
}

std::vector<std::size_t> qvPagePixels::FindPages() const {
  constexpr int frame_and_handles = 8;
  return view_.FindVisiblePages(look_.ends_at_paper ? frame_and_handles : beyond_paper);
}

qvRect qvPagePixels::GetPaper(std::size_t page) const {
  const qvRect rect = view_.GetPageWindowRect(page);
  return {0, 0, rect.Width(), rect.Height()};
}

void qvPagePixels::Paint(const qvPainting& painting, std::size_t page) {
  const int apron = look_.ends_at_paper ? 0 : beyond_paper;
  const qvRect sheet = GetPaper(page).Inflated(apron, apron);
  const qvPoint origin = view_.GetPageOrigin(page);
  // From the window to the page's pixels. Cutting it to the sheet also keeps the remainder in
  // first() from being negative.
  const qvRect wanted = painting.area.Offset(-origin.x, -origin.y).Intersected(sheet);
  if (wanted.IsEmpty()) return;
  // The last tile edge at or before from. With an apron the sheet begins at -640, so 1000 gives
  // 1000 - 1640 % 1280 = 640.
  const auto first = [](int from, int edge) { return from - (from - edge) % tile_size; };
  for (int top = first(wanted.top, sheet.top); top < wanted.bottom; top += tile_size) {
    for (int left = first(wanted.left, sheet.left); left < wanted.right; left += tile_size) {
      const qvRect rect = sheet.Intersected({left, top, left + tile_size, top + tile_size});
      Tile& tile = tiles_[{page, left, top}];
      // A new entry has an empty rectangle, so this catches new tiles as well as those at an edge
      // that moved when the page changed its size.
      if (tile.rect != rect)
        tile = {rect, rect, std::make_unique<qvCanvas>(rect.Width(), rect.Height())};
      if (!tile.stale.IsEmpty()) Refresh(tile, page);
      painting.Lay(*tile.pixels, {origin.x + left, origin.y + top});
    }
  }
}

// What a clip cuts comes out a shade different, so a part is drawn on a whole tile and taken from
// there.
void qvPagePixels::Refresh(Tile& tile, std::size_t page) {
  // Cleared before drawing: if that throws, the next paint doesn't try again, and what is
  // invalidated meanwhile isn't lost.
  const qvRect stale = std::exchange(tile.stale, {});
  if (stale == tile.rect) return Draw(*tile.pixels, tile.rect, stale, page);
  qvCanvas whole(tile.rect.Width(), tile.rect.Height());
  Draw(whole, tile.rect, stale, page);
  const qvRect box = stale.Offset(-tile.rect.left, -tile.rect.top);
  for (int y = box.top; y < box.bottom; ++y)
    std::ranges::copy(whole.Row(y).subspan(box.left, box.Width()), &tile.pixels->Row(y)[box.left]);
}

void qvPagePixels::Draw(qvCanvas& canvas, const qvRect& rect, const qvRect& stale,
                        std::size_t page) {
  // Pixels outside the paper get no white below, so what an earlier drawing left there has to go.
  for (int y = 0; y < canvas.Height() && !look_.ends_at_paper; ++y)
    std::ranges::fill(canvas.Row(y), 0);
  canvas.FillPixels(GetPaper(page).Intersected(stale).Offset(-rect.left, -rect.top),
                    {.color = qvSystemColor::White});
  // Pixels in a twip: 0.05 at zoom 100, where 1440 twips take 72 pixels.
  const double scale = look_.zoom / 2000.0;
  canvas.SetMatrix({scale, 0, 0, scale, -double(rect.left), -double(rect.top)});

  // Those who edit see marks that no picture of the page has.
  bool has_image = false;
  if (look_.uses_images && look_.ends_at_paper && !view_.GetDocument().IsEditing()) {
    has_image = images_.DrawPageImage(canvas, page, look_.zoom);
    // The picture is made on the spot. If limits or a failure prevent it, the content is drawn in
    // the ordinary way.
    if (!has_image) {
      images_.Enqueue(page);
      images_.Flush(look_.zoom);
      has_image = images_.DrawPageImage(canvas, page, look_.zoom);
    }
  }
  const auto dc = zwRenderingEngines::MakeScreenDC(canvas, look_.renderer);
  const auto twips = [&](int pixels) { return static_cast<float>(pixels / scale); };
  // A pixel more on each side, so that rounding leaves out nothing that touches the edge.
  dc->visible = {twips(stale.left - 1), twips(stale.top - 1), twips(stale.right + 1),
                 twips(stale.bottom + 1)};
  dc->zoom = look_.zoom;
  view_.GetDocument().DrawPageObjects(*dc, page,
                                      {.content = !has_image, .marks = false, .notes = true});
}

void qvPagePixels::Invalidate(std::size_t page, const qvRect& twips) {
  const auto pixels = [&](int length) { return MulDiv(length, look_.zoom, 2000); };
  // The margin makes up for rounding and soft edges: at zoom 100, 1000 to 2000 twips become 50 to
  // 100 pixels, then 48 to 102.
  const qvRect rect =
      qvRect{pixels(twips.left), pixels(twips.top), pixels(twips.right), pixels(twips.bottom)}
          .Inflated(2, 2);
  for (auto& [key, tile] : tiles_) {
    if (std::get<0>(key) == page) tile.stale = tile.stale.United(rect.Intersected(tile.rect));
  }
}

void qvPagePixels::Invalidate(std::optional<std::size_t> page) {
  // Otherwise Draw could lay down an outdated picture.
  images_.Discard(page);
  for (auto& [key, tile] : tiles_) {
    if (!page || std::get<0>(key) == *page) tile.stale = tile.rect;
  }
}

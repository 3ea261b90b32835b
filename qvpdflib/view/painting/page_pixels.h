// The pixels of the pages that are in view. Drawing a page reads all of its content, however little
// of it is wanted, so a page is drawn in few large tiles, and those stay until they leave the
// window or the page changes. Scrolling, handles, a drag and the editor only lay them down again.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <tuple>

#include "dc/screen/rendering_engines.h"
#include "platform/window.h"
#include "view/painting/page_images.h"

class qvReportView;

class qvPagePixels {
 public:
  explicit qvPagePixels(qvReportView& view);

  // Forgets what is out of view. False when zoom or settings have made all the others useless too.
  bool FollowView();
  // Those of which anything may show in the window.
  std::vector<std::size_t> FindPages() const;
  void Paint(const qvPainting& painting, std::size_t page);

  void Invalidate(std::size_t page, const qvRect& twips);
  void Invalidate(std::optional<std::size_t> page);

 private:
  struct Look {
    int zoom = 0;
    zwRenderingEngines::Renderer renderer = {};
    bool ends_at_paper = true;
    bool uses_images = false;
    friend bool operator==(const Look&, const Look&) = default;
  };
  // Rectangles are pixels from the page's corner.
  struct Tile {
    qvRect rect;
    qvRect stale;
    std::unique_ptr<qvCanvas> pixels;
  };

  qvRect GetPaper(std::size_t page) const;
  void Refresh(Tile& tile, std::size_t page);
  void Draw(qvCanvas& canvas, const qvRect& rect, const qvRect& stale, std::size_t page);

  qvReportView& view_;
  Look look_;
  std::map<std::tuple<std::size_t, int, int>, Tile> tiles_;  // by page and corner
  qvImageResourceQueue images_;
};

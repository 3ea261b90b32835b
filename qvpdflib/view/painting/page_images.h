// Ready-made pictures of pages, for documents with "DrawAsImage": a page that comes into view
// again, or at a zoom near the former one, needn't be drawn. They show no annotations, and never
// leave the view.
#pragma once

#include <cstddef>
#include <list>
#include <memory>
#include <optional>
#include <vector>

#include "platform/canvas/canvas.h"

class qvReportDoc;

class qvImageResourceQueue {
 public:
  explicit qvImageResourceQueue(qvReportDoc& document) : document_(document) {}

  // Onto a canvas whose matrix leads from the page's twips. False when the page has no picture
  // that serves this zoom.
  bool DrawPageImage(qvCanvas& canvas, std::size_t page, int zoom);
  void Enqueue(std::size_t page);
  // Makes the pictures of those that wait, as far as the document's limits allow.
  void Flush(int zoom);
  // Without a page, those of all.
  void Discard(std::optional<std::size_t> page);

 private:
  struct PageImage {
    std::size_t page;
    int zoom;
    std::unique_ptr<qvCanvas> pixels;
  };
  void RenderPage(std::size_t page, int zoom);

  qvReportDoc& document_;
  std::vector<std::size_t> queued_;
  std::list<PageImage> images_;  // the one that was used last comes first
};

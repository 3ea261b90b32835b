// Paints the window of a view, from below: the backdrop, each page with its frame, the handles of
// what is selected, and the feedback of the mouse.
#pragma once

#include "view/painting/page_pixels.h"

class qvDC;
class qvReportViewWnd;

class qvViewPainter {
 public:
  explicit qvViewPainter(qvReportViewWnd& view);

  void Prepare();
  void Paint(const qvPainting& painting);
  // Objects that complete themselves while they are drawn haven't changed their look.
  bool IsPainting() const { return is_painting_; }

  // Only there; when others are selected than before, their handles follow by themselves.
  void InvalidatePageRect(const qvRect& rect, std::size_t page) { pages_.Invalidate(page, rect); }
  void InvalidatePage(std::optional<std::size_t> page) { pages_.Invalidate(page); }

 private:
  void PaintPage(const qvPainting& painting, std::size_t page);
  void DrawPageFrame(const qvPainting& painting, std::size_t page) const;
  void DrawMargins(const qvPainting& painting, std::size_t page) const;
  void DrawMarks(const qvPainting& painting) const;
  void DrawFeedback(const qvPainting& painting) const;

  // What is marked anywhere: the handles of all that is selected change with one of them.
  struct Marked {
    std::vector<const qvPDFObject*> objects;
    bool has_cells = false;
    bool has_match = false;  // of a search
    friend bool operator==(const Marked&, const Marked&) = default;
  };

  qvReportViewWnd& view_;
  Marked marked_;
  qvPagePixels pages_;
  bool is_painting_ = false;
};

// A scale in inches or centimetres beside a view, which begins at the corner of the current page
// and marks where the selected object begins and ends. It keeps nothing of the view's: whenever
// that changes, the ruler is painted anew.
#pragma once

#include "core/vocabulary.h"
#include "platform/window.h"

class qvReportViewWnd;

class qvRulerBar : public qvWindow {
 public:
  using Position = Varkel::Folvane::RulerBarPosition;

  qvRulerBar(qvReportViewWnd& view, Position position);

  std::uint32_t GetBackColor() const { return back_color_; }  // 0xAARRGGBB
  void SetBackColor(std::uint32_t color);

 protected:
  void OnPaint(const qvPainting& painting) override;

 private:
  struct Stretch {
    int from, to;
  };
  bool IsVertical() const { return position_ == Position::POS_VERT; }
  int GetDepth() const;
  // Of a rectangle on the page, in pixels along the ruler.
  Stretch Along(std::size_t page, const qvRect& rect) const;
  void Fill(const qvPainting& painting, Stretch along, Stretch across, std::uint32_t color) const;
  void DrawCorner(const qvPainting& painting) const;
  void DrawScale(const qvPainting& painting, std::size_t page) const;
  void DrawSelectionMarks(const qvPainting& painting, std::size_t page) const;

  qvWeak<qvReportViewWnd> view_;
  Position position_;
  std::uint32_t back_color_ = qvSystemColor::ButtonFace;
};

// One thing that is done by holding the mouse's button and moving it. The document stays as it is
// until the end; till then the window shows the feedback over its pages. Places are twips of the
// page on which the drag began, so scrolling doesn't disturb it.
#pragma once

#include <memory>
#include <optional>

#include "platform/window.h"
#include "view/input/hit_test.h"

class qvReportViewWnd;

class qvDrag {
 public:
  using Modifiers = qvWindow::Modifiers;
  using MouseKind = qvWindow::MouseEvent::Kind;

  qvDrag(qvReportViewWnd& view, const qvViewHit& press)
      : view_(view), page_(press.page), from_(press.place), to_(press.place) {}
  virtual ~qvDrag() = default;

  std::size_t GetPage() const { return page_; }
  virtual void Follow(qvPoint place, Modifiers /*held*/) { to_ = place; }
  // Whether it goes on after that button; most end with the first one.
  virtual bool TakeButton(MouseKind /*kind*/) { return false; }
  virtual void Finish(Modifiers held) = 0;

  virtual void DrawFeedback(qvDC& dc);  // a dotted rectangle
  // Of the one object that it is about.
  virtual std::optional<qvRect> GetTrackedRect() const { return std::nullopt; }

 protected:
  qvRect GetBand() const { return qvRect{from_.x, from_.y, to_.x, to_.y}.Normalized(); }
  qvPoint GetDistance() const { return {to_.x - from_.x, to_.y - from_.y}; }
  // Less than three pixels in both directions.
  bool IsTiny(const qvRect& rect) const;

  qvReportViewWnd& view_;
  std::size_t page_;
  qvPoint from_;
  qvPoint to_;
};

// Selects what lies inside.
std::unique_ptr<qvDrag> qvBeginRubberBand(qvReportViewWnd& view, const qvViewHit& press);
std::unique_ptr<qvDrag> qvBeginZoomGlass(qvReportViewWnd& view, const qvViewHit& press);
std::unique_ptr<qvDrag> qvBeginMove(qvReportViewWnd& view, const qvViewHit& press);
// By the handle or the vertex that was hit.
std::unique_ptr<qvDrag> qvBeginResize(qvReportViewWnd& view, const qvViewHit& press);
// After a press on a cell: the size of its column or row, or a range of cells (cell_drags.cpp).
std::unique_ptr<qvDrag> qvBeginCellDrag(qvReportViewWnd& view, const qvViewHit& press);
// Whether a press there changes a size.
bool qvHitsSizableEdge(const qvViewHit& hit);
std::unique_ptr<qvDrag> qvBeginDrawing(qvReportViewWnd& view, const qvViewHit& press,
                                       ObjectTypeConstants type);

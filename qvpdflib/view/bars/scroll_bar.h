// The range and position of one axis, with arrows and a thumb for the mouse. It doesn't scroll the
// view itself: it asks the host to, and the view tells it where it has come to.
#pragma once

#include <optional>

#include "platform/window.h"
#include "report/document/host/container_ref.h"

class qvScrollBar : public qvWindow {
 public:
  using Position = Varkel::Folvane::ScrollBarPosition;
  using Code = Varkel::Folvane::IqvScrollCode;

  qvScrollBar(const qvContainerRef& host, Position position)  // the host outlives it
      : host_(host), is_vertical_(position == Position::POS_VERT) {}

  // In pixels of the view. The extent is the largest position.
  int GetExtent() const { return extent_; }
  void SetExtent(int extent);
  int GetPageSize() const { return page_size_; }
  void SetPageSize(int size);
  int GetPos() const { return position_; }
  void SetPos(int position);

  // Lines grow while they follow each other.
  void OnScroll(Code code, int track_position = 0);

 protected:
  void OnPaint(const qvPainting& painting) override;
  bool OnMouse(const MouseEvent& event) override;

 private:
  // Along the bar, in its own pixels.
  struct Parts {
    int track_start, thumb_start, thumb_end, track_end;
  };
  Parts GetParts() const;
  int Along(qvPoint point) const { return is_vertical_ ? point.y : point.x; }
  std::optional<Code> FindCodeAt(int place) const;
  void Press(int place);
  void Repeat(Code code, int delay);
  void DrawArrow(const qvPainting& painting, float middle, float direction) const;

  const qvContainerRef& host_;
  bool is_vertical_;
  int extent_ = 0;
  int page_size_ = 0;
  int position_ = 0;
  int line_step_ = 0;
  std::optional<int> grip_;  // where the mouse holds the thumb
  int timer_ = 0;
};

#include "view/bars/scroll_bar.h"

#include <algorithm>

void qvScrollBar::SetExtent(int extent) {
  constexpr int most = 1 << 29;
  extent = std::clamp(extent, 0, most);
  if (std::exchange(extent_, extent) != extent) Invalidate();
  SetPos(position_);
}

void qvScrollBar::SetPageSize(int size) {
  constexpr int most = 1 << 29;
  size = std::clamp(size, 0, most);
  if (std::exchange(page_size_, size) != size) Invalidate();
}

void qvScrollBar::SetPos(int position) {
  position = std::clamp(position, 0, extent_);
  if (std::exchange(position_, position) != position) Invalidate();
}

void qvScrollBar::OnScroll(Code code, int track_position) {
  line_step_ = std::min(line_step_ + 2, std::max(extent_, 2));
  const int before = position_;
  switch (code) {
    case Code::LineUp:
    case Code::LineDown:
      SetPos(before + (code == Code::LineUp ? -line_step_ : line_step_));
      break;
    case Code::PageUp:
    case Code::PageDown:
      SetPos(before + (code == Code::PageUp ? -page_size_ : page_size_));
      break;
    case Code::ThumbPosition:
    case Code::ThumbTrack:
      SetPos(track_position);
      break;
    case Code::Top:
    case Code::Bottom:
      SetPos(code == Code::Top ? 0 : extent_);
      break;
    case Code::EndScroll:
      line_step_ = 0;
      break;
  }
  const int by = position_ - before;
  if (by != 0) host_->ScrollWindow(is_vertical_ ? 0 : by, is_vertical_ ? by : 0);
}

// ---- The mouse ----

qvScrollBar::Parts qvScrollBar::GetParts() const {
  const qvRect client = GetClientRect();
  const int length = is_vertical_ ? client.bottom : client.right;
  const int arrow = std::min(is_vertical_ ? client.right : client.bottom, length / 2);
  const int track = length - 2 * arrow;
  if (extent_ == 0) return {arrow, arrow, arrow, length - arrow};
  const int thumb =
      std::clamp(MulDiv(track, page_size_, extent_ + page_size_), std::min(arrow, track), track);
  const int start = arrow + MulDiv(track - thumb, position_, extent_);
  return {arrow, start, start + thumb, length - arrow};
}

std::optional<qvScrollBar::Code> qvScrollBar::FindCodeAt(int place) const {
  const Parts parts = GetParts();
  if (place < parts.track_start) return Code::LineUp;
  if (place < parts.thumb_start) return Code::PageUp;
  if (place < parts.thumb_end) return std::nullopt;
  return place < parts.track_end ? Code::PageDown : Code::LineDown;
}

void qvScrollBar::Press(int place) {
  SetCapture();
  const std::optional<Code> code = FindCodeAt(place);
  if (!code) {
    grip_ = place - GetParts().thumb_start;
    return;
  }
  constexpr int first_delay = 300;
  Repeat(*code, first_delay);
  OnScroll(*code);
}

// For as long as the button is held over the same part.
void qvScrollBar::Repeat(Code code, int delay) {
  qvTimers& timers = GetTop()->GetTimers();
  timers.Remove(timer_);
  timer_ = timers.Add(delay, false, [bar = qvWeak<qvScrollBar>(this), code] {
    if (!bar || !bar->HasCapture() || bar->grip_) return;
    constexpr int next_delay = 40;
    bar->Repeat(code, next_delay);
    if (bar->FindCodeAt(bar->Along(bar->GetPointer())) == code) bar->OnScroll(code);
  });
}

bool qvScrollBar::OnMouse(const MouseEvent& event) {
  using enum MouseEvent::Kind;
  const int place = Along({event.x, event.y});
  if (event.kind == Wheel) {
    OnScroll(Code::ThumbPosition, position_ - event.wheel);
  } else if (event.kind == Move && grip_ && HasCapture()) {
    const Parts parts = GetParts();
    const int room = parts.track_end - parts.track_start - (parts.thumb_end - parts.thumb_start);
    const int moved = std::clamp(place - *grip_ - parts.track_start, 0, room);
    if (room > 0) OnScroll(Code::ThumbTrack, MulDiv(moved, extent_, room));
  } else if (event.kind != Move && event.kind != Leave) {
    OnScroll(Code::EndScroll);
    grip_.reset();
    ReleaseCapture();
    if (event.kind == LeftDown || event.kind == LeftDoubleClick) Press(place);
  }
  return true;
}

// ---- Painting ----

void qvScrollBar::OnPaint(const qvPainting& painting) {
  painting.Fill(painting.area, qvSystemColor::ButtonFace);
  const Parts parts = GetParts();
  const qvRect client = GetClientRect();
  constexpr int inset = 3;
  painting.Fill(is_vertical_
                    ? qvRect{inset, parts.thumb_start, client.right - inset, parts.thumb_end}
                    : qvRect{parts.thumb_start, inset, parts.thumb_end, client.bottom - inset},
                qvSystemColor::ButtonShadow);
  const float half = static_cast<float>(parts.track_start) / 2;
  DrawArrow(painting, half, -1);
  DrawArrow(painting, static_cast<float>(parts.track_end) + half, 1);
}

void qvScrollBar::DrawArrow(const qvPainting& painting, float middle, float direction) const {
  const qvRect client = GetClientRect();
  const float across = static_cast<float>(is_vertical_ ? client.right : client.bottom) / 2;
  const float size = across / 2;
  const auto point = [&](float along, float aside) {
    const qvPointF place{middle + along * direction, across + aside};
    return is_vertical_ ? qvPointF{place.y, place.x} : place;
  };
  qvPathBuilder arrow;
  arrow.MoveTo(point(size / 2, 0));
  arrow.LineTo(point(-size / 2, -size));
  arrow.LineTo(point(-size / 2, size));
  painting.canvas.FillPath(
      *arrow.Finish(), FillRule::Winding,
      {.color = extent_ > 0 ? qvSystemColor::Black : qvSystemColor::ButtonShadow});
}

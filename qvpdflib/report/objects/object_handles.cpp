// Where the mouse can take an object: its handles, and the object itself.
#include <algorithm>
#include <array>
#include <cmath>

#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/objects/pdf_object.h"

namespace {

constexpr std::int32_t handle_reach = 100;  // twips around a handle that hit it
constexpr std::int32_t edge_reach = 40;     // around the object itself
constexpr std::int32_t handle_size = 100;   // at 100 percent

qvPoint Turned(qvPoint point, const qvMatrix& turn) {
  const qvPointF turned = turn.Apply({static_cast<float>(point.x), static_cast<float>(point.y)});
  return {qvRounded(turned.x), qvRounded(turned.y)};
}

// The differences are taken in 64 bits, so that points far apart cannot overflow. The area is a
// square: 100 twips off still hits, 101 does not.
bool IsNear(qvPoint a, qvPoint b) {
  return std::abs(std::int64_t{a.x} - b.x) <= handle_reach &&
         std::abs(std::int64_t{a.y} - b.y) <= handle_reach;
}

// Where the eight handles stand; the last four are those on the edges.
std::array<qvPoint, 8> HandlePoints(const qvRect& r) {
  // Half the width is added to the left edge, as the sum of both edges could overflow. Edges 10
  // and 21 give 15.
  const std::int32_t x = r.left + (r.right - r.left) / 2;
  const std::int32_t y = r.top + (r.bottom - r.top) / 2;
  // The order is part of the contract: HitTestHandle returns the index plus one, and
  // ResizeByHandle compares that number with TopLeft and the others.
  return {{{r.left, r.top},
           {r.right, r.top},
           {r.left, r.bottom},
           {r.right, r.bottom},
           {r.left, y},
           {r.right, y},
           {x, r.top},
           {x, r.bottom}}};
}

}  // namespace

void qvPDFObject::DrawHandles(qvDC& dc) {
  const auto points = HandlePoints(GetIntegerRect());
  // The corners come first, so a count of 4 leaves out those on the edges.
  const std::size_t count = flags_.edge_handles ? 8 : 4;
  const qvMatrix turn = GetTurn();
  for (std::size_t i = 0; i < count; ++i)
    DrawHandle(dc, Turned(points[i], turn));
}

void qvPDFObject::DrawHandle(qvDC& dc, qvPoint point) const {
  // Grows as the zoom shrinks, so handles keep their size on the screen: half is 25 twips at 200
  // percent and 100 at 50. A zoom of 0 is taken as 1 to keep the division valid.
  const std::int32_t half = MulDiv(handle_size, 100, std::max(dc.zoom, 1)) / 2;
  const qvReportDoc* const document = GetDocument();
  // White marks the primary object, but only among several; a single selected one has black
  // handles.
  const bool is_first = document && document->GetSelectedObjectCount() > 1 &&
                        document->GetPrimarySelectedObject() == this;
  dc.SelectPen(qvPen());
  dc.SelectBrush(qvFill::Solid(is_first ? qvRGB(255, 255, 255) : 0));
  const qvRect square{point.x - half, point.y - half, point.x + half, point.y + half};
  dc.DrawRectangle({static_cast<float>(square.left), static_cast<float>(square.top),
                    static_cast<float>(square.right), static_cast<float>(square.bottom)});
}

int qvPDFObject::HitTestHandle(qvPoint point) const {
  const qvRect rect = GetIntegerRect().Normalized();
  if (rect == qvRect()) return Nowhere;
  // The point is turned back instead of turning every handle. If the turn has no inverse the point
  // is used as it is.
  point = Turned(point, GetTurn().Inverse().value_or(qvMatrix()));
  // Handles are tried before the inside, because their reach overlaps it; an object that is not
  // selected has none to offer.
  if (flags_.selected) {
    const auto points = HandlePoints(rect);
    const std::size_t count = flags_.edge_handles ? 8 : 4;
    for (std::size_t i = 0; i < count; ++i) {
      // The first match wins, so corners go before edges: on an object 150 twips wide the middle
      // of the top edge is 75 from the left corner and counts as that corner.
      if (IsNear(point, points[i])) return static_cast<int>(i) + 1;
    }
  }
  const qvRect reach = rect.Inflated(edge_reach, edge_reach);
  const bool hit = point.x >= reach.left && point.x <= reach.right && point.y >= reach.top &&
                   point.y <= reach.bottom;
  return hit ? Inside : Nowhere;
}

bool qvPDFObject::IsInsideRect(const qvRect& rect) const {
  const qvRect own = qvRounded(GetCoveredRect());
  return own.left >= rect.left && own.right <= rect.right && own.top >= rect.top &&
         own.bottom <= rect.bottom;
}

bool qvPDFObject::IntersectsRect(const qvRect& rect) const {
  qvRect own = qvRounded(GetCoveredRect());
  // A horizontal or vertical line has no extent one way and would never intersect anything; it is
  // taken as at least one twip wide and high.
  own.right = std::max(own.right, own.left + 1);
  own.bottom = std::max(own.bottom, own.top + 1);
  return !own.Intersected(rect).IsEmpty();
}

qvPoint qvPDFObject::ResizeByHandle(int handle, qvPoint by) {
  const bool moves_left = handle == TopLeft || handle == BottomLeft || handle == LeftEdge;
  const bool moves_right = handle == TopRight || handle == BottomRight || handle == RightEdge;
  const bool moves_top = handle == TopLeft || handle == TopRight || handle == TopEdge;
  const bool moves_bottom = handle == BottomLeft || handle == BottomRight || handle == BottomEdge;
  const qvRect old = GetIntegerRect();
  qvRectF rect{static_cast<float>(old.left), static_cast<float>(old.top),
               static_cast<float>(old.right), static_cast<float>(old.bottom)};
  if (moves_left) rect.left += static_cast<float>(by.x);
  if (moves_right) rect.right += static_cast<float>(by.x);
  if (moves_top) rect.top += static_cast<float>(by.y);
  if (moves_bottom) rect.bottom += static_cast<float>(by.y);
  Move(rect);
  // Move may constrain the rectangle, so the way really gone is measured. With constrained
  // tracking, pulling the bottom edge of a 200 by 100 object by 50 makes it 200 high, and 100 is
  // returned.
  const qvRect now = GetIntegerRect();
  return {moves_left    ? now.left - old.left
          : moves_right ? now.right - old.right
                        : 0,
          moves_top      ? now.top - old.top
          : moves_bottom ? now.bottom - old.bottom
                         : 0};
}

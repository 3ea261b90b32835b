/*
 * Keeps the pieces of one line sorted from left to right and decides which of them start at a tab.
 * Sorting a piece in can fail and may raise the height; appending does neither. Moving shifts the
 * objects themselves along with the cached rectangles.
 */
#include "export/flow/layout/line_layout.h"

#include <algorithm>

#include "export/flow/layout/layout_renderer.h"

namespace {

constexpr std::int32_t kOverlapInLine = 32;
constexpr std::int32_t kGapOfTab = 32;

}  // namespace

bool LineLayout::AddObject(const qvRef<qvPDFObject>& object) {
  const qvRect rect = qvGetLayoutRect(*object);
  auto place = rect.left < right_ ? pieces_.begin() : pieces_.end();
  for (; place != pieces_.end() && place->rect.left <= rect.right; ++place) {
    // For a text that starts at 500, a piece ending at 530 may stand before it, but one ending at
    // 540 refuses it. The line is still unchanged then.
    if (place->rect.right - rect.left > kOverlapInLine) return false;
  }
  // The first piece measures its gap from 0. The piece that follows has its tab decided anew,
  // since its neighbour changes: a gap of 20 continues, one of 32 is a tab.
  const std::int32_t previous_right = place == pieces_.begin() ? 0 : std::prev(place)->rect.right;
  if (place != pieces_.end()) place->has_tab = place->rect.left - rect.right >= kGapOfTab;
  pieces_.insert(place, {object, rect, rect.left - previous_right >= kGapOfTab});
  height_ = std::max(height_, rect.Height() + 1);
  right_ = std::max(right_, rect.right);
  return true;
}

void LineLayout::AppendObject(qvRef<qvPDFObject> object) {
  const qvRect rect = qvGetLayoutRect(*object);
  // has_tab keeps its default, so each appended piece has a tab position.
  pieces_.push_back({std::move(object), rect});
  right_ = std::max(right_, rect.right);
}

void LineLayout::Render(qvLayoutRenderer& renderer) const {
  renderer.RenderLine(*this);
}

qvRect LineLayout::GetRect() const {
  if (pieces_.empty()) return {origin_, top_, origin_, top_ + height_};
  return {pieces_.front().rect.left, top_, pieces_.back().rect.right, top_ + height_};
}

void LineLayout::Move(std::int32_t dx, std::int32_t dy) {
  top_ += dy;
  right_ += dx;
  origin_ += dx;
  for (Piece& piece : pieces_) {
    piece.rect = piece.rect.Offset(dx, dy);
    qvMoveLayoutObject(*piece.object, dx, dy);
  }
}

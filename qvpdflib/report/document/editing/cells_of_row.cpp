#include "report/document/editing/cells_of_row.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float touching = 20;  // twips

std::vector<qvRectF> FindBoxesAround(std::span<const qvPageFigure> figures, const qvRectF& text,
                                     float line) {
  std::vector<qvRectF> boxes;
  const float middle = (text.top + text.bottom) / 2;
  for (const qvPageFigure& figure : figures) {
    const bool may_be_cell = figure.rect.top < middle && figure.rect.bottom > middle &&
                             figure.parts.size() == 1 && qvCanStretch(figure.GetFirst());
    if (!may_be_cell) continue;
    std::vector<qvRectF> borders = qvGetBorders(figure.GetFirst());
    if (borders.empty()) borders = {figure.rect};
    std::ranges::copy_if(borders, std::back_inserter(boxes), [&](const qvRectF& box) {
      return box.top < middle && box.bottom > middle && box.Width() >= line / 2;
    });
  }
  return boxes;
}

}  // namespace

std::vector<qvRectF> qvFindCellsBeside(std::span<const qvPageFigure> figures, const qvRectF& text,
                                       float line) {
  std::vector<qvRectF> boxes = FindBoxesAround(figures, text, line);
  const auto holds_text = [&](const qvRectF& box) {
    return text.left >= box.left - touching && text.right <= box.right + touching;
  };
  const auto others = std::ranges::partition(boxes, holds_text);
  const auto own = std::ranges::min_element(boxes.begin(), others.begin(), {}, &qvRectF::Width);
  if (own == others.begin()) return {};
  const qvRectF cell = *own;
  const bool goes_on = std::ranges::any_of(figures, [&](const qvPageFigure& figure) {
    const float middle = (figure.rect.top + figure.rect.bottom) / 2;
    return figure.IsText() && middle > text.bottom && middle < cell.bottom &&
           figure.rect.left < cell.right && figure.rect.right > cell.left;
  });
  if (goes_on) return {};
  std::vector<qvRectF> cells(others.begin(), others.end());
  std::erase_if(cells, [&](const qvRectF& box) {
    return std::max(std::fabs(box.top - cell.top), std::fabs(box.bottom - cell.bottom)) > line / 6;
  });
  return cells;
}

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
  std::vector<qvRectF> cells(others.begin(), others.end());
  std::erase_if(cells, [&](const qvRectF& box) {
    return std::max(std::fabs(box.top - cell.top), std::fabs(box.bottom - cell.bottom)) > line / 6;
  });
  // With more lines in several of them, they may as well be the columns of a table, or panels.
  const auto goes_on_in = [&](const qvRectF& box) {
    return std::ranges::any_of(figures, [&](const qvPageFigure& figure) {
      const float middle = (figure.rect.top + figure.rect.bottom) / 2;
      return figure.IsText() && middle > text.bottom && middle < box.bottom &&
             figure.rect.left < box.right && figure.rect.right > box.left;
    });
  };
  const bool are_columns = goes_on_in(cell) && std::ranges::any_of(cells, goes_on_in);
  return are_columns ? std::vector<qvRectF>() : cells;
}

std::vector<qvRectF> qvFindCellsOfTwoLines(std::span<const qvRectF> texts, const qvRectF& line) {
  const float height = line.Height();
  const auto below_middle = [&](const qvRectF& rect) {
    return (rect.top + rect.bottom - line.top - line.bottom) / 2;
  };
  std::vector<qvRectF> near;
  std::ranges::copy_if(texts, std::back_inserter(near), [&](const qvRectF& text) {
    const float distance = std::fabs(below_middle(text));  // nearer than other rows
    return distance > height / 3 && distance < 0.75f * height && text.Height() < 1.5f * height &&
           (text.left >= line.right || text.right <= line.left);
  });
  constexpr std::size_t most_looked_at = 200;
  near.resize(std::min(near.size(), most_looked_at));
  std::vector<qvRectF> cells;
  for (const qvRectF& upper : near) {
    for (const qvRectF& lower : near) {
      const bool are_together = below_middle(upper) < 0 && below_middle(lower) > 0 &&
                                upper.left < lower.right && lower.left < upper.right;
      const qvRectF cell = upper.United(lower);
      if (are_together && std::fabs(below_middle(cell)) <= height / 6) cells.push_back(cell);
    }
  }
  return cells;
}

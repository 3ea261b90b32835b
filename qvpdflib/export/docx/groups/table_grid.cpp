/*
 * Tells whether a group of shapes is the ruling of a table, and splits such a group into one for
 * each row. GridParting takes the row edges from the long horizontal rules, checks that the shapes
 * can be parted and deals them out. The new groups then replace the old one in the page and in its
 * parent, so the parent must be set before.
 */
#include "export/docx/groups/table_grid.h"

#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

constexpr int kRuleTolerance = 30;  // by which rules may pass each other

// The heights at which rows begin, and where the last one ends. Empty when it has no rows.
std::vector<int> FindRowEdges(const zwDocxShapesGroupWriter& grid) {
  std::vector<int> edges;
  for (const zwDocxShapeWriter* const shape : grid.shapes) {
    if (shape->IsHorizontalRule(grid.Width() * 9 / 10)) edges.push_back(shape->bounds.top);
  }
  std::ranges::sort(edges);
  const auto is_same = [](int a, int b) { return zwDocxIsNear(a, b, kRuleTolerance); };
  // Tops of 100, 120 and 500 leave 100 and 500. Only neighbours are compared, hence the sort
  // before.
  edges.erase(std::unique(edges.begin(), edges.end(), is_same), edges.end());
  return edges;
}

class GridParting {
 public:
  explicit GridParting(zwDocxShapesGroupWriter& grid)
      : grid_(grid), edges_(FindRowEdges(grid)), rows_(edges_.size()) {}

  bool IsPossible() const {
    constexpr std::size_t least_edges = 3;
    // Three edges make two rows. Only rules may be cut, so a tint that goes through several rows
    // prevents the parting.
    return edges_.size() >= least_edges && std::ranges::all_of(grid_.shapes, [&](auto* shape) {
             return shape->IsRule() || FindRow(shape->bounds.top) == FindLastRow(*shape);
           });
  }

  void Part() {
    for (zwDocxShapeWriter* const shape : grid_.shapes)
      GiveToRows(*shape);
    zwDocxPageLayout& page = *grid_.layout;
    std::erase(page.groups.Edit(), &grid_);
    std::erase(page.elements.Edit(), &grid_);
    std::erase(grid_.parent->elements, &grid_);
    for (zwDocxShapesGroupWriter* const row : rows_) {
      if (!row) continue;
      row->SetWrapWriterAll(grid_.wrap);
      page.groups.Add(row);
      page.elements.Add(row);
      grid_.parent->AddElement(*row);
    }
  }

 private:
  std::size_t FindRow(int y) const {
    // With edges at 100, 500 and 900, a y of 480 is in row 1, and one of 60 lies above them all
    // and counts as row 0.
    const auto next = std::ranges::upper_bound(edges_, y + kRuleTolerance);
    return static_cast<std::size_t>(std::max<std::ptrdiff_t>(next - edges_.begin() - 1, 0));
  }
  std::size_t FindLastRow(const zwDocxShapeWriter& shape) const {
    // With the same edges, a rule from 100 to 520 ends in row 0, as it passes 500 by less than the
    // tolerance. A thin rule never ends before the row of its top.
    return std::max(FindRow(shape.bounds.bottom - 2 * kRuleTolerance), FindRow(shape.bounds.top));
  }

  // What goes down through several rows is cut where they meet.
  void GiveToRows(zwDocxShapeWriter& shape) {
    const std::size_t last = FindLastRow(shape);
    // A rule from 100 to 900 leaves a copy from 100 to 500 in row 0 and itself keeps 500 to 900
    // for row 1.
    for (std::size_t row = FindRow(shape.bounds.top); row < last; ++row) {
      zwDocxShapeWriter& piece =
          grid_.layout->Keep(std::make_unique<zwDocxShapeWriter>(std::as_const(shape)));
      piece.bounds.bottom = shape.bounds.top = edges_[row + 1];
      grid_.layout->shapes.Add(&piece);
      AddToRow(row, piece);
    }
    AddToRow(last, shape);
  }

  void AddToRow(std::size_t index, zwDocxShapeWriter& shape) {
    zwDocxShapesGroupWriter*& row = rows_[index];
    if (!row) {
      row = &grid_.layout->Make<zwDocxShapesGroupWriter>();
      row->SetGroupTag(grid_.groupTag, "it goes with its row");
    }
    row->AddShape(shape);
  }

  zwDocxShapesGroupWriter& grid_;
  // Declared before rows_, which takes its size from it. That gives one slot more than there are
  // rows, for the closing rule at the last edge.
  const std::vector<int> edges_;
  std::vector<zwDocxShapesGroupWriter*> rows_;  // null where one has no shapes
};

}  // namespace

bool zwDocxIsRuling(const zwDocxShapesGroupWriter& group) {
  return std::ranges::all_of(group.shapes, [](const zwDocxShapeWriter* shape) {
    return !shape->IsPicture() && (shape->IsRule() || shape->IsSmallRectangle(0, 0));
  });
}

bool zwDocxIsTableGrid(const zwDocxElementWriter& element) {
  const zwDocxShapesGroupWriter* const group = element.AsGroup();
  if (!group) return false;
  if (group->table) return true;
  constexpr std::size_t least_rows = 3;
  const auto is_within = [&](const zwDocxParagraph& row) {
    return group->bounds.Contains(row.bounds);
  };
  // Collecting stops at three paragraphs, so the sizes are equal for any greater number too.
  return zwDocxIsRuling(*group) &&
         group->layout->paragraphs.Collect(group->bounds, is_within, least_rows).size() ==
             least_rows;
}

void zwDocxPartGridsByRows(zwDocxPageLayout& page) {
  // A copy, since Part changes the page's list while this loop runs.
  const std::vector<zwDocxShapesGroupWriter*> groups(page.groups.begin(), page.groups.end());
  for (zwDocxShapesGroupWriter* const group : groups) {
    if (!group->IsFlowTag() || !group->parent || group->table || !zwDocxIsTableGrid(*group))
      continue;
    GridParting grid(*group);
    if (grid.IsPossible()) grid.Part();
  }
}

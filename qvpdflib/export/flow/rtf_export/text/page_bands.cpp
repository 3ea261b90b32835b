/*
 * Sorts the items of a page by their tops and gathers their numbers into bands of columns. Where a
 * paragraph or table has something beside it, columns are grown downwards until an item below them
 * reaches across several or stands between them. If that yields a single column, the attempt is
 * dropped, and only the present item goes into a band of one column, which later items of that
 * kind continue. Such a band keeps no edges: its left and right remain zero.
 */
#include "export/flow/rtf_export/text/page_bands.h"

#include <algorithm>
#include <numeric>

namespace {

using BandColumn = qvPageBand::Column;

bool StandBeside(const qvRect& a, const qvRect& b) {
  const std::int32_t shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  // Sharing more than a quarter of the lower height is enough, as long as they do not overlap in
  // width.
  return 4 * shared > std::min(a.Height(), b.Height()) && (a.right <= b.left || b.right <= a.left);
}

// Letters may reach a little out of their column.
bool ReachesInto(const qvRect& box, const BandColumn& column) {
  const std::int32_t shared = std::min(box.right, column.right) - std::max(box.left, column.left);
  // More than an eighth of the narrower one: a box 100 wide may reach 12 into a wider column, but
  // not 13.
  return 8 * shared > std::min(box.Width(), column.right - column.left);
}

class BandFinder {
 public:
  explicit BandFinder(std::span<const qvBandItem> items) : items_(items), order_(items.size()) {
    std::iota(order_.begin(), order_.end(), 0);
    std::ranges::stable_sort(order_, {}, [&](std::size_t item) { return items_[item].box.top; });
  }

  std::vector<qvPageBand> Find() {
    std::vector<qvPageBand> bands;
    bool is_single = false;
    for (std::size_t place = 0; place < order_.size();) {
      std::size_t end = place;
      // The search works on a copy of the place, so that an attempt without several columns
      // consumes nothing. A successful one has taken at least two items, so the loop moves on
      // either way.
      std::vector<BandColumn> columns =
          HasTextBeside(place) ? GrowColumns(end) : std::vector<BandColumn>();
      if (columns.size() > 1) {
        bands.push_back({std::move(columns)});
        is_single = false;
        place = end;
        continue;
      }
      if (!std::exchange(is_single, true)) bands.push_back({{BandColumn()}});
      bands.back().columns[0].items.push_back(order_[place++]);
    }
    return bands;
  }

 private:
  const qvRect& BoxAt(std::size_t place) const { return items_[order_[place]].box; }

  bool HasTextBeside(std::size_t place) const {
    constexpr std::size_t most = 400;  // whatever a page piles up there
    const bool is_block = items_[order_[place]].is_block;
    const std::size_t end = std::min(order_.size(), place + most);
    // The order by top allows stopping at the first item that begins below this one.
    for (std::size_t other = place + 1; other < end && BoxAt(other).top < BoxAt(place).bottom;
         ++other) {
      if ((is_block || items_[order_[other]].is_block) && StandBeside(BoxAt(place), BoxAt(other)))
        return true;
    }
    return false;
  }

  struct GrowingColumn : BandColumn {
    bool has_blocks = false;
  };
  using GrowingColumns = std::vector<GrowingColumn>;

  // Paragraphs part the columns. What else stands between two of them is one column, like the
  // fields of a form beside its instructions.
  static GrowingColumns::iterator FindColumn(GrowingColumns& columns, const qvBandItem& item) {
    // Only for an item that reaches into none of the columns. A single line goes to the neighbour
    // at its right, or else at its left, if that holds no block; otherwise a new column is put in
    // where the order from left to right stays intact.
    const auto next = std::ranges::find_if(
        columns, [&](const BandColumn& column) { return column.left > item.box.left; });
    if (!item.is_block && next != columns.end() && !next->has_blocks) return next;
    if (!item.is_block && next != columns.begin() && !std::prev(next)->has_blocks)
      return std::prev(next);
    return columns.insert(next, {{item.box.left, item.box.right}});
  }

  bool HaveTextSideBySide(const BandColumn& a, const BandColumn& b) const {
    // The latest items are the lowest, near the box that asks; this keeps the work to 64 times 64
    // pairs.
    constexpr std::size_t most = 64;
    const auto last_of = [=](const BandColumn& column) {
      return std::span(column.items).last(std::min(column.items.size(), most));
    };
    return std::ranges::any_of(last_of(a), [&](std::size_t one) {
      return std::ranges::any_of(last_of(b), [&](std::size_t other) {
        return (items_[one].is_block || items_[other].is_block) &&
               StandBeside(items_[one].box, items_[other].box);
      });
    });
  }

  // What reaches over two columns shows that they are one, unless text stands side by side in them:
  // the number of a heading and the indented paragraph above it. Answers how many it reaches then.
  std::ptrdiff_t JoinColumnsUnder(const qvRect& box, GrowingColumns& columns) const {
    const auto reaches = [&](const BandColumn& column) { return ReachesInto(box, column); };
    std::ptrdiff_t count = 1;
    // The box must reach at least one column, or there would be nothing to step on from.
    auto column = std::ranges::find_if(columns, reaches);
    for (auto next = std::next(column); next != columns.end();) {
      // A column that stays apart becomes the one its successors are compared with. If the box
      // reaches three, and the first two can be joined but the third has text beside them, the
      // answer is 2.
      if (!reaches(*next) || HaveTextSideBySide(*column, *next)) {
        if (reaches(*next)) ++count;
        column = next++;
        continue;
      }
      const auto added = static_cast<std::ptrdiff_t>(column->items.size());
      column->items.insert(column->items.end(), next->items.begin(), next->items.end());
      // Both halves are already ordered by top, and merging keeps the order from the top down that
      // the callers rely on.
      std::ranges::inplace_merge(column->items, column->items.begin() + added, {},
                                 [&](std::size_t item) { return items_[item].box.top; });
      column->left = std::min(column->left, next->left);
      column->right = std::max(column->right, next->right);
      column->has_blocks |= next->has_blocks;
      next = columns.erase(next);
    }
    return count;
  }

  // Up to what reaches across several of them, or stands between them, below all that they hold.
  std::vector<BandColumn> GrowColumns(std::size_t& place) const {
    constexpr std::int32_t slack = 60;
    GrowingColumns columns;
    std::int32_t bottom = BoxAt(place).top;
    // The first item always finds no columns and is taken. Afterwards the place is that of the
    // first item left over.
    for (; place < order_.size(); ++place) {
      const qvBandItem& item = items_[order_[place]];
      const qvRect& box = item.box;
      const auto reaches = [&](const BandColumn& column) { return ReachesInto(box, column); };
      auto count = std::ranges::count_if(columns, reaches);
      // A little overlap still counts as below, up to a quarter of the height and at most 60. With
      // the bottom at 1000, a box 400 high is below from a top of 940.
      const bool is_below = box.top + std::min(box.Height() / 4, slack) >= bottom;
      if (count != 1 && is_below && !columns.empty()) break;
      if (count > 1) count = JoinColumnsUnder(box, columns);
      // Looked up only now, because joining erases columns and would leave an earlier iterator
      // invalid.
      const auto column =
          count == 0 ? FindColumn(columns, item) : std::ranges::find_if(columns, reaches);
      column->items.push_back(order_[place]);
      bottom = std::max(bottom, box.bottom);
      // Its number goes to the first column it reaches, but widening that one would make it
      // overlap its neighbours.
      if (count > 1) continue;  // it lies over them
      column->left = std::min(column->left, box.left);
      column->right = std::max(column->right, box.right);
      column->has_blocks |= item.is_block;
    }
    return {columns.begin(), columns.end()};
  }

  std::span<const qvBandItem> items_;
  std::vector<std::size_t> order_;  // from the top down
};

}  // namespace

std::vector<qvPageBand> qvFindBands(std::span<const qvBandItem> items) {
  return BandFinder(items).Find();
}

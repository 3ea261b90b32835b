#include "report/tables/conversion/column_extents.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "core/text/written_number.h"
#include "platform/text.h"
#include "report/tables/conversion/skyline.h"
#include "report/text/layout/visual_order.h"

namespace {

using Extent = qvColumnExtent;

bool Share(const qvRect& a, const qvRect& b) {
  return a.left <= b.right && b.left <= a.right;
}

// With the numbers of its texts, from left to right.
template <class Visit>
void ForEachRow(std::span<const qvPhrase> phrases, std::span<const std::int32_t> rows,
                Visit visit) {
  std::vector<std::size_t> order(phrases.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  std::ranges::sort(order, {}, [&](std::size_t number) {
    return std::pair(rows[number], phrases[number].box.left);
  });
  for (auto first = order.begin(); first != order.end();) {
    const auto end = std::find_if(first, order.end(),
                                  [&](std::size_t number) { return rows[number] != rows[*first]; });
    visit(std::span<const std::size_t>(first, end));
    first = end;
  }
}

// What texts above each other have in common.
struct Agreement {
  int left = 0;
  int center = 0;
  int right = 0;

  Agreement() = default;
  Agreement(const qvRect& a, const qvRect& b) {
    constexpr std::int32_t near = 20;
    left = std::abs(a.left - b.left) <= near;
    center = std::abs(a.left + a.right - b.left - b.right) <= 2 * near;
    right = std::abs(a.right - b.right) <= near;
  }
  bool Any() const { return left + center + right > 0; }
  void Add(const Agreement& other) {
    left += other.left;
    center += other.center;
    right += other.right;
  }
  // Texts of one width agree in all.
  qvCellAlignment FindAlignment() const {
    using enum qvCellAlignment;
    const int most = std::max({left, center, right});
    if ((left == most) + (center == most) + (right == most) != 1) return Unclear;
    return left == most ? Left : right == most ? Right : Center;
  }
};

class ColumnFinder {
 public:
  explicit ColumnFinder(std::span<const qvPhrase> phrases) : phrases_(phrases) {
    for (const qvPhrase& phrase : phrases)
      columns_.push_back({phrase.box.left, phrase.box.right, phrase.line});
    column_of_.resize(phrases.size());
    std::iota(column_of_.begin(), column_of_.end(), std::size_t{0});
  }

  // Only what has others beside it is in a row.
  void JoinTextsInLine() {
    qvSkyline above;
    for (std::size_t first = 0, end = 0; first < phrases_.size(); first = end) {
      while (end < phrases_.size() && phrases_[end].line == phrases_[first].line)
        ++end;
      if (end - first < 2) continue;
      for (std::size_t number = first; number < end; ++number)
        JoinWithAbove(number, above);
      for (std::size_t number = first; number < end; ++number)
        above.Cover(phrases_[number].box.left, phrases_[number].box.right, number);
    }
  }

  // In no row of the table may a column reach over the text of another one.
  void PartNeighbours(std::span<const std::int32_t> rows) {
    ForEachRow(phrases_, rows, [&](std::span<const std::size_t> row) { PartRow(row); });
  }

  std::size_t GetColumn(std::size_t number) const { return column_of_[number]; }

  Extent Get(std::size_t number) const {
    const Column& column = columns_[column_of_[number]];
    return {std::max(column.left, column.least_left), std::min(column.right, column.most_right),
            column.agreement.FindAlignment(), column_of_[number]};
  }

 private:
  struct Column {
    std::int32_t left;
    std::int32_t right;
    std::size_t last_line;
    std::int32_t least_left = INT32_MIN;
    std::int32_t most_right = INT32_MAX;
    Agreement agreement = {};
  };

  void JoinWithAbove(std::size_t number, const qvSkyline& skyline) {
    constexpr std::size_t most_lines = 30;
    const qvPhrase& phrase = phrases_[number];
    const qvRect& box = phrase.box;
    std::optional<std::size_t> above;
    bool is_only_one = true;
    skyline.ForEach(box.left, box.right, [&](std::size_t other) {
      if (above && phrases_[other].line < phrases_[*above].line) return;
      is_only_one = !above || other == *above || phrases_[other].line > phrases_[*above].line;
      above = other;
    });
    if (!above || !is_only_one || phrase.line - phrases_[*above].line > most_lines) return;
    const qvRect& its = phrases_[*above].box;
    const auto is_below_it = [&](std::size_t other) {
      return other < phrases_.size() && phrases_[other].line == phrase.line &&
             Share(phrases_[other].box, its);
    };
    Column& column = ColumnOf(*above);
    const Agreement agreement(box, its);
    if (column.last_line == phrase.line || !agreement.Any() || is_below_it(number - 1) ||
        is_below_it(number + 1)) {
      return;
    }
    column_of_[number] = column_of_[*above];
    column.last_line = phrase.line;
    column.agreement.Add(agreement);
    column.left = std::min(column.left, box.left);
    column.right = std::max(column.right, box.right);
  }

  // Its texts are in the order of their left edges. Those that lie on each other stay together.
  void PartRow(std::span<const std::size_t> row) {
    std::vector<std::int32_t> starts(row.size());  // of the columns from there on
    std::int32_t start = INT32_MAX;
    for (std::size_t at = row.size(); at-- > 0;)
      starts[at] = start = std::min(start, ColumnOf(row[at]).left);
    std::int32_t text_end = INT32_MIN, column_end = INT32_MIN, least_left = INT32_MIN;
    std::size_t first = 0;  // of those that lie on each other
    const auto limit = [&](std::size_t end, std::int32_t most_right) {
      for (; first < end; ++first) {
        Column& column = ColumnOf(row[first]);
        column.least_left = std::max(column.least_left, least_left);
        column.most_right = std::min(column.most_right, most_right);
      }
    };
    for (std::size_t at = 0; at < row.size(); ++at) {
      const qvRect& box = phrases_[row[at]].box;
      if (at > 0 && text_end < box.left) {
        const std::int32_t middle = text_end + (box.left - text_end) / 2;
        const bool overlap = column_end >= starts[at];
        limit(at, overlap ? middle : INT32_MAX);
        least_left = overlap ? middle + 1 : INT32_MIN;
      }
      text_end = std::max(text_end, box.right);
      column_end = std::max(column_end, ColumnOf(row[at]).right);
    }
    limit(row.size(), INT32_MAX);
  }

  Column& ColumnOf(std::size_t number) { return columns_[column_of_[number]]; }

  std::span<const qvPhrase> phrases_;
  std::vector<Column> columns_;         // a phrase has the one of its number until it joins another
  std::vector<std::size_t> column_of_;  // each phrase
};

bool IsNumber(const qvPhrase& phrase) {
  return std::ranges::all_of(phrase.pieces, [](const qvTextPiece* piece) {
    return qvIsPieceOfNumber(piece->text->GetText()->ToWide());
  });
}

// A bullet or a number of a list, which belongs to the words behind it.
bool IsLabel(const qvPhrase& phrase) {
  return phrase.pieces.size() == 1 &&
         (qvGetTrimmedText(*phrase.largest).GetLength() == 1 || qvIsListMarker(*phrase.largest));
}

// The rules on both sides of each text, and whether they are the borders of one cell: then most of
// its lines have a single text. A frame around a whole table has lines with several.
class RuledCells {
 public:
  RuledCells(std::span<const qvPhrase> phrases, const std::vector<qvTableRule>& rules)
      : rules_(rules) {
    for (const qvPhrase& phrase : phrases)
      starts_[sides_.emplace_back(FindSides(phrase.box))].push_back(phrase.box.left);
    for (auto& [sides, starts] : starts_)
      std::ranges::sort(starts);
    for (std::size_t first = 0, end = 0; first < phrases.size(); first = end) {
      bool is_one_cell = true;
      for (end = first + 1; end < phrases.size() && sides_[end] == sides_[first] &&
                            phrases[end].line == phrases[first].line;
           ++end) {
        is_one_cell &= MayBeInOneCell(phrases[end - 1], phrases[end]) &&
                       !BeginsColumn(phrases[end - 1], phrases[end], starts_.at(sides_[end]));
      }
      const auto [left, right] = sides_[first];
      const bool is_ruled = left != none && right != none;
      if (is_ruled) balances_[sides_[first]] += end - first == 1 ? 1 : -1;
      is_one_cell &= is_ruled && IsAligned({phrases[first].box.left, 0, phrases[end - 1].box.right},
                                           sides_[first], phrases[first].largest->em);
      share_cell_.resize(end, is_one_cell);
    }
  }

  // Whether the text has the whole cell for itself.
  bool Fills(std::size_t number) const {
    const auto balance = balances_.find(sides_[number]);
    return share_cell_[number] && balance != balances_.end() && balance->second > 0;
  }
  bool IsBesideRules(std::size_t number) const { return sides_[number] != Sides{none, none}; }

  // How far the text may reach, given the column in which it stands.
  Extent Limit(std::size_t number, const qvRect& box, const Extent& column) const {
    const auto [left, right] = sides_[number];
    Extent cell = column;
    cell.left = left;
    cell.right = right == none ? INT32_MAX : right - before_rule;
    cell.fills_rules = Fills(number);
    if (!cell.fills_rules) {
      cell.left = std::max(column.left, cell.left);
      cell.right = std::min(column.right, cell.right);
    } else if (cell.alignment == qvCellAlignment::Unclear) {
      cell.alignment = qvAlignmentIn(box, {left, box.top, right, box.bottom});
    }
    return cell;
  }

 private:
  static constexpr std::int32_t none = INT32_MIN;
  // The column has to end before the sweep meets the rule, or that becomes its left border.
  static constexpr std::int32_t before_rule = 41;
  using Sides = std::pair<std::int32_t, std::int32_t>;

  // Words may stand apart there, but not far, and numbers may not get lost among them.
  static bool MayBeInOneCell(const qvPhrase& before, const qvPhrase& next) {
    constexpr float widest_gap = 3;  // em
    return !IsNumber(before) && !IsNumber(next) &&
           static_cast<float>(next.box.left - before.box.right) <= widest_gap * next.largest->em;
  }

  // Another one between the same rules begins there, too.
  static bool BeginsColumn(const qvPhrase& before, const qvPhrase& next,
                           const std::vector<std::int32_t>& starts) {
    constexpr std::int32_t near = 20;
    if (IsLabel(before) || qvIsRightToLeft(next.largest->text->GetText()->GetAt(0))) return false;
    const auto first = std::ranges::lower_bound(starts, next.box.left - near);
    return std::ranges::upper_bound(starts, next.box.left + near) - first > 1;
  }

  // In a large frame, a text may stand below another one far inside.
  static bool IsAligned(const qvRect& line, const Sides& sides, float em) {
    const auto indent = static_cast<std::int32_t>(std::min(em, 1e6f) * 3);
    const auto [left, right] = sides;
    return line.left - left <= indent || right - line.right <= indent ||
           std::abs(line.left - left - (right - line.right)) <= indent;
  }

  Sides FindSides(const qvRect& box) const {
    constexpr std::ptrdiff_t most = 512;  // a drawing has more, and no cells
    const std::int32_t x = box.left + box.Width() / 2, y = box.top + box.Height() / 2;
    const auto reaches = [=](const qvTableRule& rule) { return rule.start <= y && y <= rule.end; };
    const auto middle = std::ranges::lower_bound(rules_, x, {}, &qvTableRule::across);
    const auto end = middle + std::min(most, rules_.end() - middle);
    const auto right = std::find_if(middle, end, reaches);
    const auto before = std::make_reverse_iterator(middle);
    const auto last = before + std::min(most, middle - rules_.begin());
    const auto left = std::find_if(before, last, reaches);
    return {left == last ? none : left->across, right == end ? none : right->across};
  }

  const std::vector<qvTableRule>& rules_;
  std::vector<Sides> sides_;
  std::map<Sides, std::vector<std::int32_t>> starts_;  // of the texts between them, in order
  std::vector<bool> share_cell_;                       // with those beside it, or alone
  std::map<Sides, int> balances_;  // of lines with one text between these rules, and with several
};

}  // namespace

qvCellAlignment qvAlignmentIn(const qvRect& text, const qvRect& cell) {
  using enum qvCellAlignment;
  const auto match = [](std::int32_t a, std::int32_t b) { return std::abs(a - b) <= 80; };
  const bool left = match(text.left, cell.left), right = match(text.right, cell.right);
  if (match((text.left + text.right) / 2, (cell.left + cell.right) / 2))
    return left || right ? Unclear : Center;
  return left == right ? Unclear : left ? Left : Right;
}

std::vector<qvColumnExtent> qvFindColumnExtents(std::span<const qvPhrase> phrases,
                                                std::span<const std::int32_t> rows,
                                                const qvTableMaterial& material) {
  ColumnFinder columns(phrases);
  columns.JoinTextsInLine();
  columns.PartNeighbours(rows);
  const RuledCells cells(phrases, material.vertical_rules);
  const auto is_beside = [&](std::size_t other, std::size_t number, const Extent& extent) {
    return other < phrases.size() && phrases[other].line == phrases[number].line &&
           phrases[other].box.left <= extent.right && extent.left <= phrases[other].box.right;
  };
  std::map<std::size_t, Extent> ruled;  // the last cell of each column
  std::vector<qvColumnExtent> extents;
  for (std::size_t number = 0; number < phrases.size(); ++number) {
    constexpr std::int32_t narrowest = 40;  // or no step of the sweep may cross it
    const qvRect& box = phrases[number].box;
    Extent extent = cells.Limit(number, box, columns.Get(number));
    // The total below a ruled table is in line with its cells.
    const std::size_t column = columns.GetColumn(number);
    if (cells.Fills(number)) {
      ruled[column] = extent;
    } else if (const auto above = ruled.find(column);
               above != ruled.end() && !cells.IsBesideRules(number) &&
               !is_beside(number - 1, number, above->second) &&
               !is_beside(number + 1, number, above->second)) {
      extent.left = std::min(extent.left, above->second.left);
      extent.right = std::max(extent.right, above->second.right);
    }
    const bool is_wide = extent.right - extent.left >= narrowest;
    if (!is_wide) {
      extent.left = box.left;
      extent.right = box.right;
    }
    extents.push_back(extent);
  }
  return extents;
}

bool qvIsBulletOf(const qvPhrase& bullet, const qvPhrase& words) {
  constexpr std::int32_t narrowest_column = 200;
  const qvString& label = *bullet.largest->text->GetText();
  return IsLabel(bullet) && !qvIsAsciiDigit(label.GetAt(label.GetLength() - 1)) &&
         !IsLabel(words) && !IsNumber(words) &&
         words.box.left - bullet.box.left <= narrowest_column;
}

void qvKeepOrderInRows(std::span<const qvPhrase> phrases, std::span<const std::int32_t> rows,
                       std::vector<qvColumnExtent>& extents) {
  ForEachRow(phrases, rows, [&](std::span<const std::size_t> row) {
    std::size_t first = 0;  // of those that share a cell or lie on each other
    std::int32_t text_end = INT32_MIN, column_end = INT32_MIN;
    for (std::size_t at = 0; at < row.size(); ++at) {
      const qvRect& box = phrases[row[at]].box;
      Extent& extent = extents[row[at]];
      const bool are_apart =
          at > 0 && text_end < box.left &&
          (extent.left != extents[row[first]].left || extent.right != column_end);
      if (are_apart && extent.left <= column_end) {
        const std::int32_t middle = text_end + (box.left - text_end) / 2;
        for (; first < at; ++first)
          extents[row[first]].right = std::min(extents[row[first]].right, middle);
        extent.left = std::max(extent.left, middle + 1);
      }
      if (are_apart) {
        first = at;
        column_end = INT32_MIN;
      }
      text_end = std::max(text_end, box.right);
      column_end = std::max(column_end, extent.right);
    }
  });
}

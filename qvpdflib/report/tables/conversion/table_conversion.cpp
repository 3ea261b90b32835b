// From the grid that was found to a table.
#include "report/tables/conversion/table_conversion.h"

#include <algorithm>
#include <map>

#include "platform/rounding.h"
#include "platform/text.h"
#include "report/optimizer/reading_order.h"

namespace {

qvCellAlignment NumericAlignment(const qvString& text) {
  const auto is_of_number = [](char16_t c) { return qvIsAsciiDigit(c) || c == u',' || c == u'.'; };
  return std::ranges::all_of(text.ToWide(), is_of_number) ? qvCellAlignment::Right
                                                          : qvCellAlignment::Left;
}

bool IsLight(COLORREF color) {
  return (color & 255) * 3 + (color >> 8 & 255) * 6 + (color >> 16 & 255) > 1800;
}

// Which cells hold a text or are covered.
class TakenCells {
 public:
  TakenCells(std::size_t rows, std::size_t columns) : columns_(columns), taken_(rows * columns) {}

  void Take(const qvCellRange& range) {
    for (std::size_t row = range.first.row; row <= range.last.row; ++row)
      std::fill_n(At(row, range.first.column), range.last.column - range.first.column + 1, true);
  }

  // As far as the cells are free from the first one on: to the right, then downwards.
  qvCellRange Shrunk(const qvCellRange& range) {
    const auto [top, left] = range.first;
    qvCellPosition last = range.first;
    while (last.column < range.last.column && !*At(top, last.column + 1))
      ++last.column;
    while (last.row < range.last.row &&
           std::count(At(last.row + 1, left), At(last.row + 1, last.column + 1), true) == 0) {
      ++last.row;
    }
    return {range.first, last};
  }

 private:
  std::vector<bool>::iterator At(std::size_t row, std::size_t column) {
    return taken_.begin() + static_cast<std::ptrdiff_t>(row * columns_ + column);
  }

  std::size_t columns_;
  std::vector<bool> taken_;
};

// The columns or rows that begin along a rule, or a tenth of its length before it and reach
// it. The edges are their starts and the end of the last one.
std::pair<std::size_t, std::size_t> GetCoveredRange(const std::vector<std::int64_t>& edges,
                                                    const qvTableRule& rule) {
  const std::int32_t length = rule.end - rule.start + 1;
  const auto find = [&](std::int64_t place) {
    return static_cast<std::size_t>(std::lower_bound(edges.begin(), edges.end() - 1, place) -
                                    edges.begin());
  };
  std::size_t first = find(std::int64_t{rule.start} + 1 - MulDiv(length, 10, 100));
  while (first + 1 < edges.size() && edges[first + 1] <= rule.start)
    ++first;
  std::size_t end = find(std::int64_t{rule.end} + 2);
  // The last column reaches to the edge of the page, where no rule went.
  if (end == edges.size() - 1 && end > first + 1 && 2 * rule.end < edges[end - 1] + edges[end])
    --end;
  return {first, end};
}

// Of the cell that is drawn there, where that has an edge there.
void SetBorder(qvTableGrid& grid, qvCellPosition at, bool is_horizontal, bool is_behind,
               const qvTableRule& rule) {
  const qvCellRange range = grid.GetMergedRange(at);
  const qvCellPosition edge = is_behind ? range.last : range.first;
  if (is_horizontal ? edge.row != at.row : edge.column != at.column) return;
  qvReportCell& cell = *grid.GetCell(range.first.row, range.first.column);
  qvReportCell::Borders borders = cell.GetBorders();
  if (is_horizontal) borders.horizontal |= is_behind ? qvDC::Cell::Bottom : qvDC::Cell::Top;
  if (!is_horizontal) borders.vertical |= is_behind ? qvDC::Cell::Right : qvDC::Cell::Left;
  borders.width = rule.width;
  borders.color = rule.color;
  cell.SetBorders(borders);
}

}  // namespace

qvTableConversion::qvTableConversion(const qvTableMaterial& material, const qvRectF& area)
    : phrases_(qvFindPhrases(material)), material_(material) {
  // Ten times the largest paper: sweeps end whatever a file claims.
  constexpr std::int32_t largest = 3'000'000;
  area_ = qvRect{0, 0, std::min(qvRounded(area.Width()), largest),
                 std::min(qvRounded(area.Height()), largest)}
              .Offset(qvRounded(area.left), qvRounded(area.top));
  for (qvPhrase& phrase : phrases_) {
    constexpr std::int32_t farthest = 100'000'000;  // so that sums of edges stay numbers
    for (std::int32_t qvRect::*const edge :
         {&qvRect::left, &qvRect::top, &qvRect::right, &qvRect::bottom}) {
      phrase.box.*edge = std::clamp(phrase.box.*edge, -farthest, farthest);
    }
  }
  std::size_t line = 0;
  qvSortInRows(
      phrases_.begin(), phrases_.end(), [](const qvPhrase& phrase) { return phrase.box; },
      [&](auto phrase, auto end) {
        for (; phrase != end; ++phrase)
          phrase->line = line;
        ++line;
      });
}

qvRef<qvTable> qvTableConversion::Convert(qvReportDoc& document) {
  const std::size_t level = phrases_.size();
  PlaceHeads();
  if (phrases_.empty()) return nullptr;
  rows_ = Scan(Direction::Down);
  FindExtents(level);
  columns_ = Scan(Direction::Across);
  std::vector<Entry> entries = CollectEntries(level);
  if (entries.empty()) return nullptr;
  InsertLabelRows(entries);
  const qvRef<qvTable> table = CreateTable(document, entries);
  qvTableGrid& grid = table->GetGrid();

  TakenCells taken(grid.GetRows().size(), grid.GetColumnCount());
  for (const Entry& entry : entries)
    taken.Take({entry.range.first, entry.range.first});
  for (Entry& entry : entries) {
    entry.range = taken.Shrunk(entry.range);
    taken.Take(entry.range);
    grid.MergeCells(entry.range);
    FillCell(*grid.GetCell(entry.range.first.row, entry.range.first.column), entry);
  }
  ApplyRules(grid, Direction::Down);
  ApplyRules(grid, Direction::Across);
  return table;
}

// The head of a column is as wide as that.
void qvTableConversion::FindExtents(std::size_t level) {
  std::vector<std::int32_t> rows;
  for (const Sweep::Span& span : rows_.spans)
    rows.push_back(span.first);
  extents_ = qvFindColumnExtents(std::span(phrases_).first(level), std::span(rows).first(level),
                                 material_);
  for (const qvTurnedLabel* const head : heads_) {
    extents_.push_back(head->column ? extents_[*head->column]
                                    : qvColumnExtent{head->box.left, head->box.right});
  }
  qvKeepOrderInRows(phrases_, rows, extents_);
}

// Rows end above what hangs below a baseline, and the gap before them makes up for it. The first
// one gets such a gap too, or the rule below a heading runs through its letters.
std::int32_t qvTableConversion::GetRoomAboveFirstRow() const {
  std::int32_t tallest = 0;
  for (std::size_t number = 0; number < phrases_.size(); ++number) {
    const Sweep::Span rows = rows_.spans[number];
    if (rows.first == 0 && rows.last == 0)
      tallest = std::max(tallest, phrases_[number].box.Height() + 1);
  }
  const std::int32_t height = rows_.sizes.front();
  if (height >= tallest) return 0;
  const std::int32_t next = rows_.sizes.size() > 2 ? rows_.sizes[1] : 0;
  const std::int32_t wanted = std::clamp(next, tallest, 2 * tallest);
  return std::min(wanted - height, std::max(*rows_.start - area_.top, 0));
}

// Row by row. A span that never ended merges nothing.
std::vector<qvTableConversion::Entry> qvTableConversion::CollectEntries(std::size_t level) {
  constexpr std::int32_t smallest = 40;
  const std::vector<std::int16_t> alignments = VoteVerticalAlignments();
  std::map<std::pair<std::size_t, std::size_t>, Entry> entries;
  for (std::size_t number = 0; number < phrases_.size(); ++number) {
    const qvPhrase& phrase = phrases_[number];
    const qvRect& box = phrase.box;
    const Sweep::Span across = columns_.spans[number], down = rows_.spans[number];
    if (across.first == Sweep::none || down.first == Sweep::none ||
        (!material_.IsOnlyRead() && std::min(box.Width(), box.Height()) + 1 < smallest)) {
      continue;
    }
    const auto place = [&](std::int32_t row, std::int32_t column) {
      return qvCellPosition{static_cast<std::size_t>(std::min(row, rows_.Index() - 1)),
                            static_cast<std::size_t>(std::min(column, columns_.Index() - 1))};
    };
    const qvCellRange range{
        place(down.first, across.first),
        place(std::max(down.first, down.last), std::max(across.first, across.last))};
    const std::pair key(range.first.row, range.first.column);
    if (number >= level) {
      const qvTurnedLabel& head = *heads_[number - level];
      if (!entries.try_emplace(key, MakeEntry(head, range)).second) loose_labels_.push_back(&head);
      continue;
    }
    const auto [found, is_new] = entries.try_emplace(
        key, Entry{range, {}, box, extents_[number].alignment, alignments[number]});
    Entry& entry = found->second;
    entry.range = entry.range.United(range);
    entry.box = entry.box.United(box);
    entry.phrases.push_back(&phrase);
  }
  std::vector<Entry> all;
  for (auto& [position, entry] : entries)
    all.push_back(std::move(entry));
  return all;
}

qvRef<qvTable> qvTableConversion::CreateTable(qvReportDoc& document,
                                              const std::vector<Entry>& entries) const {
  // The last row and the last column are the rest of the page, unless a text reaches into them.
  std::size_t rows = rows_.sizes.size() - 1, columns = columns_.sizes.size() - 1;
  for (const Entry& entry : entries) {
    rows = std::max(rows, entry.range.last.row + 1);
    columns = std::max(columns, entry.range.last.column + 1);
  }
  if (!qvHasRoomForCells(document, rows, columns)) throw qvResultException(E_OUTOFMEMORY);

  const auto table = qvMakeRef<qvTable>(document);
  const std::int32_t room = GetRoomAboveFirstRow();
  const std::int32_t top = *rows_.start - room;
  table->SetBoundRect(qvRect{*columns_.start, top, *columns_.start, top});
  qvTableGrid& grid = table->GetGrid();
  grid.InsertRow(0, rows_.sizes[0] + room);
  for (std::size_t column = 0; column < columns; ++column)
    grid.GetRows().front()->InsertCell(column, columns_.sizes[column]);
  for (std::size_t row = 1; row < rows; ++row)
    grid.InsertRow(row, rows_.sizes[row]);
  return table;
}

void qvTableConversion::FillCell(qvReportCell& cell, const Entry& entry) {
  for (const qvPhrase* const phrase : entry.phrases)
    std::ranges::copy(phrase->pieces, std::back_inserter(taken_pieces_));
  qvCellContent content = qvJoinPhrases(entry.phrases);
  using enum qvCellAlignment;
  qvCellAlignment alignment = entry.alignment;
  if (alignment == Unclear) alignment = qvAlignmentIn(entry.box, cell.GetIntegerRect());
  if (alignment == Unclear) alignment = NumericAlignment(content.text.GetPlainText());
  content.style.horizontal_alignment = static_cast<std::int16_t>(alignment);
  content.style.vertical_alignment = entry.vertical_alignment;
  content.style.gap = cell.GetTextStyle().gap;
  content.style.angle = 0;
  cell.SetContent(content.text, content.style, std::move(content.font));
  cell.SetSingleLine(content.is_single_line);
  // Its characters have those that the file has laid over some of its texts.
  const qvTextPiece& first = *entry.phrases.front()->largest;
  const bool is_linked =
      !first.link.IsEmpty() && std::ranges::all_of(entry.phrases, [&](const qvPhrase* phrase) {
        return std::ranges::all_of(
            phrase->pieces, [&](const auto* piece) { return piece->link.IsEqual(first.link); });
      });
  cell.SetHyperLink(is_linked ? first.link : first.text->GetHyperLink());

  // White letters are lost without what they stood on.
  if (!IsLight(content.style.color)) return;
  const qvRect& box = entry.box;
  const COLORREF background =
      material_.FindBackground({(box.left + box.right) / 2, (box.top + box.bottom) / 2});
  if (background != qvNoColor) cell.SetFill(qvFill::Solid(background));
}

// A rule that a sweep met runs along what the other sweep found.
void qvTableConversion::ApplyRules(qvTableGrid& grid, Direction direction) {
  const bool is_horizontal = direction == Direction::Down;
  const auto& rules = is_horizontal ? material_.horizontal_rules : material_.vertical_rules;
  const Sweep &met = is_horizontal ? rows_ : columns_, &along = is_horizontal ? columns_ : rows_;
  const std::size_t rows = grid.GetRows().size(), columns = grid.GetColumnCount();
  const std::size_t count = is_horizontal ? rows : columns;
  std::vector<std::int64_t> edges{*along.start};
  while (edges.size() <= (is_horizontal ? columns : rows))
    edges.push_back(edges.back() + along.sizes[edges.size() - 1]);

  for (std::size_t number = 0; number < met.rules.size(); ++number) {
    const auto before = static_cast<std::size_t>(met.rules[number]);
    const std::size_t line = std::min(before, count - 1);
    const auto [first, end] = GetCoveredRange(edges, rules[number]);
    for (std::size_t at = first; at < end; ++at) {
      SetBorder(grid, is_horizontal ? qvCellPosition{line, at} : qvCellPosition{at, line},
                is_horizontal, before >= count, rules[number]);
    }
    if (first < end) taken_rules_.push_back(&rules[number]);
  }
}

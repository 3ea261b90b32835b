// From the grid that was found to a table.
#include "report/tables/conversion/table_conversion.h"

#include <algorithm>
#include <map>
#include <set>

#include "platform/rounding.h"
#include "platform/text.h"

namespace {

// An empty text counts as a number too, as no character speaks against it. "12,50" goes to the
// right, "12 %" and "-5" go to the left.
qvCellAlignment NumericAlignment(const qvString& text) {
  const auto is_of_number = [](char16_t c) { return qvIsAsciiDigit(c) || c == u',' || c == u'.'; };
  return std::ranges::all_of(text.ToWide(), is_of_number) ? qvCellAlignment::Right
                                                          : qvCellAlignment::Left;
}

// Red, green and blue weigh 3, 6 and 1, which makes 2550 for white. Pure yellow has 2295 and is
// light; pure green has 1530 and is not.
bool IsLight(COLORREF color) {
  return (color & 255) * 3 + (color >> 8 & 255) * 6 + (color >> 16 & 255) > 1800;
}

// Which cells hold a text or are covered.
class TakenCells {
 public:
  TakenCells(std::size_t rows, std::size_t columns) : columns_(columns), taken_(rows * columns) {}

  // Both corners belong to the range. It must lie inside the table, as positions go straight into
  // the vector.
  void Take(const qvCellRange& range) {
    for (std::size_t row = range.first.row; row <= range.last.row; ++row)
      std::fill_n(At(row, range.first.column), range.last.column - range.first.column + 1, true);
  }

  // As far as the cells are free from the first one on: to the right, then downwards.
  qvCellRange Shrunk(const qvCellRange& range) {
    const auto [top, left] = range.first;
    qvCellPosition last = range.first;
    // The first cell is not looked at, since Convert has taken it beforehand. A range over columns
    // 2 to 5 ends at column 3 when 4 is taken.
    while (last.column < range.last.column && !*At(top, last.column + 1))
      ++last.column;
    // A further row must be free across the whole width found above, so that the result stays a
    // rectangle.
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

// The borders of the two cells that meet at one part of a rule: that of the second one, or of the
// first where the other has none there or has borders of another look.
class CellEdge {
 public:
  struct Stretch {
    std::size_t first;
    std::size_t end;
  };
  CellEdge(const qvTableGrid& grid, bool is_horizontal, std::size_t edge, std::size_t along,
           Stretch stretch, const qvTableRule& rule)
      : is_horizontal_(is_horizontal), rule_(rule) {
    for (const bool is_behind : {false, true}) {
      if (cell_ || (is_behind && edge == 0)) break;
      // A horizontal rule at edge 3 asks the cell in row 3 first, whose top it is, and then the
      // one in row 2, whose bottom it is.
      const std::size_t line = edge - is_behind;
      const qvCellPosition at =
          is_horizontal ? qvCellPosition{line, along} : qvCellPosition{along, line};
      if (!grid.GetCell(at.row, at.column)) continue;
      const qvCellRange range = grid.GetMergedRange(at);
      const qvCellPosition side = is_behind ? range.last : range.first;
      // The rule has to run along the outside of a merged cell. One over rows 2 to 4 has no border
      // at edge 3, so neither try finds a cell there.
      if (is_horizontal ? side.row != at.row : side.column != at.column) continue;
      const auto [start, last] = is_horizontal ? std::pair(range.first.column, range.last.column)
                                               : std::pair(range.first.row, range.last.row);
      // A border runs along the whole side of a merged cell. For a rule over columns 1 and 2, a
      // cell over columns 2 and 3 would show a longer line than there was.
      if (start < stretch.first || last >= stretch.end) continue;
      qvReportCell* const cell = grid.GetCell(range.first.row, range.first.column);
      const auto& [horizontal, vertical, width, color] = cell->GetBorders();
      // A cell has one width and one color for its borders, so a second rule must look like the
      // first. A cell without borders takes on any look.
      if (horizontal + vertical > 0 && (width != rule.width || color != rule.color)) continue;
      cell_ = cell;
      is_behind_ = is_behind;
    }
  }

  bool IsFree() const { return cell_ != nullptr; }
  // Needs a cell, so IsFree() comes first. The side is added to those already there; several parts
  // along one merged cell set the same side again, which changes nothing.
  void Draw() const {
    qvReportCell::Borders borders = cell_->GetBorders();
    if (is_horizontal_)
      borders.horizontal |= is_behind_ ? qvDC::Cell::Bottom : qvDC::Cell::Top;
    else
      borders.vertical |= is_behind_ ? qvDC::Cell::Right : qvDC::Cell::Left;
    borders.width = rule_.width;
    borders.color = rule_.color;
    cell_->SetBorders(borders);
  }

 private:
  bool is_horizontal_;
  const qvTableRule& rule_;
  qvReportCell* cell_ = nullptr;
  bool is_behind_ = false;
};

}  // namespace

qvTableConversion::qvTableConversion(const qvTableMaterial& material, const qvRectF& area)
    : material_(material), phrases_(qvFindPhrases(material)) {
  // Ten times the largest paper: sweeps end whatever a file claims.
  constexpr std::int32_t largest = 3'000'000;
  // The size is limited before the shift, so the limit holds wherever the page begins.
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
  // The spans of both sweeps and the extents are found by a phrase's place in this vector, so its
  // order has to be settled before the first scan.
  qvSortInLines(phrases_);
}

qvRef<qvTable> qvTableConversion::Convert(qvReportDoc& document) {
  if (phrases_.empty()) return nullptr;
  // Rows come first, as the extents for the columns are worked out from the row in which each
  // phrase begins.
  rows_ = Scan(Direction::Down);
  std::vector<std::int32_t> rows;
  for (const Sweep::Span& span : rows_.spans)
    rows.push_back(span.first);
  extents_ = qvFindColumnExtents(phrases_, rows, material_);
  qvKeepOrderInRows(phrases_, rows, extents_);
  columns_ = Scan(Direction::Across);
  std::vector<Entry> entries = CollectEntries();
  if (entries.empty()) return nullptr;
  // This may split columns and renumber the entries, so the final edges are looked for after it.
  PartColumnsAtRules(entries);
  column_edges_ = FindColumnEdges(entries);
  std::vector<qvTextSpan> texts;
  for (const Entry& entry : entries)
    texts.push_back(SpanRows(entry.box, entry.range.first.row, entry.range.last.row));
  row_edges_ = FindEdges(Direction::Down, rows_, texts);
  const qvRef<qvTable> table = CreateTable(document);
  qvTableGrid& grid = table->GetGrid();

  TakenCells taken(grid.GetRows().size(), grid.GetColumnCount());
  // First cells are reserved before anything is merged, or a wide text could grow over the place
  // where a later one begins. Each entry then gets what is still free.
  for (const Entry& entry : entries)
    taken.Take({entry.range.first, entry.range.first});
  for (Entry& entry : entries) {
    entry.range = taken.Shrunk(entry.range);
    taken.Take(entry.range);
    grid.MergeCells(entry.range);
    FillCell(*grid.GetCell(entry.range.first.row, entry.range.first.column), entry);
  }
  // Borders depend on which cells are merged, so rules come after the loop above. UncoverRules
  // needs to know what both directions have taken.
  ApplyRules(grid, Direction::Down);
  ApplyRules(grid, Direction::Across);
  UncoverRules();
  grid.LendWriting();
  return table;
}

// Row by row. A span that never ended merges nothing.
std::vector<qvTableConversion::Entry> qvTableConversion::CollectEntries() {
  constexpr std::int32_t smallest = 40;
  const std::vector<std::int16_t> alignments = VoteVerticalAlignments();
  std::map<std::pair<std::size_t, std::size_t>, Entry> entries;
  for (std::size_t number = 0; number < phrases_.size(); ++number) {
    const qvPhrase& phrase = phrases_[number];
    const qvRect& box = phrase.box;
    const Sweep::Span across = columns_.spans[number], down = rows_.spans[number];
    // A phrase without a first column or row has no cell to go to. As for size, a height of 39
    // passes and 38 does not.
    if (across.first == Sweep::none || down.first == Sweep::none ||
        std::min(box.Width(), box.Height()) + 1 < smallest) {
      continue;
    }
    const auto is_hidden = [&](const auto* piece) { return material_.IsHidden(*piece); };
    if (!qvCanBeWritten(phrase, bar_fonts_) || std::ranges::any_of(phrase.pieces, is_hidden))
      continue;
    // An index past the last stretch is brought back to it: with 5 sizes, 5 becomes 4.
    const auto place = [&](std::int32_t row, std::int32_t column) {
      return qvCellPosition{static_cast<std::size_t>(std::min(row, rows_.Index() - 1)),
                            static_cast<std::size_t>(std::min(column, columns_.Index() - 1))};
    };
    const qvCellRange range{
        place(down.first, across.first),
        place(std::max(down.first, down.last), std::max(across.first, across.last))};
    const std::pair key(range.first.row, range.first.column);
    // Phrases that begin in the same cell share an entry. The first of them decides both
    // alignments; later ones widen the range and the box.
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
  PartNumbers(all);
  return all;
}

// What hangs below a baseline may hang over an edge.
qvTextSpan qvTableConversion::SpanRows(const qvRect& text, std::size_t first, std::size_t last) {
  // A text in a single row gives up a sixth: with a height of 59, its bottom moves up by 10. One
  // that spans several rows keeps its bottom.
  return {text.top, text.bottom - (first == last ? (text.Height() + 1) / 6 : 0), first, last};
}

qvTableEdges qvTableConversion::FindEdges(Direction direction, const Sweep& sweep,
                                          std::span<const qvTextSpan> texts) const {
  const bool is_across = direction == Direction::Across;
  // There must be at least one text, which Convert sees to by giving up when there are no entries.
  std::size_t count = std::ranges::max(texts, {}, &qvTextSpan::last).last + 1;
  const auto &horizontal = material_.horizontal_rules, &vertical = material_.vertical_rules;
  const auto& rules = is_across ? vertical : horizontal;
  const auto& crossing_rules = is_across ? horizontal : vertical;
  // The last one is the rest of the page.
  if (qvGoesOnBehindTexts(texts, rules, crossing_rules))
    count = std::max(count, sweep.sizes.size() - 1);
  // One more place than stretches: a start of 100 with sizes 50, 30 and 400 and a count of 2 gives
  // 100, 150 and 180.
  std::vector<std::int32_t> places{*sweep.start};
  while (places.size() <= count)
    places.push_back(places.back() + sweep.sizes[places.size() - 1]);
  return qvFindTableEdges(std::move(places), texts, rules, crossing_rules);
}

// Rests on the present sizes of the columns and the ranges of the entries, so it has to be run
// again when these change.
qvTableEdges qvTableConversion::FindColumnEdges(const std::vector<Entry>& entries) const {
  std::vector<qvTextSpan> texts;
  for (const auto& [range, phrases, box, alignment, vertical_alignment] : entries)
    texts.push_back({box.left, box.right, range.first.column, range.last.column});
  qvTableEdges edges = FindEdges(Direction::Across, columns_, texts);
  qvNarrowGaps(edges, texts);
  return edges;
}

// Texts above or below a ruled table may reach over its sides.
void qvTableConversion::PartColumnsAtRules(std::vector<Entry>& entries) {
  constexpr int most = 64;
  constexpr std::int32_t shortest = 200;
  const auto& rules = material_.vertical_rules;
  qvTableEdges edges = FindColumnEdges(entries);
  // The limit is on rules tried, not on rules looked at, as each try copies the entries and finds
  // the edges anew.
  for (std::size_t number = 0, tried = 0; number < rules.size() && tried < most; ++number) {
    const qvTableRule& rule = rules[number];
    // Worth a try is a rule that has no edge yet, is long enough and stands strictly between the
    // outer edges.
    if (edges.of_rules[number] != qvTableEdges::none || rule.end - rule.start < shortest ||
        rule.across <= edges.places.front() || rule.across >= edges.places.back()) {
      continue;
    }
    ++tried;
    // PartColumnAt changes sizes and entries together, so both are kept and both are put back when
    // the split does not help.
    const std::vector<std::int32_t> former_sizes = columns_.sizes;
    const std::vector<Entry> former_entries = entries;
    PartColumnAt(rule.across, entries);
    qvTableEdges parted = FindColumnEdges(entries);
    // The split stays only if the rule now has an edge. Later rules are judged by the new edges,
    // and one that got its own from this split is not tried again.
    if (parted.of_rules[number] != qvTableEdges::none) {
      edges = std::move(parted);
      continue;
    }
    columns_.sizes = former_sizes;
    entries = former_entries;
  }
}

void qvTableConversion::PartColumnAt(std::int32_t x, std::vector<Entry>& entries) {
  constexpr std::int32_t overhang = 20;
  std::int32_t start = *columns_.start;
  std::size_t column = 0;
  // Looks for the column in which x lies, and stops at the last one if x is behind them all.
  while (column + 1 < columns_.sizes.size() && start + columns_.sizes[column] <= x)
    start += columns_.sizes[column++];
  const std::int32_t size = columns_.sizes[column];
  // Keeps both parts at least 1 wide where the column has 2 or more: with a size of 100 and x at
  // its start, they are 1 and 99.
  const std::int32_t before = std::clamp(x - start, 1, std::max(size - 1, 1));
  columns_.sizes[column] = size - before;
  // The new column takes the old number and the rest moves up by one: a column of 100 that starts
  // at 300, parted at 340, becomes 40 and 60.
  columns_.sizes.insert(columns_.sizes.begin() + static_cast<std::ptrdiff_t>(column), before);
  // The entries follow the new numbers, but the spans of the sweep do not, so from here on the
  // entries tell where a text stands.
  for (Entry& entry : entries) {
    std::size_t &first = entry.range.first.column, &last = entry.range.last.column;
    // Say column 2 is parted at 340. A text from 325 on moves to column 3 as a whole, one from 300
    // to 355 stays in 2, and one from 300 to 400 covers both.
    const bool is_behind = first > column || (first == column && entry.box.left >= x - overhang);
    last += is_behind || last > column || (last == column && entry.box.right > x + overhang);
    first += is_behind;
  }
}

qvRef<qvTable> qvTableConversion::CreateTable(qvReportDoc& document) const {
  const std::vector<std::int32_t>&columns = column_edges_.places, &rows = row_edges_.places;
  // Asked before any cell is made; there is one row or column less than there are edges.
  if (!qvHasRoomForCells(document, rows.size() - 1, columns.size() - 1))
    throw qvResultException(E_OUTOFMEMORY);
  const auto table = qvMakeRef<qvTable>(document);
  table->SetBoundRect(qvRect{columns[0], rows[0], columns[0], rows[0]});
  qvTableGrid& grid = table->GetGrid();
  grid.InsertRow(0, rows[1] - rows[0]);
  // The cells and their widths go into the first row. The loop for the other rows gives heights
  // alone, so it has to come after this one.
  for (std::size_t column = 0; column + 1 < columns.size(); ++column)
    grid.GetRows().front()->InsertCell(column, columns[column + 1] - columns[column]);
  for (std::size_t row = 1; row + 1 < rows.size(); ++row)
    grid.InsertRow(row, rows[row + 1] - rows[row]);
  return table;
}

void qvTableConversion::FillCell(qvReportCell& cell, const Entry& entry) {
  for (const qvPhrase* const phrase : entry.phrases)
    std::ranges::copy(phrase->pieces, std::back_inserter(taken_pieces_));
  qvCellContent content = qvJoinPhrases(entry.phrases, true);
  // Content with a paragraph keeps the horizontal alignment and the gap that it came with.
  if (!content.paragraph) {
    // The rectangle is that of the merged cell, so the merging has to be done before a cell is
    // filled.
    content.style.horizontal_alignment = static_cast<std::int16_t>(ChooseAlignment(
        entry.alignment, entry.box, cell.GetIntegerRect(), content.text.GetPlainText()));
    content.style.gap = cell.GetTextStyle().gap;
  }
  content.style.vertical_alignment = entry.vertical_alignment;
  content.style.angle = 0;
  cell.SetContent(content.text, content.style, std::move(content.font), std::move(content.faces));
  cell.SetInk(std::move(content.colors), content.outline);
  cell.SetSingleLine(content.is_single_line);
  if (content.paragraph)
    cell.KeepOnPage(*content.paragraph);
  else
    cell.KeepOnPage(content.start, content.end, content.places);
  if (!content.shown.IsEmpty()) cell.CutOff(content.shown);
  // Its characters have those that the file has laid over some of its texts.
  const qvTextPiece& first = *entry.phrases.front()->largest;
  // One piece without this link, or with another, is enough for the cell to fall back on the
  // hyperlink of the text itself.
  const bool is_linked =
      !first.link.IsEmpty() && std::ranges::all_of(entry.phrases, [&](const qvPhrase* phrase) {
        return std::ranges::all_of(
            phrase->pieces, [&](const auto* piece) { return piece->link.IsEqual(first.link); });
      });
  cell.SetHyperLink(is_linked ? first.link : first.text->GetHyperLink());

  // On a page that stays, so the cell may show no more of it.
  const qvTableMaterial::Ground* const ground =
      FindGroundOf(content.style.color, entry.box, cell.GetIntegerRect());
  // Without a ground, the cell gets no fill here and is not among those that UncoverRules goes
  // through.
  if (!ground) return;
  cell.SetFill(qvFill::Solid(ground->color));
  cell.SetColors(ground->document_color, nullptr);
  cells_with_ground_.push_back(&cell);
}

qvCellAlignment qvTableConversion::ChooseAlignment(qvCellAlignment of_column, const qvRect& text,
                                                   const qvRect& cell, const qvString& words) {
  using enum qvCellAlignment;
  // The column has the first word, then the place of the text in its cell; what the text consists
  // of decides only when both are unclear.
  if (of_column != Unclear) return of_column;
  const qvCellAlignment alignment = qvAlignmentIn(text, cell);
  return alignment != Unclear ? alignment : NumericAlignment(words);
}

const qvTableMaterial::Ground* qvTableConversion::FindGroundOf(COLORREF color, const qvRect& text,
                                                               const qvRect& cell) const {
  if (!IsLight(color)) return nullptr;
  // The middle of the text is looked up. Edges were limited to 100,000,000 in the constructor, so
  // their sum of at most 200,000,000 fits into 32 bits.
  return material_.FindGround({(text.left + text.right) / 2, (text.top + text.bottom) / 2}, cell);
}

// Those that stay on the page lie under the cells; so does the ground, which is enough there.
void qvTableConversion::UncoverRules() {
  constexpr float hardly = 10;
  const auto uncover = [&](const qvRect& line) {
    // A rule comes as a line without thickness. Widening it gives it an area to meet cells with,
    // and also catches one that runs just beside a cell.
    const qvRectF rule = qvInFloats(line).Inflated(hardly, hardly);
    std::erase_if(cells_with_ground_, [&](qvReportCell* cell) {
      // A cell that loses its fill leaves the list too, so further rules need not look at it.
      const bool covers = !cell->GetBoundRect().Intersected(rule).IsEmpty();
      if (covers) cell->SetFill(qvFill::None());
      return covers;
    });
  };
  // Rules are told apart by their address in the material, which ApplyRules has stored.
  const std::set<const qvTableRule*> taken(taken_rules_.begin(), taken_rules_.end());
  for (const qvTableRule& rule : material_.horizontal_rules) {
    if (!taken.contains(&rule)) uncover({rule.start, rule.across, rule.end, rule.across});
  }
  for (const qvTableRule& rule : material_.vertical_rules) {
    if (!taken.contains(&rule)) uncover({rule.across, rule.start, rule.across, rule.end});
  }
}

// On a page, a rule stays that no borders of cells can show.
void qvTableConversion::ApplyRules(qvTableGrid& grid, Direction direction) {
  constexpr std::int32_t unseen = 10, overhang = 60;
  const bool is_horizontal = direction == Direction::Down;
  const auto& rules = is_horizontal ? material_.horizontal_rules : material_.vertical_rules;
  const qvTableEdges& edges = is_horizontal ? row_edges_ : column_edges_;
  const qvTableEdges& others = is_horizontal ? column_edges_ : row_edges_;
  const std::vector<std::int32_t>& along = others.places;
  for (std::size_t number = 0; number < rules.size(); ++number) {
    const std::size_t edge = edges.of_rules[number];
    if (edge == qvTableEdges::none) continue;
    const qvTableRule& rule = rules[number];
    // Both ends go to the nearest edge of the other direction. A rule shorter than a cell may get
    // the same edge twice and is then left on the page.
    const std::size_t first = others.FindNearest(rule.start), end = others.FindNearest(rule.end);
    // The borders must look like the rule: one at 205 may move to an edge at 200, but one at 215
    // may not. Its ends have more room, up to 60.
    const bool is_same = std::abs(edges.places[edge] - rule.across) <= unseen &&
                         std::abs(along[first] - rule.start) <= overhang &&
                         std::abs(along[end] - rule.end) <= overhang;
    if (first >= end || !is_same) continue;
    std::vector<CellEdge> parts;
    // All parts are looked at before one is drawn, so a rule becomes borders along its whole
    // length or not at all. One part without a free cell keeps it on the page.
    for (std::size_t at = first; at < end; ++at)
      parts.emplace_back(grid, is_horizontal, edge, at, CellEdge::Stretch{first, end}, rule);
    if (!std::ranges::all_of(parts, &CellEdge::IsFree)) continue;
    std::ranges::for_each(parts, &CellEdge::Draw);
    taken_rules_.push_back(&rule);
  }
}

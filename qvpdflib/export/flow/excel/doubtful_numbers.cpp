#include "export/flow/excel/doubtful_numbers.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "core/text/written_number.h"
#include "platform/text.h"

namespace {

using Cell = qvWorkbook::Cell;
using Kind = qvWorkbook::Cell::Kind;

bool IsNumber(const Cell& cell) {
  return cell.kind > Kind::Text;
}

bool IsWord(const qvWorkbook& book, const Cell& cell) {
  return cell.kind == Kind::Text && !qvIsNumberInTable(book.GetText(cell));
}

// How the row of a cell begins.
struct RowStart {
  const Cell* first = nullptr;
  const Cell* second = nullptr;
  bool has_words = false;
  bool has_other_numbers = false;  // than the first
};

RowStart ReadRowStart(const qvWorkbook& book, std::span<const Cell> row) {
  RowStart start;
  for (const Cell& cell : row) {
    if (cell.kind == Kind::Empty) continue;
    if (!start.first || cell.column < start.first->column)
      start.second = std::exchange(start.first, &cell);
    else if (!start.second || cell.column < start.second->column)
      start.second = &cell;
  }
  for (const Cell& cell : row) {
    if (&cell == start.first) continue;
    start.has_other_numbers |= IsNumber(cell);
    start.has_words |= IsWord(book, cell);
  }
  return start;
}

// As "2.3" follows "2.2", and "3.1" the last section of the chapter before.
bool NumbersNextSection(std::u16string_view before, std::u16string_view next) {
  const auto read = [](std::u16string_view text) {
    const std::size_t point = text.find(u'.');
    return std::pair(ReadInteger(text.substr(0, point)), ReadInteger(text.substr(point + 1)));
  };
  const auto [chapter, section] = read(before);
  return read(next) == std::pair(chapter, section + 1) || read(next) == std::pair(chapter + 1, 1);
}

}  // namespace

// Its cells and doubts are in the order of its rows.
struct qvDoubtfulNumbers::Table {
  std::span<Cell> cells;
  std::span<PlacedDoubt> doubts;
  std::size_t first_cell = 0;

  Cell& GetCell(const PlacedDoubt& doubt) const { return cells[doubt.place.cell - first_cell]; }
  std::span<Cell> GetRow(const PlacedDoubt& doubt) const {
    return std::ranges::equal_range(cells, GetCell(doubt).row, {}, &Cell::row);
  }
};

// What may number sections in one column of a table.
struct qvDoubtfulNumbers::LabelColumn {
  std::vector<PlacedDoubt*> labels;
  std::size_t counting_on = 0;
  bool is_heading = false;
  std::ptrdiff_t amounts = 0;  // beside them
};

std::unique_ptr<qvDoubtfulNumbers::Doubt> qvDoubtfulNumbers::Read(
    const qvWorkbook::Text& text, const qvWorkbook::CellFormat& format,
    const std::optional<qvCellNumber>& number) {
  const char16_t other_separator = separator_ == u'.' ? u',' : u'.';
  const bool has_separator = text.characters.find_first_of(u".,") != text.characters.npos;
  const auto other =
      has_separator ? qvReadCellNumber(text.characters, other_separator) : std::nullopt;
  const bool may_be_note = number && number->may_be_note;
  const bool may_be_label = qvMayNumberSection(text.characters);
  const bool may_have_other_separator = number && other && number->value != other->value;
  // "(1,1)" may be a place in a table.
  const bool has_vote = has_separator && number.has_value() != other.has_value() && !may_be_label &&
                        !(number ? number : other)->may_be_note;
  if (has_vote) Vote(number ? separator_ : other_separator);
  if (!may_be_note && !may_be_label && !may_have_other_separator) return nullptr;
  return std::make_unique<Doubt>(text, format, may_be_note, may_be_label, may_have_other_separator);
}

void qvDoubtfulNumbers::StartTable(const qvWorkbook& book) {
  starts_.push_back({book.sheets.size() - 1, book.sheets.back().cells.size()});
}

void qvDoubtfulNumbers::Add(const qvWorkbook& book, Doubt doubt) {
  doubts_.push_back(
      {std::move(doubt), {book.sheets.size() - 1, book.sheets.back().cells.size() - 1}});
}

void qvDoubtfulNumbers::Settle(qvWorkbook& book) {
  const std::vector<Table> tables = FindTables(book);
  SettleLabels(book, tables);
  SettleSeparators(book);
  for (const Table& table : tables)
    SettleNotes(book, table);
}

// One that goes on in the next sheet counts as two.
std::vector<qvDoubtfulNumbers::Table> qvDoubtfulNumbers::FindTables(qvWorkbook& book) {
  for (std::size_t sheet = 0; sheet < book.sheets.size(); ++sheet)
    starts_.push_back({sheet, 0});
  std::ranges::sort(starts_);
  std::vector<Table> tables;
  auto doubt = doubts_.begin();
  for (auto start = starts_.begin(); start != starts_.end(); ++start) {
    const bool is_last = start + 1 == starts_.end() || start[1].sheet != start->sheet;
    const std::span<Cell> cells = book.sheets[start->sheet].cells;
    const std::size_t end = is_last ? cells.size() : start[1].cell;
    const auto first = std::exchange(
        doubt, std::ranges::lower_bound(doubt, doubts_.end(), Place{start->sheet, end}, {},
                                        &PlacedDoubt::place));
    if (first != doubt)
      tables.push_back(
          {cells.subspan(start->cell, end - start->cell), std::span(first, doubt), start->cell});
  }
  return tables;
}

// Those of sections begin their rows before words, and count on, also from page to page. One alone
// is a number if its row has another.
void qvDoubtfulNumbers::SettleLabels(qvWorkbook& book, std::span<const Table> tables) {
  std::vector<LabelColumn> columns;
  for (const Table& table : tables)
    std::ranges::move(FindLabels(book, table), std::back_inserter(columns));
  std::vector<std::pair<PlacedDoubt*, LabelColumn*>> labels;
  for (LabelColumn& column : columns) {
    for (PlacedDoubt* const label : column.labels)
      labels.emplace_back(label, &column);
  }
  std::ranges::sort(labels, {}, [](const auto& label) { return label.first->place; });
  const auto counts_on = [&](std::size_t at) {
    return at > 0 && at < labels.size() &&
           NumbersNextSection(labels[at - 1].first->text.characters,
                              labels[at].first->text.characters);
  };
  for (std::size_t at = 0; at < labels.size(); ++at)
    labels[at].second->counting_on += counts_on(at) || counts_on(at + 1);

  for (const LabelColumn& column : columns) {
    const bool are_labels =
        column.counting_on > 0 ? 2 * column.counting_on >= column.labels.size() : column.is_heading;
    for (PlacedDoubt* const label : column.labels) {
      if (are_labels) MakeText(book, *label);
    }
  }
  for (const PlacedDoubt& doubt : doubts_) {
    if (doubt.may_be_label && !doubt.may_have_other_separator && !doubt.is_text) Vote(u'.');
  }
}

// Amounts in their column are none.
std::vector<qvDoubtfulNumbers::LabelColumn> qvDoubtfulNumbers::FindLabels(const qvWorkbook& book,
                                                                          const Table& table) {
  std::map<std::uint16_t, LabelColumn> found;
  for (PlacedDoubt& doubt : table.doubts) {
    if (!doubt.may_be_label) continue;
    const Cell& cell = table.GetCell(doubt);
    const RowStart row = ReadRowStart(book, table.GetRow(doubt));
    if (row.first != &cell || !row.has_words) continue;
    LabelColumn& column = found[cell.column];
    column.labels.push_back(&doubt);
    column.is_heading = column.labels.size() == 1 && !row.has_other_numbers &&
                        IsWord(book, *row.second) && !doubt.text.characters.ends_with(u".0");
    column.amounts -= cell.kind == Kind::Number;
  }
  if (found.empty()) return {};
  for (const Cell& cell : table.cells) {
    const auto column = found.find(cell.column);
    if (column != found.end()) column->second.amounts += cell.kind == Kind::Number;
  }
  std::vector<LabelColumn> columns;
  for (auto& [number, column] : found) {
    if (column.amounts == 0) columns.push_back(std::move(column));
  }
  return columns;
}

// A wrong guess would make a price a thousand times as high; as a text it stays what it was. But
// one "12,13" says little about a table of whole numbers.
void qvDoubtfulNumbers::SettleSeparators(qvWorkbook& book) {
  const auto is_doubtful = [](const PlacedDoubt& doubt) {
    return doubt.may_have_other_separator && !doubt.is_text;
  };
  const auto count = static_cast<std::size_t>(std::ranges::count_if(doubts_, is_doubtful));
  if (votes_for_other_ <= votes_ || 2 * votes_for_other_ < count) return;
  for (PlacedDoubt& doubt : doubts_) {
    if (is_doubtful(doubt)) MakeText(book, doubt);
  }
}

// Those that have no other number in their column, and those that number the columns.
void qvDoubtfulNumbers::SettleNotes(qvWorkbook& book, const Table& table) {
  std::vector<PlacedDoubt*> notes;
  std::map<std::uint16_t, std::ptrdiff_t> others;  // in each column
  for (PlacedDoubt& doubt : table.doubts) {
    if (!doubt.may_be_note || doubt.is_text) continue;
    notes.push_back(&doubt);
    --others[table.GetCell(doubt).column];
  }
  if (notes.empty()) return;
  for (const Cell& cell : table.cells) {
    const auto column = others.find(cell.column);
    if (column != others.end()) column->second += IsNumber(cell);
  }
  for (auto note = notes.begin(); note != notes.end();) {
    const auto cell_of = [&](const auto& at) -> const Cell& { return table.GetCell(**at); };
    const std::uint16_t row = cell_of(note).row;
    const auto second = note + 1;
    const bool count_up = cell_of(note).value == -1 && second != notes.end() &&
                          cell_of(second).row == row && cell_of(second).value == -2;
    for (; note != notes.end() && cell_of(note).row == row; ++note) {
      if (count_up || others[cell_of(note).column] == 0) MakeText(book, **note);
    }
  }
}

void qvDoubtfulNumbers::Vote(char16_t separator) {
  ++(separator == separator_ ? votes_ : votes_for_other_);
}

void qvDoubtfulNumbers::MakeText(qvWorkbook& book, PlacedDoubt& doubt) {
  Cell& cell = book.sheets[doubt.place.sheet].cells[doubt.place.cell];
  doubt.is_text = true;
  if (IsNumber(cell)) book.SetText(cell, doubt.text, doubt.format);
}

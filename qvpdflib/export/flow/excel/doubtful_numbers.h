// What may be a number or a text, whatever it looks like by itself: "(5)", "7.10" and "2,172". Only
// the cells around it can tell, and for the separator of decimals all those of the document. So
// such cells are kept while tables are read, and decided at the end, when each has its column.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "export/flow/excel/cell_number.h"
#include "export/flow/excel/workbook.h"

class qvDoubtfulNumbers {
 public:
  struct Doubt {
    // What the cell holds if it is no number.
    qvWorkbook::Text text;
    qvWorkbook::CellFormat format;
    bool may_be_note = false;
    bool may_be_label = false;
    bool may_have_other_separator = false;
  };

  // The separator is that of decimals, a point or a comma.
  explicit qvDoubtfulNumbers(char16_t separator) : separator_(separator) {}

  // What a cell says, and the number that it is so far. One that is clear by itself gives no doubt,
  // but votes on the separator.
  std::unique_ptr<Doubt> Read(const qvWorkbook::Text& text, const qvWorkbook::CellFormat& format,
                              const std::optional<qvCellNumber>& number);

  // The book's next cells belong to a table of their own.
  void StartTable(const qvWorkbook& book);
  // About the book's last cell.
  void Add(const qvWorkbook& book, Doubt doubt);

  // Makes texts of those that are no numbers. The cells are still in the order in which they came.
  void Settle(qvWorkbook& book);

 private:
  struct Place {
    std::size_t sheet = 0;
    std::size_t cell = 0;
    friend auto operator<=>(const Place&, const Place&) = default;
  };
  struct PlacedDoubt : Doubt {
    Place place;
    bool is_text = false;  // as was decided
  };
  struct Table;
  struct LabelColumn;

  std::vector<Table> FindTables(qvWorkbook& book);
  void SettleLabels(qvWorkbook& book, std::span<const Table> tables);
  static std::vector<LabelColumn> FindLabels(const qvWorkbook& book, const Table& table);
  void SettleSeparators(qvWorkbook& book);
  static void SettleNotes(qvWorkbook& book, const Table& table);
  static void MakeText(qvWorkbook& book, PlacedDoubt& doubt);
  void Vote(char16_t separator);

  char16_t separator_;
  std::size_t votes_ = 0;
  std::size_t votes_for_other_ = 0;
  std::vector<Place> starts_;  // of tables
  std::vector<PlacedDoubt> doubts_;
};

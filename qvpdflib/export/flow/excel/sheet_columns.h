// The columns of a sheet on which tables of several pages stand. Their texts are found in rows;
// only here it is decided which of them are a column, once all tables of the sheet are known.
//
// Texts in line above each other stay together. The longest such lines are the columns, in which
// the others look for a place, and the rows tell the order. A line of words that has its row for
// itself says nothing about columns: it stands with the words that begin above or below it. Tables
// whose texts stand elsewhere have columns of their own.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "export/flow/excel/shared_columns.h"

class qvSheetColumns {
 public:
  static constexpr std::size_t none = static_cast<std::size_t>(-1);

  // Where it stands on its page, in twips.
  struct Text {
    std::size_t row = 0;
    std::int32_t left = 0;
    std::int32_t right = 0;
    std::size_t line =
        none;  // in its table, that of those above and below with which it is in line
    bool is_word = false;
  };
  struct Range {
    std::uint16_t first = 0;
    std::uint16_t last = 0;
  };
  // All columns that a table has in common with others, and their widths in twips.
  struct Grid {
    std::uint16_t first = 0;
    std::vector<std::int32_t> widths = {};
    std::vector<std::int32_t> edges = {};  // on the page; one more than there are columns
  };

  // Row by row, from left to right. It may stand below the last one on the same page. Answers the
  // number of the table.
  std::size_t AddTable(std::vector<Text> texts, bool is_below_last = false);
  // After the last one.
  void Arrange();

  // What a text of the table takes in the sheet. No two of a row share a column, and they keep
  // their order.
  Range GetRange(std::size_t table, std::size_t text) const { return tables_[table].ranges[text]; }
  const Grid& GetGrid(std::size_t table) const { return grids_[tables_[table].grid]; }

 private:
  struct Table {
    std::vector<Text> texts;
    std::vector<qvSharedColumns::Column> lines;
    std::size_t page;  // the first table on it
    std::vector<Range> ranges = {};
    std::size_t grid = 0;
  };
  // Tables that go on with each other.
  struct Family {
    std::vector<std::size_t> tables;
    std::size_t model = 0;  // the last one that has rows of several texts
  };

  static std::vector<qvSharedColumns::Column> FindLines(std::span<const Text> texts);
  bool GoesOn(const Table& table, const Family& family) const;
  void Arrange(std::span<const std::size_t> family);

  std::vector<Table> tables_;
  std::vector<Family> families_;
  std::vector<Grid> grids_;
  std::vector<std::vector<qvSharedColumns::Column>> columns_of_grids_;
};

// Of a table whose columns share a sheet with no others.
qvSheetColumns::Grid qvMakeSheetGrid(std::int32_t left, std::vector<std::int32_t> widths);

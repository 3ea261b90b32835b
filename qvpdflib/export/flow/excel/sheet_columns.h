// The columns of a sheet on which tables of several pages stand. Each page finds edges of its own,
// but one table has one set of columns from its first page to its last. So the tables that go on
// with each other are gathered until the sheet ends, and only then get their places.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class qvSheetColumns {
 public:
  // Where its texts stand on their page, in twips.
  struct Column {
    std::int32_t left = 0;
    std::int32_t right = 0;
    // Nothing ever stands beside its texts. They lie on the columns that are there.
    bool is_lone = false;
  };
  struct Range {
    std::uint16_t first = 0;
    std::uint16_t last = 0;
  };
  enum class Sharing { WithOthers, Never };

  // From left to right. Answers the number of the table.
  std::size_t AddTable(std::vector<Column> columns, Sharing sharing);
  // After the last one.
  void Arrange();

  // What the column of a table takes in the sheet.
  Range GetRange(std::size_t table, std::size_t column) const;
  // All columns that a table has in common with others, and their widths in twips.
  struct Grid {
    std::uint16_t first = 0;
    std::vector<std::int32_t> widths;
  };
  const Grid& GetGrid(std::size_t table) const { return grids_[tables_[table].grid]; }

 private:
  struct Table {
    std::vector<Column> columns;
    std::vector<Range> ranges;  // counted from the grid's first
    std::size_t grid = 0;
  };
  // Tables that go on with each other.
  struct Family {
    std::vector<std::size_t> tables;
    std::size_t model = 0;  // the last one that has rows of several texts
    Sharing sharing;
  };

  bool GoesOn(const Table& table, const Family& family) const;
  void Arrange(std::span<const std::size_t> family);

  std::vector<Table> tables_;
  std::vector<Family> families_;
  std::vector<Grid> grids_;
};

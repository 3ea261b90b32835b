// Which texts of several pages stand in the same column. Texts in line above each other are a
// column, unless they share it with others; and what stands beside each other never does.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct qvTextInRow {
  std::size_t page = 0;
  std::size_t row = 0;
  std::int32_t left = 0;
  std::int32_t right = 0;
  std::size_t line = 0;  // the same for those above and below with which it is in line
  bool is_word = false;
};

struct qvSharedColumns {
  struct Column {
    std::int32_t left;
    std::int32_t right;
  };
  std::vector<Column> columns;        // from left to right
  std::vector<std::size_t> of_texts;  // for each text
};

// Rows have several texts each, from left to right, but no more than there may be columns. They are
// in order, and so are the pages.
qvSharedColumns qvFindSharedColumns(std::span<const qvTextInRow> texts, std::size_t most);

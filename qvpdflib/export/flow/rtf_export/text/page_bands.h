// How the text of a page is read: in bands from the top down, and in each of them column by column.
// A band has several columns where running text has something beside it; what merely stands on one
// baseline, as in tables and forms, is one column.
#pragma once

#include <span>
#include <vector>

#include "platform/geometry.h"

struct qvBandItem {
  qvRect box;
  bool is_block = false;  // a paragraph or a table: nothing stands beside it in its column
};

struct qvPageBand {
  struct Column {
    std::int32_t left = 0;
    std::int32_t right = 0;
    std::vector<std::size_t> items = {};  // their numbers, from the top down
  };
  std::vector<Column> columns;
};

std::vector<qvPageBand> qvFindBands(std::span<const qvBandItem> items);

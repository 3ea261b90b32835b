// A table that was found on a page has a column wherever some text began, also for the gaps between
// them. Of these, a sheet needs those that one sees.
#pragma once

#include "export/flow/excel/sheet_columns.h"

struct qvNeededColumns {
  struct Text {
    std::size_t row = 0;
    std::size_t column = 0;
    std::size_t row_span = 1;
    std::size_t column_span = 1;
  };
  // Of a column of the table.
  struct Place {
    std::uint16_t number = 0;  // among those needed
    std::uint16_t last = 0;    // up to which a text reaches that ends in it
    bool has_texts = false;
  };

  std::vector<qvSheetColumns::Column> columns;
  std::vector<Place> places;
};

// The texts are inside of the table, and don't overlap. Its columns lie between the edges.
qvNeededColumns qvFindNeededColumns(std::span<const qvNeededColumns::Text> texts,
                                    std::span<const std::int32_t> edges, std::size_t row_count);

// For a table that somebody has made.
qvNeededColumns qvNeedAllColumns(std::span<const std::int32_t> edges);

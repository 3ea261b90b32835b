// A table of a flow layout: rows of cells, each with a layout of its own for what stands in it.
#pragma once

#include "export/flow/layout/layout_manager.h"
#include "report/tables/report_cell.h"

struct cellDescriptor {
  std::int32_t width = 0;
  qvReportCell::Borders borders = {};
  COLORREF background = qvNoColor;
  // What the cell shows by itself.
  FString text = {};
  qvTextStyle style = {};
  // What lies on it; may be null.
  std::unique_ptr<qvLayoutManager> content = {};
};

class TableLayout : public AdvElement {
 public:
  struct Row {
    std::int32_t height = 0;
    std::vector<cellDescriptor> cells;
  };

  explicit TableLayout(qvPoint corner) : rect_{corner.x, corner.y, corner.x, corner.y} {}

  const std::vector<Row>& GetRows() const { return rows_; }
  // Below the others.
  void AddRow(Row row);

  void Render(qvLayoutRenderer& renderer) const override;
  qvRect GetRect() const override { return rect_; }
  void Move(std::int32_t dx, std::int32_t dy) override;

 private:
  qvRect rect_;
  std::vector<Row> rows_;
};

// A row of a table, which owns its cells. Its rectangle is its place on the page. What is done to
// one row alone is for those who build a table and records no undo; the grid works on all rows.
#pragma once

#include "report/objects/visibility.h"
#include "report/tables/report_cell.h"

class qvReportRow : public qvPDFObject {
 public:
  using Cells = std::vector<qvRef<qvReportCell>>;

  // The document is the one inside of a table.
  explicit qvReportRow(qvReportDoc* document) : qvPDFObject(qvObjectTypeRow, document) {}

  qvTableGrid* GetGrid() const;
  const Cells& GetCells() const { return cells_; }
  // Twips; the first from the table's top edge.
  std::int32_t GetY() const { return y_; }
  std::int32_t GetHeight() const { return height_; }
  std::int32_t GetWidth() const;
  // The kind of band that it is, or 0, and what that is called.
  std::int32_t GetRowType() const { return row_type_; }
  const qvString& GetTitle() const { return title_; }

  // New cells share the width of the current page; theirs becomes the document's "CellWidth".
  void SetCellCount(std::size_t count);
  // These three answer false for an index that isn't there.
  static constexpr std::int32_t usual_width = -1;  // the document's "CellWidth"
  bool InsertCell(std::size_t index, std::int32_t width = usual_width);
  bool DeleteCell(std::size_t index);
  // What follows moves, or the next one takes up the difference and ends where it did.
  enum class Shift { No, Yes };
  bool SetCellWidth(std::size_t index, std::int32_t width, Shift shift);

  // Where that cell of the row is shown. Cells and rows have no say of their own about paper.
  qvVisibility VisibilityOf(const qvReportCell& cell) const;

  void SelectCells(bool select);
  void DeactivateCells();
  void DrawCells(qvDC& dc);

  // ---- qvPDFObject ----
  bool IsInDocument() const override;
  // It takes that height; its place follows from the rows above.
  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  std::vector<FormatTag> GetTextSegments() const override;

  // ---- qvObject ----
  const AttributeTable& GetAttributeTable() const override;
  // All but its height and its cells, which are the grid's.
  bool CopyFrom(qvObject& source) override;

 protected:
  ~qvReportRow() override;
  void RecordUndo() override {}  // what is recorded depends on the attribute
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  friend class qvTableGrid;
  struct Rows;

  qvRef<qvReportCell> NewCell(std::int32_t width);
  void SetHeight(std::int32_t height);
  void TakeCells(const AttributeValue::Objects& cells);
  void CellsChanged(std::size_t first);

  Cells cells_;
  std::size_t index_ = 0;
  std::int32_t y_ = 0;
  std::int32_t height_ = 0;
  float exact_height_ = 0;  // as the exact width of a cell
  std::int32_t row_type_ = 0;
  qvString title_;
  // Kept for hosts.
  bool new_page_ = false;
  mutable qvRef<qvObject> section_;  // made on first use
};

// A table on a page. Its rows and cells belong to a document of its own; the rectangle follows
// them, and they are stretched when somebody changes the rectangle.
//
// The rows of a table document (qvReportDoc::InitTable) are such a table too, its sheet: so they
// are drawn, saved, copied and undone like any other. The mouse finds only the cells of a sheet.
#pragma once

#include "report/tables/table_grid.h"

class qvTable : public qvPDFObject {
 public:
  // Without rows. The document is that of its page.
  explicit qvTable(qvReportDoc& document);

  qvReportDoc& GetContentDocument() const { return *content_; }
  qvTableGrid& GetGrid() const;
  bool IsSheet() const { return is_sheet_; }
  void SetSheet(bool is_sheet);

  // ---- qvPDFObject ----
  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  void Transform(const qvMatrix& matrix) override;
  void SetPage(std::int32_t page) override;
  int HitTestHandle(qvPoint point) const override;
  // While the table is active, the mouse and the commands work on its cells.
  HRESULT Activate(bool activate) override;
  // A table without rows gets two by two cells.
  void OnPlaced() override;
  void OnRemoved() override;

  // ---- qvObject ----
  const AttributeTable& GetAttributeTable() const override;
  bool IsModified() const override;
  bool IsWrittenAnew() const override;
  void SetModified(bool modified) override;
  void SetDocument(qvReportDoc* document) override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  ~qvTable() override;
  void DrawContent(qvDC& dc) override;
  void RecordUndo() override {}  // what is recorded depends on the attribute
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  qvRef<qvReportDoc> content_;
  bool is_sheet_ = false;
};

// How a document finds its tables, those of its template included. The document inside of a table
// keeps the table's grid here.
#pragma once

#include <memory>

class qvPDFObject;
class qvReportDoc;
class qvTable;
class qvTableGrid;

class qvDocumentTables {
 public:
  explicit qvDocumentTables(qvReportDoc& document);
  ~qvDocumentTables();

  // The document becomes the inside of that table.
  void MakeOwnGrid(qvTable& table);
  qvTableGrid* GetOwnGrid() const { return own_grid_.get(); }
  // One of its tables fills a page, as those of a table document do.
  void NoteSheet() { may_have_sheet_ = true; }

  // As the operations of qvReportDoc with these names say.
  qvTableGrid* GetGrid() const;
  qvTableGrid* FindSelectedCells() const;
  void SelectAllCells(bool select);

  void DeactivateCells(const qvPDFObject* but);

 private:
  qvReportDoc& document_;  // owns this
  std::unique_ptr<qvTableGrid> own_grid_;
  bool may_have_sheet_ = false;  // saves looking through all objects
};

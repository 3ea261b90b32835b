// Turns a flow layout back into the objects of a page, from the lowest to the topmost. Each table
// of the layout becomes one qvTable, with what lies on its cells above it.
#pragma once

#include "export/flow/layout/layout_renderer.h"

class qvReportDoc;

class qvCreatorLayoutRenderer final : public qvLayoutRenderer {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;

  // They are on no page yet.
  static Objects MakeObjects(const qvLayoutManager& layout, qvReportDoc& document);

 private:
  qvCreatorLayoutRenderer(const qvLayoutManager& layout, qvReportDoc& document)
      : qvLayoutRenderer(layout), document_(document) {}

  void StartElement(const qvLayoutElement& element) override;
  void StartLine(const LineLayout& line) override;
  void WriteTable(const TableLayout& table) override;

  qvReportDoc& document_;
  Objects objects_;
};

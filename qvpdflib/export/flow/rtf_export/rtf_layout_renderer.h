// The text of a page as RTF that flows: a paragraph for each line, with tab stops for its pieces,
// and sections where there are columns. Room above each paragraph brings it to its height.
#pragma once

#include "export/flow/rtf_export/rtf_dc.h"
#include "export/flow/rtf_export/text/flow_renderer.h"

class qvRtfLayoutRenderer : public qvFlowRenderer {
 public:
  // The paragraph of the page's shapes has been ended.
  qvRtfLayoutRenderer(const qvLayoutManager& layout, qvRtfDC& dc);

 private:
  void StartSection(const SectionLayout& section) override;
  void EndSection(const SectionLayout& section) override;
  void StartColumn(const ColumnLayout& column) override;
  void EndColumn(const ColumnLayout& column) override;
  void WriteRow(const std::vector<Piece>& pieces, const qvRect& box) override;
  void WriteBlock(const qvTextBlock& paragraph) override;
  void WriteDrawnTable(const qvDrawnTable& table) override;
  bool WriteFloatingBlock(const qvTextBlock& block) override;

  std::int32_t TakeRoomAbove(std::int32_t top, std::int32_t height);
  void Advance(std::int32_t height);
  // Of a paragraph that ends there.
  std::int32_t GetRightIndent(std::int32_t right) const;

  qvRtfDC& dc_;
  // On the page: how far down the reader has come, and the edges of its column.
  std::int32_t reached_;
  std::int32_t left_ = 0;
  std::int32_t right_ = 0;
  // Where the columns begin, and where the longest of them ends.
  std::int32_t columns_top_ = 0;
  std::int32_t columns_bottom_ = 0;
};

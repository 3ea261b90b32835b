// A cell that is repeated: what the tiling pattern of a document draws, or the first page of a
// small document of the brush's own.
#pragma once

#include "colorspace/shadings/pattern.h"
#include "report/content/reading/content_context.h"
#include "report/objects/brushes/brush.h"
#include "report/objects/brushes/tiles.h"

class qvPatternBrush : public qvBrush {
 public:
  explicit qvPatternBrush(qvReportDoc* document = nullptr)
      : qvBrush(qvObjectTypePatternBrush, document) {}
  ~qvPatternBrush() override;

  // The matrix leads to the page from where the pattern's own one ends; the colour is for
  // patterns that have none of their own.
  void SetPattern(qvContentContextRef context, qvPDFPattern& pattern, const qvMatrix& base,
                  COLORREF color);
  // Empty, with one page, for whoever makes the brush to draw on. The area of that page is one
  // tile; the matrix leads from there to the page that is filled.
  qvReportDoc& CreateCellDocument(qvReportDoc& parent, const qvRectF& area, qvTileMode mode,
                                  const qvMatrix& matrix);

  // One repeat as a PNG file, a pixel for each point of the cell and clear where nothing is
  // painted, for those who can only tile pictures. Empty when there is no cell.
  Bytes GetCellImageStream() const;

  const qvTiling* GetTiling() const override { return &tiling_; }
  void DrawCell(qvDC& dc) const override;
  bool ApplyToPdfDC(qvPdfDC& dc) const override;

  qvRef<qvBrush> MakeMoved(const qvMatrix& move) const override;

  std::string_view GetTypeName() const override { return "patbrush"; }
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 private:
  void DrawPattern(qvDC& dc) const;
  void DrawMirroredTiles(qvDC& dc) const;

  qvTiling tiling_;
  qvRef<qvReportDoc> cell_;
  qvRectF area_;  // of its page
  qvTileMode mode_ = qvTileMode::None;
  qvContentContextRef context_;
  qvRef<qvPDFPattern> pattern_;
  qvMatrix base_;
};

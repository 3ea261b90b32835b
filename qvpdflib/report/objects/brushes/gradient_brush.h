// Colours that change from place to place: gradients made of stops, and the shadings of documents,
// which go into PDF content as they are.
#pragma once

#include "colorspace/shadings/pattern.h"
#include "report/objects/brushes/brush.h"

class qvGradientBrush : public qvBrush {
 public:
  explicit qvGradientBrush(qvReportDoc* document = nullptr)
      : qvBrush(qvObjectTypeGradientBrush, document) {}

  // With stops as they are found: in any order, and beyond both ends.
  void SetGradient(qvGradient gradient);
  // A shading that is painted by itself, without its background. The matrix leads from its space
  // to the page.
  void SetShading(qvPDFShading& shading, const qvMatrix& to_page);
  // The pattern of a shading; the matrix leads to the page from where its own one ends.
  void SetPattern(qvPDFPattern& pattern, const qvMatrix& base);

  COLORREF GetColor() const override;
  const qvGradient* GetGradient() const override;
  bool PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                   std::span<std::uint32_t> pixels) const override;
  bool ApplyToPdfDC(qvPdfDC& dc) const override;

  qvRef<qvBrush> MakeMoved(const qvMatrix& move) const override;

  std::string_view GetTypeName() const override { return "gradbrush"; }
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 private:
  qvGradient gradient_;
  qvRef<qvPDFShading> shading_;
  qvRef<qvPDFPattern> pattern_;  // around the shading; null when it is painted by itself
  qvMatrix base_;                // from the pattern's surroundings, or the shading, to the page
  std::optional<qvMatrix> from_page_;
};

// The stops as gradients need them: ascending, with one at either end and none beyond.
std::vector<qvGradient::Stop> qvSortStops(std::vector<qvGradient::Stop> stops);

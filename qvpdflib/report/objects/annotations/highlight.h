// Text marked as with a pen, through which it stays readable. A comment on it opens below.
#pragma once

#include "report/objects/annotations/comment.h"

class qvHighlight : public qvComment {
 public:
  explicit qvHighlight(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;
  std::uint32_t GetAnnotationFlags() const override { return 255; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  void DrawBorder(qvDC& dc, bool force = false) override;

 protected:
  void PlaceMark(qvPoint by) override;
  void PlaceNote() override;
  void DrawMark(qvDC& dc) override;
  void DrawNote(qvDC& dc) override;
  std::string_view GetAnnotationSubtype() const override { return "Highlight"; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;

 private:
  bool HasQuads() const;  // else the rectangle is marked
};

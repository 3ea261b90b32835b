// A note on the page: a small icon, beside which author and text open.
#pragma once

#include "report/objects/annotations/comment.h"

class qvStickyNote : public qvComment {
 public:
  explicit qvStickyNote(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;
  std::uint32_t GetAnnotationFlags() const override { return 1; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void PlaceMark(qvPoint by) override;
  void PlaceNote() override;
  void DrawMark(qvDC& dc) override;
  void DrawNote(qvDC& dc) override;
  void DrawAppearance(qvDC& dc) override;
  std::string_view GetAnnotationSubtype() const override { return "Text"; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  void ReadWindowLook(const qvAnnotationKeys& look) override;
  void DescribeWindowLook(qvAnnotationKeys& look) const override;
  bool StretchesAppearance() const override { return true; }
  bool KeysTellLook() const override {
    return icon_ == 0 && title_text_color_ == 0 && !has_own_border_;
  }

 private:
  // From the corner of the icon to that of its window.
  static constexpr qvPoint usual_offset{160, 190};
  qvPoint offset_ = usual_offset;
  std::int32_t icon_ = 0;
  COLORREF title_color_ = 0;
  COLORREF title_text_color_ = 0;
  bool has_own_border_ = false;  // readers draw none for that of a file
};

// The look that new objects begin with: fill, border, strokes, text and highlights. It is never
// drawn; hosts and tools read its attributes.
#pragma once

#include "report/objects/pdf_object.h"

class qvDefaultAttributes : public qvPDFObject {
 public:
  // By which hosts find that of a document.
  static constexpr std::u16string_view name = u"DefaultAttributesObject";

  explicit qvDefaultAttributes(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

 protected:
  void DrawContent(qvDC&) override {}
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  COLORREF back_color_ = qvNoColor;
  COLORREF stroke_color_ = 0;
  std::int32_t stroke_style_ = 0;
  std::int32_t stroke_width_ = 1;
  std::int32_t fill_style_ = 0;
  COLORREF highlight_color_ = 0;
};

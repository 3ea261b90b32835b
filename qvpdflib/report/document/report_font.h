// A font of the document as hosts see it: its names and measures, to be read only. These objects
// are made anew for whoever asks; what lasts is the font in the document.
#pragma once

#include "fonts/font.h"
#include "report/model/attributes/attribute_value.h"

class qvReportFont : public qvObject {
 public:
  qvReportFont(qvReportDoc* document, qvRef<qvPDFFont> font)
      : qvObject(qvObjectTypeFont, document), font_(std::move(font)) {}

  // All fonts of the document.
  static AttributeValue::Objects List(qvReportDoc& document);

  const qvPDFFont& GetFont() const { return *font_; }
  const AttributeTable& GetAttributeTable() const override;

 private:
  qvRef<qvPDFFont> font_;
};

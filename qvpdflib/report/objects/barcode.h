// A text as a PDF417 symbol. The symbol is made when it is first drawn and kept until the text
// changes; only the attributes are saved. The width of the object counts, or its height
// when it is turned by 90 degrees: the other side follows from the symbol.
#pragma once

#include "imaging/image.h"
#include "report/objects/pdfobject.h"

class qvBarcode : public qvPDFObject {
 public:
  enum class Type : std::int32_t { Unknown = 0, PDF417 = 1 };

  explicit qvBarcode(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  // Null without a text, and for one that is too long.
  std::shared_ptr<const vgl_bitmap> GetSymbol();
  bool FitRect(const vgl_bitmap& symbol);
  int GetQuarterTurns() const;  // clockwise, 0 to 3

  Type type_ = Type::Unknown;
  qvString text_;
  std::int32_t options_;
  float vertical_scale_ = 1;  // modules that a row is high
  float rotation_ = 0;        // degrees, clockwise; drawn as the nearest quarter turn
  std::shared_ptr<const vgl_bitmap> symbol_;
  bool symbol_is_current_ = false;
};

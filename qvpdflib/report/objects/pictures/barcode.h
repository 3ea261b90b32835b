// A text as a PDF417 symbol. The symbol is made when it is first drawn and kept until the text
// changes; only the attributes are saved. The width of the object counts, or its height
// when it is turned by 90 degrees: the other side follows from the symbol.
#pragma once

#include "report/objects/pictures/picture.h"

class qvBarcode : public qvPicture {
 public:
  enum class Type : std::int32_t { Unknown = 0, PDF417 = 1 };

  explicit qvBarcode(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;
  void Save(qvRecordWriter& writer) override { qvPDFObject::Save(writer); }

 protected:
  void DrawContent(qvDC& dc) override;
  // Blurred bars are harder to read.
  int ChooseInterpolation(int /*usual*/) const override { return 1; }
  // The ids of the rows mean other things than a picture's.
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override {
    return qvPDFObject::OnBeforeSetAttribute(attribute, value);
  }
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  // Null without a text, and for one that is too long.
  qvRef<qvPDFImage> MakeSymbol() const;
  bool FitRect(const qvPDFImage& symbol);
  int GetQuarterTurns() const;  // clockwise, 0 to 3

  Type type_ = Type::Unknown;
  qvString text_;
  std::int32_t options_;
  float vertical_scale_ = 1;  // modules that a row is high
  float rotation_ = 0;        // degrees, clockwise; drawn as the nearest quarter turn
  bool symbol_is_current_ = false;
};

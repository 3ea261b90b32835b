// A field that takes any text. What is typed into a password field stays with the program: neither
// the file nor a record gets it.
#pragma once

#include "report/fields/field.h"

class qvTextField : public qvFieldEx {
 public:
  explicit qvTextField(qvReportDoc* document = nullptr)
      : qvFieldEx(qvObjectTypeTextFormField, document, "Tx") {}

  std::string_view GetKindName() const override { return "text"; }
  const AttributeTable& GetAttributeTable() const override;
  void Set(PDFFieldFlag flag, bool on) override;

  qvString GetValue() const override;
  void SetDefaultValue(const qvString& value) override { GetKeys().DV = qvVariant::Text(value); }
  qvVariant GetExportValue() const override { return qvVariant::Text(GetValue()); }

  // In characters; 0 = any number. Longer values are cut.
  std::int32_t GetMaxLength() const { return GetKeys().GetMaxLength(); }
  void SetMaxLength(std::int32_t length);
  // So many of them as fit beside those that stay.
  qvString CutToFit(const qvString& text, std::int32_t staying = 0) const;
  // Where the text doesn't scroll, so much of the change as would be seen.
  void CutToRoom(qvFieldEvent& typed, Keys* widget) const override;

 protected:
  bool FitValue(qvString& value, const Keys* widget) const override;
  bool HasValue(const qvString& value, const Keys* widget) const override;
  void WriteValue(const qvString& value, const Keys* widget) override;
  void CopyState(qvFieldEx& source) override;

 private:
  std::optional<qvString> password_;
};

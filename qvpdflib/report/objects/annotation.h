// An annotation of a kind that has no class of its own: a stamp, a drawing, a link. It looks as
// whoever made it drew it, wherever it is moved, and goes back into the file with all that it
// came with.
#pragma once

#include <string>

#include "report/objects/pdfobject.h"

class qvAnnotation : public qvPDFObject {
 public:
  explicit qvAnnotation(qvReportDoc* document = nullptr)
      : qvAnnotation(qvObjectTypeAnnotation, document) {}

  const AttributeTable& GetAttributeTable() const override;
  std::uint32_t GetAnnotationFlags() const override { return 1; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;

  // Which of its pictures is shown, when it has several; in any case.
  const qvString& GetAppearanceState() const { return state_; }
  void SetAppearanceState(const qvString& state) { state_ = state; }

 protected:
  qvAnnotation(ObjectTypeConstants type, qvReportDoc* document);

  void DrawContent(qvDC& dc) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  std::string_view GetAnnotationSubtype() const override { return subtype_; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool StretchesAppearance() const override { return subtype_ != "FreeText"; }
  qvRef<qvPDFObject> MakeUnread() const override { return qvMakeRef<qvAnnotation>(GetDocument()); }

 private:
  template <qvObjectEvent Event>
  static constexpr Attribute ActionRow(std::uint16_t id, std::u16string_view name,
                                       std::u16string_view help);

  qvString state_;
  std::string subtype_;  // "Stamp"
};

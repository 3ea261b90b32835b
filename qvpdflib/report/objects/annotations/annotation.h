// An annotation of a kind that has no class of its own: a stamp, a drawing, a link. It looks as
// whoever made it drew it, wherever it is moved, and goes back into the file with all that it
// came with.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "report/objects/pdf_object.h"

class qvFormXObject;

class qvAnnotation : public qvPDFObject {
 public:
  explicit qvAnnotation(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;
  std::uint32_t GetAnnotationFlags() const override { return 1; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;

  // Which of its pictures is shown, when it has several; in any case.
  void SetAppearanceState(const qvString& state) { state_ = state; }

  void Transform(const qvMatrix& matrix) override;
  void MakeIndependent() override;
  bool IsModified() const override { return qvPDFObject::IsModified() || HasOwnForms(); }
  void SetDocument(qvReportDoc* document) override;
  void Save(qvRecordWriter& writer) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  qvAnnotation(ObjectTypeConstants type, qvReportDoc* document);
  ~qvAnnotation() override;

  void DrawContent(qvDC& dc) override;
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  std::string_view GetAnnotationSubtype() const override { return subtype_; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool WriteAnnotation(qvPDFAnnot& annotation) override;
  bool KeysTellLook() const override { return !HasOwnForms(); }
  bool StretchesAppearance() const override { return true; }
  qvRef<qvPDFObject> MakeUnread() const override { return qvMakeRef<qvAnnotation>(GetDocument()); }

 private:
  template <qvObjectEvent Event>
  static constexpr Attribute ActionRow(std::uint16_t id, std::u16string_view name,
                                       std::u16string_view help);
  template <std::size_t Kind>
  static constexpr Attribute FormsRow(std::u16string_view name);

  // Its pictures as objects, made when a host asks: the usual ones, those under the mouse and with
  // its button down. Each has the name of its state.
  struct Forms {
    std::array<std::vector<qvRef<qvFormXObject>>, 3> of_kind;
    bool are_made = false;
    bool are_set = false;  // by a host
  };
  void TakeFormXObjects();
  bool HasOwnForms() const;
  void DrawForm(qvFormXObject& form, qvDC& dc) const;

  Forms forms_;
  qvString state_;
  std::string subtype_;  // "Stamp"
};

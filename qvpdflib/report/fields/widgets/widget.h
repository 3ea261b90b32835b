// What shows a field on a page, and takes the user's input for it. A widget has the attributes of
// its field beside its own; its name is that of the field, with its number behind a point when the
// field has several: "colour.1".
//
// It always has a field. While it lies on no page, or is flattened into the content, that is one
// of its own outside the form; put on a page, it joins the field that has its name, if there is
// one.
#pragma once

#include <optional>

#include "report/fields/field.h"
#include "report/objects/annotations/annotation.h"

class qvFieldWidget : public qvAnnotation {
 public:
  using Keys = qvPDFAcroFormField;

  // For an annotation of a page, which it has still to read. Null when that is no widget of a
  // field that we know.
  static qvRef<qvFieldWidget> Make(qvReportDoc& document, qvPDFAnnot& annotation);

  qvFieldEx& GetField() const { return *field_; }
  Keys& GetKeys() const { return *keys_; }
  // Leaves its field for the one of that name, or a new one like it. E_INVALIDARG when the name
  // has an empty part, or belongs to a field of another kind.
  HRESULT SetFieldName(const qvString& full_name);
  bool CanTakeFieldName(const qvString& full_name) const;

  // The pictures of a button are often all that says how it looks.
  bool HasOthersPictures() const;
  // Takes those of another one.
  void TakePictures(const Keys& other);

  // Quarter turns of the page on which it looks as it does. A copy looks the same on any page.
  std::optional<int> GetTurnOfPage() const;
  void SetTurnOfPage(std::optional<int> degrees) { turn_of_original_ = degrees; }

  // What devices make a control of.
  virtual qvDC::FormField Describe() const;

  const AttributeTable& GetAttributeTable() const override = 0;
  qvRef<qvPDFAnnot> WriteToPDFAnnotation() override;
  void MakeIndependent() override;
  void TransformWithContents(const qvMatrix& matrix) override;
  void OnPlaced() override;
  void OnRemoved() override;
  void SetDocument(qvReportDoc* document) override;
  void Init() override;
  bool CopyFrom(qvObject& source) override;
  // While it is, the rows of a record have nothing to add.
  bool IsBeingCopied() const { return is_being_copied_; }

 protected:
  // With a dictionary in the field; without one, it makes its own there.
  qvFieldWidget(ObjectTypeConstants type, qvRef<qvFieldEx> field, Keys* keys);
  ~qvFieldWidget() override;

  void DrawContent(qvDC& dc) override;
  void OnValueGiven(const Attribute&) override {}  // a script may look after what is typed
  void RecordUndo() override {}                    // that of a value is left to the field
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void postLoad() override { field_->WriteActions(); }

 private:
  friend class qvFieldEx;
  friend class qvForm;

  qvForm* GetForm() const;  // null while it doesn't belong to it
  void Bind(qvRef<qvFieldEx> field);
  void TakeName();
  void FollowPlace();
  void TurnWithPage();
  bool CanBeDrawnAnew() const;
  void WritePlace();
  void WriteFlags();
  void WriteLayer();
  qvRef<qvPDFResource> ChooseAppearance();
  void ReturnTo(const qvRef<qvFieldEx>& former);
  void TakeDictionary(const qvFieldWidget& source);

  qvRef<qvFieldEx> field_;
  qvRef<Keys> keys_;  // those of the field too, where the file has both in one
  qvString given_name_;
  // What it shows in place of a picture that the file lacks, as long as nobody changes it.
  qvRef<qvPDFResource> stand_in_;
  std::uint32_t stand_in_revision_ = 0;
  std::uint32_t revision_left_ = 0;      // of its field, when it left the form
  std::optional<int> turn_of_original_;  // of a copy, until it is placed
  std::size_t copied_index_ = 0;         // the place of the widget that it is a copy of
  bool is_placed_ = false;
  bool is_in_form_ = false;
  bool is_new_ = true;  // it has never been on a page
  bool is_being_copied_ = false;
};

class qvTextFieldWidget : public qvFieldWidget {
 public:
  explicit qvTextFieldWidget(qvReportDoc* document = nullptr);
  qvTextFieldWidget(qvFieldEx& field, Keys& keys);

  // Before the editor puts the event's change in place of its selection. The field's script may
  // alter both, or refuse (false); the change is cut to what the field still holds.
  bool FireKeystroke(qvFieldEvent& event);
  // The text of its value; the field's scripts see the whole of it before it is taken.
  bool GetEditableText(qvEditableText& text) override;
  bool SetEditableText(const FString& text) override;

  qvDC::FormField Describe() const override;
  const AttributeTable& GetAttributeTable() const override;
};

class qvButtonFieldWidget : public qvFieldWidget {
 public:
  explicit qvButtonFieldWidget(qvReportDoc* document = nullptr);
  qvButtonFieldWidget(qvFieldEx& field, Keys& keys);

  qvString GetOnState() const;

  qvDC::FormField Describe() const override;
  const AttributeTable& GetAttributeTable() const override;
};

class qvChoiceFieldWidget : public qvFieldWidget {
 public:
  explicit qvChoiceFieldWidget(qvReportDoc* document = nullptr);
  qvChoiceFieldWidget(qvFieldEx& field, Keys& keys);

  // For a combo box that also takes texts which are none of its items.
  bool GetEditableText(qvEditableText& text) override;
  bool SetEditableText(const FString& text) override;

  qvDC::FormField Describe() const override;
  const AttributeTable& GetAttributeTable() const override;
};

class qvSignatureFieldWidget : public qvFieldWidget {
 public:
  explicit qvSignatureFieldWidget(qvReportDoc* document = nullptr);
  qvSignatureFieldWidget(qvFieldEx& field, Keys& keys);

  const AttributeTable& GetAttributeTable() const override;
};

/*
 * Keeps a form field's widget in step on three sides: the object in the report, the dictionary in
 * the PDF file, and the field whose value it shows. FollowPlace decides from the page and the
 * annotation attribute whether the widget belongs to the form. WritePlace, WriteFlags and
 * WriteLayer then carry its state into the keys, where a change of size marks the picture as
 * outdated until it is drawn or written. Changes of attributes are checked in
 * OnBeforeSetAttribute, which sends values to the field and names through SetFieldName. The
 * classes at the end add what text, button, choice and signature widgets need.
 */
#include "report/fields/widgets/widget.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/text/font_names.h"
#include "pdf/document/layers/optional_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/kinds/text_field.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/fields/widgets/flattening.h"
#include "report/fields/widgets/widget_painter.h"
#include "report/model/factory.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/signing/signature_field.h"

namespace {

// Points; what is less comes from the way through twips.
bool IsNear(float a, float b) {
  // A twip is 0.05 points, so a real move by one twip is still seen: 100 and 100.004 are near, 100
  // and 100.05 are not.
  return std::fabs(a - b) < 0.01f;
}

}  // namespace

// With keys from a file, the widget counts as placed and in the form from the start. Without them
// it makes its own dictionary, hangs it below the field, and stays outside the form until
// OnPlaced.
qvFieldWidget::qvFieldWidget(ObjectTypeConstants type, qvRef<qvFieldEx> field, Keys* keys)
    : qvAnnotation(type, field->GetDocument()), keys_(keys) {
  if (keys) {
    is_placed_ = is_in_form_ = true;
    is_new_ = false;
  } else {
    keys_ = qvMakeRef<Keys>("Widget");
    keys_->F = AnnotationFlag::Printed;
    // In a PDF appearance string, a font size of 0 lets the size follow from the room there is,
    // and "0 g" fills the text with black.
    keys_->DA = '/' + std::string(qvForm::default_font) + " 0 Tf 0 g";
    keys_->SetJustification(0);
    qvWidgetLook(GetDocument(), *keys_).SetColor(qvWidgetLook::Part::Border, {0});
    field->GetKeys().AddKid(keys_);
    SetSourceAnnotation(keys_);
  }
  // This moves the reference away, so whatever needs the parameter must stand above. TakeName
  // reads field_ and can only follow.
  Bind(std::move(field));
  TakeName();
}

// The field lists its widgets by plain pointers, so the entry has to go before this object does.
qvFieldWidget::~qvFieldWidget() {
  if (qvReportDoc* const document = GetDocument()) document->OnFormObjectDestroyed(*this);
  std::erase(field_->known_widgets_, this);
}

// Null when the annotation isn't of the widget's key type or the form reads no field for it. Text,
// button and choice fields are picked by type; what remains becomes a signature widget.
qvRef<qvFieldWidget> qvFieldWidget::Make(qvReportDoc& document, qvPDFAnnot& annotation) {
  auto* const keys = dynamic_cast<Keys*>(&annotation);
  qvFieldEx* const field = keys ? document.GetForm().ReadFieldOf(*keys) : nullptr;
  if (!field) return nullptr;
  const ObjectTypeConstants type = field->GetType();
  if (type == qvObjectTypeTextFormField) return qvMakeRef<qvTextFieldWidget>(*field, *keys);
  if (type == qvObjectTypeButtonFormField) return qvMakeRef<qvButtonFieldWidget>(*field, *keys);
  if (type == qvObjectTypeChoiceFormField) return qvMakeRef<qvChoiceFieldWidget>(*field, *keys);
  return qvMakeRef<qvSignatureFieldWidget>(*field, *keys);
}

// ---- Its field ----

void qvFieldWidget::Bind(qvRef<qvFieldEx> field) {
  if (field == field_) return;
  if (field_) std::erase(field_->known_widgets_, this);
  field_ = std::move(field);
  field_->known_widgets_.push_back(this);
  stand_in_ = nullptr;
}

// given_name_ keeps the name that the widget gave itself. OnPlaced and OnBeforeSetAttribute
// compare with it to tell a name set by someone else from this one.
void qvFieldWidget::TakeName() {
  given_name_ = field_->GetName();
  const int place = keys_->is_removed ? -1 : field_->FindWidgetIndex(*this);
  // For the field "colour" with two widgets, the names are "colour.0" and "colour.1". A removed
  // widget, or one that the field doesn't find, has place -1 and gets the bare name.
  if (place >= 0 && field_->GetKeys().HasWidgets(2))
    given_name_.AppendA('.' + std::to_string(place));
  if (!GetName().IsEqual(given_name_)) SetName(given_name_);
}

qvForm* qvFieldWidget::GetForm() const {
  return is_in_form_ && GetDocument() ? &GetDocument()->GetForm() : nullptr;
}

bool qvFieldWidget::CanTakeFieldName(const qvString& full_name) const {
  // The present name passes without a check of its form, so a field read with an unusual name can
  // keep it. Outside the form, no other field can stand in the way, and only the form of the name
  // counts.
  if (full_name.IsEqual(field_->GetName())) return true;
  qvForm* const form = GetForm();
  return qvForm::IsValidName(full_name) && (!form || form->CanTakeName(*field_, full_name));
}

HRESULT qvFieldWidget::SetFieldName(const qvString& full_name) {
  if (full_name.IsEqual(field_->GetName())) return S_OK;
  if (!CanTakeFieldName(full_name)) return E_INVALIDARG;
  qvForm* const form = GetForm();
  const bool is_alone = field_->GetKeys().GetWidgets() == std::vector{keys_.get()};
  // A field with no other widget is simply renamed when the name is free. If "a" has two widgets
  // and one is to be "b", or if "b" exists already, the widget must leave its field instead, as
  // below.
  if (is_alone && !(form && form->FindField(full_name))) return field_->Rename(full_name);

  // Bind lets go of field_, so this reference keeps the former field alive until its state has
  // been copied and its keys given up.
  const qvRef<qvFieldEx> former = field_;
  const qvRef<qvObject> alike = qvCreateByType(former->GetType(), GetDocument());
  const qvRef<qvFieldEx> own(static_cast<qvFieldEx*>(alike.get()));
  former->PrepareWidgetChange(std::exchange(copied_index_, 0));
  // The form lets go of the widget while it is still bound to the former field, and gets it back
  // at the end, when field and name are the new ones.
  if (form) form->Remove(*this);
  own->CopyState(*former);
  own->SetName(full_name);
  if (!former->IsInDocument()) former->GiveUp(*keys_);
  own->GetKeys().AddKid(keys_);
  keys_->rank = 0;
  if (!own->CanHave(own->GetValue())) own->StoreValue({});  // that of another button
  Bind(own);
  TakeName();
  if (form) form->Add(*this);
  return S_OK;
}

void qvFieldWidget::SetDocument(qvReportDoc* document) {
  qvAnnotation::SetDocument(document);
  field_->SetDocument(document);
}

// ---- Pages and the form ----

void qvFieldWidget::FollowPlace() {
  // This catches the moment of flattening: still on the page and in the form, but no longer an
  // annotation. The text is formatted while the widget is still counted as part of the form.
  if (is_in_form_ && is_placed_ && !IsAnnotation()) field_->FormatForAppearance(*keys_);
  const bool belongs = is_placed_ && IsAnnotation() && GetDocument();
  // The flag is set and compared in one step, so repeated calls add or remove the widget only when
  // its state changes. Without a document the flag is cleared, but there is no form to tell.
  if (std::exchange(is_in_form_, belongs) == belongs || !GetDocument()) return;
  qvForm& form = GetDocument()->GetForm();
  // Flattened, it keeps the picture that it shows, whatever becomes of the form.
  if (is_placed_ && !belongs) qvUpdateAppearance(*field_, *keys_);
  if (belongs) WritePlace();  // by which its field tells copies from others
  belongs ? form.Add(*this) : form.Remove(*this);
}

// The turn of its own page counts where there is one. A widget on no page answers with the turn
// noted from its original, which may be nothing.
std::optional<int> qvFieldWidget::GetTurnOfPage() const {
  const qvPDFPage* const page =
      GetPage() == no_page || !GetDocument()
          ? nullptr
          : GetPdfDocument()->GetPagePtr(static_cast<std::size_t>(GetPage()));
  return page ? page->GetPageFormat().Rotation : turn_of_original_;
}

// One that was never drawn stands upright on the page as that is shown.
void qvFieldWidget::TurnWithPage() {
  const int now = GetTurnOfPage().value_or(0);
  // A new widget with an empty Rect on a page turned by 90 starts from 0 and is turned by 90. A
  // copy taken from such a page to an upright one is turned by 0 - 90, that is -90. One with a
  // Rect but no noted turn is left alone.
  const int before = turn_of_original_.value_or(keys_->Rect.IsEmpty() ? 0 : now);
  if (now == before || !CanBeDrawnAnew()) return;
  qvWidgetLook look(GetDocument(), *keys_);
  look.SetRotation(look.GetRotation() + now - before);
}

// The name is handed over as a copy, because SetFieldName ends in TakeName, which may set the name
// anew while the argument is still in use.
void qvFieldWidget::OnPlaced() {
  // Whoever made it has named it like any other object.
  if (!GetName().IsEmpty() && !GetName().IsEqual(given_name_)) SetFieldName(qvString(GetName()));
  // Turning and the default font concern only the first placing, so both come before is_new_ is
  // cleared. FollowPlace comes last, as it reads is_placed_.
  if (is_new_) TurnWithPage();
  if (is_new_) GetDocument()->GetForm().NeedDefaultFont();
  is_placed_ = true;
  is_new_ = false;
  FollowPlace();
}

void qvFieldWidget::OnRemoved() {
  // Cleared first, so that FollowPlace takes the widget out of the form without taking this for
  // flattening, which would draw its picture.
  is_placed_ = false;
  FollowPlace();
}

// Its dictionary is its own from the start.
void qvFieldWidget::MakeIndependent() {
  SetSourceRange({});
  SetModified(true);
  // The index is used up here: exchanging it for 0 keeps a later change from referring to the
  // original's place again.
  field_->PrepareWidgetChange(std::exchange(copied_index_, 0));
}

// ---- The file ----

void qvFieldWidget::WritePlace() {
  if (!is_placed_ || GetPage() == no_page || !GetDocument()) return;
  const qvRectF before = keys_->GetRect();
  const qvRectF now = GetMatrixToAnnotation().BoundsOf(GetBoundRect().Normalized());
  // The larger change of width and height. It is kept apart from the position, since a mere move
  // needs a new Rect but no new picture.
  const float resized =
      std::max(std::fabs(before.Width() - now.Width()), std::fabs(before.Height() - now.Height()));
  if (IsNear(resized, 0) && IsNear(before.left, now.left) && IsNear(before.top, now.top) &&
      !keys_->Rect.IsEmpty()) {
    return;
  }
  keys_->SetRect(now);
  // Moving a widget rounds its edges to whole twips, which no picture shows.
  constexpr float nearly_a_twip = 0.049f;
  // From 100 to 100.03 points wide, the Rect is written and the picture kept. From 100 to 100.06,
  // the picture is outdated, unless it can only be stretched.
  if (resized < nearly_a_twip) return;
  stand_in_ = nullptr;
  if (CanBeDrawnAnew()) keys_->drawn = Keys::Drawn::Outdated;
}

// The pictures that others drew for buttons, signatures and hints can only be stretched.
bool qvFieldWidget::CanBeDrawnAnew() const {
  // Text and choice widgets can be drawn from their value whoever made the picture, unless they
  // show a hint. For the rest, it takes a picture that isn't by others, or none at all.
  const bool has_text = GetType() == qvObjectTypeField || GetType() == qvObjectTypeSelection;
  return (has_text && !qvShowsHint(*field_, *keys_)) || keys_->drawn != Keys::Drawn::ByOthers ||
         keys_->AP.IsEmpty();
}

// Its pictures are stretched with the page; what is drawn later goes by the numbers of its text and
// border.
void qvFieldWidget::TransformWithContents(const qvMatrix& matrix) {
  qvAnnotation::TransformWithContents(matrix);
  const double scale = matrix.MeanScale();
  qvWidgetLook look(GetDocument(), *keys_, qvWidgetLook::Pictures::Keep);
  look.SetBorderWidth(static_cast<float>(look.GetBorderWidth() * scale));
  // A size of 0 or less is left as it is, since it names no fixed size. At a scale of 0.5, a size
  // of 24 becomes 12; a size of 1 at 0.3 would round to 0, and is held at 1.
  std::optional<qvFontRecord> font = qvParseFieldFontKey(look.GetFontKey().ToWide());
  if (font && font->size > 0) {
    font->size = std::max(static_cast<std::int32_t>(std::lround(font->size * scale)), 1);
    look.SetFontKey(qvString::FromWide(qvMakeFontKey(*font)));
  }
  // WritePlace would mark the picture as outdated because of the new size. Putting the old mark
  // back keeps the stretched picture in use.
  const Keys::Drawn drawn = keys_->drawn;
  WritePlace();
  keys_->drawn = drawn;
}

void qvFieldWidget::WriteFlags() {
  using namespace AnnotationFlag;
  std::int32_t& flags = keys_->F;
  const bool was_hidden = (flags & (Hidden | NoView)) != 0;
  // The flags are touched only when they disagree with the object, so a file's own choice between
  // Hidden and NoView survives. Otherwise, visible gives Printed, visible and hidden gives Printed
  // with NoView, hidden alone gives Hidden, and neither leaves all three off.
  if (was_hidden != IsHidden() || ((flags & Printed) != 0) != IsVisible()) {
    flags &= ~(Hidden | NoView | Printed);
    if (IsVisible()) flags |= Printed;
    if (IsHidden()) flags |= IsVisible() ? NoView : Hidden;
  }
  flags = IsLocked() ? flags | AnnotationFlag::ReadOnly : flags & ~AnnotationFlag::ReadOnly;
}

void qvFieldWidget::WriteLayer() {
  const auto stored = qvLoadOptionalContent(keys_->Get("OC"), keys_->GetSource());
  // An entry that already names the right layer stays untouched. Otherwise it is removed first, so
  // a layer that is empty or can't be found leaves no entry behind.
  if (GetLayer().IsEqual(stored ? GetDocument()->GetLayerId(*stored) : qvString())) return;
  keys_->Remove("OC");
  if (const auto layer = GetLayer().IsEmpty() ? nullptr : GetDocument()->FindLayerGroup(GetLayer()))
    keys_->Set("OC", qvVariant::Object(layer));
}

// Only what differs is written, so this also takes back what an undo has taken back.
qvRef<qvPDFAnnot> qvFieldWidget::WriteToPDFAnnotation() {
  if (!GetDocument()) return nullptr;
  // The place goes first, because a change of size may mark the picture as outdated, which the
  // last step looks at. If drawing then fails, the caller gets null instead of a dictionary with
  // an old picture.
  WritePlace();
  WriteFlags();
  WriteLayer();
  WriteActions(*keys_);
  if (keys_->drawn == Keys::Drawn::Outdated && !qvUpdateAppearance(*field_, *keys_)) return nullptr;
  return keys_;
}

// ---- Drawing ----

qvRef<qvPDFResource> qvFieldWidget::ChooseAppearance() {
  if (keys_->drawn == Keys::Drawn::Outdated) qvUpdateAppearance(*field_, *keys_);
  if (qvNeedsAppearance(*field_, *keys_)) {
    if (!stand_in_ || stand_in_revision_ != field_->revision_)
      stand_in_ = qvMakeAppearance(*field_, *keys_);
    stand_in_revision_ = field_->revision_;
    return stand_in_;
  }
  // A picture for the mouse's state is preferred; where the file has none for it, the usual one is
  // shown.
  if (const std::optional<PDFAppearance> kind = GetMouseAppearance()) {
    if (qvRef<qvPDFResource> form = keys_->FindAppearanceByState(*kind)) return form;
  }
  return qvFindShownAppearance(*field_, *keys_);
}

void qvFieldWidget::DrawContent(qvDC& dc) {
  if (!GetDocument()) return;
  // Holds the widget until drawing ends, even if something called on the way drops the last other
  // reference.
  const qvRef<qvFieldWidget> alive(this);
  WritePlace();
  if (!stand_in_) field_->FormatForAppearance(*keys_);
  WriteFlags();
  // While editing, hidden widgets are still drawn so that they can be worked on. NoView isn't
  // tested here.
  if (keys_->F & AnnotationFlag::Hidden && !GetDocument()->IsEditing()) return;
  if (dc.makes_controls && is_in_form_) dc.BeginFormField(Describe());
  const qvRef<qvPDFResource> form = keys_->GetRect().IsEmpty() ? nullptr : ChooseAppearance();
  // Without an inverse, as for a matrix that flattens everything to a line, nothing is drawn. The
  // form field begun above is closed all the same.
  const std::optional<qvMatrix> to_page = GetMatrixToAnnotation().Inverse();
  if (form && to_page) qvDrawAppearance(*this, *form, keys_->GetRect(), *to_page, dc);
  if (dc.makes_controls && is_in_form_) dc.EndFormField();
}

qvDC::FormField qvFieldWidget::Describe() const {
  qvDC::FormField description;
  description.type = static_cast<std::int32_t>(GetType());
  description.rect = GetIntegerRect().Normalized();
  description.name = field_->GetName().ToUTF8();
  return description;
}

// ---- Attributes and copies ----

// Several buttons may have one value, of which one is on.
bool qvFieldWidget::KeepsValue(const Attribute& row, const AttributeValue& value) {
  // For a button the question is put for this widget's own keys, since a value that the group has
  // may still leave this button off.
  if (!qvFieldEx::IsValueRow(row)) return qvAnnotation::KeepsValue(row, value);
  return field_->GetType() == qvObjectTypeButtonFormField
             ? field_->HasAlready(value.ToString(), keys_.get())
             : field_->KeepsValue(row, value);
}

HRESULT qvFieldWidget::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  // Copying skips this check and the one on drawn attributes below, so a protected widget can
  // still be filled from its source.
  if (!IsBeingCopied() && GetField().RefusesChangeOf(attribute)) return E_ACCESSDENIED;
  const bool is_value = qvFieldEx::IsValueRow(attribute);
  const Attribute* const of_field = field_->FindAttribute(attribute.Id);
  // An attribute is the widget's own when the field doesn't know it, leaves it to its widgets, or
  // counts it as look and not as value. Only then can the other widgets be left out of the looks
  // below.
  const bool is_own = !of_field || qvFieldEx::BelongsToWidgets(*of_field) ||
                      (qvFieldEx::IsLook(attribute) && !is_value);
  const bool names_field =
      attribute.Id == AttributeId::Name || attribute.Id == FieldAttributeId::FieldName;
  // Before a level of undo is recorded that would bring nothing back.
  if (names_field && value.FitTo(attribute.Type) && !value.ToString().IsEqual(given_name_) &&
      !CanTakeFieldName(value.ToString()))
    return E_INVALIDARG;
  if (qvFieldEx::IsDrawn(attribute) && !IsBeingCopied() &&
      !qvWidgetLook(GetDocument(), *keys_).CanChange())
    return E_ACCESSDENIED;
  // A button that leaves its group may change what the states of the others are called.
  const bool may_leave = names_field || attribute.Id == AttributeId::Annotation;
  const qvFieldEx::AllLooks looks(is_own && !may_leave ? nullptr : field_.get());
  // Declared outside the condition so that it lasts until the function returns, and spans both the
  // flattening of what lies below and the undo recorded for this change.
  std::optional<qvUndoManager::Step> as_one;
  if (attribute.Id == AttributeId::Annotation && is_in_form_ && !value.ToInteger()) {
    as_one.emplace(GetUndoEnabled() ? GetDocument()->GetUndoManager() : nullptr);
    qvFlattenWhatLiesBelow(*this);
  }
  // Only the fields of the form record their values themselves.
  if (!(is_value && is_in_form_) && GetUndoEnabled()) qvAnnotation::RecordUndo();
  if (!value.FitTo(attribute.Type)) return S_OK;
  const qvString text = value.ToString();
  // The extra reference keeps the field alive during the call, in case the widget is bound to
  // another one meanwhile.
  if (is_value) return qvRef(field_)->SetValueAttribute(attribute, text, this);
  // Without this, writing back the widget's own "colour.1" would tear it out of "colour" and make
  // a field called "colour.1".
  if (attribute.Id == AttributeId::Name && text.IsEqual(given_name_)) return S_OK;
  if (names_field) return SetFieldName(text);
  return qvAnnotation::OnBeforeSetAttribute(attribute, value);
}

HRESULT qvFieldWidget::OnAttributeChanged(const Attribute& attribute) {
  SetModified(true);
  // Whether it belongs to the form is settled before the place is written. The place comes before
  // the test of Outdated below, which depends on it.
  FollowPlace();
  WritePlace();
  if (attribute.IsReference()) field_->WriteActions();
  if (attribute.IsReference() && is_in_form_) field_->Changed();
  const bool is_drawn_anew = attribute.IsReference() || keys_->drawn == Keys::Drawn::Outdated;
  if (is_drawn_anew && !qvFieldEx::IsValueRow(attribute)) field_->Format();
  // Calls the handler of qvPDFObject by name, so one that qvAnnotation may have is passed over.
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvFieldWidget::Init() {
  qvAnnotation::Init();
  SetSourceAnnotation(keys_);
  FollowPlace();
}

// One that was on no page yet takes every key; others stay in their file, and take the look.
void qvFieldWidget::TakeDictionary(const qvFieldWidget& source) {
  // A widget that has been on a page keeps its dictionary and its tie to the file; only the look
  // is applied to it.
  if (!is_new_) return qvSavedLook(*source.keys_).ApplyTo(*keys_);
  keys_ = source.keys_->CloneWidget();
  // The field's own first dictionary is dropped, or it would count as a second widget beside the
  // clone.
  field_->GetKeys().Kids.RemoveAll();
  field_->GetKeys().AddKid(keys_);
  turn_of_original_ = source.GetTurnOfPage();
  const int index = source.field_->FindWidgetIndex(source);
  // A copy of a copy that was never placed passes on the index of the first original. Otherwise
  // the source's place in its field counts, with 0 when it isn't found.
  copied_index_ =
      source.is_new_ ? source.copied_index_ : static_cast<std::size_t>(std::max(index, 0));
  if (source.GetDocument() == GetDocument()) return;
  // The other document's file and fonts may go before this one does.
  keys_->AP = {};
  // The font key is read through the source's document and set through this one, so that the font
  // is looked up where it will be used.
  const qvWidgetLook look(source.GetDocument(), *source.keys_);
  qvWidgetLook(GetDocument(), *keys_).SetFontKey(look.GetFontKey());
  if (auto* const button = dynamic_cast<qvButtonField*>(field_.get()))
    button->SetExportValues({qvString::FromUTF8(button->GetOnState(*source.keys_))});
}

bool qvFieldWidget::HasOthersPictures() const {
  if (qvShowsHint(*field_, *keys_)) return true;
  // Signatures never count here, and neither do pictures not drawn by others. Push buttons then
  // always do, and other widgets only if their picture needs no replacement.
  if (field_->GetType() == qvObjectTypeSignatureFormField || keys_->drawn != Keys::Drawn::ByOthers)
    return false;
  return field_->Has(PDFFieldFlag::PushButton) || !qvNeedsAppearance(*field_, *keys_);
}

void qvFieldWidget::TakePictures(const Keys& other) {
  const bool has_states =
      field_->GetType() == qvObjectTypeButtonFormField && !field_->Has(PDFFieldFlag::PushButton);
  // Read before AP is replaced, as the name of the on state is found there. If this button's is
  // "1" and the other's is "Yes", the new picture is renamed to "1", so that the field's value
  // still fits.
  const std::string on_state = has_states ? qvButtonField::GetOnState(*keys_) : std::string();
  keys_->AP = other.LoadAppearances();
  keys_->drawn = Keys::Drawn::ByOthers;
  keys_->SetRect(other.GetRect());  // the size for which they were made
  if (has_states) qvButtonField::NameOnState(*keys_, on_state);
  const qvPDFAppearanceMK* const theirs = other.MK.Get();
  if (!theirs) return;
  // A new object starts from the widget's own entries, so its colours and caption stay, and the
  // former one isn't changed in place.
  const auto look = qvMakeRef<qvPDFAppearanceMK>();
  if (qvPDFAppearanceMK* const own = keys_->MK.Get()) look->CopyFrom(*own);
  // The pictures themselves: a reference means another object in this document's file.
  for (const auto picture : {&qvPDFAppearanceMK::I, &qvPDFAppearanceMK::RI, &qvPDFAppearanceMK::IX})
    (look.get()->*picture).Set(qvRef<qvPDFResource>((theirs->*picture).Get()));
  look->IF = theirs->GetSource() ? theirs->GetSource()->Resolve(theirs->IF) : theirs->IF;
  look->TP = theirs->TP;
  keys_->MK.Set(look);
}

// The field that went when this widget joined another one; hosts and deleted widgets may hold it.
void qvFieldWidget::ReturnTo(const qvRef<qvFieldEx>& former) {
  // Only a field that has left the document, yet still belongs to the same one, can be taken back.
  // In other cases the widget stays where it is.
  if (!is_in_form_ || !former || former->IsInDocument() || former->GetDocument() != GetDocument())
    return;
  qvForm& form = GetDocument()->GetForm();
  form.Remove(*this);
  if (!field_->IsInDocument()) field_->GiveUp(*keys_);
  Bind(former);
  form.Add(*this);
}

bool qvFieldWidget::CopyFrom(qvObject& source) {
  if (source.GetType() != GetType()) return false;
  if (&source == this) return true;
  const qvRef<qvFieldWidget> alive(this);
  auto& other = static_cast<qvFieldWidget&>(source);
  // The flags are up only inside this block. The steps after it, which name the widget and move it
  // into the form, run as ordinary changes.
  const bool copied = [&] {
    const qvFieldEx::Copying flags(is_being_copied_, other.is_being_copied_);
    return qvAnnotation::CopyFrom(source);
  }();
  if (copied) TakeDictionary(other);
  SetSourceAnnotation(keys_);
  stand_in_ = nullptr;
  if (!copied) return false;

  // Going back to the former field comes first: if that has the wanted name already, SetFieldName
  // finds nothing to do and makes no new field.
  ReturnTo(other.field_->original_.field);
  SetFieldName(other.field_->GetName());
  FollowPlace();
  qvRef(field_)->CopyFor(other);
  return true;
}

// ---- The kinds ----

qvTextFieldWidget::qvTextFieldWidget(qvReportDoc* document)
    : qvFieldWidget(qvObjectTypeField, qvMakeRef<qvTextField>(document), nullptr) {}

qvTextFieldWidget::qvTextFieldWidget(qvFieldEx& field, Keys& keys)
    : qvFieldWidget(qvObjectTypeField, qvRef<qvFieldEx>(&field), &keys) {}

bool qvTextFieldWidget::FireKeystroke(qvFieldEvent& event) {
  const qvRef<qvTextField> field(static_cast<qvTextField*>(&GetField()));
  event.kind = qvFieldEvent::Kind::Keystroke;
  // Set to true beforehand, so a field without a script accepts the change and a script only has
  // to refuse.
  event.result = true;
  field->Dispatch(event);
  if (!event.result) return false;
  // Counted after the script, which may have moved the selection; abs allows for one that runs
  // backwards. With 8 characters and 2 to 5 selected, 3 are replaced, 5 remain, and the change is
  // cut to what fits beside those 5.
  const std::int32_t replaced = std::abs(event.selection_end - event.selection_start);
  event.change = field->CutToFit(event.change, std::max(event.value.GetLength() - replaced, 0));
  field->CutToRoom(event, &GetKeys());
  return true;
}

bool qvTextFieldWidget::GetEditableText(qvEditableText& text) {
  if (!GetDocument()) return false;
  text = qvWidgetPainter(GetField(), GetKeys(), GetBoundRect().Normalized()).DescribeEditing();
  return true;
}

bool qvTextFieldWidget::SetEditableText(const FString& text) {
  const qvRef<qvFieldWidget> alive(this);
  qvFieldEvent event{.value = text.GetPlainText(), .will_commit = true};
  // What is stored is event.value, not the text passed in, because the script may have altered it.
  // If it refuses or the field fails to take it, the view isn't told of a change.
  if (!FireKeystroke(event) || FAILED(qvRef<qvFieldEx>(&GetField())->SetValue(event.value, this)))
    return false;
  NotifyView();
  return true;
}

qvDC::FormField qvTextFieldWidget::Describe() const {
  qvDC::FormField description = qvFieldWidget::Describe();
  // For a password field only the fact is passed on. The text stays empty, so that the device
  // doesn't get it.
  description.value = GetField().Has(PDFFieldFlag::Password);
  if (!description.value) description.text = GetField().GetValue().ToWide();
  return description;
}

qvButtonFieldWidget::qvButtonFieldWidget(qvReportDoc* document)
    : qvFieldWidget(qvObjectTypeCheckBox, qvMakeRef<qvButtonField>(document), nullptr) {}

qvButtonFieldWidget::qvButtonFieldWidget(qvFieldEx& field, Keys& keys)
    : qvFieldWidget(qvObjectTypeCheckBox, qvRef<qvFieldEx>(&field), &keys) {}

qvString qvButtonFieldWidget::GetOnState() const {
  return qvString::FromUTF8(qvButtonField::GetOnState(GetKeys()));
}

qvDC::FormField qvButtonFieldWidget::Describe() const {
  const auto& field = static_cast<qvButtonField&>(GetField());
  qvDC::FormField description = qvFieldWidget::Describe();
  description.subtype = static_cast<std::int32_t>(field.GetKind());
  description.value = field.IsOn(GetKeys());
  return description;
}

qvChoiceFieldWidget::qvChoiceFieldWidget(qvReportDoc* document)
    : qvFieldWidget(qvObjectTypeSelection, qvMakeRef<qvChoiceField>(document), nullptr) {}

qvChoiceFieldWidget::qvChoiceFieldWidget(qvFieldEx& field, Keys& keys)
    : qvFieldWidget(qvObjectTypeSelection, qvRef<qvFieldEx>(&field), &keys) {}

bool qvChoiceFieldWidget::GetEditableText(qvEditableText& text) {
  const auto& field = static_cast<qvChoiceField&>(GetField());
  // Only a combo box with an edit box takes free text; lists and plain combo boxes answer false
  // and leave the text untouched.
  if (!GetDocument() || !field.IsComboBox() || !field.HasEditBox()) return false;
  text = qvWidgetPainter(GetField(), GetKeys(), GetBoundRect().Normalized()).DescribeEditing();
  return true;
}

bool qvChoiceFieldWidget::SetEditableText(const FString& text) {
  const qvRef<qvFieldWidget> alive(this);
  if (FAILED(qvRef<qvFieldEx>(&GetField())->SetValue(text.GetPlainText(), this))) return false;
  NotifyView();
  return true;
}

qvDC::FormField qvChoiceFieldWidget::Describe() const {
  const auto& field = static_cast<qvChoiceField&>(GetField());
  qvDC::FormField description = qvFieldWidget::Describe();
  // Here 1 stands for a combo box and 2 for a list, and value says whether a list allows several
  // choices. The items go into text one per line: "Red" and "Green" become two lines with no break
  // after the last.
  description.subtype = field.IsComboBox() ? 1 : 2;
  description.value = !field.IsComboBox() && field.Has(PDFFieldFlag::MultiSelect);
  description.selected = field.GetSelectedIndices();
  for (const qvChoiceField::Item& item : field.GetItems()) {
    std::u16string line = item.text.ToWide();
    std::ranges::replace(line, u'\n', u' ');  // would count as another item
    description.text += line + u'\n';
  }
  // The test is needed for a field without items, as pop_back on an empty string is undefined.
  if (!description.text.empty()) description.text.pop_back();
  return description;
}

qvSignatureFieldWidget::qvSignatureFieldWidget(qvReportDoc* document)
    : qvFieldWidget(qvObjectTypeSignature, qvMakeRef<qvSignatureField>(document), nullptr) {}

qvSignatureFieldWidget::qvSignatureFieldWidget(qvFieldEx& field, Keys& keys)
    : qvFieldWidget(qvObjectTypeSignature, qvRef<qvFieldEx>(&field), &keys) {}

/*
 * Carries a PDF annotation between the file, the attributes that hosts see and the screen, and
 * lets hosts handle its pictures as form objects. These are made from the file's appearances only
 * when a host asks for them or a record is saved, and are kept in three lists: normal, rollover
 * and down. As long as none is set or modified, they don't count as the annotation's own and
 * writing leaves the appearances to the base class. Once they do, WriteAnnotation replaces the
 * appearances with drawings of the forms. Moving, copying and changing the document take the forms
 * along.
 */
#include "report/objects/annotations/annotation.h"

#include <algorithm>
#include <ranges>

#include "colorspace/images/image.h"
#include "pdf/document/annotations/annot.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/annotations/text_style.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/pdf_object_rows.h"

namespace {

// In the order of qvAnnotation::Forms, and of their rows.
constexpr PDFAppearance appearances[] = {PDFAppearance::Normal, PDFAppearance::Rollover,
                                         PDFAppearance::Down};
// The rows of forms have the ids 200, 201 and 202, this number plus the index into appearances and
// of_kind. A change of one order must be made in all three.
constexpr std::uint16_t first_forms_row = 200;

bool HoldsForms(const Attribute& attribute) {
  return attribute.Type == AttributeType::ObjArray && attribute.Id >= first_forms_row &&
         attribute.Id < first_forms_row + std::size(appearances);
}

}  // namespace

qvAnnotation::qvAnnotation(qvReportDoc* document)
    : qvAnnotation(qvObjectTypeAnnotation, document) {}

qvAnnotation::qvAnnotation(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document) {
  qvAnnotation::Init();
  SetHandlesMouseEvents(true);
}

// The header only declares qvFormXObject, so the destructor, which lets go of the references to
// forms, is defined here where that class is complete.
qvAnnotation::~qvAnnotation() = default;

// ---- Attributes ----

template <std::size_t Kind>
constexpr Attribute qvAnnotation::FormsRow(std::u16string_view name) {
  return {.Id = first_forms_row + Kind,
          .Name = name,
          .Type = AttributeType::ObjArray,
          .Default = static_cast<std::int32_t>(qvObjectTypeFormXObject),
          .Options = AttributeIsHidden,
          .Access = qvAccess<qvAnnotation>(
              [](const qvAnnotation& object) {
                const auto& forms = object.forms_.of_kind[Kind];
                return AttributeValue::Objects(forms.begin(), forms.end());
              },
              [](qvAnnotation& object, AttributeValue&& value) {
                auto& forms = object.forms_.of_kind[Kind];
                forms.clear();
                // Null entries and objects of other classes fail the cast and are left out, so the
                // list may end up shorter than the one given.
                for (const qvRef<qvObject>& given : value.Take<AttributeValue::Objects>()) {
                  auto* const form = dynamic_cast<qvFormXObject*>(given.get());
                  if (form) forms.emplace_back(form);
                }
                // An empty list doesn't raise the flag here; OnAttributeChanged raises it for
                // these rows whatever the list holds. The flag is never lowered here, so emptying
                // one kind can't undo what was set for another.
                object.forms_.are_set |= !forms.empty();
              })};
}

// The event is a template argument, so the lambda captures nothing and the row can be a
// compile-time constant.
template <qvObjectEvent Event>
constexpr Attribute qvAnnotation::ActionRow(std::uint16_t id, std::u16string_view name,
                                            std::u16string_view help) {
  return {.Id = id,
          .Category = 'N',
          .Name = name,
          .Type = AttributeType::Object,
          .Options = AttributeIsSharedByName,
          .HelpString = help,
          .Access = qvAccessReference<qvPDFObject>([](qvPDFObject& object, bool make) {
            return object.GetActionReference(Event, make);
          })};
}

const AttributeTable& qvAnnotation::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using enum qvObjectEvent;
  static constexpr Attribute own_rows[] = {
      Rows::Locked,
      Rows::ObjectTypeOf(qvObjectTypeAnnotation),
      Rows::Hidden,
      Rows::WithDefault(Rows::Annotation, 1),
      Rows::TextFont,
      FormsRow<0>(u"NForms"),
      FormsRow<1>(u"RForms"),
      FormsRow<2>(u"DForms"),
      {.Id = 203,
       .Name = u"State",
       .Type = AttributeType::String,
       .Access = qvAccessMember<&qvAnnotation::state_>()},
      {.Id = 204,
       .Name = u"AnnotationType",
       .Type = AttributeType::String,
       .Access = qvAccess<qvAnnotation>(
           [](const qvAnnotation& object) { return qvString::FromUTF8(object.subtype_); },
           [](qvAnnotation& object, AttributeValue&& value) {
             object.subtype_ = value.ToString().ToUTF8();
           })},
      Rows::InCategory(Rows::WithId(Rows::LayerID, 205), 'L'),
      Rows::QuadPoints,
      ActionRow<MouseEnter>(65430, u"MouseEnterAction",
                            u"List of actions to take when the Mouse Enter event is triggered for "
                            u"this object"),
      ActionRow<MouseLeave>(65429, u"MouseLeaveAction",
                            u"List of actions to take when the Mouse Leave event is triggered for "
                            u"this object"),
      ActionRow<MouseDown>(65428, u"MouseDownAction",
                           u"List of actions to take when the Mouse Down event is triggered for "
                           u"this object"),
      ActionRow<MouseUp>(65427, u"MouseUpAction",
                         u"List of actions to take when the Mouse Up event is triggered for this "
                         u"object"),
      ActionRow<PageOpen>(65424, u"AnnotPageOpenAction",
                          u"An action to be performed when the page that is object belongs to "
                          u"becomes the current page"),
      ActionRow<PageClose>(65423, u"AnnotPageCloseAction",
                           u"An action to be performed when the page that is object belongs to is "
                           u"no longer the current page"),
      ActionRow<PageVisible>(65422, u"AnnotPageVisibleAction",
                             u"An action to be performed when the page that is object belongs to "
                             u"becomes visible"),
      ActionRow<PageInvisible>(65421, u"AnnotPageInvisibleAction",
                               u"An action to be performed when the page that is object belongs to "
                               u"is no longer visible"),
      ActionRow<Focus>(65426, u"FocusAction", u"When it gets the focus"),
      ActionRow<Blur>(65425, u"BlurAction", u"When it loses the focus")};
  static constexpr auto rows = qvJoinRows(Rows::NameAndPlace, own_rows);
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvAnnotation::OnGetAttribute(const Attribute& attribute) {
  // The forms must exist before the base class goes on, or the first host to ask would find empty
  // lists.
  if (HoldsForms(attribute)) TakeFormXObjects();
  return qvPDFObject::OnGetAttribute(attribute);
}

HRESULT qvAnnotation::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  // Setting one kind raises are_set, after which TakeFormXObjects makes nothing more and
  // WriteAnnotation clears the old appearances. If only RForms is set, the normal and down
  // pictures survive because they were made into forms here first.
  if (HoldsForms(attribute)) TakeFormXObjects();  // the other kinds stay
  return qvPDFObject::OnBeforeSetAttribute(attribute, value);
}

HRESULT qvAnnotation::OnAttributeChanged(const Attribute& attribute) {
  forms_.are_set |= HoldsForms(attribute);
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

// ---- Its pictures as objects ----

void qvAnnotation::TakeFormXObjects() {
  const qvAnnotationSource* const source = GetAnnotationSource();
  // Needs a source to read from and a page to place the forms on. Forms set by a host are not
  // mixed with those of the file, and a second call does nothing.
  if (!source || GetPage() == no_page || forms_.are_set || forms_.are_made) return;
  // Raised before the work, so pictures that fail to load are not tried again at each request.
  forms_.are_made = true;
  // Takes the annotated rectangle back through the page matrix. A matrix without an inverse is
  // replaced by a default one, so there is still a place to load into.
  const qvRectF place = GetPageMatrix().Inverse().value_or(qvMatrix()).BoundsOf(GetAnnotatedRect());
  for (std::size_t kind = 0; kind < std::size(appearances); ++kind) {
    for (const auto& [state, picture] : source->AsRead().GetAppearances(appearances[kind])) {
      const auto form = qvMakeRef<qvFormXObject>(GetDocument());
      const HRESULT loaded = form->LoadFromPDFForm(dynamic_cast<qvPDFImage*>(picture.get()), place,
                                                   static_cast<std::size_t>(GetPage()));
      // A picture that can't be loaded is skipped, and the others are still made.
      if (FAILED(loaded)) continue;
      form->SetName(qvString::FromUTF8(state));
      // Must come after loading and naming. HasOwnForms counts a modified form as the annotation's
      // own, so without this a mere look at the forms could get the appearances rewritten.
      form->SetModified(false);
      forms_.of_kind[kind].push_back(form);
    }
  }
}

bool qvAnnotation::HasOwnForms() const {
  // Either a host has set a list, or one of the forms made from the file was changed afterwards.
  // IsModified, KeysTellLook, MakeIndependent and WriteAnnotation go by this answer.
  return forms_.are_set ||
         std::ranges::any_of(forms_.of_kind | std::views::join, &qvFormXObject::IsModified);
}

void qvAnnotation::Transform(const qvMatrix& matrix) {
  // The forms go first, so AsItMoves is asked while the annotation is still at its old place.
  for (const qvRef<qvFormXObject>& form : forms_.of_kind | std::views::join)
    form->Transform(AsItMoves(matrix));
  qvPDFObject::Transform(matrix);
}

void qvAnnotation::MakeIndependent() {
  // Forms that merely mirror the file are dropped together with both flags, so they can be made
  // anew on request. Own forms are copied instead, since CopyFrom leaves them shared between two
  // annotations and a change to one would show in the other.
  if (!HasOwnForms()) forms_ = {};
  for (qvRef<qvFormXObject>& form : forms_.of_kind | std::views::join) {
    const auto copy = qvMakeRef<qvFormXObject>(GetDocument());
    copy->CopyFrom(*form);
    copy->MakeIndependent();
    form = copy;
  }
  qvPDFObject::MakeIndependent();
}

void qvAnnotation::SetDocument(qvReportDoc* document) {
  qvPDFObject::SetDocument(document);
  for (const qvRef<qvFormXObject>& form : forms_.of_kind | std::views::join)
    form->SetDocument(document);
}

// A record can't refer to the file, so it holds the pictures.
void qvAnnotation::Save(qvRecordWriter& writer) {
  // The forms are made before the base class writes the attributes. Classes derived from this one
  // with another type don't get them made here.
  if (GetType() == qvObjectTypeAnnotation) TakeFormXObjects();
  qvPDFObject::Save(writer);
}

// A copy shares them, and has none made.
bool qvAnnotation::CopyFrom(qvObject& source) {
  if (source.GetType() != GetType()) return false;
  auto& other = static_cast<qvAnnotation&>(source);
  // The source is given empty lists marked as made for the time of the copy, so reading its rows
  // neither makes forms nor hands any over.
  const Forms forms = std::exchange(other.forms_, {.of_kind = {}, .are_made = true});
  const bool copied = qvPDFObject::CopyFrom(source);
  // Both get the original lists and flags back, even when copying failed. The lists hold
  // references, so source and copy point to the same forms; if the source had none made, the copy
  // can make its own later.
  forms_ = other.forms_ = forms;
  return copied;
}

// ---- Drawing ----

void qvAnnotation::DrawContent(qvDC& dc) {
  // The forms are only a fallback for when the inherited DrawForms draws nothing.
  if (DrawForms(dc)) return;
  const std::optional<PDFAppearance> kind = GetMouseAppearance();
  // Without a mouse state the normal list is used, and an empty rollover or down list falls back
  // to it as well.
  const auto& with_mouse = forms_.of_kind[!kind ? 0 : kind == PDFAppearance::Rollover ? 1 : 2];
  const auto& forms = with_mouse.empty() ? forms_.of_kind.front() : with_mouse;
  // The first form that fits is drawn. An annotation without a state takes the first of the list,
  // and a form without a name fits any state. With the state "on" and forms "Off" and "On", the
  // second is drawn, as case doesn't matter.
  const auto shown = std::ranges::find_if(forms, [this](const qvRef<qvFormXObject>& form) {
    return state_.IsEmpty() || form->GetName().IsEmpty() || state_.IsEqual(form->GetName(), false);
  });
  if (shown != forms.end()) DrawForm(**shown, dc);
}

void qvAnnotation::DrawForm(qvFormXObject& form, qvDC& dc) const {
  // The form is fitted to the annotation at each drawing, so it follows when the rectangle has
  // changed, on screen and in WriteAnnotation alike.
  form.SetBoundRect(GetAnnotatedRect());
  form.Draw(dc);
}

// ---- In the file ----

HRESULT qvAnnotation::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  // Set before the base class reads, so that GetAnnotationSubtype already answers for this
  // annotation while it does.
  subtype_ = std::string_view(annotation.Subtype);
  state_ = qvString::FromBytes(std::string_view(annotation.AS));
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (subtype_ == "Ink") {  // what it calls a border is its line
    SetPen(qvAnnotationKeys(annotation).GetPen());
    SetBorder({});
  }
  if (subtype_ == "FreeText" && GetDocument()) {
    const auto look = qvReadDefaultAppearance(*GetDocument(), annotation.GetDefaultAppearance());
    qvTextStyle style = GetTextStyle();
    style.font = look.font_key;
    style.color = look.color;
    // The DS string is applied after font and colour of the default appearance, so what it says
    // about them has the last word. When it is empty, the default appearance stands.
    const std::string said = qvAnnotationKeys(annotation).Get("DS").PDFText().ToUTF8();
    if (!said.empty()) qvReadTextStyle(said, style);
    SetTextStyle(style);
  }
  return result;
}

void qvAnnotation::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  if (state_.IsEmpty()) return;
  // In the case in which the picture has it.
  std::string state = state_.ToUTF8();
  const qvAnnotationSource* const source = GetAnnotationSource();
  for (const auto& picture : source ? source->AsRead().GetAppearances(PDFAppearance::Normal)
                                    : std::vector<qvPDFAnnot::Appearance>()) {
    // An exact match ends the search, one that differs in case is only kept until then. For "on"
    // with pictures "On" and "on" the key becomes "on"; with "On" alone it becomes "On".
    if (state_.IsEqualA(picture.state, false)) state = picture.state;
    if (state_.IsEqualA(picture.state, true)) break;
  }
  description.keys.Set("AS", qvVariant::Name(state));
}

bool qvAnnotation::WriteAnnotation(qvPDFAnnot& annotation) {
  if (!qvPDFObject::WriteAnnotation(annotation)) return false;
  if (!HasOwnForms()) return true;
  // From here on the forms are the only source of the appearances, so the old ones are emptied for
  // all kinds, including those without a form.
  annotation.AP = {};
  for (std::size_t kind = 0; kind < std::size(appearances); ++kind) {
    const auto& forms = forms_.of_kind[kind];
    for (const qvRef<qvFormXObject>& form : forms) {
      // A single form of an annotation without a state is written without a state name. With two
      // forms, or with a state, each is written under its own name.
      const bool has_states = forms.size() > 1 || !state_.IsEmpty();
      const std::string state = has_states ? form->GetName().ToUTF8() : std::string();
      const auto draw = [&](qvDC& dc) { DrawForm(*form, dc); };
      if (!qvWriteAppearance(*this, annotation, GetAnnotatedRect(), draw, appearances[kind], state))
        return false;
      const bool is_shown = state_.IsEmpty() || state_.IsEqual(form->GetName(), false);
      // The first fitting form names the state, and an AS that is already there stays. Normal
      // forms come first, so their spelling wins. With no state and normal forms "A" and "B", AS
      // becomes "A".
      if (is_shown && annotation.AS.IsEmpty()) annotation.AS = std::string_view(state);
    }
  }
  // When no form fits, the annotation's own state is written, which may be empty.
  if (annotation.AS.IsEmpty()) annotation.AS = std::string_view(state_.ToUTF8());
  return true;
}

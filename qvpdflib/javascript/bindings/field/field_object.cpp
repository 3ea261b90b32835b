/*
 * Ties script objects to fields of the form and makes sure at each use that the field is still
 * there. The Need methods all go through NeedObject, which throws for a dead field, and hand out a
 * reference for the caller to work with. Computed properties are looked up in the table of
 * JSFieldProperties, whose setters mostly end in Write; that changes the field or, where the field
 * seems right already, the widgets that differ. The list helpers at the end convert script values
 * and may run scripts while doing so, so a field has to be asked for after them.
 */
#include "javascript/bindings/field/field_object.h"

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/widgets/widget.h"

qvPDFObject& JSPdfObjectProxy::NeedObject(JSLocalRoots& roots) const {
  JSNeedDocument(roots);
  // What is deleted lives on for an undo.
  if (!object_ || !object_->IsInDocument()) JSThrowPdfError(JSPdfErrorKind::DeadObject, roots);
  return *object_.get();
}

JSPdfField::JSPdfField(JSHeap& heap, qvFieldEx& field, JSObject* prototype)
    : JSPdfObjectProxy(heap, field, prototype) {
  HasComputedProperties();
}

qvRef<qvFieldEx> JSPdfField::Need(JSLocalRoots& roots) const {
  // The cast is valid because the constructor takes nothing but a qvFieldEx.
  return qvRef<qvFieldEx>(static_cast<qvFieldEx*>(&NeedObject(roots)));
}

qvRef<qvChoiceField> JSPdfField::NeedChoice(JSLocalRoots& roots) const {
  // NeedObject runs before the cast, so a deleted field gives DeadObject whatever its kind was.
  auto* const choice = dynamic_cast<qvChoiceField*>(&NeedObject(roots));
  if (!choice) JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
  return qvRef<qvChoiceField>(choice);
}

qvRef<qvButtonField> JSPdfField::NeedSwitch(JSLocalRoots& roots) const {
  auto* const button = dynamic_cast<qvButtonField*>(&NeedObject(roots));
  // A push button is a qvButtonField as well, but not a switch, so the cast alone wouldn't do.
  if (!button || button->GetKind() == qvButtonField::Kind::PushButton)
    JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
  return qvRef<qvButtonField>(button);
}

bool JSPdfField::Write(std::u16string_view attribute, const AttributeValue& value,
                       JSLocalRoots& roots) const {
  const qvRef<qvFieldEx> field = Need(roots);
  const auto has_it = [&](qvObject& object) { return JSReadAttribute(object, attribute) == value; };
  // Once the field itself reads differently, writing to it is all that is done. The widgets are
  // looked at only when the field seems to have the value already.
  if (!has_it(*field)) return SUCCEEDED(field->SetAttribute(attribute, value));
  // A field reads the look of its first widget only. What a widget exports is its own share, and
  // each has a place of its own.
  if (attribute == u"ExportValues" || attribute == u"JSRect") return true;
  bool is_done = true;
  for (const qvRef<qvFieldEx>& shown : field->GetShownFields()) {
    for (const qvRef<qvFieldWidget>& widget : shown->GetWidgets()) {
      // With a red and a blue widget the field reads red, so writing red gets as far as here and
      // changes the second one only. A refusal makes the result false but doesn't stop the loop.
      if (!has_it(*widget)) is_done &= SUCCEEDED(widget->SetAttribute(attribute, value));
    }
  }
  return is_done;
}

// ---- Computed properties ----

bool JSPdfField::GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) {
  // Comes before the lookup, so on a dead field even a name that is not in the table throws.
  NeedObject(roots);
  const auto* const row = JSFieldProperties().Find(name);
  // A row without a getter reads as undefined but still counts as found.
  if (row) value = row->get ? row->get(*this, roots) : JSValue();
  return row != nullptr;
}

bool JSPdfField::PutComputed(JSName name, JSValue value, JSLocalRoots& roots) {
  NeedObject(roots);
  const auto* const row = JSFieldProperties().Find(name);
  // Without a setter the write is dropped silently, and the result is still true. This is how
  // "name" and "numItems" are read-only.
  if (row && row->put) row->put(*this, value, roots);
  return row != nullptr;
}

// What isn't listed can be used, but isn't there for who asks.
int JSPdfField::ComputedFlags(JSName name) {
  const auto* const row = JSFieldProperties().Find(name);
  return row && row->is_listed ? 0 : -1;
}

// Doesn't ask for the field, so the names can be listed even after it has left the form.
void JSPdfField::AddComputedNames(std::vector<JSName>& names) {
  for (const auto& row : JSFieldProperties().Rows()) {
    if (row.is_listed) names.push_back(Heap().Name(row.name));
  }
}

// ---- Lists that scripts give ----

std::vector<qvString> JSToTexts(JSArray& array, JSLocalRoots& roots) {
  std::vector<qvString> texts;
  JSForEach(array, roots, [&](JSValue element, JSLocalRoots& turn) {
    const std::optional<JSString*> text = JSTryToString(element, turn);
    // Whatever kept the element from becoming text, the script sees InvalidSet, and no partial
    // list is returned.
    if (!text) JSThrowPdfError(JSPdfErrorKind::InvalidSet, turn);
    texts.push_back(JSKeptText(*text, turn));
  });
  return texts;
}

std::vector<float> JSToRectangle(JSValue value, JSLocalRoots& roots) {
  constexpr std::uint32_t sides = 4;
  std::vector<float> edges;
  JSArray* const array = JSCast<JSArray>(value);
  try {
    // The length is read anew in each turn, since ToNumber can run a script that changes the
    // array. What is no array, or hasn't four elements, never enters the loop.
    for (std::uint32_t i = 0; array && array->Length() == sides && i < sides; ++i) {
      // A missing element is skipped and not counted as 0, so the list ends up too short.
      const JSValue element = array->Get(i, roots);
      if (!element.IsUndefined()) edges.push_back(static_cast<float>(element.ToNumber(roots)));
    }
  } catch (const JSThrow&) {
  }
  // All failures meet here: no array, a wrong length, a gap or a throwing conversion each leave
  // fewer than four edges.
  if (edges.size() != sides) JSThrowPdfError(JSPdfErrorKind::InvalidSet, roots);
  return edges;
}

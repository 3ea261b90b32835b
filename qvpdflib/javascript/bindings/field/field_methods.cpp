// The methods of Field objects. Some mistakes are answered with an error object in place of
// throwing it; scripts go on after those.
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/actions/action.h"

namespace {

JSValue AnswerTypeError(std::string_view message, JSLocalRoots& roots) {
  return JSCreateNativeError(JSErrorKind::TypeError, message, roots);
}

// Fits a function on a JSPdfField to the signature that the method table stores. The function is a
// template argument, so each row gets an instantiation of its own and needs no state.
template <JSValue (*method)(JSPdfField&, JSArguments, JSLocalRoots&)>
JSValue OfField(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const JSValue receiver = environment.ThisValue();
  auto* const field =
      receiver.IsObject() ? dynamic_cast<JSPdfField*>(receiver.AsObject()) : nullptr;
  // The cast gives null for an object of another class, as when a script takes the method off a
  // field and calls it on something else.
  if (!field) return AnswerTypeError("Field method called with a non-field object", roots);
  // The result is dropped; the call is made for its throw. A field that has left the form gives
  // DeadObject here, before the method converts an argument. The methods ask again after their
  // conversions, since those can run scripts.
  field->Need(roots);
  return method(*field, arguments, roots);
}

// Counts what was passed, not what it holds: an explicit undefined is an argument too.
void NeedArguments(JSArguments arguments, std::size_t count, JSLocalRoots& roots) {
  if (arguments.Count() < count) JSThrowPdfError(JSPdfErrorKind::MissingArgError, roots);
}

// ---- All kinds ----

JSValue SetFocus(JSPdfField& field, JSArguments, JSLocalRoots& roots) {
  // The reference keeps the widget in memory through the steps below, so that IsInDocument can
  // still be asked after a script has deleted it.
  const qvRef<qvFieldWidget> widget(field.Need(roots)->GetWidget(0));
  if (!widget) return JSValue();
  // Each step has scripts of its own, which may delete the widget.
  JSScriptContext::Of(roots).GoToPage(static_cast<std::size_t>(widget->GetPage()), roots);
  if (widget->IsInDocument()) widget->EnsureVisible();
  JSNeedDocument(roots)->DisactivateAllObjects(widget.get());
  // Activate may fail by refusing, or because a script it ran deleted the widget. The second
  // IsInDocument tells these apart, and SetActive is the fallback for the first case alone.
  if (widget->IsInDocument() && widget->Activate(true) != S_OK && widget->IsInDocument())
    widget->SetActive(true);
  return JSValue();
}

JSValue SetAction(JSPdfField& object, JSArguments arguments, JSLocalRoots& roots) {
  NeedArguments(arguments, 2, roots);
  const std::string_view trigger = JSToText(arguments[0], roots);
  const qvString script =
      arguments[1].IsNullOrUndefined() ? qvString() : JSKeptText(arguments[1], roots);
  // Asked for after both conversions, as a script's own toString may delete the field.
  const qvRef<qvFieldEx> field = object.Need(roots);
  qvRef<qvAction> action;
  // For null, undefined or an empty text the action stays null, and this null is what the field is
  // given for the trigger.
  if (!script.IsEmpty()) {
    // The type asked for here is what makes the static_cast in the next line valid.
    action = qvAction::CreateByType(qvObjectTypeActionJavaScript, field->GetDocument());
    static_cast<qvJavaScriptAction&>(*action).SetScript(script);
  }
  if (!field->SetAction(trigger, action)) JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
  return JSValue();
}

JSValue GetArray(JSPdfField& field, JSArguments, JSLocalRoots& roots) {
  std::vector<qvFieldEx*> terminals;
  // With the list filled beforehand, the loop only has to look up the script object of each
  // terminal field, in the order in which they were collected.
  field.Need(roots)->CollectTerminalFields(terminals);
  auto* const array = roots.Make<JSArray>();
  for (qvFieldEx* const terminal : terminals)
    array->Push(JSScriptContext::Of(roots).GetScriptObject().GetFieldScriptObject(*terminal));
  return array;
}

// ---- Choices ----

// The field, ready for other items.
qvRef<qvChoiceField> ChangeItems(JSPdfField& field, JSLocalRoots& roots) {
  // The change is recorded before the caller touches the items, so call this only once a change is
  // certain. ClearItems and SetItems both look at the present items first.
  const qvRef<qvChoiceField> choice = field.NeedChoice(roots);
  choice->RecordChange();
  return choice;
}

JSValue ClearItems(JSPdfField& field, JSArguments, JSLocalRoots& roots) {
  // A list that is empty already is left alone, with no change recorded.
  if (!field.NeedChoice(roots)->GetItems().empty()) ChangeItems(field, roots)->ClearItems();
  return JSValue();
}

// Without an index, the one that is selected.
JSValue DeleteItemAt(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  // Refuses fields of another kind before the argument is converted. The field is asked for again
  // below, because the conversion may have deleted it.
  field.NeedChoice(roots);
  const int index = arguments.Count() > 0 ? JSToInt(arguments[0], roots) : -1;
  // Minus one reaches DeleteItem only when no argument was given. deleteItemAt() thus passes -1
  // for the selected item, deleteItemAt(2) passes 2, and an explicit deleteItemAt(-1) does
  // nothing.
  if (index >= 0 || arguments.Count() == 0) field.NeedChoice(roots)->DeleteItem(index);
  return JSValue();
}

JSValue InsertItemAt(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  field.NeedChoice(roots);
  NeedArguments(arguments, 1, roots);
  const qvString text = JSKeptText(arguments[0], roots);
  // Only the text is required; without a second argument the export value goes on as an empty
  // text.
  const qvString export_value =
      arguments.Count() > 1 ? JSKeptText(arguments[1], roots) : qvString();
  const int index = JSToInt(arguments[2], roots);
  // All three conversions are done by now, so the field that is asked for here is still in the
  // form when the item goes in.
  field.NeedChoice(roots)->InsertItem(text, export_value, index);
  return JSValue();
}

// Each is a text, or a pair of a text and what it exports.
JSValue SetItems(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  // The kind of the field is judged before the arguments, so a text field throws GeneralError even
  // when the argument is no array.
  field.NeedChoice(roots);
  NeedArguments(arguments, 1, roots);
  JSArray* const items = JSCast<JSArray>(arguments[0]);
  if (!items) return AnswerTypeError("Field.setItems expects an argument of type Array", roots);
  std::vector<qvString> texts, export_values;
  // Fills two lists of equal length, one entry in each per item. Nothing of the field is touched
  // yet, so an item that throws leaves the old items in place.
  JSForEach(*items, roots, [&](JSValue item, JSLocalRoots& turn) {
    JSArray* const pair = JSCast<JSArray>(item);
    const JSValue text = pair ? pair->Get(0u, turn) : JSValue();
    const JSValue exported = pair ? pair->Get(1u, turn) : JSValue();
    // ["One", "1"] shows "One" and exports "1". A plain "One" does both with the same text. An
    // array without a second element, as ["One"], is no pair and is converted to text as a whole.
    const bool is_pair = !text.IsUndefined() && !exported.IsUndefined();
    texts.push_back(JSKeptText(is_pair ? text : item, turn));
    export_values.push_back(is_pair ? JSKeptText(exported, turn) : texts.back());
  });
  // Read only after the loop, since the conversions may have changed the items or deleted the
  // field.
  const std::vector<qvChoiceField::Item> before = field.NeedChoice(roots)->GetItems();
  // Compares one part of the present items, picked by the member pointer, with a new list. Lists
  // of different length are unequal.
  const auto are_same = [&](const std::vector<qvString>& list,
                            qvString qvChoiceField::Item::*part) {
    const auto is_equal = [](const qvString& a, const qvString& b) { return a.IsEqual(b); };
    return std::ranges::equal(before, list, is_equal, part);
  };
  // Giving a field the items it has already records nothing and writes nothing. A difference in a
  // text, an export value, the order or the number is enough for a change.
  if (!are_same(texts, &qvChoiceField::Item::text) ||
      !are_same(export_values, &qvChoiceField::Item::export_value)) {
    ChangeItems(field, roots)->SetItems(texts, export_values);
  }
  return JSValue();
}

// What it exports, which is also what "value" takes and gives; with false, what it shows.
JSValue GetItemAt(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  field.NeedChoice(roots);
  NeedArguments(arguments, 1, roots);
  // A negative index becomes a huge one through the cast, so the single comparison with the size
  // below covers both ends.
  const auto index = static_cast<std::size_t>(JSToInt(arguments[0], roots));
  // getItemAt(0) and getItemAt(0, true) give the export value, getItemAt(0, false) gives the text
  // shown.
  const bool exports = arguments.Count() < 2 || arguments[1].ToBoolean();
  const std::vector<qvChoiceField::Item> items = field.NeedChoice(roots)->GetItems();
  // An index outside the list is answered with an empty text, not with an error.
  if (index >= items.size()) return roots.NewString("");
  return JSStringFromQvString(exports ? items[index].export_value : items[index].text, roots);
}

// ---- Buttons ----

std::u16string_view CaptionOfFace(JSValue face, JSLocalRoots& roots) {
  // 1 is the caption while pressed down and 2 the one under the pointer, by the attribute names; 0
  // and all other numbers mean the plain caption.
  const int number = JSToInt(face, roots);
  return number == 1 ? u"TextDown" : number == 2 ? u"TextOver" : u"Caption";
}

JSValue ButtonGetCaption(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  // The face is converted before the field is asked for, because that conversion can run scripts.
  const std::u16string_view attribute = CaptionOfFace(arguments[0], roots);
  return JSStringFromQvString(JSReadAttribute(*field.Need(roots), attribute).ToString(), roots);
}

JSValue ButtonSetCaption(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  NeedArguments(arguments, 1, roots);
  const qvString caption = JSKeptText(arguments[0], roots);
  // The face is converted before Write starts, and Write asks for the field itself, so a field
  // deleted by either conversion is still noticed.
  field.Write(CaptionOfFace(arguments[1], roots), caption, roots);
  return JSValue();
}

JSValue IsBoxChecked(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  field.NeedSwitch(roots);
  NeedArguments(arguments, 1, roots);
  const int index = JSToInt(arguments[0], roots);
  // The kind is checked a second time here, after the index has been converted.
  return field.NeedSwitch(roots)->IsWidgetChecked(index);
}

// What checkThisBox and defaultIsChecked are asked for.
struct SwitchRequest {
  // The members are set in the body and not in an initializer list because the order matters:
  // kind, number of arguments, conversions, and the field last, when no script can delete it any
  // more.
  SwitchRequest(JSPdfField& object, JSArguments arguments, JSLocalRoots& roots) {
    object.NeedSwitch(roots);
    NeedArguments(arguments, 1, roots);
    // A negative index wraps to a huge one and is caught by the range check in NeedValueWhenOn.
    index = static_cast<std::size_t>(JSToInt(arguments[0], roots));
    // Only false, or the text "false", asks for off. Other values count as on, 0 and null among
    // them.
    is_on = JSToText(arguments[1], roots) != "false";
    field = object.NeedSwitch(roots);
    is_radio = field->GetKind() == qvButtonField::Kind::RadioButton;
  }

  // The export value of the widget at the index, whether on or off is asked for. Callers rely on
  // it for the range check as well, which throws GeneralError.
  qvString NeedValueWhenOn(JSLocalRoots& roots) const {
    const std::vector<qvString> values = field->GetExportValues();
    if (index >= values.size()) JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
    return values[index];
  }

  qvRef<qvButtonField> field;
  std::size_t index;
  bool is_on;
  bool is_radio;
};

JSValue CheckThisBox(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  const SwitchRequest request(field, arguments, roots);
  // Comes before the range check, so unchecking a radio button gets the error object even when the
  // index is out of range.
  if (request.is_radio && !request.is_on)
    return AnswerTypeError("A radio button cannot be unchecked using this method", roots);
  // Needed for off too, as it proves the index before GetWidget is called with it.
  const qvString on = request.NeedValueWhenOn(roots);
  request.field->SetValue(request.is_on ? on : qvString::FromUTF8(qvButtonField::off),
                          request.field->GetWidget(request.index));
  return JSValue();
}

JSValue DefaultIsChecked(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  const SwitchRequest request(field, arguments, roots);
  qvString value = request.NeedValueWhenOn(roots);
  if (!request.is_on) {
    // A group of radio buttons has one default for all. With the export values "a" and "b" and the
    // default "b", turning off index 0 changes nothing, while turning off index 1 empties the
    // default.
    if (request.is_radio && !request.field->GetDefaultValue().IsEqual(value)) return JSValue();
    // No default is the empty text for radio buttons, but the off value for a check box.
    value = request.is_radio ? qvString() : qvString::FromUTF8(qvButtonField::off);
  }
  field.Write(u"DefaultValue", value, roots);
  return JSValue();
}

JSValue IsDefaultChecked(JSPdfField& field, JSArguments arguments, JSLocalRoots& roots) {
  NeedArguments(arguments, 1, roots);
  const auto index = static_cast<std::size_t>(JSToInt(arguments[0], roots));
  const auto* const button = dynamic_cast<qvButtonField*>(field.Need(roots).get());
  // Other kinds get an empty text here, where IsBoxChecked would throw GeneralError.
  if (!button || button->GetKind() == qvButtonField::Kind::PushButton) return roots.NewString("");
  const std::vector<qvString> values = button->GetExportValues();
  if (index >= values.size()) JSThrowPdfError(JSPdfErrorKind::MissingArgError, roots);
  const qvString usual = button->GetDefaultValue();
  // A radio button is the default when its own export value is. For a check box the index is only
  // checked for range: a default that is neither empty nor off means checked.
  if (button->GetKind() == qvButtonField::Kind::RadioButton) return usual.IsEqual(values[index]);
  return !usual.IsEmpty() && !usual.IsEqualA(qvButtonField::off);
}

// A method with a fixed answer, given as a template argument. It doesn't look at its receiver,
// unlike those that go through OfField.
template <auto answer>
JSValue Answer(JSEnvironment&, JSArguments, JSLocalRoots&) {
  return answer;
}

// The number in a row is not what the method demands: setAction has 0 here but throws
// MissingArgError below two arguments. Those checks are in the methods, through NeedArguments.
constexpr JSMethod field_methods[] = {
    {"setFocus", 0, OfField<SetFocus>},
    {"setAction", 0, OfField<SetAction>},
    {"getArray", 0, OfField<GetArray>},
    {"clearItems", 0, OfField<ClearItems>},
    {"deleteItemAt", 1, OfField<DeleteItemAt>},
    {"insertItemAt", 1, OfField<InsertItemAt>},
    {"setItems", 1, OfField<SetItems>},
    {"getItemAt", 1, OfField<GetItemAt>},
    {"buttonGetCaption", 0, OfField<ButtonGetCaption>},
    {"buttonSetCaption", 0, OfField<ButtonSetCaption>},
    {"isBoxChecked", 0, OfField<IsBoxChecked>},
    {"checkThisBox", 0, OfField<CheckThisBox>},
    {"defaultIsChecked", 0, OfField<DefaultIsChecked>},
    {"isDefaultChecked", 0, OfField<IsDefaultChecked>},

    // Scripts can neither choose files, nor change icons, nor sign.
    {"browseForFileToSubmit", 0, JSAnswerUndefined},
    {"buttonGetIcon", 0, JSAnswerNull},
    {"buttonImportIcon", 0, JSAnswerNull},
    {"buttonSetIcon", 0, JSAnswerUndefined},
    {"getLock", 0, JSAnswerNull},
    {"setLock", 0, Answer<false>},
    {"signatureGetModifications", 0, JSAnswerNull},
    {"signatureGetSeedValue", 0, JSAnswerNull},
    {"signatureInfo", 0, JSAnswerNull},
    {"signatureSetSeedValue", 0, JSAnswerUndefined},
    {"signatureSign", 0, Answer<false>},
    {"signatureValidate", 0, Answer<1>},
};

}  // namespace

// The methods find their field through the receiver of the call, so this one object holds nothing
// of a particular field and can serve many.
JSObject* JSPdfField::CreatePrototype(JSLocalRoots& roots) {
  JSObject* const prototype = roots.NewObject();
  JSPutMethods(prototype, field_methods, 0, roots);
  return prototype;
}

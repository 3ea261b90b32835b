#include "javascript/bindings/script_events.h"

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/script_context.h"
#include "platform/text.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/widgets/widget.h"

namespace {

// Fields count units of 16 bits, scripts count characters.
std::int32_t CharactersBefore(const qvString& text, std::int32_t units) {
  const std::u16string wide = text.Left(units).ToWide();
  std::int32_t characters = 0;
  for (std::size_t at = 0; at < wide.size(); ++characters)
    NextCharacter(wide, at);
  return characters;
}

std::int32_t UnitsBefore(const qvString& text, std::int32_t characters) {
  const std::u16string wide = text.ToWide();
  std::size_t at = 0;
  for (; at < wide.size() && characters > 0; --characters)
    NextCharacter(wide, at);
  return static_cast<std::int32_t>(at);
}

JSObject* NewEvent(std::string_view type, const char* name, JSLocalRoots& roots) {
  JSObject* const event = roots.NewObject();
  event->Put("type", roots.NewString(type), roots);
  event->Put("name", roots.NewString(name), roots);
  return event;
}

// Undefined is how a script says that it has nothing to say.
void ReadEventText(JSObject& shown, std::string_view name, qvString& text, JSLocalRoots& roots) {
  const JSValue value = shown.Get(name, roots);
  if (value.IsUndefined()) return;
  const JSString* const answer = value.IsNull() ? roots.NewString("") : value.ToString(roots);
  if (answer->Text() != text.ToUTF8()) text = JSKeptText(answer, roots);
}

}  // namespace

JSObject* JSCreateObjectEvent(qvObject* target, const char* name, JSLocalRoots& roots) {
  JSPdfDocument& document = JSScriptContext::Of(roots).GetScriptObject();
  const ObjectTypeConstants type = target ? target->GetType() : qvObjectTypeDocument;
  if (type == qvObjectTypeDocument || type == qvObjectTypePage) {
    JSObject* const event = NewEvent(type == qvObjectTypePage ? "Page" : "Doc", name, roots);
    event->Put("target", &document, roots);
    return event;
  }
  JSObject* const event = NewEvent("Field", name, roots);
  const auto* const widget = dynamic_cast<qvFieldWidget*>(target);
  if (!widget) return event;
  event->Put("target", document.GetFieldScriptObject(widget->GetField()), roots);
  const qvString value =
      name == std::string_view("Blur") ? widget->GetField().GetValue() : qvString();
  if (!value.IsEmpty()) event->Put("value", JSStringFromQvString(value, roots), roots);
  return event;
}

JSObject* JSCreateFieldEvent(const qvFieldEvent& event, JSLocalRoots& roots) {
  JSPdfDocument& document = JSScriptContext::Of(roots).GetScriptObject();
  JSObject* const shown = NewEvent("Field", event.GetName(), roots);
  shown->Put("target", document.GetFieldScriptObject(*event.target), roots);
  shown->Put("value", JSStringFromQvString(event.value, roots), roots);
  shown->Put("change", JSStringFromQvString(event.change, roots), roots);
  shown->Put("selStart", CharactersBefore(event.value, event.selection_start), roots);
  shown->Put("selEnd", CharactersBefore(event.value, event.selection_end), roots);
  const auto* const choice = dynamic_cast<const qvChoiceField*>(event.target);
  if (choice && event.kind == qvFieldEvent::Kind::Keystroke) {
    const qvString& text = event.will_commit ? event.value : event.change;
    shown->Put("changeEx", JSStringFromQvString(choice->FindExportedText(text), roots), roots);
  }
  shown->Put("willCommit", event.will_commit, roots, JSReadOnly);
  shown->Put("rc", event.result, roots);
  return shown;
}

void JSReadFieldEvent(JSObject& shown, qvFieldEvent& event, JSLocalRoots& roots) {
  qvFieldEvent answer = event;
  answer.result = shown.Get("rc", roots).ToBoolean();
  if (event.kind != qvFieldEvent::Kind::Keystroke || event.will_commit) {
    ReadEventText(shown, "value", answer.value, roots);
  } else {
    ReadEventText(shown, "change", answer.change, roots);
    answer.selection_start = UnitsBefore(event.value, JSToInt(shown.Get("selStart", roots), roots));
    answer.selection_end = UnitsBefore(event.value, JSToInt(shown.Get("selEnd", roots), roots));
  }
  event = answer;
}

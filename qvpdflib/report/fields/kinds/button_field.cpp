/*
 * Maps the states that widgets have in their appearance dictionaries to the value of a check box
 * or radio group, and back. GetButtons pairs the widgets with their state and export value.
 * Reading goes from V, or else from a widget that is on, to an export value; writing looks for a
 * chosen widget, from which WriteValue sets AS on the widgets and V on the field. V is written as
 * the name of a state, while callers deal in export values. PrepareWidgetChange and WidgetAdded
 * keep states and value together when the widgets change.
 */
#include "report/fields/kinds/button_field.h"

#include <algorithm>

#include "pdf/document/annotations/appearance_forms.h"
#include "platform/text.h"
#include "report/fields/widgets/field_appearance.h"

namespace {

// Names should be UTF-8; older programs wrote them as they wrote texts.
qvString NameToText(std::string_view name) {
  // The round trip shows whether the bytes were UTF-8: if they don't come back the same, they are
  // read as a PDF text instead.
  const qvString text = qvString::FromUTF8(name);
  return text.ToUTF8() == name ? text : qvString::FromPDFText(name);
}

// Some programs write the value as a text.
std::string StateOf(const qvVariant& value) {
  return value.IsName() ? std::string(value.Bytes()) : value.PDFText().ToUTF8();
}

bool IsOff(std::string_view state) {
  return state.empty() || state == qvButtonField::off;
}

// The same pictures, with another name for the state that is on.
void RenameOnState(qvPDFAcroFormField& widget, std::string_view before, std::string_view now) {
  widget.AP = widget.LoadAppearances();
  for (auto& [kind, pictures] : *widget.AP.GetDictionary()) {
    // An entry may hold one picture instead of a dictionary of states. It is wrapped under the old
    // name so that the move below works for both: with "Yes" before and "A" now, a lone picture
    // ends up under "A".
    if (!pictures.GetDictionary()) pictures = qvVariant::Dictionary({{before, pictures}});
    qvDictionary& states = *pictures.GetDictionary();
    if (states.Find(before)) states.Set(now, states.Take(before));
  }
  if (widget.AS == before) widget.AS = now;
}

// Some programs give that state no name, and so readers wouldn't find its picture.
bool HasNamelessState(const qvPDFAcroFormField& widget) {
  const qvAppearanceForms pictures(widget, PDFAppearance::Normal);
  return pictures.HasStates() &&
         pictures.Any([](std::string_view state, auto&) { return state.empty(); });
}

}  // namespace

qvButtonField::Kind qvButtonField::GetKind() const {
  // The push button flag wins when the radio flag is set as well.
  if (Has(PDFFieldFlag::PushButton)) return Kind::PushButton;
  return Has(PDFFieldFlag::Radio) ? Kind::RadioButton : Kind::CheckBox;
}

void qvButtonField::SetKind(Kind kind) {
  // The value is cleared while the field still has its old kind, because IsOn and GetValue pass
  // over the widgets of a push button. V goes last, since a push button keeps no value, not even
  // "Off".
  if (kind == Kind::PushButton) StoreValue({});
  Set(PDFFieldFlag::PushButton, kind == Kind::PushButton);
  Set(PDFFieldFlag::Radio, kind == Kind::RadioButton);
  if (kind == Kind::PushButton) GetKeys().V = {};
}

std::string_view qvButtonField::GetKindName() const {
  constexpr std::string_view names[] = {"checkbox", "button", "radiobutton"};
  return names[static_cast<int>(GetKind())];
}

// ---- Widgets ----

std::string qvButtonField::GetOnState(const Keys& widget) {
  // Takes the first name that isn't off from the normal pictures, then from those for Down, then
  // AS, then the value, and falls back on "Yes". The result is therefore never empty or "Off", and
  // IsOn relies on that.
  for (const PDFAppearance kind : {PDFAppearance::Normal, PDFAppearance::Down}) {
    std::string on;
    const bool has_it = qvAppearanceForms(widget, kind).Any([&](std::string_view state, auto&) {
      if (!IsOff(state)) on = state;
      return !on.empty();
    });
    if (has_it) return on;
  }
  if (!IsOff(widget.AS)) return std::string(widget.AS.View());
  // Only a field that is its own widget is sure to mean this one.
  const std::string value = widget.T.IsEmpty() ? std::string() : StateOf(widget.GetValue());
  return IsOff(value) ? "Yes" : value;
}

void qvButtonField::NameOnState(Keys& widget, std::string_view name) {
  const std::string before = GetOnState(widget);
  if (before != name) RenameOnState(widget, before, name);
}

bool qvButtonField::IsOn(const Keys& widget) const {
  if (GetKind() == Kind::PushButton) return false;
  // An AS that is there but empty selects the picture without a name, so the widget is on although
  // GetOnState can't return such a name.
  if (widget.AS.IsEmpty() && widget.GetKeyState("AS") && HasNamelessState(widget)) return true;
  return GetOnState(widget) ==
         (widget.AS.IsEmpty() ? StateOf(GetKeys().GetValue()) : std::string(widget.AS.View()));
}

bool qvButtonField::IsWidgetChecked(int index) const {
  const std::vector<Keys*> widgets = GetKeys().GetWidgets();
  const auto place = static_cast<std::size_t>(index);
  return place < widgets.size() && IsOn(*widgets[place]);
}

std::vector<qvButtonField::Button> qvButtonField::GetButtons() const {
  const CVariantArray options = GetKeys().GetOptions();
  std::vector<Button> buttons;
  for (Keys* const widget : GetKeys().GetWidgets()) {
    // The list goes by position: with the states "0" and "1" and a list of "Red" and an empty
    // text, the widgets export "Red" and "1".
    const std::size_t index = buttons.size();
    const std::string state = GetOnState(*widget);
    const qvString listed = index < options.GetCount() ? options[index].PDFText() : qvString();
    buttons.push_back({widget, state, listed.IsEmpty() ? NameToText(state) : listed});
  }
  return buttons;
}

std::vector<qvString> qvButtonField::GetExportValues() const {
  std::vector<qvString> values;
  if (GetKind() == Kind::PushButton) return values;
  for (const Button& button : GetButtons())
    values.push_back(button.export_value);
  return values;
}

void qvButtonField::SetExportValues(const std::vector<qvString>& values) {
  std::vector<qvString> names = GetExportValues();
  for (std::size_t i = 0; i < std::min(names.size(), values.size()); ++i) {
    if (!IsOff(values[i].ToUTF8())) names[i] = values[i];
  }
  NameStates(names);
}

// From then on the widgets export the names of their states.
void qvButtonField::NameStates(const std::vector<qvString>& names) {
  const std::vector<Button> buttons = GetButtons();
  const std::string value = StateOf(GetKeys().GetValue());
  const std::string default_value = StateOf(GetKeys().GetDefaultValue());
  // Goes backwards so that the first widget has the last word on V and DV. If two widgets share
  // the state "Yes", are both on and become "A" and "B", V is first "B" and then "A". The
  // comparisons use the values read above, not what an earlier round wrote.
  for (std::size_t i = std::min(buttons.size(), names.size()); i-- > 0;) {
    const Button& button = buttons[i];
    const std::string name = names[i].ToUTF8();
    if (IsOff(name) || name == button.state) continue;
    qvUpdateAppearance(*this, *button.widget);
    // AS is compared too, because other buttons of a group may have the same state name without
    // being on.
    if (button.state == value && button.widget->AS == value) GetKeys().V = qvVariant::Name(name);
    if (button.state == default_value) GetKeys().DV = qvVariant::Name(name);
    RenameOnState(*button.widget, button.state, name);
  }
  GetKeys().Opt.RemoveAll();
}

// A list that goes by the order of the widgets wouldn't fit them any longer.
void qvButtonField::PrepareWidgetChange(std::size_t first_widget) {
  const CVariantArray options = GetKeys().GetOptions();
  if (options.IsEmpty()) return;
  std::vector<qvString> names;
  // The entry at first_widget belongs to this field's first widget: from "a", "b", "c" and 2,
  // widget 0 gets "c".
  for (std::size_t i = first_widget; i < options.GetCount(); ++i)
    names.push_back(options[i].PDFText());
  NameStates(names);
}

void qvButtonField::WidgetAdded(Keys& widget) {
  if (GetKind() == Kind::PushButton) return;
  const std::string state = GetOnState(widget);
  // A group that is copied button by button gets its value with the one that is on.
  const bool brings_value =
      GetKind() == Kind::RadioButton && widget.AS == state && StateOf(GetKeys().GetValue()).empty();
  if (brings_value) GetKeys().V = qvVariant::Name(state);
  bool is_on = state == StateOf(GetKeys().GetValue());
  // A copy of the button that is on, at the same place, shows the same; another one of a group
  // doesn't.
  const bool is_copy = widget.AS == state;
  // Such a group is to be on at one place only. With the value "A" and a widget already on with
  // "A", a new one that comes switched on with "A" stays on at the same rectangle and is switched
  // off anywhere else.
  if (is_on && GetKind() == Kind::RadioButton && !Has(PDFFieldFlag::RadiosInUnison)) {
    const auto is_other_on = [&](Keys* other) {
      return other != &widget && other->AS == state &&
             !(is_copy && other->GetRect() == widget.GetRect());
    };
    is_on = std::ranges::none_of(GetKeys().GetWidgets(), is_other_on);
  }
  widget.AS = is_on ? std::string_view(state) : off;
}

// ---- The value ----

qvString qvButtonField::ReadValue(const qvVariant& stored) const {
  const std::string state = StateOf(stored);
  if (IsOff(state)) return qvString::FromUTF8(state);
  const std::vector<Button> buttons = GetButtons();
  for (const Button& button : buttons) {
    if (button.state == state) return button.export_value;
  }
  return NameToText(state);
}

qvString qvButtonField::GetValue() const {
  if (GetKind() == Kind::PushButton) return {};
  const qvVariant stored = GetKeys().GetValue();
  if (!IsOff(StateOf(stored))) return ReadValue(stored);
  // Some programs only switch the widget.
  const auto find_on = [](const qvButtonField& field) {
    for (const Button& button : field.GetButtons()) {
      if (field.IsOn(*button.widget)) return std::optional(button.export_value);
    }
    return std::optional<qvString>();
  };
  // A stored "Off" answers for this field's own widgets, which are asked only when nothing is
  // stored. Namesakes are asked in both cases, since the widget that is on may be one of theirs.
  // The cast needs them to be button fields.
  std::optional<qvString> value = StateOf(stored).empty() ? find_on(*this) : std::nullopt;
  for (const qvRef<qvFieldEx>& other : value ? std::vector<qvRef<qvFieldEx>>() : GetNamesakes())
    if (!value) value = find_on(static_cast<const qvButtonField&>(*other));
  return value.value_or(qvString::FromUTF8(off));
}

void qvButtonField::SetDefaultValue(const qvString& value) {
  const std::vector<Button> buttons = GetButtons();
  const Button* const button = Find(buttons, value, nullptr);
  GetKeys().DV =
      value.IsEmpty() ? qvVariant() : qvVariant::Name(button ? button->state : value.ToUTF8());
}

qvVariant qvButtonField::GetExportValue() const {
  const std::string state = StateOf(GetKeys().GetValue());
  return qvVariant::Name(state.empty() ? GetValue().ToUTF8() : state);
}

// The clicked widget wins if the value fits it in either way, then the first with that export
// value, then the first with that state name. If the states "0" and "1" export "1" and "0", "1"
// means the first widget. The result points into buttons, which must outlive it.
const qvButtonField::Button* qvButtonField::Find(const std::vector<Button>& buttons,
                                                 const qvString& value, const Keys* clicked) {
  const Button* by_export = nullptr;
  const Button* by_state = nullptr;
  for (const Button& button : buttons) {
    const bool exports = button.export_value.IsEqual(value);
    const bool has_state = NameToText(button.state).IsEqual(value);
    if (button.widget == clicked && (exports || has_state)) return &button;
    if (exports && !by_export) by_export = &button;
    if (has_state && !by_state) by_state = &button;
  }
  return by_export ? by_export : by_state;
}

// An empty value becomes "Off" and a state name becomes its export value, the form in which
// GetValue answers. What no button of the group knows is refused.
bool qvButtonField::FitValue(qvString& value, const Keys* widget) const {
  if (GetKind() == Kind::PushButton) return value.IsEmpty();
  if (IsOff(value.ToUTF8())) {
    value = qvString::FromUTF8(off);
    return true;
  }
  const std::optional<Button> button = FindInGroup(value, widget);
  if (button) value = button->export_value;
  return button.has_value();
}

std::optional<qvButtonField::Button> qvButtonField::FindInGroup(const qvString& value,
                                                                const Keys* clicked) const {
  const std::vector<Button> own = GetButtons();
  if (const Button* const button = Find(own, value, clicked)) return *button;
  for (const qvRef<qvFieldEx>& other : GetNamesakes()) {
    const std::vector<Button> buttons = static_cast<const qvButtonField&>(*other).GetButtons();
    if (const Button* const button = Find(buttons, value, clicked)) return *button;
  }
  return std::nullopt;
}

const qvButtonField::Keys* qvButtonField::FindChosen(const qvString& value,
                                                     const Keys* clicked) const {
  const std::optional<Button> chosen =
      IsOff(value.ToUTF8()) ? std::nullopt : FindInGroup(value, clicked);
  return chosen ? chosen->widget : nullptr;
}

bool qvButtonField::HasValue(const qvString& value, const Keys* widget) const {
  if (!GetValue().IsEqual(value)) return false;
  const std::vector<Button> buttons = GetButtons();
  const auto is_on = [&](const Button& button) { return IsOn(*button.widget); };
  const Button* const wanted = Find(buttons, value, widget);
  if (wanted && wanted->widget == widget) return is_on(*wanted);
  // For a value that one of these widgets has, some widget must be on; for "Off" or a namesake's
  // value, none may be. A clicked widget was checked by itself above, as another with the same
  // export value may be on instead.
  return std::ranges::any_of(buttons, is_on) == (wanted != nullptr);
}

void qvButtonField::WriteValue(const qvString& value, const Keys* chosen) {
  const std::vector<Button> buttons = GetButtons();
  const bool is_alone = GetKind() == Kind::RadioButton && !Has(PDFFieldFlag::RadiosInUnison);
  for (const Button& button : buttons) {
    // Without pictures, the name of the state would go with the value.
    if (!qvHasAppearance(*this, *button.widget)) qvUpdateAppearance(*this, *button.widget);
    if (HasNamelessState(*button.widget)) RenameOnState(*button.widget, {}, button.state);
    const bool is_same = chosen && button.export_value.IsEqual(value);
    // What a doubled page has at the same place is the same button.
    const bool is_on = is_same && (!is_alone || button.widget->GetRect() == chosen->GetRect());
    button.widget->AS = is_on ? std::string_view(button.state) : off;
  }
  // Comes after the loop, which may have given the chosen widget a name for its state. That widget
  // may belong to a namesake, so V can name a state that no widget here has.
  GetKeys().V = qvVariant::Name(chosen ? GetOnState(*chosen) : std::string(off));
}

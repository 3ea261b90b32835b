// The attributes of fields and widgets. Both have nearly the same ones: a widget reads and changes
// those of its field, and a field those of its widgets (it reads the first, and changes all).
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <iterator>

#include "colorspace/spaces/color_values.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/fields/entry_checks.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/kinds/text_field.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/objects/pdf_object_rows.h"
#include "report/signing/signature_field.h"

namespace {

using Type = AttributeType;
using Part = qvWidgetLook::Part;
using Value = AttributeValue;
using Rows = std::span<const Attribute>;
using enum PDFFieldFlag;
// Options that rows combine. A row that can't be set has nothing to take back from a file, so
// read_only brings not_saved with it.
constexpr std::uint32_t not_saved = AttributeIsNotSaved;
constexpr std::uint32_t worked_out = AttributeHasNoDefault;
constexpr std::uint32_t read_only = AttributeIsReadOnly | AttributeIsNotSaved;

// ---- Ways to the values ----

qvFieldWidget* AsWidget(const qvObject& object) {
  // Null for a field, which is how the functions below tell the two apart. The const goes because
  // getters are handed a const object, while the methods of fields and widgets that they call
  // mostly aren't const.
  return dynamic_cast<qvFieldWidget*>(const_cast<qvObject*>(&object));
}

// The field behind either kind of object: a widget is asked for its field, anything else is taken
// to be the field itself.
template <class Field = qvFieldEx>
Field& FieldOf(const qvObject& object) {
  // The cast isn't checked. A row that names qvTextField, say, may stand only in the tables of
  // text fields and their widgets; in another table it would read an object of the wrong class.
  qvFieldWidget* const widget = AsWidget(object);
  return static_cast<Field&>(widget ? widget->GetField() : const_cast<qvObject&>(object));
}

// True while a field is copied whole. Most setters here then do nothing, and the getters of saved
// field rows give an empty value, so that a record applied in between can't overwrite what the
// copy brings.
bool IsBeingCopied(const qvObject& object) {
  const qvFieldWidget* const widget = AsWidget(object);
  return widget ? widget->IsBeingCopied() : FieldOf(object).IsBeingCopied();
}

// The dictionaries that a look row works on: for a widget its own one, for a field those of each
// field that GetShownFields names, in that order. The list is empty for a field that nothing
// shows. The pointers own nothing.
std::vector<qvPDFAcroFormField*> WidgetsOf(const qvObject& object) {
  if (const qvFieldWidget* const widget = AsWidget(object)) return {&widget->GetKeys()};
  std::vector<qvPDFAcroFormField*> widgets;
  for (const qvRef<qvFieldEx>& field : FieldOf(object).GetShownFields())
    std::ranges::copy(field->GetKeys().GetWidgets(), std::back_inserter(widgets));
  return widgets;
}

// What is there already isn't written again, so that no picture is made anew for nothing.
template <class Field, class Get, class Set>
constexpr AttributeAccess OfField(Get, Set) {
  // Get and Set arrive as types and are made anew at each call, so the lambdas given here must
  // capture nothing. That lets whole rows be constants, with plain functions for their access.
  return qvAccess<qvObject>(
      [](const qvObject& object) {
        return IsBeingCopied(object) ? Value() : Value(Get{}(FieldOf<Field>(object)));
      },
      [](qvObject& object, Value&& value) {
        // The reference keeps the field alive until Changed has run, even if Set makes others let
        // go of it.
        const qvRef<Field> field(&FieldOf<Field>(object));
        if (IsBeingCopied(object) || Value(Get{}(*field)) == value) return;
        Set{}(*field, std::move(value));
        field->Changed();
      });
}

// For rows without a setter. It makes no check for a copy in progress; the rows that use it carry
// not_saved, directly or through read_only.
template <class Field, class Get>
constexpr AttributeAccess OfField(Get) {
  return qvAccess<qvObject>(
      [](const qvObject& object) { return Value(Get{}(FieldOf<Field>(object))); });
}

template <class Get, class Set>
constexpr AttributeAccess OfLook(Get, Set) {
  return qvAccess<qvObject>(
      [](const qvObject& object) {
        // A field answers with the look of its first widget, even where its widgets differ.
        const std::vector<qvPDFAcroFormField*> widgets = WidgetsOf(object);
        // Without a widget the field's own dictionary is read, so the getter still has an answer.
        // The setter has no such way out: with no widgets it writes nothing.
        qvPDFAcroFormField& keys = widgets.empty() ? FieldOf(object).GetKeys() : *widgets[0];
        return Value(Get{}(qvWidgetLook(object.GetDocument(), keys)));
      },
      [](qvObject& object, Value&& value) {
        if (IsBeingCopied(object)) return;
        // Each widget is compared by itself, so a value that the first one has already still
        // reaches the others. The value is handed on without being moved, because the next widget
        // needs it too.
        for (qvPDFAcroFormField* const widget : WidgetsOf(object)) {
          qvWidgetLook look(object.GetDocument(), *widget);
          if (Value(Get{}(look)) == value) continue;
          const qvKeptHint hint(object.GetDocument(), *widget);
          Set{}(look, value);
        }
        // Called once behind the loop, so that a field with many widgets reports one change and
        // not one for each of them.
        FieldOf(object).Changed();
      });
}

template <PDFFieldFlag flag, bool when_set = true>
constexpr Attribute Flag(std::uint16_t id, std::u16string_view name, std::u16string_view help) {
  // With when_set false the row says the opposite of the flag. Editable is such a row for
  // ReadOnly: while the flag is off, Has gives false, false == false is true, and that is also the
  // default, !when_set.
  return {.Id = id,
          .Category = 'F',
          .Name = name,
          .Type = Type::Boolean,
          .Default = !when_set,
          .HelpString = help,
          .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return field.Has(flag) == when_set; },
                                       [](qvFieldEx& field, Value&& on) {
                                         // The same comparison the other way round: Editable set
                                         // to 0 gives false == false, so ReadOnly is switched on;
                                         // set to 1 it gives true == false, and the flag goes off.
                                         field.Set(flag, (on.ToInteger() != 0) == when_set);
                                       })};
}

template <qvFieldEx::Trigger trigger>
constexpr Attribute Action(std::uint16_t id, std::u16string_view name, std::u16string_view help) {
  // Unlike the rows of OfField this one hands out the field's reference itself, and whoever uses
  // the row changes it in place. The dictionary learns of that only when the field's WriteActions
  // runs.
  return {.Id = id,
          .Category = 'N',
          .Name = name,
          .Type = Type::Object,
          .Options = AttributeIsSharedByName,
          .HelpString = help,
          .Access = qvAccessReference<qvObject>([](qvObject& object, bool) -> qvSharedReference* {
            // Null tells the caller that there is no reference to read or change while the field
            // is being copied.
            return IsBeingCopied(object) ? nullptr : &FieldOf(object).GetActionReference(trigger);
          })};
}

// ---- Colours ----

// As scripts have them: 0 gray, 1 RGB, 2 with an opacity, 3 CMYK; then the components.
Value::Floats ToScript(qvWidgetLook::Color color) {
  // An empty colour means none. FromScript compares with this same array to get back to empty, so
  // the two must stay in step.
  if (color.empty()) return {2, 1, 1, 1, 1};
  // The number of components decides the number in front: {0.5} becomes {0, 0.5}, {1, 0, 0}
  // becomes {1, 1, 0, 0}, and four components get a 3. A 2 is written only for the empty colour
  // above.
  color.insert(color.begin(), color.size() == 1 ? 0 : color.size() == 3 ? 1 : 3);
  return color;
}

qvWidgetLook::Color FromScript(const Value& value) {
  const auto* const numbers = value.As<Value::Floats>();
  // Another type of value, an array too short to hold a component, and the array that stands for
  // no colour all give the empty colour.
  if (!numbers || numbers->size() < 2 || *numbers == ToScript({})) return {};
  // Behind a 2 the opacity is skipped as well: {2, 0.5, 1, 0, 0} gives {1, 0, 0}. Other leading
  // numbers aren't looked at, as the count of components says what the colour is: {3, 0, 0, 0, 1}
  // gives {0, 0, 0, 1}.
  return {numbers->begin() + ((*numbers)[0] == 2 ? 2 : 1), numbers->end()};
}

qvWidgetLook::Color FromRGB(const Value& value) {
  const auto rgb = static_cast<COLORREF>(value.ToInteger());
  // This test has to come before the mask below, which keeps 24 bits and could make an ordinary
  // colour of the value that means none.
  if (rgb == qvNoColor) return {};
  const CVariantArray color = qvCOLORREFToColor(rgb & 0xFFFFFF);
  return {color.GetFloat(0), color.GetFloat(1), color.GetFloat(2)};
}

template <Part part>
constexpr Attribute Color(std::uint16_t id, std::u16string_view name, std::u16string_view help) {
  // Not saved, because the row of ColorArray for the same part carries the colour with its own
  // components. Saved as RGB, a gray or CMYK colour would come back as three components.
  return {.Id = id,
          .Category = 'E',
          .Name = name,
          .Type = Type::Color,
          .Default = part == Part::Back ? -1 : 0,
          .Options = not_saved,
          .HelpString = help,
          .Access = OfLook(
              [](const qvWidgetLook& look) { return look.GetRGB(part); },
              [](qvWidgetLook& look, const Value& rgb) { look.SetColor(part, FromRGB(rgb)); })};
}

template <Part part>
constexpr Attribute ColorArray(std::uint16_t id, std::u16string_view name) {
  // The saved form of a colour, hidden from users, who see the row of Color instead. Both write
  // the same entry of the look, so a change through one shows in the other.
  return {.Id = id,
          .Name = name,
          .Type = Type::FloatArray,
          .Options = AttributeIsHidden | worked_out,
          .Access = OfLook(
              [](const qvWidgetLook& look) { return ToScript(look.GetColor(part)); },
              [](qvWidgetLook& look, const Value& all) { look.SetColor(part, FromScript(all)); })};
}

template <PDFAppearance when>
constexpr Attribute Caption(std::uint16_t id, std::u16string_view name, std::u16string_view help) {
  return {.Id = id,
          .Category = 'E',
          .Name = name,
          .Type = Type::String,
          .HelpString = help,
          .Access = OfLook([](const qvWidgetLook& look) { return look.GetCaption(when); },
                           [](qvWidgetLook& look, const Value& text) {
                             look.SetCaption(when, text.ToString());
                           })};
}

// ---- Rows of all kinds ----

// clang-format off
constexpr Attribute look_rows[] = {
    Color<Part::Back>(320, u"BackColor", u"Background color"),
    Color<Part::Border>(321, u"BorderColor", u"Border color"),
    Color<Part::Text>(15, u"TextColor", u"Text color"),
    ColorArray<Part::Back>(322, u"BackColorArray"),
    ColorArray<Part::Border>(323, u"BorderColorArray"),
    ColorArray<Part::Text>(324, u"TextColorArray"),
    {.Id = 325, .Category = 'B', .Name = u"BorderWidth", .Type = Type::Enum, .Default = 1, .HelpString = u"Border width", .Values = u"/0None/1Simple/2Double/3Triple/4Quadruple", .Access = OfLook([](const qvWidgetLook& look) {
              // Rounded up, so that a thin line of 0.5 reads as 1 and not as 0, which is no
              // border. The limit comes first, because a huge width from a file wouldn't fit the
              // integer. As OfLook compares what is read, setting 1 on a line of 0.5 leaves the
              // 0.5 alone.
              return static_cast<std::int32_t>(std::ceil(std::min(look.GetBorderWidth(), 1e4f)));
            },
            [](qvWidgetLook& look, const Value& width) { look.SetBorderWidth(width.ToFloat()); })},
    {.Id = 326, .Category = 'B', .Name = u"BorderStyle", .Type = Type::Enum, .HelpString = u"Border style", .Values = u"/0Solid/1Dashed/2Beveled/3Inset/4Underline", .Access = OfLook([](const qvWidgetLook& look) { return look.GetBorderStyle(); },
            [](qvWidgetLook& look, const Value& style) {
              look.SetBorderStyle(static_cast<qvWidgetLook::Style>(style.ToInteger()));
            })},
    {.Id = 16, .Category = 'E', .Name = u"TextFont", .Type = Type::Font, .Options = worked_out, .HelpString = u"Text font; size 0 is as large as fits", .Access = OfLook([](const qvWidgetLook& look) { return look.GetFontKey(); },
            [](qvWidgetLook& look, const Value& key) { look.SetFontKey(key.ToString()); })},
    {.Id = 327, .Category = 'E', .Name = u"HorzAlign", .Type = Type::Enum, .Default = 1, .HelpString = u"Horizontal alignment", .Values = u"/1Left/2Center/3Right", .Access = OfLook([](const qvWidgetLook& look) { return look.GetAlignment() + 1; },
            [](qvWidgetLook& look, const Value& side) {
              // The row counts from 1 and the look from 0, so 3 is stored as 2. What lies outside
              // ends up as left: 7 gives 0 directly, and 0 or less is raised to 1 and then gives
              // 0.
              look.SetAlignment(side.ToInteger() > 3 ? 0 : std::max(side.ToInteger(), 1) - 1);
            })},
    {.Id = 328, .Category = 'E', .Name = u"TextAngle", .Type = Type::Int32, .HelpString = u"Quarter turns, in tenths of a degree", .Access = OfLook([](const qvWidgetLook& look) { return look.GetRotation() * 10; },
            [](qvWidgetLook& look, const Value& angle) { look.SetRotation(angle.ToInteger() / 10); })},
};

// These rows stand in the tables of fields and of widgets alike, so their functions must reach the
// field through FieldOf and can't assume which of the two they were given.
constexpr Attribute common_rows[] = {
    {.Id = 301, .Category = 'F', .Name = u"JSType", .Type = Type::String, .Options = read_only | AttributeIsHidden, .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return qvString::FromUTF8(field.GetKindName()); })},
    Flag<ReadOnly, false>(302, u"Editable", u"Users can change the value"),
    Action<qvFieldEx::Trigger::Keystroke>(303, u"KeystrokeAction", u"Checks what is typed"),
    Action<qvFieldEx::Trigger::Format>(304, u"FormatAction", u"Says how the value is shown"),
    Action<qvFieldEx::Trigger::Validate>(305, u"ValidateAction", u"Checks a new value"),
    Action<qvFieldEx::Trigger::Calculate>(306, u"CalculateAction", u"Works the value out"),
    {.Id = 311, .Name = u"EntryChecks", .Type = Type::String, .Options = read_only | AttributeIsHidden, .HelpString = u"What these actions ask of an entry, in words", .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return qvString::FromUTF8(qvDescribeChecks(field)); })},
};

// They come last, because a record must have said before which values there can be.
constexpr Attribute value_rows[] = {
    {.Id = 307, .Category = 'F', .Name = u"DefaultValue", .Type = Type::String, .HelpString = u"Value after a reset", .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return field.GetDefaultValue(); },
                        [](qvFieldEx& field, Value&& text) { field.SetDefaultValue(text.ToString()); })},
    // The hook before the change sets it, because that can refuse.
    {.Id = FieldAttributeId::Value, .Category = 'F', .Name = u"Value", .Type = Type::String, .Options = not_saved | worked_out, .HelpString = u"Value of the field", .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return field.GetValue(); })},
    // The same as if it were typed, so that the keystroke script sees it too.
    {.Id = FieldAttributeId::EnteredValue, .Name = u"EnteredValue", .Type = Type::String, .Options = AttributeIsHidden | AttributeIsOutsideRecords | not_saved | worked_out, .Access = OfField<qvFieldEx>([](qvFieldEx& field) { return field.GetValue(); })},
    // For records: without scripts, and without passwords.
    {.Id = 308, .Name = u"StoredValue", .Type = Type::String, .Options = AttributeIsHidden | worked_out, .Access = OfField<qvFieldEx>(
         [](qvFieldEx& field) { return field.Has(Password) ? qvString() : field.GetValue(); },
         [](qvFieldEx& field, Value&& text) { field.StoreValue(text.ToString()); })},
};

// ---- Rows of one kind ----

constexpr Attribute text_rows[] = {
    Flag<Multiline, false>(340, u"Single line", u"The text is never broken into lines"),
    Flag<Password>(341, u"Password", u"The text is neither shown nor saved"),
    Flag<Comb>(342, u"comb", u"Each of MaxLen characters has a cell"),
    Flag<DoNotScroll>(343, u"TextClipping", u"No more can be typed than fits"),
    {.Id = 344, .Category = 'F', .Name = u"MaxLen", .Type = Type::Int32, .HelpString = u"Most characters; 0 for any number", .Access = OfField<qvTextField>([](qvTextField& field) { return field.GetMaxLength(); },
                          [](qvTextField& field, Value&& most) { field.SetMaxLength(most.ToInteger()); })},
};

// One entry for each item, empty ones included, so that a line in Items and the line of the same
// number in ExportValues speak of the same item.
std::vector<qvString> ListItems(const qvChoiceField& field, qvString qvChoiceField::Item::*member) {
  std::vector<qvString> list;
  for (const qvChoiceField::Item& item : field.GetItems())
    list.push_back(item.*member);
  return list;
}

// Items must stay ahead of ExportValues: its setter passes no export values to SetItems, so a
// record read in the other order would not keep those it had just set. SelectionType borrows the
// access of a flag row for Combo, where 0 is off and other numbers are on.
constexpr Attribute choice_rows[] = {
    {.Id = 350, .Category = 'F', .Name = u"SelectionType", .Type = Type::Enum, .HelpString = u"Kind of choice", .Values = u"/0ListBox/1ComboBox", .Access = Flag<Combo>(0, {}, {}).Access},
    Flag<Edit>(351, u"EditBox", u"Takes other texts than its items"),
    Flag<MultiSelect>(352, u"MultiSelect", u"Several items can be selected"),
    Flag<CommitOnSelChange>(353, u"CommitOnSelChange", u"A choice counts at once"),
    {.Id = 354, .Category = 'F', .Name = u"Items", .Type = Type::String, .HelpString = u"What can be chosen, one in each line", .Access = OfField<qvChoiceField>(
         [](qvChoiceField& field) { return qvJoinLines(ListItems(field, &qvChoiceField::Item::text)); },
         [](qvChoiceField& field, Value&& texts) { field.SetItems(qvSplitGivenLines(texts.ToString()), {}); })},
    {.Id = 355, .Category = 'F', .Name = u"ExportValues", .Type = Type::String, .HelpString = u"What the items export, one in each line", .Access = OfField<qvChoiceField>(
         [](qvChoiceField& field) {
           return qvJoinLines(ListItems(field, &qvChoiceField::Item::export_value));
         },
         [](qvChoiceField& field, Value&& values) {
           // SetItems takes both lists together, so the present texts are handed in again beside
           // the new export values.
           field.SetItems(ListItems(field, &qvChoiceField::Item::text), qvSplitGivenLines(values.ToString()));
         })},
    {.Id = 356, .Name = u"JSNumItems", .Type = Type::Int16, .Options = read_only | AttributeIsHidden, .Access = OfField<qvChoiceField>([](qvChoiceField& field) {
       // The row is a 16 bit number, so a list of 40000 items reports 32767 instead of wrapping
       // round to a negative count.
       return static_cast<std::int32_t>(std::min<std::size_t>(field.GetItems().size(), INT16_MAX));
     })},
    {.Id = 357, .Category = 'F', .Name = u"TopIndex", .Type = Type::Int32, .HelpString = u"First item that is shown", .Access = OfField<qvChoiceField>([](qvChoiceField& field) { return field.GetTopIndex(); },
                            [](qvChoiceField& field, Value&& index) { field.SetTopIndex(index.ToInteger()); })},
};

// A widget has only its own.
qvString GetExportValues(const qvObject& object) {
  if (IsBeingCopied(object)) return {};
  const auto& field = FieldOf<qvButtonField>(object);
  const std::vector<qvString> values = field.GetExportValues();
  const qvFieldWidget* const widget = AsWidget(object);
  if (!widget) return qvJoinLines(values);
  // A widget that isn't found has index -1, which becomes the greatest size here. It then fails
  // the comparison below, as does a widget beyond the end of a short list, and both give an empty
  // text.
  const auto index = static_cast<std::size_t>(field.FindWidgetIndex(*widget));
  return index < values.size() ? values[index] : qvString();
}

void SetExportValues(qvObject& object, const qvString& text) {
  // For a widget this compares with its own value alone, for a field with the joined list. This
  // row doesn't go through OfField, so it makes that function's checks itself.
  if (IsBeingCopied(object) || GetExportValues(object).IsEqual(text)) return;
  auto& field = FieldOf<qvButtonField>(object);
  std::vector<qvString> values = qvSplitGivenLines(text);
  if (const qvFieldWidget* const widget = AsWidget(object)) {
    const int index = field.FindWidgetIndex(*widget);
    if (index < 0) return;
    // The text of one widget is a single value, so the split list is dropped and line breaks stay
    // inside. The value is put at the widget's own place behind empty ones: for index 2 and "C"
    // the field is given {"", "", "C"}.
    values.assign(static_cast<std::size_t>(index), {});
    values.push_back(text);
  }
  field.SetExportValues(values);
  field.Changed();
}

// Id 355 is used in choice_rows as well. That works because no kind has both lists, and an id has
// to be unique only within one table.
constexpr Attribute button_rows[] = {
    {.Id = 360, .Category = 'F', .Name = u"ButtonType", .Type = Type::Enum, .HelpString = u"Kind of button", .Values = u"/0Checkbox/1PushButton/2RadioButton", .Access = OfField<qvButtonField>([](qvButtonField& field) { return field.GetKind(); },
                            [](qvButtonField& field, Value&& kind) {
                              // The row's check for 0 to 2 is what makes this cast give one of the
                              // named kinds; a new kind needs a wider check and another entry in
                              // the row's list of values.
                              field.SetKind(static_cast<qvButtonField::Kind>(kind.ToInteger()));
                            }),
     .Check = qvIsWithin<0, 2>},
    Flag<RadiosInUnison>(361, u"RadiosInUnison", u"Radio buttons of one value go on together"),
    {.Id = 355, .Category = 'F', .Name = u"ExportValues", .Type = Type::String, .Options = worked_out, .HelpString = u"The value when it is on, one for each widget", .Access = qvAccess<qvObject>([](const qvObject& object) { return GetExportValues(object); },
                        [](qvObject& object, Value&& text) { SetExportValues(object, text.ToString()); })},
};

// Kept apart from button_rows because captions belong to each widget: they go with the look, which
// the table of a field marks as not saved and that of a widget leaves as it is.
constexpr Attribute caption_rows[] = {
    Caption<PDFAppearance::Normal>(362, u"Caption",
        u"Text of a push button; else the sign: 4 check, l circle, 8 cross, u diamond, n square, H star"),
    Caption<PDFAppearance::Down>(363, u"TextDown", u"Text while it is pressed"),
    Caption<PDFAppearance::Rollover>(364, u"TextOver", u"Text under the mouse"),
};

template <auto member>
constexpr Attribute Requested(std::uint16_t id, std::u16string_view name, Type type, std::u16string_view help, AttributeDefault usual = {}) {
  return {.Id = id, .Category = 'F', .Name = name, .Type = type, .Default = usual, .Options = worked_out, .HelpString = help, .Access = OfField<qvSignatureField>([](qvSignatureField& field) { return field.GetRequest().*member; },
                                    [](qvSignatureField& field, Value&& value) {
                                      // A request is read and set as a whole. So a copy is taken,
                                      // one member of it changed and the copy given back, which
                                      // leaves the other members as they were.
                                      qvSignatureRequest request = field.GetRequest();
                                      // Decided while compiling, from the type of the member:
                                      // texts take the value as a string, the remaining ones as a
                                      // number. A member of a third type would need a branch of
                                      // its own.
                                      if constexpr (std::is_same_v<decltype(member), qvString qvSignatureRequest::*>)
                                        request.*member = value.ToString();
                                      else
                                        request.*member = value.ToInteger();
                                      field.SetRequest(std::move(request));
                                    })};
}

// No file and no clipboard can have a document signed, or have a file of the user's shown.
template <auto member>
constexpr Attribute RequestedHere(std::uint16_t id, std::u16string_view name, Type type, std::u16string_view help) {
  Attribute row = Requested<member>(id, name, type, help);
  // Added to the options that the row has already. not_saved alone would keep it from files, but
  // not from the other records.
  row.Options |= not_saved | AttributeIsOutsideRecords;
  return row;
}

// RefusesChangeOf looks through this list too, so a row that is added here can no longer be
// changed once the field is signed.
constexpr Attribute signature_rows[] = {
    RequestedHere<&qvSignatureRequest::signer>(370, u"SignerName", Type::String, u"Who signs; no file keeps it"),
    Requested<&qvSignatureRequest::reason>(371, u"Reason", Type::String, u"Why it is signed"),
    Requested<&qvSignatureRequest::location>(372, u"Location", Type::String, u"Where it is signed"),
    Requested<&qvSignatureRequest::handler>(373, u"SignatureHandler", Type::String, u"What readers check it with", u"Adobe.PPKMS"),
    Requested<&qvSignatureRequest::filter>(374, u"SignatureFilter", Type::String, u"The form of its message", u"adbe.pkcs7.sha1"),
    RequestedHere<&qvSignatureRequest::store>(375, u"StoreName", Type::String, u"Where the certificate is kept; no file keeps it"),
    Requested<&qvSignatureRequest::flags>(376, u"Flags", Type::Int32, u"Shows 1 signer, 2 reason, 4 location, 8 date, 16 picture; 256 CAdES, 512 with validation data", 255),
    Requested<&qvSignatureRequest::date_format>(377, u"DateFormat", Type::String, u"Of the date that it shows: %Y-%m-%d"),
    RequestedHere<&qvSignatureRequest::picture_file>(378, u"FileName", Type::File, u"The picture that it shows; no file keeps it"),
    {.Id = 379, .Category = 'F', .Name = u"SignatureResult", .Type = Type::Int32, .Options = read_only, .HelpString = u"0 not signed, 1 unchanged, 2 can't be verified, 4 modified, 8 of another kind", .Access = OfField<qvSignatureField>([](qvSignatureField& field) { return static_cast<std::int32_t>(field.VerifySignature()); })},
};
// clang-format on

// ---- Rows of widgets ----

qvMatrix ToPage(const qvPDFObject& widget) {
  // Leads from the user space of the file to the page as the report measures it. A widget without
  // a document gets the identity, so its coordinates pass unchanged.
  return widget.GetDocument() ? widget.GetDocument()->GetPageMatrix(widget.GetPage()) : qvMatrix();
}

// Left, top, right and bottom in the points of the page's user space, where the top is the greater.
constexpr Attribute script_rect{
    .Id = 330,
    .Name = u"JSRect",
    .Type = Type::FloatArray,
    .Options = not_saved | AttributeIsHidden | worked_out,
    .Access = qvAccess<qvPDFObject>(
        [](const qvPDFObject& widget) {
          // A page matrix that can't be inverted counts as the identity, so that scripts still get
          // four numbers.
          const qvMatrix to_file = ToPage(widget).Inverse().value_or(qvMatrix());
          const qvRectF rect = to_file.BoundsOf(widget.GetBoundRect());
          // In the rectangle the bottom has the greater y, and scripts expect the greater one
          // second. So edges at y 100 and 120 are given as left, 120, right, 100.
          return Value::Floats{rect.left, rect.bottom, rect.right, rect.top};
        },
        [](qvPDFObject& widget, Value&& value) {
          const auto edges = value.Take<Value::Floats>();
          // An array of another length, or a value that isn't an array of numbers, leaves the
          // widget where it is.
          if (edges.size() != 4) return;
          widget.SetBoundRect(ToPage(widget).BoundsOf({edges[0], edges[1], edges[2], edges[3]}));
        })};

// The hook before a change sets both names.
constexpr Attribute widget_rows[] = {
    {.Id = AttributeId::Name,
     .Category = 'A',
     .Name = u"Name",
     .Type = Type::String,
     .Options = not_saved,
     .HelpString = u"Object reference",
     .Access = qvAccess<qvObject>([](const qvObject& widget) { return widget.GetName(); })},
    {.Id = FieldAttributeId::FieldName,
     .Category = 'F',
     .Name = u"FieldName",
     .Type = Type::String,
     .HelpString = u"Full name of its field; radio buttons that share it are a group",
     .Access = qvAccess<qvFieldWidget>(
         [](const qvFieldWidget& widget) { return widget.GetField().GetName(); },
         [](qvFieldWidget& widget, Value&& name) {
           // A new name can take the widget to another field. In the middle of a copy that would
           // part it from the field that is just being filled.
           if (!widget.IsBeingCopied()) widget.SetFieldName(name.ToString());
         })},
    qvPDFObjectRows::Visible,
    script_rect,
};

// ---- Rows of fields ----

// What only the objects of its widgets know. The field has recorded them all for one undo.
constexpr AttributeAccess of_widgets{
    [](const qvObject& object, const Attribute& row) {
      // Stays the answer when the field has no widget to ask, or when its first one can't be read.
      Value value = qvDefaultValue(row);
      const std::vector<qvRef<qvFieldEx>> fields = FieldOf(object).GetShownFields();
      if (qvFieldWidget* const first = fields.empty() ? nullptr : fields[0]->GetWidget(0))
        first->GetAttribute(row.Id, value);
      return value;
    },
    [](qvObject& object, const Attribute& row, Value&& value) {
      qvFieldEx& field = FieldOf(object);
      // Without the pause each widget would record its own change, on top of the one that the
      // field has made for them together.
      const qvUndoManager::Pause pause(field.GetDocument() ? field.GetDocument()->GetUndoManager()
                                                           : nullptr);
      // The list is a copy that holds its widgets, so a row that makes the field's own list change
      // can't upset the loop.
      for (const qvRef<qvFieldWidget>& widget : field.GetWidgets())
        widget->SetAttribute(row.Id, value);
    }};

// Keeps the id, name and type of a widget's row, but sends reading and writing to the widgets by
// that id. The options keep the row out of records, since each widget stores such things itself.
constexpr Attribute OfWidgets(Attribute row) {
  row.Options |= AttributeIsOutsideRecords | not_saved | worked_out;
  row.Access = of_widgets;
  return row;
}

constexpr Attribute field_rows[] = {
    {.Id = AttributeId::Name,
     .Category = 'A',
     .Name = u"Name",
     .Type = Type::String,
     .HelpString = u"Full name",
     .Access =
         OfField<qvFieldEx>([](qvFieldEx& field) { return field.GetName(); },
                            [](qvFieldEx& field, Value&& name) { field.Rename(name.ToString()); })},
    [] {
      // The row is altered while compiling, hence the function that is called on the spot. Its
      // getter gives the same type for fields of every kind, whatever the object says of itself.
      Attribute row = qvPDFObjectRows::ObjectTypeOf(qvObjectTypeInternalField);
      row.Access = qvAccess<qvObject>([](const qvObject&) { return qvObjectTypeInternalField; });
      return row;
    }(),
    OfWidgets(qvPDFObjectRows::Left),
    OfWidgets(qvPDFObjectRows::Top),
    OfWidgets(qvPDFObjectRows::Right),
    OfWidgets(qvPDFObjectRows::Bottom),
    OfWidgets(qvPDFObjectRows::Page),
    OfWidgets(qvPDFObjectRows::Hidden),
    OfWidgets(qvPDFObjectRows::Visible),
    OfWidgets(qvPDFObjectRows::Annotation),
    OfWidgets(script_rect),
};

// ---- Tables ----

// What a kind has beside the rows of all. Records of fields don't hold the look.
struct Kind {
  // These are views, not copies: the lists they name must live as long as the program, as the
  // constants above do.
  Rows of_field = {};
  Rows of_look = {};
  // Set for a kind that names no others, which goes for each of those below. Even a field that
  // only holds others has these rows.
  Rows of_value = value_rows;
};
constexpr Kind text_kind{text_rows};
constexpr Kind choice_kind{choice_rows};
constexpr Kind button_kind{button_rows, caption_rows};
constexpr Kind signature_kind{signature_rows};
constexpr Kind plain_kind;

// Works on copies of the rows, so the options given here count for one table only. That is how a
// look row is saved with a widget and not with its field.
void Append(std::vector<Attribute>& all, std::initializer_list<Rows> parts,
            std::uint32_t options = 0) {
  for (const Rows rows : parts) {
    for (Attribute row : rows) {
      row.Options |= options;
      all.push_back(row);
    }
  }
}

template <const Kind& kind>
const AttributeTable& FieldTable() {
  // Built when the first field of the kind asks, and shared by the rest. The rows are declared
  // ahead of the table made from them, so they are also destroyed after it.
  static const std::vector<Attribute> rows = [] {
    std::vector<Attribute> all;
    Append(all, {field_rows, common_rows, kind.of_field, kind.of_value});
    // The look stands behind the values without harm to their order, because not_saved keeps it
    // out of what is stored.
    Append(all, {look_rows, kind.of_look}, not_saved | worked_out);
    return all;
  }();
  static const AttributeTable table(rows);
  return table;
}

template <const Kind& kind>
const AttributeTable& WidgetTable(const qvAnnotation& widget) {
  // The first widget of a kind builds the table for those that follow, so nothing that differs
  // between two widgets of one class may go into it.
  static const std::vector<Attribute> rows = [&] {
    // Rows of plain annotations that widgets leave out. Name and TextFont would otherwise be there
    // twice, as widget_rows and look_rows have their own.
    constexpr std::u16string_view replaced[] = {u"Name",           u"TextFont",  u"State",
                                                u"AnnotationType", u"NForms",    u"RForms",
                                                u"DForms",         u"QuadPoints"};
    std::vector<Attribute> all;
    Append(all, {widget_rows});
    // The class is named so that the call isn't virtual. A virtual one would come back to this
    // function while its rows are still being built.
    for (const Attribute& row : widget.qvAnnotation::GetAttributeTable().Rows()) {
      if (std::ranges::count(replaced, row.Name)) continue;
      // The row of the base would tell the type of a plain annotation, so it is made again with
      // the type of this widget.
      const bool is_type = row.Id == AttributeId::ObjectType;
      all.push_back(is_type ? qvPDFObjectRows::ObjectTypeOf(widget.GetType()) : row);
    }
    // The order matters when a record is read: actions, flags and items are in place before the
    // value that depends on them. A text for a list, for instance, needs the items to be there.
    Append(all, {look_rows, kind.of_look, common_rows, kind.of_field, kind.of_value});
    return all;
  }();
  static const AttributeTable table(rows);
  return table;
}

}  // namespace

bool qvFieldEx::BelongsToWidgets(const Attribute& row) {
  // OfWidgets gives its rows this one getter, so comparing the function is enough, and a new row
  // made that way is recognized without a list to keep up.
  return row.Access.get == of_widgets.get;
}

// What a field that only holds others can say for all of them: not where they stand.
bool qvFieldEx::IsLook(const Attribute& row) {
  return row.Id == qvPDFObjectRows::Hidden.Id || row.Id == qvPDFObjectRows::Visible.Id ||
         IsDrawn(row);
}

bool qvFieldEx::IsDrawn(const Attribute& row) {
  // Compared by id, because the tables hold copies of the rows and an address would tell nothing.
  return std::ranges::count(look_rows, row.Id, &Attribute::Id) != 0;
}

// Each of these functions names the kind that fits its class. A wrong one would compile, and then
// the casts in FieldOf would treat the field as something that it isn't.
const AttributeTable& qvFieldEx::GetAttributeTable() const {
  return FieldTable<plain_kind>();
}
const AttributeTable& qvTextField::GetAttributeTable() const {
  return FieldTable<text_kind>();
}
const AttributeTable& qvChoiceField::GetAttributeTable() const {
  return FieldTable<choice_kind>();
}
const AttributeTable& qvButtonField::GetAttributeTable() const {
  return FieldTable<button_kind>();
}
const AttributeTable& qvSignatureField::GetAttributeTable() const {
  return FieldTable<signature_kind>();
}
// The widget is passed along only for the first call, which builds the table; later calls don't
// look at it.
const AttributeTable& qvTextFieldWidget::GetAttributeTable() const {
  return WidgetTable<text_kind>(*this);
}
const AttributeTable& qvChoiceFieldWidget::GetAttributeTable() const {
  return WidgetTable<choice_kind>(*this);
}
const AttributeTable& qvButtonFieldWidget::GetAttributeTable() const {
  return WidgetTable<button_kind>(*this);
}
const AttributeTable& qvSignatureFieldWidget::GetAttributeTable() const {
  return WidgetTable<signature_kind>(*this);
}

bool qvSignatureField::RefusesChangeOf(const Attribute& attribute) {
  // The search comes first, so a row from elsewhere, such as a colour, is let through without
  // asking whether the field is signed.
  return std::ranges::count(signature_rows, attribute.Id, &Attribute::Id) != 0 && IsSigned();
}

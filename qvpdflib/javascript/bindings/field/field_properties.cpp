// The properties of a Field object. Most are one attribute of the field under another name.
#include <algorithm>
#include <cmath>

#include "core/text/font_names.h"
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/field/color_arrays.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/form_functions/field_amounts.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "javascript/engine/values/numbers.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/widgets/widget.h"

namespace {

using FieldRow = JSPropertyRow<JSPdfField>;

// The name of an attribute as the argument of a template.
template <std::size_t size>
struct AttributeName {
  // Copies the literal with its closing zero. The characters have to be in the object itself, as a
  // template argument can't point to a string literal.
  constexpr AttributeName(const char16_t (&name)[size]) { std::ranges::copy(name, text); }
  // Leaves out the closing zero: u"comb" has size 5 and gives a view of 4 characters. With the
  // zero no attribute name would match.
  constexpr operator std::u16string_view() const { return {text, size - 1}; }
  char16_t text[size];
};

// For attributes that a field may lack: a missing one throws InvalidGet, so callers can convert
// the result without checking it. GetText doesn't go this way and converts whatever was read.
AttributeValue ReadOfField(JSPdfField& field, std::u16string_view attribute, JSLocalRoots& roots) {
  AttributeValue value = JSReadAttribute(*field.Need(roots), attribute);
  if (value.IsEmpty()) JSThrowPdfError(JSPdfErrorKind::InvalidGet, roots);
  return value;
}

[[noreturn]] void RefuseValue(JSLocalRoots& roots) {
  JSThrowPdfError(JSPdfErrorKind::InvalidSet, roots);
}

// ---- Plain attributes ----

template <AttributeName attribute>
JSValue GetText(JSPdfField& field, JSLocalRoots& roots) {
  return JSStringFromQvString(JSReadAttribute(*field.Need(roots), attribute).ToString(), roots);
}

template <AttributeName attribute>
void PutText(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  // The result of Write is not looked at, so a refused text is dropped without an error. PutNumber
  // does the same; PutFlag throws.
  field.Write(attribute, JSKeptText(value, roots), roots);
}

template <AttributeName attribute>
JSValue GetNumber(JSPdfField& field, JSLocalRoots& roots) {
  return ReadOfField(field, attribute, roots).ToInteger();
}

template <AttributeName attribute>
void PutNumber(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  field.Write(attribute, JSToInt(value, roots), roots);
}

template <AttributeName attribute, bool when_set = true>
JSValue GetFlag(JSPdfField& field, JSLocalRoots& roots) {
  // Any number but 0 counts as set. With when_set false the meaning is turned round: "readonly"
  // reads "Editable", so 0 there gives true.
  return (ReadOfField(field, attribute, roots).ToInteger() != 0) == when_set;
}

template <AttributeName attribute, bool when_set = true>
void PutFlag(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  // The same turn as in GetFlag: readonly = true compares true with false and writes false to
  // "Editable".
  if (!field.Write(attribute, value.ToBoolean() == when_set, roots)) RefuseValue(roots);
}

// Takes nothing but true and false, or these words.
template <AttributeName attribute>
void PutStrictFlag(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  const std::string_view word = JSToText(value, roots);
  // Stricter than PutFlag: 1 becomes the text "1" and is refused, though it would pass as true
  // there.
  if (word != "true" && word != "false") RefuseValue(roots);
  field.Write(attribute, word == "true", roots);
}

// Builds a whole row for one colour attribute. Two names may share an attribute, as "bgColor" and
// "fillColor" do, and then always read alike.
template <AttributeName attribute>
constexpr FieldRow ColorRow(std::string_view name) {
  return {name,
          [](JSPdfField& field, JSLocalRoots& roots) -> JSValue {
            const auto numbers =
                ReadOfField(field, attribute, roots).template Take<std::vector<float>>();
            return JSColorToArray(JSColorFromAttribute(numbers), roots);
          },
          [](JSPdfField& field, JSValue value, JSLocalRoots& roots) {
            const std::optional<JSColorValue> color = JSArrayToColor(value, roots);
            // Checked before Write, so a malformed array leaves the old colour.
            if (!color) RefuseValue(roots);
            field.Write(attribute, JSColorToAttribute(*color), roots);
          }};
}

// ---- The value ----

// Numbers have 15 digits or a few more. What has more of them before its point is an account or a
// card, and not to be rounded.
bool IsTooLongForNumber(std::string_view text, double number) {
  constexpr std::size_t certain_digits = 15;
  // Signs, zeros and spaces in front don't count as digits. For a text of nothing else the search
  // finds no position, and the minimum keeps the prefix within the text.
  text.remove_prefix(std::min(text.find_first_not_of("+-0 "), text.size()));
  const std::string_view whole = text.substr(0, text.find_first_not_of("0123456789"));
  // Length alone doesn't decide, the number must also fail to give the text back.
  // "1234567890123456" survives and is a number; "12345678901234567" would come back ending in 8
  // and stays text.
  return whole.size() > certain_digits &&
         std::string_view(JSNumberToText(std::abs(number))) != text;
}

// An amount in the field's own format counts too, as "2000,50".
double ReadFieldNumber(qvFieldEx& field, const std::string& text, JSLocalRoots& roots) {
  const double number = JSNumberFromText(text);
  // A plain number is done here. So is a text without any digit, which can't be an amount, and the
  // decimal mark need not be looked for.
  if (!std::isnan(number) || text.find_first_of("0123456789") == text.npos) return number;
  const std::optional<char> decimal = AFFindDecimalMark(field, roots);
  const auto amount = decimal ? AFReadAmount(text, *decimal) : std::nullopt;
  // "2000,50" is no plain number, but with a comma as the field's mark it gives 2000.5. Without a
  // mark or a readable amount the result stays NaN.
  return amount ? amount->ToNumber() : number;
}

JSValue GetValue(JSPdfField& object, JSLocalRoots& roots) {
  const qvRef<qvFieldEx> field = object.Need(roots);
  const qvString value = JSExportedText(*field);
  // Only a list box with several lines in its value gives an array; with one item selected it goes
  // on like the other fields.
  if (field->GetKindName() == "listbox" && value.FindA("\r\n") >= 0)
    return JSArrayOfTexts(qvSplitLines(value), roots);
  const std::string text = value.ToUTF8();
  const double number = ReadFieldNumber(*field, text, roots);
  if (std::isnan(number) || IsTooLongForNumber(text, number)) return roots.NewString(text);
  // A zero that came from a text without digits, such as an empty one, is no amount. It is
  // answered as "" so that scripts can tell an empty field from one holding 0.
  return number == 0 && text.find_first_of("0123456789") == text.npos ? roots.NewString("")
                                                                      : JSValue(number);
}

// The several items of a list come and go as an array.
void PutValue(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  JSArray* const items = JSCast<JSArray>(value);
  // For other kinds of field an array gets no special care and is converted to text as a whole.
  const bool is_list = items && field.Need(roots)->GetKindName() == "listbox";
  qvString text = value.IsNull() ? qvString()
                  : is_list      ? qvJoinLines(JSToTexts(*items, roots))
                                 : JSKeptText(value, roots);
  // Scripts give the export value, so for a choice the text is first translated by the field. The
  // field is asked for after the conversions above, which may have deleted it.
  if (const auto* const choice = dynamic_cast<qvChoiceField*>(field.Need(roots).get()))
    text = choice->ReadExportedText(text);
  // Setting the value that is there already writes nothing.
  if (field.Need(roots)->WouldChange(text)) field.Need(roots)->SetAttribute(u"Value", text);
}

JSValue GetValueText(JSPdfField& field, JSLocalRoots& roots) {
  // Never turned into a number: "007" stays as it is here, while "value" gives 7.
  return JSStringFromQvString(JSExportedText(*field.Need(roots)), roots);
}

JSValue GetExportValues(JSPdfField& field, JSLocalRoots& roots) {
  const qvString values = ReadOfField(field, u"ExportValues", roots).ToString();
  // Three outcomes: a missing attribute throws InvalidGet, an empty one gives an empty text, and
  // anything else gives an array, even for one value.
  if (values.IsEmpty()) return roots.NewString("");
  return JSArrayOfTexts(qvSplitLines(values), roots);
}

std::vector<qvString> NeedTexts(JSValue value, JSLocalRoots& roots) {
  JSArray* const array = JSCast<JSArray>(value);
  if (!array) RefuseValue(roots);
  return JSToTexts(*array, roots);
}

void PutExportValues(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  // The values are kept as one text with a line for each, which GetExportValues splits again.
  field.Write(u"ExportValues", qvJoinLines(NeedTexts(value, roots)), roots);
}

JSValue GetCalculationIndex(JSPdfField& object, JSLocalRoots& roots) {
  const qvRef<qvFieldEx> field = object.Need(roots);
  // The place belongs to the form, which knows the field by its name.
  return field->GetDocument()->GetForm().GetCalculationPlace(field->GetName());
}

void PutCalculationIndex(JSPdfField& object, JSValue value, JSLocalRoots& roots) {
  const int index = JSToInt(value, roots);
  // Compared after the conversion, with the field asked for anew. Writing the present place back
  // leaves the form's order untouched.
  if (GetCalculationIndex(object, roots).AsNumber() == index) return;
  const qvRef<qvFieldEx> field = object.Need(roots);
  field->GetDocument()->GetForm().SetCalculationPlace(field->GetName(), index);
}

// ---- Choices and buttons ----

// One is itself, any other number of them an array.
JSValue OneOrArray(const std::vector<int>& numbers, JSLocalRoots& roots) {
  // A list of 3 alone gives 3, a list of 1 and 3 gives [1, 3], and an empty one gives [].
  if (numbers.size() == 1) return numbers[0];
  return roots.Make<JSArray>(std::vector<JSValue>(numbers.begin(), numbers.end()));
}

JSValue GetSelectedIndices(JSPdfField& field, JSLocalRoots& roots) {
  const qvRef<qvChoiceField> choice = field.NeedChoice(roots);
  const std::vector<int> indices = choice->GetSelectedIndices();
  if (!indices.empty()) return OneOrArray(indices, roots);
  // With an edit box the value may be typed and match no item, so -1 is a proper answer. Without
  // one, the error object is returned and not thrown.
  if (choice->HasEditBox()) return -1;
  return JSCreateNativeError(JSErrorKind::TypeError,
                             "Should not be here. Should prevent multipleSelection listBox to "
                             "unselect the last selected item as in acrobat",
                             roots);
}

void PutSelectedIndices(JSPdfField& object, JSValue value, JSLocalRoots& roots) {
  std::vector<int> indices;
  // The indices take the way over text, so "2" is as good as 2. All are converted before the field
  // is looked at.
  for (const qvString& text : NeedTexts(value, roots)) {
    const std::optional<std::int32_t> index = JSReadLeadingInt(text.ToUTF8());
    if (!index) RefuseValue(roots);
    indices.push_back(*index);
  }
  const qvRef<qvChoiceField> choice(dynamic_cast<qvChoiceField*>(object.Need(roots).get()));
  // Fields of another kind and empty arrays are passed over in silence, while reading the property
  // from another kind throws GeneralError.
  if (!choice || indices.empty()) return;
  const std::size_t count = choice->GetItems().size();
  for (const int index : indices) {
    // The cast makes negative indices huge, so they are refused too.
    if (static_cast<std::size_t>(index) >= count) RefuseValue(roots);
  }
  // Cut only after all were checked: [0, 99] is refused for a list of five items even if just the
  // first would be used. The list isn't empty here, so there is a first element to keep.
  if (!choice->Has(PDFFieldFlag::MultiSelect)) indices.erase(indices.begin() + 1, indices.end());
  if (indices == choice->GetSelectedIndices()) return;
  choice->SetSelectedIndices(indices);
}

JSValue GetCommitsAtOnce(JSPdfField& field, JSLocalRoots& roots) {
  return field.NeedChoice(roots)->Has(PDFFieldFlag::CommitOnSelChange);
}

void NeedRadioButtons(JSPdfField& field, JSLocalRoots& roots) {
  // NeedSwitch lets check boxes through as well, hence the second look at the kind.
  if (field.NeedSwitch(roots)->GetKind() != qvButtonField::Kind::RadioButton)
    JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
}

JSValue GetUnison(JSPdfField& field, JSLocalRoots& roots) {
  // Asked first so that other kinds give GeneralError, and not whatever reading the attribute
  // would lead to.
  NeedRadioButtons(field, roots);
  return GetFlag<u"RadiosInUnison">(field, roots);
}

void PutUnison(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  NeedRadioButtons(field, roots);
  PutFlag<u"RadiosInUnison">(field, value, roots);
}

// ---- Where it is shown ----

JSValue GetHidden(JSPdfField& field, JSLocalRoots& roots) {
  constexpr std::int32_t states_of_readers = 0x19;
  // One of the bits 0x01, 0x08 and 0x10 is enough to count as hidden; a value of 2 or 4 has none
  // of them and reads as shown.
  return (ReadOfField(field, u"Hidden", roots).ToInteger() & states_of_readers) != 0;
}

// There are several numbers for being hidden.
void PutHidden(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  const bool hides = value.ToBoolean();
  for (const qvRef<qvFieldEx>& shown : field.Need(roots)->GetShownFields()) {
    for (const qvRef<qvFieldWidget>& widget : shown->GetWidgets()) {
      // Only widgets in the wrong state are written. One that is hidden already keeps its
      // particular number, which a plain write of true would replace.
      if (widget->IsHidden() != hides) widget->SetAttribute(u"Hidden", hides);
    }
  }
}

JSValue GetDisplay(JSPdfField& field, JSLocalRoots& roots) {
  const bool is_hidden = GetHidden(field, roots).AsBoolean();
  const bool is_printed = GetFlag<u"Visible">(field, roots).AsBoolean();
  const auto fits = [&](const JSDisplayState& state) {
    return state.is_hidden == is_hidden && state.is_printed == is_printed;
  };
  // The answer is the place in the table: hidden and not printed gives 1. The four rows hold each
  // combination of the two flags once, so the search can't miss, and reordering them would change
  // the numbers scripts see.
  return std::ranges::find_if(js_display_states, fits) - js_display_states;
}

void PutDisplay(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  const std::string_view wanted = JSToText(value, roots);
  for (const JSDisplayState& state : js_display_states) {
    // Both spellings are taken, the name and its number as text, so "noPrint" and 2 do the same.
    if (wanted != state.name && wanted != std::to_string(&state - js_display_states)) continue;
    PutHidden(field, state.is_hidden, roots);
    field.Write(u"Visible", state.is_printed, roots);
    return;
  }
  // Reached only when no row fitted, with nothing written yet.
  RefuseValue(roots);
}

JSValue GetPages(JSPdfField& field, JSLocalRoots& roots) {
  std::vector<int> pages;
  // One entry for each widget, so a page with two of them appears twice. A field with a single
  // widget gives a plain number through OneOrArray.
  for (const qvRef<qvFieldWidget>& widget : field.Need(roots)->GetWidgets())
    pages.push_back(widget->GetPage());
  return OneOrArray(pages, roots);
}

JSValue GetRectangle(JSPdfField& field, JSLocalRoots& roots) {
  const auto edges = JSReadAttribute(*field.Need(roots), u"JSRect").Take<std::vector<float>>();
  // A field without a full rectangle is answered with null, where other properties would throw
  // InvalidGet.
  if (edges.size() != 4) return JSValue::Null();
  return roots.Make<JSArray>(std::vector<JSValue>(edges.begin(), edges.end()));
}

void PutRectangle(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  constexpr float farthest = 1e6;  // points
  const std::vector<float> edges = JSToRectangle(value, roots);
  // The comparison is false for NaN as well, so NaN and infinities are refused together with edges
  // that lie too far out.
  if (!std::ranges::all_of(edges, [](float edge) { return std::fabs(edge) < farthest; }))
    RefuseValue(roots);
  field.Write(u"JSRect", edges, roots);
}

// Null for other fields than those of text.
qvRef<qvFieldWidget> FirstTextWidget(JSPdfField& field, JSLocalRoots& roots) {
  return qvRef<qvFieldWidget>(dynamic_cast<qvTextFieldWidget*>(field.Need(roots)->GetWidget(0)));
}

JSValue GetRotation(JSPdfField& field, JSLocalRoots& roots) {
  const qvRef<qvFieldWidget> widget = FirstTextWidget(field, roots);
  if (!widget) JSThrowPdfError(JSPdfErrorKind::InvalidGet, roots);
  // The attribute counts tenths of a degree: 900 reads as 90.
  return JSReadAttribute(*widget, u"TextAngle").ToInteger() / 10;
}

void PutRotation(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  const std::int32_t degrees = JSToInt(value, roots);
  // Leaves 0, 90, 180 and 270. Anything else throws RangeError, whatever the kind of the field.
  if (degrees < 0 || degrees > 270 || degrees % 90 != 0)
    JSThrowPdfError(JSPdfErrorKind::RangeError, roots);
  // Without a text widget the write is ignored, while GetRotation throws InvalidGet for it.
  if (const qvRef<qvFieldWidget> widget = FirstTextWidget(field, roots))
    JSWriteAttribute(*widget, u"TextAngle", degrees * 10);
}

// ---- How it looks ----

constexpr std::string_view alignment_names[] = {"left", "center", "right"};  // from 1 on

JSValue GetAlignment(JSPdfField& field, JSLocalRoots& roots) {
  const auto index =
      static_cast<std::size_t>(ReadOfField(field, u"HorzAlign", roots).ToInteger()) - 1;
  return roots.NewString(index < std::size(alignment_names) ? alignment_names[index]
                                                            : "not defined");
}

void PutAlignment(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  const auto* const found = std::ranges::find(alignment_names, JSToText(value, roots));
  if (found == std::end(alignment_names)) RefuseValue(roots);
  // The reverse of the step in GetAlignment: "right" is at index 2 and is written as 3.
  field.Write(u"HorzAlign", static_cast<std::int32_t>(found - alignment_names) + 1, roots);
}

JSValue GetBorderStyle(JSPdfField& field, JSLocalRoots& roots) {
  using enum qvObjectBorder::Style;
  const auto style = qvObjectBorder::Style(ReadOfField(field, u"BorderStyle", roots).ToInteger());
  // Styles other than these two read as the text "undefined", not as the value undefined.
  return roots.NewString(style == Solid ? "solid" : style == Dashed ? "dashed" : "undefined");
}

void PutBorderStyle(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  using enum qvObjectBorder::Style;
  field.Write(u"BorderStyle", JSToText(value, roots) == "d" ? Dashed : Solid, roots);
}

// Sizes are kept as whole numbers of this unit, so 12.5 points are 125000.
constexpr double font_units_of_point = 10000;

qvFontRecord ReadFont(JSPdfField& field, JSLocalRoots& roots) {
  // A key that can't be parsed gives a default record, so changing one part of the font still
  // works; a missing attribute throws InvalidGet.
  return qvParseFieldFontKey(ReadOfField(field, u"TextFont", roots).ToString().ToWide())
      .value_or(qvFontRecord());
}

// The key holds the whole font, so callers start from ReadFont and change only their part. A
// record built from nothing would lose the rest.
void WriteFont(JSPdfField& field, const qvFontRecord& font, JSLocalRoots& roots) {
  field.Write(u"TextFont", qvString::FromWide(qvMakeFontKey(font)), roots);
}

JSValue GetFontName(JSPdfField& field, JSLocalRoots& roots) {
  return JSStringFromQvString(qvString::FromWide(ReadFont(field, roots).face_name), roots);
}

// The name says whether it is bold or slanted.
void PutFontName(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  constexpr int regular = 400;
  const std::u16string name = JSKeptText(value, roots).ToWide();
  qvFontRecord font = ReadFont(field, roots);
  // The same name alone isn't enough to leave early: a bold or slanted font of that name still has
  // to be reset.
  if (font.face_name == name && font.weight <= regular && font.italic == 0) return;
  font.face_name = name;
  // Weight and slant of the old font must not carry over to the new name. The size does, as the
  // record was read from the field.
  font.weight = 0;
  font.italic = 0;
  WriteFont(field, font, roots);
}

JSValue GetFontSize(JSPdfField& field, JSLocalRoots& roots) {
  return ReadFont(field, roots).size / font_units_of_point;
}

void PutFontSize(JSPdfField& field, JSValue value, JSLocalRoots& roots) {
  constexpr double largest = 32767;
  const double points = value.ToNumber(roots);
  // Written as a negation so that NaN, for which both comparisons fail, is refused too. The upper
  // limit times 10000 is 327670000, which fits the 32 bits of the size.
  if (!(points >= 0 && points <= largest)) RefuseValue(roots);
  // Read after ToNumber, which may run a script that changes the font or deletes the field.
  qvFontRecord font = ReadFont(field, roots);
  font.size = static_cast<std::int32_t>(points * font_units_of_point);
  WriteFont(field, font, roots);
}

JSValue GetDocumentObject(JSPdfField&, JSLocalRoots& roots) {
  return &JSScriptContext::Of(roots).GetScriptObject();
}

// Each row has a name, a getter and a setter, and false at the end keeps it out of listings. A row
// with no setter ignores writes, and one with a null getter reads as undefined. Some rows work on
// the same attribute, so writing "display" can also change what "print" and "hidden" read.
constexpr FieldRow field_properties[] = {
    {"alignment", GetAlignment, PutAlignment},
    ColorRow<u"BackColorArray">("bgColor"),
    ColorRow<u"BorderColorArray">("borderColor"),
    {"borderStyle", GetBorderStyle, PutBorderStyle},
    {"calcOrderIndex", GetCalculationIndex, PutCalculationIndex, false},
    {"charLimit", GetNumber<u"MaxLen">, PutNumber<u"MaxLen">},
    {"comb", GetFlag<u"comb">, PutStrictFlag<u"comb">},
    {"commitOnSelChange", GetCommitsAtOnce, PutStrictFlag<u"CommitOnSelChange">},
    {"currentValueIndices", GetSelectedIndices, PutSelectedIndices},
    {"defaultValue", GetText<u"DefaultValue">, PutText<u"DefaultValue">},
    {"display", GetDisplay, PutDisplay},
    {"doc", GetDocumentObject},
    {"doNotScroll", GetFlag<u"TextClipping">, PutStrictFlag<u"TextClipping">},
    {"editable", GetFlag<u"EditBox">, PutStrictFlag<u"EditBox">},
    {"exportValues", GetExportValues, PutExportValues},
    ColorRow<u"BackColorArray">("fillColor"),
    {"hidden", GetHidden, PutHidden},
    {"lineWidth", GetNumber<u"BorderWidth">, PutNumber<u"BorderWidth">},
    {"multiline", GetFlag<u"Single line", false>, PutFlag<u"Single line", false>},
    {"multipleSelection", GetFlag<u"MultiSelect">, PutFlag<u"MultiSelect">},
    {"name", GetText<u"Name">},
    {"numItems", GetNumber<u"JSNumItems">},
    {"page", GetPages},
    {"password", GetFlag<u"Password">, PutFlag<u"Password">},
    {"print", GetFlag<u"Visible">, PutFlag<u"Visible">},
    {"radiosInUnison", GetUnison, PutUnison},
    {"readonly", GetFlag<u"Editable", false>, PutFlag<u"Editable", false>},
    {"rect", GetRectangle, PutRectangle},
    {"required", [](JSPdfField&, JSLocalRoots&) { return JSValue(false); }},
    {"rotation", GetRotation, PutRotation},
    ColorRow<u"BorderColorArray">("strokeColor"),
    ColorRow<u"TextColorArray">("textColor"),
    {"textFont", GetFontName, PutFontName},
    {"textSize", GetFontSize, PutFontSize},
    {"type", GetText<u"JSType">},
    {"value", GetValue, PutValue},
    {"valueAsString", GetValueText},

    // Scripts may write these, to no effect.
    {"defaultStyle", nullptr},
    {"delay", nullptr},
    {"doNotSpellCheck", nullptr},
    {"fileSelect", nullptr},
    {"highlight", nullptr},
    {"richText", nullptr},
    {"richValue", nullptr},
    {"style", nullptr},
    {"submitName", nullptr},
    {"userName", nullptr},
    {"buttonAlignX", nullptr, nullptr, false},
    {"buttonAlignY", nullptr, nullptr, false},
    {"buttonFitBounds", nullptr, nullptr, false},
    {"buttonPosition", nullptr, nullptr, false},
    {"buttonScaleHow", nullptr, nullptr, false},
    {"buttonScaleWhen", nullptr, nullptr, false},
};

}  // namespace

const JSPropertyTable<JSPdfField>& JSFieldProperties() {
  // Built at the first call and shared by all fields from then on; the rows hold functions and no
  // state of a field.
  static const JSPropertyTable<JSPdfField> table(field_properties);
  return table;
}

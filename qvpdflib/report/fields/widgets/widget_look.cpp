/*
 * Gives access to how a form widget looks through the entries of its dictionary: MK for colours,
 * captions and rotation, BS or the older Border for the border, and DA for font and text colour.
 * Getters read those entries afresh and fall back to a usable default. A setter outdates the
 * pictures first, where it has to, and writes its entry after that, because outdating may itself
 * fill in entries from what the old pictures showed. MK and BS are copied before a change, since
 * several widgets may share them. The second class keeps such a look together with its pictures,
 * compares it with a widget and puts it back.
 */
#include "report/fields/widgets/widget_look.h"

#include <algorithm>
#include <cmath>

#include "colorspace/spaces/color_values.h"
#include "core/text/font_names.h"
#include "pdf/document/catalog.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/fields/widgets/pictured_look.h"
#include "report/objects/annotations/annotation_keys.h"

namespace {

constexpr std::string_view border_styles[] = {"S", "D", "B", "I", "U"};  // in the order of Style
constexpr float font_key_units = 10000;                                  // to a point

// An empty array, which stands for no colour, fails here like a count of 2 or 5; callers turn each
// of these into an empty colour.
bool IsColor(std::size_t components) {
  return components == 1 || components == 3 || components == 4;
}

// A pointer to the member lets GetCaption and SetCaption share one choice. Whatever is neither
// normal nor rollover ends at AC.
qvString qvPDFAppearanceMK::*CaptionOf(PDFAppearance when) {
  if (when == PDFAppearance::Normal) return &qvPDFAppearanceMK::CA;
  return when == PDFAppearance::Rollover ? &qvPDFAppearanceMK::RC : &qvPDFAppearanceMK::AC;
}

// Bytes that would end or garble a PDF name are written as # and two hex digits, so the name "A B"
// becomes /A#20B. The # itself is escaped too, or a reader would take it for the start of such a
// pair.
void AppendName(std::string& text, std::string_view name) {
  text += '/';
  for (const char character : name) {
    const auto byte = static_cast<std::uint8_t>(character);
    if (byte > ' ' && byte < 127 && byte != '#' && !qvPDFLexer::IsDelimiter(byte)) {
      text += character;
    } else {
      AppendHex(text += '#', byte, 2);
    }
  }
}

}  // namespace

// ---- Colours ----

qvWidgetLook::Color qvWidgetLook::GetColor(Part part) const {
  // Text is never without a colour: where DA names none, it is gray 0, which is black. Back and
  // border may come out empty.
  if (part == Part::Text) {
    const Color color = GetText().components;
    return color.empty() ? Color{0} : color;
  }
  const qvPDFAppearanceMK* const look = keys_.MK.Get();
  if (!look) return {};
  const qvArray<double>& color = part == Part::Back ? look->BG : look->BC;
  return IsColor(color.GetCount()) ? Color(color.begin(), color.end()) : Color();
}

COLORREF qvWidgetLook::GetRGB(Part part) const {
  CVariantArray components;
  for (const float component : GetColor(part))
    components.AddFloat(component);
  return qvColorToCOLORREF(components);
}

// A count of components that is no colour clears the entry. Values are clamped, so 1.5 becomes 1
// and -0.2 becomes 0; the comparison sends NaN to 0 as well.
void qvWidgetLook::SetColor(Part part, const Color& given) {
  Color color = IsColor(given.size()) ? given : Color();
  for (float& component : color)
    component = component > 0 ? std::min(component, 1.0f) : 0;
  if (part == Part::Text) {
    // Outdating can write DA with the colour of the old pictures. Done after WriteText, it would
    // replace the colour just set.
    OutdateText();
    qvDefaultAppearance text = GetText();
    text.components = color;
    return WriteText(text);
  }
  qvPDFAppearanceMK& look = ChangeCharacteristics();
  qvArray<double>& stored = part == Part::Back ? look.BG : look.BC;
  stored.RemoveAll();
  for (const float component : color)
    stored.Add(component);
}

bool qvWidgetLook::HasBox() const {
  const qvPDFAppearanceMK* const stored = keys_.MK.Get();
  return stored && (!stored->BC.IsEmpty() || !stored->BG.IsEmpty());
}

// Pictures made by others are the only obstacle. Even then a change is possible if MK describes a
// box, if the field is a text or choice field, or if the pictures can be read back into a look.
bool qvWidgetLook::CanChange() const {
  const std::string_view type = keys_.GetFieldType();
  return keys_.drawn != Keys::Drawn::ByOthers || !document_ || HasBox() || type == "Tx" ||
         type == "Ch" || qvReadPicturedLook(*document_, keys_);
}

// Reads the pictures of others before they are given up, and writes into the dictionary what it
// doesn't say yet. With a box and a normal caption already there, the pictures aren't read at all.
void qvWidgetLook::Outdate() {
  const Keys::Drawn before = keys_.drawn;
  if (pictures_ == Pictures::Keep || before == Keys::Drawn::Outdated) return;
  const bool has_box = HasBox();
  const bool is_told = has_box && !GetCaption(PDFAppearance::Normal).IsEmpty();
  const std::optional<qvPicturedLook> shown =
      before == Keys::Drawn::ByOthers && document_ && !is_told
          ? qvReadPicturedLook(*document_, keys_)
          : std::nullopt;
  // The setters below come back to this method through ChangeCharacteristics and ChangeBorder. The
  // mark has to be set by then, so that those calls return at once instead of recursing.
  keys_.drawn = Keys::Drawn::Outdated;
  if (!shown) return;
  // The answer from before is used on purpose: once the back colour is stored, HasBox would be
  // true and the border would be skipped.
  if (!has_box && !shown->back.empty()) SetColor(Part::Back, shown->back);
  if (!has_box && !shown->border.empty()) {
    SetColor(Part::Border, shown->border);
    SetBorderStyle(Style::Solid);
    SetBorderWidth(shown->border_width);
  }
  if (shown->sign && GetCaption(PDFAppearance::Normal).IsEmpty())
    SetCaption(PDFAppearance::Normal, qvString::FromWide(std::u16string(1, shown->sign)));
  // DA is left alone if it already gives this colour, so that no needless entry is written.
  if (!shown->text.empty() && shown->text != GetColor(Part::Text))
    SetColor(Part::Text, shown->text);
}

// A hint has a look of its own, and nothing could draw it anew.
void qvWidgetLook::OutdateText() {
  // The field is looked up only for pictures made by others. In all other cases it stays null and
  // the outdating goes ahead.
  const qvFieldEx* const field = document_ && keys_.drawn == Keys::Drawn::ByOthers
                                     ? document_->GetForm().ReadFieldOf(keys_)
                                     : nullptr;
  if (!field || !qvShowsHint(*field, keys_)) Outdate();
}

// Copies MK, puts the copy in its place and returns it for writing. Outdate has to run before the
// copying, as it may replace MK itself. Don't hold the reference across another change, which puts
// a new copy in its place.
qvPDFAppearanceMK& qvWidgetLook::ChangeCharacteristics() {
  Outdate();
  const auto own = qvMakeRef<qvPDFAppearanceMK>();
  if (keys_.MK.Get()) own->CopyFrom(*keys_.MK.Get());
  keys_.MK.Set(own);
  return *own;
}

// ---- The border: BS, or the older Border ----

float qvWidgetLook::GetBorderWidth() const {
  // BS wins over Border wherever it exists. Without it, the width is the third number of Border,
  // or 1 if that is missing; a negative width counts as 0.
  const qvPDFAnnotBorder* const border = keys_.BS.Get();
  return std::max(border ? static_cast<float>(border->W) : keys_.Border.GetFloat(2, 1), 0.0f);
}

qvWidgetLook::Style qvWidgetLook::GetBorderStyle() const {
  const qvPDFAnnotBorder* const border = keys_.BS.Get();
  // In the older Border, a fourth element is the dash array, so its presence alone makes the
  // border dashed.
  if (!border) return keys_.Border.GetCount() > 3 ? Style::Dashed : Style::Solid;
  const auto known = std::ranges::find(border_styles, border->S.View());
  // The position in the table is the value of Style, so the two must keep the same order. An
  // unknown name counts as solid.
  return known == std::end(border_styles) ? Style::Solid : Style(known - border_styles);
}

std::vector<float> qvWidgetLook::GetDashes() const {
  const qvPen pen = qvAnnotationKeys(keys_).GetPen();
  const std::span<const float> dashes = pen.GetDashArray();
  return dashes.empty() ? std::vector<float>{3, 3} : std::vector(dashes.begin(), dashes.end());
}

// Width and style are read while the old BS or Border is still in force, then stored in the new
// BS. Otherwise a Border of width 2 would fall back to the defaults of BS, since the getters
// ignore Border once BS is there.
qvPDFAnnotBorder& qvWidgetLook::ChangeBorder() {
  Outdate();
  const auto own = qvMakeRef<qvPDFAnnotBorder>();
  if (keys_.BS.Get()) own->CopyFrom(*keys_.BS.Get());
  own->W = GetBorderWidth();
  own->S = border_styles[static_cast<int>(GetBorderStyle())];
  keys_.BS.Set(own);
  return *own;
}

void qvWidgetLook::SetBorderWidth(float points) {
  ChangeBorder().W = points > 0 ? points : 0;
}

void qvWidgetLook::SetBorderStyle(Style style) {
  // The remainder keeps a value outside the enumeration from reading past the table.
  ChangeBorder().S = border_styles[static_cast<std::size_t>(style) % std::size(border_styles)];
}

// ---- Text ----

int qvWidgetLook::GetRotation() const {
  const qvPDFAppearanceMK* const look = keys_.MK.Get();
  // Brings any number to a quarter turn from 0 to 270: -90 gives -1, then 3, so 270; 450 gives 5,
  // then 1, so 90. Odd angles lose their remainder: 100 becomes 90.
  return look ? (look->R / 90 % 4 + 4) % 4 * 90 : 0;
}

void qvWidgetLook::SetRotation(int degrees) {
  ChangeCharacteristics().R = (degrees / 90 % 4 + 4) % 4 * 90;
}

int qvWidgetLook::GetAlignment() const {
  return std::clamp(keys_.GetJustification(), 0, 2);
}

void qvWidgetLook::SetAlignment(int alignment) {
  if (keys_.GetFieldType() != "Btn") OutdateText();  // whose captions are centred
  keys_.SetJustification(std::clamp(alignment, 0, 2));
}

qvString qvWidgetLook::GetCaption(PDFAppearance when) const {
  const qvPDFAppearanceMK* const look = keys_.MK.Get();
  return look ? look->*CaptionOf(when) : qvString();
}

void qvWidgetLook::SetCaption(PDFAppearance when, const qvString& caption) {
  ChangeCharacteristics().*CaptionOf(when) = caption;
}

qvDefaultAppearance qvWidgetLook::GetText() const {
  return document_ ? qvReadDefaultAppearance(*document_, keys_.GetDefaultAppearance())
                   : qvDefaultAppearance();
}

qvString qvWidgetLook::GetFontKey() const {
  const qvDefaultAppearance text = GetText();
  qvFontRecord font = qvParseFontKey(text.font_key.ToWide()).value_or(qvFontRecord());
  // The key counts in ten-thousandths of a point, so 12.5 points become 125000.
  font.size = static_cast<std::int32_t>(std::lround(text.size * font_key_units));
  return qvString::FromWide(qvMakeFontKey(font));
}

// A key that can't be read, an empty one or a missing document leaves both dictionary and pictures
// untouched.
void qvWidgetLook::SetFontKey(const qvString& key) {
  const std::optional<qvFontRecord> font = qvParseFieldFontKey(key.ToWide());
  if (!font || key.IsEmpty() || !document_) return;
  // Comes before GetText, so that a text colour taken from the old pictures is read with the rest
  // and written back.
  OutdateText();
  qvDefaultAppearance text = GetText();
  text.size = std::max(static_cast<float>(font->size) / font_key_units, 0.0f);
  // If only the size differs, the resource name stays and the form gets no further font.
  if (!qvSameFontKey(key.ToWide(), text.font_key.ToWide()))
    text.font_name = document_->GetForm().AddFont(*font);
  WriteText(text);
}

// Builds the whole of DA anew, for example "/F1 12 Tf 0 g". The number of components picks the
// operator: one for g, three for rg, otherwise k.
void qvWidgetLook::WriteText(const qvDefaultAppearance& text) {
  std::string operators;
  AppendName(operators, text.font_name.empty() ? qvForm::default_font : text.font_name);
  const auto add = [&](float number) { WriteNumber(operators += ' ', number); };
  add(text.size);
  operators += " Tf";
  const Color color = text.components.empty() ? Color{0} : text.components;
  std::ranges::for_each(color, add);
  keys_.DA = operators + (color.size() == 1 ? " g" : color.size() == 3 ? " rg" : " k");
}

// ---- At one moment ----

qvSavedLook::qvSavedLook(qvPDFAcroFormField& widget)
    : widget_(&widget),
      characteristics_(widget.MK),
      border_(widget.BS),
      text_(widget.GetDefaultAppearance()),
      alignment_(widget.GetJustification()),
      appearances_(widget.AP),
      value_(widget.GetWidgetValue()),
      state_(widget.AS),
      drawn_(widget.drawn),
      rect_(widget.GetRect()),
      rank_(widget.rank) {}

// The setters above put new objects into MK and BS instead of editing the old ones, so the links
// kept here still lead to the look as it was saved.
bool qvSavedLook::IsCurrent(const qvPDFAcroFormField& widget) const {
  return IsOf(widget) && drawn_ == widget.drawn && rank_ == widget.rank &&
         rect_ == widget.GetRect() && alignment_ == widget.GetJustification() &&
         state_ == widget.AS && text_ == widget.GetDefaultAppearance() &&
         characteristics_.GetValue() == widget.MK.GetValue() &&
         border_.GetValue() == widget.BS.GetValue() && appearances_ == widget.AP &&
         value_ == widget.GetWidgetValue();
}

// The target may be another widget than the saved one, even one of another file.
void qvSavedLook::ApplyTo(qvPDFAcroFormField& widget) const {
  widget.MK = characteristics_;
  widget.BS = border_;
  // Written only if it differs, so that an inherited value doesn't become an entry of the widget's
  // own. The same goes for alignment and value below. A saved look without any text appearance
  // clears DA in the parents too, or it would be inherited again.
  if (widget.GetDefaultAppearance() != text_) widget.DA = text_;
  // No field above it had any either, to be inherited.
  for (auto* field = text_.empty() ? widget.Parent.Get() : nullptr; field;
       field = field->Parent.Get())
    field->DA = {};
  if (widget.GetJustification() != alignment_) widget.SetJustification(alignment_);
  if (widget.GetWidgetValue() != value_) widget.V = value_;
  widget.AS = state_;
  // References mean something in their own file only.
  const bool has_same_file = widget.GetSource() == widget_->GetSource();
  widget.AP = has_same_file ? appearances_ : widget_->LoadAppearances();
  widget.drawn = drawn_;
  // The pictures were made for that size.
  if (widget.GetRect() != rect_) widget.SetRect(rect_);
}

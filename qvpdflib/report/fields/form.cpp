#include "report/fields/form.h"

#include <algorithm>

#include "core/fontnames.h"
#include "fonts/font.h"
#include "pdf/document/catalog.h"
#include "report/document/reportdoc.h"
#include "report/fields/fieldappearance.h"
#include "report/fields/widget.h"
#include "report/model/factory.h"

namespace {

// "order.address" of "order.address.street"; empty at the top.
qvString NameAbove(const qvString& full_name) {
  return full_name.Left(std::max(full_name.ReverseFindW(u'.'), 0));
}

bool HoldsValue(const qvFieldEx& field) {
  return field.GetType() != qvObjectTypePlainFormField;
}

// Every reader has these, in all four styles.
bool IsStandardFamily(std::string_view family) {
  return family == "Helvetica" || family == "Courier" || family == "Times";
}

std::string MakeBaseName(const qvFontRecord& font) {
  std::string name = qvString::FromWide(qvMakePSFontName(font.face_name)).ToUTF8();
  const auto lacks = [&](std::string_view word) { return name.find(word) == name.npos; };
  std::string style = font.weight >= 600 && lacks("Bold") ? "Bold" : "";
  if (font.italic && lacks("Italic") && lacks("Oblique"))
    style += name == "Helvetica" || name == "Courier" ? "Oblique" : "Italic";
  if (name == "Times" && style.empty()) style = "Roman";
  return style.empty() ? name : name + '-' + style;
}

// With all characters of Western texts, because readers that fill the field later take it too.
qvRef<qvPDFFont> MakeFont(const std::string& base_name, const qvFontRecord& record) {
  const auto font = qvMakeRef<qvPDFFont>();
  font->Type = "Font";
  font->Subtype = qvPDFFontSubtypeName(FontKind::Type1);
  font->BaseFont = std::string_view(base_name);
  if (base_name == "ZapfDingbats" || base_name == "Symbol") return font;
  font->Encoding.SetValue(qvVariant::Name("WinAnsiEncoding"));
  if (IsStandardFamily(base_name.substr(0, base_name.find('-')))) return font;
  if (font->EmbedSubstitute())
    font->FontDescriptor->FontFamily = qvString::FromWide(record.face_name);
  return font;
}

}  // namespace

// ---- Names ----

bool qvForm::IsValidName(const qvString& full_name) {
  constexpr int most_parts = 64;
  const std::u16string name = u'.' + full_name.ToWide() + u'.';
  return name.find(u"..") == name.npos && std::ranges::count(name, u'.') <= most_parts;
}

// A field with a value has no fields below it.
bool qvForm::IsFree(const qvString& full_name, const qvFieldEx& asking) {
  if (FindField(full_name)) return false;
  for (qvString above = NameAbove(full_name); !above.IsEmpty(); above = NameAbove(above)) {
    const qvFieldEx* const field = FindInTree(above);
    if (field && field != &asking && HoldsValue(*field)) return false;
  }
  return true;
}

bool qvForm::CanTakeName(const qvFieldEx& field, const qvString& full_name) {
  const qvFieldEx* const other = FindField(full_name);
  return other ? other->GetType() == field.GetType() : IsFree(full_name, field);
}

qvString qvForm::MakeFreeName(const qvString& wanted, const qvFieldEx& asking) {
  std::u16string stem(wanted.IsEmpty() ? qvTypeNamePrefix(asking.GetType()) : wanted.ToWide());
  std::ranges::replace(stem, u'.', u'_');
  for (int& number = last_numbers_[stem];;) {
    qvString name = qvString::FromWide(stem);
    name.AppendA(std::to_string(++number));
    if (IsFree(name, asking)) return name;
  }
}

bool qvForm::Rename(qvFieldEx& field, const qvString& full_name) {
  if (!IsFree(full_name, field)) return false;
  const qvRef<qvFieldEx> alive(&field);
  Leave(field);
  field.SetName(full_name);
  Enter(field);
  return true;
}

// ---- Fields come and go ----

// The field of that name, made when there is none; null for the empty name.
qvFieldEx* qvForm::NeedParent(const qvString& full_name, qvRef<qvFieldEx> former) {
  if (full_name.IsEmpty()) return nullptr;
  if (qvFieldEx* const known = FindInTree(full_name)) return known;
  if (!former || former->is_in_form_ || !former->GetName().IsEqual(full_name)) {
    former = qvMakeRef<qvFieldEx>(&document_);
    former->SetName(full_name);
  }
  Enter(*former);
  return former.get();
}

// By its name; where that allows it, at the place that it had.
void qvForm::Enter(qvFieldEx& field) {
  qvFieldEx::Place place{nullptr, last, field.original_.calculation_index};
  const bool was_here = field.former_place_.has_value();
  if (was_here) place = *std::exchange(field.former_place_, std::nullopt);
  Keys& keys = field.GetKeys();
  const qvString name = field.GetName();
  // Some programs write whole names, with their points, into one field.
  const bool keeps_part = was_here && !place.parent && keys.T.IsEqual(name);
  const qvString above = keeps_part ? qvString() : NameAbove(name);
  qvFieldEx* const parent = NeedParent(above, place.parent);
  if (!keeps_part) keys.T = name.Mid(above.IsEmpty() ? 0 : above.GetLength() + 1);
  keys.Parent.Set(parent ? &parent->GetKeys() : nullptr);
  GetSiblings(keys).Insert(parent == place.parent.get() ? place.index : last, qvRef<Keys>(&keys));

  fields_[&keys] = qvRef<qvFieldEx>(&field);
  field.is_in_form_ = true;
  field.original_ = {};
  Note(keys);
  field.NameWidgets();
  const bool is_calculated = keys.AA.Get() && keys.AA->GetAction("C");
  if (!was_here && is_calculated && !place.calculation_index) place.calculation_index = last;
  if (place.calculation_index) SetCalculationIndex(field, place.calculation_index);
  SetChanged();
}

// Takes it out of its list, with the nameless holders that are left empty. Answers where it stood.
std::size_t qvForm::Unlink(Keys& keys) {
  const qvRef<Keys> alive(&keys);
  Forget(keys);
  qvPDFObjArray<Keys>& siblings = GetSiblings(keys);
  const std::size_t index = siblings.Find(&keys);
  siblings.Remove(&keys);
  qvRef<Keys> holder(keys.Parent.Get());
  while (holder && holder->T.IsEmpty() && holder->Kids.IsEmpty()) {
    in_tree_.erase(holder.get());
    GetSiblings(*holder).Remove(holder.get());
    holder = qvRef<Keys>(holder->Parent.Get());
  }
  SetChanged();
  return index;
}

// The fields above it go too when nothing else is below them.
void qvForm::Leave(qvFieldEx& field) {
  for (qvRef<qvFieldEx> leaving(&field); leaving;) {
    Keys& keys = leaving->GetKeys();
    Adopt(keys);
    Keys* const above = keys.Parent.Get() ? keys.Parent.Get()->FindNamed() : nullptr;
    qvFieldEx::Place place{qvRef<qvFieldEx>(above ? &GetField(*above) : nullptr), 0,
                           GetCalculationIndex(*leaving)};
    SetCalculationIndex(*leaving, std::nullopt);
    keys.TakeInherited();
    place.index = Unlink(keys);
    keys.Parent.Clear();
    leaving->former_place_ = place;
    leaving->is_in_form_ = false;
    fields_.erase(&keys);
    leaving = above && above->Kids.IsEmpty() ? place.parent : nullptr;
  }
}

// ---- Widgets come and go ----

// A field that is its own widget gets a dictionary to itself.
void qvForm::Split(qvFieldEx& field) {
  const qvRef<Keys> widget(&field.GetKeys());
  if (!widget->Kids.IsEmpty() || widget->GetWidgets().empty()) return;
  const qvRef<qvFieldEx> alive(&field);
  const std::optional<std::size_t> calculation_index = GetCalculationIndex(field);
  SetCalculationIndex(field, std::nullopt);
  qvPDFObjArray<Keys>& siblings = GetSiblings(*widget);
  const std::size_t index = siblings.Find(widget.get());
  Forget(*widget);
  siblings.Remove(widget.get());
  fields_.erase(widget.get());

  field.keys_ = widget->SplitOffField();
  siblings.Insert(index, field.keys_);
  fields_[field.keys_.get()] = alive;
  Note(*field.keys_);
  SetCalculationIndex(field, calculation_index);
}

void qvForm::Join(qvFieldWidget& widget, qvFieldEx& field) {
  Keys& keys = widget.GetKeys();
  qvFieldEx& former = widget.GetField();
  const bool comes_back = &former == &field;
  if (!comes_back) former.GiveUp(keys);
  Split(field);
  field.PrepareWidgetChange(0);
  keys.Parent.Set(&field.GetKeys());
  field.GetKeys().Kids.Insert(widget.former_index_, qvRef<Keys>(&keys));
  in_tree_.insert(&keys);
  list_.reset();
  widget.Bind(qvRef<qvFieldEx>(&field));
  if (!comes_back || field.revision_ != widget.revision_left_) field.WidgetAdded(keys);
  field.NameWidgets();
}

void qvForm::Add(qvFieldWidget& widget) {
  ReadTree();
  SetChanged();
  widget.GetKeys().is_removed = false;
  const qvRef<qvFieldEx> own(&widget.GetField());
  if (own->is_in_form_) return Join(widget, *own);

  own->KeepOnly(widget);
  const qvString name = own->GetName();
  const bool is_valid = own->former_place_ || IsValidName(name);
  qvFieldEx* const namesake = is_valid ? FindField(name) : nullptr;
  const bool is_alike = namesake && namesake->GetType() == own->GetType();
  // One that comes back stood beside its namesake before.
  if (is_alike && !own->former_place_) return Join(widget, *namesake);
  own->SetName(is_alike || (is_valid && IsFree(name, *own)) ? name : MakeFreeName(name, *own));
  Enter(*own);
}

void qvForm::Remove(qvFieldWidget& widget) {
  ReadTree();
  Keys& keys = widget.GetKeys();
  const qvRef<qvFieldEx> field(&widget.GetField());
  Adopt(keys);
  keys.is_removed = true;
  widget.revision_left_ = field->revision_;
  widget.former_index_ = 0;
  if (field->GetWidgetCount() <= 1 && field->GetKeys().GetFields().empty()) return Leave(*field);

  field->PrepareWidgetChange(0);
  widget.former_index_ = Unlink(keys);
  keys.Parent.Set(&field->GetKeys());
  field->NameWidgets();
}

// ---- Calculation ----

std::vector<qvRef<qvFieldEx>> qvForm::GetCalculationOrder() {
  std::vector<qvRef<qvFieldEx>> order;
  const qvPDFAcroFormDictionary* const form = FindDictionary();
  if (!form || form->CO.IsEmpty()) return order;
  ReadTree();
  for (std::size_t i = 0; i < form->CO.GetCount(); ++i) {
    Keys* const keys = form->CO.Get(i);
    if (keys && !in_tree_.contains(keys)) ReadPages();
    if (in_tree_.contains(keys)) order.emplace_back(&GetField(*keys));
  }
  return order;
}

// Some files list a widget in place of its field.
std::optional<std::size_t> qvForm::GetCalculationIndex(const qvFieldEx& field) const {
  const qvPDFAcroFormDictionary* const form = FindDictionary();
  for (std::size_t i = 0; form && i < form->CO.GetCount(); ++i) {
    Keys* const listed = form->CO.Get(i);
    if (listed && listed->FindNamed() == &field.GetKeys()) return i;
  }
  return std::nullopt;
}

void qvForm::SetCalculationIndex(const qvFieldEx& field, std::optional<std::size_t> index) {
  if (index == GetCalculationIndex(field)) return;
  qvPDFObjArray<Keys>& order = NeedDictionary().CO;
  while (const std::optional<std::size_t> old = GetCalculationIndex(field))
    order.RemoveAt(*old);
  if (index) order.Insert(*index, field.keys_);
  SetChanged();
}

void qvForm::Calculate() {
  const bool is_used = document_.GetReportState() == qvReportDoc::ReportState::qvReportStateRun;
  if (!is_used || is_calculation_suppressed || is_calculating_) return;
  // A script may have the document take other content, and with that another form.
  const qvRef<qvReportDoc> document(&document_);
  const qvWeak<qvForm> self(this);
  is_calculating_ = true;
  for (const qvRef<qvFieldEx>& field : GetCalculationOrder())
    field->Calculate();
  if (self) is_calculating_ = false;
}

// ---- The file ----

qvPDFAcroFormDictionary& qvForm::NeedDictionary() {
  if (qvPDFAcroFormDictionary* const form = FindDictionary()) return *form;
  const auto form = qvMakeRef<qvPDFAcroFormDictionary>();
  form->DA = '/' + std::string(default_font) + " 0 Tf 0 g";
  document_.Pdf().GetCatalog().AcroForm.Set(form);
  return *form;
}

void qvForm::NeedDefaultFont() {
  qvResourceMap& fonts = NeedDictionary().DR;
  if (!fonts.Knows(default_font, ResourceType::Font))
    fonts.SetAt(default_font, MakeFont("Helvetica", {}));
}

std::string qvForm::AddFont(const qvFontRecord& font) {
  const std::string base_name = MakeBaseName(font);
  if (base_name.empty() || base_name == "Helvetica") {
    NeedDefaultFont();
    return std::string(default_font);
  }
  qvResourceMap& fonts = NeedDictionary().DR;
  if (!fonts.Knows(base_name, ResourceType::Font))
    fonts.SetAt(base_name, MakeFont(base_name, font));
  return base_name;
}

void qvForm::PrepareSave() {
  if (!is_changed_) return;
  for (Keys* const keys : std::vector(ListFields())) {
    qvFieldEx& field = GetField(*keys);
    field.WriteActions();
    for (qvFieldWidget* const widget : field.known_widgets_)
      widget->WritePlace();
    for (Keys* const widget : keys->GetWidgets()) {
      if (HoldsValue(field)) qvUpdateAppearance(field, *widget);
    }
  }
  qvPDFAcroFormDictionary* const form = FindDictionary();
  if (!form) return;
  // Readers would draw the fields anew, many of them only in Western letters.
  form->NeedAppearances = false;
  // Those that understand this description would show it, with its old values, instead.
  if (form->XFA.IsEmpty() || form->Fields.IsEmpty()) return;
  form->XFA = {};
  document_.Pdf().GetCatalog().Remove("NeedsRendering");
}

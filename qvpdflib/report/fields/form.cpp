/*
 * Keeps the tree of form fields in a PDF document in step with the named field objects and the
 * widgets that show them. A widget comes in through Add, which joins it to a field of the same
 * name and type or enters its own field, if need be under a new name. Remove takes it out again
 * but leaves ranks, former parents and revisions on the objects, so that a later Add can put them
 * back where they were. Both work through Enter, Leave, Split and Join, which rely on Link and
 * Unlink to hold the lists in order of rank and on fields_ to match the tree. PrepareSave comes
 * last: it runs the format scripts, draws what is outdated and settles the flags that tell readers
 * what to do.
 */
#include "report/fields/form.h"

#include <algorithm>

#include "core/text/font_names.h"
#include "fonts/font.h"
#include "pdf/document/catalog.h"
#include "pdf/document/forms/field_renaming.h"
#include "pdf/document/navigation/actions.h"
#include "platform/page_work.h"
#include "report/content/reading/content_context.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/fields/field_lists.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/tables/table_grid.h"

namespace {

constexpr int most_parts = 64;  // of a name

// "order.address" of "order.address.street"; empty at the top.
qvString NameAbove(const qvString& full_name) {
  // A name without a point has to give the empty string, hence the lower bound of 0; loops that
  // climb from name to name end there.
  return full_name.Left(std::max(full_name.ReverseFindW(u'.'), 0));
}

bool HoldsValue(const qvFieldEx& field) {
  return field.GetType() != qvObjectTypePlainFormField;
}

// Every reader has these, in all four styles.
bool IsStandardFamily(std::string_view family) {
  return family == "Helvetica" || family == "Courier" || family == "Times";
}

// Adds only the style words that the name lacks. From weight 700 and italic, "Times" becomes
// "Times-BoldItalic" and "Helvetica" becomes "Helvetica-BoldOblique"; a plain "Times" becomes
// "Times-Roman", since the standard fonts have none called just "Times".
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
  // These two have their own built-in encoding, and a Western one would pick the wrong signs.
  if (base_name == "ZapfDingbats" || base_name == "Symbol") return font;
  font->Encoding.SetValue(qvVariant::Name("WinAnsiEncoding"));
  // Compares what stands before the hyphen, so "Times-Roman" counts as "Times". Without a hyphen
  // the whole name is compared.
  if (IsStandardFamily(base_name.substr(0, base_name.find('-')))) return font;
  // Where no substitute can be embedded, the font is still returned, known by its name alone.
  if (font->EmbedSubstitute())
    font->FontDescriptor->FontFamily = qvString::FromWide(record.face_name);
  return font;
}

using Keys = qvPDFAcroFormField;

void InsertByRank(qvPDFObjArray<Keys>& list, Keys& keys, std::uint32_t Keys::*rank) {
  list.Insert(qvFindEndOfRank(list, keys, rank), qvRef<Keys>(&keys));
}

bool RemoveByRank(qvPDFObjArray<Keys>& list, const Keys& keys, std::uint32_t Keys::*rank) {
  // In a sorted list the keys stand just before the end of their rank, so that place is tried
  // first. Otherwise they are searched for by identity. An end of 0 must be ruled out first, since
  // end - 1 would wrap around.
  const std::size_t end = qvFindEndOfRank(list, keys, rank);
  if (end == 0 || list.Get(end - 1) != &keys) return list.Remove(&keys);
  list.RemoveAt(end - 1);
  return true;
}

}  // namespace

// ---- Names ----

bool qvForm::IsValidName(const qvString& full_name) {
  // The added points make an empty part anywhere show up as two points in a row: "a..b", ".a",
  // "a." and the empty name all fail. They count towards the limit too, so "a.b" counts as three.
  const std::u16string name = u'.' + full_name.ToWide() + u'.';
  return name.find(u"..") == name.npos && std::ranges::count(name, u'.') <= most_parts;
}

// A field with a value has no fields below it, and none goes below itself.
bool qvForm::IsFree(const qvString& full_name, const qvFieldEx& asking) {
  if (FindField(full_name)) return false;
  // For "a.b.c" this looks at "a.b" and then "a". A name above that has no field yet is no
  // obstacle, because NeedParent makes one on entering.
  for (qvString above = NameAbove(full_name); !above.IsEmpty(); above = NameAbove(above)) {
    const qvFieldEx* const field = FindInTree(above);
    if (field && (field == &asking || HoldsValue(*field))) return false;
  }
  return true;
}

// A name in use can still be taken when its field has the same type, because Add then makes the
// widget one more of that field.
bool qvForm::CanTakeName(const qvFieldEx& field, const qvString& full_name) {
  const qvFieldEx* const other = FindField(full_name);
  return other ? other->GetType() == field.GetType() : IsFree(full_name, field);
}

qvString qvForm::MakeFreeName(const qvString& wanted, const qvFieldEx& asking) {
  std::u16string stem(wanted.IsEmpty() ? qvTypeNamePrefix(asking.GetType()) : wanted.ToWide());
  // No number helps where the fields above are the trouble.
  const qvString above = NameAbove(wanted);
  const qvFieldEx* const holder = FindInTree(above);
  // With a text field "order" in the form, a wanted "order.total" turns into the stem
  // "order_total" and gives "order_total1", which stands at the top and needs no field above it.
  if (!IsValidName(wanted) || (holder ? HoldsValue(*holder) : !IsFree(above, asking)))
    std::ranges::replace(stem, u'.', u'_');
  // The number is a reference into the map, so each call goes on where the last one for this stem
  // ended and does not try the earlier numbers again.
  for (int& number = last_numbers_[stem];;) {
    qvString name = qvString::FromWide(stem);
    name.AppendA(std::to_string(++number));
    if (IsFree(name, asking)) return name;
  }
}

bool qvForm::Rename(qvFieldEx& field, const qvString& full_name) {
  if (!IsFree(full_name, field)) return false;
  // Leave drops the reference in fields_, which may be the last one.
  const qvRef<qvFieldEx> alive(&field);
  const std::u16string before = field.GetName().ToWide();
  // Made while the keys still stand under the old name; Follow comes after Enter has put them
  // under the new one.
  qvPDFFieldRenaming scripts(field.GetKeys());
  Leave(field);
  field.SetName(full_name);
  Enter(field);
  scripts.Follow(document_.Pdf().GetCatalog());
  // An undo renames it again, and so these come back too.
  const qvUndoManager::Pause no_change_of_theirs(document_.GetUndoManager());
  qvChangeNamesInFormulas(document_, [&](std::u16string_view name) {
    return name == before ? full_name.ToWide() : std::u16string(name);
  });
  return true;
}

// ---- Fields come and go ----

// The field of that name, made when there is none; null for the empty name.
qvFieldEx* qvForm::NeedParent(const qvString& full_name, qvRef<qvFieldEx> former) {
  if (full_name.IsEmpty()) return nullptr;
  if (qvFieldEx* const known = FindInTree(full_name)) return known;
  const auto serves = [&] {
    return former && !former->is_in_form_ && former->GetName().IsEqual(full_name);
  };
  // A parent that has left comes back as the same object where possible. The test is repeated
  // because departed_ may have nothing under this name, or a field that has since been renamed or
  // has come back.
  if (!serves()) former = qvRef<qvFieldEx>(departed_[full_name.ToWide()].get());
  if (!serves()) {
    former = qvMakeRef<qvFieldEx>(&document_);
    former->SetName(full_name);
  }
  // Enter asks for the parent of this one in turn, so "a.b.c" brings in "a.b" and that brings in
  // "a", until the name above is empty.
  Enter(*former);
  return former.get();
}

// Below that one, or at the top; where it stood before, or else at the end.
void qvForm::Link(Keys& keys, Keys* parent) {
  keys.Parent.Set(parent);
  // Rank 0 means never placed. New ranks only grow and so lead to the end, while a kept rank leads
  // back: of ranks 1, 2 and 3, the second returns between the other two.
  if (keys.rank == 0) keys.rank = ++last_rank_;
  InsertByRank(GetSiblings(keys), keys, &Keys::rank);
  Note(keys);
  SetChanged();
}

// Takes it out of its list, with the nameless holders that are left empty.
void qvForm::Unlink(Keys& keys) {
  const qvRef<Keys> alive(&keys);
  Forget(keys);
  RemoveByRank(GetSiblings(keys), keys, &Keys::rank);
  qvRef<Keys> holder(keys.Parent.Get());
  // A holder with a name is a field in its own right, and whether it goes is up to Leave.
  while (holder && holder->T.IsEmpty() && holder->Kids.IsEmpty()) {
    in_tree_.erase(holder.get());
    RemoveByRank(GetSiblings(*holder), *holder, &Keys::rank);
    holder = qvRef<Keys>(holder->Parent.Get());
  }
  SetChanged();
}

// By its name.
void qvForm::Enter(qvFieldEx& field) {
  Keys& keys = field.GetKeys();
  const qvString name = field.GetName();
  const qvRef<qvFieldEx> former_parent = std::exchange(field.former_parent_, nullptr);
  // Some programs write names with points into one field.
  qvString whole = former_parent ? former_parent->GetName() : qvString();
  if (former_parent) whole.AppendCharW(u'.');
  whole.Append(keys.T);
  // With "b.c" written in one field below "a", the whole is "a.b.c". As long as the name is still
  // that, the part above is cut to 5 - 3 - 1 = 1 character, "a", and the field keeps "b.c" instead
  // of getting a new parent "a.b".
  const bool keeps_part = field.was_in_form_ && whole.IsEqual(name);
  qvString above = keeps_part ? name.Left(std::max(name.GetLength() - keys.T.GetLength() - 1, 0))
                              : NameAbove(name);
  // No parent is made for a malformed name. The field goes to the top and carries the full name,
  // points included, as its own part.
  if (!IsValidName(above) && !FindInTree(above)) above = {};
  qvFieldEx* const parent = NeedParent(above, former_parent);
  keys.T = name.Mid(above.IsEmpty() ? 0 : above.GetLength() + 1);

  fields_[&keys] = qvRef<qvFieldEx>(&field);
  field.is_in_form_ = field.was_in_form_ = true;
  field.original_ = {};
  Link(keys, parent ? &parent->GetKeys() : nullptr);
  field.NameWidgets();
  // A kept rank puts the field back at its old place in the order of calculation. One without a
  // rank but with a calculate action goes to the end.
  if (keys.calculation_rank != 0) {
    InsertByRank(NeedDictionary().CO, keys, &Keys::calculation_rank);
  } else if (keys.AA.Get() && keys.AA->GetAction("C")) {
    SetCalculationIndex(field, last);
  }
}

// The fields above it go too when nothing else is below them.
void qvForm::Leave(qvFieldEx& field) {
  qvRef<qvFieldEx> leaving(&field);
  for (int level = 0; leaving && level < most_parts; ++level) {
    Keys& keys = leaving->GetKeys();
    Adopt(keys);
    Keys* const above = keys.Parent.Get() ? keys.Parent.Get()->FindNamed() : nullptr;
    // This reference keeps the parent alive while both are out of the form, so that Enter can
    // bring back the same one.
    leaving->former_parent_ = qvRef<qvFieldEx>(above ? &GetField(*above) : nullptr);
    leaving->had_namesake_ = HasNamesakes(*leaving);
    // SetCalculationIndex sets the rank to 0, so it is saved and put back for Enter to find the
    // old place by.
    const std::uint32_t calculation_rank = keys.calculation_rank;
    SetCalculationIndex(*leaving, std::nullopt);
    keys.calculation_rank = calculation_rank;
    // Must come before the parent is cleared, since what is inherited is reached through it.
    keys.TakeInherited();
    Unlink(keys);
    keys.Parent.Clear();
    leaving->is_in_form_ = false;
    leaving->was_in_form_ = true;
    fields_.erase(&keys);
    // Only parents are noted here, for NeedParent to find when another field below them comes in.
    if (level > 0) departed_[leaving->GetName().ToWide()] = leaving.get();
    leaving = above && above->Kids.IsEmpty() ? leaving->former_parent_ : nullptr;
  }
}

// ---- Widgets come and go ----

// A field that is its own widget gets a dictionary to itself.
void qvForm::Split(qvFieldEx& field) {
  const qvRef<Keys> widget(&field.GetKeys());
  if (!widget->Kids.IsEmpty() || widget->GetWidgets().empty()) return;
  const qvRef<qvFieldEx> alive(&field);
  Forget(*widget);
  RemoveByRank(GetSiblings(*widget), *widget, &Keys::rank);
  // The order of calculation has to list the field and not what is left as a mere widget, so the
  // entry is taken out here and put back for the new keys below.
  const bool is_calculated = widget->calculation_rank != 0 &&
                             RemoveByRank(NeedDictionary().CO, *widget, &Keys::calculation_rank);
  fields_.erase(widget.get());

  Keys& keys = *(field.keys_ = widget->SplitOffField());
  fields_[&keys] = alive;
  Link(keys, keys.Parent.Get());
  if (is_calculated) InsertByRank(NeedDictionary().CO, keys, &Keys::calculation_rank);
}

void qvForm::Join(qvFieldWidget& widget, qvFieldEx& field) {
  Keys& keys = widget.GetKeys();
  qvFieldEx& former = widget.GetField();
  const bool comes_back = &former == &field;
  // The picture of a copy shows what the field says already.
  const bool keeps_picture = !comes_back && field.GetType() != qvObjectTypeButtonFormField &&
                             qvHasAppearance(former, keys) &&
                             former.GetValue().IsEqual(field.GetValue());
  // Read before the widget changes hands, because the steps in between may change it.
  const Keys::Drawn drawn = keys.drawn;
  if (!comes_back) former.GiveUp(keys);
  Split(field);
  field.PrepareWidgetChange(0);
  Link(keys, &field.GetKeys());
  widget.Bind(qvRef<qvFieldEx>(&field));
  // A widget that comes back needs no update if the field is still at the revision that Remove
  // noted.
  if (!comes_back || field.revision_ != widget.revision_left_) field.WidgetAdded(keys);
  if (keeps_picture) keys.drawn = drawn;
  field.IsLastOfMany(keys) ? widget.TakeName() : field.NameWidgets();
}

std::vector<qvRef<Keys>> qvForm::CopyWidgets(const std::vector<const qvFieldWidget*>& widgets) {
  std::vector<qvRef<Keys>> copies;
  if (widgets.empty()) return copies;
  ReadTree();
  // Holds back the naming of widgets until all copies are in, so that a field with many copies is
  // not named anew for each.
  const ManyWidgets together(document_);
  for (const qvFieldWidget* const widget : widgets) {
    qvFieldEx& field = widget->GetField();
    Split(field);
    field.PrepareWidgetChange(0);
    copies.push_back(widget->GetKeys().CloneWidget());
    Link(*copies.back(), &field.GetKeys());
    if (!field.IsLastOfMany(*copies.back())) field.NameWidgets();
  }
  return copies;
}

qvForm::ManyWidgets::ManyWidgets(qvReportDoc& document) : form_(&document.GetForm()) {
  ++form_->many_widgets_;
}

qvForm::ManyWidgets::~ManyWidgets() {
  // These may be nested, and only the end of the outermost does the work. The count is 0 and the
  // list emptied before the loop, so NamesLater no longer puts off the calls made here.
  if (!form_ || --form_->many_widgets_ > 0) return;
  for (const auto& [field, held] : std::exchange(form_->named_later_, {}))
    field->NameWidgets();
}

bool qvForm::NamesLater(qvFieldEx& field) {
  if (many_widgets_ > 0) named_later_.emplace(&field, &field);
  return many_widgets_ > 0;
}

void qvForm::Add(qvFieldWidget& widget) {
  ReadTree();
  SetChanged();
  const qvRef<qvFieldEx> own(&widget.GetField());
  // While it counts as removed: its page may still list it, and it would be its own namesake.
  if (!own->is_in_form_ && widget.GetKeys().is_removed) ReadPages();
  widget.GetKeys().is_removed = false;
  // The field stayed because it has other widgets or fields below it, so the widget just returns
  // to it.
  if (own->is_in_form_) return Join(widget, *own);

  own->KeepOnly(widget);
  const qvString name = own->GetName();
  // A name that was in the form before is accepted as it is, even if it breaks the rules for new
  // ones.
  const bool is_valid = own->was_in_form_ || IsValidName(name);
  qvFieldEx* const namesake = is_valid ? FindField(name) : nullptr;
  const bool is_alike = namesake && namesake->GetType() == own->GetType();
  // A field that already stood beside one of the same name when it left stays separate, and keeps
  // that name below. A namesake of another type leads to a new name, such as "total1" for "total".
  if (is_alike && !own->had_namesake_) return Join(widget, *namesake);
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
  // The last widget takes the field with it, unless there are fields below.
  if (!field->GetKeys().HasWidgets(2) && field->GetKeys().GetFields().empty()) return Leave(*field);

  field->PrepareWidgetChange(0);
  // Has to be asked while the widget is still in the list. Taking away the last of many leaves the
  // other names as they are.
  const bool others_keep_names = field->IsLastOfMany(keys);
  Unlink(keys);
  // Though out of the list, the widget goes on pointing to its field itself, past any nameless
  // holder that Unlink has dropped.
  keys.Parent.Set(&field->GetKeys());
  others_keep_names ? widget.TakeName() : field->NameWidgets();
}

void qvForm::Remove(qvFieldEx& field) {
  const qvRef<qvFieldEx> alive(&field);
  const std::vector<Keys*> terminals = ListTerminals(field.GetKeys());
  // The lower ones first; those above go with the last of them.
  for (auto keys = terminals.rbegin(); keys != terminals.rend(); ++keys) {
    // Leave may have taken this one along already, as the parent of a field further down.
    if (in_tree_.contains(*keys)) Leave(GetField(**keys));
  }
}

// ---- Calculation ----

std::vector<qvRef<qvFieldEx>> qvForm::GetCalculationOrder() {
  std::vector<qvRef<qvFieldEx>> order;
  const qvPDFAcroFormDictionary* const form = FindDictionary();
  if (!form || form->CO.IsEmpty()) return order;
  ReadTree();
  std::unordered_set<const Keys*> met;
  for (std::size_t i = 0; i < form->CO.GetCount(); ++i) {
    Keys* const keys = form->CO.Get(i);
    if (!met.insert(keys).second) continue;
    // A field missing from the tree may be known only through a page, so the pages are read before
    // the entry is passed over.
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
  ReadTree();
  if (index == GetCalculationIndex(field)) return;
  qvPDFObjArray<Keys>& order = NeedDictionary().CO;
  // Drops every entry that leads to this field, also those that list one of its widgets. Null
  // entries stay.
  qvKeepFields(order, [&](Keys* one) { return !one || one->FindNamed() != &field.GetKeys(); });
  field.keys_->calculation_rank = 0;
  SetChanged();
  if (!index) return;
  // The index counts without the field itself: moving A to 2 in A, B, C leaves B, C and then gives
  // B, C, A. A greater index means the end.
  const std::size_t place = std::min(*index, order.GetCount());
  order.Insert(place, field.keys_);
  RankCalculations(place);
}

// Everything from the changed place on gets new ranks, higher than any before. With ranks 4, 5, 6
// and a last rank of 9, an insertion at 1 gives 4, 10, 11, 12, so the list stays sorted for
// InsertByRank.
void qvForm::RankCalculations(std::size_t first) {
  const qvPDFObjArray<Keys>& order = NeedDictionary().CO;
  for (std::size_t i = first; i < order.GetCount(); ++i) {
    Keys* const field = order.Get(i) ? order.Get(i)->FindNamed() : nullptr;
    if (field) order.Get(i)->calculation_rank = field->calculation_rank = ++last_rank_;
  }
}

void qvForm::Rerank(Keys& keys, std::uint32_t rank) {
  if (rank == 0 || rank == keys.rank || !in_tree_.contains(&keys)) return;
  const qvRef<Keys> alive(&keys);
  // The keys are found by their old rank, so they must be out of the list before it changes.
  RemoveByRank(GetSiblings(keys), keys, &Keys::rank);
  keys.rank = rank;
  InsertByRank(GetSiblings(keys), keys, &Keys::rank);
  list_.reset();
}

void qvForm::Calculate() {
  const bool is_used = document_.GetReportState() == qvReportDoc::ReportState::qvReportStateRun;
  // A script that sets a value may ask for a calculation again; the flag keeps that from starting
  // a second round inside the first.
  if (!is_used || is_calculation_suppressed || is_calculating_) return;
  // A script may have the document take other content, and with that another form.
  const qvRef<qvReportDoc> document(&document_);
  // Held weakly, so that the flag is reset only if the form outlives its scripts.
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
  // Merely asking for the dictionary does not alter the document. It waits here until SetChanged
  // puts it into the catalog, or goes there at once if the form has changed already.
  unlisted_ = form;
  if (is_changed_) SetChanged();
  return *form;
}

void qvForm::SetChanged() {
  is_changed_ = is_xfa_outdated_ = true;
  if (unlisted_) document_.Pdf().GetCatalog().AcroForm.Set(std::exchange(unlisted_, nullptr));
}

void qvForm::NeedDefaultFont() {
  // The empty record is enough, because MakeFont returns for a standard family before it looks at
  // the record.
  qvResourceMap& fonts = NeedDictionary().DR;
  if (!fonts.Knows(default_font, ResourceType::Font))
    fonts.SetAt(default_font, MakeFont("Helvetica", {}));
}

std::string qvForm::AddFont(const qvFontRecord& font) {
  const std::string base_name = MakeBaseName(font);
  // Names that yield nothing fall back to the default font too. Any other font is listed under its
  // base name, so asking for it again finds the same entry.
  if (base_name.empty() || base_name == "Helvetica") {
    NeedDefaultFont();
    return std::string(default_font);
  }
  qvResourceMap& fonts = NeedDictionary().DR;
  if (!fonts.Knows(base_name, ResourceType::Font))
    fonts.SetAt(base_name, MakeFont(base_name, font));
  return base_name;
}

bool qvForm::NeedsAppearances() const {
  const qvPDFAcroFormDictionary* const form = FindDictionary();
  // PrepareSave overwrites the flag in the dictionary, so what it said before is remembered
  // separately.
  return needed_appearances_ || (form && form->NeedAppearances);
}

// Scripts may change the form, so all of them run before the first picture is made.
void qvForm::FormatForAppearances() {
  // Collected in full, with references, before the first script runs, since a script may remove
  // fields or change the list being walked.
  std::vector<std::pair<qvRef<qvFieldEx>, qvRef<Keys>>> scripted;
  for (Keys* const keys : ListFields()) {
    if (keys->AA.IsEmpty()) continue;
    for (Keys* const widget : keys->GetWidgets())
      scripted.emplace_back(&GetField(*keys), widget);
  }
  for (const auto& [field, widget] : scripted)
    field->FormatForAppearance(*widget);
}

void qvForm::ReportTooMuch() {
  if (!qvPageWork::TakeLoss()) return;
  constexpr auto problem = qvContentProblem::TooMuch;
  document_.AddError(0, qvString::FromUTF8("Form"), {}, static_cast<int>(problem),
                     qvString::FromUTF8(qvDescribe(problem)), 0);
}

bool qvForm::PrepareSave() {
  if (!is_changed_) return true;
  FormatForAppearances();
  // However many widgets are drawn anew, a form takes no longer than a page may. The rest is left
  // to whoever reads the file.
  const qvPageWork work;
  bool is_drawn = true;
  for (Keys* const keys : std::vector(ListFields())) {
    qvFieldEx& field = GetField(*keys);
    field.WriteActions();
    for (qvFieldWidget* const widget : field.known_widgets_)
      widget->WritePlace();
    for (Keys* const widget : keys->GetWidgets()) {
      // Once the time is over this stays false, so no further widget is drawn, but actions and
      // places are still written for the remaining fields.
      is_drawn = is_drawn && !qvPageWork::IsOver();
      if (is_drawn && HoldsValue(field) && !qvUpdateAppearance(field, *widget)) return false;
    }
  }
  if (!is_drawn) ReportTooMuch();
  qvPDFAcroFormDictionary* const form = FindDictionary();
  if (!form) return true;
  // Readers would draw the fields anew, many of them only in Western letters.
  needed_appearances_ = NeedsAppearances();
  // Asks readers to draw the fields themselves only when some pictures were left undone.
  form->NeedAppearances = !is_drawn;
  LeaveOutOldDescription(*form);
  return true;
}

// Those that understand XFA would show it, with its old values, instead. It is true again once all
// changes are undone.
void qvForm::LeaveOutOldDescription(qvPDFAcroFormDictionary& form) {
  constexpr const char* needs_rendering = "NeedsRendering";
  qvPDFCatalog& catalog = document_.Pdf().GetCatalog();
  if (is_xfa_outdated_ && !document_.AsItsFileSays().IsAsOpened()) {
    // Where it never had fields, that description is all that there is of the form.
    if (form.XFA.IsEmpty() || (form.Fields.IsEmpty() && !had_fields_)) return;
    // Moved aside and not just dropped, so that a save after everything is undone can put it back.
    // A further save with changes finds XFA empty, returns above and leaves the kept copy alone.
    old_xfa_ = std::exchange(form.XFA, {});
    old_needs_rendering_ = catalog.Get(needs_rendering);
    catalog.Remove(needs_rendering);
  } else if (!old_xfa_.IsEmpty()) {
    form.XFA = std::exchange(old_xfa_, {});
    if (!old_needs_rendering_.IsEmpty()) catalog.Set(needs_rendering, old_needs_rendering_);
  }
}

/*
 * Ties a field object to its keys in the PDF form and runs what a change of its value sets off.
 * SetValue fits the value, GiveValue lets the Validate script answer, Store writes it to the field
 * and its namesakes, and then the form calculates and the field formats. For all but buttons,
 * EnterValue puts two keystroke events before that. Scripts work through Dispatch on a copy of the
 * event. Objects outside the form serve as copies: CopyFrom remembers the original when it copies
 * out of the form and restores places and looks when it copies back.
 */
#include "report/fields/field.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>

#include "pdf/document/navigation/actions.h"
#include "report/content/reading/content_context.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/fields/field_lists.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/kinds/text_field.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/actions/action.h"
#include "report/objects/actions/stored_action.h"
#include "report/signing/signature_field.h"
#include "report/signing/unasked_changes.h"

namespace {

struct TriggerNames {
  const char* name;
  std::string_view key;
};
// Rows stand in the order of qvFieldEvent::Kind, because IndexOf serves as the index here and in
// actions_. A row out of order would store a script under the wrong key.
constexpr TriggerNames triggers[qvFieldEvent::kind_count] = {
    {"Keystroke", "K"}, {"Format", "F"}, {"Validate", "V"}, {"Calculate", "C"}};

constexpr std::size_t IndexOf(qvFieldEvent::Kind kind) {
  return static_cast<std::size_t>(kind);
}

constexpr std::uint8_t BitOf(qvFieldEvent::Kind kind) {
  return static_cast<std::uint8_t>(1 << IndexOf(kind));
}

// What scripts did to the other members doesn't count.
void ReadBack(qvFieldEvent& event, const qvFieldEvent& answer) {
  event.result = answer.result;
  // A keystroke that doesn't commit yet answers with its change and selection; every other event
  // answers with the whole value.
  if (event.kind != qvFieldEvent::Kind::Keystroke || event.will_commit) {
    event.value = answer.value;
    return;
  }
  // A script may set any numbers. For a value of 5 characters, a start of 9 and an end of 2 become
  // 5 and 2 and are then swapped to 2 and 5.
  const std::int32_t start = std::clamp(answer.selection_start, 0, event.value.GetLength());
  const std::int32_t end = std::clamp(answer.selection_end, 0, event.value.GetLength());
  event.change = answer.change;
  event.selection_start = std::min(start, end);
  event.selection_end = std::max(start, end);
}

}  // namespace

const char* qvFieldEvent::GetName() const {
  return triggers[IndexOf(kind)].name;
}

qvString qvJoinLines(const std::vector<qvString>& lines) {
  std::u16string text;
  for (const qvString& line : lines)
    text.append(&line == lines.data() ? u"" : u"\r\n").append(line.ToWide());
  return qvString::FromWide(text);
}

// A break ends a line rather than starting one: "a\r\n\r\nb" gives a, an empty line and b, while
// "a\r\n" gives only a, and an empty text gives no line.
std::vector<qvString> qvSplitLines(const qvString& text) {
  const std::u16string all = text.ToWide();
  std::vector<qvString> lines;
  for (std::size_t start = 0; start < all.size();) {
    const std::size_t end = std::min(all.find(u"\r\n", start), all.size());
    lines.push_back(qvString::FromWide(std::u16string_view(all).substr(start, end - start)));
    start = end + 2;
  }
  return lines;
}

std::vector<qvString> qvSplitGivenLines(const qvString& text) {
  std::u16string lines;
  // One CR LF is taken to mean that the text uses these throughout, and a lone CR or LF then stays
  // within its line. Otherwise each CR or LF becomes a break.
  if (text.FindA("\r\n") >= 0) return qvSplitLines(text);
  for (const char16_t character : text.ToWide()) {
    if (character == u'\r' || character == u'\n')
      lines += u"\r\n";
    else
      lines += character;
  }
  return qvSplitLines(qvString::FromWide(lines));
}

qvFieldEx::qvFieldEx(qvReportDoc* document) : qvFieldEx(qvObjectTypePlainFormField, document, {}) {}

qvFieldEx::qvFieldEx(ObjectTypeConstants type, qvReportDoc* document, std::string_view field_type)
    : qvPDFObject(type, document), keys_(qvMakeRef<Keys>()) {
  keys_->FT = field_type;
}

qvFieldEx::~qvFieldEx() {
  if (qvReportDoc* const document = GetDocument()) document->OnFormObjectDestroyed(*this);
}

qvRef<qvFieldEx> qvFieldEx::Make(qvReportDoc* document, Keys& keys) {
  const std::vector<Keys*> widgets = keys.GetWidgets();
  // Some programs write what belongs to the field into its widgets.
  if (keys.GetFieldType().empty() && !widgets.empty() && !widgets[0]->GetFieldType().empty()) {
    keys.FT = widgets[0]->GetFieldType();
    keys.CopyFieldKeys(*widgets[0]);
  }
  // A node whose kids are fields rather than widgets gets no type, even where it has an FT for its
  // kids to inherit, and so becomes a plain field. So does one with an unknown type.
  const bool holds_fields = widgets.empty() && !keys.Kids.IsEmpty();
  const std::string_view type = holds_fields ? std::string_view() : keys.GetFieldType();
  qvRef<qvFieldEx> field;
  if (type == "Tx") field = qvMakeRef<qvTextField>(document);
  if (type == "Btn") field = qvMakeRef<qvButtonField>(document);
  if (type == "Ch") field = qvMakeRef<qvChoiceField>(document);
  if (type == "Sig") field = qvMakeRef<qvSignatureField>(document);
  if (!field) field = qvMakeRef<qvFieldEx>(document);
  field->keys_ = qvRef<Keys>(&keys);
  return field;
}

// Null for a copy outside the form as well as without a document. Undo, namesakes and calculation
// all ask here, and so leave such copies alone.
qvForm* qvFieldEx::GetForm() const {
  return is_in_form_ && GetDocument() ? &GetDocument()->GetForm() : nullptr;
}

qvUndoManager* qvFieldEx::GetUndoManager() const {
  return GetForm() ? GetDocument()->GetUndoManager() : nullptr;
}

void qvFieldEx::RecordChange() {
  if (qvUndoManager* const undo = GetUndoManager()) undo->RecordChange({this});
}

bool qvFieldEx::Has(PDFFieldFlag flag) const {
  return (keys_->GetFieldFlags() & static_cast<std::uint32_t>(flag)) != 0;
}

void qvFieldEx::Set(PDFFieldFlag flag, bool on) {
  if (Has(flag) == on) return;
  keys_->Ff = qvVariant::Integer(keys_->GetFieldFlags() ^ static_cast<std::uint32_t>(flag));
  using enum PDFFieldFlag;
  for (const PDFFieldFlag shown : {Multiline, Password, Comb, Combo, Radio, PushButton}) {
    if (flag == shown) OutdateWidgets();
  }
  // One picture, or one for each state.
  for (Keys* const widget : flag == PushButton ? keys_->GetWidgets() : std::vector<Keys*>())
    widget->drawn = Keys::Drawn::Outdated;
  Changed();
}

void qvFieldEx::WidgetAdded(Keys& widget) {
  if (!qvShowsHint(*this, widget)) widget.drawn = Keys::Drawn::Outdated;
}

void qvFieldEx::OutdateWidgets() {
  for (Keys* const widget : keys_->GetWidgets())
    qvWidgetLook(GetDocument(), *widget).Outdate();
}

void qvFieldEx::Changed() {
  // The new number tells that the field is no longer as it was. KeepOnly compares with it, and
  // CopyFrom sets the old one again when a copy of this field is put back.
  revision_ = ++last_revision_;
  SetModified(true);
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  if (qvForm* const form = GetForm()) {
    form->SetChanged();
    document->ObjectChanged(*this);
  }
  for (qvFieldWidget* const widget : known_widgets_) {
    // A copy for an undo knows its page too, but isn't there.
    if (widget->GetPage() == no_page || !widget->is_placed_) continue;
    widget->SetModified(true);
    document->ObjectChanged(*widget);
    document->InvalidateArea(widget->GetBoundRect(), widget->GetPage());
  }
}

// ---- The tree ----

bool qvFieldEx::CanBeRenamed(const qvString& full_name) const {
  if (full_name.IsEqual(GetName())) return true;
  qvForm* const form = GetForm();
  return qvForm::IsValidName(full_name) && (!form || form->IsFree(full_name, *this));
}

HRESULT qvFieldEx::Rename(const qvString& full_name) {
  if (full_name.IsEqual(GetName())) return S_OK;
  if (!qvForm::IsValidName(full_name)) return E_INVALIDARG;
  // Within the form, the form does the renaming and may refuse it. A field outside has no
  // neighbours to clash with, so its name is simply set.
  if (qvForm* const form = GetForm()) return form->Rename(*this, full_name) ? S_OK : E_INVALIDARG;
  was_in_form_ = had_namesake_ = false;
  SetName(full_name);
  NameWidgets();
  return S_OK;
}

// An only widget goes by the name of its field.
void qvFieldEx::NameWidgets() {
  widget_places_.clear();
  if (known_widgets_.empty()) return;
  if (qvForm* const form = GetForm(); form && form->NamesLater(*this)) return;
  for (qvFieldWidget* const widget : known_widgets_)
    widget->TakeName();
}

void qvFieldEx::KeepOnly(const qvFieldWidget& widget) {
  Keys& only = widget.GetKeys();
  if (keys_->GetWidgets() != std::vector{&only}) {
    keys_->Kids.RemoveAll();
    keys_->AddKid(qvRef<Keys>(&only));
    if (revision_ != widget.revision_left_) WidgetAdded(only);
  }
}

void qvFieldEx::GiveUp(Keys& widget) {
  // Field and widget may share one dictionary; the field's half must be split off first, or keys_
  // would go with the widget. The default appearance and the justification are then written into
  // the widget itself, before Remove cuts it from the field they may come from.
  if (keys_.get() == &widget) keys_ = widget.SplitOffField();
  if (widget.DA.empty()) widget.DA = widget.GetDefaultAppearance();
  widget.SetJustification(widget.GetJustification());
  keys_->Kids.Remove(&widget);
}

const qvFieldEx::WidgetPlaces& qvFieldEx::PlaceWidgets() const {
  const std::size_t kids = keys_->Kids.GetCount();
  const std::uint32_t change = GetDocument() ? GetDocument()->topDocument().GetChangeCount() : 0;
  // The map is kept while the number of kids and the document's count of changes stay the same.
  // Without a document nothing counts changes, so it is built anew each time.
  if (widget_places_.empty() || kids != kids_when_placed_ || change != change_when_placed_ ||
      !GetDocument()) {
    widget_places_.clear();
    for (int place = 0; const Keys* const widget : keys_->GetWidgets())
      widget_places_.emplace(widget, place++);
    kids_when_placed_ = kids;
    change_when_placed_ = change;
  }
  return widget_places_;
}

// After a merge, a host may still hold the object that a widget was on the former page.
bool qvFieldEx::Shows(const qvFieldWidget& known) const {
  return !is_in_form_ || known.GetPage() != no_page;
}

std::vector<qvRef<qvFieldWidget>> qvFieldEx::GetWidgets() {
  std::unordered_map<const Keys*, qvFieldWidget*> known;
  const auto note_known = [&] {
    for (qvFieldWidget* const widget : known_widgets_) {
      if (Shows(*widget)) known.emplace(&widget->GetKeys(), widget);
    }
  };
  std::vector<qvRef<Keys>> all, missing;
  note_known();
  for (Keys* const keys : keys_->GetWidgets()) {
    all.emplace_back(keys);
    if (!known.contains(keys)) missing.emplace_back(keys);
  }
  if (qvForm* const form = missing.empty() ? nullptr : GetForm()) {
    // Reading the pages can add the widget objects that are still missing to known_widgets_, so
    // the map is filled again. The references in all and missing keep the keys alive meanwhile.
    form->ReadPagesOf(missing);
    known.clear();
    note_known();
  }
  std::vector<qvRef<qvFieldWidget>> widgets;
  for (const qvRef<Keys>& keys : all) {
    // Keys without an object even now are left out, so the result can be shorter than the list of
    // keys; its order is theirs.
    if (const auto found = known.find(keys.get()); found != known.end())
      widgets.emplace_back(found->second);
  }
  return widgets;
}

qvFieldWidget* qvFieldEx::GetWidget(std::size_t index) {
  const std::vector<Keys*> all = keys_->GetWidgets();
  if (index >= all.size()) return nullptr;
  const qvRef<Keys> wanted(all[index]);
  const auto is_it = [&](const qvFieldWidget* known) {
    return &known->GetKeys() == wanted.get() && Shows(*known);
  };
  const auto find = [&]() -> qvFieldWidget* {
    if (index < known_widgets_.size() && is_it(known_widgets_[index])) return known_widgets_[index];
    const auto found = std::ranges::find_if(known_widgets_, is_it);
    return found == known_widgets_.end() ? nullptr : *found;
  };
  if (qvFieldWidget* const known = find()) return known;
  if (qvForm* const form = GetForm()) form->ReadPagesOf({wanted});
  return find();
}

int qvFieldEx::FindWidgetIndex(const qvFieldWidget& widget) const {
  const auto& kids = keys_->Kids;
  // Where all kids are widgets, the search by rank gives the place past this one: an end of 3 with
  // the widget at kid 2 means index 2. If another one stands there, the map decides, and -1 means
  // that the field has no such widget.
  const std::size_t end =
      keys_->has_only_widgets ? qvFindEndOfRank(kids, widget.GetKeys(), &Keys::rank) : 0;
  if (end > 0 && kids.Get(end - 1) == &widget.GetKeys()) return static_cast<int>(end) - 1;
  const WidgetPlaces& places = PlaceWidgets();
  const auto found = places.find(&widget.GetKeys());
  return found == places.end() ? -1 : found->second;
}

bool qvFieldEx::IsLastOfMany(const Keys& widget) const {
  const std::size_t kids = keys_->Kids.GetCount();
  return kids > 2 && keys_->has_only_widgets && keys_->Kids.Get(kids - 1) == &widget;
}

void qvFieldEx::CollectTerminalFields(std::vector<qvFieldEx*>& fields) {
  qvForm* const form = GetForm();
  if (!form) return fields.push_back(this);
  for (Keys* const keys : form->ListTerminals(*keys_))
    fields.push_back(&form->GetField(*keys));
}

std::vector<qvRef<qvFieldEx>> qvFieldEx::GetShownFields() const {
  auto& self = const_cast<qvFieldEx&>(*this);
  std::vector<qvFieldEx*> fields;
  HasFieldWidgets() ? fields.push_back(&self) : self.CollectTerminalFields(fields);
  std::vector<qvRef<qvFieldEx>> held;
  for (qvFieldEx* const field : fields)
    held.emplace_back(field);
  return held;
}

// ---- The value ----

HRESULT qvFieldEx::SetValue(const qvString& value, qvFieldWidget* widget) {
  // The text undefined is no value: it changes nothing, and S_FALSE tells so.
  if (value.IsEqualA("undefined")) return S_FALSE;
  if (GetDocument() && !qvPermits(*GetDocument(), qvRight::FillForms)) return E_ACCESSDENIED;
  const qvRef<qvFieldEx> alive(this);
  const qvRef<Keys> clicked(widget ? &widget->GetKeys() : nullptr);
  qvFieldEvent event{.kind = Trigger::Validate, .value = value};
  // Fitting comes before the comparison, so that a text which only becomes the present value once
  // it is fitted ends here too, without scripts and without undo.
  if (!FitValue(event.value, clicked.get())) return E_INVALIDARG;
  if (HasValue(event.value, clicked.get())) return S_OK;
  if (!event.value.IsEmpty() && !qvHasFaces(*this)) {
    constexpr auto problem = qvContentProblem::MissingFont;
    GetDocument()->AddError(0, GetName(), {}, static_cast<int>(problem),
                            qvString::FromUTF8(qvDescribe(problem)), 0);
    return E_FAIL;
  }
  qvUndoManager::Attempt attempt(GetUndoManager());
  const HRESULT result = GiveValue(event, clicked.get());
  if (result != S_OK) attempt.ForgetIfNothingChanged();
  return result;
}

HRESULT qvFieldEx::GiveValue(qvFieldEvent& event, const Keys* clicked) {
  const qvUndoManager::RecordedChange as_a_whole(GetUndoManager());
  const qvUndoManager::Step with_totals(GetUndoManager());
  if (Dispatch(event)) {
    if (!event.result) return E_ABORT;
    // The script may have replaced the value, so it has to fit again and may now equal the one the
    // field has.
    if (!FitValue(event.value, clicked)) return E_INVALIDARG;
    if (HasValue(event.value, clicked)) return S_OK;
  }
  RecordChange();
  Store(event.value, clicked);
  if (qvForm* const form = GetForm()) form->Calculate();
  Format();
  // Calculation and format scripts may have given the field yet another value; S_FALSE tells the
  // caller that the one stored here isn't the one that stands.
  return HasValue(event.value, clicked) ? S_OK : S_FALSE;
}

HRESULT qvFieldEx::EnterValue(const qvString& text, qvFieldWidget* widget) {
  if (Has(PDFFieldFlag::ReadOnly)) return E_ACCESSDENIED;
  if (GetType() == qvObjectTypeButtonFormField) return SetValue(text, widget);
  const qvRef<qvFieldEx> alive(this);
  const qvString old = GetValue();
  qvFieldEvent typed{.value = old, .change = text, .selection_end = old.GetLength()};
  // Scripts know an item by what it shows.
  if (GetType() == qvObjectTypeChoiceFormField) FitValue(typed.change, nullptr);
  Dispatch(typed);
  if (!typed.result) return E_ABORT;
  CutToRoom(typed, widget ? &widget->GetKeys() : nullptr);

  // Puts the change in place of the selection: with the old text 12, the change 9 and a selection
  // that a script moved to 1 and 1, the result is 192. With the whole text selected, just the
  // change remains.
  qvFieldEvent commit{.value = old.Left(typed.selection_start), .will_commit = true};
  commit.value.Append(typed.change);
  commit.value.Append(old.Mid(typed.selection_end));
  if (!FitValue(commit.value, nullptr)) return E_INVALIDARG;
  Dispatch(commit);
  // SetValue fits the value again, as the commit script may have replaced it, and then asks the
  // Validate script.
  return commit.result ? SetValue(commit.value) : E_ABORT;
}

// Stores without scripts, rights or undo of its own, so callers such as StoreValues have to
// record, calculate and format themselves. False means that the field can't have the value.
bool qvFieldEx::StoreValue(const qvString& value, const Keys* widget) {
  qvString fitted = value;
  if (!FitValue(fitted, widget)) return false;
  if (!HasValue(fitted, widget)) Store(fitted, widget);
  return true;
}

// Files may have several fields of one name, which have to agree.
std::vector<qvRef<qvFieldEx>> qvFieldEx::GetNamesakes() const {
  qvForm* const form = GetForm();
  return form ? form->GetNamesakes(*this) : std::vector<qvRef<qvFieldEx>>();
}

void qvFieldEx::Store(const qvString& value, const Keys* widget) {
  const Keys* const chosen = FindChosen(value, widget);
  std::vector<qvRef<qvFieldEx>> fields = GetNamesakes();
  fields.emplace_back(this);
  for (const qvRef<qvFieldEx>& field : fields) {
    // The formatted text, like the rich text in RV, belongs to the former value and would
    // contradict the new one.
    field->formatted_.reset();
    field->keys_->RV = {};
    // Some readers would show what a widget says for itself.
    for (Keys* const own : field->keys_->GetWidgets()) {
      if (own != field->keys_.get()) own->V = {};
    }
    field->WriteValue(value, chosen);
    field->Changed();
  }
}

// ---- Scripts ----

qvSharedReference& qvFieldEx::GetActionReference(Trigger trigger) {
  // The scripts are read from AA at the first request. From then on actions_ counts, and
  // WriteActions has to carry each change back to AA.
  if (actions_) return (*actions_)[IndexOf(trigger)];
  actions_ = std::make_unique<Actions>();
  qvPDFAdditionalActions* const stored = keys_->AA.Get();
  for (std::size_t i = 0; stored && i < actions_->size(); ++i) {
    const qvRef<qvAction> action =
        qvAction::CreateFromPDFAction(stored->GetAction(triggers[i].key), GetDocument());
    if (action) (*actions_)[i] = {action, action->GetSharedName()};
  }
  return (*actions_)[IndexOf(trigger)];
}

void qvFieldEx::WriteActions() {
  if (!actions_) return;
  const auto is_calculated = [&] { return keys_->AA.Get() && keys_->AA->GetAction("C"); };
  const bool was_calculated = is_calculated();
  for (std::size_t i = 0; i < actions_->size(); ++i) {
    const qvAction* const action = qvFindAction(*this, (*actions_)[i]);
    keys_->SetAdditionalAction(triggers[i].key, action ? action->CreatePDFAction() : nullptr);
  }
  qvForm* const form = GetForm();
  // A field with a C script has a place in the calculation order. A new one goes to the end, one
  // that lost its script leaves the order, and one whose script was only exchanged keeps its
  // place.
  if (form && was_calculated != is_calculated()) {
    form->SetCalculationIndex(*this, was_calculated ? std::nullopt : std::optional(qvForm::last));
  }
}

bool qvFieldEx::SetAction(std::string_view trigger, qvRef<qvAction> action) {
  for (std::size_t i = 0; i < std::size(triggers); ++i) {
    if (trigger != triggers[i].name) continue;
    const qvRef<qvFieldEx> alive(this);
    // Recorded before the reference changes, so that an undo brings back the former script. A null
    // action leaves an empty name and removes the script.
    RecordChange();
    GetActionReference(static_cast<Trigger>(i)) = {action, action ? action->GetSharedName() : ""};
    WriteActions();
    Changed();
    Format();
    return true;
  }
  return false;
}

bool qvFieldEx::Dispatch(qvFieldEvent& event) {
  const std::uint8_t bit = BitOf(event.kind);
  // running_ keeps a script from starting itself again, say a Validate script that sets the value
  // of its own field. A field with no actions, neither read nor stored, ends here before
  // GetActionReference would allocate anything.
  if ((running_ & bit) || !is_in_form_ || (!actions_ && keys_->AA.IsEmpty())) return false;
  const qvRef<qvFieldEx> alive(this);
  const qvRef<qvAction> action(qvFindAction(*this, GetActionReference(event.kind)));
  if (!action) return false;

  event.target = this;
  // The script writes to a copy, from which ReadBack takes only what this kind of event may
  // change, and only if the script ran.
  qvFieldEvent answer = event;
  running_ |= bit;
  const auto run_script = [&](qvReportDoc& document, const qvString& script) {
    return document.ExecuteFieldScript(script, answer);
  };
  std::optional<qvUndoManager::HostTurn> own_changes;
  if (qvUndoManager* const undo = GetUndoManager()) own_changes.emplace(*undo);
  const bool ran = action->Run(this, event.GetName(), qvAction::Refresh::No, run_script);
  own_changes.reset();
  running_ &= static_cast<std::uint8_t>(~bit);
  if (ran) ReadBack(event, answer);
  return ran;
}

void qvFieldEx::Calculate() {
  const qvRef<qvFieldEx> alive(this);
  const qvString before = GetValue();
  qvFieldEvent event{.kind = Trigger::Calculate, .value = before};
  // A script that leaves the event alone may have given the field its value itself.
  if (Dispatch(event) && event.result && !event.value.IsEqual(before)) SetValue(event.value);
}

// A format refuses nothing; without a result, the value is shown as it is.
void qvFieldEx::RunFormat() {
  // The script has changed the look of its own field.
  if (running_ & BitOf(Trigger::Format)) return;
  qvFieldEvent event{.kind = Trigger::Format, .value = GetValue()};
  const bool has_result = Dispatch(event) && !event.value.IsEmpty();
  formatted_ = has_result ? std::optional(event.value) : std::nullopt;
}

void qvFieldEx::FormatForAppearance(const Keys& widget) {
  if (formatted_ || !GetForm() || keys_->AA.IsEmpty()) return;
  if (GetValue().IsEmpty() || !qvNeedsAppearance(*this, widget)) return;
  const qvRef<qvFieldEx> alive(this);
  // These guards have to stand until RunFormat returns, as the script is started by drawing and
  // not by an entry.
  const qvReportDoc::PageLock being_drawn(*GetDocument());
  const qvUndoManager::Pause no_entry(GetUndoManager());
  const qvUnaskedChanges unasked(*GetDocument());
  RunFormat();
}

void qvFieldEx::Format() {
  const qvRef<qvFieldEx> alive(this);
  const qvString shown = GetShownText();
  RunFormat();
  // Widgets are drawn anew only where the text they show became another one, so a call after each
  // change costs little.
  if (GetShownText().IsEqual(shown)) return;
  OutdateWidgets();
  Changed();
}

// ---- Attributes and copies ----

bool qvFieldEx::IsValueRow(const Attribute& row) {
  return row.Id == FieldAttributeId::Value || row.Id == FieldAttributeId::EnteredValue;
}

// A value that is refused leaves no level of undo.
HRESULT qvFieldEx::SetValueAttribute(const Attribute& row, const qvString& text,
                                     qvFieldWidget* widget) {
  return row.Id == FieldAttributeId::Value ? SetValue(text, widget) : EnterValue(text, widget);
}

// Widgets may differ in all else: what a field reads of the first is no change for the others.
bool qvFieldEx::KeepsValue(const Attribute& row, const AttributeValue& value) {
  if (!IsValueRow(row)) return qvPDFObject::KeepsValue(row, value);
  // A file may hold one that the field can't have.
  const qvString text = value.ToString();
  return HasAlready(text, nullptr) || (!CanHave(text) && GetValue().IsEqual(text));
}

HRESULT qvFieldEx::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  if (RefusesChangeOf(attribute)) return E_ACCESSDENIED;
  // Values take a way of their own and return here, since SetValue records its own undo; going on
  // would record the change a second time.
  if (IsValueRow(attribute)) {
    return value.FitTo(attribute.Type) ? SetValueAttribute(attribute, value.ToString(), nullptr)
                                       : S_OK;
  }
  // Before a level of undo is recorded that would bring nothing back.
  if (attribute.Id == AttributeId::Name && value.FitTo(attribute.Type) &&
      !CanBeRenamed(value.ToString()))
    return E_INVALIDARG;
  // All widgets are asked before anything is recorded, so that one which can't change keeps the
  // others from changing without it.
  if (IsDrawn(attribute) && !std::ranges::all_of(keys_->GetWidgets(), [&](Keys* widget) {
        return qvWidgetLook(GetDocument(), *widget).CanChange();
      }))
    return E_ACCESSDENIED;
  // Each of those below records and refreshes itself.
  if (IsLook(attribute) && !HasFieldWidgets()) {
    const qvUndoManager::Step together(GetUndoManager());
    for (const qvRef<qvFieldEx>& field : GetShownFields()) {
      const HRESULT result = field == this ? S_OK : field->SetAttribute(attribute.Id, value);
      if (FAILED(result)) return result;
    }
    return S_OK;
  }
  if (qvUndoManager* const undo = GetUndoManager()) {
    qvUndoManager::Objects changing;
    // An undo needs only what the attribute touches: the field, or its widgets where the attribute
    // is theirs.
    if (!BelongsToWidgets(attribute)) changing.push_back(this);
    for (const auto& widget : changing.empty() ? GetWidgets() : std::vector<qvRef<qvFieldWidget>>())
      changing.push_back(widget.get());
    undo->RecordChange(changing);
  }
  if (!value.FitTo(attribute.Type)) return S_OK;
  return attribute.Id == AttributeId::Name ? Rename(value.ToString()) : S_OK;
}

HRESULT qvFieldEx::OnAttributeChanged(const Attribute& attribute) {
  if (IsValueRow(attribute) || BelongsToWidgets(attribute)) return S_OK;
  WriteActions();
  Changed();
  Format();  // for appearances that are made anew
  return S_OK;
}

void qvFieldEx::SetDocument(qvReportDoc* document) {
  if (!is_in_form_) qvPDFObject::SetDocument(document);
}

void qvFieldEx::CopyState(qvFieldEx& source) {
  keys_->CopyFieldKeys(*source.keys_);
  formatted_ = source.formatted_;
  for (std::size_t i = 0; i < std::size(triggers); ++i) {
    const auto trigger = static_cast<Trigger>(i);
    // GetActionReference makes both sides read their stored scripts first; copying actions_ itself
    // would miss those that the source hasn't read yet.
    GetActionReference(trigger) = source.GetActionReference(trigger);
  }
  WriteActions();
}

// Copies of all its widgets, taken for one undo, have them in common.
std::shared_ptr<const qvFieldEx::SavedLooks> qvFieldEx::SaveLooks() {
  const auto save = [](Keys& widget) { return std::make_shared<const qvSavedLook>(widget); };
  if (only_look_) return std::make_shared<const SavedLooks>(1, save(*only_look_));
  const std::uint32_t change = GetDocument()->topDocument().GetChangeCount();
  const auto before = saved_looks_.lock();
  // With the same count of changes the looks are still those saved, so copies of several widgets
  // share one list. saved_looks_ is weak: the list lives only as long as a copy holds it.
  if (before && change == change_when_saved_) return before;
  const std::vector<Keys*> widgets = keys_->GetWidgets();
  SavedLooks looks;
  looks.reserve(widgets.size());
  for (Keys* const widget : widgets) {
    const std::size_t place = looks.size();
    // Widgets that are still as saved share their look with the former list, so after a change of
    // one among many only that one is saved anew.
    const bool is_known = before && place < before->size() && (*before)[place]->IsCurrent(*widget);
    looks.push_back(is_known ? (*before)[place] : save(*widget));
  }
  const auto saved = std::make_shared<const SavedLooks>(std::move(looks));
  saved_looks_ = saved;
  change_when_saved_ = change;
  return saved;
}

void qvFieldEx::RememberOriginal(qvFieldEx& source) {
  // A copy of a copy takes over the original of its source. Where the source itself is in the
  // form, the lines below put the source in that place.
  original_ = source.original_;
  if (original_.field == this) original_ = {};  // it would hold itself
  if (!source.GetName().IsEmpty()) original_.name = source.GetName();
  qvForm* const form = source.GetForm();
  if (!form) return;
  form->ReadTree();
  original_.field = qvRef<qvFieldEx>(&source);
  original_.revision = source.revision_;
  // From the field up to the topmost node, the order in which Restore walks it again.
  for (const Keys* keys = source.keys_.get(); keys; keys = keys->Parent.Get())
    original_.ranks.push_back(keys->rank);
  original_.looks = source.SaveLooks();
  original_.has_all_looks = source.only_look_ == nullptr;
  original_.calculation_index = form->GetCalculationIndex(source);
}

void qvFieldEx::Restore(const Original& original) {
  qvForm* const form = GetForm();
  if (!form) return;
  // Copies of several widgets, restored one after the other, have these in common.
  if (original.looks && restored_looks_.lock() == original.looks) return;
  restored_looks_ = original.looks;
  if (!original.has_all_looks) return RestoreLook(*original.looks->front());
  const SavedLooks looks_of_none;
  const SavedLooks& looks = original.looks ? *original.looks : looks_of_none;
  // Moves along with the widgets and searches only on a mismatch. With the looks A, B, C and the
  // widgets A, C, it stands at B after A, the search takes it to C, and the walk goes on behind
  // that.
  auto saved = looks.begin();
  for (Keys* const widget : keys_->GetWidgets()) {
    const auto is_its = [&](const auto& look) { return look->IsOf(*widget); };
    // They mostly stand in the same order.
    if (saved == looks.end() || !is_its(*saved)) saved = std::ranges::find_if(looks, is_its);
    if (saved == looks.end()) {
      WidgetAdded(*widget);
      continue;
    }
    const qvSavedLook& look = **saved++;
    if (look.IsCurrent(*widget)) continue;
    form->Rerank(*widget, look.GetRank());
    look.ApplyTo(*widget);
  }
  NameWidgets();
  // The ranks above the field belong to its former place in the tree, so they apply only under the
  // former name.
  Keys* keys = original.name.IsEqual(GetName()) ? keys_.get() : nullptr;
  for (std::size_t i = 0; keys && i < original.ranks.size(); ++i, keys = keys->Parent.Get())
    form->Rerank(*keys, original.ranks[i]);
  if (original.calculation_index) form->SetCalculationIndex(*this, original.calculation_index);
}

// The others are as they were.
void qvFieldEx::RestoreLook(const qvSavedLook& look) {
  Keys& widget = look.GetWidget();
  // The widget may belong to another field by now, and then it is left alone.
  if (widget.FindNamed() != keys_.get()) return;
  GetForm()->Rerank(widget, look.GetRank());
  look.ApplyTo(widget);
}

void qvFieldEx::CopyFor(const qvFieldWidget& original) {
  // Makes SaveLooks keep the look of one widget instead of all while the copy is taken. The
  // destructor ends that, since a later copy may need them all.
  struct Only {
    explicit Only(const qvFieldWidget& widget) : field(&widget.GetField()) {
      // A script that formats the text has all of them drawn anew.
      const bool is_alone = field->all_looks_ == 0 && field->keys_->AA.IsEmpty();
      if (is_alone) field->only_look_ = qvRef<Keys>(&widget.GetKeys());
    }
    ~Only() { field->only_look_ = nullptr; }
    const qvRef<qvFieldEx> field;
  };
  const Only widget(original);
  CopyFrom(*widget.field);
}

bool qvFieldEx::CopyFrom(qvObject& source) {
  if (source.GetType() != GetType()) return false;
  if (&source == this) return true;
  const qvRef<qvFieldEx> alive(this);
  auto& other = static_cast<qvFieldEx&>(source);
  // It keeps its own name where another field has that one.
  Rename(other.GetName().IsEmpty() ? other.original_.name : other.GetName());
  {
    const Copying flags(is_being_copied_, other.is_being_copied_);
    if (!qvPDFObject::CopyFrom(source)) return false;
  }

  const qvString before = GetValue();
  CopyState(other);
  // Into the form, Restore puts places and looks back; out of it, the copy only notes where it
  // came from.
  is_in_form_ ? Restore(other.original_) : RememberOriginal(other);
  Changed();
  // Has to follow Changed, which gives a new number: back in its own former state, the field gets
  // the revision of that state again.
  if (other.original_.field == this) revision_ = other.original_.revision;
  qvForm* const form = GetForm();
  if (!form || GetValue().IsEqual(before)) return true;
  form->Calculate();
  return true;
}

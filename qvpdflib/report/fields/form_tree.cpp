// The form as a file has it: finding fields, and mending what is wrong with their tree.
#include <algorithm>

#include "core/streams/kept_stream.h"
#include "pdf/document/annotations/unread_annots.h"
#include "pdf/document/catalog.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/fields/field_lists.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"

namespace {

using Keys = qvPDFAcroFormField;

bool IsOnlyWidget(const Keys& kid) {
  return kid.T.IsEmpty() && kid.Kids.IsEmpty();
}

bool IsField(const qvVariant& subtype) {
  return subtype.IsName("Widget") || subtype.IsName("Sig") || subtype.IsReference();
}

// Whether the way upwards alone says all about the widget. One among very many isn't looked for:
// whoever reads the whole tree has seen them all.
bool IsLinkedUp(Keys& widget) {
  constexpr int most_levels = 64;
  constexpr std::size_t many_kids = 1000;
  Keys* top = &widget;
  for (int level = 0; top->Parent.Get(); ++level, top = top->Parent.Get()) {
    if (level == most_levels) return false;
  }
  if (!widget.FindNamed() || widget.GetFieldType().empty()) return false;
  const Keys* const parent = widget.Parent.Get();
  if (!widget.T.IsEmpty()) return true;
  const std::size_t kids = parent->Kids.GetCount();
  return kids <= many_kids && parent->Kids.Find(&widget) < kids;
}

}  // namespace

qvForm::~qvForm() {
  for (const auto& [keys, field] : fields_)
    field->is_in_form_ = false;
}

qvPDFAcroFormDictionary* qvForm::FindDictionary() const {
  auto* const listed = document_.HasPdf() ? document_.Pdf().GetCatalog().AcroForm.Get() : nullptr;
  return listed ? listed : unlisted_.get();
}

// The list in which it stands, or belongs.
qvPDFObjArray<Keys>& qvForm::GetSiblings(const Keys& keys) {
  return keys.Parent.Get() ? keys.Parent.Get()->Kids : NeedDictionary().Fields;
}

// ---- The tree ----

// It and all below it are in the tree from now on. A kid that is there already is a ring, or
// belongs to two fields.
void qvForm::Note(Keys& top) {
  list_.reset();
  in_tree_.insert(&top);
  // What has a kid now is no widget of those above it any more.
  Keys* above = top.Parent.Get();
  if (above && !IsOnlyWidget(top)) above->has_only_widgets = false;
  while (above && (above = above->Parent.Get()) && above->has_only_widgets)
    above->has_only_widgets = false;
  std::vector<Keys*> waiting{&top};
  while (!waiting.empty()) {
    Keys& keys = *waiting.back();
    waiting.pop_back();
    if (!keys.T.IsEmpty()) {
      const qvString name = keys.GetFullName();
      names_[name.ToWide()].push_back(&keys);
      const auto known = fields_.find(&keys);
      if (known != fields_.end() && !known->second->GetName().IsEqual(name)) {
        known->second->SetName(name);
        known->second->NameWidgets();
      }
    }
    const std::size_t first = waiting.size();
    keys.has_only_widgets = true;
    qvKeepFields(keys.Kids, [&](Keys* kid) {
      if (!kid || !in_tree_.insert(kid).second) return false;
      if (kid->Parent.Get() != &keys) kid->Parent.Set(&keys);
      if (kid->rank == 0) kid->rank = ++last_rank_;
      if (!IsOnlyWidget(*kid)) keys.has_only_widgets = false;
      waiting.push_back(kid);
      return true;
    });
    std::reverse(waiting.begin() + static_cast<std::ptrdiff_t>(first), waiting.end());
  }
}

void qvForm::Forget(Keys& top) {
  list_.reset();
  std::vector<Keys*> waiting{&top};
  while (!waiting.empty()) {
    Keys& keys = *waiting.back();
    waiting.pop_back();
    if (in_tree_.erase(&keys) == 0) continue;
    const auto named = keys.T.IsEmpty() ? names_.end() : names_.find(keys.GetFullName().ToWide());
    if (named != names_.end() && std::erase(named->second, &keys) && named->second.empty())
      names_.erase(named);
    for (std::size_t i = 0; i < keys.Kids.GetCount(); ++i)
      waiting.push_back(keys.Kids.Get(i));
  }
}

// Links it, with the fields that it says are above it, to the tree.
void qvForm::Adopt(Keys& keys) {
  const qvLostReads lost(keys.GetSource());
  std::unordered_set<const Keys*> met;
  std::vector<Keys*> way;
  for (Keys* next = &keys; next && !in_tree_.contains(next); next = next->Parent.Get()) {
    if (!met.insert(next).second) {
      way.back()->Parent.Clear();
      break;
    }
    way.push_back(next);
  }
  if (lost) return;  // one above it is missing, and would lose it
  for (auto one = way.rbegin(); one != way.rend(); ++one) {
    if (in_tree_.contains(*one)) continue;
    // A widget that is its own field has no room for kids.
    Keys* const parent = (*one)->Parent.Get();
    if (parent && parent->Kids.IsEmpty() && !parent->Rect.IsEmpty() && parent->FindNamed())
      Split(GetField(*parent));
    (*one)->rank = ++last_rank_;
    GetSiblings(**one).Add(qvRef<Keys>(*one));
    Note(**one);
  }
}

// A tree that is mended without some of its parts is another one, even when these can be read
// again.
class qvForm::Mending {
 public:
  explicit Mending(qvReportDoc& document) : document_(document), before_(Count()) {}
  ~Mending() { document_.File().lacks_parts |= Count() != before_; }

 private:
  std::uint32_t Count() const { return document_.HasPdf() ? document_.Pdf().CountLostReads() : 0; }

  qvReportDoc& document_;
  std::uint32_t before_;
};

void qvForm::ReadTree() {
  if (std::exchange(is_tree_read_, true)) return;
  const Mending mending(document_);
  qvPDFAcroFormDictionary* const form = FindDictionary();
  if (!form) return;
  had_fields_ = had_fields_ || !form->Fields.IsEmpty();
  // Some programs list kids here too, or only them.
  std::vector<qvRef<Keys>> kids;
  qvKeepFields(form->Fields, [&](Keys* top) {
    const bool is_top = top && !top->Parent.Get() && !in_tree_.contains(top);
    if (is_top) {
      top->rank = ++last_rank_;
      Note(*top);
    } else if (top) {
      kids.emplace_back(top);
    }
    return is_top;
  });
  for (const qvRef<Keys>& kid : kids)
    Adopt(*kid);
  RankCalculations(0);
}

void qvForm::ReadPages() {
  ReadTree();
  if (!document_.HasPdf()) return;
  const qvPDFCatalog& catalog = document_.Pdf().GetCatalog();
  if (are_pages_read_.IsThere(catalog)) return;
  are_pages_read_.SetThere();
  const qvLostReads lost(catalog.GetSource());
  for (std::size_t index = 0; index < document_.GetPageCount(); ++index) {
    const qvPageWork work;
    qvPDFPage* const page = document_.Pdf().GetPagePtr(index);
    for (std::size_t i = 0; page && i < page->GetAnnotCount() && !qvPageWork::IsOver(); ++i) {
      qvVariant room;
      const qvDictionary* const unread = qvFindUnreadAnnot(*page, i, room);
      if (unread && !IsField((*unread)["Subtype"])) continue;
      // Until a save, the page also lists the widgets that were deleted.
      auto* const widget = dynamic_cast<Keys*>(page->GetAnnot(i));
      if (widget && !widget->is_removed && widget->FindNamed()) Adopt(*widget);
    }
    if (!qvPageWork::IsOver()) continue;
    const qvReportDoc::PageReading reading(document_, static_cast<std::int32_t>(index));
    ReportTooMuch();
  }
  if (!lost) return;
  are_pages_read_.SetThere(true);
  list_.reset();
}

void qvForm::ReadAgain() {
  unlisted_ = nullptr;
  in_tree_.clear();
  names_.clear();
  list_.reset();
  is_tree_read_ = needed_appearances_ = false;
  are_pages_read_.Reset();
  if (!fields_.empty()) ReadTree();  // names may have changed
}

// ---- Fields ----

qvFieldEx& qvForm::GetField(Keys& keys) {
  Keys& own = keys.FindNamed() ? *keys.FindNamed() : keys;
  if (const auto known = fields_.find(&own); known != fields_.end()) return *known->second;
  const qvRef<qvFieldEx> field = qvFieldEx::Make(&document_, own);
  field->SetName(own.GetFullName());
  field->is_in_form_ = true;
  fields_.emplace(&own, field);
  return *field;
}

qvFieldEx* qvForm::ReadFieldOf(Keys& widget) {
  if (!is_tree_read_) {
    const qvLostReads lost(widget.GetSource());
    const bool is_linked_up = IsLinkedUp(widget);
    // Whoever asks next may find its field, unless a block of the file can't be read at all.
    if (lost && !qvKeptStream::StaysFailed(widget.GetSource()->GetMainStream().GetStream()))
      return nullptr;
    if (!is_linked_up) ReadTree();
  }
  if (!widget.FindNamed()) return nullptr;
  if (is_tree_read_) Adopt(widget);
  qvFieldEx& field = GetField(widget);
  return field.GetType() == qvObjectTypePlainFormField ? nullptr : &field;
}

qvFieldEx* qvForm::FindInTree(const qvString& full_name) {
  ReadTree();
  const auto named = names_.find(full_name.ToWide());
  return named == names_.end() ? nullptr : &GetField(*named->second.front());
}

qvFieldEx* qvForm::FindField(const qvString& full_name) {
  if (qvFieldEx* const field = FindInTree(full_name)) return field;
  ReadPages();
  return FindInTree(full_name);
}

qvPDFObject* qvForm::FindFieldOrWidget(const qvString& name, Search search) {
  if (qvFieldEx* const field = FindInTree(name)) return field;
  const int point = name.ReverseFindW(u'.');
  const std::u16string number = name.Mid(point + 1).ToWide();
  const bool has_number =
      point > 0 && !number.empty() && number.find_first_not_of(u"0123456789") == number.npos;
  qvFieldEx* const field = has_number ? FindInTree(name.Left(point)) : nullptr;
  qvFieldWidget* const widget =
      field ? field->GetWidget(static_cast<std::size_t>(ReadInteger(number))) : nullptr;
  if (widget || search == Search::Tree) return widget;
  ReadPages();
  return FindFieldOrWidget(name, Search::Tree);
}

// Many a form doesn't list its fields, and has one for each widget.
std::vector<qvRef<qvFieldEx>> qvForm::GetNamesakes(const qvFieldEx& field) {
  return ListNamesakes(field, static_cast<std::size_t>(-1));
}

std::vector<qvRef<qvFieldEx>> qvForm::ListNamesakes(const qvFieldEx& field, std::size_t most) {
  ReadPages();
  std::vector<qvRef<qvFieldEx>> others;
  const auto named = names_.find(field.GetName().ToWide());
  if (named == names_.end()) return others;
  for (Keys* const keys : named->second) {
    qvFieldEx& other = GetField(*keys);
    if (&other != &field && other.GetType() == field.GetType()) others.emplace_back(&other);
    if (others.size() == most) break;
  }
  return others;
}

std::vector<Keys*> qvForm::ListTerminals(Keys& top) {
  ReadTree();
  std::vector<Keys*> terminals;
  std::vector<Keys*> waiting{&top};
  while (!waiting.empty()) {
    Keys& keys = *waiting.back();
    waiting.pop_back();
    const std::vector<Keys*> below = keys.GetFields();
    if (!keys.T.IsEmpty() && (below.empty() || !keys.GetWidgets().empty()))
      terminals.push_back(&keys);
    waiting.insert(waiting.end(), below.rbegin(), below.rend());
  }
  return terminals;
}

const std::vector<Keys*>& qvForm::ListFields() {
  ReadPages();
  if (list_) return *list_;
  std::vector<Keys*> all;
  const qvPDFAcroFormDictionary* const form = FindDictionary();
  for (std::size_t i = 0; form && i < form->Fields.GetCount(); ++i) {
    const std::vector<Keys*> terminals = ListTerminals(*form->Fields.Get(i));
    all.insert(all.end(), terminals.begin(), terminals.end());
  }
  return list_.emplace(std::move(all));
}

// The page that a widget names is only a hint.
void qvForm::ReadPagesOf(const std::vector<qvRef<Keys>>& widgets) {
  qvPDFDocument& pdf = document_.Pdf();
  std::unordered_set<const qvPDFAnnot*> wanted;
  for (const qvRef<Keys>& widget : widgets)
    wanted.insert(widget.get());
  const auto read = [&](std::size_t index) {
    qvPDFPage* const page = pdf.GetPagePtr(index);
    const std::size_t missing = wanted.size();
    for (std::size_t i = 0; page && i < page->GetAnnotCount() && !wanted.empty(); ++i)
      wanted.erase(page->GetAnnot(i));
    if (wanted.size() < missing) document_.GetPage(index)->GetKnownObjects();
  };
  std::unordered_set<const qvPDFPage*> named;
  for (const qvRef<Keys>& widget : widgets) {
    if (!wanted.contains(widget.get())) continue;
    const qvPDFPage* const page = pdf.FindPage(widget->GetSource(), widget->Get("P"));
    if (page && named.insert(page).second) read(pdf.GetPageIndex(page));
  }
  for (std::size_t index = 0; index < pdf.GetPageCount() && !wanted.empty(); ++index)
    read(index);
}

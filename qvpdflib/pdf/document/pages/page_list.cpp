#include "pdf/document/pages/page_list.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/syntax/reading/source.h"

namespace {

constexpr const char* inheritable_keys[] = {"MediaBox", "CropBox", "Rotate", "Resources"};

// A page may stand in a tree more than once; far more pages than objects are no document.
constexpr std::size_t most_pages_per_object = 4;
constexpr std::size_t few_pages = 10'000;

// A value that many pages can share without holding it each.
qvVariant MakeShared(const qvVariant& value, qvPDFSource& source) {
  if (const CVariantArray* box = value.GetArray()) {
    CVariantArray corners = *box;
    if (corners.GetCount() > 4) corners.SetCount(4);
    return qvVariant::Array(std::move(corners));
  }
  if (!value.GetDictionary()) return value;
  auto object = qvMakeRef<qvPDFCoreObject>();
  object->ReadValue(value, &source);
  return qvVariant::Object(std::move(object));
}

std::uint64_t MakeKey(const qvPDFSource* source, std::uint32_t number) {
  return (static_cast<std::uint64_t>(reinterpret_cast<std::uintptr_t>(source)) << 23) ^ number;
}

}  // namespace

// ---- The tree ------------------------------------------------------------------------

const qvDictionary* qvPDFPageList::AsNode(const qvVariant& value) {
  const qvDictionary* keys = value.GetDictionary();
  return keys && keys->Find("Kids") && !(*keys)["Type"].IsName("Page") ? keys : nullptr;
}

// A node whose kids are still being looked at.
struct qvPDFPageList::Walk {
  CVariantArray kids;
  std::vector<bool> is_node;
  // Of a kid that can't be read: the pages that it must have had. They stay as empty ones, so
  // that those behind them keep their numbers.
  std::size_t lost_kid = none;
  std::size_t lost_pages = 0;
  std::size_t next = 0;
  std::uint32_t node = 0;

  Walk(qvPDFSource& source, const qvDictionary& keys);
};

// The counts tell which kids are pages, so that these need not be read: once the nodes among
// them explain the surplus of pages over kids, all others are pages. Nodes with one page or none
// don't show in the surplus. They come in numbers or not at all, so the last and the first kid
// are always looked at; where one hides in between, whoever reads that page finds out.
qvPDFPageList::Walk::Walk(qvPDFSource& source, const qvDictionary& keys) {
  const qvVariant list = source.Resolve(keys["Kids"]);
  if (const CVariantArray* array = list.GetArray()) kids = *array;
  const std::size_t kid_count = kids.GetCount();
  const std::int64_t count = source.Resolve(keys["Count"]).ToInteger64();
  std::int64_t surplus = count - static_cast<std::int64_t>(kid_count);
  bool is_plain = count > 0;
  is_node.resize(kid_count);
  for (std::size_t i = 0; i < kid_count && (i < 2 || surplus != 0 || !is_plain); ++i) {
    const std::size_t kid = i == 0 ? kid_count - 1 : i - 1;
    qvVariant room;
    const qvVariant& value = source.Resolve(kids[kid], room);
    if (value.IsEmpty()) lost_kid = kid;
    const qvDictionary* node = AsNode(value);
    if (!node) continue;
    is_node[kid] = true;
    const std::int64_t pages = source.Resolve((*node)["Count"]).ToInteger64();
    surplus -= pages - 1;
    if (pages <= 1) is_plain = false;
  }
  if (lost_kid != none && surplus > 0 && surplus < source.GetXref().GetXrefSize())
    lost_pages = static_cast<std::size_t>(surplus);
}

std::size_t qvPDFPageList::MostPages(qvPDFSource& source) {
  return few_pages + most_pages_per_object * std::size_t{source.GetXref().GetXrefSize()};
}

bool qvPDFPageList::ReadTree(qvPDFSource& source, std::uint32_t root) {
  return ReadNode(source, root, 0);
}

// Page trees can be deep (a chain of 100,000 nodes), so this is no recursion.
bool qvPDFPageList::ReadNode(qvPDFSource& source, std::uint32_t number, std::uint32_t parent) {
  is_indexed_ = false;
  std::vector<Walk> walks;
  const auto enter = [&](std::uint32_t entered, std::uint32_t above) {
    qvVariant room;
    const qvDictionary* keys = AsNode(source.Resolve(qvVariant::Reference(entered), room));
    if (!keys || !known_nodes_.emplace(&source, entered).second) return false;
    // Many nodes that lead to one list would have it read for each of them.
    const std::uint32_t list = (*keys)["Kids"].GetNumber();
    if (list && !known_nodes_.emplace(&source, list).second) return false;
    walks.emplace_back(source, *keys);
    walks.back().node = AddNode(source, entered, *keys, above);
    return true;
  };
  if (!enter(number, parent)) return false;
  while (!walks.empty() && slots_.size() < MostPages(source)) {
    Walk& walk = walks.back();
    if (walk.next == walk.kids.GetCount()) {
      walks.pop_back();
      continue;
    }
    const std::size_t next = walk.next++;
    const std::uint32_t node = walk.node;
    if (walk.is_node[next]) {
      enter(walk.kids[next].GetNumber(), node);
      continue;
    }
    AddLeaf(walk.kids[next], node);
    for (std::size_t i = 0; next == walk.lost_kid && i < walk.lost_pages; ++i)
      AddLeaf({}, node);
  }
  const auto has_more = [](const Walk& walk) { return walk.next < walk.kids.GetCount(); };
  if (std::ranges::any_of(walks, has_more)) {
    source.GetOwner().SetParseErrorFlags(PDFWarning::SomethingRepaired);
    source.ReportOnce(number, "Document", "Pages", -2, "Far more pages than objects");
  }
  return true;
}

std::uint32_t qvPDFPageList::AddNode(qvPDFSource& source, std::uint32_t number,
                                     const qvDictionary& keys, std::uint32_t parent) {
  Node node{&source, number, nodes_[parent].inherited};
  qvDictionary inherited;
  for (const char* key : inheritable_keys) {
    if (!keys[key].IsEmpty()) inherited.Append(key, MakeShared(keys[key], source));
  }
  if (!inherited.IsEmpty()) {
    for (const auto& [name, value] : inherited_[node.inherited]) {
      if (!inherited.Find(name)) inherited.Append(name, value);
    }
    node.inherited = static_cast<std::uint32_t>(inherited_.size());
    inherited_.push_back(std::move(inherited));
  }
  nodes_.push_back(node);
  return static_cast<std::uint32_t>(nodes_.size() - 1);
}

void qvPDFPageList::AddLeaf(const qvVariant& kid, std::uint32_t node) {
  Slot slot{{}, kid.GetNumber(), node};
  if (const qvDictionary* keys = kid.GetDictionary()) {
    slot.page = document_.CreatePage();
    ReadPage(*slot.page, *keys, slot);
  }
  slots_.push_back(std::move(slot));
}

void qvPDFPageList::Add(qvPDFSource& source, std::uint32_t number) {
  if (nodes_.back().source != &source || nodes_.back().number != 0) AddNode(source, 0, {}, 0);
  slots_.push_back({{}, number, static_cast<std::uint32_t>(nodes_.size() - 1)});
  is_indexed_ = false;
}

// ---- Reading pages -------------------------------------------------------------------

void qvPDFPageList::ReadPage(qvPDFPage& page, qvDictionary keys, const Slot& slot) {
  const Node& node = nodes_[slot.node];
  for (const auto& [name, value] : inherited_[node.inherited]) {
    if (keys[name].IsEmpty()) keys.Set(name, value);
  }
  page.Read(std::move(keys), *node.source, slot.number);
}

// False when a node stood in place of a page, and its pages took that place. One without pages
// counts as an empty page: hosts may have asked for the number of pages already.
bool qvPDFPageList::Load(std::size_t index) {
  const Slot slot = slots_[index];
  qvPDFSource& source = *nodes_[slot.node].source;
  const qvLostReads lost(source);
  qvVariant room;
  const qvVariant& value = source.Resolve(qvVariant::Reference(slot.number), room);
  if (AsNode(value) && !known_nodes_.contains({&source, slot.number})) {
    const auto first = static_cast<std::ptrdiff_t>(slots_.size());
    ReadNode(source, slot.number, slot.node);
    if (slots_.begin() + first == slots_.end()) return false;
    const auto place = slots_.begin() + static_cast<std::ptrdiff_t>(index);
    std::rotate(place, slots_.begin() + first, slots_.end());
    slots_.erase(place + (slots_.end() - slots_.begin() - first));
    return false;
  }
  const qvDictionary* keys = AsNode(value) ? nullptr : value.GetDictionary();
  qvRef<qvPDFPage> page = document_.CreatePage();
  ReadPage(*page, keys ? *keys : qvDictionary(), slot);
  // References to the page lead to this object. A page that stands here twice is two pages.
  qvPDFObjBase* const known = source.GetObject(slot.number);
  if (!known || known->GetObjectType() != page->GetObjectType())
    source.AddObject(slot.number, page);
  if (is_indexed_) by_page_.emplace(page.get(), index);
  if (lost) lost_.push_back(page.get());
  slots_[index].page = std::move(page);
  return true;
}

// Hosts hold the empty page that they got, so that one becomes what it should have been.
void qvPDFPageList::ReadLost(std::size_t index) {
  const Slot slot = slots_[index];
  if (std::erase(lost_, slot.page.get()) == 0) return;
  qvPDFSource& source = *nodes_[slot.node].source;
  const qvLostReads lost(source);
  qvVariant room;
  const qvVariant& value = source.Resolve(qvVariant::Reference(slot.number), room);
  if (lost)
    lost_.push_back(slot.page.get());
  else if (value.GetDictionary())
    ReadPage(*slot.page, *value.GetDictionary(), slot);
}

qvPDFPage* qvPDFPageList::Get(std::size_t index) {
  while (index < slots_.size() && !slots_[index].page)
    Load(index);
  if (index >= slots_.size()) return nullptr;
  if (!lost_.empty()) ReadLost(index);
  return slots_[index].page.get();
}

// ---- Finding pages -------------------------------------------------------------------

void qvPDFPageList::MakeIndex() const {
  if (std::exchange(is_indexed_, true)) return;
  by_number_.clear();
  by_page_.clear();
  for (std::size_t i = 0; i < slots_.size(); ++i) {
    if (slots_[i].number) by_number_.emplace(MakeKey(GetSource(i), slots_[i].number), i);
    if (slots_[i].page) by_page_.emplace(slots_[i].page.get(), i);
  }
}

// Between two changes of the list, few pages are looked for: too few to pay for an index.
std::size_t qvPDFPageList::Find(const qvPDFPage* page) const {
  constexpr std::size_t few_searches = 16;
  if (page && !slots_.empty() && slots_.back().page == page) return slots_.size() - 1;
  if (page && !is_indexed_ && ++searches_ <= few_searches) {
    const auto slot =
        std::ranges::find(slots_, page, [](const Slot& each) { return each.page.get(); });
    return slot != slots_.end() ? static_cast<std::size_t>(slot - slots_.begin()) : none;
  }
  MakeIndex();
  const auto found = by_page_.find(page);
  return found != by_page_.end() ? found->second : none;
}

std::size_t qvPDFPageList::Find(const qvPDFSource* source, std::uint32_t number) const {
  MakeIndex();
  const auto found = by_number_.find(MakeKey(source, number));
  return number != 0 && found != by_number_.end() ? found->second : none;
}

std::size_t qvPDFPageList::FindByPlaceInFile(qvPDFSource* source, std::int64_t place) {
  const auto index = static_cast<std::size_t>(place);
  const std::vector<std::uint32_t>* const order =
      has_changed_ && source ? &ListAsInFile(*source) : nullptr;
  if (!order || order->empty()) return index < GetCount() ? index : none;
  return index < order->size() ? Find(source, (*order)[index]) : none;
}

const std::vector<std::uint32_t>& qvPDFPageList::ListAsInFile(qvPDFSource& source) {
  const auto [known, is_new] = orders_.try_emplace(&source);
  qvPDFPageList pages(document_);
  if (!is_new || !pages.ReadTree(source, FindRoot(source))) return known->second;
  pages.LookThrough({});
  for (std::size_t index = 0; index < pages.GetCount(); ++index)
    known->second.push_back(pages.GetSourceNumber(index));
  return known->second;
}

// ---- Labels ----------------------------------------------------------------------------

static qvRef<qvPDFTree> ReadLabels(qvPDFDocument& document) {
  qvPDFCatalog& catalog = document.GetCatalog();
  qvPDFLink<qvPDFTree> link;
  link.SetOrigin(catalog.GetSource(), "Tree");
  link.SetValue(catalog.Get("PageLabels"));
  return qvRef<qvPDFTree>(link.Get());
}

bool qvPDFPageList::HasLabels() const {
  return !labels_.empty() || !document_.GetCatalog().Get("PageLabels").IsEmpty();
}

qvRef<qvPDFTree> qvPDFPageList::FindLabels(const qvPDFSource& source) const {
  if (document_.GetCatalog().GetSource() == &source) return ReadLabels(document_);
  const auto found = std::ranges::find(labels_, &source, [](const auto& one) { return one.first; });
  return found != labels_.end() ? found->second : nullptr;
}

std::uint32_t qvPDFPageList::FindRoot(const qvPDFSource& source) const {
  const auto node = std::ranges::find(nodes_, &source, &Node::source);
  return node != nodes_.end() ? node->number : 0;
}

// ---- Changing the list -----------------------------------------------------------------

void qvPDFPageList::Insert(std::size_t index, qvRef<qvPDFPage> page) {
  Slot slot{std::move(page), 0, 0};
  searches_ = 0;
  has_changed_ = true;
  // A page that comes back is again what references to its number mean.
  const auto has_source = [&](const Node& node) { return node.source == slot.page->GetSource(); };
  const auto node = std::find_if(nodes_.begin(), nodes_.end(), has_source);
  if (node != nodes_.end()) {
    slot.number = slot.page->GetSourceNumber();
    slot.node = static_cast<std::uint32_t>(node - nodes_.begin());
  }
  if (index < slots_.size() || slot.number)
    is_indexed_ = false;
  else if (is_indexed_)
    by_page_.emplace(slot.page.get(), slots_.size());
  const auto place = slots_.begin() + static_cast<std::ptrdiff_t>(std::min(index, slots_.size()));
  slots_.insert(place, std::move(slot));
}

void qvPDFPageList::Remove(std::size_t index, std::size_t count) {
  if (index >= slots_.size()) return;
  is_indexed_ = false;
  has_changed_ = has_lost_ = true;
  searches_ = 0;
  const auto first = slots_.begin() + static_cast<std::ptrdiff_t>(index);
  const auto last = first + static_cast<std::ptrdiff_t>(std::min(count, slots_.size() - index));
  // What still refers to a page that nobody read finds an object that no save writes.
  for (auto slot = first; slot != last; ++slot) {
    std::erase(lost_, slot->page.get());
    if (slot->page || slot->number == 0) continue;
    if (!removed_page_) removed_page_ = qvMakeRef<qvPDFPage>(document_);
    nodes_[slot->node].source->AddObject(slot->number, removed_page_);
  }
  slots_.erase(first, last);
}

void qvPDFPageList::Move(std::size_t from, std::size_t to) {
  if (from >= slots_.size() || to >= slots_.size()) return;
  is_indexed_ = false;
  has_changed_ = true;
  searches_ = 0;
  // From end to end is no way for a list that gives and takes at both.
  const auto to_end = [&](std::size_t index) { return std::min(index, slots_.size() - index); };
  if (to_end(from) + to_end(to) < (from < to ? to - from : from - to)) {
    Slot moved = std::move(slots_[from]);
    slots_.erase(slots_.begin() + static_cast<std::ptrdiff_t>(from));
    slots_.insert(slots_.begin() + static_cast<std::ptrdiff_t>(to), std::move(moved));
    return;
  }
  const auto begin = slots_.begin();
  const auto source = begin + static_cast<std::ptrdiff_t>(from);
  const auto target = begin + static_cast<std::ptrdiff_t>(to);
  if (from < to)
    std::rotate(source, source + 1, target + 1);
  else
    std::rotate(target, source, source + 1);
}

void qvPDFPageList::RemoveAll() {
  slots_.clear();
  lost_files.clear();
  nodes_.assign(1, Node());
  inherited_.assign(1, {});
  known_nodes_.clear();
  labels_.clear();
  orders_.clear();
  lost_.clear();
  is_indexed_ = has_changed_ = has_lost_ = false;
}

void qvPDFPageList::TakeAll(qvPDFPageList& other) {
  const auto first_node = static_cast<std::uint32_t>(nodes_.size());
  const auto first_inherited = static_cast<std::uint32_t>(inherited_.size());
  for (Node node : other.nodes_) {
    node.inherited += first_inherited;
    nodes_.push_back(node);
  }
  std::move(other.inherited_.begin(), other.inherited_.end(), std::back_inserter(inherited_));
  for (Slot& slot : other.slots_) {
    slot.node += first_node;
    if (slot.page) slot.page->SetDocument(&document_);
    slots_.push_back(std::move(slot));
  }
  known_nodes_.merge(other.known_nodes_);
  std::ranges::move(other.labels_, std::back_inserter(labels_));
  if (const qvRef<qvPDFTree> labels = ReadLabels(other.document_))
    labels_.emplace_back(other.document_.GetCatalog().GetSource(), labels);
  has_changed_ = true;
  has_lost_ |= other.has_lost_;
  other.RemoveAll();
  is_indexed_ = false;
}

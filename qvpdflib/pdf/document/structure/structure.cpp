/*
 * Holds the structure tree of a PDF and the way back from marked content to the elements that own
 * it. Going down, a node loads its kids when they are asked for; a kid is an element, a content
 * item, an object, or a bare content number, for which GetKid gives null. Going back, a
 * StructParents key leads to an entry of the parent tree, and the MCID is the index in that entry.
 * Both ways have to agree, so AddMarkedContent and RemoveMarkedContent change both, while
 * BuildParentTree derives the entries anew from the kids. Content that has a container gets its
 * number only there.
 */
#include "pdf/document/structure/structure.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/structure/user_properties.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"

namespace {
constexpr const char* element_type = "StructTreeElem";   // in the class table
constexpr int most_element_levels = 1000;                // parents may lead in a circle
// An entry of the parent tree is an array as long as its highest number, so one absurd MCID in a
// file would otherwise decide how much memory it takes.
constexpr std::int32_t most_marked_content = 1'000'000;  // on a page
}  // namespace

// ---- Kids ------------------------------------------------------------------------------

void qvPDFStructTreeNode::Clear() {
  qvPDFCoreObject::Clear();
  kids_.RemoveAll();
  has_brackets_ = true;
  has_lost_kids = false;
}

qvPDFStructTreeElement* qvPDFStructTreeNode::GetKid(std::size_t index) {
  qvPDFStructTreeElement* const kid = kids_.Get(index);
  // Ends of the tree stand in place and don't say where.
  if (kid && kid->StandsInPlace()) kid->P.Set(this);
  return kid;
}

// Unlike GetKid, this neither goes through the typed list nor sets P on what it finds.
qvPDFObjBase* qvPDFStructTreeNode::PeekKid(std::size_t index) const {
  const qvVariant& value = kids_.GetValues()[index];
  qvPDFSource* const source = kids_.GetSource();
  return value.IsReference() && source ? source->GetObject(value.GetNumber()) : value.GetObject();
}

void qvPDFStructTreeNode::AddKid(qvRef<qvPDFStructTreeElement> kid) {
  // P has to be set first, as the move in the next line leaves kid empty.
  kid->P.Set(this);
  kids_.Add(std::move(kid));
}

bool qvPDFStructTreeNode::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  if (key.name != "K") return qvPDFCoreObject::ReadSpecialKey(key, value);
  qvVariant room;
  // K may be one kid or an array, and either may be behind a reference, so only the resolved value
  // tells which it is. A single kid is then stored as it was read, so that its reference stays
  // one.
  const qvVariant& found = GetSource() ? GetSource()->Resolve(value, room) : value;
  kids_.SetOrigin(GetSource(), element_type);
  has_brackets_ = found.GetArray() != nullptr;
  if (has_brackets_)
    kids_.SetValues(*found.GetArray());
  else
    kids_.SetValues({value});
  return true;
}

bool qvPDFStructTreeNode::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  if (key.name != "K") return qvPDFCoreObject::WriteSpecialKey(key, stream);
  if (kids_.IsEmpty()) return true;
  // A node that was read with a single bare kid is written like that again, until a second kid
  // makes the array necessary.
  const bool has_brackets = has_brackets_ || kids_.GetCount() > 1;
  stream.WriteString(has_brackets ? "/K [" : "/K ");
  for (const qvVariant& value : kids_.GetValues()) {
    const auto* const kid = dynamic_cast<const qvPDFStructTreeElement*>(value.GetObject());
    // Content items and object references are written inside their parent's K. That is why they
    // have no P in the file and GetKid has to supply it.
    const bool in_place = kid && (kid->IsContent() || kid->IsObject());
    if (!stream.WriteObjectValue(value, kids_.GetSource(), in_place)) return false;
    if (has_brackets) stream.WriteString(" ");
  }
  stream.WriteString(has_brackets ? "]\n" : "\n");
  return !stream.Failed();
}

// ---- Elements --------------------------------------------------------------------------

qvPDFStructTreeElement::qvPDFStructTreeElement(std::string_view structure_type) {
  SetDefaults();
  // Without a structure type, neither Type nor S is set; MakeContent relies on that and sets a
  // Type of its own.
  if (structure_type.empty()) return;
  Type = "StructElem";
  S = structure_type;
}

qvRef<qvPDFStructTreeElement> qvPDFStructTreeElement::MakeContent(qvPDFPage* page,
                                                                  std::int32_t mcid) {
  auto content = qvMakeRef<qvPDFStructTreeElement>();
  content->Type = "MCR";
  content->MCID = mcid;
  content->SetPage(page);
  return content;
}

std::span<const DictionaryEntries> qvPDFStructTreeElement::GetKeyTable() const {
  using enum KeyType;
  using Element = qvPDFStructTreeElement;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Element::Type>(1, "Type", {.since = 13, .help = u"Element, content or object"}),
      Key<Name, &Element::S>(2, "S", {.since = 13, .help = u"What it is"}),
      SpecialKey(3, "P", {.since = 13, .help = u"The one above"}),
      Key<KeyType::Bytes, &Element::ID>(4, "ID", {.since = 13, .help = u"Identifier"}),
      SpecialKey(5, "Pg", {.since = 13, .help = u"Page"}),
      SpecialKey(6, "K", {.since = 13, .help = u"What is below"}),
      Key<Value, &Element::A>(7, "A", {.since = 13, .help = u"Attributes"}),
      Key<Value, &Element::C>(8, "C", {.since = 13, .help = u"Classes of attributes"}),
      Key<Integer, &Element::R>(9, "R", {.since = 13, .help = u"Revision"}),
      Key<String, &Element::T>(10, "T", {.since = 13, .help = u"Title"}),
      Key<String, &Element::Lang>(11, "Lang", {.since = 14, .help = u"Language"}),
      Key<String, &Element::Alt>(12, "Alt", {.since = 13, .help = u"What a picture shows"}),
      Key<String, &Element::E>(13, "E", {.since = 15, .help = u"Abbreviation in full"}),
      Key<String, &Element::ActualText>(14, "ActualText", {.since = 14, .help = u"Its text"}),
      Key<Object, &Element::Stm>(
          15, "Stm",
          {.object_type = "PDFCoreObject", .since = 13, .help = u"Where the content is"}),
      Key<Integer, &Element::MCID>(17, "MCID",
                                   {.standard = -1, .since = 13, .help = u"Its number there"}),
      Key<Object, &Element::Obj>(18, "Obj",
                                 {.object_type = "PDFCoreObject", .since = 13, .help = u"Object"}),
  };
  return keys;
}

bool qvPDFStructTreeElement::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  if (key.name == "P") {
    P.Read(std::move(value), GetSource(), element_type);
    return true;
  }
  if (key.name != "Pg") return qvPDFStructTreeNode::ReadSpecialKey(key, value);
  // The page is kept as it was read and only looked up by GetOwnPage. While has_page_ is false,
  // read_page_ is what counts.
  read_page_ = std::move(value);
  has_page_ = false;
  return true;
}

bool qvPDFStructTreeElement::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  if (key.name == "P") {
    if (!IsContent() && !IsObject()) P.Write(key.name, stream);
  } else if (key.name != "Pg") {
    return qvPDFStructTreeNode::WriteSpecialKey(key, stream);
  } else if (qvPDFPage* const page = page_.get()) {
    stream.WriteKey(key.name, qvVariant::Object(qvRef<qvPDFObjBase>(page)));
  } else if (!has_page_) {
    // A page that nobody has set goes back as it was read. Once SetPage was called, the read value
    // is no longer used, so SetPage(nullptr) makes the key disappear.
    stream.WriteKey(key.name, read_page_, GetSource());
  }
  return !stream.Failed();
}

// Null below the root as well, since that is no element; this is what ends the way up in GetPage.
qvPDFStructTreeElement* qvPDFStructTreeElement::GetParentElement() const {
  return dynamic_cast<qvPDFStructTreeElement*>(P.Get());
}

void qvPDFStructTreeElement::SetPage(qvPDFPage* page) {
  page_ = page;
  has_page_ = true;
  had_page_ = page != nullptr;
}

qvVariant qvPDFStructTreeElement::GetPageValue() const {
  if (!has_page_) return read_page_;
  return page_ ? qvVariant::Object(qvRef<qvPDFObjBase>(page_.get())) : qvVariant();
}

// Only what the element says itself, without asking those above it. A page that was read can be
// found only if the source belongs to a document.
qvPDFPage* qvPDFStructTreeElement::GetOwnPage() const {
  if (has_page_) return page_.get();
  auto* const document =
      GetSource() ? dynamic_cast<qvPDFDocument*>(&GetSource()->GetOwner()) : nullptr;
  return document && !read_page_.IsEmpty() ? document->FindPage(GetSource(), read_page_) : nullptr;
}

// An element without a page of its own has that of the nearest one above it that has one. If the
// parents lead in a circle, the search ends after 1000 levels with null.
qvPDFPage* qvPDFStructTreeElement::GetPage() const {
  const qvPDFStructTreeElement* element = this;
  for (int level = 0; element && level < most_element_levels; ++level) {
    if (qvPDFPage* const page = element->GetOwnPage()) return page;
    element = element->GetParentElement();
  }
  return nullptr;
}

void qvPDFStructTreeElement::SetMCIDContainer(qvMCIDContainer* container) {
  container_ = container;
  qvPDFStructTreeElement* const parent = GetParentElement();
  // The parent gets its type from the container only if it has none yet. So the content must have
  // its parent, as from AddKid, before it gets its container.
  if (container && parent && parent->S.IsEmpty()) parent->S = container->GetStructureType();
}

void qvPDFStructTreeElement::SetMCID(std::int32_t mcid) {
  MCID = mcid;
  // The container has to learn the number too, because it is settled late, when BuildParentTree
  // numbers new content.
  if (qvMCIDContainer* const container = container_.get()) container->SetMCID(mcid);
}

void qvPDFStructTreeElement::AddUserProperty(const qvString& name, const qvString& value) {
  const qvVariant attributes = GetSource() ? GetSource()->Resolve(A) : A;
  // A may be empty, a single attribute object or an array of them. All three become a list here,
  // and a list of one is stored without its array again at the end.
  CVariantArray all;
  if (attributes.GetArray())
    all = *attributes.GetArray();
  else if (!A.IsEmpty())
    all = {A};
  qvPDFLink<qvPDFUserProperties> link;
  link.SetOrigin(GetSource(), "UserProperties");
  const auto add = [&](qvVariant& attribute) {
    link.SetValue(attribute);
    if (!link.Get() || link->O != "UserProperties") return false;
    link->Add(name, value);
    // The loaded object takes the place of the value it came from, so that the added property is
    // in what A holds afterwards.
    attribute = link.GetValue();
    return true;
  };
  // The search stops at the first attribute object whose owner is UserProperties, and only that
  // one gets the property. If there is none, a new one goes to the front: a single Layout object
  // becomes an array of the new object and Layout.
  if (std::none_of(all.begin(), all.end(), add)) {
    link.Set(qvMakeRef<qvPDFUserProperties>());
    link->Add(name, value);
    all.InsertAt(0, link.GetValue());
  }
  A = all.GetCount() == 1 ? all[0] : qvVariant::Array(std::move(all));
}

// ---- The root --------------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFStructTreeRoot::GetKeyTable() const {
  using enum KeyType;
  using Root = qvPDFStructTreeRoot;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Root::Type>(1, "Type",
                             {.standard = "StructTreeRoot", .since = 13, .help = u"Type"}),
      SpecialKey(2, "K", {.since = 13, .help = u"Elements"}),
      Key<Object, &Root::ParentTree>(
          3, "ParentTree",
          {.object_type = "Tree", .since = 13, .help = u"From content to its element"}),
      Key<Object, &Root::IDTree>(4, "IDTree",
                                 {.object_type = "Tree", .since = 13, .help = u"From identifiers"}),
      Key<Integer, &Root::ParentTreeNextKey>(
          5, "ParentTreeNextKey", {.standard = -1, .since = 13, .help = u"Next free key"}),
      Key<Value, &Root::RoleMap>(6, "RoleMap", {.since = 13, .help = u"Meaning of own types"}),
      Key<Value, &Root::ClassMap>(7, "ClassMap", {.since = 13, .help = u"Classes of attributes"}),
  };
  return keys;
}

// Follows the role map from an element's own type to what it stands for. With Chapter mapped to
// Sect and no entry for Sect, a Chapter gives Sect. A type that is mapped to itself ends the
// search, and the limit of steps ends longer circles.
qvName qvPDFStructTreeRoot::GetRole(const qvPDFStructTreeElement& element) const {
  constexpr int most_steps = 8;
  const qvVariant roles = GetSource() ? GetSource()->Resolve(RoleMap) : RoleMap;
  qvName role = element.S;
  for (int step = 0; roles.GetDictionary() && step < most_steps; ++step) {
    const qvVariant& next = (*roles.GetDictionary())[role.View()];
    if (!next.IsName() || role == next.Bytes()) break;
    role = next.Bytes();
  }
  return role;
}

qvPDFStructTreeElement& qvPDFStructTreeRoot::GetDocumentElement() {
  // Only a sole kid counts as the document element, and its role decides, so a type of the file's
  // own that is mapped to Document will do. Otherwise all that is loaded moves below a new one,
  // even if the root was empty.
  qvPDFStructTreeElement* const first = GetKidCount() == 1 ? GetKid(0) : nullptr;
  if (first && GetRole(*first) == "Document") return *first;
  const auto document = qvMakeRef<qvPDFStructTreeElement>("Document");
  for (std::size_t i = 0; i < GetKidCount(); ++i) {
    if (GetKid(i)) document->AddKid(qvRef<qvPDFStructTreeElement>(GetKid(i)));
  }
  // The root lets go of its kids only after the new element holds them; emptied earlier, the loop
  // above would find none. AddKid has already turned their P to the new parent.
  SetKidValues({});
  AddKid(document);
  return *document;
}

// Makes the tree if there is none, so even a mere lookup may give the root a ParentTree.
qvPDFTree& qvPDFStructTreeRoot::GetParentTree() {
  if (!ParentTree.Get()) ParentTree.Set(qvMakeRef<qvPDFTree>(element_type));
  ParentTree->SetTreeName(element_type);
  return *ParentTree.Get();
}

void qvPDFStructTreeRoot::CompleteParentTree(qvPDFDocument& document) {
  // Builds the tree only where there are elements but no entries at all. A single entry, even one
  // with an empty array, is enough to prevent it.
  if (GetKidCount() == 0 || !GetParentTree().GetEntries().empty()) return;
  std::vector<qvPDFPage*> pages;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i)
    pages.push_back(document.GetPagePtr(i));
  BuildParentTree(pages);
}

// Gives the value the next free key and returns that. ParentTreeNextKey of a file may be missing
// or too low, so the highest key in use is asked too: with 5 there and a last key of 7, the new
// key is 8 and the next one 9. An empty tree without a next key starts at 0.
std::int32_t qvPDFStructTreeRoot::AddParentTreeEntry(qvVariant value) {
  qvPDFTree& tree = GetParentTree();
  const auto last = tree.GetEntries().rbegin();
  if (last != tree.GetEntries().rend())
    ParentTreeNextKey =
        std::max(ParentTreeNextKey, static_cast<std::int32_t>(last->first.number) + 1);
  const std::int32_t key = std::max(ParentTreeNextKey, 0);
  tree.Set(std::int64_t{key}, std::move(value));
  ParentTreeNextKey = key + 1;
  return key;
}

// ---- From content to its element ---------------------------------------------------------

// The elements by the numbers of the page's content; some places may be empty.
CVariantArray qvPDFStructTreeRoot::GetPageEntry(const qvPDFPage& page) {
  return GetEntry(page.GetInteger("StructParents"));
}

// Gives a copy of the array, so whoever changes it has to set it in the tree again, as
// AddMarkedContent does. A negative key gives an empty array, as does an entry that is none.
CVariantArray qvPDFStructTreeRoot::GetEntry(std::int32_t key) {
  if (key < 0) return {};
  qvVariant value = GetParentTree().Find(std::int64_t{key});
  if (qvPDFSource* const source = GetParentTree().GetSource()) value = source->Resolve(value);
  // One that was changed is an object.
  if (auto* const object = dynamic_cast<qvPDFCoreObject*>(value.GetObject()))
    value = object->GetContent();
  return value.GetArray() ? *value.GetArray() : CVariantArray();
}

std::size_t qvPDFStructTreeRoot::GetMarkedContentCount(const qvPDFPage& page) {
  return GetPageEntry(page).GetCount();
}

qvRef<qvPDFStructTreeElement> qvPDFStructTreeRoot::FindMarkedContent(const qvPDFPage& page,
                                                                     std::int32_t mcid) {
  const CVariantArray elements = GetPageEntry(page);
  // The number comes from the content and the array from the tree, and nothing makes them fit; a
  // number beyond the end has no element.
  if (mcid < 0 || static_cast<std::size_t>(mcid) >= elements.GetCount()) return {};
  return LoadElement(elements[static_cast<std::size_t>(mcid)]);
}

qvRef<qvPDFStructTreeElement> qvPDFStructTreeRoot::LoadElement(const qvVariant& value) {
  // The link is only there to load the value by the source of the parent tree. The returned
  // reference keeps the element after the link is gone.
  qvPDFLink<qvPDFStructTreeElement> link;
  link.SetOrigin(GetParentTree().GetSource(), element_type);
  link.SetValue(value);
  return qvRef<qvPDFStructTreeElement>(link.Get());
}

// An entry for a page or form has one owner for each number, so the index in the result is the
// MCID, places may be null, and an element with several numbers is there several times. An entry
// for an object such as an annotation is the element itself, which gives a list of one.
std::vector<qvRef<qvPDFStructTreeElement>> qvPDFStructTreeRoot::FindOwners(std::int32_t key) {
  std::vector<qvRef<qvPDFStructTreeElement>> owners;
  for (const qvVariant& value : GetEntry(key))
    owners.push_back(LoadElement(value));
  if (!owners.empty() || key < 0) return owners;
  const qvVariant value = GetParentTree().Find(std::int64_t{key});
  qvPDFSource* const source = GetParentTree().GetSource();
  const qvVariant found = source ? source->Resolve(value) : value;
  if (found.GetDictionary() || found.GetObject()) owners.push_back(LoadElement(value));
  return owners;
}

void qvPDFStructTreeRoot::SetContentStream(std::int32_t key, const qvPDFPage& page,
                                           qvRef<qvPDFCoreObject> form) {
  const CVariantArray owners = GetEntry(key);
  for (std::size_t mcid = 0; mcid < owners.GetCount(); ++mcid) {
    const qvRef<qvPDFStructTreeElement> owner = LoadElement(owners[mcid]);
    for (std::size_t i = 0; owner && i < owner->GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = owner->GetKid(i);
      if (!kid || kid->MCID != static_cast<std::int32_t>(mcid)) continue;
      // It may be another form, which contents must still be able to draw.
      kid->Stm.SetOrigin(kid->Stm.GetSource(), "Image");
      if (!kid->Stm) continue;
      // An element may have content of the same number in several streams, for example number 3 of
      // the page and number 3 of a form. Only that whose stream has this key is meant.
      const bool is_meant = kid->Stm->Get("StructParents").ToInteger(-1) == key;
      // The same form may be drawn on several pages, and content for the others keeps its old
      // stream.
      if (is_meant && (kid->GetPage() ? kid->GetPage() : owner->GetPage()) == &page)
        kid->Stm.Set(form);
    }
  }
}

std::vector<qvRef<qvPDFStructTreeElement>> qvPDFStructTreeRoot::FindContentIn(
    const qvPDFCoreObject& form) {
  std::vector<qvRef<qvPDFStructTreeElement>> found;
  const std::int32_t key = form.Get("StructParents").ToInteger(-1);
  for (const qvRef<qvPDFStructTreeElement>& owner : FindOwners(key)) {
    for (std::size_t i = 0; owner && i < owner->GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = owner->GetKid(i);
      if (!kid || !kid->IsContent()) continue;
      kid->Stm.SetOrigin(kid->Stm.GetSource(), "Image");
      const bool is_there = kid->Stm && kid->Stm->Get("StructParents").ToInteger(-1) == key;
      // An owner of numbers 0 and 1 comes twice, and each time all its kids are looked at, so what
      // was already found has to be left out.
      if (is_there &&
          std::ranges::find(found, kid, &qvRef<qvPDFStructTreeElement>::get) == found.end())
        found.emplace_back(kid);
    }
  }
  return found;
}

qvRef<qvPDFStructTreeElement> qvPDFStructTreeRoot::AddMarkedContent(qvPDFPage& page,
                                                                    std::int32_t mcid) {
  if (mcid < 0) return {};
  // This must come before a new entry is set: with one entry in the tree, CompleteParentTree would
  // do nothing, and the older elements would stay without theirs. It may also change the page's
  // StructParents, which is therefore read only afterwards.
  if (page.GetDocument()) CompleteParentTree(*page.GetDocument());
  if (auto found = FindMarkedContent(page, mcid)) return found;
  auto element = qvMakeRef<qvPDFStructTreeElement>("Span");
  element->SetPage(&page);
  element->AddKid(qvPDFStructTreeElement::MakeContent(&page, mcid));
  AddKid(element);

  CVariantArray elements = GetPageEntry(page);
  // Makes room without cutting off higher numbers. If the entry has 3 places and the MCID is 5, it
  // grows to 6, and places 3 and 4 stay empty.
  elements.SetCount(std::max(elements.GetCount(), static_cast<std::size_t>(mcid) + 1));
  elements[static_cast<std::size_t>(mcid)] = qvVariant::Object(element);
  const std::int32_t key = page.GetInteger("StructParents");
  if (key >= 0)
    GetParentTree().Set(std::int64_t{key}, qvVariant::Array(std::move(elements)));
  else
    page.Set("StructParents",
             qvVariant::Integer(AddParentTreeEntry(qvVariant::Array(std::move(elements)))));
  return element;
}

// The parent tree doesn't say which forms a page draws, so all elements are asked.
void qvPDFStructTreeRoot::RemoveMarkedContent(qvPDFPage& page) {
  std::vector<qvPDFStructTreeNode*> open{this};
  // An element that is reached twice, or from below itself in a damaged file, is visited once, so
  // the walk comes to an end.
  std::unordered_set<const qvPDFStructTreeNode*> known{this};
  while (!open.empty()) {
    qvPDFStructTreeNode* const node = open.back();
    open.pop_back();
    const auto* const owner = dynamic_cast<qvPDFStructTreeElement*>(node);
    // Some programs mark no picture, and leave its element empty.
    if (owner && node->GetKidCount() == 0 && owner->GetPage() == &page)
      node->has_lost_kids = has_lost_kids = true;
    // Goes backwards, because RemoveKid moves those behind it forward and a walk from the front
    // would skip the next one.
    for (std::size_t i = node->GetKidCount(); i-- > 0;) {
      qvPDFStructTreeElement* const kid = node->GetKid(i);
      if (kid && !kid->IsContent()) {
        // Objects such as annotations aren't part of the page's content and keep their place.
        // Elements stay too, even if they lose all their content.
        if (!kid->IsObject() && known.insert(kid).second) open.push_back(kid);
      } else if (owner && (kid && kid->GetPage() ? kid->GetPage() : owner->GetPage()) == &page) {
        node->RemoveKid(i);
        node->has_lost_kids = has_lost_kids = true;
      }
    }
  }
  // The entry stays: some readers refuse a parent tree without any.
  if (const std::int32_t key = page.GetInteger("StructParents"); key >= 0)
    GetParentTree().Set(std::int64_t{key}, qvVariant::Array({}));
}

// Turns the elements to the other page, but leaves the parent tree and the StructParents of both
// pages alone.
void qvPDFStructTreeRoot::ReplacePage(const qvPDFPage& page, qvPDFPage& other) {
  std::vector<qvPDFStructTreeNode*> open{this};
  std::unordered_set<const qvPDFStructTreeNode*> known{this};
  while (!open.empty()) {
    qvPDFStructTreeNode* const node = open.back();
    open.pop_back();
    for (std::size_t i = 0; i < node->GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = node->GetKid(i);
      if (!kid || !known.insert(kid).second) continue;
      // Parents come before their kids here. A kid that only inherits the page already gets the
      // other one through its parent and needs none of its own; one that names the page itself is
      // changed.
      if (kid->GetPage() == &page) kid->SetPage(&other);
      open.push_back(kid);
    }
  }
}

// ---- The parent tree anew ----------------------------------------------------------------

namespace {

// What is numbered together: the content of a page, or of a form that is drawn on pages.
struct ContentList {
  std::map<std::int32_t, qvPDFStructTreeElement*> owners;  // by number
  struct New {
    qvPDFStructTreeElement* content;
    qvPDFStructTreeElement* owner;
  };
  std::vector<New> new_content;  // still without a number

  // New content is numbered behind the highest number in use, as existing numbers stand in the
  // content streams and can't change. With owners for 0, 1 and 4, two new ones get 5 and 6, and
  // the array has 7 places, of which 2 and 3 are empty. Nothing at all gives an empty array.
  CVariantArray Number() {
    std::int32_t next = owners.empty() ? 0 : owners.rbegin()->first + 1;
    for (const New& item : new_content) {
      item.content->SetMCID(next);
      owners.emplace(next++, item.owner);
    }
    CVariantArray elements;
    elements.SetCount(static_cast<std::size_t>(next));
    for (const auto& [mcid, owner] : owners)
      elements[static_cast<std::size_t>(mcid)] =
          qvVariant::Object(qvRef<qvPDFStructTreeElement>(owner));
    return elements;
  }
};

}  // namespace

void qvPDFStructTreeRoot::BuildParentTree(const std::vector<qvPDFPage*>& pages) {
  // Each page gets its list in advance, since take only looks pages up: content on a page that
  // isn't among these is left out, unless it is in a form.
  std::map<qvPDFPage*, ContentList> contents;
  for (qvPDFPage* const page : pages)
    contents[page];
  std::map<qvPDFCoreObject*, ContentList> forms;
  std::vector<std::pair<qvPDFCoreObject*, qvPDFStructTreeElement*>> objects;

  const auto take = [&](qvPDFStructTreeElement& owner, qvPDFStructTreeElement* kid,
                        std::int32_t mcid) {
    if (kid && kid->IsObject()) {
      if (qvPDFCoreObject* const object = kid->Obj.Get()) objects.emplace_back(object, &owner);
      return;
    }
    // A bare number has no page of its own and belongs to that of its owner.
    const auto page = contents.find(kid ? kid->GetPage() : owner.GetPage());
    qvPDFCoreObject* const form = kid ? kid->Stm.Get() : nullptr;
    if (!form && page == contents.end()) return;
    ContentList& list = form ? forms[form] : page->second;
    if (kid && kid->GetMCIDContainer())
      list.new_content.push_back({kid, &owner});
    else if (mcid >= 0 && mcid <= most_marked_content)
      list.owners.emplace(mcid, &owner);
  };
  std::vector<qvPDFStructTreeNode*> open{this};
  std::unordered_set<const qvPDFStructTreeNode*> known{this};
  while (!open.empty()) {
    qvPDFStructTreeNode* const node = open.back();
    open.pop_back();
    auto* const owner = dynamic_cast<qvPDFStructTreeElement*>(node);
    const std::size_t first = open.size();
    for (std::size_t i = 0; i < node->GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = node->GetKid(i);
      if (kid && !kid->IsContent() && !kid->IsObject()) {
        if (known.insert(kid).second) open.push_back(kid);
      } else if (owner) {
        take(*owner, kid, kid ? kid->MCID : node->GetKidMCID(i));
      }
    }
    // The stack gives back the last one first, so the kids just added are turned round: A and B
    // are stored as B, A, and A comes next with all below it, before B. New content is numbered in
    // this order.
    std::reverse(open.begin() + static_cast<std::ptrdiff_t>(first), open.end());
  }

  // A page's key is its index; forms and objects follow.
  ParentTree.Set(qvMakeRef<qvPDFTree>(element_type));
  for (std::size_t i = 0; i < pages.size(); ++i) {
    CVariantArray elements = contents[pages[i]].Number();
    if (elements.IsEmpty()) {
      // The keys are dealt out anew, so an old one left on a page without tags could lead to the
      // entry of another page.
      pages[i]->Remove("StructParents");
      continue;
    }
    const auto key = static_cast<std::int64_t>(i);
    ParentTree->Set(key, qvVariant::Array(std::move(elements)));
    pages[i]->Set("StructParents", qvVariant::Integer(key));
  }
  // This has to be set before forms and objects ask for keys, or they would go on from the count
  // of the old tree. Three pages have the keys 0 to 2, and the first form gets 4.
  ParentTreeNextKey = static_cast<std::int32_t>(pages.size()) + 1;
  for (auto& [form, list] : forms)
    form->Set("StructParents",
              qvVariant::Integer(AddParentTreeEntry(qvVariant::Array(list.Number()))));
  // Here the entry is the element itself and the key is StructParent, without the s, as an object
  // has one owner and no numbers. An object that is named twice ends up with the key of its last
  // owner.
  for (const auto& [object, element] : objects) {
    object->Set("StructParent", qvVariant::Integer(AddParentTreeEntry(
                                    qvVariant::Object(qvRef<qvPDFStructTreeElement>(element)))));
  }
}

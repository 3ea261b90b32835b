/*
 * Gives a page that comes again in a file structure elements of its own. A qvCopiedTags first
 * copies the forms that carry marked content, so that they can have their own keys in the parent
 * tree. ReserveKeys takes such keys early; Write lets Copying make the elements, insert them and
 * fill the parent tree. Write returns a function that undoes this, while the destructor removes
 * the reserved keys. A qvTagsBefore handed from one copy to the next makes each follow the one
 * before.
 */
#include "pdf/document/structure/copied_tags.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/structure/chapters.h"
#include "pdf/document/structure/structure.h"

namespace copied_tags {
namespace {

using Element = qvPDFStructTreeElement;
using Node = qvPDFStructTreeNode;
using Elements = std::unordered_set<const qvPDFObjBase*>;
using Forms = std::map<const qvPDFCoreObject*, qvRef<qvPDFImage>>;
using Keys = std::map<const qvPDFImage*, std::int32_t>;

// Bounds for nesting, so that the work ends in files whose forms or elements go on without end.
constexpr int deepest_form = 8;
constexpr int deepest_element = 200;

// One run for one copy. The constructor gathers the elements with something on the original page
// and on the page before the copy; Run finds the place, copies and links. It refers to members of
// its caller, so it must not outlive the call that made it.
class Copying {
 public:
  Copying(qvPDFStructTreeRoot& root, qvPDFPage& original, qvPDFPage& copy, const Forms& forms,
          const Keys& keys, const qvCopiedTags::Annotations& annotations, qvTagsBefore& before)
      : root_(root),
        original_(original),
        copy_(copy),
        forms_(forms),
        keys_(keys),
        annotations_(annotations),
        before_(before) {
    Meet(original.GetInteger("StructParents"), met_);
    for (const auto& [form, own] : forms) {
      if (!own) continue;
      for (const auto& owner : root_.FindOwners(form->Get("StructParents").ToInteger(-1)))
        if (owner && IsOnOriginal(*owner)) Meet(*owner, met_);
    }
    for (const auto& [annotation, own] : annotations)
      Meet(annotation->Get("StructParent").ToInteger(-1), met_);
    Meet(before.key, met_before_);
    // Without a known page before, the copy goes behind the original itself.
    if (met_before_.empty()) met_before_ = met_;
  }

  std::function<void()> Run() {
    if (met_.empty()) return [] {};
    // Has to be saved before LeaveRoot, which may give the root a new document element.
    const CVariantArray root_kids = root_.GetKidValues();
    const Place place = LeaveRoot(FindPlace());
    CVariantArray copies;
    CopyKids(root_, *place.node, copies, 0, false);
    Insert(copies, place);
    for (auto& [content, owners] : owners_) {
      // A reserved key is set on the content already, so its entry is replaced. Otherwise a key is
      // made now and set on the form, or on the page when content is null.
      const auto known = keys_.find(content);
      if (known != keys_.end()) {
        root_.GetParentTree().Set(std::int64_t{known->second}, qvVariant::Array(std::move(owners)));
        continue;
      }
      const auto key = qvVariant::Integer(AddEntry(qvVariant::Array(std::move(owners))));
      content ? content->Set("StructParents", key) : copy_.Set("StructParents", key);
    }
    // Lets the next copy go behind this one. It must follow the loop above, which sets the keys
    // that are read here.
    if (!copies.IsEmpty()) before_.key = GetKeyOfCopy();
    // The index is that of this moment, so undos of later insertions into the same node have to
    // run first. Kids go from the back: with index 4 and two copies, 5 and then 4. After a new
    // document element, the root gets its former kids again, and they get the root as their
    // parent.
    return [root = qvRef<qvPDFStructTreeRoot>(&root_), node = qvRef<Node>(place.node),
            index = place.index, count = copies.GetCount(), added = std::move(added_keys_),
            root_kids = has_new_document_ ? root_kids : CVariantArray(),
            has_new_document = has_new_document_] {
      for (std::size_t i = count; i-- > 0;)
        node->RemoveKid(index + i);
      if (has_new_document) root->SetKidValues(root_kids);
      for (std::size_t i = 0; has_new_document && i < root->GetKidCount(); ++i) {
        if (Element* const kid = root->GetKid(i)) kid->P.Set(root.get());
      }
      for (const std::int64_t key : added)
        root->GetParentTree().Remove(key);
    };
  }

 private:
  struct Place {
    Node* node;
    std::size_t index;
  };

  // Many copies may follow each other at the end of a long list.
  static void Insert(const CVariantArray& copies, const Place& place) {
    if (place.index == place.node->GetKidCount()) {
      for (const qvVariant& copy : copies)
        place.node->AddKid(qvRef<Element>(static_cast<Element*>(copy.GetObject())));
      return;
    }
    CVariantArray kids = place.node->GetKidValues();
    for (std::size_t i = 0; i < copies.GetCount(); ++i)
      kids.InsertAt(place.index + i, copies[i]);
    place.node->SetKidValues(std::move(kids));
  }

  std::int32_t AddEntry(qvVariant value) {
    // Noted for the undo. Reserved keys aren't, as the destructor sees to them.
    added_keys_.push_back(root_.AddParentTreeEntry(std::move(value)));
    return static_cast<std::int32_t>(added_keys_.back());
  }

  // The page's own, or that of a form there.
  std::int32_t GetKeyOfCopy() const {
    // Returns in the first round, so one piece of content stands for the whole copy. Without
    // marked content, as when just annotations were copied, the answer is -1.
    for (const auto& [content, owners] : owners_) {
      const auto known = keys_.find(content);
      if (known != keys_.end()) return known->second;
      return content ? content->Get("StructParents").ToInteger(-1)
                     : copy_.GetInteger("StructParents");
    }
    return -1;
  }

  // The elements with that key in the parent tree, and all above them. Files may have some that the
  // root doesn't lead to.
  void Meet(std::int32_t key, Elements& met) {
    for (const qvRef<Element>& owner : root_.FindOwners(key))
      if (owner) Meet(*owner, met);
  }

  // Climbs until the root or an element that is met already, and takes in the whole line if it
  // arrives there. A ring or an overlong line stops at deepest_element and adds nothing. So the
  // parents of a met element are met, too.
  void Meet(Element& owner, Elements& met) {
    std::vector<Element*> line;
    Element* next = &owner;
    while (next && !met.contains(next) && line.size() < deepest_element) {
      line.push_back(next);
      next = next->GetParentElement();
    }
    const bool is_below_root =
        next ? met.contains(next) : !line.empty() && line.back()->P.Get() == &root_;
    if (is_below_root) met.insert(line.begin(), line.end());
  }

  static const qvPDFPage* FindPage(const Element& owner, const Element* content) {
    const qvPDFPage* const page = content ? content->GetPage() : nullptr;
    return page ? page : owner.GetPage();
  }

  // Pages often share a list of resources, with forms that only one of them draws.
  bool IsOnOriginal(Element& owner) const {
    for (std::size_t i = 0; i < owner.GetKidCount(); ++i) {
      const Element* const kid = owner.GetKid(i);
      if ((!kid || kid->IsContent()) && FindPage(owner, kid) == &original_) return true;
    }
    return false;
  }

  // ---- What is shared ----

  // Each element is asked once, so that rings of them end.
  bool HasContent(Element& element, int level = 0) {
    // The entry is false while the element is being looked through, which is what a ring finds.
    // The reference stays valid while the recursion adds to the map.
    const auto [known, is_new] = has_content_.try_emplace(&element, false);
    if (!is_new || level == deepest_element) return known->second;
    bool& has_content = known->second;
    for (std::size_t i = 0; i < element.GetKidCount() && !has_content; ++i) {
      Element* const kid = element.GetKid(i);
      has_content = !kid || kid->IsContent() || kid->IsObject() || HasContent(*kid, level + 1);
    }
    return has_content;
  }

  static bool HasOwnContent(Node& node) {
    for (std::size_t i = 0; i < node.GetKidCount(); ++i) {
      // A kid given by reference is passed over without being read and doesn't count as content.
      if (node.GetKidValues()[i].IsReference()) continue;
      const Element* const kid = node.GetKid(i);
      if (!kid || kid->IsContent() || kid->IsObject()) return true;
    }
    return false;
  }

  // A chapter that other pages belong to as well, and the document, take the copies up.
  bool IsShared(Element& element) {
    // Decides whether an element is copied itself or just what it holds. A Sect with paragraphs of
    // pages 1 and 2 is shared, so it can take up the copied paragraph of page 1; a Sect with page
    // 1 alone is copied whole. A shared chapter makes the chapter above it shared as well. Content
    // directly in the element rules this out, even for the document.
    const auto [known, is_new] = shared_.try_emplace(&element, false);
    if (!is_new) return known->second;
    const qvName role = root_.GetRole(element);
    if (!qvIsChapter(role.View()) || HasOwnContent(element)) return false;
    bool is_shared = role == "Document";
    for (std::size_t i = 0; i < element.GetKidCount() && !is_shared; ++i) {
      Element* const met = FindMetKid(element, i);
      Element* const kid = met ? met : element.GetKid(i);
      if (!kid || kid->IsContent() || kid->IsObject()) continue;
      is_shared = met ? IsShared(*met) : HasContent(*kid);
    }
    return shared_[&element] = is_shared;
  }

  // Null for one that has nothing on the page; it isn't read to find that out.
  Element* FindMetKid(Node& node, std::size_t index) const { return FindKid(node, index, met_); }

  static Element* FindKid(Node& node, std::size_t index, const Elements& met) {
    // PeekKid is used so that unread kids stay unread. The cast holds because these sets are
    // filled with elements alone.
    qvPDFObjBase* const kid = node.PeekKid(index);
    return kid && met.contains(kid) ? static_cast<Element*>(kid) : nullptr;
  }

  // Of a chapter that was begun anew for an earlier copy, the one that the file has.
  Element& GetOriginal(Element& element) const {
    const auto found = before_.chapters.find(&element);
    return found == before_.chapters.end() ? element : *found->second;
  }

  // Behind the last kid with something on the page before the copy.
  std::size_t FindIndex(Node& node) const {
    // With five kids, of which those at 1 and 2 are met, this gives 3; without a met one it gives
    // 0.
    std::size_t index = node.GetKidCount();
    while (index > 0 && !FindKid(node, index - 1, met_before_))
      --index;
    return index;
  }

  // Null for one that the copies can't go into.
  Element* GetChapter(Element& element) {
    Element& original = GetOriginal(element);
    return met_.contains(&original) && IsShared(original) ? &original : nullptr;
  }

  // Does anything stand in the chapter behind the page before the copy?
  bool GoesOn(Element& chapter, int level) {
    const std::size_t index = FindIndex(chapter);
    if (index < chapter.GetKidCount()) return true;
    Element* const last = index > 0 ? FindKid(chapter, index - 1, met_before_) : nullptr;
    return last && level < deepest_element && GetChapter(*last) && GoesOn(*last, level + 1);
  }

  // True when nothing of the original page stands in the node before this kid, so that the copy
  // begins in it.
  bool IsFirstMet(Node& node, const Element& kid) const {
    std::size_t index = 0;
    while (index < node.GetKidCount() && !FindMetKid(node, index))
      ++index;
    return index < node.GetKidCount() && FindMetKid(node, index) == &kid;
  }

  // Behind the page before the copy, in those chapters that go on there or that the copy begins in.
  Place FindPlace() {
    // Goes down from the root along the last met kid. The node of the place may be a chapter begun
    // for an earlier copy; original is its counterpart, which met_ and IsShared know. If page 2
    // ends chapter 1 and a page of chapter 3 is repeated behind it, the way stops above the
    // chapters, and the place is between 1 and 2.
    Place place{&root_, 0};
    Node* original = &root_;
    for (int level = 0;; ++level) {
      place.index = FindIndex(*place.node);
      Element* const last =
          place.index > 0 ? FindKid(*place.node, place.index - 1, met_before_) : nullptr;
      Element* const chapter = last && level < deepest_element ? GetChapter(*last) : nullptr;
      if (!chapter || !(GoesOn(*last, level) || IsFirstMet(*original, *chapter))) return place;
      entered_.insert(chapter);
      place.node = last;
      original = chapter;
    }
  }

  // Readers want a single element there.
  Place LeaveRoot(const Place& place) {
    if (place.node != &root_) return place;
    Element& document = root_.GetDocumentElement();
    // A document element that wasn't met counts as new. It is then marked as met and shared, so
    // that CopyKids walks through it, and the index found among the root's kids is kept as far as
    // it fits. One that was met takes the copies at its end.
    has_new_document_ = met_.insert(&document).second;
    entered_.insert(&document);
    if (!has_new_document_) return {&document, document.GetKidCount()};
    shared_[&document] = true;
    return {&document, std::min(place.index, document.GetKidCount())};
  }

  // ---- Copying ----

  // Of the root and of what is shared. Chapters below the place of the copies begin anew.
  void CopyKids(Node& shared, Node& parent, CVariantArray& copies, int level, bool is_below) {
    for (std::size_t i = 0; i < shared.GetKidCount() && level < deepest_element; ++i) {
      Element* const kid = FindMetKid(shared, i);
      if (!kid) continue;
      // A shared kid that is listed a second time also goes to CopyElement, which returns null for
      // it because it is in copied_ already.
      if (!IsShared(*kid) || !copied_.insert(kid).second) {
        AddKid(CopyElement(*kid, level + 1), parent, copies);
      } else if (is_below && !entered_.contains(kid)) {
        AddKid(BeginChapter(*kid, level + 1), parent, copies);
      } else {
        // From the node that takes the copies downwards, shared chapters that don't lead to the
        // place begin anew. The cast holds because LeaveRoot has put an element in place of the
        // root.
        const bool is_place = &GetOriginal(static_cast<Element&>(parent)) == kid;
        CopyKids(*kid, parent, copies, level + 1, is_below || is_place);
      }
    }
  }

  // Makes a chapter with the properties of the original but just the kids of this page, or null
  // when there are none. It is noted with its original, so that a later copy can go on in it.
  qvRef<Element> BeginChapter(Element& original, int level) {
    auto chapter = qvMakeRef<Element>();
    if (!chapter->CopyFrom(original)) return nullptr;
    chapter->ID.clear();
    chapter->SetPage(&copy_);
    CVariantArray kids;
    CopyKids(original, *chapter, kids, level, true);
    if (kids.IsEmpty()) return nullptr;
    chapter->SetKidValues(std::move(kids));
    before_.chapters.emplace(chapter.get(), &original);
    return chapter;
  }

  qvRef<Element> CopyElement(Element& element, int level) {
    auto copy = qvMakeRef<Element>();
    // Null for an element that was copied before, which also ends rings.
    if (level >= deepest_element || !copied_.insert(&element).second || !copy->CopyFrom(element))
      return nullptr;
    copy->ID.clear();  // there can be only one
    copy->SetPage(&copy_);
    CVariantArray kids;
    // Elements whose content is all on other pages are left out. Those without any content are
    // kept, so that a row doesn't lose its empty cells.
    for (std::size_t i = 0; i < element.GetKidCount(); ++i) {
      Element* const kid = element.GetKid(i);
      if (!kid || kid->IsContent())
        CopyContent(element, kid, kid ? kid->MCID : element.GetKidMCID(i), *copy, kids);
      else if (kid->IsObject())
        CopyObject(*kid, *copy, kids);
      else if (met_.contains(kid) || !HasContent(*kid))  // such as the cells of a row
        AddKid(CopyElement(*kid, level + 1), *copy, kids);
    }
    // Such as the one for a field that the copy hasn't got.
    if (kids.IsEmpty() && element.GetKidCount() > 0) return nullptr;
    copy->SetKidValues(std::move(kids));
    return copy;
  }

  static void AddKid(const qvRef<Element>& kid, Node& parent, CVariantArray& kids) {
    if (!kid) return;
    kid->P.Set(&parent);
    kids.Add(qvVariant::Object(kid));
  }

  void CopyContent(Element& owner, Element* content, std::int32_t mcid, Element& copy,
                   CVariantArray& kids) {
    if (FindPage(owner, content) != &original_ || mcid < 0) return;
    qvPDFImage* form = nullptr;
    if (qvPDFCoreObject* const stream = content ? content->Stm.Get() : nullptr) {
      const auto found = forms_.find(stream);
      form = found == forms_.end() ? nullptr : found->second.get();
      if (!form) return;
      // Content of a form needs a reference that names the copied form. A bare number, as below,
      // belongs to the page that the element around it names.
      const auto in_form = Element::MakeContent(&copy_, mcid);
      in_form->Stm.Set(qvRef<qvPDFCoreObject>(form));
      AddKid(in_form, copy, kids);
    } else {
      kids.Add(qvVariant::Integer(mcid));
    }
    SetOwner(form, mcid, copy);
  }

  // Those that a broken file numbers wildly have no place in its own parent tree either.
  void SetOwner(qvPDFImage* form, std::int32_t mcid, Element& owner) {
    constexpr std::size_t most = 1'000'000;
    // The number of the mark is the index: marks 0 and 3 make a list of four, with 1 and 2 left
    // empty.
    CVariantArray& owners = owners_[form];
    const auto place = static_cast<std::size_t>(mcid);
    if (place >= most) return;
    if (place >= owners.GetCount()) owners.SetCount(place + 1);
    owners[place] = qvVariant::Object(qvRef<Element>(&owner));
  }

  void CopyObject(Element& object, Element& copy, CVariantArray& kids) {
    // An annotation may have several copies, each with its own reference. One without a copy adds
    // no kid, which can leave the element empty and so drop it.
    const auto [first, end] = annotations_.equal_range(dynamic_cast<qvPDFAnnot*>(object.Obj.Get()));
    for (auto found = first; found != end; ++found) {
      auto reference = qvMakeRef<Element>();
      reference->Type = "OBJR";
      reference->SetPage(&copy_);
      reference->Obj.Set(found->second);
      AddKid(reference, copy, kids);
      // The key of what both pages have leads to the original's element.
      if (found->second.get() == found->first) continue;
      found->second->Set("StructParent",
                         qvVariant::Integer(AddEntry(qvVariant::Object(qvRef<Element>(&copy)))));
    }
  }

  qvPDFStructTreeRoot& root_;
  qvPDFPage& original_;
  qvPDFPage& copy_;
  const Forms& forms_;
  const Keys& keys_;
  const qvCopiedTags::Annotations& annotations_;
  qvTagsBefore& before_;
  Elements met_;         // with something on the page, or above such
  Elements met_before_;  // the same of the page before the copy
  Elements entered_;     // shared ones that lead to the place of the copies
  std::map<const Element*, bool> shared_;
  std::map<const Element*, bool> has_content_;
  // Elements that were copied, begun anew or walked through in this run.
  Elements copied_;
  // The new entries of the parent tree, by form; null is the page's own content.
  std::map<qvPDFImage*, CVariantArray> owners_;
  std::vector<std::int64_t> added_keys_;
  bool has_new_document_ = false;
};

}  // namespace
}  // namespace copied_tags

qvCopiedTags::qvCopiedTags(qvPDFPage& original, qvPDFPage& copy)
    : original_(&original), copy_(&copy) {
  qvPDFDocument* const document = copy.GetDocument();
  // Without a document or a structure, root_ stays null, and reserving and writing do nothing.
  root_ = document ? document->GetCatalog().StructTreeRoot.Get() : nullptr;
  if (!root_) return;
  // The owners of content are looked up in the parent tree, so it is completed before anything
  // else.
  root_->CompleteParentTree(*document);
  CopyForms(copy.GetResourceMap(), 0);
}

qvCopiedTags::~qvCopiedTags() {
  for (const auto& [content, key] : keys_) {
    if (root_) root_->GetParentTree().Remove(std::int64_t{key});
  }
}

bool qvCopiedTags::CopyForms(qvResourceMap& resources, int level) {
  if (level == copied_tags::deepest_form) return false;
  bool has_copied = false;
  // Walks a copy of the links, since SetAt changes the map.
  for (const auto& [key, link] : qvResourceMap::Links(resources.GetLinks())) {
    auto* const form =
        key.type == ResourceType::XObject ? dynamic_cast<qvPDFImage*>(link.Get()) : nullptr;
    const qvRef<qvPDFImage> copy = form && form->IsForm() ? CopyForm(*form, level) : nullptr;
    if (!copy) continue;
    resources.SetAt(key.name, copy);
    has_copied = true;
  }
  return has_copied;
}

qvRef<qvPDFImage> qvCopiedTags::CopyForm(qvPDFImage& form, int level) {
  // The null entry made here ends rings, and a form named in several places gets the same copy in
  // each. It stays null when neither the form nor one inside it has tags; the page then keeps
  // using the original.
  const auto [known, is_new] = forms_.try_emplace(&form);
  if (!is_new) return known->second;
  qvResourceMap resources = form.GetResources();
  const bool has_copied = CopyForms(resources, level + 1);
  if (!has_copied && form.Get("StructParents").IsEmpty()) return nullptr;
  auto copy = qvMakeRef<qvPDFImage>();
  if (!copy->CopyFrom(form)) return nullptr;
  // That key leads to the elements of the original. ReserveKeys or the run sets a new one.
  copy->Remove("StructParents");
  if (has_copied) copy->GetResources() = std::move(resources);
  return forms_[&form] = copy;
}

void qvCopiedTags::ReserveKeys() {
  if (!root_) return;
  const auto reserve = [&](const qvPDFImage* content) {
    // The empty list holds the number until the run replaces it, so the page can carry its key
    // before its elements exist.
    const std::int32_t key = root_->AddParentTreeEntry(qvVariant::Array({}));
    keys_.emplace(content, key);
    return qvVariant::Integer(key);
  };
  if (original_->GetInteger("StructParents") >= 0) copy_->Set("StructParents", reserve(nullptr));
  for (const auto& [form, copy] : forms_) {
    if (copy && !form->Get("StructParents").IsEmpty())
      copy->Set("StructParents", reserve(copy.get()));
  }
}

std::function<void()> qvCopiedTags::Write(qvTagsBefore& before) {
  if (!root_) return [] {};
  return copied_tags::Copying(*root_.get(), *original_, *copy_, forms_, keys_, annotations, before)
      .Run();
}

std::function<void()> qvCopiedTags::Write() {
  // The original counts as the page before, so the copy follows it directly. What the run notes
  // for a next copy is dropped.
  qvTagsBefore before{original_->GetInteger("StructParents")};
  return Write(before);
}

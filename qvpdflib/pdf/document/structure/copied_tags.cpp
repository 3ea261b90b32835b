#include "pdf/document/structure/copied_tags.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/source.h"

namespace copied_tags {
namespace {

using Element = qvPDFStructTreeElement;
using Node = qvPDFStructTreeNode;
using Forms = std::map<const qvPDFCoreObject*, qvRef<qvPDFImage>>;

constexpr int deepest_form = 8;
constexpr int deepest_element = 200;

qvPDFStructTreeRoot* FindStructure(qvPDFPage& page) {
  return page.GetDocument() ? page.GetDocument()->GetCatalog().StructTreeRoot.Get() : nullptr;
}

class Copying {
 public:
  Copying(qvPDFStructTreeRoot& root, qvPDFPage& original, qvPDFPage& copy, const Forms& forms,
          const qvPDFPage::AnnotCopies& annotations)
      : root_(root), original_(original), copy_(copy), forms_(forms), annotations_(annotations) {
    Meet(original.GetInteger("StructParents"));
    for (const auto& [form, own] : forms) {
      if (own) Meet(form->Get("StructParents").ToInteger(-1));
    }
    for (const auto& [annotation, own] : annotations)
      Meet(annotation->Get("StructParent").ToInteger(-1));
  }

  void Run() {
    if (met_.empty()) return;
    const Place place = FindPlace();
    CVariantArray copies;
    CopyKids(root_, *place.node, copies, 0);
    CVariantArray kids = place.node->GetKidValues();
    for (std::size_t i = 0; i < copies.GetCount(); ++i)
      kids.InsertAt(place.index + i, copies[i]);
    place.node->SetKidValues(std::move(kids));
    for (auto& [content, owners] : owners_) {
      const auto key =
          qvVariant::Integer(root_.AddParentTreeEntry(qvVariant::Array(std::move(owners))));
      content ? content->Set("StructParents", key) : copy_.Set("StructParents", key);
    }
  }

 private:
  struct Place {
    Node* node;
    std::size_t index;
  };

  // The elements with that key in the parent tree, and all above them. Files may have some that the
  // root doesn't lead to.
  void Meet(std::int32_t key) {
    for (const qvRef<Element>& owner : root_.FindOwners(key)) {
      std::vector<Element*> line;
      Element* next = owner.get();
      while (next && !met_.contains(next) && line.size() < deepest_element) {
        line.push_back(next);
        next = next->GetParentElement();
      }
      const bool is_below_root =
          next ? met_.contains(next) : !line.empty() && line.back()->P.Get() == &root_;
      if (is_below_root) met_.insert(line.begin(), line.end());
    }
  }

  // ---- What is shared ----

  // The standard type that an element's own one stands for.
  qvName GetRole(const Element& element) const {
    constexpr int most_steps = 8;
    const qvVariant roles =
        root_.GetSource() ? root_.GetSource()->Resolve(root_.RoleMap) : root_.RoleMap;
    qvName role = element.S;
    for (int step = 0; roles.GetDictionary() && step < most_steps; ++step) {
      const qvVariant& next = (*roles.GetDictionary())[role.View()];
      if (!next.IsName() || role == next.Bytes()) break;
      role = next.Bytes();
    }
    return role;
  }

  // Each element is asked once, so that rings of them end.
  bool HasContent(Element& element, int level = 0) {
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
      if (node.GetKidValues()[i].IsReference()) continue;
      const Element* const kid = node.GetKid(i);
      if (!kid || kid->IsContent() || kid->IsObject()) return true;
    }
    return false;
  }

  // A chapter that other pages belong to as well, and the document, take the copies up.
  bool IsShared(Element& element) {
    constexpr std::string_view groups[] = {"Document", "DocumentFragment", "Part",   "Art", "Sect",
                                           "Div",      "NonStruct",        "Private"};
    const auto [known, is_new] = shared_.try_emplace(&element, false);
    if (!is_new) return known->second;
    const qvName role = GetRole(element);
    if (std::ranges::find(groups, role.View()) == std::end(groups) || HasOwnContent(element))
      return false;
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
  Element* FindMetKid(Node& node, std::size_t index) const {
    auto* const kid = dynamic_cast<Element*>(node.PeekKid(index));
    return kid && met_.contains(kid) ? kid : nullptr;
  }

  // Behind the last element of the original.
  Place FindPlace() {
    Place place{&root_, 0};
    for (int level = 0;; ++level) {
      std::size_t index = place.node->GetKidCount();
      while (index > 0 && !FindMetKid(*place.node, index - 1))
        --index;
      place.index = index;
      Element* const last = index > 0 ? FindMetKid(*place.node, index - 1) : nullptr;
      if (!last || level == deepest_element || !IsShared(*last)) return place;
      place.node = last;
    }
  }

  // ---- Copying ----

  // Of the root and of what is shared.
  void CopyKids(Node& shared, Node& parent, CVariantArray& copies, int level) {
    for (std::size_t i = 0; i < shared.GetKidCount() && level < deepest_element; ++i) {
      Element* const kid = FindMetKid(shared, i);
      if (!kid) continue;
      if (IsShared(*kid) && copied_.insert(kid).second)
        CopyKids(*kid, parent, copies, level + 1);
      else
        AddKid(CopyElement(*kid, level + 1), parent, copies);
    }
  }

  qvRef<Element> CopyElement(Element& element, int level) {
    auto copy = qvMakeRef<Element>();
    if (level >= deepest_element || !copied_.insert(&element).second || !copy->CopyFrom(element))
      return nullptr;
    copy->ID.clear();  // there can be only one
    copy->SetPage(&copy_);
    CVariantArray kids;
    for (std::size_t i = 0; i < element.GetKidCount(); ++i) {
      Element* const kid = element.GetKid(i);
      if (!kid || kid->IsContent())
        CopyContent(element, kid, kid ? kid->MCID : element.GetKidMCID(i), *copy, kids);
      else if (kid->IsObject())
        CopyObject(*kid, *copy, kids);
      else if (met_.contains(kid) || !HasContent(*kid))  // such as the cells of a row
        AddKid(CopyElement(*kid, level + 1), *copy, kids);
    }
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
    const qvPDFPage* const page =
        content && content->GetPage() ? content->GetPage() : owner.GetPage();
    if (page != &original_ || mcid < 0) return;
    qvPDFImage* form = nullptr;
    if (qvPDFCoreObject* const stream = content ? content->Stm.Get() : nullptr) {
      const auto found = forms_.find(stream);
      form = found == forms_.end() ? nullptr : found->second.get();
      if (!form) return;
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
    CVariantArray& owners = owners_[form];
    const auto place = static_cast<std::size_t>(mcid);
    if (place >= most) return;
    if (place >= owners.GetCount()) owners.SetCount(place + 1);
    owners[place] = qvVariant::Object(qvRef<Element>(&owner));
  }

  void CopyObject(Element& object, Element& copy, CVariantArray& kids) {
    const auto found = annotations_.find(dynamic_cast<qvPDFAnnot*>(object.Obj.Get()));
    if (found == annotations_.end()) return;
    auto reference = qvMakeRef<Element>();
    reference->Type = "OBJR";
    reference->SetPage(&copy_);
    reference->Obj.Set(found->second);
    AddKid(reference, copy, kids);
    found->second->Set(
        "StructParent",
        qvVariant::Integer(root_.AddParentTreeEntry(qvVariant::Object(qvRef<Element>(&copy)))));
  }

  qvPDFStructTreeRoot& root_;
  qvPDFPage& original_;
  qvPDFPage& copy_;
  const Forms& forms_;
  const qvPDFPage::AnnotCopies& annotations_;
  std::unordered_set<const Element*> met_;  // with something on the page, or above such
  std::map<const Element*, bool> shared_;
  std::map<const Element*, bool> has_content_;
  std::unordered_set<const Element*> copied_;
  // The new entries of the parent tree, by form; null is the page's own content.
  std::map<qvPDFImage*, CVariantArray> owners_;
};

}  // namespace
}  // namespace copied_tags

qvCopiedTags::qvCopiedTags(qvPDFPage& original, qvPDFPage& copy)
    : original_(original), copy_(copy) {
  if (copied_tags::FindStructure(copy)) CopyForms(copy.GetResourceMap(), 0);
}

bool qvCopiedTags::CopyForms(qvResourceMap& resources, int level) {
  if (level == copied_tags::deepest_form) return false;
  bool has_copied = false;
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
  const auto [known, is_new] = forms_.try_emplace(&form);
  if (!is_new) return known->second;
  qvResourceMap resources = form.GetResources();
  const bool has_copied = CopyForms(resources, level + 1);
  if (!has_copied && form.Get("StructParents").IsEmpty()) return nullptr;
  auto copy = qvMakeRef<qvPDFImage>();
  if (!copy->CopyFrom(form)) return nullptr;
  copy->Remove("StructParents");
  if (has_copied) copy->GetResources() = std::move(resources);
  return forms_[&form] = copy;
}

void qvCopiedTags::Write(const qvPDFPage::AnnotCopies& annotations) {
  qvPDFStructTreeRoot* const root = copied_tags::FindStructure(copy_);
  if (root) copied_tags::Copying(*root, original_, copy_, forms_, annotations).Run();
}

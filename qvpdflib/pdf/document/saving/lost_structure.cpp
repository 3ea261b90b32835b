/*
 * Takes lost pages and lost content out of the structure tree, in three steps that can be called
 * apart. qvLeaveOutStructure removes kids on lost pages, then the elements left without content,
 * then their entries in the parent and ID trees. It marks the nodes that lost kids, and
 * qvLeaveOutLostTexts reads these marks together with lost_tags, so it has to run later; it
 * removes texts that speak of content no longer there. qvTagInstead lets other annotations take
 * the place of one in its element. All of them change the live nodes and leave steps in the
 * alternates that undo it.
 */
#include "pdf/document/saving/lost_structure.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/saving/alternates.h"
#include "pdf/document/saving/lost_places.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/source.h"

namespace {

using Node = qvPDFStructTreeNode;
using Elements = std::unordered_set<const qvPDFObjBase*>;

// A node whose kids are being looked at.
struct Visit {
  Node* node;
  qvVariant value;  // by which the one above leads to it
  // Handed down to kids that name no page of their own.
  bool is_on_lost_page;
  // The length of the list of empty elements when this node was opened; whatever is added behind
  // that index lies below the node.
  std::size_t first_empty;  // that may stand below it
  std::size_t next = 0;
  CVariantArray kept = {};
  bool has_content = false;  // that stays
  bool has_lost = false;     // any
};

void KeepOnly(Node& node, CVariantArray kept, qvPDFAlternates& alternates) {
  // The old kids are copied into this step before the new ones are set, otherwise there would be
  // nothing to put back.
  alternates.PutBackLater(
      [node = qvRef<Node>(&node), all = node.GetKidValues()] { node->SetKidValues(all); });
  node.SetKidValues(std::move(kept));
}

void NoteLoss(Node& node, qvPDFAlternates& alternates) {
  // Only the call that really changes the mark adds a step to undo it, so a mark that was there
  // before stays there afterwards.
  if (std::exchange(node.has_lost_kids, true)) return;
  alternates.PutBackLater([node = qvRef<Node>(&node)] { node->has_lost_kids = false; });
}

// Structures can be deep, so this is no recursion. Answers the elements that are gone.
Elements TakeOutContent(qvPDFStructTreeRoot& root, const qvPDFLostPlaces& places,
                        qvPDFAlternates& alternates) {
  // A kid's own page decides. One without a page, such as a bare content number that has no
  // object, follows the node above it.
  const auto is_lost = [&](qvPDFStructTreeElement* kid, bool is_above) {
    if (kid && kid->HasLostPage()) return true;
    const qvVariant page = kid ? kid->GetPageValue() : qvVariant();
    return page.IsEmpty() ? is_above : places.IsLostPage(page, kid->GetSource());
  };
  Elements gone;
  // Holds the root from the start, so that a kid leading back up to it or to another open node is
  // not walked again and the loop ends.
  Elements known{&root};
  // Elements without any content, such as cells of a row: they go with the rest of that.
  std::vector<const qvPDFObjBase*> empty;
  std::vector<Visit> open;
  open.push_back({&root, {}, false, 0});
  while (!open.empty()) {
    // This reference is good only until the next push_back, which may move the stack. Index and
    // value are therefore taken first, and nothing uses it after a kid is opened.
    Visit& visit = open.back();
    if (visit.next < visit.node->GetKidCount()) {
      const std::size_t index = visit.next++;
      qvPDFStructTreeElement* const kid = visit.node->GetKid(index);
      const qvVariant value = visit.node->GetKidValues()[index];
      const bool is_kid_lost = is_lost(kid, visit.is_on_lost_page);
      const bool is_element = kid && !kid->IsContent() && !kid->IsObject();
      // An element is only opened here; whether it stays is decided when its last kid has been
      // seen. One that was met before is kept as it is and counts as content.
      if (is_element && known.insert(kid).second) {
        open.push_back({kid, value, is_kid_lost, empty.size()});
      } else if (is_element || !is_kid_lost) {
        visit.kept.Add(value);
        visit.has_content = true;
      } else {
        visit.has_lost = true;
      }
      continue;
    }
    const Visit done = std::move(visit);
    open.pop_back();
    // A node goes when none of its content stays and it has lost some or lies on a lost page
    // itself; the root never goes. Take a row whose first cell lost its text and whose second was
    // always empty: the first goes, the second waits in the list of empty ones, and then the row
    // goes and takes the second with it.
    if (!open.empty() && !done.has_content && (done.has_lost || done.is_on_lost_page)) {
      gone.insert(done.node);
      gone.insert(empty.begin() + static_cast<std::ptrdiff_t>(done.first_empty), empty.end());
      empty.resize(done.first_empty);
      // Makes the node above a candidate too, so that a whole branch can go level by level.
      open.back().has_lost = true;
      continue;
    }
    if (done.kept.GetCount() < done.node->GetKidCount()) {
      KeepOnly(*done.node, done.kept, alternates);
      NoteLoss(*done.node, alternates);
      // The root is marked as well because qvLeaveOutLostTexts looks only there to see whether a
      // search is worthwhile.
      NoteLoss(root, alternates);
    }
    // Content that stays also keeps every node above it, so the empty elements below can no longer
    // go and are forgotten. Without content, the node joins them and waits for the one above.
    if (done.has_content)
      empty.resize(done.first_empty);
    else
      empty.push_back(done.node);
    if (open.empty()) continue;
    open.back().kept.Add(done.value);
    open.back().has_content |= done.has_content;
  }
  return gone;
}

void TakeOutEntry(qvPDFTree& tree, const qvPDFTree::Key& key, const qvVariant& value,
                  qvPDFAlternates& alternates) {
  // Asked for before either change, so that the old value comes back both after a removal and
  // after the empty array.
  alternates.PutBackLater([tree = qvRef<qvPDFTree>(&tree), key, value] { tree->Set(key, value); });
  // Some readers refuse a tree without any entry.
  if (tree.GetEntries().size() > 1 || key.is_name)
    tree.Remove(key);
  else
    tree.Set(key, qvVariant::Array({}));
}

void TakeOutEntries(qvPDFTree& tree, const Elements& gone, qvPDFAlternates& alternates) {
  qvPDFSource* const source = tree.GetSource();
  const auto is_gone = [&](const qvVariant& value) {
    const qvPDFObjBase* const object =
        value.IsReference() && source ? source->GetObject(value.GetNumber()) : value.GetObject();
    // No null is ever put among the elements that are gone, so a value that gives no object never
    // matches.
    return gone.contains(object);
  };
  for (const qvPDFTree::Key& key : tree.GetKeys()) {
    const qvVariant value = tree.Find(key);
    const qvVariant elements = source ? source->Resolve(value) : value;
    // A value is one element or an array of them. In an array, one element that is gone is enough
    // to take out the entire entry.
    if (!is_gone(value) &&
        !(elements.GetArray() && std::ranges::any_of(*elements.GetArray(), is_gone)))
      continue;
    TakeOutEntry(tree, key, value, alternates);
  }
}

// For one element; answers whether it named the annotation.
bool NameInstead(qvPDFStructTreeElement& owner, const qvPDFAnnot& original,
                 std::span<const qvRef<qvPDFAnnot>> stand_ins, qvPDFAlternates& alternates) {
  CVariantArray kids;
  bool names_it = false;
  for (std::size_t i = 0; i < owner.GetKidCount(); ++i) {
    qvPDFStructTreeElement* const kid = owner.GetKid(i);
    if (!kid || !kid->IsObject() || kid->Obj.Get() != &original) {
      kids.Add(owner.GetKidValues()[i]);
      continue;
    }
    if (std::exchange(names_it, true)) continue;
    for (const qvRef<qvPDFAnnot>& stand_in : stand_ins) {
      const auto reference = qvMakeRef<qvPDFStructTreeElement>();
      reference->Type = "OBJR";
      reference->SetPage(kid->GetPage());
      reference->Obj.Set(stand_in);
      reference->P.Set(&owner);
      kids.Add(qvVariant::Object(reference));
    }
  }
  if (names_it) KeepOnly(owner, std::move(kids), alternates);
  return names_it;
}

// Takes the texts out of elements, from the ends of the tree on.
class TextSearch {
 public:
  TextSearch(qvPDFStructTreeRoot& root, qvPDFAlternates& alternates)
      : root_(root), alternates_(alternates), has_marks_(!root.lost_tags.IsEmpty()) {}

  // Goes down with a stack of its own and settles each element after its kids, because its texts
  // depend on what was lost and what is left anywhere below it.
  void Run() {
    std::unordered_set<const Node*> known{&root_};
    std::vector<Open> open{{&root_}};
    while (!open.empty()) {
      Open& top = open.back();
      if (top.next < top.node->GetKidCount()) {
        const std::size_t index = top.next++;
        qvPDFStructTreeElement* const kid = top.node->GetKid(index);
        if (!kid || kid->IsContent() || kid->IsObject())
          LookAtContent(top, index, kid);
        else if (known.insert(kid).second)
          open.push_back({kid});
        continue;
      }
      // Copied because pop_back ends the life of what the reference leads to.
      Open done = top;
      open.pop_back();
      // Only the root is left out of what follows. The others were put on the stack as elements,
      // which is what makes the casts below valid.
      if (open.empty()) break;
      if (done.node->GetKidCount() == 0)
        done.has_lost |= HasLostPicture(static_cast<qvPDFStructTreeElement&>(*done.node));
      // Loss has two sources: content that lost_tags knows of, found in this walk, and kids that
      // were taken out of the node earlier.
      const bool has_lost = done.has_lost || done.node->has_lost_kids;
      if (has_lost) LeaveOutTexts(static_cast<qvPDFStructTreeElement&>(*done.node), done.has_rest);
      // Both answers go up, since the text of an element also speaks for all that is below it.
      open.back().has_lost |= has_lost;
      open.back().has_rest |= done.has_rest;
    }
  }

 private:
  struct Open {
    Node* node;
    std::size_t next = 0;
    bool has_lost = false;  // here or below
    bool has_rest = false;
  };

  void LookAtContent(Open& owner, std::size_t index, qvPDFStructTreeElement* kid) const {
    // An object reference has no marks to look up and counts as content that is left. So does a
    // kid for which FindLoss gives null.
    const bool* const rest = kid && kid->IsObject() ? nullptr : FindLoss(owner, index, kid);
    owner.has_lost |= rest != nullptr;
    owner.has_rest |= !rest || *rest;
  }

  // Whether anything is left of marked content; null when it has lost nothing.
  const bool* FindLoss(const Open& owner, std::size_t index, qvPDFStructTreeElement* kid) const {
    if (!has_marks_) return nullptr;
    const auto* const element = dynamic_cast<const qvPDFStructTreeElement*>(owner.node);
    const qvPDFPage* page = kid ? kid->GetPage() : nullptr;
    // A kid without a page of its own lies on the page of its element.
    if (!page && element) page = element->GetPage();
    const qvLostTags* const lost = root_.lost_tags.Find(page);
    if (!lost) return nullptr;
    const auto& marks = lost->marks;
    // Marks are numbered apart within each form, so the key is a pair: number 3 in the form with
    // StructParents 7 is looked up as {7, 3}, and number 3 of the page itself with no_form.
    std::int32_t form = qvLostTags::no_form;
    if (kid && !kid->Stm.IsEmpty()) {
      kid->Stm.SetOrigin(kid->Stm.GetSource(), "Image");  // contents must still be able to draw it
      if (kid->Stm) form = kid->Stm->Get("StructParents").ToInteger(form);
      // An entry for all numbers speaks for the entire form and is asked before the single mark.
      const auto whole = marks.find({form, qvLostTags::all_numbers});
      if (whole != marks.end()) return &whole->second;
    }
    // A kid that is a bare number has no object, so the number comes from the list of the node
    // above.
    const auto mark = marks.find({form, kid ? kid->MCID : owner.node->GetKidMCID(index)});
    return mark == marks.end() ? nullptr : &mark->second;
  }

  // For an element without content, which can only say where it is.
  bool HasLostPicture(const qvPDFStructTreeElement& element) const {
    // Without either of these texts the answer would change little, and the search for the box is
    // spared.
    if (element.Alt.IsEmpty() && element.ActualText.IsEmpty()) return false;
    const qvLostTags* const lost = has_marks_ ? root_.lost_tags.Find(element.GetPage()) : nullptr;
    if (!lost || !lost->has_lost_unmarked) return false;
    const std::optional<qvRectF> box = FindBox(element);
    // The picture counts as lost when none of the listed places has its centre in the box. With a
    // box from 0 to 100 each way, a place from 90 to 130 has its centre at 110 and lies outside.
    // Without a box, any place at all speaks against the loss.
    return std::ranges::none_of(lost->unmarked_places, [&](const qvRectF& place) {
      return !box || box->Contains((place.left + place.right) / 2, (place.top + place.bottom) / 2);
    });
  }

  static std::optional<qvRectF> FindBox(const qvPDFStructTreeElement& element) {
    qvPDFSource* const source = element.GetSource();
    const auto resolve = [&](const qvVariant& value) {
      return source ? source->Resolve(value) : value;
    };
    const qvVariant attributes = resolve(element.A);
    // The attributes may be a single dictionary or an array of them; a single one is wrapped so
    // that one loop serves both. Members that are no dictionary are passed over, and the first box
    // with four edges wins.
    for (const qvVariant& each :
         attributes.GetArray() ? *attributes.GetArray() : CVariantArray{attributes}) {
      const qvVariant owned = resolve(each);
      const qvVariant box =
          owned.GetDictionary() ? resolve((*owned.GetDictionary())["BBox"]) : qvVariant();
      if (!box.GetArray() || box.GetArray()->GetCount() != 4) continue;
      const CVariantArray& edges = *box.GetArray();
      return qvRectF{edges.GetFloat(0), edges.GetFloat(1), edges.GetFloat(2), edges.GetFloat(3)}
          .Normalized();
    }
    return {};
  }

  void LeaveOutTexts(qvPDFStructTreeElement& element, bool has_rest) const {
    // This text stands in place of the content, so it is wrong as soon as part of that is missing.
    // The other three only describe or name it and stay true while something is left.
    LeaveOut(element, &qvPDFStructTreeElement::ActualText, "ActualText");
    if (has_rest) return;
    LeaveOut(element, &qvPDFStructTreeElement::Alt, "Alt");
    LeaveOut(element, &qvPDFStructTreeElement::E, "E");
    LeaveOut(element, &qvPDFStructTreeElement::T, "T");
  }

  // The key is captured as a bare pointer in the step that runs later, so it has to be a literal
  // or something else that lives as long.
  void LeaveOut(qvPDFStructTreeElement& element, qvString qvPDFStructTreeElement::*text,
                const char* key) const {
    const qvVariant unread = element.Get(key);  // one that was no text
    // Nothing is there to take out, so no step is added either.
    if ((element.*text).IsEmpty() && unread.IsEmpty()) return;
    alternates_.PutBackLater([element = qvRef<qvPDFStructTreeElement>(&element), text, key,
                              all = element.*text, unread] {
      (*element).*text = all;
      if (!unread.IsEmpty()) element->Set(key, unread);
    });
    element.*text = {};
    element.Remove(key);
  }

  qvPDFStructTreeRoot& root_;
  qvPDFAlternates& alternates_;
  // Asked once when the search begins.
  bool has_marks_;  // that have lost something, while their kids are there
};

}  // namespace

void qvLeaveOutLostTexts(qvPDFStructTreeRoot& root, qvPDFAlternates& alternates) {
  // Spares the walk through the tree when neither kids nor marked content were lost.
  if (root.has_lost_kids || !root.lost_tags.IsEmpty()) TextSearch(root, alternates).Run();
}

void qvLeaveOutStructure(qvPDFStructTreeRoot& root, const qvPDFLostPlaces& places,
                         qvPDFAlternates& alternates) {
  const Elements gone = TakeOutContent(root, places, alternates);
  // Nodes may have lost single kids even when no element is gone; the two trees lead to elements
  // and then need no change.
  if (gone.empty()) return;
  if (root.ParentTree.Get()) TakeOutEntries(root.GetParentTree(), gone, alternates);
  if (root.IDTree.Get()) TakeOutEntries(*root.IDTree.Get(), gone, alternates);
}

void qvTagInstead(qvPDFStructTreeRoot& root, const qvPDFAnnot& original,
                  std::span<const qvRef<qvPDFAnnot>> stand_ins, qvPDFAlternates& alternates) {
  // The number under which the parent tree leads from the annotation to its element; -1 when it
  // has none.
  const std::int32_t key = original.Get("StructParent").ToInteger(-1);
  for (const qvRef<qvPDFStructTreeElement>& owner : root.FindOwners(key)) {
    // Only the first owner that really names the annotation is changed; the loop passes over the
    // others and ends with that one.
    if (!owner || !NameInstead(*owner, original, stand_ins, alternates)) continue;
    qvPDFTree& tree = root.GetParentTree();
    // With nothing to take its place the annotation is simply lost: the marks let the texts be
    // looked at later, and its entry leaves the parent tree.
    if (stand_ins.empty()) {
      NoteLoss(*owner, alternates);
      NoteLoss(root, alternates);
      return TakeOutEntry(tree, std::int64_t{key}, tree.Find(std::int64_t{key}), alternates);
    }
    stand_ins.front()->Set("StructParent", qvVariant::Integer(key));
    for (const qvRef<qvPDFAnnot>& other : stand_ins.subspan(1)) {
      // Read before the entry is added, so that the undo step can set back the next key as well as
      // remove the entry.
      const std::int32_t next = root.ParentTreeNextKey;
      const std::int64_t added = root.AddParentTreeEntry(qvVariant::Object(owner));
      other->Set("StructParent", qvVariant::Integer(added));
      alternates.PutBackLater([root = qvRef<qvPDFStructTreeRoot>(&root), added, next] {
        root->GetParentTree().Remove(added);
        root->ParentTreeNextKey = next;
      });
    }
    return;
  }
}

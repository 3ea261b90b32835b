/*
 * Sorts the structure tree by the new order of the pages. Saved pages get their new place and
 * their former one, and if these disagree, one walk from the root gathers for each element the
 * mean places of the content below it. The kids of chapters are then sorted by their new means,
 * and chapters are split where sorting inside them isn't enough. Both steps need tags that
 * followed the former page order. Before kids or parents of existing elements change, the
 * alternates get a function that restores them, which has to capture the old state first.
 */
#include "pdf/document/structure/tag_order.h"

#include <algorithm>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/saving/alternates.h"
#include "pdf/document/structure/chapters.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/source.h"

namespace {

using Node = qvPDFStructTreeNode;
using Element = qvPDFStructTreeElement;

// Where a page is in the new file, and where it was: in which document, and at which place there.
// A new page was nowhere.
struct PagePlaces {
  std::size_t now = 0;
  std::optional<std::size_t> before = {};
};
using AllPlaces = std::unordered_map<const qvPDFPage*, PagePlaces>;

// By the numbers of the pages' objects.
std::unordered_map<std::uint32_t, std::size_t> ReadOrder(qvPDFDocument& document,
                                                         qvPDFSource& source, std::size_t first) {
  std::unordered_map<std::uint32_t, std::size_t> order;
  for (const std::uint32_t page : document.GetPageList().ListAsInFile(source))
    order.emplace(page, first++);
  return order;
}

// Empty when they follow each other as before.
AllPlaces FindMoved(qvPDFDocument& document, std::span<const std::size_t> pages) {
  qvPDFPageList& list = document.GetPageList();
  // Spares reading the page lists of the sources when nothing can have moved.
  if (list.IsAsInFile() && std::ranges::is_sorted(pages)) return {};
  std::map<const qvPDFSource*, std::unordered_map<std::uint32_t, std::size_t>> orders;
  std::size_t count = 0;
  for (const auto& source : document.GetSources()) {
    // Places run on from one source to the next: with three pages in the first and two in the
    // second, these have 0 to 2 and 3 to 4. So pages of different files can be compared.
    auto& order = orders[source.get()] = ReadOrder(document, *source, count);
    count += order.size();
  }
  AllPlaces places;
  std::size_t last = 0;
  bool has_moved = false;
  for (std::size_t place = 0; place < pages.size(); ++place) {
    const qvPDFPage* const page = document.GetPagePtr(pages[place]);
    // A page that is listed twice counts where it stands first.
    if (!page || places.contains(page)) continue;
    PagePlaces& found = places[page] = {place};
    const auto order = orders.find(list.GetSource(pages[place]));
    if (order != orders.end()) {
      const auto before = order->second.find(list.GetSourceNumber(pages[place]));
      if (before != order->second.end()) found.before = before->second;
    }
    // A new page may be a copy that was moved away from its original.
    has_moved |= !found.before || *found.before < last;
    // The highest former place so far. With former places 0, 2, 1 it is 2 when the third page
    // comes, and 1 < 2 shows the move. A new page leaves it as it is.
    last = found.before ? std::max(last, *found.before) : last;
  }
  return has_moved ? places : AllPlaces();
}

// Of all content below a node.
class MeanPlace {
 public:
  void Add(std::size_t place) {
    sum_ += static_cast<double>(place);
    ++count_;
  }
  // Adds sums and counts, not means, so each piece of content weighs the same: places 0, 0, 3 and
  // a lone 5 give 8 / 4 = 2.
  void Add(const MeanPlace& other) {
    sum_ += other.sum_;
    count_ += other.count_;
  }
  double GetOr(double otherwise) const {
    return count_ == 0 ? otherwise : sum_ / static_cast<double>(count_);
  }

 private:
  double sum_ = 0;
  std::size_t count_ = 0;
};

class TagOrder {
 public:
  TagOrder(qvPDFStructTreeRoot& root, const AllPlaces& places) : root_(root), places_(places) {
    visits_.push_back({&root});
    indices_.emplace(&root, 0);
    // Visit appends the elements it finds, so the size must be read anew each time. The loop ends
    // when no element brings new ones.
    for (std::size_t i = 0; i < visits_.size(); ++i)
      Visit(i);
    // Backwards, because a parent stands before its kids in the list: a node's own sums are
    // complete before they go up. The root at 0 has nothing above it.
    for (std::size_t i = visits_.size(); --i > 0;) {
      visits_[visits_[i].parent].now.Add(visits_[i].now);
      visits_[visits_[i].parent].before.Add(visits_[i].before);
    }
  }

  void Apply(qvPDFAlternates& alternates) {
    // Taken before the sorting below, which changes the order that FindParts reads.
    const std::vector<Part> before = FindParts();
    for (std::size_t i = 0; i < visits_.size(); ++i) {
      if (IsChapter(i)) Order(*visits_[i].node, alternates);
    }
    if (!std::ranges::is_sorted(before, {}, &Part::before)) return;
    // Read again, since sorting inside the chapters may have been enough. An empty list, from a
    // tree that can't be split, counts as sorted and ends it here too.
    std::vector<Part> parts = FindParts();
    if (!std::ranges::is_sorted(parts, {}, &Part::now)) PartChapters(parts, alternates);
  }

 private:
  struct Visited {
    Node* node;
    std::size_t parent = 0;
    bool has_content = false;  // of its own
    MeanPlace now = {};
    MeanPlace before = {};
  };

  // What stays as it is, wherever it stands: a heading, a table.
  struct Part {
    std::size_t visit = 0;
    double now = 0;
    double before = 0;
  };

  // Only such a node may have its kids moved: the root or an element with a chapter's role, and no
  // content directly in it, as that has no entry in visits_ to be sorted by.
  bool IsChapter(std::size_t visit) const {
    const auto* const element = dynamic_cast<const Element*>(visits_[visit].node);
    return !visits_[visit].has_content && (!element || qvIsChapter(root_.GetRole(*element).View()));
  }

  // In the order of the tree; none where something else stands in it, too, or an element twice. One
  // without any content stays with that before it.
  std::vector<Part> FindParts() const {
    std::vector<Part> parts;
    std::vector<bool> is_met(visits_.size());
    std::vector<std::size_t> open{0};
    while (!open.empty()) {
      const std::size_t visit = open.back();
      open.pop_back();
      Node& node = *visits_[visit].node;
      if (!IsChapter(visit) || node.GetKidCount() == 0) {
        const Part last = parts.empty() ? Part() : parts.back();
        parts.push_back(
            {visit, visits_[visit].now.GetOr(last.now), visits_[visit].before.GetOr(last.before)});
        continue;
      }
      // Pushed from last to first, so that the first kid is taken from the stack first.
      for (std::size_t i = node.GetKidCount(); i-- > 0;) {
        const auto kid = indices_.find(node.GetKid(i));
        if (kid == indices_.end() || visits_[kid->second].parent != visit || is_met[kid->second])
          return {};
        is_met[kid->second] = true;
        open.push_back(kid->second);
      }
    }
    return parts;
  }

  // Where a page now stands amid those of another chapter, that one goes on behind it anew.
  void PartChapters(std::vector<Part>& parts, qvPDFAlternates& alternates) {
    // Stable, so parts with equal means keep their order. Take chapter A with parts on pages 0 and
    // 2, and B with one on page 1: the result is A, B and a second A that holds the part of page
    // 2.
    std::ranges::stable_sort(parts, {}, &Part::now);
    struct Open {
      std::size_t visit;
      qvRef<Node> node;
    };
    std::vector<Open> path{{0, qvRef<Node>(&root_)}};
    std::unordered_map<const Node*, CVariantArray> kids;
    std::vector<qvRef<Node>> nodes{path[0].node};
    std::unordered_set<std::size_t> begun{0};
    // Appends to the innermost open chapter. The new lists are only collected here; the nodes get
    // them at the end.
    const auto put = [&](Element& kid) {
      Node* const parent = path.back().node.get();
      if (kid.P.Get() != parent) {
        alternates.PutBackLater([kid = qvRef<Element>(&kid), old = qvRef<Node>(kid.P.Get())] {
          kid->P.Set(old.get());
        });
        kid.P.Set(parent);
      }
      kids[parent].Add(qvVariant::Object(qvRef<Element>(&kid)));
    };
    for (const Part& part : parts) {
      std::vector<std::size_t> above;
      // Collects the chapters above the part up to the root, then turns them round to compare them
      // with the open path from the top.
      for (std::size_t visit = part.visit; visit != 0;)
        above.push_back(visit = visits_[visit].parent);
      std::ranges::reverse(above);
      std::size_t same = 0;
      while (same < std::min(above.size(), path.size()) && path[same].visit == above[same])
        ++same;
      // Closes the chapters that this part isn't in. The root is shared by all, so the path never
      // gets empty.
      path.resize(same);
      for (std::size_t level = same; level < above.size(); ++level) {
        auto& original = static_cast<Element&>(*visits_[above[level]].node);
        qvRef<Element> chapter(&original);
        // The first time, the chapter itself is used; each later time a copy goes on with it. The
        // copy gives up the ID, which must be unique in a document, and its copied kids are
        // replaced below.
        if (!begun.insert(above[level]).second) {
          chapter = qvMakeRef<Element>();
          chapter->CopyFrom(original);
          chapter->ID.clear();
        }
        put(*chapter);
        path.push_back({above[level], chapter});
        nodes.push_back(chapter);
      }
      put(static_cast<Element&>(*visits_[part.visit].node));
    }
    for (const qvRef<Node>& node : nodes) {
      // The old values kept here also hold the elements that visits_ points to only by plain
      // pointers.
      alternates.PutBackLater([node, all = node->GetKidValues()] { node->SetKidValues(all); });
      node->SetKidValues(std::move(kids[node.get()]));
    }
  }

  void Visit(std::size_t index) {
    Node& node = *visits_[index].node;
    for (std::size_t i = 0; i < node.GetKidCount(); ++i) {
      Element* const kid = node.GetKid(i);
      if (kid && !kid->IsContent() && !kid->IsObject()) {
        // An element met a second time keeps its first parent and isn't walked again, so a loop in
        // the tree ends.
        if (indices_.emplace(kid, visits_.size()).second) visits_.push_back({kid, index});
        continue;
      }
      // Fetched here for each kid, because push_back above may move the list.
      Visited& owner = visits_[index];
      owner.has_content = true;
      const auto* const element = dynamic_cast<const Element*>(&node);
      const qvPDFPage* page = kid ? kid->GetPage() : nullptr;
      // A mere number has no element of its own and lies on the page of the node that holds it.
      if (!page && element) page = element->GetPage();
      const auto found = places_.find(page);
      // Content of a page that isn't saved has no place, but still counts as the node's own.
      if (found == places_.end()) continue;
      owner.now.Add(found->second.now);
      if (found->second.before) owner.before.Add(*found->second.before);
    }
  }

  void Order(Node& node, qvPDFAlternates& alternates) const {
    struct Kid {
      qvVariant value;
      double now;
      double before;
    };
    std::vector<Kid> kids;
    // One without any content stays with that before it.
    double now = 0, before = 0;
    for (std::size_t i = 0; i < node.GetKidCount(); ++i) {
      const auto found = indices_.find(node.GetKid(i));
      if (found == indices_.end()) return;
      now = visits_[found->second].now.GetOr(now);
      before = visits_[found->second].before.GetOr(before);
      kids.push_back({node.GetKidValues()[i], now, before});
    }
    // Kids that didn't follow the former pages stay. With former means 0, 1, 2 and new ones 2, 0,
    // 1, the second and third kid move before the first.
    if (std::ranges::is_sorted(kids, {}, &Kid::now) ||
        !std::ranges::is_sorted(kids, {}, &Kid::before))
      return;
    std::ranges::stable_sort(kids, {}, &Kid::now);
    alternates.PutBackLater(
        [node = qvRef<Node>(&node), all = node.GetKidValues()] { node->SetKidValues(all); });
    CVariantArray ordered;
    for (Kid& kid : kids)
      ordered.Add(std::move(kid.value));
    node.SetKidValues(std::move(ordered));
  }

  qvPDFStructTreeRoot& root_;
  const AllPlaces& places_;
  std::vector<Visited> visits_;  // each behind the one above it
  std::unordered_map<const Node*, std::size_t> indices_;
};

}  // namespace

void qvOrderTags(qvPDFDocument& document, std::span<const std::size_t> pages,
                 qvPDFAlternates& alternates) {
  qvPDFStructTreeRoot* const root = document.GetCatalog().StructTreeRoot.Get();
  if (!root) return;
  const AllPlaces places = FindMoved(document, pages);
  // The object may go at once: what the alternates keep holds its own references to the nodes.
  if (!places.empty()) TagOrder(*root, places).Apply(alternates);
}

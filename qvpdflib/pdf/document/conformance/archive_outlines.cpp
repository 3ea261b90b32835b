/*
 * Rebuilds the links of the bookmarks from the two keys that lead forwards, First and Next. A
 * first pass walks the lists level by level, parents before their children, and derives the other
 * links; a second one goes backwards and adds up the counts.
 */
#include "pdf/document/conformance/archive_outlines.h"

#include <set>
#include <vector>

std::map<std::uint32_t, qvDictionary> qvMendOutlines(qvPDFSource& source, const qvVariant& root) {
  struct Item {
    qvVariant reference;
    qvVariant parent;
    std::size_t parent_index;
    bool is_open;
    std::int64_t shown = 0;  // below it, when it is open
  };
  std::map<std::uint32_t, qvDictionary> keys;
  std::set<std::uint32_t> known;
  if (!root.IsReference()) return keys;
  std::vector<Item> items{{root, {}, 0, true}};
  known.insert(root.GetNumber());
  for (std::size_t parent = 0; parent < items.size(); ++parent) {
    // A copy, since the list of items grows below and may move its members.
    const qvVariant above = items[parent].reference;
    qvDictionary& own = keys[above.GetNumber()];
    const qvVariant read = source.Resolve(above);
    qvVariant next = read.GetDictionary() ? (*read.GetDictionary())["First"] : qvVariant();
    qvVariant before;
    // A bookmark that was met before ends its list, which keeps loops from running forever.
    while (next.IsReference() && known.insert(next.GetNumber()).second) {
      const qvVariant value = source.Resolve(next);
      const qvDictionary* const item = value.GetDictionary();
      if (!item) break;
      items.push_back({next, above, parent, source.Resolve((*item)["Count"]).ToInteger() > 0});
      if (before.IsEmpty())
        own.Set("First", next);
      else
        keys[before.GetNumber()].Set("Next", next);
      own.Set("Last", next);
      qvDictionary& its = keys[next.GetNumber()];
      its = {{"Parent", above}, {"Prev", before}, {"Next", {}}, {"First", {}}, {"Last", {}}};
      before = next;
      next = (*item)["Next"];
    }
  }
  // Children stand behind their parents, so their sums are complete first. A closed bookmark with
  // 3 closed children gets -3 and adds only 1 to its parent.
  for (std::size_t i = items.size(); i-- > 0;) {
    const Item& item = items[i];
    keys[item.reference.GetNumber()].Set(
        "Count",
        item.shown ? qvVariant::Integer(item.is_open ? item.shown : -item.shown) : qvVariant());
    if (i > 0) items[item.parent_index].shown += 1 + (item.is_open ? item.shown : 0);
  }
  return keys;
}

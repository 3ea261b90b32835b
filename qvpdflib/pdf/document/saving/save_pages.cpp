/*
 * Settles the list of pages for a save and writes single pages from it. A slot holds a loaded
 * page, or only the number of an object in a source, which is read when it is needed. LookThrough
 * has to come first, since it can replace slots, and the other methods find pages by their index.
 */
#include <algorithm>

#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"

bool qvPDFPageList::LookThrough(std::string_view key) {
  bool is_found = false;
  // Slots may move below, so an index made of them before no longer holds.
  is_indexed_ = false;
  for (std::size_t index = 0; index < slots_.size() && !lost_.empty(); ++index)
    ReadLost(index);
  std::deque<Slot> open = std::exchange(slots_, {});
  std::reverse(open.begin(), open.end());
  // The back of open is the next slot in page order. The loop goes on after the key is found,
  // because each slot still has to be settled.
  while (!open.empty()) {
    Slot slot = std::move(open.back());
    open.pop_back();
    if (slot.page) {
      is_found |= !slot.page->Get(key).IsEmpty();
      slots_.push_back(std::move(slot));
      continue;
    }
    qvPDFSource& source = *nodes_[slot.node].source;
    qvVariant room;
    const qvVariant& value = source.Resolve(qvVariant::Reference(slot.number), room);
    const std::size_t first = slots_.size();
    // The limit counts settled and waiting slots together, so nodes that lead back to themselves
    // cannot grow the list forever.
    if (AsNode(value) && first + open.size() < MostPages(source))
      ReadNode(source, slot.number, slot.node);
    if (slots_.size() == first) {  // a page, or what counts as an empty one
      is_found |= value.GetDictionary() && value.GetDictionary()->Find(key);
      slots_.push_back(std::move(slot));
      continue;
    }
    // A node that was taken for a page: what it holds comes in its place.
    const auto begin = slots_.begin() + static_cast<std::ptrdiff_t>(first);
    // Kids go on the stack last one first. If slots_ is A and a node gives X and Y, open gets Y,
    // then X; slots_ shrinks to A again, and X is looked at next.
    std::move(std::reverse_iterator(slots_.end()), std::reverse_iterator(begin),
              std::back_inserter(open));
    slots_.resize(first);
  }
  return is_found;
}

bool qvPDFPageList::PrepareContent(std::size_t index) const {
  const qvRef<qvPDFPage> page = slots_[index].page;
  // A page that was never loaded has nothing to prepare, as Write reads it from its source.
  return !page || page->PrepareContent();
}

void qvPDFPageList::SetNumber(std::size_t index, qvPDFTarget& target, std::uint32_t number) const {
  const Slot& slot = slots_[index];
  if (slot.page) target.SetNumber(*slot.page, number);
  // A loaded page can be referred to as an object or by its number in the source, so both lead to
  // the same new number.
  if (slot.number) target.SetNumber(*GetSource(index), slot.number, number);
}

bool qvPDFPageList::Write(std::size_t index, qvPDFTarget& target, std::uint32_t number,
                          std::uint32_t parent) {
  const Slot& slot = slots_[index];
  if (slot.page) return slot.page->Write(target, number, parent);
  // Nobody asked for it, so it is as it was: no page of the document's own kind is needed.
  qvVariant room;
  const qvVariant& value = GetSource(index)->Resolve(qvVariant::Reference(slot.number), room);
  // A node that LookThrough kept as a page is written with no keys of its own.
  const qvDictionary* keys = AsNode(value) ? nullptr : value.GetDictionary();
  const auto page = qvMakeRef<qvPDFPage>(document_);
  ReadPage(*page, keys ? *keys : qvDictionary(), slot);
  return page->Write(target, number, parent);
}

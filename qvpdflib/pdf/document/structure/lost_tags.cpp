/*
 * Remembers by page which tags its content has lost: kept goes with the content that the page has
 * now, all adds the losses of what was last prepared for a save, and Keep makes these the new
 * kept.
 */
#include "pdf/document/structure/lost_tags.h"

#include <algorithm>

#include "pdf/document/pages/page.h"

qvLostTagsOfPages::Entry& qvLostTagsOfPages::EntryOf(const qvPDFPage& page) {
  Entry& entry = entries_[&page];
  if (entry.page.get() != &page) entry = {qvWeak<const qvPDFPage>(&page), {}, {}};
  return entry;
}

void qvLostTagsOfPages::SetPrepared(const qvPDFPage& page, qvLostTags lost) {
  if (lost.IsEmpty() && !entries_.contains(&page)) return;
  Entry& entry = EntryOf(page);
  // Starts from kept again, so that preparing twice replaces the losses of the first time instead
  // of adding to them.
  entry.all = entry.kept;
  entry.all.Add(lost);
}

void qvLostTagsOfPages::Keep(const qvPDFPage& page) {
  if (!entries_.contains(&page)) return;
  Entry& entry = EntryOf(page);
  entry.kept = entry.all;
}

void qvLostTagsOfPages::Copy(const qvPDFPage& page, const qvPDFPage& copy) {
  const qvLostTags* const lost = Find(&page);
  if (!lost) return;
  const qvLostTags same = *lost;
  Entry& entry = EntryOf(copy);
  entry.kept = entry.all = same;
}

const qvLostTags* qvLostTagsOfPages::Find(const qvPDFPage* page) const {
  const auto found = entries_.find(page);
  const bool is_same = page && found != entries_.end() && found->second.page.get() == page;
  return is_same && !found->second.all.IsEmpty() ? &found->second.all : nullptr;
}

bool qvLostTagsOfPages::IsEmpty() const {
  return std::ranges::none_of(entries_, [&](const auto& one) { return Find(one.first); });
}

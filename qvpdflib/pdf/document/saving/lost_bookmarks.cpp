/*
 * Walks the bookmark tree and the article threads and takes out what leads to pages that the given
 * places call lost. Bookmarks are judged from the leaves up: Prune and Stays call each other, so
 * that the fate of an item can rest on what is left below it. A thread is read as a ring of parts,
 * loses some of them and is closed again. Bookmarks are changed in place, with a step in the
 * alternates that undoes it; threads and the catalog are changed through what alternates.Of
 * returns.
 */
#include "pdf/document/saving/lost_bookmarks.h"

#include <unordered_set>
#include <vector>

#include "pdf/document/catalog.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/saving/alternates.h"
#include "pdf/document/saving/lost_places.h"
#include "pdf/syntax/reading/source.h"

// ---- Bookmarks -------------------------------------------------------------------------

namespace {

using Items = std::vector<qvRef<qvPDFBookmark>>;

void SetChildren(qvPDFBookmark& item, const Items& children) {
  item.RemoveChildren();
  for (const qvRef<qvPDFBookmark>& child : children)
    item.AddChild(child);
}

class Pruning {
 public:
  Pruning(const qvPDFLostPlaces& places, qvPDFAlternates& alternates, Limits& limits)
      : places_(places), alternates_(alternates), limits_(limits) {}

  // Answers whether anything is left below the item.
  bool Prune(qvPDFBookmark& item, bool is_lost) {
    // When no further level is allowed, what is below is not looked at: an item that is not lost
    // then passes as having something below it and stays whole, while a lost one goes with all of
    // it.
    const Limits::Level level(limits_);
    if (!level) return !is_lost;
    const Items all = item.GetChildren();
    Items kept;
    for (const qvRef<qvPDFBookmark>& child : all) {
      if (Stays(*child, is_lost)) kept.push_back(child);
    }
    if (kept.size() < all.size()) {
      alternates_.PutBackLater(
          [item = qvRef<qvPDFBookmark>(&item), all] { SetChildren(*item, all); });
      SetChildren(item, kept);
    }
    return !kept.empty();
  }

 private:
  bool LeadsToLostPage(const qvPDFBookmark& item) const {
    return places_.IsLost("Dest", item.Dest.GetValue(), item.Dest.GetSource()) ||
           places_.IsLost("A", item.A.GetValue(), item.A.GetSource());
  }

  // One that leads to no page belongs to the one above, and a mere heading to what it heads.
  bool Stays(qvPDFBookmark& item, bool is_above_lost) {
    const bool is_lost = LeadsToLostPage(item) || (is_above_lost && !item.GetDestination());
    // Has to be asked before Prune, which may take away the very children that make the item a
    // heading.
    const bool is_heading = item.Dest.IsEmpty() && item.A.IsEmpty() && !item.GetChildren().empty();
    if (!Prune(item, is_lost)) return !is_lost && !is_heading;
    // Prune has just answered true, so there is a first child, and that one has been through these
    // steps already.
    if (is_lost) LeadToFirstChild(item);
    return true;
  }

  void LeadToFirstChild(qvPDFBookmark& item) {
    qvPDFDestination* const place = item.GetChildren().front()->GetDestination();
    if (!place) return;
    // Both keys are put back because both change: an action must not stand beside a destination,
    // so it goes when the new place comes.
    alternates_.PutBackLater(
        [item = qvRef<qvPDFBookmark>(&item), place = item.Dest, action = item.A] {
          item->Dest = place;
          item->A = action;
        });
    item.A.Clear();
    item.Dest.Set(qvRef<qvPDFDestination>(place));
  }

  const qvPDFLostPlaces& places_;
  qvPDFAlternates& alternates_;
  Limits& limits_;
};

}  // namespace

void qvLeaveOutBookmarks(qvPDFBookmark& root, const qvPDFLostPlaces& places,
                         qvPDFAlternates& alternates, Limits& limits) {
  Pruning(places, alternates, limits).Prune(root, false);
}

// ---- Threads ---------------------------------------------------------------------------

namespace {

using Object = qvRef<qvPDFCoreObject>;

Object Load(const qvVariant& value, qvPDFSource* source) {
  if (value.IsReference() && source)
    return source->Load<qvPDFCoreObject>(value.GetNumber(), "PDFCoreObject");
  return Object(dynamic_cast<qvPDFCoreObject*>(value.GetObject()));
}

// The parts of an article, each of which leads to the next one and the last one to the first.
std::vector<Object> ReadParts(const qvPDFCoreObject& thread) {
  std::vector<Object> parts;
  // The last part leads back to the first, so the walk ends at the first part it already knows. A
  // chain that loops into its own middle ends there too.
  std::unordered_set<const qvPDFCoreObject*> known;
  Object part = Load(thread.Get("F"), thread.GetSource());
  while (part && known.insert(part.get()).second) {
    parts.push_back(part);
    part = Load(part->Get("N"), part->GetSource());
  }
  return parts;
}

// Needs at least one part. Closes the ring both ways: when a, b, c has lost b, then a and c become
// each other's next and previous, and a single part leads to itself.
void Link(qvPDFCoreObject& thread, const std::vector<Object>& parts, qvPDFAlternates& alternates) {
  alternates.Of(thread).Set("F", qvVariant::Object(parts.front()));
  alternates.Of(*parts.front()).Set("T", qvVariant::Object(Object(&thread)));
  for (std::size_t i = 0; i < parts.size(); ++i) {
    const Object& next = parts[(i + 1) % parts.size()];
    alternates.Of(*parts[i]).Set("N", qvVariant::Object(next));
    alternates.Of(*next).Set("V", qvVariant::Object(parts[i]));
  }
}

}  // namespace

void qvLeaveOutThreads(qvPDFCatalog& catalog, const qvPDFLostPlaces& places,
                       qvPDFAlternates& alternates) {
  qvPDFSource* const source = catalog.GetSource();
  const qvVariant& value = catalog.Get("Threads");
  const qvVariant threads = source ? source->Resolve(value) : value;
  if (!threads.GetArray()) return;
  CVariantArray kept;
  for (const qvVariant& one : *threads.GetArray()) {
    const Object thread = Load(one, source);
    if (!thread) continue;
    std::vector<Object> parts = ReadParts(*thread);
    const std::size_t lost = std::erase_if(parts, [&](const Object& part) {
      return places.IsLostPage(part->Get("P"), part->GetSource());
    });
    if (parts.empty()) continue;
    if (lost > 0) Link(*thread, parts, alternates);
    kept.Add(one);
  }
  // A thread that lost only some parts keeps its entry, so an equal count means that the catalog's
  // list can stay as it is.
  if (kept.GetCount() == threads.GetArray()->GetCount()) return;
  qvPDFCatalog& own = alternates.Of(catalog);
  if (kept.IsEmpty())
    own.Remove("Threads");
  else
    own.Set("Threads", qvVariant::Array(std::move(kept)));
}

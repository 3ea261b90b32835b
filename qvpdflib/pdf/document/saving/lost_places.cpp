/*
 * Tells whether a value leads to a page that the file will not have, and takes such values out of
 * the document for the time of a save. The constructor turns the written indexes into flags, and
 * the private tests follow a name, reference, object, array or dictionary down to a page and look
 * at its flag. LeaveOutNames goes first through the named places and remembers the lost ones,
 * since a later value may hold nothing but such a name. Structure, threads, files and bookmarks
 * follow.
 */
#include "pdf/document/saving/lost_places.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/metadata/files_of_pages.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/saving/lost_bookmarks.h"
#include "pdf/document/saving/lost_structure.h"
#include "pdf/document/structure/structure.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"

// Pages count as left out until they are named: of four pages with 0 and 2 written, 1 and 3 are
// lost. Indexes past the last page are ignored.
qvPDFLostPlaces::qvPDFLostPlaces(qvPDFDocument& document, std::span<const std::size_t> written,
                                 Names names)
    : document_(document), is_written_(document.GetPageCount()), lost_names_(std::move(names)) {
  for (const std::size_t index : written) {
    if (index < is_written_.size()) is_written_[index] = true;
  }
}

bool qvPDFLostPlaces::IsEmpty() const {
  return !document_.GetPageList().HasLost() && std::ranges::count(is_written_, false) == 0;
}

void qvPDFLostPlaces::LeaveOutNames() {
  qvPDFCatalog& catalog = document_.GetCatalog();
  qvPDFAlternates& alternates = document_.GetSaveSettings().alternates;
  // Key and value are copied into the step that puts them back, because the tree no longer holds
  // them by then.
  const auto leave_out = [&](qvPDFTree& tree, const qvPDFTree::Key& key, const qvVariant& value) {
    tree.Remove(key);
    alternates.PutBackLater(
        [tree = qvRef<qvPDFTree>(&tree), key, value] { tree->Set(key, value); });
  };
  qvPDFNamesDict* const names = catalog.Names.Get();
  if (names && names->Dests.Get()) {
    qvPDFTree& places = names->GetDests();
    for (const qvPDFTree::Key& key : places.GetKeys()) {
      const qvVariant value = places.Find(key);
      if (!IsLostPlace(value, places.GetSource())) continue;
      // A link or bookmark may hold just this name, and IsLostPlace can then tell only from this
      // set that its page is lost.
      lost_names_.insert(key.name);
      leave_out(places, key, value);
    }
  }
  if (qvPDFTree* const templates = names ? names->Pages.Get() : nullptr) {
    for (const qvPDFTree::Key& key : templates->GetKeys()) {
      const qvVariant value = templates->Find(key);
      // These entries are pages and not places, so their names do not join the lost ones.
      if (IsLostPage(value, templates->GetSource())) leave_out(*templates, key, value);
    }
  }
  qvPDFSource* const source = catalog.GetSource();
  const qvVariant old_places = source ? source->Resolve(catalog.Dests) : catalog.Dests;
  if (const qvDictionary* const places = old_places.GetDictionary()) {
    qvDictionary kept;
    Names lost;
    for (const auto& [name, value] : *places) {
      if (IsLostPlace(value, source))
        lost.emplace(name.View());
      else
        kept.Append(name, value);
    }
    // What is left goes into a new dictionary, and the old one is not touched, even where it is an
    // object that the catalog only refers to.
    if (!lost.empty()) alternates.Of(catalog).Dests = qvVariant::Dictionary(std::move(kept));
    lost_names_.merge(lost);
  }
  if (qvPDFStructTreeRoot* const structure = catalog.StructTreeRoot.Get())
    qvLeaveOutStructure(*structure, *this, alternates);
  qvLeaveOutThreads(catalog, *this, alternates);
  qvLeaveOutFilesOfPages(document_, is_written_);
  // Has to come after both kinds of names, since a bookmark may give its place by name.
  LeaveOutBookmarks();
}

void qvPDFLostPlaces::LeaveOutBookmarks() {
  qvPDFCatalog& catalog = document_.GetCatalog();
  qvPDFBookmark* const root = catalog.Outlines.Get();
  // An outline that is empty from the start is left as it is; only one that becomes empty here is
  // taken from the catalog.
  if (!root || root->GetChildren().empty()) return;
  qvPDFAlternates& alternates = document_.GetSaveSettings().alternates;
  qvLeaveOutBookmarks(*root, *this, alternates, document_.GetLimits());
  if (root->GetChildren().empty()) alternates.Of(catalog).Outlines.Clear();
}

// ---- What leads there ------------------------------------------------------------------

bool qvPDFLostPlaces::IsLostPage(const qvVariant& value, qvPDFSource* source) const {
  const auto is_left_out = [&](std::size_t index) {
    return index < is_written_.size() && !is_written_[index];
  };
  if (value.IsReference() && source) {
    // A number that belongs to no page of the document counts as lost only if the source has a
    // page under it, such as a deleted one.
    const std::size_t index = document_.GetPageIndexByObjectNumber(*source, value.GetNumber());
    // Files may refer to pages that were gone before; they keep that.
    return index == qvPDFDocument::no_page
               ? dynamic_cast<qvPDFPage*>(source->GetObject(value.GetNumber())) != nullptr
               : is_left_out(index);
  }
  const auto* const page = dynamic_cast<const qvPDFPage*>(value.GetObject());
  if (!page) return false;
  const std::size_t index = document_.GetPageIndex(page);
  // A page object that the document does not list is lost, whatever the flags say.
  return index == qvPDFDocument::no_page || is_left_out(index);
}

bool qvPDFLostPlaces::IsLostPlace(const qvVariant& value, qvPDFSource* source, int level) const {
  constexpr int deepest = 8;
  // References that lead in a circle end here with the answer that nothing is lost, so the value
  // stays.
  if (level == deepest) return false;
  if (value.IsName() || value.IsString()) return lost_names_.contains(value.Bytes());
  if (value.IsReference() && source) {
    if (qvPDFObjBase* const object = source->GetObject(value.GetNumber()))
      return IsLostPlace(qvVariant::Object(qvRef<qvPDFObjBase>(object)), source, level + 1);
    return IsLostPlace(source->Resolve(value), source, level + 1);
  }
  if (const auto* const place = dynamic_cast<const qvPDFDestination*>(value.GetObject()))
    return place->GetPageValue().IsEmpty() || IsLostPage(place->GetPageValue(), place->GetSource());
  if (const auto* const plain = dynamic_cast<const qvPDFCoreObject*>(value.GetObject()))
    return IsLostPlace(plain->GetContent(), plain->GetSource(), level + 1);
  // [12 0 R /Fit] is judged by its first member alone, the page. An empty array is not lost.
  if (const CVariantArray* const parts = value.GetArray())
    return !parts->IsEmpty() && IsLostPage((*parts)[0], source);
  const qvDictionary* const keys = value.GetDictionary();
  // Accepts the form << /D [12 0 R /Fit] >>; a name under D is not followed here.
  return keys && (*keys)["D"].GetArray() && IsLostPlace((*keys)["D"], source, level + 1);
}

// One that does something else as well stays.
bool qvPDFLostPlaces::IsLostAction(const qvVariant& value, qvPDFSource* source) const {
  // No limit on depth is needed, as the next call gets an object or a dictionary and no further
  // reference.
  if (value.IsReference() && source) {
    if (qvPDFObjBase* const object = source->GetObject(value.GetNumber()))
      return IsLostAction(qvVariant::Object(qvRef<qvPDFObjBase>(object)), source);
    const qvVariant found = source->Resolve(value);
    return found.GetDictionary() && IsLostAction(found, source);
  }
  if (const auto* const go = dynamic_cast<const qvPDFActionGoTo*>(value.GetObject()))
    return go->S == "GoTo" && go->Next.IsEmpty() &&
           IsLostPlace(go->D.GetValue(), go->D.GetSource());
  const qvDictionary* const keys = value.GetDictionary();
  return keys && (*keys)["S"].IsName("GoTo") && (*keys)["Next"].IsEmpty() &&
         IsLostPlace((*keys)["D"], source);
}

bool qvPDFLostPlaces::IsLost(std::string_view key, const qvVariant& value,
                             qvPDFSource* source) const {
  if (key == "Dest") return IsLostPlace(value, source);
  // An array of actions directly under Next is no single action, so it is not taken for lost and
  // stays.
  if (key == "A" || key == "Next") return IsLostAction(value, source);
  if (key == "OpenAction") return IsLostPlace(value, source) || IsLostAction(value, source);
  if (key == "Pg") return IsLostPage(value, source);
  // The names there may be those of another file, and other objects have other things under it.
  return key == "D" && value.GetArray() && IsLostPlace(value, source);
}

// Reads every object of a document that a class knows the way to, as that class.
#pragma once

#include <unordered_set>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/structure/structure.h"
#include "pdf/document/tree.h"

// Stops after so many.
inline void LoadAll(qvPDFDocument& document, std::size_t most = 100'000) {
  // Addresses already queued. A kid that points back to its parent is not taken twice, so rings
  // among the objects come to an end. The references in objects keep their targets alive, so no
  // address in here can pass to a new object during the run.
  std::unordered_set<const qvPDFCoreObject*> known;
  std::vector<qvRef<qvPDFCoreObject>> objects;
  const auto add = [&](qvPDFCoreObject* object) {
    if (object && known.insert(object).second) objects.push_back(qvRef<qvPDFCoreObject>(object));
  };
  // What stood in place becomes an object of the holder, as it does for every caller.
  const auto load = [&](qvVariant value, const auto& holder, const DictionaryEntries& key) {
    // A link made for this one value. It gets the holder's source and the type the key expects
    // before Get asks it for the object. The value is read back after Get, so callers store what
    // the link then holds and not what they passed in.
    qvPDFLink<qvPDFCoreObject> link;
    link.SetOrigin(holder.GetSource(), key.options.object_type);
    link.SetValue(std::move(value));
    add(link.Get());
    return link.GetValue();
  };
  add(&document.GetCatalog());
  add(&document.GetInfo());
  for (std::size_t i = 0; i < document.GetPageCount() && i < most; ++i) {
    qvPDFPage& page = *document.GetPagePtr(i);
    for (std::size_t k = 0; k < page.GetAnnotCount() && k < most; ++k)
      add(page.GetAnnot(k));
    for (const auto& [name, link] : page.GetResourceMap().GetLinks())
      add(link.Get());
  }
  // The list grows while it is walked, as add appends what is found. That calls for an index and a
  // fresh size() in each round; object refers to the object itself and not to its slot, so it
  // outlives a reallocation.
  for (std::size_t i = 0; i < objects.size() && i < most; ++i) {
    qvPDFCoreObject& object = *objects[i];
    for (const DictionaryEntries& key : object.GetKeyTable()) {
      if (!key.member || !key.HasRoom(object)) continue;
      if (key.type == KeyType::Object) {
        auto& link = key.Member<qvPDFLinkBase>(object);
        link.SetValue(load(link.GetValue(), link, key));
      } else if (key.type == KeyType::Objects) {
        auto& list = key.Member<qvPDFObjArrayBase>(object);
        // The values are replaced in a local array and handed back whole.
        CVariantArray values = list.GetValues();
        for (qvVariant& value : values)
          value = load(value, list, key);
        list.SetValues(std::move(values));
      }
    }
    if (auto* const item = dynamic_cast<qvPDFBookmark*>(&object)) {
      item->GetDestinationPage();
      for (const qvRef<qvPDFBookmark>& child : item->GetChildren())
        add(child.get());
    } else if (auto* const tree = dynamic_cast<qvPDFTree*>(&object)) {
      for (const auto& [name, value] : tree->GetEntries())
        add(tree->Load(name).get());
    } else if (auto* const node = dynamic_cast<qvPDFStructTreeNode*>(&object)) {
      for (std::size_t kid = 0; kid < node->GetKidCount(); ++kid)
        add(node->GetKid(kid));
    } else if (auto* const actions = dynamic_cast<qvPDFAdditionalActions*>(&object)) {
      for (const char* event : {"E", "O", "C", "K", "F", "V", "WC", "WP"})
        add(actions->GetAction(event));
    }
  }
}

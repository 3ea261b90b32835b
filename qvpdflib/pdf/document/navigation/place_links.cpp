/*
 * Walks through pages, bookmarks and actions and hands the links to destinations to a visitor,
 * which may change them. Pages and annotations are looked at as plain dictionaries first, so that
 * those without a wanted link needn't be loaded; what can't be judged that way counts as a yes.
 * The overloads build on each other: pages lead to sets of actions, these and bookmarks to chains
 * of actions. A visitor gets the link itself, which may be empty.
 */
#include "pdf/document/navigation/place_links.h"

#include <algorithm>

#include "pdf/document/annotations/unread_annots.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/reading/source.h"

// ---- Without reading what isn't meant ----

static bool CountsPages(const qvVariant& place, qvPDFSource& source) {
  qvVariant room;
  const CVariantArray* const parts = source.Resolve(place, room).GetArray();
  // True for [3 /Fit], false for an array that begins with a reference and for a name, which is no
  // array.
  return parts && !parts->IsEmpty() && (*parts)[0].IsNumber();
}

// The keys are those of an annotation.
static bool MayLeadSomewhere(const qvDictionary& keys, qvPDFSource& source, qvPlaceLinks wanted) {
  if (wanted == qvPlaceLinks::All) return keys.Find("Dest") || keys.Find("A") || keys.Find("AA");
  qvVariant room;
  const qvDictionary* const action = source.Resolve(keys["A"], room).GetDictionary();
  // Additional actions and a following action aren't looked into here, so their presence alone is
  // a yes.
  return keys.Find("AA") || CountsPages(keys["Dest"], source) ||
         (action && (action->Find("Next") || CountsPages((*action)["D"], source)));
}

static bool MayLeadSomewhere(qvPDFPage& page, std::size_t index, qvPlaceLinks wanted) {
  qvVariant room;
  const qvDictionary* const keys = qvFindUnreadAnnot(page, index, room);
  // Without an unread dictionary there is nothing to judge by, so the annotation is asked for.
  return !keys || MayLeadSomewhere(*keys, *page.GetSource(), wanted);
}

static bool MayCountPages(const qvPDFPageList& pages, std::size_t index) {
  // A page that is loaded may differ from its file by now, so the dictionary below would prove
  // nothing.
  if (pages.Peek(index)) return true;
  qvPDFSource& source = *pages.GetSource(index);
  // Three rooms, because the keys and the list must stay valid while room takes one annotation
  // after another.
  qvVariant page_room, list_room, room;
  const qvDictionary* const keys =
      source.Resolve(qvVariant::Reference(pages.GetSourceNumber(index)), page_room).GetDictionary();
  if (!keys || keys->Find("Kids") || keys->Find("AA")) return true;
  const CVariantArray* const annotations = source.Resolve((*keys)["Annots"], list_room).GetArray();
  return annotations && std::ranges::any_of(*annotations, [&](const qvVariant& annotation) {
           const qvDictionary* const own = source.Resolve(annotation, room).GetDictionary();
           return !own || MayLeadSomewhere(*own, source, qvPlaceLinks::CountingPages);
         });
}

// ---- All of them ----

void qvForEachPlaceLink(qvPDFPageList& pages, const qvPlaceLinkVisitor& visit,
                        qvPlaceLinks wanted) {
  // Pages that can't be read leave the list on the way.
  for (std::size_t i = 0; i < pages.GetCount(); ++i) {
    if (wanted == qvPlaceLinks::CountingPages && !MayCountPages(pages, i)) continue;
    if (!pages.Get(i)) return;
    qvPDFPage& page = *pages.Get(i);
    // The temporary reference lasts until the end of the statement, so the actions live through
    // the visit.
    qvForEachPlaceLink(qvFindPageActions(page).get(), visit);
    for (std::size_t index = 0; index < page.GetAnnotCount(); ++index) {
      qvPDFAnnot* const annotation =
          MayLeadSomewhere(page, index, wanted) ? page.GetAnnot(index) : nullptr;
      if (!annotation) continue;
      if (auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(annotation)) visit(link->Dest);
      qvForEachPlaceLink(annotation->A.Get(), visit);
      qvForEachPlaceLink(annotation->AA.Get(), visit);
    }
  }
}

void qvForEachPlaceLink(qvPDFBookmark& root, const qvPlaceLinkVisitor& visit) {
  // A list of its own instead of recursion, so deep trees don't use up the stack. The last child
  // is visited first, so visitors can't count on the order of the document. The root is visited
  // too.
  std::vector<qvPDFBookmark*> open{&root};
  while (!open.empty()) {
    qvPDFBookmark& bookmark = *open.back();
    open.pop_back();
    visit(bookmark.Dest);
    qvForEachPlaceLink(bookmark.A.Get(), visit);
    for (const qvRef<qvPDFBookmark>& child : bookmark.GetChildren())
      open.push_back(child.get());
  }
}

void qvForEachPlaceLink(qvPDFAdditionalActions* actions, const qvPlaceLinkVisitor& visit) {
  if (!actions) return;
  for (const std::string& event : actions->GetEvents())
    qvForEachPlaceLink(actions->GetAction(event), visit);
}

void qvForEachPlaceLink(qvPDFAction* first, const qvPlaceLinkVisitor& visit) {
  if (!first) return;
  for (qvPDFAction* const action : first->GetChain()) {
    auto* const go = dynamic_cast<qvPDFActionGoTo*>(action);
    // The class isn't enough; the action must also call itself GoTo.
    if (go && go->S == "GoTo") visit(go->D);
  }
}

qvRef<qvPDFAdditionalActions> qvFindPageActions(qvPDFPage& page) {
  qvPDFLink<qvPDFAdditionalActions> link;
  link.SetOrigin(page.GetSource(), "AdditionalActions");
  const qvVariant& stored = page.Get("AA");
  const bool are_in_page = stored.GetDictionary() != nullptr;
  link.SetValue(stored);
  qvRef<qvPDFAdditionalActions> actions(link.Get());
  // Actions that stand in the page itself would be lost with the link at the end, and changes by a
  // visitor with them. So they are stored at once.
  if (actions && are_in_page) qvSetPageActions(page, *actions);
  return actions;
}

void qvSetPageActions(qvPDFPage& page, qvPDFAdditionalActions& actions) {
  // Whoever asks for them again gets the same actions.
  for (const std::string& event : actions.GetEvents()) {
    // Puts the loaded object in the place of what stood there, so that the content stored below
    // leads to it. An action that doesn't load keeps its entry.
    if (qvPDFAction* const action = actions.GetAction(event))
      actions.SetAction(event, qvRef<qvPDFAction>(action));
  }
  page.Set("AA", actions.GetContent());
}

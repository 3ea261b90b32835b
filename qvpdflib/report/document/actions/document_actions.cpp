/*
 * Connects the actions in a document's catalog with the events that run them. GetActionReference
 * supplies the reader for each stored action, and PrepareSave writes them back to the places they
 * are read from. FireDocumentEvent finds what belongs to an event, asks the host and then runs it;
 * FirePageEvent hands an event to the report of the current page. FireOpenEvents joins the two
 * when a document opens, and the methods of qvReportDoc at the end pass calls on to here.
 */
#include "report/document/actions/document_actions.h"

#include <algorithm>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/annotations/unread_annots.h"
#include "pdf/document/catalog.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"
#include "platform/page_work.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"
#include "report/signing/unasked_changes.h"

namespace {

// The row of an event gives its index among the stored actions, so the table and ActionIndex have
// to change together.
struct Event {
  qvDocumentEvent event;
  std::string_view key;  // among the catalog's additional actions
  const char* name;      // for scripts
};
// In the order of qvDocumentActions::ActionIndex.
constexpr Event events[] = {
    {qvDocumentEvent::WillClose, "WC", "Document Will Close"},
    {qvDocumentEvent::WillSave, "WS", "Document Will Save"},
    {qvDocumentEvent::DidSave, "DS", "Document Did Save"},
    {qvDocumentEvent::WillPrint, "WP", "Document Will Print"},
    {qvDocumentEvent::DidPrint, "DP", "Document Did Print"},
    {qvDocumentEvent::Open, {}, "Document Open"},
};

// A bare destination is the action that goes there.
qvRef<qvPDFAction> ReadOpenAction(qvPDFDocument& document) {
  const auto all = document.CollectOpenActions();
  if (all.empty()) return nullptr;
  // Only the first of the open actions counts.
  if (auto* const action = dynamic_cast<qvPDFAction*>(all.front().get())) {
    return qvRef<qvPDFAction>(action);
  }
  auto go = qvMakeRef<qvPDFActionGoTo>();
  go->D.SetValue(qvVariant::Object(all.front()));
  return go;
}

// Several follow an empty one.
qvRef<qvPDFAction> ReadNamedScripts(qvPDFCatalog& catalog) {
  qvPDFNamesDict* const names = catalog.Names.Get();
  if (!names || !names->JavaScript.Get()) return nullptr;
  qvPDFTree& scripts = names->GetJavaScript();
  const auto all = qvMakeRef<qvPDFActionJavascript>();
  all->JS = qvVariant::ByteString("");
  for (const qvPDFTree::Key& key : scripts.GetKeys()) {
    const qvRef<qvPDFCoreObject> script = scripts.Load(key);
    // Entries that don't load as actions are passed over.
    if (dynamic_cast<qvPDFAction*>(script.get())) all->Next.AddValue(qvVariant::Object(script));
  }
  // Three scripts give the head with three in Next, a single one is returned itself, and none
  // gives null.
  if (all->Next.GetCount() > 1) return all;
  return qvRef<qvPDFAction>(all->Next.IsEmpty() ? nullptr : all->Next.Get(0));
}

// Most pages don't, and need no objects just because they are turned to.
bool ActsOnPageEvents(qvPDFPage& page) {
  const qvPageWork work;
  // When the page work is over the loop ends early, and the page's own AA entry decides alone.
  for (std::size_t i = 0; i < page.GetAnnotCount() && !qvPageWork::IsOver(); ++i) {
    qvVariant room;
    const qvDictionary* const unread = qvFindUnreadAnnot(page, i, room);
    // An annotation that is still unread is judged by its dictionary; without an AA entry it is
    // never made into an object here.
    if (unread && (*unread)["AA"].IsEmpty()) continue;
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    const qvPDFAdditionalActions* const actions = annotation ? annotation->AA.Get() : nullptr;
    if (actions && !(actions->Get("PO").IsEmpty() && actions->Get("PC").IsEmpty())) return true;
  }
  return !page.Get("AA").IsEmpty();
}

void WriteNamedScripts(qvPDFCatalog& catalog, qvRef<qvPDFAction> action) {
  if (!catalog.Names.Get()) catalog.Names.Set(qvMakeRef<qvPDFNamesDict>());
  // The whole tree is replaced. Scripts that had several names end up under one, as the action and
  // those that follow it; a null action leaves the tree empty.
  catalog.Names->JavaScript.Clear();
  if (action) catalog.Names->GetJavaScript().Set("Document", qvVariant::Object(std::move(action)));
}

}  // namespace

qvSharedReference& qvDocumentActions::GetActionReference(std::size_t index) {
  return stored_[index].Read(&document_, [&]() -> qvRef<qvPDFAction> {
    if (!document_.HasPdf()) return nullptr;
    // These two come before the table is used, because it can't serve them: the row for Open has
    // no key, and NamedScripts is 6, one past the last row.
    if (index == DidOpen) return ReadOpenAction(document_.Pdf());
    if (index == NamedScripts) return ReadNamedScripts(document_.Pdf().GetCatalog());
    qvPDFAdditionalActions* const more = document_.Pdf().GetCatalog().AA.Get();
    return qvRef<qvPDFAction>(more ? more->GetAction(events[index].key) : nullptr);
  });
}

void qvDocumentActions::PrepareSave() {
  for (std::size_t index = 0; index < ActionCount; ++index) {
    stored_[index].Write(document_, [&](qvRef<qvPDFAction> action) {
      qvPDFCatalog& catalog = document_.Pdf().GetCatalog();
      if (index == NamedScripts) return WriteNamedScripts(catalog, std::move(action));
      if (index == DidOpen) {
        // A null action clears the entry.
        catalog.OpenAction = action ? qvVariant::Object(std::move(action)) : qvVariant();
        return;
      }
      // SetAction needs a dictionary to write to, and a catalog may have none yet.
      if (!catalog.AA.Get()) catalog.AA.Set(qvCopyAdditionalActions(nullptr));
      catalog.AA->SetAction(events[index].key, std::move(action));
    });
  }
}

bool qvDocumentActions::FireDocumentEvent(qvDocumentEvent event) {
  const bool opens = event == qvDocumentEvent::Open;
  const bool runs = document_.GetReportState() == qvReportDoc::ReportState::qvReportStateRun;
  // Outside the run state nothing happens on opening, and the host isn't asked either.
  if (opens && !runs) return true;
  // Scripts and hosts may let go of the document; this reference keeps it until the method
  // returns.
  const qvRef<qvReportDoc> alive(&document_);
  const auto find = [&](std::size_t index) {
    return qvRef<qvAction>(qvFindAction(document_, GetActionReference(index)));
  };
  const Event* const row = std::ranges::find(events, event, &Event::event);
  const qvRef<qvAction> scripts = opens ? find(NamedScripts) : nullptr;
  // The place in the table is the index: WillPrint is found in row 3 and is 3 in ActionIndex. The
  // named scripts, which only opening has, run before this action.
  const qvRef<qvAction> action = find(static_cast<std::size_t>(row - events));
  // Hosts may refuse a print whether or not the document has something to do then.
  const bool asks = scripts || action || event == qvDocumentEvent::WillPrint;
  if (asks && !document_.GetContainer().CanContinuePDFAction(static_cast<int>(event), &document_))
    return false;
  const qvUnaskedChanges unasked(document_);
  if (scripts) scripts->Run(&document_, "Document Names JavaScript");
  if (action) action->Run(&document_, row->name, qvAction::Refresh::Yes);
  return true;
}

void qvDocumentActions::FirePageEvent(qvPageEvent event) {
  auto* const page = dynamic_cast<qvReportPdfPage*>(document_.Pdf().GetCurrentPage());
  // A page that already has its report gets the event in any case; for another one the report is
  // made only if something would act on it.
  if (!page || !(page->HasReport() || ActsOnPageEvents(*page))) return;
  const qvUnaskedChanges unasked(document_);
  page->Report().FireEvent(event);
}

// The document may go to another page at once, which opens by that.
void qvDocumentActions::FireOpenEvents() {
  const qvUndoManager::Pause part_of_opening(document_.GetUndoManager());
  // If an opening action goes from page 0 to page 4, the index differs afterwards and page 4 isn't
  // opened a second time.
  const std::size_t first = document_.GetCurrentPageIndex();
  const bool goes_on = FireDocumentEvent(qvDocumentEvent::Open);
  if (goes_on && document_.GetCurrentPageIndex() == first) FirePageEvent(qvPageEvent::Open);
}

// ---- The document's side ----

qvDocumentActions& qvReportDoc::GetActions() {
  if (!actions_) actions_ = std::make_unique<qvDocumentActions>(*this);
  return *actions_;
}

// Documents inside of others have no events.
bool qvReportDoc::FireDocumentEvent(qvDocumentEvent event) {
  // With a parent document the answer is true at once, so the caller goes on.
  return GetParentDocument() || GetActions().FireDocumentEvent(event);
}

bool qvReportDoc::PerformAction(qvPDFAction& action, qvObject* target) {
  return GetActions().PerformAction(action, target);
}

std::string qvReportDoc::GetBaseAddress() {
  const qvPDFCatalog& catalog = Pdf().GetCatalog();
  // The entry may be a reference, which needs the source to resolve it. Without a dictionary the
  // address is empty.
  const qvVariant uri =
      catalog.GetSource() ? catalog.GetSource()->Resolve(catalog.URI) : catalog.URI;
  return std::string(uri.GetDictionary() ? (*uri.GetDictionary())["Base"].Bytes() : "");
}

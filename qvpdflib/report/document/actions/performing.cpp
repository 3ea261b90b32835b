// The document's own events, and what it does for actions. Whatever would leave the document (an
// address) goes to the host; no program is started and nothing is sent from here.
#include <algorithm>
#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/layers/document_layers.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"
#include "report/signing/unasked_changes.h"

// ---- Events ----

namespace {

struct Event {
  qvDocumentEvent event;
  std::string_view key;  // among the catalog's additional actions
  const char* name;      // for scripts
};
// In the order of qvReportDoc::ActionIndex.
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
  std::vector<qvPDFTree::Key> keys;  // loading a script changes its entry
  for (const auto& [key, value] : scripts.GetEntries())
    keys.push_back(key);
  const auto all = qvMakeRef<qvPDFActionJavascript>();
  all->JS = qvVariant::ByteString("");
  for (const qvPDFTree::Key& key : keys) {
    const qvRef<qvPDFCoreObject> script = scripts.Load(key);
    if (dynamic_cast<qvPDFAction*>(script.get())) all->Next.AddValue(qvVariant::Object(script));
  }
  if (all->Next.GetCount() > 1) return all;
  return qvRef<qvPDFAction>(all->Next.IsEmpty() ? nullptr : all->Next.Get(0));
}

// Most pages don't, and need no objects just because they are turned to.
bool ActsOnPageEvents(qvPDFPage& page) {
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    const qvPDFAdditionalActions* const actions = annotation ? annotation->AA.Get() : nullptr;
    if (actions && !(actions->Get("PO").IsEmpty() && actions->Get("PC").IsEmpty())) return true;
  }
  return !page.Get("AA").IsEmpty();
}

void WriteNamedScripts(qvPDFCatalog& catalog, qvRef<qvPDFAction> action) {
  if (!catalog.Names.Get()) catalog.Names.Set(qvMakeRef<qvPDFNamesDict>());
  catalog.Names->JavaScript.Clear();
  if (action) catalog.Names->GetJavaScript().Set("Document", qvVariant::Object(std::move(action)));
}

}  // namespace

qvSharedReference& qvReportDoc::GetActionReference(std::size_t index) {
  if (!actions_) actions_ = std::make_unique<std::array<qvStoredAction, ActionCount>>();
  return (*actions_)[index].Read(this, [&]() -> qvRef<qvPDFAction> {
    if (!pdf_) return nullptr;
    if (index == DidOpen) return ReadOpenAction(*pdf_);
    if (index == NamedScripts) return ReadNamedScripts(pdf_->GetCatalog());
    qvPDFAdditionalActions* const more = pdf_->GetCatalog().AA.Get();
    return qvRef<qvPDFAction>(more ? more->GetAction(events[index].key) : nullptr);
  });
}

void qvReportDoc::PrepareActions() {
  for (std::size_t index = 0; actions_ && index < ActionCount; ++index) {
    (*actions_)[index].Write(*this, [&](qvRef<qvPDFAction> action) {
      qvPDFCatalog& catalog = Pdf().GetCatalog();
      if (index == NamedScripts) return WriteNamedScripts(catalog, std::move(action));
      if (index == DidOpen) {
        catalog.OpenAction = action ? qvVariant::Object(std::move(action)) : qvVariant();
        return;
      }
      if (!catalog.AA.Get()) catalog.AA.Set(qvCopyAdditionalActions(nullptr));
      catalog.AA->SetAction(events[index].key, std::move(action));
    });
  }
}

bool qvReportDoc::FireDocumentEvent(qvDocumentEvent event) {
  const bool opens = event == qvDocumentEvent::Open;
  if (GetParentDocument() || (opens && state_ != ReportState::qvReportStateRun)) return true;
  const qvRef<qvReportDoc> alive(this);
  const auto find = [&](std::size_t index) {
    return qvRef<qvAction>(qvFindAction(*this, GetActionReference(index)));
  };
  const Event* const row = std::ranges::find(events, event, &Event::event);
  const qvRef<qvAction> scripts = opens ? find(NamedScripts) : nullptr;
  const qvRef<qvAction> action = find(static_cast<std::size_t>(row - events));
  // Hosts may refuse a print whether or not the document has something to do then.
  const bool asks = scripts || action || event == qvDocumentEvent::WillPrint;
  if (asks && !container_.CanContinuePDFAction(static_cast<int>(event), this)) return false;
  const qvUnaskedChanges unasked(*this);
  if (scripts) scripts->Run(this, "Document Names JavaScript");
  if (action) action->Run(this, row->name, qvAction::Refresh::Yes);
  return true;
}

void qvReportDoc::FirePageEvent(qvPageEvent event) {
  auto* const page = dynamic_cast<qvReportPdfPage*>(Pdf().GetCurrentPage());
  if (!page || !(page->HasReport() || ActsOnPageEvents(*page))) return;
  const qvUnaskedChanges unasked(*this);
  page->Report().FireEvent(event);
}

// The document may go to another page at once, which opens by that.
void qvReportDoc::FireOpenEvents() {
  const qvUndoManager::Pause part_of_opening(GetUndoManager());
  const std::size_t first = GetCurrentPageIndex();
  const bool goes_on = FireDocumentEvent(qvDocumentEvent::Open);
  if (goes_on && GetCurrentPageIndex() == first) FirePageEvent(qvPageEvent::Open);
}

// ---- Actions ----

namespace {

bool GoToPage(qvReportDoc& document, std::size_t index) {
  if (index >= document.GetPageCount()) return false;
  document.SetCurrentPage(index);
  return true;
}

bool GoTo(qvReportDoc& document, qvPDFDestination* destination) {
  if (!destination || !destination->GetPage()) return false;
  const std::size_t index = document.Pdf().GetPageIndex(destination->GetPage());
  const bool names_corner = destination->GetKind() == "XYZ" && destination->GetParameter(1);
  const qvPointF corner{static_cast<float>(destination->GetParameter(0).value_or(0)),
                        static_cast<float>(destination->GetParameter(1).value_or(0))};
  if (!GoToPage(document, index)) return false;
  qvReportView* const view = document.ResolveView();
  if (!view || !names_corner) return true;
  const qvPointF place = document.GetPageMatrix(static_cast<std::int32_t>(index)).Apply(corner);
  const auto x = static_cast<std::int32_t>(std::clamp(place.x, 0.0f, 1e9f));
  const auto y = static_cast<std::int32_t>(std::clamp(place.y, 0.0f, 1e9f));
  view->ScrollIntoView({x, y, x, y}, qvReportView::Reach::Top);
  return true;
}

bool DoNamed(qvReportDoc& document, std::string_view name) {
  const std::size_t current = document.Pdf().GetCurrentPageIndex();
  if (name == "NextPage") return GoToPage(document, current + 1);
  if (name == "PrevPage") return GoToPage(document, current - 1);
  if (name == "FirstPage") return GoToPage(document, 0);
  if (name == "LastPage") return GoToPage(document, document.GetPageCount() - 1);
  return false;
}

qvPDFObject* FindObjectOf(qvReportDoc& document, const qvRef<qvPDFAnnot>& annotation) {
  const auto find_on = [&](std::size_t index) -> qvPDFObject* {
    qvReportPage* const page = document.GetPage(index);
    if (!page) return nullptr;
    const qvReportPage::Objects& objects = page->GetKnownObjects();
    const auto found = std::ranges::find(objects, annotation, &qvPDFObject::GetSourceAnnotation);
    return found != objects.end() ? found->get() : nullptr;
  };
  qvPDFObject* object = find_on(document.Pdf().GetCurrentPageIndex());
  for (std::size_t i = 0; !object && i < document.GetPageCount(); ++i)
    object = find_on(i);
  return object;
}

bool ShowOrHide(qvReportDoc& document, const qvPDFActionHide& action) {
  const qvActionTargets targets(action.T, action.GetSource(), qvActionTargets::Widgets::AsTheyAre);
  bool done = true;
  const auto change = [&](qvObject* object) {
    done &= object && SUCCEEDED(object->SetAttribute(u"Hidden", action.H ? -1 : 0));
  };
  for (const qvRef<qvPDFAnnot>& annotation : targets.annotations)
    change(FindObjectOf(document, annotation));
  for (const qvString& name : targets.fields)
    change(document.FindObject(name));
  return done;
}

qvLayer* FindLayer(qvReportDoc& document, qvPDFProperties* group) {
  qvDocumentLayers& layers = document.GetLayers();
  return group ? layers.FindLayer(layers.GetId(*group)) : nullptr;
}

// Until the document is closed.
void ShowLayer(qvLayer& layer, bool shown) {
  layer.SetAttribute(u"CurrentViewState", shown ? u"ON" : u"OFF");
}

// Of the layers in one of the groups that exclude each other, only one is on.
void SwitchOffOthers(qvReportDoc& document, const qvPDFProperties* shown) {
  const auto* const all = document.Pdf().GetCatalog().OCProperties.Get();
  const auto* const configuration = all ? all->D.Get() : nullptr;
  if (!configuration) return;
  qvPDFSource* const source = configuration->GetSource();
  for (const qvVariant& entry : configuration->RBGroups) {
    const qvVariant list = source ? source->Resolve(entry) : entry;
    std::vector<qvRef<qvPDFProperties>> groups;
    for (const qvVariant& member : list.GetArray() ? *list.GetArray() : CVariantArray())
      groups.push_back(qvLoadOptionalContent(member, source));
    if (std::erase(groups, shown) == 0) continue;
    for (const qvRef<qvPDFProperties>& group : groups) {
      if (qvLayer* const layer = FindLayer(document, group.get())) ShowLayer(*layer, false);
    }
  }
}

bool SwitchLayers(qvReportDoc& document, const qvPDFActionSetOCGState& action) {
  std::string_view state;
  bool done = true;
  for (const qvVariant& item : action.State) {
    if (item.IsName()) {
      state = item.Bytes();
      continue;
    }
    const qvRef<qvPDFProperties> group = qvLoadOptionalContent(item, action.GetSource());
    qvLayer* const layer = FindLayer(document, group.get());
    done &= layer != nullptr;
    if (!layer) continue;
    const bool shows = state == "Toggle" ? layer->IsHidden() : state == "ON";
    if (shows && action.PreserveRB) SwitchOffOthers(document, group.get());
    ShowLayer(*layer, shows);
  }
  return done;
}

// Relative addresses begin where the document says.
bool FollowLink(qvReportDoc& document, const qvPDFActionURI& action, const qvObject* target) {
  IqvControlContainer* const host = document.GetContainer().Get();
  if (!host || action.URI.empty()) return false;
  const bool is_relative = action.URI.find(':') == std::string::npos;
  const std::string base = is_relative ? document.GetBaseAddress() : "";
  host->Fire_ClickHyperlink(target ? target->GetName().ToUTF8() : std::string(), base + action.URI);
  return true;
}

bool Perform(qvReportDoc& document, qvPDFAction& action, qvObject* target) {
  if (auto* const go = dynamic_cast<qvPDFActionGoTo*>(&action)) {
    return GoTo(document, go->GetDestination());
  }
  if (auto* const named = dynamic_cast<qvPDFActionNamed*>(&action)) {
    return DoNamed(document, named->N);
  }
  if (auto* const hide = dynamic_cast<qvPDFActionHide*>(&action)) {
    return ShowOrHide(document, *hide);
  }
  if (auto* const layers = dynamic_cast<qvPDFActionSetOCGState*>(&action)) {
    return SwitchLayers(document, *layers);
  }
  if (auto* const link = dynamic_cast<qvPDFActionURI*>(&action)) {
    return FollowLink(document, *link, target);
  }
  if (auto* const form = dynamic_cast<qvPDFActionForm*>(&action); form && form->S == "ResetForm") {
    const qvActionTargets targets(qvVariant::Array(form->Fields), form->GetSource());
    constexpr std::int32_t all_but_these = 1;
    const bool excludes = (form->Flags & all_but_these) != 0;
    // A list of which nothing is left isn't the empty one, which means all.
    if (!targets.fields.empty() || form->Fields.IsEmpty() || excludes)
      document.ResetForm(targets.fields, excludes);
    return true;
  }
  return false;
}

}  // namespace

std::string qvReportDoc::GetBaseAddress() {
  const qvPDFCatalog& catalog = Pdf().GetCatalog();
  const qvVariant uri =
      catalog.GetSource() ? catalog.GetSource()->Resolve(catalog.URI) : catalog.URI;
  return std::string(uri.GetDictionary() ? (*uri.GetDictionary())["Base"].Bytes() : "");
}

// Pages that open each other would never come to an end.
bool qvReportDoc::PerformAction(qvPDFAction& action, qvObject* target) {
  constexpr int deepest = 32;
  constexpr int most = 1000;
  if (action_depth_ == 0) actions_performed_ = 0;
  if (action_depth_ >= deepest || ++actions_performed_ > most) return false;
  ++action_depth_;
  const bool done = Perform(*this, action, target);
  --action_depth_;
  return done;
}

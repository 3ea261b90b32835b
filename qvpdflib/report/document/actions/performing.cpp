// What a document does for actions. Whatever would leave the document (an
// address) goes to the host; no program is started and nothing is sent from here.
#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/actions/document_actions.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"

namespace {

bool GoToPage(qvReportDoc& document, std::size_t index) {
  // The index is unsigned, so this also stops a step back from page 0, which wraps to the largest
  // value, and the last page of a document without pages.
  if (index >= document.GetPageCount()) return false;
  document.SetCurrentPage(index);
  return true;
}

bool GoTo(qvReportDoc& document, qvPDFDestination* destination) {
  if (!destination || !destination->GetPage()) return false;
  const std::size_t index = document.Pdf().GetPageIndex(destination->GetPage());
  // Only an XYZ destination that gives its top names a corner. A missing left counts as 0.
  const bool names_corner = destination->GetKind() == "XYZ" && destination->GetParameter(1);
  const qvPointF corner{static_cast<float>(destination->GetParameter(0).value_or(0)),
                        static_cast<float>(destination->GetParameter(1).value_or(0))};
  if (!GoToPage(document, index)) return false;
  qvReportView* const view = document.ResolveView();
  // Without a view, or a corner to scroll to, having changed the page is enough.
  if (!view || !names_corner) return true;
  const qvPointF place = document.GetPageMatrix(static_cast<std::int32_t>(index)).Apply(corner);
  // Clamped before the cast, since a float beyond the range of the integer has no defined result:
  // -20 becomes 0, and 1e9 still fits into 32 bits.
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

using Annotations = std::vector<qvRef<qvPDFAnnot>>;

// The current page first; null for an annotation that no page has.
std::vector<qvRef<qvPDFObject>> FindObjectsOf(qvReportDoc& document,
                                              const Annotations& annotations) {
  // Each wanted annotation starts with null. One that is listed twice has a single entry here, so
  // missing counts different annotations and can reach 0.
  std::unordered_map<const qvPDFAnnot*, qvRef<qvPDFObject>> objects;
  for (const qvRef<qvPDFAnnot>& annotation : annotations)
    objects.emplace(annotation.get(), nullptr);
  std::size_t missing = objects.size();
  const auto find_on = [&](std::size_t index) {
    // No page is fetched once everything has been found.
    qvReportPage* const page = missing > 0 ? document.GetPage(index) : nullptr;
    for (const auto& object : page ? page->GetKnownObjects() : qvReportPage::Objects()) {
      const auto found = objects.find(object->GetSourceAnnotation().get());
      // The first object found for an annotation stays. That also makes it harmless that the loop
      // below passes the current page again.
      if (found == objects.end() || found->second) continue;
      found->second = object;
      --missing;
    }
  };
  find_on(document.Pdf().GetCurrentPageIndex());
  for (std::size_t i = 0; missing > 0 && i < document.GetPageCount(); ++i)
    find_on(i);

  std::vector<qvRef<qvPDFObject>> found;
  // The answer has the order and length of the list given, with repeated entries repeated.
  for (const qvRef<qvPDFAnnot>& annotation : annotations)
    found.push_back(objects[annotation.get()]);
  return found;
}

bool ShowOrHide(qvReportDoc& document, const qvPDFActionHide& action) {
  const qvActionTargets targets(action.T, action.GetSource(), qvActionTargets::Widgets::AsTheyAre);
  bool done = true;
  const auto change = [&](qvObject* object) {
    // A target that is null or refuses the attribute makes the answer false, but the remaining
    // ones are still changed. -1 is how a VARIANT_BOOL says true.
    done &= object && SUCCEEDED(object->SetAttribute(u"Hidden", action.H ? -1 : 0));
  };
  for (const qvRef<qvPDFObject>& object : FindObjectsOf(document, targets.annotations))
    change(object.get());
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
class ExclusiveLayers {
 public:
  // Reads the lists once and notes for each group in which of them it stands. Without a
  // configuration there are none, and SwitchOffOthers does nothing.
  explicit ExclusiveLayers(qvReportDoc& document) : document_(document) {
    const auto* const all = document.Pdf().GetCatalog().OCProperties.Get();
    const auto* const configuration = all ? all->D.Get() : nullptr;
    if (!configuration) return;
    qvPDFSource* const source = configuration->GetSource();
    std::unordered_set<std::uint32_t> known;
    for (const qvVariant& entry : configuration->RBGroups) {
      // A list referred to twice is read once; lists that stand there directly have no number to
      // compare.
      if (entry.IsReference() && !known.insert(entry.GetNumber()).second) continue;
      const qvVariant list = source ? source->Resolve(entry) : entry;
      // The reference holds while the members are added, because on_ doesn't grow before the next
      // entry.
      Groups& groups = on_.emplace_back();
      for (const qvVariant& member : list.GetArray() ? *list.GetArray() : CVariantArray()) {
        groups.push_back(qvLoadOptionalContent(member, source));
        lists_of_[groups.back().get()].push_back(on_.size() - 1);
      }
    }
  }

  void SwitchOffOthers(const qvRef<qvPDFProperties>& shown) {
    const auto lists = lists_of_.find(shown.get());
    if (lists == lists_of_.end()) return;
    for (const std::size_t list : lists->second) {
      // The exchange leaves only the shown group in the list and gives the former ones to the
      // loop. With A, B and C, showing B switches off A and C; showing C after that has only B to
      // switch off.
      for (const qvRef<qvPDFProperties>& group : std::exchange(on_[list], {shown})) {
        qvLayer* const layer = group == shown ? nullptr : FindLayer(document_, group.get());
        if (layer) ShowLayer(*layer, false);
      }
    }
  }

 private:
  using Groups = std::vector<qvRef<qvPDFProperties>>;

  qvReportDoc& document_;
  std::vector<Groups> on_;  // of each list those that may be on
  std::unordered_map<const qvPDFProperties*, std::vector<std::size_t>> lists_of_;
};

bool SwitchLayers(qvReportDoc& document, const qvPDFActionSetOCGState& action) {
  std::optional<ExclusiveLayers> exclusive;
  // The lists are read only when the action asks for them to be respected.
  if (action.PreserveRB) exclusive.emplace(document);
  std::string_view state;
  bool done = true;
  for (const qvVariant& item : action.State) {
    if (item.IsName()) {
      // A name holds for the layers after it, up to the next name: ON a b OFF c shows a and b and
      // hides c.
      state = item.Bytes();
      continue;
    }
    const qvRef<qvPDFProperties> group = qvLoadOptionalContent(item, action.GetSource());
    qvLayer* const layer = FindLayer(document, group.get());
    // A layer that isn't found makes the answer false without stopping the others.
    done &= layer != nullptr;
    if (!layer) continue;
    // Toggle goes by the layer's state at this moment, so a layer listed twice under it ends as it
    // began. Whatever is neither Toggle nor ON hides.
    const bool shows = state == "Toggle" ? layer->IsHidden() : state == "ON";
    if (shows && exclusive) exclusive->SwitchOffOthers(group);
    ShowLayer(*layer, shows);
  }
  return done;
}

// Relative addresses begin where the document says, if it does.
bool FollowLink(qvReportDoc& document, const qvPDFActionURI& action, qvObject* target) {
  IqvControlContainer* const host = document.GetContainer().Get();
  if (!host || action.URI.empty()) return false;
  const bool is_relative = action.URI.find(':') == std::string::npos;
  const std::string base = is_relative ? document.GetBaseAddress() : "";
  // The base is put before the address as it stands: "docs/" and "a.pdf" give "docs/a.pdf".
  // Without one, qvFindLinkTarget looks in the document's folder, and leaves an address with a
  // colon alone. The answer true means that the host was told, not that it opened anything.
  host->Fire_ClickHyperlink(
      target ? target->NeedName().ToUTF8() : std::string(),
      base.empty() ? qvFindLinkTarget(document, action.URI) : base + action.URI);
  return true;
}

// Picks the work by the class of the action. One that has no branch here is left undone and
// answers false, as does a form action other than ResetForm.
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
    // Only the lowest bit matters, so flags of 3 exclude as well. If the list names one field and
    // that is not among the targets, nothing is reset without the bit; with it, ResetForm is
    // called with an empty list of exceptions.
    const bool excludes = (form->Flags & all_but_these) != 0;
    // A list of which nothing is left isn't the empty one, which means all.
    if (!targets.fields.empty() || form->Fields.IsEmpty() || excludes)
      document.GetForm().ResetForm(targets.fields, excludes);
    return true;
  }
  return false;
}

}  // namespace

std::string qvFindLinkTarget(qvReportDoc& document, std::string link) {
  // These are returned untouched, with any %20 still in them.
  const bool is_complete = link.starts_with('\\') || link.starts_with('/') ||
                           link.starts_with("www.") || link.find(':') != link.npos;
  if (is_complete) return link;
  // The search goes on from the blank just put in, so "a%20b%20c.pdf" becomes "a b c.pdf" in two
  // rounds. No other escape is decoded.
  for (std::size_t at = 0; (at = link.find("%20", at)) != link.npos;)
    link.replace(at, 3, 1, ' ');
  return (document.GetFilePath().parent_path() / link).string();
}

// Pages that open each other would never come to an end.
bool qvDocumentActions::PerformAction(qvPDFAction& action, qvObject* target) {
  constexpr int deepest = 32;
  constexpr int most = 1000;
  // Only the outermost action starts the count again; nested ones add to it.
  if (depth_ == 0) performed_ = 0;
  // The depth ends chains that nest, the count those that branch widely at a small depth. The 33rd
  // nested action is refused, and so is the 1001st in all; from then on the rest are refused too
  // until the outermost one has returned.
  if (depth_ >= deepest || ++performed_ > most) return false;
  ++depth_;
  const bool done = Perform(document_, action, target);
  // The level is given back after the work, so that actions following one another don't add to the
  // depth.
  --depth_;
  return done;
}

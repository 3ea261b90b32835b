/*
 * Adds bookmarks, links and the action at opening for a host program, and removes them again.
 * Places that hosts give pass through ToPage, which undoes the rotation and scale of the page,
 * before they are stored. AddBookmark depends on the calls before it: it counts levels from
 * last_bookmark_, which ClearBookmarks resets. CollectOpenActions loads what the catalog starts
 * with and stores it there as an object if it stood in place, so that SetOpenActionPage can change
 * it afterwards.
 */
#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"
#include "platform/units.h"

namespace {

// Hosts count in twips from the upper left corner that is seen, files from the origin upwards.
qvPoint ToPage(const qvPDFPage& page, std::int32_t x, std::int32_t y) {
  const qvMatrix to_shown = page.GetPageFormat().GetMatrixToShown();
  // The matrix leads from the file to what is seen, so its inverse is needed; one that has none
  // leaves the place as it is. The scale is divided out last: 1440 twips on a page with a fit
  // scale of 0.5 are 2880 in the file.
  const qvPointF place =
      to_shown.Inverse().value_or(qvMatrix()).Apply({static_cast<float>(x), static_cast<float>(y)});
  const auto in_file = [&](float twips) {
    return static_cast<std::int32_t>(std::lround(twips / page.GetFitScale()));
  };
  return {in_file(place.x), in_file(place.y)};
}

void AddLink(qvPDFPage& page, const qvRect& rect, qvRef<qvPDFAnnot> link) {
  const qvPoint first = ToPage(page, rect.left, rect.top);
  const qvPoint second = ToPage(page, rect.right, rect.bottom);
  // Turning the y axis round swaps top and bottom. On an upright, unscaled page 15840 twips high,
  // 1440 and 2880 become 14400 and 12960; in order again, they go into Rect as 648 and 720 points.
  const qvRect place = qvRect{first.x, first.y, second.x, second.y}.Normalized();
  for (const std::int32_t corner : {place.left, place.top, place.right, place.bottom})
    link->Rect.Add(qvVariant::Double(corner / qvTwipsPerPoint));
  qvPDFHyperLink::HideFrame(*link);
  constexpr std::int32_t is_printed = 4;
  link->F = is_printed;
  page.AddAnnot(std::move(link));
}

}  // namespace

// ---- Bookmarks -------------------------------------------------------------------------

void qvPDFDocument::ClearBookmarks() {
  // Otherwise the next bookmark could be hung below one that has left the tree.
  last_bookmark_.reset();
  if (GetCatalog().Outlines.Get()) GetCatalog().Outlines->RemoveChildren();
  GetCatalog().Outlines.Clear();
}

qvPDFBookmark& qvPDFDocument::NeedOutlines() {
  qvPDFCatalog& catalog = GetCatalog();
  // Has to be asked before the root is made. A page mode that was chosen already stays; otherwise
  // readers show the bookmarks when they open the file.
  const bool is_first = !catalog.Outlines.Get();
  qvPDFBookmark& root = catalog.NeedOutlines();
  if (is_first && catalog.PageMode.IsEmpty()) catalog.PageMode = "UseOutlines";
  return root;
}

bool qvPDFDocument::AddBookmark(std::uint32_t page_number, const qvString& title, int level,
                                std::int32_t x, std::int32_t y) {
  qvPDFPage* const page = page_number ? GetPagePtr(page_number - 1) : nullptr;
  // Page numbers start at 1, and 0 gives no page. This comes before NeedOutlines, so a refused
  // call leaves no empty outlines behind.
  if (!page || level > 1 || (level != 0 && !last_bookmark_)) return false;
  qvPDFBookmark* const root = &NeedOutlines();
  qvPDFBookmark* parent = last_bookmark_.get();
  for (int up = level; parent && parent != root && up <= 0; ++up)
    parent = parent->GetParent();
  if (!parent) parent = root;

  auto bookmark = qvMakeRef<qvPDFBookmark>(title);
  // A -1 counts as 0 and is replaced before the conversion, so it means the edge of the page as it
  // is seen.
  const qvPoint place = ToPage(*page, x == -1 ? 0 : x, y == -1 ? 0 : y);
  bookmark->SetDestination(page, place.x, place.y);
  // Taken before the move below gives the reference away.
  last_bookmark_ = bookmark.get();
  parent->AddChild(std::move(bookmark));
  return true;
}

// ---- Links -----------------------------------------------------------------------------

bool qvPDFDocument::AddDestinationLink(std::uint32_t page_number, const qvRect& rect,
                                       std::uint32_t target_number, std::int32_t x,
                                       std::int32_t y) {
  qvPDFPage* const page = page_number ? GetPagePtr(page_number - 1) : nullptr;
  qvPDFPage* const target = target_number ? GetPagePtr(target_number - 1) : nullptr;
  if (!page || !target) return false;
  auto link = qvMakeRef<qvPDFHyperLinkBookmark>();
  // Converted with the page that it leads to, not the one that carries the link, since each has
  // its own format and scale. The zoom of 0 below keeps that of the viewer.
  const qvPoint place = ToPage(*target, x, y);
  link->Dest.Set(qvMakeRef<qvPDFDestination>());
  link->Dest->Set(target, "XYZ", {place.x / qvTwipsPerPoint, place.y / qvTwipsPerPoint, 0.0});
  AddLink(*page, rect, std::move(link));
  return true;
}

bool qvPDFDocument::AddURLLink(std::uint32_t page_number, const qvRect& rect, const qvString& url) {
  qvPDFPage* const page = page_number ? GetPagePtr(page_number - 1) : nullptr;
  if (!page) return false;
  auto link = qvMakeRef<qvPDFHyperLinkURL>();
  link->SetURL(url);
  AddLink(*page, rect, std::move(link));
  return true;
}

void qvPDFDocument::PurgeAnnotations() {
  for (std::size_t i = 0; i < GetPageCount(); ++i) {
    qvPDFPage& page = *GetPagePtr(i);
    // From the last to the first, so that a removal doesn't shift those still to come. Only links
    // to addresses go; links to places and other annotations stay.
    for (std::size_t annotation = page.GetAnnotCount(); annotation-- > 0;) {
      const qvPDFAnnot* const known = page.GetAnnot(annotation);
      if (known && known->GetKind() == PDFAnnotKind::URLLink) page.RemoveAnnot(annotation);
    }
  }
}

// ---- What happens when the document is opened ------------------------------------------

std::vector<qvRef<qvPDFCoreObject>> qvPDFDocument::CollectOpenActions() {
  qvPDFCatalog& catalog = GetCatalog();
  const qvVariant& value = catalog.OpenAction;
  if (value.IsEmpty()) return {};
  qvVariant room;
  const qvVariant& found = catalog.GetSource() ? catalog.GetSource()->Resolve(value, room) : value;
  // The link has to know which type to make before it loads. A dictionary is an action, other
  // values are taken as a destination. The resolved value serves for this look only; the link gets
  // the original one, so a reference stays a reference.
  const bool is_action = found.GetDictionary() || dynamic_cast<qvPDFAction*>(found.GetObject());
  qvPDFLink<qvPDFCoreObject> link;
  link.SetOrigin(catalog.GetSource(), is_action ? "Action" : "Destination");
  link.SetValue(value);
  if (!link.Get()) return {};
  // From now on it is what the catalog has.
  if (!value.IsReference()) catalog.OpenAction = link.GetValue();
  std::vector<qvRef<qvPDFCoreObject>> actions;
  if (auto* const action = dynamic_cast<qvPDFAction*>(link.Get())) {
    for (qvPDFAction* const next : action->GetChain())
      actions.push_back(qvRef<qvPDFCoreObject>(next));
  } else {
    actions.push_back(qvRef<qvPDFCoreObject>(link.Get()));
  }
  return actions;
}

void qvPDFDocument::SetOpenActionPage(qvPDFPage* page) {
  qvPDFCatalog& catalog = GetCatalog();
  if (!page) {
    catalog.OpenAction = {};
    return;
  }
  const auto actions = CollectOpenActions();
  for (const qvRef<qvPDFCoreObject>& action : actions) {
    auto* destination = dynamic_cast<qvPDFDestination*>(action.get());
    if (auto* const go = dynamic_cast<qvPDFActionGoTo*>(action.get()))
      destination = go->GetDestination();
    // The first destination in the chain gets the new page and keeps its kind and parameters;
    // later actions stay untouched.
    if (destination) return destination->SetPage(page);
  }
  auto go = qvMakeRef<qvPDFActionGoTo>();
  go->D.Set(qvMakeRef<qvPDFDestination>());
  // No top is given, so the viewer fits the width and keeps its height on the page.
  go->D->Set(page, "FitH", {std::nullopt});
  if (actions.empty())
    catalog.OpenAction = qvVariant::Object(std::move(go));
  else if (auto* const first = dynamic_cast<qvPDFAction*>(actions[0].get()))
    first->Next.Add(std::move(go));
}

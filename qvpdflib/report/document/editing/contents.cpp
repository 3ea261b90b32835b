// What is done to all that lies on a page at once.
#include "report/document/editing/edit_steps.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/hand_over.h"
#include "report/document/navigation/content_move.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/group.h"
#include "report/pages/report_page.h"

using Varkel::Folvane::IqvScalePageOption;

// The middle of the page stays where it is, or else its top left corner.
static qvMatrix ScaleOf(qvPoint page, int percent, IqvScalePageOption option) {
  const double scale = percent / 100.0;
  // A page 12000 wide at 50 percent gets a share of 0.25 and a shift of 3000, so its middle at
  // 6000 goes to 6000 * 0.5 + 3000 = 6000. For the corner the shift is 0.
  const double share = option == IqvScalePageOption::qvScalePageCenter ? (1 - scale) / 2 : 0;
  return {scale, 0, 0, scale, page.x * share, page.y * share};
}

HRESULT qvReportDoc::ScalePageContents(std::size_t index, int percent, IqvScalePageOption option) {
  constexpr int most = 100'000;
  const qvRef<qvReportPage> page(GetPage(index));
  if (!page || percent <= 0 || percent > most) return E_INVALIDARG;
  if (percent == 100) return S_OK;
  const qvMatrix matrix = ScaleOf(page->GetDisplayedSize(), percent, option);
  const qvUnreadParts unread(*this);
  // Fields, links and notes belong to words and lines of the content.
  std::vector<qvPDFObject*> annotations;
  for (const qvRef<qvPDFObject>& object : page->GetKnownObjects()) {
    if (object->IsAnnotation()) annotations.push_back(object.get());
  }
  // Stands before the undo record and the first change, so a refusal leaves the page as it was.
  if (unread) return unread.Refuse();
  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  if (undo) undo->RecordTransformContents(*page, annotations, matrix);
  {
    // The inner block ends the life of `move` before the view is refreshed.
    qvContentMove move(*this);
    for (qvPDFObject* const annotation : annotations)
      annotation->TransformWithContents(matrix);
    move.Move(*page, matrix);
  }
  RefreshContainerEx(Reason::qvRefreshPageScaled);
  return S_OK;
}

void qvReportDoc::RemoveGroupObjects(std::int32_t index) {
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    if (index != no_page && page->GetPage() != index) continue;
    qvPageLinks::Succession links(page->GetLinks());
    // A copy, since the loop adds and deletes objects on the page. Members are pushed back onto
    // it, so groups within groups are dissolved too.
    qvReportPage::Objects left = page->PeekObjects();
    while (!left.empty()) {
      const qvRef<qvPDFObject> object = std::move(left.back());
      left.pop_back();
      auto* const group = dynamic_cast<qvGroup*>(object.get());
      // Such a group stays whole, with whatever it holds.
      if (!group || group->ChangesLook()) continue;
      for (const qvRef<qvPDFObject>& member : group->Dissolve()) {
        // The group marks the place under which its members go in, so it has to stay on the page
        // until the last of them is placed.
        qvEditSteps(*this).PlaceObject(member, *page, group);
        left.push_back(member);
      }
      DeleteObject(*group);
    }
    links.End(page->PeekObjects());
  }
}

/*
 * Finds the page, the place on it and the object under a point of the window. While editing, the
 * cells of an active document other than the view's own come first, then the handles of the
 * primary selected object, then the objects of the page. For readers the search goes through what
 * is shown, annotations before the rest. If no object is found, the document's own table is tried,
 * except while annotating.
 */
#include "view/input/hit_test.h"

#include <ranges>

#include "report/document/report_doc.h"
#include "report/document/showing/pointed_object.h"
#include "report/document/showing/report_view.h"
#include "report/objects/shapes/polygon.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

// The hit is changed only on success, so callers can go on with other tries after a false. A null
// grid or a table on another page gives false.
bool FindCell(const qvTableGrid* grid, qvViewHit& hit) {
  const qvTable* const table = grid ? grid->GetTable() : nullptr;
  if (!table || table->GetPage() != static_cast<std::int32_t>(hit.page)) return false;
  int edge = qvTableGrid::Inside;
  qvReportCell* const cell = grid->RowFromPoint(hit.place, &edge);
  if (!cell) return false;
  // A cell that was merged into another answers with the owner.
  hit.object = qvRef<qvPDFObject>(grid->GetMergedCellOwner(*cell));
  hit.handle = edge;
  return true;
}

// Objects at the end of a page's list are looked at first. Once LookAt returns false, looks_on
// stays false for the rest of the pass, so the second page adds nothing either.
qvPDFObject* FindForReader(qvReportDoc& document, std::size_t index, qvPoint place) {
  for (const bool annotations : {true, false}) {
    qvPointedObject pointed(document, place);
    bool looks_on = true;
    for (qvReportPage* const page : {document.GetTemplatePage(index), document.GetPage(index)}) {
      if (!page) continue;
      const qvReportPage::Objects objects = page->GetKnownObjects();
      for (const qvRef<qvPDFObject>& object : objects | std::views::reverse) {
        if (object->IsAnnotation() != annotations) continue;
        page->WhereShown(*object, [&] { looks_on = looks_on && pointed.LookAt(*object); });
        if (!looks_on) break;
      }
    }
    if (pointed.GetObject()) return pointed.GetObject();
  }
  return nullptr;
}

// Handles are drawn above all objects, so they are hit first.
void FindForEditor(qvReportDoc& document, qvViewHit& hit) {
  qvReportDoc& active = document.GetActiveDocument();
  if (&active != &document && FindCell(active.GetGrid(), hit)) return;
  qvPDFObject* object = document.GetPrimarySelectedObject();
  // The place is in twips of the hit page, so it can't be compared with the handles of an object
  // on another one.
  const bool is_here = object && object->GetPage() == static_cast<std::int32_t>(hit.page);
  hit.handle = is_here ? object->HitTestHandle(hit.place) : qvPDFObject::Nowhere;
  if (auto* const polygon = dynamic_cast<qvPolygon*>(object)) polygon->SetSizingPoint(-1);
  if (hit.handle <= qvPDFObject::Nowhere)
    object = document.ObjectFromPoint(hit.page, hit.place, &hit.handle);
  hit.object = qvRef<qvPDFObject>(object);
  // Left with the polygon, the vertex would be all that its next move moves.
  if (auto* const polygon = dynamic_cast<qvPolygon*>(object)) {
    hit.vertex = polygon->GetSizingPoint();
    polygon->SetSizingPoint(-1);
  }
}

}  // namespace

std::optional<qvViewHit> qvHitTest(const qvReportView& view, qvPoint point) {
  const std::optional<std::size_t> page = view.FindPageAt(point);
  if (!page) return std::nullopt;
  qvReportDoc& document = view.GetDocument();
  qvViewHit hit{*page, view.WindowToPage(*page, point), nullptr};
  if (document.IsEditing()) {
    FindForEditor(document, hit);
  } else if (view.GetPageWindowRect(*page).Contains(point.x, point.y) ||
             !document.GetSetting(u"ClipToBoundaries").ToInteger()) {
    hit.object = qvRef<qvPDFObject>(FindForReader(document, *page, hit.place));
    // The cell takes the table's place in the hit; where there is none, the table itself stays.
    if (const auto* const table = dynamic_cast<qvTable*>(hit.object.get()))
      FindCell(&table->GetGrid(), hit);
  }
  const bool annotates =
      document.GetReportState() == qvReportDoc::ReportState::qvReportStateAnnotate;
  if (!hit.object && !annotates) FindCell(document.GetGrid(), hit);
  return hit;
}

qvReportCell* qvViewHit::GetCell() const {
  return dynamic_cast<qvReportCell*>(object.get());
}

#include "report/fields/tab_order.h"

#include <algorithm>
#include <vector>

#include "report/document/editing/text_editor.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

// Readers go through what they can fill, and those who edit through what they can select.
bool IsTabStop(qvReportDoc& document, qvPDFObject& object) {
  if (object.IsHidden() || object.IsLocked()) return false;
  using enum qvReportDoc::ReportState;
  if (document.GetReportState() == qvReportStateDesign) return true;
  if (!object.IsAnnotation()) return false;
  if (document.GetReportState() == qvReportStateAnnotate) return true;
  auto* const widget = dynamic_cast<qvFieldWidget*>(&object);
  return widget && !widget->GetField().Has(PDFFieldFlag::ReadOnly);
}

void AddEditableCells(const qvTableGrid& grid, std::vector<qvPDFObject*>& stops) {
  for (const qvRef<qvReportRow>& row : grid.GetRows()) {
    for (const qvRef<qvReportCell>& cell : row->GetCells()) {
      if (cell->IsEditable() && grid.GetMergedCellOwner(*cell) == cell.get())
        stops.push_back(cell.get());
    }
  }
}

// The one on which the keys work.
qvPDFObject* FindFocus(qvReportDoc& document) {
  if (document.IsEditing()) return document.GetPrimarySelectedObject();
  // While a cell is typed into, its table is active as well.
  qvReportView* const view = document.ResolveView();
  const IqvTextEditor* const editor = view ? view->GetTextEditor() : nullptr;
  qvPDFObject* const edited = editor ? editor->GetEditedObject() : nullptr;
  return edited ? edited : document.GetActiveObject();
}

// In the order in which the Tab key goes through them.
std::vector<qvPDFObject*> ListTabStops(qvReportDoc& document, qvReportPage& page) {
  const bool designs = document.GetReportState() == qvReportDoc::ReportState::qvReportStateDesign;
  std::vector<qvPDFObject*> stops;
  for (const auto& object : designs ? page.GetObjects() : page.GetKnownObjects()) {
    if (IsTabStop(document, *object)) stops.push_back(object.get());
    const auto* const table = dynamic_cast<const qvTable*>(object.get());
    if (table && !table->IsHidden() && !document.IsEditing())
      AddEditableCells(table->GetGrid(), stops);
  }
  using enum Varkel::Folvane::IqvAutoTabOrder;
  auto order = Varkel::Folvane::IqvAutoTabOrder(document.GetSetting(u"AutoTabOrder").ToInteger());
  const qvVariant& of_page = page.Pdf()->Get("Tabs");
  if (order == qvAutoTabOrderNone && of_page.IsName("R")) order = qvAutoTabOrderHorizontal;
  if (order == qvAutoTabOrderNone && of_page.IsName("C")) order = qvAutoTabOrderVertical;
  if (order == qvAutoTabOrderNone) return stops;

  // A row (or column) takes in those that begin before the middle of its first one.
  const auto box = [&](const qvPDFObject* object) {
    const qvRectF r = object->GetBoundRect().Normalized();
    return order == qvAutoTabOrderHorizontal ? r : qvRectF{r.top, r.left, r.bottom, r.right};
  };
  std::ranges::stable_sort(stops, {}, [&](auto* object) { return box(object).top; });
  for (auto row = stops.begin(); row != stops.end();) {
    const float middle = (box(*row).top + box(*row).bottom) / 2;
    const auto next =
        std::find_if(row + 1, stops.end(), [&](auto* object) { return box(object).top > middle; });
    std::ranges::stable_sort(row, next, {}, [&](auto* object) { return box(object).left; });
    row = next;
  }
  return stops;
}

qvPDFObject* FindTabStop(qvReportDoc& document, const qvPDFObject* active, bool backwards) {
  const std::size_t count = document.GetPageCount();
  const bool is_on_page = active && active->GetPage() != qvPDFObject::no_page;
  const std::size_t first =
      is_on_page ? static_cast<std::size_t>(active->GetPage()) : document.GetCurrentPageIndex();
  // The first page comes once more at the end, for those before the active one.
  for (std::size_t step = 0; count > 0 && step <= count; ++step) {
    qvReportPage* const page =
        document.GetPage((first + (backwards ? count - step : step)) % count);
    if (!page) continue;
    std::vector<qvPDFObject*> stops = ListTabStops(document, *page);
    if (backwards) std::ranges::reverse(stops);
    const auto here = step == 0 ? std::ranges::find(stops, active) : stops.end();
    const auto next = here == stops.end() ? stops.begin() : here + 1;
    if (next != stops.end()) return *next;
  }
  return nullptr;
}

}  // namespace

qvPDFObject* qvNextTabObject(qvReportDoc& document, bool backwards) {
  const qvRef<qvPDFObject> next(FindTabStop(document, FindFocus(document), backwards));
  if (!next) return nullptr;
  // An only field is left as well, and entered again: its value counts from now on. Scripts hear of
  // the focus, and may delete the widget.
  document.DisactivateAllObjects();
  if (next->GetPage() != qvPDFObject::no_page) next->EnsureVisible();
  // Everything else becomes active with its editor.
  const bool is_widget = dynamic_cast<const qvFieldWidget*>(next.get());
  if (next->GetPage() != qvPDFObject::no_page && !document.IsEditing() && is_widget)
    next->SetActive(true);
  return next->GetPage() != qvPDFObject::no_page ? next.get() : nullptr;
}

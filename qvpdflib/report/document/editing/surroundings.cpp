/*
 * Starts with the objects of the page that holds the given one and works outwards. At each
 * enclosing form, the form is cut out of the outer list and its members take its spot, so that the
 * drawing order holds. The paper is that of the last page reached.
 */
#include "report/document/editing/surroundings.h"

#include <algorithm>

#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_content.h"
#include "report/pages/report_page.h"

namespace {

const qvReportPage* GetPageAround(const qvPDFObject& object) {
  return object.IsInDocument()
             ? object.GetDocument()->PeekPage(static_cast<std::size_t>(object.GetPage()))
             : nullptr;
}

}  // namespace

qvSurroundings::qvSurroundings(const qvPDFObject& object) {
  const qvReportPage* page = GetPageAround(object);
  if (!page || !page->Pdf()) return;
  objects_ = &page->PeekObjects();
  for (const qvPDFObject* form = qvFindFormAround(object); form; form = qvFindFormAround(*form)) {
    const qvReportPage* const outer = GetPageAround(*form);
    if (!outer || !outer->Pdf()) break;
    page = outer;
    Objects all = page->PeekObjects();
    const auto place = std::ranges::find(all, form, &qvRef<qvPDFObject>::get);
    if (place == all.end()) break;
    // An outer list a, F, b around a form with x, y becomes a, x, y, b. It is built apart because
    // objects_ may still point at with_members_.
    all.insert(all.erase(place), objects_->begin(), objects_->end());
    with_members_ = std::move(all);
    objects_ = &with_members_;
  }
  paper_ = qvShownAreaOf(*page->Pdf());
}

bool qvIsLineInForm(const qvPDFObject& object, float line) {
  return object.GetType() == qvObjectTypeFormXObject &&
         object.GetCoveredRect().Height() <= 2 * line;
}

/*
 * Carries out changes to a document's list of pages and to the objects on a page, and keeps in
 * step what depends on them: page numbers, the current page, link targets, form widgets and object
 * names. Inserting or removing a page changes the PDF, then marks the later page numbers as stale
 * and moves the link targets; NumberPagesNow hands out the stale numbers afterwards. InsertPage
 * and RemovePage leave the call of PagesChanged to their caller, while ChangePageFormat makes it
 * at its end.
 */
#include "report/document/editing/edit_steps.h"

#include <algorithm>
#include <cmath>

#include "pdf/document/catalog.h"
#include "platform/page_work.h"
#include "report/content/reading/page_content.h"
#include "report/document/host/external_document.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/fields/form.h"
#include "report/pages/report_page.h"

// ---- Pages ----

void qvEditSteps::NumberPages(std::size_t first) {
  // After an insertion at the end, or the removal of the last page, no page is left to renumber.
  if (first < document_.GetPageCount())
    document_.GetPageNumbering().SetStale(static_cast<std::int32_t>(first));
}

void qvEditSteps::NumberPagesNow() {
  const std::int32_t first = document_.GetPageNumbering().TakeFirstStale();
  for (std::size_t index = static_cast<std::size_t>(first); index < document_.GetPageCount();
       ++index) {
    if (qvReportPage* const page = document_.PeekPage(index))
      page->SetNumber(static_cast<std::int32_t>(index));
  }
}

void qvEditSteps::PagesChanged(qvReportDoc::Reason reason) {
  document_.ObjectChanged(document_);
  document_.RefreshContainerEx(reason);
}

void qvEditSteps::InsertPage(std::size_t index, qvReportPage& page) {
  const std::size_t current = document_.GetCurrentPageIndex();
  const bool moves_current = index <= current && document_.GetPageCount() > 0;
  document_.Pdf().InsertPage(index, qvRef<qvPDFPage>(page.Pdf()));
  // Only after the insertion: with 3 pages and the last one current, the new index 3 doesn't exist
  // before.
  if (moves_current) document_.Pdf().SetCurrentPageIndex(current + 1);
  // The page that had this number gets its new one at once, or it would pass for this one.
  index = std::min(index, document_.GetPageCount() - 1);
  page.SetNumber(static_cast<std::int32_t>(index));
  if (qvReportPage* const next = document_.PeekPage(index + 1))
    next->SetNumber(static_cast<std::int32_t>(index) + 1);
  NumberPages(index + 1);
  // Links may lead to pages that are still to come, and wait for these.
  const std::size_t former_count = document_.GetPageCount() - 1;
  // With 5 pages and an insertion at 2, a link to 1 stays, one to 3 goes to 4, and one to 5, which
  // didn't exist yet, stays at 5.
  qvFollowPages(document_, [=](std::size_t page) {
    return page < index || page >= former_count ? page : page + 1;
  });
  const qvForm::ManyWidgets together(document_);
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page.PeekObjects())) {
    if (!object->GetName().IsEmpty() && !object->IsAnnotation())
      document_.MakeUniqueObjectName(*object);
    object->OnPlaced();
  }
}

void qvEditSteps::RemovePage(std::size_t index) {
  // Its widgets have to leave the form, also when nobody has looked at it.
  const bool has_form = !document_.Pdf().GetCatalog().AcroForm.IsEmpty();
  if (const qvRef<qvReportPage> page{has_form ? document_.GetPage(index)
                                              : document_.PeekPage(index)}) {
    const qvForm::ManyWidgets together(document_);
    // Goes through a copy, so that OnRemoved may change the page's own list without breaking the
    // loop.
    for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetKnownObjects())) {
      object->SetSelected(false);
      object->OnRemoved();
    }
    page->SetNumber(qvPDFObject::no_page);
  }
  const std::size_t current = document_.GetCurrentPageIndex();
  document_.Pdf().RemovePage(index);
  // Steps back when an earlier page went, or when the current one was the last: with 5 pages and
  // current 4, removing 4 leaves 4 pages and makes 3 current. Otherwise the index stays, and if
  // the current page itself went, its successor takes over.
  if (current > 0 && (index < current || current >= document_.GetPageCount()))
    document_.Pdf().SetCurrentPageIndex(current - 1);
  NumberPages(index);
  const std::size_t former_count = document_.GetPageCount() + 1;
  qvFollowPages(document_, [=](std::size_t page) {
    return page > index && page < former_count ? page - 1 : page;
  });
}

std::vector<qvRef<qvPDFObject>> qvEditSteps::ConvertOnce(qvReportPage& page) {
  // A share of its own keeps the package alive during the conversion, even if the page lets go of
  // it.
  const std::shared_ptr<IqvExternalDocument> package = page.package_;
  if (!package || !page.Pdf()) return {};
  const qvPageWork work;
  const qvReportDoc::PageReading reading(document_, page.GetPage());
  return package->ConvertPage(page.index_in_package_, page);
}

void qvEditSteps::ChangePageFormat(qvReportPage& page, const qvPageFormat& format) {
  page.ConvertExternalSource();
  // Has to be taken before the new format is set, as it leads from the old twips back to the
  // paper. Joined with the new way from paper to twips, it gives the change for the objects.
  const qvMatrix to_paper = qvPageToTwips(*page.Pdf()).Inverse().value_or(qvMatrix());
  page.Pdf()->GetPageFormat() = format;
  const qvMatrix change = to_paper.Then(qvPageToTwips(*page.Pdf()));
  // Whole quarters and whole twips: what the division by 20 left over would only add up.
  const qvMatrix exact{std::round(change.a), std::round(change.b), std::round(change.c),
                       std::round(change.d), std::round(change.e), std::round(change.f)};
  if (!exact.IsIdentity()) {
    for (const qvRef<qvPDFObject>& object : page.PeekObjects())
      object->Transform(exact);
    if (page.links_) page.links_->Transform(exact);
  }
  PagesChanged(qvReportDoc::Reason::qvRefreshPageRotated);
}

// ---- Objects ----

void qvEditSteps::PlaceObject(qvRef<qvPDFObject> object, qvReportPage& page,
                              const qvPDFObject* above) {
  // PutBackObject leaves the names of annotations alone. The call after it includes them, since a
  // newly placed one may not share its name.
  PutBackObject(object, page, above);
  document_.MakeUniqueObjectName(*object);
}

void qvEditSteps::PutBackObject(qvRef<qvPDFObject> object, qvReportPage& page,
                                const qvPDFObject* above) {
  // Document and page are set, and the object is in the list, before OnPlaced runs.
  object->SetDocument(&document_);
  object->SetPage(page.GetPage());
  page.objects_.Insert(object, above);
  page.has_new_links_ |= object->IsAnnotation();
  object->OnPlaced();
  if (!object->GetName().IsEmpty() && !object->IsAnnotation())
    document_.MakeUniqueObjectName(*object);
  document_.ObjectChanged(*object);
  document_.InvalidateArea(object->GetBoundRect(), page.GetPage());
}

void qvEditSteps::SetOrder(qvReportPage& page, qvReportPage::Objects objects) {
  // No object hears of being placed or removed here, so the list has to hold the same objects as
  // before, only in another order.
  page.objects_.All() = std::move(objects);
  document_.ObjectChanged(page);
  document_.RefreshContainerEx(qvReportDoc::Reason::qvRefreshObjectMoved);
}

#include "report/document/saving/stand_in_tags.h"

#include <span>

#include "pdf/document/catalog.h"
#include "pdf/document/saving/lost_structure.h"
#include "pdf/document/structure/structure.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

void qvTagStandIns(qvReportDoc& document, const qvLinkStandIns& stand_ins,
                   const std::unordered_set<const qvPDFAnnot*>* written) {
  if (document.Pdf().GetCatalog().StructTreeRoot.IsEmpty()) return;
  std::unordered_set<const qvPDFAnnot*> done;
  std::vector<qvRef<qvPDFAnnot>> missing;
  const std::vector<qvRef<qvReportPage>> pages = document.GetKnownPages();
  for (const qvRef<qvReportPage>& page : pages) {
    page->WriteAnnotations();
    for (std::size_t i = 0; i < page->Pdf()->GetAnnotCount(); ++i) {
      qvPDFAnnot* const annotation = page->Pdf()->GetAnnot(i);
      const bool is_missing = annotation && written && !written->contains(annotation);
      // Every annotation is entered in `done`, missing or not. One that moved to another page is
      // thereby not taken for a former one below, which is why that loop waits until all pages are
      // seen.
      if (done.insert(annotation).second && is_missing) missing.emplace_back(annotation);
    }
  }
  for (const qvRef<qvReportPage>& page : pages) {
    for (const qvRef<qvPDFAnnot>& former : page->GetFormerAnnotations())
      if (done.insert(former.get()).second) missing.push_back(former);
  }
  // The structure is loaded only when something is missing.
  qvPDFStructTreeRoot* const structure =
      missing.empty() ? nullptr : document.Pdf().GetCatalog().StructTreeRoot.Get();
  if (!structure) return;
  for (const qvRef<qvPDFAnnot>& annotation : missing) {
    const auto found = stand_ins.find(annotation.get());
    qvTagInstead(*structure, *annotation,
                 found == stand_ins.end() ? std::span<const qvRef<qvPDFAnnot>>() : found->second,
                 document.Pdf().GetSaveSettings().alternates);
  }
}

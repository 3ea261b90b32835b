#include "report/document/navigation/link_target.h"

#include "pdf/document/document.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/hyperlink.h"
#include "report/document/names/object_paths.h"

const qvPDFDestination* qvGetLinkDestination(qvPDFHyperLink& link) {
  auto* const place = dynamic_cast<qvPDFHyperLinkBookmark*>(&link);
  if (place && place->Dest.Get()) return place->Dest.Get();
  auto* const action = dynamic_cast<qvPDFActionGoTo*>(link.A.Get());
  return action && action->S == "GoTo" ? action->GetDestination() : nullptr;
}

qvString qvGetLinkTarget(qvPDFHyperLink& link) {
  if (qvString address = link.GetURL(); !address.IsEmpty()) return address;
  const qvPDFDestination* const destination = qvGetLinkDestination(link);
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  if (!page || !page->GetDocument()) return {};
  const std::size_t index = page->GetDocument()->GetPageIndex(page);
  return index == qvPDFDocument::no_page ? qvString()
                                         : qvString::FromWide(qvMakePathStep(u"Pages", index));
}

/*
 * Passes a new document on to the members, and draws them in order between BeginGroup and
 * EndGroup, with default transparency if none is set.
 */
#include "report/pages/group.h"

void qvGroup::SetDocument(qvReportDoc* document) {
  qvPDFObject::SetDocument(document);
  for (const qvRef<qvPDFObject>& member : members_)
    member->SetDocument(document);
}

void qvGroup::DrawContent(qvDC& dc) {
  const qvTransparency transparency = GetTransparency() ? *GetTransparency() : qvTransparency();
  dc.BeginGroup({GetBoundRect(), transparency, isolated_, knockout_});
  for (const qvRef<qvPDFObject>& member : members_)
    member->Draw(dc);
  dc.EndGroup();
}

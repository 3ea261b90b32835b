#include "report/document/reportdoc.h"
#include "report/pages/reportpage.h"

void qvReportDoc::DrawPageObjects(qvDC& dc, std::size_t page) {
  if (qvReportPage* const drawn = GetPage(page)) drawn->Draw(dc);
}

void qvReportDoc::DrawObject(qvDC& dc, qvPDFObject& object) {
  const bool is_shown = dc.output ? object.IsVisible() : !object.IsHidden() || IsEditing();
  if (!is_shown) return;
  object.Draw(dc);
  object.DrawBorder(dc);
  if (dc.output || !object.GetSelected()) return;
  dc.ResetClip();
  object.DrawHandles(dc);
}

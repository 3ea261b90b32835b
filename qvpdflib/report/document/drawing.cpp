#include "report/document/reportdoc.h"
#include "report/objects/pagenumbers.h"
#include "report/pages/reportpage.h"

void qvReportDoc::DrawPageObjects(qvDC& dc, std::size_t page) {
  qvReportPage* const drawn = GetPage(page);
  if (!drawn) return;
  drawn->Draw(dc);
  AttributeValue value;
  GetAttribute(u"PageNumbers", value);
  const auto numbers = value.Take<qvRef<qvObject>>();
  if (auto* const shown = dynamic_cast<qvPageNumbers*>(numbers.get())) {
    shown->DrawForPage(dc, page);
  }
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

/*
 * Draws a page onto a device in twips: its content goes through an interpreter first, and the
 * annotations known to its report follow on top. Reading a page's text is the same drawing with a
 * text target as the device, so the text comes in drawing order.
 */
#include "report/pages/pagecontent.h"

#include "pdf/document/page.h"
#include "report/document/reportdoc.h"
#include "report/pages/contentdrawing.h"
#include "report/pages/contentinterpreter.h"
#include "report/pages/reportpage.h"
#include "report/pages/texttarget.h"

// User units are scaled by 20 while the box's edges go in as they are, so these count in twips
// already. Unrotated, with a top of 15840, the user height 792 lands at -20 * 792 + 15840 = 0, the
// upper edge.
qvMatrix qvPageToTwips(const qvPDFPage& page) {
  const qvPageFormat& format = page.GetPageFormat();
  const qvPageFormat::Box all{format.Origin.x, format.Origin.y, format.Origin.x + format.Width,
                              format.Origin.y + format.Length};
  const auto [left, bottom, right, top] = format.CropBox.value_or(all);
  constexpr double twips = 20;
  switch (qvPageFormat::NormalizeRotation(format.Rotation)) {
    case 90:
      return {0, twips, twips, 0, -double(bottom), -double(left)};
    case 180:
      return {-twips, 0, 0, twips, double(right), -double(bottom)};
    case 270:
      return {0, -twips, -twips, 0, double(top), double(right)};
    default:
      return {twips, 0, 0, -twips, -double(left), double(top)};
  }
}

void qvDrawPage(qvPDFPage& page, qvDC& dc) {
  qvDrawContent(page, dc);
  auto* const own = dynamic_cast<qvReportPdfPage*>(&page);
  qvReportDoc* const document = own ? own->Report().GetDocument() : nullptr;
  if (!document) return;
  // GetKnownObjects doesn't interpret the content, so drawing makes no objects of it.
  for (const qvRef<qvPDFObject>& object : own->Report().GetKnownObjects()) {
    if (object->IsAnnotation()) document->DrawObject(dc, *object);
  }
}

void qvDrawContent(qvPDFPage& page, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  qvContentState state;
  state.ctm = qvPageToTwips(page);
  const Bytes content = page.GetContent();
  qvContentInterpreter(context, drawing, page.GetResourceMap(), state).Run(content);
}

std::string qvReadPageText(qvPDFPage& page) {
  qvTextTarget text;
  qvDrawPage(page, text);
  return text.Finish();
}

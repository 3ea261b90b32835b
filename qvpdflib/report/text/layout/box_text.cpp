/*
 * Draws a text of one look in a box, with the reading direction found from the text and a document
 * attribute naming the font if it names none.
 */
#include "report/text/layout/box_text.h"

#include "report/document/report_doc.h"

void qvDrawBoxText(qvDC& dc, qvReportDoc& document, const qvBoxText& text, qvTextLayout layout) {
  if (text.text.IsEmpty() || layout.box.IsEmpty()) return;
  AttributeValue key = text.font_key;
  if (text.font_key.IsEmpty()) document.topDocument().GetAttribute(text.default_font, key);
  qvReadAsTyped(layout, text.text);
  qvFormatText(text.text, text.color, {&document, key.ToString()}, layout).Draw(dc);
}

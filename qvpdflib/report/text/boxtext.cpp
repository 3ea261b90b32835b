/*
 * Draws one text in a box with a single font. The text's own font key wins, a document attribute
 * fills in for an empty one, and nothing is drawn when no font can be made.
 */
#include "report/text/boxtext.h"

#include "report/document/reportdoc.h"

void qvDrawBoxText(qvDC& dc, qvReportDoc& document, const qvBoxText& text,
                   const qvTextLayout& layout) {
  if (text.text.IsEmpty() || layout.box.IsEmpty()) return;
  AttributeValue key = text.font_key;
  if (text.font_key.IsEmpty()) document.topDocument().GetAttribute(text.default_font, key);
  const qvRef<qvPDFFont> font = document.CreateAppearanceFont(key.ToString());
  if (!font) return;
  const std::u16string wide = text.text.ToWide();
  qvFormatText(wide, {{.length = wide.size(), .font = font, .color = text.color}}, layout).Draw(dc);
}

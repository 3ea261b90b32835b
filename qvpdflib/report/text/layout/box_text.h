// Plain text of one look in a box, as notes and page numbers have it.
#pragma once

#include "report/text/layout/format_text.h"

class qvReportDoc;

// The font is named by its key; without one it is what that attribute of the document says. Nothing
// is drawn for a font that can't be had.
struct qvBoxText {
  const qvString& text;
  const qvString& font_key;
  std::u16string_view default_font;
  COLORREF color = 0;
};
void qvDrawBoxText(qvDC& dc, qvReportDoc& document, const qvBoxText& text, qvTextLayout layout);

/*
 * Hands out appearance fonts from one store in the top document, which is made at the first
 * request.
 */
#include "fonts/appearancefonts.h"
#include "report/document/reportdoc.h"

qvRef<qvPDFFont> qvReportDoc::CreateAppearanceFont(const qvString& font_key, int angle,
                                                   int horizontal_scale) {
  qvReportDoc& top = topDocument();
  if (!top.fonts_) top.fonts_ = std::make_unique<qvAppearanceFonts>();
  return top.fonts_->Get(font_key.ToWide(), angle, horizontal_scale);
}

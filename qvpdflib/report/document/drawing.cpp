#include "fonts/appearancefonts.h"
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

qvRef<qvPDFFont> qvReportDoc::CreateAppearanceFont(const qvString& font_key, int angle,
                                                   int horizontal_scale) {
  qvReportDoc& top = topDocument();
  if (!top.fonts_) top.fonts_ = std::make_unique<qvAppearanceFonts>();
  std::u16string key = font_key.ToWide();
  AttributeValue usual;
  if (key.empty() && SUCCEEDED(top.GetAttribute(u"DefaultFont", usual))) {
    key = usual.ToString().ToWide();
  }
  return top.fonts_->Get(key, angle, horizontal_scale);
}

#include "fonts/appearancefonts.h"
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

// Draws a widget as readers of forms expect it: background and border, and in it the text, the
// list, the caption or the sign of its field. The box is in twips and upright; a turned widget is
// turned as a whole by its form.
#pragma once

#include "report/fields/widgets/widget_look.h"
#include "report/text/object/editable_text.h"

class qvChoiceField;
class qvFieldEx;
struct qvPreparedSignature;

class qvWidgetPainter {
 public:
  qvWidgetPainter(const qvFieldEx& field, qvPDFAcroFormField& widget, const qvRectF& box);

  void DrawBox(qvDC& dc) const;
  // A check box or radio button is drawn on or off, whatever it is now.
  void DrawValue(qvDC& dc, PDFAppearance when, bool on) const;
  // Of a list: the items that it has room for.
  int CountRows() const;
  // Of a text field: would all of this text be seen? An automatic size gets as small as it may.
  bool HasRoomFor(const qvString& text) const;
  // The value of a text field, standing about where it is drawn.
  qvEditableText DescribeEditing() const;

 private:
  using Across = qvTextLayout::Across;
  using Style = qvWidgetLook::Style;

  // ---- The box ----
  void DrawBorder(qvDC& dc) const;
  void DrawBevel(qvDC& dc) const;
  // The cells of a comb; 0 for all other fields.
  int GetCellCount() const;
  char16_t GetSign() const;
  bool IsRound() const;
  qvRectF GetInner() const;

  // ---- Text ----
  float GetItemHeight() const;
  qvTextFont FontAt(float size) const;
  qvRef<qvPDFFont> FindFontFor(const qvString& text) const;
  qvFormatText LayOut(const qvString& text, float size, const qvTextLayout& layout) const;
  void DrawFrom(qvDC& dc, const qvString& text, float size, qvTextLayout layout,
                float baseline) const;
  float FitLine(const qvString& text, const qvRectF& area) const;
  void DrawLine(qvDC& dc, const qvString& text, float size, const qvRectF& area,
                Across across) const;
  void DrawLines(qvDC& dc, const qvString& text, const qvRectF& area, Across across) const;
  qvString GetShownText() const;
  void DrawText(qvDC& dc) const;
  void DrawComb(qvDC& dc, const qvString& text) const;
  void DrawList(qvDC& dc, const qvChoiceField& list) const;

  // ---- Buttons ----
  void DrawPushButton(qvDC& dc, PDFAppearance when) const;
  void DrawSign(qvDC& dc) const;

  void DrawSignature(qvDC& dc, const qvPreparedSignature& signature) const;

  const qvFieldEx& field_;
  qvPDFAcroFormField& widget_;
  qvWidgetLook look_;
  qvDefaultAppearance text_;
  qvRectF box_;
  float border_;  // its width
};

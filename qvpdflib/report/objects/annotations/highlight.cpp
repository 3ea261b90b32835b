/*
 * Draws a highlight as a see-through area over the quadrilaterals of the marked text, or over the
 * mark's rectangle where there are none, and handles its colour and place in the annotation. The
 * shared work on the window is left to qvComment, which calls PlaceMark and PlaceNote when one
 * part has to follow the other. The colour of the mark also fills the title of the note.
 */
#include "report/objects/annotations/highlight.h"

#include <algorithm>

#include "colorspace/spaces/color_values.h"
#include "pdf/document/annotations/annot_ex.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/annotations/comment_rows.h"

qvHighlight::qvHighlight(qvReportDoc* document) : qvComment(qvObjectTypeHighlight, document) {
  qvHighlight::Init();
}

const AttributeTable& qvHighlight::GetAttributeTable() const {
  // The table is built on the first call and shared by all highlights. The mark has no size by
  // default, so a new one stays empty until it is placed.
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace, Rows::Locked, Rows::ObjectTypeOf(qvObjectTypeHighlight),
      Rows::NoteEdges({3000, 2000}),
      Rows::MarkEdges(
          {u"Highlight Left", u"Highlight Top", u"Highlight Right", u"Highlight Bottom"}, {}),
      Rows::WithId(Rows::Visible, 22), Rows::Editable, Rows::Author(108), Rows::Open(109, false),
      Rows::BorderColor, Rows::WithDefault(Rows::BorderWidth, 1), Rows::TextAndItsLook,
      Rows::BackColor(qvRGB(255, 255, 0)), Rows::TitleFont(19),
      Rows::TitleHeight(20, AttributeIsHidden), Rows::WithId(Rows::CanActivate, 21), Rows::Hidden,
      Rows::WithDefault(Rows::Annotation, 1), Rows::WithId(Rows::LayerID, 110), Rows::Opacity,
      Rows::QuadPoints);
  static const AttributeTable table(rows);
  return table;
}

// However the two stood.
void qvHighlight::PlaceMark(qvPoint by) {
  mark_ = mark_.Offset(by.x, by.y);
}

void qvHighlight::PlaceNote() {
  // The note hangs below the mark, flush with its left edge. Where the page ends too soon, it
  // stands above, with its lower edge on the top of the mark.
  PutNoteOnPage({mark_.left, mark_.bottom}, mark_.top);
}

bool qvHighlight::HasQuads() const {
  // Each quadrilateral takes four points; with six, for example, the rectangle is marked instead.
  return !GetQuadPoints().empty() && GetQuadPoints().size() % 4 == 0;
}

void qvHighlight::DrawMark(qvDC& dc) {
  const float alpha = GetAlpha();
  if (alpha == 0) return;
  qvPathBuilder area;
  if (!HasQuads()) {
    const auto at = [](std::int32_t x, std::int32_t y) {
      return qvPointF{static_cast<float>(x), static_cast<float>(y)};
    };
    area.MoveTo(at(mark_.left, mark_.top));
    area.LineTo(at(mark_.right, mark_.top));
    area.LineTo(at(mark_.right, mark_.bottom));
    area.LineTo(at(mark_.left, mark_.bottom));
    area.Close();
  } else {
    qvAddQuads(area, GetQuadPoints());
  }
  // What lies below shows through: dark text stays dark.
  qvTransparency marker;
  marker.fill_alpha = alpha;
  marker.blend_mode = BlendMode::Multiply;
  dc.SetTransparency(marker);
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(back_color_ & 0xFFFFFF));
  // By this rule a place stays filled where quadrilaterals of the same direction overlap; the
  // even-odd rule would leave a hole.
  dc.DrawPath(area.Finish(), FillRule::Winding);
  // Set back because the note, drawn next, must not let the page show through.
  dc.SetTransparency({});
}

void qvHighlight::DrawNote(qvDC& dc) {
  DrawNoteIn(dc, {back_color_ & 0xFFFFFF, GetTextStyle().color, qvRGB(255, 255, 255)});
}

void qvHighlight::DrawBorder(qvDC& dc, bool force) {
  if (ShowsNote() || force) qvComment::DrawBorder(dc, force);
}

HRESULT qvHighlight::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvComment::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  // An annotation without a colour leaves the one that the object has.
  if (annotation.C.GetCount() > 0) back_color_ = qvColorToCOLORREF(annotation.C) & 0xFFFFFF;
  const auto& quads = GetQuadPoints();
  // A single quadrilateral is more exact than the annotation's rectangle, and its bounds hold
  // whatever the order of its corners. With several, the rectangle read by the base class stays.
  if (quads.size() == 4) {
    const auto [left, right] = std::minmax({quads[0].x, quads[1].x, quads[2].x, quads[3].x});
    const auto [top, bottom] = std::minmax({quads[0].y, quads[1].y, quads[2].y, quads[3].y});
    mark_ = {left, top, right, bottom};
  }
  // While it is open beside the page, nobody could reach it or its mark.
  if (!lacks_window_ && !IsNoteInSight()) open_ = false;
  // Comes after open_ is settled, since that decides which rectangle the object takes. For an open
  // comment without a usable window, the window is made here.
  ApplyRect();
  SetModified(false);
  return result;
}

void qvHighlight::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvComment::DescribeAnnotation(description);
  description.keys.SetColor("C", back_color_ & 0xFFFFFF);
  // The base class has already described the quadrilaterals. Otherwise the rectangle is written as
  // one: upper left, upper right, lower left, lower right.
  if (HasQuads()) return;
  // Readers want to know where the marked text stands.
  const qvRectF box = GetAnnotatedRect();
  const qvPointF corners[] = {
      {box.left, box.top}, {box.right, box.top}, {box.left, box.bottom}, {box.right, box.bottom}};
  description.keys.SetPoints("QuadPoints", corners, GetMatrixToAnnotation());
}

// What all objects have in common when they are drawn: clip, colours, border and frames.
#include <algorithm>

#include "platform/units.h"
#include "report/document/engine_state.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/objects/pdf_object.h"

namespace {

// Stands in for a border whose own colour is missing, and colours the frame of DrawOutline.
constexpr COLORREF mark_color = qvRGB(160, 160, 160);

// A colour of the document counts as long as the plain one still is what it looks like.
const qvDocumentColorRef& IfItLooksLike(const qvDocumentColorRef& color, COLORREF plain) {
  // Both results are returned by reference, so the empty colour has to outlive the call.
  static const qvDocumentColorRef none;
  return color && color->space && color->space->ToColorRef(color->components) == plain ? color
                                                                                       : none;
}

}  // namespace

// Points are taken in fours and each four becomes a closed figure; with ten points the last two
// are left out.
void qvAddQuads(qvPathBuilder& path, std::span<const qvPoint> quads) {
  for (std::size_t i = 0; i + 4 <= quads.size(); i += 4) {
    // Files give the corners line by line: the last two change places.
    for (const std::size_t corner : {0, 1, 3, 2}) {
      // Corners (0,0), (10,0), (0,5), (10,5) are visited as 0, 1, 3, 2 and give a rectangle. In
      // the order of the file the outline would cross itself.
      const qvPoint& point = quads[i + corner];
      const qvPointF to{static_cast<float>(point.x), static_cast<float>(point.y)};
      corner == 0 ? path.MoveTo(to) : path.LineTo(to);
    }
    path.Close();
  }
}

void qvPDFObject::Draw(qvDC& dc) {
  const qvRef<qvPDFObject> alive(this);
  // An export that takes the object over ends the drawing here, before the owner is changed, so
  // there is nothing to put back.
  if (dc.ExportObject(*this)) return;
  IqvDrawingOwner* const former = dc.SetOwner(this);
  const qvString& link = GetHyperLink();
  dc.SetCurrentObject(link.IsEmpty() ? std::string() : link.ToUTF8());

  qvClipRef clip = GetDrawnClip();
  // The object's own clip is handed on to the new one, so the boundaries are added to it instead
  // of replacing it.
  if (flags_.clips_to_boundaries) {
    const auto& quads = GetQuadPoints();
    // Eight points make two quads; none at all, or six, fall back to the covered rectangle.
    if (quads.empty() || quads.size() % 4 != 0) {
      clip = qvClip::Rectangle(std::move(clip), GetCoveredRect());
    } else {
      qvPathBuilder area;
      qvAddQuads(area, quads);
      clip = qvClip::Path(std::move(clip), area.Finish(), FillRule::Winding);
    }
  }
  dc.SetClipPath(clip);

  // Three cases: plain colours alone, document colours of a changed object as far as they still
  // match the plain ones, and those of an untouched object without a check.
  if (!qvEngineState().keep_original_colors) {
    dc.SetColors(nullptr, nullptr);
  } else if (qvObject::IsModified()) {
    // Its opacity is part of the plain colour only.
    dc.SetColors(IfItLooksLike(fill_color_, GetOpacity() == 100 ? fill_.color : qvNoColor),
                 IfItLooksLike(stroke_color_, pen_.GetColor()));
  } else {
    dc.SetColors(fill_color_, stroke_color_);
  }
  static const qvTransparency opaque;
  // Set even for an object that has none, or it would be drawn with the transparency of the one
  // before it.
  dc.SetTransparency(transparency_ ? *transparency_ : opaque);
  // Cleared before the content is drawn, because DrawBorder sets it and DrawFocusFrame reads it to
  // avoid a second frame.
  flags_.border_drawn = false;
  DrawContent(dc);
  dc.SetOwner(former);
}

void qvPDFObject::DrawContent(qvDC& dc) {
  if (!path_) return;
  dc.SelectPen(pen_);
  dc.SelectBrush(fill_);
  dc.DrawPath(path_, GetFillRule());
}

bool qvPDFObject::ShowsMarks(const qvDC& dc) const {
  return dc.purpose == DrawingPurpose::View && GetDocument() && GetDocument()->IsEditing();
}

std::optional<PDFAppearance> qvPDFObject::GetMouseAppearance() const {
  const qvReportView* const view = GetView();
  return view ? view->GetMouseAppearance(*this) : std::nullopt;
}

void qvPDFObject::DrawBorder(qvDC& dc, bool force) {
  if (flags_.border_drawn && GetAnnotationSource() && !force) return;  // with its picture
  const qvObjectBorder& border = GetBorder();
  const bool has_border = border.width != 0 && border.color != qvNoColor;
  // Remembers whether a frame is there. An object without a border still gets one when forced, or
  // when selected in a view that is being edited.
  flags_.border_drawn = force || has_border || (flags_.selected && ShowsMarks(dc));
  if (!flags_.border_drawn) return;
  const COLORREF color = border.color == qvNoColor ? mark_color : border.color;
  dc.SetColors(nullptr, nullptr);  // those were of what it surrounds
  dc.SelectPen(qvPen(qvPointsToTwips(static_cast<float>(border.width)), color));
  dc.SelectBrush(qvFill::None());
  if (border.style == qvObjectBorder::Style::Underline) {
    dc.DrawLine(rect_.left, rect_.bottom, rect_.right, rect_.bottom);
  } else {
    DrawTurnedRect(dc);
  }
}

// Uses the pen and brush that the caller has selected. Only a real turn goes through a path, since
// DrawRectangle takes upright rectangles.
void qvPDFObject::DrawTurnedRect(qvDC& dc) const {
  const qvMatrix turn = GetTurn();
  if (turn.IsIdentity()) return dc.DrawRectangle(rect_);
  qvPathBuilder outline;
  outline.AddRectangle(rect_);
  dc.DrawPath(outline.Finish()->Transformed(turn), FillRule::Winding);
}

void qvPDFObject::DrawFocusFrame(qvDC& dc, COLORREF color, bool force) {
  // Counts on DrawBorder having run before it: where that drew a frame, no other is laid over it.
  if (flags_.border_drawn || dc.ShowsPaper() || !GetDocument()) return;
  if (!force && !ShowsMarks(dc)) return;
  // A border of width 0 still gives a frame one point wide.
  dc.SelectPen(qvPen(qvPointsToTwips(static_cast<float>(std::max(GetBorder().width, 1))), color));
  dc.SelectBrush(qvFill::None());
  DrawTurnedRect(dc);
}

void qvPDFObject::DrawOutline(qvDC& dc) {
  dc.SelectPen(qvPen(1, mark_color));
  dc.SelectBrush(qvFill::None());
  DrawTurnedRect(dc);
}

/*
 * Turns the stroke of a state into a pen for the page, with the width scaled by the matrix.
 */
#include "platform/units.h"
#include "report/content/reading/content_target.h"

qvPen qvContentState::GetPen() const {
  if (!stroke.fill.IsVisible()) return qvPen::None();
  const auto scale = static_cast<float>(ctm.MeanScale());
  qvPen pen(line_width * scale, stroke.fill.color);
  pen.SetLineCap(line_cap);
  pen.SetLineJoin(line_join);
  pen.SetMiterLimit(miter_limit);
  pen.SetStretch(ctm);
  if (dashes) {
    pen.SetDashArray(*dashes);
    pen.SetDashPhase(dash_phase);
    // Twips over points: a matrix of plain scale 20 gives dashes a scale of 1.
    pen.SetDashScale(static_cast<float>(scale / qvTwipsPerPoint));
  }
  return pen;
}

#include "report/content/reading/content_target.h"

qvPen qvContentState::GetPen() const {
  if (!stroke.fill.IsVisible()) return qvPen::None();
  constexpr float twips_per_point = 20;
  const auto scale = static_cast<float>(ctm.MeanScale());
  qvPen pen(line_width * scale, stroke.fill.color);
  pen.SetLineCap(line_cap);
  pen.SetLineJoin(line_join);
  pen.SetMiterLimit(miter_limit);
  pen.SetStretch(ctm);
  if (dashes) {
    pen.SetDashArray(*dashes);
    pen.SetDashPhase(dash_phase);
    pen.SetDashScale(scale / twips_per_point);
  }
  return pen;
}

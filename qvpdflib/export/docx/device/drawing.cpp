#include "export/docx/device/drawing.h"

#include <algorithm>
#include <cmath>

void zwDocxSurroundings::ApplyTo(qvDC& dc) const {
  const bool has_moved = dc.SetViewportOrigin(origin) != origin;
  if (has_moved || dc.State().clip != clip) dc.SetClipPath(clip);
  dc.SetTransparency(transparency);
}

qvRectF zwDocxDrawing::Box() const {
  return ToPage(path ? path->Bounds() : image->placement.BoundsOf({0, 0, 1, 1}));
}

qvRectF zwDocxDrawing::Reach() const {
  constexpr float thinnest = 10;  // what has no width is painted all the same
  const float reach = std::max(path && pen.IsVisible() ? pen.GetReach() : 0, path ? thinnest : 0);
  qvRectF box = Box().Inflated(reach, reach);
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    if (part->GetKind() != qvClip::Kind::Hole)
      box = box.Intersected(ToPage(part->GetRectangle().Normalized()).Inflated(1, 1));
  }
  return box;
}

bool zwDocxDrawing::IsLargePicture() const {
  return image && std::int64_t{image->rows->Width()} * image->rows->Height() > 2'000'000;
}

void zwDocxDrawing::Replay(qvDC& dc) const {
  ApplyTo(dc);
  dc.SelectBrush(fill);
  if (!path) return dc.DrawImage(*image);
  dc.SelectPen(pen);
  dc.DrawPath(path, rule);
}

int zwDocxToTwips(float value) {
  constexpr float farthest = 1 << 22;
  return std::isnan(value) ? 0
                           : static_cast<int>(std::lround(std::clamp(value, -farthest, farthest)));
}

qvRect zwDocxToTwips(const qvRectF& box) {
  return {zwDocxToTwips(box.left), zwDocxToTwips(box.top), zwDocxToTwips(box.right),
          zwDocxToTwips(box.bottom)};
}

#include "export/flow/html/shared/paper_clip.h"

#include <algorithm>

namespace html {

PaperClip::PaperClip(const qvClipRef& clip, const qvMatrix& matrix, const qvRectF& paper)
    : box(paper), to_paper(matrix) {
  // Browsers don't nest elements without end. The outer parts then cut by their boxes alone.
  constexpr std::size_t most_figures = 16;
  for (const qvClipRef* link = &clip; *link; link = &(*link)->GetParent()) {
    const qvClip& part = **link;
    if (part.GetKind() != qvClip::Kind::Hole)
      box = box.Intersected(to_paper.BoundsOf(part.GetRectangle()));
    if (part.GetKind() != qvClip::Kind::Rectangle && figures.size() < most_figures)
      figures.push_back(*link);
  }
  std::ranges::reverse(figures);
}

bool PaperClip::Cuts(const qvRectF& area) const {
  constexpr float trace = 4;
  return area.left < box.left - trace || area.top < box.top - trace ||
         area.right > box.right + trace || area.bottom > box.bottom + trace;
}

}  // namespace html

// A chain of clips as a browser can use it: one box, and the parts that are no rectangles.
#pragma once

#include <vector>

#include "dc/drawing/clip.h"

namespace html {

struct PaperClip {
  PaperClip() = default;
  PaperClip(const qvClipRef& clip, const qvMatrix& to_paper, const qvRectF& paper);

  // Does the box take more than a trace from what lies there?
  bool Cuts(const qvRectF& area) const;

  qvRectF box;                     // twips on paper; nothing shows outside
  std::vector<qvClipRef> figures;  // the outermost first
  qvMatrix to_paper;               // of those

  friend bool operator==(const PaperClip&, const PaperClip&) = default;
};

}  // namespace html

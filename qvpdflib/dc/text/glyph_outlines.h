// Takes text as one path instead of drawing it: lay a run out on this target, then take the path.
#pragma once

#include "fonts/glyph_target.h"
#include "platform/geometry.h"

class qvGlyphOutlines : public IqvGlyphTarget {
 public:
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;

  bool IsEmpty() const { return path_.IsEmpty(); }
  // The outlines so far, in twips, to be filled by the winding rule.
  qvPathRef TakePath() { return path_.Finish(); }

 private:
  qvPathBuilder path_;
};

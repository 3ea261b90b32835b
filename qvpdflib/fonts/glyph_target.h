// Where a font draws: it knows which glyphs stand where, the target knows how glyphs get onto
// its medium.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/fonts/font_face.h"
#include "platform/geometry.h"

class qvPDFCoreObject;

class IqvGlyphTarget {
 public:
  // Glyphs of one face. The matrix leads from the em square (an em is 1, y upwards) to twips;
  // each glyph's place is added to it.
  virtual void DrawGlyphs(const std::shared_ptr<const qvFontFace>& /*face*/,
                          const qvMatrix& /*em_to_page*/,
                          std::span<const qvPlacedGlyph> /*glyphs*/) {}
  // A glyph of a Type 3 font: a small page content, which the target runs. `resources` is the
  // qvPDFResource whose resources it calls by name, the font itself.
  virtual void DrawGlyphProcedure(qvPDFCoreObject& /*content*/, qvPDFCoreObject* /*resources*/,
                                  const qvMatrix& /*glyph_to_page*/) {}

 protected:
  ~IqvGlyphTarget() = default;
};

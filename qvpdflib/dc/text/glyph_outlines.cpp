/*
 * Gathers glyph outlines in one path, each scaled from font units to the em, then taken to the
 * page.
 */
#include "dc/text/glyph_outlines.h"

void qvGlyphOutlines::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face,
                                 const qvMatrix& em_to_page,
                                 std::span<const qvPlacedGlyph> glyphs) {
  // Outlines are counted in units of the em.
  const double unit = 1.0 / face->UnitsPerEm();
  for (const qvPlacedGlyph& glyph : glyphs) {
    // The place is added last, so em_to_page doesn't scale it.
    path_.Append(
        *face->Outline(glyph.glyph),
        qvMatrix::Scale(unit, unit).Then(em_to_page).Then(qvMatrix::Translation(glyph.x, glyph.y)));
  }
}

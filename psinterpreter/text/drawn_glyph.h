// Glyphs that are procedures or bitmaps. What one paints is captured, and reaches the client as
// ordinary paths and masks at each of its places.
#pragma once

#include <vector>

#include "psinterpreter/fonts/glyph_loader.h"

struct psDrawnGlyph {
  // As the procedure has declared them, in the glyph's space.
  psPoint width;
  std::optional<psPoint> upright_width;
  psPoint upright_origin;
  // By `setcachedevice`: it is drawn once, and takes the colour of each place.
  bool is_stencil = false;
  std::uint32_t code = 0;  // by which it was shown first
  std::u16string text;     // what its name says

  std::vector<psOutputRecord> records;
  qvMatrix drawn_by;  // from the glyph's space to that of the records
  psCharge charge;
};
using psDrawnGlyphRef = std::shared_ptr<const psDrawnGlyph>;

// By "BuildGlyph", "BuildChar" or a bitmap, or by `procedure` when that is not null. The matrix
// leads from the glyph's space to the page.
psDrawnGlyphRef psDrawGlyph(psInterpreter& ps, psDict& font, psGlyphSelector selector,
                            const psObject& procedure, const qvMatrix& matrix);
// Paints it with the current clip.
void psReplayGlyph(psInterpreter& ps, const psDrawnGlyph& glyph, const qvMatrix& matrix);
// Adds its paths to the current one.
void psAppendGlyphPaths(psPath& path, const psDrawnGlyph& glyph, const qvMatrix& matrix);
void psAppendGlyphPaths(psPath& path, const psGlyphRecord& run, const qvMatrix& matrix = {});

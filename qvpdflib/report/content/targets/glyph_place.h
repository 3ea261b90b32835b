// Where a glyph stands on its page, in twips. Whoever finds words and whoever removes them measures
// with this, so that the box of a word holds the middles of its glyphs and of no others.
#pragma once

#include "dc/drawing/graphics_state.h"
#include "dc/text/text_run.h"
#include "fonts/font.h"
#include "platform/geometry.h"

struct qvGlyphPlace {
  qvPointF start;
  qvPointF end;
  qvPointF direction;  // of its line, one twip long
  float size = 0;      // an em across the line, as large as the letters look
  float em = 0;        // the same along the line
  bool is_upright = false;
  bool is_mirrored = false;  // its letters stand on the other side of the line

  // As far above and below the line as text reaches, whatever its font says of itself.
  qvRectF GetBox() const;
  // Halfway up that box, and so far along the glyph.
  qvPointF GetMiddle(float along = 0.5f) const;
  // Vowel signs have none, nor has any glyph of a font that doesn't say it.
  bool HasWidth() const;
};

struct qvLineOffset {
  float along;
  float across;
};
inline qvLineOffset qvOffsetInLine(qvPointF from, qvPointF to, qvPointF direction) {
  const float x = to.x - from.x;
  const float y = to.y - from.y;
  return {x * direction.x + y * direction.y, y * direction.x - x * direction.y};
}

// The words behind a scan that lies askew are written level, or upright, since readers break others
// apart. Their glyphs lean as the scan does, which says along which line they really lie. Answers
// how far that is turned, in radians, clockwise; 0 for all other text.
double qvScanTurnOf(const qvContentText& text, TextRenderMode mode);

// Measures one run after the other.
class qvGlyphPlaces {
 public:
  // False for a run whose glyphs have no extent; they are points then.
  bool Begin(const qvContentText& text, TextRenderMode mode);
  qvGlyphPlace Of(const qvContentText& text, std::size_t glyph) const;

 private:
  qvRef<qvPDFFont> font_;
  float apparent_em_ = 1;  // of that font
  qvGlyphPlace common_;
  qvPointF along_;    // an em
  qvMatrix to_scan_;  // from where the run is written to where it lies
};

/*
 * Places glyphs side by side on a horizontal line from x = 0, each starting where the advances of
 * the former ones end, and then carries the row to its place in the window, turned if it runs
 * upwards. The face is shared by all calls under a lock, and without one nothing is drawn.
 */
#include "view/painting/label.h"

#include <mutex>
#include <vector>

#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

namespace {
// Looked for again as long as there is none: the shortage that hid it may be over.
std::shared_ptr<const qvFontFace> LabelFace() {
  static std::mutex mutex;
  static std::shared_ptr<const qvFontFace> face;
  const std::lock_guard lock(mutex);
  if (!face) face = qvFindFont({.family = "Arial"}).Face();
  return face;
}
}  // namespace

void qvDrawLabel(const qvPainting& painting, const qvLabel& label) {
  const std::shared_ptr<const qvFontFace> face = LabelFace();
  if (!face) return;
  std::vector<qvPlacedGlyph> glyphs;
  float width = 0;
  for (std::size_t next = 0; next < label.text.size();) {
    // NextCharacter moves next on; the loop has no step of its own.
    const std::uint32_t glyph = face->GlyphOfCharacter(NextCharacter(label.text, next));
    glyphs.push_back({glyph, width, 0});
    width += static_cast<float>(face->Advance(glyph) * label.height / face->UnitsPerEm());
  }
  constexpr double half_of_capitals = 0.36;
  const qvMatrix turn = label.runs_upwards ? qvMatrix{0, -1, 1, 0, 0, 0} : qvMatrix();
  // The baseline goes below the place, as y grows downwards: 3.24 pixels at height 9.
  const qvMatrix to_window =
      qvMatrix::Translation(label.is_centred ? -width / 2 : 0, half_of_capitals * label.height)
          .Then(turn)
          .Then(qvMatrix::Translation(label.place.x, label.place.y));
  for (qvPlacedGlyph& glyph : glyphs) {
    const qvPointF place = to_window.Apply({glyph.x, 0});
    glyph = {glyph.glyph, place.x, place.y};
  }
  // Outlines have y upwards, hence the negative scale.
  painting.canvas.DrawGlyphs(face, qvMatrix::Scale(label.height, -label.height).Then(turn), glyphs,
                             {});
}

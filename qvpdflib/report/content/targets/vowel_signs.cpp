/*
 * Shifts each glyph without a width onto an edge of a neighbouring letter. Signs between two
 * letters go to the nearer one, measured in ems of that letter, and to the one before them when
 * both are as near. A sign too far from both stays where it is.
 */
#include "report/content/targets/vowel_signs.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// Of the sign from the letter, in ems; none where they stand in different lines.
std::optional<float> DistanceFrom(const qvGlyphPlace& letter, const qvGlyphPlace& sign) {
  constexpr float farthest = 0.5f, highest = 1;
  const qvLineOffset from_start = qvOffsetInLine(letter.start, sign.start, letter.direction);
  const float behind_end = qvOffsetInLine(letter.end, sign.start, letter.direction).along;
  // Zero while the sign begins between both ends of the letter, else how far it lies before the
  // start or behind the end: with an em of 10, 4 behind makes 0.4 and passes, 6 makes 0.6 and does
  // not.
  const float distance = std::max({-from_start.along, behind_end, 0.0f}) / letter.em;
  if (distance > farthest || std::fabs(from_start.across) > highest * letter.size)
    return std::nullopt;
  return distance;
}

}  // namespace

std::unordered_map<std::size_t, qvGlyphPlace> qvPlaceSignsAtLetters(
    std::span<qvDrawnGlyph> glyphs) {
  std::unordered_map<std::size_t, qvGlyphPlace> seen;
  const qvDrawnGlyph* last = nullptr;  // letter
  for (std::size_t i = 0; i < glyphs.size(); ++i) {
    if (glyphs[i].is_blank) continue;
    if (glyphs[i].place.HasWidth()) {
      last = &glyphs[i];
      continue;
    }
    const auto next = std::find_if(
        glyphs.begin() + static_cast<std::ptrdiff_t>(i), glyphs.end(),
        [](const qvDrawnGlyph& glyph) { return !glyph.is_blank && glyph.place.HasWidth(); });
    const auto end = static_cast<std::size_t>(next - glyphs.begin());
    for (; i < end; ++i) {
      qvGlyphPlace& sign = glyphs[i].place;
      const auto from_last = last ? DistanceFrom(last->place, sign) : std::nullopt;
      const auto from_next = next != glyphs.end() ? DistanceFrom(next->place, sign) : std::nullopt;
      if (glyphs[i].is_blank || (!from_last && !from_next)) continue;
      seen.emplace(i, sign);
      const bool is_of_next = !from_last || (from_next && *from_next < *from_last);
      sign.start = sign.end = is_of_next ? next->place.start : last->place.end;
    }
    // The loop adds one again, so the letter at end is visited and becomes the last.
    --i;
  }
  return seen;
}

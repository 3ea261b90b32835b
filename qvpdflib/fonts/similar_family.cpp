/*
 * Judges a font by its drawn letters and asks the machine for a family of the same kind. Level
 * lines are laid through flattened outlines: the ink near the baseline shows feet, and the widths
 * of strokes show a pen. qvFindSimilarFamily first asks by name alone, and measures letters only
 * when that finds no exact match.
 */
#include "fonts/similar_family.h"

#include <algorithm>
#include <vector>

#include "core/text/font_names.h"
#include "fonts/font.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

namespace {

using Figure = std::vector<qvPath::Polygon>;

// Where a level line at that height meets the outline, from the left, with the directions of that.
std::vector<std::pair<float, int>> FindCrossings(const Figure& figure, float height) {
  std::vector<std::pair<float, int>> crossings;
  for (const auto& [points, closed] : figure) {
    for (std::size_t i = 0; i < points.size(); ++i) {
      const qvPointF from = points[i], to = points[(i + 1) % points.size()];
      // Counting a point on the line as below it lets a corner there cross once, not twice. It
      // also skips level edges, which would divide by zero below.
      if ((from.y <= height) == (to.y <= height)) continue;
      // From (0, 0) to (10, 20), a line at height 5 gives a share of 0.25 and meets the edge at x
      // = 2.5, going up.
      const float share = (height - from.y) / (to.y - from.y);
      crossings.emplace_back(from.x + share * (to.x - from.x), from.y < to.y ? 1 : -1);
    }
  }
  std::ranges::sort(crossings);
  return crossings;
}

// How much of a level line at that height runs through the figure.
float InkAtHeight(const Figure& figure, float height) {
  const auto crossings = FindCrossings(figure, height);
  float ink = 0;
  int winding = 0;
  for (std::size_t i = 0; i + 1 < crossings.size(); ++i) {
    winding += crossings[i].second;
    // Ink lies wherever the winding isn't zero, so contours that overlap count once. Crossings at
    // 0 (up), 10 (down), 30 (up) and 40 (down) give 20.
    if (winding != 0) ink += crossings[i + 1].first - crossings[i].first;
  }
  return ink;
}

bool StandsOnFeet(const qvPath& letter, float em) {
  const auto figure = letter.Flattened(em / 1000);
  // Feet make the ink at the baseline more than one and a half times that of the stems. Two stems
  // of 80 with feet of 200 give 800 > 480; without feet it is 320 > 480, which fails.
  return 2 * InkAtHeight(figure, 0.01f * em) > 3 * InkAtHeight(figure, 0.18f * em);
}

float FirstStroke(const Figure& figure, float height) {
  const auto crossings = FindCrossings(figure, height);
  return crossings.size() < 2 ? 0 : crossings[1].first - crossings[0].first;
}

// Of a round letter: whether its sides are much thicker than its bottom. Faces with feet have that
// from the pen, also where slanted ones show no feet.
bool ShowsPenStrokes(const qvPath& letter, float em) {
  const qvRectF box = letter.Bounds();
  const float side = FirstStroke(letter.Flattened(em / 1000), (box.top + box.bottom) / 2);
  // Swaps x and y, so a level line through the turned letter is an upright one through the letter,
  // and its first stroke is the bottom.
  const auto on_its_side = letter.Transformed({0, 1, 1, 0, 0, 0});
  const Figure turned = on_its_side->Flattened(em / 1000);
  float bottom = em;
  // A slanted letter has its thinnest place off the middle, so several places are tried and the
  // thinnest counts. With a side of 90, a bottom of 50 passes (90 > 82.5) and one of 60 doesn't
  // (90 < 99).
  for (const float place : {0.35f, 0.4f, 0.45f, 0.5f, 0.55f, 0.6f, 0.65f})
    bottom = std::min(bottom, FirstStroke(turned, box.left + place * box.Width()));
  return side > 1.65f * bottom;
}

bool ShowsFixedPitch(const qvPDFFont& font) {
  const auto advance_of_any = [&](std::u16string_view letters) {
    for (const char16_t letter : letters) {
      if (const auto code = font.FindShownCode(letter)) return font.GetAdvance(*code);
    }
    return 0.0f;
  };
  const float narrow = advance_of_any(u"iltr.");
  // Without the first check, a font that has none of these letters would pass with 0 on both
  // sides.
  return narrow > 0 && narrow == advance_of_any(u"mwneao");
}

}  // namespace

std::optional<bool> qvShowsSerifs(const qvPDFFont& font) {
  const auto& face = font.GetFace();
  if (!face) return std::nullopt;
  // Only the capitals of slanted faces stand on feet, and not in all of them.
  const bool is_slanted = font.IsItalic();
  for (const char16_t letter : std::u16string_view(is_slanted ? u"HTPFI" : u"nhrmfTHPFil")) {
    const std::optional<char16_t> code = font.FindShownCode(letter);
    if (!code) continue;
    const qvPathRef figure = face->Outline(font.GetGlyphIndex(*code));
    const bool has_feet = StandsOnFeet(*figure, static_cast<float>(face->UnitsPerEm()));
    // The first letter that the font has decides for an upright face. For a slanted one only feet
    // are proof; their lack leaves it to the round letters.
    if (has_feet || !is_slanted) return has_feet;
    break;
  }
  for (const char16_t letter : std::u16string_view(u"oO0GCDc")) {
    const std::optional<char16_t> code = font.FindShownCode(letter);
    if (!code) continue;
    const qvPathRef figure = face->Outline(font.GetGlyphIndex(*code));
    return ShowsPenStrokes(*figure, static_cast<float>(face->UnitsPerEm()));
  }
  return std::nullopt;
}

bool qvShowsSerifs(const qvFontFace& face) {
  const std::uint32_t letter = face.GlyphOfCharacter('H');
  return letter && StandsOnFeet(*face.Outline(letter), static_cast<float>(face.UnitsPerEm()));
}

std::u16string qvFindSimilarFamily(const qvPDFFont& font, std::u16string wanted) {
  qvFontRequest request{.family = WideToUTF8(qvSkipSubsetPrefix(wanted))};
  if (qvFindFont(request).exact) return wanted;
  const qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const auto has = [&](qvPDFFontDescriptor::Flag flag) {
    return descriptor && descriptor->Has(flag);
  };
  request.fixed_pitch = has(qvPDFFontDescriptor::FixedPitch) || ShowsFixedPitch(font);
  // The flag counts only when the outlines tell nothing.
  request.serif = qvShowsSerifs(font).value_or(has(qvPDFFontDescriptor::Serif));
  const std::string family = qvFindFont(request).family;
  return family.empty() ? wanted : UTF8ToWide(family);
}

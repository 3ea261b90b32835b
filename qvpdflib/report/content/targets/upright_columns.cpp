#include "report/content/targets/upright_columns.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Neighbours in the order of the drawing that hang below each other. Signs of upright fonts and
// turned words may stand among them.
struct Column {
  std::size_t first;
  std::vector<qvGlyphPlace> places = {};
  int signs = 0;
  int close_signs = 0;  // to the one above them

  // The cells of a table, one sign in each, stand further apart.
  bool IsUpright() const { return signs >= 3 && 2 * close_signs >= signs - 1; }
};

bool IsLevelSign(const qvDrawnGlyph& glyph) {
  return glyph.wide_sign != 0 && !glyph.place.is_upright && !glyph.place.is_mirrored;
}

constexpr float baseline = 0.88f;  // below the top of a sign, in ems

qvGlyphPlace HangUp(const qvGlyphPlace& level) {
  qvGlyphPlace place = level;
  const qvPointF down{-level.direction.y, level.direction.x};
  const qvPointF middle{(level.start.x + level.end.x) / 2, (level.start.y + level.end.y) / 2};
  place.start = {middle.x - down.x * baseline * level.size,
                 middle.y - down.y * baseline * level.size};
  place.end = {place.start.x + down.x * level.size, place.start.y + down.y * level.size};
  place.direction = down;
  place.is_upright = true;
  std::swap(place.size, place.em);
  return place;
}

// The letters of words that are turned stand in the column already, but beside its middle. So do
// brackets that are turned.
qvGlyphPlace ToMiddleOfColumn(const qvDrawnGlyph& glyph) {
  constexpr float middle_of_letters = 0.3f;
  qvGlyphPlace place = glyph.place;
  if (place.is_upright) return place;
  const float up = (glyph.wide_sign != 0 ? baseline - 0.5f : middle_of_letters) * place.size;
  const qvPointF way = place.direction;
  place.start = {place.start.x + way.y * up, place.start.y - way.x * up};
  place.end = {place.end.x + way.y * up, place.end.y - way.x * up};
  place.is_upright = glyph.wide_sign != 0;
  return place;
}

bool IsSameSize(const qvGlyphPlace& one, const qvGlyphPlace& other) {
  return std::max(one.size, other.size) < 1.5f * std::min(one.size, other.size);
}

// Fonts for rows don't say where a sign begins in a column, so some programs set commas and
// brackets as high as the sign before them.
bool HangsBelow(const qvGlyphPlace& last, const qvGlyphPlace& next, char16_t sign) {
  constexpr float most_askew = 0.3f, widest_blank = 1.7f;
  const bool is_punctuation = (sign >= 0x3000 && sign < 0x3040) || (sign > 0xFF00 && sign < 0xFF10);
  const qvLineOffset step = qvOffsetInLine(last.start, next.start, last.direction);
  const qvLineOffset room = qvOffsetInLine(last.end, next.start, last.direction);
  const float least_step = is_punctuation ? -0.5f : 0.2f;
  return IsSameSize(last, next) &&
         qvOffsetInLine({}, next.direction, last.direction).along > 0.99f &&
         std::fabs(step.across) < most_askew * last.size && room.along < widest_blank * last.em &&
         (!next.is_upright || step.along > least_step * last.em);
}

// Signs without room for another one between them touch, however unevenly they are set.
void HangOn(qvGlyphPlace& last, qvGlyphPlace& next, bool has_blank) {
  constexpr float least_step = 0.6f;
  const float widest_room = last.is_upright ? 0.7f : 1.05f;
  const auto below = [&](qvPointF point, float ems) {
    return qvPointF{point.x + last.direction.x * ems * last.em,
                    point.y + last.direction.y * ems * last.em};
  };
  if (qvOffsetInLine(last.start, next.start, last.direction).along < least_step * last.em) {
    next.start = below(last.start, least_step);
    next.end = below(last.end, 1);
  }
  const float room = qvOffsetInLine(last.end, next.start, last.direction).along;
  if (has_blank || room <= 0 || room >= widest_room * last.em) return;
  if (last.is_upright)
    last.end = next.start;
  else
    next.start = last.end;
}

std::vector<Column> FindColumns(std::span<qvDrawnGlyph* const> letters) {
  constexpr float closest = 0.3f;  // ems
  std::vector<Column> columns;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const qvDrawnGlyph& glyph = *letters[i];
    const auto hangs_below = [&](const qvGlyphPlace& place) {
      return !columns.empty() && HangsBelow(columns.back().places.back(), place, glyph.wide_sign);
    };
    const bool is_in_row = glyph.wide_sign != 0 && !columns.empty() && columns.back().signs == 0;
    qvGlyphPlace place = ToMiddleOfColumn(glyph);
    bool hangs = !is_in_row && hangs_below(place);
    if (!hangs && IsLevelSign(glyph)) {
      place = HangUp(glyph.place);
      hangs = hangs_below(place);
    }
    if (!hangs) columns.push_back({i});
    Column& column = columns.back();
    if (hangs) {
      qvGlyphPlace& last = column.places.back();
      column.close_signs +=
          glyph.wide_sign != 0 &&
          qvOffsetInLine(last.end, place.start, last.direction).along < closest * last.em;
      const bool has_blank = letters[i] - letters[i - 1] > 1;
      if (place.is_upright && !glyph.place.is_upright) HangOn(last, place, has_blank);
    }
    column.places.push_back(place);
    column.signs += glyph.wide_sign != 0;
  }
  return columns;
}

// What is left of a paragraph for its last column may be a sign or two, without any in its row.
bool GoesOnBeside(const Column& before, std::span<qvDrawnGlyph* const> letters,
                  const Column& column) {
  constexpr float next_column = 3, same_height = 2.5f;  // ems
  const qvGlyphPlace &top = before.places.front(), &place = column.places.front();
  if (!IsLevelSign(*letters[column.first]) || !IsSameSize(top, place)) return false;
  const qvLineOffset way = qvOffsetInLine(top.start, place.start, top.direction);
  const auto is_in_row = [&](std::size_t other) {
    const qvGlyphPlace& sign = letters[column.first]->place;
    if (other >= letters.size()) return false;
    const qvLineOffset step =
        qvOffsetInLine(sign.start, letters[other]->place.start, sign.direction);
    return std::fabs(step.across) < 0.5f * sign.size && std::fabs(step.along) < 2 * sign.em;
  };
  return qvOffsetInLine({}, place.direction, top.direction).along > 0.99f &&
         std::fabs(way.along) < same_height * top.em &&
         std::fabs(way.across) < next_column * top.size && !is_in_row(column.first - 1) &&
         !is_in_row(column.first + column.places.size());
}

}  // namespace

void qvStandColumnsUpright(std::span<qvDrawnGlyph> glyphs) {
  if (std::ranges::none_of(glyphs, IsLevelSign)) return;
  std::vector<qvDrawnGlyph*> letters;
  for (qvDrawnGlyph& glyph : glyphs) {
    if (!glyph.is_blank) letters.push_back(&glyph);
  }
  const Column* last = nullptr;
  const std::vector<Column> columns = FindColumns(letters);
  for (const Column& column : columns) {
    const bool is_upright = column.IsUpright() || (last && GoesOnBeside(*last, letters, column));
    last = is_upright ? &column : nullptr;
    for (std::size_t i = 0; is_upright && i < column.places.size(); ++i) {
      qvDrawnGlyph& glyph = *letters[column.first + i];
      if (column.places[i].is_upright) glyph.place = column.places[i];
    }
  }
}

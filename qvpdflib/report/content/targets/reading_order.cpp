/*
 * Puts the glyphs of a page into the order in which they are read. The letters, without blanks,
 * are cut into pieces that were drawn one behind the other, and the pieces are linked into chains.
 * FillGaps links first, and JoinPieces then uses only the ends that are still free, the closest
 * ones before others. At last the chains are walked from their starts, and the blanks come back in
 * behind the letters they were drawn after. A link is kept at both of its ends, and the walk
 * relies on that.
 */
#include "report/content/targets/reading_order.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <tuple>

#include "fonts/glyph_gaps.h"
#include "platform/page_work.h"
#include "report/content/targets/filled_gaps.h"

namespace {

// In parts of the size of a glyph.
constexpr float same_line = 0.5f;
// Used the other way round, too: a sign may be followed by letters of twice its size and still lie
// on their line.
constexpr float smallest_sign = 2;  // so many times smaller than the letters of its line
constexpr float most_backwards = 0.2f;
constexpr float widest_glyph = 2;
constexpr float widest_blank = 0.6f;  // beyond it, what comes next may belong to another column

// Glyphs that were drawn one behind the other.
struct Piece {
  // Indexes of letters, not of glyphs. The pieces follow each other without holes, so sorting by
  // first is the order of drawing.
  std::size_t first;
  std::size_t end;
  bool is_from_right = false;
  std::optional<std::size_t> before = {};  // the pieces that touch it
  std::optional<std::size_t> behind = {};
  bool is_read = false;

  bool IsOneGlyph() const { return end == first + 1; }
};

// Exactly one of the two has to be an accent. The distance is taken between their starts, in
// whichever direction, since an accent may be drawn before or after its letter.
bool IsOverLetter(const qvDrawnGlyph& last, const qvDrawnGlyph& next) {
  if (last.is_accent == next.is_accent) return false;
  const qvLineOffset step =
      qvOffsetInLine(last.place.start, next.place.start, last.place.direction);
  return std::hypot(step.along, step.across) < last.place.size;
}

// Blanks say nothing of the order: they may stand anywhere.
using Letters = std::span<const qvDrawnGlyph* const>;

std::vector<Piece> FindPieces(Letters letters, const std::vector<bool>& is_parted) {
  std::vector<Piece> pieces;
  const qvDrawnGlyph* last = nullptr;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const qvDrawnGlyph& next = *letters[i];
    const bool is_over_letter = last && IsOverLetter(*last, next);
    const auto is_near = [&] {
      const qvGlyphPlace& place = last->place;
      return qvGoesOnInLine(place, next.place) &&
             qvOffsetInLine(place.end, next.place.start, place.direction).along <=
                 widest_blank * place.em;
    };
    // The order of these tests matters: is_near reads last, which is null for the first letter.
    if (!last || is_parted[i] || !(is_over_letter || is_near())) pieces.push_back({i, i});
    pieces.back().end = i + 1;
    pieces.back().is_from_right |= next.is_from_right;
    // After an accent the letter below stays the one to measure from. In a, accent, b the place of
    // b is compared with a, not with the accent that stands above it.
    if (!is_over_letter || last->is_accent) last = &next;
  }
  return pieces;
}

// The letters before which a piece ends.
std::vector<bool> FindEndsOfGaps(std::size_t letters, const std::vector<qvFilledGap>& gaps) {
  // One more than there are letters, because the end of a word may lie behind the last of them.
  std::vector<bool> is_parted(letters + 1);
  for (const qvFilledGap& gap : gaps) {
    is_parted[gap.behind] = true;
    for (const auto& [first, end] : gap.words)
      is_parted[first] = is_parted[end] = true;
  }
  return is_parted;
}

// Works on pieces cut with FindEndsOfGaps, so that gaps and words begin exactly at a piece. With
// ten letters, a gap before letter 5 and a word from 8 to 10, the pieces may be 0-5, 5-8 and 8-10.
// They are linked as first, third, second, and letters 8 and 9 are read between 4 and 5.
void FillGaps(const std::vector<qvFilledGap>& gaps, std::vector<Piece>& pieces) {
  const auto piece_at = [&](std::size_t letter) {
    // For an end behind the last letter this is the number of pieces, and one less is the last
    // piece.
    return static_cast<std::size_t>(std::ranges::lower_bound(pieces, letter, {}, &Piece::first) -
                                    pieces.begin());
  };
  const auto join = [&](std::size_t before, std::size_t behind) {
    // The old partners have to let go first, or they would still point at a piece that no longer
    // points back.
    if (const auto last = pieces[before].behind) pieces[*last].before.reset();
    if (const auto last = pieces[behind].before) pieces[*last].behind.reset();
    pieces[before].behind = behind;
    pieces[behind].before = before;
  };
  for (const qvFilledGap& gap : gaps) {
    // An earlier gap may already have put something before this piece; then the words go in
    // between.
    std::optional<std::size_t> before = pieces[piece_at(gap.behind)].before;
    if (!gap.begins_line) before = piece_at(gap.behind) - 1;
    for (const auto& [first, end] : gap.words) {
      if (before) join(*before, piece_at(first));
      // The last piece of the word, which may have fallen into several. Links between those are
      // left to JoinPieces.
      before = piece_at(end) - 1;
    }
    // A gap that begins its line may have nothing before it, so this needs at least one word in
    // it.
    join(*before, piece_at(gap.behind));
  }
}

// Finds the pieces that begin near a place.
class Starts {
 public:
  Starts(Letters letters, const std::vector<Piece>& pieces) {
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      const qvGlyphPlace& place = letters[pieces[i].first]->place;
      const Line line = LineOf(place, place.start);
      by_place_.emplace(Key{line.angle, line.size, line.band, line.along}, i);
    }
  }

  // A coarse choice by angle, size, band and the stretch from 0.2 ems before the end of the last
  // glyph to 0.6 behind it. The caller still has to measure what it is given. Neighbouring sizes
  // and bands are visited as well, since two close values may fall on both sides of a limit.
  template <class Visitor>
  void ForEachNear(const qvGlyphPlace& last, Visitor visit) const {
    constexpr int most = 32;  // where a page heaps its glyphs, they say nothing
    const Line line = LineOf(last, last.end);
    for (const int size : {line.size - 1, line.size, line.size + 1}) {
      // Bands are as wide as the size says, so their number has to be worked out anew for each
      // size.
      const int band = BandOf(line.across, size);
      for (const int near : {band - 1, band, band + 1}) {
        auto at = by_place_.lower_bound(
            Key{line.angle, size, near, line.along - most_backwards * last.em});
        const Key end{line.angle, size, near, line.along + widest_blank * last.em};
        for (int i = 0; i < most && at != by_place_.end() && at->first <= end; ++i, ++at)
          visit(at->second);
      }
    }
  }

 private:
  using Key = std::tuple<int, int, int, float>;  // angle, size, band, along
  struct Line {
    int angle;  // degrees
    int size;   // the power of two
    int band;
    float along;
    float across;
  };

  // As wide as glyphs of that size may be apart.
  static int BandOf(float across, int size) {
    // At size 7 a band is 128 twips wide, so 300 across lies in band 2. The limits keep the cast
    // within an int.
    return static_cast<int>(std::clamp(std::floor(std::ldexp(across, -size)), -1e9f, 1e9f));
  }
  static Line LineOf(const qvGlyphPlace& place, qvPointF point) {
    const float angle =
        std::atan2(place.direction.y, place.direction.x) / std::numbers::pi_v<float>;
    // Half a turn can come out as 180 or as -180; both have to give the same key.
    const int degrees = static_cast<int>(std::lround(angle * 180));
    const int size = std::ilogb(std::clamp(place.size, 1.0f, 1e6f));
    const qvLineOffset offset = qvOffsetInLine({}, point, place.direction);
    return {degrees == -180 ? 180 : degrees, size, BandOf(offset.across, size), offset.along,
            offset.across};
  }

  std::multimap<Key, std::size_t> by_place_;
};

// Words may stand beside those of another column; only where all is set letter by letter do they
// belong together, too.
void JoinPieces(Letters letters, std::vector<Piece>& pieces) {
  // Built before any joint is made. It holds only where pieces begin, which joining doesn't
  // change.
  const Starts starts(letters, pieces);
  struct Joint {
    float distance;
    std::size_t before;
    std::size_t behind;
  };
  std::vector<Joint> joints;
  // What fills their gaps parts lines, too.
  const auto last_of_line = [&](std::size_t piece) {
    // The limit also ends the walk if the links should form a circle. Only those of FillGaps exist
    // at this time, because the joints are made further down.
    constexpr int most = 64;
    for (int i = 0; i < most && pieces[piece].behind; ++i)
      piece = *pieces[piece].behind;
    return piece;
  };
  constexpr std::size_t pieces_between_looks = 256;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    // The joints found so far are dropped then, while the links of FillGaps stay.
    if (i % pieces_between_looks == 0 && qvPageWork::IsOver()) return;  // as they were drawn
    const qvGlyphPlace& last = letters[pieces[i].end - 1]->place;
    starts.ForEachNear(last, [&](std::size_t other) {
      const qvGlyphPlace& next = letters[pieces[other].first]->place;
      const qvLineOffset gap = qvOffsetInLine(last.end, next.start, last.direction);
      const bool is_apart = qvIsBlankGap(gap.along, last.em);
      // Here the later piece stands before the earlier one on the line, as when words are drawn
      // from the right to the left.
      const bool goes_on_from_right = (i == other + 1 || i == last_of_line(other) + 1) &&
                                      (pieces[i].is_from_right || pieces[other].is_from_right);
      const bool are_letters = pieces[i].IsOneGlyph() && pieces[other].IsOneGlyph();
      if (is_apart && !goes_on_from_right && !are_letters) return;
      // The next piece has to begin further along than the last glyph does, so one lying on top of
      // it isn't taken for what follows.
      const bool steps_on = qvOffsetInLine(last.start, next.start, last.direction).along > 0;
      if (other != i && steps_on && std::fabs(gap.across) < same_line * last.size)
        joints.push_back({std::hypot(gap.along, gap.across), i, other});
    });
  }
  // Equal distances keep the order in which they were found, so the same page gives the same
  // result.
  std::ranges::stable_sort(joints, {}, &Joint::distance);
  for (const Joint& joint : joints) {
    // A piece has one neighbour on each side. The closest joint takes the place, and what FillGaps
    // linked isn't torn apart.
    if (pieces[joint.before].behind || pieces[joint.behind].before) continue;
    pieces[joint.before].behind = joint.behind;
    pieces[joint.behind].before = joint.before;
  }
}

}  // namespace

bool qvGoesOnInLine(const qvGlyphPlace& last, const qvGlyphPlace& next) {
  const qvLineOffset gap = qvOffsetInLine(last.end, next.start, last.direction);
  const float advance = qvOffsetInLine(last.start, last.end, last.direction).along;
  // Adding the advance to the gap measures from the start of the last glyph instead of its end,
  // which allows any overlap. The limit of two ems keeps a glyph with a huge advance from allowing
  // a long way back.
  const float width = std::clamp(advance, 0.0f, widest_glyph * last.em);
  // That is a turn of more than about 45 degrees.
  const bool is_turned = qvOffsetInLine({}, next.direction, last.direction).along < 0.7f;
  // Signs are raised by a part of the letters beside them, not of their own size.
  const bool is_near = gap.along <= widest_blank * next.em;
  const float largest = is_near ? smallest_sign * last.size : last.size;
  // A sign of size 100 before a letter of 240 counts as 200 if they are near, so they may be 100
  // apart across the line. Further away it counts as 100, and 50 is the limit.
  const float size = std::max(last.size, std::min(next.size, largest));
  return !is_turned && std::fabs(gap.across) < same_line * size &&
         gap.along + width > -most_backwards * last.em;
}

std::vector<std::size_t> qvReadingOrderOf(std::span<const qvDrawnGlyph> glyphs) {
  std::vector<const qvDrawnGlyph*> letters;
  for (const qvDrawnGlyph& glyph : glyphs) {
    if (!glyph.is_blank) letters.push_back(&glyph);
  }
  const std::vector<qvFilledGap> gaps = qvFindFilledGaps(glyphs, letters);
  std::vector<Piece> pieces = FindPieces(letters, FindEndsOfGaps(letters.size(), gaps));
  FillGaps(gaps, pieces);
  JoinPieces(letters, pieces);
  std::vector<std::size_t> order;
  order.reserve(glyphs.size());
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (pieces[i].is_read) continue;
    std::size_t first = i;
    // Going back ends at a piece with none before it, or comes round to i if the links form a
    // circle. Then reading starts at the piece behind i and ends with i.
    while (pieces[first].before && pieces[first].before != i)
      first = *pieces[first].before;
    for (std::optional<std::size_t> at = first; at && !pieces[*at].is_read;
         at = pieces[*at].behind) {
      pieces[*at].is_read = true;
      // With the blanks behind them.
      const qvDrawnGlyph* const first_glyph = letters[pieces[*at].first];
      // The glyphs up to the next letter drawn belong to this piece, so its blanks move with it.
      // Blanks before the first letter are in no piece; a page of blanks alone gives an empty
      // order.
      const std::size_t end = pieces[*at].end;
      const qvDrawnGlyph* const end_glyph =
          end < letters.size() ? letters[end] : glyphs.data() + glyphs.size();
      for (const qvDrawnGlyph* glyph = first_glyph; glyph != end_glyph; ++glyph)
        order.push_back(static_cast<std::size_t>(glyph - glyphs.data()));
    }
  }
  return order;
}

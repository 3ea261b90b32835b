/*
 * Finds out which lines of a page belong below each other, and makes those whole again that were
 * cut at wide gaps. Both tasks need the pieces in the order of their baselines, since
 * FindNeighbourRow finds a row by binary search: qvRejoinLooseLines sorts them itself,
 * qvOrderByColumns expects it. For rejoining, a line of running text is the measure for the parts
 * in the row above or below it. For ordering, a line is followed to the next one below until there
 * is none, which gives one column after the other as indexes into the pieces.
 */
#include "report/optimizer/line_columns.h"

#include <algorithm>

#include "core/text/text_scan.h"
#include "core/values/layout_math.h"
#include "report/optimizer/line_joining.h"
#include "report/optimizer/wide_spacing.h"

namespace {

// The values are factors for a distance, as baselines grow down the page.
enum class Side { Above = -1, Below = 1 };

// The numbers of those that may be on the next line to that side.
std::pair<std::size_t, std::size_t> FindNeighbourRow(const qvTextPieces& pieces,
                                                     const qvTextPiece& line, Side side) {
  const auto find = [&](int tenths) {
    const std::int64_t distance = std::int64_t{line.box.Height()} * tenths / 10;
    const auto found = std::ranges::partition_point(pieces, [&](const qvTextPiece& piece) {
      return piece.baseline < line.baseline + distance * static_cast<int>(side);
    });
    return static_cast<std::size_t>(found - pieces.begin());
  };
  // Above the line, the larger distance gives the smaller index, so the two are put in order.
  const auto [first, end] = std::minmax({find(5), find(16)});
  // Running text has few in a row, whatever else a page piles up there.
  constexpr std::size_t most = 200;
  return {first, std::min(end, first + most)};
}

// One side has to agree within the tolerance, or one box has to stick out on both sides of the
// other. If both sides are shifted the same way, `left` and `right` are equal but not 0, and the
// boxes are in different columns even where they overlap. The tolerance comes from the width of
// `a`, so the order of the arguments matters.
bool IsInSameColumn(const qvRect& a, const qvRect& b) {
  const int left = qvCompareWithTolerance(a.left, b.left, a.Width(), 20);
  const int right = qvCompareWithTolerance(a.right, b.right, a.Width(), 20);
  return (left != right || left == 0) && a.left < b.right && b.left < a.right;
}

// From left to right; none unless they are the parts of a line as long as the given one.
std::vector<const qvTextPiece*> FindLooseLine(const qvTextPieces& pieces,
                                              const std::vector<bool>& is_taken,
                                              const qvTextPiece& line, Side side) {
  // The cap keeps the cast within the range of an integer, however large the font is.
  const auto widest_gap = static_cast<std::int32_t>(std::min(3 * line.em, 1e6f));
  std::vector<const qvTextPiece*> parts;
  for (auto [index, end] = FindNeighbourRow(pieces, line, side); index < end; ++index) {
    const qvTextPiece& piece = pieces[index];
    // Whatever overlaps the line sideways becomes a part, fit or not. One that fails the tests
    // below makes the whole row fail, so nothing is joined around it.
    if (!is_taken[index] && piece.box.right > line.box.left && piece.box.left < line.box.right)
      parts.push_back(&piece);
  }
  std::ranges::sort(parts, {}, [](const qvTextPiece* part) { return part->box.left; });
  // The left ends may be up to three em apart, as with an indented line, but the right ends have
  // to agree closely.
  if (parts.size() < 2 || std::abs(parts.front()->box.left - line.box.left) > widest_gap ||
      qvCompareWithTolerance(parts.back()->box.right, line.box.right, line.box.Width(), 1) != 0) {
    return {};
  }
  for (std::size_t index = 0; index < parts.size(); ++index) {
    const qvTextPiece& part = *parts[index];
    const std::int32_t gap = index > 0 ? part.box.left - parts[index - 1]->box.right : 0;
    // Baseline and glyphs are compared with the first part, gap and cell with the part before, and
    // the face with the whole line.
    if (gap < 0 || gap > widest_gap || std::abs(part.baseline - parts[0]->baseline) > 10 ||
        (index > 0 && !qvAreInOneCell(*parts[index - 1], part)) ||
        part.text->GetOptimized() != qvText::Optimized::Line || !qvCanJoinGlyphs(*parts[0], part) ||
        !qvHaveSameFace(line, part)) {
      return {};
    }
  }
  return qvFindSharedRoom(parts).IsEmpty() ? std::vector<const qvTextPiece*>() : parts;
}

bool IsRunningText(const qvTextPiece& piece) {
  constexpr int least_words = 4;
  return piece.IsLine() && qvCountWords(*piece.text->GetText(), false) >= least_words;
}

}  // namespace

int qvCompareBaselines(const qvTextPiece& a, const qvTextPiece& b, std::int32_t size) {
  // The size is compared with the distance, not the other way round, so a distance well above the
  // size gives -1.
  if (size == 0) size = b.box.Height();
  return qvCompareWithTolerance(size, std::abs(b.baseline - a.baseline), size, 40);
}

void qvRejoinLooseLines(qvTextPieces& pieces) {
  // The order has to last through the loop, too. It does, because a joined line takes the slot of
  // its first part and also its baseline.
  std::ranges::stable_sort(pieces, {}, &qvTextPiece::baseline);
  std::vector<bool> is_taken(pieces.size());
  std::vector<std::size_t> lines;
  for (std::size_t index = 0; index < pieces.size(); ++index) {
    if (IsRunningText(pieces[index])) lines.push_back(index);
  }
  const auto number_of = [&](const qvTextPiece* piece) {
    return static_cast<std::size_t>(piece - pieces.data());
  };
  while (!lines.empty()) {
    const std::size_t line = lines.back();
    lines.pop_back();
    for (const Side side : {Side::Above, Side::Below}) {
      // A line that waits on the stack may have become part of another one meanwhile.
      const auto parts = is_taken[line] ? std::vector<const qvTextPiece*>()
                                        : FindLooseLine(pieces, is_taken, pieces[line], side);
      if (parts.empty()) continue;
      qvTextPiece joined = qvJoinGlyphs(parts);
      joined.text->SetOptimized(qvText::Optimized::Line);
      joined.baseline = parts.front()->baseline;
      // The other parts are marked but stay in the vector until the end, since the stack and
      // `is_taken` go by index.
      for (const qvTextPiece* const part : parts)
        is_taken[number_of(part)] = part != parts.front();
      pieces[number_of(parts.front())] = std::move(joined);
      // Now as long as its measure, the joined line may prove the next row in turn. This comes to
      // an end, because each join uses up at least one piece.
      lines.push_back(number_of(parts.front()));
    }
  }
  // A piece is asked about at its old address, before it is moved forward, so its number still
  // fits `is_taken`.
  std::erase_if(pieces, [&](const qvTextPiece& piece) { return is_taken[number_of(&piece)]; });
}

std::vector<std::vector<std::size_t>> qvOrderByColumns(const qvTextPieces& pieces,
                                                       const qvWideSpacing& spacing) {
  std::vector<bool> is_placed;
  // What counts as placed from the start gets into no column.
  for (const qvTextPiece& piece : pieces)
    is_placed.push_back(!piece.IsLine() || qvIsListMarker(piece));
  const auto find_next = [&](const qvTextPiece& line) {
    // The first one that fits is taken, in the order of the baselines.
    for (auto [index, end] = FindNeighbourRow(pieces, line, Side::Below); index < end; ++index) {
      if (!is_placed[index] && !line.room.Shared(pieces[index].room).IsEmpty() &&
          IsInSameColumn(line.box, pieces[index].box) &&
          qvCompareBaselines(line, pieces[index]) >= 0) {
        return index;
      }
    }
    // Lines that are set further apart are left to the spacing. A number out of range means that
    // there is none. `line` must be an element of `pieces`, or its own number would be wrong.
    const std::size_t far = spacing.FindNext(static_cast<std::size_t>(&line - pieces.data()));
    return far < pieces.size() && !is_placed[far] ? far : pieces.size();
  };
  std::vector<std::vector<std::size_t>> columns;
  // The topmost line without a column begins the next one. A line is marked before its successor
  // is sought, so that the chain can't run in a circle.
  for (std::size_t first = 0; first < pieces.size(); ++first) {
    if (is_placed[first]) continue;
    std::vector<std::size_t>& column = columns.emplace_back();
    for (std::size_t index = first; index < pieces.size(); index = find_next(pieces[index])) {
      is_placed[index] = true;
      column.push_back(index);
    }
  }
  return columns;
}

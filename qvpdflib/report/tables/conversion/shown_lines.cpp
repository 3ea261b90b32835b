/*
 * Compares lines of text with the bounds of their clips. Pieces that follow each other on one
 * baseline, without a wide gap and under clips of equal bounds, are handled as one line. One pass
 * drops the lines that show nothing in an area; the other trims boxes to the clip and marks the
 * ends that it cuts as ends of a column.
 */
#include "report/tables/conversion/shown_lines.h"

#include <algorithm>
#include <span>

#include "fonts/glyph_gaps.h"
#include "platform/rounding.h"

namespace {

using Line = std::span<qvTextPiece>;

// Pieces that follow each other within one clip.
template <class Visit>
void ForEachLine(qvTextPieces& pieces, Visit visit) {
  const auto goes_on = [](const qvTextPiece& before, const qvTextPiece& next) {
    constexpr std::int32_t rounding = 2;
    const auto gap = static_cast<float>(next.box.left - before.box.right);
    return before.IsLine() && next.IsLine() && !next.begins_column &&
           std::abs(before.baseline - next.baseline) <= rounding &&
           before.box.left <= next.box.left && !qvIsWideGap(gap, next.em, next.blank_width);
  };
  for (std::size_t first = 0, end = 0; first < pieces.size(); first = end) {
    const qvRectF area = qvFindShownArea(pieces[first].text->GetClip());
    for (end = first + 1; end < pieces.size() && goes_on(pieces[end - 1], pieces[end]) &&
                          qvFindShownArea(pieces[end].text->GetClip()) == area;)
      ++end;
    // The visit may move these pieces away or trim them: the next line is compared from its own
    // first piece on, so none of them is read again.
    visit(Line(pieces).subspan(first, end - first), area);
  }
}

// As high as ink may be.
qvRectF LettersOf(const qvTextPiece& piece) {
  if (piece.kind == qvTextPiece::Kind::Turned) return piece.text->GetCoveredRect();
  qvRectF letters{static_cast<float>(piece.box.left), static_cast<float>(piece.box.top),
                  static_cast<float>(piece.box.right), static_cast<float>(piece.box.bottom)};
  if (piece.kind != qvTextPiece::Kind::Glyphs) return letters;
  const auto baseline = static_cast<float>(piece.baseline);
  letters.top = baseline - 0.7f * piece.em;
  letters.bottom = baseline + 0.12f * piece.em;
  return letters;
}

}  // namespace

qvRectF qvFindShownArea(const qvClipRef& clip) {
  constexpr float far = 1e8f;
  // Without a clip this stays as it is, which stands for no limit at all.
  qvRectF area{-far, -far, far, far};
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    // Holes do not narrow the bounds, so the area may be larger than what is really let through.
    if (part->GetKind() != qvClip::Kind::Hole) area = area.Intersected(part->GetRectangle());
  }
  return area;
}

void qvDropUnseenLines(qvTextPieces& pieces, const qvRectF& area) {
  qvTextPieces seen;
  ForEachLine(pieces, [&](Line line, const qvRectF& shown) {
    const qvRectF window = shown.Intersected(area);
    const bool is_seen = std::ranges::any_of(line, [&](const qvTextPiece& piece) {
      constexpr float hardly = 0.02f;  // but a letter is enough of a long line
      const qvRectF letters = LettersOf(piece);
      const auto shows = [&](float first, float end, float from, float to) {
        // With an em of 100, a piece 1000 long must show 20; one 10000 long would need 200, but
        // the em brings that down to 100.
        return std::min(end, to) - std::max(first, from) >=
               std::min(hardly * (end - first), piece.em);
      };
      return shows(letters.left, letters.right, window.left, window.right) &&
             shows(letters.top, letters.bottom, window.top, window.bottom);
    });
    if (is_seen) std::ranges::move(line, std::back_inserter(seen));
  });
  pieces = std::move(seen);
}

void qvEndLinesAtClips(qvTextPieces& pieces) {
  ForEachLine(pieces, [](Line line, const qvRectF& area) {
    qvTextPiece &first = line.front(), &last = line.back();
    if (first.kind == qvTextPiece::Kind::Turned || !first.text->GetClip()) return;
    const auto limit = [](float edge) { return qvRounded(std::clamp(edge, -1e8f, 1e8f)); };
    const std::int32_t left = limit(area.left), right = limit(area.right);
    // Nothing of the line lies inside the clip, or the clip has no width. Going on would fold the
    // boxes onto one edge, and std::clamp needs its limits in order.
    if (left >= last.box.right || right <= first.box.left || left >= right) return;
    // A bullet may just be larger than its clip.
    const auto hides = [&](std::int32_t length) {
      // With an em of 100, a line cut by 30 keeps its end open; 31 closes it. A lone character
      // closes nothing.
      return (line.size() > 1 || first.text->GetText()->GetLength() > 1) &&
             static_cast<float>(length) > 0.3f * first.em;
    };
    first.begins_column |= hides(left - first.box.left);
    last.ends_column |= hides(last.box.right - right);
    for (qvTextPiece& piece : line) {
      piece.box.left = std::clamp(piece.box.left, left, right);
      piece.box.right = std::clamp(piece.box.right, left, right);
    }
  });
}

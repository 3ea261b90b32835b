/*
 * Finds runs of pieces that hold nothing but dots and blanks, and marks them as going on with what
 * stands before them. Sorting by baseline and left edge brings neighbours together, and a run then
 * grows from dot to dot. Runs of fewer than three stay unmarked.
 */
#include "report/tables/conversion/dot_leaders.h"

#include <algorithm>

namespace {

bool IsDot(const qvTextPiece& piece) {
  const qvString& text = *piece.text->GetText();
  return piece.IsLine() && text.GetLength() > 0 &&
         text.ToWide().find_first_not_of(u". \u00A0") == std::u16string::npos;
}

bool IsClose(const qvTextPiece& before, const qvTextPiece& next) {
  constexpr std::int32_t rounding = 2;
  constexpr float farthest = 3;  // em
  // Where they overlap, the distance is below 0 and passes.
  return before.IsLine() && std::abs(before.baseline - next.baseline) <= rounding &&
         static_cast<float>(next.box.left - before.box.right) <= farthest * next.em;
}

}  // namespace

void qvMarkDotLeaders(qvTextPieces& pieces) {
  std::vector<qvTextPiece*> all;
  for (qvTextPiece& piece : pieces)
    all.push_back(&piece);
  std::ranges::sort(all, {}, [](const qvTextPiece* piece) {
    return std::tuple(piece->baseline, piece->box.left, piece->place);
  });
  for (auto first = all.begin(); first != all.end();) {
    auto end = first + 1;
    if (!IsDot(**first)) {
      first = end;
      continue;
    }
    while (end != all.end() && IsDot(**end) && IsClose(**(end - 1), **end))
      ++end;
    constexpr std::ptrdiff_t least = 3;  // one stands for a missing value
    // Five dots close behind a word are all marked. Without one, the first begins the run and only
    // the other four go on.
    const bool has_words = first != all.begin() && IsClose(**(first - 1), **first);
    for (auto dot = first + (has_words ? 0 : 1); end - first >= least && dot < end; ++dot)
      (*dot)->goes_on = true;
    first = end;
  }
}

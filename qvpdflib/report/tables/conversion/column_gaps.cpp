/*
 * Finds the blanks inside a text at which columns end, by looking at what stands above and below
 * it. Texts that are lines are sorted by baseline and tried in one pass along that order and one
 * back, and both passes share the gaps found so far. A gap needs several rows on one side that
 * have a text for each of two neighbouring words. Pieces are known by their address throughout, so
 * they must neither move nor go while this is in use.
 */
#include "report/tables/conversion/column_gaps.h"

#include <algorithm>
#include <ranges>

#include "core/text/written_number.h"

qvColumnGaps::qvColumnGaps(const qvTextPieces& pieces) {
  for (const qvTextPiece& piece : pieces) {
    if (piece.IsLine()) by_baseline_.push_back(&piece);
  }
  std::ranges::stable_sort(by_baseline_, {}, &qvTextPiece::baseline);
  // A row that has its gaps no longer counts as one text across both words in ArePartedBy. The
  // first pass can draw on such rows only at smaller baselines, the second also at larger ones.
  for (const qvTextPiece* const piece : by_baseline_)
    Cut(*piece);
  for (const qvTextPiece* const piece : by_baseline_ | std::views::reverse)
    Cut(*piece);
}

const std::vector<float>* qvColumnGaps::Find(const qvTextPiece& piece) const {
  const auto found = gaps_.find(&piece);
  return found == gaps_.end() ? nullptr : &found->second;
}

std::vector<qvColumnGaps::Word> qvColumnGaps::FindWords(const qvTextPiece& piece) {
  const std::u16string text = piece.glyphs->GetText().ToWide();
  const std::vector<float> offsets = piece.glyphs->GetTextOffsets();
  // One offset for each character and one for the end of the last. Without them no word can be
  // placed, and Cut then finds no gaps.
  if (offsets.size() != text.size() + 1) return {};
  const float origin = piece.glyphs->GetOrigin().x;
  std::vector<Word> words;
  for (std::size_t first = text.find_first_not_of(u' '); first < text.size();) {
    // offsets[end] is where the blank begins, so a word's width has no blank in it.
    const std::size_t end = std::min(text.find(u' ', first), text.size());
    words.push_back({origin + offsets[first], origin + offsets[end]});
    first = text.find_first_not_of(u' ', end);
  }
  return words;
}

bool qvColumnGaps::GoesOn(const qvTextPiece& piece, int direction) const {
  constexpr int most_looks = 50;
  auto at = std::ranges::lower_bound(by_baseline_, piece.baseline, {}, &qvTextPiece::baseline) -
            by_baseline_.begin();
  for (int looks = 0; looks < most_looks && at >= 0 && at < std::ssize(by_baseline_);
       ++looks, at += direction) {
    const qvTextPiece& other = *by_baseline_[static_cast<std::size_t>(at)];
    const std::int32_t shared =
        std::min(piece.box.right, other.box.right) - std::max(piece.box.left, other.box.left);
    // The nearest text that shares some width and is at least half an em away decides alone. Of a
    // width of 1000, it must share more than 500.
    if (shared > 0 &&
        static_cast<float>(std::abs(other.baseline - piece.baseline)) >= 0.5f * piece.em)
      return !Find(other) && 2 * shared > piece.box.Width();
  }
  // Nothing there counts as going on, so a line that stands alone stays whole.
  return true;
}

bool qvColumnGaps::ArePartedBy(const qvTextPiece& piece, Word word, Word next,
                               int direction) const {
  constexpr int needed_rows = 3, most_looks = 200;
  const auto touches = [](const qvRect& box, Word its) {
    const auto left = static_cast<float>(box.left), right = static_cast<float>(box.right);
    return std::max(left, its.left) < std::min(right, its.right);
  };
  const auto is_cut_between = [&](const qvTextPiece& other) {
    const std::vector<float>* const gaps = Find(other);
    // Compares with the middles of both words, all doubled: for words from 100 to 200 and from 220
    // to 300, a gap counts between 150 and 260.
    return gaps && std::ranges::any_of(*gaps, [=](float gap) {
             return word.left + word.right < 2 * gap && 2 * gap < next.left + next.right;
           });
  };
  const auto size = std::ssize(by_baseline_);
  auto at = std::ranges::lower_bound(by_baseline_, piece.baseline, {}, &qvTextPiece::baseline) -
            by_baseline_.begin();
  int rows = 0;
  bool has_word = false, has_next = false;
  std::int32_t baseline = piece.baseline;
  for (int looks = 0; looks < most_looks && at >= 0 && at < size; ++looks, at += direction) {
    const qvTextPiece& other = *by_baseline_[static_cast<std::size_t>(at)];
    if (static_cast<float>(std::abs(other.baseline - piece.baseline)) < 0.5f * piece.em) continue;
    // Both flags start anew with each row, or a text for one word here and one for the other in
    // the next row would pass for a row.
    if (static_cast<float>(std::abs(other.baseline - baseline)) > 0.5f * piece.em) {
      baseline = other.baseline;
      has_word = has_next = false;
    }
    const bool is_of_word = touches(other.box, word), is_of_next = touches(other.box, next);
    if (is_of_word && is_of_next && !is_cut_between(other)) return false;
    // A title is larger than what stands below it.
    if ((is_of_word || is_of_next) && piece.em > 1.2f * other.em) return false;
    // Keeps a row from being counted again with each further text in it.
    const bool was_row = has_word && has_next;
    has_word |= is_of_word;
    has_next |= is_of_next;
    if (!was_row && has_word && has_next && ++rows == needed_rows) return true;
  }
  return false;
}

void qvColumnGaps::Cut(const qvTextPiece& piece) {
  if (piece.kind != qvTextPiece::Kind::Glyphs || Find(piece) ||
      qvIsPieceOfNumber(piece.text->GetText()->ToWide()) ||
      (GoesOn(piece, 1) && GoesOn(piece, -1))) {
    return;
  }
  const std::vector<Word> words = FindWords(piece);
  std::vector<float> gaps;
  for (std::size_t i = 1; i < words.size(); ++i) {
    const Word word = words[i - 1], next = words[i];
    // The rows must all be on one side: two above and one below don't add up.
    if (ArePartedBy(piece, word, next, 1) || ArePartedBy(piece, word, next, -1))
      gaps.push_back((word.right + next.left) / 2);
  }
  // In a sentence, a word may stand over a column by chance.
  const bool is_row = gaps.size() > 1 && 2 * gaps.size() >= words.size() - 1;
  // Six words have five blanks, so three gaps make a row and two don't.
  if (is_row) gaps_.emplace(&piece, std::move(gaps));
}

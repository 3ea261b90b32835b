/*
 * Finds, among pieces in the order of their baselines, lines of prose that go on in a line well
 * below them. PairFinder pairs such a line with the first piece beneath it that overlaps it
 * sideways, and keeps the pair if size, left edge and a filled column agree. The constructor then
 * lets the distances of the sure pairs vote, and a pair enters next_ only if enough of them lie
 * near its own.
 */
#include "report/optimizer/wide_spacing.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"
#include "report/optimizer/line_columns.h"
#include "report/optimizer/paragraph_building.h"
#include "report/text/layout/ideographs.h"

namespace {

constexpr float widest_spacing = 3;  // em

bool IsProse(const qvTextPiece& line) {
  constexpr int least_words = 4;
  return line.IsLine() && qvCountWordsOfProse(*line.text->GetText()) >= least_words;
}

// It begins in the midst of a sentence. Where letters have no case, the end of the line before
// tells.
bool GoesOnInSentence(const qvTextPiece& last, const qvTextPiece& next) {
  constexpr char16_t first_without_case = 0x2E80;
  const char16_t first = qvGetTrimmedText(next).GetAt(0);
  // A small letter changes when raised, so "and" gives true, "And" or "12" false.
  if (first < first_without_case) return ToUpper(first) != first;
  const FString words = qvGetTrimmedText(last);
  const char16_t end = words.GetAt(words.GetLength() - 1);
  return std::u16string_view(u".!?:;。！？：；").find(end) == std::u16string_view::npos;
}

bool IsAsLarge(const qvTextPiece& a, const qvTextPiece& b) {
  return std::fabs(a.em - b.em) < 0.02f * a.em;
}

class PairFinder {
 public:
  explicit PairFinder(const qvTextPieces& pieces) : pieces_(pieces) {}

  struct Pair {
    std::size_t line;
    std::size_t next;
    std::int32_t distance;
    bool is_sure;  // the next line begins in the midst of a sentence
  };

  std::vector<Pair> Find() const {
    std::vector<Pair> pairs;
    for (std::size_t line = 0; line < pieces_.size(); ++line) {
      const qvTextPiece& last = pieces_[line];
      const std::size_t below = IsProse(last) ? FindBelow(line) : pieces_.size();
      if (below == pieces_.size()) continue;
      const qvTextPiece& next = pieces_[below];
      // The next line may start a quarter em to either side, or up to five em further left, as
      // below an indented first line: with an em of 240 twips, 60 and 1200.
      const bool begins_there =
          static_cast<float>(std::abs(next.box.left - last.box.left)) < last.em / 4 ||
          (last.box.left > next.box.left &&
           static_cast<float>(last.box.left - next.box.left) < 5 * last.em);
      if (next.IsLine() && IsAsLarge(last, next) && begins_there &&
          qvCompareBaselines(last, next) < 0 && IsFull(line, next))
        pairs.push_back({line, below, next.baseline - last.baseline, GoesOnInSentence(last, next)});
    }
    return pairs;
  }

 private:
  std::size_t FindBelow(std::size_t line) const {
    constexpr std::size_t most_looks = 200;
    const qvTextPiece& it = pieces_[line];
    for (std::size_t at = line + 1; at < std::min(pieces_.size(), line + most_looks); ++at) {
      const qvTextPiece& other = pieces_[at];
      const auto distance = static_cast<float>(other.baseline - it.baseline);
      if (distance > widest_spacing * it.em) break;
      // More than half an em down, so that pieces of the same row are passed over. The first
      // overlap ends the search, even if Find then refuses that piece.
      if (distance > it.em / 2 && other.box.left < it.box.right && it.box.left < other.box.right)
        return at;
    }
    return pieces_.size();
  }

  // The first word of the next line would have had no room.
  bool IsFull(std::size_t line, const qvTextPiece& next) const {
    constexpr std::size_t most_looks = 60;
    const qvTextPiece& it = pieces_[line];
    std::int32_t edge = it.box.right;
    // Takes the smaller number, as an unsigned difference would wrap near the start of the list.
    const std::size_t first = line - std::min(line, most_looks);
    for (std::size_t at = first; at < std::min(pieces_.size(), line + most_looks); ++at) {
      const qvTextPiece& other = pieces_[at];
      // Compared with the left edge of the next line, since this one may be indented. Without such
      // neighbours the edge stays that of the line itself.
      if (static_cast<float>(std::abs(other.box.left - next.box.left)) < it.em / 4 &&
          IsAsLarge(it, other) && IsProse(other))
        edge = std::max(edge, other.box.right);
    }
    // A line that ends at 9000, a blank of 60 and a word of 500 make 9560. With the edge at 9600
    // and a width of 8000 the slack is 80, so 9520 is enough and the line is full.
    const float with_word =
        static_cast<float>(it.box.right) + it.blank_width + qvGetFirstWordWidth(next);
    return with_word >= static_cast<float>(edge) - 0.01f * static_cast<float>(it.box.Width());
  }

  const qvTextPieces& pieces_;
};

}  // namespace

qvWideSpacing::qvWideSpacing(const qvTextPieces& pieces)
    : pieces_(pieces), next_(pieces.size(), pieces.size()) {
  const std::vector<PairFinder::Pair> pairs = PairFinder(pieces).Find();
  std::vector<std::int32_t> distances;
  for (const PairFinder::Pair& pair : pairs) {
    if (pair.is_sure) distances.push_back(pair.distance);
  }
  std::ranges::sort(distances);
  for (const PairFinder::Pair& pair : pairs) {
    constexpr std::int32_t rounding = 12;  // twips
    constexpr std::ptrdiff_t least = 2;
    const auto first = std::ranges::lower_bound(distances, pair.distance - rounding);
    const auto end = std::ranges::upper_bound(distances, pair.distance + rounding);
    // A sure pair finds its own distance too and needs one more; an unsure one needs two. With
    // sure distances of 480 and 485, a pair at 490 takes in both, one at 500 neither.
    if (end - first >= least) next_[pair.line] = pair.next;
  }
}

bool qvWideSpacing::GoesOn(const qvTextPiece& line, const qvTextPiece& next) const {
  // The place is found by address, so the line must be an element of the vector given to the
  // constructor, not a copy.
  const std::size_t found = next_[static_cast<std::size_t>(&line - pieces_.data())];
  return found < pieces_.size() && &pieces_[found] == &next;
}

/*
 * Decides at which numbers a column begins where the gap before them doesn't tell by itself. Lines
 * are gathered into rows and split into words, figures drawn in several pieces are joined to one
 * number, and the gap before each word is judged. Only when all rows stand are the numbers asked,
 * since each draws on the rows above and below. The answer goes to the piece where the number
 * begins it, and otherwise becomes an x that Find returns.
 */
#include "report/tables/conversion/number_gaps.h"

#include <algorithm>

#include "core/text/text_scan.h"
#include "core/text/written_number.h"
#include "fonts/glyph_gaps.h"
#include "platform/text.h"

namespace {

constexpr std::ptrdiff_t most_looks = 64;  // whatever a page piles up on one spot

bool HasDigit(std::u16string_view text) {
  return std::ranges::any_of(text, qvIsAsciiDigit);
}

// A whole one. "7," and "(0" stand in sentences and formulas.
bool IsNumber(std::u16string_view figures) {
  // HasDigit comes first, so the text isn't empty when 1 is taken from its size. In "1.250" the
  // last mark is at 1 and not at 4, so it passes.
  return HasDigit(figures) && figures.find_last_of(u".,'\u2019") != figures.size() - 1 &&
         std::ranges::count(figures, u'(') == std::ranges::count(figures, u')');
}

// In twips; below 0 where they are apart.
template <class Word>
float SharedWidth(const Word& a, const Word& b) {
  // From 100 to 200 and from 150 to 300 share 50; from 250 to 300, the second is 50 apart and
  // gives -50.
  return std::min(a.right, b.right) - std::max(a.left, b.left);
}

// What the only candidate gets, say.
bool IsAllPercent(std::u16string_view figures) {
  return figures.starts_with(u"100.0") || figures.starts_with(u"100,0");
}

}  // namespace

qvNumberGaps::qvNumberGaps(qvTextPieces& pieces) {
  std::vector<qvTextPiece*> lines;
  for (qvTextPiece& piece : pieces) {
    if (piece.IsLine()) lines.push_back(&piece);
  }
  std::ranges::stable_sort(lines, {}, &qvTextPiece::baseline);
  for (auto first = lines.begin(); first != lines.end();) {
    // A raised sign is in no row with its number.
    const float lowest = static_cast<float>((*first)->baseline) + 0.25f * (*first)->em;
    // Measured from the row's first piece, so a row can't creep along: with an em of 200 and a
    // baseline of 1000, 1050 is still in it and 1051 begins the next.
    const auto end = std::find_if(first, lines.end(), [&](const qvTextPiece* piece) {
      return static_cast<float>(piece->baseline) > lowest;
    });
    AddRow({first, end});
    first = end;
  }
  for (const Row& row : rows_)
    FindColumns(row);
}

const std::vector<float>* qvNumberGaps::Find(const qvTextPiece& piece) const {
  const auto found = cuts_.find(&piece);
  return found == cuts_.end() ? nullptr : &found->second;
}

void qvNumberGaps::AddRow(std::span<qvTextPiece*> pieces) {
  std::ranges::stable_sort(pieces, {}, [](const qvTextPiece* piece) { return piece->box.left; });
  const std::size_t first = words_.size();
  for (qvTextPiece* const piece : pieces)
    AddWords(*piece, first);
  // Indices and no pointers, as words_ still grows and may move. The end doesn't belong to the
  // row.
  rows_.push_back({first, words_.size()});
  for (std::size_t at = first; at < words_.size(); ++at) {
    // Only now, since AddWords may add figures to a word until the row is complete. JudgeGap needs
    // this for both words, and the one before has it already.
    words_[at].is_number = IsNumber(words_[at].figures);
    if (at > first) words_[at].gap = JudgeGap(words_[at - 1], words_[at]);
  }
}

qvNumberGaps::Gap qvNumberGaps::JudgeGap(const Word& before, const Word& word) {
  const float gap = word.left - before.right, em = word.piece->em;
  const float blank = word.piece->blank_width;
  if (qvIsWideGap(gap, em, blank)) return Gap::Wide;
  if (!before.is_number || !word.is_number) return Gap::Blank;
  if (word.begins_piece && !qvIsBlankGap(gap, em)) return Gap::Narrow;
  // Both are numbers from here on and so have figures, which back() and [0] below rely on.
  const auto is_plain = [](char16_t figure) { return qvIsAsciiDigit(figure) || figure == u'%'; };
  // Nobody typed a blank there, and none is as wide.
  if (!word.follows_blank && gap > std::max(0.4f * em, 1.05f * blank) &&
      is_plain(before.figures.back()) && is_plain(word.figures.back()) && word.figures[0] != u'(')
    return Gap::BetweenNumbers;
  // Outside of words, BeginsColumn takes BetweenNumbers as settled; about the other two it asks
  // the rows around.
  const qvNumberPair pair = qvCompareNumbers(before.figures, word.figures);
  return pair == qvNumberPair::Two        ? Gap::BetweenNumbers
         : pair == qvNumberPair::MayBeOne ? Gap::InNumber
                                          : Gap::BetweenWholeNumbers;
}

// Texts without a number are one word each.
void qvNumberGaps::AddWords(qvTextPiece& piece, std::size_t row_start) {
  const std::u16string text = piece.text->GetText()->ToWide();
  if (text.empty()) return;
  const auto has_blank_before = [&](const qvTextPiece& last) {
    // Only pieces with a text leave words behind, so there is a last character.
    const qvString& its = *last.text->GetText();
    return qvIsBlankChar(text.front()) || qvIsBlankChar(its.GetAt(its.GetLength() - 1)) ||
           qvFindBlankBetween(last, piece).has_value();
  };
  const auto add = [&](float left, float right, std::u16string_view its, bool begins_piece) {
    const bool is_leader = its.find(u"..") != its.npos;  // or drawn with the number behind it
    // A word without figures stays in the list all the same: IsAmongWords needs it to tell a
    // sentence from cells.
    const bool is_of_number = !is_leader && qvIsPieceOfNumber(its);
    Word word{left, right, &piece, begins_piece, std::u16string(is_of_number ? its : u"")};
    // Otherwise the first word could join the last one of the row before.
    const bool is_first = words_.size() == row_start;
    // Later words of a piece were split off at a blank, so they follow one.
    word.follows_blank = !is_first && (!begins_piece || has_blank_before(*words_.back().piece));
    if (is_first || !AreOneNumber(words_.back(), word)) return words_.push_back(std::move(word));
    // The joined word keeps the left edge and the piece of its first part, so a column is marked
    // where the number starts.
    Word& last = words_.back();
    last.right = right;
    last.figures += word.figures;
  };
  const bool has_several =
      piece.kind == qvTextPiece::Kind::Glyphs && HasDigit(text) && text.find(u' ') != text.npos;
  // Where nothing is to be split, the empty list fails the test below, and the whole box becomes
  // one word. The same happens if offsets and characters don't match.
  const std::vector<float> offsets =
      has_several ? piece.glyphs->GetTextOffsets() : std::vector<float>();
  if (offsets.size() != text.size() + 1) {
    return add(static_cast<float>(piece.box.left), static_cast<float>(piece.box.right), text, true);
  }
  const float origin = piece.glyphs->GetOrigin().x;
  bool begins_piece = true;
  for (std::size_t first = text.find_first_not_of(u' '); first < text.size();) {
    const std::size_t end = std::min(text.find(u' ', first), text.size());
    add(origin + offsets[first], origin + offsets[end],
        std::u16string_view(text).substr(first, end - first), begins_piece);
    begins_piece = false;
    first = text.find_first_not_of(u' ', end);
  }
}

// It may be drawn figure by figure; and "$" and "%" may have a blank of their own.
bool qvNumberGaps::AreOneNumber(const Word& before, const Word& next) {
  constexpr float widest = 0.08f;  // em
  if (before.figures.empty() || next.figures.empty()) return false;
  const float gap = next.left - before.right, em = next.piece->em;
  const bool has_sign = (before.figures.size() == 1 && qvIsCurrencySign(before.figures[0])) ||
                        (HasDigit(before.figures) && next.figures == u"%");
  // A sign may stand off by anything less than a wide gap. Figures must follow without a blank, at
  // less than 16 for an em of 200.
  return has_sign ? !qvIsWideGap(gap, em, next.piece->blank_width)
                  : !next.follows_blank && gap < widest * em;
}

void qvNumberGaps::FindColumns(const Row& row) {
  // Taken from the address, so row must be an element of rows_ and no copy.
  const auto number = static_cast<std::size_t>(&row - rows_.data());
  // From right to left, as BeginsColumn may ask about the word behind: in "Fees 120 350", 120 can
  // part from its word only once 350 begins a column. The row's first word has none before it and
  // is left out.
  for (std::size_t at = row.end; at-- > row.first + 1;) {
    Word& word = words_[at];
    word.begins_column = BeginsColumn(number, at);
    if (!word.begins_column) continue;
    if (word.begins_piece) {
      word.piece->begins_column = true;
    } else {
      std::vector<float>& cuts = cuts_[word.piece];
      // Put in front, since the words come from the right; so the cuts ascend. Between an end at
      // 300 and a start at 340, the cut is at 320.
      cuts.insert(cuts.begin(), (words_[at - 1].right + word.left) / 2);
    }
  }
}

bool qvNumberGaps::BeginsColumn(std::size_t row, std::size_t word) const {
  constexpr std::size_t most_rows = 60;
  constexpr int enough = 3;
  const Word &before = words_[word - 1], &own = words_[word];
  if (own.gap == Gap::Wide || !own.is_number || IsSignOfLarger(row, own)) return false;
  // Words keep their number, unless that turned out to be the first one of several cells.
  if (own.gap == Gap::Blank &&
      (!before.figures.empty() || word + 1 == rows_[row].end || !words_[word + 1].begins_column))
    return false;
  const bool is_among_words = IsAmongWords(rows_[row], word);
  // Among words, even two certain numbers may belong to a sentence, so there the rows around
  // decide.
  if (own.gap == Gap::BetweenNumbers && !is_among_words) return true;

  const bool has_decimals =
      (before.figures + own.figures).find_first_of(u".,%") != own.figures.npos;
  const bool is_clear = own.gap == Gap::Blank || (has_decimals && own.figures[0] != u'(');
  // False only for a full percentage behind an InNumber gap outside of words. Such a pair counts
  // as two unless some row speaks against it.
  bool may_be_one = is_among_words || own.gap != Gap::InNumber || !IsAllPercent(own.figures);
  int found = 0;
  // Adding SIZE_MAX wraps round to one less, so the rows above come first. From row 0 that gives
  // an index beyond the size, which ends the loop.
  for (const std::size_t direction : {SIZE_MAX, std::size_t{1}}) {
    std::size_t at = row + direction;
    for (std::size_t looks = 0; looks < most_rows && at < rows_.size(); ++looks, at += direction) {
      const Verdict verdict = AskRow(rows_[at], before, own);
      may_be_one |= verdict == Verdict::OneNumber || verdict == Verdict::NoSuchCells;
      // Ends the search in this direction only; what was found so far still counts.
      if (verdict == Verdict::OneNumber) break;
      // A clear case gets 3 from a single row, though among words only from a wide gap. Otherwise
      // a row adds 1, and both directions count together, so two above and one below suffice.
      if (verdict == Verdict::WideGap || verdict == Verdict::Apart)
        found += is_clear && (verdict == Verdict::WideGap || !is_among_words) ? enough : 1;
      if (found >= enough) return true;
    }
  }
  return !may_be_one;
}

// Reads only what AddRow has settled, never begins_column, so it doesn't matter in which order the
// rows are worked through.
qvNumberGaps::Verdict qvNumberGaps::AskRow(const Row& row, const Word& before,
                                           const Word& own) const {
  const std::size_t number = FindInLine(row, own);
  if (number == row.end || !words_[number].is_number) return Verdict::Nothing;
  const Word& its = words_[number];
  // Of a word before that is 100 wide, it covers more than 50 as well: one number stands here in
  // the place of two.
  if (2 * SharedWidth(its, before) > before.right - before.left) return Verdict::OneNumber;
  // If the word before is a number, a number must stand in line with it here. If not, whatever
  // precedes the number found will do.
  const bool has_both =
      number > row.first && (!before.is_number || (words_[number - 1].is_number &&
                                                   SharedWidth(words_[number - 1], before) > 0));
  const bool begins_numbers =
      !before.is_number && number + 1 < row.end && words_[number + 1].gap == Gap::BetweenNumbers;
  if (has_both && its.gap == Gap::Wide) return Verdict::WideGap;
  if (has_both && (its.gap == Gap::BetweenNumbers || begins_numbers ||
                   (IsAllPercent(own.figures) && IsAllPercent(its.figures))))
    return Verdict::Apart;
  // It ends in line, within 60 for an em of 200, but shows no cells of the kind sought. That
  // doesn't stop the search; it only counts against the guess about full percentages.
  const bool ends_there = std::fabs(its.right - own.right) < 0.3f * own.piece->em;
  return ends_there ? Verdict::NoSuchCells : Verdict::Nothing;
}

// An index, an exponent or the mark of a note: what is beside it stands on another baseline.
bool qvNumberGaps::IsSignOfLarger(std::size_t row, const Word& word) const {
  constexpr std::size_t most_rows = 3;
  const qvTextPiece& own = *word.piece;
  const auto is_its_text = [&](const Word& other) {
    const qvTextPiece& its = *other.piece;
    // For a sign with an em of 120 at a number of 200: the larger em must exceed 132, the gap stay
    // below 24 and the baselines less than 120 apart.
    return its.em > 1.1f * own.em && std::fabs(other.right - word.left) < 0.2f * own.em &&
           static_cast<float>(std::abs(its.baseline - own.baseline)) < 0.6f * its.em;
  };
  for (std::size_t at = row - std::min(row, most_rows);
       at < std::min(row + most_rows + 1, rows_.size()); ++at) {
    const auto first = words_.begin() + static_cast<std::ptrdiff_t>(rows_[at].first);
    const auto end = words_.begin() + static_cast<std::ptrdiff_t>(rows_[at].end);
    // Asks only the last word that begins further left, which needs the row in order of left
    // edges.
    const auto next =
        std::partition_point(first, end, [&](const Word& other) { return other.left < word.left; });
    if (next != first && is_its_text(*(next - 1))) return true;
  }
  return false;
}

// Numbers follow each other in a sentence, too.
bool qvNumberGaps::IsAmongWords(const Row& row, std::size_t word) const {
  // Walks outwards over numbers until a word, a wide gap, the row's end or the limit stops it. In
  // "from 5 10 items" both ends are words; with wide gaps around 5 and 10, neither is.
  std::size_t first = word - 1, last = word;
  const std::size_t farthest = word - std::min<std::size_t>(word, most_looks);
  while (first > std::max(row.first, farthest) && words_[first].is_number &&
         words_[first].gap != Gap::Wide)
    --first;
  while (last + 1 < std::min<std::size_t>(row.end, word + most_looks) && words_[last].is_number &&
         words_[last + 1].gap != Gap::Wide)
    ++last;
  return !words_[first].is_number || !words_[last].is_number;
}

std::size_t qvNumberGaps::FindInLine(const Row& row, const Word& word) const {
  const auto begin = words_.begin() + static_cast<std::ptrdiff_t>(row.first);
  const auto end = words_.begin() + static_cast<std::ptrdiff_t>(row.end);
  auto best = end;
  float most = 0;
  // Skips what ends before this word begins, which needs right edges in ascending order.
  const auto first =
      std::partition_point(begin, end, [&](const Word& other) { return other.right <= word.left; });
  for (auto at = first; at != end && at->left < word.right && at - first < most_looks; ++at) {
    // Merely touching shares 0 and doesn't count, and of equals the first stays. The test must
    // come before most is raised, or it could never succeed.
    if (SharedWidth(*at, word) > most) best = at;
    most = std::max(most, SharedWidth(*at, word));
  }
  // An index in words_, not within the row. Without a match it is row.end, which AskRow checks
  // before it reads a word.
  return static_cast<std::size_t>(best - words_.begin());
}

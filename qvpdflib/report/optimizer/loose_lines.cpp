/*
 * Finds lines whose blanks were stretched so far that their words look like separate texts, and
 * sets `goes_on` at the pieces that continue them. Nothing is joined here: JoinTest reads the mark
 * later and takes the gap for a blank, so this has to run before qvJoinLines. FindRows parts the
 * glyph pieces into rows, and these into stretches of words with usual gaps. LooseLines then tries
 * runs of neighbouring stretches. Their gaps must be even, they must fill a column known from
 * other lines, and the first word of the next line must have been too long for the spare room.
 */
#include "report/optimizer/loose_lines.h"

#include <algorithm>
#include <ranges>

#include "core/text/text_scan.h"
#include "fonts/glyph_gaps.h"
#include "platform/text.h"
#include "report/text/object/text_glyphs.h"

namespace {

constexpr float widest_gap = 5;  // em; beyond it stands something else

struct WordGap {
  float left;
  float right;
  // Both words are from one text, whose gaps tell more than those between two texts; see AreEven.
  bool is_in_text;
  bool ends_a_clause;  // many makers leave more room there

  float Width() const { return right - left; }
};

// Words with usual blanks between them.
struct Stretch {
  // There is at least one, which First and Right rely on.
  std::vector<qvTextPiece*> pieces;
  std::vector<WordGap> gaps;
  // FindNextWord gets the width of the word from this.
  float first_word_end;

  qvTextPiece& First() const { return *pieces.front(); }
  float Left() const { return static_cast<float>(First().box.left); }
  float Right() const { return static_cast<float>(pieces.back()->box.right); }
};

struct TextRow {
  std::int32_t baseline;
  std::vector<Stretch> stretches;  // from left to right
};

// Shows where a column begins and ends, as evidence for other lines in it.
struct FullLine {
  std::int32_t baseline;
  float left;
  float right;
  float em;
};

bool EndsClause(char16_t character) {
  return std::u16string_view(u".,:;!?)").find(character) != std::u16string_view::npos;
}

void AddGapsWithin(const qvTextPiece& piece, Stretch& stretch) {
  const std::u16string text = piece.glyphs->GetText().ToWide();
  const std::vector<float> offsets = piece.glyphs->GetTextOffsets();
  // There must be an offset for each character and one for the end. Otherwise the gaps can't be
  // placed, and none are added.
  if (offsets.size() != text.size() + 1) return;
  const float origin = piece.glyphs->GetOrigin().x;
  // The search starts at a character that isn't a blank, so text[at - 1] exists at every gap.
  // Several blanks are one gap: in "ab  c" it reaches from offset 2 to offset 4, and the search
  // goes on at 4. Blanks at the end are no gap.
  for (std::size_t at = text.find_first_not_of(u' '); at < text.size(); ++at) {
    if (text[at] != u' ') continue;
    const std::size_t next = text.find_first_not_of(u' ', at);
    if (next == text.npos) return;
    stretch.gaps.push_back(
        {origin + offsets[at], origin + offsets[next], true, EndsClause(text[at - 1])});
    at = next - 1;
  }
}

Stretch BeginStretch(qvTextPiece& piece) {
  Stretch stretch{{&piece}, {}, static_cast<float>(piece.box.right)};
  AddGapsWithin(piece, stretch);
  // Without a gap, the whole piece counts as the first word.
  if (!stretch.gaps.empty())
    stretch.first_word_end = std::min(stretch.first_word_end, stretch.gaps.front().left);
  return stretch;
}

WordGap WordGapBetween(const qvTextPiece& before, const qvTextPiece& next) {
  const std::u16string text = before.text->GetText()->ToWide();
  // Blanks at the end are skipped, so that a full stop in front of them still ends a clause.
  const std::size_t last = text.find_last_not_of(u' ');
  return {static_cast<float>(before.box.right), static_cast<float>(next.box.left),
          before.place == next.place, last != text.npos && EndsClause(text[last])};
}

std::vector<TextRow> FindRows(qvTextPieces& pieces) {
  std::vector<TextRow> rows;
  for (const std::vector<qvTextPiece*>& row : qvFindRowsOfGlyphs(pieces)) {
    std::vector<Stretch>& stretches = rows.emplace_back(TextRow{row[0]->baseline, {}}).stretches;
    for (qvTextPiece* const piece : row) {
      const qvTextPiece* const before =
          stretches.empty() ? nullptr : stretches.back().pieces.back();
      const WordGap gap = before ? WordGapBetween(*before, *piece) : WordGap{};
      // A wide gap or another cell begins a new stretch. The gap isn't kept here; MarkIn measures
      // it again.
      if (!before || qvIsWideGap(gap.Width(), before->em, before->blank_width) ||
          !qvAreInOneCell(*before, *piece)) {
        stretches.push_back(BeginStretch(*piece));
        continue;
      }
      Stretch& line = stretches.back();
      // Anything narrower parts no words and isn't recorded.
      if (qvIsBlankGap(gap.Width(), before->em)) line.gaps.push_back(gap);
      const Stretch next = BeginStretch(*piece);
      // Without a gap so far, the first word runs on into this piece and ends where the first word
      // of the piece does. So the gap between the two has to be added before this test, and those
      // within the piece after it.
      if (line.gaps.empty())
        line.first_word_end = next.first_word_end;
      else
        line.first_word_end = std::min(line.first_word_end, line.gaps.front().left);
      line.gaps.insert(line.gaps.end(), next.gaps.begin(), next.gaps.end());
      line.pieces.push_back(piece);
    }
  }
  return rows;
}

// Those of one text are as wide as each other, but for the ends of clauses. Those between two texts
// needn't be where their fonts differ.
bool AreEven(std::span<const WordGap> gaps, float em) {
  const bool tells = std::ranges::any_of(gaps, [](const WordGap& gap) { return gap.is_in_text; });
  // `least` and `most` are for the gaps that can be compared, `widest` is for all of them.
  float least = widest_gap * em, most = 0, widest = 0;
  for (const WordGap& gap : gaps) {
    widest = std::max(widest, gap.Width());
    if (gap.ends_a_clause || (tells && !gap.is_in_text)) continue;
    least = std::min(least, gap.Width());
    most = std::max(most, gap.Width());
  }
  // With nothing to compare, a single gap that isn't too wide will do.
  if (most == 0) return gaps.size() == 1 && widest <= widest_gap * em;
  // With an em of 10, gaps of 20 and 22 are even, since they differ by 2 and 3.3 is allowed. Those
  // of 20 and 24 aren't, as 4 is more than 3.6. A gap behind a clause may be three times as wide
  // as the widest of the others.
  return most <= widest_gap * em && most - least <= std::max(0.15f * most, 0.12f * em) &&
         widest <= 3 * most;
}

// Not only the dots that lead to a number.
bool HasWord(const Stretch& stretch) {
  return std::ranges::any_of(stretch.pieces, [](const qvTextPiece* piece) {
    return std::ranges::any_of(piece->text->GetText()->ToWide(), [](char16_t sign) {
      // A sign with an upper and a lower case is a letter; scripts without cases don't count.
      return ToUpper(sign) != ToLower(sign) || qvIsAsciiDigit(sign);
    });
  });
}

bool HasLetter(const qvTextPiece& piece) {
  return std::ranges::any_of(piece.text->GetText()->ToWide(),
                             [](char16_t sign) { return ToUpper(sign) != ToLower(sign); });
}

// Of a form.
bool IsLabel(const qvTextPiece& piece) {
  const std::u16string text = piece.text->GetText()->ToWide();
  const std::size_t last = text.find_last_not_of(u' ');
  return last != text.npos && text[last] == u':';
}

// Its rows hold pointers into the pieces, which have to stay where they are as long as it is in
// use.
class LooseLines {
 public:
  explicit LooseLines(qvTextPieces& pieces) : rows_(FindRows(pieces)) {}

  void Mark() {
    // Stretches with two or more gaps of usual width count as full lines without a test. They are
    // the first evidence that FindColumn has.
    for (const TextRow& row : rows_) {
      for (const Stretch& stretch : row.stretches) {
        constexpr std::size_t least_gaps = 2;
        if (stretch.gaps.size() >= least_gaps)
          full_lines_.push_back(
              {row.baseline, stretch.Left(), stretch.Right(), stretch.First().em});
      }
    }
    // Those with several gaps are sure enough to tell the column of others.
    for (const std::size_t least_gaps : {std::size_t{2}, std::size_t{1}}) {
      const std::size_t known = full_lines_.size();
      for (std::size_t row = 0; row < rows_.size(); ++row)
        MarkIn(row, least_gaps);
      // FindColumn searches by baseline, so what one pass has found is sorted in before the next.
      if (full_lines_.size() > known)
        std::ranges::stable_sort(full_lines_, {}, &FullLine::baseline);
    }
  }

 private:
  // Tries a run from each stretch on, adding one stretch at a time, and takes the first run that
  // is a line.
  void MarkIn(std::size_t row, std::size_t least_gaps) {
    const std::vector<Stretch>& all = rows_[row].stretches;
    constexpr std::size_t most = 60;  // of running text
    if (all.size() < 2 || all.size() > most) return;
    for (std::size_t first = 0; first + 1 < all.size(); ++first) {
      std::vector<WordGap> gaps = all[first].gaps;
      for (std::size_t last = first + 1; last < all.size(); ++last) {
        const qvTextPiece &before = *all[last - 1].pieces.back(), &next = all[last].First();
        const WordGap gap = WordGapBetween(before, next);
        // A stretch that fails here would be part of every longer run from the same start, so
        // these needn't be tried.
        if (next.has_blanks_before || !HasWord(all[last]) || !qvAreInOneCell(before, next) ||
            gap.Width() > widest_gap * before.em || !qvAreAsLarge(before, next))
          break;
        gaps.push_back(gap);
        gaps.insert(gaps.end(), all[last].gaps.begin(), all[last].gaps.end());
        // A run that is no line yet may become one with the next stretch, when it reaches the
        // right side of the column.
        if (gaps.size() < least_gaps || !IsLine(row, {&all[first], last - first + 1}, gaps))
          continue;
        // The first stretch begins the line, so it gets no mark.
        for (std::size_t at = first + 1; at <= last; ++at)
          all[at].First().goes_on = true;
        full_lines_.push_back(
            {rows_[row].baseline, all[first].Left(), all[last].Right(), before.em});
        // Together with the step of the outer loop, the next run begins behind this line.
        first = last;
        break;
      }
    }
  }

  bool IsLine(std::size_t row, std::span<const Stretch> line, std::span<const WordGap> gaps) const {
    const qvTextPiece& head = line.front().First();
    const bool is_pair = gaps.size() == 1;
    // A single gap proves little, so words with letters have to stand on both sides of it, and a
    // label with its value is ruled out.
    if (!AreEven(gaps, head.em) || !HasLetter(head) ||
        (is_pair && (!HasLetter(line.back().First()) || IsLabel(head))) ||
        StandsInColumns(row, line))
      return false;
    const std::optional<float> column =
        FindColumn(row, line.front().Left(), line.back().Right(), head.em);
    // If something else stands between the left side of the column and the head, the head doesn't
    // begin the line.
    const auto stands_in_column = [&](const Stretch& before) {
      return before.Left() > *column - head.em / 2 && before.Left() < head.box.left;
    };
    if (!column || std::ranges::any_of(rows_[row].stretches, stands_in_column)) return false;
    const std::optional<float> word = FindNextWord(row, *column, head.em);
    // Without a line below, several even gaps are enough, but a single one isn't.
    if (!word) return !is_pair;
    float spare = 0;
    for (const WordGap& gap : gaps)
      spare += gap.Width() - head.blank_width;
    // The word would have been set on this line if there had been room. With an em of 10, a blank
    // of 3 and gaps of 13 and 15, 22 are to spare. A next word of 20 passes, as 22 is less than
    // 24; one of 15 would have fitted, so the gaps are no stretched blanks.
    return spare < *word + head.blank_width + 0.1f * head.em;
  }

  // The left side of one that the line fills; its first line may begin further right.
  std::optional<float> FindColumn(std::size_t row, float left, float right, float em) const {
    constexpr float farthest = 20, indent = 4;  // em
    const std::int32_t baseline = rows_[row].baseline;
    const auto reach = static_cast<std::int32_t>(std::min(farthest * em, 1e6f));
    auto line = std::ranges::lower_bound(full_lines_, baseline - reach, {}, &FullLine::baseline);
    std::optional<float> column;
    for (; line != full_lines_.end() && line->baseline <= baseline + reach; ++line) {
      // Lines of about the same size that end at the same right side count, if they begin less
      // than 4 em further left. The smallest left side wins: with an em of 10 and a run from 130,
      // lines from 128 and 100 give 100.
      const bool is_alike = line->baseline != baseline && std::fabs(line->em - em) < 0.1f * em &&
                            std::fabs(line->right - right) < 0.2f * em &&
                            line->left < left + 0.2f * em && line->left > left - indent * em;
      if (is_alike) column = std::min(column.value_or(left), line->left);
    }
    return column;
  }

  // The width of the one with which the next line of the column begins.
  std::optional<float> FindNextWord(std::size_t row, float column, float em) const {
    constexpr float widest_distance = 3.2f;  // em
    const auto last = static_cast<float>(rows_[row].baseline) + widest_distance * em;
    for (std::size_t next = row + 1;
         next < rows_.size() && static_cast<float>(rows_[next].baseline) <= last; ++next) {
      // Rows as close as this are taken for the same line, not for the next.
      if (static_cast<float>(rows_[next].baseline - rows_[row].baseline) < 0.8f * em) continue;
      for (const Stretch& stretch : rows_[next].stretches) {
        if (std::fabs(stretch.Left() - column) < em / 2)
          return stretch.first_word_end - stretch.Left();
      }
    }
    return std::nullopt;
  }

  // Words behind wide gaps stand below each other in several lines.
  bool StandsInColumns(std::size_t row, std::span<const Stretch> line) const {
    constexpr std::size_t near_rows = 4;
    constexpr float rounding = 6;
    // Near the top there are fewer rows above, and the index mustn't fall below 0: row 2 starts at
    // 0, row 10 at 6.
    const std::size_t first = row - std::min(row, near_rows);
    const std::size_t end = std::min(row + near_rows + 1, rows_.size());
    return std::ranges::any_of(line.subspan(1), [&](const Stretch& stretch) {
      std::size_t count = 0;
      for (std::size_t other = first; other < end; ++other) {
        if (other == row) continue;
        // The first stretch of a row has no wide gap before it and is left out. A row counts once,
        // however many of its stretches fit, and two such rows besides this one make a column.
        count += std::ranges::any_of(
            rows_[other].stretches | std::views::drop(1),
            [&](const Stretch& one) { return std::fabs(one.Left() - stretch.Left()) <= rounding; });
      }
      return count >= 2;
    });
  }

  std::vector<TextRow> rows_;
  std::vector<FullLine> full_lines_;  // from the top
};

}  // namespace

void qvMarkLooseLines(qvTextPieces& pieces) {
  LooseLines(pieces).Mark();
}

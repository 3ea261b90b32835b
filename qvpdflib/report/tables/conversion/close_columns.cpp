/*
 * Marks the pieces of text that begin a new column although only a small gap parts them from the
 * text before. Pieces are grouped into lines by baseline, and one is marked when enough lines
 * above and below have a text that starts, or for numbers ends, at the same place. The lines hold
 * pointers into the caller's pieces, so these must stay in place meanwhile. Marks are added but
 * not removed, and count as evidence for nearby lines.
 */
#include "report/tables/conversion/close_columns.h"

#include <algorithm>

#include "fonts/glyph_gaps.h"
#include "platform/text.h"

namespace {

using Line = std::vector<qvTextPiece*>;  // from left to right

std::vector<Line> FindLines(qvTextPieces& pieces) {
  std::vector<qvTextPiece*> all;
  for (qvTextPiece& piece : pieces) {
    if (piece.kind == qvTextPiece::Kind::Glyphs) all.push_back(&piece);
  }
  std::ranges::sort(all, {}, [](const qvTextPiece* piece) {
    return std::tuple(piece->baseline, piece->box.left, piece->place);
  });
  std::vector<Line> lines;
  for (qvTextPiece* const piece : all) {
    constexpr std::int32_t rounding = 2;
    // Measured from the line's first piece, so that small steps can't add up: baselines 100, 102
    // and 103 give two lines, as 103 is 3 away from 100.
    if (lines.empty() || piece->baseline - lines.back().front()->baseline > rounding)
      lines.emplace_back();
    lines.back().push_back(piece);
  }
  // Baselines in a line may differ by up to 2, so the first sort can put a piece before one on its
  // left.
  for (Line& line : lines)
    std::ranges::stable_sort(line, {}, [](const qvTextPiece* piece) { return piece->box.left; });
  return lines;
}

bool IsSign(const qvTextPiece& piece) {
  const qvString& text = *piece.text->GetText();
  return text.GetLength() == 1 && !qvIsAsciiDigit(text.GetAt(0));
}

// The first may be a lone sign, which MarkIn then rejects; the second may not.
bool AreNumbers(const qvTextPiece& piece, const qvTextPiece& next) {
  return !IsSign(next) && qvIsPlainNumber(piece.text->GetText()->ToWide()) &&
         qvIsPlainNumber(next.text->GetText()->ToWide());
}

// Like "III." or a sign: it belongs to the words behind it.
bool IsMarker(const qvTextPiece& piece) {
  constexpr int longest = 5;
  const qvString& text = *piece.text->GetText();
  const char16_t last = text.GetAt(text.GetLength() - 1);
  return IsSign(piece) || (text.GetLength() <= longest && (last == u'.' || last == u')'));
}

// What follows is another number.
bool HasDecimals(const qvTextPiece& number) {
  const std::u16string text = number.text->GetText()->ToWide();
  return qvIsAsciiDigit(text.back()) && text.find_first_of(u".,") != text.npos;
}

// Like the "234" of "1 234.50", whose digits a maker may show by themselves.
bool MayBeGroupOf(const qvTextPiece& number, const qvTextPiece& next) {
  constexpr std::size_t group_length = 3;
  const std::u16string first = number.text->GetText()->ToWide();
  const std::u16string second = next.text->GetText()->ToWide();
  // Only leading digits count: "234.50" has 3 and fits behind "1", while "2345" has 4 and doesn't.
  const auto digits = std::ranges::find_if_not(second, qvIsAsciiDigit) - second.begin();
  return digits == group_length && first.size() <= group_length &&
         std::ranges::all_of(first, qvIsAsciiDigit);
}

float GapBetween(const qvTextPiece& before, const qvTextPiece& piece) {
  return static_cast<float>(piece.box.left - before.box.right);
}

constexpr std::int32_t near = 6;
bool AreNear(std::int32_t a, std::int32_t b) {
  return std::abs(a - b) <= near;
}

class CloseColumns {
 public:
  explicit CloseColumns(qvTextPieces& pieces) : lines_(FindLines(pieces)) {}

  // Lines that have a column already count as such for those beside them.
  void Mark() {
    for (std::size_t line = 0; line < lines_.size(); ++line)
      MarkIn(line);
    // The way down can't use marks it sets further below; the way back up can.
    for (std::size_t line = lines_.size(); line-- > 0;)
      MarkIn(line);
  }

 private:
  void MarkIn(std::size_t line) {
    for (std::size_t at = 1; at < lines_[line].size(); ++at) {
      qvTextPiece& piece = *lines_[line][at];
      const qvTextPiece& before = *lines_[line][at - 1];
      const float gap = GapBetween(before, piece);
      if (piece.begins_column || !qvIsBlankGap(gap, piece.em) ||
          qvIsWideGap(gap, piece.em, piece.blank_width)) {
        continue;
      }
      const Start start{piece, before, AreNumbers(before, piece)};
      // Between numbers only a sign is ruled out, or the "12." before "30" would pass for a list
      // marker.
      if (start.are_numbers ? IsSign(before) : IsMarker(before)) continue;
      // Wider than the blanks of a line that isn't stretched.
      const bool has_gap = gap > 0.4f * piece.em;
      const bool is_currency = IsSign(piece) && qvIsPlainNumber(piece.text->GetText()->ToWide());
      // A lone sign used in numbers, such as "%", gets no mark here; a lone letter or a group of
      // three digits needs a gap above 0.4 em.
      if (is_currency || (!has_gap && (IsSign(piece) || MayBeGroupOf(before, piece)))) continue;
      constexpr int needed = 3;
      InLine found = CountInLine(line, start, -1);
      found += CountInLine(line, start, 1);
      // The piece's own line isn't counted, so 3 others must agree. After a narrow gap, this is
      // enough only between numbers like "12.50" and "7"; otherwise 2 must also stand there by
      // themselves.
      piece.begins_column =
          found.all >= needed && (has_gap || (start.are_numbers && HasDecimals(before)) ||
                                  found.by_themselves >= needed - 1);
    }
  }

  // Where a column may begin.
  struct Start {
    const qvTextPiece& piece;
    const qvTextPiece& before;
    bool are_numbers;
  };

  // Lines that have such a text there, and those of them in which it doesn't stand there just
  // because the words before it are as wide.
  struct InLine {
    int all = 0;
    int by_themselves = 0;
    void operator+=(const InLine& other) {
      all += other.all;
      by_themselves += other.by_themselves;
    }
  };

  // One after the other.
  InLine CountInLine(std::size_t line, const Start& start, int direction) const {
    constexpr int most_looks = 8;
    InLine found;
    for (int looks = 0; looks < most_looks; ++looks) {
      line += static_cast<std::size_t>(direction);
      if (line >= lines_.size() || !Compare(lines_[line], start, found)) break;
    }
    return found;
  }

  // Whether nothing else stands there.
  static bool Compare(const Line& line, const Start& start, InLine& found) {
    const qvRect& box = start.piece.box;
    const auto first = std::ranges::lower_bound(
        line, box.left - near, {}, [](const qvTextPiece* other) { return other->box.right; });
    // An empty place doesn't end the search, but uses up one of the 8 looks.
    if (first == line.end() || (*first)->box.left > box.right) return true;
    const qvTextPiece* before = first == line.begin() ? nullptr : *std::prev(first);
    for (auto at = first; at != line.end() && (*at)->box.left <= box.right; ++at) {
      const qvTextPiece& other = **at;
      // With the box at 100 to 160, a number at 118 to 158 is 18 off on the left but only 2 on the
      // right, so it counts.
      const bool is_in_line = AreNear(other.box.left, box.left) ||
                              (AreNear(other.box.right, box.right) &&
                               (start.are_numbers || (before && AreNumbers(*before, other))));
      if (is_in_line && (!before || qvIsBlankGap(GapBetween(*before, other), other.em))) {
        ++found.all;
        // Widths of 120 and 123 before the two texts could explain the match by themselves; 120
        // and 140 can't.
        found.by_themselves += !before || other.begins_column ||
                               !AreNear(before->box.Width(), start.before.box.Width());
        return true;
      }
      before = &other;
    }
    return false;
  }

  std::vector<Line> lines_;
};

}  // namespace

bool qvIsPlainNumber(std::u16string_view text) {
  constexpr std::u16string_view signs =
      u" ,.'-()%$\u00A0\u00A3\u00A5\u2013\u2019\u202F\u20AC\u2212";
  // Text without digits passes too, such as "-", and so does empty text.
  return std::ranges::all_of(text, [=](char16_t character) {
    return qvIsAsciiDigit(character) || signs.find(character) != signs.npos;
  });
}

void qvMarkCloseColumns(qvTextPieces& pieces) {
  CloseColumns(pieces).Mark();
}

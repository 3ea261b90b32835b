#include "report/optimizer/close_columns.h"

#include <algorithm>

#include "core/text/written_number.h"
#include "fonts/glyph_gaps.h"
#include "fonts/rich_text/rich_text.h"
#include "platform/text.h"

namespace {

using Line = std::vector<qvTextPiece*>;

// A currency may be drawn with its blank. Single letters with theirs are words.
bool IsSign(const qvTextPiece& piece) {
  const qvString& text = *piece.text->GetText();
  if (text.GetLength() == 1) return !qvIsAsciiDigit(text.GetAt(0));
  const FString trimmed = qvGetTrimmedText(piece);
  return trimmed.GetLength() == 1 && qvIsCurrencySign(trimmed.GetAt(0));
}

bool AreNumbers(const qvTextPiece& piece, const qvTextPiece& next) {
  return !IsSign(next) && qvIsPieceOfNumber(piece.text->GetText()->ToWide()) &&
         qvIsPieceOfNumber(next.text->GetText()->ToWide());
}

// Like "III." or a sign: it belongs to the words behind it.
bool IsMarker(const qvTextPiece& piece) {
  constexpr int longest = 5;
  const qvString& text = *piece.text->GetText();
  const char16_t last = text.GetAt(text.GetLength() - 1);
  return IsSign(piece) || (text.GetLength() <= longest && (last == u'.' || last == u')'));
}

float GapBetween(const qvTextPiece& before, const qvTextPiece& piece) {
  return static_cast<float>(piece.box.left - before.box.right);
}

// A maker may show each figure of a number by itself.
std::u16string ReadFigures(const Line& line, std::size_t first, int direction) {
  std::u16string figures = line[first]->text->GetText()->ToWide();
  for (std::size_t at = first;;) {
    const std::size_t next = at + static_cast<std::size_t>(direction);
    constexpr std::size_t longest = 30;
    if (next >= line.size() || figures.size() > longest) return figures;
    const auto [left, right] = std::minmax(at, next);
    const std::u16string own = line[next]->text->GetText()->ToWide();
    if (qvIsBlankGap(GapBetween(*line[left], *line[right]), line[right]->em) ||
        !qvIsPieceOfNumber(own))
      return figures;
    figures = direction > 0 ? figures + own : own + figures;
    at = next;
  }
}

bool HasLetters(const qvTextPiece& piece) {
  return std::ranges::any_of(piece.text->GetText()->ToWide(),
                             [](char16_t sign) { return ToUpper(sign) != ToLower(sign); });
}

// Its letters stand so far apart that each is a piece.
bool IsSpacedOut(const Line& line) {
  const auto is_letter = [](const qvTextPiece* piece) {
    return piece->text->GetText()->GetLength() == 1 && HasLetters(*piece);
  };
  return line.size() > 3 && 2 * std::ranges::count_if(line, is_letter) > std::ssize(line);
}

// The widest one between the words of a text that was shown in one go.
float FindWidestBlank(const qvTextPiece& piece) {
  const std::u16string text = piece.glyphs->GetText().ToWide();
  const std::size_t first = text.find(u' ');
  if (first == text.npos) return 0;
  const std::vector<float> offsets = piece.glyphs->GetTextOffsets();
  float widest = 0;
  for (std::size_t at = first;
       at < text.size() && offsets.size() == text.size() + 1 && at + 1 < text.size();
       at = text.find(u' ', at + 1)) {
    widest = std::max(widest, offsets[at + 1] - offsets[at]);
  }
  return widest;
}

constexpr std::int32_t near = 6;
bool AreNear(std::int32_t a, std::int32_t b) {
  return std::abs(a - b) <= near;
}

// Before the glyphs that no drawn blank parts from the word before them, in a text that has some.
std::vector<float> FindBareGaps(const qvTextPiece& piece) {
  std::vector<float> gaps;
  if (piece.kind != qvTextPiece::Kind::Glyphs) return gaps;
  const std::span<const qvPointF> places = piece.glyphs->AsShown().places;
  for (std::size_t at = piece.first_glyph + 1; at < piece.first_glyph + piece.glyph_count; ++at) {
    if (piece.glyphs->HasGapBefore(at)) gaps.push_back(places[at].x - 1);
  }
  if (gaps.empty()) return gaps;
  const auto blanks = std::ranges::count(piece.glyphs->GetText().ToWide(), u' ');
  if (blanks <= std::ssize(gaps)) gaps.clear();
  return gaps;
}

// What is in front of that place of the line, and what begins there.
qvNumberPair ComparePair(const Line& line, std::size_t at) {
  const std::u16string before = ReadFigures(line, at - 1, -1), next = ReadFigures(line, at, 1);
  const bool are_numbers =
      std::ranges::any_of(before, qvIsAsciiDigit) && std::ranges::any_of(next, qvIsAsciiDigit);
  return are_numbers ? qvCompareNumbers(before, next) : qvNumberPair::WholeNumbers;
}

class CloseColumns {
 public:
  // On a page with more than tables, words may stand below each other by chance.
  enum class Where : std::uint8_t { Table, Page };
  CloseColumns(qvTextPieces& pieces, Where where)
      : lines_(qvFindRowsOfGlyphs(pieces)), has_prose_(where == Where::Page) {}

  // Lines that have a column already count as such for those beside them.
  void Mark() {
    for (std::size_t line = 0; line < lines_.size(); ++line)
      MarkIn(line);
    for (std::size_t line = lines_.size(); line-- > 0;)
      MarkIn(line);
  }

 private:
  void MarkIn(std::size_t line) {
    if (has_prose_ && IsSpacedOut(lines_[line])) return;
    for (std::size_t at = 1; at < lines_[line].size(); ++at) {
      qvTextPiece& piece = *lines_[line][at];
      const qvTextPiece& before = *lines_[line][at - 1];
      const float gap = GapBetween(before, piece);
      if (piece.begins_column || !qvIsBlankGap(gap, piece.em) ||
          qvIsWideGap(gap, piece.em, piece.blank_width)) {
        continue;
      }
      const Start start{piece, before, AreNumbers(before, piece)};
      if (start.are_numbers ? IsSign(before) : IsMarker(before)) continue;
      // Wider than the blanks of a line that isn't stretched.
      const bool has_gap = gap > 0.4f * piece.em;
      // In one that is, all of them are about as wide.
      if (has_prose_ && has_gap && HasLetters(piece) &&
          gap < 1.2f * FindGapBeside(lines_[line], at)) {
        continue;
      }
      const bool is_currency = IsSign(piece) && qvIsPieceOfNumber(piece.text->GetText()->ToWide());
      const qvNumberPair pair =
          start.are_numbers ? ComparePair(lines_[line], at) : qvNumberPair::WholeNumbers;
      const bool may_be_one = pair == qvNumberPair::MayBeOne &&
                              (!has_gap || qvFindBlankBetween(before, piece).has_value());
      if (is_currency || may_be_one || (!has_gap && IsSign(piece))) continue;
      constexpr int needed = 3;
      InLine found = CountInLine(line, start, -1);
      found += CountInLine(line, start, 1);
      piece.begins_column = found.all >= needed && (has_gap || pair == qvNumberPair::Two ||
                                                    found.by_themselves >= needed - 1);
    }
  }

  // The widest one that the words around that gap have.
  static float FindGapBeside(const Line& line, std::size_t at) {
    float widest = std::max(FindWidestBlank(*line[at - 1]), FindWidestBlank(*line[at]));
    if (at > 1) widest = std::max(widest, GapBetween(*line[at - 2], *line[at - 1]));
    if (at + 1 < line.size()) widest = std::max(widest, GapBetween(*line[at], *line[at + 1]));
    return widest;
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
    if (first == line.end() || (*first)->box.left > box.right) return true;
    const qvTextPiece* before = first == line.begin() ? nullptr : *std::prev(first);
    for (auto at = first; at != line.end() && (*at)->box.left <= box.right; ++at) {
      const qvTextPiece& other = **at;
      const bool is_in_line = AreNear(other.box.left, box.left) ||
                              (AreNear(other.box.right, box.right) &&
                               (start.are_numbers || (before && AreNumbers(*before, other))));
      if (is_in_line && (!before || qvIsBlankGap(GapBetween(*before, other), other.em))) {
        ++found.all;
        found.by_themselves += !before || other.begins_column ||
                               !AreNear(before->box.Width(), start.before.box.Width());
        return true;
      }
      before = &other;
    }
    return false;
  }

  std::vector<Line> lines_;
  bool has_prose_;
};

}  // namespace

void qvMarkCloseColumns(qvTextPieces& pieces) {
  CloseColumns(pieces, CloseColumns::Where::Table).Mark();
}

void qvCutCloseColumns(qvTextPieces& pieces) {
  qvTextPieces words;  // their places are those of the pieces that they come from
  bool has_gaps = false;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const std::vector<float> gaps = FindBareGaps(pieces[i]);
    if (gaps.empty())
      words.emplace_back(pieces[i]).place = i;
    else
      qvCutText(pieces[i].text, i, words, gaps);
    has_gaps |= !gaps.empty();
  }
  CloseColumns(has_gaps ? words : pieces, CloseColumns::Where::Page).Mark();
  if (!has_gaps) return;
  qvTextPieces cut;
  for (auto next = words.begin(); next != words.end();) {
    const auto first = next;
    qvTextPiece& piece = pieces[first->place];
    std::vector<float> columns;
    for (++next; next != words.end() && next->place == first->place; ++next) {
      if (next->begins_column) columns.push_back(static_cast<float>(next->box.left) - 1);
    }
    piece.begins_column = first->begins_column;
    if (columns.empty()) {
      cut.push_back(std::move(piece));
      continue;
    }
    const std::size_t head = cut.size();
    qvCutText(piece.text, piece.place, cut, columns);
    for (std::size_t i = head; i < cut.size(); ++i) {
      cut[i].cell = piece.cell;
      cut[i].begins_column = i > head || piece.begins_column;
    }
    cut[head].original = piece.original;
    cut[head].blank_before = piece.blank_before;
    cut[head].left_border = piece.left_border;
  }
  pieces = std::move(cut);
}

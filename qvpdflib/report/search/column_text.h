// The text of a page as its columns have it. They may be drawn across, a line of each in turn, and
// Hebrew and Arabic lines begin at their right: what goes on below a line then stands elsewhere in
// the text than behind it. And letters far apart are either a word or the cells of a row.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "report/content/targets/glyph_place.h"

// What stands together in a line, without what another column has there.
struct qvColumnLine {
  std::size_t first_unit;  // of the page's text, see search_text.h
  std::size_t end_unit;
  qvGlyphPlace first_glyph;
  qvGlyphPlace last_glyph;
  bool ends_in_column = false;  // nothing of it follows in the same line
};

class qvColumnText {
 public:
  using Range = std::pair<std::size_t, std::size_t>;  // the first unit, and the one behind the last
  // Of a match, in each of its lines, from the left.
  using Ranges = std::vector<Range>;

  // The lines come in the order of the text, which the caller keeps.
  qvColumnText(std::u16string_view text, std::vector<qvColumnLine> lines);

  // What the text itself doesn't have in one piece.
  std::vector<Ranges> Find(std::u16string_view wanted, bool case_sensitive) const;
  // The same where words are read from the right, for a text in the order of typing. The lines are
  // whole ones then.
  std::vector<Ranges> FindInTurnedLines(std::u16string_view typed, bool case_sensitive) const;
  // What the last lines of a page begin and the first ones of the next page end: the units in both.
  std::vector<std::pair<Range, Range>> FindAcross(const qvColumnText& next,
                                                  std::u16string_view wanted,
                                                  bool case_sensitive) const;
  // Do the single letters there head columns, or stand in them, one in each?
  bool IsRowOfCells(std::size_t first_unit, std::size_t end_unit) const;

 private:
  using Neighbours = std::vector<std::optional<std::size_t>>;  // of each line
  // The end of one line with what goes on from there, and where each unit comes from.
  struct Joint {
    std::u16string text;
    std::vector<std::size_t> units;
    std::size_t break_at = 0;
  };

  // Lines with words of both kinds don't tell from which side they are read.
  enum class Way { FromLeft, FromRight };

  void FindLinesBelow();
  void FindAcrossLineEnd(std::size_t line, Way way, std::u16string_view wanted, bool case_sensitive,
                         std::vector<Ranges>& found) const;
  void FindSpreadOut(std::u16string_view wanted, bool case_sensitive,
                     std::vector<Ranges>& found) const;
  bool HasTurnedWords(std::size_t line) const;
  bool MayHoldBreak(std::size_t line, std::u16string_view wanted) const;
  Joint JoinFrom(std::size_t line, std::size_t length, Way way) const;
  Joint ReadLine(std::size_t line, Way way) const;
  Ranges RangesOf(const Joint& joint, std::size_t first, std::size_t end) const;
  bool IsProse(std::size_t line) const;
  std::size_t FindEndOfSpreadLetters(std::size_t line) const;
  std::u16string_view TextOf(std::size_t line) const;

  std::u16string_view text_;
  std::vector<qvColumnLine> lines_;
  Neighbours below_;
  Neighbours above_;
};

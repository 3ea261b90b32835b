// Which lines below each other are prose, and so may become one text that wraps: its sentences go
// on in the next line. The lines of an address or a list and the values of a form may look like it
// in all but their words. They stay texts of their own, as correcting one of them would move the
// words of all others.
#pragma once

#include <span>
#include <vector>

#include "report/optimizer/text_piece.h"

class qvProse {
 public:
  using Lines = std::span<const qvTextPiece* const>;

  // Of a page, in the order of their baselines; they stay where they are.
  explicit qvProse(const qvTextPieces& pieces) : pieces_(pieces) {}

  // To be done with all lines of the page first: what surely is prose shows how wide the columns
  // are. In these, other lines go on only where they are full.
  void LearnColumns(Lines lines);
  bool Is(Lines lines) const;

 private:
  enum class Answer : std::uint8_t { No, OnlyInColumn, Unsure, Yes };
  Answer AskWords(Lines lines) const;
  bool AreRows(Lines lines) const;

  struct Column {
    std::int32_t left;
    std::int32_t right;
    std::size_t lines;
  };
  const Column* FindColumn(const qvRect& block, float em) const;
  const Column* FindColumn(const qvRect& block, float em, float most_indent) const;
  static bool AreQuotation(Lines lines, const Column& column);

  const qvTextPieces& pieces_;
  std::vector<Column> columns_;
};

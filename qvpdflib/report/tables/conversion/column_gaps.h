// A maker may write a whole row of a table as one text, with no more than a blank between its
// cells. That they are cells shows only in the rows around it: each word stands over a column of
// its own.
#pragma once

#include <unordered_map>

#include "report/optimizer/text_piece.h"

class qvColumnGaps {
 public:
  explicit qvColumnGaps(const qvTextPieces& pieces);

  // The x between two words of a piece where a column ends, in ascending order. Null without any.
  const std::vector<float>* Find(const qvTextPiece& piece) const;

 private:
  struct Word {
    float left;
    float right;
  };
  static std::vector<Word> FindWords(const qvTextPiece& piece);
  void Cut(const qvTextPiece& piece);
  // Whether the next text in that direction is no cell, but a line as long as this one.
  bool GoesOn(const qvTextPiece& piece, int direction) const;
  // Whether the next rows in that direction have a text for each of both words.
  bool ArePartedBy(const qvTextPiece& piece, Word word, Word next, int direction) const;

  std::vector<const qvTextPiece*> by_baseline_;
  // Rows that were cut already count as such for those beside them.
  std::unordered_map<const qvTextPiece*, std::vector<float>> gaps_;
};

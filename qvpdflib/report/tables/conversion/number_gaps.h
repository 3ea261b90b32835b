// Where one number ends and the next begins, though there is no more than a blank between them:
// "153 100.00" is one number, or two cells. Where the numbers themselves don't tell, the rows do
// that have others in line with them.
#pragma once

#include <span>
#include <string>
#include <unordered_map>

#include "report/optimizer/text_piece.h"

class qvNumberGaps {
 public:
  // Marks the pieces that begin with the next number.
  explicit qvNumberGaps(qvTextPieces& pieces);

  // The x between two numbers of a piece where a column ends, in ascending order. Null without any.
  const std::vector<float>* Find(const qvTextPiece& piece) const;

 private:
  // What is between a word and the one before it.
  enum class Gap : std::uint8_t {
    Wide,  // also where it is the first one
    Blank,
    Narrow,               // where no blank fits in, but wider than between digits
    InNumber,             // or between two
    BetweenWholeNumbers,  // or in a code
    BetweenNumbers,
  };
  struct Word {
    float left;
    float right;
    qvTextPiece* piece;  // in which it begins
    bool begins_piece;
    std::u16string figures;  // and the signs of numbers; empty for other words
    bool is_number = false;
    bool follows_blank = false;  // that is drawn
    Gap gap = Gap::Wide;
    bool begins_column = false;
  };
  struct Row {
    std::size_t first;
    std::size_t end;
  };
  // What another row says about two words.
  enum class Verdict : std::uint8_t {
    Nothing,
    OneNumber,    // is in line with both
    NoSuchCells,  // only the second is in line
    WideGap,
    Apart,
  };
  void AddRow(std::span<qvTextPiece*> pieces);
  void AddWords(qvTextPiece& piece, std::size_t row_start);
  static Gap JudgeGap(const Word& before, const Word& word);
  static bool AreOneNumber(const Word& before, const Word& next);
  void FindColumns(const Row& row);
  bool BeginsColumn(std::size_t row, std::size_t word) const;
  Verdict AskRow(const Row& row, const Word& before, const Word& own) const;
  bool IsSignOfLarger(std::size_t row, const Word& word) const;
  bool IsAmongWords(const Row& row, std::size_t word) const;
  // That of a row which stands above or below it; the end of the row without any.
  std::size_t FindInLine(const Row& row, const Word& word) const;

  std::vector<Word> words_;  // row by row, from left to right
  std::vector<Row> rows_;
  std::unordered_map<const qvTextPiece*, std::vector<float>> cuts_;
};

// Drafts and theses have their lines so far apart that those of a form or a list could stand there
// as well. Prose tells: its lines fill their column, and sentences go on in the next one, again and
// again at the same distance.
#pragma once

#include <vector>

#include "report/optimizer/text_piece.h"

class qvWideSpacing {
 public:
  // In the order of their baselines.
  explicit qvWideSpacing(const qvTextPieces& pieces);

  // The number of the line with which a line goes on; that of none when nothing is sure.
  std::size_t FindNext(std::size_t line) const { return next_[line]; }
  bool GoesOn(const qvTextPiece& line, const qvTextPiece& next) const;

 private:
  const qvTextPieces& pieces_;
  std::vector<std::size_t> next_;
};

// The numbers, letters and bullets before the items of a list and the lines of a form. Each begins
// a text of its own, also below a line that is full.
#pragma once

#include <vector>

#include "report/optimizer/text_piece.h"

class qvItemLabels {
 public:
  // These are in the order of their baselines, and stay where they are.
  explicit qvItemLabels(const qvTextPieces& pieces);

  // Does this line begin an item, like the one above it? Their labels may stand before them, or be
  // their first words, one following the other.
  bool BeginsItem(const qvTextPiece& line, const qvTextPiece& item_above) const;

 private:
  const qvTextPiece* FindLineBehind(std::size_t label) const;

  const qvTextPieces& pieces_;
  std::vector<bool> has_label_before_;
};

// Texts in marked content that says what they stand for, with /ActualText. Their glyphs take those
// words along when they are joined with others or go into a table.
#pragma once

#include "report/optimizer/text_piece.h"

struct qvMarkedText {
  qvRef<qvText> text;
  std::size_t place = 0;
};

// As qvCutText, for all texts that stand for the words together. The pieces say them.
void qvCutMarkedTexts(std::span<const qvMarkedText> texts, std::u16string words,
                      qvTextPieces& pieces);

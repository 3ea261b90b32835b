// What goes into one cell together: pieces of text that follow each other on a line without a wide
// gap or a rule between them, whatever their fonts, with the marks of footnotes above them.
#pragma once

#include "fonts/bar_fonts.h"
#include "fonts/rich_text/rich_text.h"
#include "report/tables/conversion/table_material.h"

struct qvPhrase {
  std::vector<const qvTextPiece*> pieces;  // from left to right; none for the place of a label
  const qvTextPiece* largest = nullptr;
  qvRect box;            // as high as the largest piece
  std::size_t line = 0;  // of the page, once they are in that order

  bool IsSingleLine() const { return largest->IsLine() && !pieces.empty(); }
};

// Turned texts are in none, nor are those that say nothing. They point into the material.
std::vector<qvPhrase> qvFindPhrases(const qvTableMaterial& material);
// From the top of the page down; then they know their lines.
void qvSortInLines(std::vector<qvPhrase>& phrases);

// Whether a layout of its characters would show them again.
bool qvCanBeWritten(const qvPhrase& phrase, qvBarFonts& bar_fonts);

// What a cell holds of one or more phrases, which are in the order in which they are read.
struct qvCellContent {
  FString text;
  qvTextStyle style;
  qvRef<qvPDFFont> font;
  qvTextFaces faces;    // for the words that another one shows
  qvTextColors colors;  // what the document calls them
  float outline = 0;    // in twips, around letters that are bold by that
  bool is_single_line = true;
  qvRef<qvText> paragraph;  // that is all of it, where it has several lines; or null
  qvPointF start;           // of the first baseline
  float end = 0;            // of its longest line
  // Where the page shows something of it; empty where it shows all.
  qvRectF shown;
  // Where each character of a single line begins on the page, and the last one ends; empty where
  // nobody knows.
  std::vector<float> places;
};
qvCellContent qvJoinPhrases(std::span<const qvPhrase* const> phrases, bool needs_places);

// What lies under text that stays at its place. Some readers paint frames white, or in the colour
// that they are given, so a frame may stand only where all of it has one colour; elsewhere the text
// needs a box without a fill.
#pragma once

#include "dc/drawing/pen.h"
#include "export/docx/model/box.h"

class zwDocxPageLayout;
class zwDocxParagraph;

struct zwDocxTextGround {
  COLORREF color = qvNoColor;  // of all that the frame covers; none is bare paper
  bool is_drawing = false;     // more than one colour, or words of other paragraphs
};

zwDocxTextGround zwDocxFindTextGround(const zwDocxParagraph& paragraph, const DocxBox& frame);

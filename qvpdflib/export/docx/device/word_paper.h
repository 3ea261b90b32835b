// The paper behind a word that was read in a picture, with which the word is taken out of it.
#pragma once

#include <vector>

#include "dc/drawing/pen.h"
#include "platform/geometry.h"

class qvCanvas;

struct zwDocxWordPaper {
  COLORREF color = qvNoColor;  // none where that is no even ground
  bool has_light_ink = false;  // lighter than the paper, like white words on a dark bar
  qvRect word = {};            // with the whole of a letter that reached out of it
  // They hide the word, but no line that runs on beneath, above or through it.
  std::vector<qvRect> covers;
};

// All in pixels. The height is that of the line of text in which the word stands.
zwDocxWordPaper zwDocxReadWordPaper(const qvCanvas& picture, const qvRect& word, int baseline,
                                    int line_height);

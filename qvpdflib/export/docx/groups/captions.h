// The words below a picture that text goes around. They would be in the way of that text, so they
// leave the runs of the page before its paragraphs are built. Their picture then holds them, and
// they stand below it wherever it goes.
#pragma once

#include <vector>

class zwDocxPageLayout;
class zwDocxShapeWriter;
class zwDocxTextWriter;

struct DocxCaption {
  zwDocxShapeWriter* picture = nullptr;
  std::vector<std::vector<zwDocxTextWriter*>> lines;  // each from the left
};

std::vector<DocxCaption> zwDocxTakeCaptions(zwDocxPageLayout& page);

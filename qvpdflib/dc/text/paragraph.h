// What the devices of exporters hear about text that is laid out in a box, before its pieces are
// drawn: StartParagraph, for each line StartLine and EndLine, then EndParagraph.
#pragma once

#include "dc/device.h"
#include "fonts/rich_text/rich_text.h"

struct qvDC::Paragraph {
  qvString font_key;
  qvRect box;        // as it is before it is turned
  float width = 0;   // both edges count
  float height = 0;  // the same
  std::int32_t text_length = 0;
  float line_height = 0;
  std::int32_t line_count = 0;
  float character_spacing = 0;            // twips * 10
  float word_spacing = 0;                 // twips * 10
  std::int32_t horizontal_alignment = 1;  // left, centre, right, justified
  std::int32_t vertical_alignment = 1;    // top, centre, bottom
  bool wraps = true;
  float horizontal_scale = 100;  // percent
  float angle = 0;               // tenths of a degree, counter-clockwise
};

struct qvDC::Line {
  FString text;
  qvPoint origin;  // top left
};

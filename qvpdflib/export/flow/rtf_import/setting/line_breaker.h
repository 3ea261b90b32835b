// Finds where one line of a paragraph ends, and where each of its characters stands.
#pragma once

#include "export/flow/rtf_import/setting/measured_text.h"

namespace rtf_import {

struct LineRoom {
  std::int32_t left = 0;
  std::int32_t right = 0;
  std::int32_t origin = 0;  // of the tab stops
};

struct TextLine {
  Range range;               // without the break, or the blanks, at its end
  std::size_t next = 0;      // where the next one starts
  bool is_wrapped = false;   // it ends because it is full
  std::vector<float> edges;  // the left one of each character, and the right one of the last
  float word_spacing = 0;    // added to the blanks behind the last tab
  LineRoom room;

  // Set by whoever places it.
  std::int32_t top = 0;
  std::int32_t height = 0;
  float ascent = 0;

  float GetEdge(std::size_t index) const { return edges[index - range.start]; }
};

// It takes one character at least.
TextLine BreakLine(const Setting& setting, const ParagraphFormat& format, const MeasuredText& text,
                   std::size_t start, const LineRoom& room);
void AlignLine(TextLine& line, const MeasuredText& text, Alignment alignment);

}  // namespace rtf_import

/*
 * Measures the word that opens a line by adding up its runs, in reading order, until a gap or a
 * blank ends it.
 */
#include "export/docx/text/prose_line.h"

#include "export/docx/text/text_writer.h"

int zwDocxMeasureFirstWord(std::span<zwDocxTextWriter* const> runs, zwDocxReadingWay way) {
  int width = 0, end = 0;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const zwDocxTextWriter& run = *runs[way.is_from_right ? runs.size() - 1 - i : i];
    const int gap = i > 0 ? way.Start(run.bounds) - end : 0;
    // If a blank is 60 wide, a gap of 31 ends the word and one of 30 doesn't.
    if (gap > run.metrics.blank / 2) break;
    width += gap + (way.is_from_right ? run.GetLastWordWidth() : run.GetFirstWordWidth());
    end = way.End(run.bounds);
    if (run.text.find(u' ') != run.text.npos) break;
  }
  return width;
}

// The runs of a paragraph that stand on one line. The paragraph holds its lines by value.
#pragma once

#include <vector>

#include "export/docx/model/element_writer.h"
#include "export/docx/text/prose_line.h"

class zwDocxTextWriter;

class zwDocxTextLine : public zwDocxElementWriter {
 public:
  explicit zwDocxTextLine(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::TextLine, &layout) {}

  std::vector<zwDocxTextWriter*> runs;  // never empty in a paragraph
  int baseline = 0;
  int pitch = 0;  // from the baseline above; 0 for the first line

  void AddRun(zwDocxTextWriter& run);
  bool HasTabs() const;
  bool IsOnSameLine(const zwDocxTextWriter& run) const;
  int GetFirstWordWidth(zwDocxReadingWay way = {}) const {
    return zwDocxMeasureFirstWord(runs, way);
  }
  // Its runs are words with equal gaps between them: justified text in a narrow column, not the
  // cells of a table.
  bool IsStretched() const;
  int GetTextHeight() const { return tallest_; }

 private:
  int tallest_ = 0;
};

// A drawing with words in it, like a diagram or a chart. Its shapes and its words can't flow by
// themselves, but all of them together can: they keep their places among each other, and move with
// the text above them.
#pragma once

#include <vector>

#include "export/docx/model/element_writer.h"

class zwDocxFigure : public zwDocxElementWriter {
 public:
  explicit zwDocxFigure(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::Figure, &layout) {}

  bool Flows() const { return IsFlowTag() && parent; }
  void AddPart(zwDocxElementWriter& part);

  // Paragraphs and groups of shapes. While it is decided what flows, no list of the page has them.
  std::vector<zwDocxElementWriter*> parts;
};

// Once it is known what can't flow by itself. The figures take the place of their parts.
std::vector<zwDocxFigure*> zwDocxTakeFigures(zwDocxPageLayout& page);

// How text goes around a group of shapes. The group, its shapes and the text beside them share one
// of these; the page's layout owns it.
#pragma once

#include <vector>

#include "export/docx/model/element_writer.h"

class zwDocxRunOutput;
class zwDocxShapeWriter;
class zwDocxTextWriter;
class zwDocxWriter;

class zwDocxTextWrapWriter {
 public:
  // Of a group within a line: where it stands among the runs. Of one with text beside it: where
  // that text is.
  enum class Side { None, Left, Right, Between };

  DocxWrapType type = DocxWrapType::None;
  Side side = Side::None;
  std::vector<zwDocxShapeWriter*> shapes;  // that are written within a line
  DocxBox box;                             // of the group that text goes around
  int distance = 0;                        // of that text from it
  int extent = 0;                          // the height that the text leaves for the group

  // Decides it for every group of the page.
  static void AssignTextWrap(zwDocxPageLayout& layout);
  // Each as a run of its own, with blanks for the gaps around them. Either run may be null.
  void WriteInlineShapes(zwDocxWriter& out, zwDocxRunOutput& runs, const zwDocxTextWriter* before,
                         const zwDocxTextWriter* after) const;
};

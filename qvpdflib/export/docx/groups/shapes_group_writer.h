// Shapes that belong together and are placed as one: a figure, the lines of a table, a picture in
// strips. Every shape of a page ends in exactly one group.
#pragma once

#include <memory>
#include <vector>

#include "export/docx/model/element_writer.h"

class zwDocxShapeWriter;
struct DocxTable;

class zwDocxShapesGroupWriter : public zwDocxElementWriter {
 public:
  explicit zwDocxShapesGroupWriter(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::ShapesGroup, &layout) {}

  std::vector<zwDocxShapeWriter*> shapes;  // in the order of drawing, once the page is grouped
  std::shared_ptr<DocxTable> table;        // that is written instead of its rules
  bool behind_text = false;
  std::size_t indexInPage = 0;  // among its groups, while they are built

  void AddShape(zwDocxShapeWriter& shape);
  void SetWrapWriterAll(zwDocxTextWrapWriter* writer);

  // Makes one rule of those that continue each other.
  static void MergeRules(zwDocxPageLayout& layout, bool vertical);
  static void GroupShapes(zwDocxPageLayout& layout);

  // The shapes at the height of a run, from a paragraph to it; none when they are all horizontal
  // rules.
  static std::vector<zwDocxShapeWriter*> FindShapesBetween(const zwDocxElementWriter& run,
                                                           const zwDocxElementWriter& paragraph);
  // Those below the paragraph, down to the run's bottom.
  static std::vector<zwDocxShapeWriter*> FindShapesBelow(const zwDocxElementWriter& run,
                                                         const zwDocxElementWriter& paragraph);
};

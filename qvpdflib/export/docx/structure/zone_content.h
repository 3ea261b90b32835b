// What stands in the header or footer zone of a page, as far as it takes to know it again on
// another. It points into no page.
#pragma once

#include <string>
#include <vector>

#include "export/docx/shapes/shape_writer.h"

class zwDocxStylesWriter;

class DocxZoneContent {
 public:
  // A paragraph or a group of shapes.
  void Add(const zwDocxElementWriter& element);
  bool IsEmpty() const { return texts_.empty() && shapes_.empty(); }
  bool IsSameContent(const DocxZoneContent& other) const;

 private:
  struct Text {
    DocxBox box;
    std::u16string text;
    const zwDocxStylesWriter* style;
    const zwDocxHyperlinkWriter* link;
  };
  struct Shape {
    DocxBox box;
    DocxShapeLook look;
    const zwDocxHyperlinkWriter* link;
  };
  void AddShapes(const zwDocxShapesGroupWriter& group);

  std::vector<Text> texts_;
  std::vector<Shape> shapes_;
};

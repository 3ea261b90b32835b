// What stands in the header or footer zone of a page, as far as it takes to know it again on
// another. It points into no page.
#pragma once

#include <cstddef>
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
  // Those with the same content have the same one. Others, too, where only places differ.
  std::size_t Fingerprint() const;

 private:
  struct Text {
    DocxBox box;
    bool
        moves;  // with the digits of the page's number, but its line keeps to an edge or the middle
    std::u16string text;
    const zwDocxStylesWriter* style;
    const zwDocxHyperlinkWriter* link;

    bool IsAtPlaceOf(const Text& other) const;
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

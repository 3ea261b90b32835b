#include "export/docx/structure/zone_content.h"

#include <algorithm>

#include "export/docx/groups/shapes_group_writer.h"
#include "export/docx/shapes/gradient_brush.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/paragraph.h"

void DocxZoneContent::Add(const zwDocxElementWriter& element) {
  if (const zwDocxShapesGroupWriter* const group = element.AsGroup()) return AddShapes(*group);
  const auto add_run = [this](const zwDocxTextWriter& run) {
    texts_.push_back({run.bounds, run.text, run.runStyle, run.hyperlink});
  };
  if (element.marker && element.marker->run) add_run(*element.marker->run);
  if (element.marker && element.marker->shapes) AddShapes(*element.marker->shapes);
  for (const zwDocxTextWriter* const run : element.AsParagraph()->runs)
    add_run(*run);
}

void DocxZoneContent::AddShapes(const zwDocxShapesGroupWriter& group) {
  for (const zwDocxShapeWriter* const shape : group.shapes)
    shapes_.push_back({shape->bounds, *shape, shape->hyperlink});
}

bool DocxZoneContent::IsSameContent(const DocxZoneContent& other) const {
  constexpr int tolerance = 5;
  const auto is_same_text = [](const Text& a, const Text& b) {
    return a.box.IsSameWithin(b.box, tolerance) && a.style == b.style && a.link == b.link &&
           a.text == b.text;
  };
  const auto is_same_shape = [](const Shape& a, const Shape& b) {
    return a.box.IsSameWithin(b.box, tolerance) && a.link == b.link &&
           a.look.IsSameGeometry(b.look, 0) && a.look.pen == b.look.pen &&
           a.look.hatch == b.look.hatch &&
           (a.look.brush == b.look.brush ||
            (a.look.brush && b.look.brush && *a.look.brush == *b.look.brush));
  };
  return std::ranges::equal(texts_, other.texts_, is_same_text) &&
         std::ranges::equal(shapes_, other.shapes_, is_same_shape);
}

/*
 * Keeps a copy of the texts and shapes of a zone and compares it with that of another page. Add
 * takes one element after another and files its runs and shapes in two lists, with the page's
 * number masked. IsSameContent goes through the lists in order, so both zones must have been
 * filled in the same order. Fingerprint serves as a quick first test: equal values still need
 * IsSameContent.
 */
#include "export/docx/structure/zone_content.h"

#include <algorithm>
#include <functional>

#include "export/docx/groups/shapes_group_writer.h"
#include "export/docx/shapes/gradient_brush.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/paragraph.h"

namespace {

constexpr int kTolerance = 5;

}  // namespace

void DocxZoneContent::Add(const zwDocxElementWriter& element) {
  if (const zwDocxShapesGroupWriter* const group = element.AsGroup()) return AddShapes(*group);
  const auto is_number = [](const zwDocxTextWriter* run) {
    return run->page_field == DocxPageField::Number;
  };
  // An element that is no group must be a paragraph, for the pointer is used without a test.
  const zwDocxParagraph& paragraph = *element.AsParagraph();
  const bool has_number = std::ranges::any_of(paragraph.runs, is_number);
  const auto add_run = [&](const zwDocxTextWriter& run) {
    DocxBox box = run.bounds;
    // A longer number shifts the runs beside it, so the runs of such a paragraph take its left and
    // right edges for their own. Top and bottom stay those of the run.
    if (has_number) {
      box.left = paragraph.bounds.left;
      box.right = paragraph.bounds.right;
    }
    // With "#" for the number, pages 9 and 10 have the same text.
    texts_.push_back(
        {box, has_number, is_number(&run) ? u"#" : run.text, run.runStyle, run.hyperlink});
  };
  if (element.marker && element.marker->run) add_run(*element.marker->run);
  if (element.marker && element.marker->shapes) AddShapes(*element.marker->shapes);
  for (const zwDocxTextWriter* const run : paragraph.runs)
    add_run(*run);
}

void DocxZoneContent::AddShapes(const zwDocxShapesGroupWriter& group) {
  for (const zwDocxShapeWriter* const shape : group.shapes)
    shapes_.push_back({shape->bounds, *shape, shape->hyperlink});
}

// A centred line may grow from 5000-5100 on page 9 to 4950-5150 on page 10. Each side is 50 off,
// more than kTolerance, but the centre is 5050 in both, so the place is the same.
bool DocxZoneContent::Text::IsAtPlaceOf(const Text& other) const {
  if (!moves) return box.IsSameWithin(other.box, kTolerance);
  const auto is_near = [](int a, int b) { return zwDocxIsNear(a, b, kTolerance); };
  return is_near(box.top, other.box.top) && is_near(box.bottom, other.box.bottom) &&
         (is_near(box.left, other.box.left) || is_near(box.right, other.box.right) ||
          is_near(box.CenterX(), other.box.CenterX()));
}

bool DocxZoneContent::IsSameContent(const DocxZoneContent& other) const {
  const auto is_same_text = [](const Text& a, const Text& b) {
    return a.IsAtPlaceOf(b) && a.style == b.style && a.link == b.link && a.text == b.text;
  };
  // Brushes match if both are null, if they are one object or if their values are equal. A brush
  // and a null don't match.
  const auto is_same_shape = [](const Shape& a, const Shape& b) {
    return a.box.IsSameWithin(b.box, kTolerance) && a.link == b.link &&
           a.look.IsSameGeometry(b.look, 0) && a.look.pen == b.look.pen &&
           a.look.hatch == b.look.hatch &&
           (a.look.brush == b.look.brush ||
            (a.look.brush && b.look.brush && *a.look.brush == *b.look.brush));
  };
  return std::ranges::equal(texts_, other.texts_, is_same_text) &&
         std::ranges::equal(shapes_, other.shapes_, is_same_shape);
}

// Boxes stay out of it: they match within a tolerance, and places 1 apart would give different
// values. Styles and links go in as addresses, which is also how IsSameContent compares them.
std::size_t DocxZoneContent::Fingerprint() const {
  std::size_t fingerprint = texts_.size();
  // Multiplying before each addition makes the order count. Overflow is harmless here, since
  // unsigned values wrap around.
  const auto add = [&]<class T>(const T& value) {
    fingerprint = fingerprint * 1099511628211u + std::hash<T>()(value);
  };
  for (const Text& text : texts_) {
    add(text.text);
    add(text.style);
    add(text.link);
  }
  for (const Shape& shape : shapes_) {
    add(shape.link);
    add(shape.look.fill_color);
    add(shape.look.line_color);
    add(shape.look.image.id);
    for (const DocxPathPoint& point : shape.look.points) {
      add(point.x);
      add(point.y);
    }
  }
  return fingerprint;
}

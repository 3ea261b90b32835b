/*
 * Looks for the one colour under a frame. Words of other paragraphs settle it at once; otherwise
 * the shapes that overlap the frame are walked in falling draw order, until a picture, a line or a
 * fill at the middle decides. If nothing does, the frame counts as bare paper.
 */
#include "export/docx/text/text_ground.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

constexpr zwDocxTextGround kDrawing{.is_drawing = true};

// The frames of lines that are set tight reach into each other, but not into their small letters.
bool HidesText(const zwDocxParagraph& paragraph, const DocxBox& frame) {
  return paragraph.layout->runs.Any(frame, [&](const zwDocxTextWriter& run) {
    // The box takes the lower half of the ascent and leaves out 20 twips at each side, so frames
    // may touch without harm.
    const DocxBox letters{run.bounds.left + 20, run.baseline - run.ascent / 2,
                          run.bounds.right - 20, run.baseline};
    return run.paragraph != &paragraph && letters.Overlaps(frame);
  });
}

}  // namespace

zwDocxTextGround zwDocxFindTextGround(const zwDocxParagraph& paragraph, const DocxBox& frame) {
  if (HidesText(paragraph, frame)) return kDrawing;
  const qvPoint middle{frame.CenterX(), frame.CenterY()};
  std::vector<zwDocxShapeWriter*> shapes = paragraph.layout->shapes.Collect(
      frame, [&](const zwDocxShapeWriter& shape) { return shape.bounds.Overlaps(frame); });
  std::ranges::sort(shapes, std::greater(), &zwDocxShapeWriter::drawOrder);
  bool has_white_edge = false;
  for (const zwDocxShapeWriter* shape : shapes) {
    const bool is_white = shape->IsPlainBox();
    if (shape->IsPicture()) return kDrawing;
    if (shape->HasLineIn(frame)) {
      if (!is_white) return kDrawing;
      // The edge of a white box leaves white in part of the frame, so a colour found further down
      // would be a second one.
      has_white_edge = true;
    } else if (shape->FillsAt(middle)) {
      if (is_white) return {};
      const bool is_plain = shape->fill_style == FillStyle::Solid && !shape->brush &&
                            qvOpacity(shape->fill_color) == 1;
      return is_plain && !has_white_edge ? zwDocxTextGround{shape->fill_color} : kDrawing;
    }
  }
  return {};
}

/*
 * Replaces long runs of shapes in crowded groups by rendered pictures. Groups that hold a table
 * are passed over, as are those within the limits on the number of shapes. In the others,
 * DenseDrawing empties the list of shapes and fills it again in the same order: shapes with a
 * usable drawing gather in a part, and each finished part comes back as one picture, or as its own
 * shapes if it is short or can't be rendered. This needs the final places of the shapes, since
 * they are compared with those of their drawings.
 */
#include "export/docx/groups/dense_drawings.h"

#include <algorithm>

#include "export/docx/device/docx_dc.h"
#include "export/docx/device/graphics.h"
#include "export/docx/groups/table_grid.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

// Readers need a second or two for these. The grid of a table goes on with its rows, so it may have
// more.
constexpr std::size_t most_shapes = 250;
constexpr std::size_t most_shapes_of_grid = 1000;

// Null for what stands elsewhere by now, on a page that was upside down.
std::shared_ptr<const qvKeptDrawing> GetDrawing(const zwDocxShapeWriter& shape) {
  if (!shape.drawing || shape.caption) return nullptr;
  const qvMatrix to_paper = shape.layout->ToPaper();
  const DocxBox& box = shape.bounds;
  if (!shape.is_merged) {
    // A shape counts as still in place when its centre is near that of its drawing, brought to
    // paper units: 5000 against 5015 passes, 5000 against 5100 doesn't.
    const DocxBox drawn = DocxBox::Around(to_paper.BoundsOf(shape.drawing->Box()));
    constexpr int tolerance = 20;
    const bool is_there = zwDocxIsNear(drawn.CenterX(), box.CenterX(), tolerance) &&
                          zwDocxIsNear(drawn.CenterY(), box.CenterY(), tolerance);
    return is_there ? shape.drawing : nullptr;
  }
  // The drawing of a merged shape no longer matches its bounds. A copy gets the merged box as its
  // path, filled with the colour of the shape; the kept drawing is shared and const, so it stays
  // as it was.
  auto rule = std::make_shared<qvKeptDrawing>(*shape.drawing);
  qvPathBuilder path;
  // The box is in paper units, so it is divided by the scale of the page: with a scale of 20, an
  // edge at 2000 becomes 100.
  path.AddRectangle(qvMatrix::Scale(1 / to_paper.a, 1 / to_paper.d)
                        .BoundsOf({static_cast<float>(box.left), static_cast<float>(box.top),
                                   static_cast<float>(box.right), static_cast<float>(box.bottom)}));
  rule->path = path.Finish();
  rule->pen = qvPen::None();
  rule->fill = qvFill::Solid(shape.PaintColor());
  rule->origin = {};
  return rule;
}

// What is drawn between two pictures, or leads to one place.
class DenseDrawing {
 public:
  explicit DenseDrawing(zwDocxShapesGroupWriter& group) : group_(group), page_(*group.layout) {}

  void Render() {
    for (zwDocxShapeWriter* const shape : std::exchange(group_.shapes, {})) {
      auto drawing = GetDrawing(*shape);
      // The part ends before the shape is added. A shape without a drawing thus stays between the
      // pictures of what came before and after it, and a picture never mixes shapes with different
      // links.
      if (!drawing || (!part_.empty() && part_[0]->hyperlink != shape->hyperlink)) EndPart();
      (drawing ? part_ : group_.shapes).push_back(shape);
      if (drawing) drawings_.push_back(std::move(drawing));
    }
    EndPart();
  }

 private:
  void EndPart() {
    // Both lists are emptied together, as they must keep one drawing for each shape of the part.
    const std::vector<zwDocxShapeWriter*> part = std::exchange(part_, {});
    const zwDocxGraphics::Drawings drawings = std::exchange(drawings_, {});
    constexpr std::size_t least = 8;
    // Seven shapes stay shapes, eight become a picture. When rendering gives null, the shapes go
    // back unchanged, so nothing is lost.
    if (std::unique_ptr<zwDocxShapeWriter> picture =
            part.size() >= least ? MakePicture(drawings) : nullptr) {
      picture->layout = &page_;
      // The picture takes the place of the first shape in the drawing order, and its link, which
      // the whole part shares.
      picture->drawOrder = part[0]->drawOrder;
      picture->group = &group_;
      picture->hyperlink = part[0]->hyperlink;
      picture->wrap = part[0]->wrap;
      picture->groupTag = part[0]->groupTag;
      group_.shapes.push_back(&page_.Keep(std::move(picture)));
    } else {
      group_.shapes.insert(group_.shapes.end(), part.begin(), part.end());
    }
  }

  std::unique_ptr<zwDocxShapeWriter> MakePicture(const zwDocxGraphics::Drawings& drawings) const {
    qvRectF area;
    // The area is as large as the reach of all drawings, then cut to what is drawn on the page.
    for (const auto& drawing : drawings)
      area = area.United(drawing->Reach());
    return page_.package.Device().Graphics().Render(drawings,
                                                    area.Intersected(page_.GetDrawnArea()));
  }

  zwDocxShapesGroupWriter& group_;
  zwDocxPageLayout& page_;
  std::vector<zwDocxShapeWriter*> part_;
  zwDocxGraphics::Drawings drawings_;  // of each in the part
};

}  // namespace

void zwDocxRenderDenseDrawings(zwDocxPageLayout& page) {
  for (zwDocxShapesGroupWriter* const group : page.groups) {
    const std::size_t count = group->shapes.size();
    // A group of 600 shapes is rendered unless it is the grid of a table; from 1001 on, a grid is
    // rendered too. The count is tested first, so small groups never need the search for a grid.
    if (group->table || count <= most_shapes ||
        (count <= most_shapes_of_grid && zwDocxIsTableGrid(*group)))
      continue;
    DenseDrawing(*group).Render();
  }
}

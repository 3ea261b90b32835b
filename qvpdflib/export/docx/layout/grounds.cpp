// Finds what the text of a whole page stands on or in: a tint, a frame, the marks of a printer,
// a watermark.
// Such shapes say nothing about the text, but each paragraph would seem to stand in a drawing.
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

// The words of the page that lie within a shape.
struct EnclosedText {
  DocxBox box;
  std::size_t length = 0;
  int first_drawn = DocxBox::unset;

  EnclosedText(const zwDocxPageLayout& page, const DocxBox& around) {
    for (const zwDocxTextWriter* const run : page.runs) {
      if (!around.Contains(run->bounds)) continue;
      box = box.United(run->bounds);
      length += run->text.size();
      first_drawn = std::min(first_drawn, run->drawOrder);
    }
  }
};

bool IsLarge(const zwDocxShapeWriter& shape) {
  const zwDocxPageLayout& page = *shape.layout;
  return !shape.IsPicture() && 2 * shape.Width() > page.PageWidth() &&
         2 * shape.Height() > page.PageHeight();
}

// Tints of the whole paper are left alone: they are the look of slides, which don't flow.
bool IsGround(const zwDocxShapeWriter& shape, std::size_t all_text) {
  const EnclosedText text(*shape.layout, shape.bounds);
  if (10 * text.length < 9 * all_text || text.box.IsEmpty() || shape.HasLineIn(text.box))
    return false;
  const bool is_filled =
      shape.FillsAt({text.box.CenterX(), text.box.CenterY()}) && !shape.IsPlainBox();
  return !is_filled || (shape.drawOrder < text.first_drawn && !shape.IsFullPage());
}

}  // namespace

void zwDocxPageLayout::TakeGrounds() {
  constexpr std::size_t most_grounds = 16;  // a drawing has more large shapes
  for (zwDocxShapeWriter* const shape : shapes) {
    shape->detached = shape->is_watermark;
    if (shape->is_watermark) SetAside({shape});
  }
  shapes.RemoveDetached();
  std::vector<zwDocxShapeWriter*> large;
  std::ranges::copy_if(shapes, std::back_inserter(large),
                       [](const auto* shape) { return IsLarge(*shape); });
  if (runs.empty() || large.empty() || large.size() > most_grounds) return;
  std::size_t all_text = 0;
  for (const zwDocxTextWriter* const run : runs)
    all_text += run->text.size();
  for (zwDocxShapeWriter* const shape : large) {
    if (!IsGround(*shape, all_text)) continue;
    shape->detached = true;
    SetAside({shape});
  }
  shapes.RemoveDetached();
}

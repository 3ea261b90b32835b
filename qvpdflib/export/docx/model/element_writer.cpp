/*
 * Holds what the elements of a page have in common: they grow their boxes, tell where they lie on
 * the page and among their neighbours, and carry a tag and a wrap. The layout supplies the page
 * size, the columns and the other elements, so it must be set before any of this is asked. Two
 * boxes are kept side by side, the current one and the first one, and both grow when another
 * element is taken in. A tag or wrap given to a group also concerns its shapes.
 */
#include "export/docx/model/element_writer.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "platform/units.h"

namespace {

// Moves each edge outward on its own, and only to places the page holds, if one is given. On a
// page 12240 wide, a source from -50 to 5000 can move the right edge but not the left one.
void ExtendBox(DocxBox& target, const DocxBox& source, bool only_sideways,
               const zwDocxPageLayout* page) {
  if (source.IsEmpty()) return;
  const auto fits_across = [&](int x) { return !page || (x >= 0 && x < page->PageWidth()); };
  const auto fits_down = [&](int y) { return !page || (y >= 0 && y < page->PageHeight()); };
  if (source.left < target.left && fits_across(source.left)) target.left = source.left;
  if (source.right > target.right && fits_across(source.right)) target.right = source.right;
  // A target without a top takes the source's height even here, or it would have none.
  if (only_sideways && target.top != DocxBox::unset) return;
  if (source.top < target.top && fits_down(source.top)) target.top = source.top;
  if (source.bottom > target.bottom && fits_down(source.bottom)) target.bottom = source.bottom;
}

DocxWrapType MergeWrapTypes(DocxWrapType old_type, DocxWrapType new_type) {
  using enum DocxWrapType;
  // Runs and lines add up in either order. For other pairs the new type wins, so the order of
  // calls matters.
  const bool is_both = (old_type == BetweenRuns && new_type == BetweenLines) ||
                       (old_type == BetweenLines && new_type == BetweenRuns);
  return is_both ? BetweenRunsAndLines : new_type;
}

}  // namespace

zwDocxParagraph* zwDocxElementWriter::AsParagraph() {
  // The cast rests on kind alone, which must therefore match the real class of the object.
  return kind == DocxElementWriterKind::Paragraph ? static_cast<zwDocxParagraph*>(this) : nullptr;
}

const zwDocxParagraph* zwDocxElementWriter::AsParagraph() const {
  return const_cast<zwDocxElementWriter*>(this)->AsParagraph();
}

zwDocxShapesGroupWriter* zwDocxElementWriter::AsGroup() {
  if (kind != DocxElementWriterKind::ShapesGroup) return nullptr;
  return static_cast<zwDocxShapesGroupWriter*>(this);
}

const zwDocxShapesGroupWriter* zwDocxElementWriter::AsGroup() const {
  return const_cast<zwDocxElementWriter*>(this)->AsGroup();
}

const zwDocxFigure* zwDocxElementWriter::AsFigure() const {
  return kind == DocxElementWriterKind::Figure ? static_cast<const zwDocxFigure*>(this) : nullptr;
}

const zwDocxOptions& zwDocxElementWriter::GetSettings() const {
  return layout->options;
}

// ---- The box ---------------------------------------------------------------------------

void zwDocxElementWriter::SetBounds(const DocxBox& box) {
  bounds = box;
  // Later calls leave this one as it is, so it still tells where the element was placed at first.
  if (firstBounds.IsEmpty()) firstBounds = box;
}

void zwDocxElementWriter::ExtendBounds(const zwDocxElementWriter& other, Extend mode) {
  // The option keeps edges on the page in every mode. Without a page, ExtendBox accepts any place.
  const bool stays_on_page = mode == Extend::WithinPage || GetSettings().LimitBBoxToPageSize;
  const auto extend = [&](DocxBox& target, const DocxBox& source) {
    ExtendBox(target, source, mode == Extend::Sideways, stays_on_page ? layout : nullptr);
    // An edge that was refused must not stay unset: the box would have no place at all.
    if (source.IsEmpty()) return;
    if (target.left == DocxBox::unset) target.left = 0;
    if (target.top == DocxBox::unset) target.top = 0;
    // This compares with the left edge, which must have its place by now. An empty target that
    // takes in 500 to 12300 on a page 12240 wide keeps its right edge of 0 at first, and gets
    // 12239 here.
    if (target.right < target.left) target.right = layout->PageWidth() - 1;
    if (target.bottom < target.top) target.bottom = layout->PageHeight() - 1;
  };
  extend(bounds, other.bounds);
  extend(firstBounds, other.firstBounds);
  // The marker has a box of its own, which joins both boxes under the same limits.
  if (!other.AsParagraph() || !other.IsMarkerEnabled()) return;
  const auto& label = other.marker->box;
  extend(bounds, {label.left, label.top, label.right, label.bottom});
  extend(firstBounds, {label.left, label.top, label.right, label.bottom});
}

void zwDocxElementWriter::ClampToPage() {
  bounds.left = std::clamp(bounds.left, 0, layout->PageWidth());
  bounds.top = std::clamp(bounds.top, 0, layout->PageHeight());
  if (bounds.right > layout->PageWidth()) bounds.right = layout->PageWidth() - 1;
  if (bounds.bottom > layout->PageHeight()) bounds.bottom = layout->PageHeight() - 1;
}

bool zwDocxElementWriter::IsFullWidth() const {
  // Up to 10 twips may be missing at the right: on a width of 12240, an edge at 12230 is enough.
  return bounds.left <= 0 && bounds.right >= layout->PageWidth() - 10;
}

bool zwDocxElementWriter::IsFullHeight() const {
  return bounds.top <= 0 && bounds.bottom >= layout->PageHeight() - 10;
}

bool zwDocxElementWriter::IsInTopMargin() const {
  return bounds.bottom < zwDocxPageLayout::default_margin - 5;
}

bool zwDocxElementWriter::IsInBottomMargin() const {
  return bounds.top - 5 >= layout->PageHeight() - zwDocxPageLayout::default_margin;
}

bool zwDocxElementWriter::IsInHeaderZone() const {
  return bounds.bottom <= layout->header.extent + 5;
}

bool zwDocxElementWriter::IsInFooterZone() const {
  // The footer's extent is compared as a place from the top of the page, not as a height.
  return bounds.top >= layout->footer.extent - 5;
}

bool zwDocxElementWriter::IsInColumns() const {
  return !layout->SeparatorsAt(bounds.CenterY()).empty();
}

bool zwDocxElementWriter::SpansColumns() const {
  // Where a page has columns, whatever has its middle above or below them counts as spanning too,
  // so GetLane gives it no lane.
  return layout->HasColumns() &&
         (!IsInColumns() ||
          layout->CrossesSeparatorRange(bounds.left, bounds.right, bounds.CenterY()));
}

int zwDocxElementWriter::GetLane() const {
  if (SpansColumns()) return -1;
  // With separators at 4000 and 8000, a left edge at 4100 gives lane 1. One that stands exactly on
  // a separator belongs to the lane at its right.
  return static_cast<int>(std::ranges::count_if(layout->SeparatorsAt(bounds.CenterY()),
                                                [&](int x) { return x <= bounds.left; }));
}

// ---- Among the others ------------------------------------------------------------------

bool zwDocxElementWriter::IsSeparated(const zwDocxElementWriter& other) const {
  // The larger demand of the two paragraphs counts: character widths of 100 and 120 ask for 360
  // across, line pitches of 240 and 280 for 140 down.
  int across = 0, down = 0;
  for (const zwDocxParagraph* paragraph : {AsParagraph(), other.AsParagraph()}) {
    if (!paragraph) continue;
    across = std::max(across, 3 * paragraph->character_width);
    down = std::max(down, paragraph->linePitch / 2);
  }
  if (across == 0 && down == 0) {
    // Without measures from a paragraph, the page's main font decides: 12 points give 480 twips.
    const int two_lines = static_cast<int>(qvPointsToTwips(2) * layout->dominant_font_size);
    across = down = two_lines > 0 ? two_lines : 240;
  }
  const int horizontal_gap = bounds.HorizontalGap(other.bounds);
  const int vertical_gap = bounds.VerticalGap(other.bounds);
  // One direction is enough. The gap itself must be above 0, because a demand may be 0 when just
  // the other one is known, and touching boxes would then count as separated.
  return (vertical_gap > 0 && vertical_gap >= down) ||
         (horizontal_gap > 0 && horizontal_gap >= across);
}

bool zwDocxElementWriter::HasFreeSpaceAbove() const {
  constexpr int enough = 80;
  const int reach = (AsParagraph() ? std::abs(AsParagraph()->verticalOffset) : 0) + 100;
  const int highest = bounds.top - reach;
  // A free line at the far end of the reach settles the question, whatever lies between.
  if (!layout->elements.Any(DocxBox::Band(highest, highest))) return true;
  // In a reach below 160 twips, every strip of 80 includes the middle line, so anything on that
  // line rules it out.
  if (reach < 2 * enough &&
      layout->elements.Any(DocxBox::Band(bounds.top - 1 - reach / 2, bounds.top - 1 - reach / 2)))
    return false;
  constexpr std::size_t most = 100;  // so many leave no room anywhere
  auto above = layout->elements.Collect(
      DocxBox::Band(highest, bounds.top - 1), [](const auto&) { return true; }, most);
  if (above.size() == most) return false;
  std::ranges::sort(above, std::greater(), [](auto* element) { return element->bounds.bottom; });
  // Going up by bottom edges, nothing that follows can stand in the gap just measured. For a top
  // of 1000, an element ending at 905 leaves 94 twips, which is enough, and one ending at 930
  // leaves 69.
  int free_until = bounds.top;
  for (const zwDocxElementWriter* element : above) {
    if (free_until - 1 - element->bounds.bottom >= enough) return true;
    free_until = std::min(free_until, element->bounds.top);
  }
  return false;
}

zwDocxElementWriter* zwDocxElementWriter::FindEnclosingShape(int height_limit) const {
  // Whatever encloses the box also holds its corner, and few things do that.
  const DocxBox corner{bounds.left, bounds.top, bounds.left, bounds.top};
  zwDocxElementWriter* smallest = nullptr;
  const auto consider = [&](zwDocxElementWriter& around, double height_factor) {
    if (!around.bounds.Contains(bounds) || around.IsFullPage()) return;
    // A limit of 0 means none. With 200, shapes must be lower than 300 and groups lower than 400.
    if (height_limit != 0 && around.Height() >= height_factor * height_limit) return;
    // Of equal areas the first one stays, so a shape wins over a group of the same size, and a
    // second visit to the same element changes nothing.
    if (!smallest || around.bounds.Area() < smallest->bounds.Area()) smallest = &around;
  };
  // Any serves as a loop here: the visitor answers false so that the search goes through all
  // candidates.
  layout->shapes.Any(corner, [&](zwDocxShapeWriter& shape) {
    if (!shape.IsRule()) consider(shape, 1.5);
    return false;
  });
  layout->groups.Any(corner, [&](zwDocxShapesGroupWriter& group) {
    consider(group, 2);
    return false;
  });
  return smallest;
}

// ---- Placement, wrap and marker --------------------------------------------------------

void zwDocxElementWriter::SetGroupTag(DocxGroupTag tag, const char* reason) {
  zwDocxShapesGroupWriter* const group = kind == DocxElementWriterKind::Shape
                                             ? static_cast<zwDocxShapeWriter*>(this)->group
                                             : AsGroup();
  // This must be asked before the tag is placed: when the element is the group itself, its old tag
  // would be gone, and the shapes would never get the new one.
  const bool is_new = !group || group->groupTag != tag;
  const auto place = [&](zwDocxElementWriter& element) {
    element.groupTag = tag;
    element.place_reason = reason;
  };
  place(*this);
  if (!group || !is_new) return;
  place(*group);
  for (zwDocxShapeWriter* shape : group->shapes)
    place(*shape);
}

DocxWrapType zwDocxElementWriter::GetWrapType() const {
  return wrap ? wrap->type : DocxWrapType::None;
}

void zwDocxElementWriter::SetWrapType(DocxWrapType type) {
  if (wrap) {
    // The writer is changed in place, so all who hold it see the merged type.
    wrap->type = MergeWrapTypes(wrap->type, type);
  } else {
    wrap = &layout->MakeWrapWriter(type);
  }
  if (zwDocxShapesGroupWriter* const group = AsGroup()) group->SetWrapWriterAll(wrap);
}

bool zwDocxElementWriter::IsMarkerEnabled() const {
  // False without a marker, which lets ExtendBounds read the marker's box after this test.
  return marker && marker->IsEnabled(GetSettings());
}

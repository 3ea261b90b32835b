/*
 * Collects elements into a column of a page and decides whether a further one still belongs to it.
 * AddElement extends the bounds and notes what the paragraphs so far have in common.
 * AcceptsElement holds a candidate against that record without adding it, so an accepted element
 * has to be added before the next one is tested. Left-to-right paragraphs go on to tests of edge,
 * list and shape, while other elements need only overlap the column.
 */
#include "export/docx/layout/section_column.h"

#include "export/docx/layout/page_layout.h"

namespace {
constexpr int widest_list_indent = 360;
}

void zwDocxSectionColumn::AddElement(zwDocxElementWriter& element) {
  elements.push_back(&element);
  element.parent = this;
  ExtendBounds(element, Extend::WithinPage);
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  if (!paragraph) return;
  last_paragraph_ = paragraph;
  ends_with_list_item_ = paragraph->HasMarker();
  ++alignment_counts_[static_cast<std::size_t>(paragraph->alignment)];
  // Starts out true and stays false after the first paragraph that isn't justified over several
  // lines.
  has_aligned_right_edge_ = has_aligned_right_edge_ && paragraph->IsJustifiedMultiLine();
  holds_toc_entry_ = holds_toc_entry_ || paragraph->tocEntry;
}

void zwDocxSectionColumn::SetGroupTagAll(DocxGroupTag tag, const char* reason) {
  groupTag = tag;
  place_reason = reason;
  for (zwDocxElementWriter* element : elements)
    element->SetGroupTag(tag, reason);
}

DocxAlignment zwDocxSectionColumn::GetDominantAlignment() const {
  // On a tie the first maximum wins, which is the alignment with the lowest value.
  return static_cast<DocxAlignment>(std::ranges::max_element(alignment_counts_) -
                                    alignment_counts_.begin());
}

int zwDocxSectionColumn::GetEdgeTolerance() const {
  return zwDocxPercentOf(layout->PageWidth(), 5);
}

zwDocxSectionColumn::Answer zwDocxSectionColumn::AcceptsElement(
    const zwDocxElementWriter& element, const zwDocxSectionColumn* previous) {
  const DocxBox& box = element.bounds;
  const int tolerance = GetEdgeTolerance();
  const auto joins_if = [](bool fits) { return fits ? Answer::Joins : Answer::TryEarlier; };
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  // For a column from 1000 to 5000 and a tolerance of 612, a box that begins at 4400 is refused,
  // as it would have to begin left of 4388.
  if (!paragraph)
    return joins_if(box.right > bounds.left + tolerance && box.left < bounds.right - tolerance);

  const bool ends_alike = zwDocxIsNear(box.right, bounds.right, tolerance);
  const bool is_in_reach = paragraph->runs.size() > 1 || bounds.HorizontalOverlap(box) > 0;
  if (GetSettings().RightToLeftText) {
    const bool has_left_edge = paragraph->alignment == DocxAlignment::Left ||
                               paragraph->alignment == DocxAlignment::Justified;
    return joins_if(ends_alike && is_in_reach &&
                    (!has_left_edge || zwDocxIsNear(box.left, bounds.left, tolerance)));
  }
  // Stands before the tests of side_by_side and the left edge, so an indented entry still joins if
  // its right end agrees.
  if (ends_alike && paragraph->tocEntry && holds_toc_entry_) return Answer::Joins;
  if (paragraph->side_by_side) return Answer::StartsColumn;
  return joins_if(AcceptsParagraph(*paragraph, previous) && is_in_reach);
}

bool zwDocxSectionColumn::AcceptsParagraph(const zwDocxParagraph& paragraph,
                                           const zwDocxSectionColumn* previous) {
  const DocxBox& box = paragraph.bounds;
  if (zwDocxIsNear(box.left, bounds.left, GetEdgeTolerance())) return HasShapeOf(paragraph);
  if (!bounds.MeetsHorizontally(box) || bounds.bottom > box.top) return false;
  // Reads the first element, so the column must already hold one.
  if (elements[0]->HasMarker() && !elements[0]->IsMarkerEnabled()) return true;
  if (ContinuesList(paragraph, previous)) return HasShapeOf(paragraph);
  return zwDocxIsNear(box.CenterX(), bounds.CenterX(), zwDocxPercentOf(layout->PageWidth(), 10));
}

// Indents within the edge tolerance never get here. On a page 6000 wide the tolerance is 300, so
// an indent of 340 is judged here.
bool zwDocxSectionColumn::ContinuesList(const zwDocxParagraph& paragraph,
                                        const zwDocxSectionColumn* previous) {
  const int indent = paragraph.bounds.left - bounds.left;
  if (!paragraph.HasMarker()) {
    return elements[0]->HasMarker() && ends_with_list_item_ && indent >= 1 &&
           indent <= widest_list_indent;
  }
  // The reverse case: a marked paragraph a little left of a lone unmarked element, after a column
  // that ended in a list item.
  return elements.size() == 1 && !ends_with_list_item_ && previous &&
         previous->ends_with_list_item_ && indent <= -1 && indent >= -widest_list_indent;
}

bool zwDocxSectionColumn::HasShapeOf(const zwDocxParagraph& paragraph) const {
  if (paragraph.IsJustifiedMultiLine() &&
      (has_aligned_right_edge_ || paragraph.GetLineCount() > 3) &&
      !zwDocxIsNear(paragraph.bounds.right, bounds.right, GetEdgeTolerance()))
    return false;
  // One or two lines say too little about width to refuse a paragraph.
  if (paragraph.GetLineCount() <= 2 || !last_paragraph_ || last_paragraph_->GetLineCount() <= 2)
    return true;
  if (paragraph.alignment != GetDominantAlignment() && paragraph.bounds.right > bounds.right)
    return false;
  return zwDocxIsNear(paragraph.Width(), Width(), layout->PageWidth() / 10);
}

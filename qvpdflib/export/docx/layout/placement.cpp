// Decides what flows and what stays at its place. Text flows where it stands in clear bands;
// wherever it would run into drawings or other text, it is placed.
#include "export/docx/groups/ruled_table.h"
#include "export/docx/groups/table_grid.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"

namespace {

// What stands in a header or footer part is out of reach.
void MakeAbsolute(zwDocxElementWriter& element, const char* reason) {
  // Any other tag is replaced, so callers that want to spare the foot band or what was decided
  // before have to check for it themselves.
  if (element.groupTag != DocxGroupTag::Header && element.groupTag != DocxGroupTag::Footer)
    element.SetGroupTag(DocxGroupTag::Absolute, reason);
}

bool IsDropCapPart(const zwDocxParagraph& paragraph) {
  return paragraph.FirstRun().dropCapPartner != nullptr;
}

// Asks for drawings that don't flow, so it gives its full answer after PlaceShapeGroups has
// decided on them.
bool IsLabelOfDrawing(const zwDocxParagraph& paragraph) {
  if (paragraph.GetLineCount() != 1 || paragraph.Width() >= 10 * paragraph.character_width)
    return false;
  const DocxBox& box = paragraph.bounds;
  // The search takes the larger of the two distances on all sides, and the lambda then applies the
  // right one for each direction.
  const int across = paragraph.averageSpaceWidth, down = paragraph.linePitch / 3;
  return paragraph.layout->groups.Any(box.Inflated(std::max(across, down)), [&](const auto& group) {
    if (group.MayFlow() || group.IsFullHeight() || group.IsFullWidth()) return false;
    const DocxBox& drawing = group.bounds;
    // Above or below, the gap must be at least 1 and less than a third of the line pitch: 1 to 99
    // for a pitch of 300. Text that touches or overlaps the drawing isn't its label in this sense.
    if (box.MeetsHorizontally(drawing))
      return box.VerticalGap(drawing) >= 1 && box.VerticalGap(drawing) < down;
    // One of the two differences is negative when they stand apart, so the larger is the real gap
    // on whichever side the drawing is.
    const int gap = std::max(box.left - drawing.right, drawing.left - box.right);
    return box.MeetsVertically(drawing) && gap < across;
  });
}

// A picture that reaches into the bottom margin, below all text but that of the foot: it would go
// to the next page when somebody writes a line more.
bool IsInFoot(const zwDocxElementWriter& element) {
  // Rules alone are no picture; DetectFooterBand looks for the rule above a foot itself.
  const zwDocxShapesGroupWriter* const group = element.AsGroup();
  if (!group || group->table || !group->MayFlow() ||
      std::ranges::all_of(group->shapes, &zwDocxShapeWriter::IsRule))
    return false;
  const zwDocxPageLayout& page = *group->layout;
  const DocxBox& box = group->bounds;
  // The tint of a text that goes on overleaf ends above the foot.
  const bool is_tint = std::ranges::all_of(
      group->shapes, [](const auto* shape) { return shape->IsSmallRectangle(0, 0); });
  if (is_tint && page.paragraphs.Any(DocxBox::Band(box.bottom + 1, page.PageHeight())))
    return false;
  // On a low page the margin shrinks to an eighth of the height. With a margin of 1200, the centre
  // must lie in the lowest 1500 units and the height must be under 1800. The band for text starts
  // 20 lower than the top, so a line that just touches the picture doesn't count.
  const int margin = std::min(zwDocxPageLayout::default_margin, page.PageHeight() / 8);
  return box.CenterY() > page.PageHeight() - margin * 5 / 4 && 2 * box.Height() < 3 * margin &&
         !page.paragraphs.Any(DocxBox::Band(box.top + 20, page.PageHeight()),
                              [](const auto& text) { return !text.IsInBottomMargin(); });
}

// The page in horizontal bands of text and of shapes: do the shapes have four times the area?
bool DoShapeBandsDominate(const zwDocxElementList<zwDocxElementWriter>& elements) {
  // The elements must be in row order, as DecideAbsoluteParagraphs leaves them. A band grows over
  // neighbours of one kind and is closed when the other kind follows, so the space between them
  // counts as well.
  std::int64_t text_area = 0, shape_area = 0;
  DocxBox band;
  bool is_text = false;
  const auto close_band = [&] {
    (is_text ? text_area : shape_area) += band.IsEmpty() ? 0 : band.Area();
  };
  for (const zwDocxElementWriter* element : elements) {
    const bool has_text = element->AsParagraph() || zwDocxIsRuledTable(*element);
    // A ruled table counts as text. Figures and other grids count for neither side and don't end a
    // band.
    if (!has_text && (element->AsFigure() || zwDocxIsTableGrid(*element))) continue;
    // What ends within the current band adds nothing, even if it is of the other kind. Text inside
    // a tall shape thus doesn't break the shape's band in two.
    if (!band.IsEmpty() && element->bounds.bottom <= band.bottom) continue;
    if (has_text != is_text) {
      close_band();
      band = {};
      is_text = !is_text;
    }
    band = band.United(element->bounds);
  }
  close_band();
  return shape_area > 4 * text_area;
}

}  // namespace

void zwDocxPageLayout::MakeElementsAbsolute(const char* reason) {
  for (zwDocxElementWriter* element : elements)
    MakeAbsolute(*element, reason);
}

// Unlike the bands, this adds up single runs and shapes, so overlapping ones count more than once.
// A page without text is dominated by any shape that has an area.
bool zwDocxPageLayout::DoShapesDominate() const {
  std::int64_t text_area = 0, shape_area = 0;
  int long_rules = 0;
  for (const zwDocxTextWriter* run : runs)
    text_area += run->bounds.Area();
  for (const zwDocxShapeWriter* shape : shapes) {
    // Shapes of a table are skipped before the other tests, so its lines don't count among the
    // long rules.
    if (shape->group && shape->group->table) continue;
    // A single shape as large as the page decides it without regard to the text.
    if (shape->IsFullPage()) return true;
    long_rules += shape->IsHorizontalRule(PageWidth() / 2 + 1);
    shape_area += shape->bounds.Area();
  }
  return shape_area > 4 * text_area || long_rules > 10;
}

// Returns whether any paragraph was changed, which MakeAllElementsAbsoluteIfNecessary takes as a
// reason not to place everything yet.
bool zwDocxPageLayout::PromoteParagraphsToFlow() {
  const auto is_area_free = [&](const DocxBox& area) {
    // A paragraph that begins at the left edge of the content leaves no strip to search: with both
    // at 1000 it would run from 1001 to 999. Such a strip counts as free.
    return area.left > area.right || !elements.Any(area, [](const zwDocxElementWriter& element) {
      return element.groupTag != DocxGroupTag::Header && element.groupTag != DocxGroupTag::Footer;
    });
  };
  bool has_promoted = false;
  for (zwDocxParagraph* paragraph : paragraphs) {
    const DocxBox& box = paragraph->bounds;
    if (paragraph->IsInColumns() || paragraph->IsFlowTag() || paragraph->IsMarginTag() ||
        paragraph->rotation != 0 || !paragraph->tabStops.empty() || paragraph->IsInHeaderZone() ||
        paragraph->IsInFooterZone())
      continue;
    // The strips begin one unit beside the paragraph, so that it doesn't find itself.
    if (!is_area_free({page_section.GetContentLeft() + 1, box.top, box.left - 1, box.bottom}) ||
        !is_area_free({box.right + 1, box.top, page_section.GetContentRight() - 1, box.bottom}))
      continue;
    paragraph->SetGroupTag(DocxGroupTag::Flow, "nothing stands beside it");
    has_promoted = true;
  }
  return has_promoted;
}

void zwDocxPageLayout::DetectFooterBand() {
  // Each paragraph votes with its number of characters, so a few long ones outweigh many short
  // headings. Without a winner the size stays as it is.
  zwDocxStyleVote styles;
  for (const zwDocxParagraph* paragraph : paragraphs)
    styles.Add(paragraph->paragraphStyle, paragraph->characterCount);
  if (const zwDocxStylesWriter* const style = styles.Winner())
    dominant_font_size = style->Format().size;

  // Starts at the lower edge of the page and moves up to the highest element of the foot. If there
  // is none, the band holds nothing but what lies beyond the page.
  int band_top = PageHeight();
  for (const zwDocxElementWriter* element : elements) {
    if (element->groupTag == DocxGroupTag::FooterBand || IsInFoot(*element))
      band_top = std::min(band_top, element->bounds.top);
  }
  // The rule above a foot is a part of it.
  constexpr int widest_gap = 360;
  // The rule has to be low, wider than half the page and at most 360 above the band, with no
  // paragraph in between. Then the band begins at the rule, so both are tagged together below.
  if (zwDocxElementWriter* const rule =
          elements.FindFirst(DocxBox::Band(band_top - widest_gap, band_top - 1),
                             [&](const auto& element) {
                               return element.AsGroup() && element.MayFlow() &&
                                      element.Height() < 60 && 2 * element.Width() > PageWidth();
                             });
      rule && !paragraphs.Any(DocxBox::Band(rule->bounds.bottom + 1, band_top - 1)))
    band_top = rule->bounds.top;
  for (zwDocxElementWriter* element : elements) {
    if (!element->MayFlow()) continue;
    zwDocxParagraph* const paragraph = element->AsParagraph();
    // A last line that leaves no room for the end of the page would begin another.
    const bool ends_page =
        paragraph && element->bounds.bottom + paragraph->linePitch / 5 + 40 > PageHeight();
    if (element->bounds.top >= band_top || ends_page) {
      element->SetGroupTag(DocxGroupTag::FooterBand,
                           ends_page ? "it is the page's last line" : "it is level with the foot");
    } else if (paragraph && paragraph->Width() < PageWidth() / 2) {
      // In columns, paragraphs begin at the same height by chance.
      paragraph->side_by_side = !paragraph->IsInColumns() && paragraph->HasParagraphAtSameTop() &&
                                paragraph->HasFreeSpaceAbove();
    }
  }
}

// Works in three passes that build on each other: paragraphs by what stands beside them, then
// drawings by the paragraphs that were placed, then labels by the drawings that were placed.
void zwDocxPageLayout::DecideAbsoluteParagraphs() {
  // The neighbours below are those before and after in this order, and DoShapeBandsDominate needs
  // it later on.
  elements.Sort(zwDocxRowOrder());
  // The last row found is kept because something else may stand between two rows of a table, and
  // the next row would then have no row directly before it.
  zwDocxParagraph* last_row = nullptr;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    zwDocxParagraph* const paragraph = elements[i]->AsParagraph();
    if (!paragraph || !paragraph->MayFlow() || paragraph->tocEntry) continue;
    zwDocxParagraph* const neighbours[] = {
        last_row, i > 0 ? elements[i - 1]->AsParagraph() : nullptr,
        i + 1 < elements.size() ? elements[i + 1]->AsParagraph() : nullptr};
    const auto row = std::ranges::find_if(
        neighbours, [&](auto* other) { return other && paragraph->SharesTabStop(*other); });
    const bool has_columns = paragraph->IsInColumns();
    // A single line with no text beside it can be written with tab stops in the flow, so it is
    // spared even if it shares them with a neighbour.
    const bool is_row_alone =
        paragraph->GetLineCount() == 1 && (has_columns || !paragraph->HasParagraphBeside());
    if (!has_columns && row != std::end(neighbours) && !is_row_alone) {
      constexpr const char* reason = "it is a row of a table";
      // The neighbour is placed too, though it may have been left to flow when its own turn came.
      // Otherwise the first row of a table could flow away from the others.
      MakeAbsolute(**row, reason);
      MakeAbsolute(*paragraph, reason);
      last_row = paragraph;
      continue;
    }
    // The shape goes with its text, as the text itself is placed for the same reason just below.
    if (paragraph->enclosing_shape) MakeAbsolute(*paragraph->enclosing_shape, "text stands in it");
    const bool has_many_stops = paragraph->GetLineCount() == 1 && paragraph->tabStops.size() > 3;
    const bool may_have_neighbours = has_columns || IsDropCapPart(*paragraph);
    // The first reason that holds is the one recorded. Text beside it doesn't count in columns or
    // for a capital and its text, which stand side by side by nature.
    if (const char* const reason = paragraph->enclosing_shape        ? "it stands in a shape"
                                   : paragraph->rotation != 0        ? "it is turned"
                                   : has_many_stops && !is_row_alone ? "it has many tab stops"
                                   : paragraph->IsIsolated()         ? "it is isolated"
                                   : !may_have_neighbours && paragraph->HasParagraphBeside()
                                       ? "text stands beside it"
                                       : nullptr)
      MakeAbsolute(*paragraph, reason);
  }
  // Must follow the loop, since a drawing is placed if a placed paragraph is near it, and precede
  // the labels, since drawings that may still flow have none.
  PlaceShapeGroups(false);
  for (zwDocxParagraph* paragraph : paragraphs) {
    if (paragraph->MayFlow() && IsLabelOfDrawing(*paragraph))
      MakeAbsolute(*paragraph, "it labels a drawing");
  }
}

// Without force, decided groups keep their tag. With it, those that flow are asked again, which
// ResolveOverlaps needs after it has placed more text.
void zwDocxPageLayout::PlaceShapeGroups(bool force) {
  // One distance for the whole page, taken from its largest text: a character width of 110 gives
  // 330, a line pitch of 280 gives 140, so 330 is used. Without paragraphs it is 0.
  int reach = 0;
  for (const zwDocxParagraph* paragraph : paragraphs)
    reach = std::max({reach, 3 * paragraph->character_width, paragraph->linePitch / 2});
  for (zwDocxShapesGroupWriter* group : groups) {
    if (group->table ||
        (group->groupTag != DocxGroupTag::Undecided && !(force && group->IsFlowTag())))
      continue;
    const auto holds_it = [&](const zwDocxParagraph& paragraph) {
      return paragraph.groupTag == DocxGroupTag::Absolute && !group->IsSeparated(paragraph);
    };
    if (group->IsFullHeight() || paragraphs.Any(group->bounds.Inflated(reach), holds_it))
      MakeAbsolute(*group, "what is beside it stays at its place");
  }
}

// True means that the page is better placed as a whole; the caller has to do it. The answer isn't
// free of effects, as the two attempts to let more flow change tags.
bool zwDocxPageLayout::MakeAllElementsAbsoluteIfNecessary() {
  if (HasColumns()) return false;
  if (DoShapeBandsDominate(elements)) return true;
  const auto may_flow = std::ranges::count_if(elements, &zwDocxElementWriter::MayFlow);
  // Of 20 elements, 4 that may flow are fewer than 16 / 3 = 5, so the page is asked again.
  // Paragraphs are promoted only if that brought nothing, and the areas are compared if either
  // helped.
  if (may_flow < (std::ssize(elements) - may_flow) / 3 && !ReconsiderPlacements() &&
      !PromoteParagraphsToFlow())
    return true;
  std::int64_t placed_area = 0, flowing_area = 0;
  for (const zwDocxElementWriter* element : elements) {
    // A grid that isn't a ruled table counts for neither side, nor does anything as large as the
    // page.
    if (!element->IsFullPage() && (zwDocxIsRuledTable(*element) || !zwDocxIsTableGrid(*element)))
      (element->MayFlow() ? flowing_area : placed_area) += element->bounds.Area();
  }
  return placed_area > 2 * flowing_area;
}

// With little left that flows, each element is asked once more by itself.
bool zwDocxPageLayout::ReconsiderPlacements() {
  // Overwrites earlier decisions except for margins and figures. Whatever isn't a paragraph is
  // placed, so drawings no longer flow after this.
  bool has_flow = false;
  for (zwDocxElementWriter* element : elements) {
    if (element->IsMarginTag() || element->AsFigure()) continue;
    const zwDocxParagraph* const paragraph = element->AsParagraph();
    const bool flows = paragraph && paragraph->rotation == 0 && !paragraph->IsInHeaderZone() &&
                       !paragraph->IsInFooterZone() &&
                       !paragraph->OverlapsShapesGroup(DocxGroupTag::Undecided) &&
                       !paragraph->HasParagraphBeside() &&
                       (paragraph->GetLineCount() > 1 || paragraph->tabStops.empty());
    element->SetGroupTag(flows ? DocxGroupTag::Flow : DocxGroupTag::Absolute,
                         "little flows, so it was asked by itself");
    has_flow = has_flow || flows;
  }
  return has_flow;
}

// Comes after paragraphs have been given their columns, as it compares their parents.
void zwDocxPageLayout::ResolveOverlaps() {
  const auto takes_part = [](const zwDocxParagraph& paragraph) {
    return !paragraph.IsMarginTag() && !paragraph.IsDropCapLetterParagraph();
  };
  bool has_overlaps = false;
  for (zwDocxParagraph* paragraph : paragraphs) {
    if (!takes_part(*paragraph)) continue;
    // Columns stand beside each other, but within one there is room for one paragraph at a time.
    const auto collides = [&](const zwDocxParagraph& other) {
      // The tag of the other isn't asked for, so when two paragraphs collide both can be placed,
      // whichever comes first. Prose that goes around the other is spared.
      return &other != paragraph && takes_part(other) && !paragraph->IsProseAround(other) &&
             paragraph->bounds.OverlapsVerticallyBy(other.bounds, 41) &&
             (!is_multi_column || other.parent == paragraph->parent);
    };
    if (!paragraphs.Any(DocxBox::Band(paragraph->bounds.top, paragraph->bounds.bottom), collides))
      continue;
    MakeAbsolute(*paragraph, "other text lies over it");
    has_overlaps = true;
  }
  // Drawings that were to flow may now stand beside placed text. This has to be done before the
  // next loop, which looks for placed drawings.
  if (has_overlaps) PlaceShapeGroups(true);
  for (zwDocxParagraph* paragraph : paragraphs) {
    // Limited to sections with a single column.
    if (!paragraph->IsFlowTag() || !paragraph->parent || !paragraph->parent->section ||
        paragraph->parent->section->columns.size() != 1)
      continue;
    if (paragraph->OverlapsShapesGroup(DocxGroupTag::Absolute) || paragraph->IsNextToShapesGroup())
      MakeAbsolute(*paragraph, "a drawing lies over it or beside it");
  }
}

// Those of pictures that stay at their place are text like any other there.
void zwDocxPageLayout::ReleaseCaptions() {
  // Needs the final tags of the groups, since a caption stays with a picture that flows in a
  // column and is written with it.
  for (zwDocxShapeWriter* const shape : shapes) {
    if (!shape->caption || (shape->group->IsFlowTag() && shape->group->parent)) continue;
    // The picture lets go of its caption, so that the text belongs to the page alone and isn't
    // written twice.
    zwDocxParagraph& caption = *std::exchange(shape->caption, nullptr);
    caption.SetGroupTag(DocxGroupTag::Absolute, "its picture stays at its place");
    paragraphs.Add(&caption);
    elements.Add(&caption);
  }
}

// Shapes that no paragraph is to be placed by.
void zwDocxPageLayout::SetAside(std::vector<zwDocxShapeWriter*> together) {
  // The group is kept out of the page's groups until TakeBackAsides, so the placement in between
  // doesn't see it.
  zwDocxShapesGroupWriter& group = Make<zwDocxShapesGroupWriter>();
  for (zwDocxShapeWriter* const shape : together)
    group.AddShape(*shape);
  group.SetWrapType(DocxWrapType::UnderText);
  set_aside_.push_back(&group);
}

void zwDocxPageLayout::TakeBackAsides() {
  // Reverses what BuildAside took away: paragraphs return with their runs, groups with their
  // shapes. By now the others are decided, so these can't push them out of the flow.
  for (zwDocxElementWriter* const element : set_aside_) {
    element->SetGroupTag(DocxGroupTag::Absolute, "the page flows past it");
    elements.Add(element);
    if (zwDocxParagraph* const paragraph = element->AsParagraph()) {
      paragraphs.Add(paragraph);
      for (zwDocxTextWriter* const run : paragraph->runs)
        runs.Add(run);
      continue;
    }
    groups.Add(element->AsGroup());
    for (zwDocxShapeWriter* const shape : element->AsGroup()->shapes)
      shapes.Add(shape);
  }
}

// Their parts are elements of the page again, but those of a figure that flows are written with it.
void zwDocxPageLayout::ReleaseFigures() {
  for (zwDocxFigure* const figure : figures_) {
    // A figure that doesn't flow is dissolved and its parts stand for themselves. One that flows
    // stays an element, and its parts keep pointing to it.
    figure->detached = !figure->Flows();
    for (zwDocxElementWriter* const part : figure->parts) {
      part->figure = figure->detached ? nullptr : figure;
      elements.Add(part);
      if (zwDocxParagraph* const paragraph = part->AsParagraph()) {
        paragraphs.Add(paragraph);
      } else {
        groups.Add(part->AsGroup());
      }
    }
  }
  // Removed after the loop, when all parts have been handed over.
  elements.RemoveDetached();
}

// Settles what is still open and then brings back what was held apart, in that order, so that
// tables, wrapping and lists are made from the complete page.
void zwDocxPageLayout::FinalizePlacements() {
  for (zwDocxParagraph* paragraph : paragraphs) {
    zwDocxTextWriter* const text =
        paragraph->IsDropCapLetterParagraph() ? paragraph->FirstRun().dropCapPartner : nullptr;
    if (!text || !text->paragraph) continue;
    // The capital has to belong to the very beginning of its text, not just to some run of it.
    if (paragraph->IsFlowTag() && text->paragraph->IsFlowTag() &&
        text == &text->paragraph->FirstRun())
      continue;
    // A capital drops into its text only while both flow.
    if (!paragraph->IsMarginTag()) MakeAbsolute(*paragraph, "the text of the capital doesn't flow");
    paragraph->FirstRun().dropCapital = false;
    // Both sides of the link are cleared, or the text would still count as half of a pair. Its
    // layout is rebuilt because the capital no longer takes part in it.
    paragraph->FirstRun().dropCapPartner = text->dropCapPartner = nullptr;
    text->paragraph->RebuildLayout();
  }
  // Drawings don't count: a page on which nothing but drawings would flow gets no sections.
  const bool has_flow = std::ranges::any_of(elements, [](const zwDocxElementWriter* element) {
    return (element->AsParagraph() || zwDocxIsRuledTable(*element)) && element->IsFlowTag() &&
           element->parent;
  });
  if (!has_flow) sections.clear();
  // After this, an element that may still flow has a column that holds it. Without any flowing
  // text, drawings are placed as well, even those with a parent.
  for (zwDocxElementWriter* element : elements) {
    if (element->MayFlow() && !(has_flow && element->IsFlowTag() && element->parent))
      MakeAbsolute(*element, "no column has taken it");
  }
  ReleaseCaptions();
  ReleaseFigures();
  TakeBackAsides();
  zwDocxMakeTables(*this);
  if (!is_multi_column) zwDocxTextWrapWriter::AssignTextWrap(*this);
  zwDocxPartGridsByRows(*this);
  package.Lists().RegisterLists(*this);
  // The count is read before the loop, so paragraphs that splitting might add aren't split again.
  // Entries of a table of contents are left whole.
  for (std::size_t i = 0, count = paragraphs.size(); i < count; ++i) {
    if (paragraphs[i]->groupTag != DocxGroupTag::Absolute || paragraphs[i]->tocEntry) continue;
    zwDocxParagraph* const right = paragraphs[i]->SplitColumns();
    if (!right) continue;
    // The right half belongs to the same figure as the left, so that both are treated alike when
    // it is written.
    right->figure = paragraphs[i]->figure;
    elements.Add(right);
  }
}

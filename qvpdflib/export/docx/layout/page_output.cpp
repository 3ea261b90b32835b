#include "export/docx/layout/page_output.h"

#include <algorithm>
#include <span>

#include "export/docx/groups/ruled_table.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"

namespace {

int GetFlowTop(const zwDocxElementWriter& element) {
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  return paragraph ? zwDocxParagraphSetting::GetTop(*paragraph) : element.bounds.top;
}

// The band of the page that a reader gives it.
DocxBox GetFlowSpan(const zwDocxElementWriter& element) {
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  const int top = GetFlowTop(element);
  return DocxBox::Band(top, paragraph ? top + paragraph->GetLineCount() * paragraph->linePitch
                                      : element.bounds.bottom);
}

// What is written by itself: shapes in a line and drop capitals go with their text.
std::vector<zwDocxElementWriter*> GetFlowMembers(const zwDocxSectionColumn& column) {
  std::vector<zwDocxElementWriter*> members;
  for (zwDocxElementWriter* element : column.elements) {
    const zwDocxParagraph* const paragraph = element->AsParagraph();
    const bool goes_with_text = paragraph ? paragraph->IsDropCapLetterParagraph()
                                          : element->GetWrapType() == DocxWrapType::Inline;
    if (element->IsFlowTag() && !goes_with_text) members.push_back(element);
  }
  zwDocxSort(members, zwDocxRowOrder());
  // Text wraps only around what is anchored before it. A table is text itself.
  for (std::size_t i = 1; i < members.size(); ++i) {
    if (members[i]->AsGroup() && !zwDocxIsRuledTable(*members[i]) &&
        members[i - 1]->AsParagraph() && members[i]->bounds.top < members[i - 1]->bounds.bottom)
      std::swap(members[i - 1], members[i]);
  }
  return members;
}

// Lines that run down the page are read from the right, and those that run up from the left. They
// take the places that such lines have among the others.
void OrderUprightLines(std::span<zwDocxElementWriter*> elements, int rotation) {
  const auto runs_so = [=](const zwDocxElementWriter* element) {
    const zwDocxParagraph* const paragraph = element->AsParagraph();
    return paragraph && paragraph->rotation == rotation;
  };
  std::vector<zwDocxElementWriter*> lines;
  std::ranges::copy_if(elements, std::back_inserter(lines), runs_so);
  std::ranges::stable_sort(lines, {}, [=](const zwDocxElementWriter* line) {
    const DocxBox& box = line->bounds;
    return rotation < 0 ? std::pair(-box.right, box.top) : std::pair(box.left, -box.bottom);
  });
  auto next = lines.begin();
  for (zwDocxElementWriter*& element : elements) {
    if (runs_so(element)) element = *next++;
  }
}

int GetFlowTop(const zwDocxSectionWriter& section) {
  int top = DocxBox::unset;
  for (const zwDocxSectionColumn* column : section.columns) {
    for (const zwDocxElementWriter* element : column->elements) {
      if (element->IsFlowTag()) top = std::min(top, GetFlowTop(*element));
    }
  }
  return top;
}

// Whether the next column goes on with the paragraph that ends this one.
bool ContinuesAcross(const zwDocxSectionWriter& section, std::size_t index, int top) {
  const auto before = GetFlowMembers(*section.columns[index]);
  const auto after = GetFlowMembers(*section.columns[index + 1]);
  if (before.empty() || after.size() < 2) return false;
  const zwDocxParagraph *last = before.back()->AsParagraph(), *next = after[0]->AsParagraph();
  if (!last || !next || last->paragraphStyle != next->paragraphStyle || last->tocEntry ||
      next->tocEntry || next->HasMarker() || next->IsDropCapBody() || !next->tabStops.empty())
    return false;
  // It will have the indents and the pitch of its beginning, and start at the column's top.
  const std::vector<DocxBox> areas = section.GetColumnAreas();
  const int step = areas[index + 1].left - areas[index].left;
  if (areas[index + 1].Width() > areas[index].Width() + 2 * last->averageSpaceWidth) return false;
  const int tolerance = 2 * last->averageSpaceWidth;
  if (!zwDocxIsNear(last->bounds.left + step, next->bounds.left, tolerance) ||
      next->bounds.right > last->bounds.right + step + tolerance || next->firstLineIndent != 0 ||
      (next->GetLineCount() > 1 && !zwDocxIsNear(last->linePitch, next->linePitch, 5)) ||
      GetFlowTop(*next) > top + 40)
    return false;
  return !last->EndsSentence() || !next->FirstRun().StartsSentence();
}

}  // namespace

zwDocxPageOutput::zwDocxPageOutput(zwDocxPageLayout& page, zwDocxWriter& out)
    : page_(page), out_(out), paragraphs_(out, page.package) {}

// ---- Sections --------------------------------------------------------------------------

bool zwDocxPageOutput::WriteBody(bool starts_sheet) {
  starts_sheet_ = starts_sheet;
  y_ = page_.page_section.GetContentTop();
  FindCoveredSpans();
  WriteElementsBeforeText();
  const zwDocxSectionWriter* previous = nullptr;
  for (const zwDocxSectionWriter* section : page_.sections) {
    const bool has_columns = section->columns.size() > 1;
    if (previous && previous->columns.size() > 1) EndSection(*std::exchange(previous, nullptr));
    // The space above columns belongs to a section without any.
    const int top = GetFlowTop(*section);
    if (has_columns && top != DocxBox::unset && top - y_ >= 20) {
      y_ += paragraphs_.WriteVerticalSpace(AdvanceTo(top), line_height_);
      if (!previous) previous = &page_.page_section;
    }
    if (previous) EndSection(*previous);
    WriteColumns(*section);
    previous = section;
  }
  WriteAbsoluteElements(DocxGroupTag::HeaderBand);
  WriteAbsoluteElements(DocxGroupTag::Absolute);
  WriteAbsoluteElements(DocxGroupTag::FooterBand);
  return starts_sheet_;
}

void zwDocxPageOutput::EndSection(const zwDocxSectionWriter& section) {
  paragraphs_.OpenEmptyParagraph(1);
  section.WriteSectionProperties(out_, std::exchange(starts_sheet_, false));
  out_.CloseElement(DocxElement::ParagraphProperties);
  out_.CloseElement(DocxElement::Paragraph);
}

void zwDocxPageOutput::WriteLastSection(bool starts_sheet, bool ends_document) {
  const zwDocxSectionWriter& last =
      page_.sections.empty() ? page_.page_section : *page_.sections.back();
  // Frames need a paragraph after them that holds them on this page, as an empty page does.
  paragraphs_.OpenEmptyParagraph(1);
  out_.CloseElement(DocxElement::ParagraphProperties);
  page_.package.Links().BeginPageHere(out_);
  if (!ends_document && !page_.options.UsePageBreaks && !page_.sections.empty()) {
    out_.OpenElement(DocxElement::Run);
    out_.WriteEmptyElement("w:lastRenderedPageBreak");
    out_.CloseElement(DocxElement::Run);
  }
  out_.CloseElement(DocxElement::Paragraph);
  starts_sheet_ = starts_sheet;
  if (ends_document) {
    last.WriteSectionProperties(out_, starts_sheet);
  } else {
    EndSection(last);
  }
}

void zwDocxPageOutput::WriteColumns(const zwDocxSectionWriter& section) {
  const int top = y_;
  int bottom = y_;
  const std::vector<DocxBox> areas = section.GetColumnAreas();
  bool continues = false;
  for (std::size_t i = 0; i < section.columns.size(); ++i) {
    y_ = top;
    needs_line_ = section.columns.size() > 1;
    WriteColumn(*section.columns[i], areas[i], continues);
    bottom = std::max(bottom, y_);
    const bool is_last = i + 1 == section.columns.size();
    continues = !is_last && ContinuesAcross(section, i, top);
    if (continues) {
      paragraphs_.WriteBlankBefore(*GetFlowMembers(*section.columns[i + 1])[0]->AsParagraph());
    } else {
      paragraphs_.EndParagraph();
    }
    if (!is_last && page_.options.UseColumnBreaks) WriteColumnBreak();
  }
  y_ = bottom;
}

void zwDocxPageOutput::WriteColumnBreak() {
  const bool is_in_paragraph = out_.Top() == DocxElement::Paragraph;
  if (!is_in_paragraph) {
    paragraphs_.OpenEmptyParagraph(1);
    out_.CloseElement(DocxElement::ParagraphProperties);
  }
  out_.OpenElement(DocxElement::Run);
  out_.WriteEmptyElement("w:br", {{"w:type", "column"}});
  out_.CloseElement(DocxElement::Run);
  if (!is_in_paragraph) out_.CloseElement(DocxElement::Paragraph);
}

// ---- The flow --------------------------------------------------------------------------

void zwDocxPageOutput::WriteColumn(const zwDocxSectionColumn& column, const DocxBox& area,
                                   bool continues) {
  const std::vector<zwDocxElementWriter*> members = GetFlowMembers(column);
  for (std::size_t i = 0; i < members.size(); ++i) {
    zwDocxElementWriter* const element = members[i];
    // The line below a drawing may reach into it.
    const int next = i + 1 < members.size() ? GetFlowTop(*members[i + 1]) : DocxBox::unset;
    const int bottom = std::min(element->bounds.bottom, next);
    if (std::exchange(continues, false)) {
      const zwDocxParagraphSetting setting(*element->AsParagraph());
      paragraphs_.WriteContinuation(setting);
      y_ += setting.GetHeight();
    } else if (zwDocxParagraph* const paragraph = element->AsParagraph()) {
      WriteFlowParagraph(*paragraph, area);
    } else if (const zwDocxFigure* const figure = element->AsFigure()) {
      WriteFigure(*figure, area, bottom);
    } else {
      WriteFlowGroup(*element->AsGroup(), area, bottom);
    }
  }
}

void zwDocxPageOutput::WriteFlowParagraph(zwDocxParagraph& paragraph, const DocxBox& area) {
  zwDocxParagraphSetting setting(paragraph);
  int top = setting.GetTop();
  if (paragraph.lines[0].wrap) top -= paragraph.lines[0].wrap->extent;
  // Near the end of the page, a point too high is better than a page more.
  if (top > page_.PageHeight() - page_.PageHeight() / 5 && top - y_ > 20) top -= 20;
  const int space_before = AdvanceTo(top);
  // Lines that stand closer than their height would push each other down the page.
  if (y_ > top && setting.line_count == 1)
    setting.line_pitch -= std::min((y_ - top) * 5 / 4, setting.line_pitch / 4);
  if (paragraph.IsDropCapBody())
    paragraphs_.WriteDropCap(*paragraph.FirstRun().dropCapPartner->paragraph, paragraph);
  paragraphs_.WriteFlowing(setting, area, space_before);
  y_ += space_before + setting.GetHeight();
  line_height_ = std::max(paragraph.linePitch, 120);
}

void zwDocxPageOutput::WriteFlowTable(const DocxTable& table, const DocxBox& area) {
  // Two tables without a paragraph between them would become one.
  const int gap = std::max(AdvanceTo(table.bounds.top), 6);
  y_ += paragraphs_.WriteVerticalSpace(gap, std::min(gap, line_height_));
  table.Write(out_, paragraphs_, area.left);
  y_ = std::max(y_, table.bounds.top) + table.bounds.Height();
}

void zwDocxPageOutput::WriteFlowGroup(const zwDocxShapesGroupWriter& group, const DocxBox& area,
                                      int bottom) {
  if (group.table) return WriteFlowTable(*group.table, area);
  int height = 1;
  if (page_.HasBandForItself(group)) {
    y_ += paragraphs_.WriteVerticalSpace(AdvanceTo(group.bounds.top), line_height_);
    height = GetHeightOfDrawing(bottom);
  }
  paragraphs_.OpenLineOfDrawing(height);
  const qvPoint origin{area.left, y_};
  for (const zwDocxShapeWriter* shape : group.shapes) {
    shape->WriteAnchored(out_, false,
                         {shape->bounds.left - origin.x, shape->bounds.top - origin.y});
    if (shape->caption) paragraphs_.WriteCaption(*shape, origin);
  }
  out_.CloseElement(DocxElement::Paragraph);
  y_ += height;
}

// Of the line that holds it. One that reaches down to the paper's edge may hang out of its line.
int zwDocxPageOutput::GetHeightOfDrawing(int bottom) const {
  return std::max(std::min(bottom, page_.PageHeight() - page_.room_at_end) - y_, 1);
}

// It hangs on a line of its own height, which goes to the next page as a whole.
void zwDocxPageOutput::WriteFigure(const zwDocxFigure& figure, const DocxBox& area, int bottom) {
  y_ += paragraphs_.WriteVerticalSpace(AdvanceTo(figure.bounds.top), line_height_);
  const int height = GetHeightOfDrawing(bottom);
  const qvPoint origin{area.left, y_};
  paragraphs_.OpenLineOfDrawing(height);
  for (zwDocxElementWriter* const part : page_.elements) {
    if (part->figure != &figure) continue;
    if (zwDocxParagraph* const words = part->AsParagraph()) {
      paragraphs_.WriteLabel(zwDocxParagraphSetting(*words), origin);
      continue;
    }
    for (const zwDocxShapeWriter* const shape : part->AsGroup()->shapes)
      shape->WriteAnchored(out_, false,
                           {shape->bounds.left - origin.x, shape->bounds.top - origin.y});
  }
  out_.CloseElement(DocxElement::Paragraph);
  y_ += height;
}

int zwDocxPageOutput::AdvanceTo(int y) {
  bool is_below_frame = false;
  for (; next_covered_ < covered_.size() && covered_[next_covered_].top < y; ++next_covered_) {
    const DocxBox& frame = covered_[next_covered_];
    if (frame.bottom <= y_) continue;
    // The next line doesn't fit into the little that is left, and goes below the frame.
    WriteSpacer(frame.top - y_ - 5);
    y_ = frame.bottom;
    is_below_frame = needs_line_ = true;
  }
  const int gap = std::max(y - y_, 0);
  if (!std::exchange(needs_line_, false)) return gap;
  if (gap < 20) return is_below_frame ? 0 : gap;
  const int line = std::min(gap, line_height_);
  y_ += paragraphs_.WriteVerticalSpace(line, line);
  return gap - line;
}

void zwDocxPageOutput::WriteSpacer(int height) {
  const int line = std::exchange(needs_line_, false) ? std::min(height, line_height_) : 0;
  paragraphs_.WriteVerticalSpace(line, line);
  paragraphs_.WriteVerticalSpace(height - line, line_height_);
}

// ---- What stays at its place -----------------------------------------------------------

// Text goes around a frame only where the page has none at its height: it would be pushed away. So
// would the empty paragraphs that hold the frames, and these get lost when no other text is there.
bool zwDocxPageOutput::DisplacesText(const zwDocxElementWriter& element) const {
  if (element.groupTag != DocxGroupTag::Absolute || element.figure || page_.is_multi_column ||
      flowing_.empty() || page_.IsSetAside(element))
    return false;
  const DocxBox frame = GetFlowSpan(element);
  const DocxBox& body = page_.page_section.contentBox;
  // At the edges of the body, readers don't agree on what has to make way.
  if (frame.top < body.top + 240 || frame.bottom + 120 > body.bottom ||
      body.HorizontalOverlap(element.bounds) == 0)
    return false;
  // A coloured row is higher than its words, and would go below the frame as a whole.
  const bool is_at_table = std::ranges::any_of(page_.groups, [&](const auto* group) {
    return group->table && group->table->bounds.Overlaps(frame.Inflated(20));
  });
  if (is_at_table) return false;
  return !flowing_.Any(frame.Inflated(600), [&](const zwDocxElementWriter& other) {
    return GetFlowSpan(other).Overlaps(frame.Inflated(20));
  });
}

void zwDocxPageOutput::FindCoveredSpans() {
  flowing_.SetPageSize(page_.PageWidth(), page_.PageHeight());
  for (zwDocxParagraph* paragraph : page_.paragraphs) {
    if (paragraph->IsFlowTag()) flowing_.Add(paragraph);
  }
  for (const zwDocxShapesGroupWriter* group : page_.groups) {
    if (group->table) group->table->AddParagraphsTo(flowing_);
  }
  for (const zwDocxElementWriter* element : page_.elements) {
    const zwDocxShapesGroupWriter* const group = element->AsGroup();
    if ((group ? IsFramed(*group) && !group->hyperlink : !element->IsQuarterTurn()) &&
        DisplacesText(*element))
      covered_.push_back(GetFlowSpan(*element));
  }
  std::ranges::sort(covered_, {}, &DocxBox::top);
}

void zwDocxPageOutput::WriteHolderOfFrames() {
  out_.CloseElement(DocxElement::Paragraph);
  paragraphs_.OpenHolder();
  out_.CloseElement(DocxElement::Paragraph);
}

// They hang on the first text of the page, so they stay when a reader or a writer needs more room
// for the rest. What stands below all text is read last.
void zwDocxPageOutput::WriteElementsBeforeText() {
  // After a break they would hang on the page before.
  if (page_.sections.empty() || paragraphs_.breaks_page) return;
  for (const zwDocxElementWriter* text : flowing_)
    end_of_text_ = std::max(end_of_text_, text->bounds.bottom);
  const auto is_before = [&](const zwDocxElementWriter& element) { return IsBeforeText(element); };
  const int holders = paragraphs_.GetHolderCount();
  // Some readers leave the picture of a bullet in the first paragraph when that is a frame.
  if (page_.package.Lists().HasPictures() &&
      std::ranges::any_of(page_.elements, [&](const auto* element) { return is_before(*element); }))
    WriteHolderOfFrames();
  WritePlacedElements(is_before);
  y_ += paragraphs_.GetHolderCount() - holders;
}

bool zwDocxPageOutput::IsBeforeText(const zwDocxElementWriter& element) const {
  const bool may_hang_on_text =
      element.groupTag == DocxGroupTag::Absolute || element.groupTag == DocxGroupTag::HeaderBand;
  return may_hang_on_text && end_of_text_ > 0 &&
         (page_.IsSetAside(element) || element.bounds.top < end_of_text_);
}

void zwDocxPageOutput::WriteAbsoluteElements(DocxGroupTag tag) {
  WritePlacedElements([&](const zwDocxElementWriter& element) {
    return element.groupTag == tag && !IsBeforeText(element);
  });
}

void zwDocxPageOutput::WritePlacedElements(
    const std::function<bool(const zwDocxElementWriter&)>& test) {
  std::vector<zwDocxElementWriter*> placed;
  std::ranges::copy_if(page_.elements, std::back_inserter(placed),
                       [&](const auto* element) { return !element->figure && test(*element); });
  for (const int rotation : {-90, 90})
    OrderUprightLines(placed, rotation);
  // Frames hang on the next paragraph that is none. Readers give up on one that holds hundreds.
  constexpr int most_on_one_paragraph = 20;
  int frames = 0;
  std::size_t written = 0;
  bool is_late = false;
  for (zwDocxElementWriter* const element : placed) {
    zwDocxParagraph* const paragraph = element->AsParagraph();
    // An entry of a table of contents may have the end of its field.
    is_late = is_late || !page_.HasTimeFor(written++);
    if (is_late && !(paragraph && paragraph->tocEntry)) continue;
    if (paragraph) {
      paragraphs_.WritePlaced(zwDocxParagraphSetting(*paragraph), DisplacesText(*paragraph));
      if (++frames % most_on_one_paragraph == 0) WriteHolderOfFrames();
    } else {
      WriteAbsoluteGroup(*element->AsGroup());
    }
  }
  out_.CloseElement(DocxElement::Paragraph);
}

bool zwDocxPageOutput::IsFramed(const zwDocxShapesGroupWriter& group) const {
  const bool fits = group.Width() <= page_.PageWidth() && group.Height() <= page_.PageHeight();
  return page_.options.UseFramesForShapeGroups &&
         (fits || group.shapes.size() == 1 || group.shapes[0]->IsPicture());
}

void zwDocxPageOutput::WriteAbsoluteGroup(const zwDocxShapesGroupWriter& group) {
  const zwDocxOptions& options = page_.options;
  // The scan behind recognised text.
  if (options.OCRFromPDFRenderingMode == 2 && page_.has_invisible_text && group.IsFullPage())
    return;
  constexpr char comment[] = "Spacing and indentation for shape...";
  const bool is_drawing_ml =
      options.UseDrawingMLForImages && group.shapes.size() == 1 && group.shapes[0]->IsPicture();
  const bool is_framed = !is_drawing_ml && IsFramed(group);
  if (is_framed) {
    out_.CloseElement(DocxElement::Paragraph);
    out_.OpenElement(DocxElement::Paragraph);
    out_.OpenElement(DocxElement::ParagraphProperties);
    // A link in a frame of its size couldn't be clicked on.
    const int height = std::min(group.Height(), page_.PageHeight() - 1);
    out_.WriteEmptyElement("w:framePr", {{"w:x", std::max(group.bounds.left, 1)},
                                         {"w:y", std::max(group.bounds.top, 1)},
                                         {"w:w", group.hyperlink ? 1 : group.Width()},
                                         {"w:h", group.hyperlink ? 1 : height},
                                         {"w:hRule", "exact"},
                                         {"w:hAnchor", "page"},
                                         {"w:vAnchor", "page"},
                                         {"w:wrap", DisplacesText(group) ? "notBeside" : "none"},
                                         {"w:anchorLock", 1}});
    out_.WriteComment(comment);
    paragraphs_.WriteSpacing(1);
    out_.CloseElement(DocxElement::ParagraphProperties);
  } else if (out_.Top() != DocxElement::Paragraph) {
    paragraphs_.OpenHolder(comment);
  }
  for (const zwDocxShapeWriter* shape : group.shapes) {
    if (is_drawing_ml) {
      shape->WriteDrawingMLAnchor(out_);
    } else {
      shape->WriteAnchored(out_, true, {shape->bounds.left, shape->bounds.top});
    }
  }
  if (is_framed) out_.CloseElement(DocxElement::Paragraph);
}

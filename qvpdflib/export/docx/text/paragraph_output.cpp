/*
 * Writes paragraphs of laid-out text as WordprocessingML, either in the flow of a column, in
 * frames or in VML text boxes placed on the page. A paragraph begins with its properties, which
 * the callers write in the order the schema asks for, then close before any run goes out. For
 * flowing and framed text, open_ remembers the paragraph still open, so that more runs can join it
 * and the next paragraph can end it first. Paragraphs that merely hold drawings or boxes are not
 * recorded there. Text in boxes and frames shares one path for its properties and runs, with
 * positions taken relative to the box.
 */
#include "export/docx/text/paragraph_output.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/vml.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/run_output.h"
#include "export/docx/text/text_ground.h"

namespace {

// Turns zero into no value, so that WriteIndents gives a number for at most one of the two
// first-line attributes.
std::optional<int> UnlessZero(int value) {
  return value != 0 ? std::optional(value) : std::nullopt;
}

// The frame must take in a hanging first line, which starts outside the text's own edge: with left
// 1000 and a first-line indent of -300, the frame starts at 700. Text from the right hangs out on
// the right instead. The width is at least 1, and the larger of the two line counts sets the
// height.
DocxBox GetPlacedFrame(const zwDocxParagraphSetting& setting) {
  const int hanging = std::max(-setting.first_line_indent, 0);
  const int left = std::max(setting.left - (setting.is_from_right ? 0 : hanging), 0);
  const int right = std::max(setting.right + (setting.is_from_right ? hanging : 0), left + 1);
  const int top = std::max(setting.GetTop(), 0);
  const int lines = std::max(setting.line_count, setting.paragraph.GetLineCount());
  return {left, top, right, top + lines * setting.line_pitch};
}

}  // namespace

// ---- Properties ------------------------------------------------------------------------

void zwDocxParagraphOutput::OpenProperties(const zwDocxParagraph& paragraph) {
  // The previous paragraph has to end before the table of contents entry writes what precedes its
  // own. The properties are left open here, and the caller must add to them and close them.
  EndParagraph();
  if (paragraph.tocEntry) paragraph.tocEntry->WriteBefore(out_);
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WritePageBreak();
  open_ = &paragraph;
}

void zwDocxParagraphOutput::WritePageBreak() {
  // The exchange clears the request, so one page break goes to the first paragraph that asks and
  // is not repeated on the next.
  if (std::exchange(breaks_page, false)) out_.WriteEmptyElement("w:pageBreakBefore");
}

void zwDocxParagraphOutput::EndParagraph() {
  // Does nothing unless OpenProperties recorded a paragraph, so it may be called repeatedly.
  // Holders and lines of drawing are not recorded and stay open.
  if (!open_) return;
  out_.CloseElement(DocxElement::Paragraph);
  if (open_->tocEntry) open_->tocEntry->WriteAfter(out_);
  open_ = nullptr;
}

void zwDocxParagraphOutput::WriteSpacing(int line, int before, bool is_exact, int after) {
  out_.WriteEmptyElement("w:spacing", {{"w:line", std::max(line, 1)},
                                       {"w:lineRule", is_exact ? "exact" : "atLeast"},
                                       {"w:before", before},
                                       {"w:after", after}});
}

void zwDocxParagraphOutput::WriteTabs(const zwDocxParagraphSetting& setting, const DocxBox& area) {
  if (setting.paragraph.tocEntry) return setting.paragraph.tocEntry->WriteTabs(out_, area.left);
  if (setting.tab_stops.empty()) return;
  out_.OpenElement(DocxElement::Tabs);
  // Works on a copy, as stops are stored as places on the page but written as distances from the
  // edge where lines begin. In an area from 1000 to 9000, a stop at 3000 becomes 2000, or 6000 for
  // text from the right.
  std::vector<zwDocxParagraphSetting::TabStop> stops = setting.tab_stops;
  for (auto& stop : stops)
    stop.place = setting.is_from_right ? area.right - stop.place : stop.place - area.left;
  // Sorted after the conversion, because measuring from the right reverses the order.
  std::ranges::stable_sort(stops, {}, &zwDocxParagraphSetting::TabStop::place);
  for (const auto& [place, is_end] : stops)
    out_.WriteEmptyElement("w:tab", {{"w:val", is_end ? "end" : "start"}, {"w:pos", place}});
  out_.CloseElement(DocxElement::Tabs);
}

void zwDocxParagraphOutput::WriteIndents(const zwDocxParagraphSetting& setting,
                                         const DocxBox& area) {
  const int first = setting.first_line_indent;
  int before = setting.left - area.left, after = area.right - setting.right;
  // For text from the right, w:left stands for the edge where lines begin, so the two distances
  // change places.
  if (setting.is_from_right) std::swap(before, after);
  out_.WriteEmptyElement("w:ind", {{"w:firstLine", UnlessZero(std::max(first, 0))},
                                   {"w:hanging", UnlessZero(std::max(-first, 0))},
                                   {"w:left", before},
                                   {"w:right", after}});
}

void zwDocxParagraphOutput::WriteJustification(DocxAlignment alignment, bool is_from_right) {
  // The numeric value of the alignment is the index here, so the order must match the enumeration.
  constexpr std::string_view names[] = {"", "left", "right", "both", "center", "distribute"};
  // The names stand for the edges where lines begin and end.
  if (is_from_right && alignment == DocxAlignment::Left) {
    alignment = DocxAlignment::Right;
  } else if (is_from_right && alignment == DocxAlignment::Right) {
    alignment = DocxAlignment::Left;
  }
  out_.WriteValue("w:jc", names[static_cast<std::size_t>(alignment)]);
}

void zwDocxParagraphOutput::WriteOutlineLevel(const zwDocxParagraph& paragraph) {
  // Levels count from 1 here and from 0 in the format: level 1 is written as 0, and 0 means the
  // paragraph is no heading.
  if (paragraph.outline_level > 0) out_.WriteValue("w:outlineLvl", paragraph.outline_level - 1);
}

// ---- Kinds of paragraphs ---------------------------------------------------------------

void zwDocxParagraphOutput::WriteFlowing(const zwDocxParagraphSetting& setting,
                                         const DocxBox& column, int space_before, int space_after) {
  const zwDocxParagraph& paragraph = setting.paragraph;
  // The paragraph stays open after its runs, so WriteContinuation can add to it until something
  // calls EndParagraph.
  OpenProperties(paragraph);
  if (paragraph.IsMarkerEnabled()) paragraph.marker->WriteNumPr(out_);
  WriteTabs(setting, column);
  if (setting.soft_hyphens == 0) out_.WriteEmptyElement("w:suppressAutoHyphens");
  // An exact line height would cut off an inline shape taller than the line, so such paragraphs
  // get a minimum height instead.
  const bool holds_shapes = std::ranges::any_of(
      paragraph.runs, [](auto* run) { return run->GetWrapType() == DocxWrapType::Inline; });
  if (setting.is_from_right) out_.WriteEmptyElement("w:bidi");
  WriteSpacing(setting.line_pitch, space_before, !holds_shapes, space_after);
  WriteIndents(setting, column);
  WriteJustification(
      paragraph.StretchesLastLine() ? DocxAlignment::Distributed : paragraph.alignment,
      setting.is_from_right);
  WriteOutlineLevel(paragraph);
  out_.CloseElement(DocxElement::ParagraphProperties);
  package_.Links().AddHeading(out_, paragraph);
  WriteRuns(setting);
}

void zwDocxParagraphOutput::WriteContinuation(const zwDocxParagraphSetting& setting) {
  // Adds runs only: the properties written when the paragraph was opened go on applying.
  WriteRuns(setting);
}

void zwDocxParagraphOutput::WriteBlankBefore(const zwDocxParagraph& next) {
  // Needs an open paragraph. A word that carries on into the next part must not be split by a
  // blank.
  if (qvEndsWithinWord(open_->LastRun().text, next.FirstRun().text)) return;
  zwDocxRunOutput runs(out_, package_, false);
  runs.WriteText(open_->LastRun(), u" ");
  runs.EndRun();
}

void zwDocxParagraphOutput::WriteDropCap(zwDocxParagraph& letter, const zwDocxParagraph& body) {
  // The letter needs a first run with text, and that run's position is changed here before it is
  // written.
  zwDocxTextWriter& run = letter.FirstRun();
  const bool has_descender = zwDocxHasDescender(run.text[0]);
  // Faces tell how far a letter may rise, not the height of a capital.
  const int lines = std::clamp(body.dropCapLines, 1, 10);
  // Guards the index: a letter over three lines is compared with the baseline of body.lines[2],
  // which exists only if the body has three lines.
  if (lines <= body.GetLineCount()) {
    const int below = run.baseline - body.lines[static_cast<std::size_t>(lines - 1)].baseline;
    run.position = has_descender ? -below : below;
  }
  OpenProperties(letter);
  // The gap is measured from the letter's right edge to the body's left edge, and becomes 0 where
  // they overlap.
  out_.WriteEmptyElement("w:framePr",
                         {{"w:dropCap", "drop"},
                          {"w:lines", lines},
                          {"w:hSpace", std::max(body.FirstRun().bounds.left - run.bounds.right, 0)},
                          {"w:wrap", "around"},
                          {"w:hAnchor", "text"},
                          {"w:vAnchor", "text"}});
  // One line of the letter is as tall as all the lines it spans: 3 lines at a pitch of 280 give
  // 840.
  WriteSpacing(lines * body.linePitch);
  WriteJustification(letter.alignment);
  out_.WriteValue("w:textAlignment", "baseline");
  out_.CloseElement(DocxElement::ParagraphProperties);
  zwDocxRunOutput runs(out_, package_);
  runs.Write(run);
  runs.EndRun();
  // The letter must be a paragraph of its own, since a drop cap frame sits beside the paragraph
  // that follows it.
  EndParagraph();
}

void zwDocxParagraphOutput::WritePlaced(const zwDocxParagraphSetting& setting,
                                        bool displaces_text) {
  const zwDocxParagraph& paragraph = setting.paragraph;
  if (paragraph.IsQuarterTurn()) return WriteTurned(setting, nullptr);
  const DocxBox frame = GetPlacedFrame(setting);
  const zwDocxTextGround ground = zwDocxFindTextGround(paragraph, frame);
  // Some readers lose the bookmarks in frames. The links of a table of contents stand in the body.
  const bool is_target =
      std::ranges::any_of(paragraph.runs, [](const auto* run) { return !run->names.empty(); });
  // A box is used where the ground is a drawing or a link leads to the text; otherwise a frame
  // will do, and it can carry a plain colour as shading.
  const bool is_box = (ground.is_drawing || is_target) && !paragraph.tocEntry;
  if (is_box) {
    OpenBoxOnPage(frame);
    out_.OpenElement(DocxElement::Paragraph);
    out_.OpenElement(DocxElement::ParagraphProperties);
  } else {
    // Closes a holder left open by earlier boxes. OpenProperties would not, because holders are
    // not recorded in open_.
    out_.CloseElement(DocxElement::Paragraph);
    OpenProperties(paragraph);
    WriteFrame(frame, displaces_text);
    if (ground.color != qvNoColor)
      out_.WriteEmptyElement("w:shd",
                             {{"w:val", "clear"}, {"w:fill", zwDocxRunColor(ground.color)}});
  }
  WriteTextWithin(frame, setting);
  if (is_box) {
    // Ends the box and the paragraph inside it, while the holder around it stays open for the next
    // box.
    CloseTextBox(displaces_text ? "topAndBottom" : "");
  } else {
    EndParagraph();
  }
}

void zwDocxParagraphOutput::OpenLineOfDrawing(int height) {
  // The paragraph is left open for the drawing without being recorded in open_, so EndParagraph
  // will not close it.
  EndParagraph();
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WritePageBreak();
  WriteSpacing(height);
  out_.CloseElement(DocxElement::ParagraphProperties);
}

void zwDocxParagraphOutput::WriteLabel(const zwDocxParagraphSetting& setting, qvPoint origin) {
  if (setting.paragraph.IsQuarterTurn()) return WriteTurned(setting, &origin);
  const DocxBox frame = GetPlacedFrame(setting);
  // Only the box moves to be relative to the origin. The text below is still measured against the
  // unmoved frame, because the setting holds places on the page: with the origin at 2000, a frame
  // at 2500 gets a margin of 500.
  OpenPlacedBox(frame.Moved(-origin.x, -origin.y), "text", {});
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WriteTextWithin(frame, setting);
  CloseTextBox();
}

void zwDocxParagraphOutput::WriteCaption(const zwDocxShapeWriter& picture, qvPoint origin) {
  const zwDocxParagraphSetting setting(*picture.caption);
  const zwDocxParagraph& caption = setting.paragraph;
  const bool is_centred = caption.alignment == DocxAlignment::Center;
  const int top = setting.GetTop();
  // A centred caption starts at the picture's left edge so that it centres across the picture
  // rather than its own text. A caption reaching further right than the picture widens the box.
  const DocxBox box{is_centred ? picture.bounds.left : setting.left, top,
                    std::max(picture.bounds.right, caption.bounds.right),
                    top + setting.line_count * setting.line_pitch};
  const DocxVmlPlacement placement = picture.PlaceTextBox(box.Moved(-origin.x, -origin.y));
  OpenTextBox(placement.style);
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WriteTextWithin(box, setting);
  CloseTextBox(placement.wrap, placement.text_side);
}

void zwDocxParagraphOutput::WriteTextWithin(const DocxBox& frame,
                                            const zwDocxParagraphSetting& setting) {
  // Expects the properties to be open, closes them and writes the runs; the paragraph itself is
  // left for the caller to end.
  const zwDocxParagraph& paragraph = setting.paragraph;
  WriteTabs(setting, frame);
  if (package_.soft_hyphen_count > 0 && setting.soft_hyphens == 0)
    out_.WriteEmptyElement("w:suppressAutoHyphens");
  if (setting.is_from_right) out_.WriteEmptyElement("w:bidi");
  WriteSpacing(setting.line_pitch);
  // Without a first-line indent the frame's edges serve as the text's edges. With left 1000 and a
  // hang of 300 the frame starts at 700, so both w:left and w:hanging become 300 and the first
  // line begins at the frame's edge.
  if (setting.first_line_indent != 0) WriteIndents(setting, frame);
  WriteJustification(paragraph.alignment, setting.is_from_right);
  WriteOutlineLevel(paragraph);
  out_.CloseElement(DocxElement::ParagraphProperties);
  WriteRuns(setting);
}

void zwDocxParagraphOutput::WriteFrame(const DocxBox& frame, bool displaces_text) {
  // The height is only a minimum, so the frame can grow when a reader sets the text taller.
  out_.WriteEmptyElement("w:framePr", {{"w:x", std::max(frame.left, 1)},
                                       {"w:y", std::max(frame.top, 1)},
                                       {"w:w", frame.Width()},
                                       {"w:h", frame.Height()},
                                       {"w:hAnchor", "page"},
                                       {"w:vAnchor", "page"},
                                       {"w:hRule", "atLeast"},
                                       {"w:wrap", displaces_text ? "notBeside" : "none"}});
}

void zwDocxParagraphOutput::WriteTurned(const zwDocxParagraphSetting& setting,
                                        const qvPoint* origin) {
  const zwDocxParagraph& paragraph = setting.paragraph;
  // The same turn may be given as -90 or 270; other quarter turns run upwards.
  const bool runs_down = paragraph.rotation == -90 || paragraph.rotation == 270;
  DocxBox box = paragraph.bounds;
  // A box with a flow of its own is not told to fit its text, so it needs spare length in case the
  // text sets longer. A space width of 50 and a height of 2000 give 300 + 100 = 400, added where
  // the line ends and kept within the page.
  const int slack = 6 * paragraph.averageSpaceWidth + box.Height() / 20;
  if (runs_down) {
    box.bottom = std::min(box.bottom + slack, paragraph.layout->PageHeight());
  } else {
    box.top = std::max(box.top - slack, 0);
  }
  box.right += 10;
  const std::string_view flow =
      runs_down ? "layout-flow:vertical" : "layout-flow:vertical;mso-layout-flow-alt:bottom-to-top";
  if (origin) {
    // With an origin the box is placed from the open paragraph's text, and without one from the
    // page.
    OpenPlacedBox(box.Moved(-origin->x, -origin->y), "text", flow);
  } else {
    OpenBoxOnPage(box, flow);
  }
  OpenEmptyParagraph(setting.line_pitch);
  out_.WriteComment("Starting a rotated paragraph");
  out_.CloseElement(DocxElement::ParagraphProperties);
  WriteRuns(setting);
  CloseTextBox();
}

// Anchored on the page: within a frame, readers put it wherever they like. Those that follow each
// other hang on one paragraph.
void zwDocxParagraphOutput::OpenBoxOnPage(const DocxBox& box, std::string_view flow) {
  EndParagraph();
  // After a box is closed its holder is on top again, so the next box reuses it instead of adding
  // another paragraph.
  if (out_.Top() != DocxElement::Paragraph) OpenHolder();
  OpenPlacedBox(box, "page", flow);
}

// Relative to the page, or to the text of the open paragraph.
void zwDocxParagraphOutput::OpenPlacedBox(const DocxBox& box, std::string_view anchor,
                                          std::string_view flow) {
  const std::string place(anchor);
  // The same anchor serves both directions, and the box must already be relative to it. Very low
  // boxes are raised to a height of 20.
  const std::string style = "position:absolute;margin-left:" + zwDocxPoints(box.left) +
                            ";margin-top:" + zwDocxPoints(box.top) +
                            ";width:" + zwDocxPoints(box.Width()) +
                            ";height:" + zwDocxPoints(std::max(box.Height(), 20)) +
                            ";mso-position-horizontal-relative:" + place +
                            ";mso-position-vertical-relative:" + place + ";z-index:1";
  OpenTextBox(style, flow);
}

// Without a fill, in the open paragraph.
void zwDocxParagraphOutput::OpenTextBox(std::string_view style, std::string_view flow) {
  // Leaves its elements open around the content. Each call needs a paragraph inside it and then
  // CloseTextBox.
  out_.OpenElement(DocxElement::Run);
  out_.OpenElement(DocxElement::Picture);
  out_.WriteStartTag("v:rect", {{"style", style}, {"filled", "f"}, {"stroked", "f"}});
  // The style holds either the flow or the request to grow with the text, not both.
  const std::string_view grows = "mso-fit-shape-to-text:t";
  out_.WriteStartTag("v:textbox", {{"style", flow.empty() ? grows : flow}, {"inset", "0,0,0,0"}});
  out_.OpenElement(DocxElement::TextBoxContent);
}

void zwDocxParagraphOutput::CloseTextBox(std::string_view wrap, std::string_view text_side) {
  // Closes in the reverse order of OpenTextBox, beginning with the last paragraph of the content.
  // The outer paragraph remains open, and without a wrap no wrapping element is written.
  out_.CloseElement(DocxElement::Paragraph);
  out_.CloseElement(DocxElement::TextBoxContent);
  out_.WriteEndTag("v:textbox");
  if (!wrap.empty()) out_.WriteEmptyElement("w10:wrap", {{"type", wrap}, {"side", text_side}});
  out_.WriteEndTag("v:rect");
  out_.CloseElement(DocxElement::Picture);
  out_.CloseElement(DocxElement::Run);
}

// Leaves the properties open, so the caller can add to them and must close them before writing
// runs.
void zwDocxParagraphOutput::OpenEmptyParagraph(int height) {
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WriteSpacing(height);
}

void zwDocxParagraphOutput::OpenHolder(const char* comment) {
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  if (comment) out_.WriteComment(comment);
  // The smallest line height keeps the holder from pushing the text below it down noticeably.
  WriteSpacing(1);
  out_.CloseElement(DocxElement::ParagraphProperties);
  ++holders_;
}

int zwDocxParagraphOutput::WriteVerticalSpace(int height, int line_height) {
  constexpr int least = 6;
  // Gaps under 6 are not worth a paragraph. The result is the height really written, so 0 tells
  // the caller that nothing was.
  if (height < least) return 0;
  EndParagraph();
  const int line = std::min(height, line_height);
  out_.OpenElement(DocxElement::Paragraph);
  out_.OpenElement(DocxElement::ParagraphProperties);
  WritePageBreak();
  // The line and the space before it add up to the whole height: 900 with a line height of 240
  // gives a line of 240 after 660, while 100 gives a line of 100 and no space.
  WriteSpacing(line, height - line);
  out_.CloseElement(DocxElement::ParagraphProperties);
  out_.CloseElement(DocxElement::Paragraph);
  return height;
}

// ---- Runs ------------------------------------------------------------------------------

void zwDocxParagraphOutput::WriteRuns(const zwDocxParagraphSetting& setting) {
  using Side = zwDocxTextWrapWriter::Side;
  // An entry of a table of contents writes its own runs, so the items are not used.
  if (setting.paragraph.tocEntry) return setting.paragraph.tocEntry->WriteRuns(out_);
  package_.soft_hyphen_count += setting.soft_hyphens;
  zwDocxRunOutput runs(out_, package_);
  const zwDocxTextWriter* previous = nullptr;
  // What separates two runs comes before the later one, in the order line break, blank, tabs. It
  // is written with the item's spacer run, which must be set whenever any of these is present.
  for (const zwDocxParagraphSetting::Item& item : setting.items) {
    const zwDocxTextWriter& run = *item.run;
    const Side side = run.GetWrapType() == DocxWrapType::Inline ? run.wrap->side : Side::None;
    if (item.breaks_line) runs.WriteLineBreak(*item.spacer);
    if (item.has_blank) runs.WriteText(*item.spacer, u" ");
    for (int tab = 0; tab < item.tabs; ++tab)
      runs.WriteTab(*item.spacer);
    // Shapes on the left or between runs have to be written before the run, and those on the right
    // after it. Shapes in between also get the run before them, which is null for the first item.
    if (side == Side::Left || side == Side::Between)
      run.wrap->WriteInlineShapes(out_, runs, side == Side::Between ? previous : nullptr, &run);
    runs.Write(run);
    if (side == Side::Right) run.wrap->WriteInlineShapes(out_, runs, &run, nullptr);
    previous = &run;
  }
  // The run output lives across all items, so the last run is ended only here, before anything
  // else is written to the paragraph.
  runs.EndRun();
}

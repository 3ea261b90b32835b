/*
 * Chooses how text and drawings share a page, and writes the drawings that stand within a line.
 * DecideWrapType only looks at the lines near a group; AssignWrap then gives the group a writer of
 * that type and fills it in, or turns it back to Behind when the place doesn't suit. Absolute
 * groups take another path, on which just the paragraphs beside them are marked. Lines, baselines
 * and pitches must be known before AssignTextWrap runs, and WriteInlineShapes needs the shapes
 * that PutIntoLine stored.
 */
#include "export/docx/groups/text_wrap_writer.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/run_output.h"

namespace {

using Side = zwDocxTextWrapWriter::Side;

// Inline and TopAndBottom come with both pointers set, and AssignWrap follows them unchecked.
// Behind and Square leave them null.
struct WrapDecision {
  DocxWrapType type = DocxWrapType::Behind;
  zwDocxParagraph* paragraph = nullptr;
  zwDocxTextLine* line = nullptr;
};

// A shape on the baseline may be taller than its line if the space above holds the rest: one of
// 600 in a line of 240 needs more than 360 between bottom_above and the line's bottom. Any other
// shape must lie within the line's own height, give or take 20.
bool StandsInLine(const DocxBox& shape, const zwDocxTextLine& line, int bottom_above) {
  const bool is_clear = std::ranges::none_of(line.runs, [&](const zwDocxTextWriter* run) {
    return run->bounds.HorizontalOverlap(shape) > 30;
  });
  if (!is_clear) return false;
  if (zwDocxIsNear(line.baseline, shape.bottom, 20))
    return line.bounds.bottom - bottom_above > shape.Height() - line.Height();
  return line.bounds.top <= shape.top + 20 && line.bounds.bottom >= shape.bottom - 20;
}

// Text that is only at the right isn't enough for Square.
DocxWrapType DecideBySides(const zwDocxShapesGroupWriter& group) {
  const zwDocxPageLayout& page = *group.layout;
  const DocxBox& box = group.bounds;
  const bool has_text_at_left =
      page.runs.Any({0, box.top, box.left, box.bottom},
                    [&](const zwDocxTextWriter& run) { return run.bounds.right < box.left; });
  return has_text_at_left ? DocxWrapType::Square : DocxWrapType::Behind;
}

WrapDecision DecideWrapType(const zwDocxShapesGroupWriter& group,
                            const std::vector<zwDocxParagraph*>& touching) {
  const DocxWrapType mark = group.GetWrapType();
  if (mark == DocxWrapType::UnderText || group.behind_text) return {};
  const DocxBox& box = group.bounds;
  const bool is_within_text =
      mark == DocxWrapType::BetweenLines || mark == DocxWrapType::BetweenRunsAndLines;
  // A rule or a group of several shapes never goes into a line.
  const bool may_be_inline =
      is_within_text && group.shapes.size() == 1 && !group.shapes[0]->IsRule();
  WrapDecision below{DocxWrapType::TopAndBottom};
  bool is_beside_line = false;
  for (zwDocxParagraph* paragraph : touching) {
    // Starts anew with each paragraph, so a first line is measured from the default margin.
    int bottom_above = zwDocxPageLayout::default_margin;
    for (zwDocxTextLine& line : paragraph->lines) {
      // Comes before the overlap test, which a shape in a gap of this line could meet as well.
      if (may_be_inline && !paragraph->tocEntry && StandsInLine(box, line, bottom_above))
        return {DocxWrapType::Inline, paragraph, &line};
      // Shrunk, so that a box which merely grazes the line doesn't count as touching it.
      const DocxBox core = line.bounds.Inflated(-30);
      if (core.Meets(box)) {
        const bool covers_text = group.layout->runs
                                     .Collect(
                                         box.Inflated(-30), [](auto&) { return true; }, 2)
                                     .size() > 1;
        return {covers_text ? DocxWrapType::Behind : DecideBySides(group)};
      }
      is_beside_line = is_beside_line || core.MeetsVertically(box);
      bottom_above = line.bounds.bottom;
      // A paragraph's first line is passed over; only a gap inside a paragraph can become
      // TopAndBottom.
      if (!below.line && core.top > box.bottom && &line != &paragraph->lines.front())
        below = {DocxWrapType::TopAndBottom, paragraph, &line};
    }
  }
  // One line level with the box rules this out, even if another begins below it.
  if (!is_beside_line && below.line && is_within_text) return below;
  return {DecideBySides(group)};
}

// False when the run at its place has a shape already.
bool PutIntoLine(zwDocxShapesGroupWriter& group, zwDocxParagraph& paragraph, zwDocxTextLine& line) {
  // With run centres at 100 and 300, a shape at 200 goes to the second run as Between. Past the
  // last centre it goes to the last run, so the line must have one.
  const auto after = std::ranges::find_if(line.runs, [&](const zwDocxTextWriter* run) {
    return run->bounds.CenterX() > group.bounds.CenterX();
  });
  zwDocxTextWriter& run = after == line.runs.end() ? *line.runs.back() : **after;
  // Nothing has been changed yet, so the caller can still fall back to Behind.
  if (run.GetWrapType() == DocxWrapType::Inline) return false;
  group.wrap->side = after == line.runs.end()     ? Side::Right
                     : after == line.runs.begin() ? Side::Left
                                                  : Side::Between;
  group.wrap->shapes = group.shapes;
  run.wrap = group.wrap;
  // What rises above four fifths of the pitch: baseline 1000, top 600 and pitch 250 give 400 - 200
  // = 200.
  const int overhang = line.baseline - group.bounds.top - paragraph.linePitch * 4 / 5;
  // Read before the line's writer is replaced, so that the tallest of several shapes in a line
  // counts.
  const int extent = std::max({line.wrap ? line.wrap->extent : 0, overhang, 0});
  line.wrap = &group.layout->MakeWrapWriter(DocxWrapType::Inline);
  line.wrap->extent = extent;
  // The line now begins with the shape, so the indent is measured to its left edge.
  if (&line == &paragraph.lines.front() && group.wrap->side == Side::Left) {
    paragraph.firstLineIndent = std::max(group.bounds.left - paragraph.bounds.left, 0);
  }
  paragraph.ExtendForWrap(group);
  return true;
}

void AssignWrap(zwDocxShapesGroupWriter& group) {
  zwDocxPageLayout& page = *group.layout;
  const std::vector<zwDocxParagraph*> touching =
      page.paragraphs.Collect(group.bounds, [](const auto& any) { return any.IsFlowTag(); });
  const WrapDecision decision = DecideWrapType(group, touching);
  // Must come before PutIntoLine, which fills in the group's writer and shares it with a run.
  group.SetWrapWriterAll(&page.MakeWrapWriter(decision.type));
  zwDocxTextWrapWriter& wrap = *group.wrap;
  if (wrap.type == DocxWrapType::Inline) {
    if (!PutIntoLine(group, *decision.paragraph, *decision.line)) wrap.type = DocxWrapType::Behind;
  } else if (wrap.type == DocxWrapType::TopAndBottom) {
    decision.line->wrap = &page.MakeWrapWriter(DocxWrapType::TopAndBottom);
    decision.line->wrap->extent = std::max(decision.line->pitch - decision.paragraph->linePitch, 0);
  } else if (wrap.type == DocxWrapType::Square) {
    // What lies within a line, like a drawn underscore, would push that line's text aside; and
    // between two groups a reader would find no room for any.
    DocxBox drawn;  // without its caption, which may stand close to the text below
    for (const zwDocxShapeWriter* const shape : group.shapes)
      drawn = drawn.United(shape->bounds);
    // Groups lower than 120 twips, or 6 points, don't push text aside either.
    if (page.runs.Any(drawn.Inflated(40)) || group.Height() < 120 ||
        page.groups.Any(DocxBox::Band(group.bounds.top, group.bounds.bottom),
                        [&](const auto& other) { return &other != &group; })) {
      wrap.type = DocxWrapType::Behind;
      return;
    }
    wrap.box = group.bounds;
    const auto find_text = [&](int left, int right) {
      return page.runs.Collect({left, wrap.box.top, right, wrap.box.bottom});
    };
    const std::vector<zwDocxTextWriter*> behind = find_text(wrap.box.right, page.PageWidth());
    // Square was chosen because of text at the left, so only the right is in question; with text
    // there too, the side stays None.
    if (behind.empty()) wrap.side = Side::Left;
    constexpr int widest_distance = 360;
    wrap.distance = widest_distance;
    for (const zwDocxTextWriter* run : find_text(0, wrap.box.left))
      wrap.distance = std::min(wrap.distance, std::max(wrap.box.left - run->bounds.right, 0));
    for (const zwDocxTextWriter* run : behind)
      wrap.distance = std::min(wrap.distance, std::max(run->bounds.left - wrap.box.right, 0));
    // The last word wraps when a reader's face is wider by a hair.
    constexpr int play = 60;
    // Gaps of 200 and 150 give 150 - 60 = 90, while a gap of 40 gives 0 and never less.
    wrap.distance -= std::min(wrap.distance, play);
    for (zwDocxParagraph* paragraph : touching)
      paragraph->wrap = &wrap;
  }
}

// Lines that pass a drawing on both sides may be two frames.
void MarkFramesBeside(const zwDocxShapesGroupWriter& group) {
  const std::vector<zwDocxParagraph*> touching = group.layout->paragraphs.Collect(
      group.bounds, [](const auto& any) { return any.groupTag == DocxGroupTag::Absolute; });
  if (touching.empty() || DecideWrapType(group, touching).type != DocxWrapType::Square) return;
  // These writers carry only the type, one for each paragraph, and the group's own wrap stays as
  // it was.
  for (zwDocxParagraph* paragraph : touching)
    paragraph->wrap = &group.layout->MakeWrapWriter(DocxWrapType::Square);
}

}  // namespace

void zwDocxTextWrapWriter::AssignTextWrap(zwDocxPageLayout& layout) {
  // The order of groups matters: the first to claim a run stays inline, and a later one at the
  // same run goes behind.
  for (zwDocxShapesGroupWriter* group : layout.groups) {
    if (group->IsFlowTag() && !group->table) AssignWrap(*group);
    if (group->groupTag == DocxGroupTag::Absolute) MarkFramesBeside(*group);
  }
}

void zwDocxTextWrapWriter::WriteInlineShapes(zwDocxWriter& out, zwDocxRunOutput& runs,
                                             const zwDocxTextWriter* before,
                                             const zwDocxTextWriter* after) const {
  // One blank stands between the two runs already.
  if (before) {
    // With text on both sides, a gap of 200 and a blank of 60 leave 140 to fill. The blank is
    // taken off here only, not again after the shapes.
    const int written = after ? before->metrics.blank : 0;
    runs.WriteFiller(*before, shapes.front()->bounds.left - before->bounds.right - written);
  }
  // The shapes are runs of their own, so the open one has to end first.
  runs.EndRun();
  for (const zwDocxShapeWriter* shape : shapes)
    shape->WriteAnchored(out, false, {});
  if (after) runs.WriteFiller(*after, after->bounds.left - shapes.back()->bounds.right);
}

// Gathers the runs of a page into paragraphs, line by line from the top.
#include <unordered_set>

#include "export/docx/layout/asides.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/layout/recognised_rows.h"
#include "export/docx/layout/table_lines.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"

namespace {

using enum DocxContinuation::Answer;

// Takes the runs one at a time and either adds each to an open paragraph or starts a new one. The
// paragraphs it keeps open are ordered by when they last grew, so the search begins with the
// likeliest.
class ParagraphBuilder {
 public:
  explicit ParagraphBuilder(zwDocxPageLayout& page) : page_(page) {}

  // The runs have to come in line order, as BuildParagraphs sorts them, because a run is compared
  // with what has been built so far and is not moved later on.
  void AttachRunToParagraph(zwDocxTextWriter& run) {
    MarkShapeUnder(run);
    zwDocxParagraph* const found = FindParagraph(run);
    zwDocxParagraph& paragraph = found ? *found : StartParagraph(run);
    paragraph.AddRun(run);
    page_.package.Lists().ConfirmParagraphLabel(paragraph);
    page_.paragraphs.Refresh(paragraph.indexInPage);
    // Erasing first keeps the limit from dropping a paragraph without need: with 24 open and this
    // one among them, 23 remain and none is given up. If it is new, the front goes, which is the
    // one that has gone longest without growing. It stays on the page but takes no more runs
    // through this search.
    std::erase(open_, &paragraph);
    if (open_.size() == most_open) open_.erase(open_.begin());
    open_.push_back(&paragraph);
  }

 private:
  // No page has more paragraphs side by side; on a map the search must end somewhere.
  static constexpr std::size_t most_open = 24;

  // Both the shape and the run are marked, so that neither pushes the other away. A shape as large
  // as the page is left out, or every run on a coloured page would be marked.
  void MarkShapeUnder(zwDocxTextWriter& run) const {
    zwDocxShapeWriter* const under = page_.shapes.FindFirst(run.bounds, [&](const auto& shape) {
      return shape.bounds.Overlaps(run.bounds) && !shape.IsFullPage();
    });
    if (!under) return;
    under->SetWrapType(DocxWrapType::UnderText);
    run.SetWrapType(DocxWrapType::UnderText);
  }

  // Goes from the paragraph that grew last to older ones. The search ends with a paragraph when
  // one takes the run or the rules answer Joins. It ends with null, so that a new paragraph
  // begins, on StartsParagraph, at an older paragraph in line with the run, or when none is left.
  zwDocxParagraph* FindParagraph(zwDocxTextWriter& run) const {
    run.join_reason = "no text stands before it";
    int nearest = DocxBox::unset;
    for (auto candidate = open_.rbegin(); candidate != open_.rend(); ++candidate) {
      zwDocxParagraph& paragraph = **candidate;
      paragraph.Measure();
      if (paragraph.TryAttachRun(run)) {
        run.join_reason = "it lies within the paragraph";
        return &paragraph;
      }
      const DocxContinuation continuation = run.ContinuesParagraph(paragraph);
      const int distance =
          run.bounds.HorizontalGap(paragraph.bounds) + run.bounds.VerticalGap(paragraph.bounds);
      // The reason kept is that of the nearest refusal, not of the last one. If paragraphs refuse
      // at distances of 300, 120 and 500, the reason of the second stays. A paragraph that joins
      // overrides it at any distance.
      if (continuation.answer == Joins || distance < nearest) {
        run.join_reason = continuation.reason;
        nearest = distance;
      }
      // Applied to refusals as well, and before the answer is acted upon, so a paragraph that was
      // passed over may be affected too.
      continuation.Apply(run, paragraph);
      if (continuation.answer == Joins) return &paragraph;
      if (continuation.answer == StartsParagraph) break;
      // The paragraph that grew last is exempt, so being in line with it doesn't end the search.
      // For an older one it does, and what lies behind that one isn't asked.
      if (candidate != open_.rbegin() && paragraph.IsInLineWith(run)) break;
    }
    return nullptr;
  }

  // The distance is measured from the last run of the paragraph before it in the page's list,
  // which needn't be the one that grew last. In columns that paragraph may stand in another
  // column, so the distance is left alone.
  zwDocxParagraph& StartParagraph(const zwDocxTextWriter& run) {
    zwDocxParagraph& paragraph = page_.Make<zwDocxParagraph>();
    paragraph.drawOrder = run.drawOrder;
    // Read before Add, so it is the place that the paragraph is about to get at the end.
    // AttachRunToParagraph refreshes the list by this index.
    paragraph.indexInPage = page_.paragraphs.size();
    if (!page_.paragraphs.empty() && !run.IsInColumns())
      paragraph.baseline_distance = run.baseline - page_.paragraphs.back()->LastRun().baseline;
    page_.paragraphs.Add(&paragraph);
    return paragraph;
  }

  zwDocxPageLayout& page_;
  std::vector<zwDocxParagraph*> open_;  // the one that grew last is the last
};

// The line of a paragraph that has a gap where the sign stands; null without one.
const zwDocxTextLine* FindLineAround(const zwDocxParagraph& paragraph,
                                     const zwDocxTextWriter& sign) {
  // The line has to reach past the sign on both sides and share more than a third of the lower
  // height with it: for heights of 240 and 120, more than 40. A run that covers the sign by more
  // than 20 units means that there is no gap.
  const DocxBox& box = sign.bounds;
  const auto is_around = [&](const zwDocxTextLine& line) {
    return line.bounds.left < box.left && line.bounds.right > box.right &&
           line.bounds.VerticalOverlap(box) > std::min(line.Height(), box.Height()) / 3 &&
           std::ranges::none_of(
               line.runs, [&](const auto* run) { return run->bounds.HorizontalOverlap(box) > 20; });
  };
  // On equal overlap the upper of the lines in the list stays, as a later one must be strictly
  // better. The result points into the paragraph's lines, so it has to be used before they are
  // rebuilt.
  const zwDocxTextLine* nearest = nullptr;
  for (const zwDocxTextLine& line : paragraph.lines) {
    if (is_around(line) &&
        (!nearest || line.bounds.VerticalOverlap(box) > nearest->bounds.VerticalOverlap(box)))
      nearest = &line;
  }
  return nearest;
}

// A sign that belongs into a line would keep its whole paragraph from flowing.
void JoinStraySigns(zwDocxPageLayout& page) {
  // A sign that has joined a line is marked as detached and stays in the list until the end, so
  // the loop can go on undisturbed. The checks for detached keep it from counting as half of a
  // fraction or as a host.
  for (zwDocxParagraph* stray : page.paragraphs) {
    if (!stray->IsStraySign()) continue;
    zwDocxTextWriter& sign = stray->FirstRun();
    // One above the other they are a fraction.
    const auto is_stacked = [&](const zwDocxParagraph& other) {
      return &other != stray && !other.detached && other.IsStraySign() &&
             other.bounds.HorizontalOverlap(sign.bounds) > 20;
    };
    if (page.paragraphs.Any(sign.bounds.Inflated(sign.textHeight), is_stacked)) continue;
    zwDocxParagraph* const host =
        page.paragraphs.FindFirst(sign.bounds, [&](const zwDocxParagraph& other) {
          // More than eight characters are asked for, so that a sign doesn't join another sign or
          // a short label.
          return &other != stray && !other.detached && other.rotation == 0 &&
                 other.characterCount > 8 && FindLineAround(other, sign);
        });
    if (!host) continue;
    // The baseline is taken over before the host is rebuilt, so that the rebuild finds the sign at
    // the height of its new neighbours.
    sign.baseline = FindLineAround(*host, sign)->baseline;
    sign.join_reason = "it is a sign in a gap of the line";
    host->runs.push_back(&sign);
    host->RebuildLayout();
    stray->detached = true;
  }
  page.paragraphs.RemoveDetached();
}

// Pictures and boxes; a table has rules and tints among its words.
bool HasDrawingIn(const zwDocxPageLayout& page, const DocxBox& area) {
  // The negative inflation shrinks the area by 20 units, so a drawing that merely touches its edge
  // doesn't count.
  return page.shapes.Any(area, [&](const zwDocxShapeWriter& shape) {
    return shape.bounds.Overlaps(area.Inflated(-20)) && !shape.IsFullPage() && !shape.IsRule() &&
           !shape.IsSmallRectangle(0, 0);
  });
}

// The paragraphs that stand side by side with each other, down to where text has the page's whole
// width again. Each is answered once only.
std::vector<zwDocxParagraph*> CollectSideBySide(
    zwDocxParagraph& first, std::unordered_set<const zwDocxParagraph*>& collected) {
  // Limits what one search returns, not the length of the whole result, which grows with each
  // paragraph that is looked at.
  constexpr std::size_t most_in_a_row = 64;
  std::vector<zwDocxParagraph*> found;
  // If the first was collected earlier, nothing is found and the loop doesn't run. The caller then
  // sees fewer than two parts and goes on.
  if (collected.insert(&first).second) found.push_back(&first);
  // The list grows while it is walked, hence the index. That makes the result a chain: when A
  // stands beside B and B beside C, all three are collected though A and C may not meet.
  for (std::size_t i = 0; i < found.size(); ++i) {
    const DocxBox& box = found[i]->bounds;
    const auto is_beside = [&](const zwDocxParagraph& other) {
      return box.OverlapsVerticallyBy(other.bounds, 60) && !collected.contains(&other);
    };
    for (zwDocxParagraph* const other : first.layout->paragraphs.Collect(
             DocxBox::Band(box.top, box.bottom), is_beside, most_in_a_row)) {
      collected.insert(other);
      found.push_back(other);
    }
  }
  return found;
}

// Empty when some can't be part of a table.
std::vector<zwDocxTableLine> CollectTableLines(std::span<zwDocxParagraph* const> paragraphs) {
  // One paragraph that doesn't fit empties the whole result rather than being left out, as its
  // words would be missing from the rows. HasCellEdges finds no edges in an empty result and
  // refuses it.
  std::vector<zwDocxTextWriter*> runs;
  for (const zwDocxParagraph* const paragraph : paragraphs) {
    if (paragraph->rotation != 0 || paragraph->IsInColumns() || paragraph->HasMarker() ||
        paragraph->FirstRun().dropCapPartner)
      return {};
    runs.insert(runs.end(), paragraph->runs.begin(), paragraph->runs.end());
  }
  return zwDocxCollectLines(std::move(runs));
}

// Wherever words stand apart, the edge of a cell or a drawn leader lies between them.
bool HasCellEdges(const zwDocxPageLayout& page, std::span<const zwDocxTableLine> lines) {
  // With a blank of 50 units, a gap of 150 is still taken for a space and one of 151 needs an
  // edge. The first wide gap without one refuses the table, and a lone edge isn't enough either.
  constexpr int widest_space = 3;  // blanks
  int edges = 0;
  for (const zwDocxTableLine& line : lines) {
    for (std::size_t i = 1; i < line.size(); ++i) {
      const int left = line[i - 1]->bounds.right, right = line[i]->bounds.left;
      if (right - left <= widest_space * line[i]->metrics.blank) continue;
      const DocxBox gap{left, line[i]->bounds.top, right, line[i]->bounds.bottom};
      const auto is_edge = [&](const zwDocxShapeWriter& shape) {
        const DocxBox& box = shape.bounds;
        // One side of the shape has to lie within the gap. A tint that runs behind the whole line
        // spans the gap with both sides outside and so proves nothing.
        return !shape.IsPicture() && ((box.left >= left && box.left <= right) ||
                                      (box.right >= left && box.right <= right));
      };
      if (!page.shapes.Any(gap, is_edge)) return false;
      ++edges;
    }
  }
  return edges >= 2;
}

// Cells with several lines leave others with few words.
bool HasRowsOfNumbers(std::span<const zwDocxTableLine> lines) {
  // At least a third of the lines must be rows, and half of those must have values. Of 12 lines, 4
  // rows with values in 2 are enough; with 13 lines they are not, since 3 * 4 is less than 13.
  const zwDocxTableRows rows = zwDocxCountRows(lines);
  return rows.all >= 2 && 3 * rows.all >= lines.size() && 2 * rows.with_values >= rows.all;
}

// The line must not be empty, as its first run gives the draw order. BuildParagraphs calls this
// before it attaches runs and later skips those that have a paragraph; SplitTablesIntoLines calls
// it for runs whose former paragraphs it has detached.
void AddRow(zwDocxPageLayout& page, const zwDocxTableLine& line) {
  zwDocxParagraph& row = page.Make<zwDocxParagraph>();
  row.drawOrder = line.front()->drawOrder;
  for (zwDocxTextWriter* const run : line) {
    run->lineStart = run->tabBefore = false;
    run->join_reason = run == line.front() ? "each line of the table is a paragraph"
                                           : "it stands in the same line of a table";
    row.AddRun(*run);
  }
  // The shape is cleared after the analysis and not before, so that nothing found there stays.
  // DecideAbsoluteParagraphs places whatever has an enclosing shape, and the row couldn't flow.
  row.Analyze();
  row.enclosing_shape = nullptr;  // the tint of a cell
  page.paragraphs.Add(&row);
}

// Where a cell has several lines, the paragraphs of a table hold some of its columns each. They
// would stay at their places; its lines can flow.
void SplitTablesIntoLines(zwDocxPageLayout& page) {
  // A copy, because AddRow appends to the page's list during the loop. The new rows are not looked
  // at as starting points.
  const std::vector<zwDocxParagraph*> all(page.paragraphs.begin(), page.paragraphs.end());
  std::unordered_set<const zwDocxParagraph*> collected;
  for (zwDocxParagraph* const paragraph : all) {
    // A table of single lines is left to JoinRows. Paragraphs of one line can still be collected
    // here as neighbours of a longer one.
    if (paragraph->GetLineCount() < 2) continue;
    const std::vector<zwDocxParagraph*> parts = CollectSideBySide(*paragraph, collected);
    if (parts.size() < 2) continue;
    const std::vector<zwDocxTableLine> lines = CollectTableLines(parts);
    DocxBox area;
    for (const zwDocxParagraph* const part : parts)
      area = area.United(part->bounds);
    if (!(HasRowsOfNumbers(lines) || HasCellEdges(page, lines)) || HasDrawingIn(page, area))
      continue;
    // All parts are replaced together, since a line may take its runs from several of them. They
    // leave the list after the loop.
    for (zwDocxParagraph* const part : parts)
      part->detached = true;
    for (const zwDocxTableLine& line : lines)
      AddRow(page, line);
  }
  page.paragraphs.RemoveDetached();
}

// Forms have the number of a line a little below its text, beside the rule to write on.
bool AreOnOneLine(const zwDocxTextWriter& run, const zwDocxTextWriter& other) {
  // A quarter of the smaller height is allowed: 50 units for heights of 200 and 240.
  return zwDocxIsNear(run.baseline, other.baseline, std::min(run.textHeight, other.textHeight) / 4);
}

// Between a label and its text stands a tab, which would lead past a text that is too close.
bool HasRoomForTab(const zwDocxParagraph& item) {
  // With a label 300 wide and spaces of 100, the text must begin more than 350 from the label's
  // start. Without a marker the answer is no.
  return item.marker && item.marker->indent > item.marker->box.Width() + item.averageSpaceWidth / 2;
}

// The cells of a row, from the left, which stand on one line with nothing else at its height.
// Empty when it is no such row.
std::vector<zwDocxParagraph*> CollectRow(const zwDocxParagraph& cell) {
  // A result that reaches the limit may have been cut short, so it is given up rather than joined
  // in part.
  constexpr std::size_t most = 100;  // on a map, anything stands beside anything
  const zwDocxPageLayout& page = *cell.layout;
  const DocxBox& box = cell.bounds;
  const auto is_level = [&](const zwDocxParagraph& other) {
    return !other.IsFullHeight() && !other.detached && box.OverlapsVerticallyBy(other.bounds, 60);
  };
  std::vector<zwDocxParagraph*> row =
      page.paragraphs.Collect(DocxBox::Band(box.top, box.bottom), is_level, most);
  if (row.size() == most) return {};
  // Sorted before the loop, because each cell is measured against the right edge of all those
  // before it and because a label is accepted in the first cell alone.
  std::ranges::sort(row, {}, [](const auto* other) { return other->bounds.left; });
  DocxBox all;
  for (const zwDocxParagraph* other : row) {
    const bool is_cell = other->GetLineCount() == 1 && other->rotation == 0 &&
                         (!other->HasMarker() || (other == row.front() && HasRoomForTab(*other))) &&
                         !other->tocEntry && !other->FirstRun().dropCapPartner &&
                         AreOnOneLine(other->FirstRun(), cell.FirstRun());
    // The gap must be wider than three spaces of the cell to the right: more than 150 units for
    // spaces of 50. The first cell has nothing to its left and passes.
    const bool has_room =
        all.IsEmpty() || other->bounds.left - all.right > 3 * other->averageSpaceWidth;
    // One cell that doesn't fit refuses the row, so no text is left standing beside a line that
    // was joined.
    if (!is_cell || !has_room) return {};
    all = all.United(other->bounds);
  }
  return HasDrawingIn(page, all) ? std::vector<zwDocxParagraph*>() : row;
}

// They are written as much off it as they were drawn.
void MoveOntoLine(std::span<zwDocxTextWriter* const> runs, int baseline) {
  // Heights count downwards, so a run drawn at 970 for a line at 1000 is raised by 30. One at 1010
  // is off by less than 20 and is simply put on the line. A run with a script keeps its position.
  constexpr int least = 20;
  for (zwDocxTextWriter* const run : runs) {
    const int raised = baseline - run->baseline;
    if (run->script == 0 && std::abs(raised) >= least) run->position = raised;
    run->baseline = baseline;
  }
}

// A row is easier to go on with as a line with tab stops than as a frame for each cell.
void JoinRows(zwDocxPageLayout& page) {
  // When the time is up, the remaining rows stay separate paragraphs, and those joined so far are
  // still tidied up below.
  std::size_t looked_at = 0;
  for (zwDocxParagraph* paragraph : page.paragraphs) {
    if (!page.HasTimeFor(looked_at++)) break;
    if (paragraph->detached || paragraph->GetLineCount() != 1 || paragraph->IsInColumns()) continue;
    const std::vector<zwDocxParagraph*> row = CollectRow(*paragraph);
    if (row.size() < 2) continue;
    zwDocxParagraph& line = *row.front();
    // The leftmost cell becomes the line and the others are emptied into it from left to right,
    // each with a tab stop where it stood. Being detached, they are passed over by the loop and by
    // CollectRow.
    for (std::size_t i = 1; i < row.size(); ++i) {
      row[i]->FirstRun().tabStopX = row[i]->bounds.left;
      row[i]->FirstRun().join_reason = "it is the next cell of a row";
      MoveOntoLine(row[i]->runs, line.FirstRun().baseline);
      line.runs.insert(line.runs.end(), row[i]->runs.begin(), row[i]->runs.end());
      row[i]->detached = true;
    }
    // Once for the whole row, after all the runs have their common baseline.
    line.RebuildLayout();
  }
  page.paragraphs.RemoveDetached();
}

}  // namespace

// Its paragraphs are no neighbours of those that flow.
void zwDocxPageLayout::BuildAside(const DocxBox& area) {
  // The page's own list of paragraphs serves as the workplace and is cleared at the end. It must
  // therefore be empty on entry, which is why TakeAsides runs before BuildParagraphs adds any
  // rows.
  const auto is_within = [&](const zwDocxElementWriter& element) {
    return area.Contains(element.bounds);
  };
  ParagraphBuilder builder(*this);
  for (zwDocxTextWriter* const run : runs.Collect(area, is_within))
    builder.AttachRunToParagraph(*run);
  for (zwDocxParagraph* const paragraph : paragraphs)
    paragraph->Measure();
  for (std::size_t i = 0, count = paragraphs.size(); i < count; ++i)
    paragraphs[i]->Analyze(true, i + 1 < count ? paragraphs[i + 1] : nullptr);
  JoinRows(*this);
  if (options.GenerateHyperlinks) package.Links().DetectWebAddressRuns(*this);
  for (zwDocxParagraph* const paragraph : paragraphs) {
    // The runs leave the page so that its own paragraphs can't take them. Their paragraphs still
    // hold them, and TakeBackAsides returns them from there.
    for (zwDocxTextWriter* const run : paragraph->runs)
      run->detached = true;
    set_aside_.push_back(paragraph);
  }
  runs.RemoveDetached();
  paragraphs.Edit().clear();

  // Text has to lie wholly within the area, but a drawing has to keep within its left and right
  // edges alone, so it may reach out above or below.
  std::vector<zwDocxShapeWriter*> drawings = shapes.Collect(area, [&](const auto& shape) {
    return shape.bounds.left >= area.left && shape.bounds.right <= area.right;
  });
  for (zwDocxShapeWriter* const shape : drawings)
    shape->detached = true;
  shapes.RemoveDetached();
  if (!drawings.empty()) SetAside(std::move(drawings));
}

void zwDocxPageLayout::TakeAsides() {
  std::vector<const zwDocxProseLine*> lines;
  for (const zwDocxProseLine& line : prose_lines_) {
    if (line.font_size > 0) lines.push_back(&line);
  }
  const std::vector<DocxBox> areas = zwDocxFindAsides(*this, lines);
  // Without asides the text area stays as it was. Otherwise it is built anew from the lines
  // outside them, or it would still include their width.
  if (areas.empty()) return;
  for (const DocxBox& area : areas)
    BuildAside(area);
  text_area = {};
  for (const zwDocxProseLine* const line : lines) {
    if (std::ranges::none_of(areas, [&](const auto& area) { return area.Contains(line->box); }))
      text_area = text_area.United(line->box);
  }
}

// Labels and captions are taken out before any paragraph is built, so that they don't join the
// text beside them, and are given back near the end. Recognised rows come before the other runs,
// which then find them in place.
void zwDocxPageLayout::BuildParagraphs() {
  runs.Sort(zwDocxLineOrder());
  const zwDocxLists::Labels labels = zwDocxLists::TakeLabelsAtTheRight(*this);
  const std::vector<DocxCaption> captions = zwDocxTakeCaptions(*this);
  MeasureProse();
  FindShortColumns();
  TakeAsides();
  for (const zwDocxTableLine& row : zwDocxFindRecognisedRows(*this))
    AddRow(*this, row);
  ParagraphBuilder builder(*this);
  std::size_t attached = 0;
  for (; attached < runs.size() && HasTimeFor(attached); ++attached) {
    if (!runs[attached]->paragraph) builder.AttachRunToParagraph(*runs[attached]);
  }
  // When time ran out, the runs that weren't reached are dropped. As they are in line order, what
  // was built is the beginning of the page.
  runs.KeepFirst(attached);
  package.Lists().GiveToParagraphs(labels);
  for (zwDocxParagraph* paragraph : paragraphs)
    paragraph->Measure();
  JoinStraySigns(*this);
  paragraphs.Sort(zwDocxRowOrder());
  ClassifyParagraphMargins();

  const std::size_t count = paragraphs.size();
  // Once set it stays set, so all paragraphs from that point on are removed and none is kept
  // without an analysis.
  bool is_late = false;
  for (std::size_t i = 0; i < count; ++i) {
    is_late = is_late || !HasTimeFor(i);
    paragraphs[i]->detached = is_late;
    if (!is_late) paragraphs[i]->Analyze(true, i + 1 < count ? paragraphs[i + 1] : nullptr);
  }
  paragraphs.RemoveDetached();
  SplitTablesIntoLines(*this);
  JoinRows(*this);
  // Sorted again because rows that were split from tables were appended at the end.
  paragraphs.Sort(zwDocxRowOrder());
  package.Contents().FinishPage(*this);
  for (const DocxCaption& caption : captions)
    GiveToPicture(caption);
}

// The paragraph isn't added to the page's list but hangs on its picture. ReleaseCaptions adds it
// if the picture ends up placed.
void zwDocxPageLayout::GiveToPicture(const DocxCaption& caption) {
  zwDocxParagraph& paragraph = Make<zwDocxParagraph>();
  paragraph.drawOrder = caption.lines.front().front()->drawOrder;
  for (const std::vector<zwDocxTextWriter*>& line : caption.lines) {
    MeasureLine(line);
    for (zwDocxTextWriter* const run : line) {
      run->join_reason = "it stands below a picture that text goes around";
      paragraph.AddRun(*run);
    }
  }
  paragraph.Analyze();
  const DocxBox &text = paragraph.bounds, &picture = caption.picture->bounds;
  const int blank = paragraph.averageSpaceWidth;
  // A single line counts as centred when it is clearly indented and the centres differ by about a
  // blank at most. With blanks of 50, a picture from 1000 to 3000 and text from 1500 to 2510, the
  // indent is 500 and the centres are 2000 and 2005.
  if (paragraph.GetLineCount() == 1 && text.left - picture.left > 2 * blank &&
      zwDocxIsNear(text.CenterX(), picture.CenterX(), blank))
    paragraph.alignment = DocxAlignment::Center;
  caption.picture->caption = &paragraph;
}

void zwDocxPageLayout::ClassifyParagraphMargins() {
  for (zwDocxParagraph* paragraph : paragraphs) {
    paragraph->Measure();
    page_section.ExtendBounds(*paragraph, zwDocxElementWriter::Extend::WithinPage);
    // Two lines are too few to tell the margins by. Margins that match a known class add no other,
    // so the alignment of the first paragraph stands for the class.
    if (paragraph->GetLineCount() > 2 && !FindMarginClass(paragraph->bounds))
      margin_classes_.push_back(
          {paragraph->bounds.left, paragraph->bounds.right, paragraph->alignment});
  }
}

// Both edges have to be near, and the first match wins. The pointer leads into a vector that
// ClassifyParagraphMargins adds to, so it mustn't be kept across that.
const zwDocxPageLayout::MarginClass* zwDocxPageLayout::FindMarginClass(const DocxBox& box) const {
  const auto found = std::ranges::find_if(margin_classes_, [&](const MarginClass& margins) {
    return zwDocxIsNear(margins.left, box.left, 10) && zwDocxIsNear(margins.right, box.right, 10);
  });
  return found == margin_classes_.end() ? nullptr : &*found;
}

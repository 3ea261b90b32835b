#include "export/docx/text/paragraph_setting.h"

#include <cmath>
#include <functional>
#include <utility>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/typed_order.h"

namespace {

// Readers put the baseline of a line of exact height at this part of it.
int AscentOfPitch(int pitch) {
  return pitch * 4 / 5;
}

// Read from the right, but aligned to the left.
bool KeepsToTheEnd(const zwDocxParagraph& paragraph) {
  const zwDocxProseLine* const line = paragraph.FirstRun().line;
  return line && line->is_read_from_right && !line->way.is_from_right;
}

// The column that it stands in. A title above columns has the room of all of them.
bool HasRoomOfColumn(const zwDocxParagraph& paragraph) {
  return paragraph.IsInColumns() && !paragraph.SpansColumns();
}

// What lines may fill that keep to an edge or the middle. Empty when it isn't known.
DocxBox GetTextArea(const zwDocxParagraph& paragraph) {
  if (!HasRoomOfColumn(paragraph)) return paragraph.layout->text_area;
  return paragraph.IsFlowTag() && paragraph.parent ? paragraph.parent->bounds : DocxBox();
}

// A tint or a watermark, over which flowing text may grow.
bool IsGroundOf(const zwDocxParagraph& paragraph, const zwDocxElementWriter& other) {
  const zwDocxShapesGroupWriter* const group = other.AsGroup();
  return group && paragraph.IsFlowTag() &&
         (group->shapes.front()->is_watermark ||
          (!paragraph.enclosing_shape && group->bounds.Contains(paragraph.bounds)));
}

// Lines that stand close reach into each other, which doesn't put them side by side. What is placed
// would lie over the other.
bool IsLevelWith(const zwDocxParagraph& paragraph, const zwDocxElementWriter& other) {
  if (&other == &paragraph || other.IsFullPage() || IsGroundOf(paragraph, other)) return false;
  if (other.AsFigure()) return false;  // its parts stand for themselves
  const DocxBox &box = paragraph.bounds, &next = other.bounds;
  const int line = std::min(box.Height() / paragraph.GetLineCount(), next.Height());
  return !paragraph.IsFlowTag() || 4 * box.VerticalOverlap(next) >= line;
}

// "2019 - 2021", and behind a tab what somebody did then: its next line is to begin there, too, as
// those of other paragraphs do.
bool StandsBesideLabel(const zwDocxParagraph& paragraph) {
  constexpr int tolerance = 20, reach = 4;  // lines
  if (!paragraph.IsFlowTag() || paragraph.GetLineCount() != 1 || paragraph.tabStops.size() != 1 ||
      paragraph.HasMarker() || paragraph.tocEntry || paragraph.firstLineIndent != 0 ||
      qvIsNumberInTable(paragraph.LastRun().text))
    return false;
  const int stop = paragraph.tabStops[0];
  const DocxBox &box = paragraph.bounds, &text = paragraph.layout->text_area;
  if (paragraph.IsInColumns() || 2 * (stop - box.left) > text.Width()) return false;
  const int height = reach * paragraph.linePitch;
  const auto begins_there = [&](const zwDocxParagraph& other) {
    const bool has_stop = other.tabStops.size() == 1 && other.GetLineCount() == 1;
    return &other != &paragraph && other.IsFlowTag() &&
           zwDocxIsNear(has_stop ? other.tabStops[0] : other.bounds.left, stop, tolerance);
  };
  return paragraph.layout->paragraphs.Any({stop, box.top - height, stop, box.bottom + height},
                                          begins_there);
}

}  // namespace

zwDocxParagraphSetting::zwDocxParagraphSetting(zwDocxParagraph& paragraph)
    : paragraph(paragraph),
      is_from_right(zwDocxIsTypedFromRight(paragraph)),
      line_pitch(paragraph.linePitch),
      line_count(paragraph.GetLineCount()) {
  for (zwDocxTextWriter* const run : paragraph.runs)
    run->SpellSigns();
  if (is_from_right) AnalyzeFromRight();
  ForgetGapsAtPicture();
  AlignFewLines();
  looks_justified_ = paragraph.alignment == DocxAlignment::Justified;
  AlignLikePage();
  const bool has_drop_cap = paragraph.IsFlowTag() && paragraph.IsDropCapBody();
  first_line_indent = has_drop_cap ? 0 : paragraph.firstLineIndent;
  // Numbers that keep to the right have a stop of their own.
  const zwDocxTextWriter& label = paragraph.FirstRun();
  if (!is_from_right && StandsBesideLabel(paragraph) &&
      !(qvIsNumberInTable(label.text) && KeepsToTheRight(label.bounds)))
    first_line_indent = paragraph.bounds.left - paragraph.tabStops[0];
  left = paragraph.bounds.left;
  if (!paragraph.IsMarkerEnabled() && !is_from_right) left += std::max(-first_line_indent, 0);
  breaks_each_line_ = HasLinesOfItsWriter();
  has_weighed_lines_ = HasWeighedLines();
  right = ComputeRightEdge();
  TakeRoomBeside();
  if (is_from_right && !paragraph.IsMarkerEnabled()) right += std::min(first_line_indent, 0);
  CollectTabStops();
  CollectItems();
  MendBrackets();
  MatchDrawnWidths();
  if (paragraph.IsQuarterTurn()) return;
  FitLines();
}

int zwDocxParagraphSetting::GetTop(const zwDocxParagraph& paragraph) {
  return paragraph.lines[0].baseline - AscentOfPitch(paragraph.linePitch);
}

int zwDocxParagraphSetting::GetTop() const {
  return paragraph.lines[0].baseline - AscentOfPitch(line_pitch);
}

int zwDocxParagraphSetting::GetHeight() const {
  int height = line_count * line_pitch;
  if (!paragraph.IsFlowTag()) return height;
  for (const zwDocxTextLine& line : paragraph.lines) {
    if (line.wrap) height += line.wrap->extent;
  }
  return height;
}

// ---- Edges and stops -------------------------------------------------------------------

// The page's analysis takes each line to begin at its left.
void zwDocxParagraphSetting::AnalyzeFromRight() {
  const std::vector<zwDocxTextLine>& lines = paragraph.lines;
  const DocxBox& box = paragraph.bounds;
  const int tolerance = std::max(paragraph.averageSpaceWidth / 2, 20);
  paragraph.indentStops.clear();
  paragraph.tabStops.clear();
  for (zwDocxTextWriter* run : paragraph.runs) {
    run->tabBefore = false;
    if (run->tabGap != 0) paragraph.tabStops.push_back(run->bounds.left - run->tabGap);
  }
  const bool is_flush = std::all_of(lines.begin() + 1, lines.end(), [&](const auto& line) {
    return zwDocxIsNear(line.bounds.right, lines.back().bounds.right, paragraph.averageSpaceWidth);
  });
  const bool is_full = std::all_of(lines.begin(), lines.end() - 1, [&](const auto& line) {
    return zwDocxIsNear(line.bounds.left, box.left, tolerance);
  });
  paragraph.firstLineIndent =
      paragraph.IsMarkerEnabled() ? box.right - paragraph.marker->box.right : 0;
  if (KeepsToTheEnd(paragraph)) {
    paragraph.alignment = DocxAlignment::Left;
    return;
  }
  if (!is_flush || (lines.size() < 3 && paragraph.alignment == DocxAlignment::Center)) return;
  paragraph.alignment =
      is_full && lines.size() > 2 ? DocxAlignment::Justified : DocxAlignment::Right;
  const int indent = lines.back().bounds.right - lines.front().bounds.right;
  if (lines.size() > 1 && std::abs(indent) > tolerance && !paragraph.IsMarkerEnabled())
    paragraph.firstLineIndent = indent;
}

// Readers lead the lines around it by themselves, on both sides, so no tab does.
void zwDocxParagraphSetting::ForgetGapsAtPicture() {
  if (!paragraph.IsFlowTag() || paragraph.GetWrapType() != DocxWrapType::Square) return;
  const DocxBox& picture = paragraph.wrap->box;
  for (const zwDocxTextLine& line : paragraph.lines) {
    for (std::size_t i = 1; i < line.runs.size(); ++i) {
      zwDocxTextWriter& run = *line.runs[i];
      if (run.tabStopX == 0 || picture.CenterX() < line.runs[i - 1]->bounds.right ||
          picture.CenterX() > run.bounds.left)
        continue;
      std::erase_if(paragraph.tabStops,
                    [&](int stop) { return zwDocxIsNear(stop, run.tabStopX, 20); });
      run.tabStopX = run.tabGap = 0;
    }
  }
}

// The date of a letter, a title, the number of a page: they keep to an edge of the text or to its
// middle, and are to stay there when somebody changes them.
void zwDocxParagraphSetting::AlignFewLines() {
  const zwDocxPageLayout& page = *paragraph.layout;
  const DocxBox text = GetTextArea(paragraph), &box = paragraph.bounds;
  if (line_count > 2 || paragraph.rotation != 0 || paragraph.tocEntry || paragraph.HasMarker() ||
      !paragraph.tabStops.empty() || paragraph.IsDropCapBody() || text.IsEmpty())
    return;
  constexpr int tolerance = 30;
  const zwDocxReadingWay way = Way();
  const int middle = way.Start(text) + text.Width() / 2;
  const auto is_at_end = [&](const zwDocxTextLine& line) {
    return way.Start(line.bounds) > middle &&
           zwDocxIsNear(way.End(line.bounds), way.End(text), tolerance);
  };
  if (std::ranges::all_of(paragraph.lines, is_at_end)) {
    paragraph.alignment = is_from_right ? DocxAlignment::Left : DocxAlignment::Right;
  } else if (line_count == 1 && box.left - text.left > 5 * paragraph.averageSpaceWidth &&
             (zwDocxIsNear(box.CenterX(), text.CenterX(), tolerance) ||
              zwDocxIsNear(box.CenterX(), page.PageWidth() / 2, tolerance))) {
    paragraph.alignment = DocxAlignment::Center;
  } else {
    return;
  }
  paragraph.firstLineIndent = 0;
}

// A few lines that end where others do, or don't, say little of how text is set; the page says
// more.
void zwDocxParagraphSetting::AlignLikePage() {
  const zwDocxPageLayout& page = *paragraph.layout;
  if (line_count < 2 || paragraph.rotation != 0 || page.line_ends == DocxLineEnds::Unknown ||
      !paragraph.tabStops.empty() || paragraph.GetWrapType() == DocxWrapType::Square)
    return;
  bool are_wrapped = true, are_even = true, are_short = true;
  int end = DocxBox::unset;
  for (int i = 0; i < line_count - 1; ++i) {
    const zwDocxProseLine* const line = paragraph.lines[i].runs.back()->line;
    if (!line) return;
    const int line_end = line->way.End(line->box);
    if (i == 0) end = line_end;
    are_wrapped = are_wrapped && (line->is_wrapped || paragraph.HasMarker());
    are_even = are_even && zwDocxIsNear(line_end, end, zwDocxProseLine::same_end) &&
               line->edge - line_end <= zwDocxProseLine::same_end;
    are_short = are_short && line->edge - line_end > 4 * paragraph.averageSpaceWidth;
  }
  const DocxAlignment ragged = is_from_right ? DocxAlignment::Right : DocxAlignment::Left;
  const bool is_even = page.line_ends == DocxLineEnds::Even;
  if (paragraph.alignment == DocxAlignment::Justified) {
    if (is_even ? are_short : !are_even) paragraph.alignment = ragged;
  } else if (is_even && are_even && are_wrapped && paragraph.alignment == ragged &&
             // A heading is seldom stretched.
             zwDocxIsNear(paragraph.fontSize, page.dominant_font_size, 1) &&
             !HasLinesOfItsWriter()) {
    paragraph.alignment = DocxAlignment::Justified;
  }
}

// It flows, and a reader breaks its lines: they are neither rows nor in a cell of a table, which
// has room up to its rules.
bool zwDocxParagraphSetting::FillsLines() const {
  const std::vector<zwDocxTextLine>& lines = paragraph.lines;
  if (!paragraph.IsFlowTag() || !paragraph.parent || paragraph.tocEntry || breaks_each_line_)
    return false;
  const bool has_rows = std::any_of(lines.begin() + 1, lines.end(), [](const auto& line) {
    return line.HasTabs() || line.runs[0]->tabBefore;
  });
  if (has_rows) return false;
  for (std::size_t i = 1; i < lines.size(); ++i) {
    if (!BreaksLineBefore(i)) return true;
  }
  return false;
}

int zwDocxParagraphSetting::ComputeRightEdge() {
  const int blank = paragraph.averageSpaceWidth;
  // With more room than they had, lines would take in the first word of the next one. Rounding, and
  // faces that readers measure in their own way, need a little.
  constexpr int play = 30;
  int slack = FillsLines()                        ? play
              : paragraph.LastRun().is_drawn_bold ? paragraph.character_width
              : line_count == 1                   ? 6 * blank
                                                  : 2 * blank;
  // What finds no room at its place is lost, and Arabic faces differ more than others in width.
  const auto is_arabic = [](auto* run) { return std::ranges::any_of(run->text, zwDocxIsArabic); };
  if (!paragraph.IsFlowTag() && std::ranges::any_of(paragraph.runs, is_arabic))
    slack = std::max(slack, paragraph.Width());
  // Lines would fill the gutter, but nothing makes room for a line more in a figure.
  if (!paragraph.figure && paragraph.layout->is_multi_column && paragraph.IsInColumns() &&
      line_count > 1)
    slack = std::min(slack, 40);
  int edge = paragraph.bounds.right + slack;
  // Lines that keep to the right or to the middle get their room where they don't move by it.
  const bool begins_at_right = is_from_right && paragraph.alignment == DocxAlignment::Justified;
  const int to_the_left = paragraph.alignment == DocxAlignment::Right || begins_at_right ? slack
                          : paragraph.alignment == DocxAlignment::Center                 ? slack / 2
                                                                                         : 0;
  left -= to_the_left;
  edge -= to_the_left;
  const zwDocxPageLayout& page = *paragraph.layout;
  // Lines beside a picture say little of the edge that those below it have.
  if (paragraph.IsFlowTag() && paragraph.GetWrapType() == DocxWrapType::Square &&
      paragraph.wrap->side == zwDocxTextWrapWriter::Side::Left)
    edge = std::max(edge, page.page_section.rightmostParagraph);
  const bool may_widen = breaks_each_line_ || line_count <= (paragraph.IsInColumns() ? 1 : 3);
  if (paragraph.alignment == DocxAlignment::Left && may_widen && paragraph.rotation == 0) {
    const int free = FindFreeRightEdge();
    is_widened_ =
        free - paragraph.bounds.right > 10 * blank && edge < free && !KeepsToItsEdge(free);
    if (is_widened_) edge = paragraph.IsFlowTag() ? free : std::max(edge, GetCellEnd(free));
  }
  return std::max(std::min(edge, page.PageWidth()), left + 1);
}

// Like a quotation between wider margins: a sentence goes on to the next line before the free edge.
bool zwDocxParagraphSetting::KeepsToItsEdge(int free_edge) const {
  // Verse is narrower.
  if (breaks_each_line_ || 3 * paragraph.Width() < 2 * (free_edge - paragraph.bounds.left))
    return false;
  const std::vector<zwDocxTextLine>& lines = paragraph.lines;
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const zwDocxTextWriter& first = *lines[i].runs[0];
    const int end = lines[i - 1].bounds.right + lines[i].GetFirstWordWidth(Way());
    const bool goes_on =
        zwDocxIsLower(first.text[0]) ||
        (end > paragraph.bounds.right && !zwDocxEndsInPause(lines[i - 1].runs.back()->text));
    if (goes_on && end < free_edge && !first.tabBefore && !lines[i].HasTabs()) return true;
  }
  return false;
}

int zwDocxParagraphSetting::FindFreeRightEdge() const {
  const zwDocxPageLayout& page = *paragraph.layout;
  const zwDocxSectionWriter& section = page.page_section;
  const DocxBox& box = paragraph.bounds;
  const bool is_in_column = HasRoomOfColumn(paragraph);
  const int farthest = is_in_column ? GetTextArea(paragraph).right : section.GetContentRight();
  bool is_free = true;
  int nearest = DocxBox::unset;
  // In growing steps, so that a crowded page is asked about the neighbourhood only.
  for (int reach = 500; nearest == DocxBox::unset && reach < 8 * page.PageWidth(); reach *= 4) {
    const int end = std::min(box.right + reach, farthest);
    page.elements.Any({box.right + 1, box.top, end, box.bottom}, [&](const auto& other) {
      if (!IsLevelWith(paragraph, other)) return false;
      is_free = false;
      if (other.bounds.left > box.right) nearest = std::min(nearest, other.bounds.left);
      return false;
    });
  }
  if (is_free)
    return is_in_column ? farthest : std::max(section.rightmostParagraph, section.rightmostShapes);
  if (nearest != DocxBox::unset) return nearest - paragraph.averageSpaceWidth;
  return paragraph.enclosing_shape ? paragraph.enclosing_shape->bounds.right - 20 : 0;
}

// Lines that begin anywhere grow to the left, too, and would break where their paragraph ends.
void zwDocxParagraphSetting::TakeRoomBeside() {
  const zwDocxPageLayout& page = *paragraph.layout;
  const DocxBox& box = paragraph.bounds;
  // What stays at its place may fill the tint or box that it stands in.
  const bool is_placed = paragraph.groupTag == DocxGroupTag::Absolute;
  const DocxBox text = is_placed && paragraph.enclosing_shape
                           ? paragraph.enclosing_shape->bounds.Inflated(-paragraph.textHeight / 4)
                           : GetTextArea(paragraph);
  if (!(paragraph.IsFlowTag() || (is_placed && line_count == 1 && !is_from_right)) ||
      paragraph.rotation != 0 || text.IsEmpty() ||
      (line_count > 1 && !breaks_each_line_ && !KeepsToTheEnd(paragraph)) ||
      paragraph.alignment == DocxAlignment::Justified ||
      (paragraph.alignment == DocxAlignment::Left && !is_from_right))
    return;
  const auto is_free = [&](int from, int to) {
    return from >= to ||
           !page.elements.Any({from, box.top, to, box.bottom}, [&](const auto& other) {
             return IsLevelWith(paragraph, other) && !(is_placed && other.bounds.Contains(text));
           });
  };
  const bool has_left = is_free(text.left, box.left - 1);
  const bool has_right = is_free(box.right + 1, text.right);
  if (paragraph.alignment == DocxAlignment::Center) {
    const int reach = std::min(box.CenterX() - text.left, text.right - box.CenterX());
    if (!has_left || !has_right || 2 * reach <= right - left) return;
    left = box.CenterX() - reach;
    right = box.CenterX() + reach;
  } else if (paragraph.alignment == DocxAlignment::Right) {
    if (!has_left || text.left >= left) return;
    left = text.left;
  } else {
    // The label of an item stands before its text.
    const int start = text.right + (paragraph.IsMarkerEnabled() ? first_line_indent : 0);
    if (!has_right || (start <= right && !paragraph.IsMarkerEnabled())) return;
    right = std::max(start, box.right);
  }
  is_widened_ = true;
}

// What stays at its place must not be typed over the rule or box at its right.
int zwDocxParagraphSetting::GetCellEnd(int right_edge) const {
  constexpr int distance = 10;
  const DocxBox& text = paragraph.bounds;
  int nearest = right_edge + distance;
  for (const zwDocxShapeWriter* shape :
       paragraph.layout->shapes.Collect({text.right, text.top, right_edge, text.bottom})) {
    for (const int edge : {shape->bounds.left, shape->bounds.right}) {
      if (edge >= text.right) nearest = std::min(nearest, edge);
    }
  }
  return nearest - distance;
}

// Numbers keep to the right when those above and below end where they do, but begin elsewhere.
bool zwDocxParagraphSetting::KeepsToTheRight(const DocxBox& cell) const {
  constexpr int tolerance = 15, rows = 8;
  const int reach = rows * paragraph.linePitch;
  int same_left = 0, same_right = 0;
  for (const zwDocxTextWriter* other : paragraph.layout->runs.Collect(
           {cell.left, cell.top - reach, cell.right, cell.bottom + reach})) {
    same_left += zwDocxIsNear(other->bounds.left, cell.left, tolerance);
    same_right += zwDocxIsNear(other->bounds.right, cell.right, tolerance);
  }
  return same_right > same_left;
}

void zwDocxParagraphSetting::CollectCells() {
  struct Cell {
    const zwDocxTextWriter* run;
    DocxBox box;
    bool follows_tab;
    bool is_value;
  };
  std::vector<Cell> cells;
  std::vector<int> ends;
  for (const zwDocxTextLine& line : paragraph.lines) {
    const bool is_row = line.HasTabs();
    for (const zwDocxTextWriter* run : line.runs) {
      const bool starts_line = run == line.runs.front();
      const bool follows_tab = starts_line ? run->tabBefore : run->tabStopX != 0;
      if (starts_line ? !is_row && !follows_tab : !follows_tab) {
        if (starts_line || !is_row) break;
        cells.back().box = cells.back().box.United(run->bounds);
        cells.back().is_value = cells.back().is_value && qvIsNumberInTable(run->text);
      } else {
        cells.push_back({run, run->bounds, follows_tab, is_row && qvIsNumberInTable(run->text)});
      }
    }
  }
  // Whatever ends at such a stop must have used it, or the next tab would lead there. What begins
  // before it can't pass it: the numbers of a column that leans, as in a scan, share one.
  constexpr int tolerance = 40, most_lean = 100;
  for (Cell& cell : cells)
    cell.is_value = cell.is_value && KeepsToTheRight(cell.box);
  std::vector<DocxBox> values;
  for (const Cell& cell : cells) {
    if (cell.is_value) values.push_back(cell.box);
  }
  std::ranges::sort(values, {}, &DocxBox::right);
  for (const DocxBox& value : values) {
    if (ends.empty() || (value.right > ends.back() + tolerance && value.left >= ends.back()))
      ends.push_back(value.right);
  }
  for (const Cell& cell : cells) {
    const auto distance = [&](int end) { return std::abs(end - cell.box.right); };
    const auto end = std::ranges::min_element(ends, {}, distance);
    if (end != ends.end() && distance(*end) <= (cell.is_value ? most_lean : tolerance)) {
      cells_[cell.run] = {*end, true};
    } else if (cell.follows_tab) {
      cells_[cell.run] = {cell.box.left};
    }
  }
}

void zwDocxParagraphSetting::CollectTabStops() {
  const auto add = [&](int place) { tab_stops.push_back({place}); };
  if (is_from_right) {
    std::ranges::for_each(paragraph.tabStops, add);
  } else {
    CollectCells();
    for (const auto& [run, stop] : cells_)
      tab_stops.push_back(stop);
    // The widest of what moves up to a stop needs some play.
    constexpr int play = 20;
    const auto ends_first_cell = [&](const zwDocxTextLine& line) {
      const auto cell = cells_.find(line.runs[0]);
      return cell != cells_.end() && cell->second.is_end;
    };
    if (std::ranges::any_of(paragraph.lines, ends_first_cell)) left -= play;
    if (ends_first_cell(paragraph.lines[0])) first_line_indent = std::min(first_line_indent, 0);
  }
  if (paragraph.IsMarkerEnabled())
    add(is_from_right ? paragraph.bounds.right : paragraph.FirstRun().bounds.left);
  // A hanging indent is a stop, whether it is named or not.
  if (first_line_indent < 0 && !tab_stops.empty()) add(is_from_right ? right : left);
  std::ranges::sort(tab_stops, {}, [](const TabStop& s) { return std::pair(s.place, s.is_end); });
  const auto is_same = [](const TabStop& a, const TabStop& b) {
    return a.is_end == b.is_end && zwDocxIsNear(a.place, b.place, 20);
  };
  tab_stops.erase(std::unique(tab_stops.begin(), tab_stops.end(), is_same), tab_stops.end());
}

// Text that ends at its stop has passed it.
int zwDocxParagraphSetting::CountTabs(int from, TabStop to) const {
  const auto is_passed = [&](const TabStop& stop) {
    return is_from_right ? stop.place >= from : stop.place <= from;
  };
  const auto is_target = [&](const TabStop& stop) {
    return stop.is_end == to.is_end && zwDocxIsNear(stop.place, to.place, 20);
  };
  const auto target = std::ranges::find_if(tab_stops, is_target);
  const auto count = is_from_right
                         ? std::count_if(target, tab_stops.end(), std::not_fn(is_passed))
                         : std::count_if(tab_stops.begin(), target, std::not_fn(is_passed)) + 1;
  return std::max(static_cast<int>(count), 1);
}

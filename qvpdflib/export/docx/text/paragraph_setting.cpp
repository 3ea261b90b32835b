#include "export/docx/text/paragraph_setting.h"

#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/typed_order.h"
#include "report/text/layout/visual_order.h"

namespace {

// Readers put the baseline of a line of exact height at this part of it.
int AscentOfPitch(int pitch) {
  return pitch * 4 / 5;
}

bool IsArabic(char16_t character) {
  return character >= 0x0600 && qvIsRightToLeft(character);
}

// An alef that is one sign with the lam before it.
constexpr char16_t kTakenIn = 0xFFFF;

// From the left, like the run's own. Arabic letters join their neighbours, which changes their
// widths.
std::u16string GetShownCharacters(const zwDocxTextWriter& run) {
  if (std::ranges::none_of(run.text, IsArabic)) return run.text;
  std::u16string shown(run.text.rbegin(), run.text.rend());
  shown = qvJoinArabic(shown, kTakenIn);
  std::ranges::reverse(shown);
  return shown;
}

// In the reader's face, before scale and spacing.
float ShownGlyphWidth(const zwDocxTextWriter& run, char16_t character, int drawn) {
  if (character == kTakenIn) return 0;
  constexpr float script_size = 0.6f;
  const std::optional<float> ems =
      run.fontWriter->ShownAdvance(character, run.runStyle->Format().face_name);
  if (!ems || (*ems == 0 && IsArabic(character))) return static_cast<float>(drawn);
  const float em = std::round(run.fontSize * 2) * 10 * (run.script != 0 ? script_size : 1);
  if (*ems > 0 || drawn == 0) return *ems * em;
  // Some other face will have it, and those that have nearly all signs are wide.
  return std::max(static_cast<float>(drawn), (qvIsRightToLeft(character) ? 0 : 0.85f) * em);
}

float ShownWidth(const zwDocxTextWriter& run, char16_t character, int drawn) {
  return ShownGlyphWidth(run, character, drawn) * static_cast<float>(run.scale) / 100 +
         static_cast<float>(run.characterSpacing);
}

// The tab of a contents entry stands for it.
bool IsLeader(const zwDocxTextWriter& run) {
  return run.tocPart == DocxTocPart::Leader || run.tocPart == DocxTocPart::LeaderContinued;
}

// A blank or tab in such a run would be seen, or be clicked on.
bool ShowsWhiteSpace(const zwDocxTextWriter& run) {
  return run.underline != 0 || run.strike || run.highlight || run.hyperlink || run.script != 0;
}

// Lines that are centred or end at the right don't show where their margins were.
int GetAvailableWidth(const zwDocxParagraph& paragraph) {
  const zwDocxSectionWriter& page = paragraph.layout->page_section;
  const int body = page.GetContentRight() - page.GetContentLeft();
  return std::max(paragraph.Width(), body / (paragraph.IsInColumns() ? 3 : 2));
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

// A few words on each line, with nothing beside them that would have left no room for more.
bool IsNarrowDisplay(const zwDocxParagraph& paragraph) {
  return 2 * paragraph.Width() < GetAvailableWidth(paragraph) && !paragraph.IsInColumns() &&
         !paragraph.OverlapsShapesGroup(DocxGroupTag::Undecided);
}

bool HasColon(const zwDocxTextLine& line) {
  return std::ranges::any_of(line.runs,
                             [](auto* run) { return run->text.find(u':') != run->text.npos; });
}

// Counts lines as a reader fills them, word by word.
class LineFiller {
 public:
  // So many lines begin at the start, the others at the left.
  LineFiller(int start, int start_lines, int left, int right)
      : start_lines_(start_lines),
        left_(static_cast<float>(left)),
        right_(static_cast<float>(right)),
        line_start_(static_cast<float>(start)),
        x_(line_start_) {}

  int GetLineCount() const { return lines_; }
  bool HasMissedStop() const { return has_missed_stop_; }
  void BreakLine() {
    EndCell();
    ++lines_;
    if (lines_ > start_lines_) line_start_ = left_;
    x_ = line_start_;
    word_ = 0;
  }
  void MoveTo(int stop) {
    EndCell();
    // Text that has passed its stop goes on to some later one, and seldom fits its line then.
    if (x_ >= static_cast<float>(stop)) has_missed_stop_ = true;
    x_ = std::max(x_, static_cast<float>(stop));
    word_ = 0;
  }
  // The text up to the next tab is going to end at this stop, if there is room for it.
  void BeginBefore(int stop) {
    EndCell();
    cell_end_ = static_cast<float>(stop);
    word_ = 0;
  }
  void EndCell() {
    if (cell_end_ > 0 && x_ > cell_end_) has_missed_stop_ = true;
    x_ = std::max(x_, std::exchange(cell_end_, 0.0f));
  }
  void Add(char16_t character, float width) {
    const bool is_ideograph = character >= 0x2E80 && character < 0xD800;
    if (is_ideograph) word_ = 0;
    if (character != u' ' && x_ + width > right_ && x_ > line_start_) {
      const float carried = x_ - word_ > line_start_ + 1 ? word_ : 0;
      BreakLine();
      x_ += word_ = carried;
    }
    x_ += width;
    const bool ends_word = character == u' ' || character == u'-' || character == u'\u2013' ||
                           character == u'\u2014' || is_ideograph;
    word_ = ends_word ? 0 : word_ + width;
  }

 private:
  int start_lines_;
  float left_, right_, line_start_, x_;
  float word_ = 0;  // the width of what would go to the next line
  float cell_end_ = 0;
  int lines_ = 1;
  bool has_missed_stop_ = false;
};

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

  // One line more can cost a page; a few percent of width are hardly seen.
  const int widest = std::ranges::max(paragraph.runs, {}, &zwDocxTextWriter::scale)->scale;
  const int most_steps = 15 + std::max(widest - 100, 0);
  for (int step = 0; !FillLines() && step < most_steps; ++step) {
    for (zwDocxTextWriter* run : paragraph.runs)
      run->scale -= step < 15 || run->scale > 85 ? 1 : 0;
  }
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

int zwDocxParagraphSetting::ComputeRightEdge() {
  const int blank = paragraph.averageSpaceWidth;
  int slack = paragraph.LastRun().is_drawn_bold ? paragraph.character_width
              : line_count == 1                 ? 6 * blank
                                                : 2 * blank;
  // What finds no room at its place is lost, and Arabic faces differ more than others in width.
  const auto is_arabic = [](auto* run) { return std::ranges::any_of(run->text, IsArabic); };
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
  for (const Cell& cell : cells) {
    if (cell.is_value && KeepsToTheRight(cell.box)) ends.push_back(cell.box.right);
  }
  std::ranges::sort(ends);
  for (const Cell& cell : cells) {
    // Whatever ends at such a stop must have used it, or the next tab would lead there.
    constexpr int tolerance = 40;
    const auto end = std::ranges::lower_bound(ends, cell.box.right - tolerance);
    if (end != ends.end() && *end <= cell.box.right + tolerance) {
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

// ---- Between the runs ------------------------------------------------------------------

// For each of its lines, where it stands.
int zwDocxParagraphSetting::GetRoomOfLines() const {
  const zwDocxPageLayout& page = *paragraph.layout;
  const zwDocxSectionWriter& section = page.page_section;
  const int left_end = section.GetContentLeft(), right_end = section.GetContentRight();
  if (!paragraph.IsInColumns()) {
    return paragraph.alignment == DocxAlignment::Left && !is_from_right
               ? FindFreeRightEdge() - paragraph.bounds.left
               : right_end - left_end;
  }
  const std::span<const int> gutters = page.SeparatorsAt(paragraph.bounds.CenterY());
  const auto gutter = std::ranges::upper_bound(gutters, paragraph.bounds.left);
  return (gutter == gutters.end() ? right_end : *gutter) -
         (gutter == gutters.begin() ? left_end : *std::prev(gutter));
}

// Addresses, titles and verse: after each line there was room for more.
bool zwDocxParagraphSetting::HasLinesOfItsWriter() const {
  if (line_count < 2 || paragraph.rotation != 0 || paragraph.tocEntry ||
      paragraph.GetWrapType() == DocxWrapType::Square ||
      paragraph.alignment == DocxAlignment::Justified)
    return false;
  const int room = GetRoomOfLines();
  const bool keeps_to_left = paragraph.alignment == DocxAlignment::Left && !is_from_right;
  bool goes_on = false;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
    const zwDocxTextLine &above = paragraph.lines[i - 1], &line = paragraph.lines[i];
    const int indent = keeps_to_left ? above.bounds.left - paragraph.bounds.left : 0;
    // Long items may end a line early for the sake of what can't be parted.
    if (above.wrap || (paragraph.HasMarker() && 3 * above.Width() > 2 * room) ||
        indent + above.Width() + line.GetFirstWordWidth(Way()) + 6 * paragraph.averageSpaceWidth >
            room)
      return false;
    goes_on = goes_on || zwDocxIsLower(line.runs[0]->text[0]);
  }
  return !goes_on || EndAtWill();
}

// Narrow text that a program has broken fills its lines as far as they go. In verse, some end
// before that, or most of them with a pause.
bool zwDocxParagraphSetting::EndAtWill() const {
  int longest = 0;
  for (const zwDocxTextLine& line : paragraph.lines)
    longest = std::max(longest, line.Width());
  std::size_t pauses = 0;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
    const zwDocxTextLine &above = paragraph.lines[i - 1], &line = paragraph.lines[i];
    if (above.Width() + line.GetFirstWordWidth(Way()) + 2 * paragraph.averageSpaceWidth < longest)
      return true;
    pauses += zwDocxEndsInPause(above.runs.back()->text) || !zwDocxIsLower(line.runs[0]->text[0]);
  }
  return 2 * pauses > paragraph.lines.size() - 1 || StandsAmongWiderProse();
}

// Sentences that begin at the same edge go on to more than twice its width.
bool zwDocxParagraphSetting::StandsAmongWiderProse() const {
  constexpr int most_lines = 4, reach = 20;  // lines
  if (line_count > most_lines || paragraph.alignment != DocxAlignment::Left || is_from_right)
    return false;
  const DocxBox& box = paragraph.bounds;
  const int height = reach * line_pitch;
  return paragraph.layout->runs.Any(
      {box.left, box.top - height, box.left, box.bottom + height}, [&](const auto& other) {
        return other.paragraph != &paragraph && other.line && other.line->is_wrapped &&
               zwDocxIsNear(other.line->box.left, box.left, 20) &&
               other.line->box.Width() > 2 * box.Width();
      });
}

// Somebody may write on in it, too; what has a few words on each line is better left as it is.
bool zwDocxParagraphSetting::IsPlacedProse() const {
  constexpr int least_characters_of_line = 25;
  return paragraph.rotation == 0 && !is_from_right && !paragraph.tocEntry &&
         paragraph.alignment != DocxAlignment::Center &&
         paragraph.characterCount > least_characters_of_line * line_count;
}

// The next word would have fitted, so the writer has ended the line above himself.
bool zwDocxParagraphSetting::HasRoomBefore(std::size_t index) const {
  const zwDocxTextLine &above = paragraph.lines[index - 1], &line = paragraph.lines[index];
  if (paragraph.alignment == DocxAlignment::Justified || above.wrap) return false;
  const bool keeps_to_start =
      paragraph.alignment == (is_from_right ? DocxAlignment::Right : DocxAlignment::Left);
  const int room = keeps_to_start && !(paragraph.IsFlowTag() && IsNarrowDisplay(paragraph))
                       ? GetSpaceAfter(above)
                       : GetAvailableWidth(paragraph) - above.Width();
  return room > line.GetFirstWordWidth(Way()) + 3 * paragraph.averageSpaceWidth;
}

// Programs that weigh all lines of a paragraph end a few of them early.
bool zwDocxParagraphSetting::HasWeighedLines() const {
  constexpr int least_lines_for_each = 3;
  int early = 0;
  for (std::size_t i = 1; i < paragraph.lines.size(); ++i)
    early += HasRoomBefore(i);
  return early * least_lines_for_each <= line_count;
}

// Up to the edge of the paragraph, or to a picture that its lines go around.
int zwDocxParagraphSetting::GetSpaceAfter(const zwDocxTextLine& line) const {
  DocxBox room = paragraph.bounds;
  if (paragraph.GetWrapType() == DocxWrapType::Square) {
    const DocxBox picture = paragraph.wrap->box.Inflated(line_pitch / 2);
    if (picture.MeetsVertically(line.bounds) && picture.right < line.bounds.left)
      room.left = std::max(room.left, picture.right);
    if (picture.MeetsVertically(line.bounds) && picture.left > line.bounds.right)
      room.right = std::min(room.right, picture.left);
  }
  return is_from_right ? line.bounds.left - room.left : room.right - line.bounds.right;
}

bool zwDocxParagraphSetting::BreaksLineBefore(std::size_t index) const {
  if (paragraph.tocEntry) return true;
  if (!paragraph.GetSettings().UseLineBreaks) return false;
  const zwDocxTextLine &above = paragraph.lines[index - 1], &line = paragraph.lines[index];
  const zwDocxTextWriter& previous = *above.runs.back();
  // Tabs lead to their stops only on the line that they were made for, or to the indent of all.
  const bool keeps_tabs =
      above.runs[0]->HasMarker() || (index == 1 && paragraph.HangsBehindLabel());
  if (line.runs[0]->tabBefore || line.HasTabs() || (above.HasTabs() && !keeps_tabs)) return true;
  if (breaks_each_line_ || !(paragraph.IsFlowTag() || IsPlacedProse())) return true;
  const int space_left = GetSpaceAfter(above);
  const int first_word = line.GetFirstWordWidth(Way());
  if (paragraph.alignment == DocxAlignment::Justified && line_count > 3) return false;
  if (paragraph.alignment == DocxAlignment::Center && space_left > 3 * line_pitch) return true;
  if (HasRoomBefore(index) && !(zwDocxIsLower(line.runs[0]->text[0]) && has_weighed_lines_))
    return true;
  if (paragraph.HasMarker() || paragraph.FirstRun().HasMarker()) return false;
  // With more room than it had, the line would take in the next word.
  if (is_widened_ && right - previous.bounds.right > first_word) return true;
  if (zwDocxIsDashLine(previous.text) || space_left > 8 * line_pitch) return true;
  if (previous.EndsSentence() && space_left > 5 * line_pitch) return true;
  // Lines of "name: value"; a colon somewhere in prose says nothing of its other lines.
  return HasColon(above) && (HasColon(line) || previous.text.ends_with(u':')) &&
         paragraph.GetWrapType() != DocxWrapType::Square;
}

bool zwDocxParagraphSetting::EndsInSoftHyphen(const zwDocxTextWriter& line_end,
                                              const zwDocxTextWriter& next) const {
  return paragraph.layout->package.known_words.IsSoftHyphen(line_end.text, next.text,
                                                            !looks_justified_);
}

// After a line that ends with this item.
bool zwDocxParagraphSetting::GoesOnWithBlank(const Item& item, const zwDocxTextWriter& next) {
  std::u16string text = item.run->text;
  if (item.run->is_from_right) std::ranges::reverse(text);
  const bool has_no_blanks = text.back() >= 0x2E80 && text.back() < 0xAC00;
  const char16_t before = item.has_blank ? u' ' : u'x';
  return !has_no_blanks && !qvEndsWithinWord(before + text, next.text);
}

void zwDocxParagraphSetting::CollectItems() {
  const auto get_stop = [&](const zwDocxTextWriter& run) {
    const auto cell = cells_.find(&run);
    return cell != cells_.end() ? cell->second
                                : TabStop{is_from_right ? run.bounds.right : run.bounds.left};
  };
  for (std::size_t index = 0; index < paragraph.lines.size(); ++index) {
    const zwDocxTextWriter* previous = nullptr;
    const int line_left = left + (index == 0 ? std::min(first_line_indent, 0) : 0);
    int passed = is_from_right ? right : line_left;
    for (const auto& [run, follows_tab, follows_blank] :
         zwDocxInTypedOrder(paragraph.lines[index], is_from_right)) {
      if (IsLeader(*run)) continue;
      const bool follows_plain = !items.empty() && !ShowsWhiteSpace(*items.back().run);
      Item item{run, follows_plain ? items.back().run : run};
      if (previous && run->tocPart == DocxTocPart::PageNumber) {
        item.tabs = 1;
      } else if (previous && follows_tab && run->GetWrapType() != DocxWrapType::Inline) {
        passed = is_from_right ? previous->bounds.left : std::max(passed, previous->bounds.right);
        item.tabs = CountTabs(passed, get_stop(*run));
      } else if (previous) {
        item.has_blank = follows_blank || follows_tab;
      } else if (index == 0) {
        // The label of an item has its own, and the rows of a table need one.
        if (cells_.contains(run) && !paragraph.HasMarker() && paragraph.lines[0].HasTabs())
          item.tabs = CountTabs(line_left, get_stop(*run));
      } else if (BreaksLineBefore(index)) {
        item.breaks_line = true;
        if (cells_.contains(run)) item.tabs = CountTabs(left, get_stop(*run));
      } else {
        zwDocxTextWriter& line_end = *items.back().run;
        item.has_blank = GoesOnWithBlank(items.back(), *run);
        if (!line_end.is_from_right && EndsInSoftHyphen(line_end, *run)) {
          line_end.removedHyphenWidth = std::max(line_end.advances.back(), 1);
          ++soft_hyphens;
        }
      }
      items.push_back(item);
      if (item.tabs > 0 && !is_from_right) passed = get_stop(*run).place;
      previous = run;
    }
  }
}

// Some files name the bracket that was typed, others the one that is seen. Where they are read from
// the right, these are not the same, and the right ones make pairs.
void zwDocxParagraphSetting::MendBrackets() {
  constexpr std::u16string_view brackets = u"()[]{}";
  int pairs[2] = {}, open[2] = {};
  for (const Item& item : items) {
    if (!item.run->is_from_right) continue;
    for (std::size_t i = item.run->text.size(); i-- > 0;) {
      const std::size_t kind = brackets.find(item.run->text[i]);
      if (kind == brackets.npos) continue;
      const std::size_t opened_by = kind % 2;
      ++open[opened_by];
      if (open[1 - opened_by] > 0) {
        --open[1 - opened_by];
        ++pairs[1 - opened_by];
      }
    }
  }
  // Turning the text is going to change those that are seen into those that are typed.
  int& all_pairs = paragraph.layout->package.typed_bracket_pairs;
  all_pairs += pairs[0] - pairs[1];
  if (pairs[0] == pairs[1] ? all_pairs <= 0 : pairs[0] < pairs[1]) return;
  for (const Item& item : items) {
    if (!item.run->is_from_right) continue;
    for (char16_t& character : item.run->text) {
      const std::size_t kind = brackets.find(character);
      if (kind != brackets.npos) character = brackets[kind ^ 1];
    }
  }
}

// ---- Widths ----------------------------------------------------------------------------

// One scale for all runs of a style, so that the paragraph stays easy to edit.
void zwDocxParagraphSetting::MatchDrawnWidths() {
  struct Widths {
    float drawn = 0, shown = 0;
  };
  std::unordered_map<const zwDocxStylesWriter*, Widths> styles;
  const int widest_blank = paragraph.alignment == DocxAlignment::Justified ? 1 : 2;
  for (const zwDocxTextWriter* run : paragraph.runs) {
    if (IsLeader(*run)) continue;
    Widths& widths = styles[run->runStyle];
    const std::u16string shown = GetShownCharacters(*run);
    for (std::size_t i = 0; i < run->text.size(); ++i) {
      const int natural = run->naturalAdvances[i];
      const int drawn = run->text[i] == u' ' ? std::min(run->advances[i], widest_blank * natural)
                                             : run->advances[i];
      widths.drawn += static_cast<float>(drawn - run->characterSpacing);
      widths.shown += ShownGlyphWidth(*run, shown[i], natural);
    }
  }
  for (zwDocxTextWriter* run : paragraph.runs) {
    const Widths& widths = styles[run->runStyle];
    if (!(widths.shown > 0 && widths.drawn > 0)) continue;
    const float percent = std::clamp(100 * widths.drawn / widths.shown, 40.0f,
                                     std::max(125.0f, static_cast<float>(run->scale)));
    run->scale = std::fabs(percent - 100) < 2 ? 100 : static_cast<int>(percent);
  }
}

// Sets the count of lines. False when they are more than were drawn, or a tab goes astray.
bool zwDocxParagraphSetting::FillLines() {
  const zwDocxTextWriter& first = paragraph.FirstRun();
  const bool starts_at_text = paragraph.IsMarkerEnabled() || paragraph.IsDropCapBody();
  const int text_start = is_from_right ? left : first.bounds.left;
  LineFiller filler(starts_at_text ? text_start : left + first_line_indent,
                    paragraph.IsDropCapBody() ? paragraph.dropCapLines : 1, left, right - 5);
  for (const Item& item : items) {
    const zwDocxTextWriter& run = *item.run;
    if (item.breaks_line) filler.BreakLine();
    const auto cell = cells_.find(&run);
    if (item.tabs > 0 && cell != cells_.end() && cell->second.is_end)
      filler.BeginBefore(cell->second.place);
    else if (item.tabs > 0 ||
             (paragraph.tocEntry && run.tocPart == DocxTocPart::Title && &run != &first))
      filler.MoveTo(is_from_right ? left + right - run.bounds.right : run.bounds.left);
    else if (item.has_blank)
      filler.Add(u' ', ShownWidth(*item.spacer, u' ', run.metrics.blank));
    const std::size_t length = run.text.size() - (run.removedHyphenWidth != 0 ? 1 : 0);
    const std::u16string shown = GetShownCharacters(run);
    for (std::size_t i = 0; i < length; ++i)
      filler.Add(run.text[i], ShownWidth(run, shown[i], run.naturalAdvances[i]));
  }
  filler.EndCell();
  line_count = filler.GetLineCount();
  // The lines beside a picture are shorter than the others.
  if (paragraph.GetWrapType() == DocxWrapType::Square)
    line_count = std::max(line_count, paragraph.GetLineCount());
  return line_count <= paragraph.GetLineCount() && !filler.HasMissedStop();
}

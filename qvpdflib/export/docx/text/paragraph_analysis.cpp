// What the places of a paragraph's lines say of its format, and where they say that it is two.
#include <limits>
#include <tuple>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/paragraph.h"
#include "platform/units.h"

namespace {

using enum DocxWrapType;

bool IsAnyOf(DocxWrapType type, std::initializer_list<DocxWrapType> types) {
  return std::ranges::find(types, type) != types.end();
}

// Which edges the lines of a paragraph keep to.
struct LineEdges {
  struct Line {
    bool left = false, right = false, centred = false;
    bool IsFull() const { return left && right; }
  };

  // Needs averageSpaceWidth and firstLineIndent, which Measure therefore sets before it asks for
  // the alignment. An edge counts when either of the line's two boxes meets the paragraph's box of
  // the same kind.
  explicit LineEdges(const zwDocxParagraph& paragraph) {
    const int blank = paragraph.averageSpaceWidth;
    // Only a hanging indent gives a second left edge: with -360, lines that start at 0 or at 360
    // both keep to the left. An indent to the right leaves the first line off the edge.
    const int hanging = std::max(-paragraph.firstLineIndent, 0);
    const DocxBox &box = paragraph.bounds, &drawn = paragraph.firstBounds;
    for (const zwDocxTextLine& line : paragraph.lines) {
      const auto starts_at = [&](int indent) {
        return zwDocxIsNear(line.firstBounds.left, drawn.left + indent, blank) ||
               zwDocxIsNear(line.bounds.left, box.left + indent, blank);
      };
      Line& edges = lines.emplace_back();
      edges.left = starts_at(0) || starts_at(hanging);
      edges.right = zwDocxIsNear(line.firstBounds.right, drawn.right, blank) ||
                    zwDocxIsNear(line.bounds.right, box.right, blank);
      // A line that keeps to neither side may be off the centre by two blanks, one that keeps to a
      // side by only one.
      const int tolerance = edges.left || edges.right ? blank : 2 * blank;
      edges.centred =
          !paragraph.HasMarker() && zwDocxIsNear(line.bounds.CenterX(), box.CenterX(), tolerance);
      left += edges.left;
      right += edges.right;
      full += edges.IsFull();
      centred += edges.centred;
    }
  }

  std::vector<Line> lines;
  int left = 0, right = 0, full = 0, centred = 0;
};

// The widest gap of a line, and the run after it.
std::pair<int, std::size_t> FindWidestGap(const zwDocxTextLine& line) {
  // An index of 0 means that no run stands behind a gap, as in a line of one run; callers test the
  // gap before they use the index. Of equal gaps the first one wins.
  std::pair<int, std::size_t> widest{0, 0};
  for (std::size_t i = 1; i < line.runs.size(); ++i) {
    const int gap = line.runs[i]->bounds.left - line.runs[i - 1]->bounds.right;
    if (gap > widest.first) widest = {gap, i};
  }
  return widest;
}

// What stands behind the tabs of the other lines.
class OtherCells {
 public:
  // The line in question is left out, or its own cells would confirm it. The cells are known by
  // tabGap, so the tab stops have to be collected first.
  OtherCells(const std::vector<zwDocxTextLine>& lines, const zwDocxTextLine& own) {
    for (const zwDocxTextLine& line : lines) {
      if (&line != &own) Add(line);
    }
  }

  bool MostlyBeginAt(int x) const {
    // Counted against the rows that have tabs, not against all lines: of 5 such rows, 3 have to
    // agree.
    return 2 * std::ranges::count_if(
                   cells_,
                   [&](const DocxBox& cell) { return zwDocxIsNear(cell.left, x, tolerance); }) >
           rows_;
  }
  // One ends at the first place, and most of those that end at the second begin behind it.
  bool EndAt(int first, int second) const {
    bool ends_there = false;
    int more_behind = 0;
    for (const DocxBox& cell : cells_) {
      ends_there = ends_there || zwDocxIsNear(cell.right, first, tolerance);
      // Cells that end at the second place vote: those that begin right of the first place for it,
      // those that begin at or before it against it. A tie is a no.
      if (zwDocxIsNear(cell.right, second, tolerance)) more_behind += cell.left > first ? 1 : -1;
    }
    return ends_there && more_behind > 0;
  }

 private:
  static constexpr int tolerance = 12;

  void Add(const zwDocxTextLine& line) {
    rows_ += line.HasTabs();
    bool is_cell = false;
    for (const zwDocxTextWriter* run : line.runs) {
      is_cell = is_cell || run->tabGap != 0;
      if (run->tabGap != 0) {
        cells_.push_back(run->bounds);
      } else if (is_cell) {
        // A cell reaches from a run with a tab up to the next such run. What stands before the
        // first tab is no cell here, so there is always one to extend.
        cells_.back() = cells_.back().United(run->bounds);
      }
    }
  }

  std::vector<DocxBox> cells_;
  int rows_ = 0;
};

// Two numbers may also meet in prose, where a line is stretched.
bool IsRowOfNumbers(const zwDocxTextLine& line) {
  int cells = 0;
  for (std::size_t i = 1; i < line.runs.size(); ++i) {
    const zwDocxTextWriter &before = *line.runs[i - 1], &run = *line.runs[i];
    const bool is_far = run.bounds.left - before.bounds.right > 5 * run.metrics.blank;
    cells += is_far || before.IsCellBefore(run);
  }
  // Two passages from cell to cell are needed, so at least three runs.
  return cells >= 2;
}

// White between two words of a line, or beside it.
struct Gap {
  int left = 0;
  int right = 0;
  int rows = 0;  // in which it stands between two values
  // Of the text after it; nowhere near each other where a line has none, or none before it.
  int first_start = 0;
  // As long as these two keep their defaults they lie far apart, and IsBeforeColumn answers no.
  int last_start = DocxBox::unset;

  // The text after it begins at one place, and further away than two blanks or a stretched one.
  bool IsBeforeColumn(int blank) const {
    // For a blank of 60 the gap has to be wider than 150, and the texts after it may start at most
    // 10 apart.
    return zwDocxIsNear(first_start, last_start, 10) && 2 * (right - left) > 5 * blank;
  }
};

// Finds the end of each word by adding up the advances of its characters, so gaps inside a run are
// seen as well as those between runs. As `end` starts at 0, the white from the page's left edge to
// the first word is a gap, too.
std::vector<Gap> CollectGaps(const zwDocxTextLine& line, int blank) {
  std::vector<Gap> gaps;
  int end = 0;
  // Strings may lie on each other, as in a shadow, with the same white between their words.
  int known = std::numeric_limits<int>::min();
  bool follows_value = false;
  for (const zwDocxTextWriter* run : line.runs) {
    const std::u16string_view text = run->text;
    int x = run->bounds.left;
    for (std::size_t start = 0; start < text.size();) {
      const std::size_t length = std::min(text.find(u' ', start), text.size()) - start;
      const bool is_value = qvIsNumberInTable(text.substr(start, length));
      // A second string over the first takes `end` back to the left. With words at 1000-1400 and
      // 1600-2000, the gap 1400-1600 sets `known` to 1600; the copy then comes from 1400, which is
      // before 1600, and adds nothing.
      if (length > 0 && x - end >= blank && end >= known) {
        Gap& gap = gaps.emplace_back(end, x, follows_value && is_value);
        known = x;
        // Dots that lead the eye stand below each other, too.
        if (end > 0 && text[start] != u'.') gap.first_start = gap.last_start = x;
      }
      for (const std::size_t next = start + length; start < next; ++start)
        x += run->advances[start];
      if (length > 0) std::tie(end, follows_value) = std::pair(x, is_value);
      // Steps over one blank at a time. Of several blanks in a row, the next ones give a length of
      // 0 and don't touch `end`, so their widths join in one gap.
      if (start < text.size()) x += run->advances[start++];
    }
  }
  // The white after the last word is open to the right, so a longer line above or below can still
  // share a gap with it.
  gaps.push_back({std::max(end, known), DocxBox::unset});
  return gaps;
}

// Blanks that are stretched are so all over the line.
bool IsUnusualBlankBefore(const zwDocxTextWriter& run, std::size_t word) {
  const std::size_t next = run.text.find(u' ', word);
  // Compared with the next blank of the same run, where there is one, since in a stretched line
  // that one is wide, too. The font's own blank serves only when the word is the last.
  const int usual = next == run.text.npos ? run.metrics.blank : run.advances[next];
  // At least a quarter wider than usual: 75 where 60 is usual. It reads the advance before the
  // word, so `word` must not be 0.
  return 4 * run.advances[word - 1] >= 5 * usual;
}

// Cells that stand close to each other arrive as one run.
bool HasCellAt(const zwDocxTextWriter& run, int x) {
  const std::size_t word = run.FindWordAt(x);
  // Two tests: wider than two and a half blanks of the font, and wider than the blank after it.
  // The second rules out prose that is stretched all over.
  return word > 0 && 2 * run.advances[word - 1] > 5 * run.metrics.blank &&
         IsUnusualBlankBefore(run, word);
}

// The white that runs through all lines.
std::vector<Gap> FindGutters(const std::vector<zwDocxTextLine>& lines, int least_width) {
  // Starts with the gaps of the first line and cuts them down line by line, so there must be at
  // least one line. Once nothing is shared, the remaining lines can't bring it back.
  std::vector<Gap> gutters = CollectGaps(lines[0], least_width);
  for (std::size_t i = 1; i < lines.size() && !gutters.empty(); ++i) {
    std::vector<Gap> shared;
    for (const Gap& gap : CollectGaps(lines[i], least_width)) {
      for (const Gap& gutter : gutters) {
        // Only the common part remains: 1400-2000 and 1700-2300 leave 1700-2000. The starts go the
        // other way and keep their extremes, so a single line whose text begins elsewhere makes
        // the gap no column.
        const int left = std::max(gap.left, gutter.left), right = std::min(gap.right, gutter.right);
        if (right - left >= least_width)
          shared.push_back({left, right, gutter.rows + gap.rows,
                            std::min(gap.first_start, gutter.first_start),
                            std::max(gap.last_start, gutter.last_start)});
      }
    }
    gutters = std::move(shared);
  }
  return gutters;
}

}  // namespace

// ---- Measures --------------------------------------------------------------------------

void zwDocxParagraph::Measure() {
  // Does nothing unless a run was added or the flag was cleared since the last time. There must be
  // at least one run, as the means divide by their number.
  if (std::exchange(is_measured_, true)) return;
  const auto mean = [&](std::int64_t sum) {
    // At least 1, so that limits given as multiples of a blank or a text height don't shrink to 0.
    return std::max(static_cast<int>(sum / std::ssize(runs)), 1);
  };
  fontSize = static_cast<float>(sums_.font_size / static_cast<double>(runs.size()));
  textHeight = mean(sums_.text_height);
  averageSpaceWidth = mean(sums_.blank);
  character_width = mean(sums_.half_difference);
  characterCount = sums_.characters;
  paragraphStyle = sums_.styles.Winner();
  // The order matters: the pitch is needed for the vertical offset, and the alignment reads the
  // indent. A centred paragraph then drops its indent, because the start of its first line only
  // follows from that line's length.
  MeasureIndent();
  ComputeLinePitch();
  verticalOffset = Height() - GetLineCount() * linePitch;
  alignment = DetectAlignment();
  if (alignment == DocxAlignment::Center) firstLineIndent = 0;
  enclosing_shape = FindEnclosingShape();
}

void zwDocxParagraph::MeasureIndent() {
  // Never below 0 for plain lines, as the box starts at the leftmost of them. A hanging indent
  // shows only in the lines that follow and replaces this value at the end.
  firstLineIndent = (IsMarkerEnabled() ? marker->box.left : lines[0].bounds.left) - bounds.left;
  int hanging = 0;
  for (std::size_t i = 1; i < lines.size(); ++i) {
    // 0 at the left edge and negative to the right of it. With the box at 1000 and the later lines
    // at 1360, the offset is -360, which becomes the first line's indent.
    int offset = bounds.left - lines[i].bounds.left;
    // A shape may have pushed this line to the right, so it is taken to agree with the lines
    // before it.
    if (offset < 0 && i > 1 && lines[i].runs[0]->GetWrapType() == BetweenLines) offset = hanging;
    // The second line sets the measure and the later ones have to keep to it within 20. One that
    // doesn't leaves the paragraph without an indent, except for a list item, whose marker has
    // already given it.
    if (i > 1 && !zwDocxIsNear(offset, hanging, 20)) {
      if (!IsMarkerEnabled()) firstLineIndent = 0;
      return;
    }
    hanging = offset;
  }
  if (hanging < 0 && !IsMarkerEnabled()) firstLineIndent = hanging;
}

void zwDocxParagraph::ComputeLinePitch() {
  std::int64_t pitches = 0, heights = 0;
  int counted = 0;

  for (std::size_t i = 0; i < lines.size(); ++i) {
    zwDocxTextLine& line = lines[i];
    line.pitch = i == 0 ? 0 : line.baseline - lines[i - 1].baseline;
    heights += line.GetTextHeight();
    // Distances that a shape has widened would spoil the mean, and the first line has no distance
    // at all.
    if (line.pitch <= 0 || IsAnyOf(line.GetWrapType(), {Inline, TopAndBottom, BetweenRunsAndLines}))
      continue;
    pitches += line.pitch;

    ++counted;
  }
  // A single line, or one with shapes between all its lines, takes the mean height of its text
  // instead.
  const int pitch = static_cast<int>(counted > 0 ? pitches / counted : heights / GetLineCount());
  // The page keeps count of the pitches of its paragraphs. The old value is taken back before
  // linePitch changes, so a paragraph that is measured again counts once.
  if (std::exchange(is_counted_, true)) layout->CountLinePitch(linePitch, -1);
  linePitch = std::max(pitch, 1);
  layout->CountLinePitch(linePitch, 1);
}

// Names and places below each other may end at one place by chance.
bool zwDocxParagraph::HasFewNames() const {
  constexpr std::size_t most_lines = 4;
  constexpr float widest = 12;  // font sizes
  return lines.size() <= most_lines &&
         static_cast<float>(Width()) < qvPointsToTwips(widest) * fontSize &&
         std::ranges::all_of(lines, [](const zwDocxTextLine& line) {
           const char16_t first = line.runs[0]->text[0];
           return zwDocxIsUpper(first) || qvIsAsciiDigit(first);
         });
}

DocxAlignment zwDocxParagraph::DetectAlignment() const {
  const int count = GetLineCount();
  // One line shows no edges to compare, and items of lists are set from the left.
  if (count == 1 || IsMarkerEnabled()) return DocxAlignment::Left;
  const LineEdges edges(*this);
  const auto& first = edges.lines.front();
  const auto& last = edges.lines.back();
  // Lines of one length are centred, too, but that isn't how they were set.
  const bool is_centred = edges.centred == count && !(firstLineIndent < 0 && FirstRun().is_label) &&
                          (edges.left < count || -firstLineIndent > averageSpaceWidth);
  // Two lines are too few for the tests below, except when they were split off a longer paragraph.
  if (count == 2 && (is_centred || !splitOff))
    return is_centred ? DocxAlignment::Center : DocxAlignment::Left;

  // The lines beside a drop capital start further right, so that many may miss the left edge;
  // elsewhere only the first line may.
  const int indented = FirstRun().dropCapPartner ? std::max(dropCapLines, 1) : 1;
  const auto has_full_inner_lines = [&] {
    if (count == 3) return edges.full >= 2 || (first.right && edges.lines[1].IsFull());
    // Lines near the start and the end may be indented or short. Of 8 lines with one indented,
    // those at index 1 to 5 have to be full.
    for (int i = indented; i <= count - 2 - indented; ++i) {
      if (!edges.lines[i].IsFull()) return false;
    }
    return true;
  };
  // The first round allows no strays, the second a third of the lines: 9 lines may then have 3
  // that don't fit. So a strict match of one alignment comes before a loose match of another.
  for (const int strays : {0, count / 3}) {
    const bool starts_flush = edges.left >= count - indented - strays && last.left;
    const bool ends_flush = edges.right >= count - 1 - strays && first.right;
    // With 6 lines, one of them indented, and no strays, 4 have to be full, 5 keep to the left and
    // 5 to the right. The last line needs only the left edge.
    const bool looks_justified = edges.full >= count - 1 - indented - strays && starts_flush &&
                                 ends_flush && fontSize < 20 && !HasFewNames();
    const bool is_stretched = sums_.inner_gaps > averageSpaceWidth && first.right && last.left;
    if ((looks_justified || is_stretched) && has_full_inner_lines())
      return DocxAlignment::Justified;
    // Beside a shape, lines can look centred because the shape narrows them, so those kinds of
    // wrapping are left out.
    if (is_centred && !IsDropCapBody() && !tocEntry &&
        !IsAnyOf(GetWrapType(), {Inline, Square, BetweenRuns, BetweenLines}))
      return DocxAlignment::Center;
    // Many full lines with gaps inside hint at justified text. It isn't called left yet, so that
    // the looser round can find it justified.
    if (starts_flush && !(edges.full > count / 2 && count > 4 && sums_.inner_gaps > 0))
      return DocxAlignment::Left;
    if (ends_flush && (edges.full < count / 2 || count < 4)) return DocxAlignment::Right;
  }
  return DocxAlignment::Left;
}

// ---- The full analysis -----------------------------------------------------------------

bool zwDocxParagraph::Analyze(bool allow_split, const zwDocxParagraph* next) {
  // Order comes first: gaps and tab stops are read between neighbours in a line. The label is
  // split off before measuring, as the runs change with it, and the flag is cleared so that
  // Measure doesn't keep its old values.
  SortRunsOfLines();
  SplitOffLabel();
  is_analyzed_ = true;
  is_measured_ = false;
  Measure();
  // Both hand lines to new paragraphs and keep a rest: SplitByLines keeps the last part,
  // SplitLastLine everything but the last line. What follows looks at that rest only.
  bool has_split = allow_split && SplitByLines();
  if (allow_split && SplitLastLine(next)) has_split = true;

  // Two lines say little; longer paragraphs between the same margins say more.
  if (lines.size() == 2 && !splitOff && !IsMarkerEnabled()) {
    const auto* const model = layout->FindMarginClass(bounds);
    // A justified model is believed only if the first line reaches the right edge, as a full line
    // would.
    if (model && (model->alignment != DocxAlignment::Justified ||
                  zwDocxIsNear(lines[0].bounds.right, bounds.right, averageSpaceWidth)))
      alignment = model->alignment;
  }
  // With no label to hang behind, a first line that starts further left than the second is no
  // hanging indent.
  if (lines.size() == 2 && firstLineIndent < 0 && !HasMarker() && !HangsBehindLabel()) {
    alignment = DocxAlignment::Left;
    firstLineIndent = 0;
  }
  if (IsDropCapBody()) {
    // Counts the lines above a foot half a pitch below the letter's baseline. With that at 3000
    // and a pitch of 280 the foot is 3140, so lines at 2440, 2720 and 3000 make 3, and one at 3280
    // is below the letter.
    const int foot = FirstRun().dropCapPartner->baseline + linePitch / 2;
    dropCapLines = static_cast<int>(
        std::ranges::count_if(lines, [&](const auto& line) { return line.baseline < foot; }));
  }
  // These three build on each other: SplitCells parts runs that cross a gutter, CollectTabStops
  // then sees the gaps between them, and SplitCloseCells compares each line with the tabs found in
  // the others.
  const std::vector<int> gutters = SplitCells();
  CollectTabStops(gutters);
  SplitCloseCells();
  // So do rows whose last cells end below each other.
  if (!gutters.empty() || std::ranges::all_of(lines, &zwDocxTextLine::HasTabs))
    alignment = DocxAlignment::Left;
  // Tab stops count from the left.
  if (!tabStops.empty() && alignment != DocxAlignment::Justified) alignment = DocxAlignment::Left;
  CollectIndentStops();
  zwDocxSectionWriter& page = layout->page_section;
  if (page.IsLevelWithContent(bounds))
    page.rightmostParagraph = std::max(page.rightmostParagraph, bounds.right);
  if (lines.size() >= 2 && !IsMarkerEnabled()) {
    for (zwDocxTextWriter* run : runs)
      run->position = 0;
  }
  // Comes last because it needs the collected tab stops. The rest is analysed without leave to
  // split, so this goes only one level deep.
  if (allow_split && SplitAtLabels()) {
    Analyze();
    has_split = true;
  }
  return has_split;
}

// The label of a clause and its text may be one string, in which a tab looks like a wide blank. The
// next lines begin where the text does.
void zwDocxParagraph::SplitOffLabel() {
  constexpr int tolerance = 20;
  if (lines.size() < 2 || rotation != 0 || HasMarker() || IsDropCapBody()) return;
  // The second line tells where the text starts. The first run is parted only if a word of it
  // begins there, the other lines keep to that place within 20 and the blank before the word is
  // unusually wide.
  const int indent = lines[1].bounds.left;
  const auto keeps_to_it = [&](const zwDocxTextLine& line) {
    return zwDocxIsNear(line.bounds.left, indent, tolerance);
  };
  zwDocxTextWriter& first = *lines[0].runs[0];
  const std::size_t label = first.FindWordAt(indent);
  if (label == 0 || !std::all_of(lines.begin() + 1, lines.end(), keeps_to_it) ||
      !IsUnusualBlankBefore(first, label))
    return;
  // The mark makes CollectTabStops put a tab behind the label even when the gap is little more
  // than a blank.
  if (zwDocxTextWriter* const front = layout->SplitRun(first, label)) front->is_label = true;
}

// "1.1" or a name, and text that keeps to one edge beside it.
bool zwDocxParagraph::HangsBehindLabel() const {
  constexpr int tolerance = 20;
  const auto& first = lines[0].runs;
  return firstLineIndent < 0 && first.size() > 1 &&
         zwDocxIsNear(first[1]->bounds.left, bounds.left - firstLineIndent, tolerance) &&
         std::none_of(first.begin() + 2, first.end(),
                      [](const zwDocxTextWriter* run) { return run->tabStopX != 0; });
}

bool zwDocxParagraph::IsSplitPoint(std::size_t index) const {
  const zwDocxTextLine &line = lines[index], &above = lines[index - 1];
  // After a line that isn't full, a little more space is enough.
  const std::size_t lower = line.pitch > above.pitch ? index : index - 1;
  // With a pitch of 280, the two distances have to differ by more than 140, or by more than 28 if
  // the line above had room for another word.
  const int tolerance = linePitch / (HasRoomAfter(lower - 1) ? 10 : 2);
  if (above.pitch < 1 || zwDocxIsNear(line.pitch, above.pitch, tolerance)) return false;
  const auto makes_room = [](const zwDocxTextLine& any) {
    return IsAnyOf(any.GetWrapType(),
                   {Inline, TopAndBottom, BetweenRuns, BetweenLines, BetweenRunsAndLines});
  };
  // A shape that stands between or in the lines explains the distance by itself.
  return !makes_room(line) && !makes_room(above);
}

// For the first word of the next line.
bool zwDocxParagraph::HasRoomAfter(std::size_t index) const {
  // If the next word would have fitted with three blanks to spare, the line was ended on purpose.
  // There must be a next line.
  return bounds.right - lines[index].bounds.right >
         lines[index + 1].GetFirstWordWidth() + 3 * averageSpaceWidth;
}

bool zwDocxParagraph::EndsShort(std::size_t index) const {
  const zwDocxTextLine& line = lines[index];
  // The last line is left out, as it may be short in any justified paragraph.
  return alignment == DocxAlignment::Justified && index + 1 < lines.size() &&
         !zwDocxIsNear(line.bounds.right, bounds.right, averageSpaceWidth) &&
         !zwDocxIsNear(line.firstBounds.right, firstBounds.right, averageSpaceWidth);
}

zwDocxParagraph& zwDocxParagraph::MakeParagraphOfLines(std::size_t first, std::size_t end) {
  // The runs now point to the new paragraph, but this one still lists them in its own lines.
  // Callers work on with those old lines and then call SetRuns with what remains.
  zwDocxParagraph& part = layout->Make<zwDocxParagraph>();
  part.groupTag = groupTag;
  part.place_reason = place_reason;
  part.drawOrder = lines[first].runs[0]->drawOrder;
  part.splitOff = true;
  // The marker belongs to the first line and goes with it; parts from further down have none to
  // take.
  if (first == 0) part.marker = std::exchange(marker, nullptr);
  for (std::size_t i = first; i < end; ++i) {
    for (zwDocxTextWriter* run : lines[i].runs)
      part.AddRun(*run);
  }
  part.Analyze();
  layout->paragraphs.Add(&part);
  return part;
}

// A paragraph ends after a short line of justified text, and at the wider of two pitches.
bool zwDocxParagraph::SplitByLines() {
  std::size_t start = 0;
  for (std::size_t i = 2; i < lines.size(); ++i) {
    // The first line of a part has its distance from the part before, which says nothing of its
    // own pitch. Two more lines are needed to compare two pitches.
    if (i < start + 2) continue;
    std::size_t end = 0;
    const char* reason = "";
    if (IsSplitPoint(i)) {
      // A wider distance at this line parts above it. A narrower one means that the wide distance
      // was above the previous line, so that line already belongs to the new part.
      end = lines[i].pitch > lines[i - 1].pitch ? i : i - 1;
      reason = "the lines have another pitch from here on";
    } else if (EndsShort(i - 1) && HasRoomAfter(i - 1)) {
      end = i;
      reason = "the line above ends short in justified text";
    }
    if (end <= start) continue;
    lines[end].runs[0]->join_reason = reason;
    MakeParagraphOfLines(start, end);
    start = end;
  }
  if (start == 0) return false;
  // What wasn't handed on runs from the first line of the last part to the end. SetRuns measures
  // it anew.
  SetRuns({std::ranges::find(runs, lines[start].runs[0]), runs.end()});
  return true;
}

// "Place:" or "2019 - 2021", and behind one tab stop what belongs to it: each is a paragraph of its
// own, so that text which gets longer goes on below itself and not below its label.
bool zwDocxParagraph::SplitAtLabels() {
  constexpr int tolerance = 20;
  if (lines.size() < 2 || tabStops.size() != 1 || rotation != 0 || HasMarker() || tocEntry ||
      IsDropCapBody())
    return false;
  std::vector<std::size_t> starts;
  bool all_have_colons = true;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const zwDocxTextLine& line = lines[i];
    const auto text = std::ranges::find_if(line.runs, [](auto* run) { return run->tabGap != 0; });
    if (text == line.runs.end()) {
      // A line without a tab has to go on with the text at the tab stop. Anything else below a
      // label, or a first line without one, means that this is no such list.
      if (i == 0 || !zwDocxIsNear(line.bounds.left, tabStops[0], tolerance)) return false;
      continue;
    }
    // A row needs something before its tab and has to start at the left edge. A number behind the
    // tab speaks for a table, whose rows stay together.
    if (text == line.runs.begin() || !zwDocxIsNear(line.bounds.left, bounds.left, tolerance) ||
        qvIsNumberInTable((*text)->text))
      return false;
    starts.push_back(i);
    all_have_colons = all_have_colons && (*std::prev(text))->text.ends_with(u':');
  }
  // When every line has a label it could as well be a table of two columns, so then all labels
  // have to end with a colon. Texts that go on over several lines are proof enough without it.
  if (starts.size() < 2 || (starts.size() == lines.size() && !all_have_colons)) return false;
  for (std::size_t i = 1; i < starts.size(); ++i) {
    lines[starts[i]].runs[0]->join_reason = "it is the next label of a list of them";
    zwDocxParagraph& part = MakeParagraphOfLines(starts[i - 1], starts[i]);
    // The part was analysed as one split off, which changes how two lines are judged. It is a
    // paragraph in its own right, so the flag is cleared and the analysis done again.
    part.splitOff = false;
    part.Analyze();
  }
  SetRuns({std::ranges::find(runs, lines[starts.back()].runs[0]), runs.end()});
  return true;
}

// What reaches into the last line as a reader sets it would be pushed down by the paragraph.
bool zwDocxParagraph::SplitLastLine(const zwDocxParagraph* next) {
  if (lines.size() < 2 || IsInColumns()) return false;
  const int baseline = lines.back().baseline;
  // With a pitch of 280 this is 36 below the baseline. The next paragraph is too near if its
  // baseline is less than 36 + 224 = 260 further down, when its pitch is 280 as well.
  const int room = linePitch / 5 - 20;
  const bool is_below = next && next->bounds.HorizontalOverlap(bounds) > 0;
  const int next_distance = is_below ? next->FirstRun().baseline - baseline : 0;
  const bool is_crowded = next_distance > 0 &&
                          next_distance < room + std::min(next->linePitch, linePitch) * 4 / 5 &&
                          GetWrapType() != BetweenLines;
  const auto is_low_shape = [&](const zwDocxShapeWriter& shape) {
    const int top = shape.bounds.top, height = layout->PageHeight();
    // Only shapes low on the page count, in its last fifth or within the default margin of its
    // foot, and they have to start below the paragraph's box.
    return top > bounds.bottom && top - baseline < room &&
           (top > height - height / 5 || top > height - zwDocxPageLayout::default_margin);
  };
  if (!is_crowded &&
      !layout->shapes.Any(DocxBox::Band(bounds.bottom, baseline + room), is_low_shape))
    return false;
  lines.back().runs[0]->join_reason = "what follows reaches into this last line";
  MakeParagraphOfLines(lines.size() - 1, lines.size());
  // The last line's runs already belong to the new paragraph. The marker stays here, because that
  // part doesn't begin with the first line.
  SetRuns({runs.begin(), std::ranges::find(runs, lines.back().runs[0])});
  return true;
}

// The text of a cell that isn't alone goes on below it.
bool zwDocxParagraph::ContinuesCell(std::size_t index) const {
  constexpr int tolerance = 20;
  if (lines[index].HasTabs()) return false;
  // Goes up to the nearest row with tabs. From here on `index` is the first line below that row,
  // and its left edge decides for the lines that follow it.
  while (index > 0 && !lines[index - 1].HasTabs())
    --index;
  if (index == 0) return false;
  const auto& row = lines[index - 1].runs;
  const auto starts_cell = [](const zwDocxTextWriter* run) { return run->tabGap != 0; };
  const auto cell = std::ranges::find_if(row, [&](const zwDocxTextWriter* run) {
    return starts_cell(run) && zwDocxIsNear(run->bounds.left, lines[index].bounds.left, tolerance);
  });
  // A lone tab in a single row isn't enough, as its text may just hang. Another cell to the right
  // or a second row makes it a table.
  return cell != row.end() && (std::any_of(cell + 1, row.end(), starts_cell) ||
                               std::ranges::count_if(lines, &zwDocxTextLine::HasTabs) > 1);
}

void zwDocxParagraph::CollectIndentStops() {
  indentStops.clear();
  for (zwDocxTextWriter* run : runs)
    run->tabBefore = false;
  bool has_long_cells = false;
  for (std::size_t i = 1; i < lines.size() && !has_long_cells; ++i)
    has_long_cells = ContinuesCell(i);
  // In a table the first line's start is that of a cell. Were its indent kept, the test below
  // would return before any stops are collected.
  if (has_long_cells && !IsMarkerEnabled()) firstLineIndent = 0;
  // The rows of a table keep their places in a column, too.
  const bool is_table =
      has_long_cells ||
      2 * std::ranges::count_if(lines, &zwDocxTextLine::HasTabs) > std::ssize(lines);
  // Without a table, lines in a column or with an indent get no stops; nor do turned, centred or
  // right-aligned ones, table or not, whose starts are no fixed places.
  if ((IsInColumns() && !is_table) || firstLineIndent != 0 || rotation != 0) return;
  if (alignment == DocxAlignment::Center || alignment == DocxAlignment::Right) return;
  // The lines beside a drop capital are skipped, since the letter sets where they start.
  for (std::size_t i = static_cast<std::size_t>(dropCapLines); i < lines.size(); ++i) {
    const int indent = lines[i].bounds.left - bounds.left;
    const bool goes_around =
        !has_long_cells && IsAnyOf(lines[i].GetWrapType(), {Inline, BetweenRuns, BetweenLines});
    // Up to 20 counts as the edge itself. A line that goes around a shape starts where the shape
    // lets it, so that place is no stop, unless the paragraph has cells that go on below.
    if (indent <= 20 || goes_around) continue;
    lines[i].runs[0]->tabBefore = true;
    if (std::ranges::none_of(indentStops, [&](int x) { return zwDocxIsNear(x, indent, 20); }))
      indentStops.push_back(indent);
  }
}

bool zwDocxParagraph::IsJustifiedLine(const zwDocxTextLine& line) const {
  // Items of lists are never called justified.
  return (alignment == DocxAlignment::Justified || IsMarkerEnabled()) && &line != &lines.back() &&
         zwDocxIsNear(line.bounds.right, bounds.right, averageSpaceWidth) && line.IsStretched();
}

// Where a sign is missing, like one that the font doesn't name, a line of prose has a gap, too. The
// white between columns runs through other lines as well.
bool zwDocxParagraph::HasStrayGap(const zwDocxTextLine& line) const {
  constexpr int least_lines = 4, widest_gap = 12;
  const auto [gap, after] = FindWidestGap(line);
  const bool follows_label = &line == &lines[0] && after == 1 && HangsBehindLabel();
  // Only a nearly full line of a longer paragraph can have such a gap: at least 4 lines, a gap
  // below 12 blanks and more than nine tenths of the paragraph's width. The gap behind a label is
  // meant to be there.
  if (GetLineCount() < least_lines || IsMarkerEnabled() || gap == 0 || follows_label ||
      gap >= widest_gap * averageSpaceWidth || 10 * line.Width() <= 9 * Width())
    return false;
  const int middle = line.runs[after]->bounds.left - gap / 2;
  const auto has_gap_there = [&](const zwDocxTextLine& other) {
    for (std::size_t i = 1; i < other.runs.size(); ++i) {
      if (other.runs[i - 1]->bounds.right < middle && other.runs[i]->bounds.left > middle)
        return true;
    }
    return false;
  };
  // The line itself is the one that is counted. A second line with a gap at that place makes it a
  // column.
  return std::ranges::count_if(lines, has_gap_there) == 1;
}

// Columns may stand so close that one string goes through them. Answers where they part.
std::vector<int> zwDocxParagraph::SplitCells() {
  std::vector<int> gutters;
  if (rotation != 0) return gutters;
  // A line or two tell their columns by the rows above and below them.
  const auto starts_column = [&](int x) {
    constexpr int tolerance = 5;
    const int reach = 3 * textHeight;
    // Looks up to three text heights above and below for text of other paragraphs that starts at
    // the same place, or for a run with a cell there.
    return layout->runs.Any(
        {x - tolerance, bounds.top - reach, x + tolerance, bounds.bottom + reach},
        [&](const zwDocxTextWriter& other) {
          return other.paragraph != this && other.rotation == 0 &&
                 (zwDocxIsNear(other.bounds.left, x, tolerance) || HasCellAt(other, x));
        });
  };
  for (const Gap& gutter : FindGutters(lines, averageSpaceWidth / 2)) {
    const bool is_column = gutter.IsBeforeColumn(averageSpaceWidth) &&
                           (lines.size() > 2 || starts_column(gutter.first_start));
    // Columns of numbers may be close together, so the gap needn't be wide if it stands between
    // two values in three quarters of the lines: 6 of 8.
    if (is_column || (lines.size() > 2 && 4 * gutter.rows >= 3 * GetLineCount()))
      gutters.push_back(gutter.left + (gutter.right - gutter.left) / 2);
  }
  // All gutters are known before the first run is parted. They are places on the page and not
  // positions in a run, so they still hold after each cut.
  for (const int gutter : gutters) {
    for (const zwDocxTextLine& line : lines) {
      const auto run = std::ranges::find_if(line.runs, [&](const auto* candidate) {
        return candidate->bounds.left < gutter && candidate->bounds.right > gutter;
      });
      if (run != line.runs.end()) layout->SplitRun(**run, (*run)->CountCharactersBefore(gutter));
    }
  }
  return gutters;
}

// The runs are in their order now, so each gap is seen as it is.
void zwDocxParagraph::CollectTabStops(std::span<const int> gutters) {
  tabStops.clear();
  for (const zwDocxTextLine& line : lines) {
    // In stretched prose or around a missing sign a wide gap is no tab. Gutters go through all
    // lines, so where there are any, the gaps are trusted again.
    const bool may_have_tabs =
        rotation == 0 && (!gutters.empty() || !(IsJustifiedLine(line) || HasStrayGap(line)));
    const bool is_row = may_have_tabs && IsRowOfNumbers(line);
    const zwDocxTextWriter* previous = nullptr;
    for (zwDocxTextWriter* run : line.runs) {
      const int gap = previous && may_have_tabs ? run->bounds.left - previous->bounds.right : 0;
      // A run that was given a tab stop earlier keeps it more easily: with a blank of 60, a gap
      // wider than 180 will do where others need more than 300.
      const int blanks = run->tabStopX != 0 ? 3 : 5;
      const bool follows_label =
          previous && (previous->HasMarker() || previous->is_label) && gap > run->metrics.blank;
      const bool is_tab = follows_label || gap > blanks * run->metrics.blank ||
                          (previous && run->HasPictureWordAfter(*previous)) ||
                          (is_row && gap > 0 && previous->IsCellBefore(*run)) ||
                          (previous && std::ranges::any_of(gutters, [&](int gutter) {
                             return gutter >= previous->bounds.right && gutter <= run->bounds.left;
                           }));
      // 0 stands for no tab stop, so one at the page's very edge, or left of it, becomes 1.
      run->tabStopX = is_tab ? std::max(run->bounds.left, 1) : 0;
      run->tabGap = is_tab ? gap : 0;
      if (is_tab) tabStops.push_back(run->tabStopX);
      previous = run;
    }
  }
  // Sorting brings stops of different lines next to each other, so that those within 20 become
  // one, the leftmost. SharesTabStop and SplitCloseCells search the list and rely on this order.
  std::ranges::sort(tabStops);
  const auto is_same = [](int a, int b) { return zwDocxIsNear(a, b, 20); };
  tabStops.erase(std::unique(tabStops.begin(), tabStops.end(), is_same), tabStops.end());
}

// A long cell leaves only a blank before the next one, which stands where those of other rows do.
void zwDocxParagraph::SplitCloseCells() {
  const auto rows = std::ranges::count_if(lines, &zwDocxTextLine::HasTabs);
  // At least two rows, and more than half of the lines, must have tabs, or a blank that happens to
  // stand at one place would part ordinary text.
  if (rotation != 0 || rows < 2 || 2 * rows <= std::ssize(lines)) return;
  for (const zwDocxTextLine& line : lines) {
    // Made before the line's own runs are parted, from the cells of the other lines as they are
    // now.
    const OtherCells others(lines, line);
    for (std::size_t i = 0; i < line.runs.size(); ++i) {
      zwDocxTextWriter& run = *line.runs[i];
      int x = run.bounds.left;
      const auto ends_cell = [&](std::size_t index) {
        // `end` is where the blank begins and `x` where the text after it starts. The column's
        // start alone decides only in the line's first run; further on, other cells have to end
        // where this blank begins and where the run ends.
        const int end = std::exchange(x, x + run.advances[index]);
        return run.text[index] == u' ' &&
               ((i == 0 && others.MostlyBeginAt(x)) || others.EndAt(end, run.bounds.right));
      };
      std::size_t blank = 0;
      while (blank < run.text.size() && !ends_cell(blank))
        ++blank;
      // The run keeps what follows the blank.
      const zwDocxTextWriter* const front = layout->SplitRun(run, blank);
      // No blank fits, so the run stays whole.
      if (!front) continue;
      run.tabStopX = run.bounds.left;
      run.tabGap = run.bounds.left - front->bounds.right;
      // Put in at its sorted place; a stop close to it isn't merged here.
      tabStops.insert(std::ranges::lower_bound(tabStops, run.tabStopX), run.tabStopX);
    }
  }
}

zwDocxParagraph* zwDocxParagraph::SplitColumns() {
  if (GetWrapType() != Square) return nullptr;
  std::vector<zwDocxTextWriter*> left_part, right_part;
  std::int64_t gaps = 0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const auto [gap, after] = FindWidestGap(lines[i]);
    // One line without a wide gap ends the attempt, and nothing has been changed by then. As the
    // mean blank is at least 1, a line that passes has a run on each side of the cut, so neither
    // part is empty.
    if (gap <= 3 * averageSpaceWidth) return nullptr;
    // Each gap is compared with the mean of those above it: after 900 and 1000 the next has to lie
    // within ten blanks of 950.
    if (i > 0 && !zwDocxIsNear(gap, gaps / static_cast<std::int64_t>(i), 10 * averageSpaceWidth))
      return nullptr;
    gaps += gap;
    const auto cut = lines[i].runs.begin() + static_cast<std::ptrdiff_t>(after);
    left_part.insert(left_part.end(), lines[i].runs.begin(), cut);
    right_part.insert(right_part.end(), cut, lines[i].runs.end());
  }
  zwDocxParagraph& right = layout->Make<zwDocxParagraph>();
  right.groupTag = groupTag;
  right.place_reason = place_reason;
  right.drawOrder = right_part[0]->drawOrder;
  right_part[0]->join_reason = "a gap goes through all lines before it";
  right.SetRuns(std::move(right_part));
  SetRuns(std::move(left_part));
  // Has to follow SetRuns, which puts the paragraph's own wrap back. Once the parts stand alone,
  // the square wrapping no longer applies to either, and it must be gone before the analysis,
  // which looks at it.
  wrap = right.wrap = nullptr;
  Analyze();
  right.Analyze();
  layout->paragraphs.Add(&right);
  return &right;
}

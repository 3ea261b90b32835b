/*
 * Turns groups of ruling lines into tables that flow with the text. A first pass hangs a table on
 * each suitable group before it is decided what flows, and takes its text and stray rules out of
 * the page's lists. A second pass runs once that is decided: it gives back the text of tables that
 * don't flow, tries again for groups whose text flows with them, and has the words of the
 * remaining tables set. Setting makes new paragraphs in the cells, splits rows that no rule parts,
 * and measures pitch, padding and alignment. Both passes share the group's table pointer, which is
 * null while the group is only a drawing.
 */
#include "export/docx/groups/ruled_table.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>

#include "core/text/written_number.h"
#include "export/docx/groups/table_grid.h"
#include "export/docx/groups/table_reader.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/layout/table_lines.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/paragraph_setting.h"
#include "platform/units.h"

namespace {

// Counts in both directions and includes the limit: 1000 and 1040 are the same height, 1000 and
// 1041 are not.
constexpr int kSameHeight = 40;  // of baselines

// Where each cell of a row has a number for itself on a line.
class RowNumbers {
 public:
  // Turned cells get no list, since the baselines of their words can't be compared with those of
  // level ones. A level cell without numbers has an empty list, which matches nothing.
  explicit RowNumbers(const DocxTableRow& row) {
    for (const DocxTableCell& cell : row) {
      if (cell.rotation != 0) continue;
      std::vector<int>& heights = heights_.emplace_back();
      for (const zwDocxTableLine& line : zwDocxCollectLines(cell.words)) {
        if (IsNumber(line)) heights.push_back(line.front()->baseline);
      }
    }
  }

  // Whether one and the same cell has a number at both heights. A single one may as well be centred
  // beside prose.
  bool Part(int baseline, int next) const {
    // Both heights must be found in the same list. A cell with numbers at 1000 and 1300 parts the
    // baselines 1010 and 1290, but two cells with one number each, at 1000 and at 1300, part
    // nothing.
    return std::ranges::any_of(heights_, [&](const std::vector<int>& heights) {
      return HasNear(heights, baseline) && HasNear(heights, next);
    });
  }

 private:
  // Its currency may be a run of its own. Dots alone are a line to write on.
  static bool IsNumber(const zwDocxTableLine& line) {
    const auto is_number = [](const auto* run) { return qvIsNumberInTable(run->text); };
    const auto is_piece = [&](const auto* run) {
      return is_number(run) || qvIsPieceOfNumber(run->text);
    };
    // At least one run must be a number, so pieces alone don't count. This also fails for an empty
    // line, so the caller takes front() only where there is a run.
    return std::ranges::any_of(line, is_number) && std::ranges::all_of(line, is_piece);
  }
  static bool HasNear(const std::vector<int>& heights, int baseline) {
    // The first height that isn't too far above is the only one to test, as the later ones are
    // lower still. For 1030 in {1000, 1300} the search from 990 finds 1000, which is within 1070.
    const auto near = std::ranges::lower_bound(heights, baseline - kSameHeight);
    return near != heights.end() && *near <= baseline + kSameHeight;
  }

  // The binary search in HasNear needs this order.
  std::vector<std::vector<int>> heights_;  // for each cell, from the top
};

// Rows that no rule parts, like those below the head of a price list. They begin where most cells
// have a new paragraph.
class RowParting {
 public:
  // Leaves the list of baselines empty if the row must stay whole. The row is kept by reference,
  // so it has to outlive this object.
  explicit RowParting(const DocxTableRow& row) : row_(row) {
    const auto stays_whole = [](const auto& cell) {
      return cell.goes_on || cell.is_begun || cell.rotation != 0;
    };
    // A cell that spans rows would have to be split along with the others, and a turned one has no
    // baselines to compare.
    if (std::ranges::any_of(row, stays_whole)) return;
    // Keyed by the first baseline seen at a height. The set counts a cell once, even if two of its
    // paragraphs begin near the same key.
    std::map<int, std::set<const DocxTableCell*>> starts;
    for (const DocxTableCell& cell : row) {
      for (const zwDocxParagraph* const paragraph : cell.paragraphs) {
        const int baseline = paragraph->lines[0].baseline;
        const auto near = starts.lower_bound(baseline - kSameHeight);
        const bool is_known = near != starts.end() && near->first <= baseline + kSameHeight;
        starts[is_known ? near->first : baseline].insert(&cell);
      }
    }
    // Empty cells have no say, or a sparse row could never reach the half that is asked for below.
    const auto filled = static_cast<std::size_t>(
        std::ranges::count_if(row, [](const auto& cell) { return !cell.paragraphs.empty(); }));
    // A start needs two cells and at least half of the filled ones: of five, three are enough (6
    // >= 5) and two are not (4 < 5). Then the starts that are left must be more than half of all
    // the heights found, so three of five split the row and two of four don't.
    for (const auto& [baseline, cells] : starts) {
      if (cells.size() > 1 && 2 * cells.size() >= filled) baselines_.push_back(baseline);
    }
    // Prose begins at the same height by chance.
    if (2 * baselines_.size() <= starts.size() ||
        std::ranges::any_of(baselines_, [&](int start) { return IsCrossed(start); }))
      baselines_.clear();
  }

  // With fewer than two starts the row comes back as a copy. Otherwise the first part begins at 0,
  // so that it also takes paragraphs above the first common start, and the last one has no lower
  // end.
  std::vector<DocxTableRow> GetRows() const {
    if (baselines_.size() < 2) return {row_};
    std::vector<DocxTableRow> rows;
    for (std::size_t i = 0; i < baselines_.size(); ++i) {
      const bool is_last = i + 1 == baselines_.size();
      rows.push_back(
          GetPart(i == 0 ? 0 : baselines_[i], is_last ? DocxBox::unset : baselines_[i + 1]));
      if (i > 0) JoinBelow(rows[i - 1], rows[i]);
    }
    return rows;
  }

 private:
  // A paragraph goes as a whole to the part in which its first line lies. If it began above a
  // start and reached down to it or further, its lower lines would run into the next row.
  bool IsCrossed(int start) const {
    return std::ranges::any_of(row_, [&](const DocxTableCell& cell) {
      return std::ranges::any_of(cell.paragraphs, [&](const zwDocxParagraph* paragraph) {
        return paragraph->lines.front().baseline < start - kSameHeight &&
               paragraph->lines.back().baseline >= start - kSameHeight;
      });
    });
  }

  // The paragraphs that begin between these baselines.
  DocxTableRow GetPart(int from, int to) const {
    // Copies the whole row and then drops paragraphs, so a cell without text in this part is still
    // there. JoinBelow pairs the cells of two parts by index and needs that.
    DocxTableRow part = row_;
    int top = DocxBox::unset;
    for (DocxTableCell& cell : part) {
      std::erase_if(cell.paragraphs, [&](const zwDocxParagraph* paragraph) {
        const int baseline = paragraph->lines[0].baseline;
        // The tolerance moves both ends up alike, so no paragraph falls between two parts or into
        // both. From 1000 to 1300, first baselines of 960 up to 1259 belong here.
        return baseline < from - kSameHeight || baseline >= to - kSameHeight;
      });
      if (!cell.paragraphs.empty())
        top = std::min(top, zwDocxParagraphSetting::GetTop(*cell.paragraphs[0]));
    }
    // Cells of a lower part share one upper edge, that of the highest text among them, kept within
    // the cell. The first part keeps the edge that it had.
    for (DocxTableCell& cell : part)
      cell.box.top = from == 0 ? cell.box.top : std::clamp(top, cell.box.top, cell.box.bottom);
    return part;
  }

  static void JoinBelow(DocxTableRow& row, DocxTableRow& next) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      // Large letters may begin above the small ones of the row before.
      next[i].box.top = std::max(next[i].box.top, row[i].box.top);
      // The two rows meet in one edge without a gap. The sides there get a rule of width 0, which
      // means none, as the page shows no line between them.
      row[i].box.bottom = next[i].box.top;
      row[i].At(DocxTableSide::Bottom) = next[i].At(DocxTableSide::Top) = {};
    }
  }

  const DocxTableRow& row_;
  std::vector<int> baselines_;
};

// Makes paragraphs of the words in the cells, and finds the edges that they keep to.
class TableSetter {
 public:
  // The constructor does the whole work, and its order matters. Rows are parted by the paragraphs
  // in them, so those come first. Pointers to cells are collected only after the parting, which
  // replaces the rows. Pitches are limited before AlignCells, which measures the room below the
  // text with them.
  TableSetter(zwDocxPageLayout& page, DocxTable& table) : page_(page), table_(table) {
    for (DocxTableRow& row : table.rows) {
      const RowNumbers numbers(row);
      for (DocxTableCell& cell : row)
        MakeParagraphs(cell, numbers);
    }
    PartRows();
    for (DocxTableRow& row : table.rows) {
      for (DocxTableCell& cell : row) {
        if (!cell.paragraphs.empty() && cell.rotation == 0) cells_.push_back(&cell);
      }
    }
    for (const DocxTableCell* const cell : cells_)
      LimitPitches(*cell);
    AlignCells();
  }

 private:
  void MakeParagraphs(DocxTableCell& cell, const RowNumbers& numbers) {
    const int margin = FindMargin(cell);
    for (zwDocxTextWriter* const run : cell.words) {
      // The runs come from paragraphs that were made before the table was known. Their tabs, wrap
      // and marker belonged to that layout and would be wrong in the cell.
      run->tabBefore = false;
      run->tabStopX = run->tabGap = 0;
      run->wrap = nullptr;
      run->marker = nullptr;
      // The test for an empty cell must come first, because StartsParagraph looks at the last
      // paragraph. The new ones are made by the page but not added to its lists.
      if (cell.paragraphs.empty() || StartsParagraph(*run, cell, margin, numbers))
        cell.paragraphs.push_back(&page_.Make<zwDocxParagraph>());
      cell.paragraphs.back()->AddRun(*run);
    }
    for (zwDocxParagraph* const paragraph : cell.paragraphs) {
      paragraph->SetGroupTag(DocxGroupTag::Flow, "it stands in a cell of a table");
      paragraph->Analyze();
      for (const zwDocxTextLine& line : paragraph->lines)
        RaiseRuns(line);
    }
  }

  // Those that are too large to be a superscript or subscript.
  static void RaiseRuns(const zwDocxTextLine& line) {
    constexpr int least = 20;
    for (zwDocxTextWriter* const run : line.runs) {
      // Positive where the run stands above the line, as heights count downwards: with the line at
      // 1000 and the run at 970 it is raised by 30. Less than 20 either way is left alone.
      const int raised = line.baseline - run->baseline;
      if (run->script == 0 && std::abs(raised) >= least) run->position = raised;
    }
  }

  void PartRows() {
    // Collected apart, since the loop still reads the old rows while the new ones are made.
    std::vector<DocxTableRow> rows;
    for (const DocxTableRow& row : table_.rows)
      std::ranges::move(RowParting(row).GetRows(), std::back_inserter(rows));
    table_.rows = std::move(rows);
  }

  // Readers make lines as high as their pitch, which single ones have from the rest of the page.
  static void LimitPitches(const DocxTableCell& cell) {
    const std::vector<zwDocxParagraph*>& texts = cell.paragraphs;
    for (std::size_t i = 0; i < texts.size(); ++i) {
      zwDocxParagraph& text = *texts[i];
      if (text.GetLineCount() > 1) continue;
      // The room is the least of the cell's inner height and the distances to the baselines before
      // and after. With neighbours at 1000 and 1500, a line at 1220 has 220.
      int room = cell.GetInnerHeight(cell.At(DocxTableSide::Top).width);
      if (i > 0)
        room = std::min(room, text.lines[0].baseline - texts[i - 1]->lines.back().baseline);
      if (i + 1 < texts.size())
        room = std::min(room, texts[i + 1]->lines[0].baseline - text.lines[0].baseline);
      // The pitch is only ever lowered, and not below the least that the size needs. In a room of
      // 220, a line of 12 points with a pitch of 300 gets 228.
      text.linePitch = std::min(text.linePitch, std::max(room, GetLeastPitch(text)));
    }
  }

  // With less, readers would cut off its capitals.
  static int GetLeastPitch(const zwDocxParagraph& text) {
    constexpr float part_of_size = 0.95f;
    // 12 points are 240 twips, which gives 228.
    return static_cast<int>(qvPointsToTwips(text.fontSize) * part_of_size);
  }

  void AlignCells() {
    constexpr int most_space_below = 120;
    // Starts at the full width and shrinks to the narrowest white found at either side of a cell's
    // text. FindAlignment compares with it, so it must be final before the loop that calls that.
    table_.padding = table_.bounds.Width();
    for (const DocxTableCell* const cell : cells_) {
      const DocxBox text = GetTextBox(*cell);
      table_.padding = std::min({table_.padding, std::max(text.left - cell->box.left, 0),
                                 std::max(cell->box.right - text.right, 0)});
    }
    table_.space_below = most_space_below;
    for (const DocxTableCell* const cell : cells_) {
      const zwDocxParagraph& last = *cell->paragraphs.back();
      // A fifth of the pitch is left for what hangs below the baseline. With a baseline at 1900, a
      // pitch of 250 and the cell's bottom at 2000, the text ends at 1950 and 50 remain.
      const int end = last.lines.back().baseline + last.linePitch / 5;
      table_.space_below = std::clamp(cell->box.bottom - end, 0, table_.space_below);
    }
    for (DocxTableCell* const cell : cells_)
      cell->alignment = FindAlignment(*cell);
    // Words that fill their cell say nothing; those above or below them do.
    for (std::size_t row = 1; row < table_.rows.size(); ++row)
      TakeAlignments(table_.rows[row - 1], table_.rows[row]);
    // The pass above carries alignments down, this one carries them up to rows that had nothing
    // above them to learn from. Each goes row by row, so an alignment can pass through several
    // undecided cells.
    for (std::size_t row = table_.rows.size(); --row > 0;)
      TakeAlignments(table_.rows[row], table_.rows[row - 1]);
  }

  // Beside the longest line: centred ones have more white.
  static int FindMargin(const DocxTableCell& cell) {
    DocxBox words;
    for (const zwDocxTextWriter* const run : cell.words)
      words = words.United(run->bounds);
    // Words that reach over the edge of the cell count as having no margin.
    return std::max(std::min(words.left - cell.box.left, cell.box.right - words.right), 0);
  }

  // Below white, a line that had room for its first word, or one that has a number like its own. In
  // a narrow cell few words have room, so only those that surely go on do.
  static bool StartsParagraph(const zwDocxTextWriter& run, const DocxTableCell& cell, int margin,
                              const RowNumbers& numbers) {
    constexpr int least_width_of_prose = 40;  // blanks
    const zwDocxParagraph& above = *cell.paragraphs.back();
    // In a turned cell the words are compared as if it were level. A new line begins below the one
    // before, or where a word jumps back to the left of the middle of its first run.
    if (cell.rotation != 0) {
      // Words that lie on each other, like those that ran out of the next cell, are lines as well.
      const DocxBox word = cell.GetLevel(run.bounds);
      return word.CenterY() > cell.GetLevel(above.bounds).bottom ||
             word.left < cell.GetLevel(above.FirstRun().bounds).CenterX();
    }
    const int step = run.baseline - above.LastRun().baseline;
    // A step this small is a shift within the line, such as that of a superscript, or a step back
    // up.
    if (step <= run.textHeight / 2) return false;
    if (cell.box.Width() < least_width_of_prose * run.metrics.blank && !zwDocxIsLower(run.text[0]))
      return true;
    // A label may have had more lines than its number.
    if (numbers.Part(above.lines.back().baseline, run.baseline) ||
        numbers.Part(above.lines.front().baseline, run.baseline))
      return true;
    const DocxBox& line = above.lines.back().bounds;
    const int before = line.left - cell.box.left, behind = cell.box.right - line.right;
    constexpr int tolerance = 40;
    const bool is_centered = zwDocxIsNear(before, behind, tolerance);
    // A centred line has white at both sides that says nothing of the margin, so the one of the
    // cell's longest line is taken. Otherwise the line's own narrower side is the margin.
    const int own_margin = is_centered ? margin : std::max(std::min(before, behind), 0);
    // A first line that is indented has no room there.
    const bool is_indented = line.left - run.bounds.left > tolerance &&
                             before <= margin + 3 * run.textHeight && behind <= margin + tolerance;
    // In a cell of 3000, a line of 1800 that stands 100 from the left leaves 3000 - 1800 - 200 =
    // 1000. If the next line begins with a word of 700 and a blank is 50, the word would have
    // fitted (1000 > 800), so the break was meant.
    const int room = is_indented ? 0 : cell.box.Width() - line.Width() - 2 * own_margin;
    return step > run.textHeight * 3 / 2 || room > run.GetFirstWordWidth() + 2 * run.metrics.blank;
  }

  static DocxBox GetTextBox(const DocxTableCell& cell) {
    DocxBox box;
    for (const zwDocxParagraph* const paragraph : cell.paragraphs)
      box = box.United(paragraph->bounds);
    return box;
  }

  DocxAlignment FindAlignment(const DocxTableCell& cell) const {
    constexpr int tolerance = 40;
    const DocxBox text = GetTextBox(cell);
    // Compares one place of every line, such as its left edge, with the same place of the box
    // around the whole text.
    const auto keep_to = [&](auto place) {
      return std::ranges::all_of(cell.paragraphs, [&](const zwDocxParagraph* paragraph) {
        return std::ranges::all_of(paragraph->lines, [&](const zwDocxTextLine& line) {
          return zwDocxIsNear(place(line.bounds), place(text), tolerance);
        });
      });
    };
    // Lines of different lengths show it best.
    const bool is_at_left = keep_to([](const DocxBox& box) { return box.left; });
    const bool is_at_right = keep_to([](const DocxBox& box) { return box.right; });
    // Exactly one straight edge decides. A single line keeps to both edges, so it falls through to
    // the comparison of the white beside it.
    if (is_at_left != is_at_right) return is_at_left ? DocxAlignment::Left : DocxAlignment::Right;
    if (!is_at_left && keep_to([](const DocxBox& box) { return box.CenterX(); }))
      return DocxAlignment::Center;
    const int before = text.left - cell.box.left, after = cell.box.right - text.right;
    // With a padding of 100, whites of 150 and 160 are within 180, so the text fills its cell and
    // stays undecided; 600 and 610 make it centred. Uneven whites mean right only if the one
    // behind is small, like 900 and 120, and left otherwise.
    if (zwDocxIsNear(before, after, tolerance))
      return after <= table_.padding + 2 * tolerance ? DocxAlignment::None : DocxAlignment::Center;
    return after < before && after <= table_.padding + 2 * tolerance ? DocxAlignment::Right
                                                                     : DocxAlignment::Left;
  }

  static void TakeAlignments(const DocxTableRow& from, DocxTableRow& to) {
    for (DocxTableCell& cell : to) {
      const auto is_in_line = [&](const DocxTableCell& other) {
        return other.box.left == cell.box.left && other.box.right == cell.box.right;
      };
      // Only a cell with exactly the same left and right edges counts as the same column; one that
      // spans others is no guide for them.
      const auto other = std::ranges::find_if(from, is_in_line);
      if (cell.alignment == DocxAlignment::None && other != from.end())
        cell.alignment = other->alignment;
    }
  }

  zwDocxPageLayout& page_;
  DocxTable& table_;
  std::vector<DocxTableCell*> cells_;  // that have words, which are level
};

bool IsAloneInItsBand(const zwDocxShapesGroupWriter& grid) {
  const DocxBox band = DocxBox::Band(grid.bounds.top, grid.bounds.bottom);
  // What belongs to the table doesn't count as beside it: the grid itself, groups inside it or
  // with rules of it, and paragraphs that lie mostly within. Anything else that shares enough of
  // its height would be torn from its place if the table flowed.
  const auto is_beside = [&](const zwDocxElementWriter& other) {
    const zwDocxShapesGroupWriter* const group = other.AsGroup();
    const bool is_in_it = group ? group == &grid || grid.bounds.Contains(other.bounds) ||
                                      zwDocxHasRulesOf(*group, grid)
                                : grid.bounds.HoldsMostOf(other.bounds);
    return !is_in_it && grid.bounds.OverlapsVerticallyBy(other.bounds, 60);
  };
  return !grid.IsInHeaderZone() && !grid.IsInFooterZone() &&
         !grid.layout->paragraphs.Any(band, is_beside) && !grid.layout->groups.Any(band, is_beside);
}

// The text and the rules that stood in other groups.
void TakeFromPage(zwDocxPageLayout& page, zwDocxShapesGroupWriter& grid) {
  // Texts are taken only from the list of paragraphs here. Once they have a parent, the caller
  // must erase them from its elements and the page's first, as zwDocxMakeTables does.
  for (zwDocxParagraph* const text : grid.table->former)
    text->detached = true;
  page.paragraphs.RemoveDetached();
  for (zwDocxShapesGroupWriter* const rules : grid.table->rules) {
    // Callers walk over a copy of the groups, so this mark also tells them to skip a group whose
    // shapes went to an earlier table.
    rules->detached = true;
    if (rules->parent) std::erase(rules->parent->elements, rules);
    std::erase(page.elements.Edit(), rules);
    for (zwDocxShapeWriter* const shape : rules->shapes)
      grid.AddShape(*shape);
  }
  page.groups.RemoveDetached();
}

// Clears the pointer first, so the group is a plain drawing again, while the local one keeps the
// table alive until its texts are back. Rules that the group took over stay with it.
void ReturnToPage(zwDocxPageLayout& page, zwDocxShapesGroupWriter& grid) {
  const auto table = std::exchange(grid.table, nullptr);
  for (zwDocxParagraph* const text : table->former) {
    text->SetGroupTag(DocxGroupTag::Absolute, "its table stays at its place");
    page.paragraphs.Add(text);
    page.elements.Add(text);
  }
}

}  // namespace

// For words that run up, the distance from the cell's bottom becomes the left and that from its
// left side the top. In a cell from 1000, 2000 to 1400, 3000, the place 1100, 2300, 1300, 2900
// becomes 100, 100, 700, 300.
DocxBox DocxTableCell::GetLevel(const DocxBox& place) const {
  if (rotation > 0)
    return {box.bottom - place.bottom, place.left - box.left, box.bottom - place.top,
            place.right - box.left};
  if (rotation < 0)
    return {place.top - box.top, box.right - place.right, place.bottom - box.top,
            box.right - place.left};
  return place.Moved(-box.left, -box.top);
}

void DocxTable::AddParagraphsTo(zwDocxElementList<zwDocxParagraph>& list) const {
  for (const DocxTableRow& row : rows) {
    for (const DocxTableCell& cell : row) {
      for (zwDocxParagraph* const paragraph : cell.paragraphs)
        list.Add(paragraph);
    }
  }
}

bool zwDocxIsRuledTable(const zwDocxElementWriter& element) {
  return element.AsGroup() && element.AsGroup()->table;
}

bool zwDocxFindTables(zwDocxPageLayout& page) {
  if (page.HasColumns() || page.options.UseOnlyAbsolutePositioning) return false;
  bool has_tables = false;
  // A copy, because TakeFromPage removes groups from the page's list during the loop.
  const std::vector<zwDocxShapesGroupWriter*> groups(page.groups.begin(), page.groups.end());
  for (zwDocxShapesGroupWriter* const grid : groups) {
    if (grid->detached || !zwDocxIsRuling(*grid) || !IsAloneInItsBand(*grid)) continue;
    grid->table = zwDocxReadTable(*grid);
    if (!grid->table) continue;
    TakeFromPage(page, *grid);
    grid->SetGroupTag(DocxGroupTag::Flow, "it is a table with nothing beside it");
    has_tables = true;
  }
  return has_tables;
}

void zwDocxMakeTables(zwDocxPageLayout& page) {
  const std::vector<zwDocxShapesGroupWriter*> groups(page.groups.begin(), page.groups.end());
  for (zwDocxShapesGroupWriter* const grid : groups) {
    if (grid->detached) continue;
    const bool flows = grid->IsFlowTag() && grid->parent;
    // Must come before the next line, which leaves out groups that don't flow; their words would
    // otherwise stay out of the page's lists.
    if (grid->table && !flows) ReturnToPage(page, *grid);
    if (!flows || !zwDocxIsRuling(*grid)) continue;
    if (!grid->table) {
      if (!IsAloneInItsBand(*grid)) continue;
      const std::shared_ptr<DocxTable> table = zwDocxReadTable(*grid);
      // Text with another parent, or that keeps a fixed place, can't move with the grid, so one
      // such paragraph is enough to leave the group a drawing.
      const auto flows_with_it = [&](const zwDocxParagraph* text) {
        return text->IsFlowTag() && text->parent == grid->parent;
      };
      if (!table || !std::ranges::all_of(table->former, flows_with_it)) continue;
      for (zwDocxParagraph* const text : table->former) {
        std::erase(grid->parent->elements, text);
        std::erase(page.elements.Edit(), text);
      }
      // TakeFromPage reads the texts and rules from the group's table, so it has to be set before
      // the call.
      grid->table = table;
      TakeFromPage(page, *grid);
    }
    TableSetter{page, *grid->table};
  }
}

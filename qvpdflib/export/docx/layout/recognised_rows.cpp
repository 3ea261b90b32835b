#include "export/docx/layout/recognised_rows.h"

#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/structure/headings.h"

namespace {

// Half a line apart, not a whole one.
bool IsClose(int baseline, int other_baseline, int height, int other_height) {
  return 5 * std::abs(baseline - other_baseline) < 4 * std::max(height, other_height);
}

// Dots and strokes of a word that were taken for signs.
bool IsWrongPiece(const zwDocxTextWriter& run) {
  constexpr std::size_t longest = 2, least_word = 4;
  const bool is_sign = zwDocxKeyOfHeading(run.text).empty();
  const int x = run.bounds.CenterX();
  const auto is_its_word = [&](const zwDocxTextWriter& word) {
    return &word != &run && IsClose(run.baseline, word.baseline, run.textHeight, word.textHeight) &&
           (is_sign ? !zwDocxKeyOfHeading(word.text).empty() : word.text.size() >= least_word);
  };
  return (is_sign || run.text.size() <= longest) &&
         run.layout->runs.Any({x, run.bounds.top, x, run.bounds.bottom}, is_its_word);
}

bool HasManyCells(const zwDocxTableLine& line) {
  constexpr int least_cells = 4, widest_space = 3;  // blanks
  int cells = 1;
  for (std::size_t i = 1; i < line.size(); ++i)
    cells +=
        line[i]->bounds.left - line[i - 1]->bounds.right > widest_space * line[i]->metrics.blank;
  return cells >= least_cells;
}

// The heights between which the page has rows, each with the lines around it.
std::vector<DocxBox> FindTables(const zwDocxPageLayout& page) {
  constexpr int reach = 3;  // lines
  constexpr int least_rows = 3;
  std::vector<DocxBox> tables;
  int rows = 0;
  for (const zwDocxTableLine& line : zwDocxCollectLines({page.runs.begin(), page.runs.end()})) {
    if (!HasManyCells(line)) continue;
    ++rows;
    const int height = line.front()->textHeight, baseline = line.front()->baseline;
    const DocxBox band =
        DocxBox::Band(baseline - reach * height / 2, baseline + reach * height / 2);
    if (tables.empty() || band.top > tables.back().bottom + reach * height)
      tables.push_back(band);
    else
      tables.back().bottom = band.bottom;
  }
  return rows < least_rows ? std::vector<DocxBox>() : tables;
}

struct Row {
  int baseline;
  int height;
  zwDocxTableLine runs;

  // Cells stand in the middle of their row, which may be half a line away from the first one.
  bool TakesIn(const zwDocxTextWriter& run) const {
    constexpr int least_overlap = 20;
    return IsClose(run.baseline, baseline, run.textHeight, height) &&
           std::ranges::none_of(runs, [&](const auto* other) {
             return other->bounds.HorizontalOverlap(run.bounds) > least_overlap;
           });
  }

  // Where rows are close, their letters nearly touch, and what was read too tall is cut down. Only
  // when that leaves no room does the row move. Answers where it ends.
  int PutOnLineBelow(int bottom) {
    const int above = 2 * height / 3, below = height / 5;
    baseline = std::max(baseline, bottom + above);
    for (zwDocxTextWriter* const run : runs) {
      run->Offset(0, baseline - run->baseline);
      run->baseline = baseline;
      run->bounds.top = std::max(run->bounds.top, bottom);
      run->bounds.bottom = std::min(run->bounds.bottom, baseline + below);
    }
    std::ranges::stable_sort(runs, {}, [](const auto* run) { return run->bounds.left; });
    return baseline + below;
  }
};

std::vector<Row> CollectRows(std::vector<zwDocxTextWriter*> runs) {
  constexpr std::size_t most_open = 4;
  std::ranges::stable_sort(runs, {}, [](const auto* run) { return run->baseline; });
  std::vector<Row> rows;
  for (zwDocxTextWriter* const run : runs) {
    const auto open = rows.end() - static_cast<std::ptrdiff_t>(std::min(rows.size(), most_open));
    const auto row =
        std::find_if(open, rows.end(), [&](const Row& any) { return any.TakesIn(*run); });
    if (row == rows.end())
      rows.push_back({run->baseline, run->textHeight, {run}});
    else
      row->runs.push_back(run);
  }
  return rows;
}

}  // namespace

std::vector<zwDocxTableLine> zwDocxFindRecognisedRows(zwDocxPageLayout& page) {
  std::vector<zwDocxTableLine> lines;
  if (page.options.OCRFromPDFRenderingMode != 2 || !page.has_invisible_text) return lines;
  const std::vector<DocxBox> tables = FindTables(page);
  if (tables.empty()) return lines;
  for (zwDocxTextWriter* const run : page.runs)
    run->detached = IsWrongPiece(*run);
  page.runs.RemoveDetached();
  for (const DocxBox& table : tables) {
    int bottom = 0;  // of the row before
    for (Row& row : CollectRows(page.runs.Collect(table, [&](const auto& run) {
           return run.rotation == 0 && run.baseline >= table.top && run.baseline <= table.bottom;
         }))) {
      bottom = row.PutOnLineBelow(bottom);
      lines.push_back(std::move(row.runs));
    }
  }
  page.runs.Refresh();
  return lines;
}

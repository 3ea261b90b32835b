/*
 * Groups runs of text into lines by their baselines, then counts the lines whose gaps and text
 * lengths look like the row of a table. The count needs the order made here, as it measures each
 * gap from the run before.
 */
#include "export/docx/layout/table_lines.h"

#include <algorithm>

#include "core/text/written_number.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/text_writer.h"

std::vector<zwDocxTableLine> zwDocxCollectLines(std::vector<zwDocxTextWriter*> runs) {
  std::ranges::stable_sort(runs, {}, [](const auto* run) { return run->baseline; });
  std::vector<zwDocxTableLine> lines;
  for (zwDocxTextWriter* const run : runs) {
    // The first run of a line stands for all of it, so small differences in height can't add up
    // from run to run.
    if (lines.empty() || !run->IsSameBaseline(*lines.back().front())) lines.emplace_back();
    lines.back().push_back(run);
  }
  for (zwDocxTableLine& line : lines)
    std::ranges::stable_sort(line, {}, [](const auto* run) { return run->bounds.left; });
  return lines;
}

zwDocxTableRows zwDocxCountRows(std::span<const zwDocxTableLine> lines) {
  constexpr int least_cells = 3, widest_space = 3;  // blanks
  constexpr std::size_t longest_cell = 32;          // characters; prose has more
  zwDocxTableRows rows;
  for (const zwDocxTableLine& line : lines) {
    int cells = 0;
    std::size_t length = 0, longest = 0;
    bool has_value = false;
    const zwDocxTextWriter* previous = nullptr;
    for (const zwDocxTextWriter* const run : line) {
      const bool starts_cell = !previous || run->bounds.left - previous->bounds.right >
                                                widest_space * run->metrics.blank;
      // "10." is the label of an item.
      has_value |=
          previous && starts_cell && qvIsNumberInTable(run->text) && !run->text.ends_with(u'.');
      cells += starts_cell;
      // Runs without a wide gap add up to one cell: 10, 15 and 8 characters make 33, one over the
      // limit, and the line counts as prose.
      length = (starts_cell ? 0 : length) + run->text.size();
      longest = std::max(longest, length);
      previous = run;
    }
    if (cells < least_cells || longest > longest_cell) continue;
    ++rows.all;
    rows.with_values += has_value;
  }
  return rows;
}

/*
 * Draws rows and columns of twelve equal marks on white and runs the removal on them. Dotted lines
 * must leave a blank page, while marks that could be print must come back untouched.
 */
#include "imaging/ocr/dotted_lines.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "platform/canvas/canvas.h"

namespace {

struct Row {
  const char* what;
  int width, height, step;  // of each mark
  bool runs_down = false;
  int beside = 0;  // the height of a stroke behind each mark
};

std::shared_ptr<qvCanvas> Draw(const Row& row) {
  constexpr int marks = 12, margin = 20;
  const auto picture = std::make_shared<qvCanvas>(640, 640);
  for (int y = 0; y < picture->Height(); ++y)
    std::ranges::fill(picture->Row(y), 0xFFFFFFu);
  // Marks grow up from y, so a mark and the taller stroke beside it stand on the same line.
  const auto fill = [&](int x, int y, int width, int height) {
    for (int line = y - height; line < y; ++line)
      std::ranges::fill(picture->Row(line).subspan(std::size_t(x), std::size_t(width)), 0);
  };
  for (int mark = 0; mark < marks; ++mark) {
    const int x = margin + (row.runs_down ? 0 : mark * row.step);
    const int y = 2 * margin + (row.runs_down ? mark * row.step : 0);
    fill(x, y, row.width, row.height);
    // The gap of two pixels keeps the stroke apart from its mark.
    if (row.beside > 0) fill(x + row.width + 2, y, 3, row.beside);
  }
  return picture;
}

TEST(DottedLines, GoAndAllElseStays) {
  for (const Row& line : {Row{"a leader", 3, 3, 7}, Row{"a leader of a form", 3, 3, 33},
                          Row{"dashes", 8, 2, 10}, Row{"a dotted rule", 2, 2, 6, true}}) {
    const auto clean = qvRemoveDottedLines(Draw(line));
    for (int y = 0; y < clean->Height(); ++y)
      ASSERT_EQ(std::ranges::count(clean->Row(y), 0xFFFFFFu), clean->Width()) << line.what;
  }
  for (const Row& text :
       {Row{"small print", 6, 6, 8}, Row{"points of numbers", 3, 3, 40, false, 14},
        Row{"points of a column", 3, 3, 28, true}, Row{"a faint stroke", 2, 1, 3, true}}) {
    const auto picture = Draw(text);
    // The pointers are compared: where nothing is removed, the same picture comes back and no
    // copy.
    EXPECT_EQ(qvRemoveDottedLines(picture), picture) << text.what;
  }
}

}  // namespace

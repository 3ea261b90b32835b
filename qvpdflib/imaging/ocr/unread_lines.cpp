/*
 * Finds writing in a scan that has no words yet. The ink becomes a bitmap and the word boxes a
 * second one; connected pieces of ink are strung into rows from left to right, and a piece counts
 * as read where its middle lies in a word box. The pieces of rows that are mostly unread are then
 * weighed against those of all rows that are long enough.
 */
#include "imaging/ocr/unread_lines.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/ocr/hidden_ink.h"
#include "platform/canvas/canvas.h"

namespace {

vgl_bitmap ToBitmap(const qvCanvas& ink) {
  vgl_bitmap bitmap = bmp_alloc(ink.Width(), ink.Height());
  for (int y = 0; y < ink.Height(); ++y) {
    for (int x = 0; x < ink.Width(); ++x) {
      if ((ink.Row(y)[std::size_t(x)] & 255) < 128)
        bitmap.Row(y)[x >> 3] |= static_cast<std::uint8_t>(128 >> (x & 7));
    }
  }
  return bitmap;
}

vgl_bitmap CoverWords(std::span<const qvRect> words, int width, int height) {
  vgl_bitmap covered = bmp_alloc(width, height);
  for (const qvRect& word : words) {
    // Boxes may reach past the picture; without the cut the loops would write outside the bitmap.
    const qvRect box = word.Intersected({0, 0, width, height});
    for (int y = box.top; y < box.bottom; ++y) {
      for (int x = box.left; x < box.right; ++x)
        covered.Row(y)[x >> 3] |= static_cast<std::uint8_t>(128 >> (x & 7));
    }
  }
  return covered;
}

// Letters, or a few that touch, that stand side by side.
struct Row {
  img_box last;
  int letters = 0;
  int read = 0;

  // Compares sizes and middles. After a letter 10 high, one 20 high goes on if the gap is at most
  // 40 pixels and the middles are at most 10 apart; one 26 high is too large.
  bool GoesOnWith(const img_box& letter) const {
    const int smaller = std::min(last.Height(), letter.Height());
    const int larger = std::max(last.Height(), letter.Height());
    const int lower = std::abs(letter.y0 + letter.y1 - last.y0 - last.y1) / 2;
    return letter.x0 - last.x1 <= 2 * larger && larger <= 2.5 * smaller && 2 * lower <= larger;
  }
};

std::vector<Row> FindRows(const vgl_bitmap& ink, const vgl_bitmap& covered) {
  constexpr int smallest = 5, largest = 40;
  std::vector<img_box> letters = img_find_components(ink);
  std::erase_if(letters, [](const img_box& box) {
    return box.Height() < smallest || box.Height() > largest || box.Width() > 8 * box.Height();
  });
  std::ranges::sort(letters, {}, &img_box::x0);
  std::vector<Row> rows, open;
  for (const img_box& letter : letters) {
    // Letters come by their left edges and are at most 40 high, so GoesOnWith bridges no more than
    // 80 pixels. A row farther behind can get no more letters.
    const auto is_over = [&](const Row& row) { return letter.x0 - row.last.x1 > 2 * largest; };
    std::ranges::copy_if(open, std::back_inserter(rows), is_over);
    std::erase_if(open, is_over);
    auto row =
        std::ranges::find_if(open, [&](const Row& other) { return other.GoesOnWith(letter); });
    if (row == open.end()) row = open.insert(row, Row{});
    row->last = letter;
    ++row->letters;
    row->read += bmp_pixel(covered, (letter.x0 + letter.x1) / 2, (letter.y0 + letter.y1) / 2);
  }
  rows.insert(rows.end(), open.begin(), open.end());
  return rows;
}

}  // namespace

bool qvHasUnreadLines(const qvCanvas& picture, std::span<const qvRect> words) {
  // Signatures, logos and dust make short rows.
  constexpr int shortest_row = 4, a_few_words = 24;
  constexpr double good_part = 0.15;
  const vgl_bitmap covered = CoverWords(words, picture.Width(), picture.Height());
  int all = 0, unread = 0;
  for (const Row& row : FindRows(ToBitmap(*qvShowInk(picture)), covered)) {
    if (row.letters < shortest_row) continue;
    all += row.letters;
    // A row with exactly half of its letters read counts as read.
    unread += 2 * row.read < row.letters ? row.letters : 0;
  }
  // Of 150 letters 30 unread ones are enough, as 30 is above 22.5; of 300 they are not.
  return unread >= a_few_words && unread > good_part * all;
}

/*
 * Checks how the colour of the paper behind a word is found, and which rectangles have to be
 * painted over to remove the word. Pictures are drawn twice, with the word and without it. After
 * the covers are filled with the reported colour, the first must equal the second pixel by pixel,
 * so a damaged rule fails as much as a leftover of the word. A picture without an even ground has
 * to give no colour.
 */
#include "export/docx/device/word_paper.h"

#include <gtest/gtest.h>

#include "platform/canvas/canvas.h"
#include "tests/support/page_picture.h"

namespace {

// Alpha, red, green and blue, a byte each.
constexpr std::uint32_t white = 0xFFFFFFFF, black = 0xFF000000, blue = 0xFF102050;
constexpr qvRect word{60, 20, 140, 50};  // with a descender
constexpr int baseline = 42, line_height = 30;

}  // namespace

// A word goes, and all else stays.
TEST(DocxWordPaper, IsFoundBeyondLines) {
  const struct {
    const char* name;
    std::uint32_t paper, ink;
    std::vector<qvRect> boxes = {};
  } cases[] = {
      {"plain", 0xFFFFE080, black},
      {"white on a dark bar", blue, white},
      {"underlined", white, black, {{50, 45, 150, 47}}},
      {"underlined by itself", white, black, {{60, 45, 140, 47}}},
      {"a line at the foot", white, black, {{50, 51, 150, 53}}},
      {"a double line", white, black, {{50, 51, 150, 53}, {50, 55, 150, 57}}},
      {"a thick bar", white, black, {{50, 48, 150, 110}}},
      {"down to the edge of the picture", white, black, {{0, 48, 200, 120}}},
      {"between rules", white, black, {{0, 16, 200, 20}, {0, 50, 200, 54}}},
      {"in a frame", white, black, {{40, 16, 160, 20}, {40, 50, 160, 54}, {40, 16, 44, 54}}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    qvCanvas picture(200, 120, one.paper), without_word(200, 120, one.paper);
    for (const qvRect& box : one.boxes) {
      picture.FillPixels(box, {.color = one.ink});
      without_word.FillPixels(box, {.color = one.ink});
    }
    // Bars 3 pixels wide stand for letters. Those at 60 to 93 reach down to 50 like descenders,
    // and those from 104 on end at the baseline. The last one covers 137 to 140, the right edge of
    // the word.
    for (int x = word.left; x < word.right; x += 11)
      picture.FillPixels({x, word.top, x + 3, x > 100 ? baseline : word.bottom},
                         {.color = one.ink});

    const zwDocxWordPaper paper = zwDocxReadWordPaper(picture, word, baseline, line_height);
    EXPECT_EQ(qvToARGB(paper.color), one.paper);
    EXPECT_EQ(paper.has_light_ink, one.ink == white);
    for (const qvRect& cover : paper.covers)
      picture.FillPixels(cover, {.color = one.paper});
    EXPECT_TRUE(PagePicture::Of(picture) == PagePicture::Of(without_word));
  }
}

// Beside a rule, which stays.
TEST(DocxWordPaper, TakesInADigitThatReachesOutOfItsWord) {
  // The digit reaches 10 pixels beyond the given place, and the rule begins 6 pixels after the
  // digit. The result has to grow to 118 but not to 124.
  constexpr qvRect digit{100, 22, 118, 42}, rule{124, 0, 126, 120}, place{88, 20, 108, 50};
  qvCanvas picture(200, 120, white), without_digit(200, 120, white);
  picture.FillPixels(digit, {.color = black});
  for (qvCanvas* const canvas : {&picture, &without_digit})
    canvas->FillPixels(rule, {.color = black});
  const zwDocxWordPaper paper = zwDocxReadWordPaper(picture, place, baseline, line_height);
  EXPECT_EQ(paper.word, qvRect(100, 20, 118, 50));
  for (const qvRect& cover : paper.covers)
    picture.FillPixels(cover, {.color = white});
  EXPECT_TRUE(PagePicture::Of(picture) == PagePicture::Of(without_digit));
}

TEST(DocxWordPaper, IsNoPhoto) {
  qvCanvas photo(200, 120);
  for (int y = 0; y < 120; ++y) {
    // The grey changes at each step to the right by 37 and at each step down by 59, modulo 256, so
    // no colour prevails.
    for (int x = 0; x < 200; ++x)
      photo.Row(y)[std::size_t(x)] = black | std::uint32_t(x * 37 + y * 59) % 256 * 0x010101;
  }
  EXPECT_EQ(zwDocxReadWordPaper(photo, word, baseline, line_height).color, qvNoColor);
}

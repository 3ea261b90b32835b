/*
 * Checks how a text is broken into lines, where its characters stand, what reaches the drawing
 * device and how the font shrinks. Layout builds the text in a box with its corner at 1000, 2000,
 * measured in characters of a fixed-width font, so expected places can be worked out by hand. It
 * splits each text into two parts after three characters, so the tests also cover the seam between
 * parts. Recorder takes the place of a real device and keeps the runs that Draw sends it.
 */
#include "report/text/formattext.h"

#include <gmock/gmock.h>

#include "dc/qvdc.h"
#include "fonts/appearancefonts.h"

using testing::ElementsAre;

namespace {

constexpr float character = 120;  // of a fixed-width font of 10 points, in twips

qvFormatText Layout(std::u16string text, float width, const qvTextLayout& how = {},
                    float height = 5000) {
  static qvAppearanceFonts fonts;
  qvTextLayout layout = how;
  // The 10 extra twips absorb rounding but are far less than a character of 120, so a width of 4
  // holds exactly four characters.
  layout.box = {1000, 2000, 1000 + width * character + 10, 2000 + height};
  const auto font = fonts.Get(u"Courier New,10,400,0,0,0,0");
  EXPECT_TRUE(font);
  return qvFormatText(std::move(text), {{.length = 3, .font = font}, {.font = font}}, layout);
}

// Start and end count in the text as it was passed in, so the same text has to be given here. Line
// ends belong to no line, while blanks at a break stay with the line before.
std::vector<std::u16string> Lines(const qvFormatText& layout, std::u16string_view text) {
  std::vector<std::u16string> lines;
  for (const auto& line : layout.GetLines()) {
    lines.emplace_back(text.substr(line.start, line.end - line.start));
  }
  return lines;
}

TEST(FormatText, BreaksLinesBetweenWords) {
  struct Case {
    const char16_t* text;
    float width;
    std::vector<std::u16string> lines;
    qvTextLayout how = {};
  };
  for (const Case& c : std::initializer_list<Case>{
           {u"", 9, {}},
           {u"one two three", 8, {u"one two ", u"three"}},
           {u"one  two", 4, {u"one  ", u"two"}},  // both blanks stay behind
           {u"a\r\nb\nc\rd", 9, {u"a", u"b", u"c", u"d"}},
           {u"a\r\rb", 9, {u"a", u"", u"b"}},
           {u"abcdefghij k", 4, {u"abcd", u"efgh", u"ij k"}},
           {u"xx+yy", 3, {u"xx+", u"yy"}, {.breaks_words = true}},
           {u"xx+yy", 5, {u"xx+yy"}, {.breaks_words = true}},
           {u"one two three", 4, {u"one two three"}, {.single_line = true}},
           {u"\u4e00 \u00a0x", 9, {u"\u4e00 \u00a0x"}},
       }) {
    EXPECT_EQ(Lines(Layout(c.text, c.width, c.how), c.text), c.lines)
        << qvString::FromWide(c.text).ToUTF8();
  }
  // What doesn't fit below stays on the last line.
  const std::u16string_view text = u"one two three four";
  // Only two lines fit into a height of 500, so the second takes all the rest, even beyond the
  // width of four characters.
  EXPECT_EQ(Lines(Layout(std::u16string(text), 4, {.limited_to_box = true}, 500), text),
            (std::vector<std::u16string>{u"one ", u"two three four"}));
}

TEST(FormatText, KnowsWhereCharactersStand) {
  const auto layout = Layout(u"ab cd\r\nef", 3);
  const auto positions = layout.GetCharPositions();
  // There is one position for each of the nine characters, with \r and \n counted apart, and one
  // more for the end of the text.
  ASSERT_EQ(positions.size(), 10u);
  const float second = 2000 + layout.GetLineHeight();
  EXPECT_NEAR(positions[1].x, 1000 + character, 0.5);
  EXPECT_EQ(positions[3], (qvPointF{1000, second}));  // c
  EXPECT_NEAR(positions[5].x, 1000 + 2 * character, 0.5);
  EXPECT_EQ(positions[7], (qvPointF{1000, second + layout.GetLineHeight()}));  // e
  EXPECT_NEAR(positions[9].x, 1000 + 2 * character, 0.5);

  // Both ends belong to the range: it runs from d at 4 over the line end to e at 7, which gives
  // one rectangle on each of two lines.
  const auto marks = layout.GetTextRangeRects({4, 7});
  ASSERT_EQ(marks.size(), 2u);
  EXPECT_NEAR(marks[0].left, 1000 + character, 0.5);
  EXPECT_EQ(marks[0].top, second);
  EXPECT_NEAR(marks[1].right, 1000 + character, 0.5);
  // The line end comes back as a single \r, although the text has \r\n.
  EXPECT_EQ(layout.GetTextInRect({1000, second, 9000, 9000}), u"cd\ref");
  // The left edge cuts into a, which still counts. The blank starts at 1240 and is touched by just
  // 10 twips, so it is left out.
  EXPECT_EQ(layout.GetTextInRect({1050, 2000, 1250, second}), u"ab");
  EXPECT_EQ(layout.GetTextInRect({0, 0, 900, 900}), u"");
}

// Keeps what it draws.
class Recorder : public qvDC {
 public:
  float DrawText(const qvTextRun& run) override {
    drawn.push_back(run.text->ToUTF8());
    places.push_back(run.x);
    blanks.push_back(static_cast<float>(run.adjustments.size()));
    return run.x;
  }
  std::vector<std::string> drawn;
  std::vector<float> places;
  std::vector<float> blanks;
};

TEST(FormatText, DrawsEachPartWhereItStands) {
  Recorder dc;
  Layout(u"abcdef", 10, {.horizontal = qvTextLayout::Across::Right}).Draw(dc);
  EXPECT_THAT(dc.drawn, ElementsAre("abc", "def"));
  // Six of ten characters are used. The free room on the left is four characters and nearly all of
  // the 10 extra twips.
  EXPECT_NEAR(dc.places[0], 1000 + 4 * character + 9, 1);
  EXPECT_NEAR(dc.places[1], dc.places[0] + 3 * character, 1);

  Recorder hidden;
  Layout(u"abc", 10, {.masked = true}).Draw(hidden);
  EXPECT_THAT(hidden.drawn, ElementsAre("***"));

  // All lines but the last one are filled up.
  Recorder full;
  Layout(u"a b c d", 5, {.horizontal = qvTextLayout::Across::Justify}).Draw(full);
  ASSERT_EQ(full.drawn.size(), 3u);  // "a b", " c " and "d"
  EXPECT_EQ(full.drawn[2], "d");
  EXPECT_EQ(full.blanks[2], 0);
}

TEST(FormatText, MakesTextsSmallerUntilTheyFit) {
  // Zero means that the text fits already and its size was left alone.
  EXPECT_EQ(Layout(u"one two", 20).FitFontSize(), 0);
  auto layout = Layout(u"one two three four five six", 10, {}, 700);
  const float size = layout.FitFontSize();
  EXPECT_FLOAT_EQ(size, 8);
  // The height is asked for after the fitting, so it is that of the smaller font. One twip is
  // allowed for rounding.
  EXPECT_LE(layout.GetTextHeight(), 701);
  // A box only 10 twips high can hold no line at all; the shrinking stops at 6 points.
  EXPECT_FLOAT_EQ(Layout(u"one two three four five six", 4, {}, 10).FitFontSize(), 6);
}

}  // namespace

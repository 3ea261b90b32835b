/*
 * Checks how a text is broken into lines, where its characters stand, and what a device is told
 * when it is drawn. Most tests lay out a text in a fixed-width font, so that places can be
 * reckoned in characters of 120 twips. Lines, carets and marks are asked of the layout itself; a
 * recording device keeps the runs that drawing sends it, and both must agree.
 */
#include "report/text/layout/format_text.h"

#include <gmock/gmock.h>

#include <cmath>

#include "dc/text/paragraph.h"
#include "dc/text/text_line.h"
#include "fonts/appearance_fonts.h"
#include "report/text/tagged_text.h"
#include "tests/report/test_document.h"

using testing::ElementsAre;

namespace {

constexpr float character = 120;  // of a fixed-width font of 10 points, in twips

// The width is in characters, with 10 twips to spare so that a text that fits exactly isn't broken
// by rounding. The box in how is replaced.
qvFormatText Layout(std::u16string text, float width, const qvTextLayout& how = {},
                    float height = 5000) {
  static qvAppearanceFonts fonts;
  qvTextLayout layout = how;
  layout.box = {1000, 2000, 1000 + width * character + 10, 2000 + height};
  const auto font = fonts.Get(u"Courier New,10,400,0,0,0,0");
  EXPECT_TRUE(font);
  // Both formats have the same font, but the change after three characters still cuts the text
  // into separate runs: abcde is drawn as abc and de.
  return qvFormatText(std::move(text), {{.length = 3, .font = font}, {.font = font}}, layout);
}

std::vector<std::u16string> Lines(const qvFormatText& layout, std::u16string_view text) {
  std::vector<std::u16string> lines;
  for (const auto& line : layout.GetLines()) {
    // A line keeps the blanks at its end, but not the line break.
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
  // Blanks at the end of a line need no room: with 8 characters, one two fits with its blank. A
  // soft hyphen takes room only where a line breaks at it, so the second word fits into 9, is
  // split at 6 and goes to the next line at 5. In a box narrower than a character each line still
  // takes a whole one.
  for (const Case& c : std::initializer_list<Case>{
           {u"", 9, {}},
           {u"one two three", 8, {u"one two ", u"three"}},
           {u"one  two", 4, {u"one  ", u"two"}},  // both blanks stay behind
           {u"a\r\nb\nc\rd", 9, {u"a", u"b", u"c", u"d"}},
           {u"a\r\rb", 9, {u"a", u"", u"b"}},
           {u"abcdefghij k", 4, {u"abcd", u"efgh", u"ij k"}},
           {u"xx+yy", 3, {u"xx+", u"yy"}, {.breaks_words = true}},
           {u"xx+yy", 5, {u"xx+yy"}, {.breaks_words = true}},
           {u"a num\u00ADbers b", 9, {u"a num\u00ADbers ", u"b"}, {.breaks_at_hyphens = true}},
           {u"a num\u00ADbers b", 6, {u"a num\u00AD", u"bers b"}, {.breaks_at_hyphens = true}},
           {u"a num\u00ADbers b",
            5,
            {u"a ", u"num\u00AD", u"bers ", u"b"},
            {.breaks_at_hyphens = true}},
           {u"well-known -1 a-1", 6, {u"well-", u"known ", u"-1 a-1"}, {.breaks_at_hyphens = true}},
           {u"one two three", 4, {u"one two three"}, {.single_line = true}},
           {u"\U0001D400\U0001D401", 0.5f, {u"\U0001D400", u"\U0001D401"}},  // never half a one
           {u"\u4e00 \u00a0x", 9, {u"\u4e00 \u00a0x"}},
       }) {
    EXPECT_EQ(Lines(Layout(c.text, c.width, c.how), c.text), c.lines)
        << qvString::FromWide(c.text).ToUTF8();
  }
  // Beyond the box, lines go on below it; only a word that is a little wider stays whole where
  // there is room for a single line.
  constexpr float one_line = 280, two_lines = 550;
  // The box is four characters wide. The breaks at the end of the second text would open lines
  // below the box, and these are left out. In the third, 123456 stays whole with its six
  // characters.
  for (const auto& [text, height, lines] :
       std::initializer_list<std::tuple<std::u16string_view, float, std::vector<std::u16string>>>{
           {u"one two three four", two_lines, {u"one ", u"two ", u"thre", u"e ", u"four"}},
           {u"one two\r\r", two_lines, {u"one ", u"two"}},
           {u"one 123456 two", one_line, {u"one ", u"123456 ", u"two"}},
           {u"one/two/three", one_line, {u"one/", u"two/", u"thre", u"e"}},
           {u"\u4e00\u4e8c\u4e09", one_line, {u"\u4e00\u4e8c", u"\u4e09"}}}) {
    EXPECT_EQ(Lines(Layout(std::u16string(text), 4, {.limited_to_box = true}, height), text), lines)
        << qvString::FromWide(text).ToUTF8();
  }
}

TEST(FormatText, TabsLeadToStops) {
  const auto columns = [](std::u16string text, const qvTextLayout& how = {}) {
    // There is one position more than characters, so at + 1 is valid even for a tab at the end.
    const auto positions = Layout(text, 20, how).GetCharPositions();
    std::vector<int> found;  // in characters, of what stands behind a tab
    for (std::size_t at = 0; at < text.size(); ++at) {
      if (text[at] == u'\t')
        found.push_back(static_cast<int>(std::lround((positions[at + 1].x - 1000) / character)));
    }
    return found;
  };
  // The stops are six characters apart.
  EXPECT_THAT(columns(u"a\tbcd\te\rab\tc\td"), ElementsAre(6, 12, 6, 12));
  // The text ends right on the stop at 6, so the tab goes on to the next one.
  EXPECT_THAT(columns(u"abcdef\tg"), ElementsAre(12));
  EXPECT_THAT(columns(u"a\tb", {.single_line = true}), ElementsAre(6));
  // Without a width a tab is as wide as one character.
  EXPECT_THAT(columns(u"a\tb", {.tab_width = 0}), ElementsAre(2));
  // The line breaks before words, and stops are counted from the start of the new line: five
  // characters, then the stop at 6.
  EXPECT_THAT(columns(u"a broken line of words\tx"), ElementsAre(6));
}

TEST(FormatText, KnowsWhereCharactersStand) {
  // Lines are ab, cd and ef. The nine characters include both signs of the line break, and the
  // tenth position is the end of the text.
  const auto layout = Layout(u"ab cd\r\nef", 3);
  const auto positions = layout.GetCharPositions();
  ASSERT_EQ(positions.size(), 10u);
  const float second = 2000 + layout.GetLineHeight();
  EXPECT_NEAR(positions[1].x, 1000 + character, 0.5);
  EXPECT_EQ(positions[3], (qvPointF{1000, second}));  // c
  EXPECT_NEAR(positions[5].x, 1000 + 2 * character, 0.5);
  EXPECT_EQ(positions[7], (qvPointF{1000, second + layout.GetLineHeight()}));  // e
  EXPECT_NEAR(positions[9].x, 1000 + 2 * character, 0.5);

  // The range includes its last character, so it goes from d to e. Each line gives one rectangle,
  // and the line break between them gives none.
  const auto marks = layout.GetTextRangeRects({4, 7});
  ASSERT_EQ(marks.size(), 2u);
  EXPECT_NEAR(marks[0].left, 1000 + character, 0.5);
  EXPECT_EQ(marks[0].top, second);
  EXPECT_NEAR(marks[1].right, 1000 + character, 0.5);
  // The line break comes back as a single sign, though the text has two.
  EXPECT_EQ(layout.GetTextInRect({1000, second, 9000, 9000}), u"cd\ref");
  // The a is taken though the rectangle begins 50 twips into it. The blank, of which it covers 10,
  // is not.
  EXPECT_EQ(layout.GetTextInRect({1050, 2000, 1250, second}), u"ab");
  EXPECT_EQ(layout.GetTextInRect({0, 0, 900, 900}), u"");
}

// Keeps what it is told.
class Recorder : public qvDC {
 public:
  struct Piece {
    std::string text;
    qvPointF start;  // of the baseline
    qvPointF end;    // of its last character that isn't a blank
  };

  // A paragraph is noted in square brackets with its number of lines, and each line in round ones.
  // An exclamation mark follows a line that a line break ended; the last line has none.
  void StartParagraph(const Paragraph& paragraph) override {
    told += "[" + std::to_string(paragraph.line_count);
  }
  void StartLine(const Line& line) override { told += "(" + line.text.GetPlainText().ToUTF8(); }
  void EndLine(bool ends_paragraph) override { told += ends_paragraph ? ")!" : ")"; }
  void EndParagraph() override { told += "]"; }
  float DrawText(const qvTextRun& run) override {
    const qvTextLine line(*State().font, run);
    // Only the last blank of a run is taken off, so that the end can be compared with the edge of
    // the box.
    const float hanging = line.Codes().back().blank ? line.Advances().back() : 0;
    pieces.push_back(
        {run.text->ToUTF8(), line.Start(), line.ToPage().Apply({line.Width() - hanging, 0})});
    return run.x;
  }

  std::string told;
  std::vector<Piece> pieces;
};

// Devices, carets and marks are told the same, however the text stands in its box.
TEST(FormatText, DrawsWhereItsCaretsAndMarksAre) {
  using enum qvTextLayout::Across;
  const auto document = MakeTestDocument();
  const FString text =
      qvParseTaggedText(u"aa <fs:200000>b</fs> cc  dddd e\r\nf \U0001D400<b>g</b>");
  for (qvTextLayout how :
       std::initializer_list<qvTextLayout>{{.gap = 40, .indentation = 100, .character_spacing = 30},
                                           {.horizontal = Right, .word_spacing = 100},
                                           {.horizontal = Justify, .horizontal_scale = 110},
                                           {.horizontal = Center, .angle = 300},
                                           {.quarter_turns = 3, .flip_horizontal = true}}) {
    how.box = {1000, 2000, 2300, 3300};
    const qvFormatText layout(text, {document.get(), qvString::FromUTF8("Courier New,10")}, how);
    Recorder dc;
    layout.Draw(dc);
    ASSERT_EQ(dc.told, "[3(aa b cc  )(dddd e)!(f \U0001D400g)]");

    const auto carets = layout.GetCharPositions();
    // Runs begin at each line and each change of look. The line break takes 15 and 16 and the
    // letter outside the basic plane 19 and 20, so g is at 21.
    const std::size_t starts[] = {0, 3, 4, 9, 17, 21};
    ASSERT_EQ(dc.pieces.size(), std::size(starts));
    // Large and small characters share a baseline.
    const qvPointF down{dc.pieces[0].start.x - carets[0].x, dc.pieces[0].start.y - carets[0].y};
    // In a turned text the baseline isn't straight below the caret, so the length of the way is
    // compared, not its height.
    EXPECT_NEAR(std::hypot(down.x, down.y), layout.GetAscent(), 0.01);
    for (std::size_t i = 0; i < std::size(starts); ++i) {
      const qvPointF start = dc.pieces[i].start;
      EXPECT_NEAR(start.x, carets[starts[i]].x + down.x, 0.01) << i;
      EXPECT_NEAR(start.y, carets[starts[i]].y + down.y, 0.01) << i;
      // The start of the baseline lies on the edge of the mark, so the mark is widened by 1
      // against rounding. The middle of the mark must lead back to the same character.
      const qvRectF mark = layout.GetTextRangeRects({starts[i], starts[i]}).at(0);
      EXPECT_TRUE(mark.Inflated(1, 1).Contains(start.x, start.y)) << i;
      EXPECT_EQ(layout.FindCharAt({(mark.left + mark.right) / 2, (mark.top + mark.bottom) / 2}),
                starts[i]);
    }
    EXPECT_NEAR(dc.pieces.back().end.x, carets.back().x + down.x, 0.01);
  }
}

TEST(FormatText, EndsLinesFlushWithTheBox) {
  for (const auto side : {qvTextLayout::Across::Justify, qvTextLayout::Across::Right}) {
    Recorder dc;
    // At 90 percent a character is 108 twips wide, so 7 fit into the 850 of the box. The first
    // line is drawn as two runs, of which the second ends at the edge, its last blank not counted.
    Layout(u"a b cd efgh i", 7, {.horizontal = side, .horizontal_scale = 90}).Draw(dc);
    ASSERT_EQ(dc.told, "[2(a b cd )(efgh i)]");
    EXPECT_NEAR(dc.pieces[1].end.x, 1000 + 7 * character + 10, 2);
    // The last line isn't filled up.
    EXPECT_NEAR(dc.pieces[2].end.x - dc.pieces[2].start.x, 6 * character * 0.9, 1);
  }
}

TEST(FormatText, ShowsNobodyAPasswordNorAnEmptyText) {
  Recorder dc;
  // The blank is masked like the letters and offers no break, so seven stars are split into five
  // and two.
  const auto masked = Layout(u"ab cdef", 5, {.masked = true});
  masked.Draw(dc);
  Layout(u"", 5).Draw(dc);
  // The empty text adds nothing to the record, not even a paragraph.
  EXPECT_EQ(dc.told, "[2(*****)(**)]");
  EXPECT_EQ(dc.pieces[0].text, "***");
  EXPECT_EQ(masked.GetTextInRect({0, 0, 9000, 9000}), u"*******");
}

TEST(FormatText, MarksASelectionOnScreensOnly) {
  // A device whose kind can be changed between two drawings, and which keeps the bounds of each
  // path it is given.
  struct : qvDC {
    DCKind GetKind() const override { return kind; }
    void DrawPath(const qvPathRef& path, FillRule) override { marks.push_back(path->Bounds()); }
    DCKind kind = DCKind::Pdf;
    std::vector<qvRectF> marks;
  } dc;
  const auto layout = Layout(u"ab cd ef", 3);
  layout.Draw(dc, {{1, 6}});
  EXPECT_TRUE(dc.marks.empty());
  dc.kind = DCKind::Screen;
  layout.Draw(dc, {{1, 6}});
  // The selection goes from b to e and touches all three lines, with one mark in each.
  EXPECT_EQ(dc.marks.size(), 3u);
  EXPECT_EQ(dc.marks, layout.GetTextRangeRects({1, 6}));
}

TEST(FormatText, BeginsAtTheRightWhenToldSo) {
  // The first caret is at the right end of the text, five characters from the left edge. The runs
  // follow each other leftwards, abc at 2 and de at 0.
  const auto layout = Layout(u"abcde", 9, {.right_to_left = true});
  Recorder dc;
  layout.Draw(dc);
  EXPECT_NEAR(layout.GetCharPositions()[0].x, 1000 + 5 * character, 1);
  EXPECT_NEAR(dc.pieces[0].start.x, 1000 + 2 * character, 1);  // abc
  EXPECT_NEAR(dc.pieces[1].start.x, 1000, 1);
}

TEST(FormatText, TurnsWordsOfTheOtherDirectionInALineFromTheLeft) {
  qvAppearanceFonts fonts;
  const auto font = fonts.Get(u"DejaVu Sans Mono,10,400,0,0,0,0");
  ASSERT_TRUE(font);
  // The second Hebrew word has a look of its own, and keeps it in front of the first.
  const qvFormatText layout(u"a \u05D0\u05D1 \u05D2\u05D3\u05D4 b",
                            {{.length = 5, .font = font, .color = 1},
                             {.length = 3, .font = font, .color = 2},
                             {.length = 2, .font = font, .color = 3}},
                            {.box = {0, 0, 9000, 900}, .orders_words = true});
  Recorder dc;
  layout.Draw(dc);
  // The device draws from the left, so the second Hebrew word comes first and the letters of both
  // are reversed. The blank between the words belongs to the first format, which is therefore
  // drawn in two pieces, one on each side of the second word.
  std::string shown;
  for (const Recorder::Piece& piece : dc.pieces)
    shown += piece.text + "|";
  EXPECT_EQ(shown, "a |הדג| בא| b|");
}

TEST(FormatText, MakesTextsSmallerUntilTheyFit) {
  // 0 says that the text fits and no size was changed.
  EXPECT_EQ(Layout(u"one two", 20).FitFontSize(), 0);
  auto layout = Layout(u"one two three four five six", 10, {}, 700);
  const float size = layout.FitFontSize();
  EXPECT_FLOAT_EQ(size, 8);
  EXPECT_LE(layout.GetTextHeight(), 701);
  // Nothing fits into a height of 10 twips; the size goes down to 6 and no further.
  EXPECT_FLOAT_EQ(Layout(u"one two three four five six", 4, {}, 10).FitFontSize(), 6);

  qvAppearanceFonts fonts;
  qvFormatText with_sign(
      u"1 one two three four five six",
      {{.length = 1, .font = fonts.Get(u"Courier New,5,400,0,0,0,0"), .rise = 60},
       {.font = fonts.Get(u"Courier New,10,400,0,0,0,0")}},
      {.box = {0, 0, 10 * character, 700}});
  // A 0 would mean that nothing was made smaller, and the check below would hold without showing
  // anything.
  ASSERT_GT(with_sign.FitFontSize(), 0);
  // Both fonts shrink by the same factor, so the sign stays half as wide as the text.
  EXPECT_NEAR(with_sign.GetCharWidth(0), with_sign.GetCharWidth(2) / 2, 0.5);
}

}  // namespace

// Loose words joined into lines and paragraphs, and made a table.
#include "tests/managed/links.h"
#include "tests/managed/reopen.h"
#include "tests/managed/tables/page_texts.h"

namespace {

// Stands for figures and tables alike with one word, so that the order of texts and other objects
// can be checked in one list.
std::vector<std::string> TextsOf(const std::vector<IqvObject>& objects) {
  std::vector<std::string> texts;
  for (const IqvObject& object : objects) {
    const bool is_text = object.Type() == qvObjectTypeText;
    texts.push_back(is_text ? object.Attribute("Text").Value().ToString() : "(figure)");
  }
  return texts;
}

std::vector<std::string> TextsOf(const IqvDocument& document) {
  return TextsOf(document.GetPage(1).Objects());
}

int NumberOf(const IqvObject& object, const char* name) {
  return object.Attribute(name).Value().ToInt();
}

// Takes the height last, and 80 by default. The text goes into a PDF string as it is, so
// parentheses in it have to come with their backslashes, as in "\\(2\\)" below.
std::string At(int x, const std::string& text, int y = 80) {
  return SampleText(x, y, '(' + text + ") Tj");
}

TEST(Optimizer, JoinsAndCutsLinesWithoutMovingAGlyph) {
  // Glyphs are 6 points wide at size 10. "Hel" ends at 28, where "lo" begins, and "world" starts
  // one blank after 40, whatever the order of painting. "near" ends at 34, and "far" at 42 still
  // counts as one blank away; "far" ends at 60, and "away" at 70 is too far. A step of 1 point in
  // height is bridged, one of 4 is not. In the last case, with 8 added to the level, the blank
  // between "a" and "b" parts them, while "b" and "c" touch and join.
  const struct {
    std::string content;
    std::vector<std::string> texts;
    int level = 1;
  } cases[] = {
      {At(28, "lo") + At(10, "Hel") + At(46, "world"), {"Hello world"}},
      {At(10, "near") + At(42, "far") + At(70, "away"), {"near far", "away"}},
      {At(10, "a  b   c") + SampleText(10, 60, "20 Tc (12) Tj"), {"a", "b", "c", "1", "2"}},
      {At(10, "one") + At(28, " ") + At(34, "two") + At(10, "  ", 60), {"one two"}},
      {At(10, "one") + At(28, " ") + At(29, "two"), {"one two"}},
      {At(10, "bold") + At(10, "bold") + "10 10 9 9 re f 10 10 9 9 re f 10 10 9 9 re S",
       {"(figure)", "(figure)", "bold"}},
      {At(10, "1.") + At(28, "item") + At(10, "2.", 60) + At(22, "5", 60), {"1.", "item", "2.5"}},
      {At(10, "red") + "1 0 0 rg" + At(28, "der"), {"redder"}},
      {At(10, "seen") + "3 Tr" + At(34, "unseen"), {"seen", "unseen"}},
      {At(10, "big") + SampleText(28, 80, "/F 9 Tf (small) Tj"), {"bigsmall"}},
      {SampleText(7, 84, "/F 5 Tf (1) Tj") + At(10, "x") + SampleText(16, 78, "/F 5 Tf (i) Tj") +
           SampleText(16, 85, "/F 5 Tf (2) Tj") + At(19, "y"),
       {"1xi2y"}},
      {At(10, "high") + At(34, "low", 79), {"highlow"}},
      {At(10, "high") + At(34, "low", 76), {"high", "low"}},
      {SampleText(12, 84, "/F 5 Tf (1) Tj") + "10 82 6 1 re f" +
           SampleText(10, 77, "/F 5 Tf (27) Tj") + At(16, "of"),
       {"(figure)", "1", "27", "of"}},
      {SampleText(10, 80, "98 Tz (caption) Tj 100 Tz") + At(49, "beside"), {"caption", "beside"}},
      {At(10, "u") + At(16, "p") + "10 78 12 .5 re f 0 60 99 35 re S", {"(figure)", "up"}},
      {At(10, "old") + "q 1 g 5 75 50 20 re f Q" + At(10, "n") + At(16, "ew"),
       {"old", "(figure)", "new"}},
      {At(10, "in") + "q 0 0 30 100 re W n" + At(22, "side") + "Q", {"in", "side"}},
      {At(10, "a") + At(22, "b") + At(28, "c"), {"a", "bc"}, 1 + 8},
  };
  for (const auto& [content, texts, level] : cases) {
    SCOPED_TRACE(content);
    IqvDocument document = SamplePage{content}.Open();
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(level));
    EXPECT_EQ(TextsOf(document), texts);
    // The bold word is painted twice and loses a copy. Soft edges painted once are lighter than
    // those painted twice, so its picture may differ.
    if (texts.back() != "bold") {
      EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
    }
  }
}

// The bold words have feet, which an installed face for Courier hasn't; and no format names
// Helvetica.
TEST(Optimizer, WordsInOtherFacesBelongToTheirLineAndKeepThem) {
  // The entries of .objects are numbered from 10 in their order, so /B is Times-Bold and /H is
  // Helvetica.
  const auto open = [](const std::string& content) {
    return SamplePage{.content = content,
                      .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Times-Bold>>",
                                  "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"},
                      .fonts = "/B 10 0 R/H 11 0 R"}
        .Open();
  };
  // "two" takes about 15.6 points in Times-Bold, so "six" at 46 begins one blank of 6 later, and
  // "ten" at 70 one blank after "six".
  const auto line = [](int x) {
    return At(x, "one") + SampleText(x + 24, 80, "/B 10 Tf (two) Tj") + At(x + 46, "six") +
           SampleText(x + 70, 80, "/H 10 Tf (ten) Tj");
  };
  IqvDocument document = open(line(10));
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(1));
  ASSERT_THAT(TextsOf(document), ElementsAre("one two six ten"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());

  // The page as it should look once "xx " stands before the line: three glyphs push it from 10 to
  // 28.
  IqvDocument longer = open(At(10, "xx") + line(28));
  const Picture moved = PictureOf(longer);
  const IqvObject text = document.GetPage(1).Objects()[0];
  // Either way of setting the words has to find the faces again: the plain text names none, and
  // the formatted one says no more than that "two" is bold.
  for (const auto& [attribute, words] : {std::pair("Text", "xx one two six ten"),
                                         std::pair("FormattedText", "xx one <b>two</b> six ten")}) {
    ASSERT_TRUE(text.Attribute(attribute).SetValue(words));
    EXPECT_EQ(PictureOf(document).Difference(moved), IqvRectangle()) << attribute;
    // A copy in an empty document has to bring its faces along, for nothing there names them.
    IqvDocument other = SamplePage{}.Open();
    other.GetPage(1).CreateObjectCopy(text);
    EXPECT_EQ(PictureOf(other).Difference(moved), IqvRectangle()) << attribute;
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle()) << attribute;
  }
}

TEST(Optimizer, RaisedSignsBelongToTheirLineButNotWhatIsTypedBehindThem) {
  // The small 2 is 3 points wide and hangs 2 below the baseline, so "and" follows one blank later
  // at 21. The 1 stands 4 above the baseline and ends the line.
  const auto line = [](int x) {
    return At(x, "CO") + SampleText(x + 12, 78, "/F 5 Tf (2) Tj") + At(x + 21, "and") +
           SampleText(x + 39, 84, "/F 5 Tf (1) Tj");
  };
  IqvDocument document = SamplePage{line(10)}.Open();
  ASSERT_TRUE(document.OptimizeDocument(1));
  ASSERT_THAT(TextsOf(document), ElementsAre("CO2 and1"));
  const IqvObject text = document.GetPage(1).Objects()[0];
  // These are set one after the other without an undo, so the second starts from a text that was
  // changed already. Its " so" comes behind the raised 1 but must not take over its size or
  // height.
  for (const char* words : {"xx CO2 and1", "xx CO2 and1 so"})
    ASSERT_TRUE(text.Attribute("Text").SetValue(words));

  IqvDocument longer = SamplePage{At(10, "xx") + line(28) + At(76, "so")}.Open();
  const Picture expected = PictureOf(longer);
  EXPECT_EQ(PictureOf(document).Difference(expected), IqvRectangle());
  IqvDocument other = SamplePage{}.Open();
  other.GetPage(1).CreateObjectCopy(text);
  EXPECT_EQ(PictureOf(other).Difference(expected), IqvRectangle());
  // In another face they stay small, and where they are.
  ASSERT_TRUE(text.Attribute("TextFont").SetValue("Arial,10"));
  // Heights count from the top of the page of 100 points here: the 2 at 78 is found at 22, and the
  // 1 at 84 at 16.
  EXPECT_THAT(SavedFile(document).Ask("mutool draw -F stext {}"),
              testing::ContainsRegex(" y=\"22\"[^>]*c=\"2\"(.|\n)* y=\"16\"[^>]*c=\"1\""));
}

TEST(Optimizer, ParagraphsTakeLinesThatAreStretchedAndNoNoteOfAnotherNumber) {
  // The raised number starts the note at 6 and its words begin at 12; the lines after the first go
  // back to 6.
  const auto note = [](int y, const std::string& number, const std::string& words) {
    return SampleText(6, y + 3, "/F 5 Tf (" + number + ") Tj") + SampleText(12, y, words);
  };
  // Tz stretches the second line from 84 to 85.7 points and narrows the third. Such small
  // differences don't end a paragraph, but the raised 2 does, although its line comes at the same
  // distance as the others.
  IqvDocument document =
      SamplePage{note(88, "1", "(aa bb cc dd ee) Tj") +
                 SampleText(6, 77, "102 Tz (fff g h i jjjj) Tj") +
                 SampleText(6, 66, "98 Tz (end) Tj 100 Tz") + note(55, "2", "(gg hh ii jj kk) Tj") +
                 At(6, "ll mmm n ooooo", 44)}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document), ElementsAre("1 aa bb cc dd ee fff g h i jjjj end",
                                             "2 gg hh ii jj kk ll mmm n ooooo"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  IqvDocument other = SamplePage{}.Open();
  other.GetPage(1).CreateObjectCopy(document.GetPage(1).Objects()[0]);
  document.GetPage(1).Objects()[1].Delete();
  EXPECT_EQ(PictureOf(other).Difference(PictureOf(document)), IqvRectangle());
}

TEST(Optimizer, WordsLoseTheHyphensThatWereOnlyThereForTheLines) {
  IqvDocument document =
      SamplePage{.content = At(6, "numbers of num-", 88) + At(6, "bers in degree-", 77) +
                            At(6, "granting words.", 66),
                 .second_content = At(6, "degree-granting", 30)}
          .Open();
  const Picture before = PictureOf(document);
  // Page 1 has "numbers" in its first line, so the hyphen in "num-bers" came from the break and
  // turns into a soft one. Page 2 shows "degree-granting" within a line, so that hyphen belongs to
  // the word and stays.
  ASSERT_TRUE(document.OptimizeDocument(2, 1));
  const IqvObject text = document.GetPage(1).Objects()[0];
  EXPECT_EQ(text.Attribute("Text").Value().ToString(),
            "numbers of num\u00ADbers in degree-granting words.");
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());

  ASSERT_TRUE(text.Attribute("Text").SetValue("ten " + text.Attribute("Text").Value().ToString()));
  // Four more characters shift the words. A line holds 15 glyphs and "ten numbers of" takes 14, so
  // "numbers" goes whole to the next line and its soft hyphen no longer shows.
  EXPECT_THAT(SavedFile(document).Ask("pdftotext -raw {} -"),
              testing::StartsWith("ten numbers of\nnumbers in\ndegree-granting\nwords.\n"));
}

// As browsers name it; the font has no other.
TEST(Optimizer, WordsLoseSuchHyphensOfAnotherKindToo) {
  // /M is Courier with a map that reads code 2D as U+2010, and the codes around it from 20 to 7A
  // as themselves.
  const auto at = [](const std::string& text, int y) {
    return SampleText(6, y, "/M 10 Tf (" + text + ") Tj");
  };
  IqvDocument document =
      SamplePage{
          .content = at("numbers of num-", 88) + at("bers in number-", 77) + at("ed words.", 66),
          .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
                      MakeStream("1 begincodespacerange<00><FF>endcodespacerange 2 beginbfrange"
                                 "<20><2C><0020><2E><7A><002E>endbfrange "
                                 "1 beginbfchar<2D><2010>endbfchar")},
          .fonts = "/M 10 0 R"}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document), ElementsAre("numbers of num\u00ADbers in number\u00ADed words."));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

TEST(Optimizer, RaggedLinesEndInHyphensThatBelongToTheirWords) {
  // The lines end at different places, and nothing else on the page shows how "full-range" and
  // "school-related" are written. Here the hyphens stay as they are.
  IqvDocument document =
      SamplePage{At(6, "aa bb cc and full-", 88) + At(6, "range in school-", 77) +
                 At(6, "related cases, too", 66) + At(6, "at the end", 55)}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document),
              ElementsAre("aa bb cc and full-range in school-related cases, too at the end"));
}

// Until its words move, each line of a paragraph stays where a raised sign has pushed it.
TEST(Optimizer, ParagraphsGoOnWhereARaisedSignHasMoreRoom) {
  // The 2 stands right behind "jjj" and 4 points above its line, which is 13 points below the
  // first instead of 11. The wider distance must not end the paragraph, nor may it be evened out.
  IqvDocument document = SamplePage{At(6, "aa bb cc dd ee", 88) + At(6, "fff g h i jjj", 75) +
                                    SampleText(84, 79, "/F 5 Tf (2) Tj") +
                                    At(6, "kkk lll mmm nn", 64) + At(6, "end", 53)}
                             .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  ASSERT_THAT(TextsOf(document), ElementsAre("aa bb cc dd ee fff g h i jjj2 kkk lll mmm nn end"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  IqvDocument again = ReopenWithDesign(document);
  EXPECT_EQ(PictureOf(again).Difference(before), IqvRectangle());
}

TEST(Optimizer, ParagraphsGoOnAfterABoldWordButNotAfterAHeading) {
  const auto bold = [](const std::string& words) {
    return "/B 10 Tf (" + words + ") Tj /F 10 Tf ";
  };
  // The first line is bold throughout. It is as full as the next one and no farther from it than
  // the others are from each other, but still stays apart. Bold words within a line or at its
  // start don't end the paragraph.
  IqvDocument document =
      SamplePage{.content = SampleText(6, 88, bold("a bold line it")) +
                            At(6, "aa bb cc dd ee", 77) +
                            SampleText(6, 66, "(fff ) Tj" + bold("g h") + "( i jjjj) Tj") +
                            SampleText(6, 55, bold("end") + "( of it) Tj"),
                 .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"},
                 .fonts = "/B 10 0 R"}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document),
              ElementsAre("a bold line it", "aa bb cc dd ee fff g h i jjjj end of it"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

TEST(Optimizer, JoinedTextsSayWhatTheirContentSaysTheyStandFor) {
  // The painted "d" stands for D and "XXX" for Word. The marks end before the rest of the line, so
  // a joined text has to mix what is painted with what is said.
  IqvDocument document = SamplePage{"/Span<</ActualText(D)>>BDC" + At(10, "d") + "EMC" +
                                    At(16, "omestic") + "/Span<</ActualText(Word)>>BDC" +
                                    At(10, "XXX", 60) + "EMC" + At(34, "follows", 60)}
                             .Open();
  ASSERT_TRUE(document.OptimizeDocument(1));
  EXPECT_THAT(TextsOf(document), ElementsAre("Domestic", "Word follows"));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Domestic Word follows"));
  ASSERT_TRUE(document.Undo());
  // The objects give the painted letters again, while the saved page still reads as its marks say.
  EXPECT_THAT(TextsOf(document), ElementsAre("d", "omestic", "XXX", "follows"));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Domestic Word follows"));
}

TEST(Optimizer, LinesUnderAndThroughATextBecomeItsStyle) {
  // The word is 30 points wide. The string of the font ends in four flags, of which the rule below
  // sets the second and the one through the middle the fourth. A rule that is 5 points short, goes
  // on in another piece at 40 or has another colour sets none.
  const std::pair<std::string, std::string> cases[] = {
      {"10 78 30 1 re f", "0,1,0,0"},          {"10 83 m 40 83 l S", "0,0,0,1"},
      {"10 78 25 1 re f", "0,0,0,0"},          {"10 78 30 1 re f 40 78 1 1 re f", "0,0,0,0"},
      {"1 0 0 rg 10 78 30 1 re f", "0,0,0,0"},
  };
  for (const auto& [rule, style] : cases) {
    IqvDocument document = SamplePage{At(10, "words") + rule}.Open();
    ASSERT_TRUE(document.OptimizeDocument(1));
    const IqvPage page = document.GetPage(1);
    EXPECT_THAT(FindText(page, "words").Attribute("TextFont").Value().ToString(),
                testing::EndsWith(style));
    // A rule that became a style must be gone as a figure, or it would be drawn twice.
    EXPECT_EQ(page.ObjectCount() > 1, style == "0,0,0,0") << rule;
  }
}

TEST(Optimizer, OneUndoBringsThePageBackAndHandlesStayGood) {
  IqvDocument document = SamplePage{At(10, "Hel") + At(28, "lo    there") + "0 0 9 9 re f"}.Open();
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  // This asks for joined lines without changing the document. "Hello" ends at 40 points, within
  // the 45 of the rectangle; the four blanks behind "lo" cut off "there".
  const auto lines =
      document.GetObjectsInRectangle(0, 0, 900, 2000, IqvGetRectObjectsConstants{12});
  EXPECT_THAT(TextsOf(lines), ElementsAre("Hello"));
  EXPECT_FALSE(document.Modified());

  // The second call finds the page joined and adds no step, as the single undo below shows.
  ASSERT_TRUE(document.OptimizeDocument(1) && document.OptimizeDocument(1));
  EXPECT_EQ(NumberOf(document, "OptimizationLevel"), 1);
  // The first object of the line takes over its words, and the second is gone until the undo.
  EXPECT_THAT(TextsOf({objects[0]}), ElementsAre("Hello"));
  EXPECT_FALSE(objects[1].IsAlive());
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(document.UndoLevels(), 0);
  EXPECT_EQ(NumberOf(document, "OptimizationLevel"), 0);
  EXPECT_EQ(document.GetPage(1).Objects(), objects);
  EXPECT_THAT(TextsOf(objects), ElementsAre("Hel", "lo    there", "(figure)"));
  ASSERT_TRUE(document.Redo());
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Hello there"));
  EXPECT_FALSE(document.OptimizeDocument(2, 2));
}

TEST(Optimizer, TextsOfAHostAreSpreadOverTheirRoom) {
  IqvDocument document;
  document.InitBlank();
  const IqvPage page = document.GetPage(1);
  // Three glyphs of 120 twips just fill the box of 360. The tab in the next text becomes a blank.
  const IqvObject head = AddText(page, "one", {1000, 1000, 1360, 1300}, "Courier,10");
  AddText(page, "two\t3", {1500, 1000, 2400, 1300}, "Courier,10");
  const IqvObject box = AddText(page, "wraps in its box", {1000, 2000, 2100, 3000}, "Courier,10");
  ASSERT_TRUE(document.OptimizeDocument(1, 1));
  EXPECT_THAT(TextsOf(document), ElementsAre("one two 3", "wraps in its box"));
  EXPECT_EQ(head.Coordinates(), (IqvRectangle{1000, 1000, 2400, 1300}));
  EXPECT_EQ(NumberOf(head, "HorzAlign"), 4);
  // The nine glyphs of "one two 3" take 1080 of the 1400 twips between 1000 and 2400. The other
  // 320 go to two blanks, 160 each, which the attribute gives as 1600.
  EXPECT_EQ(NumberOf(head, "WordSpacing"), 1600);
  EXPECT_EQ(NumberOf(box, "Single line"), 0);
  // Joining a page by its number doesn't raise the level of the document.
  EXPECT_EQ(NumberOf(document, "OptimizationLevel"), 0);
}

TEST(Optimizer, BuildsTheParagraphsOfEachColumn) {
  // The third line at the left is so loose that it is cut at its blanks. The column at the right
  // begins a little higher.
  IqvDocument document =
      SamplePage{At(6, "aa bb cc dd ee", 88) + At(6, "fff g h i jjjj", 77) +
                 SampleText(6, 66, "9 Tw (kkk lll mmm) Tj 0 Tw") + At(6, "end", 55) +
                 At(6, "alone", 44) + At(118, "oo pp qq rrr", 91) + At(106, "ss tt uu vv ww", 80) +
                 At(106, "xx", 69) + At(106, "one two three", 30) + At(106, "four", 19)}
          .Open();
  const Picture before = PictureOf(document);
  // Level 1 leaves the loose line cut into its words, which level 2 has to put together again.
  ASSERT_TRUE(document.OptimizeDocument(1) && document.OptimizeDocument(2));
  ASSERT_THAT(TextsOf(document),
              ElementsAre("aa bb cc dd ee fff g h i jjjj kkk lll mmm end", "alone",
                          "oo pp qq rrr ss tt uu vv ww xx", "one two three", "four"));
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  EXPECT_EQ(NumberOf(objects[0], "HorzAlign"), 4);
  EXPECT_EQ(NumberOf(objects[2], "HorzAlign"), 4);
  // The first line begins at 118 and the column at 106: 12 points, or 240 twips but for rounding.
  EXPECT_EQ(NumberOf(objects[2], "Indentation"), 241);
  const SavedFile file(document);
  EXPECT_THAT(file.Ask("pdftotext -raw {} -"),
              HasSubstr("kkk lll mmm\nend\nalone\noo pp qq rrr\n"));
  EXPECT_EQ(file.Show(Reader::Poppler).ColorAt(220, 890), before.ColorAt(220, 890));
}

TEST(Optimizer, RowsOfNumbersStayInTheirColumnsAndAHangingParagraphIsOne) {
  // The line from 4 has 15 glyphs and the one from 16 has 13, so both end at 94. The second is
  // thus a full line that hangs, not the start of another paragraph.
  IqvDocument document =
      SamplePage{At(58, "188,980", 88) + At(58, "409,038", 77) + At(4, "2,218,40 1,180,16", 66) +
                 At(4, "a b c d e f g h", 30) + At(16, "ii jj kk l mm", 19) + At(16, "end", 8)}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document), ElementsAre("188,980", "409,038", "2,218,40 1,180,16",
                                             "a b c d e f g h ii jj kk l mm end"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

// Texts of another column, page numbers, and what is far enough away keep their places.
TEST(Optimizer, WhatStandsBelowAParagraphMakesRoomForItsWords) {
  const std::string paragraph =
      At(6, "aa bb cc dd ee", 88) + At(6, "fff g h i jjjj", 77) + At(6, "kk", 66);
  const struct {
    std::string others;
    int distance;  // by which the last object moves, and the lower edge of the first one
    int lower = 0;
  } cases[] = {{At(6, "below", 50), 220},
               {At(6, "far below", 30), 0},
               {"0 45 110 54 re S" + At(6, "in its frame", 50), 220, 220},
               {At(6, "item", 50) + At(110, "its sum", 50), 220},
               // All rules of a row, however it is drawn.
               {"190 46 1 14 re f 100 60 90 .5 re f 4 60 96 .5 re f 4 46 1 14 re f" +
                    At(110, "another", 77) + At(110, "cell", 50),
                220, 220},
               {At(120, "beside", 77) + At(120, "below that", 50), 0},
               // Closer to each other on a full page.
               {At(6, "a", 51) + At(6, "b", 30) + At(6, "page 1", 2), 0}};
  for (const auto& [others, distance, lower] : cases) {
    SCOPED_TRACE(others);
    IqvDocument document = SamplePage{paragraph + others}.Open();
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    const std::vector<IqvObject> objects = document.GetPage(1).Objects();
    // A frame or rule may be the first object, so the paragraph is found by its words.
    const auto text = std::ranges::find_if(objects, [](const IqvObject& object) {
      return object.Type() == qvObjectTypeText &&
             object.Attribute("Text").Value().ToString().starts_with("aa");
    });
    const int top = objects.back().Coordinates().top;
    const int bottom = objects.front().Coordinates().bottom;
    // The words need a fourth line, 11 points or 220 twips more. What stood at 50 gives way by
    // that, and so does the lower edge of the frame; at 30 there is room enough.
    ASSERT_TRUE(text->Attribute("Text").SetValue("aa bb cc dd ee fff g h i jjjj kk lll mm nnnnn"));
    EXPECT_NEAR(objects.back().Coordinates().top - top, distance, 2);
    if (lower != 0) {
      EXPECT_NEAR(objects.front().Coordinates().bottom - bottom, lower, 2);
    }
    // No text may lie on the object after it: it ends above that, with one point of tolerance, or
    // to its left. Figures are exempt, since frames lie around texts.
    for (std::size_t i = 1; i < objects.size(); ++i) {
      const IqvRectangle above = objects[i - 1].Coordinates(), below = objects[i].Coordinates();
      EXPECT_TRUE(above.bottom <= below.top + 20 || above.right <= below.left ||
                  objects[i - 1].Type() != qvObjectTypeText);
    }
    // One undo takes back the words together with what moved for them.
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

TEST(Optimizer, ALineThatGetsTooLongForItsColumnOrThePaperGoesOnBelow) {
  const std::string prose =
      At(6, "aa bb cc dd ee", 77) + At(6, "fff g h i jjjj", 66) + At(6, "kk", 55);
  for (const bool is_joined : {true, false}) {
    IqvDocument document = SamplePage{At(6, "A title", 88) + prose}.Open();
    if (is_joined) {
      ASSERT_TRUE(document.OptimizeDocument(2));
    }
    const Picture before = PictureOf(document);
    const std::vector<IqvObject> texts = document.GetPage(1).Objects();
    const int top = texts.back().Coordinates().top;
    // The 37 glyphs would end at 228 points. Without the joining there is no column to keep to,
    // and the edge of the paper at 200 is the limit.
    ASSERT_TRUE(texts.front().Attribute("Text").SetValue("A title of a text that goes on and on"));
    const int edge = is_joined ? texts.back().Coordinates().right : 200 * 20;
    EXPECT_LE(texts.front().Coordinates().right, edge);
    EXPECT_GT(texts.back().Coordinates().top - top, 200);
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

TEST(Optimizer, HighlightsGoWithTheirWords) {
  IqvDocument document =
      SamplePage{
          .content = At(6, "aa bb cc dd ee", 88) + At(6, "fff g h i jjjj", 77) + At(6, "kk", 66),
          .page_keys = "/Annots[10 0 R]",
          .objects = {"<</Type/Annot/Subtype/Highlight/F 4/Rect[42 86 54 96]"
                      "/QuadPoints[42 96 54 96 42 86 54 86]>>"}}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  // Looks the object up anew and returns its handle by value, since the list lives no longer than
  // the call. There must be one of that type, as the result of the search is not checked.
  const auto place_of = [&](IqvObjectType type) {
    const std::vector<IqvObject> objects = document.GetPage(1).Objects();
    return *std::ranges::find(objects, type, &IqvObject::Type);
  };
  const int left = place_of(qvObjectTypeHighlight).Coordinates().left;
  // The mark lies on "cc". One letter less moves it 6 points, or 120 twips, to the left. The 6
  // points that the line now lacks go to its four blanks, 1.5 each, and two of these stand before
  // "cc": 60 twips back.
  ASSERT_TRUE(
      place_of(qvObjectTypeText).Attribute("Text").SetValue("a bb cc dd ee fff g h i jjjj kk"));
  // Its line is justified, so two of the blanks are wider now.
  EXPECT_NEAR(place_of(qvObjectTypeHighlight).Coordinates().left, left - 120 + 60, 3);
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(place_of(qvObjectTypeHighlight).Coordinates().left, left);
}

TEST(Optimizer, ParagraphsGoOnInAnotherFontOfTheirFaceButNotWithLettersSetApart) {
  // /G names Courier behind the six letters and plus sign of a subset, so it is the same face. The
  // lines of single letters stay apart although they are 11 points from each other, like lines of
  // prose.
  IqvDocument document =
      SamplePage{.content = At(6, "aa bb cc dd ee", 88) +
                            SampleText(6, 77, "/G 10 Tf (fff g h i jjjj) Tj") + At(6, "end", 66) +
                            At(6, "S h i p p i n g", 40) + At(6, "L i n e s", 29),
                 .objects = {"<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Courier>>"},
                 .fonts = "/G 10 0 R"}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document),
              ElementsAre("aa bb cc dd ee fff g h i jjjj end", "S h i p p i n g", "L i n e s"));
}

TEST(Conversion, TheSelectedTextsAndRulesBecomeATable) {
  IqvDocument document =
      SamplePage{At(10, "a heading over both") + At(10, "pens", 68) + At(70, "1,234.50", 68) +
                 At(10, "ink", 56) + At(100, "7.5", 56) + "1 0 0 RG 10 77 m 124 77 l S " +
                 "10 50 m 124 50 l 124 10 l 150 20 l S" + At(10, "not selected", 20)}
          .Open();
  const IqvPage page = document.GetPage(1);
  const std::vector<IqvObject> objects = page.Objects();
  EXPECT_FALSE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  document.SelectAllObjects(true);
  // The last text stays out, to show that the command takes the selection and not the whole page.
  objects.back().SetSelected(false);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  // The first figure is the bent line, which is no rule of the table; the last one is the table
  // itself.
  ASSERT_THAT(TextsOf(document), ElementsAre("(figure)", "not selected", "(figure)"));
  const std::string name = page.Objects().back().Name();
  const auto cell = [&](const char* place) {
    return document.ObjectByName(name + ".Cells" + place);
  };
  // The heading spans 10 to 124 and so covers both columns. The amounts begin at 70 and 100 but
  // both end at 118, which makes their column right-aligned.
  EXPECT_EQ(NumberOf(cell("[1,1]"), "xSpan"), 2);
  EXPECT_EQ(cell("[1,1]").Coordinates().bottom, (100 - 77) * 20);  // where the rule was
  EXPECT_THAT(cell("[3,2]").Attribute("Value").Value().ToString(), HasSubstr("7.5"));
  EXPECT_EQ(NumberOf(cell("[3,2]"), "HorzAlign"), 3);
  // The red rule under the heading has become a border of the row below it.
  EXPECT_EQ(NumberOf(cell("[2,2]"), "HorzBorders"), 1);
  EXPECT_EQ(NumberOf(cell("[2,2]"), "BorderColor"), IqvColor(255, 0, 0));
  const Picture picture = PictureOf(document);
  EXPECT_THAT(SavedFile(document).Texts().at(0),
              HasSubstr("a heading over both pens 1,234.50 ink 7.5"));

  IqvDocument again = ReopenWithDesign(document);
  // So it is drawn anew, with the font of the document.
  ASSERT_TRUE(again.ObjectByName(name + ".Cells[1,1]").Attribute("Locked").SetValue(true));
  EXPECT_EQ(PictureOf(again).Difference(picture), IqvRectangle());

  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(page.Objects(), objects);
}

TEST(Optimizer, LinesBesideAPictureAreAParagraphOfTheirOwn) {
  // This page holds no picture: the change of width from 66 to 156 points is what parts the
  // paragraphs.
  IqvDocument document =
      SamplePage{At(6, "aa bb cc dd", 88) + At(6, "ee ff gg hh", 77) + At(6, "ii jj kk ll", 66) +
                 At(6, "mm nn oo pp qq rr ss tt uu", 55) + At(6, "vv ww xx yy zz aa bb cc dd", 44)}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document),
              ElementsAre("aa bb cc dd ee ff gg hh ii jj kk ll",
                          "mm nn oo pp qq rr ss tt uu vv ww xx yy zz aa bb cc dd"));
}

// Also below a full line. The number of an equation stands beside them by chance.
TEST(Optimizer, ItemsOfListsAndFormsStayApart) {
  const std::string one = "aa bb cc dd ee ff", two = "gg hh ii jj kk ll", three = "mm nn oo pp qq";
  const auto lines = [&](int x, const std::string& a, const std::string& b, const std::string& c) {
    return At(x, a + one, 88) + At(x, b + two, 77) + At(x, c + three, 66);
  };
  // Numbers with a point begin items, even if the first line has none. 10 and 11 without one may
  // stand in a sentence by chance and don't part the lines. Signs at 16 beside each line make
  // items too, but a single "(2)" doesn't.
  const struct {
    std::string content;
    std::vector<std::string> texts;
  } cases[] = {
      {lines(6, "1. ", "2. ", "3. "), {"1. " + one, "2. " + two, "3. " + three}},
      {lines(6, "", "2. ", "3. "), {one, "2. " + two, "3. " + three}},
      {lines(6, "10 ", "11 ", ""), {"10 " + one + " 11 " + two + ' ' + three}},
      {lines(46, "Uu ", "Vv ", "Ww ") + At(16, "8", 88) + At(16, "9a", 77) + At(16, "b", 66),
       {"Uu " + one, "Vv " + two, "Ww " + three, "8", "9a", "b"}},
      {lines(46, "", "", "") + At(16, "\\(2\\)", 77), {one + ' ' + two + ' ' + three, "(2)"}},
  };
  for (const auto& [content, texts] : cases) {
    IqvDocument document = SamplePage{content}.Open();
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(TextsOf(document), texts) << content;
  }
}

// Its blank is what it had no room for.
TEST(Optimizer, ParagraphsGoOnWhereTheNextWordWouldJustTouchTheEdge) {
  // The full line is 84 points wide. "fff gg hh ii" takes 72 and "jj" 12, so the word without its
  // blank would reach just to the edge.
  IqvDocument document =
      SamplePage{At(6, "aa bb cc dd ee", 88) + At(6, "fff gg hh ii", 77) + At(6, "jj kk", 66)}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document), ElementsAre("aa bb cc dd ee fff gg hh ii jj kk"));
}

// However close these come to each other.
TEST(Optimizer, CellsOfATableStayApart) {
  // The gaps, from 22 to 26 and from 38 to 42, are 4 points wide and thus narrower than a blank.
  // Without a border these words make one line.
  const std::string row = At(10, "ab") + At(26, "cd") + At(42, "ef");
  // A line at 24 runs through a gap and one at 25 through the blank from 22 to 28, so they part
  // the words; one at 14 crosses a glyph and doesn't. Three fills that meet at 24 and 40 are
  // cells, while a single one is a mark. In the last case the words at the right begin at 40 in
  // each row, while those at the left end anywhere from 22 to 34.
  const struct {
    std::string content;
    std::vector<std::string> texts;
  } cases[] = {
      {"24 70 m 24 95 l S" + row, {"(figure)", "ab", "cd ef"}},
      {"14 70 m 14 95 l S" + At(10, "ab cd"), {"(figure)", "ab cd"}},
      {"25 70 m 25 95 l S" + At(10, "ab cd"), {"(figure)", "ab", "cd"}},
      // What was painted over is no border.
      {"24 70 m 24 95 l S 1 g 5 70 90 25 re f 0 g" + row, {"(figure)", "(figure)", "ab cd ef"}},
      {"1 .8 .8 rg 8 76 16 12 re f .8 1 .8 rg 24 76 16 12 re f "
       "1 1 .8 rg 40 76 16 12 re f 0 g" +
           row,
       {"(figure)", "(figure)", "(figure)", "ab", "cd", "ef"}},
      // Marked and framed words of a sentence.
      {"1 1 0 rg 25 76 14 12 re f 0 g" + row, {"(figure)", "ab cd ef"}},
      {"25 76 14 12 re S" + row, {"(figure)", "ab cd ef"}},
      {"25 72 14 17 re S" + row, {"(figure)", "ab cd ef"}},
      {"1 .8 .8 rg 10 76 12 12 re f .8 1 .8 rg 22 76 12 12 re f 0 g" + At(10, "ab") + At(22, "cd"),
       {"(figure)", "(figure)", "abcd"}},
      {At(10, "aaaa") + At(40, "bb") + At(10, "aaa", 69) + At(40, "cc", 69) + At(10, "aaaa", 58) +
           At(40, "dd", 58) + At(10, "aa", 47) + At(40, "ee", 47),
       {"aaaa", "bb", "aaa", "cc", "aaaa", "dd", "aa", "ee"}},
  };
  for (const auto& [content, texts] : cases) {
    IqvDocument document = SamplePage{content}.Open();
    ASSERT_TRUE(document.OptimizeDocument(1));
    EXPECT_EQ(TextsOf(document), texts) << content;
  }

  // The gaps are as narrow as above, but "ab" belongs to one cell of the structure, "cd" and "ef"
  // to another. The array in the parent tree leads from mark 0 to object 11 and from mark 1 to
  // object 12.
  IqvDocument tagged =
      SamplePage{.content = "/TD<</MCID 0>>BDC" + At(10, "ab") + "EMC/TD<</MCID 1>>BDC" +
                            At(26, "cd") + At(42, "ef") + "EMC",
                 .page_keys = "/StructParents 0",
                 .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
                 .objects = {"<</Type/StructTreeRoot/K[11 0 R 12 0 R]/ParentTree 13 0 R>>",
                             "<</S/TD/P 10 0 R/Pg 3 0 R/K 0>>", "<</S/TD/P 10 0 R/Pg 3 0 R/K 1>>",
                             "<</Nums[0[11 0 R 12 0 R]]>>"}}
          .Open();
  ASSERT_TRUE(tagged.OptimizeDocument(1));
  EXPECT_THAT(TextsOf(tagged), ElementsAre("ab", "cd ef"));
}

// As browsers and print drivers make them. The font of the form has the name of another one.
TEST(Optimizer, JoinsWhatAPageShowsThroughAForm) {
  // Within the form, /F is the Courier-Bold of its own resources and not the /F of the page. Words
  // taken out of the form have to keep that face, and the shift by 4 and 2 that the page sets
  // before it.
  const std::string words = "/P<</MCID 0>>BDC" + At(6, "aa bb cc") + At(60, "dd ee") +
                            At(6, "fff g h i jjjj", 69) + At(6, "end", 58) + "EMC";
  IqvDocument document =
      SamplePage{.content = "1 0 0 1 4 2 cm q /Fm Do Q BT /F 8 Tf 150 10 Td (1) Tj ET",
                 .resources = "/XObject<</Fm 10 0 R>>",
                 .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 12 0 R",
                 .objects = {SampleForm(words,
                                        "/StructParents 0/Group<</S/Transparency/I true>>"
                                        "/Resources<</Font<</F 11 0 R>>>>"),
                             "<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>",
                             "<</Type/StructTreeRoot/K 13 0 R/ParentTree 14 0 R>>",
                             "<</S/P/P 12 0 R/Pg 3 0 R/K<</Type/MCR/Pg 3 0 R/Stm 10 0 R/MCID 0>>>>",
                             "<</Nums[0[13 0 R]]>>"}}
          .Open();
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(TextsOf(document), ElementsAre("aa bb cc dd ee fff g h i jjjj end", "1"));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  // The structure refers to marks in the stream of the form. When the words leave it for the page,
  // the structure still has to lead to them.
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo -struct-text {}"),
              testing::ContainsRegex("aa bb cc dd ee(.|\n)*end"));

  // Opening the form and joining its words make one step together.
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(document.UndoLevels(), 0);
  EXPECT_EQ(document.GetPage(1).Objects(), objects);
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo -struct-text {}"), HasSubstr("aa bb cc"));
  ASSERT_TRUE(document.Redo());
  IqvDocument again = ReopenWithDesign(document);
  EXPECT_EQ(PictureOf(again).Difference(before), IqvRectangle());
  ASSERT_TRUE(document.GetPage(1).Objects()[0].Attribute("Text").SetValue("so and so"));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre(HasSubstr("so and so")));
}

TEST(Optimizer, CopiesOfAJoinedTextHaveTheLinksOfItsWords) {
  IqvDocument document =
      SamplePage{
          .content = At(6, "aa bb cc dd ee", 88) + At(6, "fff g h i jjjj", 77) + At(6, "end", 66),
          .page_keys =
              "/Annots[<</Subtype/Link/Rect[24 86 36 97]/A<</S/URI/URI(a:b)>>>>"
              "<</Subtype/Link/Rect[6 75 24 86]/Dest[7 0 R/Fit]>>]",
          .second_content = At(6, "there")}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2, 1));
  const IqvObject text = FindText(document.GetPage(1), "aa bb cc dd ee fff g h i jjjj end");
  IqvDocument other = SamplePage{.second_content = At(6, "elsewhere")}.Open();
  other.GetPage(1).CreateObjectCopy(text);
  // The link to an address goes with the copy, but the one to page 2 of the first document
  // doesn't, although this document has a second page too.
  EXPECT_THAT(LinksOf(SavedFile(other)), testing::MatchesRegex("1 24,[0-9]+,36,[0-9]+ a:b\n"));
  document.GetPage(2).CreateObjectCopy(text);
  EXPECT_THAT(LinksOf(SavedFile(document)),
              testing::ContainsRegex("\n2 24,[0-9]+,36,[0-9]+ a:b\n2 6,[0-9]+,24,[0-9]+ #page=2"));
}

// Screen readers go through the structure, which knows words by the marks around them.
TEST(Optimizer, KeepsJoinedWordsInTheStructure) {
  // Mark 0 is used by two blocks, which both belong to object 12. The parent tree leads from mark
  // 0 to object 12 and from mark 1 to 11, but the root lists 11 first. So the structure has "first
  // words" before "second line", although the page paints them the other way round.
  const auto line = [](int mark, const std::string& words) {
    return "/P <</MCID " + std::to_string(mark) + ">> BDC " + words + " EMC ";
  };
  // The two columns are read across.
  IqvDocument document =
      SamplePage{
          .content = line(0, At(10, "second", 50) + At(50, " ", 50) + At(10, "line", 39)) +
                     line(1, At(10, "first", 80) + At(46, "words", 80)) +
                     line(2, At(10, "left", 25) + At(10, "below", 10)) +
                     line(3, At(120, "right", 25) + At(120, "too", 10)) +
                     line(0, At(120, "i", 80) + At(126, "n ", 80) + At(120, "re", 69) +
                                 SampleText(132, 69, "/F 9 Tf (d ) Tj") + At(120, "ink", 58)),
          .page_keys = "/StructParents 0",
          .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
          .objects = {"<</Type/StructTreeRoot/K[11 0 R 12 0 R 13 0 R 14 0 R]/ParentTree 15 0 R>>",
                      "<</S/P/P 10 0 R/Pg 3 0 R/K 1>>", "<</S/P/P 10 0 R/Pg 3 0 R/K 0>>",
                      "<</S/P/P 10 0 R/Pg 3 0 R/K 2>>", "<</S/P/P 10 0 R/Pg 3 0 R/K 3>>",
                      "<</Nums[0[12 0 R 11 0 R 13 0 R 14 0 R]]>>"}}
          .Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  const std::string structure = SavedFile(document).Ask("pdfinfo -struct-text {}");
  // The blocks at the left and right share their heights, 25 and 10, but belong to two paragraphs
  // of the structure and may not mix.
  EXPECT_THAT(structure, testing::ContainsRegex("first ?words(.|\n)*second line(.|\n)*"
                                                "left ?below(.|\n)*right ?too"));
  // "i" and "n ", "re" and "d " are pieces of words, the last in another size. They have to come
  // out whole, with one blank between the words.
  EXPECT_THAT(structure, HasSubstr("in red ink"));
}

}  // namespace

// Finding text.
#include <set>
#include <thread>

#include "tests/managed/sample_page.h"

namespace {

using enum IqvReachTextOption;

// "page: left-right" for each line of each match, in glyphs of 120 twips.
std::string ListMatches(IqvDocument& document, const std::string& text,
                        IqvReachTextOption first = qvReachTextOptionStart) {
  // The first call starts at the beginning and the later ones go on from the last match, with the
  // same regard for case.
  const auto next =
      first == qvReachTextOptionStart ? qvReachTextOptionCurrent : qvReachTextOptionCurrentNoCase;
  std::string list;
  // The limit on the length ends the loop if a search should keep finding the same place.
  for (auto option = first; list.size() < 999 && document.ReachText(option, text) != "";
       option = next) {
    const IqvDocument::TextMatch match = document.LastMatch();
    list += (list.empty() ? "" : "; ") + std::to_string(match.page_number) + ":";
    for (const IqvRectangle& rect : match.rectangles)
      list += ' ' + std::to_string((rect.left + 60) / 120) + '-' +
              std::to_string((rect.right + 60) / 120);
  }
  return list;
}

// Each case draws its operators on a page of their own and lists where the wanted text is found.
// An empty list means that the text must not be found, which matters as much: words must not be
// pieced together across columns or out of separate numbers.
TEST(ReachText, FindsWhatAPageSays) {
  struct Case {
    const char* shown;
    const char* wanted;
    const char* matches;
  };
  // A glyph is 6 points wide at size 10, so -1200 in a TJ array leaves a gap of 12 points, or two
  // glyphs: "two" takes 0-3 and "words" 5-10, together 0-10. A gap of -120 is only a fifth of a
  // glyph, yet it parts "Ada" from "Lane". Matches don't overlap, so "aa" is found twice in
  // "aaaaa". Where replacement text has as many characters as there are glyphs, a match covers
  // just its own; where three glyphs stand for "one secret", a match for "secret" covers all
  // three.
  for (const Case& c : std::initializer_list<Case>{
           {"(one two one) Tj", "one", "1: 0-3; 1: 8-11"},
           {"(aaaaa) Tj", "aa", "1: 0-2; 1: 2-4"},
           {"(One) Tj", "one", ""},
           {"(one) Tj", "", ""},
           {"(a b) Tj", " ", ""},
           {"(sec) Tj (ret) Tj", "secret", "1: 0-6"},
           {"(sec) Tj 24 0 Td (ret) Tj", "secret", ""},
           {"[(two) -1200 (words)] TJ", "two  words", "1: 0-10"},
           {"[(Ada) -120 (Lane)] TJ", "Ada Lane", "1: 0-7"},
           {"(AdaLane) Tj", "Ada Lane", ""},
           {"(in two) Tj 0 -12 Td (lines) Tj", "two lines", "1: 3-6 0-5"},
           {"3 Tc (SET WIDE) Tj", "SET WIDE", "1: 0-12"},
           // What only parts the letters of a word.
           {"(a sec-) Tj 0 -12 Td (ret) Tj", "secret", "1: 2-6 0-3"},
           {"(a sec\\255) Tj 0 -12 Td (ret) Tj", "secret", "1: 2-6 0-3"},
           {"(well-) Tj 0 -12 Td (known) Tj", "well-known", "1: 0-5 0-5"},
           {"(a - b) Tj", "a b", ""},
           {"(to ann@exam) Tj 0 -12 Td (ple.com now) Tj", "ann@example.com", "1: 3-11 0-7"},
           {"(the cat) Tj 0 -12 Td (alone) Tj", "catalo", ""},
           {"/Span<</ActualText<FEFF738B5C0F>>>BDC (xx) Tj EMC 0 -12 Td "
            "/Span<</ActualText<FEFF660E4E5F>>>BDC (xx) Tj EMC",
            "\u5C0F\u660E", "1: 0-2 0-2"},
           // Columns that are drawn across.
           {"(is confi-) Tj 60 0 Td (and) Tj -60 -12 Td (dential) Tj", "confidential",
            "1: 3-9 0-7"},
           {"(said by Ada) Tj 90 0 Td (x) Tj -90 -12 Td (Lane) Tj 90 0 Td (y) Tj", "Ada Lane",
            "1: 8-11 0-4"},
           {"(Ada) Tj 60 0 Td (x) Tj -60 -12 Td (Lane) Tj", "Ada Lane", ""},
           // Lines that begin at the right.
           {"/Span<</ActualText<FEFF05D3002005D2002005D1>>>BDC (xxxxx) Tj EMC 0 -12 Td "
            "/Span<</ActualText<FEFF05D5002005D4>>>BDC (xxx) Tj EMC",
            "\u05D1 \u05D5", "1: 0-3 0-5"},
           {"(S) Tj 40 0 Td (E) Tj 40 0 Td (C) Tj", "SEC", "1: 0-1 7-8 13-14"},
           {"(A) Tj 40 0 Td (B) Tj 40 0 Td (C) Tj -80 -12 Td (1) Tj 40 0 Td (2) Tj 40 0 Td (3) Tj",
            "ABC", ""},
           // Columns, and numbers of lines.
           {"(1) Tj 60 0 Td (2) Tj 60 0 Td (3) Tj", "123", ""},
           {"(1 2) Tj 0 -12 Td (3 4) Tj 0 -12 Td (5) Tj", "345", ""},
           {"(10-) Tj 60 0 Td (20) Tj", "1020", ""},
           {"(of) Tj 60 0 Td (whom) Tj", "of whom", "1: 0-2 10-14"},
           {"4 Tc (TOP) Tj 0 Tc 45 0 Td 4 Tc (SECRET) Tj", "TOP SECRET", "1: 0-17"},
           {"(s e c r e t) Tj", "secret", "1: 0-11"},
           {"(s e c -) Tj 0 -12 Td (r e t) Tj", "secret", "1: 0-7 0-5"},
           {"(1 2 -) Tj 0 -12 Td (3 4) Tj", "1234", ""},
           {"(so a b it) Tj", "ab", ""},
           {"3 Tr (unseen) Tj", "seen", "1: 2-6"},
           {"(of\\001ce) Tj", "office", "1: 0-5"},
           {"[(f\\250) 600 (ur)] TJ", "für", "1: 0-3"},
           {"[(fu) 600 (\\250r)] TJ", "für", "1: 0-3"},
           {"(bold) Tj 0.3 0 Td (bold) Tj", "bold", "1: 0-4"},
           {"(a ) Tj /Span<</ActualText(one secret)>>BDC (xx) Tj (x) Tj EMC", "secret", "1: 2-5"},
           {"/Span<</ActualText(one secret)>>BDC (one secret) Tj EMC", "secret", "1: 4-10"},
           {"/Span<</ActualText<FEFFFEB3FEFC>>>BDC (xxx) Tj EMC", "\u0633\u0644\u0627", "1: 0-3"},
           {"/Span<</ActualText(whole)>>BDC (wh-) Tj 0 -12 Td (ol) Tj EMC", "whole",
            "1: 0-3 0-2"}}) {
    IqvDocument document = SamplePage{SampleText(0, 50, c.shown)}.Open();
    EXPECT_EQ(ListMatches(document, c.wanted), c.matches) << c.shown;
  }
}

// Whoever finds, reads or removes a word means the same one.
TEST(ReachText, LettersThatAreSetApartAreOneWord) {
  // The same text has to come out of reading, searching and redacting. A disagreement could leave
  // letters on the page that the search had reported as part of the word.
  struct Case {
    const char* shown;
    const char* text;
  };
  // The width of a gap doesn't decide alone. Steps of 8 points with glyphs of 6 leave 2 points,
  // and "word" stays whole, while in "word 123" the gap of 6 points stands out from those of about
  // 2. Yet 3 points keep "IN" together when all its letters are spaced so, and part "a b c". With
  // 80 Tz a glyph is 4.8 points wide, so the step of 9 leaves 4.2 after "S", which then stands
  // alone.
  for (const Case& c : std::initializer_list<Case>{
           {"2 Tc (Singapor) Tj 0 Tc (e) Tj", "Singapore"},
           {"80 Tz (S) Tj 9 0 Td (ing) Tj 30 0 Td (and) Tj", "S ing and"},
           {"[(w) -200 (o) -190 (r) -210 (d) -600 (1) -200 (2) -200 (3)] TJ", "word 123"},
           {"(w) Tj 8 0 Td (o) Tj 8 0 Td (r) Tj 8 0 Td (d) Tj", "word"},
           {"(a plain ) Tj 1.8 Tc (word ) Tj 0 Tc (again) Tj", "a plain word again"},
           {"3 Tc (IN) Tj 0 Tc ( ) Tj 3 Tc (CAPITALS) Tj", "IN CAPITALS"},
           {"0 1 -1 0 90 2 Tm 2 Tc (turned) Tj", "turned"},
           // Drawn in another order than they are read.
           {"18 0 Td (d) Tj -6 0 Td (r) Tj -6 0 Td (o) Tj -6 0 Td (w) Tj", "word"},
           {"18 0 Td [(d) 1200 (r) 1200 (o) 1200 (w)] TJ", "word"},
           {"12 0 Td (rd, too) Tj -12 0 Td (wo) Tj", "word, too"},
           // Words of one letter, and signs with room around them.
           {"[(let) -330 (a) -330 (b) -330 (be)] TJ", "let a b be"},
           {"[(so) -330 (x) -220 (=) -220 (y) -330 (then)] TJ", "so x = y then"},
           {"[(a) -300 (b) -300 (c)] TJ", "a b c"}}) {
    SCOPED_TRACE(c.shown);
    IqvDocument document = SamplePage{SampleText(0, 50, c.shown)}.Open();
    EXPECT_EQ(document.GetPageText(1), std::string(c.text) + "\n");
    EXPECT_NE(document.ReachText(qvReachTextOptionStart, c.text), "");
    // The rectangles of the match are all that the redaction is given, so one that missed a glyph
    // would leave it to be read below.
    EXPECT_TRUE(document.Redact(document.LastMatch().rectangles));
    EXPECT_EQ(document.GetPageText(1), "");
  }
}

TEST(ReachText, FindsAWordWhoseFirstGlyphAlsoStandsForArabic) {
  // The code 68 is the "h" of the string, and here it stands for two Arabic letters, a blank and
  // then "h". The word thus begins inside the text of a single glyph, after letters that are read
  // from the right. The match still has to cover all three glyphs.
  const SamplePage sample{
      .content = "/Fm Do",
      .resources = "/XObject<</Fm 10 0 R>>",
      .objects = {SampleForm(SampleText(0, 50, "(hab) Tj"),
                             "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier"
                             "/ToUnicode 11 0 R>>>>>>"),
                  MakeStream("1 beginbfchar <68> <062d062800200068> endbfchar")}};
  IqvDocument document = sample.Open();
  EXPECT_EQ(ListMatches(document, "hab"), "1: 0-3");
}

// The search lets go of the objects of a page that it leaves.
TEST(ReachText, KeepsWhatAHostKnowsOfThePagesBefore) {
  constexpr int pages = 5;
  // Every page draws three lines, and only the middle one matches, so the search stops once on
  // each page.
  IqvDocument document = OpenBytes(
      MakeEqualPages("BT /F 10 Tf 12 TL 20 50 Td (first) ' (word) ' (last) ' ET",
                     "/MediaBox[0 0 200 "
                     "100]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>",
                     pages));
  std::vector<std::string> names;
  IqvObject held;
  for (std::string name = document.ReachText(qvReachTextOptionStart, "word"); !name.empty();
       name = document.ReachText(qvReachTextOptionCurrent, "word")) {
    names.push_back(name);
    // Each match replaces the selection of the one before.
    EXPECT_EQ(document.GetSelectedObjectCount(), 1);
    EXPECT_EQ(document.GetLastSelectedObject().Name(), name);
    // This object of page 2 is held while the search moves on, and must still answer to its name
    // at the end.
    if (names.size() == 2) held = document.ObjectByName(name);
    if (names.size() == 3) {
      // A change on page 3 must survive when the search leaves that page. It also takes away the
      // word just found, and the search still has to go on to page 4.
      ASSERT_TRUE(document.ObjectByName(name).Attribute("Text").SetValue("changed"));
    }
  }
  ASSERT_EQ(names.size(), static_cast<std::size_t>(pages));
  EXPECT_EQ(std::set(names.begin(), names.end()).size(), names.size());
  EXPECT_EQ(held.Name(), names[1]);
  // The next free name is qvText6: the five matches took five names, although fifteen lines were
  // drawn.
  EXPECT_EQ(document.GetPage(1).CreateObject(IqvObjectType::qvObjectTypeText).Name(),
            "qvText" + std::to_string(pages + 1));
  for (int page = 1; page <= pages; ++page) {
    const IqvObject object = document.ObjectByName(names[static_cast<std::size_t>(page - 1)]);
    ASSERT_TRUE(object) << page;
    EXPECT_EQ(object.Attribute("Text").Value().ToString(), page == 3 ? "changed" : "word") << page;
    // The name must lead to the object from its own page too, not just from the document.
    EXPECT_EQ(document.GetPage(page).ObjectByName(object.Name()).Name(), object.Name());
  }
}

TEST(ReachText, LooksIntoFormsFieldsAndAnnotationsOfAllPages) {
  // The dictionary is left open after /N, so that each user adds the number of its appearance and
  // the closing brackets.
  const std::string look = "/F 4/Rect[0 0 200 100]/DA(/F 10 Tf)/AP<</N ";
  // Each place is shifted by one more glyph, so that the positions tell them apart: 6 points for
  // the nested form, 12 for the field, 18 for the annotation and 24 for the second page. There
  // "WORD " takes five glyphs, which puts "word" at 9-13.
  const SamplePage sample{
      .content = "/Outer Do",
      .resources = "/XObject<</Outer 10 0 R/Inner 11 0 R>>",
      .page_keys = "/Annots[12 0 R<</Subtype/FreeText" + look + "14 0 R>>>>]",
      .catalog_keys = "/AcroForm<</Fields[12 0 R]>>",
      .objects = {SampleForm("1 0 0 1 6 0 cm /Inner Do", "/Group<</S/Transparency/I true>>"),
                  SampleForm(SampleText(0, 80, "(word) Tj")),
                  "<</Subtype/Widget/FT/Tx/T(name)/V(word)" + look + "13 0 R>>>>",
                  SampleForm(SampleText(12, 60, "(word) Tj")),
                  SampleForm(SampleText(18, 40, "(word) Tj"))},
      .second_content = SampleText(24, 20, "(WORD word) Tj")};
  IqvDocument document = sample.Open();
  // The content of a page comes before its annotations. The field counts once, by its appearance,
  // although its value says "word" too.
  EXPECT_EQ(ListMatches(document, "word"), "1: 1-5; 1: 2-6; 1: 3-7; 2: 9-13");
  EXPECT_EQ(ListMatches(document, "Word", qvReachTextOptionStartNoCase),
            "1: 1-5; 1: 2-6; 1: 3-7; 2: 4-8; 2: 9-13");
  // The list ended with a search that found nothing, and that clears the last match.
  EXPECT_EQ(document.LastMatch().page_number, 0);

  const std::string form = document.ReachText(qvReachTextOptionStart, "word");
  // For text in nested forms the answer is the name of the outer object, the one that the page
  // itself lists; for a field, below, it is the name of the field.
  EXPECT_EQ(form, document.GetPage(1).Objects().at(0).Name());
  EXPECT_EQ(document.ReachText(qvReachTextOptionCurrent, "word"), "name");
}

TEST(ReachText, TurnsToItsMatchSelectsItAndMindsTheFont) {
  IqvDocument document = MakePages(2);
  const IqvObject bold = AddText(document.GetPage(2), "Page", {0, 0, 2000, 900}, "Arial,14,700");
  // The name of the font is compared without regard to case. The calls further down each change
  // one condition and must then find nothing: bold not asked for, another size, or italic as well.
  EXPECT_EQ(document.ReachText(qvReachTextOptionStart, "Page", "arial", 14, true), bold.Name());
  EXPECT_EQ(document.CurrentPageNumber(), 2);
  EXPECT_EQ(document.GetLastSelectedObject().Name(), bold.Name());
  EXPECT_EQ(document.ReachText(qvReachTextOptionStart, "Page", "Arial", 14), "");
  EXPECT_EQ(document.ReachText(qvReachTextOptionStart, "Page", "Arial", 12, true), "");
  EXPECT_EQ(document.ReachText(qvReachTextOptionStart, "Page", "Arial", 14, true, true), "");

  IqvDocument parted = SamplePage{SampleText(0, 50, "(sec) Tj (ret) Tj ( more) Tj")}.Open();
  parted.ReachText(qvReachTextOptionStart, "secret");
  // The word is spread over two strings, and both are selected; the third, " more", is not.
  EXPECT_EQ(parted.GetSelectedObjectCount(), 2);
}

TEST(ReachText, MissesNoMatchWhileEachIsRedacted) {
  const auto work = [] {
    // The line reads "x xxx y x", with five matches, so the nine rounds are enough and only guard
    // against a search without end. Each redaction changes the text under the search, which must
    // neither skip the neighbour of a removed letter nor lose its place.
    IqvDocument document = SamplePage{SampleText(0, 50, "(x) Tj ( xx) Tj (x y x) Tj")}.Open();
    for (int i = 0; i < 9 && document.ReachText(qvReachTextOptionCurrent, "x") != ""; ++i)
      EXPECT_TRUE(document.Redact(document.LastMatch().rectangles));
    EXPECT_EQ(document.GetPageText(1), "y\n");
  };
  // The same work runs on two threads at once, each with a document of its own. The jthread joins
  // when it goes out of scope, so both have finished before the test ends.
  const std::jthread beside(work);
  work();
}

}  // namespace

// What Replace and Copy make of lines whose letters are in another order, in texts of their own, or
// have codes that only the file explains.
#include "tests/managed/reopen.h"
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

using enum IqvFindRequest::Kind;

// A shown document in design mode that keeps what is copied. CopyAll reads the page the way a user
// would, in the order that Copy finds, which need not be the order in the file.
struct LineEditor : ShownDocument {
  explicit LineEditor(IqvDocument opened) : ShownDocument(std::move(opened)) { Design(); }
  void WriteClipboard(const IqvClipboardData& data) override { clipboard = data; }
  std::string CopyAll() {
    document.SelectAllObjects(true);
    // A copy that fails gives words of its own, so that an older clipboard can't pass for a new
    // result.
    return Do(qvCommandToolCopy) ? clipboard[IqvClipboardText] : "nothing copied";
  }
  IqvClipboardData clipboard;
};

// The font /H looks as Courier, and says of its codes what the mapping tells.
IqvDocument OpenMapped(const std::string& content, const std::string& mapping) {
  const std::string unicode =
      "/CIDInit/ProcSet findresource begin begincmap 1 begincodespacerange <00><FF> "
      "endcodespacerange " +
      mapping + " endcmap end";
  // The added objects are numbered from 10: the font is 10 and its mapping 11.
  return SamplePage{.content = content,
                    .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
                                MakeStream(unicode)},
                    .fonts = "/H 10 0 R"}
      .Open();
}

// Takes the document by value, so a caller that moves it in must be done with it.
Picture Show(IqvDocument document) {
  return SavedFile(document).Show(Reader::Poppler);
}

std::string Text(int x, int y, const std::string& text) {
  return SampleText(x, y, "(" + text + ") Tj");
}

}  // namespace

// The new text contains the search text. A search that went on inside it would find "Ann" for
// ever, and the limit of nine presses ends the loop in that case.
TEST(Replacing, GoesOnBehindTheNewTextAndSaysWhenNothingIsLeft) {
  ShownDocument shown(SamplePage{.content = Text(10, 80, "Ann and Ann") + Text(10, 60, "Ann"),
                                 .second_content = Text(10, 80, "Ann")}
                          .Open());
  // The second search passes over the first "Ann", so the presses begin with the second one. They
  // change that, the one in the next line, the one on page 2 and then the first: four in all.
  shown.SendFind({FindNext, "Ann"});
  shown.SendFind({FindNext, "Ann"});
  int presses = 0;
  for (; presses < 9 && shown.message != "The search item was not found."; ++presses)
    shown.SendFind({Replace, "Ann", "Joann, Ann"});
  // The first one was left out, and is offered from the top.
  EXPECT_EQ(presses, 4);
  EXPECT_THAT(SavedFile(shown.document).Texts(),
              testing::ElementsAre("Joann, Ann and Joann, Ann Joann, Ann", "Joann, Ann"));
  // Once the round is over, another Replace must not touch the "Ann" inside the new texts, but a
  // plain search may find it again.
  shown.message.clear();
  shown.SendFind({Replace, "Ann", "Joann, Ann"});
  EXPECT_EQ(shown.message, "The search item was not found.");
  shown.SendFind({FindNext, "Ann"});
  EXPECT_FALSE(shown.document.LastMatch().rectangles.empty());
}

// Two reasons for a refusal: a field that takes three letters can't hold "Thomas", and a read-only
// document takes nothing. Either way nothing is changed, so there is nothing to undo.
TEST(Replacing, SaysWhatMayNotBeChanged) {
  const std::string refusal = "The text that was found can't be changed.";
  for (const IqvFindRequest::Kind kind : {Replace, ReplaceAll}) {
    ShownDocument shown(SamplePage{.content = Text(10, 80, "Ann and Ann"),
                                   .page_keys = "/Annots[10 0 R]",
                                   .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
                                   .objects = {"<</Subtype/Widget/FT/Tx/T(name)/MaxLen 3/V(Tom)/F 4"
                                               "/DA(/Helv 10 Tf)/Rect[10 20 90 40]>>"}}
                            .Open());
    shown.SendFind({FindNext, "Tom"});
    shown.SendFind({kind, "Tom", "Thomas"});
    EXPECT_EQ(shown.message, refusal);
    EXPECT_EQ(shown.document.UndoLevels(), 0);

    shown.document.Attribute("ReadOnly").SetValue(true);
    shown.SendFind({FindNext, "Ann"});
    shown.SendFind({kind, "Ann", "Joan"});
    EXPECT_EQ(shown.message, refusal);
    // Text that isn't there is reported as not found, even where it could not have been changed.
    shown.SendFind({kind, "Zoe", "Joan"});
    EXPECT_EQ(shown.message, "The search item was not found.");
  }
}

TEST(Replacing, TakesHebrewAsItIsRead) {
  // Blanks and digits stand for themselves, and the small letters from "a" on for the Hebrew ones
  // from alef on. The glyphs drawn stay Latin, only the text that is read from them is Hebrew.
  const std::string letters = "2 beginbfrange <20><40><0020> <61><7A><05D0> endbfrange";
  // One text, and one for each word, as browsers write them.
  for (const char* const content :
       {"/H 10 Tf (12 bb aa) Tj", "/H 10 Tf (aa) Tj -15 0 Td (bb) Tj -15 0 Td (12) Tj"}) {
    SCOPED_TRACE(content);
    // A letter is 6 points wide here. In the single text "aa" follows six other signs, so starting
    // at 120 puts it at 156, where the separate texts begin.
    const bool is_one = std::string_view(content).ends_with("aa) Tj");
    LineEditor editor(OpenMapped(SampleText(is_one ? 120 : 156, 80, content), letters));
    EXPECT_EQ(editor.CopyAll(), "אא בב 12");
    editor.SendFind({ReplaceAll, "בב", "גדה"});
    EXPECT_EQ(editor.CopyAll(), "אא גדה 12");
    // The whole line has to be found in reading order, also where it is three texts.
    editor.SendFind({FindNext, "אא גדה 12"});
    EXPECT_FALSE(editor.document.LastMatch().rectangles.empty());
    // The line has grown to the left.
    const auto lefts = [&] {
      std::vector<int> all;
      for (const IqvObject& object : editor.document.GetPage(1).Objects())
        all.push_back(object.Coordinates().left);
      return all;
    };
    const std::vector<int> now = lefts();
    ASSERT_TRUE(editor.document.Undo());
    const std::vector<int> before = lefts();
    // The new word has one letter more, which is 120 twips. The end of a line that is read from
    // the right is its left edge, so that is what moves.
    EXPECT_NEAR(now.back(), before.back() - 120, 5);
    // With one text the first object is also the last and moves too. With three, the first word
    // stays where it is.
    EXPECT_EQ(now.front() == before.front(), !is_one);
  }
}

// What stands behind a Latin name there goes on at its left.
TEST(Replacing, ALineFromTheRightGrowsToTheLeftWhicheverWordChanges) {
  LineEditor editor(
      OpenMapped(SampleText(150, 80, "/H 10 Tf (aaaa) Tj -21 0 Td (ANN) Tj -27 0 Td (bbbb) Tj"),
                 "3 beginbfrange <20><40><0020> <41><5A><0041> <61><7A><05D0> endbfrange"));
  // The objects are kept and the rectangles are read before the change, so the same objects can be
  // asked for their new places afterwards.
  const std::vector<IqvObject> texts = editor.document.GetPage(1).Objects();
  const IqvRectangle name = texts[1].Coordinates(), last = texts[2].Coordinates();
  editor.SendFind({ReplaceAll, "ANN", "JOANNA"});
  EXPECT_EQ(editor.CopyAll(), "אאאא JOANNA בבבב");
  EXPECT_NEAR(texts[1].Coordinates().right, name.right, 2);
  // "JOANNA" has three letters more than "ANN". The name keeps its right edge, and the word behind
  // it makes room by moving 3 * 120 twips to the left.
  EXPECT_NEAR(texts[2].Coordinates().right, last.right - 3 * 120, 2);
}

// Both amounts end at 150 points: 108 plus seven signs of 6, and 126 plus four. They must still
// end there when they get longer.
TEST(Replacing, AnAmountStaysInItsColumnWithItsCurrency) {
  LineEditor editor(OpenMapped(SampleText(108, 60, "/H 10 Tf ($ 20.00) Tj") +
                                   SampleText(117, 48, "/H 10 Tf ($) Tj 9 0 Td (5.00) Tj"),
                               "1 beginbfrange <20><7A><0020> endbfrange"));
  const std::vector<IqvObject> texts = editor.document.GetPage(1).Objects();
  const int right = texts[2].Coordinates().right, left = texts[1].Coordinates().left;
  editor.SendFind({ReplaceAll, "20.00", "1,020.00"});
  editor.SendFind({ReplaceAll, "5.00", "1,005.00"});
  EXPECT_NEAR(texts[0].Coordinates().right, right, 3);
  EXPECT_NEAR(texts[2].Coordinates().right, right, 3);
  // "1,005.00" is four signs longer than "5.00" and grows to the left, so the separate currency
  // sign has to give way by 4 * 120 twips.
  EXPECT_NEAR(texts[1].Coordinates().left, left - 4 * 120, 3);
}

// The words are drawn twice, 0.3 points apart, to look bold. If just one copy changed, the old
// name would show through the new one, which the comparison of the pictures would reveal.
TEST(Replacing, ChangesAllCopiesThatMakeAWordBold) {
  const auto open = [](const std::string& words) {
    return SamplePage{SampleText(10, 50, "(" + words + ") Tj 0.3 0 Td (" + words + ") Tj")}.Open();
  };
  LineEditor editor(open("Ann Lee"));
  editor.SendFind({ReplaceAll, "Ann", "Joan"});
  EXPECT_EQ(Show(std::move(editor.document)).Difference(Show(open("Joan Lee"))), IqvRectangle());
}

TEST(Replacing, LeavesNoHoleWhereEachLetterIsAText) {
  std::string content;
  // Each letter gets a text of its own, so the word that is sought exists only across five
  // objects.
  for (const char letter : std::string("Sammy Jones"))
    content += std::string("(") + letter + ") Tj ";
  LineEditor editor(SamplePage{Text(10, 20, "below") + SampleText(10, 50, content)}.Open());
  EXPECT_EQ(editor.CopyAll(), "Sammy Jones\nbelow");
  // "Tom" needs two letters less than "Sammy". The rest of the line has to close up until it looks
  // like a single text.
  editor.SendFind({ReplaceAll, "Sammy", "Tom"});
  EXPECT_EQ(editor.CopyAll(), "Tom Jones\nbelow");
  EXPECT_EQ(
      Show(std::move(editor.document))
          .Difference(Show(SamplePage{Text(10, 20, "below") + Text(10, 50, "Tom Jones")}.Open())),
      IqvRectangle());
}

// The longer name no longer fits in the line. The result must look the same whether the line was
// one text or two, and whichever command replaced it.
TEST(Replacing, AFullLineWrapsAlsoWhereItIsSeveralTexts) {
  const auto replace = [](const std::string& line, IqvFindRequest::Kind kind) {
    LineEditor editor(SamplePage{SampleText(10, 70, line) + Text(10, 20, "below")}.Open());
    // Replace works on the current match, so there has to be one first.
    editor.SendFind({FindNext, "Smith"});
    editor.SendFind({kind, "Smith", "Smith and Christopher-Jones"});
    // However many texts the wrapping changes, it is one step for the user.
    EXPECT_EQ(editor.document.UndoLevels(), 1);
    return Show(std::move(editor.document));
  };
  const Picture one_text = replace("(Mr Smith saw Ann at home) Tj", ReplaceAll);
  for (const IqvFindRequest::Kind kind : {Replace, ReplaceAll}) {
    EXPECT_EQ(replace("(Mr Smith) Tj ( saw Ann at home) Tj", kind).Difference(one_text),
              IqvRectangle());
  }
}

// Capitals stand for small ones: an "a" has two codes, "FI" is one sign that is called "i", and
// nobody knows what "X" is.
TEST(Replacing, LeavesTheGlyphsOfOtherLetters) {
  const std::string letters =
      "1 beginbfrange <20><20><0020> endbfrange 8 beginbfchar <61><0061> <41><0061> <66><0069> "
      "<46><0069> <62><0062> <63><0063> <47><00660069> <2E><002E> endbfchar";
  const auto open = [&](const std::string& text) {
    return OpenMapped(SampleText(10, 50, "/H 10 Tf (" + text + ") Tj"), letters);
  };
  // By the mapping "aA" reads as "aa", "fF" as "ii" and "G" as the two letters "fi", so the line
  // reads "aaiibfi cab". Writing it anew from that text could pick other codes and so change the
  // picture.
  LineEditor editor(open("aAfFbG cAb"));
  const Picture before = Show(open("aAfFbG cAb")), wanted = Show(open("aAfFbG cAbb."));
  const IqvObject line = editor.document.GetPage(1).Objects().front();
  ASSERT_EQ(line.Attribute("Text").Value().ToString(), "aaiibfi cab");
  const IqvRectangle place = line.Coordinates();
  editor.DoubleClick({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
  // The new letters go to the end, and Escape closes the entry but keeps it. All the codes before
  // them must stay as they were.
  editor.Press(IqvKey::End);
  editor.SendText("b.");
  editor.Press(IqvKey::Escape);
  EXPECT_EQ(line.Attribute("Text").Value().ToString(), "aaiibfi cabb.");
  EXPECT_EQ(SavedFile(editor.document).Show(Reader::Poppler).Difference(wanted), IqvRectangle());

  // The same must hold after saving and opening again, when the text is set as a whole and not
  // typed.
  IqvDocument again = ReopenWithDesign(editor.document);
  const IqvAttribute text = again.GetPage(1).Objects().front().Attribute("Text");
  ASSERT_TRUE(text.SetValue("aaiibfi cab"));
  EXPECT_EQ(Show(std::move(again)).Difference(before), IqvRectangle());
  ASSERT_TRUE(editor.document.Undo());
  EXPECT_EQ(Show(std::move(editor.document)).Difference(before), IqvRectangle());
}

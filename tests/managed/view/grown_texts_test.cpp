// What a text that has got longer may not lose, and what it may not show: the edge of the form that
// it lies in, the tint of the next cell, and a bar over it.
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

using enum IqvFindRequest::Kind;

std::string WordsAt(int x, int y, const std::string& text) {
  return SampleText(x, y, "(" + text + ") Tj");
}

// The box is x, y, width and height in points: "8 60 30 12" covers x 8 to 38 and y 60 to 72. Black
// is put back at the end, as words drawn next would otherwise take the gray of the tint.
std::string Tint(const std::string& gray, const std::string& box) {
  return gray + " g " + box + " re f 0 g ";
}

Picture LookOf(IqvDocument& document) {
  return SavedFile(document).Show(Reader::Poppler);
}

Picture LookOf(const SamplePage& page) {
  IqvDocument document = page.Open();
  return LookOf(document);
}

// As flattened fields are: as large as their words, which have a clip of that size, too.
SamplePage WithForms(const std::string& content) {
  return {.content = content,
          .resources = "/XObject<</Fm 10 0 R/Outer 11 0 R>>",
          .objects = {MakeStream("q 0 0 32 12 re W n " + WordsAt(1, 3, "abcde") + "Q",
                                 "/Type/XObject/Subtype/Form/BBox[0 0 32 12]"),
                      MakeStream("/Fm Do",
                                 "/Type/XObject/Subtype/Form/BBox[0 0 32 12]"
                                 "/Resources<</XObject<</Fm 10 0 R>>/Font<</F 6 0 R>>>>")}};
}

}  // namespace

// Fm stands on the page twice, and only one of the two is edited. The other must go on showing
// "abcde", which fails if the stream that they share is itself changed.
TEST(GrownTexts, InAFormAreSeenAsAWhole) {
  const std::string other = " q 1 0 0 1 10 20 cm /Fm Do Q ";
  const struct {
    std::string placement;  // of the form that changes
    std::string words;      // where these then stand
  } cases[] = {
      {"q 1 0 0 1 10 70 cm /Fm Do Q", "1 0 0 1 10 70 cm"},
      {"q 10 70 32 12 re W n 1 0 0 1 10 70 cm /Fm Do Q", "1 0 0 1 10 70 cm"},
      {"q 1.5 0 0 1.5 10 70 cm /Fm Do Q", "1.5 0 0 1.5 10 70 cm"},
      {"q 1 0 0 1 10 70 cm /Outer Do Q", "1 0 0 1 10 70 cm"},
  };
  for (const auto& [placement, words] : cases) {
    SCOPED_TRACE(placement);
    ShownDocument shown(WithForms(placement + other).Open());
    shown.Design();
    const Picture before = LookOf(shown.document);
    // The expected picture draws the words right on the page, with neither box nor clip to cut
    // them, while the other placement still draws the form.
    const auto wanted = [&](const std::string& text) {
      return LookOf(WithForms("q " + words + " " + WordsAt(1, 3, text) + "Q" + other));
    };
    for (const std::string text : {"abcdefghijk", "abc", "abcdefghi"}) {
      // Points times 20 are the units here: x 15 lies in the words, which start at about 11, 10
      // from the placement and 1 from the form.
      shown.DoubleClick({15 * 20, 25 * 20});
      shown.Press(IqvKey::End);
      // Twelve are enough to empty the longest text, which has eleven letters.
      for (int i = 0; i < 12; ++i)
        shown.Press(IqvKey::Backspace);
      shown.SendText(text);
      shown.document.ActivateObject({});
      EXPECT_EQ(LookOf(shown.document).Difference(wanted(text)), IqvRectangle()) << text;
    }
    while (shown.document.UndoLevels() > 0)
      ASSERT_TRUE(shown.document.Undo());
    EXPECT_EQ(LookOf(shown.document).Difference(before), IqvRectangle());
    // A single redo brings back the whole first text, so the deletions and the words typed after
    // them count as one step.
    ASSERT_TRUE(shown.document.Redo());
    EXPECT_EQ(LookOf(shown.document).Difference(wanted("abcdefghijk")), IqvRectangle());
  }
}

TEST(GrownTexts, LieAboveTheTintOfTheNextCell) {
  // The two tints meet at x 38, and that of the next cell is painted after the words of the first.
  // Text that grows past 38 would be covered if it kept its turn in the drawing, so the wanted
  // picture paints both tints before any words.
  const std::string own = Tint(".8", "8 60 30 12"), next = Tint(".9", "38 60 90 12");
  const Picture wanted =
      LookOf(SamplePage{own + next + WordsAt(10, 63, "abxxxxcd") + WordsAt(10, 20, "below")});
  for (const bool is_typed : {false, true}) {
    ShownDocument shown(SamplePage{own + WordsAt(10, 63, "ab") + WordsAt(22, 63, "cd") + next +
                                   WordsAt(42, 63, "12") + WordsAt(10, 20, "below")}
                            .Open());
    const Picture before = LookOf(shown.document);
    if (is_typed) {
      shown.Design();
      shown.DoubleClick({15 * 20, 33 * 20});
      shown.Press(IqvKey::End);
      shown.SendText("xxxx");
      shown.document.ActivateObject({});
    } else {
      shown.SendFind({ReplaceAll, "ab", "abxxxx"});
    }
    // What stands in that cell has moved along.
    EXPECT_GE(LookOf(shown.document).Difference(wanted).left, 58 * 20);
    EXPECT_EQ(shown.document.UndoLevels(), 1);
    ASSERT_TRUE(shown.document.Undo());
    EXPECT_EQ(LookOf(shown.document).Difference(before), IqvRectangle());
  }
}

TEST(GrownTexts, StayHiddenUnderABar) {
  // The one bar spans x 8 to 68, the pair 8 to 48 and 50 to 68. Longer words must not come out
  // past a bar, show in the gap or push "open" at 80 aside.
  const std::string one_bar = Tint(".2", "8 66 60 14"),
                    one_for_each_word = Tint(".2", "8 66 40 14") + Tint(".2", "50 66 18 14");
  for (const std::string& bars : {one_bar, one_for_each_word}) {
    ShownDocument shown(SamplePage{WordsAt(10, 70, "secret 40") + bars + WordsAt(80, 70, "open") +
                                   WordsAt(10, 55, "below")}
                            .Open());
    const Picture before = LookOf(shown.document);
    for (const auto& [text, other] :
         {std::pair("secret", "discount of the whole season"), std::pair("whole", "whole long")}) {
      shown.SendFind({ReplaceAll, text, other});
      EXPECT_EQ(LookOf(shown.document).Difference(before), IqvRectangle());
    }
    // Equal pictures would also come from a replacement that did nothing; the extracted text shows
    // that the words are in the file.
    EXPECT_THAT(SavedFile(shown.document).Ask("pdftotext {} -"), HasSubstr("whole long"));
  }
}

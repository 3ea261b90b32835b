// What joined lines write anew looks as what was there: places, glyphs and colours.
#include <numeric>

#include "tests/managed/tables/page_texts.h"

namespace {

struct Case {
  const char* name;
  std::string content;
  std::vector<std::string> texts;
};

TEST(JoinedLooks, AreThoseOfThePage) {
  const std::string red = "1 0 0 rg ", ink = "0 0 0 1 k ";
  // Glyphs are 6 points wide at size 10, so "aaa" at 6 ends at 24, and "bbb" at 30 leaves room for
  // one blank. "gyp" ends at 24 too, just where "qqq" begins, yet the two stay apart: the lower
  // edge of the clip at 79 cuts off what hangs below the baseline at 80.
  const Case cases[] = {
      // The map of /E calls the full stop a blank, and the blank another one.
      {"blanks",
       red + At(6, 80, "aaa") + "0 g " + SampleText(30, 80, "/E 10 Tf (bbb ccc) Tj "),
       {"aaa bbb\u00A0ccc"}},
      {"inks", red + At(6, 80, "aaa") + ink + At(30, 80, "bbb ccc"), {"aaa bbb ccc"}},
      {"lines that begin beside each other",
       "BT /F 10 Tf 6 88 Td (aaa bbb ccc) Tj .4 -11 Td (ddd eee fff) Tj -.4 -11 Td (ggg) Tj ET ",
       {"aaa bbb ccc ddd eee fff ggg"}},
      {"a clip that cuts descenders",
       "q 0 79 200 20 re W n " + At(6, 80, "gyp") + "Q " + At(24, 80, "qqq"),
       {"gyp", "qqq"}},
  };
  for (const auto& [name, content, texts] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = OpenWithNamedCodes(content, "2 beginbfchar <20> <00A0> <2e> <0020>");
    // The page is changed in place, so its look has to be taken before the joining.
    const std::string before = SavedFile(document).Ask("pdftoppm -r 300 {}");
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(PageTextsOf(document.GetPage(1)), texts);
    // The bytes must be equal, without tolerance. EXPECT_EQ would print both pictures in full if
    // they differed.
    EXPECT_TRUE(SavedFile(document).Ask("pdftoppm -r 300 {}") == before);
  }
}

TEST(JoinedLooks, WordsPaintedBesideThemselvesStayAsBold) {
  IqvDocument document =
      SamplePage{
          "BT /F 10 Tf 6 80 Td (bold words) Tj .25 0 Td (bold words) Tj "
          ".25 0 Td (bold words) Tj ET"}
          .Open();
  const auto measure_ink = [&] {
    const std::string picture = SavedFile(document).Ask("pdftoppm -r 300 {}");
    // Where char is signed, a white byte would read as -1 without the cast and count as 256
    // instead of 0.
    return std::accumulate(picture.begin(), picture.end(), 0.0, [](double ink, char channel) {
      return ink + 255 - static_cast<unsigned char>(channel);
    });
  };
  const double before = measure_ink();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PageTextsOf(document.GetPage(1)), std::vector<std::string>{"bold words"});
  // One text is left of three copies that spread over half a point. Had the other strokes simply
  // gone, the ratio would fall below 1.
  EXPECT_NEAR(measure_ink() / before, 1, 0.06);
}

TEST(JoinedLooks, FormsAreReadWhereTheyWere) {
  IqvDocument document =
      SamplePage{.content = At(6, 88, "before") + "/X Do " + At(6, 20, "behind"),
                 .resources = "/XObject<</X 10 0 R>>",
                 .objects = {SampleForm(At(6, 50, "within"), "/Group<</S/Transparency/I true>>")}}
          .Open();
  // The form is painted between the two texts, so its word has to be read between theirs
  // afterwards too.
  const std::string words = document.GetPageText(1);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(document.GetPageText(1), words);
}

}  // namespace

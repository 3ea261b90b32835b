/*
 * Checks what text a page-number object gives for a page, and where a document draws it. The first
 * test asks one object directly and changes its attributes from case to case. The second hands the
 * object to a document and draws its page to a device that keeps the start of the last run, in
 * twips.
 */
#include "report/objects/pagenumbers.h"

#include <gmock/gmock.h>

#include "tests/report/testdocument.h"

namespace {

TEST(PageNumbers, CountFromTheFirstPageThatHasOne) {
  struct Case {
    int first;
    const char16_t* format;
    std::size_t page;
    const char16_t* text;
  };
  const auto numbers = qvMakeRef<qvPageNumbers>();
  EXPECT_EQ(numbers->GetTextForPage(0, 10), u"");  // has no position yet
  numbers->SetAttribute(u"Position", 5);
  EXPECT_EQ(numbers->GetTextForPage(0, 10), u"Page 1");
  // Pages are counted from 0, StartWithPage from 1. With 3, index 1 comes too early and shows
  // nothing, while index 2 is number 1. With -3 the same pages stay empty, but index 2 keeps its
  // own number, 3.
  for (const Case& c : {Case{1, u"Page #page of #pages", 2, u"Page 3 of 10"},
                        {3, u"No. #page", 1, u""},
                        {3, u"No. #page", 2, u"No. 1"},
                        {-3, u"No. #page", 1, u""},
                        {-3, u"No. #page", 2, u"No. 3"},
                        {1, u"##page", 0, u"#1"}}) {
    numbers->SetAttribute(u"StartWithPage", c.first);
    numbers->SetAttributeText(u"Format", c.format);
    EXPECT_EQ(AttributeText(*numbers, u"FormatW"), qvString::FromWide(c.format).ToUTF8());
    EXPECT_EQ(numbers->GetTextForPage(c.page, 10), c.text);
  }
}

TEST(PageNumbers, StandWhereTheirPositionSays) {
  struct TextPlace : qvDC {
    float DrawText(const qvTextRun& run) override {
      place = {run.x, run.y};
      return run.x;
    }
    // Stays at -1 when nothing is drawn, which is how position 0 shows below.
    qvPointF place{-1, -1};
  };
  const auto document = MakeTestDocument();
  const auto numbers = qvMakeRef<qvPageNumbers>(document.get());
  numbers->SetAttribute(u"ExtraMarginHorz", 200);
  numbers->SetAttribute(u"ExtraMarginVert", 300);
  document->SetAttribute(u"PageNumbers", AttributeValue(qvRef<qvObject>(numbers)));
  const auto draw = [&](int position) {
    numbers->SetAttribute(u"Position", position);
    TextPlace dc;
    document->DrawPageObjects(dc, 0);
    return dc.place;
  };
  EXPECT_EQ(draw(0), (qvPointF{-1, -1}));
  EXPECT_EQ(draw(1), (qvPointF{200, 300}));
  // "Page 1" in a fixed-width font of 10 points is 720 twips wide.
  EXPECT_NEAR(draw(5).x, 4640, 2);
  // Position 6 ends the text at the right margin: 10000 - 200 - 720 = 9080.
  const qvPointF last = draw(6);
  EXPECT_NEAR(last.x, 10000 - 200 - 720, 2);
  EXPECT_NEAR(last.y, 9700 - 230, 30);  // a line above the margin
}

}  // namespace

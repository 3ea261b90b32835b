/*
 * Checks the numbers that a document prints on its pages, from the bare text up to the saved PDF.
 * The first tests ask a numbers object directly for its text and catch the place of its text run
 * in a drawing context. The later ones go through the document: they set the numbering, save, and
 * read the words back from the file. Numbers have to appear once per page however often a document
 * is saved or reopened, and they stay editable when the design was saved with the file.
 */
#include "report/objects/page_numbers.h"

#include <gmock/gmock.h>

#include "report/document/editing/object_request.h"
#include "report/document/engine_state.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/document/editing.h"
#include "tests/report/pages/test_page.h"
#include "tests/report/test_document.h"
#include "tests/report/text/readers.h"
#include "tests/support/files.h"

namespace {

// Page indexes count from 0, StartWithPage from 1. With 3, index 1 lies before the start and gets
// no text, while index 2 gets 2 + 1 - 3 + 1 = 1. A negative start hides the same pages but leaves
// their count in, so index 2 with -3 shows 3.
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
  for (const Case& c : {Case{1, u"Page #page of #pages", 2, u"Page 3 of 10"},
                        {3, u"No. #page", 1, u""},
                        {3, u"No. #page", 2, u"No. 1"},
                        {-3, u"No. #page", 1, u""},
                        {-3, u"No. #page", 2, u"No. 3"},
                        {1, u"##page", 0, u"#1"}}) {
    numbers->SetAttribute(u"StartWithPage", c.first);
    numbers->SetAttributeText(u"Format", c.format);
    // What is set as text under Format has to be readable under FormatW as well.
    EXPECT_EQ(AttributeText(*numbers, u"FormatW"), qvString::FromWide(c.format).ToUTF8());
    EXPECT_EQ(numbers->GetTextForPage(c.page, 10), c.text);
  }
}

TEST(PageNumbers, StandWhereTheirPositionSays) {
  // Remembers where the last text run began; (-1, -1) remains if nothing was drawn.
  struct TextPlace : qvDC {
    float DrawText(const qvTextRun& run) override {
      place = {run.x, run.y};
      return run.x;
    }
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
  const qvPointF last = draw(6);
  EXPECT_NEAR(last.x, 10000 - 200 - 720, 2);
  EXPECT_NEAR(last.y, 9700 - 250, 30);  // a line above the margin
}

TEST(PageNumbers, ReachEachSavedFileOnce) {
  using enum qvPageNumbers::Position;
  const TemporaryFolder folder;
  const auto file = folder / "numbered.pdf";
  TestPage page("BT /Text 9 Tf 5 50 Td (body) Tj ET");
  qvReportDoc& document = *page.document;
  const auto number = [&](qvPageNumbers::Position position) {
    return document.SetPageNumbering(position, qvString::FromUTF8("Arial,8"), 0, 100, 0, 1,
                                     qvString::FromUTF8("с. #page/#pages"));
  };
  ASSERT_EQ(number(qvPageNumbersPositionBottomCenter), S_OK);
  ASSERT_TRUE(document.SaveFile(file));
  EXPECT_EQ(ReadWords(file), "body с. 1/1");

  // The copied page must not carry a number of its own: the texts are made anew for each page, and
  // the total grows to 2.
  ASSERT_EQ(document.DuplicatePage(0), S_OK);
  // Reading the page's objects before the save must not make the number appear twice.
  document.GetPage(0)->GetObjects();
  ASSERT_TRUE(document.SaveFile(file));
  EXPECT_EQ(ReadWords(file, 1), "body с. 1/2");
  EXPECT_EQ(ReadWords(file, 2), "body с. 2/2");
  EXPECT_EQ(document.GetPageText(1), "body\nс. 2/2\n");

  // In a file they are content like any other, also for ourselves.
  const auto opened = qvMakeRef<qvReportDoc>(PageClasses());
  ASSERT_EQ(opened->OpenFile(file), PDFOpenResult::Opened);
  EXPECT_EQ(opened->GetPageText(1), "body\nс. 2/2\n");
  ASSERT_TRUE(opened->SaveFile(folder / "again.pdf"));
  EXPECT_EQ(ReadWords(folder / "again.pdf", 2), "body с. 2/2");

  // A position outside the enumeration is refused; the call after it then takes the numbers away,
  // and the next save leaves only the body.
  EXPECT_EQ(number(qvPageNumbers::Position{7}), E_INVALIDARG);
  ASSERT_EQ(number(qvPageNumbersPositionNoPageNumbers), S_OK);
  ASSERT_TRUE(document.SaveFile(file));
  EXPECT_EQ(ReadWords(file, 2), "body");
}

TEST(PageNumbers, LieBelowAnnotationsAsInTheFile) {
  TestPage page("");
  qvRef<qvObject> note;
  ASSERT_EQ(page.document->CreateObject({.type = qvObjectTypeFrame}, note), S_OK);
  auto& cover = dynamic_cast<qvPDFObject&>(*note);
  // The filled note covers the lower half of the page, where the number stands. Drawing it in
  // another order than a viewer of the saved file would show up as differing pixels.
  cover.SetBoundRect(qvRect{0, 1000, 2000, 2000});
  cover.SetFill(qvFill::Solid(qvRGB(255, 128, 0)));
  cover.SetAttribute(u"Annotation", true);
  page.document->SetPageNumbering(qvPageNumbers::Position::qvPageNumbersPositionBottomCenter, {}, 0,
                                  100, 0, 1, qvString::FromUTF8("#page"));
  EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0);
}

TEST(PageNumbers, CanStillBeChangedInAFileWithItsDesign) {
  using enum qvPageNumbers::Position;
  const TemporaryFolder folder;
  TestPage page("BT /Text 9 Tf 5 50 Td (body) Tj ET");
  page.document->SetPageNumbering(qvPageNumbersPositionBottomLeft, {}, 0, 0, 0, 1,
                                  qvString::FromUTF8("No. #page"));
  page.document->SetAttribute(u"FileSaveOption", Varkel::Folvane::IqvFileSaveOption::qvFileSaveAll);
  ASSERT_TRUE(page.document->SaveFile(folder / "design.pdf"));

  const auto opened = qvMakeRef<qvReportDoc>(PageClasses());
  // Has to exist before OpenFile, as the design is read during opening.
  const DesignIsRead design_is_read;
  ASSERT_EQ(opened->OpenFile(folder / "design.pdf"), PDFOpenResult::Opened);
  EXPECT_EQ(opened->GetPageText(0), "body\nNo. 1\n");
  opened->GetPageNumbers().SetAttribute(u"FormatW", u"p#page");
  ASSERT_TRUE(opened->SaveFile(folder / "again.pdf"));
  // The new text replaces the old one: had "No. 1" stayed behind as plain content, both would be
  // read here.
  EXPECT_EQ(ReadWords(folder / "again.pdf"), "body p1");

  opened->InitBlank();
  EXPECT_FALSE(opened->HasPageNumbers());
}

}  // namespace

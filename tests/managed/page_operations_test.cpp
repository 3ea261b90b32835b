// What is done to whole pages, and what has to follow.
#include <ctime>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {

using enum IqvPageNumbersPosition;

// 400 x 600 points are shown of a larger page.
IqvDocument MakeCroppedPage() {
  // The blue box fills the crop box exactly: 100 + 400 = 500 and 100 + 600 = 700. So the shown 400
  // x 600 points are blue, while the rest of the medium stays white.
  return OpenBytes(MakeEqualPages("0 0 1 rg 100 100 400 600 re f",
                                  "/MediaBox[0 0 612 792]/CropBox[100 100 500 700]/Resources<<>>"));
}

// Pages are numbered anew only when somebody asks for a number.
TEST(PageOperations, AnnotationsStayInPlaceWhenPagesChangeTheirs) {
  // Both edits have to leave the old page 2 as page 1, which is why one comparison serves them
  // both.
  const std::pair<const char*, std::function<void(IqvDocument&)>> edits[] = {
      {"delete", [](auto& document) { document.DeletePage(1); }},
      {"move", [](auto& document) { document.MovePages(1, 1, 2); }},
  };
  for (const auto& [name, edit] : edits) {
    IqvDocument document = OpenExample("form");
    document.AddPage(0);
    document.RotatePage(2, IqvRotatePageOption::qvRotatePageFull);
    const auto draw = [&](int page) {
      std::ostringstream png;
      EXPECT_TRUE(document.DrawPage(page, png));
      return png.str();
    };
    // Drawn before the edit, so that the bytes of the two PNG files can be compared as they are. A
    // widget still tied to its old page number would be missing from the second picture or stand
    // elsewhere.
    const std::string before = draw(2);
    edit(document);
    EXPECT_EQ(draw(1), before) << name;
  }
}

// Processor time, where it grew with the square of the widgets.
TEST(PageOperations, AFieldMayHaveVeryManyWidgets) {
  constexpr int count = 1000;
  std::vector<std::string> objects(4);
  std::string kids;
  for (int i = 0; i < count; ++i) {
    // Objects count from 1 and four slots are kept free for the catalog, the page tree, the page
    // and the field. So the first widget is object 5 and the last is 1004. The slots are filled
    // after the loop because two of them need the finished list.
    kids += std::to_string(objects.size() + 1) + " 0 R ";
    objects.push_back("<</Subtype/Widget/Parent 4 0 R/Rect[0 0 9 9]/AS/Off/AP<</N<</v" +
                      std::to_string(i) + " null>>>>>>");
  }
  objects[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>";
  objects[1] = "<</Type/Pages/Count 1/Kids[3 0 R]>>";
  // The page and the field below list the same widgets, so each widget is an annotation and a kid
  // of the one field "a".
  objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[" + kids + "]>>";
  objects[3] = "<</FT/Btn/Ff 49152/T(a)/Kids[" + kids + "]>>";
  IqvDocument document = OpenBytes(MakePDF(objects));
  // A widget's name ends in its index within the field. The originals hold a.0 to a.999, so the
  // copied page starts at a.1000. Once page 1 is gone the copy starts at a.0, and undoing the
  // deletion must bring a.1000 back.
  const auto first_name = [&](int page) { return document.GetPage(page).Objects()[0].Name(); };
  const std::clock_t start = std::clock();
  ASSERT_TRUE(document.DuplicatePage(1));
  EXPECT_EQ(first_name(2), "a.1000");
  ASSERT_TRUE(document.DeletePage(1));
  EXPECT_EQ(first_name(1), "a.0");
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(first_name(2), "a.1000");
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

TEST(PageOperations, ScalingTakesFieldsAlong) {
  IqvDocument document = OpenExample("form");
  // This object is kept across the scaling and the undo, and has to report its old coordinates
  // again at the end.
  const IqvObject field = document.GetPage(1).ObjectByName("pieces");
  const IqvRectangle before = field.Coordinates();
  ASSERT_TRUE(document.ScalePageContents(1, 50, IqvScalePageOption::qvScalePageNone));
  IqvDocument reopened;
  const SavedFile file(document);
  ASSERT_TRUE(reopened.Open(file.Path()));
  // Read from the saved file, to show that the new place was written and not just held in memory.
  // A left edge of 1000 may come back as anything from 498 to 502.
  const IqvRectangle now = reopened.GetPage(1).ObjectByName("pieces").Coordinates();
  EXPECT_NEAR(now.left, before.left / 2, 2);
  EXPECT_NEAR(now.bottom, before.bottom / 2, 2);
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(field.Coordinates(), before);
}

TEST(PageOperations, NumbersStandOnWhatIsShownAndGiveWayToTheNext) {
  IqvDocument document = MakeCroppedPage();
  const auto number = [](IqvDocument& on, IqvPageNumbersPosition position, const char* format) {
    EXPECT_TRUE(on.SetPageNumbering(position, "Helvetica,12,400,0,0,0,0", 400, 400, 0, 1, format));
  };
  const Picture plain = SavedFile(document).Show(Reader::Mu);
  number(document, qvPageNumbersPositionBottomRight, "No #page");
  const SavedFile numbered(document);
  // The bottom right corner of the medium lies outside the crop box. A number set there would
  // leave no difference, so a wide one proves that the shown part was measured.
  EXPECT_GT(numbered.Show(Reader::Mu).Difference(plain).Width(), 100);

  IqvDocument reopened;
  ASSERT_TRUE(reopened.Open(numbered.Path()));
  // The first number is known here from the file alone. It must still be recognised and replaced,
  // or both texts would be on the page.
  number(reopened, qvPageNumbersPositionTopLeft, "Sheet #page");
  EXPECT_EQ(reopened.GetPageText(1), "Sheet 1\n");
  EXPECT_THAT(SavedFile(reopened).Texts(), ElementsAre("Sheet 1"));
  ASSERT_TRUE(reopened.Undo());
  EXPECT_EQ(reopened.GetPageText(1), "No 1\n");
  ASSERT_TRUE(reopened.Redo());
  number(reopened, qvPageNumbersPositionNoPageNumbers, "");
  EXPECT_EQ(reopened.GetPageText(1), "");
}

TEST(PageOperations, ACroppedPageStaysCroppedWhenItLiesDown) {
  IqvDocument document = MakeCroppedPage();
  document.GetPage(1).GetPageFormat().SetLandscape(true);
  EXPECT_TRUE(document.GetPage(1).GetPageFormat().Landscape());
  // The shown 400 x 600 are exchanged, not the 612 x 792 of the medium.
  const auto size = document.GetPageSize(1);
  EXPECT_EQ(size.width, 600);
  EXPECT_EQ(size.height, 400);
  EXPECT_EQ(SavedFile(document).Show(Reader::Mu).ColorAt(200, 200), IqvColor(0, 0, 255));
}

TEST(PageOperations, ACroppedPageStaysCroppedOnOtherPaper) {
  IqvDocument document = MakeCroppedPage();
  const IqvAttribute width = document.GetPage(1).Attribute("Width");
  const auto before = document.GetPageSize(1);
  // Widening the medium must leave the shown width alone, since the crop box decides it.
  ASSERT_TRUE(width.SetValue(width.Value().ToInt() + 2000));
  EXPECT_EQ(document.GetPageSize(1).width, before.width);
}

TEST(PageOperations, ATemplateGivesItsSizeAndLosesWhatIsRedacted) {
  IqvDocument form;
  form.InitBlank();
  form.SetPageWidth(16000);
  form.SetPageLength(20000);
  // Lies wholly inside the rectangle redacted below, 900 to 6000 across and 4900 to 5600 down,
  // while "Foot" lies outside it. Lengths are twentieths of a point, so the 16000 set above are
  // the 800 points expected later.
  AddText(form.GetPage(1), "Secret", {1000, 5000, 5000, 5500});
  AddText(form.GetPage(1), "Foot", {12000, 19000, 15000, 19500});
  const SavedFile form_file(form);

  IqvDocument document = MakePages(1);
  // The mode is on just for this one call, so that the form is laid under the page already there
  // instead of taking its place.
  document.SetTemplateMode(true);
  ASSERT_TRUE(document.Open(form_file.Path()));
  document.SetTemplateMode(false);
  EXPECT_EQ(document.GetPageSize(1).width, 800);
  EXPECT_EQ(document.GetPage(1).GetPageFormat().Length(), 20000);
  EXPECT_THAT(document.GetPageText(1), HasSubstr("Foot"));

  ASSERT_TRUE(document.Redact(900, 4900, 6000, 5600));
  document.SetPrintFileName(form_file.Path().parent_path() / "printed.pdf");
  ASSERT_TRUE(document.Print());
  // The print holds what is left of the template together with the page's own text. The saved
  // file, asked next, must not have taken over the template's size.
  EXPECT_THAT(ReadPageTexts(document.PrintFileName()), ElementsAre("Foot Page 1"));
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo {}"), Not(HasSubstr("800 x 1000 pts")));
}

}  // namespace

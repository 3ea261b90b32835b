// Many programs only draw their buttons and hints. Whoever changes, scales or copies such a widget
// changes nothing else of what the picture shows.
#include <gmock/gmock.h>

#include "report/pages/report_page.h"
#include "tests/report/fields/test_form.h"
#include "tests/report/test_document.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using enum Varkel::Folvane::IqvScalePageOption;

constexpr std::string_view box = "/Type /XObject /Subtype /Form /BBox [0 0 40 40] ";
// It also serves as a mask that keeps the three color bytes and drops whatever is above them.
constexpr int white = 0xFFFFFF;

// A check box of 40 points, 50 above the corner, with a blue frame on yellow and a red cross.
qvRef<TestForm> MakePicturedBox(std::string_view off) {
  // Both states share this ground, and only Yes adds the cross. Its lines run from 12 to 28, so
  // the ground below it stays free for a check.
  const std::string ground(off);
  return TestForm::Make(
      "/Fields [10 0 R]", {"10 0 R"},
      {"/Type /Annot /Subtype /Widget /T (a) /FT /Btn /F 4 /Rect [50 50 90 90]"
       "/AS /Off /AP << /N << /Yes 11 0 R /Off 12 0 R >> >>",
       MakeStream(ground + " 1 0 0 RG 2 w 12 12 m 28 28 l 12 28 m 28 12 l S", box),
       MakeStream(ground, box)});
}
// The line is 4 wide and runs 2 points inside the edge, so the frame covers exactly the outer 4
// points on each side.
constexpr std::string_view framed = "1 1 0 rg 0 0 1 RG 4 w 2 2 36 36 re B";

// In points from the widget's lower left corner, as another reader shows them.
int ColorAt(const PagePicture& page, int x, int y) {
  // The page is 300 points wide, so this gives whole pixels per point. Rows count from the top and
  // y from the bottom: at 2 pixels per point and a height of 600, the point 1, 20 is column 102 in
  // row 600 - 1 - 140 = 459.
  const int scale = page.width / 300;
  return page.At((50 + x) * scale, page.height - 1 - (50 + y) * scale) & white;
}

TEST(PicturedLook, OneAttributeChangesNothingElse) {
  struct Case {
    const char16_t* name;
    AttributeValue value;
    // The colors expected at three points: 1, 20 lies in the left frame, 20, 6 on the ground below
    // the cross and 20, 20 where its lines meet. A frame of 3 points still covers the first, and a
    // quarter turn leaves the last in place.
    int frame, ground, sign;
  };
  constexpr int blue = 0x0000FF, yellow = 0xFFFF00, red = 0xFF0000, green = 0x00FF00;
  const Case cases[] = {
      {u"TextColor", 0x00FF00, blue, yellow, green},
      {u"BorderColor", 0x00FF00, green, yellow, red},
      {u"BackColor", 0x00FF00, blue, green, red},
      {u"BorderWidth", 3, blue, yellow, red},
      {u"TextFont", u"Helvetica,30", blue, yellow, red},
      {u"TextAngle", 900, blue, yellow, red},
      {u"ButtonType", 2, blue, yellow, red},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(qvString::FromWide(one.name).ToUTF8());
    const auto form = MakePicturedBox(framed);
    EXPECT_EQ(form->Widget("a").SetAttribute(one.name, one.value), S_OK);
    // The cross is only in the picture for Yes, so the box has to be switched on before its sign
    // can be looked at. This is a second step to undo.
    EXPECT_EQ(form->Fill("a", "Yes"), S_OK);
    const PagePicture page = DrawWith(Reader::Mu, form->SaveChecked());
    EXPECT_EQ(ColorAt(page, 1, 20), one.frame);
    EXPECT_EQ(ColorAt(page, 20, 6), one.ground);
    EXPECT_EQ(ColorAt(page, 20, 20), one.sign);
    form->undo.Undo();
    form->undo.Undo();
    EXPECT_EQ(ColorAt(DrawWith(Reader::Mu, form->SaveChecked()), 1, 20), blue);
  }
}

TEST(PicturedLook, APictureThatNoAttributeCouldDescribeStays) {
  // Two bars without sides and a filled triangle are neither a frame nor a sign. Setting an
  // attribute would have to redraw them and lose the shape, so it is refused through the widget
  // and through the field.
  const auto form = MakePicturedBox("0 0 1 rg 0 0 40 4 re f 0 36 40 4 re f 3 3 m 37 20 l 3 37 l f");
  EXPECT_EQ(form->Widget("a").SetAttribute(u"BackColor", 255), E_ACCESSDENIED);
  EXPECT_EQ((*form)["a"].SetAttribute(u"BorderWidth", 3), E_ACCESSDENIED);
  EXPECT_EQ(ColorAt(DrawWith(Reader::Mu, form->SaveChecked()), 10, 20), 0x0000FF);
}

TEST(PicturedLook, AScaledPageKeepsItsBoxes) {
  const auto form = MakePicturedBox(framed);
  EXPECT_TRUE(SUCCEEDED(form->ScalePageContents(0, 50, qvScalePageCenter)));
  const PagePicture page = DrawWith(Reader::Mu, form->SaveChecked());
  int blue = 0;
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x)
      blue += (page.At(x, y) & white) == 0x0000FF;
  }
  // At half size the frame is 20 points wide with lines of 2, which is 20 * 20 - 16 * 16 = 144
  // square points. The limit leaves room for softened edges.
  EXPECT_GT(blue, 50);
}

TEST(PicturedLook, AHintIsScaledWithItsFieldUntilThatHasAValue) {
  const std::string keys =
      "/Type /XObject /Subtype /Form /BBox [0 0 90 20]"
      "/Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >>";
  // The field has no value; the word is only in its picture. Each change below must carry it over
  // without making it a value.
  const auto form = TestForm::Make(
      "/Fields [10 0 R]", {"10 0 R"},
      {"/Type /Annot /Subtype /Widget /T (a) /FT /Tx /F 4 /Rect [50 50 140 70] /AP << /N 11 0 R >>",
       MakeStream("/Tx BMC BT /F 12 Tf 2 5 Td (surname) Tj ET EMC", keys)});
  EXPECT_EQ(form->ScalePageContents(0, 80, qvScalePageCenter), S_OK);
  EXPECT_EQ(form->Widget("a").SetAttribute(u"TextColor", 0xFF), S_OK);
  EXPECT_EQ(form->Widget("a").SetAttribute(u"BackColor", 0xFF), S_OK);
  EXPECT_EQ(form->Widget("a").SetAttribute(u"TextFont", u"Courier,0"), S_OK);
  const std::filesystem::path path = form->SaveChecked();
  EXPECT_THAT(ReadWords(path), HasSubstr("surname"));
  const PagePicture page = DrawWith(Reader::Mu, path);
  // An attribute has red in its lowest byte, a picture in its highest, so 0xFF becomes 0xFF0000.
  // Scaled to 80 percent about the middle, the field reaches from 70 to 142 across and 70 to 86
  // up, which holds the point 130, 78.
  EXPECT_EQ(ColorAt(page, 80, 28), 0xFF0000);
  EXPECT_EQ(form->ScalePageContents(0, 50, qvScalePageCenter), S_OK);
  AttributeValue font;
  // Size 0 lets the text fit the field. Scaling must leave it at 0 and not turn it into a fixed
  // size.
  form->Widget("a").GetAttribute(u"TextFont", font);
  EXPECT_THAT(font.ToString().ToUTF8(), HasSubstr("Courier,0.0000")) << "as large as fits";
  EXPECT_EQ(form->Fill("a", "Lovelace"), S_OK);
  EXPECT_THAT(ReadWords(form->SaveChecked()), Not(HasSubstr("surname")));
}

TEST(PicturedLook, AFlattenedFieldStaysAboveTheCommentThatItLayOn) {
  // The page lists the white square first, then the blue frame, then the field on top of both.
  const auto form = TestForm::Make(
      "/Fields [11 0 R]", {"10 0 R 13 0 R 11 0 R"},
      {"/Type /Annot /Subtype /Square /F 4 /Rect [40 40 100 100] /AP << /N 12 0 R >>",
       "/Type /Annot /Subtype /Widget /T (a) /FT /Tx /F 4 /Rect [50 50 90 90] /MK << /BG [1 0 0] "
       ">>",
       MakeStream("1 g 0 0 40 40 re f", box),
       "/Type /Annot /Subtype /Square /F 4 /Rect [45 45 95 95] /AP << /N 14 0 R >>",
       MakeStream("0 0 1 RG 1 1 38 38 re S", box)});
  EXPECT_EQ(form->Widget("a").SetAttribute(u"Annotation", false), S_OK);
  const std::filesystem::path path = form->SaveChecked();
  // Page content lies below all annotations. The flattened field can only stay red here if the
  // white comment no longer covers it.
  EXPECT_EQ(ColorAt(DrawWith(Reader::Mu, path), 20, 20), 0xFF0000);
  EXPECT_THAT(RunCommand("qpdf --json " + ShellQuote(path)).output, HasSubstr("/Square"))
      << "a frame hides nothing";
  // A single undo has to bring back everything that flattening changed, comments included.
  form->undo.Undo();
  EXPECT_EQ(form->undo.GetUndoLevels(), 0u);
  EXPECT_EQ(form->GetPage(0)->GetObjects().size(), 3u);
}

}  // namespace

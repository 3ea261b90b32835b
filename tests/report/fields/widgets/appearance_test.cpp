// What is filled in shows on our pages, and the same in the saved file for other readers.
#include <gmock/gmock.h>

#include "report/fields/form.h"
#include "report/pages/report_page.h"
#include "tests/report/fields/test_form.h"
#include "tests/report/test_document.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;

// The words of a saved page with their boxes in points, as another reader finds them.
std::map<std::string, qvRectF> FindWords(const std::filesystem::path& path) {
  // Pages share one map, so a word that occurs again keeps only its last box. Looking up a missing
  // word with [] adds it with a default box, so a check of its place fails instead of crashing.
  std::map<std::string, qvRectF> words;
  for (const PageOfWords& page : ReadPlacedWords(path)) {
    for (const PlacedWord& word : page.words)
      words[word.text] = {float(word.left), float(word.top), float(word.right), float(word.bottom)};
  }
  return words;
}

// The share of the first page's pixels in which we are clearly lighter or darker than a reader.
double DifferenceTo(const PagePicture& theirs, TestForm& form) {
  const PagePicture ours = PagePicture::Of(*form.RenderPageToImage(0, {}));
  // One is the largest share there can be, so pictures of unequal size fail under any limit.
  // Leaving here also keeps the loops from reading outside the smaller picture.
  if (ours.width != theirs.width || ours.height != theirs.height) return 1;
  // The weights add up to 100, so white stays 255 and pure red becomes 30 * 255 / 100 = 76.
  const auto gray = [](int color) {
    return (30 * (color >> 16) + 59 * (color >> 8 & 255) + 11 * (color & 255)) / 100;
  };
  double different = 0;
  // More than half of the gray scale must lie between two pixels before they count. Red on white
  // differs by 255 - 76 = 179 and counts; the softened edge of a letter that is a little lighter
  // in one reader does not.
  for (int y = 0; y < ours.height; ++y) {
    for (int x = 0; x < ours.width; ++x)
      different += std::abs(gray(ours.At(x, y)) - gray(theirs.At(x, y))) > 128;
  }
  return different / (ours.width * ours.height);
}

// One of each kind, in each look.
void MakeShowcase(TestForm& form) {
  int row = 0;
  const auto add = [&](ObjectTypeConstants type, const char* name, qvPoint size, int sub_type,
                       std::initializer_list<std::pair<const char16_t*, AttributeValue>> look) {
    // Ten places go down a column, 60 points apart, and the columns are 180 apart. The fourteenth
    // widget has row 13 and starts at 20 + 1 * 180 = 200 across and 20 + 3 * 60 = 200 down. The
    // checks of word positions rely on this grid, so a widget put in between moves all that
    // follow.
    const qvPoint at{20 + row / 10 * 180, 20 + row % 10 * 60};
    ++row;
    qvFieldWidget& widget =
        form.Add(type, name, {at.x, at.y, at.x + size.x, at.y + size.y}, sub_type);
    // The attributes are set in the order listed. Items and export values therefore stand before
    // the value that picks one of them.
    for (const auto& [attribute, value] : look)
      EXPECT_EQ(widget.SetAttribute(attribute, value), S_OK) << name;
  };
  // The sub type tells the kinds apart: for buttons 0 is a check box, 1 a push button and 2 a
  // radio button; for choices 0 is an open list and 1 a combo box.
  const auto text = qvObjectTypeField, button = qvObjectTypeCheckBox,
             choice = qvObjectTypeSelection;
  const char16_t* const small = u"Helvetica,10";
  add(text, "left", {160, 20}, 0, {{u"TextFont", small}, {u"Value", u"Left"}});
  add(text, "centre", {160, 20}, 0,
      {{u"TextFont", u"Times,12,700"},
       {u"HorzAlign", 2},
       {u"BorderStyle", 1},
       {u"Value", u"Centre"}});
  add(text, "right", {160, 24}, 0,
      {{u"TextFont", u"Liberation Mono,12"},
       {u"HorzAlign", 3},
       {u"BorderStyle", 3},
       {u"Value", u"Right"}});
  // No font is given, so the size has to come from the box. The test expects a word more than 25
  // points high in these 40.
  add(text, "tall", {160, 40}, 0,
      {{u"BorderStyle", 4}, {u"TextColor", 0xC00000}, {u"Value", u"Tall"}});
  add(text, "long", {160, 40}, 0,
      {{u"Value", u"Far too many words for so small a box at the End"}});
  // This is row 5, so the box reaches from 320 to 370 points. The last line has to end above 370
  // although the first paragraph wraps.
  add(text, "lines", {160, 50}, 0,
      {{u"Single line", false},
       {u"Value", u"First of the words that fill lines and lines and lines of it\r\nLast"}});
  // Eight cells share 160 points, 20 for each. Z is the second character, so its middle is at 20 +
  // 20 + 10 = 50, and its left and right sides add up to 100.
  add(text, "comb", {160, 20}, 0, {{u"MaxLen", 8}, {u"comb", true}, {u"Value", u"QZ4711"}});
  // The angle counts tenths of a degree: 900 is a quarter turn, which makes the word higher than
  // wide.
  add(text, "turned", {24, 55}, 0,
      {{u"TextAngle", 900}, {u"TextFont", small}, {u"Value", u"Upwards"}});
  add(text, "foreign", {160, 20}, 0, {{u"Value", u"Zoë Привет Ελλάδα"}});
  // The page shows six stars for the six letters, and the saved field has no value at all.
  add(text, "secret", {160, 20}, 0, {{u"Password", true}, {u"Value", u"sesame"}});
  add(choice, "combo", {160, 20}, 1, {{u"Items", u"Shown\r\nFolded"}, {u"Value", u"Shown"}});
  // Five items do not fit into 45 points, so the list has to scroll to its chosen item. That is
  // why Three must be found and Above must not.
  add(choice, "list", {160, 45}, 0,
      {{u"Items", u"Above\r\nOne\r\nTwo\r\nThree\r\nFour"}, {u"Value", u"Three"}});
  add(button, "push", {100, 30}, 1,
      {{u"Caption", u"Send"}, {u"BorderStyle", 2}, {u"BorderWidth", 2}, {u"BackColor", 0xD0D0D0}});
  add(button, "radio", {24, 24}, 2, {{u"ExportValues", u"no"}});
  // This button is made without a name and then joins the group by taking the name of the one
  // before. Its value is its own export value, which switches it on and becomes the state of the
  // whole field, even in Cyrillic letters.
  add(button, "", {24, 24}, 2,
      {{u"ExportValues", u"да"}, {u"BorderStyle", 3}, {u"Name", u"radio"}, {u"Value", u"да"}});
  // Each box gets another caption as its sign, and all are switched on. As they have no name, one
  // is made up for them, such as the qvCheckBox5 that the test looks for.
  for (const char16_t* const sign : {u"", u"8", u"H", u"u", u"n"})
    add(button, "", {24, 24}, 0, {{u"Caption", sign}, {u"Value", u"Yes"}});
  add(qvObjectTypeSignature, "signature", {160, 40}, 0, {{u"BackColor", 0xC0FFFF}});
  // The box reaches from 380 to 540 and the text is set to the right. Read from right to left, the
  // number comes after the word and so stands to the left of it.
  add(text, "hebrew", {160, 20}, 0, {{u"HorzAlign", 3}, {u"Value", u"שלום 123"}});
  add(text, "arabic", {160, 50}, 0,
      {{u"Single line", false}, {u"Value", u"السلام عليكم\r\nabc مرحبا"}});
}

TEST(FieldAppearance, AFormMadeFromNothingLooksTheSameInOtherReaders) {
  const auto form = qvMakeRef<TestForm>();
  // The grid with its three columns needs 540 points across and 584 down, so the page is made
  // large enough before anything is put on it.
  form->GetPage(0)->SetAttribute(u"Width", 12000);
  form->GetPage(0)->SetAttribute(u"Length", 12800);
  MakeShowcase(*form);
  EXPECT_THAT(form->GetPageText(0), HasSubstr("Привет"));
  // This also writes saved.pdf, which the checks below read. It has to come after the widgets are
  // made and before the file is drawn.
  EXPECT_THAT(form->SavedFields(),
              IsSupersetOf({"foreign=Zoë Привет Ελλάδα@1", "radio=/да@1", "list=Three@1",
                            "secret=@1", "qvCheckBox5=/Yes@1"}));
  const std::filesystem::path path = form->folder / "saved.pdf";
  // At most 3 pixels in 1000 may differ clearly, which leaves room for other letter shapes but not
  // for a missing widget frame or text.
  EXPECT_LT(DifferenceTo(DrawWith(Reader::Mu, path), *form), 0.003);

  std::map<std::string, qvRectF> words = FindWords(path);
  // The box starts at 20 and the text 3 points further in.
  EXPECT_NEAR(words["Left"].left, 23, 0.5);
  EXPECT_NEAR((words["Left"].top + words["Left"].bottom) / 2, 30, 1.5);
  // The sum of both sides is twice the middle: the box from 20 to 180 has its middle at 100, so
  // 200 is expected.
  EXPECT_NEAR(words["Centre"].left + words["Centre"].right, 200, 0.5);
  EXPECT_NEAR(words["Right"].right, 176, 0.5);
  EXPECT_GT(words["Tall"].Height(), 25);
  // A single line with no font of its own has to end inside the box: 20 + 160 - 3 = 177. A text
  // that was cut off would have lost this word.
  EXPECT_NEAR(words["End"].right, 177, 1);
  EXPECT_GT(words["Last"].top, words["First"].bottom + 5);
  EXPECT_LT(words["Last"].bottom, 370);
  EXPECT_NEAR(words["Z"].left + words["Z"].right, 100, 0.5);
  EXPECT_GT(words["Upwards"].Height(), 2 * words["Upwards"].Width());
  // None of these words was looked up with [] above. That would have added it to the map, and
  // contains would hold whatever the page shows.
  for (const char* const word : {"Привет", "Ελλάδα", "Zoë", "******", "Shown", "Three", "Send"})
    EXPECT_TRUE(words.contains(word)) << word;
  EXPECT_NEAR(words["123"].left, 477, 15) << "left of the word before it";
  EXPECT_FALSE(words.contains("Folded") || words.contains("Above"));
}

TEST(FieldAppearance, FormsOfOthersAreShownKeptAndFilled) {
  struct Case {
    std::filesystem::path path;
    const char *shown, *text, *button, *state;
  };
  const Case cases[] = {
      {TestFile("examples/form.pdf"), "19.99", "name", "express", "Off"},
      {CorpusFile("010-pdflatex-forms/pdflatex-forms.pdf"), "Name", "Name", "Check", "Yes"},
      {CorpusFile("012-libreoffice-form/libreoffice-form.pdf"), "Alice", "Birthday", "female", "2"},
  };
  for (const Case& one : cases) {
    // A case with an empty path is passed over without failing, so the test also runs where such a
    // file is not at hand.
    if (one.path.empty()) continue;
    SCOPED_TRACE(one.path);
    const auto form = qvMakeRef<TestForm>();
    form->OpenFile(one.path);
    EXPECT_THAT(form->GetPageText(0), HasSubstr(one.shown));
    // Reading the fields must not change the document. The save right after it is compared with
    // the file as it came, so this has to happen before anything is filled in.
    form->GetForm().GetFormFields();
    EXPECT_THAT(ComparePDF({one.path}, {form->SaveChecked()}), IsEmpty());

    // Cyrillic and an accented Latin letter together show whether a font is found for letters that
    // the form's own font may lack.
    EXPECT_EQ(form->Fill(one.text, "Жé 1"), S_OK);
    EXPECT_EQ(form->Fill(one.button, one.state), S_OK);
    EXPECT_THAT(form->SavedFields(),
                IsSupersetOf({one.text + std::string("=Жé 1@1"),
                              one.button + ("=/" + std::string(one.state)) + "@1"}));
    // SavedFields has just written this file. Another reader must find the new text in it, and the
    // old words next to it must still be there.
    const std::filesystem::path saved = form->folder / "saved.pdf";
    const std::map<std::string, qvRectF> words = FindWords(saved);
    EXPECT_TRUE(words.contains("Жé") && words.contains(one.shown));
  }
}

TEST(FieldAppearance, AStateWithoutANameIsShownByOtherReaders) {
  const std::string keys =
      "/Type /XObject /Subtype /Form /BBox [0 0 60 20]"
      "/Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >>";
  const auto make = [&](const std::string& state) {
    // The objects are numbered from 10 on in the order given: 10 is the widget, 11 the picture of
    // the nameless state and 12 that of Off.
    return TestForm::Make("/Fields [10 0 R]", {"10 0 R"},
                          {"/Subtype /Widget /T (a) /FT /Btn /F 4 /Rect [9 9 69 29]" + state +
                               " /AP << /N << / 11 0 R /Off 12 0 R >> >>",
                           MakeStream("BT /F 12 Tf (marked) Tj ET", keys),
                           MakeStream("BT /F 12 Tf (open) Tj ET", keys)});
  };
  const auto form = make("/AS /Off");
  EXPECT_EQ(form->GetPageText(0), "open\n");
  // Yes stands for whichever state is on, even if that state has an empty name. The file must then
  // lead another reader to the picture of object 11.
  EXPECT_EQ(form->Fill("a", "Yes"), S_OK);
  EXPECT_TRUE(FindWords(form->SaveChecked()).contains("marked"));

  // Now the nameless state is the current one. It has to be read as on and not as a missing state,
  // and it can be switched off again.
  const auto checked = make("/AS /");
  EXPECT_EQ(checked->GetPageText(0), "marked\n");
  EXPECT_EQ(checked->ValueOf("a"), "Yes");
  EXPECT_EQ(checked->Fill("a", "Off"), S_OK);
  EXPECT_EQ(checked->GetPageText(0), "open\n");
}

// No installed font has this letter, but the list came with one: a red box, with an accent that
// takes no room.
TEST(FieldAppearance, AListGoesOnWithTheFontThatHasItsLetters) {
  // Code 1 is a box one unit wide and code 2 has no width; ToUnicode maps them to the two letters
  // of the first item. With an identity font matrix and 20 points of size, the box is 20 points
  // wide and high.
  const auto form = TestForm::Make(
      "/Fields [10 0 R] /DA (/Helv 20 Tf)", {"10 0 R"},
      {"/Subtype /Widget /FT /Ch /T (a) /F 4 /Rect [10 10 110 100] /Opt [<FEFFE1230E31> (b)]"
       "/AP << /N 11 0 R >>",
       MakeStream("BT /F 20 Tf 2 60 Td <0102> Tj ET",
                  "/Subtype /Form /BBox [0 0 100 90] /Resources << /Font << /F 12 0 R >> >>"),
       "/Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /FirstChar 1"
       "/LastChar 2 /Widths [1 0] /Encoding << /Differences [1 /box /line] >> /ToUnicode 14 0 R"
       "/CharProcs << /box 13 0 R /line 13 0 R >>",
       MakeStream("1 0 d0 1 0 0 rg 0 0 1 1 re f"),
       MakeStream("1 begincodespacerange <00> <FF> endcodespacerange "
                  "2 beginbfchar <01> <E123> <02> <0E31> endbfchar")});
  // Choosing the other item makes the list draw itself anew, so the first item has to be written
  // again with the font from the old picture.
  EXPECT_EQ(form->Fill("a", "b"), S_OK);
  const PagePicture shown = DrawWith(Reader::Poppler, form->SaveChecked());
  // This point lies 90 points above the bottom, in the first line of a list whose top is at 100.
  // Red proves that the box was drawn there.
  EXPECT_EQ(shown.At(20, shown.height - 90), 0xFF0000u);
}

TEST(FieldAppearance, APlaceMayHaveAValueOfItsOwnUntilTheFieldGetsAnother) {
  // Object 13 is just the number 99, so the first rectangle gets its right side through a
  // reference. Only the first place has a value of its own; the second takes that of the parent.
  const auto form =
      TestForm::Make("/Fields [10 0 R] /DA (/Helv 12 Tf)", {"11 0 R 12 0 R"},
                     {"/FT /Tx /T (a) /Kids [11 0 R 12 0 R] /V (parent)",
                      "/Subtype /Widget /F 4 /Parent 10 0 R /Rect [9 9 13 0 R 29] /V (own)",
                      "/Subtype /Widget /F 4 /Parent 10 0 R /Rect [9 39 99 59]", "99"});
  EXPECT_EQ(form->GetPageText(0), "own\nparent\n");
  ASSERT_TRUE(SUCCEEDED(form->DuplicatePage(0)));
  EXPECT_EQ(form->GetPageText(1), "own\nparent\n");
  // The new value has to replace the one of the first place too, or that would go on showing its
  // own. A single undo brings both back.
  EXPECT_EQ(form->Fill("a", "new"), S_OK);
  EXPECT_EQ(form->GetPageText(0), "new\nnew\n");
  form->undo.Undo();
  EXPECT_EQ(form->GetPageText(0), "own\nparent\n");
}

TEST(FieldAppearance, ANewWidgetStandsUprightOnATurnedPage) {
  const auto form = qvMakeRef<TestForm>();
  form->RotatePage(0, 90);
  // The rectangle is meant as the turned page is seen. The word therefore starts at 50 + 3 = 53
  // and has its middle at (100 + 120) / 2 = 110.
  form->Add(qvObjectTypeField, "a", {50, 100, 250, 120}).SetAttribute(u"Value", u"Upright");
  const qvRectF word = FindWords(form->SaveChecked())["Upright"];
  EXPECT_NEAR(word.left, 53, 1);
  EXPECT_NEAR((word.top + word.bottom) / 2, 110, 2);
}

TEST(FieldAppearance, AFlattenedWidgetStaysAsContent) {
  const auto form = TestForm::MakeOrder();
  form->Fill("order.note", "Ψ flat");
  (*form)["order.note"].SetAttribute(u"Annotation", false);
  // Opening the saved file again makes sure that the checks see what was written and not what is
  // still in memory.
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(form->FindFieldByFullName(Text("order.note")), nullptr);
  EXPECT_TRUE(FindWords(form->folder / "saved.pdf").contains("Ψ"));
  EXPECT_THAT(form->GetPageText(1), HasSubstr("flat"));
}

TEST(FieldAppearance, ASignatureIsShownAndKept) {
  const auto form = TestForm::Make(
      "/Fields [10 0 R 13 0 R] /NeedAppearances true", {"10 0 R 13 0 R"},
      {"/Subtype /Widget /F 4 /T (signed) /FT /Sig /V 11 0 R /Rect [0 0 50 50] /AP << /N 12 0 R >>",
       "/Type /Sig /Name (Ada) /Contents <0102>",
       "<< /Subtype /Form /BBox [0 0 1 1] /Length 21 >>\nstream\n1 0 0 rg 0 0 1 1 re f\nendstream",
       "/Subtype /Widget /T (a) /FT /Tx /Rect [99 0 199 20]"});
  // NeedAppearances asks for pictures to be made anew, and this fill changes the form as well.
  // Neither may replace the picture of the signature, which nothing here could draw again.
  form->Fill("a", "b");
  EXPECT_EQ(form->Fill("signed", "forged"), E_INVALIDARG);
  (*form)["signed"].SetAttribute(u"BackColor", 0);
  form->GetForm().ResetForm();
  form->OpenFile(form->SaveChecked());
  EXPECT_EQ(AttributeText((*form)["signed"], u"SignerName"), "Ada");
  // Row 280 is counted from the top of a page 300 points high, so this is 20 points above the
  // bottom, inside the 50 point square of the signature.
  EXPECT_EQ(form->RenderPageToImage(0, {})->Row(280)[20], 0xFFFF0000);
}

TEST(FieldAppearance, AButtonShowsItsIconAndResetsWhatItDoesNotSpare) {
  const auto form = TestForm::Make(
      "/Fields [10 0 R 12 0 R 13 0 R]", {"10 0 R"},
      {"/Subtype /Widget /T (clear) /FT /Btn /Ff 65536 /Rect [0 0 90 50] /MK << /I 11 0 R /TP 2 "
       "/CA (Clear) >> "
       "/A << /S /ResetForm /Flags 1 /Fields [13 0 R] >>",
       "<< /Subtype /Form /BBox [0 0 1 1] /Length 21 >>\nstream\n1 0 0 rg 0 0 1 1 re f\nendstream",
       "/T (a) /FT /Tx /V (1)", "/T (b) /FT /Tx /V (2)"});
  const auto page = form->RenderPageToImage(0, {});
  // The caption goes below the icon, which keeps its square shape in a button of 90 by 50. The
  // middle is therefore red, while column 15 to the left of it stays white.
  EXPECT_EQ(page->Row(260)[45], 0xFFFF0000);
  EXPECT_EQ(page->Row(260)[15], 0xFFFFFFFF);
  EXPECT_THAT(form->GetPageText(0), HasSubstr("Clear"));
  // With flag 1 the action resets all fields but those it lists. Field b is listed and keeps its
  // 2; a has no default value and becomes empty.
  EXPECT_TRUE(form->Widget("clear").RunScriptEvent(qvObjectEvent::MouseUp));
  EXPECT_EQ(form->ValueOf("a") + form->ValueOf("b"), "2");
}

TEST(FieldAppearance, AFrameAroundWordsOfThePageDoesNotSayThemTwice) {
  for (const auto& [look, inside] :
       {std::pair{"/BC [1 0 0]", 0xFFFFFFFF}, {"/BC [1 0 0] /CA (Send)", 0xFF0000FF}}) {
    const auto form = TestForm::Make(
        "/Fields [10 0 R] /NeedAppearances true", {"10 0 R"},
        {"/Subtype /Widget /F 4 /T (send) /FT /Btn /Ff 65536 /Rect [0 0 50 50] /AP << /N 11 0 R >> "
         "/MK << " +
             std::string(look) + " >>",
         "<< /Subtype /Form /BBox [0 0 1 1] /Length 21 >>\nstream\n0 0 1 rg 0 0 1 1 re "
         "f\nendstream"});
    const auto page = form->RenderPageToImage(0, {});
    // This point is inside the button. White means that it was drawn anew from its frame alone,
    // blue that the picture from the file was kept.
    EXPECT_EQ(page->Row(280)[20], inside) << look;
  }
}

TEST(FieldAppearance, WidgetsDescribeThemselvesToDevicesThatMakeControls) {
  struct Controls : qvDC {
    void BeginFormField(const FormField& field) override {
      found.push_back(field.name + ' ' + std::to_string(field.type) + ' ' +
                      std::to_string(field.subtype) + ' ' + std::to_string(field.value) + ' ' +
                      qvString::FromWide(field.text).ToUTF8());
      // The places of the chosen items follow the text, each after an @, so several choices can be
      // told apart.
      for (const int item : field.selected)
        found.back() += '@' + std::to_string(item);
    }
    std::vector<std::string> found;
  } dc;
  const auto form = TestForm::MakeOrder();
  form->Fill("order.note", "note");
  form->Fill("size", "large");
  form->Fill("fruit", "Apple\r\nPear");
  (*form)["gift"].SetAttribute(u"Hidden", 0x19);
  (*form)["gift"].SetAttribute(u"Visible", false);
  // This has to be set before the page is drawn, as it makes the fields announce themselves to the
  // device.
  dc.makes_controls = true;
  form->DrawPageObjects(dc, 1);
  // Both buttons of size report the same name, and only the chosen one has the value 1. The list
  // hands over all its items and marks Apple and Pear as 0 and 1. The hidden gift is not
  // announced.
  EXPECT_THAT(dc.found, ElementsAre("order.note 6 0 0 note", "size 21 2 0 ", "size 21 2 1 ",
                                    "fruit 24 2 1 Apple\nPear\nPlum@0@1"));
}

}  // namespace

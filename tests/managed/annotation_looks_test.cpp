// Annotations that this program wrote, changed after they were opened again.
#include <ctime>
#include <sstream>

#include "managed/library.h"
#include "tests/managed/sample_page.h"

namespace {

IqvDocument ReopenPlainly(IqvDocument& document) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream));
  // Saving leaves the position behind what was written, so the stream is rewound before it is
  // read.
  stream.SetPosition(0);
  IqvDocument reopened;
  EXPECT_TRUE(reopened.Open(stream));
  return reopened;
}

using LookValues = std::vector<std::pair<const char*, IqvValue>>;

void SetValues(const IqvObject& object, const LookValues& values) {
  for (const auto& [name, value] : values)
    EXPECT_TRUE(object.Attribute(name).SetValue(value)) << name;
}

TEST(AnnotationLooks, OutlastAChangeAfterOpening) {
  constexpr int green = IqvColor(0, 170, 0);
  struct Case {
    IqvObjectType type;
    LookValues look;
  };
  const Case cases[] = {
      {qvObjectTypeFrame, {{"FillStyle", 2}, {"HatchStyle", 5}, {"BackColor", green}}},
      {qvObjectTypeFrame, {{"FrameType", 3}, {"StrokeColor", green}}},
      {qvObjectTypeRoundFrame, {{"FillStyle", 1}, {"BackColor", green}, {"Opacity", 40}}},
      {qvObjectTypeEllipse, {{"FillStyle", 2}, {"HatchStyle", 1}, {"BackColor", green}}},
      {qvObjectTypePolygon, {{"Points", 6}, {"FillStyle", 1}, {"BackColor", green}}},
  };
  for (const Case& c : cases) {
    IqvDocument document = MakePages(1);
    const IqvObject object = document.GetPage(1).CreateObject(c.type);
    object.SetCoordinates({2000, 4000, 6000, 7000});
    SetValues(object, c.look);
    ASSERT_TRUE(object.SetAnnotation(true));
    IqvDocument reopened = ReopenPlainly(document);
    const IqvObject same = reopened.GetPage(1).Objects().back();
    // The untouched original and the reopened copy get the same change. If the file had lost part
    // of the look, such as the hatching or the opacity, the copy would be redrawn without it and
    // the pictures would differ.
    for (const IqvObject& changed : {object, same})
      SetValues(changed, {{"StrokeWidth", 4}});
    EXPECT_TRUE(PngOf(reopened) == PngOf(document)) << int(c.type) << c.look.front().first;
  }
}

// A comment of another program with its picture, in the middle of a page with a black bar beneath.
IqvDocument OpenComment(const std::string& keys, const std::string& picture) {
  // Object 10 is the annotation and object 11 its picture. The keys complete the annotation's
  // dictionary. The resources always offer the state G with an opacity of 0.4, but it has an
  // effect only where the picture calls it. The bar covers the heights from 45 to 55, behind the
  // middle of the annotation.
  return SamplePage{
      .content = "0 g 0 45 200 10 re f",
      .page_keys = "/Annots[10 0 R]",
      .objects = {"<</Type/Annot/F 4/Rect[50 20 150 80]/AP<</N 11 0 R>>" + keys + ">>",
                  SampleForm(picture, "/Resources<</ExtGState<</G<</ca 0.4>>>>>>")}}
      .Open();
}

TEST(AnnotationLooks, ANewColourLeavesTheOpacityThatTheFileSays) {
  const std::string quads = "/QuadPoints[50 80 150 80 50 20 150 20]";
  for (const std::string& keys :
       {std::string("/Subtype/Square/IC[1 1 0]"), std::string("/Subtype/Circle/IC[1 1 0]"),
        std::string("/Subtype/Polygon/Vertices[50 20 150 20 150 80 50 80]/IC[1 1 0]"),
        "/Subtype/Highlight" + quads}) {
    SCOPED_TRACE(keys);
    IqvDocument document =
        OpenComment(keys + "/C[1 1 0]/CA 0.4", "/G gs 1 1 0 rg 0 0 200 100 re f");
    // The first round changes the picture of the other program, the second the one that this
    // program wrote in the first.
    for (int round = 0; round < 2; ++round) {
      const IqvObject comment = document.GetPage(1).Objects().back();
      EXPECT_EQ(comment.Attribute("Opacity").Value().ToInt(), 40);
      EXPECT_TRUE(comment.Attribute("BackColor").SetValue(IqvColor(0, round ? 200 : 100, 0)));
      EXPECT_EQ(comment.Attribute("Opacity").Value().ToInt(), 40);
      document = ReopenPlainly(document);
    }
    const Picture green = SavedFile(document).Show(Reader::Mu);
    // The last colour is (0, 200, 0). At 40 % on white, red and blue become 0.6 * 255 = 153, which
    // is 99 in hex, and green 153 + 80 = 233, which is E9. With 10 % the same sum gives about E5,
    // F9 and E5.
    EXPECT_LT(ColorDistance(green.At(100, 30), 0x99E999), 12);  // 40 % of it on white
    // Over the black bar blue has to be near 0; over white it would be 153.
    EXPECT_LT(green.At(100, 50) & 0xFF, 12u);                   // the bar shows through
    const IqvObject comment = document.GetPage(1).Objects().back();
    ASSERT_TRUE(comment.Attribute("Opacity").SetValue(10));
    EXPECT_LT(ColorDistance(SavedFile(document).Show(Reader::Mu).At(100, 30), 0xE5F9E5), 12);
    // Undoing must bring back the opacity that came from the file, not a full one.
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(comment.Attribute("Opacity").Value().ToInt(), 40);
  }
}

TEST(AnnotationLooks, ACloudStaysACloudAndEmptyFiguresStayEmpty) {
  for (const std::string keys : {"/Subtype/Square", "/Subtype/Circle",
                                 "/Subtype/Polygon/Vertices[60 30 140 30 140 70 60 70]"}) {
    for (const LookValues& look : {LookValues{{"StrokeColor", IqvColor(0, 160, 0)}},
                                   LookValues{{"BackColor", IqvColor(0, 0, 255)}},
                                   LookValues{{"StrokeWidth", 2}, {"Opacity", 90}}}) {
      // Changes one side of the look and then the place, which forces a new picture, and shows the
      // file after another round of saving and opening.
      const auto change = [&](const std::string& effect) {
        IqvDocument document = OpenComment(keys + "/C[1 0 0]/RD[10 10 10 10]" + effect, "");
        SetValues(document.GetPage(1).Objects().back(), look);
        // There are 20 units to a point, so the figure now reaches from 60 to 145 across and from
        // 30 to 75 down.
        EXPECT_TRUE(document.GetPage(1).Objects().back().SetCoordinatesF({1200, 600, 2900, 1500}));
        document = ReopenPlainly(document);
        EXPECT_EQ(document.GetPage(1).Objects().back().CoordinatesF().right, 2900) << keys;
        return SavedFile(document).Show(Reader::Mu);
      };
      for (const std::string effect : {"/BE<</S/C/I 2>>", ""}) {
        const Picture shown = change(effect);
        // This point lies inside the figure but above the bar, which begins at 45. It must be
        // white even after a new BackColor, as the file gave the figure no filling.
        EXPECT_EQ(shown.At(100, 42), 0xFFFFFFu) << keys << look.front().first;
        bool has_bumps = false;  // above the figure
        // Row 24 is six points above the figure's upper edge at 30, where a straight border has no
        // ink and only the bumps of a cloud reach.
        for (int x = 80; x < 120; ++x)
          has_bumps |= shown.At(x, 24) != 0xFFFFFFu;
        EXPECT_EQ(has_bumps, !effect.empty()) << keys << look.front().first;
      }
    }
  }
}

// How many columns or rows of that part of the page have ink.
int CountInked(const Picture& picture, const IqvRectangle& part, bool columns) {
  int inked = 0;
  // Goes through the columns or rows in the outer loop and across them in the inner one; right and
  // bottom are excluded. A column counts once however much ink it has, so a horizontal line ten
  // pixels long gives ten columns but one row.
  for (int i = columns ? part.left : part.top; i < (columns ? part.right : part.bottom); ++i) {
    bool has_ink = false;
    for (int j = columns ? part.top : part.left; j < (columns ? part.bottom : part.right); ++j)
      has_ink |= (columns ? picture.At(i, j) : picture.At(j, i)) != 0xFFFFFFu;
    inked += has_ink;
  }
  return inked;
}

TEST(AnnotationLooks, AFreeTextInAnotherFontKeepsItsCloudAndItsPlace) {
  for (const std::string effect : {"", "/BE<</S/C/I 2>>"}) {
    IqvDocument document = OpenComment("/Subtype/FreeText/DA(/F 9 Tf 0 g)" + effect, "");
    for (int round = 0; round < 3; ++round) {
      const IqvObject comment = document.GetPage(1).Objects().back();
      // The rectangle is 100 points wide, which is 2000 units. Redrawing the cloud must not let
      // the box grow or shrink from round to round, so this is checked again after each reopening.
      EXPECT_EQ(comment.CoordinatesF().Width(), 2000);
      ASSERT_TRUE(comment.Attribute("TextFont").SetValue("Courier," + std::to_string(9 + round)));
      document = ReopenPlainly(document);
    }
    // The part lies around the left edge at 50 and below the bar. The comment has no text, so only
    // its border can leave ink there: a straight one fills at most three columns, the bumps of a
    // cloud more.
    const int left_edge = CountInked(SavedFile(document).Show(Reader::Mu), {45, 60, 75, 75}, true);
    EXPECT_EQ(left_edge > 3, !effect.empty()) << left_edge;
  }
}

TEST(AnnotationLooks, AFreeTextOnATurnedPageStaysUpright) {
  for (const std::string turn : {"90", "180", "270"}) {
    IqvDocument document = SamplePage{.page_keys = "/Rotate " + turn}.Open();
    const IqvObject text = AddText(document.GetPage(1), "words", {200, 400, 1800, 1000});
    ASSERT_TRUE(text.SetAnnotation(true));
    // The second round changes an annotation whose picture was already redrawn once after opening,
    // so a turn that is applied twice would show.
    for (int round = 0; round < 2; ++round) {
      document = ReopenPlainly(document);
      const IqvObject same = document.GetPage(1).Objects().back();
      ASSERT_TRUE(same.Attribute("TextFont").SetValue(round ? "Courier,12" : "Courier,14"));
    }
    const Picture shown = SavedFile(document).Show(Reader::Mu);
    const IqvRectangle part{5, 15, 95, 55};
    // The box covers 10 to 90 across and 20 to 50 down, and the part adds a margin of five. An
    // upright line of text is wide and low, so it inks many more columns than rows; lying on its
    // side it would be the other way round.
    EXPECT_GT(CountInked(shown, part, true), 2 * CountInked(shown, part, false)) << turn;
  }
}

TEST(AnnotationLooks, OnlyWhatThePictureCallsMakesItTranslucent) {
  for (const std::string call : {"/G gs ", ""}) {
    // Both pictures have G among their resources. Only the one that calls it is read as 40 %
    // opaque, the other as 100 %.
    IqvDocument document = OpenComment("/Subtype/Square/C[1 0 0]", call + "0 0 200 100 re S");
    const IqvAttribute opacity = document.GetPage(1).Objects().back().Attribute("Opacity");
    EXPECT_EQ(opacity.Value().ToInt(), call.empty() ? 100 : 40);
  }
}

TEST(AnnotationLooks, WhatCameWithAPictureKeepsItAtAnotherSize) {
  for (const std::string keys :
       {"/Subtype/FreeText/Contents(words)/DA(/F 9 Tf 0 g)/RD[4 4 4 4]", "/Subtype/Text/Name/Help",
        "/Subtype/Stamp", "/Subtype/FileAttachment", "/Subtype/Caret"}) {
    IqvDocument document =
        OpenComment(keys, "1 0 0 rg 0 0 100 100 re f 0 0 1 rg 100 0 100 100 re f");
    const IqvObject comment = document.GetPage(1).Objects().back();
    const IqvRectangleF place = comment.CoordinatesF();
    // The box grows from 100 to 130 points in width and from 60 to 78 in height, with its upper
    // left corner in place. It then ends at 180 across and 98 down.
    ASSERT_TRUE(comment.SetCoordinatesF({place.left, place.top, place.left + place.Width() * 1.3F,
                                         place.top + place.Height() * 1.3F}));
    for (int round = 0; round < 2; ++round) {
      const Picture shown = SavedFile(document).Show(Reader::Mu);
      // Both points lie below the old lower edge at 80, and the second also right of the old edge
      // at 150. They have these colours only if the picture fills the new box.
      EXPECT_EQ(shown.At(60, 90), 0xFF0000u) << keys;
      EXPECT_EQ(shown.At(175, 90), 0x0000FFu) << keys;
      document = ReopenPlainly(document);
    }
  }
}

TEST(AnnotationLooks, NoNoteIsOpenWhereNobodyCanCloseIt) {
  for (const std::string subtype : {"Text", "Highlight/C[1 1 0]"}) {
    // Draws a comment whose popup is marked as open or closed. The flag decides whether the page's
    // text includes what the comment says, but the RTF file leaves it out in both cases, and the
    // pictures returned for the two must be equal.
    const auto draw = [&](const std::string& is_open) {
      IqvDocument document = SamplePage{
          .content = SampleText(10, 50, "(beneath) Tj"),
          .page_keys = "/Annots[10 0 R 11 0 R]",
          .objects = {
              "<</Subtype/" + subtype + "/F 4/Rect[150 70 170 90]/Contents(said)/Popup 11 0 R>>",
              "<</Subtype/Popup/Parent 10 0 R/Rect[0 0 100 60]/Open " + is_open +
                  ">>"}}.Open();
      EXPECT_EQ(document.GetPageText(1).find("said") != std::string::npos, is_open == "true");
      const TemporaryFolder folder;
      EXPECT_TRUE(document.ExportToRTF(folder / "page.rtf"));
      EXPECT_THAT(ReadFileText(folder / "page.rtf"), Not(HasSubstr("said")));
      return PngOf(document);
    };
    EXPECT_TRUE(draw("true") == draw("false")) << subtype;
  }
  IqvDocument document = MakePages(1);
  const IqvObject note = document.GetPage(1).CreateObject(qvObjectTypeStickyNote);
  note.SetCoordinates({3000, 3000, 6000, 6000});
  // The note isn't opened here, so a wider border of its window must not change the page.
  const std::string without_border = PngOf(document);
  note.Attribute("BorderWidth").SetValue(3);
  EXPECT_TRUE(PngOf(document) == without_border);
}

TEST(AnnotationLooks, TheTextOfACommentKeepsItsFontAndColour) {
  for (const IqvObjectType type :
       {qvObjectTypeStickyNote, qvObjectTypeHighlight, qvObjectTypeFrame}) {
    IqvDocument document = MakePages(1);
    const IqvObject object = document.GetPage(1).CreateObject(type);
    object.SetCoordinates({2000, 4000, 6000, 7000});
    object.SetAnnotation(true);
    SetValues(
        object,
        {{"Text", "A comment"}, {"TextFont", "Helvetica,14,700,0,0,0,0"}, {"TextColor", 255}});
    IqvDocument reopened = ReopenPlainly(document);
    const IqvObject same = reopened.GetPage(1).Objects().back();
    EXPECT_EQ(same.Attribute("TextColor").Value().ToInt(), 255) << int(type);
    // The font comes back in a normal form, with four decimals for the size, so only its beginning
    // is compared.
    EXPECT_THAT(same.Attribute("TextFont").Value().ToString(),
                testing::StartsWith("Helvetica,14.0000,700"));
    // Opening a document and reading its attributes must not count as a change.
    EXPECT_FALSE(reopened.Modified());
  }
}

TEST(AnnotationLooks, TheWindowOfACommentKeepsItsColours) {
  constexpr int green = IqvColor(0, 170, 0);
  const std::pair<IqvObjectType, LookValues> cases[] = {
      {qvObjectTypeStickyNote,
       {{"BackColor", green},
        {"TitleTextColor", green},
        {"TitleHeight", 500},
        {"Bitmap", 2},
        {"BorderColor", green},
        {"TitleFont", "Helvetica,11,700,0,0,0,0"}}},
      {qvObjectTypeHighlight, {{"BorderColor", green}, {"TitleHeight", 500}}},
  };
  for (const auto& [type, look] : cases) {
    IqvDocument document = MakePages(1);
    const IqvObject comment = document.GetPage(1).CreateObject(type);
    comment.SetCoordinates({2000, 4000, 6000, 7000});
    // With the window open its colours are part of the picture, so the comparison at the end
    // covers them too.
    comment.Attribute("Open").SetValue(true);
    SetValues(comment, look);
    IqvDocument reopened = ReopenPlainly(document);
    const IqvObject same = reopened.GetPage(1).Objects().back();
    // Compares with what the original answers and not with the values in the list, since an
    // attribute may be read back in another form than it was set.
    for (const auto& [name, value] : look)
      EXPECT_EQ(same.Attribute(name).Value().ToString(), comment.Attribute(name).Value().ToString())
          << name;
    EXPECT_TRUE(PngOf(reopened) == PngOf(document)) << int(type);
  }
}

TEST(AnnotationLooks, ATextBeyondAnyBoxIsCutAndToldOf) {
  // Both strings end with the key whose value is the text, so the same loop can append it in
  // parentheses to a free text or to a form field.
  const std::string place = "/Type/Annot/Rect[0 0 200 100]/F 4/DA(/F 1 Tf)";
  const std::string field = place + "/Subtype/Widget/FT/Tx/Ff 4096/T(a)/V";
  for (const std::string& keys : {place + "/Subtype/FreeText/Contents", field}) {
    for (const int words : {1000, 100'000}) {
      std::string text;
      for (int i = 0; i < words; ++i)
        text += "word ";
      IqvDocument document = SamplePage{
          .content = {},
          .page_keys = "/Annots[10 0 R]",
          .catalog_keys = "/AcroForm<</NeedAppearances true/Fields[10 0 R]/DR<<>>>>",
          .objects = {"<<" + keys + "(" + text +
                      ")>>"}}.Open();
      // The page has to be drawn before the errors are read, because the text is laid out and cut
      // only then.
      std::ostringstream picture;
      EXPECT_TRUE(document.DrawPage(1, picture));
      const auto errors = document.Attribute("Errors").Value().ToObjects();
      // A thousand words, 5000 characters, fit without a complaint. A hundred thousand, 500000
      // characters, are cut, which must be told once and not for each line or word.
      ASSERT_EQ(errors.size(), words == 1000 ? 0u : 1u) << keys;
      if (!errors.empty()) {
        EXPECT_THAT(errors[0].Attribute("AdditionalInfo").Value().ToString(),
                    HasSubstr("beyond the limits"));
      }
    }
  }
}

TEST(AnnotationLooks, ManyWidgetsOfALongListEndWithTheTimeOfTheirPage) {
  std::string annotations = "11 0 R ", items;
  // The 300 widgets stand directly in the page's list and share one parent, the choice field with
  // 100000 options, so the work for the list comes up again for each of them.
  for (int i = 0; i < 300; ++i)
    annotations += "<</Type/Annot/Subtype/Widget/Rect[0 0 90 50]/F 4/Parent 10 0 R>>";
  for (int i = 0; i < 100'000; ++i)
    items += "(ab)";
  IqvDocument document =
      SamplePage{.content = {},
                 .page_keys = "/Annots[" + annotations + "]",
                 .catalog_keys = "/AcroForm<</NeedAppearances true/Fields[10 0 R 11 0 R]/DR<<>>>>",
                 .objects = {"<</FT/Ch/T(a)/DA(/F 1 Tf)/Opt[" + items + "]>>",
                             "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/FT/Tx/T(b)/DA(/F 1 Tf)>>"}}
          .Open();
  qvFolvaneLib::OverrideSetting("Limits", "TimeLimit", "1");
  const std::clock_t start = std::clock();
  std::ostringstream picture, file;
  document.DrawPage(1, picture);
  // The change concerns only the small field b, but saving afterwards deals with the widgets of
  // the long list as well.
  EXPECT_TRUE(document.ObjectByName("b").Attribute("Value").SetValue("x"));
  EXPECT_TRUE(document.Save(file));  // which draws all widgets anew
  // The setting holds for the whole process, so it is put back before the checks, and nothing
  // above may leave the test early.
  qvFolvaneLib::OverrideSetting("Limits", "TimeLimit", "");
  // This clock counts processor time, so other programs on a busy machine don't add to it.
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  EXPECT_FALSE(document.Attribute("Errors").Value().ToObjects().empty());
}

TEST(AnnotationLooks, AFileSaysWhichFieldShowsItsValueCutOff) {
  IqvDocument document =
      SamplePage{
          .content = {},
          .page_keys = "/Annots[10 0 R]",
          .catalog_keys = "/AcroForm<</Fields[10 0 R]/DR<<>>>>",
          .objects = {"<</Type/Annot/Subtype/Widget/Rect[0 0 200 100]/FT/Tx/T(name)/DA(/F 1 Tf)>>"}}
          .Open();
  // The page is never drawn in this test, so the error has to come from setting the value or from
  // saving the file.
  ASSERT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue(std::string(300'000, 'x')));
  std::ostringstream file;
  ASSERT_TRUE(document.Save(file));
  const auto errors = document.Attribute("Errors").Value().ToObjects();
  ASSERT_EQ(errors.size(), 1u);
  // The error carries the name of the field, by which a user can find it in a file with many of
  // them.
  EXPECT_EQ(errors[0].Attribute("ObjectName").Value().ToString(), "name");
}

TEST(AnnotationLooks, AnObjectKnowsTheLinkThatLiesOnIt) {
  IqvDocument document = MakePages(1);
  AddText(document.GetPage(1), "linked", {2000, 4000, 6000, 4500})
      .Attribute("HyperLink")
      .SetValue("https://example.org/");
  IqvDocument reopened = ReopenPlainly(document);
  // The link is read through the text beneath it, which has to be found anew, as the reopened
  // document has objects of its own.
  const IqvAttribute link = FindText(reopened.GetPage(1), "linked").Attribute("HyperLink");
  EXPECT_EQ(link.Value().ToString(), "https://example.org/");
  ASSERT_TRUE(link.SetValue("https://other.example/"));
  // qpdf unpacks the streams, so that the addresses can be searched as plain text.
  const std::string keys = SavedFile(reopened).Ask("qpdf --qdf --object-streams=disable {} -");
  // The old address must be gone: the change replaces the link and doesn't lay a second one over
  // it.
  EXPECT_THAT(keys, AllOf(HasSubstr("other.example"), Not(HasSubstr("example.org"))));
}

}  // namespace

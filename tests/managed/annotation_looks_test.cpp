// Annotations that this program wrote, changed after they were opened again.
#include <ctime>
#include <sstream>

#include "managed/library.h"
#include "tests/managed/sample_page.h"

namespace {

IqvDocument ReopenPlainly(IqvDocument& document) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream));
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
    for (const IqvObject& changed : {object, same})
      SetValues(changed, {{"StrokeWidth", 4}});
    EXPECT_TRUE(PngOf(reopened) == PngOf(document)) << int(c.type) << c.look.front().first;
  }
}

TEST(AnnotationLooks, NoNoteIsOpenWhereNobodyCanCloseIt) {
  for (const std::string subtype : {"Text", "Highlight/C[1 1 0]"}) {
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
    EXPECT_THAT(same.Attribute("TextFont").Value().ToString(),
                testing::StartsWith("Helvetica,14.0000,700"));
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
    comment.Attribute("Open").SetValue(true);
    SetValues(comment, look);
    IqvDocument reopened = ReopenPlainly(document);
    const IqvObject same = reopened.GetPage(1).Objects().back();
    for (const auto& [name, value] : look)
      EXPECT_EQ(same.Attribute(name).Value().ToString(), comment.Attribute(name).Value().ToString())
          << name;
    EXPECT_TRUE(PngOf(reopened) == PngOf(document)) << int(type);
  }
}

TEST(AnnotationLooks, ATextBeyondAnyBoxIsCutAndToldOf) {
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
      std::ostringstream picture;
      EXPECT_TRUE(document.DrawPage(1, picture));
      const auto errors = document.Attribute("Errors").Value().ToObjects();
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
  EXPECT_TRUE(document.ObjectByName("b").Attribute("Value").SetValue("x"));
  EXPECT_TRUE(document.Save(file));  // which draws all widgets anew
  qvFolvaneLib::OverrideSetting("Limits", "TimeLimit", "");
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
  ASSERT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue(std::string(300'000, 'x')));
  std::ostringstream file;
  ASSERT_TRUE(document.Save(file));
  const auto errors = document.Attribute("Errors").Value().ToObjects();
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_EQ(errors[0].Attribute("ObjectName").Value().ToString(), "name");
}

TEST(AnnotationLooks, AnObjectKnowsTheLinkThatLiesOnIt) {
  IqvDocument document = MakePages(1);
  AddText(document.GetPage(1), "linked", {2000, 4000, 6000, 4500})
      .Attribute("HyperLink")
      .SetValue("https://example.org/");
  IqvDocument reopened = ReopenPlainly(document);
  const IqvAttribute link = FindText(reopened.GetPage(1), "linked").Attribute("HyperLink");
  EXPECT_EQ(link.Value().ToString(), "https://example.org/");
  ASSERT_TRUE(link.SetValue("https://other.example/"));
  const std::string keys = SavedFile(reopened).Ask("qpdf --qdf --object-streams=disable {} -");
  EXPECT_THAT(keys, AllOf(HasSubstr("other.example"), Not(HasSubstr("example.org"))));
}

}  // namespace

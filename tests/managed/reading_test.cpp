// What becomes of unusual files when they are read: damaged values, very large pages, pictures in
// strips.
#include <sstream>

#include "tests/managed/host.h"
#include "tests/managed/reopen.h"
#include "tests/managed/sample_page.h"
#include "tests/support/make_pdf.h"

namespace {

// Two pages that share all but their dictionaries. Further objects have the numbers from 6 on.
struct TwoPages {
  // These strings are put into the dictionaries as they are, so a test can write keys and values
  // that no proper writer would produce.
  std::string catalog = {};
  std::string page = {};  // of the first one
  std::string resources = {};
  std::string content = {};
  // The first is object 6, the next 7, and so on. Tests write these numbers into their references,
  // so a further fixed object in Open would shift them all.
  std::vector<std::string> objects = {};
  std::string trailer = {};

  IqvDocument Open() const {
    // The position in this list is the object number: catalog 1, page tree 2, pages 3 and 4,
    // content 5. Box and resources stand in the page tree and are inherited, so a /MediaBox in the
    // keys of the first page replaces the box for that page only.
    std::vector<std::string> all = {
        "<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 200 200]/Resources<<" + resources +
            ">>>>",
        "<</Type/Page/Parent 2 0 R/Contents 5 0 R" + page + ">>",
        "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>", MakeStream(content)};
    all.insert(all.end(), objects.begin(), objects.end());
    std::istringstream file(MakePDF(all, trailer));
    IqvDocument document;
    EXPECT_TRUE(document.Open(file));
    return document;
  }
};

TEST(DamagedValues, AreReportedOnceAndGoBackAsTheyCame) {
  // The font is object 6 and the number 500 is object 7, so that widths can also refer to a value
  // that exists.
  const auto font = [](const std::string& widths) {
    return TwoPages{
        .resources = "/Font<</F 6 0 R>>",
        .content = "BT /F 9 Tf (A) Tj ET",
        .objects = {
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 65/Widths " + widths + ">>",
            "500"}};
  };
  // The annotation is object 6. Object 7 is null, and a reference to it counts as a missing key,
  // not as damage.
  const auto note = [](const std::string& keys) {
    return TwoPages{.page = "/Annots[6 0 R]",
                    .objects = {"<<" + keys + "/Subtype/Square>>", "null"}};
  };
  const std::string decimals = "Found illegal token while reading array of decimals";
  const std::string resources = "Invalid object ID detected while reading resources";
  // An error is written as code, object, attribute and further information with bars between, and
  // is compared by its end, so a row may leave out the front. The last field is what the saved
  // file must still contain; empty, it asks for nothing.
  const struct {
    TwoPages file;
    std::string error;
    std::string kept = {};
  } cases[] = {
      {{.catalog = "/OpenAction 99 0 R"},
       "-8|Catalog|OpenAction|No object found while reading Catalog/OpenAction"},
      {{.catalog = "/OpenAction 7"}, "-2|Catalog|OpenAction|", "/OpenAction 7"},
      {{.catalog = "/Outlines<</Count 0>>"},
       "1|Catalog|Outlines|Object should be indirect accoding to specifications, found inline."},
      {{.resources = "/XObject<</X 0 0 R>>"}, "-8|Resources||" + resources},
      {{.resources = "/XObject<</X 12>>"}, "-8|Resources|12|" + resources, "/X 12"},
      {{.page = "/MediaBox[0 0 (wide) 200]"}, "-4||wide|" + decimals, "(wide)"},
      {font("[(narrow)]"), "-4||narrow|" + decimals, "(narrow)"},
      {font("99 0 R"), "-2|||Unable to read a direct or indirect array"},
      {note("/Rect[0 0 /Far 9]"), "-4||Far|" + decimals, "/Far"},
      {note("/F(four)"), "|F|four", "(four)"},
      {note("/F 99 0 R"), "-2|||Error reading integer value (Object size)"},
      {note("/NM 99 0 R"), "-2|||Unable to read a direct or indirect string"},
      {note("/A 5"), "|A|Invalid token while reading object"},
      {{.objects = {"<</PrintSequence[/On]>>"}, .trailer = "/Info 6 0 R"},
       "-4||On|Found illegal token while reading array of integers"},
      {font("[7 0 R null]"), ""},
      {note("/F 7 0 R/C null/Rect[0 0 9 9]"), ""},
      {{.catalog = "/OpenAction null", .resources = "/XObject<</X null>>"}, ""},
  };
  for (const auto& [file, wanted, kept] : cases) {
    SCOPED_TRACE(wanted);
    IqvDocument document = file.Open();
    // Both pages share their resources and content, and page 1 comes twice. Damage that was noted
    // at each reading would be listed more than once.
    for (const int page : {1, 2, 1}) {
      std::ostringstream picture;
      document.DrawPage(page, picture, 5);
      document.GetPage(page).Objects();
    }
    std::ostringstream saved;
    // The values are searched for in the bytes of the file, so it has to be saved in a form that
    // leaves them as plain text.
    ASSERT_TRUE(document.Save(saved, IqvSaveForm::Classic));
    EXPECT_THAT(saved.str(), HasSubstr(kept));

    std::vector<std::string> errors;
    for (const IqvObject& error : document.Attribute("Errors").Value().ToObjects()) {
      std::string& line = errors.emplace_back(error.Attribute("ErrorCode").Value().ToString());
      for (const char* part : {"ObjectName", "AttributeName", "AdditionalInfo"})
        line += "|" + error.Attribute(part).Value().ToString();
    }
    // Null values and references to existing objects are allowed, so these rows must raise neither
    // an error nor a warning.
    if (wanted.empty()) {
      EXPECT_THAT(errors, ElementsAre());
      EXPECT_EQ(document.WarningLevel(), 0u);
    } else {
      EXPECT_THAT(errors, ElementsAre(testing::EndsWith(wanted)));
      // Only the row with the positive code 1 begins with that digit, and it gives 0x800 alone.
      // All other errors set the highest bit as well, also in rows that begin with a bar.
      EXPECT_EQ(document.WarningLevel(), wanted[0] == '1' ? 0x800 : 0x80000800);
    }
  }
}

// The limit is set through a document that is gone at once, yet it holds for those opened later:
// it is shared by all. So it has to be switched off after each test, or it would reach the tests
// that follow.
class LargePages : public testing::Test {
 protected:
  void SetUp() override { Limit(true); }
  void TearDown() override { Limit(false); }
  static void Limit(bool limit) {
    IqvDocument().Attribute("LimitPageSizeToDOCXMax").SetValue(limit);
  }

  // 44 by 4 inches, with a red square in its last corner and a note in its first.
  const TwoPages file_{.page =
                           "/MediaBox[100 40 3268 328]/Annots[<</Subtype/Square/F 4/IC[0 1 "
                           "0]/Rect[100 288 140 328]>>]",
                       .content = "1 0 0 rg 3228 40 40 40 re f"};
  static constexpr int red = IqvColor(255, 0, 0), blue = IqvColor(0, 0, 255);
};

TEST_F(LargePages, ShrinkWithAllThatIsOnThemAndKeepTheirBoxes) {
  IqvDocument document = file_.Open();
  // Lengths here are twentieths of a point. The page is 3168 points wide, or 63360, twice the
  // limit of 31680, so everything on it is halved: the height of 288 points gives 2880 instead of
  // 5760.
  EXPECT_EQ(document.PageWidth(), 31680);
  EXPECT_EQ(document.PageLength(), 2880);
  // This size is in points. Page 2 is below the limit and keeps its 200.
  EXPECT_EQ(document.GetPageSize(1).width, 1584);
  EXPECT_EQ(document.GetPageSize(2).width, 200);
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  ASSERT_EQ(objects.size(), 2u);
  // The square begins at 3228, which is 3128 points from the left edge at 100. Times 20 and
  // halved, that is 31280. Its top is 248 points below the upper edge, which gives 2480 in the
  // same way.
  EXPECT_EQ(objects[0].Coordinates(), (IqvRectangle{31280, 2480, 31680, 2880}));
  // The right side of the note is 40 points from the edge, 800 in twentieths and 400 when halved.
  // Unshrunken it would fail here.
  EXPECT_LE(objects[1].Coordinates().right, 400);
  // The shrinking is a matter of the coordinates the program shows. The file keeps its box, even
  // with a corner that is not at zero.
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo -box {}"),
              testing::ContainsRegex("MediaBox: +100.00 +40.00 +3268.00 +328.00"));

  // The box is given in halved coordinates, so in the saved file it reaches from 20000 to 22000
  // across and from 2000 to 4000 down. The point tested below is its middle.
  AddBox(document.GetPage(1), {10000, 1000, 11000, 2000}, blue);
  const Picture saved = SavedFile(document).Show(Reader::Mu);
  EXPECT_EQ(saved.width, 3168);
  EXPECT_EQ(saved.ColorAt(21000, 3000), blue);
  EXPECT_EQ(saved.ColorAt(63000, 5400), red);

  // Without the limit, the same file has its full width again, and the left side of the added box
  // is at 20000, twice what was given. The small tolerance allows for rounding on the way through
  // the file.
  Limit(false);
  document = ReopenWithDesign(document);
  EXPECT_EQ(document.PageWidth(), 63360);
  EXPECT_NEAR(document.GetPage(1).Objects()[1].Coordinates().left, 20000, 40);
}

TEST_F(LargePages, AreMergedAndResizedInTheirOwnPoints) {
  IqvDocument document = file_.Open();
  // The second page is 6336 points wide, four times the limit, while the first is only twice as
  // wide. The merged page has to use one factor for both.
  ASSERT_TRUE(document.Merge(TwoPages{.page = "/MediaBox[0 0 6336 288]"}.Open(), qvMergeAtOrigin));
  ASSERT_TRUE(document.SetPageWidth(20000));
  const Picture saved = SavedFile(document).Show(Reader::Mu);
  // The new width of 20000 is 1000 points as shown, and the factor of 4 makes it 4000 in the file.
  // The red square stays where it was in its own points, so neither the merging nor the resizing
  // scaled it.
  EXPECT_EQ(saved.width, 4000);
  EXPECT_EQ(saved.ColorAt(63000, 5400), red);
}

TEST_F(LargePages, ReachWordProcessorsWhole) {
  IqvDocument document = file_.Open();
  const SavedFile saved(document);
  const std::string docx = ShellQuote(saved.Path().string() + ".docx");
  // The program runs as a process of its own, which the setting of the fixture does not reach, so
  // the limit is passed along.
  Folvane("export " + ShellQuote(saved.Path()) + " " + docx + " --set LimitPageSizeToDOCXMax=1");
  EXPECT_THAT(RunCommand("unzip -p " + docx + " word/document.xml").output,
              HasSubstr(R"(w:w="31680" w:h="2880")"));
}

// One pixel of red, green or blue, 100 points wide.
std::string Strip(int bottom, int height, char color) {
  // An image fills a square of one unit, which cm stretches to 100 by the given height and moves
  // to 20 and the bottom. Without q and Q, each strip would be scaled by the one before it.
  return "q 100 0 0 " + std::to_string(height) + " 20 " + std::to_string(bottom) + " cm /" + color +
         " Do Q\n";
}

IqvDocument OpenStrips(const std::string& content) {
  const std::string keys =
      "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB";
  // The pictures are objects 6 to 9. The lengths of 3 are needed because the pixels contain zero
  // bytes, at which a plain C string would end. H is as blue as B but stored with another filter.
  return TwoPages{.resources = "/XObject<</R 6 0 R/G 7 0 R/B 8 0 R/H 9 0 R>>",
                  .content = content,
                  .objects = {MakeStream({"\xFF\0\0", 3}, keys), MakeStream({"\0\xFF\0", 3}, keys),
                              MakeStream({"\0\0\xFF", 3}, keys),
                              MakeStream("0000FF>", keys + "/Filter/ASCIIHexDecode")}}
      .Open();
}

TEST(Strips, AreOnePictureThatMovesAndGoesAsAWhole) {
  // The strips touch: 160 to 180, 140 to 160 and 120 to 140. The small black square is a second
  // object behind them.
  IqvDocument document =
      OpenStrips(Strip(160, 20, 'R') + Strip(140, 20, 'G') + Strip(120, 20, 'B') + "0 0 9 9 re f");
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  ASSERT_EQ(objects.size(), 2u);
  // From the left, 20 and 120 points give 400 and 2400. The top at 180 is 20 points below the edge
  // of 200, hence 400, and the bottom at 120 gives 1600.
  EXPECT_EQ(objects[0].Coordinates(), (IqvRectangle{400, 400, 2400, 1600}));
  // Joined for the user, the strips stay three images in the file. Only page 1 is listed, since
  // page 2 has the same content and would double the number.
  EXPECT_EQ(SavedFile(document).Ask("pdfimages -list -l 1 {} | grep -c ' image '"), "3\n");

  // This object follows three images that count as one. If saving and reopening counted them
  // differently, the name would land on another object.
  objects[1].SetName("corner");
  EXPECT_EQ(ReopenWithDesign(document).ObjectByName("corner").Coordinates(),
            objects[1].Coordinates());

  objects[0].SetCoordinates({400, 2000, 2400, 3200});
  const Picture moved = SavedFile(document).Show(Reader::Mu);
  // These are the middles of the three strips at their old places, which must all be bare. The
  // points below are the middles of the first and last strip after moving down by 1600, so the
  // order is kept as well.
  for (const int y : {600, 1000, 1400})
    EXPECT_EQ(moved.ColorAt(1000, y), IqvColor(255, 255, 255));
  EXPECT_EQ(moved.ColorAt(1000, 2200), IqvColor(255, 0, 0));
  EXPECT_EQ(moved.ColorAt(1000, 3000), IqvColor(0, 0, 255));
  objects[0].Delete();
  EXPECT_EQ(SavedFile(document).Ask("mutool trace {} 1 | grep -c fill_image"), "0\n");
}

TEST(Strips, StayApartWhereOnePictureWouldLookDifferentOrLoseItsData) {
  // In turn: a strip with another filter, a gap of 10 points (130 to 150 below 160), a pixel three
  // times as high, and a clipping path that cuts only the second strip.
  for (const std::string& second : {Strip(140, 20, 'H'), Strip(130, 20, 'G'), Strip(100, 60, 'G'),
                                    "0 0 50 200 re W n " + Strip(140, 20, 'G')}) {
    EXPECT_EQ(OpenStrips(Strip(160, 20, 'R') + second).GetPage(1).Objects().size(), 2u) << second;
  }
}

TEST(Attachments, AreFoundByTheirPath) {
  const IqvDocument document = TwoPages{
      .catalog =
          "/Names<</EmbeddedFiles<</Names[(a.txt)<</F(a.txt)/EF<</F 6 0 "
          "R>>>>(b.txt)<</F(b.txt)/EF<</F 7 0 R>>>>]>>>>",
      .objects = {
          MakeStream("one"),
          MakeStream("three")}}.Open();
  // Paths count from 1, with or without "Document." in front, while the vector of objects below
  // counts from 0, so its at(1) is the second attachment.
  const IqvObject first = document.ObjectByName("Attachments[1]");
  const IqvObject second = document.ObjectByName("Document.Attachments[2]");
  EXPECT_EQ(first.Name(), "a.txt");
  // The size is the number of bytes in "three".
  EXPECT_EQ(second.Attribute("FileSize").Value(), 5);
  EXPECT_EQ(document.Attribute("Attachments").Value().ToObjects().at(1).Name(), "b.txt");
  // Numbers on either side of the range, and a path that goes on behind an attachment, give an
  // object that tests as false.
  for (const char* path : {"Attachments[0]", "Attachments[3]", "Attachments[1].more"})
    EXPECT_FALSE(document.ObjectByName(path)) << path;
}

TEST(PrintSequence, OfAPageIsTheDocumentsAndIsSaved) {
  IqvDocument document = TwoPages{.page = "/PrintSequence[2 -1]"}.Open();
  // The file has the key at its first page, yet it is read as an attribute of the document and is
  // still there after saving.
  EXPECT_THAT(ReopenWithDesign(document).Attribute("PrintSequence").Value().ToIntegers(),
              ElementsAre(2, -1));
  // A new value takes the place of the one from the page. If saving left the old key in the page,
  // it could come back here.
  document.Attribute("PrintSequence").SetValue(IqvValue::Integers{1});
  EXPECT_THAT(ReopenWithDesign(document).Attribute("PrintSequence").Value().ToIntegers(),
              ElementsAre(1));
}

TEST(PrintSequence, OutlivesThePageThatBroughtIt) {
  IqvDocument document = TwoPages{.page = "/PrintSequence[1 1]"}.Open();
  // The key came with page 1. The document has to hold the sequence by itself, or it would go with
  // that page.
  ASSERT_TRUE(document.DeletePage(1));
  EXPECT_THAT(ReopenWithDesign(document).Attribute("PrintSequence").Value().ToIntegers(),
              ElementsAre(1, 1));
}

TEST(PrintSequence, OfAnAppendedDocumentFollowsTheOwn) {
  IqvDocument document = TwoPages{.page = "/PrintSequence[2 -1]"}.Open();
  ASSERT_TRUE(document.Append(TwoPages{.page = "/PrintSequence[1]"}.Open()));
  // The numbers of the second document are added as they are: its 1 stays 1 and is not raised by
  // the pages before it.
  EXPECT_THAT(ReopenWithDesign(document).Attribute("PrintSequence").Value().ToIntegers(),
              ElementsAre(2, -1, 1));
}

TEST(Annotations, TakeAllTheirAppearancesIntoAnotherDocument) {
  // The mark is a comment in the content. It draws nothing, but shows in the saved file which of
  // the three appearances came along.
  const auto form = [](const std::string& mark) {
    return MakeStream("0 0 9 9 re f %" + mark, "/Subtype/Form/BBox[0 0 9 9]");
  };
  IqvDocument target = MakePages(1);
  // The source document is gone at the end of this statement, so the copy can't lean on it when
  // the target is saved below.
  ASSERT_TRUE(target.GetPage(1).CreateObjectCopy(
      TwoPages{.page = "/Annots[<</Subtype/Stamp/Rect[9 9 50 50]/AP<</N 6 0 R/R 7 0 R/D 8 0 R>>>>]",
               .objects = {form("usual"), form("hovered"), form("pressed")}}
          .Open()
          .GetPage(1)
          .Objects()
          .at(0)));
  // The streams may be compressed in the file, so qpdf first writes them out as plain text.
  EXPECT_THAT(SavedFile(target).Ask("qpdf --qdf {} -"),
              testing::AllOf(HasSubstr("%usual"), HasSubstr("%hovered"), HasSubstr("%pressed")));
}

TEST(Reading, GlyphsSayWhatTheirMakerDoesNotKnow) {
  // Each part names characters that say nothing: control and replacement characters or code 0. The
  // reader then has to fall back on the codes and fonts, so ".." and 8 are read as shown, and the
  // two-byte codes 0041 and 0062 give "Ab" although their map has no characters.
  const SamplePage sample{
      .content = SampleText(0, 80,
                            "(page ) Tj /Span<</ActualText<FEFF0008FFFDFFFD>>>BDC (..) Tj EMC "
                            "( 7) Tj /Span<</ActualText<0000>>>BDC (8) Tj EMC "
                            "/Span<</ActualText()>>BDC (9) Tj EMC") +
                 "BT /G 10 Tf 0 50 Td <00410062> Tj /H 10 Tf 20 0 Td (Cd1) Tj "
                 "/E 10 Tf 30 0 Td (19) Tj ET",
      .objects = {"<</Type/Font/Subtype/CIDFontType2/BaseFont/Unheard/CIDSystemInfo<</Registry"
                  "(Adobe)/Ordering(Identity)/Supplement 0>>>>",
                  MakeStream("1 begincidrange <0000> <FFFF> 0 endcidrange"),
                  MakeStream("3 beginbfchar <43> <0000> <64> <FFFD> <31> <F739> endbfchar")},
      .fonts =
          "/G<</Type/Font/Subtype/Type0/BaseFont/Unheard/Encoding/Identity-H"
          "/DescendantFonts[10 0 R]/ToUnicode 11 0 R>>"
          "/H<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 12 0 R>>"
          "/E<</Type/Font/Subtype/Type1/BaseFont/Courier"
          "/Encoding<</Differences[49/Asmall 57/eightoldstyle]>>>>"};
  IqvDocument document = sample.Open();
  // C and d survive their useless entries, while 1 is mapped to F739, an old-style nine, and
  // becomes 9. In the last font, Asmall and eightoldstyle turn "19" into "a8".
  EXPECT_EQ(document.GetPageText(1), "page .. 78\nAbCd9 a8\n");
}

TEST(Reading, WordsAndLinesEndWhereOneSeesIt) {
  // A blank is judged by the gaps between the letters around it. At size 10, -173 opens 1.73
  // points, of which the spacing of -0.3 leaves 1.43. The second row has the same 1.43 from -143,
  // but its letters are set at uneven distances, so there it parts no words.
  const std::pair<const char*, const char*> cases[] = {
      // Letters set close to each other have narrow blanks, too.
      {"-0.3 Tc [(tight) -173 (words) -173 (here)] TJ", "tight words here\n"},
      {"[(ti) 25 (gh) -45 (tw) 25 (or) -143 (ds)] TJ", "tightwords\n"},
      // A line goes on behind a small raised sign.
      {"(on the 1) Tj /F 5 Tf 4 Ts (st) Tj /F 10 Tf 0 Ts ( of May) Tj", "on the 1st of May\n"},
      {"(note) Tj /F 5 Tf 4 Ts (1) Tj /F 10 Tf 0 Ts 90 0 Td (column) Tj", "note1\ncolumn\n"}};
  for (const auto& [shown, text] : cases)
    EXPECT_EQ(SamplePage{SampleText(0, 50, shown)}.Open().GetPageText(1), text) << shown;
}

TEST(Reading, TextBeyondAllMeasureLeavesTheRestToBeFound) {
  // This is 3e38, just below the largest float, so the position of any text scaled by it
  // overflows. Text that was read before must still be found.
  const std::string huge = "3" + std::string(38, '0');
  IqvDocument document =
      SamplePage{
          SampleText(0, 50, "(seen) Tj " + huge + " 0 0 " + huge + " 0 0 Tm (far) Tj (off) Tj")}
          .Open();
  EXPECT_EQ(document.FindAll("seen", true).size(), 1u);
}

TEST(Reading, GoesOnBehindADamagedOperatorUnlessNoiseFollows) {
  // Stray parentheses, operators without their numbers and a control byte. It also has a proper
  // Tj, whose "noise" must not reach the text.
  const std::string noise =
      "0 9 re f) 7 Q\x01 0 0 99 99 re f (x) 3 Tj 5 w0 8 8 l (noise) Tj 2 2 cm ";
  // A single stretch of damage is passed over, before good text or after it. Two in a row end the
  // reading, and nothing is taken from them.
  const std::pair<std::string, const char*> cases[] = {
      {SampleText(0, 50, "(read on) Tj"), "read on\n"},
      {noise + SampleText(0, 50, "(read on) Tj"), "read on\n"},
      {"(be) Tj (twe) Tj (en) Tj damage) and again) ", "between\n"},
      {noise + noise, ""}};
  for (const auto& [content, text] : cases) {
    // The page sets the font before it draws the form, which inherits it. So the third case shows
    // text although it sets no font itself.
    const SamplePage sample{.content = "BT /F 10 Tf ET /Fm Do",
                            .resources = "/XObject<</Fm 10 0 R>>",
                            .objects = {DamagedForm(content)}};
    EXPECT_EQ(sample.Open().GetPageText(1), text) << content;
  }
}

TEST(Reading, AWrongParentTakesNoPictureFromAnotherField) {
  const std::string field = "<</Type/Annot/Subtype/Widget/FT/Tx/DA(/F 10 Tf)/Rect[0 0 90 20]";
  // Field a names object 12 as its parent, which is really the appearance of field b. As a comes
  // first, the object is met as a parent before it is needed as a picture. The result must be the
  // text drawn there, not the value of b.
  IqvDocument document =
      SamplePage{
          .page_keys = "/Annots[10 0 R 11 0 R]",
          .objects = {field + "/T(a)/Parent 12 0 R>>", field + "/T(b)/V(value)/AP<</N 12 0 R>>>>",
                      SampleForm(SampleText(5, 5, "(picture) Tj"), "/Resources 5 0 R")}}
          .Open();
  EXPECT_EQ(document.GetPageText(1), "picture\n");
}

// A reader that gave up there would lose them with the next save.
TEST(Reading, AnnotationsBeforeADamageStayAndTheRestIsReported) {
  // Neither list is closed, and the second breaks off within its third reference. The two complete
  // references before that have to count in both.
  for (const char* const list : {"[11 0 R 12 0 R", "[11 0 R 12 0 R 13 0"}) {
    const auto link = [](const std::string& address) {
      return "<</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(" + address + ")>>>>";
    };
    IqvDocument document = SamplePage{
        .page_keys = "/Annots 10 0 R",
        .objects = {
            list, link("first:a"), link("second:b"),
            link("third:c")}}.Open();
    // The check is made on the saved file, since a link that is only skipped in reading would be
    // dropped there for good.
    EXPECT_THAT(SavedFile(document).Ask("qpdf --qdf {} - | strings"),
                testing::AllOf(HasSubstr("first:a"), HasSubstr("second:b")));
    EXPECT_TRUE(document.WarningLevel() & qvWarningRepaired);
    // The damage is reported once, however often the list is read.
    EXPECT_EQ(document.Attribute("Errors").Value().ToObjects().size(), 1u);
  }
}

}  // namespace

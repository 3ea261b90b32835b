// Printing into a file: which sheets there are, and what is on them.
#include <sstream>

#include "tests/managed/printing/printed_file.h"
#include "tests/managed/sample_page.h"

namespace {

// The pages and the info go into the document, and the options are appended to the command as they
// are. What is expected has the form of the describing function that the cases are checked with.
struct PrintCase {
  std::vector<std::string> pages;
  std::string info;
  std::string options;
  std::string expected;
};

// By the command, where the paper is Letter.
void CheckPrintCases(std::span<const PrintCase> cases,
                     std::string (*describe)(const std::filesystem::path&)) {
  const TemporaryFolder folder;
  // The command inherits this, so the results don't depend on the locale of the machine.
  setenv("LC_ALL", "C", 1);
  for (const PrintCase& one : cases) {
    // A failure then names its case by the settings, as the cases have no names.
    SCOPED_TRACE(one.info + " " + one.options);
    WriteFileBytes(folder / "in.pdf", MakePdfToPrint(one.pages, one.info));
    const CommandResult result = Folvane("print " + ShellQuote(folder / "in.pdf") + " --to " +
                                         ShellQuote(folder / "out.pdf") + " " + one.options);
    // A failed command ends the check here, since there may be no file to describe, and the cases
    // after it are not run.
    ASSERT_EQ(result.status, 0) << result.output;
    EXPECT_EQ(describe(folder / "out.pdf"), one.expected);
  }
}

TEST(PrintToFile, PagesComeInTheirOrderAndNumber) {
  // With three pages on two sides, the first set ends on a front. An empty back follows it, so
  // that the second set starts on a new leaf: "p1|p2|p3||p1|p2|p3". After the last set nothing is
  // added.
  const std::vector<std::string> three(3);
  // With two pages on a sheet, collated sets each start a new sheet, which gives "p1 p2|p3|p1
  // p2|p3". Copies that aren't collated share one instead: "p1 p1|p2 p2".
  const std::string two_up = " --set XPagesPerSheet=2";
  // In a sequence -1 stands for an empty sheet, while 0 and numbers beyond the three pages are
  // passed over: 2,-1,0,7,-4,2 gives "p2||p2". The empty one is a whole sheet even where two pages
  // share one. Pages named by the command win over the sequence in the document.
  const PrintCase cases[] = {
      {three, "/PrintSequence[1]", "--pages 2-9", "p2|p3"},
      {three, "", "--set PrintSequence=2,-1,0,7,-4,2", "p2||p2"},
      {three, "/PrintSequence[3 1]", "", "p3|p1"},
      {{"", "/PrintSequence[2 2]"}, "", "", "p2|p2"},
      {three, "", "--set Copies=2", "p1|p1|p2|p2|p3|p3"},
      {three, "/Collate 1/Copies 2", "", "p1|p2|p3|p1|p2|p3"},
      {three, "/Collate 1/Copies 2/Duplex 2", "", "p1|p2|p3||p1|p2|p3"},
      {three, "/Collate 1/Copies 2", two_up, "p1 p2|p3|p1 p2|p3"},
      {{"", ""}, "/Copies 2", two_up, "p1 p1|p2 p2"},
      {three, "/PrintSequence[1 -1 2]", two_up, "p1||p2"},
      {{"", "/Copies 3", ""}, "", "--set YPagesPerSheet=0", "p1|p2|p2|p2|p3"},
  };
  CheckPrintCases(cases, WordsOnSheets);
}

TEST(PrintToFile, PagesHaveTheirPlaceAndSize) {
  // The wide page is 1224 by 700 with its word 792 - 720 = 72 below the top. The cropped one is
  // 300 by 400 with its word at 72 - 50 = 22 and 800 - 720 = 80.
  const std::string wide = "/MediaBox[0 92 1224 792]", cropped = "/CropBox[50 400 350 800]";
  // On Letter, 1 fits the width: 612 / 1224 gives 50 percent, and 612 / 300 gives 204 even though
  // the height then overflows. 2 fits the height, 792 / 700 or 113 percent, and 3 takes the
  // smaller of both. Two pages on a sheet 595 wide get 297.5 each, so the second word begins at
  // 297.5 + 36, rounded to 334.
  const PrintCase cases[] = {
      {{"", cropped, "/UserUnit 2", "/Rotate 90"},
       "",
       "",
       "595x842 p1@72,122*100 | 300x400 p2@22,80*100 | 1190x1684 p3@144,244*200 | "
       "842x595 p4@717,91 turned"},
      {{wide, cropped},
       "",
       "--set ScaleToPrinter=1",
       "612x792 p1@36,36*50 | 612x792 p2@45,163*204"},
      {{wide, cropped},
       "",
       "--set ScaleToPrinter=2",
       "612x792 p1@81,81*113 | 612x792 p2@44,158*198"},
      {{wide, cropped},
       "",
       "--set ScaleToPrinter=3",
       "612x792 p1@36,36*50 | 612x792 p2@44,158*198"},
      {{"", ""}, "", "--set XPagesPerSheet=2", "595x842 p1@36,61*50 p2@334,61*50"},
      // One that is larger than the paper of the first loses nothing.
      {{"", wide}, "", "--set XPagesPerSheet=2", "595x842 p1@36,61*50 p2@315,17*24"},
      {{"", ""},
       "",
       "--set XPagesPerSheet=2 --set ScaleToPrinter=7",
       "842x595 p1@51,86*71 p2@472,86*71"},
      {{wide, wide, wide},
       "",
       "--set XPagesPerSheet=2 --set YPagesPerSheet=2 --set ScaleToPrinter=3",
       "612x792 p1@18,18*25 p2@324,18*25 p3@18,414*25"},
      {{"/MediaBox[-700 0 300 1700]"},
       "",
       "--set PrintMultipleSheets=1",
       "612x792 | 612x792 | 612x792 | 612x792 p1@160,188*100 | 612x792 | 612x792"},
      {{"/MediaBox[0 -900 1500 900]/CropBox[30 -500 500 800]/Rotate 90"},
       "",
       "--set PrintMultipleSheets=1",
       "612x792 | 612x792 p1@605,61 turned | 612x792"},
      {{wide}, "", "--set PrintMultipleSheets=1 --set ScaleToPrinter=3", "612x792 p1@36,36*50"},
      // The paper that the document was made for.
      {{"/MediaBox[0 -399 842 792]", "/MediaBox[0 197 421 792]"},
       "",
       "--set ScaleToPrinter=3",
       "842x1191 p1@72,72*100 | 842x1191 p2@144,144*200"},
      {{"/MediaBox[0 180 1008 792]"}, "", "--set ScaleToPrinter=3", "1008x612 p1@72,72*100"},
  };
  // A page spread over several sheets is cut row by row from the top left. The one of 1000 by 1700
  // needs two columns and three rows of Letter. Its word lies 772 from the left and 980 from the
  // top, so it is on the fourth sheet, at 772 - 612 = 160 and 980 - 792 = 188.
  CheckPrintCases(cases, DescribeSheets);
}

// The share of the colour values that are clearly other ones.
double ShareOfDifferences(const Picture& a, const Picture& b, int tolerance = 96) {
  // Pictures of unequal size can't be compared value by value and count as wholly different.
  if (a.width != b.width || a.height != b.height) return 1;
  int count = 0;
  for (std::size_t i = 0; i < a.pixels.size(); ++i)
    count += std::abs(std::uint8_t(a.pixels[i]) - std::uint8_t(b.pixels[i])) > tolerance;
  // It is a share of colour values and not of pixels, so one wrong pixel may count several times.
  return count / double(a.pixels.size());
}

TEST(PrintToFile, SheetsLookLikeThePages) {
  for (const char* name : {"letter", "drawing"}) {
    SCOPED_TRACE(name);
    IqvDocument document = OpenExample(name);
    const SavedFile saved(document);
    const SavedFile printed = PrintToFile(document);
    EXPECT_LT(ShareOfDifferences(printed.Show(Reader::Mu), saved.Show(Reader::Mu)), 0.002);
    // An equal number of lines shows that printing neither adds pictures nor loses any.
    EXPECT_EQ(printed.Ask("pdfimages -list {} | wc -l"), saved.Ask("pdfimages -list {} | wc -l"));

    // As an image the sheet has no text left, and its edges may differ a little more, hence the
    // wider limit.
    document.Attribute("PrintAsImage").SetValue(true);
    const SavedFile image = PrintToFile(document);
    EXPECT_LT(ShareOfDifferences(image.Show(Reader::Mu), saved.Show(Reader::Mu)), 0.01);
    EXPECT_THAT(image.Texts(), testing::Each(""));
  }
}

TEST(PrintToFile, SheetsAreExactWherePagesAreNoWholeTwips) {
  // The checksum covers each pixel at 150 to the inch, so there is no tolerance here.
  const auto pixels = [](const SavedFile& file) { return file.Ask("pdftoppm -r 150 {} | cksum"); };
  for (const char* turn : {"", "/Rotate 90", "/Rotate 180"}) {
    // The page measures 595.32 * 20 = 11906.4 by 16838.4 twips. Rounding either to a whole number
    // could shift or scale the sheet enough to change pixels.
    IqvDocument document = OpenToPrint({std::string("/MediaBox[0 0 595.32 841.92]") + turn});
    EXPECT_EQ(pixels(PrintToFile(document)), pixels(SavedFile(document))) << turn;
  }
}

TEST(PrintToFile, KeepsShadingsAndWhatGlyphsStandFor) {
  // The glyphs say "shown", but the ActualText around them says "meant", and that is what a reader
  // must still get from the sheet.
  IqvDocument document =
      SamplePage{.content = "/S sh /Span<</ActualText(meant)>> BDC" +
                            SampleText(10, 50, "(shown) Tj") + "EMC",
                 .resources =
                     "/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 200 0]"
                     "/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>"}
          .Open();
  // The untouched page comes first. Asking for its objects can't be taken back, and printing must
  // keep the same things afterwards.
  for (const bool has_objects : {false, true}) {
    if (has_objects) document.CurrentPage().Objects();
    const SavedFile printed = PrintToFile(document);
    EXPECT_THAT(printed.Texts(), ElementsAre("meant"));
    EXPECT_THAT(printed.Ask("qpdf --json {}"), HasSubstr("/ShadingType"));
  }
}

TEST(PrintToFile, PicturesKeepTheirInks) {
  // The picture is a single pixel, and the four letters of "cmyk" are the amounts of its four
  // inks.
  const std::string keys =
      "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceCMYK";
  IqvDocument document = SamplePage{
      .content = "72 0 0 72 10 10 cm /I Do",
      .resources = "/XObject<</I 10 0 R>>",
      .objects = {MakeStream(
          "cmyk", keys)}}.Open();
  const SavedFile printed = PrintToFile(document);
  EXPECT_THAT(printed.Ask("pdfimages -list {}"), HasSubstr("cmyk"));
  // Equal colours alone wouldn't prove that the inks were kept, so this goes together with the
  // listing above.
  EXPECT_EQ(ShareOfDifferences(printed.Show(Reader::Mu), SavedFile(document).Show(Reader::Mu)), 0);
}

TEST(PrintToFile, OnlyWhatPrintsIsOnTheSheet) {
  // The flag with the value 4 is the one that lets an annotation print. The stamp has it, the note
  // has 0 and must stay away.
  const auto stamp = [](int flags, int form) {
    return "<</Subtype/Stamp/Rect[0 0 200 100]/F " + std::to_string(flags) + "/AP<</N " +
           std::to_string(form) + " 0 R>>>>";
  };
  const auto form = [](int y, const char* word) {
    return SampleForm(SampleText(10, y, "(" + std::string(word) + ") Tj"), "/Resources 5 0 R");
  };
  // Layer A is off on the screen but on for printing, and B is the other way round, so the sheet
  // must follow the print state. The extra objects are numbered from 10: the two layers, then the
  // forms 12 and 13 for the annotations.
  IqvDocument document = SamplePage{
      .content = "/OC /A BDC" + SampleText(10, 80, "(paper) Tj") + "EMC /OC /B BDC" +
                 SampleText(10, 65, "(screen) Tj") + "EMC",
      .resources = "/Properties<</A 10 0 R/B 11 0 R>>",
      .page_keys = "/Annots[" + stamp(4, 12) + stamp(0, 13) + "]",
      .catalog_keys =
          "/OCProperties<</OCGs[10 0 R 11 0 R]/D<</OFF[10 0 R]/AS[<</Event"
          "/Print/Category[/Print]/OCGs[10 0 R 11 0 R]>>]>>>>",
      .objects = {
          "<</Type/OCG/Name(A)/Usage<</Print<</PrintState/ON>>>>>>",
          "<</Type/OCG/Name(B)/Usage<</Print<</PrintState/OFF>>>>>>", form(50, "stamp"),
          form(35, "note")}}.Open();
  EXPECT_THAT(PrintToFile(document).Texts(), ElementsAre("paper stamp"));

  // What is opened in this mode becomes the template and leaves the pages as they are. It lies
  // below them, so its text is read first.
  document.SetTemplateMode(true);
  std::istringstream below(SamplePage{SampleText(10, 20, "(template) Tj")}.Bytes());
  ASSERT_TRUE(document.Open(below));
  document.SetTemplateMode(false);
  EXPECT_THAT(PrintToFile(document).Texts(), ElementsAre("template paper stamp"));
  document.SetTemplatePrint(false);
  EXPECT_THAT(PrintToFile(document).Texts(), ElementsAre("paper stamp"));
}

TEST(PrintToFile, FieldsAndPageNumbersPrintAndMarksDoNot) {
  IqvDocument document = OpenExample("form");
  ASSERT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue("Zoe Q"));
  ASSERT_TRUE(document.SetPageNumbering(IqvPageNumbersPosition::qvPageNumbersPositionBottomCenter,
                                        "Helvetica,10", 0, 200, 0, 1, "Sheet #page"));
  // Saved before the design state and the search, so it is the picture of the page without any
  // marks.
  const SavedFile saved(document);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  ASSERT_NE(document.ReachText(IqvReachTextOption::qvReachTextOptionStart, "Order form"), "");
  const SavedFile printed = PrintToFile(document);
  // The "#page" of the numbering has become the number of the page.
  EXPECT_THAT(printed.Texts()[0], AllOf(HasSubstr("Zoe Q"), HasSubstr("Sheet 1")));
  constexpr int faint = 16;  // a mark is seen through
  EXPECT_EQ(ShareOfDifferences(printed.Show(Reader::Mu), saved.Show(Reader::Mu), faint), 0);
}

TEST(PrintToFile, RowsOfATableDocumentPrint) {
  IqvDocument document;
  document.InitTable(2, 2);
  ASSERT_TRUE(document.ObjectByName("Cells[2,1]").Attribute("Text").SetValue("cell"));
  EXPECT_THAT(PrintToFile(document).Texts(), ElementsAre("cell"));
}

TEST(PrintToFile, WhatIsSeenThroughCanBecomeAPicture) {
  // Picture and mask are one pixel each, and the mask's 0x80 lets about half of the red ground
  // through.
  const std::string gray =
      "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
  IqvDocument document =
      SamplePage{.content = "1 0 0 rg 0 0 200 100 re f q 72 0 0 72 10 10 cm /I Do Q",
                 .resources = "/XObject<</I 10 0 R>>",
                 .objects = {MakeStream("\1", gray + "/SMask 11 0 R"), MakeStream("\x80", gray)}}
          .Open();
  const SavedFile mixed = PrintToFile(document);
  document.Attribute("PrintTransparenciesAsPNG").SetValue(true);
  const SavedFile flat = PrintToFile(document);
  document.Attribute("PrintTransparenciesAsPNG").SetValue(false);
  EXPECT_THAT(mixed.Ask("pdfimages -list {}"), HasSubstr("smask"));
  // Flattening leaves no mask in the file, and the comparison below shows that the page looks the
  // same with it and without.
  EXPECT_THAT(flat.Ask("pdfimages -list {}"), AllOf(Not(HasSubstr("smask")), HasSubstr(" 300 ")));
  EXPECT_EQ(ShareOfDifferences(flat.Show(Reader::Mu), mixed.Show(Reader::Mu)), 0);
}

TEST(PrintToFile, IsOpaqueWhereTransparenciesAreIgnored) {
  const std::string half = "/ExtGState<</G<</ca .5/BM/Multiply>>>>",
                    gray = "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace";
  // Three strips of 50 points meet transparency in three ways: a fill on the page, a fill inside a
  // form, and a picture with a mask. The probes at 500, 1500 and 2500 twips are 25, 75 and 125
  // points, the middle of each.
  IqvDocument document =
      SamplePage{
          .content = "/G gs 1 0 0 rg 0 0 50 100 re f /X Do q 50 0 0 100 100 0 cm /I Do Q",
          .resources = half + "/XObject<</X 10 0 R/I 11 0 R>>",
          .objects = {MakeStream("/G gs 1 0 0 rg 50 0 50 100 re f",
                                 "/Subtype/Form/BBox[0 0 200 100]/Resources<<" + half + ">>"),
                      MakeStream("\xFF\1\1", gray + "/DeviceRGB/SMask 12 0 R"),
                      MakeStream("\x80", gray + "/DeviceGray")}}
          .Open();
  for (const bool is_ignored : {false, true}) {
    document.Attribute("IgnoreTransparencies").SetValue(is_ignored);
    const Picture sheet = PrintToFile(document).Show(Reader::Poppler);
    // Red is the lowest byte of a colour, so the mask looks at green and blue. It drops their low
    // halves because the picture has a 1 in both. Opaque red leaves 0, whereas red seen through on
    // white paper leaves a good deal of them.
    for (const int x : {500, 1500, 2500})
      EXPECT_EQ((sheet.ColorAt(x, 1000) & 0xF0F000) == 0, is_ignored) << x;
  }
  // The attribute is still set here, but it must act on the sheets alone: the saved document keeps
  // its transparency.
  const Picture screen = SavedFile(document).Show(Reader::Poppler);
  EXPECT_NE(screen.ColorAt(1500, 1000), 0xFF) << "the document has changed";
}

// ---- The host ----

class Printing : public testing::Test {
 protected:
  // The members are made in the order they are declared, so the folder, the path and the document
  // all exist when this runs.
  Printing() { document.SetPrintFileName(file); }

  TemporaryFolder folder;
  std::filesystem::path file = folder / "out.pdf";
  IqvDocument document = OpenToPrint({"", "", "", ""}, "/Collate 1");
};

TEST_F(Printing, HostSkipsPagesAndEndsTheJob) {
  document.SetCopies(2);
  // The answer decides about each page: 1 prints it, 0 skips it, and -1 ends the job. Page 4 ends
  // it in the first of two sets, so the second never comes, and what was printed so far still
  // counts as a success.
  document.Events().PrintPage.Add([](IqvEventSender*, IqvEventArgs& page) {
    return page.value == 2 ? 0 : page.value == 4 ? -1 : 1;
  });
  ASSERT_TRUE(document.Print());
  EXPECT_EQ(WordsOnSheets(file), "p1|p3");
}

TEST_F(Printing, OutlastsAHandlerThatLetsTheDocumentGo) {
  document.Events().PrintPage.Add([&](IqvEventSender*, IqvEventArgs& page) {
    // The document moves into a local that ends with this statement, in the middle of its own job.
    // The remaining pages must print all the same.
    if (page.value == 2) const IqvDocument closed = std::move(document);
    return 1;
  });
  ASSERT_TRUE(document.Print());
  EXPECT_EQ(WordsOnSheets(file), "p1|p2|p3|p4");
}

TEST_F(Printing, PageByPageTakesEachAsItIsThen) {
  // Without StartPrint there is no job, so both calls are refused.
  EXPECT_FALSE(document.PrintPageIndex(0));
  EXPECT_FALSE(document.EndPrint());
  std::vector<std::pair<int, int>> steps;
  document.Events().ProcessingProgress.Add([&](auto*, IqvEventArgsProcessingProgress& progress) {
    steps.emplace_back(progress.CurrentStep, progress.TotalSteps);
    return 1;
  });
  ASSERT_TRUE(document.StartPrint());
  const IqvObject text = AddText(document.GetPage(2), "first", {1440, 5000, 5000, 6000});
  // The index counts from 0 while GetPage counts from 1, so both calls print the same page.
  EXPECT_TRUE(document.PrintPageIndex(1));
  EXPECT_THAT(steps, ElementsAre(std::pair(1, 1), std::pair(0, -1)));
  text.Attribute("Text").SetValue("second");
  // A page is taken at the moment of the call. The sheet printed before keeps "first", although
  // the text has changed since.
  EXPECT_TRUE(document.PrintPage(document.GetPage(2)));
  // Four pages have the indices 0 to 3.
  EXPECT_FALSE(document.PrintPageIndex(4));
  // Sheets already taken must outlast the page they came from.
  EXPECT_TRUE(document.DeletePage(2, false));
  EXPECT_GT(document.Attribute("PrintJobID").Value().ToInt(), 0);
  // The file doesn't appear before EndPrint.
  EXPECT_FALSE(std::filesystem::exists(file));
  ASSERT_TRUE(document.EndPrint()) << document.PrintErrorText();
  EXPECT_EQ(WordsOnSheets(file), "p2 first|p2 second");

  // The old file is removed so that the last check can tell whether a dropped job has written one.
  std::filesystem::remove(file);
  ASSERT_TRUE(document.StartPrint() && document.PrintPageIndex(0));
  // New content drops the job that was begun, so there is nothing left to end.
  document.InitBlank();
  EXPECT_FALSE(document.EndPrint());
  ASSERT_TRUE(document.StartPrint() && document.PrintPageIndex(0));
  // Replacing the document in the middle of a job must not leave a file either.
  document = IqvDocument();
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(Printing, LeavesTheDocumentAsItWas) {
  const auto state = [&] {
    // The saved file is compared by its counts of lines, words and bytes. The fixed id and the
    // dropped date lines remove what would differ between two saves anyway.
    return std::tuple(document.CurrentPageNumber(), document.UndoLevels(), document.Modified(),
                      SavedFile(document).Ask("qpdf --qdf --static-id {} - | grep -av Date | wc"));
  };
  document.SetCurrentPageNumber(3);
  const auto before = state();
  ASSERT_TRUE(document.Print());
  EXPECT_EQ(state(), before);
}

TEST_F(Printing, FailsWithAReasonAndWithoutAFile) {
  // Each failure must leave the folder empty, so a file begun and given up would be noticed too.
  const auto reason = [&](bool prompt = false) {
    EXPECT_FALSE(document.Print({}, prompt));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
    return document.PrintErrorText();
  };
  EXPECT_EQ(reason(true), "cancelled");
  // The limit holds for the copies of a single page, not just for those of the document.
  document.GetPage(4).Attribute("Copies").SetValue(1000);
  EXPECT_EQ(reason(), "more than 999 copies");
  document.GetPage(4).Attribute("Copies").SetValue(1);
  // On Linux each write to this device fails as if the disk were full.
  document.SetPrintFileName("/dev/full");
  EXPECT_EQ(reason(), "the disk is full");
  document.SetPrintFileName(file);
  const auto refusal =
      document.Events().PDFAction.Add([](IqvEventSender*, IqvEventArgsPDFAction&) { return 0; });
  EXPECT_EQ(reason(), "cancelled");
  // The handler must go, or the next reason would be its "cancelled" again.
  document.Events().PDFAction.Remove(refusal);

  // The user password is empty, so the saved file opens without one, but with leave to copy only
  // and not to print.
  document.Encrypt256("owner", "", IqvPermissions::qvCopyFromDocument);
  const SavedFile locked(document);
  ASSERT_TRUE(document.Open(locked.Path()));
  EXPECT_EQ(reason(), "the document does not permit printing");
}

TEST_F(Printing, SettingsTravelWithTheFile) {
  // The bytes include zeros, one of them at the end, and a bracket that has a meaning in PDF
  // strings, so cutting or failing to escape them would show.
  const std::pair<const char*, IqvValue> settings[] = {
      {"PrintSequence", IqvValue::Integers{2, -1}},
      {"PrinterDevMode", IqvValue::Bytes{0, 1, 2, 255, '(', 0}},
      {"MediaMap", "(stationery) (Plain)"}};
  // The file brings a sequence of its own, which the new one must replace and not join.
  document = OpenToPrint({"/PrintSequence[1 1]", ""});
  for (const auto& [name, value] : settings)
    EXPECT_TRUE(document.Attribute(name).SetValue(value));
  const SavedFile saved(document);
  IqvDocument again;
  ASSERT_TRUE(again.Open(saved.Path()));
  for (const auto& [name, value] : settings)
    EXPECT_EQ(again.Attribute(name).Value(), value) << name;
}

}  // namespace

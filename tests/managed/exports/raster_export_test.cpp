// Pages as TIFF and JPEG, and words out of scans.
#include "tests/managed/host.h"

namespace {

// Red sits in the lowest byte and blue in the highest, the reverse of the usual web notation.
constexpr int export_red = 0x0000FF, export_blue = 0xFF0000;

// The second page is turned, so it has another size.
IqvDocument MakeColoredPages() {
  IqvDocument document = MakePages(2);
  // There are 1440 units to an inch, so at 72 dpi 20 units make a pixel. This box covers 72 to 144
  // across and 144 to 216 down, and the blue one begins at 720 down.
  AddBox(document.GetPage(1), {1440, 2880, 2880, 4320}, export_red);
  AddBox(document.GetPage(1), {1440, 14400, 2880, 15000}, export_blue);
  document.RotatePage(2, IqvRotatePageOption(90));
  return document;
}

// The format stands in single quotes so that the shell leaves its percent signs and braces alone,
// which means it must not contain a single quote itself. The answer is repeated for each image in
// the file.
std::string AskImageMagick(const std::filesystem::path& file, const std::string& format) {
  return RunCommand("convert " + ShellQuote(file) + " -format '" + format + "' info:").output;
}

// "100" for red, "001" for blue.
std::string ChannelsAt(int x, int y) {
  // Channels run from 0 to 1 and are rounded, so slight losses from JPEG coding do not matter.
  // Paper reads "111 " and black "000 ".
  const std::string pixel = "%[fx:round(p{" + std::to_string(x) + "," + std::to_string(y) + "}.";
  return pixel + "r)]" + pixel + "g)]" + pixel + "b)] ";
}

TEST(RasterExport, EachTiffFormatIsReadByOthers) {
  const TemporaryFolder folder;
  IqvDocument document = MakeColoredPages();
  const IqvDocument::PageSize size = document.GetPageSize(1);
  // At 72 dpi a point is a pixel, so the page size in points is also the expected size of the
  // picture.
  const std::string wide = std::to_string(int(size.width)), high = std::to_string(int(size.height));
  // Each number is paired with the words that tiffinfo uses for its compression.
  const std::pair<unsigned, const char*> formats[] = {
      {0, "None"}, {1, "LZW"}, {257, "horizontal differencing"}, {7, "JPEG"}, {10, "Group 4"}};
  for (const auto& [format, coding] : formats) {
    SCOPED_TRACE(format);
    ASSERT_TRUE(document.ExportToTiff(folder / "a.tif", format == 10 ? 144 : 72, format));
    const CommandResult info = RunCommand("tiffinfo -D " + ShellQuote(folder / "a.tif"));
    EXPECT_EQ(info.status, 0);
    // Leaving off the first letter catches "Warning" as well as "warning".
    EXPECT_THAT(info.output, AllOf(HasSubstr(coding), Not(HasSubstr("arning")),
                                   HasSubstr(format == 10 ? "144, 144" : "72, 72")));
    if (format == 10) {  // paper, and blue as the dark colour that it is
      // At 144 dpi positions are doubled: 200 and 1460 hit the blue box that is at 100 and 730 in
      // the other formats. This format has only black and white, so blue comes out as 000.
      EXPECT_EQ(AskImageMagick(folder / "a.tif[0]", ChannelsAt(2, 600) + ChannelsAt(200, 1460)),
                "111 000 ");
      continue;
    }
    // Both pages answer in turn, the second with its sides swapped: 612 by 792 would give "612
    // 792,792 612,".
    EXPECT_EQ(AskImageMagick(folder / "a.tif", "%w %h,"),
              wide + " " + high + "," + high + " " + wide + ",");
    // The three points lie in the red box, in the blue box and on bare paper.
    EXPECT_EQ(AskImageMagick(folder / "a.tif[0]",
                             ChannelsAt(100, 180) + ChannelsAt(100, 730) + ChannelsAt(300, 400)),
              "100 001 111 ");
  }
}

TEST(RasterExport, JpegFilesAreNumberedInTheOrderOfTheSequence) {
  const TemporaryFolder folder;
  // The dot in the folder's name must not be taken for the start of the file's extension.
  std::filesystem::create_directory(folder / "with.dot");
  IqvDocument document = MakeColoredPages();
  // Page 2 comes first, and 9 is passed over because there is no such page, so two files result.
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{2, 9, 1});
  for (const unsigned level : {7, 0}) {
    ASSERT_TRUE(document.ExportToJPeg(folder / "with.dot/scan", 72, level));
    // The first file has exactly the given name. It is wider than high, which shows that it holds
    // the turned page.
    EXPECT_EQ(AskImageMagick(folder / "with.dot/scan", "%[fx:w>h]"), "1");
    // Later files get a number and an extension. Renaming drops the extension, so the format below
    // is told from the content, and the next round has to write the file anew.
    std::filesystem::rename(folder / "with.dot/scan1.jpg", folder / "second");
    // The red box shows that this is page 1. Level 0 writes a bitmap even though the file is named
    // .jpg.
    EXPECT_EQ(AskImageMagick(folder / "second", ChannelsAt(100, 180) + "%m"),
              level ? "100 JPEG" : "100 BMP3");
  }
}

TEST(RasterExport, TakesOnlyTheSelection) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(1);
  // With nothing selected there is nothing to export, and the call fails.
  EXPECT_FALSE(document.ExportSelectionToJPeg(folder / "a.jpg", 72, 9));
  AddBox(document.GetPage(1), {1440, 2880, 4320, 4320}, export_red).SetSelected(true);
  // This box lies over the selected one in the same place and is not selected. If it were drawn
  // too, the sample would be blue.
  AddBox(document.GetPage(1), {1440, 2880, 4320, 4320}, export_blue);
  ASSERT_TRUE(document.ExportSelectionToJPeg(folder / "a.jpg", 72, 9));
  // The picture is cut to the selection: 4320 - 1440 = 2880 units, or two inches, about 144 pixels
  // at 72 dpi.
  EXPECT_EQ(AskImageMagick(folder / "a.jpg", ChannelsAt(70, 30) + "%[fx:round(w/72)]"), "100 2");
}

TEST(RasterExport, ACancelLeavesFilesAndDocumentAsTheyWere) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "a.jpg", "old");
  IqvDocument document = OpenExample("letter");
  document.Events().ProcessingProgress.Add(
      [](IqvEventSender*, IqvEventArgsProcessingProgress& step) {
        // The first step is let through and the second refused, so the export stops when work has
        // already been done.
        return step.CurrentStep < 2 ? 1 : 0;
      });
  EXPECT_FALSE(document.ExportToJPeg(folder / "a.jpg", 20, 7));
  EXPECT_EQ(document.ExportErrorText(), "cancelled");
  EXPECT_EQ(document.Attribute("Errors").Value().ToObjects().size(), 1u);
  EXPECT_EQ(ReadFileText(folder / "a.jpg"), "old");
  // Neither a numbered picture nor a temporary file may be left next to the old one.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
  EXPECT_FALSE(document.Modified());
  EXPECT_EQ(document.CurrentPageNumber(), 1);
}

IqvDocument MakeScan(const std::string& words) {
  IqvDocument document;
  document.InitBlank();
  document.SetPageWidth(7200);
  document.SetPageLength(2880);
  AddText(document.GetPage(1), words, {720, 720, 7000, 2000}, "Times New Roman,14");
  // Flattening at 300 dpi turns the text into one picture, so the page has no words until they are
  // recognised.
  document.FlattenPageContents(1, 300);
  return document;
}

TEST(Recognition, WordsLieUnseenWhereTheScanShowsThem) {
  IqvDocument document = MakeScan("Schöne Grüße aus den Bergen");
  // Taken before recognition, this is the measure for the pixels afterwards: added words must not
  // change a single one.
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  for (const bool is_305 : {true, false}) {
    document.Attribute("OCRWithTesseract305").SetValue(is_305);
    ASSERT_TRUE(document.OCRPageRange(1, 1, "deu")) << document.ExportErrorText();
    ASSERT_TRUE(document.OCRPageRange(1, 1, "deu"));  // adds nothing
    const SavedFile saved(document);
    EXPECT_THAT(saved.Texts(), ElementsAre("Schöne Grüße aus den Bergen"));
    EXPECT_EQ(saved.Show(Reader::Poppler).pixels, before.pixels);
    // The text was set at 720, and 60 units are three points, so the word has to lie over its
    // image.
    EXPECT_NEAR(FindText(document.GetPage(1), "Schöne").Attribute("Left").Value().ToInt(), 720, 60);
    // One Undo must remove the words, so the second recognition may not have left a step of its
    // own. It also clears the page for the other setting.
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(document.GetPageText(1), "");
  }
}

TEST(Recognition, WordsOfATurnedScanAreFoundAndBlackedOutAsTheyLie) {
  // Angles are in radians. The 0.06 adds a tilt of about 3.4 degrees to the half turn.
  constexpr float half_turn = 3.14159f, askew = 0.06f;
  IqvDocument scan = MakeScan("The reference is unmistakable");
  ASSERT_TRUE(scan.GetPage(1).Objects().at(0).Attribute("Rotation").SetValue(half_turn + askew));
  ASSERT_TRUE(scan.OCRPageRange(1, 1)) << scan.ExportErrorText();
  EXPECT_THAT(SavedFile(scan).Texts(), ElementsAre(HasSubstr("unmistakable")));

  IqvMemoryStream file;
  ASSERT_TRUE(scan.Save(file));
  // Saving leaves the position behind the last byte, so the stream is set back before it is read.
  file.SetPosition(0);
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  const auto found = document.FindAll("The reference is unmistakable", true);
  ASSERT_EQ(found.size(), 1u);
  constexpr int white = 0xFFFFFF;
  // The cover is white like the paper, so any ink outside the found rectangles shows up as a dark
  // sample.
  ASSERT_TRUE(document.Redact(found[0].rectangles, {}, white));
  const Picture left = SavedFile(document).Show(Reader::Poppler);
  // A plain char may be signed, and white would then be -1, hence the cast before comparing.
  EXPECT_TRUE(
      std::ranges::all_of(left.pixels, [](char sample) { return std::uint8_t(sample) > 200; }));
}

TEST(Recognition, ReadsTintedGroundAndNamesWhatHasNoWords) {
  // The lines serve twice: as ink for the scan and, in one round, as text laid over it.
  const auto add_lines = [](IqvDocument& document) {
    return AddText(document.GetPage(1),
                   "the contract has been signed by all members\n"
                   "and the office keeps a copy of every letter",
                   {1440, 1440, 9000, 2400}, "Times New Roman,12");
  };
  // The word is in none of the texts, so a hit can only be the remark that a picture may hold
  // unread words.
  const auto is_doubtful = [](const IqvDocument& document) {
    return std::ranges::any_of(document.FindEverywhere("secret"), [](const auto& place) {
      return place.place == "perhaps in its picture";
    });
  };
  for (const bool all : {false, true}) {
    SCOPED_TRACE(all);
    IqvDocument scan;
    scan.InitBlank();
    add_lines(scan);
    AddBox(scan.GetPage(1), {1300, 2900, 9000, 3900}, IqvColor(128, 128, 128));
    AddText(scan.GetPage(1), "the account is unmistakable\nand its holder lives abroad",
            {1440, 3000, 9000, 3800}, "Times New Roman,12");
    // The grey box and its lines become part of the picture, so recognition has to read dark
    // letters on a tinted ground.
    scan.FlattenPageContents(1, 300);
    if (all) {
      ASSERT_TRUE(scan.OCRPageRange(1, 1)) << scan.ExportErrorText();
      EXPECT_THAT(scan.GetPageText(1), HasSubstr("unmistakable"));
    } else {
      // Mode 3 is invisible text in PDF. Only the upper lines get words this way, and those on the
      // grey ground stay unread, so the page must still be named as doubtful.
      ASSERT_TRUE(add_lines(scan).Attribute("TextRenderingMode").SetValue(3));
    }
    EXPECT_EQ(is_doubtful(scan), !all);
  }
}

TEST(Recognition, PagesWhoseWordsMakeNoSenseStayPictures) {
  IqvDocument document =
      MakeScan("\u5408\u540C\u7F16\u53F7\u548C\u5BA2\u6237\u5730\u5740\u4E0D\u5F97\u516C\u5F00");
  // One line of nonsense is dropped quietly and the call succeeds, while four such lines, as
  // below, make it fail with a reason.
  ASSERT_TRUE(document.OCRPageRange(1, 1)) << document.ExportErrorText();
  EXPECT_EQ(document.GetPageText(1), "");

  const std::string line = "\u5408\u540C\u7F16\u53F7\u548C\u5BA2\u6237\u5730\u5740\n";
  IqvDocument letter = MakeScan(line + line + line + line);
  EXPECT_FALSE(letter.OCRPageRange(1, 1));
  EXPECT_THAT(letter.ExportErrorText(), HasSubstr("makes no sense"));
  EXPECT_EQ(letter.GetPageText(1), "");
}

TEST(Recognition, DotsThatLeadToANumberAreNoWords) {
  const std::string dots(60, '.');
  IqvDocument document = MakeScan("Rivers " + dots + " 4\nHills and towns " + dots + " 12\nRoads " +
                                  dots + " 27\nBridges " + dots + " 35");
  ASSERT_TRUE(document.OCRPageRange(1, 1)) << document.ExportErrorText();
  const std::string text = document.GetPageText(1);
  for (const char* const word : {"Rivers", "Hills and towns", "12", "Roads", "27", "Bridges", "35"})
    EXPECT_THAT(text, HasSubstr(word));
  // Each row has 60 dots. Even two in a row would show that a leader was taken for text.
  EXPECT_THAT(text, Not(HasSubstr("..")));
}

TEST(Recognition, ReadsAnAreaWithoutChangingThePage) {
  const IqvDocument document = MakeScan("Invoice 4711\nnot this line");
  // The area ends at 1040. The first line starts at 720 and is 14 points, or 280 units, high, so
  // the second falls outside.
  const std::vector<IqvObject> words = document.GetObjectsInRectangle(
      600, 650, 4000, 1040, IqvGetRectObjectsConstants::qvGetRectObjectsUseOCRIfNoTextObjectsFound);
  ASSERT_EQ(words.size(), 2u);
  EXPECT_EQ(words[1].Attribute("Text").Value().ToString(), "4711");
  // The words are handed back as objects but not added: the page still holds just its picture.
  EXPECT_EQ(document.GetPage(1).Objects().size(), 1u);
}

TEST(Recognition, SaysWhatIsMissingAndAsksTheDownloader) {
  IqvDocument document = MakePages(1);
  // The document has a single page, so this range lies wholly outside it.
  EXPECT_FALSE(document.OCRPageRange(2, 3));
  EXPECT_FALSE(document.OCRPageRange(1, 1, "../eng"));
  EXPECT_THAT(document.ExportErrorText(), HasSubstr("no name of a language"));

  const TemporaryFolder folder;
  for (const char* const name : {"tessdata", "downloader"})
    std::filesystem::create_directory(folder / name);
  // The script strips -f from its first argument to get a folder and writes the other two there,
  // so the test can read how it was called.
  WriteFileBytes(folder / "downloader/zwOCRDataDownloader",
                 "#!/bin/sh\necho \"$2 $3\" >\"${1#-f}/asked\"");
  // A file just written is not executable, and without this the script could not be started.
  std::filesystem::permissions(folder / "downloader/zwOCRDataDownloader",
                               std::filesystem::perms::owner_all);
  document.Attribute("OCRDataFilesLocation").SetValue(folder.Path().string());
  document.Attribute("OCRMissingLangFilesAction").SetValue(2);
  document.Attribute("OCRDataDownloadURI").SetValue("https://example.org/;x");
  // The script fetches nothing, so the language is still missing after it has run and the call
  // fails.
  EXPECT_FALSE(document.OCRPageRange(1, 1, "fra"));
  EXPECT_THAT(document.ExportErrorText(), HasSubstr("\"fra\" is missing"));
  // The semicolon arrives inside its argument, so the address was passed whole and not split by a
  // shell.
  EXPECT_EQ(ReadFileText(folder / "tessdata/asked"), "-lfra -uhttps://example.org/;x\n");
  // These count for the whole process.
  document.Attribute("OCRDataFilesLocation").SetValue("");
  document.Attribute("OCRMissingLangFilesAction").SetValue(0);
}

}  // namespace

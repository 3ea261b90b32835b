// Text that is taken from the picture of a page.
#include "imaging/raster/raster_image.h"
#include "report/document/showing/rendering.h"
#include "tests/export/docx/docx_file.h"

using namespace testing;

namespace {

// The upper left of a page with this content, as a picture.
qvRef<qvReportDoc> MakeScan(const std::string& content) {
  // The area is in twentieths of a point: 7200 by 4320 are 360 by 216 points, or 5 by 3 inches,
  // which gives 1000 by 600 pixels at 200 dots an inch. The image dictionary below states these
  // pixel numbers again, so both places have to change together.
  const auto canvas =
      MakeSamplePdf({{content}})
          ->RenderPageToImage(0, {.area = {0, 0, 7200, 4320}, .dots_per_inch = 200});
  std::string samples;
  for (int y = 0; y < canvas->Height(); ++y) {
    // A pixel gives one sample, its lowest byte. In black, white and grey that byte equals the
    // other colour channels, so the content should have no other colours.
    for (const std::uint32_t pixel : canvas->Row(y))
      samples += static_cast<char>(pixel);
  }
  // The image is stretched to 360 by 216 points with its foot at 576 = 792 - 216, so the words lie
  // where the content had drawn them. Further objects are numbered from 10, so the stream is
  // object 10.
  return MakeSamplePdf(
      {{"360 0 0 216 0 576 cm /Scan Do"}}, "/XObject<</Scan 10 0 R>>",
      {MakeStream(
          samples,
          "/Subtype/Image/Width 1000/Height 600/BitsPerComponent 8/ColorSpace/DeviceGray")});
}

// A scan gives its words under mode "2". A page with text of its own is read anew under "1" as
// well, as a test below shows.
DocxSettingList WithRecognition(const std::string& mode, const std::string& language = "eng") {
  return {{"Standard:OCROptions", mode},
          {"Standard:OCRZoomLevel", "300"},
          {"Standard:OCRLanguage", language}};
}

}  // namespace

// The same scan is exported twice. The first export proves that the page has no text of its own,
// so the words of the second one can only come from the pixels.
TEST(DocxRecognition, AScanGivesItsWords) {
  const auto scan = MakeScan(ShowText(72, 120, "The river went through the valley", "/F 14"));
  EXPECT_THAT(DocxFile(*scan).Paragraphs(), IsEmpty());
  EXPECT_THAT(DocxFile(*scan, WithRecognition("2")).Paragraphs(),
              ElementsAre("The river went through the valley"));
}

// The rule is drawn from 667 to 668, which is 124 to 125 points from the top, just below the
// baseline at 120.
TEST(DocxRecognition, AnUnderlinedWordLeavesItsPictureAndTheLineStays) {
  const std::string content = ShowText(72, 120, "The long meeting", "/F 14") + "72 667 106 1 re f ";
  const DocxFile file(*MakeScan(content), WithRecognition("2"));
  EXPECT_THAT(file.Paragraphs(), ElementsAre("The long meeting"));
  const TemporaryFolder folder;
  // When no picture was stored, at() throws and the test fails here.
  WriteFileBytes(folder / "left.png", file.Part(file.PartsBelow("word/media/").at(0)));
  CRasterImage left;
  left.LoadPng(folder / "left.png");
  int dark_rows = 0;
  for (int y = 0; y < left.GetHeight(); ++y) {
    int dark = 0;
    for (int x = 0; x < left.GetWidth(); ++x)
      dark += (left.GetPixel(x, y) & 255) < 128;
    if (dark == 0) continue;
    // The rule is 106 of the scan's 360 points wide, more than a quarter. What is left of a letter
    // would darken far fewer pixels of its row, so this tells the two apart.
    EXPECT_GT(dark, left.GetWidth() / 4) << y;
    ++dark_rows;
  }
  // Rows without ink are skipped above, so without this a picture that lost its rule as well would
  // pass.
  EXPECT_GT(dark_rows, 0);
}

// The bar reaches from 107 to 137 points below the top and holds the first baseline, at 120. The
// second line stands on the bare page in black.
TEST(DocxRecognition, WhiteWordsOnADarkBarStayWhite) {
  const std::string content = "0.1 g 60 655 260 30 re f 1 g " +
                              ShowText(72, 120, "Invoice for June", "/F 14") + "0 g " +
                              ShowText(72, 180, "The river went through the valley", "/F 14");
  const DocxFile file(*MakeScan(content), WithRecognition("2"));
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre("Invoice for June", "The river went through the valley"));
  // One style in white, and no more: the line below the bar must not take over the colour.
  EXPECT_EQ(CountOf(file.Part("word/styles.xml"), R"(<w:color w:val="FFFFFF"/>)"), 1);
}

// The part of the page's picture that is dark.
double MeasureInk(const DocxFile& file) {
  // Reads the first picture of the export back and counts pixels whose lowest byte is below 128.
  // The result is a share between 0 and 1, so pictures of different sizes can be compared.
  const TemporaryFolder folder;
  WriteFileBytes(folder / "left.png", file.Part(file.PartsBelow("word/media/").at(0)));
  CRasterImage left;
  left.LoadPng(folder / "left.png");
  int dark = 0;
  for (int y = 0; y < left.GetHeight(); ++y) {
    for (int x = 0; x < left.GetWidth(); ++x)
      dark += (left.GetPixel(x, y) & 255) < 128;
  }
  return double(dark) / left.GetWidth() / left.GetHeight();
}

// In each case "read" has to become paragraphs and vanish from the picture, while "left" has to
// stay there and give no paragraph.
TEST(DocxRecognition, WhatIsOnItsSideOrAGuessStaysInItsPicture) {
  const std::string heading = ShowText(72, 40, "The river went through the valley", "/F 14");
  std::string digits;
  // Single digits, 20 points apart from 80 to 180: a column in which no word confirms what was
  // read.
  for (int i = 0; i < 6; ++i)
    digits += ShowText(72, 80 + 20 * i, std::string(1, "314224"[i]), "/F 14");
  const struct {
    const char* name;
    std::string read, left;
    std::vector<std::string> paragraphs;
  } cases[] = {
      {"a note",
       heading,
       "BT /F 12 Tf 0 1 -1 0 250 590 Tm (Received in November) Tj ET ",
       {"The river went through the valley"}},
      {"a column of digits", heading, digits, {"The river went through the valley"}},
      {"the page",
       "",
       "q 0 1 -1 0 400 600 cm BT /F 14 Tf 0 100 Td (The river went through) Tj 0 -20 Td "
       "(the valley and the town) Tj 0 -20 Td (until it reached the sea) Tj ET Q ",
       {}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const DocxFile file(*MakeScan(one.read + one.left), WithRecognition("2"));
    EXPECT_EQ(file.Paragraphs(), one.paragraphs);
    // The measure is a scan of "left" alone, exported without recognition. More ink than that
    // means that words were read but not removed, and less that too much was removed. A tenth
    // either way is allowed.
    const double left = MeasureInk(DocxFile(*MakeScan(one.left)));
    EXPECT_NEAR(MeasureInk(file), left, left / 10);
  }
}

// The messages are collected by the document, so it is made here and outlives the export, which is
// wanted for its effect on them alone.
TEST(DocxRecognition, SaysThatAllWordsWereHidden) {
  const auto count_messages = [](const std::string& content, const std::string& mode) {
    const auto document = MakeSamplePdf({{content}});
    DocxFile(*document, {{"Special:OCRFromPDFRenderingMode", mode}});
    return document->GetErrors().size();
  };
  // Text mode 3 draws nothing. The mode is set back to 0 at the end, so that what is appended
  // below can be seen.
  const std::string hidden = "3 Tr " + ShowText(72, 120, "Green valley") + "0 Tr ";
  EXPECT_EQ(count_messages(hidden, "1"), 1u);
  EXPECT_EQ(count_messages(hidden, "2"), 0u);
  // A single visible line is enough to keep the message away.
  EXPECT_EQ(count_messages(hidden + ShowText(72, 160, "Seen"), "1"), 0u);
}

TEST(DocxRecognition, AScanThatItsTextReplacesIsNotStored) {
  // One grey sample is stretched over the whole page, and the text mode stays at 3, so the words
  // that follow are hidden ones.
  const std::string scan =
      "q 612 0 0 792 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q 3 Tr ";
  const auto pictures = [](const std::string& content, const std::string& mode) {
    return DocxFile({{content}}, {{"Special:OCRFromPDFRenderingMode", mode}})
        .PartsBelow("word/media/");
  };
  const std::string text = ShowText(72, 120, "Green valley");
  // The picture goes only when hidden words are there and mode "2" shows them. Under "1", or
  // without words, dropping it would leave the page empty.
  EXPECT_THAT(pictures(scan + text, "2"), IsEmpty());
  EXPECT_THAT(pictures(scan + text, "1"), SizeIs(1));
  EXPECT_THAT(pictures(scan, "2"), SizeIs(1));

  // Two halves of 396 points make up the page. They have to be taken as one scan, for neither
  // covers the page by itself.
  const std::string strips =
      "q 612 0 0 396 0 396 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q "
      "q 612 0 0 396 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 50> EI Q 3 Tr ";
  EXPECT_THAT(pictures(strips + text, "2"), IsEmpty());
  EXPECT_THAT(pictures(strips, "2"), SizeIs(2));
}

TEST(DocxRecognition, EitherAPictureOrItsWordsAreShown) {
  const auto show = [](const std::string& place, const std::string& seen) {
    return DocxFile({{"q " + place + " cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q 3 Tr " +
                      ShowText(72, 120, "Green valley", "/F 30") + "0 Tr " + seen}},
                    {{"Special:OCRFromPDFRenderingMode", "2"}});
  };
  // A margin of 6 points on each side still counts as a scan of the page: 600 + 12 = 612 and 780 +
  // 12 = 792.
  const DocxFile with_margin = show("600 0 0 780 6 6", "");
  EXPECT_THAT(with_margin.PartsBelow("word/media/"), IsEmpty());
  EXPECT_THAT(with_margin.Paragraphs(), ElementsAre("Green valley"));
  // The photo covers 300 by 100 points and the hidden words lie inside it. Here the picture wins,
  // and showing the words too would give the content twice.
  const DocxFile photo = show("300 0 0 100 60 640", ShowProse(300, 9));
  EXPECT_THAT(photo.PartsBelow("word/media/"), SizeIs(1));
  EXPECT_THAT(photo.Paragraphs(), Not(Contains("Green valley")));
}

// A chart 400 points wide and a photo, each with one word, and scans.
TEST(DocxRecognition, OnlyPicturesOfTextGiveWay) {
  // Two hexadecimal digits make one sample, so half the length of the string is the width of a
  // picture one sample high.
  const auto show = [](const std::string& place, const std::string& samples) {
    return "q " + place + " cm BI /W " + std::to_string(samples.size() / 2) +
           " /H 1 /BPC 8 /CS /G /F /AHx ID " + samples + "> EI Q ";
  };
  // It lies from 60 to 360 points below the top, so the label at 200 is inside it. The scan that
  // is "close above" in a case below begins at 366, a gap of 6 points.
  const std::string chart = show("450 0 0 300 72 432", "90");
  const std::string photo = show("612 0 0 792 0 0", "40E0");
  // The strips leave 200 points bare, from 292 to 492, but the label is not there. The upper
  // strips end at 392 and leave the foot of the page bare.
  const std::string strips = show("612 0 0 300 0 492", "E0") + show("612 0 0 292 0 0", "E0");
  const std::string upper_strips =
      show("612 0 0 200 0 592", "E0") + show("612 0 0 200 0 392", "E0");
  const std::string dark_edge = show("612 0 0 792 0 0", "20E0E0E0E0E0E0E0E0E0E0E0E0E0E0E0E0E0E0E0");
  const std::string label = ShowText(200, 200, "Sales");
  const std::string prose = ShowProse(380, 9);
  const struct {
    const char* name;
    std::string content;
    int pictures;
    bool has_label, has_prose;
  } cases[] = {
      {"alone", chart + "3 Tr " + label, 1, false, false},
      {"close above a scan", chart + ShowPicture(72, 366, 450, 140) + "3 Tr " + label + prose, 1,
       false, true},
      {"upon a scan", ShowPicture(0, 0, 612, 792) + chart + "3 Tr " + label + prose, 1, false,
       true},
      {"a scan of the page", ShowPicture(10, 20, 592, 752) + "3 Tr " + label, 0, true, false},
      {"a scan with a margin", ShowPicture(50, 60, 512, 672) + "3 Tr " + label, 0, true, false},
      {"strips without a bare one", strips + "3 Tr " + label, 0, true, false},
      {"strips without the lower ones", upper_strips + "3 Tr " + label, 0, true, false},
      {"a scan with a dark edge", dark_edge + "3 Tr " + label, 0, true, false},
      {"behind the page's own text", ShowPicture(0, 0, 612, 792) + prose + "3 Tr " + label, 1,
       false, true},
      {"a photo of the page", photo + "3 Tr " + label, 1, false, false},
      {"a scan upon it", photo + ShowPicture(72, 366, 450, 140) + "3 Tr " + label + prose, 1, false,
       true},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const DocxFile file({{one.content}}, {{"Special:OCRFromPDFRenderingMode", "2"}});
    EXPECT_THAT(file.PartsBelow("word/media/"), SizeIs(one.pictures));
    // The count of references has to equal that of the stored pictures, so none is stored without
    // being shown.
    EXPECT_EQ(CountOf(file.Body(), "<v:imagedata"), one.pictures);
    // The flag counts as 0 or 1, so a label that is shown twice fails too.
    EXPECT_EQ(CountOf(file.Body(), "Sales"), one.has_label);
    EXPECT_EQ(CountOf(file.Body(), "the evening came"), one.has_prose);
  }
}

// The page claims the text "xxxx" for what it draws as "Green valley". A plain export believes the
// claim, and with recognition the drawn letters count. Bold, red and 28 half points, which is 14
// points, come from the page's font and colour.
TEST(DocxRecognition, TextsAreReadAnewAndKeepTheirLook) {
  const std::string page = "1 0 0 rg /Span<</ActualText(xxxx)>>BDC " +
                           ShowText(72, 120, "Green valley", "/B 14") + "EMC";
  EXPECT_THAT(DocxFile({{page}}).Paragraphs(), ElementsAre("xxxx"));
  for (const std::string mode : {"1", "2"}) {
    const DocxFile file({{page}}, WithRecognition(mode));
    EXPECT_THAT(file.Paragraphs(), ElementsAre("Green valley")) << mode;
    EXPECT_THAT(file.Part("word/styles.xml"),
                HasSubstr(R"(<w:b/><w:bCs/><w:color w:val="FF0000"/><w:sz w:val="28"/>)"));
  }
}

// A language that can't be loaded must not cost any words: the page's own text is exported, and
// one message tells of the failure.
TEST(DocxRecognition, WithoutAnEngineThePageKeepsItsText) {
  const auto document = MakeSamplePdf({{ShowText(72, 120, "Green valley")}});
  EXPECT_THAT(DocxFile(*document, WithRecognition("2", "nolanguage")).Paragraphs(),
              ElementsAre("Green valley"));
  EXPECT_THAT(document->GetErrors(), SizeIs(1));
}

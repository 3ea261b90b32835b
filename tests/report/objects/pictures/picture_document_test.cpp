// Picture files as documents, and pages as pictures.
#include "core/streams/stream.h"
#include "report/pages/report_page.h"
#include "tests/report/objects/pictures/quarters.h"

namespace {

using enum Varkel::Folvane::IqvRasterizeColorOption;
using testing::ContainsRegex;

TEST(PictureDocument, EachPictureOfTheFileIsAPage) {
  const TemporaryFolder folder;
  const auto data = [](const char* name) {
    return ShellQuote(TestFile("tests/imaging/data") / name);
  };
  const std::string file = ShellQuote(folder / "two.tif");
  // Joins two files into one and gives both pictures densities in inches: 6 by 3 dots for the
  // first, 10 by 3 for the second. With 10 by 6 pixels the first page is 10 / 6 * 1440 = 2400
  // twips wide and 6 / 3 * 1440 = 2880 high.
  ASSERT_EQ(RunCommand("tiffcp " + data("quad_lzw.tif") + " " + data("fax_black.tif") + " " + file +
                       " && for d in 0 1; do tiffset -d $d -s 296 2 " + file +
                       "; tiffset -d $d -s 282 $((6 + 4 * d)) " + file +
                       "; tiffset -d $d -s 283 3 " + file + "; done")
                .status,
            0);
  const auto document = qvMakeRef<qvReportDoc>(PageClasses());
  ASSERT_EQ(document->OpenFile(folder / "two.tif"), PDFOpenResult::Opened);
  ASSERT_EQ(document->GetPageCount(), 2u);
  EXPECT_EQ(document->GetPage(0)->GetDisplayedSize(), (qvPoint{2400, 2880}));
  EXPECT_EQ(document->GetPage(1)->GetDisplayedSize(), (qvPoint{1440, 2880}));
  EXPECT_THAT(Shown(*document, 1), LooksLike({white, 0, 0, white}));
  // The expression spans lines: the first picture is listed as plain image data, the second one
  // after it as a fax.
  EXPECT_THAT(ExpectEverywhere(*document, colored), ContainsRegex("image(.|\n)*ccitt"));
  ASSERT_EQ(document->RotatePage(0, 90), S_OK);
  ExpectEverywhere(*document, {blue, red, white, green});

  Bytes cut = PictureFileOf("quad24.bmp");
  cut.resize(100);
  // Opening a damaged file gives up the two former pages; the document is left with a single one.
  EXPECT_EQ(document->Open(qvBasicStream::Owning(cut)), PDFOpenResult::Damaged);
  EXPECT_EQ(document->GetPageCount(), 1u);
}

TEST(PictureDocument, FilesOfOthersEndInAnAnswer) {
  const auto folder = CorpusFile("tiff");
  if (folder.empty()) GTEST_SKIP() << "no corpus here";
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    // Entries without an extension aren't taken for pictures.
    if (!entry.path().has_extension()) continue;
    const auto document = qvMakeRef<qvReportDoc>(PageClasses());
    const PDFOpenResult result = document->OpenFile(entry.path());
    // For these it is enough that opening them comes to an end; the result isn't compared.
    if (entry.path().filename().string().starts_with("slow-unit")) continue;
    EXPECT_EQ(result, PDFOpenResult::Opened) << entry.path();
  }
}

TEST(Rasterize, OnePictureTakesThePlaceOfTheContent) {
  const struct {
    Varkel::Folvane::IqvRasterizeColorOption colors;
    int compression;
    Quarters quarters;
    const char* listed;
  } cases[] = {
      {qvColorOptionRGB, 0, {green, white, red, blue}, " 200 +200 +rgb +3 +8 +image"},
      {qvColorOptionGray, 9, {0x9A9A9A, white, 0x494949, 0x1A1A1A}, "gray +1 +8 +jpeg"},
      {qvColorOptionBW, 13, {white, white, 0, 0}, "gray +1 +1 +jbig2"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.listed);
    // Red, green and blue quarters with white at the bottom right, plus a text that must vanish.
    // Turned by 270 degrees, green comes to the top left. At 144 dots per inch the 100 points
    // become 200 pixels.
    const TestPage page(
        "1 0 0 rg 0 50 50 50 re f 0 1 0 rg 50 50 50 50 re f 0 0 1 rg 0 0 50 50 re f "
        "BT /Text 4 Tf 2 2 Td (secret) Tj ET");
    page.document->RotatePage(0, 270);
    ASSERT_EQ(page.document->GetPage(0)->Rasterize(144, c.colors, c.compression), S_OK);
    EXPECT_THAT(ExpectEverywhere(*page.document, c.quarters), ContainsRegex(c.listed));
    // The text has become pixels and can't be extracted any more, while the page's annotations
    // remain.
    EXPECT_THAT(page.document->GetPageText(0), testing::Not(testing::HasSubstr("secret")));
    EXPECT_FALSE(page.document->GetPage(0)->Pdf()->Get("Annots").IsEmpty());
  }
  const TestPage page("1 0 0 rg 0 0 100 100 re f");
  // A million dots per inch would need some 1.39 million pixels a side, and page 1 doesn't exist.
  // After both refusals the page can still be flattened.
  EXPECT_EQ(page.document->FlattenPageContents(0, 1000000), E_FAIL);
  EXPECT_EQ(page.document->FlattenPageContents(1, 72), E_INVALIDARG);
  EXPECT_EQ(page.document->FlattenPageContents(0, 72), S_OK);
  EXPECT_THAT(ExpectEverywhere(*page.document, {red, red, red, red}),
              ContainsRegex("100 +100 +rgb"));
}

}  // namespace

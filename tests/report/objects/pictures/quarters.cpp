/*
 * Checks a page by four pixels, one from each quarter, with a tolerance for every colour channel.
 * ExpectEverywhere takes one document through the renderer here, then saves it once and looks at
 * that same file through a reopened document and two outside readers. PicturePage prepares a page
 * whose picture is already placed.
 */
#include "tests/report/objects/pictures/quarters.h"

#include "core/streams/stream.h"
#include "report/document/showing/rendering.h"
#include "tests/support/readers.h"

namespace {

Quarters Sample(const PagePicture& page) {
  // A page 100 wide is sampled at 25 and 75, the middles of the quarters, far from the edges where
  // neighbouring colours blend.
  const int left = page.width / 4, right = page.width * 3 / 4;
  const int top = page.height / 4, bottom = page.height * 3 / 4;
  return {page.At(left, top), page.At(right, top), page.At(left, bottom), page.At(right, bottom)};
}

}  // namespace

Bytes PictureFileOf(std::string_view name) {
  return ReadFileBytes(TestFile("tests/imaging/data/" + std::string(name)));
}

PicturePage::PicturePage(std::string_view file_name)
    : TestPage("0.502 g 0 0 100 100 re f"), picture(qvMakeRef<qvPicture>(document.get())) {
  EXPECT_EQ(picture->LoadFromStream(PictureFileOf(file_name)), S_OK);
  // 2000 units are 100 points, twenty to the point.
  picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
  document->AddObject(picture, 0);
}

Quarters Shown(qvReportDoc& document, std::size_t page) {
  return Sample(PagePicture::Of(*document.RenderPageToImage(page, {})));
}

testing::Matcher<Quarters> LooksLike(const Quarters& wanted, int tolerance) {
  return testing::Truly([=](const Quarters& shown) {
    for (int i = 0; i < 12; ++i) {
      // Twelve steps are four colours of three channels: i = 7 gives colour 2 shifted by 8, its
      // green. The cast to int matters, as an unsigned difference below zero would wrap round and
      // fail.
      const auto part = [=](const Quarters& of) { return int(of[i / 3] >> i % 3 * 8 & 255); };
      if (std::abs(part(shown) - part(wanted)) > tolerance) return false;
    }
    return true;
  });
}

std::string ExpectEverywhere(qvReportDoc& document, const Quarters& wanted, int tolerance) {
  const auto right = LooksLike(wanted, tolerance);
  // EXPECT goes on after a failure, so the later readers are still tried; ASSERT would not compile
  // in a function that returns a string.
  EXPECT_THAT(Shown(document), right);
  const TemporaryFolder folder;
  EXPECT_TRUE(document.SaveFile(folder / "saved.pdf"));
  const auto saved = qvMakeRef<qvReportDoc>(PageClasses());
  saved->Pdf().Open(qvBasicStream::Owning(ReadFileBytes(folder / "saved.pdf")));
  EXPECT_THAT(Shown(*saved), right) << "saved";
  const auto pdf = folder / "saved.pdf";
  EXPECT_THAT(Sample(DrawWith(Reader::Poppler, pdf)), right) << "pdftoppm";
  // Some builds of it know nothing of real inks.
  EXPECT_THAT(Sample(DrawWith(Reader::Mu, pdf)),
              AnyOf(right, wanted == inks ? LooksLike(colored) : right))
      << "mutool";
  return RunCommand("pdfimages -list " + ShellQuote(pdf)).output;
}

AttributeValue ValueOf(qvObject& object, const char16_t* name) {
  AttributeValue value;
  EXPECT_EQ(object.GetAttribute(name, value), S_OK);
  return value;
}

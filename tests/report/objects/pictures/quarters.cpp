#include "tests/report/objects/pictures/quarters.h"

#include "core/streams/stream.h"
#include "imaging/files/picture_file.h"
#include "report/document/showing/rendering.h"

namespace {

template <class Pixel>
Quarters Sample(int width, int height, const Pixel& pixel) {
  const int left = width / 4, right = width * 3 / 4, top = height / 4, bottom = height * 3 / 4;
  return {pixel(left, top), pixel(right, top), pixel(left, bottom), pixel(right, bottom)};
}

Quarters ShownBy(const std::string& command, const std::filesystem::path& png) {
  EXPECT_EQ(RunCommand(command).status, 0) << command;
  PictureFile page;
  EXPECT_EQ(img_read_picture(ReadFileBytes(png), page, Limits()), IMG_OK);
  return Sample(page.width, page.height, [&](int x, int y) -> std::uint32_t {
    const std::uint8_t* const pixel = &page.samples.at(y * page.Stride() + 3 * x);
    return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
  });
}

}  // namespace

Bytes PictureFileOf(std::string_view name) {
  return ReadFileBytes(TestFile("tests/imaging/data/" + std::string(name)));
}

PicturePage::PicturePage(std::string_view file_name)
    : TestPage("0.502 g 0 0 100 100 re f"), picture(qvMakeRef<qvPicture>(document.get())) {
  EXPECT_EQ(picture->LoadFromStream(PictureFileOf(file_name)), S_OK);
  picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
  document->AddObject(picture, 0);
}

Quarters Shown(qvReportDoc& document, std::size_t page) {
  const auto canvas = document.RenderPageToImage(page, {});
  return Sample(canvas->Width(), canvas->Height(),
                [&](int x, int y) { return canvas->Row(y)[x] & 0xFFFFFF; });
}

testing::Matcher<Quarters> LooksLike(const Quarters& wanted, int tolerance) {
  return testing::Truly([=](const Quarters& shown) {
    for (int i = 0; i < 12; ++i) {
      const auto part = [=](const Quarters& of) { return int(of[i / 3] >> i % 3 * 8 & 255); };
      if (std::abs(part(shown) - part(wanted)) > tolerance) return false;
    }
    return true;
  });
}

std::string ExpectEverywhere(qvReportDoc& document, const Quarters& wanted, int tolerance) {
  const auto right = LooksLike(wanted, tolerance);
  EXPECT_THAT(Shown(document), right);
  const TemporaryFolder folder;
  EXPECT_TRUE(document.SaveFile(folder / "saved.pdf"));
  const auto saved = qvMakeRef<qvReportDoc>(PageClasses());
  saved->Pdf().Open(qvBasicStream::Owning(ReadFileBytes(folder / "saved.pdf")));
  EXPECT_THAT(Shown(*saved), right) << "saved";
  const std::string pdf = ShellQuote(folder / "saved.pdf");
  const auto png = folder / "page.png";
  EXPECT_THAT(
      ShownBy("pdftoppm -r 72 -singlefile -png " + pdf + " " + ShellQuote(folder / "page"), png),
      right)
      << "pdftoppm";
  // Some builds of it know nothing of real inks.
  EXPECT_THAT(ShownBy("mutool draw -c rgb -o " + ShellQuote(png) + " " + pdf + " 1", png),
              AnyOf(right, wanted == inks ? LooksLike(colored) : right))
      << "mutool";
  return RunCommand("pdfimages -list " + pdf).output;
}

AttributeValue ValueOf(qvObject& object, const char16_t* name) {
  AttributeValue value;
  EXPECT_EQ(object.GetAttribute(name, value), S_OK);
  return value;
}

// Pages of other programs look as independent readers draw them.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "imaging/files/png.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"

namespace {

// Root mean square difference of the colours; huge for pictures of another size.
double Difference(const qvCanvas& canvas, const std::filesystem::path& file) {
  PngImage picture;
  if (img_png_decode(ReadFileBytes(file), picture, Limits()) != IMG_OK || picture.bits != 8 ||
      picture.width != canvas.Width() || picture.height != canvas.Height()) {
    return 1000;
  }
  double sum = 0;
  const auto components = static_cast<std::size_t>(picture.components);
  const std::uint8_t* sample = picture.samples.data();
  for (int y = 0; y < picture.height; ++y) {
    for (const std::uint32_t pixel : canvas.Row(y)) {
      for (std::size_t i = 0; i < 3; ++i) {
        const double off = int(pixel >> (16 - 8 * i) & 255) - sample[components < 3 ? 0 : i];
        sum += off * off;
      }
      sample += components;
    }
  }
  return std::sqrt(sum / 3 / picture.width / picture.height);
}

TEST(PageContent, LooksAsOthersDrawIt) {
  const auto corpus = CorpusFile("features");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  double sum = 0;
  int pages = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(corpus.parent_path())) {
    if (entry.path().extension() != ".pdf") continue;
    const auto report = qvMakeRef<qvReportDoc>(PageClasses());
    qvPDFDocument& document = report->Pdf();
    const char* const password = "openpassword";
    if (document.OpenFile(entry.path(), password) != PDFOpenResult::Opened) continue;
    const std::string file = ShellQuote(entry.path());
    const auto first = folder / "a.png";
    const auto second = folder / "b.png";
    std::filesystem::remove(first);
    std::filesystem::remove(second);
    RunCommand("mutool draw -q -r 72 -p " + std::string(password) + " -o " + ShellQuote(first) +
               " " + file + " 1");
    std::error_code missing;
    const auto length = std::filesystem::file_size(first, missing);
    if (missing || length == 0) continue;  // too damaged for others
    const qvPDFPage::Size size = document.GetPagePtr(0)->GetShownSize();
    qvCanvas canvas(static_cast<int>(std::ceil(size.width - 0.001)),
                    static_cast<int>(std::ceil(size.height - 0.001)), 0xFFFFFFFF);
    DrawOnto(canvas, *document.GetPagePtr(0));
    qvCanvas by_objects(canvas.Width(), canvas.Height(), 0xFFFFFFFF);
    DrawObjectsOnto(by_objects, *report);
    bool same = true;
    for (int y = 0; y < canvas.Height(); ++y)
      same &= std::ranges::equal(canvas.Row(y), by_objects.Row(y));
    EXPECT_TRUE(same) << "its objects look different: " << entry.path();
    double difference = Difference(canvas, first);
    constexpr double small = 9;
    if (difference > small) {
      RunCommand("pdftoppm -r 72 -cropbox -png -singlefile -l 1 -upw " + std::string(password) +
                 " " + file + " " + ShellQuote(folder / "b"));
      if (std::filesystem::exists(second))
        difference = std::min(difference, Difference(canvas, second));
    }
    // Forms and tables are full of thin rules, which we draw crisp and black, and others gray.
    const auto kind = entry.path().parent_path().filename();
    const bool is_ruled = kind == "forms" || kind == "tables";
    EXPECT_LT(difference, is_ruled ? 35 : 20) << entry.path();
    if (is_ruled) continue;
    sum += difference;
    ++pages;
  }
  EXPECT_LT(sum / pages, 4.5);
}

}  // namespace

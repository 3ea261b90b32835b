// Pages of other programs look as independent readers draw them.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

namespace {

TEST(PageContent, LooksAsOthersDrawIt) {
  const auto corpus = CorpusFile("features");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  double sum = 0;
  int pages = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(corpus.parent_path())) {
    if (entry.path().extension() != ".pdf") continue;
    const auto report = qvMakeRef<qvReportDoc>(PageClasses());
    qvPDFDocument& document = report->Pdf();
    const char* const password = "openpassword";
    if (document.OpenFile(entry.path(), password) != PDFOpenResult::Opened) continue;
    const auto draw_with = [&](Reader reader) {
      const std::string option = reader == Reader::Mu ? "-p " : "-upw ";
      CommandResult complaints;
      return DrawWith(reader, entry.path(), {.options = option + password}, &complaints);
    };
    const PagePicture first = draw_with(Reader::Mu);
    if (first.pixels.empty()) continue;  // too damaged for others
    const qvPDFPage::Size size = document.GetPagePtr(0)->GetShownSize();
    // A size that rounding left a hair over a whole number must not gain a pixel: 612.0004 gives
    // 612, while 612.5 gives 613.
    qvCanvas canvas(static_cast<int>(std::ceil(size.width - 0.001)),
                    static_cast<int>(std::ceil(size.height - 0.001)), 0xFFFFFFFF);
    DrawOnto(canvas, *document.GetPagePtr(0));
    // The page is drawn a second time from the objects made of its content, and both pictures have
    // to match pixel for pixel.
    qvCanvas by_objects(canvas.Width(), canvas.Height(), 0xFFFFFFFF);
    DrawObjectsOnto(by_objects, *report);
    bool same = true;
    for (int y = 0; y < canvas.Height(); ++y)
      same &= std::ranges::equal(canvas.Row(y), by_objects.Row(y));
    EXPECT_TRUE(same) << "its objects look different: " << entry.path();
    const PagePicture ours = PagePicture::Of(canvas);
    double difference = MeanDifference(ours, first);
    constexpr double small = 9;
    // The second reader is run only where the first differs by more than 9, and then the nearer of
    // the two counts.
    if (difference > small)
      difference = std::min(difference, MeanDifference(ours, draw_with(Reader::Poppler)));
    // Forms and tables are full of thin rules, which we draw crisp and black, and others gray.
    const auto kind = entry.path().parent_path().filename();
    const bool is_ruled = kind == "forms" || kind == "tables";
    EXPECT_LT(difference, is_ruled ? 35 : 20) << entry.path();
    // Ruled pages have been held to their own limit of 35 and stay out of the average.
    if (is_ruled) continue;
    sum += difference;
    ++pages;
  }
  // With no page counted this is 0.0 / 0, which is not a number, so the comparison fails and a
  // corpus of unreadable files does not pass unnoticed.
  EXPECT_LT(sum / pages, 4.5);
}

}  // namespace

/*
 * Makes image files from a picture that has no data at all, once with time left and once with
 * none, and counts how many rows are asked for.
 */
#include "report/export/picture_files.h"

#include <gtest/gtest.h>

#include <memory>

#include "tests/support/spent_page.h"

namespace {

// A picture whose data ends before the first row.
class EndedRows : public qvPictureRows {
 public:
  explicit EndedRows(Format format) : format_(format) {}
  int Width() const override { return 4; }
  int Height() const override { return 1000; }
  Format GetFormat() const override { return format_; }
  bool Rewind() override { return true; }
  bool ReadRow(std::span<std::uint8_t>) override {
    // Counted so that the test can tell giving up early from going through all 1000 rows.
    ++reads;
    return false;
  }

  int reads = 0;

 private:
  Format format_;
};

}  // namespace

TEST(PictureFiles, AreWhiteWhereDataIsMissingButOnlyWhileThereIsTime) {
  using enum qvPictureRows::Format;
  for (const auto format : {Gray, BGRA}) {
    const auto rows = std::make_shared<EndedRows>(format);
    qvDrawnImage image;
    image.rows = rows;
    EXPECT_TRUE(qvMakeImageFile(image, 0, qvImageFile::Type::Fitting));
    // From here on the time for the page is used up, and the same picture gives no file after
    // fewer than ten rows.
    const SpentPage page;
    rows->reads = 0;
    EXPECT_FALSE(qvMakeImageFile(image, 0, qvImageFile::Type::Fitting));
    EXPECT_LT(rows->reads, 10);
  }
}

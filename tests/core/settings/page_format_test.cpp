/*
 * Checks how a page format gets its size from the default paper or from a box, and how turning,
 * fitting and cropping change it. Boxes come in points and are kept in twentieths of a point, so
 * 612 becomes 12240. The default paper is shared by formats made later, which is why the test that
 * sets it also resets it.
 */
#include "core/settings/page_format.h"

#include <gtest/gtest.h>

#include "platform/system/settings.h"

TEST(PageFormat, BeginsWithThePaperOfTheCountry) {
  qvSetDefaultPaper(qvPaper::A4);
  const qvPageFormat a4;
  EXPECT_EQ((std::array{a4.Width, a4.Length, a4.PaperSize}), (std::array{11906, 16838, 9}));
  qvSetDefaultPaper(qvPaper::Letter);
  const qvPageFormat letter;
  EXPECT_EQ((std::array{letter.Width, letter.Length, letter.PaperSize}),
            (std::array{12240, 15840, 1}));
  qvSetDefaultPaper({});
}

TEST(PageFormat, TakesABoxFromAnyCorner) {
  const struct {
    std::array<double, 4> box;
    std::array<int, 4> extent;  // width, length, origin
    int paper;
    bool landscape;
  } cases[] = {
      {{0, 0, 612, 792}, {12240, 15840, 0, 0}, 1, false},
      {{0, 792, 612, 0}, {12240, 15840, 0, 0}, 1, false},
      {{802, 622, 10, 10}, {15840, 12240, 200, 200}, 1, true},
      {{0, 0, 595, 842}, {11900, 16840, 0, 0}, 77, false},
      {{-1e300, 0, 1e300, 1}, {1 << 27, 20, -(1 << 27), 0}, 77, false},
  };
  for (const auto& [box, extent, paper, landscape] : cases) {
    qvPageFormat format;
    // 77 is a marker: where it survives, the box matched no known paper. 595 x 842 gives 11900 x
    // 16840, which is near A4 but not its 11906 x 16838.
    format.PaperSize = 77;
    format.SetMediaBox(box[0], box[1], box[2], box[3]);
    EXPECT_EQ((std::array{format.Width, format.Length, format.Origin.x, format.Origin.y}), extent);
    EXPECT_EQ(format.PaperSize, paper);
    EXPECT_EQ(format.IsLandscape(), landscape);
  }
}

TEST(PageFormat, TurnsShrinksAndCrops) {
  qvPageFormat format;
  format.SetMediaBox(0, 0, 612, 792);
  format.SetCropBox(600, 780, 20, 10);
  // The right edge gains the 400 cut off at the left and loses the 240 cut off at the right: 12240
  // + 400 - 240 = 12400.
  EXPECT_EQ(format.GetCropAdjustedRect(), (qvRect{0, 0, 12240 + 400 - 240, 15840 + 200 - 240}));

  format.SetLandscape(true);
  EXPECT_EQ(format.Width, 15840);
  EXPECT_EQ(format.CropBox, (qvPageFormat::Box{200, 400, 15600, 12000}));
  format.SetLandscape(false);
  EXPECT_EQ(format.Width, 12240);

  // The copy must be taken first, since fitting overwrites the sides. Turned by 90 degrees, the
  // length 15840 has to fit into 6120, hence 0.386 instead of 0.5.
  qvPageFormat turned = format;
  turned.Rotation = 90;
  format.ComputeFitScale(6120, 20000);
  EXPECT_EQ((std::pair{format.Width, format.Length}), (std::pair{6120, 7920}));
  turned.ComputeFitScale(6120, 20000);
  EXPECT_NEAR(turned.FitScale, 0.386, 0.001);

  // Angles are cut toward zero to a quarter turn and then brought into 0 to 270: -100 becomes -90
  // and so 270.
  for (const auto& [angle, expected] :
       {std::pair{100, 90}, {-100, 270}, {-45, 0}, {350, 270}, {720, 0}}) {
    EXPECT_EQ(qvPageFormat::NormalizeRotation(angle), expected);
  }
}

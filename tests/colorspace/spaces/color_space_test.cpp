/*
 * Converts colours of each kind of space to RGB and compares them with patches painted elsewhere,
 * then checks what happens when time runs out and when spaces refer to themselves. The comparison
 * writes one page with a 10 by 10 square for each patch, finds the spaces in its resources by name
 * and converts the same components with ToColorRef. MakeProfile supplies the ICC profile that this
 * page embeds.
 */
#include "colorspace/spaces/color_space.h"

#include <gtest/gtest.h>
#include <lcms2.h>

#include "colorspace/classes.h"
#include "colorspace/spaces/color_converter.h"
#include "tests/colorspace/both_pages.h"
#include "tests/support/spent_page.h"

namespace {

std::string MakeProfile() {
  const cmsCIExyY white{0.3457, 0.3585, 1};
  const cmsCIExyYTRIPLE wide{{0.7347, 0.2653, 1}, {0.1596, 0.8404, 1}, {0.0366, 0.0001, 1}};
  // One curve serves all three channels, so it is freed once, after the profile is saved and
  // closed.
  cmsToneCurve* curve = cmsBuildGamma(nullptr, 1.8);
  cmsToneCurve* curves[] = {curve, curve, curve};
  cmsHPROFILE profile = cmsCreateRGBProfile(&white, &wide, curves);
  cmsUInt32Number size = 0;
  // The first call, without a buffer, only tells the size; the second one fills the string.
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::string bytes(size, '\0');
  cmsSaveProfileToMem(profile, bytes.data(), &size);
  cmsCloseProfile(profile);
  cmsFreeToneCurve(curve);
  return bytes;
}

// A colour in the components of its own space: a palette index for Indexed, and L, a and b for
// Lab. The tolerance is the largest ColorDistance accepted.
struct Patch {
  std::string space;
  std::vector<float> color;
  int tolerance = 2;
};

TEST(ColorSpace, ColorsLookAsElsewhere) {
  // The first number is a reference to object 8, which holds 0.9505, so numbers in the array have
  // to be looked up too.
  const std::string white = "/WhitePoint[8 0 R 1 1.089]";
  const std::string cal_rgb = "[/CalRGB<<" + white +
                              "/Gamma[1.8 1.8 1.8]/Matrix[0.4497 0.2446 0.0252 0.3163 0.6720 "
                              "0.1412 0.1845 0.0833 0.9227]>>]";
  const std::string lab = "[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-100 100 -100 100]>>]";
  const std::string ink = "<</FunctionType 2/Domain[0 1]/C0[0 0 0]/C1[0.2 0.9 0.4]/N 1>>";
  const Patch patches[] = {
      {"/DeviceGray", {0.5f}},
      {"/DeviceRGB", {0.25f, 0.5f, 1}},
      {"/DeviceCMYK", {0, 0, 0, 0}},
      {"/DeviceCMYK", {0.5f, 0.2f, 0, 0}},
      {"/DeviceCMYK", {0, 1, 1, 0}},
      {cal_rgb, {0.5f, 0.2f, 0.8f}},
      {cal_rgb, {1, 1, 1}},
      {lab, {60, 40, -20}},
      {lab, {80, -50, 60}},
      {"[/ICCBased 5 0 R]", {0.5f, 0.2f, 0.8f}},
      {"[/ICCBased 5 0 R]", {0.9f, 0.85f, 0.1f}},
      {"[/Indexed/DeviceRGB 2<102030 405060 708090>]", {1}},
      {"[/Indexed " + lab + " 1 6 0 R]", {1}},
      {"[/Separation/Leaf/DeviceRGB " + ink + "]", {0.5f}},
      {"[/DeviceN[/A/B]/DeviceRGB 7 0 R]", {0.25f, 0.5f}},
  };
  std::string spaces = "/ColorSpace<<";
  std::string content;
  int count = 0;
  for (const Patch& patch : patches) {
    const std::string name = "/S" + std::to_string(count);
    spaces += name + " " + patch.space;
    content += name + " cs ";
    for (const float component : patch.color)
      content += std::to_string(component) + " ";
    // Adds to count only after the name was made from it, so that S0 stands at 0 and S1 at 10.
    content += "sc " + std::to_string(10 * count++) + " 0 10 10 re f\n";
  }
  // The objects are numbered from 5 in this order: the profile, the Lab palette, the function and
  // the lone number. Entry 1 of the palette is C0 A0 40, which is about L 75, a 25 and b -50. The
  // function turns a and b into a * b, b and a, so 0.25 and 0.5 give 0.125, 0.5 and 0.25.
  const BothPages page(10 * count, 10, spaces + ">>", content,
                       {HexStream("/N 3", MakeProfile()), HexStream("", "\x80\x80\x80\xC0\xA0\x40"),
                        HexStream("/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]",
                                  "{ 2 copy mul 3 1 roll exch }"),
                        "0.9505"});
  for (int i = 0; i < count; ++i) {
    const Patch& patch = patches[i];
    const auto* space =
        page.Find<qvPDFColorSpace>("S" + std::to_string(i), ResourceType::ColorSpace);
    ASSERT_TRUE(space) << patch.space;
    // ToColorRef has red in the lowest byte, the other picture has blue there. Its pixel is taken
    // from the middle of the square.
    const std::uint32_t color = qvSwapRedAndBlue(space->ToColorRef(patch.color));
    const std::uint32_t other = page.DrawnElsewhere().At(10 * i + 5, 5);
    EXPECT_LE(ColorDistance(color, other), patch.tolerance)
        << patch.space << std::hex << ' ' << color << ' ' << other;
  }
}

TEST(ColorSpace, InksStayWhiteOnceTheTimeOfThePageIsOver) {
  // An ink whose function goes from 0 to 0, so every amount of it is black. White can then only
  // come from colours that weren't converted any more.
  const qvColorConverterRef black =
      qvInkConverter(1, qvGrayConverter(),
                     qvMakePowerFunction({.domain = {}, .range = {}, .from = {0}, .to = {0}}));
  const std::vector<float> colors(1000, 1);
  std::vector<std::uint32_t> pixels(colors.size());
  const SpentPage page;
  black->ConvertColors(colors.data(), pixels);
  EXPECT_EQ(pixels.front(), 0xFF000000);
  // The pixels began as 0, so the rest is filled with white on purpose and not just left as it
  // was.
  EXPECT_EQ(pixels.back(), 0xFFFFFFFF);
}

TEST(ColorSpace, CannotStandOnItself) {
  TestPDF pdf;
  qvAddColorClasses(TestOwner::Classes());
  // Numbers start at 1 here. Objects 1 and 2 are palettes based on each other, and 3 is a pattern
  // space based on itself. They still load, but have -1 components and no colour.
  pdf.OpenObjects({"[/Indexed 2 0 R 1<0001>]", "[/Indexed 1 0 R 1<0001>]", "[/Pattern 3 0 R]"});
  for (std::uint32_t number = 1; number <= 3; ++number) {
    const auto space = pdf.source->Load<qvPDFColorSpace>(number, "ColorSpace");
    ASSERT_TRUE(space);
    EXPECT_EQ(space->GetNumComponents(), -1);
    EXPECT_EQ(space->ToColorRef(std::vector<float>{0}), qvPDFColorSpace::no_color);
  }
}

}  // namespace

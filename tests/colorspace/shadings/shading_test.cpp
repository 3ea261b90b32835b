/*
 * Paints shadings of all seven types and compares them with the page drawn elsewhere, then checks
 * single colours, patterns and meshes that are huge or read under time pressure. Shadings come
 * either from a page's resources or from MakeShading, which reads a dictionary and attaches mesh
 * data. Paint gives 60 by 60 pixels in which 0 means unpainted, and Alike measures how many of
 * them agree with the other picture. Colours asked for one at a time have red in the lowest byte,
 * painted pixels have blue there.
 */
#include "colorspace/shadings/shading.h"

#include <gtest/gtest.h>

#include <chrono>

#include "colorspace/shadings/pattern.h"
#include "imaging/coding/bits.h"
#include "tests/colorspace/both_pages.h"
#include "tests/support/spent_page.h"

namespace {

constexpr int side = 60;

// The data of a mesh whose numbers all have 8 bits; places go from 0 to 60.
std::string MeshData(const std::vector<int>& numbers) {
  // Each number becomes one byte, so it has to lie between 0 and 255.
  return {numbers.begin(), numbers.end()};
}

std::vector<std::uint32_t> Paint(const qvPDFShading& shading) {
  std::vector<std::uint32_t> pixels(side * side);
  // Turns the picture over, because y grows upwards in the shading and downwards in the rows: y =
  // 50 lies in the rows around 10.
  shading.Paint(qvMatrix{1, 0, 0, -1, 0, side}, side, side, pixels);
  return pixels;
}

// The share of pixels that are the same. Others take a colour from a pixel's corner, and their
// edges may lie a pixel apart.
double Alike(const std::vector<std::uint32_t>& pixels, const PagePicture& other, int left) {
  int same = 0;
  for (int at = 0; at < side * side; ++at) {
    const std::uint32_t pixel = pixels[std::size_t(at)];
    // A pixel of 0 was left unpainted and counts as the white of the page. The parameter left is
    // where this shading's square begins on the page that all of them share.
    same += ColorDistance(pixel ? pixel : 0xFFFFFF, other.At(left + at % side, at / side)) <= 9;
  }
  return same / double(side * side);
}

TEST(Shading, AllTypesLookAsElsewhere) {
  const std::string ramp =
      "/Function<</FunctionType 2/Domain[0 1]/C0[0.9 0.3 0.3]/C1[0.4 0.5 0.8]/N 1>>";
  const std::string rgb = "/ColorSpace/DeviceRGB";
  // Decoding 0 to 255 as 0 to 255 keeps each coordinate byte as it is, while colours are brought
  // down to between 0 and 1.
  const std::string mesh = rgb +
                           "/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8"
                           "/Decode[0 255 0 255 0 1 0 1 0 1]";
  // In the mesh of type 4 each corner is a flag, x, y and three colours; the last two corners have
  // the flags 1 and 2 and extend the triangle before them by an edge. Type 5 has no flags. The
  // first patch of type 6 has 12 points and 4 colours, the second, with flag 2, only 8 points and
  // 2 colours, since it shares an edge. Type 7 has 16 points.
  const std::string shadings[] = {
      "<</ShadingType 1/Domain[0 1 0 1]/Matrix[50 10 -10 50 10 0]/Function 5 0 R" + rgb + ">>",
      "<</ShadingType 2/Coords[10 10 50 30]" + ramp + rgb + ">>",
      "<</ShadingType 2/Coords[10 10 50 30]/Extend[true true]/BBox[5 5 55 40]" + ramp + rgb + ">>",
      "<</ShadingType 3/Coords[20 20 5 40 40 15]" + ramp + rgb + ">>",
      "<</ShadingType 3/Coords[30 30 0 30 30 20]/Extend[false true]" + ramp + rgb + ">>",
      "<</ShadingType 3/Coords[25 28 5 30 30 25]/Extend[true false]" + ramp + rgb + ">>",
      HexStream("/ShadingType 4" + mesh,
                MeshData({0, 5, 5,   255, 0,  0,  0,   55,  5, 0, 255, 0,  0, 30,  50,
                          0, 0, 255, 1,   58, 58, 255, 255, 0, 2, 2,   58, 0, 255, 255})),
      HexStream(
          "/ShadingType 5/VerticesPerRow 2" + mesh,
          MeshData({5, 5, 255, 0, 0, 50, 10, 0, 255, 0, 10, 50, 0, 0, 255, 55, 55, 255, 255, 255})),
      HexStream("/ShadingType 6" + mesh,
                MeshData({0,  5,  5,  0,   20,  15,  30, 5,  40, 12, 50,  18,  45, 25, 30,
                          30, 40, 38, 25,  30,  15,  35, 5,  25, 12, 255, 0,   0,  0,  255,
                          0,  0,  0,  255, 255, 255, 0,  2,  40, 10, 50,  10,  58, 5,  58,
                          20, 55, 30, 50,  35,  45,  38, 42, 35, 0,  255, 255, 90, 90, 90})),
      HexStream("/ShadingType 7" + mesh,
                MeshData({0,  5,  5,  5,   20, 5, 40, 5,   55, 20, 55, 40,  55,  55,  55,
                          55, 40, 55, 20,  55, 5, 40, 5,   20, 5,  30, 30,  20,  45,  40,
                          40, 45, 20, 255, 0,  0, 0,  255, 0,  0,  0,  255, 255, 255, 0})),
  };
  // Has to stay first, as object 5, for the shading of type 1. It turns x and y into red x, green
  // y and blue x * y: 0.5 and 0.5 give a blue of 0.25.
  std::vector<std::string> objects = {
      HexStream("/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]", "{2 copy mul}")};
  std::string names = "/Shading<<";
  std::string content;
  int count = 0;
  for (const std::string& shading : shadings) {
    objects.push_back(shading);
    const std::string name = "/S" + std::to_string(count);
    names += name + " " + std::to_string(objects.size() + 4) + " 0 R";
    // The clip to 60 by 60 keeps shadings that extend without end out of their neighbours'
    // squares. The counter moves on here, after the name was made from it.
    content +=
        "q 1 0 0 1 " + std::to_string(side * count++) + " 0 cm 0 0 60 60 re W n" + name + " sh Q\n";
  }
  const BothPages page(side * count, side, names + ">>", content, objects);
  for (int i = 0; i < count; ++i) {
    const auto* shading = page.Find<qvPDFShading>("S" + std::to_string(i), ResourceType::Shading);
    ASSERT_TRUE(shading && shading->Prepare()) << shadings[i];
    const std::vector<std::uint32_t> pixels = Paint(*shading);
    // More than 3420 of the 3600 pixels have to agree.
    EXPECT_GT(Alike(pixels, page.DrawnElsewhere(), side * i), 0.95) << shadings[i];
  }
}

// Without data the body is left alone, which suits types 1 to 3. The data is set as it is, with no
// filter.
qvRef<qvPDFShading> MakeShading(std::string_view keys, std::string_view data = {}) {
  auto shading = qvMakeRef<qvPDFShading>();
  shading->ReadText(keys);
  if (!data.empty()) shading->GetBody().SetData({data.begin(), data.end()});
  return shading;
}

// The last brackets close the shading's dictionary as well as the function's, so this has to be
// the end of the keys it is added to.
constexpr std::string_view red_to_blue =
    "/ColorSpace/DeviceRGB/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>>>";

TEST(Shading, KnowsItsColors) {
  // A cone: outside of it nothing is painted, however far it extends.
  const auto cone = MakeShading("<</ShadingType 3/Coords[15 15 10 45 45 0]/Extend[true true]" +
                                std::string(red_to_blue));
  // The point lies about 21 from the first centre, outside its radius of 10, and is reached only
  // because the cone widens beyond its start. There it keeps the first colour, red.
  EXPECT_EQ(cone->GetColorAt({0, 0}), 0x0000FFu);
  EXPECT_EQ(cone->GetColorAt({50, 10}), qvPDFShading::no_color);
  EXPECT_EQ(cone->GetAverageColor(), 0x7F007Fu);
  // Without colours to average, a middle gray is the answer.
  EXPECT_EQ(MakeShading("<</ShadingType 4>>")->GetAverageColor(), 0xA0A0A0u);
}

TEST(Shading, PatternsPlaceThemAndFillTheRest) {
  qvPDFPattern pattern;
  pattern.ReadText("<</PatternType 2/Matrix[2 0 0 2 100 0]>>");
  pattern.Shading.Set(MakeShading("<</ShadingType 2/Coords[0 0 10 0]/Background[0 1 0]" +
                                  std::string(red_to_blue)));
  // The pattern's matrix doubles and moves by 100, so 110 is (110 - 100) / 2 = 5 in the shading,
  // halfway from red to blue. 90 is -5, before the start, and GetShadingColorAt doesn't give the
  // background for it.
  EXPECT_EQ(pattern.GetShadingColorAt({110, 7}), 0x800080u);
  EXPECT_EQ(pattern.GetShadingColorAt({90, 7}), qvPDFShading::no_color);
  std::uint32_t pixels[2];
  // The matrix leads from pixels to the pattern. The middles of the two pixels, 0.5 and 1.5,
  // become 90 and 110, the places asked for above; but Paint does fill the first with the green
  // background.
  ASSERT_TRUE(pattern.Paint(qvMatrix{20, 0, 0, 1, 80, 0}, 2, 1, pixels));
  EXPECT_EQ(pixels[0], 0xFF00FF00u);
  EXPECT_EQ(pixels[1], 0xFF800080u);
}

TEST(Shading, HostileMeshesEndSoon) {
  const std::string tiny =
      "/BitsPerCoordinate 1/BitsPerComponent 1/BitsPerFlag 2"
      "/Decode[0 1000 0 1000 0 1 0 1 0 1]/ColorSpace/DeviceRGB>>";
  // The byte 0x55 starts with the bits 01, which is flag 1. Such a patch of type 6 takes 2 + 16 +
  // 6 = 24 bits, so the million bytes painted below have room for some 333000 of them.
  const std::string much(4'000'000, '\x55');
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_FALSE(MakeShading("<</ShadingType 7" + tiny, much)->Prepare());
  EXPECT_FALSE(MakeShading("<</ShadingType 5/VerticesPerRow 2000000000" + tiny, much)->Prepare());
  // Few enough to be read, but each covers everything.
  Paint(*MakeShading("<</ShadingType 6" + tiny, std::string_view(much).substr(0, 1'000'000)));
  // The limit covers all three meshes together. What the last one looks like doesn't matter, only
  // that painting it ends.
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

TEST(Shading, AMeshIsReadOnWhenThereIsTimeAgain) {
  std::vector<int> numbers;
  const auto add_triangle = [&](int size) {
    for (const auto& [x, y] : {std::pair(0, 0), std::pair(size, 0), std::pair(0, size)})
      numbers.insert(numbers.end(), {0, x, y, 255, 0, 0});
  };
  // A hundred tiny triangles come before the one that covers the point asked for, so a reading
  // that stops early hasn't got to it. The point 20, 20 is inside the large one, as 20 + 20 is
  // less than 50.
  for (int i = 0; i < 100; ++i)
    add_triangle(1);
  add_triangle(50);
  const auto mesh = MakeShading(
      "<</ShadingType 4/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8/ColorSpace/DeviceRGB"
      "/Decode[0 255 0 255 0 1 0 1 0 1]>>",
      MeshData(numbers));
  {
    // The block ends the life of the spent page before the second question. The same mesh is asked
    // again, so what was read in a hurry must not be taken for the whole.
    const SpentPage page;
    EXPECT_EQ(mesh->GetColorAt({20, 20}), qvPDFShading::no_color);
  }
  EXPECT_EQ(mesh->GetColorAt({20, 20}), 0x0000FFu);
}

}  // namespace

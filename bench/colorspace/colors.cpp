// Pictures become colours, and shadings fill an area: both happen for every pixel of a page.
#include <benchmark/benchmark.h>

#include <string>

#include "colorspace/images/image.h"
#include "colorspace/shadings/shading.h"

namespace {

constexpr int side = 1000;

// Measures turning a million pixels of one colour space into rows. Opening the rows is inside the
// loop, so the preparation of the conversion counts too.
void Picture(benchmark::State& state, const char* space, int components) {
  qvPDFImage image;
  image.ReadText("<</Width 1000/Height 1000/BitsPerComponent 8/ColorSpace" + std::string(space) +
                 ">>");
  // The number of components has to fit the colour space, or the data would not have the length
  // that the dictionary promises.
  Bytes samples(static_cast<std::size_t>(side * side * components));
  // Scatters the values without a random generator, so each run sees the same picture: samples 1
  // and 2 are 227 and 198.
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] = static_cast<std::uint8_t>(i * 2654435761u >> 20);
  image.GetBody().SetData(std::move(samples), false);
  for (auto _ : state) {
    const auto rows = image.OpenRows();
    std::vector<std::uint8_t> row(rows->RowBytes());
    while (rows->ReadRow(row))
      benchmark::DoNotOptimize(row.data());
  }
}
BENCHMARK_CAPTURE(Picture, gray, "/DeviceGray", 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Picture, rgb, "/DeviceRGB", 3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Picture, cmyk, "/DeviceCMYK", 4)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Picture, lab, "[/Lab<</WhitePoint[0.95 1 1.09]>>]", 3)
    ->Unit(benchmark::kMillisecond);

// The function comes either within the keys or, if the calculator text is not empty, as a separate
// stream object that is added here.
void Shading(benchmark::State& state, const char* keys, const char* calculator) {
  qvPDFShading shading;
  shading.ReadText(std::string("<</ColorSpace/DeviceRGB") + keys + ">>");
  if (*calculator) {
    auto function = qvMakeRef<qvPDFFunction>();
    function->ReadText("<</FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]>>");
    const std::string_view text(calculator);
    function->GetBody().SetData({text.begin(), text.end()});
    shading.Function.Add(function);
  }
  // Made once and painted over in each round, so the allocation is not measured.
  std::vector<std::uint32_t> pixels(side * side);
  for (auto _ : state)
    shading.Paint({}, side, side, pixels);
}
constexpr const char* axial =
    "/ShadingType 2/Coords[0 0 1000 1000]/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]"
    "/C1[0 0 1]/N 1>>";
// Grows from a point at (500, 500) to a circle of radius 500 around (600, 600), and goes on beyond
// both ends.
constexpr const char* radial =
    "/ShadingType 3/Coords[500 500 0 600 600 500]/Extend[true true]/Function<</FunctionType 2"
    "/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>";
// Stretches the unit square, on which the function is defined, over the whole area. The function
// itself is given as a calculator.
constexpr const char* plane = "/ShadingType 1/Matrix[1000 0 0 1000 0 0]";
BENCHMARK_CAPTURE(Shading, axial, axial, "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Shading, radial, radial, "")->Unit(benchmark::kMillisecond);
// Leaves three results on the stack: x and y, which were copied first, and half the sum of their
// sines without its sign. They become red, green and blue.
BENCHMARK_CAPTURE(Shading, calculated, plane,
                  "{ 2 copy 360 mul sin 2 div exch 360 mul sin 2 div add abs }")
    ->Unit(benchmark::kMillisecond);

}  // namespace

// Fewer colours for noise, which is the worst case. Four times the pixels are to take four times as
// long.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "imaging/color/popular_colors.h"
#include "imaging/color/quantizer.h"

namespace {

// Times two ways of reducing the colours of a square of random 32-bit pixels. The argument is the
// side of the square, so 1000 and 2000 mean one and four million pixels. The default seed gives
// the same noise in each run, and it is made before the timing starts.
std::vector<std::uint32_t> MakeColorNoise(std::int64_t side) {
  std::vector<std::uint32_t> pixels(static_cast<std::size_t>(side * side));
  std::ranges::generate(pixels, std::mt19937());
  return pixels;
}

void ReduceToPopularColors(benchmark::State& state) {
  const std::vector<std::uint32_t> pixels = MakeColorNoise(state.range());
  for (auto _ : state) {
    qvPopularColors colors(pixels.size());
    colors.Add(pixels);
    benchmark::DoNotOptimize(colors.Reduce());
  }
}
BENCHMARK(ReduceToPopularColors)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);

void Quantize(benchmark::State& state) {
  const std::vector<std::uint32_t> pixels = MakeColorNoise(state.range());
  const auto side = static_cast<std::uint32_t>(state.range());
  // The image only points into the pixels, which must outlive it.
  const image_s image{side, side, 32, nullptr, pixels.data()};
  for (auto _ : state) {
    quant_result result{};
    if (Color_Quantization(&image, 255, 1, RGB_QUANTIZATION, 0, &result) != 0)
      state.SkipWithError("not quantised");
    // Freed within the round, so that results don't pile up; this is timed too.
    destroy_color_quantization(&result);
  }
}
BENCHMARK(Quantize)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace

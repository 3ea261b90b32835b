// A page as a scanner gives it: A4 at 600 dpi, in generic coding.
#include "imaging/jbig2/jbig2.h"

#include <benchmark/benchmark.h>

#include <random>

#include "imaging/bitmap.h"

namespace {

// Lines of small blobs with rough edges, and some dust.
vgl_bitmap ScannedPage() {
  // 210 mm / 25.4 * 600 gives 4960 pixels, and 297 mm gives 7016.
  vgl_bitmap page = bmp_alloc(4960, 7016);
  // The fixed seed gives the same page in each run, so times can be compared.
  std::minstd_rand random(1);
  for (int y = 400; y < 6600; y += 110) {
    for (int x = 400; x < 4500; x += 30 + int(random() % 30)) {
      vgl_bitmap blob = bmp_alloc(10 + int(random() % 30), 20 + int(random() % 40));
      bmp_fill(blob, 0, true);
      // A shift by 0, 1 or 2 makes the row's first byte 0xFF, 0x7F or 0x3F.
      for (int row = 0; row < blob.height; ++row)
        blob.Row(row)[0] = std::uint8_t(0xFF >> random() % 3);
      // Blobs are up to 39 wide and steps can be as short as 30, so neighbours may overlap; XOR
      // flips what is there.
      img_compose(page, blob, x, y, img_operator::XOR);
    }
  }
  // Flips the lowest bit of a random element; one that is hit twice is as before.
  for (int i = 0; i < 20'000; ++i)
    page.bits[random() % page.bits.size()] ^= 1;
  return page;
}

void Decode(benchmark::State& state, Jbig2Coding coding) {
  // Drawn and encoded before the loop, so only decoding is timed.
  const std::vector<std::uint8_t> data = img_jbig2_encode(ScannedPage(), coding);
  for (auto _ : state) {
    vgl_jbig2_decoder decoder;
    decoder.img_jbig2_dec_feed(data);
    benchmark::DoNotOptimize(decoder.img_jbig2_dec_get_page(1));
  }
}

void Encode(benchmark::State& state, Jbig2Coding coding) {
  const vgl_bitmap page = ScannedPage();
  for (auto _ : state)
    benchmark::DoNotOptimize(img_jbig2_encode(page, coding));
}

}  // namespace

BENCHMARK_CAPTURE(Decode, arithmetic, Jbig2Coding::Arithmetic)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, MMR, Jbig2Coding::MMR)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, arithmetic, Jbig2Coding::Arithmetic)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, MMR, Jbig2Coding::MMR)->Unit(benchmark::kMillisecond);

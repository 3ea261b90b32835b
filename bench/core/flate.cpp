// Flate against plain zlib calls on the same data, once for a page's content and once for
// the many small objects of a document.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <string>

#include "core/filters/filters.h"

namespace {

// Reads like page content: operators, and numbers that repeat now and then.
Bytes PageContent(std::size_t size) {
  std::string text;
  // A fixed start, so that all benchmarks and all runs get the same text.
  std::uint32_t random = 1;
  while (text.size() < size) {
    random = random * 1664525 + 1013904223;
    // Coordinates have up to 4096 whole parts and 64 fractions, and there are just 256 different
    // words. So the operators and words repeat, while the numbers do so less often.
    text += std::to_string(random >> 20) + "." + std::to_string(random >> 9 & 63) +
            " 0 Td [(word " + std::to_string(random >> 13 & 255) + ")-20(and another)] TJ\n";
  }
  // The last line may go beyond the size and is cut, even within an operator.
  text.resize(size);
  return {text.begin(), text.end()};
}

void Inflate(benchmark::State& state) {
  // Packed once, outside the timing. The rate below counts unpacked bytes, as in InflateZlib.
  const Bytes packed = qvFlateEncodeBuffer(PageContent(static_cast<std::size_t>(state.range(0))));
  const Limits limits;
  for (auto _ : state)
    benchmark::DoNotOptimize(qvFlateDecodeBuffer(packed, limits));
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

void InflateZlib(benchmark::State& state) {
  const auto size = static_cast<std::size_t>(state.range(0));
  const Bytes packed = qvFlateEncodeBuffer(PageContent(size));
  for (auto _ : state) {
    // Allocated in each round, because the decoder it is compared with returns a buffer of its own
    // each time.
    Bytes out(size);
    // Goes in as the room and comes out as the length, so it has to be set again for each call.
    uLongf out_size = size;
    uncompress(out.data(), &out_size, packed.data(), packed.size());
    benchmark::DoNotOptimize(out);
  }
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

void Deflate(benchmark::State& state) {
  const Bytes data = PageContent(static_cast<std::size_t>(state.range(0)));
  for (auto _ : state)
    benchmark::DoNotOptimize(qvFlateEncodeBuffer(data));
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

void DeflateZlib(benchmark::State& state) {
  const Bytes data = PageContent(static_cast<std::size_t>(state.range(0)));
  for (auto _ : state) {
    // The most that zlib can need for this input, so the output fits even if nothing can be
    // compressed.
    uLongf out_size = compressBound(data.size());
    Bytes out(out_size);
    // Level 6 is what zlib takes by default.
    compress2(out.data(), &out_size, data.data(), data.size(), 6);
    out.resize(out_size);
    benchmark::DoNotOptimize(out);
  }
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

}  // namespace

// From a small object over a page to a large stream. At 500 bytes the cost of setting up weighs
// most.
BENCHMARK(Inflate)->Arg(500)->Arg(50000)->Arg(10000000);
BENCHMARK(InflateZlib)->Arg(500)->Arg(50000)->Arg(10000000);
BENCHMARK(Deflate)->Arg(500)->Arg(50000)->Arg(10000000);
BENCHMARK(DeflateZlib)->Arg(500)->Arg(50000)->Arg(10000000);

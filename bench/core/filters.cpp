// The text forms, run lengths and predictors over ten megabytes.
#include "core/filters/filters.h"

#include <benchmark/benchmark.h>

#include "core/filters/filter_chain.h"
#include "core/streams/stream.h"

namespace {

constexpr std::size_t size = 10'000'000;

// Mixes a slowly rising level with a small ripple. In the second half of each hundred the index is
// added, so calm and busy stretches alternate. Byte 3051 is 1 + 1 + 3051, cut to 8 bits: 237.
Bytes Samples() {
  Bytes data(size);
  for (std::size_t i = 0; i < size; ++i) {
    data[i] = static_cast<std::uint8_t>(i / 3000 + i * i % 7 + (i % 100 < 50 ? 0 : i));
  }
  return data;
}

void Encode(benchmark::State& state) {
  const Bytes data = Samples();
  for (auto _ : state) {
    // A new stream for each round. Taking the filters off again at the end belongs to the measured
    // work.
    const auto stream = qvBasicStream::Counting();
    stream->Filters().SetFilters(static_cast<std::uint32_t>(state.range(0)));
    stream->Write(data.data(), data.size());
    stream->Filters().SetFilters(0);
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

// Encodes the samples once before the timing and decodes that result in each round. The rate
// counts decoded bytes, so it compares with that of Encode.
void Decode(benchmark::State& state) {
  const auto set = static_cast<std::uint32_t>(state.range(0));
  qvBasicStream stream;
  stream.Filters().SetFilters(set);
  stream.Write(Samples().data(), size);
  // The filters are taken off before the encoded data is read, so that the chain is finished.
  stream.Filters().SetFilters(0);
  for (auto _ : state) {
    benchmark::DoNotOptimize(qvFilterDecodeChain(stream.Data(), set, {}, Limits()));
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

// Rows of 1000 pixels; every row has the same tag.
void PngPredictor(benchmark::State& state) {
  const int colors = static_cast<int>(state.range(1));
  Bytes rows = Samples();
  // A row begins with its tag byte: 1001 bytes for one colour, 3001 for three. The size is no
  // multiple of either, so the last row is a short one.
  const std::size_t row = static_cast<std::size_t>(colors) * 1000 + 1;
  for (std::size_t at = 0; at < size; at += row)
    rows[at] = static_cast<std::uint8_t>(state.range(0));
  for (auto _ : state) {
    // The predictor is undone in place, so each round needs a fresh copy, and its cost is part of
    // the time.
    Bytes data = rows;
    qvFilterUndoPredictor(data, {.Predictor = 15, .Colors = colors, .Columns = 1000});
    benchmark::DoNotOptimize(data.data());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

}  // namespace

BENCHMARK(Encode)->ArgName("filter")->Arg(1)->Arg(2)->Arg(4);
BENCHMARK(Decode)->ArgName("filter")->Arg(1)->Arg(2)->Arg(4);
// The PNG filters Sub, Up, Average and Paeth. Predictor 15 lets the tag of each row decide.
BENCHMARK(PngPredictor)->ArgNames({"tag", "colors"})->ArgsProduct({{1, 2, 3, 4}, {1, 3}});

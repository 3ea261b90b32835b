// Streams as lexers and writers use them, against the same loop over plain memory.
#include "core/streams/stream.h"

#include <benchmark/benchmark.h>

#include <cstring>

#include "core/filters/filter_chain.h"

namespace {

constexpr std::size_t size = 64 << 20;

// Made at the first call and shared by all benchmarks here. It lives until the program ends, so
// streams may refer to it without a copy.
const std::vector<std::uint8_t>& Data() {
  static const std::vector<std::uint8_t> data = [] {
    std::vector<std::uint8_t> bytes(size);
    for (std::size_t i = 0; i < size; ++i)
      bytes[i] = static_cast<std::uint8_t>(i * 37 >> 3);
    return bytes;
  }();
  return data;
}

// Each step needs the sum before it, so the bytes really have to be read in order. It wraps at 32
// bits; the bytes 1 and 2 give 1 * 31 + 2 = 33.
std::uint32_t Sum(std::span<const std::uint8_t> bytes) {
  std::uint32_t sum = 0;
  for (const std::uint8_t byte : bytes)
    sum = sum * 31 + byte;
  return sum;
}

void PlainMemory(benchmark::State& state) {
  for (auto _ : state)
    benchmark::DoNotOptimize(Sum(Data()));
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

void SumStream(benchmark::State& state, qvIOBasic& stream) {
  for (auto _ : state) {
    stream.SetPos(0);
    std::uint32_t sum = 0;
    // An empty window is the end of the stream. The loop moves on by what it has consumed, or it
    // would meet the same bytes again.
    for (auto window = stream.Window(); !window.empty(); window = stream.Window()) {
      // The result depends on how the stream is cut into windows, so it need not equal the sum
      // over plain memory. It just keeps the work alive.
      sum ^= Sum(window);
      stream.Advance(window.size());
    }
    benchmark::DoNotOptimize(sum);
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

void WindowsOfMemory(benchmark::State& state) {
  // The stream is a temporary that lives until SumStream has returned.
  SumStream(state, *qvBasicStream::Over(Data()));
}

void WindowsOfFile(benchmark::State& state) {
  qvFileStream file;
  file.OpenTemporary();
  // Filled before the timing. The position is then at the end, and SumStream sets it back.
  file.Write(Data().data(), size);
  SumStream(state, file);
}

// What a writer of objects does: words and numbers, a few bytes each.
void SmallWrites(benchmark::State& state, qvIOBasic& stream) {
  stream.Write(Data().data(), size);  // the medium has its size already
  for (auto _ : state) {
    // Empties the stream and starts again at its beginning, so each round writes the same 64 MB.
    stream.SetLength(0);
    stream.SetPos(0);
    // The three writes below are 5, 1 and 10 bytes long, together the 16 of a step. A change to
    // the texts has to change the step.
    for (std::size_t written = 0; written < size; written += 16) {
      stream.Write("/Name");
      stream.Write(" ");
      stream.Write("12345 0 R\n");
    }
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

void SmallWritesToMemory(benchmark::State& state) {
  qvBasicStream stream;
  SmallWrites(state, stream);
}

void SmallWritesToFile(benchmark::State& state) {
  qvFileStream file;
  file.OpenTemporary();
  SmallWrites(state, file);
}

}  // namespace

BENCHMARK(PlainMemory);
BENCHMARK(WindowsOfMemory);
BENCHMARK(WindowsOfFile);
BENCHMARK(SmallWritesToMemory);
BENCHMARK(SmallWritesToFile);

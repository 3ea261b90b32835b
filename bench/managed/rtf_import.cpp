// Opening RTF. Ten times the text takes ten times as long, in whatever form it comes.
#include <benchmark/benchmark.h>

#include <sstream>

#include "managed/folvane.h"

namespace {

// Times opening RTF made of a start and one piece repeated as often as the argument says. The text
// is built once before the timing, and each round reads it through a new stream into a new
// document.
void OpenRtf(benchmark::State& state, const char* start, const char* repeated) {
  std::string file = std::string("{\\rtf1") + start;
  for (std::int64_t count = 0; count < state.range(0); ++count)
    file += repeated;
  for (auto _ : state) {
    std::istringstream stream(file);
    Varkel::Folvane::IqvDocument document;
    if (!document.Open(stream)) state.SkipWithError("it doesn't open");
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void RtfCounts(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond)->Iterations(1);
}

BENCHMARK_CAPTURE(OpenRtf, Paragraphs, "\\qj ",
                  "A paragraph with {\\b bold} and {\\i slanted} words, which is long enough to be "
                  "broken into two lines of the page.\\par ")
    ->Apply(RtfCounts);
// The piece has no \par, so all its copies run on in one paragraph.
BENCHMARK_CAPTURE(OpenRtf, OneParagraph, " ", "Words {\\b without} any {\\super end} ")
    ->Apply(RtfCounts);
// The row is defined once, and each piece only fills and ends another row.
BENCHMARK_CAPTURE(OpenRtf, Rows, "\\trowd\\cellx2000\\cellx6000\\intbl ",
                  "left\\cell right\\cell\\row ")
    ->Apply(RtfCounts);
// \pard drops the position of the paragraph before, so the two heights alternate.
BENCHMARK_CAPTURE(OpenRtf, Frames, " ", "\\pard\\posy900 upper\\par\\pard\\posy1900 lower\\par ")
    ->Apply(RtfCounts);

}  // namespace

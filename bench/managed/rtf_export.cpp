// Text and RTF of the book in the corpus; compare with `pdftotext` on it. Ten times the pages, or
// ten times the lines on one page, may take about ten times as long.
#include <benchmark/benchmark.h>

#include <sstream>

#include "bench/managed/documents.h"
#include "managed/folvane.h"

using namespace Varkel::Folvane;
using enum IqvRtfExportOption;

namespace {

void ExportBook(benchmark::State& state, IqvRtfExportOption option) {
  for (auto _ : state) {
    IqvDocument document;
    IqvMemoryStream stream;
    if (!document.Open("../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf") ||
        !document.ExportToRTF(stream, option, false, 1, static_cast<int>(state.range(0))))
      return state.SkipWithError("no book");
  }
}

// Far apart, so that each begins a group of lines; or all on one spot.
void ExportLines(benchmark::State& state, IqvRtfExportOption option, int step) {
  std::ostringstream content;
  content << "BT /F 2 Tf\n";
  for (std::int64_t i = 0; i < state.range(0); ++i) {
    content << "1 0 0 1 " << 10 + i % 40 * 60 * step << ' ' << 14000 - i / 40 * step << " Tm ("
            << 100'000 + i << ") Tj\n";
  }
  IqvDocument document = OpenHugePage(content.str() + "ET");
  for (auto _ : state) {
    IqvMemoryStream stream;
    if (!document.ExportToRTF(stream, option)) return state.SkipWithError("not exported");
  }
}

void BookPages(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(12)->Arg(117)->Unit(benchmark::kMillisecond);
}

void LineCounts(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->Iterations(1);
}

BENCHMARK_CAPTURE(ExportBook, Text, qvRtfExportOptionText)->Apply(BookPages);
BENCHMARK_CAPTURE(ExportBook, Placed, qvRtfExportOptionAdvancedRTF)->Apply(BookPages);
BENCHMARK_CAPTURE(ExportBook, Flowing, qvRtfExportOptionFullRTF)->Apply(BookPages);
BENCHMARK_CAPTURE(ExportLines, Text, qvRtfExportOptionText, 5)->Apply(LineCounts);
BENCHMARK_CAPTURE(ExportLines, TextOnOneSpot, qvRtfExportOptionText, 0)->Apply(LineCounts);

}  // namespace

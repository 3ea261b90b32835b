// Pages as picture files, and scans as words. The document is FOLVANE_BENCH_FILE, or the book of
// the corpus; compare with
//   pdftoppm -tiff -r 200 -l 20 FILE out
//   pdftoppm -gray -r 300 -f 2 -l 2 -singlefile FILE scan && tesseract scan.pgm - -l deu
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>

#include "managed/folvane.h"

namespace {

using Varkel::Folvane::IqvDocument;

bool OpenBook(IqvDocument& document) {
  const char* const file = std::getenv("FOLVANE_BENCH_FILE");
  return document.Open(file ? file
                            : "../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf");
}

void TimeTiffExport(benchmark::State& state, IqvDocument& document, unsigned resolution) {
  const auto target = std::filesystem::temp_directory_path() / "folvane_bench.tif";
  for (auto _ : state) {
    if (!document.ExportToTiff(target, resolution, static_cast<unsigned>(state.range(0)), 1, 20))
      state.SkipWithError(document.ExportErrorText().c_str());
  }
  std::filesystem::remove(target);
}

void ExportTiff(benchmark::State& state) {
  IqvDocument document;
  if (!OpenBook(document)) return state.SkipWithError("no document");
  TimeTiffExport(state, document, 200);
}
BENCHMARK(ExportTiff)->Arg(0)->Arg(1)->Arg(7)->Arg(10)->Unit(benchmark::kMillisecond);

// The memory is the most that the process has had, so this one is best run alone.
void ExportA0Sheet(benchmark::State& state) {
  IqvDocument document;
  document.InitBlank();
  document.SetPageWidth(47'680);
  document.SetPageLength(67'400);
  TimeTiffExport(state, document, 600);
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  state.counters["MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(ExportA0Sheet)->Arg(7)->Arg(10)->Unit(benchmark::kMillisecond);

void RecognizeScan(benchmark::State& state) {
  IqvDocument document;
  if (!OpenBook(document)) return state.SkipWithError("no document");
  document.FlattenPageContents(2, 300);
  for (auto _ : state) {
    if (!document.OCRPageRange(2, 2, "deu"))
      state.SkipWithError(document.ExportErrorText().c_str());
    document.Undo();
  }
}
BENCHMARK(RecognizeScan)->Unit(benchmark::kMillisecond);

}  // namespace

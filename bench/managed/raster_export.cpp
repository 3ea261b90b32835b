// Pages as picture files. The document is FOLVANE_BENCH_FILE, or the book of the corpus; compare with
//   pdftoppm -tiff -r 200 -l 20 FILE out
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "managed/folvane.h"

namespace {

void ExportTiff(benchmark::State& state) {
  const char* const file = std::getenv("FOLVANE_BENCH_FILE");
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file ? file : "../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf"))
    return state.SkipWithError("no document");
  const auto target = std::filesystem::temp_directory_path() / "folvane_bench.tif";
  for (auto _ : state) {
    if (!document.ExportToTiff(target, 200, static_cast<unsigned>(state.range(0)), 1, 20))
      state.SkipWithError(document.ExportErrorText().c_str());
  }
  std::filesystem::remove(target);
}
BENCHMARK(ExportTiff)->Arg(0)->Arg(1)->Arg(7)->Arg(10)->Unit(benchmark::kMillisecond);

}  // namespace

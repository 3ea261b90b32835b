// Printing into a file. The document is FOLVANE_BENCH_FILE, or the book of the corpus; compare time
// and bytes with
//   pdftocairo -pdf FILE out.pdf
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "managed/folvane.h"

namespace {

// Times opening a document and printing it into a file: once, in ten copies, or as images. Each
// round opens the document anew, so that is part of the time. After the loop the size of the last
// output is reported and the file removed; a failed round returns before this, since there may be
// no file to measure.
void PrintBook(benchmark::State& state, int copies, bool as_image) {
  const char* const file = std::getenv("FOLVANE_BENCH_FILE");
  const auto target = std::filesystem::temp_directory_path() / "folvane_bench_print.pdf";
  for (auto _ : state) {
    Varkel::Folvane::IqvDocument document;
    if (!document.Open(file ? file
                            : "../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf"))
      return state.SkipWithError("no document");
    document.SetPrintFileName(target);
    document.SetCopies(copies);
    document.Attribute("PrintAsImage").SetValue(as_image);
    // Only five pages, so this time can't be compared with those of the whole document.
    if (as_image) document.Attribute("PrintSequence").SetValue(std::vector{1, 2, 3, 4, 5});
    if (!document.Print()) return state.SkipWithError(document.PrintErrorText().c_str());
  }
  state.counters["bytes"] = static_cast<double>(std::filesystem::file_size(target));
  std::filesystem::remove(target);
}
BENCHMARK_CAPTURE(PrintBook, once, 1, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PrintBook, ten_copies, 10, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PrintBook, five_pages_as_images, 1, true)->Unit(benchmark::kMillisecond);

}  // namespace
